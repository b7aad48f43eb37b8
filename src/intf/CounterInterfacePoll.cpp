/*
 * Polls the port registers in two steps and turns the answers into published totals and rates.
 * doEnqueueCmds puts the reads of the ports that are ready into the ring and posts it;
 * doProcessResults, once the ring is ready, takes each port through doProcessPort, and counts end
 * in doCountIntf. A port without reads goes to doSkipPort instead, so that its rates can age and
 * the PFC watchdog hears of the gap. The two steps share the time of the poll through in_.status,
 * as answers are dated by when they were asked for.
 */
#include "intf/CounterInterfaceSm.h"
#include "intf/IntfTrace.h"
#include "intf/PortStatistics.h"

namespace KoraCounters {

using Interface::EthIntfCounterPlinx;
using Interface::IntfStatistics;
using Ozy::MaybeU63;
using SchanAccel::SchanLiteRingState;
using Vek::System;

// ---- When ----

Vek::Seconds CounterInterfaceSm::pollPeriod() const {
   // The watchdog can only shorten the period: an interval of 5 and a watchdog period of 1 give 1,
   // before the minimum applies. With an interval of 0 the result is 0, whatever the watchdog
   // wants.
   Vek::Seconds const watchdogPollPeriod = pfcWatchdog_->pollPeriod();
   Vek::Seconds period = in_.config->pollInterval();
   if( !period )
      return 0;
   if( watchdogPollPeriod )
      period = std::min( period, watchdogPollPeriod );
   if( period < minPollPeriod ) {
      VEK_TRACE( intfTrace, 0,
         "CounterInterfaceSm::pollPeriod resetting to minimum pollPeriod because calculated "
         "pollPeriod ",
         period, " below minimum of ", minPollPeriod, " (watchdogPollPeriod = ", watchdogPollPeriod );
      return minPollPeriod;
   }
   return period;
}

void CounterInterfaceSm::handlePeriodPoll() {
   // Timings taken under the old period don't mix with the new ones. The constructor comes through
   // here too, so the trackers exist before doEnqueueCmds uses them unchecked.
   statTrackers_ = Vek::make<InterfaceCountersStatTrackers>();
   RegisterPollSm::handlePeriodPoll();
}

// Somebody can't wait for the next step. It is done at once if it is the next.
void CounterInterfaceSm::handleEnqueueRequest() {
   if( ring()->state() == SchanLiteRingState::idle )
      pollNow();
}

// ---- Reading ----

bool CounterInterfaceSm::doEnqueueCmds() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doEnqueueCmds" );
   auto const skipped = [ this ]( char const * why ) {
      VEK_TRACE( intfTrace, 1, "CounterInterfaceSm::doEnqueueCmds -", why );
      FLIT( intfFlitlog, why );
      // A skipped poll doesn't move timestampLastPoll, so the gap has to be measured against the
      // current time.
      for( auto const & [ intfId, sm ] : counterDirSm_ )
         doSkipPort( sm->licd(), System::currentTime() );
      return false;
   };
   if( !in_.fapInfoDir->fapInfos() )
      return skipped( " no valid faps - skipped poll" );
   if( counterDirSm_.empty() )
      return skipped( " no interfaces - skipped poll" );
   Flitlogger::BlockTimer const blockTimer( intfFlitlog, "doEnqueueCmds" );
   statTrackers_->betweenEnqueueBeginStat->recordNow();
   RaiiDurationStatTracker const execTime( statTrackers_->doEnqueueCmdsExecTime );
   in_.status->timestampLastPollIs( System::currentTime() );
   in_.status->pollCountInc( 1 );

   ring()->prepare();
   for( auto const & [ intfId, sm ] : counterDirSm_ ) {
      LocalIntfCounterDir & licd = sm->licd();
      // Ports whose set-up failed or was put off get another try with each poll. Readiness is
      // asked again below, as the try may have changed it.
      if( !licd.readyToPoll() )
         doAttemptSetFapAndSerdes( intfId );
      auto const & config = in_.intfConfigDir->intfConfig( intfId );
      PortPlacement const & placement = licd.placement;
      // A port passed over here has asked for no reads in this poll.
      if( !config || !licd.readyToPoll() || in_.fapInfoDir->fapInfo( placement.fapId ) == Uxo::Counters::FapInfo() )
         continue;
      licd.loadInterval = config->loadInterval();
      // The callback turns one register descriptor into one read on the ring, addressed to the
      // chip of the port's placement.
      licd.readsAskedIs( [ &, fapId = SchanAccel::FapId( placement.fapId ), hver = placement.hver() ](
                            LocalDescCounter const & reg ) {
         return ring()->enqmsg( reg.schanCmd.data(), 2, reg.words + 1, fapId, hver );
      } );
      if( !licd.readyToCount() )
         FLIT( intfFlitlog, " set scrub read in prog intfId: ", intfId );
   }
   ring()->post();
   statTrackers_->schanAccelExecTime->recordBegin();
   VEK_TRACE( intfTrace, 7, "CounterInterfaceSm::doEnqueueCmds enqueue done" );
   return true;
}

// ---- Counting ----

bool CounterInterfaceSm::doProcessResults() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doProcessResults" );
   // Nothing has been touched yet, so the same answers can be processed by a later call.
   if( !ring()->ready() ) {
      VEK_TRACE( intfTrace, 1, "CounterInterfaceSm::doProcessResults - still processing cmds" );
      FLIT( intfFlitlog, "CounterInterfaceSm::doProcessResults - still processing cmds" );
      return false;
   }
   Flitlogger::BlockTimer const blockTimer( intfFlitlog, "doProcessResults" );
   statTrackers_->schanAccelExecTime->recordEnd();
   statTrackers_->betweenProcessBeginStat->recordNow();
   RaiiDurationStatTracker const execTime( statTrackers_->doProcessResultsExecTime );
   VEK_TRACE( intfTrace, 7, "CounterInterfaceSm::doProcessResults dequeue start" );
   Vek::Seconds const readTime = in_.status->timestampLastPoll(); // the answers may have waited for long
   for( auto const & [ intfId, sm ] : counterDirSm_ )
      doProcessPort( *sm, readTime );
   // The loop above takes the answers, so the ring is given back only after it.
   ring()->reclaim();
   in_.status->timestampLastFetchIs( System::currentTime() );
   in_.status->fetchCountInc( 1 );
   VEK_TRACE( intfTrace, 7, "CounterInterfaceSm::doProcessResults dequeue finish" );
   // These are the sums of this poll alone, filled by doCountIntf. Without the reset the next poll
   // would report them again.
   in_.flowTrendMonitorSm->updateQueueWithName( "MacCounters", 0, Uxo::Counters::mac_, ucastPkts_ );
   ucastPkts_ = {};
   return true;
}

void CounterInterfaceSm::doSkipPort( LocalIntfCounterDir & licd, Vek::Seconds now ) {
   pfcWatchdog_->portSkipped( licd.intfId );
   doMissRates( licd, now );
}

// A port that can't be read for long shows no traffic.
void CounterInterfaceSm::doMissRates( LocalIntfCounterDir & licd, Vek::Seconds now ) {
   if( !licd.rates.miss( now ) )
      return;
   auto & table = in_.allEthIntfCounters->counter();
   auto const before = table.lookup( licd.intfId );
   if( !before )
      return;
   // The update time stays as it was, so the next miss finds the rates equal to none and commits
   // nothing again.
   Interface::IntfRates const none{ .updateTime = before->intfRates.updateTime };
   if( before->intfRates == none )
      return;
   if( EthIntfCounterPlinx * const published = table.entry( licd.intfId, licd.published ) ) {
      published->intfRates = none;
      in_.allEthIntfCounters->counterCommit( published );
   }
}

void CounterInterfaceSm::doProcessPort( LocalIntfCounterSm & sm, Vek::Seconds readTime ) {
   LocalIntfCounterDir & licd = sm.licd();
   if( !licd.readsAsked() ) {
      doSkipPort( licd, readTime );
      return;
   }
   Flitlogger::BlockTimer const blockTimer( intfFlitlog, " schan deq" );
   switch( sm.readResponses() ) {
   case LocalIntfCounterDir::nothing:
      doMissRates( licd, readTime );
      break;
   case LocalIntfCounterDir::firstReads:
      FLIT( intfFlitlog, "CounterInterfaceSm::doProcessResults SR state: ", licd.scrubReadState(),
         " intfId: ", licd.intfId );
      // First reads only give the values to count from; no traffic is published for them.
      licd.rates.begin( readTime );
      break;
   case LocalIntfCounterDir::counts:
      doCountIntf( licd, readTime );
      break;
   }
   // The watchdog hears of each port once a poll, either with its pause counters or as skipped.
   if( licd.pausesKnown() )
      pfcWatchdog_->doProcessPfcCounters( licd, readTime );
   else
      pfcWatchdog_->portSkipped( licd.intfId );
   // doAttemptSetFapAndSerdes gives a changed port a new genId but puts off the rest while its
   // reads are out. The set-up goes on here, now that they have been taken.
   if( licd.initializing() ) // it was to be set up anew meanwhile
      doAttemptSetFapAndSerdes( licd.intfId );
}

// What would be told with the next poll, there being none.
CounterInterfaceSm::~CounterInterfaceSm() {
   finish();
   if( Vek::endsOverFailure() )
      return;
   for( auto const & [ intfId, sm ] : counterDirSm_ )
      if( U64 const discards = sm->licd().lastInDiscards() )
         if( EthIntfCounterPlinx * const published = in_.allEthIntfCounters->counter().entry( intfId ) ) {
            // Added, not set: the total already holds the discards that earlier polls have told.
            published->intfStatistics.counter[ IntfStatistics::inDiscards ] += discards;
            in_.allEthIntfCounters->counterCommit( published );
         }
}

void CounterInterfaceSm::doCountIntf( LocalIntfCounterDir & licd, Vek::Seconds readTime ) {
   constexpr U64 notAvailable = U64( 1 ) << 63;
   auto const macsec = macsecCounters_->counted( licd.intfId );
   PortStatistics counted( licd, macsec ? &macsec->counters : nullptr );
   counted.intf.counter[ IntfStatistics::inDiscards ] = licd.doLookupInDiscardForIntf();
   counted.intf.timestamp = macsec ? macsec->counters.timestamp : readTime;
   // A running total, unlike the values in counted, which are what has come since the last count.
   U64 const discards = in_.intfDiscardCounters->discardCounter( licd.intfId );
   // Summed before the entry is looked up, so a port without a published entry is still part of
   // the traffic reported.
   ucastPkts_.inUcastPkts += counted.intf.counter[ IntfStatistics::inUcastPkts ];
   ucastPkts_.outUcastPkts += counted.intf.counter[ IntfStatistics::outUcastPkts ];

   EthIntfCounterPlinx * const published = in_.allEthIntfCounters->counter().entry( licd.intfId, licd.published );
   if( !published )
      return;
   published->ethStatistics += counted.eth;
   IntfStatistics & total = published->intfStatistics;
   // The time never goes back: with 100 published, a MACsec count of 97 leaves it at 100.
   total.timestamp = std::max( total.timestamp, counted.intf.timestamp );
   Interface::IntfRates & rates = published->intfRates;
   auto const global = in_.globalIntfConfig->loadInterval();
   if( macsec ) {                                                  // which counts on a time of its own
      if( macsec->since - rates.updateTime > Interface::patience ) // nobody knows what came between
         rates = {};
      // The averages are to cover the time from since to the engine's own timestamp, so this has
      // to be set before they are updated.
      rates.updateTime = macsec->since;
      rates = updateIntfMovingAverages( rates, counted.intf, counted.intf.timestamp, licd.loadInterval, global );
      if( readTime - total.timestamp > Interface::patience ) // the engine has fallen silent
         rates = { .updateTime = rates.updateTime };
      // The port's own rates go on from these when a later poll has no MACsec counts.
      licd.rates.takeOver( rates, licd, readTime );
   } else
      licd.rates.update( rates, licd, readTime, global );
   for( U32 position = 0; position != total.counter.size(); ++position ) {
      U64 & its = total.counter[ position ];
      U64 const more = counted.intf.counter[ position ];
      // The top bit marks a value as not available, and once set it stays. A sum that grows into
      // it is masked: 2^63 - 1 plus 1 gives 0, not the mark.
      if( position == IntfStatistics::outOctets )
         its = its & notAvailable || more & notAvailable ? notAvailable : ( its + more ) & ~notAvailable;
      else if( position == IntfStatistics::discards ) // a running count; one that has fallen is missing once
         its = ( discards - ( its & notAvailable ? 0 : its ) ) & notAvailable ? notAvailable : discards;
      else
         its += more;
   }
   in_.allEthIntfCounters->counterCommit( published );
}

} // namespace KoraCounters
