#pragma once
// The queues of one direction, for the one who makes, clears and moves them.
//
// What users rely on:
//  - Both tables hold the same queues at the same places. A new one begins at 0, whoever was counted there before.
//  - A queue's version is odd while anybody but the chips changes its counts, and another one after that. So readers see
//    a change with all its counts, snapshots and the sum of gone FAPs at once.
//  - So does the next agent, whatever this one was doing when it died. Only a clear must be asked for again.

#include "queue/QueueStore.h"

#include <span>

namespace KoraCounters {

template<class Key, class Its>
class QueueTable : public QueueStore<Key, Its> {
 public:
   using Store = QueueStore<Key, Its>;
   using typename Store::Faps;
   using typename Store::Kind;
   using Record = Its;

   struct Place {                      // what a queue will have counted on a FAP, and where
      static constexpr U32 none = ~0U; // the queue goes

      Key key{};
      U32 fap = 0;
      U32 index = none;
      QueueBlock current{};
      QueueBlock snapshot{};

      VEK_VALUE( Place, key, fap, index, current, snapshot );
   };

   static Key const & keyOf( Its const & record ) { return Plinx::Table<Key, Record>::keyOf( record ); }

   QueueTable( Vek::String const & name, Kind const & current, Kind const & snapshot ) : Store( current, snapshot ) {
      journal_.writerIs( "KoraCounters/changeOf" + name );
      std::vector<Place> begun;
      for( U32 at = 1, end = std::min( journal_[ 0 ].fap, journal_.size() ); at < end; ++at )
         if( Place const its = journal_[ at ]; exists( its ) ) // the file may be damaged
            begun.push_back( its );
      finish( begun );
      for( Kind * const kind : { &snapshot_, &current_ } ) {
         auto const & other = kind == &current_ ? snapshot_ : current_;
         for( Record const & record : kind->table )
            if( auto const its = other.table.lookup( keyOf( record ) ); !its || its->index != record.index )
               kind->table.del( keyOf( record ) );
            else if( record.version % 2 )
               settle( kind->table, keyOf( record ), record.index );
      }
   }

   std::optional<Record> operator[]( Key const & key ) const { return current_.table.lookup( key ); }

   auto begin() const { return current_.table.begin(); } // anything may change on the way

   auto end() const { return current_.table.end(); }

   void add( Key const & key, U32 index, Faps const & faps ) {
      for( U32 const fap : faps )
         countsAre( { key, fap, index } );
      snapshot_.table.is( { key, index, 0 } );
      current_.table.is( { key, index, 0 } );
   }

   void del( Key const & key ) {
      current_.table.del( key );
      snapshot_.table.del( key );
   }

   Place place( Record const & its, U32 fap ) const {
      return { keyOf( its ), fap, its.index, block( current_, fap, its.index ), block( snapshot_, fap, its.index ) };
   }

   // What those FAPs have counted goes, or goes to the sum of all that are gone.
   void forget( Record const & its, Faps const & gone, bool keep ) {
      std::vector<Place> changes;
      Place sum = place( its, sumOfGone() );
      for( U32 const fap : gone ) {
         Place const counted = place( its, fap );
         sum.current += counted.current;
         sum.snapshot += counted.snapshot;
         if( counted.current != QueueBlock() || counted.snapshot != QueueBlock() )
            changes.push_back( { counted.key, fap, its.index } );
      }
      if( keep && !changes.empty() )
         changes.push_back( sum );
      change( changes );
   }

   // Those whose counts share pages are cleared at once: there may be very many, on pages that were never touched.
   void clear( std::vector<Record> queues, Faps const & faps ) {
      std::ranges::sort( queues, {}, &Record::index );
      Mem::Copies copies;
      for( auto from = queues.begin(), to = from; from != queues.end(); from = to ) {
         while( to != queues.end() && QueueCounterArray::onOnePage( from->index, to->index ) )
            ++to;
         std::span const its( from, to );
         for( U32 const fap : faps ) {
            auto &current = current_.mem[ fap ]->queueCounter(), &snapshot = snapshot_.mem[ fap ]->queueCounter();
            if( current.hasChanged( from->index ) || snapshot.hasChanged( from->index ) )
               for( Record const & queue : its )
                  snapshot.copyQueue( current, queue.index, copies );
         }
         if( copies.empty() )
            continue;
         for( Record const & queue : its )
            unsettle( snapshot_.table, keyOf( queue ) );
         copies.make();
         for( Record const & queue : its )
            settle( snapshot_.table, keyOf( queue ), queue.index );
      }
   }

   // So the next clear needs to look only where somebody has counted since.
   void allAreCleared() {
      for( Kind * const kind : { &snapshot_, &current_ } )
         for( auto const & mem : kind->mem )
            mem->queueCounter().nothingHasChanged();
   }

   // All of that at once.
   void change( std::vector<Place> const & places ) {
      if( places.empty() )
         return;
      for( Place const & its : places )
         for( Kind * const kind : { &snapshot_, &current_ } )
            unsettle( kind->table, its.key );
      U32 const end = static_cast<U32>( places.size() ) + 1;
      if( journal_.size() >= end || journal_.resize( end ) ) { // else a death now would cost something
         for( U32 at = 1; at != end; ++at )
            journal_.is( at, places[ at - 1 ] );
         std::atomic_thread_fence( std::memory_order_release );
         journal_.is( 0, { .fap = end } );
      }
      finish( places );
   }

   U32 sumOfGone() const { return static_cast<U32>( current_.mem.size() - 1 ); }

 private:
   using Store::block;
   using Store::blockIs;
   using Store::current_;
   using Store::snapshot_;

   void countsAre( Place const & its ) {
      blockIs( current_, its.fap, its.index, its.current );
      blockIs( snapshot_, its.fap, its.index, its.snapshot );
   }

   static void unsettle( Plinx::Map<Key, Record> & table, Key const & key ) {
      if( auto const its = table.lookup( key ); its && its->version % 2 == 0 )
         table.is( { key, its->index, its->version + 1 } );
   }

   static void settle( Plinx::Map<Key, Record> & table, Key const & key, U32 index ) {
      auto const its = table.lookup( key );
      table.is( { key, index, its ? ( its->version + 1 ) & ~1U : 0 } );
   }

   bool exists( Place const & its ) const {
      return its.index == Place::none
         || ( its.fap <= sumOfGone() && its.index < current_.mem[ its.fap ]->queueCounter().size() );
   }

   void finish( std::vector<Place> const & places ) {
      for( Place const & its : places )
         if( its.index != Place::none )
            countsAre( its );
      for( Place const & its : places )
         if( its.index == Place::none )
            del( its.key );
         else
            for( Kind * const kind : { &snapshot_, &current_ } )
               settle( kind->table, its.key, its.index );
      journal_.is( 0, {} );
   }

   // Changes under way, so that the next agent can finish them. The first one tells, as its FAP, where they end.
   Plinx::Array<Place> journal_;
};

} // namespace KoraCounters
