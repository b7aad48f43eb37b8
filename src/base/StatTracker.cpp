/*
 * Keeps running statistics without storing the values: recordEvent folds a value into the
 * extremes, the mean and a sum of squares, from which the deviation is worked out when asked for.
 * The time trackers feed tick differences into the same sums. A zero time stamp stands for no
 * start, and the resets clear it along with the sums.
 */
#include "base/StatTracker.h"

#include "vek/Loop.h"
#include "vek/Trace.h"
#include "vek/Value.h"

#include <cmath>

namespace KoraCounters {

namespace {

Vek::Trace trace( "StatTracker" );

U64 nanoseconds( F64 ticks ) {
   F64 const rate = Vek::System::cyclesPerSecond();
   return rate > 0 ? static_cast<U64>( ticks / rate * 1e9 ) : 0;
}

} // namespace

void StatTracker::recordEvent( U64 value ) { // Welford's method
   minValue_ = std::min( minValue_, value );
   maxValue_ = std::max( maxValue_, value );
   F64 const x = static_cast<F64>( value );
   // For 2 and then 4: the second step has fromOldMean 2, the mean goes from 2 to 3, and the sum
   // grows by ( 4 - 3 ) * 2 = 2. The deviation is then sqrt( 2 / 2 ) = 1. The sum needs the
   // distance from both means, so the old one is taken before the update.
   F64 const fromOldMean = x - meanValue_;
   meanValue_ += fromOldMean / static_cast<F64>( ++numEvents_ );
   sdSTerm_ += ( x - meanValue_ ) * fromOldMean;
}

void StatTracker::reset() {
   VEK_TRACE( trace, 9, "StatTracker::reset, now(): ", Vek::System::currentTime() );
   minValue_ = ~0ull;
   maxValue_ = numEvents_ = 0;
   meanValue_ = sdSTerm_ = 0;
}

F64 StatTracker::standardDeviation() const {
   return numEvents_ && sdSTerm_ > 0 ? std::sqrt( sdSTerm_ / static_cast<F64>( numEvents_ ) ) : 0;
}

F64 StatTracker::relativeStandardDeviation() const { return mean() ? standardDeviation() / mean() : 0; }

Vek::String StatTracker::pretty() const {
   return Vek::format( "events: %llu, min: %llu, max: %llu, mean: %f, sd: %f", numEvents_, minValue_, maxValue_,
      mean(), standardDeviation() );
}

// Without events the minimum is all ones and would convert to a huge time.
U64 TscStatTracker::minNs() const { return numEvents() ? nanoseconds( static_cast<F64>( minValue() ) ) : 0; }

U64 TscStatTracker::maxNs() const { return nanoseconds( static_cast<F64>( maxValue() ) ); }

U64 TscStatTracker::meanNs() const { return nanoseconds( mean() ); }

U64 TscStatTracker::standardDeviationNs() const { return nanoseconds( standardDeviation() ); }

Vek::String TscStatTracker::pretty() const {
   return Vek::format( "events: %llu, min: %llu ns, max: %llu ns, mean: %llu ns, sd: %llu ns", numEvents(), minNs(),
      maxNs(), meanNs(), standardDeviationNs() );
}

void DurationStatTracker::recordBegin() { eventBeginTime_ = Vek::System::cycles(); }

void DurationStatTracker::recordEnd() {
   if( eventBeginTime_ )
      recordEvent( Vek::System::cycles() - eventBeginTime_ );
}

void DurationStatTracker::reset() {
   VEK_TRACE( trace, 9, "DurationStatTracker::reset, now(): ", Vek::System::currentTime() );
   TscStatTracker::reset();
   eventBeginTime_ = 0;
}

// The first call after a reset just sets the start, so n calls give n - 1 intervals.
void SinceLastStatTracker::recordNow() {
   U64 const now = Vek::System::cycles();
   if( lastEventTime_ )
      recordEvent( now - lastEventTime_ );
   lastEventTime_ = now;
}

void SinceLastStatTracker::reset() {
   VEK_TRACE( trace, 9, "SinceLastStatTracker::reset, now(): ", Vek::System::currentTime() );
   TscStatTracker::reset();
   lastEventTime_ = 0;
}

} // namespace KoraCounters
