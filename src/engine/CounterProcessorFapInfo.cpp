/*
 * Holds what is needed to drain one chip: a FIFO engine for each of its rings, and for each of
 * these the list of counter engines that write into it. The constructor places the rings in the
 * memory of the card. counterSourcesAre() then turns a list of sources into those engine lists, by
 * chunk and core, with the place where the counts of each are to go. It has to run again whenever
 * the sources or their memory change, since the lists hold plain addresses.
 */
#include "engine/CounterProcessorFapInfo.h"

#include "engine/CounterEngineTrace.h"
#include "queue/CounterQueueUtil.h"

namespace KoraCounters {

using Hardware::Kora::CounterEntry;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapRevMajor;

namespace {

// One source, one way to store.
CrpsCounters::CounterStorageType storageTypeOf( CounterSource const & source, CrpsCounters const & crpsCounters ) {
   // Takes the first feature as the measure, so the allocation must have at least one.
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
      // All chips of a card share one mapping, so the offset depends on the position on the card,
      // not on the chip's global id. It applies to the physical and the virtual address alike.
      U32 const offset = crpsCounters_.hostmemOffset( localFapId, fifo );
      auto * const ring = reinterpret_cast<U32 *>( linecardDmaVa + offset );
      fifoEngine_.emplace_back( fapId, major, fifo, ring );
      VEK_TRACE( engineTrace, 0, "handleInitialized fapId: ", fapId, " fifoId: ", fifo, " dmaPA: 0x",
         Vek::hex( linecardDmaPa + offset ), " dmaVA: ", ring, " offset: 0x", Vek::hex( offset ) );
   }
}

void CounterProcessorFapInfo::counterSourcesAre(
   std::vector<Vek::Ptr<CounterSource>> const & sources, CounterEngineAccessor const & accessor ) {
   for( auto const & source : counterSources_ )
      if( std::find( sources.begin(), sources.end(), source ) == sources.end() )
         VEK_TRACE(
            engineTrace, 0, "doCleanupCounterSource fapId: ", fapId_, " CounterSource: ", source->key.crpsSource );
   counterSources_ = sources;
   // Built from scratch and handed to all FIFOs below, so one that no source uses any more gets an
   // empty list instead of keeping its old one.
   Engines engines( fifoEngine_.size() );
   for( auto const & source : sources )
      if( source->key.fapType == fapType_ )
         doSetupCounterSource( source, accessor, engines );
      else
         for( auto const & [ index, chunk ] : source->allocation->chunkInfo() )
            for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
               if( crpsCounters_.hasCrps( engine ) )
                  engines.at( crpsCounters_.fifoIdForCrps( core, engine.crpsId ) ).emplace_back().coreAndCrps =
                     engine;
   for( std::size_t fifo = 0; fifo != engines.size(); ++fifo )
      fifoEngine_[ fifo ].crpsInfoIs( engines[ fifo ] );
}

U32 CounterProcessorFapInfo::pollsOfARound() const {
   U32 counters = 0;
   for( auto const & source : counterSources_ )
      if( source->key.fapType == fapType_ )
         counters += source->allocation->numEntries();
   // Grows by one for each ring's worth of counters: with two and a half rings' worth it is 5 + 2
   // = 7. pollFap() takes it as the limit for how long a chip can be behind.
   return 5 + counters / CrpsCounters::hostmemEntries();
}

void CounterProcessorFapInfo::doSetupCounterSource(
   Vek::Ptr<CounterSource> const & source, CounterEngineAccessor const & accessor, Engines & engines ) const {
   auto const & crpsSource = source->key.crpsSource;
   auto const & allocation = *source->allocation;
   VEK_TRACE( engineTrace, 0, "doSetupCounterSource fapId: ", fapId_, " crpsSource: ", crpsSource );
   if( !allocUsesFifoDmaToSupe( source->allocation ) ) {
      VEK_TRACE( engineTrace, 3, "doSetupCounterSource Ignoring non-counter source allocation" );
      return;
   }
   auto const storage = storageTypeOf( *source, crpsCounters_ );
   U32 const entriesPerCounter = crpsCounters_.entriesPerCounter( storage );
   U32 const entries = entriesPerCounter * allocation.numEntries();
   // One block of this size for each core, one after the other: core 2 begins at 2 * coreBytes.
   U32 const coreBytes = crpsCounters_.countersMemSizePerCore( crpsSource );
   // The memory goes with what is published, which may be another allocation than the chip's.
   auto * const memory = accessor.sourceAllocationInfoPtrHas( source->key )
      ? static_cast<std::byte *>( accessor.currentShmemPtr( { fapId_, crpsSource } ) )
      : nullptr;
   VEK_ASSERT( !memory || entries <= coreBytes / sizeof( CounterEntry ), crpsSource, " has ", entries, " entries" );

   // With 2 entries per counter and chunks of 1000 and 500 counters, the first chunk begins at
   // entry 0, the second at 2000, and a third would begin at 3000.
   U32 shift = 0; // counters of the chunks before
   for( auto const & [ index, chunk ] : allocation.chunkInfo() ) {
      for( auto const & [ core, engine ] : chunk->coreCrpsInfo() ) {
         if( core >= crpsCounters_.maxNumCores() )
            continue;
         CrpsInfo its{ .coreAndCrps = engine,
            .source = source,
            .storageType = storage,
            .runsOn = crpsSource.sourceType == Hardware::Kora::Counters::sample_,
            .numSubEntriesPerFifoEntry = crpsCounters_.subEntriesPerFifoEntry( storage ),
            .shift = shift,
            .sourceNumEntries = entries,
            .sums = &source->sums[ core ] };
         // Stays unset while the source has no published memory; the sums are sized all the same.
         if( memory )
            its.shmemAddr = reinterpret_cast<CounterEntry *>( memory + core * coreBytes );
         // Sized for the whole source and not for the chunk, because shift counts from the
         // beginning of the source.
         its.sums->sizeIs( entries );
         engines.at( crpsCounters_.fifoIdForCrps( core, engine.crpsId ) ).push_back( its );
         VEK_TRACE( engineTrace, 0, " fapId: ", fapId_, " crpsSource: ", crpsSource, " crpsId: ", engine.crpsId,
            " coreId: ", core, " counter shift: ", shift, " coreOffset: ", memory ? core * coreBytes : 0,
            " countersMemSize: ", crpsCounters_.countersMemSize( crpsSource ),
            " current crps shmem addr: ", its.shmemAddr );
      }
      // Advances even if all cores of the chunk were passed over, or else the later chunks would
      // land in the wrong place.
      shift += entriesPerCounter * chunk->size();
   }
}

} // namespace KoraCounters
