#pragma once
// How a polling machine asks a feature for an object's counts: each kind of object has a helper to derive from. The
// machine hands in the record to fill, with running totals, and that of the poll before.

#include "features/CounterTables.h"

namespace Uxo {

// What is new in a running total. One that has fallen began again at 0.
constexpr U64 rise( U64 before, U64 now ) { return now < before ? now : now - before; }

} // namespace Uxo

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

   // Fills both: the helper knows what it has handed out last.
   virtual void getVlanCounters( Bridging::VlanId vlanId, Vek::Ptr<UxoTypes::VlanCounters> const & newCounters,
      Vek::Ptr<UxoTypes::VlanCounters> const & prevCounters ) = 0;
   virtual void updatePrevCounters( Bridging::VlanId vlanId ) = 0; // the VLAN is taken up: all so far counts as old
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
