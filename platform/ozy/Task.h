#pragma once
// Work for a later pass of the loop: done once, however often it was asked for before.

#include "vek/Loop.h"

namespace Ozy {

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

} // namespace Ozy
