#include "engine/FlexCounterControlSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineStatusHandlerSm;

namespace {
Vek::Trace trace( "FlexCounterControlSm" );
}

FlexCounterControlSm::FlexCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : counterEngineStatus_( status ),
     commonSmInfo_( common ),
     enabledFeatures_( Vek::make<FeatureIdList>(), this,
        { { FeatureIdList::featureIdAttr, &FlexCounterControlSm::doEnableOrDisableFeature } } ) {}

void FlexCounterControlSm::handleInitialized() {
   VEK_TRACE( trace, 1, "handleInitialized" );
   handlerSm_ =
      Vek::make<CounterEngineStatusHandlerSm>( allowedFeatures_, enabledFeatures_.get(), counterEngineStatus_ );
}

void FlexCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   VEK_TRACE( trace, 1, "doEnableOrDisableFeature featureId: ", feature );
   counterMemoryInitializedIs( anyEnabled() );
}

void FlexCounterControlSm::counterMemoryInitializedIs( bool wanted ) {
   if( wanted == counterMemoryInitialized_ )
      return;
   if( wanted )
      setupCounterMemory();
   else
      cleanupCounterMemory();
   counterMemoryInitialized_ = wanted;
}

bool FlexCounterControlSm::anySubIntfL3CounterFeatureEnabled() const {
   VEK_TRACE( trace, 1, "anySubIntfL3CounterFeatureEnabled" );
   auto const features = Vek::make<FeatureIdList>();
   for( FeatureId const feature : { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_,
           FlexCounters::IpVsiIngress_, FlexCounters::IpEgress_ } )
      features->featureIdIs( feature );
   return Hardware::Kora::Counters::CounterEngineUtils::featuresEnabled( counterEngineStatus_, features )
      ->featureIds();
}

} // namespace KoraCounters
