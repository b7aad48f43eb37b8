/*
 * Makes sampled flows a kind of published traffic, in which a flow is named by its source address
 * and configure publishes what it is counted under.
 */
#pragma once

#include "flexcounters/FlexCounters.h"
#include "sim/Published.h"

namespace Sim {

class SampledFlows : public PublishedTraffic { // by source, "10.2.0.7". Nobody clears them
 public:
   SampledFlows( Switch & itsSwitch, U32 seed )
      : PublishedTraffic( itsSwitch, seed, { "" }, { FlexCounters::SampledFlowTracking_ } ) {}

   Vek::String kind() const override { return "sampled flow"; }
   void clear( Vek::String const & ) override {}
   void handleClear() override {}

 private:
   Vek::String someObject() override { return Vek::format( "10.2.0.%u", 1 + below( 5 ) ); }
   void configure( Vek::String const & flow, bool there ) override;
   // Has to agree with the number that configure puts into the counter key.
   std::optional<U32> address( Vek::String const & flow, U32, FapId, U32 ) const override { return numberOf( flow ); }
};

} // namespace Sim
