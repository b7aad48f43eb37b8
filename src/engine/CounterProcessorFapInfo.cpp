#include "engine/CounterProcessorFapInfo.h"

#include "engine/CounterEngineTrace.h"
#include "queue/CounterQueueUtil.h"

namespace KoraCounters {

using Hardware::Kora::CounterEntry;
using Hardware::Kora::CrpsChunkInfo;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapRevMajor;
using Hardware::Kora::Counters::CoreCrpsInfo;

namespace {

// One source, one way to store.
CrpsCounters::CounterStorageType storageTypeOf( CounterSource const & source, CrpsCounters const & crpsCounters ) {
   auto const & allocation = *source.allocation;
   auto const of = [ & ]( FeatureId feature ) {
      return crpsCounters.storageTypeForFeature( feature, allocation.featureAttr( feature ) );
   };
   auto const first = of( *allocation.featureId().begin() );
   for( FeatureId const feature : allocation.featureId() )
      VEK_ASSERT(
         of( feature ) == first, " featureId has value: ", of( feature ), " but another feature had ", first );
   return first;
}

} // namespace

CounterProcessorFapInfo::CounterProcessorFapInfo(
   FapId fapId, U32 localFapId, FapRevMajor major, U32 linecardDmaPa, std::byte * linecardDmaVa )
   : fapId_( fapId ),
     fapType_( Hardware::Kora::fapRevToFapType( { major } ) ),
     crpsCounters_( *CrpsCounters::crpsCountersFactory( major ) ) {
   VEK_TRACE( engineTrace, 0, "CounterProcessorFapInfo::handleInitialized() fapId: ", fapId, " fapType: ", fapType_ );
   for( U16 fifo = 0; fifo != crpsCounters_.numFifos(); ++fifo ) {
      U32 const offset = crpsCounters_.hostmemOffset( localFapId, fifo );
      auto * const ring = reinterpret_cast<U32 *>( linecardDmaVa + offset );
      fifoEngine_.emplace_back( fapId, major, fifo, ring );
      VEK_TRACE( engineTrace, 0, "handleInitialized fapId: ", fapId, " fifoId: ", fifo, " dmaPA: 0x",
         Vek::hex( linecardDmaPa + offset ), " dmaVA: ", ring, " offset: 0x", Vek::hex( offset ) );
   }
}

bool CounterProcessorFapInfo::counts( CounterSource const & source, char const * operation ) const {
   if( source.key.fapType != fapType_ )
      return false;
   bool const byFifo = allocUsesFifoDmaToSupe( source.allocation );
   if( !byFifo )
      VEK_TRACE( engineTrace, 3, operation, " Ignoring non-counter source allocation ", source.key.crpsSource );
   return byFifo;
}

// With the engine's FIFO, its chunk's index, and how many counters the chunks before have.
template<class Visit>
void CounterProcessorFapInfo::forEachEngine( CounterSource const & source, Visit const & visit ) {
   U32 before = 0;
   for( auto const & [ index, chunk ] : source.allocation->chunkInfo() ) {
      for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
         if( core < crpsCounters_.maxNumCores() )
            visit( fifoEngine_.at( crpsCounters_.fifoIdForCrps( core, engine.crpsId ) ), engine, index, before );
      before += chunk->size();
   }
}

void CounterProcessorFapInfo::doSetupCounterSource(
   Vek::Ptr<CounterSource> const & source, CounterEngineAccessor const & accessor ) {
   if( !counts( *source, "doSetupCounterSource" ) )
      return;
   auto const & crpsSource = source->key.crpsSource;
   VEK_TRACE( engineTrace, 0, "doSetupCounterSource fapId: ", fapId_, " crpsSource: ", crpsSource );
   auto const storage = storageTypeOf( *source, crpsCounters_ );
   U32 const entriesPerCounter = crpsCounters_.entriesPerCounter( storage );
   U32 const entries = entriesPerCounter * source->allocation->numEntries();
   U32 const coreBytes = crpsCounters_.countersMemSizePerCore( crpsSource );
   auto * const memory = static_cast<std::byte *>( accessor.currentShmemPtr( { fapId_, crpsSource } ) );
   VEK_ASSERT( !memory || entries <= coreBytes / sizeof( CounterEntry ), crpsSource, " has ", entries, " entries" );

   forEachEngine( *source, [ & ]( FifoEngine & fifo, CoreCrpsInfo const & engine, U8 chunk, U32 before ) {
      CrpsInfo its{ .coreAndCrps = engine,
         .source = source,
         .chunk = chunk,
         .storageType = storage,
         .runsOn = crpsSource.sourceType == Hardware::Kora::Counters::sample_,
         .numSubEntriesPerFifoEntry = crpsCounters_.subEntriesPerFifoEntry( storage ),
         .shift = entriesPerCounter * before,
         .sourceNumEntries = entries,
         .sums = &source->sums[ engine.localCoreId ] };
      if( memory )
         its.shmemAddr = reinterpret_cast<CounterEntry *>( memory + engine.localCoreId * coreBytes );
      its.sums->sizeIs( entries );
      fifo.crpsInfoIs( its );
      VEK_TRACE( engineTrace, 0, " fapId: ", fapId_, " crpsSource: ", crpsSource, " crpsId: ", engine.crpsId,
         " coreId: ", engine.localCoreId, " counter shift: ", its.shift,
         " coreOffset: ", memory ? engine.localCoreId * coreBytes : 0,
         " countersMemSize: ", crpsCounters_.countersMemSize( crpsSource ),
         " current crps shmem addr: ", its.shmemAddr );
   } );
}

void CounterProcessorFapInfo::doCleanupCounterSource( CounterSource const & source ) {
   if( !counts( source, "doCleanupCounterSource" ) )
      return;
   VEK_TRACE( engineTrace, 0, "doCleanupCounterSource fapId: ", fapId_, " CounterSource: ", source.key.crpsSource );
   forEachEngine(
      source, []( FifoEngine & fifo, CoreCrpsInfo const & engine, U8, U32 ) { fifo.crpsInfoDel( engine ); } );
}

} // namespace KoraCounters
