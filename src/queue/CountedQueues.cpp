#include "queue/CountedQueues.h"

namespace KoraCounters {

using Hardware::Kora::FapId;
using Nelto::IntfId;

namespace {

constexpr U32 trafficClasses = CrpsCounters::trafficClasses();

// Others' memory isn't looked at, which would take memory.
std::vector<FapId> fapsThatCount( CounterEngineAccessor const & counters ) {
   std::vector<FapId> faps{ counters.koraStatus()->maxFapsInSystem() }; // the sum of those that are gone
   for( auto const & [ fap, name ] : counters.koraStatus()->fapName() )
      faps.push_back( fap );
   return faps;
}

IntfQueueRateStat at( QueueCountersMem const & mem, U32 index ) {
   return { .bytes = mem.queueCounter( index + 1 ),
      .pkts = mem.queueCounter( index ),
      .bytesDropped = mem.queueCounter( index + 3 ),
      .pktsDropped = mem.queueCounter( index + 2 ) };
}

} // namespace

IntfQueueStats droppedOnTheWayIn( CounterEngineAccessor const & counters, IntfId const & intfId ) {
   auto const & tables = *counters.queueCountersTables();
   auto const & queues = tables.ingressVoqCountersCurrentTable()->ingressVoqCountersMap();
   auto const faps = fapsThatCount( counters );
   IntfQueueStats dropped{};
   for( U32 core = 0; core != counters.koraStatus()->maxNumCoresPerFap(); ++core )
      for( U32 tc = 0; tc != trafficClasses; ++tc )
         if( auto const queue = queues.lookup( { core, intfId, static_cast<U8>( tc ) } ) )
            for( FapId const fap : faps ) {
               dropped[ tc ] += at( *tables.ingressCurrentMem( fap ), queue->index );
               dropped[ tc ].pkts = dropped[ tc ].bytes = 0;
            }
   return dropped;
}

IntfQueueStats countedOnTheWayOut( CounterEngineAccessor const & counters, IntfId const & intfId ) {
   FapId const fap = counters.tmMapping()->portTmMap( counters.koraStatus()->systemPhyPortId( intfId ) ).fapId;
   auto const & tables = *counters.queueCountersTables();
   auto const & queues = tables.egressQueueCountersCurrentTable()->egressQueueCountersMap();
   IntfQueueStats counted{};
   auto const add = [ & ]( U32 core, U32 tc, U32 tcBitmap, U32 dpBitmap, CrpsCounters::DestinationClass destClass ) {
      if( auto const queue = queues.lookup(
             { fap, core, intfId, static_cast<U8>( tcBitmap ), static_cast<U8>( dpBitmap ), destClass } ) )
         counted[ tc + trafficClasses * destClass ] += at( *tables.egressCurrentMem( fap ), queue->index );
   };
   for( U32 core = 0; core != counters.koraStatus()->maxNumCoresPerFap(); ++core )
      for( auto const destClass : { CrpsCounters::unicast_, CrpsCounters::multicast_ } )
         for( U32 tc = 0; tc != trafficClasses; ++tc ) {
            for( U32 const dpBitmap : { 0x1, 0x2, 0x4, 0x8, 0xf } ) // the last where the traffic manager counts
               add( core, tc, 1 << tc, dpBitmap, destClass );
            if( tc < trafficClasses / 2 )
               add( core, tc, 0x11 << tc, 0xf, destClass );
         }
   return counted;
}

IntfQueueRateStat countedOnTheWayIn( CounterEngineAccessor const & counters, FapId fapId,
   Hardware::Kora::LocalCoreId coreId, IntfId const & intfId, U8 queue ) {
   auto const & tables = *counters.queueCountersTables();
   auto const & queues = tables.ingressVoqCountersCurrentTable()->ingressVoqCountersMap();
   IntfQueueRateStat counted;
   for( U32 core = 0; core != counters.koraStatus()->maxNumCoresPerFap(); ++core )
      if( coreId == core || coreId >= Hardware::Kora::LocalCoreId::all() )
         if( auto const its = queues.lookup( { core, intfId, queue } ) )
            counted += at( *tables.ingressCurrentMem( fapId ), its->index );
   return counted;
}

U64 droppedPackets( IntfQueueStats const & queues ) {
   U64 packets = 0;
   for( IntfQueueRateStat const & queue : queues )
      packets += queue.pktsDropped;
   return packets;
}

} // namespace KoraCounters
