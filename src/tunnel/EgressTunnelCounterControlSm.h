/*
 * Holds two published tables and the two followers that decide which of their entries may stay.
 * Records enter by updateCounters, and countersDone closes a run of them. Clear requests reach the
 * handlers through the watches at the end of the class. The order of the members matters, because
 * callbacks of earlier members use later ones and the other way round.
 */
#pragma once
// Counts what leaves through tunnels, and through the segment-routing policies that they carry, and publishes it in
// "counter/tunnel" and "srTePolicy/policyCounterTable".

#include "feature/FlexCounterControlSm.h"
#include "feature/WholeClear.h"
#include "flexcounters/ClearConfig.h"
#include "flexcounters/FlexCounters.h"
#include "tunnel/TunnelCounterKeys.h"
#include "uxo/Uxo.h"
#include "vek/KeyWatch.h"

namespace KoraCounters {

class EgressTunnelCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::EgressTunnel_, FlexCounters::EgressTunnel32_,
      FlexCounters::EgressTunnel28_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   EgressTunnelCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;
   // Forgets whether there are policies, so that one added since is noticed with the next run of
   // records.
   void countersDone() override { hasPolicies_.reset(); }

 private:
   using CounterIndex = FlexCounters::CounterIndex;
   using TunnelCliClearConfig = Uxo::FlexCounter::TunnelCliClearConfig;
   using PolicyCliClearConfig = SrTePolicy::Counters::PolicyCliClearConfig;

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void removeStaleCounters();
   // Passes a change in the list of policies on to the follower, which asks the same list whether
   // the policy is still there.
   void handlePolicy( SrTePolicy::PolicyKey const & policyKey ) { policyKeys_.handleListed( policyKey ); }
   void clearCounters( Vek::String const & intfName ) override;
   void handleClearCountersOnTunnelRequest( Uxo::FlexCounter::TunnelCounterKey const & tunnelCounterKey );
   void handleClearCountersOnPolicyRequest( SrTePolicy::PolicyKey const & policyKey );
   void handleClearAllPolicyCountersRequest();
   // These do the clearing itself and are started through the WholeClear members, while the
   // handlers only check the request and pass it on.
   void clearPolicy( SrTePolicy::PolicyKey const & policyKey );
   void clearAllPolicies();
   void clearVtep( Nelto::IpGenAddr const & vtep );
   void clearAllVteps();
   void handleClearCountersOnVtepRequest( Nelto::IpGenAddr const & vtep );

   // Declared before the followers, and therefore destroyed after them, since their callbacks
   // delete entries from these tables.
   CounterPublisher<CounterIndex> tunnelCounters_{ Catalogue::tunnels };
   CounterPublisher<SrTePolicy::PolicyKey> policyCounters_{ Catalogue::policies, 128 };
   TunnelCounterKeys counterKeys_;
   KeyMapFollower<SrTePolicy::TunnelIdToPolicyKey> policyKeys_;
   std::optional<bool> hasPolicies_; // any tunnel; none: to be looked up, once for many records
   // The callbacks use watches that are declared further down, so nothing may run them before the
   // constructor's body.
   WholeClear<SrTePolicy::PolicyKey> policy_{ "KoraCounters/clearingPolicy",
      [ this ]( auto const & policyKey ) { clearPolicy( policyKey ); } };
   WholeClear<> allPolicies_{ "KoraCounters/clearingPolicies", [ this ]( auto ) { clearAllPolicies(); } };
   WholeClear<Nelto::IpGenAddr> vtep_{ "KoraCounters/clearingVtep",
      [ this ]( auto const & vtep ) { clearVtep( vtep ); }, 0, 2 }; // the other part: what comes from it
   // Tells which policies exist; a change to one of its keys calls handlePolicy.
   Vek::KeyWatch<SrTePolicy::PolicyKeyToIdMap, SrTePolicy::PolicyKey> const policyKeyToIdMap_;
   Vek::Ptr<SrTePolicy::PolicySelectionInput const> const policySelectionInput_;
   Vek::Ptr<Vxlan::VxlanHwStatusDir const> const vxlanHwStatusDir_;
   Vek::Ptr<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir const> const vxlanHwHerVtepStatusDir_;
   Vek::Watch<TunnelCliClearConfig const> const clearConfig_;
   Vek::Watch<PolicyCliClearConfig const> const policyClearConfig_;
   Vek::Watch<Vxlan::VxlanHwCounter const> const vxlanClearConfig_;
};

} // namespace KoraCounters
