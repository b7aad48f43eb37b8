#pragma once
// The time that the rates of flexible counters go by. Their counts come in polls of the counter engine, which may stop for
// a while, or miss a chip. By the clock on the wall, a steady flow would dry up meanwhile, and then be a flood.
//
//  - While nobody reads the chips, time() stands still.
//  - What comes since the last update came in the time since then. But what a chip tells that was out of reach for long,
//    came since(). The owner is asked for an update right before the chip tells it, and right after.
//  - Who shows what a single chip counts keeps his rates while it isAwaited(): it can't be read, but it was five minutes
//    ago.

#include "interface/Rates.h"
#include "keldo/Keldo.h"
#include "kora/Allocation.h"
#include "vek/Loop.h"

#include <functional>

namespace Uxo::FlexCounter {

class RateClock {
 public:
   RateClock( Vek::Ptr<Keldo::EntityManager const> const & entities, std::function<void()> update )
      : update_( std::move( update ) ),
        polls_( entities->getEntity<Polls const>( "hardware/kora/system/counter/pollStatus" ), this,
           { { Polls::toldSinceAttr, &RateClock::handleToldSince } } ) {}

   Vek::Seconds time() const { return polls_ ? polls_->pollTime() : Vek::System::currentTime(); }

   Vek::Seconds since() const { return since_; } // 0: since the last update

   Vek::Seconds readTime( Hardware::Kora::FapId fap ) const { // when all was told that the chip had counted
      return polls_ ? std::min( time(), polls_->chipPolls( fap ).unreadSince ) : time();
   }

   bool isAwaited( Hardware::Kora::FapId fap ) const {
      return polls_ && polls_->chipPolls( fap ).isUnread() && time() - readTime( fap ) <= Interface::patience;
   }

 private:
   using Polls = Hardware::Kora::CounterEnginePollStatus;

   void handleToldSince() {
      update_();
      since_ = polls_->toldSince();
   }

   std::function<void()> const update_;
   Vek::Seconds since_ = 0;
   Vek::Watch<Polls const> const polls_;
};

} // namespace Uxo::FlexCounter
