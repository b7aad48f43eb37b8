/*
 * Tells the time and runs whatever is due. A pass runs posted activities first, then timers whose
 * time has come, then the handlers of readable descriptors; run() repeats this and lets poll()
 * sleep until the next due time. Timers enter and leave the manager's ordered set through
 * timeMinIs(), and runDue() takes out those it fires. Once timeIs() has set a time by hand, the
 * clock functions answer from it, and runUntil() moves it from timer to timer instead of waiting.
 */
#include "vek/Loop.h"

#include "vek/Env.h"

#include <cmath>
#include <poll.h>
#include <time.h>
#include <vector>

#if defined( __x86_64__ ) || defined( __i386__ )
#include <x86intrin.h>
#endif

namespace Vek {

namespace {

Seconds handTime = 0; // 0: the machine's own clock
constexpr Seconds handTimeUtcBase = 1'700'000'000;
constexpr F64 simulatedCyclesPerSecond = 2e9;

Seconds clockTime( clockid_t clock ) {
   timespec now;
   clock_gettime( clock, &now );
   return static_cast<Seconds>( now.tv_sec ) + static_cast<Seconds>( now.tv_nsec ) * 1e-9;
}

U64 counter() {
#if defined( __x86_64__ ) || defined( __i386__ )
   return __rdtsc();
#else
   return static_cast<U64>( clockTime( CLOCK_MONOTONIC ) * 1e9 );
#endif
}

bool simulatedCycles() { return handTime || inSimulation(); }

// Every rate is an average since the process began.
U64 const firstCycles = counter();
Seconds const firstTime = clockTime( CLOCK_MONOTONIC );

} // namespace

Seconds System::currentTime() { return handTime ? handTime : clockTime( CLOCK_MONOTONIC ); }

long System::hundredths() {
   if( handTime ) // simulations live fast: whole seconds do
      return static_cast<long>( handTime ) * 100;
   timespec now;
   clock_gettime( CLOCK_MONOTONIC_COARSE, &now );
   return now.tv_sec * 100 + now.tv_nsec / 10'000'000;
}

Seconds System::currentTimeUtc() { return handTime ? handTimeUtcBase + handTime : clockTime( CLOCK_REALTIME ); }

void System::sleep( Seconds duration ) {
   if( handTime ) {
      timeIs( handTime + duration );
      return;
   }
   timespec const request{ static_cast<time_t>( duration ), static_cast<long>( std::fmod( duration, 1 ) * 1e9 ) };
   nanosleep( &request, nullptr );
}

void System::timeIs( Seconds now ) { handTime = now ? std::max( handTime, now ) : 0; }

U64 System::cycles() {
   // At 3 s by hand this gives 6,000,000,000, in step with cyclesPerSecond(), so differences still
   // divide into seconds.
   return simulatedCycles() ? static_cast<U64>( currentTime() * simulatedCyclesPerSecond ) : counter();
}

F64 System::cyclesPerSecond() {
   if( simulatedCycles() )
      return simulatedCyclesPerSecond;
   Seconds const elapsed = clockTime( CLOCK_MONOTONIC ) - firstTime;
   return elapsed < 0.001 ? 0 : static_cast<F64>( counter() - firstCycles ) / elapsed;
}

U64 Timer::nextAge() {
   static U64 ages = 0;
   return ages++;
}

void Timer::timeMinIs( Seconds time ) {
   auto & timers = activityManager().timers_;
   // The set finds an entry by its time, so the old one must go before timeMin_ changes.
   timers.erase( { timeMin_, age_, this } );
   timeMin_ = time < never ? time : never; // NaN too never comes
   if( timeMin_ < never && clock_ )
      timers.insert( { timeMin_, age_, this } );
}

void Timer::notifierIs( Ptr<Clock const> const & clock ) {
   if( clock == clock_ )
      return;
   clock_ = clock;
   timeMinIs( clock ? 0 : never );
}

void ActivityManager::post( std::function<void()> activity ) { posted_.push_back( std::move( activity ) ); }

void ActivityManager::readable( int fd, std::function<void()> handler ) { readable_[ fd ] = std::move( handler ); }

void ActivityManager::readable( int fd ) { readable_.erase( fd ); }

void ActivityManager::stop() { stopped_ = true; }

void ActivityManager::run() {
   // After stop() from a timer or a posted activity, one last poll without waiting still serves
   // descriptors that are ready.
   for( stopped_ = false; !stopped_; poll( stopped_ ? 0 : untilNext() ) )
      runDue();
}

bool ActivityManager::runOnce() {
   bool const active = runDue();
   // poll() stands first so that it runs even when something was due already.
   return poll( 0 ) || active;
}

bool ActivityManager::runDue() {
   bool active = !posted_.empty();
   // The list is taken out first: what an activity posts lands in the emptied one and waits for
   // the next pass.
   for( auto const & activity : std::exchange( posted_, {} ) ) {
      activity();
      ended();
   }

   Seconds const now = System::currentTime();
   std::vector<Due> due;
   for( auto it = timers_.begin(); it != timers_.end() && it->time <= now; ++it )
      due.push_back( *it );
   for( Due const & entry : due ) {
      // A destroyed timer has erased its entry, so its pointer is not followed; the age tells it
      // from a new timer at the same address.
      if( !timers_.erase( entry ) ) // ended or set again by an earlier one
         continue;
      active = true;
      // Set before the handler runs, so that a new time set there is kept.
      entry.timer->timeMin_ = never;
      Entity::react( entry.timer->handler_ );
      ended();
   }
   return active;
}

void ActivityManager::runUntil( Seconds time ) {
   for( ;; ) {
      runDue();
      if( poll( 0 ) || untilNext() <= 0 )
         continue;
      // From 3 to 10 with timers due at 5 and 8, the clock goes to 5, 8 and 10. One due exactly at
      // `time` still fires.
      if( timers_.empty() || timers_.begin()->time > time )
         break;
      System::timeIs( timers_.begin()->time );
   }
   System::timeIs( time );
}

Seconds ActivityManager::untilNext() const {
   if( !posted_.empty() )
      return 0;
   return timers_.empty() ? never : timers_.begin()->time - System::currentTime();
}

bool ActivityManager::poll( Seconds timeout ) {
   std::vector<pollfd> fds;
   for( auto const & [ fd, handler ] : readable_ )
      fds.push_back( { fd, POLLIN, 0 } );
   if( fds.empty() && timeout <= 0 )
      return false;
   // Rounded up, since 0.4 ms cut to 0 would keep the loop spinning until the timer is due. The
   // cap of an hour keeps infinity out of the cast; run() just waits again.
   int const milliseconds =
      timeout < 3600 ? static_cast<int>( std::ceil( std::max( timeout, 0.0 ) * 1000 ) ) : 3'600'000;
   if( ::poll( fds.data(), fds.size(), milliseconds ) <= 0 )
      return false;
   // A handler may end the watch of another descriptor in this list, so each is looked up again.
   // Hang-ups and errors set revents and run the handler, too.
   for( pollfd const & fd : fds )
      if( auto const it = readable_.find( fd.fd ); fd.revents && it != readable_.end() ) {
         auto const handler = it->second; // it may end its own watch
         handler();
         ended();
      }
   return true;
}

ActivityManager & activityManager() {
   static ActivityManager & manager = *new ActivityManager; // outlives every timer
   return manager;
}

} // namespace Vek
