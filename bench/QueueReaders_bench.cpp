// What it takes to read the queues of one interface on a full chassis: 96 chips with two cores each, and the sum of those
// that are gone. "lookups" counts look-ups in the shared tables; 100 are an error.

#include "flexcounters/FlexCounters.h"
#include "queue/CountedQueues.h"
#include "queue/QueueCountersControlSm.h"
#include "queue/TrafficClassMappingSm.h"
#include "sim/Switch.h"

#include <benchmark/benchmark.h>

namespace {

using namespace KoraCounters;

// Gives the queues of one interface a dropped packet for each core of 96 chips, then times `read`,
// which gets the accessor and the interface and must return the packets that it finds.
template<class Read>
void readQueues( benchmark::State & state, Read const & read ) {
   Sim::Switch sw( 16, 6 );
   for( U32 slot = 0; slot != 16; ++slot )
      sw.card( slot, Sim::Jericho2B0, 6 ).ports( 12 );
   // The limits are one shared instance, so each run sets them for the switch that it has just
   // built.
   Hardware::Kora::SystemLimits::instance()->totalVoqsIs( sw.status()->totalVoqs() );
   auto const engines = Vek::make<Hardware::Kora::CounterEngineStatus>();
   Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressVoq_, 1 } };
   auto const allocation = Vek::make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
   allocation->featureIdIs( FlexCounters::IngressVoq_ );
   engines->sourceAllocationInfoIs( allocation );
   auto const common = Vek::make<FlexCounterCommonSmInfo>();
   common->entityManagerIs( sw.state() );
   common->koraStatusIs( sw.status() );
   common->clearCountersRequestIs( Vek::make<ClearCountersRequest>() );
   auto const tcMapping = Vek::make<TrafficClassMapping>();
   auto const tcMappingSm = Vek::make<TrafficClassMappingSm>(
      tcMapping, sw.entity<Qos::Status>( "qos/status" ), Vek::make<Qos::HwStatus>() );
   auto const tmMapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   auto const sm = Vek::make<QueueCountersControlSm>( engines, common, tmMapping, tcMapping, Vek::make<Lag::Config>(),
      Vek::make<Interface::EthLagIntfConfigDir>(), Vek::make<VoqCounters::Status>(),
      Vek::make<IntfDiscardCountersAccessor>(),
      Vek::make<IntfQueueCountersAccessor>( Vek::make<Interface::QueueCounter::AllIntfQueueCounters>(), nullptr ) );
   // It gets an engine status of its own, without the allocation made above. What it shares with
   // `sm` here are the switch's status and state and the two mappings.
   CounterEngineAccessor const accessor(
      sw.status(), tmMapping, tcMapping, Vek::make<Hardware::Kora::CounterEngineStatus>(), sw.state(), true );

   Nelto::IntfId const intf = "Ethernet7/5";
   // One packet of 64 bytes for each core. A queue has two addresses, and the odd one counts
   // drops: queue 10 would have 20 and 21.
   for( U32 fap = 0; fap != 96; ++fap )
      for( U32 core = 0; core != 2; ++core )
         sm->updateCounters( FlexCounters::IngressVoq_, fap, core, 2 * sw.port( intf ).baseVoq + 1, 1, 64 );
   // Taken after the setup, so that look-ups before the loop don't count.
   U64 const before = accessor.queueLookups();
   U64 reads = 0;
   for( auto _ : state ) {
      if( read( accessor, intf ) != 96 * 2 )
         state.SkipWithError( "counts are lost or invented" );
      ++reads;
   }
   // The division rounds down: 24,999 look-ups in 250 reads make 99 and pass, 25,000 make 100 and
   // fail. One look-up for each of the 192 cores would fail too.
   U64 const lookups = ( accessor.queueLookups() - before ) / reads;
   state.counters[ "lookups" ] = static_cast<F64>( lookups );
   if( lookups >= 100 )
      state.SkipWithError( "it takes too many look-ups" );
}

void readQueuesSinceClear( benchmark::State & state ) {
   readQueues( state, []( CounterEngineAccessor const & accessor, Nelto::IntfId const & intf ) {
      return accessor.ingressCounter( { FapId::myFap(), LocalCoreId::all(), intf, Hardware::Kora::VoqOffset::all() } )
         .pktDrop;
   } );
}

// The setup has counted on the way in alone, so the way out must add 0 for the sum to stay 192.
void readQueuesBothWays( benchmark::State & state ) { // as an interface begins with them
   readQueues( state, []( CounterEngineAccessor const & accessor, Nelto::IntfId const & intf ) {
      return droppedPackets( droppedOnTheWayIn( accessor, intf ) )
         + droppedPackets( countedOnTheWayOut( accessor, intf ) );
   } );
}

BENCHMARK( readQueuesSinceClear );
BENCHMARK( readQueuesBothWays );

} // namespace
