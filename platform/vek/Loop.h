#pragma once
// The one activity loop and all time of the system. Nothing here runs by itself: handlers run from the loop, on
// one thread, never inside the call that schedules them.

#include "vek/Entity.h"

#include <limits>
#include <set>

namespace Vek {

constexpr Seconds never = std::numeric_limits<Seconds>::infinity();

struct System {
   static Seconds currentTime();    // monotonic, above 0, one base for all processes
   static long hundredths();        // the same in hundredths of a second, for who asks all the time
   static Seconds currentTimeUtc(); // since 1970, with fractions
   static void sleep( Seconds duration );

   // Switches to a clock driven by hand, which only this, sleep() and runUntil() move; never backwards. 0: it ends.
   static void timeIs( Seconds now );

   static U64 cycles();          // time-stamp counter
   static F64 cyclesPerSecond(); // 0 in the first millisecond of the process
};

class Clock : public Entity { // one serves all timers
 public:
   using Entity::Entity;
};

// A machine's own alarm. A new one is due at once. Each setting gives one firing; the handler sets the next time.
class Timer {
 public:
   template<class Owner>
   Timer( Ptr<Clock const> const & clock, Owner * owner, void ( Owner::*handler )() )
      : handler_( Reaction<Owner>( handler ) ) {
      handler_.ownerIs( owner );
      notifierIs( clock );
   }

   ~Timer() { timeMinIs( never ); }

   Timer( Timer const & ) = delete;
   Timer & operator=( Timer const & ) = delete;

   Seconds timeMin() const { return timeMin_; } // `never` from just before the handler runs
   void timeMinIs( Seconds time );              // a time already past fires on the next pass

   // Another clock: due at once. The same clock: nothing. Null: silent.
   void notifierIs( Ptr<Clock const> const & clock );

 private:
   friend class ActivityManager;

   Hook handler_;
   Ptr<Clock const> clock_;
   Seconds timeMin_ = never;
   U64 const age_ = nextAge();
   static U64 nextAge(); // not in here: every library would count for itself
};

class ActivityManager {
 public:
   Ptr<Clock const> const & clock() const { return clock_; }

   void post( std::function<void()> activity ); // runs once, on the next pass
   void readable( int fd, std::function<void()> handler );
   void readable( int fd ); // ends the watch on fd

   void run(); // until stop()
   void stop();
   bool runOnce(); // one pass over what is due; false if nothing was

   // With the clock driven by hand: jumps from one due time to the next, up to `time`.
   void runUntil( Seconds time );

   std::function<void()> afterActivity; // for who measures how long each takes, while nothing else can run

 private:
   friend class Timer;
   struct Due { // earliest first, equal times by age
      Seconds time;
      U64 age;
      Timer * timer;
      auto operator<=>( Due const & ) const = default;
   };

   bool runDue();
   Seconds untilNext() const;
   bool poll( Seconds timeout );

   void ended() const {
      if( afterActivity ) [[unlikely]]
         afterActivity();
   }

   Ptr<Clock const> const clock_ = make<Clock const>( "clock" );
   std::set<Due> timers_;
   std::vector<std::function<void()>> posted_;
   std::map<int, std::function<void()>> readable_;
   bool stopped_ = false;
};

ActivityManager & activityManager();

} // namespace Vek
