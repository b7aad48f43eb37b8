/*
 * Feeds the trackers plain values, measured durations and the gaps between calls, and compares
 * their statistics with numbers worked out by hand. The tests of durations set the time themselves
 * through TimeTest, so their results are exact. The tracker that runs on the cycle counter is used
 * before main() begins, and its test looks at the stored answer later.
 */
#include "base/StatTracker.h"

#include "vek/Loop.h"

#include <gtest/gtest.h>

using namespace KoraCounters;

namespace {

// While a process starts, the rate of its cycle counter isn't known yet.
U64 const meanAtStart = [] {
   TscStatTracker tracker;
   tracker.recordEvent( 1000 );
   return tracker.meanNs();
}();

TEST( StatTracker, anAnswerBeforeTheRateIsKnown ) { EXPECT_LE( meanAtStart, 10'000 ); }

TEST( StatTracker, momentsOfAStream ) {
   StatTracker tracker;
   EXPECT_EQ( tracker.pretty(), "events: 0, min: 18446744073709551615, max: 0, mean: 0.000000, sd: 0.000000" );
   EXPECT_EQ( tracker.relativeStandardDeviation(), 0 );
   // The small parts have the mean 5 and squared deviations that sum to 32. 32 / 8 = 4 gives the
   // deviation 2, so the divisor is the number of events, not one less.
   for( U64 const value : { 2, 4, 4, 4, 5, 5, 7, 9 } )
      tracker.recordEvent( value + 1'000'000'000'000 ); // where a plain sum of squares has lost the small digits
   EXPECT_EQ( tracker.numEvents(), 8 );
   EXPECT_EQ( tracker.minValue(), 1'000'000'000'002 );
   EXPECT_EQ( tracker.maxValue(), 1'000'000'000'009 );
   EXPECT_DOUBLE_EQ( tracker.mean(), 1'000'000'000'005 );
   EXPECT_NEAR( tracker.standardDeviation(), 2, 1e-3 );
   tracker.reset();
   EXPECT_EQ( tracker.numEvents(), 0 );
   EXPECT_EQ( tracker.maxValue(), 0 );
}

struct TimeTest : testing::Test {
   TimeTest() { Vek::System::timeIs( 1000 ); }

   static void pass( Vek::Seconds time ) { Vek::System::timeIs( Vek::System::currentTime() + time ); }
};

TEST_F( TimeTest, durations ) {
   auto const tracker = Vek::make<DurationStatTracker>();
   EXPECT_EQ( tracker->minNs(), 0 );
   tracker->recordEnd(); // of something that began before the tracker
   for( Vek::Seconds const time : { 0.25, 0.5 } ) {
      RaiiDurationStatTracker const measured( tracker );
      pass( time );
   }
   // Time outside a measured scope must not enter the statistics.
   pass( 5 );
   EXPECT_EQ(
      tracker->pretty(), "events: 2, min: 250000000 ns, max: 500000000 ns, mean: 375000000 ns, sd: 125000000 ns" );
}

TEST_F( TimeTest, sinceTheLastCall ) {
   SinceLastStatTracker tracker;
   // Three calls bound two intervals, and the last half second stays open.
   for( U32 call = 0; call != 3; ++call ) {
      tracker.recordNow();
      pass( 0.5 );
   }
   EXPECT_EQ( tracker.numEvents(), 2 );
   EXPECT_EQ( tracker.meanNs(), 500'000'000 );
   tracker.reset();
   tracker.recordNow();
   EXPECT_EQ( tracker.numEvents(), 0 ) << "the pause before a reset isn't an interval";
}

} // namespace
