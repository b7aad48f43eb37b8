/*
 * Each notification, whether for a feature's state or its attributes, leads to the same handler,
 * which reads both anew and either writes the feature to the resolved directory or takes it out
 * there. The constructor sends the features that have a state already down the same path, so a
 * start and a later change give the same result.
 */
#include "crps/FeatureDefaultResolutionSm.h"

#include "kora/CounterEngineUtils.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Configured = Uxo::FlexCounter::FeatureConfigDir;
using Hardware::Kora::Counters::CounterEngineUtils;

namespace {

Vek::Trace trace( "FeatureDefaultResolutionSm" );

// The switch has no default label, so a state outside the three ends at the trace and counts as
// disabled.
bool isEnabled( FlexCounters::FeatureId feature, Uxo::FlexCounter::ConfigState state ) {
   switch( state ) {
   case Uxo::FlexCounter::disabled_:
      return false;
   case Uxo::FlexCounter::enabled_:
      return true;
   case Uxo::FlexCounter::default_:
      return Hardware::Kora::CrpsCounters::crpsAllocationInfoFactory()->isDefaultCrpsFeature( feature );
   }
   VEK_TRACE( trace, 0, "Invalid counter feature config state ", state, " of feature ", feature );
   return false;
}

} // namespace

FeatureDefaultResolutionSm::FeatureDefaultResolutionSm(
   Vek::Ptr<Configured const> const & configured, Vek::Ptr<FeatureConfigDir> const & resolved )
   : resolvedFeatureDir_( resolved ),
     fcFeatureConfigDir_( configured, this,
        { { Configured::featureAttr, &FeatureDefaultResolutionSm::handleCounterFeature },
           { Configured::featureAttributeAttr, &FeatureDefaultResolutionSm::handleCounterFeature } } ) {
   VEK_TRACE( trace, 0, "FeatureDefaultResolutionSm::handleInitialized" );
   VEK_ASSERT( !resolved->featureEnableds() ); // nobody would take out what others had left there
   for( auto const & [ feature, state ] : configured->feature() )
      handleCounterFeature( feature );
}

// Works from the current values and not from what changed: attributes that arrive while a feature
// is off have no effect until its state turns it on, and are read then.
void FeatureDefaultResolutionSm::handleCounterFeature( FlexCounters::FeatureId feature ) {
   auto const state = fcFeatureConfigDir_->feature( feature );
   auto const attributes = fcFeatureConfigDir_->featureAttribute( feature );
   VEK_TRACE( trace, 7, "FeatureDefaultResolutionSm::handleCounterFeature feature: ", feature, ", state: ", state,
      ", pi attr: ", attributes );
   if( isEnabled( feature, state ) )
      resolvedFeatureDir_->featureEnabledIs(
         feature, CounterEngineUtils::translatePiFeatureAttributestoPd( feature, attributes ) );
   else
      resolvedFeatureDir_->featureEnabledDel( feature );
}

} // namespace KoraCounters
