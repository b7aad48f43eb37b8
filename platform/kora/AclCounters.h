#pragma once
// What access lists count: by rule, in memory shared with those who wrote the rules into the chips. Rules whose number
// says where they count have a cell of an array, which all such features share; the others have records by address.
// Memory is there for every FAP number of the system, present or not.

#include "kora/CrpsCounters.h"
#include "kora/Status.h"
#include "plinx/Mount.h"

namespace Hardware::Kora {

struct AclCounterKey {
   LocalCoreId core;
   U32 address = 0;

   VEK_VALUE( AclCounterKey, core, address );
};

struct AclCounterEntry {
   AclCounterKey key;
   U64 packets = 0;
   U64 octets = 0;

   VEK_VALUE( AclCounterEntry, key, packets, octets );
};

struct AclCountersDirectMem : Vek::Entity {
   PLINX_ARRAY( U64, aclCounter );
};

struct AclCountersIndirectMem : Vek::Entity {
   PLINX_MAP( AclCounterKey, AclCounterEntry, aclCounterEntry );
};

struct AclCountersUtil {
   using FeatureId = FlexCounters::FeatureId;
   using Entities = Vek::Ptr<Keldo::EntityManager const>;

   static Vek::Ptr<Counters::FeatureIdList> aclCountersFeatureIdList();

   static bool isSwitchedOff( FeatureId feature ); // by a toggle: nobody takes its counts

   static bool isDirectTcamMappedFeature( FeatureId feature, FapRevMajor major );
   static bool isIndirectTcamMappedFeature( FeatureId feature, FapRevMajor major );

   // For writing. Unmounting leaves nothing behind.
   static Vek::Ptr<AclCountersDirectMem> mountDirectTcamMappedMem(
      Entities const & entities, Vek::Ptr<Status const> const & status, FapId fap );
   static Vek::Ptr<AclCountersIndirectMem> mountIndirectTcamMappedMem(
      Entities const & entities, FapId fap, FeatureId feature );
   static void unmountDirectTcamMappedMem(
      Entities const & entities, FapId fap, Vek::Ptr<AclCountersDirectMem> const & memory );
   static void unmountIndirectTcamMappedMem(
      Entities const & entities, FapId fap, FeatureId feature, Vek::Ptr<AclCountersIndirectMem> const & memory );
};

} // namespace Hardware::Kora
