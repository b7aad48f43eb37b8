/*
 * Drives a two-phase poll from one timer: with the ring idle a step queues a batch, otherwise it
 * tries to collect the answers, so the ring's state decides what comes next. Derived classes
 * supply the work through doEnqueueCmds and doProcessResults and enter through the protected
 * handlers. lastScheduledPollTime_ anchors the grid that scheduleNextPoll extends.
 */
#include "base/RegisterPollSm.h"

namespace KoraCounters {

using SchanAccel::SchanLiteRingState;
using Vek::System;

namespace {

constexpr Vek::Seconds minScheduleDelay = 0.03;
constexpr Vek::Seconds firstDequeueDelay = 0.04;
constexpr Vek::Seconds retryDequeueDelay = 0.01;

} // namespace

RegisterPollSm::RegisterPollSm(
   char const * name, Vek::Trace const & trace, Vek::Ptr<SchanAccel::SchanLiteRing> const & ring )
   : name_( name ),
     trace_( trace ),
     ring_( ring ),
     timer_( Vek::activityManager().clock(), this, &RegisterPollSm::handleTimer ) {}

void RegisterPollSm::handleTimer() {
   VEK_TRACE( trace_, 8, name_, "::handleTimer" );
   if( ring_->state() == SchanLiteRingState::idle ) {
      if( doEnqueueCmds() )
         timer_.timeMinIs( System::currentTime() + firstDequeueDelay );
      else
         scheduleNextPoll();
   } else if( doProcessResults() )
      scheduleNextPoll();
   else {
      ++retryCount_;
      timer_.timeMinIs( System::currentTime() + retryDequeueDelay );
   }
}

void RegisterPollSm::handlePeriodPoll() {
   VEK_TRACE( trace_, 8, name_, "::handlePeriodPoll" );
   if( ring_->state() == SchanLiteRingState::idle ) {
      lastScheduledPollTime_ = Vek::never;
      scheduleNextPoll();
   } else // a batch on request: the next look may be far away, or none may come
      timer_.timeMinIs( System::currentTime() + retryDequeueDelay );
}

void RegisterPollSm::handleProcessRequest() {
   // With the ring idle handleTimer would start a new batch, so a request with nothing posted is
   // dropped here.
   if( ring_->state() == SchanLiteRingState::posted )
      handleTimer(); // again and again, until all is there
}

void RegisterPollSm::pollNow() {
   lastScheduledPollTime_ = System::currentTime();
   handleTimer();
}

// Has to be called from the destructor of the class that overrides doProcessResults, as the
// override is gone by the time this base is destroyed.
void RegisterPollSm::finish() {
   if( ring_->ready() && !Vek::endsOverFailure() )
      doProcessResults();
}

void RegisterPollSm::scheduleNextPoll() {
   Vek::Seconds const period = pollPeriod();
   if( !( period > 0 ) ) {
      lastScheduledPollTime_ = Vek::never;
      timer_.timeMinIs( Vek::never );
      VEK_TRACE( trace_, 9, "scheduleNextPoll polling disabled" );
      return;
   }
   Vek::Seconds const now = System::currentTime();
   Vek::Seconds const last = std::min( now, lastScheduledPollTime_ ); // it may be still to come
   // With a period of 1 s and the last poll set for 10.0, a step ending at 10.05 gives 11.0; one
   // ending at 12.5 gives 12.53, and the grid goes on from there.
   lastScheduledPollTime_ = std::max( now + minScheduleDelay, last + period );
   VEK_TRACE( trace_, 9, "scheduleNextPoll nextPollTime: ", lastScheduledPollTime_ );
   timer_.timeMinIs( lastScheduledPollTime_ );
}

} // namespace KoraCounters
