#pragma once
// The counts of one direction's queues, as any process reads them. A table tells where a queue's four counts lie: at the
// same index in the array of each FAP that counts it. A second table and its arrays hold them as of the last clear, the
// snapshot.
//
//  - What is read was there at one moment, whoever moves or clears the queue meanwhile.
//  - It takes two look-ups to read a queue, or four since its last clear, on however many FAPs.
//  - Another process waits for a change, a second at most. Those whose writer has died over them cost that second together.

#include "koracounters/QueueCounters.h"

#include <chrono>
#include <sched.h>
#include <unordered_set>

namespace KoraCounters {

// Packets and bytes that were let in, packets and bytes that were dropped.
using QueueBlock = std::array<QueueCounter, 4>;

inline QueueBlock & operator+=( QueueBlock & sum, QueueBlock const & other ) {
   std::transform( sum.begin(), sum.end(), other.begin(), sum.begin(), std::plus<QueueCounter>() );
   return sum;
}

template<class Key, class Record> // a record is the key, its index and its version
class QueueStore {
 public:
   using Faps = std::vector<U32>;

   struct Kind {
      template<class MemByFap>
      Kind( Plinx::Map<Key, Record> & itsTable, MemByFap const & itsMem ) : table( itsTable ) {
         mem.resize( std::size( itsMem ) );
         for( auto const & [ fap, its ] : itsMem )
            mem[ fap ] = its;
      }

      Plinx::Map<Key, Record> & table;
      std::vector<Vek::Ptr<QueueCountersMem>> mem; // by FAP; the last has the sum of those that are gone
   };

   QueueStore( Kind const & current, Kind const & snapshot, bool written = true ) // by this process
      : current_( current ),
        snapshot_( snapshot ),
        patience_( written ? 0 : 1 ) {}

   // What those FAPs have counted there, in all or since the last clear. None: there is no such queue. Its counts are
   // 0 when a dead writer has left them half changed.
   std::optional<QueueBlock> read( Key const & key, Faps const & faps, bool sinceClear ) const {
      auto const start = std::chrono::steady_clock::now();
      do {
         auto const current = find( current_, key );
         if( !current )
            return std::nullopt;
         auto const snapshot = sinceClear ? find( snapshot_, key ) : current;
         if( !snapshot ) // it is about to go
            return QueueBlock();
         QueueBlock counts{};
         for( U32 const fap : faps ) {
            QueueBlock const its = block( current_, fap, current->index );
            QueueBlock const before = sinceClear ? block( snapshot_, fap, snapshot->index ) : QueueBlock();
            for( U32 word = 0; word != counts.size(); ++word )
               counts[ word ] += its[ word ] - before[ word ];
         }
         std::atomic_thread_fence( std::memory_order_acquire );
         bool const settled = current->version % 2 == 0 && snapshot->version % 2 == 0;
         if( settled && find( current_, key ) == current && ( !sinceClear || find( snapshot_, key ) == snapshot ) )
            return counts;
         if( left_.contains( *current ) || left_.contains( *snapshot ) )
            return QueueBlock();
         sched_yield();
      } while( std::chrono::steady_clock::now() - start < patience_ );
      if( patience_ != patience_.zero() )
         for( Kind const * const kind : { &current_, &snapshot_ } )
            for( Record const & its : kind->table )
               if( its.version % 2 )
                  left_.insert( its );
      return QueueBlock();
   }

   U64 lookups() const { return lookups_; } // in the tables, ever

   // For simulations: what is read there from now on. False: there is no such queue.
   bool countsAre( Key const & key, U32 fap, QueueBlock counts, bool sinceClear ) const {
      auto const current = find( current_, key ), snapshot = find( snapshot_, key );
      if( !current || !snapshot )
         return false;
      if( sinceClear )
         counts += block( snapshot_, fap, snapshot->index );
      blockIs( current_, fap, current->index, counts );
      return true;
   }

 protected:
   static QueueBlock block( Kind const & kind, U32 fap, U32 index ) {
      return kind.mem[ fap ]->queueCounter().ofQueue( index );
   }

   static void blockIs( Kind const & kind, U32 fap, U32 index, QueueBlock const & block ) {
      kind.mem[ fap ]->queueCounter().changes( index );
      QueueBlock const before = QueueStore::block( kind, fap, index );
      for( U32 word = 0; word != block.size(); ++word )
         if( before[ word ] != block[ word ] )
            kind.mem[ fap ]->queueCounter().is( index + word, block[ word ] );
   }

   Kind current_;
   Kind snapshot_;

 private:
   std::optional<Record> find( Kind const & kind, Key const & key ) const {
      ++lookups_;
      return kind.table.lookup( key );
   }

   std::chrono::seconds const patience_;     // a change takes microseconds, if its writer gets to run
   mutable std::unordered_set<Record> left_; // half changed, by a dead writer
   mutable U64 lookups_ = 0;
};

} // namespace KoraCounters
