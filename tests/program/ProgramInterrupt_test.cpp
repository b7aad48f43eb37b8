/*
 * Zeroes single table entries on core 1 of a simulated chip and checks what writes them back. The
 * fixture starts the agent and runs the switch for 1 before each test; afterwards a failed count
 * on core 1 shows the damage and a successful one the repair. One test repairs through reported
 * interrupts, the other by letting time pass.
 */
#include "ProgramSwitch.h"

#include "flexcounters/FlexCounters.h"

namespace ProgramTest {
namespace {

struct ProgramInterrupt : testing::Test {
   ProgramInterrupt() {
      s.start();
      s.sw.run( 1 );
   }

   void corrupt( AsicUtils::ChipAsicBase const & table, U32 index ) {
      s.chip()->wordsIs( Sim::Chip::place( table, 1, index ), { 0 } );
   }

   ProgramSwitch s;
};

TEST_F( ProgramInterrupt, RestoresTheTableThatItNames ) {
   struct {
      char const * fap;
      U32 interrupt;
      F64 reported;
      bool restores;
   } const cases[] = {
      { "Fap3/0", 81316, 5, true }, { "Fap3/0", 81317, 5, true }, { "Fap3/0", 80905, 5, false }, // another table
      { "Fap3/0", 91274, 5, false },                                                             // of another chip
      { "Fap5/0", 81316, 5, false },                                                             // no such chip
      { "Fap3/0", 81316, 0, false },                                                             // withdrawn
   };
   for( auto const & c : cases ) {
      SCOPED_TRACE( Vek::format( "%s %u", c.fap, c.interrupt ) );
      corrupt( CrpsTables::Enabled(), 1 );
      // Stops the test if zeroing the entry had no effect, since the check below would then prove
      // nothing. Each round zeroes it anew because an earlier round may have repaired it.
      ASSERT_FALSE( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ) );
      s.agent().interrupts->interruptLastReportedTimeIs( { c.fap, c.interrupt }, c.reported );
      s.sw.run( 1 );
      EXPECT_EQ( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ).has_value(), c.restores );
   }
   EXPECT_EQ( s.agent().interrupts->interrupts(), 12 );
}

TEST_F( ProgramInterrupt, RefreshesTheOthersNowAndThen ) {
   corrupt( CrpsTables::Engines(), 1 );
   // With the 1 from the fixture this makes 299, too early for a refresh; the next 2 make 301. The
   // later 300 reach 601, enough for a second refresh, which fits the version 2 below.
   s.sw.run( 298 );
   EXPECT_FALSE( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ) );
   s.sw.run( 2 );
   EXPECT_TRUE( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ) );
   corrupt( CrpsTables::Features(), CrpsTables::featureEntry( { 1, 1 }, IngressVoq_ ) );
   EXPECT_FALSE( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ) );
   s.sw.run( 300 );
   EXPECT_TRUE( s.chip()->count( IngressVoq_, 1, 0, 64, 1 ) );
   EXPECT_EQ( s.agent().download->blockDownloadVersion(), 2 );
}

} // namespace
} // namespace ProgramTest
