#pragma once
// The queues of port-channels in one direction, with their counts: totals, and those at the last clear, the snapshots. Both
// tables hold the same keys. A new one comes to the snapshots first, and goes from the totals first, so that a key without
// a total is none.

#include "queue/QueueStore.h"

namespace KoraCounters {

template<class Key, class Entry> // an entry is the key and its four counts
struct LagQueueTable {
   Plinx::Map<Key, Entry> & current;
   Plinx::Map<Key, Entry> & snapshot;

   bool add( Key const & key ) const { // false: it was there
      bool const known = current.lookup( key ).has_value();
      if( !known || !snapshot.lookup( key ) )
         snapshot.is( { key } );
      if( !known )
         current.is( { key } );
      return !known;
   }

   void del( Key const & key ) const {
      current.del( key );
      snapshot.del( key );
   }

   bool clear( Key const & key ) const { // false: there is no such key. So with the next ones
      auto const total = current.lookup( key );
      if( total )
         snapshot.is( *total );
      return total.has_value();
   }

   bool count( Key const & key, QueueBlock const & counts ) const {
      Entry * const entry = current.entry( key );
      if( !entry )
         return false;
      entry->pktEnq += counts[ 0 ];
      entry->byteEnq += counts[ 1 ];
      entry->pktDrop += counts[ 2 ];
      entry->byteDrop += counts[ 3 ];
      current.commit( entry );
      return true;
   }

   bool countsAre( Key const & key, QueueBlock const & counts, bool sinceClear ) const {
      auto const start = snapshot.lookup( key );
      if( !start )
         return false;
      Entry const base = sinceClear ? *start : Entry();
      current.is( { key, base.pktEnq + counts[ 0 ], base.byteEnq + counts[ 1 ], base.pktDrop + counts[ 2 ],
         base.byteDrop + counts[ 3 ] } );
      return true;
   }

   // The snapshot is read first: if there is a clear in between, we don't subtract more than we have.
   QueueBlock read( Key const & key, bool sinceClear ) const {
      auto const start = sinceClear ? snapshot.lookup( key ) : std::optional( Entry() );
      auto const its = current.lookup( key );
      if( !start || !its )
         return {};
      return { its->pktEnq - start->pktEnq, its->byteEnq - start->byteEnq, its->pktDrop - start->pktDrop,
         its->byteDrop - start->byteDrop };
   }
};

using IngressLagQueues = LagQueueTable<Plinx::Lag::IngressVoqKey, Plinx::Lag::IngressVoqCountersEntry>;
using EgressLagQueues = LagQueueTable<Plinx::Lag::EgressQueueKey, Plinx::Lag::EgressQueueCountersEntry>;

inline IngressLagQueues ingressLagQueues( QueueCountersTables const & tables ) {
   return { tables.ingressLagVoqCountersCurrentTable()->ingressVoqCountersEntry(),
      tables.ingressLagVoqCountersSnapshotTable()->ingressVoqCountersEntry() };
}

inline EgressLagQueues egressLagQueues( QueueCountersTables const & tables ) {
   return { tables.egressLagQueueCountersCurrentTable()->egressQueueCountersEntry(),
      tables.egressLagQueueCountersSnapshotTable()->egressQueueCountersEntry() };
}

} // namespace KoraCounters
