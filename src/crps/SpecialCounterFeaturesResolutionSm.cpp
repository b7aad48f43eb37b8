/*
 * Takes enabled features from one directory and writes them, with completed attributes, to
 * another. A change of a feature, of its group size or of mirror rate limiting goes through
 * handleCounterFeature, which passes the feature on by itself or, where the three that depend on
 * each other are concerned, works out all three together. A change of the command line's selection
 * goes straight to the latter. Both ways pass through injectFeatureAttrs before a feature is
 * written. No result is remembered between calls: each reads the watched directories anew.
 */
#include "crps/SpecialCounterFeaturesResolutionSm.h"

#include "flexcounters/FlexCounters.h"
#include "kora/CounterEngineUtils.h"
#include "vek/Trace.h"

namespace KoraCounters {

using namespace FlexCounters;
using Hardware::Kora::CliConfig;
using Hardware::Kora::MirrorRateLimitStatus;
using Hardware::Kora::Status;
using Hardware::Kora::Counters::CounterEngineUtils;

namespace {

Vek::Trace trace( "SpecialCounterFeaturesResolutionSm" );

// An empty list would pass the loop and count as Jericho alone, hence the assertion. The
// constructor asks once and keeps the answer, so the families must be known before this machine is
// made.
bool hasJerichoOnly( Status const & status ) {
   VEK_ASSERT( status.supportedFapRevMajors() );
   for( auto const & [ major, fapType ] : status.supportedFapRevMajor() )
      if( fapType != Hardware::Kora::fapTypeJericho_ )
         return false;
   return true;
}

} // namespace

SpecialCounterFeaturesResolutionSm::SpecialCounterFeaturesResolutionSm(
   Vek::Ptr<FeatureConfigDir const> const & features, Vek::Ptr<CliConfig const> const & cliConfig,
   Vek::Ptr<Status const> const & status, Vek::Ptr<GroupSizeInfo const> const & groupSizes,
   Vek::Ptr<MirrorRateLimitStatus const> const & mirrorRateLimit, Vek::Ptr<FeatureConfigDir> const & resolved )
   : koraStatus_( status ),
     resolvedFeatureDir_( resolved ),
     koraCounterFeatureInfo_( Hardware::Kora::koraCounterFeatureInfoFactory() ),
     tcamCountersCliSupported_( hasJerichoOnly( *status ) ),
     featureConfigDir_( features, this,
        { { FeatureConfigDir::featureEnabledAttr, &SpecialCounterFeaturesResolutionSm::handleCounterFeature } } ),
     koraCliConfig_( cliConfig, this,
        { { CliConfig::tcamCounterSelectionAttr, &SpecialCounterFeaturesResolutionSm::handleTcamCounterFeature } } ),
     groupSizeInfo_( groupSizes, this,
        { { GroupSizeInfo::groupSizeAttr, &SpecialCounterFeaturesResolutionSm::handleGroupSize } } ),
     mirrorRateLimitStatus_( mirrorRateLimit, this,
        { { MirrorRateLimitStatus::mirrorRateLimitingEnabledAttr,
           &SpecialCounterFeaturesResolutionSm::handleMirrorRateLimitingEnabled } } ) {
   VEK_TRACE( trace, 0, "SpecialCounterFeaturesResolutionSm::handleInitialized" );
   // Features that are off need no call: PBR and tap aggregation can come on only if they or ACL
   // are enabled, and a call for one of these resolves all three.
   for( auto const & [ feature, attributes ] : features->featureEnabled() )
      handleCounterFeature( feature );
}

void SpecialCounterFeaturesResolutionSm::handleCounterFeature( FeatureId feature ) {
   VEK_TRACE( trace, 0, "SpecialCounterFeaturesResolutionSm::handleCounterFeature feature: ", feature );
   // ACL lends the other two its state and attributes, and PBR decides how ACL and tap aggregation
   // are treated, so a change of one resolves all three.
   if( tcamCountersCliSupported_
      && ( feature == AclIngress_ || feature == PbrIngress_ || feature == TapAggIngress_ ) )
      resolveAclPbrTapAgg();
   else
      handleRegularCounterFeature( feature );
}

void SpecialCounterFeaturesResolutionSm::handleRegularCounterFeature( FeatureId feature ) {
   bool const enabled = featureConfigDir_->featureEnabledHas( feature );
   VEK_TRACE( trace, 7, "SpecialCounterFeaturesResolutionSm::handleRegularCounterFeature feature: ", feature );
   VEK_TRACE( trace, 5, "handleRegularCounterFeature", enabled ? " Adding " : " Removing ", feature );
   if( enabled )
      resolvedFeatureDir_->featureEnabledIs(
         feature, injectFeatureAttrs( feature, featureConfigDir_->featureEnabled( feature ) ) );
   else
      resolvedFeatureDir_->featureEnabledDel( feature );
}

void SpecialCounterFeaturesResolutionSm::handleTcamCounterFeature() {
   VEK_TRACE( trace, 0, "SpecialCounterFeaturesResolutionSm::handleTcamCounterFeature" );
   if( tcamCountersCliSupported_ )
      resolveAclPbrTapAgg();
   else
      VEK_TRACE( trace, 9, "handleTcamCounterFeature Ignoring tcamCounterFeature" );
}

void SpecialCounterFeaturesResolutionSm::handleGroupSize( FeatureId feature ) {
   VEK_TRACE( trace, 0, "SpecialCounterFeaturesResolutionSm::handleGroupSize( ", feature, " )" );
   // Not handleRegularCounterFeature: a PBR that is on merely because of ACL isn't enabled in its
   // own right, and would be deleted there.
   handleCounterFeature( feature );
}

void SpecialCounterFeaturesResolutionSm::handleMirrorRateLimitingEnabled() {
   VEK_TRACE( trace, 0, "SpecialCounterFeaturesResolutionSm::handleMirrorRateLimitingEnabled",
      " mirrorRateLimitingEnabled: ", mirrorRateLimitStatus_->mirrorRateLimitingEnabled() );
   handleCounterFeature( IngressVoq_ );
}

// With ACL alone enabled, selection 0 turns on all three, 1 just ACL, 2 just PBR, and a higher one
// none. If PBR is enabled itself, ACL and PBR follow their own configuration whatever the
// selection, and tap aggregation follows ACL unless it is configured too.
void SpecialCounterFeaturesResolutionSm::resolveAclPbrTapAgg() {
   U32 const selection = koraCliConfig_->tcamCounterSelection();
   VEK_TRACE( trace, 7, "SpecialCounterFeaturesResolutionSm::resolveAclPbrTapAgg tcamCounterSelection: ", selection );
   bool const pbr = featureConfigDir_->featureEnabledHas( PbrIngress_ );
   bool const tapAgg = featureConfigDir_->featureEnabledHas( TapAggIngress_ );
   resolveFromAcl( "resolveAcl", AclIngress_, pbr, selection <= 1, nullptr );
   resolveFromAcl(
      "resolvePbr", PbrIngress_, pbr, selection == 0 || selection == 2, &FeatureAttributes::pbrShareable );
   resolveFromAcl(
      "resolveTapAgg", TapAggIngress_, tapAgg, selection == 0 || pbr, &FeatureAttributes::tapAggShareable );
}

void SpecialCounterFeaturesResolutionSm::resolveFromAcl(
   char const * operation, FeatureId feature, bool configured, bool selected, U8 FeatureAttributes::*shareable ) {
   VEK_TRACE( trace, 7, "SpecialCounterFeaturesResolutionSm::", operation );
   if( configured ) {
      VEK_TRACE( trace, 9, operation, " Ignoring tcamCounterFeature" );
      handleRegularCounterFeature( feature );
      return;
   }
   bool const enabled = selected && featureConfigDir_->featureEnabledHas( AclIngress_ );
   VEK_TRACE( trace, 5, operation, enabled ? " Adding " : " Removing ", feature );
   if( !enabled ) {
      resolvedFeatureDir_->featureEnabledDel( feature );
      return;
   }
   // A copy, so the mark set below stays out of ACL's own entry. A null shareable, as for ACL
   // itself, sets none. Features configured themselves have left above and keep their own
   // attributes.
   FeatureAttributes attributes = featureConfigDir_->featureEnabled( AclIngress_ );
   if( shareable ) {
      VEK_TRACE( trace, 6, operation, " setting shareable feature attribute for ", feature );
      attributes.*shareable = 1;
   }
   // The target feature goes in, not ACL, so that borrowed attributes still get the group size of
   // the feature they are written for.
   resolvedFeatureDir_->featureEnabledIs( feature, injectFeatureAttrs( feature, attributes ) );
}

SpecialCounterFeaturesResolutionSm::FeatureAttributes SpecialCounterFeaturesResolutionSm::injectFeatureAttrs(
   FeatureId feature, FeatureAttributes attributes ) const {
   VEK_TRACE( trace, 7, "SpecialCounterFeaturesResolutionSm::injectFeatureAttrs( ", feature, ", ", attributes, " )" );
   // Whoever programs groups of features sets their sizes. Nobody does so yet, and each feature counts alone.
   attributes.groupSize = groupSizeInfo_->groupSizeHas( feature ) ? groupSizeInfo_->groupSize( feature ) : 1;
   if( attributes.groupSize != 1 )
      VEK_TRACE( trace, 5, "injectGroupSize Setting groupSize ", attributes.groupSize, " for ", feature );
   // Asks whether the feature can have rate limiting at all, hence the fixed 1; the actual setting
   // is read below. Where it can't, the attribute stays as it came in.
   if( feature == IngressVoq_
      && CounterEngineUtils::isFeatureSupported(
         feature, { .mirrorRateLimit = 1 }, koraCounterFeatureInfo_, koraStatus_ ) )
      attributes.mirrorRateLimit = mirrorRateLimitStatus_->mirrorRateLimitingEnabled();
   return attributes;
}

} // namespace KoraCounters
