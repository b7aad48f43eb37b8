#pragma once
// How a polling machine asks a feature for an object's counts: each kind of object has a helper to derive from. The
// machine hands in the record to fill and the one it published last. A feature whose counts have started over says
// so by changing the latter.

#include "features/CounterTables.h"

namespace UxoTypes {

struct VlanCounters : Vek::Entity {
   VEK_ATTR( Plinx::Bridging::VlanStats, vlanStats );
};

struct IntfCountersBase : Vek::Entity {
   VEK_ATTR( Interface::IntfStatistics, intfStatistics );
};

} // namespace UxoTypes

namespace UxoHelper {

struct UxoVlanCountersHelper : Vek::Entity {
   using Vek::Entity::Entity;

   virtual void getVlanCounters( Bridging::VlanId vlanId, Vek::Ptr<UxoTypes::VlanCounters> const & newCounters,
      Vek::Ptr<UxoTypes::VlanCounters> const & prevCounters ) = 0;
   virtual void updatePrevCounters( Bridging::VlanId vlanId ) = 0; // polling begins
};

struct UxoSubIntfCountersHelper : Vek::Entity {
   using Vek::Entity::Entity;

   virtual void getSubIntfCounters( Nelto::IntfId const & intfId,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & newCounters,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & prevCounters ) = 0;
   // False: nothing counts this sub-interface.
   virtual bool initCountersForSubIntf(
      Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & counters ) = 0;
};

struct UxoHelperCountersSm : Vek::Entity {
   using Vek::Entity::Entity;

   virtual U64 getIntfAclDropCounters( Nelto::IntfId const & intfId ) = 0; // a running total
};

} // namespace UxoHelper

namespace UxoCounters {

struct SviCountersHelper : Vek::Entity {
   using Vek::Entity::Entity;

   virtual void getSviCounters( Nelto::IntfId const & intfId,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & newCounters,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & prevCounters ) = 0;
   virtual void initCountersForSvi(
      Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & counters ) = 0;
};

struct GreTunnelIntfCountersHelper : Vek::Entity {
   using Vek::Entity::Entity;

   virtual void getGreTunnelIntfCounters( Nelto::IntfId const & intfId,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & newCounters,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & prevCounters ) = 0;
   virtual void initCountersForGreTunnelIntf(
      Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & counters ) = 0;
};

} // namespace UxoCounters
