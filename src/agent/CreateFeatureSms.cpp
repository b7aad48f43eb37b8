// The counter features: one machine each, with what it needs beside what all features get. They are made in this order.

#include "agent/CounterAgent.h"
#include "base/AgentTrace.h"
#include "flex/AclCountersControlSm.h"
#include "flex/EgressIpCounterControlSm.h"
#include "flex/MplsLfibCounterControlSm.h"
#include "flex/SubIntfCounterControlSm.h"
#include "flex/SviCounterControlSm.h"
#include "flex/VlanCounterControlSm.h"
#include "flex/VlanTcCounterControlSm.h"
#include "queue/MaxQueueSizeCounterControlSm.h"
#include "queue/QueueCountersControlSm.h"
#include "sampling/EgressEcnCounterControlSm.h"
#include "sampling/Ipv4McastCounterControlSm.h"
#include "sampling/SampledFlowTrackingCounterControlSm.h"
#include "sampling/SflowAccelCounterControlSm.h"
#include "tunnel/DecapGroupCounterControlSm.h"
#include "tunnel/EgressTunnelCounterControlSm.h"
#include "tunnel/GreTunnelIntfCounterControlSm.h"
#include "tunnel/VtepDecapCounterControlSm.h"

namespace KoraCounters {

using namespace FlexCounters;

// Without those that toggles have switched off.
template<class Sm, class... Inputs>
void Agent::createFeatureSm( Inputs const &... inputs ) {
   // A copy, because the next line removes ids from it and the machine's own list must stay whole.
   std::vector<FeatureId> ids = Sm::features;
   std::erase_if( ids, Hardware::Kora::AclCountersUtil::isSwitchedOff );
   // With no feature left the machine is not made at all, and the directory gets no entry for it.
   if( ids.empty() )
      return;
   auto const sm = Vek::make<Sm>( counterEngineStatus(), flexCounterCommonSmInfo(), inputs... );
   // One machine serves all of its remaining features. If it lists three and one is switched off,
   // the directory gets two entries that lead to the same object.
   for( FeatureId const id : ids )
      flexCounterSmDir()->flexCounterSmTableIs( id, sm );
}

// Runs from doInit, before any machine exists, so the classes offer their mounts through static
// functions. Switched-off features are mounted too, since isSwitchedOff is asked only in
// createFeatureSm. A class that gains a mounts function has to be added to this list, as the group
// is closed soon afterwards.
void Agent::doFlexCounterFeatureMounts( Vek::Ptr<Keldo::MountGroup> const & mounts ) {
   VEK_TRACE( agentTrace, 8, "Agent::doFlexCounterFeatureMounts" );
   for( auto const & mountsOf : { MplsLfibCounterControlSm::mounts, EgressTunnelCounterControlSm::mounts,
           Ipv4McastCounterControlSm::mounts, SflowAccelCounterControlSm::mounts, SviCounterControlSm::mounts,
           SubIntfCounterControlSm::mounts, DecapGroupCounterControlSm::mounts, VtepDecapCounterControlSm::mounts,
           GreTunnelIntfCounterControlSm::mounts } )
      for( Keldo::Mount const & mount : mountsOf() )
         mounts->doMount( mount );
}

void Agent::createFeatureSms() {
   // Comes first because createFeatureSm enters each machine here.
   flexCounterSmDirIs( Vek::make<FlexCounterSmDir>() );
   createFeatureSm<QueueCountersControlSm>( tmMapping(), trafficClassMapping(), lagConfig(), ethLagIntfConfigDir(),
      voqStatus(), intfDiscardCounters(), intfQueueCounters() );
   // One KnownIntfs, and one VLAN helper built on it, are shared by the IP, VLAN, sub-interface
   // and SVI machines below, so that these work from the same set of interfaces. The L3 table must
   // already have been set by doCreateSms.
   auto const knownIntfs = Vek::make<KnownIntfs>( flexCounterCommonSmInfo(), uxoL3IntfData()->uxoL3IntfTable() );
   auto const vlanCounters = Vek::make<VlanCommonCountersHelper>( knownIntfs );
   createFeatureSm<AclCountersControlSm>();
   createFeatureSm<MplsLfibCounterControlSm>();
   createFeatureSm<EgressTunnelCounterControlSm>();
   createFeatureSm<Ipv4McastCounterControlSm>();
   createFeatureSm<IpCounterControlSm>( vlanCounters, bridgingHwEnabled(), knownIntfs );
   createFeatureSm<EgressIpCounterControlSm>( bridgingHwEnabled(), knownIntfs );
   createFeatureSm<MaxQueueSizeCounterControlSm>();
   createFeatureSm<SflowAccelCounterControlSm>( ireEventorCounterTable(), coprocessorAssociatedInfo() );
   createFeatureSm<VlanCounterControlSm>( bridgingHwEnabled(), vlanCounters );
   createFeatureSm<VlanTcCounterControlSm>( vlanCounters, knownIntfs );
   createFeatureSm<SubIntfCounterControlSm>( bridgingHwEnabled(), vlanCounters, knownIntfs );
   createFeatureSm<SviCounterControlSm>( bridgingHwEnabled(), vlanCounters, knownIntfs );
   createFeatureSm<DecapGroupCounterControlSm>();
   createFeatureSm<VtepDecapCounterControlSm>();
   createFeatureSm<GreTunnelIntfCounterControlSm>();
   createFeatureSm<EgressEcnCounterControlSm>( ecnCounterStatus(), trafficClassMapping(), qosSliceHwStatusDir() );
   createFeatureSm<SampledFlowTrackingCounterControlSm>();
   // Left until the end, when each machine that was given knownIntfs has been made.
   knownIntfs->cardsAreNew();
}

} // namespace KoraCounters
