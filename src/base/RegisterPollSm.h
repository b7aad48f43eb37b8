#pragma once
// When registers are polled: all reads go to the coprocessors as one batch, which is looked at a little later, again and
// again until it is answered.
//
//  - Polls keep a fixed grid, however long one takes. One that takes too long is followed by the next one at once, from
//    where the grid goes on.
//  - A new period begins at once, or after the poll under way. With a poll on request, the grid begins anew.
//  - Reading clears most registers, so an agent that ends in order still counts what a poll has brought.

#include "schan/LiteRing.h"
#include "vek/Trace.h"

namespace KoraCounters {

class RegisterPollSm : public Vek::Entity {
 public:
   U64 retryCount() const { return retryCount_; } // looks at a batch that wasn't answered yet

   virtual Vek::Seconds pollPeriod() const = 0; // 0 or less: no polls
   virtual bool doEnqueueCmds() = 0;            // false: there is nothing to read
   virtual bool doProcessResults() = 0;         // false: the answers aren't there yet

 protected:
   RegisterPollSm( char const * name, Vek::Trace const & trace, Vek::Ptr<SchanAccel::SchanLiteRing> const & ring );

   Vek::Ptr<SchanAccel::SchanLiteRing> const & ring() const { return ring_; }

   void handleTimer(); // the next step, whichever it is
   void handlePeriodPoll();
   void handleProcessRequest(); // for who can't wait until the batch is looked at
   void pollNow();              // the grid begins anew
   void finish();               // for destructors

 private:
   void scheduleNextPoll();

   char const * const name_; // in traces
   Vek::Trace const & trace_;
   Vek::Ptr<SchanAccel::SchanLiteRing> const ring_;
   U64 retryCount_ = 0;
   Vek::Seconds lastScheduledPollTime_ = Vek::never; // or none
   Vek::Timer timer_;
};

} // namespace KoraCounters
