// How long a counter's record takes through the queue feature: into the memory of its FAP, the queues of the interface
// and its discards. Each queue of 768 ports has let some packets in and dropped others. Beside it, the same records add
// their counts to slots that one hash look-up finds. "ratio" says how many times as long; more than 8 is an error.

#include "bench/Seconds.h"
#include "engine/CrpsSums.h"
#include "flexcounters/FlexCounters.h"
#include "queue/QueueCountersControlSm.h"
#include "sim/Switch.h"

#include <benchmark/benchmark.h>

namespace {

using namespace KoraCounters;

// The records are sorted by it, and the bare loop finds its slots by it, so VEK_VALUE has to list
// all three fields.
struct Record { // as an engine tells it after a poll
   FapId fap;
   LocalCoreId core;
   U32 address;

   VEK_VALUE( Record, fap, core, address );
};

// `feature` chooses the records: 768 ports with 8 classes have 6,144 queues. On the way out they
// make 12,288 records, half of them drops; on the way in, where each of 32 cores counts them,
// 393,216.
void dropRecords( benchmark::State & state, FeatureId feature ) {
   Sim::Switch sw;
   for( U32 slot = 0; slot != 8; ++slot )
      sw.card( slot, Sim::Jericho2B0, 2 ).ports( 96 );
   Hardware::Kora::SystemLimits::instance()->totalVoqsIs( sw.status()->totalVoqs() );

   auto const common = Vek::make<FlexCounterCommonSmInfo>();
   common->entityManagerIs( sw.state() );
   common->koraStatusIs( sw.status() );
   common->clearCountersRequestIs( Vek::make<ClearCountersRequest>() );
   auto const engines = Vek::make<Hardware::Kora::CounterEngineStatus>();
   Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressVoq_, 1 } };
   auto const allocation = Vek::make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
   allocation->featureIdIs( FlexCounters::IngressVoq_ );
   engines->sourceAllocationInfoIs( allocation );
   auto const tcMapping = Vek::make<TrafficClassMapping>();
   // Each class gets the queue of its own number. The second table leads back from the queue and
   // the two low bits of the class, so {5, 1} is class 5.
   for( U32 tc = 0; tc != 8; ++tc ) {
      tcMapping->tcToTxQueueIs( tc, tc );
      tcMapping->txQTcLsbToTcIs( { static_cast<U8>( tc ), static_cast<U8>( tc & 3 ) }, tc );
   }
   tcMapping->mappingValidIs( true );

   auto const discards = Vek::make<IntfDiscardCountersAccessor>();
   auto const table = Vek::make<Interface::QueueCounter::AllIntfQueueCounters>();
   auto const queues = Vek::make<IntfQueueCountersAccessor>( table, nullptr );
   std::vector<Record> records;
   for( auto const & [ intf, id ] : sw.status()->systemPhyPortId() )
      if( !id.isLocal() ) {
         // These places are there before the state machine is made, and the check at the end finds
         // the drops in `table`.
         discards->discardCounterIs( intf, 0 );
         table->intfQueueCounterIs( { intf } );
         queues->deltaCountersIs( intf, Vek::make<IntfQueueRateCounter>() );
         auto const port = sw.port( intf );
         for( U32 tc = 0; tc != 8; ++tc )
            if( feature == FlexCounters::EgressQueue_ ) {
               Hardware::Kora::EgressTmCrpsIndex index( Hardware::Kora::majorJericho2_ );
               index.qPairIs( port.baseQPair + tc );
               // The low bits are those of 7 - tc: the first queue pair has 3, the one for tc 5
               // has 2.
               index.tcLsbIs( ( 7 - tc ) & 3 );
               index.admissionResultIs( CrpsCounters::dropped );
               records.push_back( { port.fapId, port.coreId, index } );
            } else
               for( U32 fap = 0; fap != 16; ++fap )
                  for( U32 core = 0; core != 2; ++core )
                     records.push_back( { fap, core, 2 * ( port.baseVoq + tc ) + 1 } );
      }
   // The copies go to the address below, for packets let in: 21 becomes 20. The number is taken
   // before the loop, so that copies aren't copied again, and indices stay good when the vector
   // grows, as iterators wouldn't.
   for( U64 drops = records.size(); drops; --drops )
      records.push_back( { records[ drops - 1 ].fap, records[ drops - 1 ].core, records[ drops - 1 ].address - 1 } );
   std::sort( records.begin(), records.end() );
   auto const sm = Vek::make<QueueCountersControlSm>( engines, common,
      sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ), tcMapping, Vek::make<Lag::Config>(),
      Vek::make<Interface::EthLagIntfConfigDir>(), Vek::make<VoqCounters::Status>(), discards, queues );

   // Filled beforehand, so that the timed look-ups find a slot for each record and insert none.
   std::unordered_map<Record, CrpsEntry> slots;
   for( Record const & record : records )
      slots[ record ];
   // Says when the records of a core end, which is why they are sorted. On the way in, comparing
   // the core alone is enough: after core 1 of a chip comes core 0 of the next.
   auto const poll = [ & ] {
      LocalCoreId core;
      for( Record const & record : records ) {
         if( core != record.core )
            sm->countersDone();
         core = record.core;
         sm->updateCounters( feature, record.fap, record.core, record.address, 1, 64 );
      }
      sm->countersDone();
   };
   poll(); // memory comes with its first use
   U64 polls = 1;
   F64 seconds = 1, bareSeconds = 1; // the best of each, since a busy machine only adds to them
   for( auto _ : state ) {
      F64 const its = secondsOf( poll );
      bareSeconds = std::min( bareSeconds, secondsOf( [ & ] {
         for( Record const & record : records ) {
            CrpsEntry & slot = slots.find( record )->second;
            slot.pktCount += 1;
            slot.byteCount += 64;
         }
      } ) );
      seconds = std::min( seconds, its );
      state.SetIterationTime( its );
      ++polls;
   }
   state.counters[ "ratio" ] = seconds / bareSeconds;
   state.counters[ "nsPerRecord" ] = 1e9 * seconds / static_cast<F64>( records.size() );
   U64 drops = 0;
   for( auto const & intf : table->intfQueueCounter() )
      drops += intf.totalPktsDropped;
   // Half of the records are drops of one packet, and the poll before the loop counts too: 101
   // polls on the way in make 101 * 196,608 = 19,857,408. Unlike the check of the time, this one
   // holds for cold runs as well.
   if( drops != polls * records.size() / 2 )
      state.SkipWithError( "counts are lost or invented" );
   else if( isWarm( state ) && seconds > 8 * bareSeconds )
      state.SkipWithError( "a record takes too long" );
}

BENCHMARK_CAPTURE( dropRecords, ingress, FlexCounters::IngressVoq_ )->UseManualTime();
BENCHMARK_CAPTURE( dropRecords, egress, FlexCounters::EgressQueue_ )->UseManualTime();

} // namespace
