// The counter features: one machine each, with the ids that it counts and what it needs beside what all features get.
// They are made in this order.

#include "agent/CounterAgent.h"
#include "flex/AclCountersControlSm.h"
#include "flex/MplsLfibCounterControlSm.h"
#include "flex/SubIntfCounterControlSm.h"
#include "flex/SviCounterControlSm.h"
#include "flex/VlanCounterControlSm.h"
#include "flex/VlanTcCounterControlSm.h"
#include "queue/MaxQueueSizeCounterControlSm.h"
#include "queue/QueueCountersControlSm.h"

namespace KoraCounters {

using namespace FlexCounters;

// A machine that is left with no id, since toggles have switched its features off, goes at once.
template<class Sm, class... Inputs>
void Agent::createFeatureSm( std::initializer_list<FeatureId> ids, Inputs const &... inputs ) {
   auto const sm = Vek::make<Sm>( counterEngineStatus(), flexCounterCommonSmInfo(), inputs... );
   for( FeatureId const id : ids )
      if( !Hardware::Kora::AclCountersUtil::isSwitchedOff( id ) )
         flexCounterSmDir()->flexCounterSmTableIs( id, sm );
}

void Agent::createFeatureSms() {
   flexCounterSmDirIs( Vek::make<FlexCounterSmDir>() );
   createFeatureSm<QueueCountersControlSm>( { IngressVoq_, EgressQueue_ }, tmMapping(), trafficClassMapping(),
      lagConfig(), ethLagIntfConfigDir(), voqStatus(), intfDiscardCounters(), intfQueueCounters() );
   createFeatureSm<AclCountersControlSm>(
      { Acl15_, AclIngress_, Acl46_, Acl50_, Acl42_, Acl47_, PbrIngress_, Acl18_, Acl19_, Acl20_, TapAggIngress_ } );
   auto const uxoL3IntfTable = uxoL3IntfData()->uxoL3IntfTable();
   createFeatureSm<MplsLfibCounterControlSm>( { MplsLfib_ } );
   createFeatureSm<MaxQueueSizeCounterControlSm>( { MaxQueueSize_ } );
   auto const vlanCommonCounters = Vek::make<VlanCommonCountersHelper>( uxoL3IntfTable );
   createFeatureSm<VlanCounterControlSm>( { VlanIngress_, VlanEgress_ }, bridgingHwEnabled(), vlanCommonCounters );
   createFeatureSm<VlanTcCounterControlSm>( { VlanTcIngress_ }, vlanCommonCounters, uxoL3IntfTable );
   createFeatureSm<SubIntfCounterControlSm>(
      { SubIntfL2Ingress_, SubIntfL2Egress_, SubIntfL3Ingress_, SubIntfL3Egress_ }, bridgingHwEnabled(),
      vlanCommonCounters );
   createFeatureSm<SviCounterControlSm>( { SviIngress_, SviEgress_ }, bridgingHwEnabled(), vlanCommonCounters );
}

} // namespace KoraCounters
