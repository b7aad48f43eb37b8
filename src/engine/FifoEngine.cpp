/*
 * Empties the ring that a chip fills with counter records, and sums them up per engine.
 * doProcessHostmemFifo learns from recordsToRead how many there are, has them run through the
 * reader of the chip's layout, passes the sums on with handOver and then tells the chip what was
 * read. Each record that is read is overwritten with the magic words, and these marks show later
 * whether the read index still fits what the chip announces. The read index is kept in the index
 * map, beside the time of the card it belongs to. crpsInfoIs has to name the engines before
 * anything is read.
 */
#include "engine/FifoEngine.h"

#include "engine/ChipAccess.h"
#include "engine/CounterEngineTrace.h"
#include "engine/FifoDmaChannel.h"
#include "hardware/Registers.h"

#include <bit>

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapRevMajor;

namespace {
constexpr U32 ringEntries = CrpsCounters::hostmemEntries();
// After so many looks at a write pointer that keeps moving, doHwSyncIndex settles for the records
// it can account for.
constexpr U32 syncTries = 4;
constexpr U32 single = CrpsCounters::single_;
constexpr U32 packetsOnly = CrpsCounters::packets_;
constexpr U32 both = CrpsCounters::packetsAndBytes_;
constexpr U32 maximum = CrpsCounters::maximum_;
} // namespace

// The revision decides where the fields of a record lie, and a family without a layout ends in
// VEK_FATAL. magic_ is what gets written over a consumed record; consumed_ is the same pattern in
// the form of a record.
FifoEngine::FifoEngine( FapId fapId, FapRevMajor major, U16 fifoId, U32 * ring )
   : fapId_( fapId ),
     revision_{ major },
     fifoId_( fifoId ),
     crpsCounters_( *CrpsCounters::crpsCountersFactory( major ) ),
     cmic_( crpsCounters_.cmicId() ),
     channel_( crpsCounters_.fifoChannel( fifoId ) ),
     nearOverflowThreshold_( crpsCounters_.nearOverflowThreshold() ),
     words_( crpsCounters_.hostmemEntryWidthWords() ),
     magic_{ crpsCounters_.magicWord( 0 ), crpsCounters_.magicWord( 1 ), crpsCounters_.magicWord( 2 ),
        crpsCounters_.magicWord( 3 ) },
     consumed_( KoraCounters::recordAt( magic_.data() ) ),
     ring_( ring ) {
   switch( Hardware::Kora::fapRevToFapType( { major } ) ) {
   case Hardware::Kora::fapTypeArad_:
      layoutIs<aradRecord>();
      break;
   case Hardware::Kora::fapTypeJericho_:
      // The family alone isn't enough here: this major revision has a record layout of its own.
      if( major == Hardware::Kora::majorQumranAx_ )
         layoutIs<qumranAxRecord>();
      else
         layoutIs<jerichoRecord>();
      break;
   case Hardware::Kora::fapTypeJericho2_:
      layoutIs<jericho2Record>();
      break;
   default:
      VEK_FATAL( "unsupported fapType" );
   }
}

// The layout is a template argument, so the choice is made once for the reader and not again for
// each record. crpsInfo_ is indexed with a record's engine number without a check, so its size has
// to follow the layout.
template<RecordLayout const & layout>
void FifoEngine::layoutIs() {
   layout_ = &layout;
   reader_ = &FifoEngine::readRecords<layout>;
   crpsInfo_.resize( layout.engines() );
}

// ---- Engines ----

void FifoEngine::crpsInfoIs( std::vector<CrpsInfo> const & engines ) {
   // What an earlier call named is forgotten, so the list has to be complete each time. Engines
   // that aren't in it keep an empty entry, by which consumeKnown passes over their records.
   crpsInfo_.assign( layout_->engines(), {} );
   for( CrpsInfo const & engine : engines ) {
      VEK_ASSERT( !engine.source || layout_->packetsWidth[ engine.storageType ], "FAP ", fapId_,
         " does not support storageType: ", engine.storageType );
      // If an engine is named twice, the first entry with sums stays; one without sums gives way
      // to a later one. A number beyond the layout throws.
      CrpsInfo & its = crpsInfo_.at( layout_->engineNumber( engine.coreAndCrps ) );
      if( !its.sums )
         its = engine;
   }
   if( engines.empty() )
      indexMap_.reset();
   else if( !active() ) {
      // Only a FIFO that wasn't active gets a new index map. An active one keeps its own, and with
      // it the place where reading goes on.
      indexMap_.emplace( fapId_, fifoId_ );
      VEK_TRACE( engineTrace, 0, "handleCrpsAndCore fapId: ", fapId_, " fifo: ", fifoId_,
         " activated indexMapAddr: ", static_cast<void *>( &**indexMap_ ) );
   }
}

// ---- The ring ----

U32 FifoEngine::read( Fru::HamImpl & chip, U32 ( Map::*place )( U32, U32 ) const ) const {
   return readPresentRegister( chip, ( *crpsCounters_.cmicRegisterMap().*place )( cmic_, channel_ ) );
}

bool FifoEngine::doProcessHostmemFifo(
   Fru::HamImpl & chip, Vek::Seconds slotGenTime, CrpsEntryHandler const & entryHandler, bool othersWait ) {
   // False means that the records couldn't be told, that the count was a full ring or more, or
   // that the channel doesn't run. With othersWait, only records of known engines are taken and
   // the chip isn't told, so the same batch is announced again later, with the records of the
   // other engines still in it.
   if( !active() ) {
      VEK_TRACE( engineTrace, 3, "doProcessHostmemFifo fifoId ", fifoId_, " not active" );
      return true;
   }
   IndexMapRecord const & indexMap = **indexMap_;
   VEK_TRACE( engineTrace, 3, "doProcessHostmemFifo fifoId ", fifoId_, " buffIndex ", indexMap.readIndex );
   // The range is checked as well, because the read index is used to address the ring from here
   // on.
   if( indexMap.genIdTime != slotGenTime || indexMap.readIndex >= ringEntries )
      genIdTimeIs( slotGenTime );
   auto const records = recordsToRead( chip );
   if( !records )
      return false;
   U32 const count = *records;
   // Such a count comes from doHwSyncIndex, which has then set the read index to the write index.
   // Unless others wait, it is acknowledged below without anything being read, so reading goes on
   // behind those records.
   if( count > ringEntries ) // no chip in order says that, and who knows which records are whole
      VEK_TRACE( engineTrace, 0, "Fap: ", fapId_, "-ch", fifoId_, " announces ", count, " records" );
   else if( othersWait ) {
      consumeKnown( count );
      handOver( entryHandler );
   } else if( count ) {
      VEK_TRACE( engineTrace, 6, "FapId: ", fapId_, " cmc", cmic_, "-ch", fifoId_, " counters to read: ", count,
         " buffIndex: ", indexMap.readIndex );
      // Not done when others wait, as those records would be counted again with the next poll.
      statistics_.totalEntriesRead += count;
      // Sorted by powers of two: 1 goes to place 0, 5 to place 2, 8 to place 3. A count of zero
      // would have no place, which the condition above rules out.
      ++statistics_.countersToReadLog[ std::bit_width( count ) - 1 ];
      consume( count );
      handOver( entryHandler );
   }
   if( othersWait )
      return true;
   auto const & map = *crpsCounters_.cmicRegisterMap();
   // This has to come after consume: a chip that hears of free places may fill them, and the magic
   // words would then wipe out new records.
   writeRegister( chip, map.entriesRead( cmic_, channel_ ), count | map.entriesReadBits() );
   // The engines wait with what they have while the ring is full or its channel pauses.
   return count < ringEntries && FifoDmaChannel( chip, revision_, fifoId_ ).isRunning();
}

// Another card begins anew.
void FifoEngine::genIdTimeIs( Vek::Seconds slotGenTime ) {
   IndexMapRecord & indexMap = **indexMap_;
   FLIT( defaultFlitloggerHandle, "genIdChanged fapId ", fapId_, " fifoId ", fifoId_, " slot ", slotGenTime,
      " indexMap ", indexMap.genIdTime );
   VEK_TRACE( engineTrace, 6, "doProcessHostmemFifo FapId ", fapId_, " fifoId ", fifoId_, " IndexMap buffIndex ",
      indexMap.readIndex, " IndexMap genIdTime ", indexMap.genIdTime, " Slot genIdTime ", slotGenTime );
   indexMap.readIndex = 0;
   indexMap.genIdTime = slotGenTime;
   // Sends recordsToRead to doHwSyncIndex until a whole ring has been consumed again. The marks in
   // the ring stem from the time before and prove nothing about the new card.
   ownRecords_ = 0;
   ++statistics_.genIdChanged;
}

// How many records the chip announces. They begin at the read index. Nothing: that can't be told now.
std::optional<U32> FifoEngine::recordsToRead( Fru::HamImpl & chip ) {
   // The marks tell something only once each place has been overwritten here, hence the wait for a
   // full ring of own records. Even then the pointers are compared from time to time.
   if( ++hwsyncPollCount_ >= hwsyncPollPeriod || ownRecords_ < ringEntries )
      return doHwSyncIndex( chip );
   // The usual way costs one register read. The slower comparison follows only if the marks don't
   // bear the count out.
   U32 const count = read( chip, &Map::validEntries );
   return beginAtReadIndex( count ) ? count : doHwSyncIndex( chip );
}

// They don't when the chip hasn't heard of what was consumed last: then the first or the last of them would be one
// that is consumed or was never written. Nor do they when the chip has started the ring anew. What it had written
// before may still lie at the read index, but then there are records at the ring's start that aren't among those
// announced. With half the ring announced all that proves nothing.
bool FifoEngine::beginAtReadIndex( U32 count ) const {
   if( !count )
      return true;
   auto const isFresh = [ this ]( U32 index ) {
      return !isConsumed( KoraCounters::recordAt( recordAt( index % ringEntries ) ) );
   };
   U32 const first = ( *indexMap_ )->readIndex;
   // Picks a place that a ring started anew would have filled but that isn't among those
   // announced. With read index 10 and count 4, places 10 to 13 are announced and 3 is looked at;
   // with read index 2 they are 2 to 5, and 0 is looked at. Place 0 wouldn't do for both, since
   // announced records that run over the ring's end may cover it.
   U32 const ifStartedAnew = first < count ? 0 : count - 1;
   return count <= ringEntries / 2 && isFresh( first ) && isFresh( first + count - 1 )
      && ( first == 0 || !isFresh( ifStartedAnew ) );
}

std::optional<U32> FifoEngine::doHwSyncIndex( Fru::HamImpl & chip ) {
   // Works out from the chip's write pointer and count where the records begin, and moves the read
   // index there if it differs. Returns nothing if the pointer never stands still and the read
   // index can't be confirmed.
   VEK_TRACE( engineTrace, 3, "doHwSyncIndex fifoId ", fifoId_, " hwSync ", hwsyncPollCount_ );
   U32 const start = read( chip, &Map::startAddrLo );
   auto const indexOf = [ & ]( U32 pointer ) { return ( pointer - start ) / ( words_ * 4 ); };
   U32 & readIndex = ( *indexMap_ )->readIndex;
   U32 written = read( chip, &Map::writePtrLo );
   U32 count;
   // The count is read between two looks at the write pointer. If both looks agree, the count
   // belongs to that pointer; otherwise the newer value becomes the older one of the next try.
   for( U32 tries = 1;; ++tries ) { // both as of one moment
      count = read( chip, &Map::validEntries );
      U32 const before = std::exchange( written, read( chip, &Map::writePtrLo ) );
      if( written == before )
         break;
      if( tries == syncTries ) { // a busy chip: what it had written before is whole, if the read index is right
         // In a ring of 1024, say, with the read index at 1020 and the pointer going from 10 to
         // 13, whole is 14 and since is 3, so the count has to lie between 14 and 17. The
         // subtraction may wrap below zero, which the remainder puts right as long as ringEntries
         // is a power of two.
         U32 const whole = ( indexOf( before ) - readIndex ) % ringEntries;
         U32 const since = ( indexOf( written ) - indexOf( before ) ) % ringEntries;
         return whole <= count && count - whole <= since && beginAtReadIndex( whole ) ? std::optional( whole )
                                                                                      : std::nullopt;
      }
   }
   U32 const writeIndex = indexOf( written ) % ringEntries;
   // Going back from the write index by the count gives the oldest record: in a ring of 1024,
   // write index 3 and count 5 lead to 1022. An impossible count is left out, so that reading goes
   // on at the write index.
   U32 const expected = ( writeIndex - ( count > ringEntries ? 0 : count ) ) % ringEntries;

   if( readIndex == expected ) {
      hwsyncPollCount_ = 0;
      return count;
   }
   VEK_TRACE( engineTrace, 0, "buffIndexAlign Fap: ", fapId_, "-ch", fifoId_, " wriP: ", Vek::hex( written ),
      " staP: ", Vek::hex( start ), " wriI: ", Vek::hex( writeIndex ), " bufI: ", Vek::hex( readIndex ),
      " expI: ", Vek::hex( expected ), " invE: ", Vek::hex( statistics_.invalidEntries ),
      " 2read: ", Vek::hex( count ),
      " magicE: ", isConsumed( KoraCounters::recordAt( recordAt( ( expected + ringEntries - 1 ) % ringEntries ) ) ) );
   readIndex = expected;
   ++statistics_.buffIndexAlign;
   return count; // hwsyncPollCount_ stays: once it is due, every poll looks until both agree
}

// ---- Records ----

void FifoEngine::consume( U32 count ) {
   U32 & readIndex = ( *indexMap_ )->readIndex;
   // Stops at ringEntries, which is all that recordsToRead asks for, so it can't overflow.
   ownRecords_ = std::min( ownRecords_ + count, ringEntries );
   while( count ) {
      // The reader walks straight through memory, so records that run over the ring's end are read
      // in two goes: in a ring of 1024, 10 records from 1020 on make runs of 4 and 6.
      U32 const run = std::min( count, ringEntries - readIndex );
      // Traced before the reader runs, which overwrites the records.
      if( engineTrace.on( 7 ) || engineTrace.on( 9 ) )
         for( U32 index = readIndex; index != readIndex + run; ++index )
            traceRecord( recordAt( index ) );
      ( this->*reader_ )( recordAt( readIndex ), run );
      readIndex = ( readIndex + run ) % ringEntries;
      count -= run;
   }
}

void FifoEngine::consumeKnown( U32 count ) {
   // Goes record by record, because those of engines without an entry have to stay as they are.
   // Neither the read index nor ownRecords_ moves: the batch isn't done with, and its places
   // aren't all marked.
   for( U32 index = ( *indexMap_ )->readIndex; count--; index = ( index + 1 ) % ringEntries )
      if( U32 * const its = recordAt( index );
          crpsInfo_[ layout_->engineNumber( KoraCounters::recordAt( its ) ) ].storageType )
         ( this->*reader_ )( its, 1 );
}

template<RecordLayout const & layout>
void FifoEngine::readRecords( U32 * record, U32 count ) {
   auto const magic = magic_; // copies: for all the compiler knows, writing to the ring changes the members
   U32 const words = words_;
   CrpsInfo const * const engines = crpsInfo_.data();
   for( ; count--; record += words ) {
      // The record is copied out first, since its place is overwritten right away. Marking it
      // whatever becomes of it keeps a record from being counted twice if the read index is ever
      // set back.
      Record const its = KoraCounters::recordAt( record );
      std::memcpy( record, magic.data(), 12 );
      // Entries of three words end here; a fourth word would belong to the next record.
      if( words == 4 )
         record[ 3 ] = magic[ 3 ];
      CrpsInfo const & engine = engines[ layout.engineNumber( its ) ];
      if( engine.storageType == both ) [[likely]]
         countAs<layout, both>( engine, its );
      else if( engine.storageType == packetsOnly )
         countAs<layout, packetsOnly>( engine, its );
      else if( engine.storageType == maximum )
         countAs<layout, maximum>( engine, its );
      else if( engine.storageType == single )
         countAs<layout, single>( engine, its );
      else
         handleUnknownEngine( its, record );
   }
}

template<RecordLayout const & layout, U32 storage>
[[gnu::always_inline]] inline void FifoEngine::countAs( CrpsInfo const & engine, Record record ) {
   U32 const address = static_cast<U32>( field( record, layout.address ) );
   // Each address covers as many counters as the engine has sub-entries, moved on by the shift:
   // address 5 with two sub-entries and shift 100 gives 110, and 111 for the second one.
   U32 const index = address * engine.numSubEntriesPerFifoEntry + engine.shift;
   U64 const packets = field( record, layout.packets( storage ) );
   U64 const rest = field( record, layout.rest( storage ) );
   if constexpr( storage != packetsOnly )
      count<layout, storage>( engine, record, index, packets, rest );
   else {
      // When only packets are counted, the rest of the record isn't bytes. It is the count of the
      // second sub-entry, or should be zero if there is none.
      count<layout, storage>( engine, record, index, packets, 0 );
      if( engine.numSubEntriesPerFifoEntry == 2 )
         count<layout, storage>( engine, record, index + 1, rest, 0 );
      else if( rest )
         FLIT( defaultFlitloggerHandle, "Invalid counter entry - unused=", rest );
   }
}

template<RecordLayout const & layout, U32 storage>
[[gnu::always_inline]] inline void FifoEngine::count(
   CrpsInfo const & engine, Record record, U32 index, U64 packets, U64 bytes ) {
   // The index check has to come before the sums and the shared memory are touched, as shmemAddr
   // is indexed directly.
   bool const intact = layout.isValid( record ) && !field( record, layout.eccError );
   if( !intact || !packets || ( storage == both && !bytes ) || index >= engine.sourceNumEntries ) [[unlikely]]
      return handleInvalidEntry( engine, record, index, packets, bytes );
   // Only noted: the record is counted all the same.
   if( storage == both && packets > nearOverflowThreshold_ ) [[unlikely]] {
      ++statistics_.nearOverflowCounters;
      fltraceCounter( "near overflow counter entry", engine, true, false, index, packets, bytes );
   }
   // Shared memory is added to whatever the kind of engine; the distinctions below concern the
   // sums alone.
   if( engine.shmemAddr ) {
      engine.shmemAddr[ index ].count += packets;
      engine.shmemAddr[ index ].second += bytes;
   }
   CrpsEntry & sum = ( *engine.sums )[ index ];
   // If 5 packets are followed by 3, a maximum stays at 5, an engine that runs on ends at 3, as
   // the newest record replaces the sum, and any other reaches 8.
   if( storage == maximum )
      sum.pktCount = std::max( sum.pktCount, packets );
   else if( engine.runsOn )
      sum = { packets, bytes };
   else {
      sum.pktCount += packets;
      sum.byteCount += bytes;
   }
}

void FifoEngine::handOver( CrpsEntryHandler const & entryHandler ) {
   // The handler is called once per engine with all its sums, not once per record. An engine with
   // sums needs a source with an allocation too, since both are used here without a check.
   for( CrpsInfo const & engine : crpsInfo_ )
      if( engine.sums && !engine.sums->empty() ) {
         FLIT( perfTestLog(), "perfTest mapSize=", engine.sums->size() );
         RaiiDurationStatTracker const timer( engine.source->sourceStatTracker );
         entryHandler.handleCrpsEntries(
            *engine.source->allocation, fapId_, engine.coreAndCrps.localCoreId, *engine.sums );
      }
}

// ---- Odd records ----

// Consumed already, or without a count where that is no mistake.
bool FifoEngine::tellsNothing( Record record ) const {
   return isConsumed( record ) || ( layout_->validValue == 0 && !layout_->counts( record ) );
}

void FifoEngine::handleInvalidEntry( CrpsInfo const & engine, Record record, U32 index, U64 packets, U64 bytes ) {
   // Consumed records may well turn up again after consumeKnown or a corrected read index, so they
   // are dropped without being counted as invalid.
   if( tellsNothing( record ) )
      return;
   bool const valid = layout_->isValid( record );
   ++statistics_.invalidEntries;
   // Adds one if the valid bit was set, which tells records that failed for another reason from
   // those never marked valid.
   statistics_.invalidEntriesWithValidBit += valid;
   fltraceCounter(
      "WARNING!! Invalid counter entry", engine, valid, field( record, layout_->eccError ), index, packets, bytes );
}

void FifoEngine::handleUnknownEngine( Record record, U32 const * place ) const {
   if( tellsNothing( record ) )
      return;
   // The place serves as an address only: readRecords has already put the magic words there. The
   // record itself is the copy made before, and its counts go into no sum.
   VEK_TRACE( engineTrace, 0, crpsId( record ) > 33 ? "Invalid" : "Unexpected", layout_->core.width ? " core or" : "",
      " CRPS id while processing counters in fifo Fap: ", fapId_, " fifo: ", fifoId_,
      " localCoreId: ", field( record, layout_->core ), " crpsId: ", crpsId( record ), " dmaAddr: ", place );
}

void FifoEngine::traceRecord( U32 const * place ) const {
   // Has to be called before the reader, as it takes the record, and the fourth word too, from the
   // ring itself.
   Record const record = KoraCounters::recordAt( place );
   bool const valid = layout_->isValid( record );
   U64 const eccError = field( record, layout_->eccError );
   VEK_TRACE( engineTrace, 9, "Fap: ", fapId_, " fifo: ", fifoId_, " crpsId: ", crpsId( record ), " dmaAddr: ", place,
      " counterValid: ", valid, " eccError: ", eccError, " hostmemEntry[0]: 0x",
      Vek::hex( static_cast<U32>( record ) ), " hostmemEntry[1]: 0x", Vek::hex( static_cast<U32>( record >> 32 ) ),
      " hostmemEntry[2]: 0x", Vek::hex( static_cast<U32>( record >> 64 ) ), words_ == 4 ? " hostmemEntry[3]: 0x" : "",
      words_ == 4 ? Vek::hex( place[ 3 ] ) : "" );

   CrpsInfo const & engine = crpsInfo_[ layout_->engineNumber( record ) ];
   if( !engine.sums )
      return;
   // The index after this record, as the read index would stand once it is consumed. The last
   // place of the ring gives 0.
   U32 const next = ( static_cast<U32>( place - ring_ ) / words_ + 1 ) % ringEntries;
   auto const traceCount = [ & ]( U32 subIdx, U64 packets, U64 bytes ) {
      VEK_TRACE( engineTrace, 7, "Fap: ", fapId_, " ch: ", fifoId_, " crps: ", crpsId( record ),
         " widthEntries: ", words_, " buffIdx: ", next, " valid: ", valid, " eccErr: ", eccError,
         " cAddr: ", field( record, layout_->address ), " subIdx: ", subIdx, " pkts: ", packets, " bytes: ", bytes );
      // Each shared memory entry holds two counters, packets and bytes, and the index is given in
      // counters: entry 5 shows as 10.
      if( engine.shmemAddr )
         VEK_TRACE( engineTrace, 7, "  shmem index: ",
            2 * ( field( record, layout_->address ) * engine.numSubEntriesPerFifoEntry + engine.shift + subIdx ),
            " shmem base: ", static_cast<void *>( engine.shmemAddr ), " fapId ", fapId_, " crpsId ",
            crpsId( record ) );
   };
   U64 const rest = field( record, layout_->rest( engine.storageType ) );
   traceCount( 0, field( record, layout_->packets( engine.storageType ) ), engine.storageType == both ? rest : 0 );
   // With two sub-entries the rest is the second packet count, so it is traced as a line of its
   // own.
   if( engine.numSubEntriesPerFifoEntry == 2 )
      traceCount( 1, rest, 0 );
}

void FifoEngine::fltraceCounter( char const * message, CrpsInfo const & engine, bool valid, bool eccError, U32 index,
   U64 packets, U64 bytes ) const {
   // The counterAddr given below is the final index, with sub-entry and shift worked in, so it can
   // be compared directly with sourceNumEntries.
   U32 const crpsId = engine.coreAndCrps.crpsId;
   FLIT( defaultFlitloggerHandle, message, " fapId: ", fapId_, " crpsId: ", crpsId, " counterValid: ", valid,
      " eccError: ", eccError, " counterAddr: ", index, " sourceNumEntries: ", engine.sourceNumEntries,
      " packetCount: ", packets, " byteCount: ", bytes );
   VEK_TRACE( engineTrace, 4, message, "FapId: ", fapId_, " crpsId: ", crpsId, " counterValid: ", valid,
      " eccError: ", eccError, " counterAddr: ", index, " sourceNumEntries: ", engine.sourceNumEntries,
      " packets: ", packets, " bytes: ", bytes );
}

} // namespace KoraCounters
