// Entities of another type among those that the agent looks into. All that is there counts on, also after a restart.

#include "kora/Config.h"
#include "koracounters/SmAllocationInfo.h"
#include "tests/road/Road.h"

namespace {

using Sim::Switch;

// Plants an entity of an unexpected type in a directory that the agent reads and checks that the
// other counters still come out right. Each case is a text and a function that does the planting.
// The one test lets traffic flow, plants the stranger under a running agent and checks, then
// restarts the agent with the stranger still in place and checks again.
struct Stranger {
   char const * what;
   void ( *say )( Switch & sw );
};

// The name is deleted first, so that a proper entity already under it gives way to a bare
// Vek::Entity. The path has to lead to a Vek::Dir.
void otherTypeIn( Switch & sw, char const * dir, char const * name ) {
   auto const its = sw.entity<Vek::Dir>( dir );
   its->deleteEntity( name );
   its->entityIs( name, Vek::make<Vek::Entity>( name ) );
}

Stranger const strangers[] = {
   { "another type among the engines' status",
      []( Switch & sw ) { otherTypeIn( sw, "hardware/kora/crps/KoraCounters", "Linecard1" ); } },
   { "another type among the other agent's engines",
      []( Switch & sw ) { otherTypeIn( sw, "hardware/kora/crps/KoraFap", "Linecard1" ); } },
   { "another type among the features wanted",
      []( Switch & sw ) { otherTypeIn( sw, "flexCounter/featureConfigDir", "somebody" ); } },
   { "another type among the features' status",
      []( Switch & sw ) { otherTypeIn( sw, "flexCounter/featureStatusDir", "SampledFlowTracking" ); } },
   { "another type among the tables wanted",
      []( Switch & sw ) { otherTypeIn( sw, "flexCounter/agent/configDir", "somebody" ); } },
   { "another type among the groups",
      []( Switch & sw ) { otherTypeIn( sw, "hardware/kora/counter/groupFeature/config", "somebody" ); } },
   { "another type among the queues' status",
      []( Switch & sw ) { otherTypeIn( sw, "cell/1/qos/hardware/status/slice", "Linecard1" ); } },
   { "another type among the capacities",
      []( Switch & sw ) { otherTypeIn( sw, "hardware/capacity/status", "somebody" ); } },
};

struct Strangers : testing::TestWithParam<Stranger> {};

TEST_P( Strangers, costNothingElse ) {
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( Sim::Traffic * const its : road.sw.traffic() ) {
      its->addSome();
      its->countingIs( true );
   }
   road.start();
   road.forward( 10 );
   GetParam().say( road.sw );
   road.forward( 10 );
   road.check();
   // From here the agent finds the stranger on its start, rather than being told of it while at
   // work.
   road.sw.stop();
   road.start();
   road.forward( 10 );
   road.check();
}

// Cases are named by their index, as gtest takes no spaces or apostrophes in names.
INSTANTIATE_TEST_SUITE_P( Others, Strangers, testing::ValuesIn( strangers ),
   []( auto const & info ) { return std::to_string( info.index ); } );

void PrintTo( Stranger const & its, std::ostream * out ) { *out << its.what; }

} // namespace
