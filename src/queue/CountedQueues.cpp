/*
 * Gathers what an interface's queues have counted into one record per queue, and holds interfaces
 * back while the port map isn't valid. The way in is read by traffic class and yields drops only;
 * the way out is the sum of two raw readings. WaitingIntfs collects interfaces until the port
 * map's version changes, then hands each to its handler.
 */
#include "queue/CountedQueues.h"

#include "queue/CounterQueueUtil.h"

namespace KoraCounters {

using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Nelto::IntfId;

namespace {

// Four slots in a row are a queue's.
template<class Index>
void add( IntfQueueStats & queues, Slots<U64, Index> const & slots ) {
   // Slots 4 to 7, for example, are one queue's packets, bytes, dropped packets and dropped bytes.
   // The size must be a multiple of 4, or the loop would step over its end.
   for( U32 first = 0; first != slots.size(); first += 4 ) {
      Index const slot = first;
      queues[ queueOf( slot.tc(), slot.destinationClass() ) ] += { .bytes = slots[ first + 1 ],
         .pkts = slots[ first ],
         .bytesDropped = slots[ first + 3 ],
         .pktsDropped = slots[ first + 2 ] };
   }
}

} // namespace

IntfQueueStats droppedOnTheWayIn( CounterEngineAccessor const & counters, IntfId const & intfId ) {
   IntfQueueStats dropped{};
   for( U32 tc = 0; tc != trafficClasses; ++tc ) {
      IngressCounter const its = counters.rawIngressCounter( { FapId::myFap(), LocalCoreId::all(), intfId, tc } );
      dropped[ tc ] = { .bytesDropped = its.byteDrop, .pktsDropped = its.pktDrop };
   }
   return dropped;
}

IntfQueueStats countedOnTheWayOut( CounterEngineAccessor const & counters, IntfId const & intfId ) {
   IntfQueueStats counted{};
   add( counted, counters.rawEgressCounter( { intfId, {} } ).qCounter );
   add( counted, counters.rawEgressTmCounter( { intfId, {} } ).qCounter );
   return counted;
}

U64 droppedPackets( IntfQueueStats const & queues ) {
   U64 packets = 0;
   for( IntfQueueRateStat const & queue : queues )
      packets += queue.pktsDropped;
   return packets;
}

WaitingIntfs::WaitingIntfs( Vek::Ptr<Status const> const & status, std::function<void( IntfId const & )> handler )
   : handler_( std::move( handler ) ),
     status_( status, this, { { Status::portMapVersionNumberAttr, &WaitingIntfs::handlePortMapVersion } } ) {}

bool WaitingIntfs::wait( IntfId const & intfId ) {
   bool const waits = !status_->portMapValid();
   if( waits )
      intfs_.insert( intfId );
   return waits;
}

void WaitingIntfs::handlePortMapVersion() {
   // The set is emptied before the first call, so a handler may call wait() again without changing
   // the set that is walked here.
   for( IntfId const & intfId : std::exchange( intfs_, {} ) )
      handler_( intfId );
}

Hardware::Kora::FapRevision fapRevisionOf( CounterEngineAccessor const & counters, IntfId const & intfId ) {
   auto const & status = counters.koraStatus();
   return status->fapRevision( status->portMap( status->systemPhyPortId( intfId ) ).fapId );
}

} // namespace KoraCounters
