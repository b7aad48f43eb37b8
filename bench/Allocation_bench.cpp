// How long sharing out the counter engines takes at start, with all features on all chip families. Not all fit, so
// this includes what it takes to find that out.

#include "crps/CrpsAllocationSm.h"
#include "vek/Trace.h"

#include <benchmark/benchmark.h>

namespace {

using namespace Hardware::Kora;

Vek::Ptr<Status> allFamilies() {
   auto const status = Vek::make<Status>();
   for( FapRevMajor const major : { majorArad_, majorJericho_, majorJericho2_ } )
      status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
   return status;
}

Vek::Ptr<KoraCounters::FeatureConfigDir> allFeatures() {
   auto const features = Vek::make<KoraCounters::FeatureConfigDir>();
   for( auto const & [ feature, supported ] : CrpsCounters::crpsAllocationInfoFactory()->isSupportedCrpsFeature() )
      features->featureEnabledIs( feature, {} );
   return features;
}

void allocateAllFeatures( benchmark::State & state ) {
   Vek::LogHandle::sinkIs( []( auto const &... ) {} );
   auto const status = allFamilies();
   auto const features = allFeatures();
   for( auto _ : state )
      Vek::make<KoraCounters::CrpsAllocationSm>( features, status, Vek::make<CounterHwConfig>() );
   Vek::LogHandle::sinkIs( nullptr );
}

BENCHMARK( allocateAllFeatures );

} // namespace
