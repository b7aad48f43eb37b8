#pragma once
// Counts what comes in by VLAN and traffic class. It is published by interface, in "counter/vlanTc", where the VLAN has
// one, and goes into the common VLAN counters whatever its class. An interface that moves to another VLAN is cleared.

#include "feature/PublishedIntfsSm.h"
#include "features/Qos.h"
#include "flex/VlanCommonCountersHelper.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

struct VlanTcKey {
   Nelto::IntfId intfId;
   U8 trafficClass = 0;

   VEK_VALUE( VlanTcKey, intfId, trafficClass );
};

class VlanTcCounterControlSm : public PublishedIntfsSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::VlanTcIngress_ };

   VlanTcCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
      Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void clearCounters( Vek::String const & intfName ) override;
   void handleIntf( Nelto::IntfId const & intfId ) override;

   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
   CounterPublisher<VlanTcKey> vlanTcCountersHelper_{ Catalogue::trafficClasses };
};

} // namespace KoraCounters
