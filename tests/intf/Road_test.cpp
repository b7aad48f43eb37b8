#include "tests/intf/IntfTest.h"

namespace KoraCounters {
namespace {

TEST_F( IntfTest, countsWhatAJerichoPortReceivesAndSends ) {
   sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->pollIntervalIs( 1 );
   start( Sim::JerichoB0 );
   for( U64 poll = 1; poll != 3; ++poll ) {
      count( { { 0x6d, 100 }, { 0x90, 40 }, { 0x48, 5 }, { 0x4a, 1 }, { 0x4c, 2 }, { 0x4f, 3 }, { 0x49, 4 },
         { 0x58, 3 } } );
      sw.run( poll == 1 ? 1.05 : 1 );
      EXPECT_EQ( agent->intfStatus()->pollCount(), poll );
      EXPECT_EQ( agent->intfStatus()->fetchCount(), poll );
      auto const its = published();
      EXPECT_EQ( its.intfStatistics.counter[ 3 ], 100 * poll );
      EXPECT_EQ( its.intfStatistics.counter[ 0 ], 40 * poll );
      EXPECT_EQ( its.ethStatistics.counter[ 24 ], 8 * poll );
      EXPECT_EQ( its.ethStatistics.counter[ 25 ], 7 * poll );
      auto const trend = agent->flowTrendStatus()->flowTrend( "MacCounters" );
      EXPECT_EQ( trend.packets.inUcastPkts, 100 );
      EXPECT_EQ( trend.packets.outUcastPkts, 40 );
   }
}

} // namespace
} // namespace KoraCounters
