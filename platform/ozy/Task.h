#pragma once

#include "vek/Loop.h"

namespace Ozy {

// Work for a later pass of the loop: done once, however often it was asked for before.
class Task {
 public:
   template<class Owner>
   Task( Owner * owner, void ( Owner::*handler )() ) : timer_( Vek::activityManager().clock(), owner, handler ) {
      timer_.timeMinIs( Vek::never );
   }

   void scheduleTask() { timer_.timeMinIs( 0 ); }

 private:
   Vek::Timer timer_;
};

// Hands its users their clock. All timers stand in one ordered set, so there are no slots to size.
class TimerWheel : public Vek::Entity {
 public:
   explicit TimerWheel( Vek::Ptr<Vek::Clock const> const & clock ) : clock_( clock ) {}

   static Vek::Ptr<TimerWheel> TimerWheelIs( Vek::Ptr<Vek::Clock const> const & clock, U32, U32, bool, U32 ) {
      return Vek::make<TimerWheel>( clock );
   }

   Vek::Ptr<Vek::Clock const> const & clock() const { return clock_; }

 private:
   Vek::Ptr<Vek::Clock const> const clock_;
};

} // namespace Ozy
