// The counter features: one machine each, with the ids that it counts and what it needs beside what all features get.
// They are made in this order.

#include "agent/CounterAgent.h"
#include "flex/VlanCounterControlSm.h"

namespace KoraCounters {

using namespace FlexCounters;

template<class Sm, class... Inputs>
void Agent::createFeatureSm( std::initializer_list<FeatureId> ids, Inputs const &... inputs ) {
   auto const sm = Vek::make<Sm>( counterEngineStatus(), flexCounterCommonSmInfo(), inputs... );
   for( FeatureId const id : ids )
      flexCounterSmDir()->flexCounterSmTableIs( id, sm );
}

void Agent::createFeatureSms() {
   flexCounterSmDirIs( Vek::make<FlexCounterSmDir>() );
   auto const vlanCommonCounters = Vek::make<VlanCommonCountersHelper>();
   createFeatureSm<VlanCounterControlSm>( { VlanIngress_, VlanEgress_ }, bridgingHwEnabled(), vlanCommonCounters );
}

} // namespace KoraCounters
