#pragma once
// Adds to the features what depends on more than their own configuration: the size of their counter groups, mirror
// rate limiting for the ingress queues, and, on systems of Jericho chips alone, the choice between ACL, policy-based
// routing and tap aggregation. There a request for ACL counters stands for all three, as far as the selection of the
// command line goes and unless the other two are configured themselves.

#include "kora/KoraCounterFeatureInfo.h"
#include "kora/Status.h"
#include "koracounters/SmAllocationInfo.h"

namespace KoraCounters {

class SpecialCounterFeaturesResolutionSm : public Vek::Entity {
 public:
   SpecialCounterFeaturesResolutionSm( Vek::Ptr<FeatureConfigDir const> const & features,
      Vek::Ptr<Hardware::Kora::CliConfig const> const & cliConfig,
      Vek::Ptr<Hardware::Kora::Status const> const & status, Vek::Ptr<GroupSizeInfo const> const & groupSizes,
      Vek::Ptr<Hardware::Kora::MirrorRateLimitStatus const> const & mirrorRateLimit,
      Vek::Ptr<FeatureConfigDir> const & resolved );

 private:
   using FeatureId = FlexCounters::FeatureId;
   using FeatureAttributes = Hardware::Kora::Counters::FeatureAttributes;

   void handleCounterFeature( FeatureId feature );
   void handleRegularCounterFeature( FeatureId feature );
   void handleTcamCounterFeature();
   void handleGroupSize( FeatureId feature );
   void handleMirrorRateLimitingEnabled();
   void resolveAclPbrTapAgg();
   void resolveFromAcl(
      char const * operation, FeatureId feature, bool configured, bool selected, U8 FeatureAttributes::*shareable );
   FeatureAttributes injectFeatureAttrs( FeatureId feature, FeatureAttributes attributes ) const;

   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<FeatureConfigDir> const resolvedFeatureDir_;
   Vek::Ptr<Hardware::Kora::KoraCounterFeatureInfo const> const koraCounterFeatureInfo_;
   bool const tcamCountersCliSupported_;
   Vek::Watch<FeatureConfigDir const> const featureConfigDir_;
   Vek::Watch<Hardware::Kora::CliConfig const> const koraCliConfig_;
   Vek::Watch<GroupSizeInfo const> const groupSizeInfo_;
   Vek::Watch<Hardware::Kora::MirrorRateLimitStatus const> const mirrorRateLimitStatus_;
};

} // namespace KoraCounters
