/*
 * Publishes a first entry of queue counts for each Ethernet interface and keeps its rates going.
 * News of an interface, or the end of its waiting, leads to handleIntf(), which sets up its delta
 * counters, publishes the entry and then enters it in the writer config. Rates are made by
 * updateRates(), which both the rate clock and a timer call. Delta counters mark an interface as
 * known to this agent, while the writer config outlasts the agent and tells the next one whose
 * rates it may go on from.
 */
#include "intf/IntfQueueCountersSm.h"

#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

using Interface::AllEthPhyIntfStatusDir;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "IntfQueueCountersSm" );

} // namespace

// The rate clock's callback uses the accessors and configs, so these are declared, and thus built,
// before it. The same holds for the waiting list, which the status handler needs.
IntfQueueCountersSm::IntfQueueCountersSm( Vek::Ptr<AllEthPhyIntfStatusDir const> const & intfStatusDir,
   Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCountersAccessor,
   Vek::Ptr<CounterEngineAccessor const> const & counterAccessor,
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const & intfConfigDir,
   Vek::Ptr<Interface::GlobalIntfConfig const> const & globalIntfConfig,
   Vek::Ptr<Keldo::EntityManager const> const & entityManager )
   : intfQueueCountersAccessor_( intfQueueCountersAccessor ),
     counterAccessor_( counterAccessor ),
     intfConfigDir_( intfConfigDir ),
     globalIntfConfig_( globalIntfConfig ),
     rateClock_( entityManager, [ this ] { updateRates(); } ),
     waiting_( counterAccessor->koraStatus(), [ this ]( IntfId const & intfId ) { handleIntf( intfId ); } ),
     intfStatusDir_(
        intfStatusDir, this, { { AllEthPhyIntfStatusDir::intfStatusAttr, &IntfQueueCountersSm::handleIntf } } ),
     timer_( Vek::activityManager().clock(), this, &IntfQueueCountersSm::handleTimer ) {
   VEK_TRACE( trace, 0, "IntfQueueCountersSm::handleInitialized" );
   for( auto const & [ intfId, known ] : intfQueueCountersAccessor->queueCounterWriterConfig()->intf() )
      if( !intfStatusDir->intfStatus( intfId ) )
         handleIntf( intfId ); // gone while no agent ran
   for( auto const & [ intfId, status ] : intfStatusDir->intfStatus() )
      handleIntf( intfId );
}

void IntfQueueCountersSm::handleIntf( IntfId const & intfId ) {
   VEK_TRACE( trace, 8, "IntfQueueCountersSm::handleIntf intfId( ", intfId, " )" );
   if( !Nelto::EthIntfId::isEthIntfId( intfId ) ) {
      VEK_TRACE( trace, 8, "handleIntf not ethernet, skipping intf ", intfId );
      return;
   }
   auto const & writerConfig = intfQueueCountersAccessor_->queueCounterWriterConfig();
   if( !intfStatusDir_->intfStatus( intfId ) ) { // what it has counted can still be read
      VEK_TRACE( trace, 8, "handleIntf IntfQueueCounterDir doesn't exist yet or has been removed, cleaning up intf ",
         intfId );
      writerConfig->intfDel( intfId );
      intfQueueCountersAccessor_->deltaCountersDel( intfId );
      return;
   }
   // Known interfaces leave here first, so repeated news neither makes them wait nor resets their
   // delta counters and entry.
   if( intfQueueCountersAccessor_->deltaCountersHas( intfId ) || waiting_.wait( intfId ) )
      return; // known: it is only told anew
   intfQueueCountersAccessor_->deltaCountersIs( intfId, Vek::make<IntfQueueRateCounter>() );
   setCurrentIntfQueueCounter( intfId );
   // Must come after the entry is published. setCurrentIntfQueueCounter() takes presence in this
   // config as a sign that a former agent rated the interface; set earlier, it would let a
   // newcomer inherit the rates of a stale entry.
   writerConfig->intfIs( intfId, true );
}

void IntfQueueCountersSm::setCurrentIntfQueueCounter( IntfId const & intfId ) {
   Flitlogger::BlockTimer const timer(
      Flitlogger::defaultFlitloggerHandle, "Time for getting an intf queue counter" );
   VEK_TRACE( trace, 8, "IntfQueueCountersSm::setCurrentIntfQueueCounter( intfId: ", intfId, " )" );
   // Drops on the way in and counts on the way out come from separate reads and are joined queue
   // by queue below. An unknown chip revision changes only the trace; the entry is published all
   // the same.
   IntfQueueStats const in = droppedOnTheWayIn( *counterAccessor_, intfId );
   IntfQueueStats const out = countedOnTheWayOut( *counterAccessor_, intfId );
   if( auto const revision = fapRevisionOf( *counterAccessor_, intfId ); revision.isFapRevUnknown() )
      VEK_TRACE( trace, 9, "setCurrentIntfQueueCounter fapRevision could not be determined for ", intfId );
   else
      VEK_TRACE( trace, 9, "IntfQueueCountersSm::setCurrentIntfQueueCounter intfId: ", intfId,
         " ingrDrop: ", droppedPackets( in ),
         Hardware::Kora::useEgqTm( revision.majorRev ) ? " egrTmDrop: " : " egrDrop: ", droppedPackets( out ) );
   auto const & published = intfQueueCountersAccessor_->allIntfQueueCounters();
   auto const & status = *counterAccessor_->koraStatus();
   auto before = published->intfQueueCounter( intfId );
   // Old rates are kept only if the interface was in the writer config and its entry is no older
   // than its card. With a card that came at 500, an entry from 480 is emptied and one from 520 is
   // kept.
   if( !intfQueueCountersAccessor_->queueCounterWriterConfig()->intfHas( intfId )
      || before.updateTime < status.slotInfo( intfIdToLinecardName( status, intfId ) ).cardGenIdTime )
      before = {}; // else a former agent has rated it all along
   // What is told from now on came since then.
   Vek::Seconds const told = rateClock_.readTime( status.portMap( status.systemPhyPortId( intfId ) ).fapId );
   // The time never falls behind that of the entry it replaces: with 520 before and 515 told, it
   // stays 520.
   Interface::QueueCounter::IntfQueueCounter entry{ .intfId = intfId,
      .updateTime = std::max( before.updateTime, told ) };
   for( U32 queue = 0; queue != in.size(); ++queue ) {
      // Starts from a copy of the outgoing counts and adds the incoming ones, so 5 and 3 dropped
      // packets give 8, both for the queue and in the interface's total. Queues are grouped by
      // eights: queue 13 belongs to group 1.
      IntfQueueRateStat its = out[ queue ];
      its += in[ queue ];
      entry.intfQueueStat[ queue ] = { static_cast<U8>( queue / 8 ), its.bytes, its.pkts, its.bytesDropped,
         its.pktsDropped };
      // Rates can't be had from a single reading, so the former ones stand until updateRates()
      // renews them.
      entry.intfQueueRates[ queue ] = before.intfQueueRates[ queue ];
      entry.totalPktsDropped += its.pktsDropped;
      entry.totalBytesDropped += its.bytesDropped;
   }
   published->intfQueueCounterIs( entry );
}

void IntfQueueCountersSm::updateRates() {
   intfQueueCountersAccessor_->updateQueueCounterRates( rateClock_, intfConfigDir_, globalIntfConfig_,
      counterAccessor_->koraStatus(), counterAccessor_->tmMapping(), counterAccessor_->trafficClassMapping() );
}

void IntfQueueCountersSm::handleTimer() {
   VEK_TRACE( trace, 8, "IntfQueueCountersSm::handleTimer" );
   updateRates();
   // Counted from the end of the work, so slow runs don't pile up: one that starts at 100.0 and
   // takes 0.2 seconds sets the next for 105.2 at the earliest.
   timer_.timeMinIs( Vek::System::currentTime() + periodPoll );
}

} // namespace KoraCounters
