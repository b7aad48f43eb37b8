// The counter features: one machine each, with what it needs beside what all features get. They are made in this order.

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

using Hardware::Kora::AclCountersUtil;

template<class Sm, class... Inputs>
void Agent::createFeatureSm( Inputs const &... inputs ) {
   auto const sm = Vek::make<Sm>( counterEngineStatus(), flexCounterCommonSmInfo(), inputs... );
   for( FeatureId const id : sm->features() )
      if( !AclCountersUtil::isSwitchedOff( id ) )
         flexCounterSmDir()->flexCounterSmTableIs( id, sm );
}

void Agent::createFeatureSms() {
   flexCounterSmDirIs( Vek::make<FlexCounterSmDir>() );
   createFeatureSm<QueueCountersControlSm>( tmMapping(), trafficClassMapping(), lagConfig(), ethLagIntfConfigDir(),
      voqStatus(), intfDiscardCounters(), intfQueueCounters() );
   auto const uxoL3IntfTable = uxoL3IntfData()->uxoL3IntfTable();
   auto const vlanCounters = Vek::make<VlanCommonCountersHelper>( uxoL3IntfTable );
   if( !AclCountersUtil::isSwitchedOff( FlexCounters::AclIngress_ ) )
      createFeatureSm<AclCountersControlSm>();
   createFeatureSm<MplsLfibCounterControlSm>();
   createFeatureSm<EgressTunnelCounterControlSm>();
   createFeatureSm<Ipv4McastCounterControlSm>();
   createFeatureSm<IpCounterControlSm>( vlanCounters, bridgingHwEnabled(), uxoL3IntfTable );
   createFeatureSm<EgressIpCounterControlSm>( bridgingHwEnabled(), uxoL3IntfTable );
   createFeatureSm<MaxQueueSizeCounterControlSm>();
   createFeatureSm<SflowAccelCounterControlSm>( ireEventorCounterTable() );
   createFeatureSm<VlanCounterControlSm>( bridgingHwEnabled(), vlanCounters );
   createFeatureSm<VlanTcCounterControlSm>( vlanCounters, uxoL3IntfTable );
   createFeatureSm<SubIntfCounterControlSm>( bridgingHwEnabled(), vlanCounters );
   createFeatureSm<SviCounterControlSm>( bridgingHwEnabled(), vlanCounters );
   createFeatureSm<DecapGroupCounterControlSm>();
   createFeatureSm<VtepDecapCounterControlSm>();
   createFeatureSm<GreTunnelIntfCounterControlSm>();
   createFeatureSm<EgressEcnCounterControlSm>( ecnCounterStatus(), trafficClassMapping(), qosSliceHwStatusDir() );
   createFeatureSm<SampledFlowTrackingCounterControlSm>();
}

} // namespace KoraCounters
