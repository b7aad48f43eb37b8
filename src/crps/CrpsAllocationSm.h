#pragma once
// Keeps the published allocation of counter engines in line with the features that are to be counted.
//
//  - A feature is counted on all chip families that can count it, or on none: when it fails on one, the worst failure
//    is logged and the feature loses its engines everywhere. It is then listed as disabled.
//  - At start, features come in order of their priority: what is no longer wanted makes room, then the always-on
//    ones. Whenever engines were given back, all features get another chance.

#include "crps/CrpsAllocator.h"
#include "kora/KoraCounterFeatureInfo.h"

namespace KoraCounters {

class CrpsAllocationSm : public Vek::Entity {
 public:
   CrpsAllocationSm( Vek::Ptr<FeatureConfigDir const> const & features,
      Vek::Ptr<Hardware::Kora::Status const> const & status,
      Vek::Ptr<Hardware::Kora::CounterHwConfig> const & config );

 private:
   using FeatureId = FlexCounters::FeatureId;
   using FeatureAttributes = Hardware::Kora::Counters::FeatureAttributes;

   void handleInitialized();
   void handleFeatureState( FeatureId feature );
   void handleFeatureStates( std::vector<FeatureId> const & features );
   std::vector<FeatureId> featuresByPriority() const;
   void doHandleFeature( FeatureId feature );
   void doAllocateFeature( FeatureId feature, FeatureAttributes const & attributes );
   void doDeallocateFeature( FeatureId feature );

   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Hardware::Kora::CounterHwConfig> const counterEngineHwConfig_;
   Vek::Ptr<Hardware::Kora::KoraCounterFeatureInfo const> const koraCounterFeatureInfo_;
   std::map<Hardware::Kora::FapType, CrpsAllocator> allocators_;
   bool handling_ = false;
   bool pendingFeatureHandlingRequested_ = false;
   Vek::Watch<FeatureConfigDir const> const featureConfigDir_;
};

} // namespace KoraCounters
