// How long it takes to drain a full ring of 16,384 records for 4,096 counters, all the way to the feature, beside a
// bare loop that reads the same records and adds to the same slots. "ratio" says how many times as long; more than 8
// is an error.

#include "bench/Seconds.h"
#include "engine/FifoEngine.h"
#include "flexcounters/FlexCounters.h"
#include "hardware/Registers.h"
#include "sim/Root.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace KoraCounters;
using Hardware::Kora::CrpsCounters;
using Map = Hardware::CmicRegisterMap;

// Random records of three words each are drained by a FifoEngine, through a CrpsEntryHandler, into
// the slots of Feature, and then decoded again by a bare loop into slots of its own. Both sets of
// sums run on over all iterations, so they agree at the end only if both sides took every record
// equally often.
constexpr U32 records = CrpsCounters::hostmemEntries();
constexpr U32 counters = 4096;
constexpr Hardware::Kora::Counters::CrpsSource source{ Hardware::Kora::Counters::ingressFlex_, 8 };

// Only the register of valid entries for 0, 0 reads as full, and all others read as 0. Writes are
// dropped, so the number never falls and each pass finds a full ring.
struct FullRing : Fru::HamImpl { // as its chip reports it, again and again
   void read32( U32 address, U32 * value ) override { *value = address == Map().validEntries( 0, 0 ) ? records : 0; }

   void write32( U32, U32 ) override {}

   bool hardwarePresent() const override { return true; }
};

struct Feature : FlexCounterControlSm {
   Feature() : FlexCounterControlSm( nullptr, nullptr ) {}

   // Only the address picks the slot, without a check, so it must stay below counters.
   void updateCounters( FeatureId, FapId, LocalCoreId, U32 address, U64 packets, U64 octets ) override {
      slots[ address ].pktCount += packets;
      slots[ address ].byteCount += octets;
   }

   void setupCounterMemory() override {}
   void cleanupCounterMemory() override {}

   std::vector<CrpsEntry> slots{ counters };
};

void drainFullRing( benchmark::State & state ) {
   Sim::Root const root;
   Hardware::Kora::SourceAndFapType const key{ source, Hardware::Kora::fapTypeJericho2_ };
   auto const allocation = Vek::make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
   allocation->featureIdIs( FlexCounters::VlanIngress_ );
   auto const engines = Vek::make<Hardware::Kora::CounterEngineStatus>();
   engines->sourceAllocationInfoIs( allocation );
   auto const feature = Vek::make<Feature>();
   auto const features = Vek::make<FlexCounterSmDir>();
   features->flexCounterSmTableIs( FlexCounters::VlanIngress_, feature );
   auto const handler = Vek::make<CrpsEntryHandler>( engines, features );

   // The engine is given ring.data(), so ring must keep its size: copying written into it then
   // reuses the same memory.
   std::vector<U32> written( 3 * records ), ring( 3 * records );
   std::minstd_rand random;
   for( U32 i = 0; i != records; ++i ) {
      U32 const address = static_cast<U32>( random() % counters );
      U32 const packets = 1 + static_cast<U32>( random() % 1000 );
      written[ 3 * i ] = packets;
      // The byte count is stored without its two lowest bits, which stand at the top of the first
      // word and are 0 here. For 5 packets this is 80, and 80 << 2 gives the 320 bytes.
      written[ 3 * i + 1 ] = 16 * packets; // 64 bytes each
      // The address takes bits 4 to 18, and the 3 above it is the one in coreAndCrps below. The
      // low four bits, the highest of the byte count, stay 0.
      written[ 3 * i + 2 ] = address << 4 | 3 << 19;
   }

   auto const its = Vek::make<CounterSource>( key, allocation );
   its->sums[ 0 ].sizeIs( counters );
   FifoEngine fifo( 0, Hardware::Kora::majorJericho2_, 0, ring.data() );
   fifo.crpsInfoIs( { { .coreAndCrps = { 0, 3 },
      .source = its,
      .storageType = CrpsCounters::packetsAndBytes_,
      .numSubEntriesPerFifoEntry = 1,
      .sourceNumEntries = counters,
      .sums = &its->sums[ 0 ] } } );
   FullRing chip;

   std::vector<CrpsEntry> slots( counters );
   F64 best = Vek::never, bareLoop = Vek::never; // a busy machine only adds to them
   for( auto _ : state ) {
      // Both sides start from a fresh copy, so neither gains from a cache that the other has
      // warmed.
      ring = written;
      F64 const drain = secondsOf( [ & ] { fifo.doProcessHostmemFifo( chip, 1, *handler ); } );
      ring = written;
      bareLoop = std::min( bareLoop, secondsOf( [ & ] {
         for( U32 const *record = ring.data(), *const end = record + ring.size(); record != end; record += 3 ) {
            CrpsEntry & slot = slots[ record[ 2 ] >> 4 & 0x7fff ];
            slot.pktCount += record[ 0 ] & 0x3fffffff;
            // Joins 4, 32 and 2 bits to a byte count of 38 bits.
            slot.byteCount +=
               static_cast<U64>( record[ 2 ] & 0xf ) << 34 | static_cast<U64>( record[ 1 ] ) << 2 | record[ 0 ] >> 30;
         }
      } ) );
      best = std::min( best, drain );
      state.SetIterationTime( drain );
   }
   state.counters[ "ratio" ] = best / bareLoop;
   // Wrong sums are reported before slowness, since the time of a wrong drain says nothing.
   if( !std::equal(
          slots.begin(), slots.end(), feature->slots.begin(), []( CrpsEntry const & a, CrpsEntry const & b ) {
             return a.pktCount == b.pktCount && a.byteCount == b.byteCount;
          } ) )
      state.SkipWithError( "the drain has lost or invented counts" );
   else if( isWarm( state ) && best > 8 * bareLoop )
      state.SkipWithError( "the drain takes too long" );
}

BENCHMARK( drainFullRing )->UseManualTime();

} // namespace
