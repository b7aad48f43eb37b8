/*
 * Adds up what is counted in one Counter per address and packs it into records of the chip
 * generation's bit layout. count leaves the amount pending and queues the counter at its FIFO;
 * flush takes the counters from there in turn and offers their records to `send`, and only an
 * accepted record moves counts from pending to sent and into written_. The queues point into
 * counters_, which works because an unordered_map never moves its elements and nothing here erases
 * one. reset drops queues and pending counts, but keeps what was sent.
 */
#include "sim/CounterProcessor.h"

#include "kora/CrpsCounters.h"
#include "vek/Trace.h"

#include <algorithm>

namespace Sim {

using namespace Hardware::Kora;
using Counters::CoreCrpsInfo;
using Counters::CrpsSource;

namespace {

constexpr U32 none = ~0u;

// A position of none means that the record has no such field. storage is indexed by Storage, whose
// values begin at 1, so its element 0 stays empty.
struct Layout { // lowest bits and widths within a record
   U32 valid;
   U32 address, addressBits;
   U32 count;
   U32 engine, engineBits;
   U32 core;
   struct Widths { // of the count's two halves
      U32 first, second;
   } storage[ 5 ]; // empty: that chip can't store so
};

// clang-format off
//                        valid address count engine   core      single     packets     both        maximum
constexpr Layout arad{     0,    4, 15,  20,  none, 0, none, { {}, { 59, 0 }, {},         { 26, 33 }, { 59, 0 } } };
constexpr Layout jericho{  0,    1, 14,  15,  79, 5,   none, { {}, { 64, 0 }, { 32, 32 }, { 28, 36 }, { 64, 0 } } };
constexpr Layout qumranAx{ 0,    1, 12,  13,  77, 5,   none, { {}, { 64, 0 }, { 32, 32 }, { 28, 36 }, { 64, 0 } } };
constexpr Layout jericho2{ none, 68, 15, 0,   83, 6,   89,   { {}, {},        { 34, 0 },  { 30, 38 }, { 64, 0 } } };
// clang-format on

constexpr Layout const & layoutOf( FapRevMajor major ) {
   return major < majorJericho_ ? arad
      : major < majorQumranAx_  ? jericho
      : major < majorJericho2_  ? qumranAx
                                : jericho2;
}

// Shifting a 64-bit value by 64 is undefined, so the full width has its own case; a width of 0
// gives 0.
constexpr U64 largest( U32 width ) { return width == 64 ? ~0ull : ( 1ull << width ) - 1; }

// Rounds up: 7 in a width of 2 bits, which holds up to 3, takes 6 / 3 + 1 = 3 records. A value of
// 0 still takes one, and has to return early because a width of 0 would divide by zero.
U64 parts( U64 value, U32 width ) { // that fit
   return value ? ( value - 1 ) / largest( width ) + 1 : 1;
}

U64 recordsOf( Counts const & counts, Layout::Widths const & widths ) {
   return std::max( parts( counts.packets, widths.first ), parts( counts.bytes, widths.second ) );
}

// ORs the bits in, so the field must still be zero. It may cross words: 26 bits from bit 20 on put
// 12 into word 0 and 14 into word 1.
void put( CounterRecord & record, U32 lowest, U32 width, U64 value ) {
   for( value &= largest( width ); value && width; ) {
      U32 const shift = lowest % 32;
      U32 const bits = std::min( width, 32 - shift );
      record[ lowest / 32 ] |= static_cast<U32>( value << shift );
      value >>= bits;
      lowest += bits;
      width -= bits;
   }
}

} // namespace

CounterProcessor::CounterProcessor( FapRevMajor major ) : major_( major ) {}

// An explicit choice goes before the defaults. count asks once per address, so a later storageIs
// doesn't change counters that exist already.
CounterProcessor::Storage CounterProcessor::storageOf( CrpsSource const & source ) const {
   auto const it = storage_.find( source );
   if( it != storage_.end() )
      return it->second;
   if( source == CrpsSource{ Counters::ingressVoq_, 0 } )
      return maximum;
   return source.sourceType == Counters::sample_ ? packetsOnly : packetsAndBytes;
}

void CounterProcessor::storageIs( CrpsSource const & source, Storage storage ) { storage_[ source ] = storage; }

// Before Jericho a FIFO belongs to an engine, from then on to a core, whose engines share one
// queue.
U32 CounterProcessor::fifoOf( CoreCrpsInfo const & engine ) const {
   return major_ < majorJericho_ ? engine.crpsId.value() : engine.localCoreId.value();
}

void CounterProcessor::count( CountedAt const & at, U64 bytes, U64 packets ) {
   auto const [ it, added ] = counters_.try_emplace( at );
   Counter & counter = it->second;
   if( added ) {
      counter.at = at;
      counter.storage = storageOf( at.source );
      Layout const & layout = layoutOf( major_ );
      VEK_ASSERT( layout.storage[ counter.storage ].first, "this chip has no storage type ", counter.storage );
      // One more address bit is let through for packetsOnly, since a shared record carries the
      // address halved: the 14 bits of Jericho then reach up to 32767.
      VEK_ASSERT( at.address >> layout.addressBits == 0
            || ( counter.storage == packetsOnly && at.address >> layout.addressBits == 1 ),
         "no engine has address ", at.address );
   }
   // The value arrives as bytes, but the maximum is kept in packets, where the records take it
   // from.
   if( counter.storage == maximum )
      counter.pending.packets = std::max( counter.pending.packets, bytes );
   else {
      counter.pending.packets += packets;
      if( counter.storage == packetsAndBytes )
         counter.pending.bytes += bytes;
   }
   // A counter stands in its queue at most once, however often it counts before the next flush.
   if( !std::exchange( counter.queued, true ) )
      queues_[ fifoOf( at.engine ) ].push_back( &counter );
}

void CounterProcessor::flush( U32 fifo, std::function<bool( CounterRecord const & )> const & send ) {
   auto & queue = queues_[ fifo ];
   while( !queue.empty() ) {
      Counter & counter = *queue.front();
      bool const paired = counter.storage == packetsOnly && layoutOf( major_ ).storage[ packetsOnly ].second;
      // One record may hold only part of the count. When one is refused, the counter stays at the
      // front with the rest pending, and the next flush goes on from there.
      while( counter.pending != Counts() )
         if( !( paired ? sendPair( counter, send ) : sendOne( counter, send ) ) )
            return;
      counter.queued = false;
      queue.pop_front();
   }
}

bool CounterProcessor::sendOne( Counter & counter, std::function<bool( CounterRecord const & )> const & send ) {
   auto const widths = layoutOf( major_ ).storage[ counter.storage ];
   Counts now = counter.pending;
   bool const runsOn = counter.at.source.sourceType == Counters::sample_;
   if( !runsOn ) { // the engine would have sent records in between
      // Even shares rather than full records: 300,000,000 packets in Jericho's 28 bits need 2, so
      // 150,000,000 go now and the rest in the next round.
      U64 const records = recordsOf( now, widths );
      now = { now.packets / records, now.bytes / records };
   }
   // A sample's record tells the running total, of which put keeps the low bits that fit, so it
   // wraps.
   CounterRecord const its = record( counter, runsOn ? counter.running + now.packets : now.packets, now.bytes );
   if( !send( its ) )
      return false;
   writtenIs( { its, { { { counter.at, now } } } } );
   counter.running += now.packets;
   counter.pending.packets -= now.packets;
   counter.pending.bytes -= now.bytes;
   if( counter.storage == maximum )
      counter.sent.packets = std::max( counter.sent.packets, now.packets );
   else {
      counter.sent.packets += now.packets;
      counter.sent.bytes += now.bytes;
   }
   return true;
}

// Two neighbours share a record, which carries half their address.
bool CounterProcessor::sendPair( Counter & counter, std::function<bool( CounterRecord const & )> const & send ) {
   CountedAt other = counter.at;
   // Neighbours differ in the lowest bit: 6 and 7 form a pair, with 6 in the first half.
   other.address ^= 1;
   auto const it = counters_.find( other );
   Counter * const pair[ 2 ] = { &counter, it == counters_.end() ? nullptr : &it->second };
   U64 halves[ 2 ] = {};
   // What exceeds 32 bits stays pending. A neighbour emptied here keeps its place in the queue,
   // and flush later removes it without a record.
   for( Counter const * const one : pair )
      if( one )
         halves[ one->at.address & 1 ] = std::min( one->pending.packets, largest( 32 ) );
   CounterRecord const its = record( counter, halves[ 0 ], halves[ 1 ] );
   if( !send( its ) )
      return false;
   writtenIs( { its,
      { { { counter.at, { halves[ counter.at.address & 1 ], 0 } },
         { other, { halves[ other.address & 1 ], 0 } } } } } );
   for( Counter * const one : pair )
      if( one ) {
         one->pending.packets -= halves[ one->at.address & 1 ];
         one->sent.packets += halves[ one->at.address & 1 ];
      }
   return true;
}

void CounterProcessor::writtenIs( Written const & written ) {
   auto & its = written_[ fifoOf( written.counts[ 0 ].first.engine ) ];
   its.push_front( written );
   if( its.size() > CrpsCounters::hostmemEntries() )
      its.pop_back();
}

std::deque<CounterProcessor::Written> const & CounterProcessor::written( U32 fifo ) const {
   static std::deque<Written> const none;
   auto const it = written_.find( fifo );
   return it == written_.end() ? none : it->second;
}

CounterRecord CounterProcessor::record( Counter const & counter, U64 first, U64 second ) const {
   Layout const & layout = layoutOf( major_ );
   auto const widths = layout.storage[ counter.storage ];
   CounterRecord record{};
   if( layout.valid != none )
      put( record, layout.valid, 1, 1 );
   bool const paired = counter.storage == packetsOnly && widths.second;
   put( record, layout.address, layout.addressBits, counter.at.address >> paired );
   put( record, layout.count, widths.first, first );
   put( record, layout.count + widths.first, widths.second, second );
   if( layout.engine != none )
      put( record, layout.engine, layout.engineBits, counter.at.engine.crpsId.value() );
   if( layout.core != none )
      put( record, layout.core, 1, counter.at.engine.localCoreId.value() );
   return record;
}

U32 CounterProcessor::ringsToCome() const {
   U64 most = 0;
   for( auto const & [ fifo, queue ] : queues_ ) {
      U64 records = 0;
      for( Counter const * const counter : queue )
         records += recordsOf( counter->pending, layoutOf( major_ ).storage[ counter->storage ] );
      most = std::max( most, records / CrpsCounters::hostmemEntries() );
   }
   return static_cast<U32>( most );
}

void CounterProcessor::reset() {
   queues_.clear();
   for( auto & [ at, counter ] : counters_ ) {
      // With the flag left set, count would never queue the counter again.
      counter.queued = false;
      counter.pending = {};
      counter.running = 0;
   }
}

void CounterProcessor::engineIsProgrammed( CoreCrpsInfo const & engine ) {
   for( auto & [ at, counter ] : counters_ )
      if( at.engine == engine )
         counter.running = 0;
}

std::map<CountedAt, Counts> CounterProcessor::sent() const {
   std::map<CountedAt, Counts> sums;
   for( auto const & [ at, counter ] : counters_ )
      if( counter.sent != Counts() )
         sums.emplace( at, counter.sent );
   return sums;
}

std::map<CountedAt, Counts> CounterProcessor::pending() const {
   std::map<CountedAt, Counts> waiting;
   // Each counter is queued once, so no emplace is lost; one that its neighbour's record has
   // emptied shows zeros.
   for( auto const & [ fifo, queue ] : queues_ )
      for( Counter const * const counter : queue )
         waiting.emplace( counter->at, counter->pending );
   return waiting;
}

} // namespace Sim
