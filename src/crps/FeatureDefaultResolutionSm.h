#pragma once
// Settles what "default" means: turns the configured state of each counter feature into a list of those to be counted
// on this platform, with their attributes in the chips' terms.

#include "flexcounters/FeatureConfig.h"
#include "koracounters/SmAllocationInfo.h"

namespace KoraCounters {

class FeatureDefaultResolutionSm : public Vek::Entity {
 public:
   FeatureDefaultResolutionSm( Vek::Ptr<Uxo::FlexCounter::FeatureConfigDir const> const & configured,
      Vek::Ptr<FeatureConfigDir> const & resolved );

 private:
   void handleCounterFeature( FlexCounters::FeatureId feature );

   Vek::Ptr<FeatureConfigDir> const resolvedFeatureDir_;
   Vek::Watch<Uxo::FlexCounter::FeatureConfigDir const> const fcFeatureConfigDir_;
};

} // namespace KoraCounters
