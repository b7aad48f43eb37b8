/*
 * Passes the times of raised interrupts on to the agent, with a quiet period for each key. Changes
 * of the status and the timer both end in handleInterrupt, which may run again for a key at no
 * harm, as it skips a time already reported.
 */
#include "interrupts/Interrupts.h"

namespace Kora::Interrupts {

KoraHandlerSm::KoraHandlerSm( Vek::Ptr<KoraInterruptStatus const> const & status,
   Vek::Ptr<AgentInterruptData> const & data, Vek::Seconds quietPeriod )
   : data_( data ),
     quietPeriod_( quietPeriod ),
     status_( status, this, { { KoraInterruptStatus::interruptAttr, &KoraHandlerSm::handleInterrupt } } ),
     timer_( Vek::activityManager().clock(), this, &KoraHandlerSm::handleTimer ) {}

void KoraHandlerSm::handleInterrupt( KoraInterruptData const & key ) {
   F64 const raised = status_->interrupt( key );
   // A withdrawal goes through even in a quiet period, and leaves that period running.
   if( raised == 0 ) {
      data_->interruptLastReportedTimeDel( key );
      return;
   }
   if( !data_->interrupt( key.interruptId ) || raised == data_->interruptLastReportedTime( key ) )
      return;
   Vek::Seconds const now = Vek::System::currentTime();
   Vek::Seconds & quietUntil = quietUntil_[ key ];
   if( now < quietUntil ) {
      // All keys share the timer, so the minimum keeps another key's earlier deadline.
      timer_.timeMinIs( std::min( timer_.timeMin(), quietUntil ) );
      return;
   }
   quietUntil = now + quietPeriod_;
   data_->interruptLastReportedTimeIs( key, raised );
}

void KoraHandlerSm::handleTimer() {
   if( status_ )
      for( auto const & [ key, raised ] : status_->interrupt() )
         handleInterrupt( key );
}

} // namespace Kora::Interrupts
