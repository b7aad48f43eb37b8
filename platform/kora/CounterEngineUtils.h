#pragma once
// Questions about the allocation of counter engines, and the state machine that keeps a feature machine's list of
// enabled features.

#include "kora/KoraCounterFeatureInfo.h"
#include "kora/Status.h"

namespace Hardware::Kora {
namespace Counters {

struct CounterEngineUtils {
   // Those of the list that some source counts now.
   static Vek::Ptr<FeatureIdList> featuresEnabled(
      Vek::Ptr<CounterEngineStatus const> const & status, Vek::Ptr<FeatureIdList const> const & features );

   static bool isFeatureEnabled( CounterEngineStatus const & status, FeatureId feature );

   // Whether some chip of this system can count the feature with these attributes.
   static bool isFeatureSupported( FeatureId feature, FeatureAttributes const & attributes,
      Vek::Ptr<KoraCounterFeatureInfo const> const & info, Vek::Ptr<Kora::Status const> const & status );

   // Whether the published configuration has some source count the feature.
   static bool isFeatureAllocated( Vek::Ptr<CounterHwConfig const> const & config, FeatureId feature );

   // From the configuration's terms to the chips'.
   static FeatureAttributes translatePiFeatureAttributestoPd(
      FeatureId feature, FlexCounters::FeatureAttributeState state );
};

} // namespace Counters

// Keeps the enabled list equal to those allowed features that have counter engines, from its making on. While an
// allocation is being published the list stands still: a source whose engines change is gone for a moment.
class CounterEngineStatusHandlerSm : public Vek::Entity {
 public:
   using FeatureIdList = Counters::FeatureIdList;

   CounterEngineStatusHandlerSm( Vek::Ptr<FeatureIdList const> const & allowed,
      Vek::Ptr<FeatureIdList> const & enabled, Vek::Ptr<CounterEngineStatus const> const & status );

 private:
   void handleFeatures();

   Vek::Ptr<FeatureIdList> const enabledFeatures_;
   Vek::Watch<FeatureIdList const> const allowedFeatures_;
   Vek::Watch<CounterEngineStatus const> const counterEngineStatus_;
};

} // namespace Hardware::Kora
