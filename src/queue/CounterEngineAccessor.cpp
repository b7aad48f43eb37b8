/*
 * Keeps the memory of counter sources in step with the allocations that the counter engine
 * publishes, and copies current counts to snapshots for clears. setupCrpsMem() records an
 * allocation and creates memory if its features need it; releaseUnusedMem() takes memory away
 * again, but only while the status calls its features valid. doTakeSnapshot() turns ranges of
 * 64-bit words into byte ranges for each FAP and core, and passes them on together.
 */
#include "queue/CounterEngineAccessor.h"

#include "base/AgentTrace.h"
#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"
#include "plinx/Catalogue.h"
#include "queue/CounterQueueUtil.h"
#include "queue/QueueCountersTables.h"
#include "vek/Env.h"

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::CrpsSourceAllocationInfoPtr;
using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::Counters::CrpsSource;

namespace {

// Features with a table of their own leave the source's memory alone. Feature 15 has one on one family only.
bool needsMemory( CrpsSourceAllocationInfoPtr const & allocation ) {
   // One feature without a table is enough to need memory, and an empty list needs none. Acl15_
   // counts as such a feature on every family but fapTypeJericho_, even if it is listed as a table
   // feature.
   for( FlexCounters::FeatureId const feature : allocation->featureId() )
      if( !CrpsCounters::isFlexCounterTableFeature( feature )
         || ( feature == FlexCounters::Acl15_
            && allocation->srcAndFapType().fapType != Hardware::Kora::fapTypeJericho_ ) )
         return true;
   return false;
}

} // namespace

// The order of the members matters: the queue stores take their maps and memory from
// queueCountersTables_, which must be there first. FAP ids start at 0 and include maxFapsInSystem,
// hence the 1 that is added: a maximum of 4 needs 5 slots.
CounterEngineAccessor::CounterEngineAccessor( Vek::Ptr<Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
   Vek::Ptr<CounterEngineStatus const> const & counterEngineStatus,
   Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode )
   : koraStatus_( koraStatus ),
     tmMapping_( tmMapping ),
     trafficClassMapping_( trafficClassMapping ),
     numFapsForCounters_( koraStatus->maxFapsInSystem() + 1 ),
     writes_( plinxMountMode ),
     queueCountersTables_( mountQueueCountersTables( koraStatus, entityManager, plinxMountMode ) ),
     ingressQueues_( { queueCountersTables_->ingressVoqCountersCurrentTable()->ingressVoqCountersMap(),
                        queueCountersTables_->ingressCurrentMem() },
        { queueCountersTables_->ingressVoqCountersSnapshotTable()->ingressVoqCountersMap(),
           queueCountersTables_->ingressSnapshotMem() },
        plinxMountMode ),
     egressQueues_( { queueCountersTables_->egressQueueCountersCurrentTable()->egressQueueCountersMap(),
                       queueCountersTables_->egressCurrentMem() },
        { queueCountersTables_->egressQueueCountersSnapshotTable()->egressQueueCountersMap(),
           queueCountersTables_->egressSnapshotMem() },
        plinxMountMode ),
     counterEngineStatus_( counterEngineStatus, this,
        { { CounterEngineStatus::featuresValidAttr, &CounterEngineAccessor::releaseUnusedMem },
           { CounterEngineStatus::sourceAllocationInfoAttr, &CounterEngineAccessor::handleSourceAllocationInfo } } ) {
   VEK_TRACE( agentTrace, 0, "CountersEngineAccessor::", "handleInitialized" );
   egressWays_.readerIs( Catalogue::queueOutWays.file() );
   // Allocations that were published before this accessor existed are set up here, in the agent as
   // well as in other processes. Unused memory is looked for only afterwards.
   for( auto const & [ key, allocation ] : counterEngineStatus_->sourceAllocationInfo() )
      setupCrpsMem( key );
   VEK_TRACE( agentTrace, 1, "CountersEngineAccessor::cleanupDynamicCrpsSharedMem" );
   releaseUnusedMem();
}

// Its memory stays for the next agent.
CounterEngineAccessor::~CounterEngineAccessor() { VEK_TRACE( agentTrace, 0, "CountersEngineAccessor::doCleanup" ); }

// The allocation must be in the status already. It is recorded before anything is decided about
// memory, so sourceAllocationInfoPtr() also knows allocations that need none.
void CounterEngineAccessor::setupCrpsMem( SourceAndFapType const & key ) {
   VEK_TRACE( agentTrace, 0, "setupCrpsMem", " called with ", key );
   auto const srcAllocInfo = counterEngineStatus_->sourceAllocationInfo( key );
   VEK_ASSERT( srcAllocInfo );
   sourceAllocationInfoPtrIs( srcAllocInfo );
   CrpsSource const & source = key.crpsSource;
   // Memory is made only for an allocation that passes both tests and whose source has none yet. A
   // second family on the same source, or a changed allocation, thus goes on with the memory and
   // counts that are there.
   if( !allocUsesFifoDmaToSupe( srcAllocInfo ) )
      VEK_TRACE( agentTrace, 3, "setupCrpsMem", " Ignoring non-counter source allocation" );
   else if( !needsMemory( srcAllocInfo ) )
      VEK_TRACE( agentTrace, 3, "setupCrpsMem", " no shmemAccessor created for ", source );
   else if( shmemAccessorHas( source ) )
      VEK_TRACE( agentTrace, 8, "setupCrpsMem", " shmemAccessor for ", source, " already exists" );
   else {
      VEK_TRACE( agentTrace, 3, "setupCrpsMem", " create shmemAccessor for ", source );
      setupShmemAccessor( source );
   }
}

// Only the record of this one family is dropped for certain. The memory stays as long as any
// family in the status has the source, or the publication is incomplete.
void CounterEngineAccessor::cleanupCrpsMem( SourceAndFapType const & key ) {
   VEK_TRACE( agentTrace, 0, "cleanupCrpsMem", " called with ", key );
   VEK_ASSERT( key.crpsSource != CrpsSource::notAllocatedSource() );
   sourceAllocationInfoPtrDel( key );
   releaseUnusedMem();
}

// In other processes than the agent, nobody else tells of allocations.
void CounterEngineAccessor::handleSourceAllocationInfo( SourceAndFapType const & key ) {
   // In the agent this does nothing, as the counter engine calls setupCrpsMem() itself. An
   // allocation that has just gone reads as null here and is left to releaseUnusedMem().
   if( !writes_ && counterEngineStatus_->sourceAllocationInfo( key ) )
      setupCrpsMem( key );
}

// A changed allocation is taken out of the status before its successor comes in, so a source that is missing there
// may still be wanted until the publication is complete.
void CounterEngineAccessor::releaseUnusedMem() {
   // Nothing is lost by leaving early: the watch on featuresValid calls this again when that
   // attribute changes.
   if( !counterEngineStatus_->featuresValid() )
      return;
   // Families are left out on purpose: a source that two families count is still used when one of
   // them gives it up.
   std::set<CrpsSource> used;
   for( auto const & [ key, allocation ] : counterEngineStatus_->sourceAllocationInfo() )
      used.insert( key.crpsSource );
   for( auto const & [ source, memory ] : shmemAccessor() )
      if( !used.contains( source ) ) {
         shmemAccessorDel( source );
         if( writes_ ) // else its owner removes it
            memory->cleanupCounterMem();
      }
   if( writes_ ) // who gets a source later begins at 0
      ShmemAccessor::cleanupOthers( used );
}

Vek::Ptr<Hardware::Kora::ShmemAccessor> CounterEngineAccessor::setupShmemAccessor( CrpsSource const & source ) {
   if( shmemAccessorHas( source ) ) // others hold its addresses
      return shmemAccessor( source );
   // The memory is made for numFapsForCounters_ FAPs, so that the last id, which holds sums, has
   // its slot too.
   shmemAccessorIs( source,
      Hardware::Kora::shmemAccessorFactory( counterEngineStatus_, koraStatus_, source, numFapsForCounters_, true ) );
   return shmemAccessor( source );
}

void * CounterEngineAccessor::currentShmemPtr( FapAndCrpsSource const & key ) const {
   // Null can come from either step, as the source may have no memory or the memory no slot for
   // this FAP. Callers have to check, as zeroCounters() does.
   auto const & memory = shmemAccessor( key.crpsSource );
   return memory ? memory->currentShmemPtr( key ) : nullptr;
}

void * CounterEngineAccessor::snapshotShmemPtr( FapAndCrpsSource const & key ) const {
   auto const & memory = shmemAccessor( key.crpsSource );
   return memory ? memory->snapshotShmemPtr( key ) : nullptr;
}

// The family is part of the key: the same source may count the feature on one family and something
// else on another.
bool CounterEngineAccessor::counterEngineConfigured(
   CrpsSource const & source, Hardware::Kora::FapType fapType, FlexCounters::FeatureId featureId ) const {
   auto const & allocation = counterEngineStatus_->sourceAllocationInfo( { source, fapType } );
   return allocation && allocation->featureIdHas( featureId );
}

void CounterEngineAccessor::zeroCounters( FapAndCrpsSource const & key ) {
   // The whole slot, whatever chip is there now: the one before may have counted more.
   U32 const size = CrpsCounters::maxCountersMemSize( koraStatus_, key.crpsSource );
   // Current counts and snapshot go to 0 together. What was counted since a clear is the
   // difference of the two, and an old snapshot would exceed the new counts.
   for( void * const buffer : { currentShmemPtr( key ), snapshotShmemPtr( key ) } )
      if( buffer )
         Mem::zero( static_cast<std::byte *>( buffer ), size );
}

void CounterEngineAccessor::clearMem() {
   VEK_ASSERT( inSimulation() );
   VEK_TRACE( agentTrace, 5, "clearMem", " zero out current and snapshot in breadth test" );
   for( auto const & [ key, allocation ] : counterEngineStatus_->sourceAllocationInfo() )
      if( !shmemAccessorHas( key.crpsSource ) )
         VEK_TRACE( agentTrace, 8, "clearCrpsMem Shmem for ", key.crpsSource, " is not active." );
   QueueCountersTables const & tables = *queueCountersTables_;
   // The bound is one above maxFapsInSystem, so the slot with the sums over FAPs is cleared as
   // well.
   for( U32 fap = 0; fap < numFapsForCounters_; ++fap ) {
      for( auto const & [ source, memory ] : shmemAccessor() )
         zeroCounters( { fap, source } );
      for( auto const & mem : { tables.ingressCurrentMem( fap ), tables.ingressSnapshotMem( fap ),
              tables.egressCurrentMem( fap ), tables.egressSnapshotMem( fap ) } )
         mem->queueCounter().zero();
   }
}

void doTakeSnapshot( Vek::Ptr<CounterEngineAccessor> const & accessor, CrpsSource const & source, FapId startFapId,
   std::vector<SnapshotEntries> const & entries, U32 numStrides, LocalCoreId core ) {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "doTakeSnapshot" );
   for( auto const & [ start, count ] : entries ) {
      FLIT( Flitlogger::defaultFlitloggerHandle, "doTakeSnapshot crpsSource ", source.pretty(), " startFapId ",
         startFapId, " startEntry ", start, " snapshotEntries ", count, " numStrides ", numStrides );
      VEK_TRACE( agentTrace, 6, "doTakeSnapshot crpsSource ", source, " startFapId ", startFapId, " startEntry ",
         start, " snapshotEntries ", count, " numStrides ", numStrides );
   }
   auto const & status = accessor->koraStatus();
   // The end is exclusive and has 64 bits, so the sum can't wrap: 3 strides from FAP 2 cover 2, 3
   // and 4, and end at 5. For egress queues it may not pass maxFapsInSystem, which keeps the last
   // slot out of the copy.
   U64 const endFap = U64{ startFapId } + numStrides;
   VEK_ASSERT( source.sourceType != Hardware::Kora::Counters::egressQueue_ || endFap <= status->maxFapsInSystem(),
      " maxFapInSys: ", status->maxFapsInSystem(), ", endFap: ", endFap, ", start: ", startFapId,
      ", numStrides: ", numStrides );
   if( !accessor->shmemAccessorHas( source ) ) {
      VEK_TRACE( agentTrace, 8, "doTakeSnapshot", " Shmem not ready for ", source, ", abort read" );
      return;
   }
   // Without revisions the size of a core's block can't be told for any chip. The snapshot stays
   // as it was.
   if( !status->fapRevisions() ) {
      VEK_TRACE( agentTrace, 8, "doTakeSnapshot", " empty fapRevision; too early to clear counters" );
      return;
   }
   auto const & memory = accessor->shmemAccessor( source );
   std::vector<Hardware::Kora::ShmemAccessor::Part> parts;
   for( U64 fap = startFapId; fap < endFap; ++fap ) {
      // A FAP without a slot is passed over, and the others still get their snapshot.
      if( !memory->currentShmemPtr( { fap, source } ) ) {
         VEK_TRACE(
            agentTrace, 7, "doTakeSnapshot", " Shmem not ready for fap ", fap, ", ", source, ", skipping this fap" );
         continue;
      }
      // A chip that has left may have been any. Its counts are there for as long as its card is.
      auto const major = status->fapRevision( fap ).majorRev;
      U32 const coreBytes = major == Hardware::Kora::majorUnknown_
         ? CrpsCounters::maxCountersMemSizePerCore( status, source )
         : CrpsCounters::crpsCountersFactory( major )->countersMemSizePerCore( source );
      // Entries are counted in 64-bit words, the block in bytes: 8192 bytes make 1024 entries.
      U32 const all = coreBytes / sizeof( U64 );
      for( auto const & [ start, count ] : entries ) {
         // This must come before the subtraction below, which would wrap around for a start beyond
         // the end.
         if( start >= all ) {
            VEK_TRACE( agentTrace, 7, "doTakeSnapshot", " startEntry ", start, " >= the number of entries ", all,
               " for source ", source, " for fapId ", fap, " (fapRevMajor ", major,
               "). Ignoring clear for this fap." );
            continue;
         }
         // With 1024 entries, a start of 1000 and a count of 100, 24 are left. Comparing with the
         // rest of the block avoids adding start and count, which could overflow.
         U32 const cleared = std::min( count, all - start );
         if( cleared < count )
            VEK_TRACE( agentTrace, 7, "doTakeSnapshot", " startEntry ", start, " + number of entries to snapshot ",
               count, " exceeds the number of entries ", all, " for source ", source, " for fapId ", fap,
               " (fapRevMajor ", major, "). Reducing entries to snapshot to ", cleared );
         // Blocks of cores follow each other. With blocks of 8192 bytes, start 10 and 24 entries,
         // core 1 gets offset 8192 + 80 = 8272 and length 192. If core 1 is asked for on a FAP
         // with one core, no part is added.
         for( U32 c = 0; c < numCoresForFap( status, fap ); ++c )
            if( core == c || core > 1 )
               parts.push_back( { fap, U64{ c } * coreBytes + sizeof( U64 ) * start, sizeof( U64 ) * cleared } );
      }
   }
   // All parts go over in one call, after every range has been cut to its block. The list may be
   // empty if no FAP or entry was left.
   memory->takeSnapshot( parts );
}

} // namespace KoraCounters
