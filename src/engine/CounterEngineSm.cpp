/*
 * Reads the counter records that the chips leave in host memory, on a timer, and tells how far
 * that reading has come. A poll goes card by card and chip by chip: it brings the local state of
 * the card up to date, picks the sources by which the chip counts, and has its FIFO engines pass
 * the records to the entry handler. The outcome goes into counterEnginePollStatus_, from which the
 * next poll starts. lastPollTime_ must be set before any ring is read, since the records of the
 * chips are dated by it. Changes of the published allocation are applied between polls.
 */
#include "engine/CounterEngineSm.h"

#include "engine/ChipAccess.h"
#include "engine/CounterEngineTrace.h"
#include "engine/DebugCommand.h"
#include "engine/LinecardDma.h"
#include "kora/CounterEngineUtils.h"
#include "mem/Dmamem.h"
#include "vek/Env.h"

#include <cmath>
#include <unistd.h>

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapConfig;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::SlotInfo;
using Hardware::Kora::Counters::CounterEngineUtils;

namespace {
constexpr Vek::Seconds shortestBreak = 0.1; // between two polls
constexpr Vek::Seconds longestPoll = 5;     // of those who publish what the features count
constexpr Vek::Seconds longestMapping = 70; // of ports and queues, when an agent begins
} // namespace

// The watches and the timer call back into this object, so they are declared last in the class:
// members are initialised in that order, and a handler finds all the others ready. Sources that
// were published before the watch existed are set up in the body.
CounterEngineSm::CounterEngineSm( Vek::Ptr<Status const> const & koraStatus,
   Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig,
   Vek::Ptr<VoqCounters::Config const> const & voqConfig, Vek::Ptr<VoqCounters::Status> const & voqStatus,
   Vek::Ptr<CounterEngineStatus const> const & counterEngineStatus,
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus> const & counterEnginePollStatus,
   Vek::Ptr<CounterEngineAccessor> const & counterAccessor, Vek::Ptr<CrpsEntryHandler> const & entryHandler,
   Vek::Ptr<Vek::Dir const> const & fapStatusDir )
   : koraStatus_( koraStatus ),
     sliceConfig_( sliceConfig ),
     counterEnginePollStatus_( counterEnginePollStatus ),
     counterAccessor_( counterAccessor ),
     entryHandler_( entryHandler ),
     fapStatusDir_( fapStatusDir ),
     mapsDue_( Vek::System::currentTime() + longestMapping ),
     agentsocketSm_( Vek::make<Ozy::AgentSocketHandlerSm>( voqStatus->agentSocketName() ) ),
     voqConfig_( voqConfig, this, { { VoqCounters::Config::pollPeriodAttr, &CounterEngineSm::handlePeriodPoll } } ),
     counterEngineStatus_( counterEngineStatus, this,
        { { CounterEngineStatus::sourceAllocationInfoAttr, &CounterEngineSm::handleCounterSource } } ),
     portMap_( koraStatus, this, { { Status::portMapValidAttr, &CounterEngineSm::handlePortMapValid } } ),
     timer_( Vek::activityManager().clock(), this, &CounterEngineSm::handleTimer ) {
   VEK_TRACE( engineTrace, 0, "CounterEngineSm::handleInitialized" );
   // The size of a card's memory is divided by this when a card is set up.
   VEK_ASSERT( koraStatus->maxFapsPerSlot() > 0 );
   VEK_ASSERT( koraStatus->maxFapsPerSlot() <= koraStatus->maxFaps() );
   agentsocketSm_->agentSocketCallbackIs( Vek::make<DebugCommandCallback>( agentsocketSm_->name(), "debug", *this ) );
   for( auto const & [ key, allocation ] : counterEngineStatus->sourceAllocationInfo() )
      doSetupCounterSource( key );
}

// ---- The poll ----

void CounterEngineSm::handleTimer() {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleTimer" );
   VEK_TRACE( engineTrace, 8, "CounterEngineSm::handleTimer" );
   FLIT( perfTestLog(), "perfTest: handleTimer Start" );
   // Taken at the start, so that a period runs from one start to the next, however long the
   // reading takes.
   lastPollTime_ = Vek::System::currentTime();
   // Neither the poll count nor a chip's record moves meanwhile. With an agent that starts at
   // 1000, the rings are first read when the map is valid or by the first poll from 1070 on.
   if( !koraStatus_->portMapValid() && lastPollTime_ < mapsDue_ ) { // nobody could tell yet whose ports have counted
      VEK_TRACE( engineTrace, 8, "handleTimer Ports and queues not mapped yet" );
      scheduleNextPoll();
      return;
   }
   // Once a poll has got through, an invalid map holds none back any more. Zero also lets
   // handlePortMapValid() read the rings.
   mapsDue_ = 0;
   // The records have to be stored and the count raised before updateCrpsDrainStatus(), which
   // compares the two.
   chipPollsAre( readRings() );
   counterEnginePollStatus_->pollCountInc( 1 );
   updateCrpsDrainStatus();
   scheduleNextPoll();
   FLIT( perfTestLog(), "perfTest: handleTimer End" );
}

void CounterEngineSm::scheduleNextPoll() {
   // With a period of 1 second, a poll that begins at 100 and ends at 100.3 is followed by one at
   // 101. If it ends at 101.5, the next comes at 101.6 and not at once, which leaves the agent
   // some time for other work.
   Vek::Seconds const period = voqConfig_->pollPeriod();
   if( period == 0 || period == Vek::never ) {
      // Zero says that no polls are going on, so that handlePortMapValid() leaves the rings alone.
      lastPollTime_ = 0;
      timer_.timeMinIs( Vek::never );
   } else
      timer_.timeMinIs( std::max( Vek::System::currentTime() + shortestBreak, lastPollTime_ + period ) );
}

// Between two polls, if there are any. It is none itself: who waits for polls goes on waiting.
void CounterEngineSm::handlePortMapValid() {
   // mapsDue_ isn't zero before the first poll that reads, and lastPollTime_ is zero while polling
   // is switched off. In neither case is there a round of polls that this reading could fall into.
   if( koraStatus_->portMapValid() || mapsDue_ || !lastPollTime_ )
      return;
   Vek::Seconds const now = Vek::System::currentTime();
   // What a poll has read less than a tenth of a second ago needn't be read again, unless a chip
   // was left out of it.
   bool isRead = now < lastPollTime_ + shortestBreak;
   for( auto const & [ fapId, its ] : counterEnginePollStatus_->chipPolls() )
      if( its.waitsForPublication() && its.isUnread() )
         isRead = false; // polls leave out who is ahead
   if( isRead )
      return;
   // The timer stays as it was set, so the next poll comes when it would have come anyway.
   lastPollTime_ = now;
   Chips chips = readRings();
   // Only the time since when a chip is unread is taken from this reading. How many polls it has
   // missed, is ahead or is behind stays as published, because the poll count doesn't rise here
   // either.
   for( auto & [ fapId, its ] : chips ) {
      Vek::Seconds const since = its.unreadSince;
      its = counterEnginePollStatus_->chipPolls( fapId );
      its.unreadSince = since;
   }
   chipPollsAre( chips );
}

CounterEngineSm::Chips CounterEngineSm::readRings() {
   // Has to be fetched before the next line overwrites it: missed() and countsSince() need the
   // time of the reading before this one.
   previousPollTime_ = counterEnginePollStatus_->pollTime();
   counterEnginePollStatus_->pollTimeIs( lastPollTime_ );
   Chips chips;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      pollSlot( name, slot, chips );
   for( auto const & [ fapId, fapName ] : koraStatus_->fapName() )
      if( !koraStatus_->slotInfoHas( Hardware::Kora::fapNameToLinecardName( fapName ) ) )
         chips[ fapId ] = missed( fapId ); // nobody has told of its slot yet
   // pollFap() sets this and countsSince() carries it on from chip to chip. If it outlasted the
   // round, the next one would report a late chip again.
   counterEnginePollStatus_->toldSinceIs( 0 );
   // A blank record says no more than none at all, and chipPollsAre() drops what isn't in here.
   std::erase_if( chips, []( auto const & its ) { return its.second == ChipPolls(); } );
   return chips;
}

void CounterEngineSm::pollSlot( Vek::String const & slotName, SlotInfo const & slot, Chips & chips ) {
   // Entered beforehand, so that the early return below and a chip that vanishes while it is read
   // both leave the chip as missed. missed() starts from the published record, so a chip is
   // charged once a poll, however often this is asked.
   if( slot.slotState != Hardware::Kora::slotStateAbsent_ )
      for( FapId const fapId : fapsOfSlot( *koraStatus_, slot ) )
         chips[ fapId ] = missed( fapId ); // until it has been read
   auto const & cellConfig = sliceConfig_->cellConfig( slotName );
   // Zero as long as no chip of the card has told its revision. Such a card counts as not active.
   FapRevMajor const major = fapRevMajor( slot );
   bool const active = slot.slotState == Hardware::Kora::slotStateInitialized_ && major;
   if( !active || !cellConfig ) {
      VEK_TRACE( engineTrace, 8, "handleTimer ", active ? "cellConfig not active: " : "Slot not active: ", slotName );
      doCleanupLinecard( slotName );
      return;
   }
   auto its = localSlotInfo_.find( slotName );
   // Another card may have come under the same name between two polls. The time of its generation
   // gives it away, and the old mapping and FIFO engines must go before new ones are made.
   if( its != localSlotInfo_.end() && ( its->second.genTime != slot.cardGenIdTime || its->second.major != major ) ) {
      VEK_TRACE( engineTrace, 8, "handleTimer Linecard changed: ", slotName );
      doCleanupLinecard( slotName );
      its = localSlotInfo_.end();
   }
   if( its == localSlotInfo_.end() ) {
      VEK_TRACE( engineTrace, 8, "handleTimer New linecard detected: ", slotName );
      doSetupLinecard( slotName, slot );
      its = localSlotInfo_.find( slotName );
   }
   // Must come before the reading, since pollFap() reads only chips that have an entry in this
   // card.
   updateFaps( slotName, its->second, slot );
   // The try block lies inside the loop, so a chip that vanishes doesn't keep its neighbours from
   // being read. The assignment doesn't take place then, and the record entered above stays.
   for( auto const & [ fapName, config ] : cellConfig->fapConfig() )
      try {
         FapId const fapId = koraStatus_->fapIdForFapName( fapName );
         chips[ fapId ] = pollFap( slotName, its->second, fapId, *config );
      } catch( ChipGone const & gone ) {
         if( gone.cause.si_signo )
            VEK_TRACE( engineTrace, 0, " sigbus ", gone.cause.si_signo, " Process PID: ", getpid(),
               " Sending PID: ", gone.cause.si_pid, " UID: ", gone.cause.si_uid );
         VEK_TRACE( engineTrace, 0, " SIGBUS caught on: ", slotName, ", ", fapName, " register 0x",
            Vek::hex( gone.address ) );
      }
}

CounterEngineSm::ChipPolls CounterEngineSm::missed( FapId fapId ) const {
   ChipPolls its = counterEnginePollStatus_->chipPolls( fapId );
   ++its.missed;
   // The earliest time is kept. If polls run at 10, 11 and 12 and a chip misses the last two, it
   // is unread since 10 after both: min( never, 10 ), then min( 10, 11 ).
   its.unreadSince = std::min( its.unreadSince, previousPollTime_ );
   return its;
}

CounterEngineSm::ChipPolls CounterEngineSm::pollFap(
   Vek::String const & slotName, LocalSlotInfo & slot, FapId fapId, FapConfig const & config ) {
   VEK_TRACE( engineTrace, 8, "handleTimer Reading counters for ", config.name() );
   auto const its = slot.counterProcFapInfo.find( fapId );
   if( its == slot.counterProcFapInfo.end() ) {
      if( config.fapType() == Hardware::Kora::fapTypeUnknown_ )
         VEK_TRACE( engineTrace, 8, "handleTimer Got fapName: ", config.name(), ", fapType: ", config.fapType(),
            ", which is not supported by KoraCounters" );
      else if( fapId.isNull() )
         VEK_TRACE( engineTrace, 8, "handleTimer FapId not valid: ", fapId );
      else
         VEK_TRACE( engineTrace, 0, "Unexpected fap: ", fapId );
      // A chip whose revision is known but doesn't fit its card won't be read here, so it gets a
      // blank record and no source waits for it. One with an unknown revision may still turn out
      // to fit, and is waited for.
      bool const isOfAnotherKind = !koraStatus_->fapRevision( fapId ).isFapRevUnknown(); // than its neighbours
      return isOfAnotherKind || fapId.isNull() ? ChipPolls() : missed( fapId );
   }
   auto const chip = chipHamImpl( *config.pciHam() );
   // Without a ham, or in simulation, there is nothing to wait for, hence the blank record.
   // Hardware that is merely absent, below, counts as missed instead.
   if( !chip || inSimulation() ) {
      VEK_TRACE( engineTrace, 8, "handleTimer ChipHam not present: ", config.name() );
      return {};
   }
   if( !chip->hardwarePresent() ) {
      VEK_TRACE( engineTrace, 8, "handleTimer Hardware not present: ", config.name() );
      return missed( fapId );
   }

   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "doProcessFifoDma" );
   VEK_TRACE( engineTrace, 3, "doProcessFifoDma fapId ", fapId );
   FLIT( perfTestLog(), "perfTest: fapStart" );
   RaiiDurationStatTracker const fapTimer( statTrackers_->fapProcessTime );
   CounterProcessorFapInfo & fap = its->second;
   // Taken for the time since when the chip is unread. The chip is within reach, so the count of
   // missed polls starts again.
   ChipPolls polls = missed( fapId );
   polls.missed = 0;
   auto const running = fapStatus( slotName, fapId );
   // Grows by one with each poll that finds the chip ahead, up to longestLead + 1, and falls back
   // to zero with the first that doesn't.
   polls.ahead = running && isAhead( fapId, *running ) ? std::min( polls.ahead, ChipPolls::longestLead ) + 1 : 0;
   bool const waits = polls.waitsForPublication();
   // The ring isn't touched, and the record keeps the time since when it is unread, so
   // handlePortMapValid() can tell that something is left to read.
   if( waits && koraStatus_->portMapValid() )
      return polls;
   auto sources = counterSources( slotName, fapId );
   if( waits ) // ports are about to change hands: only what isn't published yet waits on
      std::erase_if( sources, [ this ]( auto const & its ) { return !isPublished( *its->allocation ); } );
   // counterSource() returns the same object for an equal allocation as long as it is held, so the
   // lists match from poll to poll and the engines are set up again only after a change.
   if( sources != fap.counterSources() )
      fap.counterSourcesAre( sources, *counterAccessor_ );
   // Set before the FIFOs are read, so that it holds while the entries of this chip are handled.
   counterEnginePollStatus_->toldSinceIs( countsSince( fapId, slot.genTime ) );
   bool drained = true;
   // The &= has no short circuit: all FIFOs get their turn, even after one that couldn't be
   // emptied.
   for( FifoEngine & fifo : fap.fifoEngine() ) {
      RaiiDurationStatTracker const fifoTimer( statTrackers_->fifoProcessTime );
      drained &= fifo.doProcessHostmemFifo( *chip, slot.genTime, *entryHandler_, waits );
   }
   FLIT( perfTestLog(), "perfTest: fapEnd" );
   // Bounds the wait for a chip that never runs dry. With a round of 5, polls that leave something
   // take behind from 0 to 2, 3, 4 and 5; the one after that counts as having read everything that
   // was there at first. If the ring is empty when behind is 3, it goes to 1, and to 0 with the
   // next empty one.
   U32 const round = fap.pollsOfARound();
   if( drained || polls.behind == round )
      polls.unreadSince = Vek::never;
   // One poll more than until all is read: a channel that has just gone on still has to write what its engines held back.
   polls.behind = drained ? polls.behind > 1 : std::min( std::max( polls.behind, 1u ) + 1, round );
   return polls;
}

// The chip counts a feature that isn't enabled yet, since other chips are later. Its records are somebody's then, so they
// wait in the ring. What is being disabled can't wait: the publication does so for its drain. A chip that nobody can
// program counts what has been switched off meanwhile.
bool CounterEngineSm::isAhead( FapId fapId, Hardware::Kora::CounterEngineFapStatus const & chip ) const {
   if( chip.outOfReach() && !counterEnginePollStatus_->chipPolls( fapId ).isAbsent() )
      return false;
   // A source that the chip has but that isn't among the started ones is being disabled. One of
   // them ends the wait for the whole chip, because its other records can't be held back
   // separately.
   for( auto const & [ key, allocation ] : chip.sourceAllocationInfo() )
      if( !chip.startedSourceAllocationInfoHas( key ) )
         return false;
   for( auto const & [ key, allocation ] : chip.startedSourceAllocationInfo() )
      if( !isPublished( *allocation ) )
         return true;
   return false;
}

bool CounterEngineSm::isPublished( Hardware::Kora::CrpsSourceAllocationInfo const & allocation ) const {
   // One feature that isn't enabled makes the whole source unpublished.
   for( FeatureId const feature : allocation.featureId() )
      if( !CounterEngineUtils::isFeatureEnabled( *counterEngineStatus_, feature ) )
         return false;
   return true;
}

// ---- Cards ----

// That of the first chip that is known. One that is of another family than its card is still told as that of the last one.
FapRevMajor CounterEngineSm::fapRevMajor( SlotInfo const & slot ) const {
   FapRevMajor first = Hardware::Kora::majorUnknown_;
   for( FapId const fapId : fapsOfSlot( *koraStatus_, slot ) )
      if( FapRevMajor const major = koraStatus_->fapRevision( fapId ).majorRev ) {
         // A chip of the card's own family wins over those before it. Only if there is none does
         // the first known revision count.
         if( Hardware::Kora::fapRevToFapType( { major } ) == slot.fapType )
            return major;
         first = first ? first : major;
      }
   return first;
}

// Chips come and go while their card stays. One of another kind than its neighbours has no place in their memory.
void CounterEngineSm::updateFaps( Vek::String const & slotName, LocalSlotInfo & its, SlotInfo const & slot ) {
   for( FapId const fapId : fapsOfSlot( *koraStatus_, slot ) ) {
      bool const known = koraStatus_->fapRevision( fapId ).majorRev == its.major;
      // Nothing to do for a chip that fits and has its entry, nor for one that doesn't fit and has
      // none.
      if( known == its.counterProcFapInfo.contains( fapId ) )
         continue;
      if( !known ) {
         VEK_TRACE( engineTrace, 4, "Clean fap ", fapId );
         its.counterProcFapInfo.erase( fapId );
         continue;
      }
      VEK_TRACE( engineTrace, 4, "Init fap ", fapId );
      // The place in the card's memory follows from the position on the card: with a first chip of
      // 12, chip 14 uses part 2. The entry gets a bare pointer into the mapping, so it mustn't
      // outlive the card's linecardDma.
      auto & fap =
         its.counterProcFapInfo
            .try_emplace( fapId, fapId, fapId - slot.firstFapId, its.major, its.dmaPa, its.linecardDma.get() )
            .first->second;
      fap.counterSourcesAre( counterSources( slotName, fapId ), *counterAccessor_ );
   }
}

void CounterEngineSm::doSetupLinecard( Vek::String const & slotName, SlotInfo const & slot ) {
   VEK_TRACE( engineTrace, 0, "doSetupLinecard ", slotName );
   FapRevMajor const major = fapRevMajor( slot );
   // The area has room for as many chips as a slot can hold, so one that turns up later fits in
   // without a new mapping.
   LinecardDma const dma =
      linecardDma( slotName, *CrpsCounters::crpsCountersFactory( major ), koraStatus_->maxFapsPerSlot(), __FILE__ );
   auto * const va = static_cast<std::byte *>( dmamem_map( dma.name.c_str(), 1, 0, 0 ) );
   VEK_ASSERT( va, "no access to ", dma.name );
   VEK_TRACE( engineTrace, 0, "Dma chunk name: ", dma.name, " fapRevMajor: ", major, " size per Fap: 0x",
      Vek::hex( dma.size / koraStatus_->maxFapsPerSlot() ), " totalsize: 0x", Vek::hex( dma.size ),
      " virtual address: ", static_cast<void *>( va ), " physical address: 0x", Vek::hex( dma.physical ) );

   LocalSlotInfo & its = localSlotInfo_[ slotName ];
   its.genTime = slot.cardGenIdTime;
   its.major = major;
   its.dmaPa = dma.physical;
   // The deleter keeps its own copy of dma, because it needs the name and the size long after this
   // method has returned.
   its.linecardDma.reset( va, [ dma ]( std::byte * data ) { dmamem_unmap( dma.name.c_str(), data, dma.size ); } );
}

void CounterEngineSm::doCleanupLinecard( Vek::String const & slotName ) {
   // The node owns the card until the method ends, so its chips can still be traced. Then the
   // chips go first and the mapping after them, in reverse order of declaration. A card that isn't
   // set up is left at that, so pollSlot() may call this at each poll.
   auto const slot = localSlotInfo_.extract( slotName );
   if( !slot )
      return;
   VEK_TRACE( engineTrace, 0, "doCleanupLinecard ", slotName );
   for( auto const & [ fapId, fap ] : slot.mapped().counterProcFapInfo )
      VEK_TRACE( engineTrace, 4, "Clean fap ", fapId );
}

// ---- Sources ----

void CounterEngineSm::handleCounterSource( SourceAndFapType const & key ) {
   VEK_TRACE( engineTrace, 0, "handleCounterSource srcFapType: ", key );
   bool const allocated = counterEngineStatus_->sourceAllocationInfoHas( key );
   if( allocated && counterSource_.contains( key ) )
      VEK_TRACE( engineTrace, 2, "Cleaning up old crpsSource ", key.crpsSource );
   // A changed allocation is taken down and set up anew; for one that has been withdrawn it ends
   // here.
   doCleanupCounterSource( key );
   if( allocated )
      doSetupCounterSource( key );
   // The FIFO engines hold pointers into the memory of a source, which has just been given up or
   // set up again. Without this they would go on with the old ones until a later poll found
   // another list of sources.
   for( auto & [ slotName, slot ] : localSlotInfo_ )
      for( auto & [ fapId, fap ] : slot.counterProcFapInfo )
         fap.counterSourcesAre( counterSources( slotName, fapId ), *counterAccessor_ );
   // Comes last, since the chips have let go of their former sources only now. What is held by
   // nothing but this list can go.
   std::erase_if( unpublishedSource_, []( auto const & source ) { return source->heldOnce(); } );
}

Vek::Ptr<Hardware::Kora::CounterEngineFapStatus const> CounterEngineSm::fapStatus(
   Vek::String const & slotName, FapId fapId ) const {
   using Hardware::Kora::CounterEngineStatusDir;
   // Null without a directory, for a slot that has no entry there, or for a chip without a status.
   // In all these cases counterSources() falls back on what is published.
   auto const slot = fapStatusDir_ ? fapStatusDir_->entity<CounterEngineStatusDir const>( slotName ) : nullptr;
   return slot ? slot->counterEngineStatus( koraStatus_->fapName( fapId ) ) : nullptr;
}

// By which a chip counts. Sources that it has, if only to disable them, come before those that may wait for an engine.
std::vector<Vek::Ptr<CounterSource>> CounterEngineSm::counterSources( Vek::String const & slotName, FapId fapId ) {
   std::vector<Vek::Ptr<CounterSource>> sources;
   // A key that is in both lists is taken once, with the allocation from the first.
   if( auto const running = fapStatus( slotName, fapId ) ) {
      for( auto const & [ key, allocation ] : running->sourceAllocationInfo() )
         sources.push_back( counterSource( allocation ) );
      for( auto const & [ key, allocation ] : running->startedSourceAllocationInfo() )
         if( !running->sourceAllocationInfoHas( key ) )
            sources.push_back( counterSource( allocation ) );
   } else
      for( auto const & [ key, source ] : counterSource_ )
         if( key.fapType == koraStatus_->fapType( fapId ) )
            sources.push_back( source );
   return sources;
}

Vek::Ptr<CounterSource> CounterEngineSm::counterSource(
   Hardware::Kora::CrpsSourceAllocationInfoPtr const & allocation ) {
   // The published source serves only if its allocation is equal to the chip's. Otherwise chips
   // with equal allocations share one unpublished source, which is made for the first that asks.
   auto const its = counterSource_.find( allocation->srcAndFapType() );
   if( its != counterSource_.end() && allocation->isEqual( its->second->allocation ) )
      return its->second;
   for( auto const & source : unpublishedSource_ )
      if( allocation->isEqual( source->allocation ) )
         return source;
   return unpublishedSource_.emplace_back( Vek::make<CounterSource>( allocation->srcAndFapType(), allocation ) );
}

void CounterEngineSm::doSetupCounterSource( SourceAndFapType const & key ) {
   VEK_TRACE( engineTrace, 0, "doSetupCounterSource srcFapType: ", key );
   if( key.crpsSource.sourceType == Hardware::Kora::Counters::notAllocated_ )
      return;
   auto const source = Vek::make<CounterSource>( key, counterEngineStatus_->sourceAllocationInfo( key ) );
   counterSource_[ key ] = source;
   statTrackers_->perSourceEntryHandlerStatTrackerIs( key, source->sourceStatTracker );
   counterAccessor_->setupCrpsMem( key );
   // With a poll count of 100 and 7 polls for a drain, the version first rises at 107, if no chip
   // of the family is missing or behind.
   auto const drainStatus = counterEnginePollStatus_->crpsDrainStatusIs( key );
   drainStatus->minPollsForDrainIs( minPollsForCrpsDrain() );
   drainStatus->nextDrainPollCountIs( counterEnginePollStatus_->pollCount() + drainStatus->minPollsForDrain() );
}

void CounterEngineSm::doCleanupCounterSource( SourceAndFapType const & key ) {
   // Does nothing for a key that was never set up, such as one that isn't allocated. The node
   // keeps the source alive for the last trace.
   auto const node = counterSource_.extract( key );
   if( !node )
      return;
   VEK_TRACE( engineTrace, 0, "doCleanupCounterSource srcFapType: ", key );
   auto const & source = node.mapped();
   counterEnginePollStatus_->crpsDrainStatusDel( key );
   counterAccessor_->cleanupCrpsMem( key );
   statTrackers_->perSourceEntryHandlerStatTrackerDel( key );
   VEK_TRACE( engineTrace, 0, "doCleanupCounterSource ", key, " stats: ", source->sourceStatTracker->pretty() );
}

// ---- How far the polls have come ----

void CounterEngineSm::handlePeriodPoll() {
   VEK_TRACE( engineTrace, 8, "CounterEngineSm::handlePeriodPoll" );
   scheduleNextPoll();
   // Counts that are under way keep their end. The new length holds from the next rise of a
   // version on.
   for( auto const & [ key, drainStatus ] : counterEnginePollStatus_->crpsDrainStatus() )
      drainStatus->minPollsForDrainIs( minPollsForCrpsDrain() );
}

// Polls of whole seconds that make 5 seconds, and two more.
U32 CounterEngineSm::minPollsForCrpsDrain() const {
   // A period of 2.7 seconds counts as 2, which gives ceil( 2.5 ) + 2 = 5 polls; one of 1 second
   // gives 7. Cutting off the fraction can only add polls here. Beyond 5 seconds, one poll already
   // covers the time, so 3 will do.
   F64 const period = std::trunc( voqConfig_->pollPeriod() );
   return period >= 1 && period <= 5 ? static_cast<U32>( std::ceil( 5 / period ) ) + 2 : 3;
}

void CounterEngineSm::chipPollsAre( Chips const & chips ) {
   for( auto const & [ fapId, its ] : counterEnginePollStatus_->chipPolls() )
      if( !chips.contains( fapId ) )
         counterEnginePollStatus_->chipPollsDel( fapId );
   for( auto const & [ fapId, its ] : chips )
      counterEnginePollStatus_->chipPollsIs( fapId, its );
}

// A poll that a chip has missed is none for the sources of its family, and a chip that is behind takes some more.
void CounterEngineSm::updateCrpsDrainStatus() {
   std::set<Hardware::Kora::FapType> missed;
   std::map<Hardware::Kora::FapType, U32> behind;
   for( auto const & [ fapId, its ] : counterEnginePollStatus_->chipPolls() )
      if( !its.isAbsent() ) {
         auto const type = koraStatus_->fapType( fapId );
         // A family is as far behind as its slowest chip.
         behind[ type ] = std::max( behind[ type ], its.behind );
         if( its.isUntouched() )
            missed.insert( type );
      }
   U32 const pollCount = counterEnginePollStatus_->pollCount();
   // The poll count has just risen by one, so adding one for a missed poll keeps the distance: 107
   // at poll 100 becomes 108 at poll 101. With a chip that is 3 behind, a version due at 107 rises
   // at 110 at the earliest.
   for( auto const & [ key, drainStatus ] : counterEnginePollStatus_->crpsDrainStatus() )
      if( missed.contains( key.fapType ) )
         drainStatus->nextDrainPollCountInc( 1 );
      else if( pollCount >= drainStatus->nextDrainPollCount() + behind[ key.fapType ] ) {
         drainStatus->versionInc( 1 );
         drainStatus->nextDrainPollCountIs( pollCount + drainStatus->minPollsForDrain() );
      }
}

// A chip that was out of reach for longer than anybody takes for a poll, else 0. Who follows such a chip tells, too: the
// rates have come as far as this poll by then.
Vek::Seconds CounterEngineSm::countsSince( FapId fapId, Vek::Seconds cardGenIdTime ) const {
   auto const & polls = *counterEnginePollStatus_;
   ChipPolls const & its = polls.chipPolls( fapId );
   // A chip can't have counted before its card was there. At a poll at 120, a chip unread since
   // 110 is late by 10 seconds and yields 110; if its card came at 117, only 3 seconds are left
   // and the result is 0, unless another chip was late before it.
   Vek::Seconds const since = its.isUnread() ? std::max( its.unreadSince, cardGenIdTime ) : previousPollTime_;
   bool const late = its.isUnread() && lastPollTime_ - since > longestPoll;
   return late || polls.toldSince() ? since : 0;
}

// ---- For people ----

CounterProcessorFapInfo * CounterEngineSm::counterProcFapInfo( U32 fapId ) {
   // The result points into the map of a card and holds until updateFaps() drops the chip or the
   // card is cleaned up, so it isn't to be kept across polls.
   for( auto & [ name, slot ] : localSlotInfo_ )
      for( auto & [ its, fap ] : slot.counterProcFapInfo )
         if( its == fapId )
            return &fap;
   return nullptr;
}

void CounterEngineSm::dumpCounterInfo() const {
   for( auto const & [ name, slot ] : localSlotInfo_ )
      for( auto const & [ fapId, fap ] : slot.counterProcFapInfo )
         for( U32 id = 0; id != fap.fifoEngine().size(); ++id ) {
            FifoEngine const & fifo = fap.fifoEngine()[ id ];
            auto const & its = fifo.statistics();
            // Checked before the text is put together, which would be wasted with the trace
            // switched off.
            if( !its.totalEntriesRead || !engineTrace.on( 0 ) )
               continue;
            // Pairs of a bucket and how often it was hit; empty buckets are left out.
            Vek::String log;
            for( U32 bucket = 0; bucket != its.countersToReadLog.size(); ++bucket )
               if( its.countersToReadLog[ bucket ] )
                  log += Vek::format( " (%d, %d) ", bucket, its.countersToReadLog[ bucket ] );
            VEK_TRACE( engineTrace, 0, "Fap ", fapId, " fifo ", id, " genCh ", its.genIdChanged, " inv ",
               its.invalidEntries, " invWV ", its.invalidEntriesWithValidBit, " bufAl ", its.buffIndexAlign,
               " nearOflow ", its.nearOverflowCounters, " buffIdx ", fifo.buffIndex(), log );
         }
}

} // namespace KoraCounters
