#include "engine/CounterEngineSm.h"

#include "engine/ChipAccess.h"
#include "engine/CounterEngineTrace.h"
#include "engine/DebugCommand.h"
#include "engine/LinecardDma.h"
#include "env/Env.h"
#include "mem/Dmamem.h"

#include <cmath>

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapConfig;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::SlotInfo;

namespace {
constexpr Vek::Seconds shortestBreak = 0.1; // between two polls
constexpr U32 longestAhead = 5;             // polls that a chip waits for others
} // namespace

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
     agentsocketSm_( Vek::make<Ozy::AgentSocketHandlerSm>( voqStatus->agentSocketName() ) ),
     voqConfig_( voqConfig, this, { { VoqCounters::Config::pollPeriodAttr, &CounterEngineSm::handlePeriodPoll } } ),
     counterEngineStatus_( counterEngineStatus, this,
        { { CounterEngineStatus::sourceAllocationInfoAttr, &CounterEngineSm::handleCounterSource } } ),
     timer_( Vek::activityManager().clock(), this, &CounterEngineSm::handleTimer ) {
   VEK_TRACE( engineTrace, 0, "CounterEngineSm::handleInitialized" );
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
   lastPollTime_ = Vek::System::currentTime();
   counterEnginePollStatus_->missedFapDelAll();
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      if( slot.slotType == Hardware::Kora::linecardSlot )
         pollSlot( name, slot );
   counterEnginePollStatus_->pollCountInc( 1 );
   updateCrpsDrainStatus();
   scheduleNextPoll();
   FLIT( perfTestLog(), "perfTest: handleTimer End" );
}

void CounterEngineSm::scheduleNextPoll() {
   timer_.timeMinIs(
      std::max( Vek::System::currentTime() + shortestBreak, lastPollTime_ + voqConfig_->pollPeriod() ) );
}

void CounterEngineSm::pollSlot( Vek::String const & slotName, SlotInfo const & slot ) {
   auto const & cellConfig = sliceConfig_->cellConfig( slotName );
   bool const active = slot.slotState == Hardware::Kora::slotStateInitialized_ && fapRevMajor( slot );
   if( !active || !cellConfig ) {
      VEK_TRACE( engineTrace, 8, "handleTimer ", active ? "cellConfig not active: " : "Slot not active: ", slotName );
      doCleanupLinecard( slotName );
      for( U32 chip = 0; chip < slot.numChips; ++chip )
         counterEnginePollStatus_->missedFapIs( slot.firstFapId + chip );
      return;
   }
   auto its = localSlotInfo_.find( slotName );
   if( its != localSlotInfo_.end() && its->second.genTime != slot.cardGenIdTime ) {
      VEK_TRACE( engineTrace, 8, "handleTimer Linecard changed: ", slotName );
      doCleanupLinecard( slotName );
      its = localSlotInfo_.end();
   }
   if( its == localSlotInfo_.end() ) {
      VEK_TRACE( engineTrace, 8, "handleTimer New linecard detected: ", slotName );
      doSetupLinecard( slotName, slot );
      its = localSlotInfo_.find( slotName );
   }
   updateFaps( its->second, slot );
   for( auto const & [ fapName, config ] : cellConfig->fapConfig() ) {
      bool drained = false;
      try {
         drained = pollFap( slotName, its->second, *config );
      } catch( ChipGone const & gone ) {
         VEK_TRACE( engineTrace, 0, " SIGBUS caught on: ", slotName, ", ", fapName, " register 0x",
            Vek::hex( gone.address ) );
      }
      if( !drained )
         counterEnginePollStatus_->missedFapIs( koraStatus_->fapIdForFapName( fapName ) );
   }
}

// False: records may be left that this poll should have read.
bool CounterEngineSm::pollFap( Vek::String const & slotName, LocalSlotInfo & slot, FapConfig const & config ) {
   VEK_TRACE( engineTrace, 8, "handleTimer Reading counters for ", config.name() );
   FapId const fapId = koraStatus_->fapIdForFapName( config.name() );
   auto const its = slot.counterProcFapInfo.find( fapId );
   if( its == slot.counterProcFapInfo.end() ) {
      if( fapId.isNull() )
         VEK_TRACE( engineTrace, 8, "handleTimer FapId not valid: ", fapId );
      else
         VEK_TRACE( engineTrace, 0, "Unexpected fap: ", fapId );
      return koraStatus_->fapRevision( fapId ).majorRev; // of another kind than its neighbours: never drained
   }
   auto const chip = config.pciHam()->hamImpl();
   bool const reachable = chip && !inSimulation();
   if( !reachable || !chip->hardwarePresent() ) {
      VEK_TRACE(
         engineTrace, 8, "handleTimer ", reachable ? "Hardware" : "ChipHam", " not present: ", config.name() );
      return !reachable;
   }
   if( auto const pci = chip.cast<Fru::PciHamImpl>() )
      pci->terminateOnHardwareRemovalIs( false );

   VEK_TRACE( engineTrace, 3, "doProcessFifoDma fapId ", fapId );
   FLIT( perfTestLog(), "perfTest: fapStart" );
   RaiiDurationStatTracker const fapTimer( statTrackers_->fapProcessTime );
   using Hardware::Kora::CounterEngineStatusDir;
   auto const running = fapStatusDir_ ? fapStatusDir_->entity<CounterEngineStatusDir const>( slotName ) : nullptr;
   auto const fapStatus = running ? running->counterEngineStatus( config.name() ) : nullptr;
   if( !fapStatus || !isAhead( *fapStatus ) )
      its->second.pollsAhead = 0;
   else if( ++its->second.pollsAhead <= longestAhead )
      return false;
   bool drained = true;
   for( FifoEngine & fifo : its->second.fifoEngine() ) {
      if( fapStatus )
         fifo.updateOwners( *fapStatus );
      RaiiDurationStatTracker const fifoTimer( statTrackers_->fifoProcessTime );
      drained &= fifo.doProcessHostmemFifo( *chip, slot.genTime, *entryHandler_ );
   }
   FLIT( perfTestLog(), "perfTest: fapEnd" );
   return drained;
}

// The chip counts for a source that isn't published as it runs there, since other chips are later. Its records are
// somebody's then, so they wait in the ring. What is being disabled can't wait: the publication does so for its drain.
bool CounterEngineSm::isAhead( Hardware::Kora::CounterEngineFapStatus const & chip ) const {
   bool ahead = false;
   for( auto const & [ key, allocation ] : chip.sourceAllocationInfo() ) {
      if( !chip.startedSourceAllocationInfoHas( key ) )
         return false;
      auto const & published = counterEngineStatus_->sourceAllocationInfo( key );
      ahead |= allocation != published && !allocation->isEqual( published );
   }
   return ahead;
}

// ---- Cards ----

// That of the first chip that is known.
FapRevMajor CounterEngineSm::fapRevMajor( SlotInfo const & slot ) const {
   for( U32 chip = 0; chip < slot.numChips; ++chip )
      if( FapRevMajor const major = koraStatus_->fapRevision( slot.firstFapId + chip ).majorRev )
         return major;
   return Hardware::Kora::majorUnknown_;
}

// Chips come and go while their card stays. One of another kind than its neighbours has no place in their memory.
void CounterEngineSm::updateFaps( LocalSlotInfo & its, SlotInfo const & slot ) {
   for( U32 chip = 0; chip < slot.numChips; ++chip ) {
      FapId const fapId = slot.firstFapId + chip;
      bool const known = koraStatus_->fapRevision( fapId ).majorRev == its.major;
      if( known == its.counterProcFapInfo.contains( fapId ) )
         continue;
      if( !known ) {
         VEK_TRACE( engineTrace, 4, "Clean fap ", fapId );
         its.counterProcFapInfo.erase( fapId );
         continue;
      }
      VEK_TRACE( engineTrace, 4, "Init fap ", fapId );
      auto & fap =
         its.counterProcFapInfo.try_emplace( fapId, fapId, chip, its.major, its.dmaPa, its.linecardDma.get() )
            .first->second;
      for( auto const & [ key, source ] : counterSource_ )
         fap.doSetupCounterSource( source, *counterAccessor_ );
   }
}

void CounterEngineSm::doSetupLinecard( Vek::String const & slotName, SlotInfo const & slot ) {
   VEK_TRACE( engineTrace, 0, "doSetupLinecard ", slotName );
   FapRevMajor const major = fapRevMajor( slot );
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
   its.linecardDma.reset( va, [ dma ]( std::byte * data ) { dmamem_unmap( dma.name.c_str(), data, dma.size ); } );
}

void CounterEngineSm::doCleanupLinecard( Vek::String const & slotName ) {
   auto const slot = localSlotInfo_.extract( slotName );
   if( !slot )
      return;
   VEK_TRACE( engineTrace, 0, "doCleanupLinecard ", slotName );
   for( auto const & [ fapId, fap ] : slot.mapped().counterProcFapInfo )
      VEK_TRACE( engineTrace, 4, "Clean fap ", fapId );
}

template<class Visit>
void CounterEngineSm::forEachFap( Visit const & visit ) {
   for( auto & [ name, slot ] : localSlotInfo_ )
      for( auto & [ fapId, fap ] : slot.counterProcFapInfo )
         visit( fap );
}

// ---- Sources ----

void CounterEngineSm::handleCounterSource( SourceAndFapType const & key ) {
   VEK_TRACE( engineTrace, 0, "handleCounterSource srcFapType: ", key );
   bool const allocated = counterEngineStatus_->sourceAllocationInfoHas( key );
   if( allocated && counterSource_.contains( key ) )
      VEK_TRACE( engineTrace, 2, "Cleaning up old crpsSource ", key.crpsSource );
   doCleanupCounterSource( key );
   if( allocated )
      doSetupCounterSource( key );
}

void CounterEngineSm::doSetupCounterSource( SourceAndFapType const & key ) {
   VEK_TRACE( engineTrace, 0, "doSetupCounterSource srcFapType: ", key );
   if( key.crpsSource.sourceType == Hardware::Kora::Counters::notAllocated_ )
      return;
   auto const source = Vek::make<CounterSource>( key, counterEngineStatus_->sourceAllocationInfo( key ) );
   counterSource_[ key ] = source;
   statTrackers_->perSourceEntryHandlerStatTrackerIs( key, source->sourceStatTracker );
   counterAccessor_->setupCrpsMem( key );
   forEachFap( [ & ]( CounterProcessorFapInfo & fap ) { fap.doSetupCounterSource( source, *counterAccessor_ ); } );

   auto const drainStatus = counterEnginePollStatus_->crpsDrainStatusIs( key );
   drainStatus->minPollsForDrainIs( minPollsForCrpsDrain() );
   drainStatus->nextDrainPollCountIs( counterEnginePollStatus_->pollCount() + drainStatus->minPollsForDrain() );
}

void CounterEngineSm::doCleanupCounterSource( SourceAndFapType const & key ) {
   auto const node = counterSource_.extract( key );
   if( !node )
      return;
   VEK_TRACE( engineTrace, 0, "doCleanupCounterSource srcFapType: ", key );
   auto const & source = node.mapped();
   counterEnginePollStatus_->crpsDrainStatusDel( key );
   forEachFap( [ & ]( CounterProcessorFapInfo & fap ) { fap.doCleanupCounterSource( *source ); } );
   counterAccessor_->cleanupCrpsMem( key );
   statTrackers_->perSourceEntryHandlerStatTrackerDel( key );
   VEK_TRACE( engineTrace, 0, "doCleanupCounterSource ", key, " stats: ", source->sourceStatTracker->pretty() );
}

// ---- How far the polls have come ----

void CounterEngineSm::handlePeriodPoll() {
   VEK_TRACE( engineTrace, 8, "CounterEngineSm::handlePeriodPoll" );
   Vek::Seconds const period = voqConfig_->pollPeriod();
   if( period == 0 || period == Vek::never ) {
      lastPollTime_ = 0;
      timer_.timeMinIs( Vek::never );
   } else
      scheduleNextPoll();
   for( auto const & [ key, drainStatus ] : counterEnginePollStatus_->crpsDrainStatus() )
      drainStatus->minPollsForDrainIs( minPollsForCrpsDrain() );
}

// Polls of whole seconds that make 5 seconds, and two more.
U32 CounterEngineSm::minPollsForCrpsDrain() const {
   F64 const period = std::trunc( voqConfig_->pollPeriod() );
   return period >= 1 && period <= 5 ? static_cast<U32>( std::ceil( 5 / period ) ) + 2 : 3;
}

void CounterEngineSm::updateCrpsDrainStatus() {
   U32 const pollCount = counterEnginePollStatus_->pollCount();
   for( auto const & [ key, drainStatus ] : counterEnginePollStatus_->crpsDrainStatus() )
      if( pollCount >= drainStatus->nextDrainPollCount() ) {
         drainStatus->versionInc( 1 );
         drainStatus->nextDrainPollCountIs( pollCount + drainStatus->minPollsForDrain() );
      }
}

// ---- For people ----

CounterProcessorFapInfo * CounterEngineSm::counterProcFapInfo( U32 fapId ) {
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
            if( !its.totalEntriesRead || !engineTrace.on( 0 ) )
               continue;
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
