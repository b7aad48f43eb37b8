// The counter features: one machine each, with the ids that it counts and what it needs beside what all features get.
// They are made in this order.

#include "agent/CounterAgent.h"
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
void Agent::createFeatureSm( std::vector<FeatureId> ids, Inputs const &... inputs ) {
   std::erase_if( ids, Hardware::Kora::AclCountersUtil::isSwitchedOff );
   if( ids.empty() )
      return;
   auto const sm = Vek::make<Sm>( counterEngineStatus(), flexCounterCommonSmInfo(), inputs... );
   for( FeatureId const id : ids )
      flexCounterSmDir()->flexCounterSmTableIs( id, sm );
}

void Agent::createFeatureSms() {
   flexCounterSmDirIs( Vek::make<FlexCounterSmDir>() );
   createFeatureSm<QueueCountersControlSm>( { IngressVoq_, EgressQueue_ }, tmMapping(), trafficClassMapping(),
      lagConfig(), ethLagIntfConfigDir(), voqStatus(), intfDiscardCounters(), intfQueueCounters() );
   auto const knownIntfs = Vek::make<KnownIntfs>( flexCounterCommonSmInfo(), uxoL3IntfData()->uxoL3IntfTable() );
   auto const vlanCounters = Vek::make<VlanCommonCountersHelper>( knownIntfs );
   createFeatureSm<AclCountersControlSm>(
      { Acl15_, AclIngress_, Acl46_, Acl50_, Acl42_, Acl47_, PbrIngress_, Acl18_, Acl19_, Acl20_, TapAggIngress_ } );
   createFeatureSm<MplsLfibCounterControlSm>( { MplsLfib_ } );
   createFeatureSm<EgressTunnelCounterControlSm>( { EgressTunnel_, EgressTunnel32_, EgressTunnel28_ } );
   createFeatureSm<Ipv4McastCounterControlSm>( { Ipv4Mcast_ } );
   createFeatureSm<IpCounterControlSm>(
      { IpIngress_, IpVsiIngress_, IpIngress30_ }, vlanCounters, bridgingHwEnabled(), knownIntfs );
   createFeatureSm<EgressIpCounterControlSm>( { IpEgress_ }, bridgingHwEnabled(), knownIntfs );
   createFeatureSm<MaxQueueSizeCounterControlSm>( { MaxQueueSize_ } );
   createFeatureSm<SflowAccelCounterControlSm>( { SflowAccel_ }, ireEventorCounterTable() );
   createFeatureSm<VlanCounterControlSm>( { VlanIngress_, VlanEgress_ }, bridgingHwEnabled(), vlanCounters );
   createFeatureSm<VlanTcCounterControlSm>( { VlanTcIngress_ }, vlanCounters, knownIntfs );
   createFeatureSm<SubIntfCounterControlSm>(
      { SubIntfL2Ingress_, SubIntfL2Egress_, SubIntfL3Ingress_, SubIntfL3Egress_ }, bridgingHwEnabled(), vlanCounters,
      knownIntfs );
   createFeatureSm<SviCounterControlSm>( { SviIngress_, SviEgress_ }, bridgingHwEnabled(), vlanCounters );
   createFeatureSm<DecapGroupCounterControlSm>( { DecapGroup_ } );
   createFeatureSm<VtepDecapCounterControlSm>( { VtepDecap_ } );
   createFeatureSm<GreTunnelIntfCounterControlSm>( { GreTunnelIntfIngress_, GreTunnelIntfEgress_ } );
   createFeatureSm<EgressEcnCounterControlSm>(
      { EgressEcn_ }, ecnCounterStatus(), trafficClassMapping(), qosSliceHwStatusDir() );
   createFeatureSm<SampledFlowTrackingCounterControlSm>( { SampledFlowTracking_ } );
}

} // namespace KoraCounters
