#pragma once
// Published counts, two tables of one type: the totals, and those at the last clear, the snapshots. People are shown the
// difference, which wraps like all counts.
//
// What users rely on:
//  - Both tables hold the same keys, and a change of both is one change, even if the agent dies in the midst of it:
//    whoever opens them next finishes it or finds it undone.
//  - A table that is opened goes on with what it holds, and stays as it is when this object goes.
//  - Another process reads the snapshot, the total, and the snapshot again, until that is the same as before. Where one
//    of the two is missing, the object has just come, is about to go, or both are changing.

#include "plinx/Storage.h"
#include "vek/Value.h"

namespace Uxo::FlexCounter {

template<class Key, class Record> // a record begins with its key
class CounterPair {
 public:
   // Two files below the shared-memory root, with room for so many records at first.
   CounterPair( Vek::String const & totals, Vek::String const & snapshots, U32 size = 0 ) {
      totals_.writerIs( totals, size );
      snapshots_.writerIs( snapshots, size );
      changes_.writerIs( totals + "Change", 0 );
      for( Change const & change : changes_ )
         finish( change );
      eraseUnless( totals_, snapshots_ );
      eraseUnless( snapshots_, totals_ );
   }

   std::optional<Record> total( Key const & key ) const { return totals_.lookup( key ); }

   Record snapshot( Key const & key ) const { return snapshots_.lookup( key ).value_or( Record() ); }

   auto begin() const { return totals_.begin(); } // all totals; anything may change on the way

   auto end() const { return totals_.end(); }

   // Adds to the total in place, by add( record ). A new object begins at 0.
   template<class Add>
   void count( Key const & key, Add const & add, Plinx::Hint const & hint = {} ) {
      if( countKnown( key, add, hint ) )
         return;
      isNew( Record{ key }, [ & ] {
         Record total{ key };
         add( total );
         return total;
      } );
   }

   // The same, but a new object is left out: false.
   template<class Add>
   bool countKnown( Key const & key, Add const & add, Plinx::Hint const & hint = {} ) {
      Record * const total = totals_.entry( key, hint );
      if( !total )
         return false;
      add( *total );
      totals_.commit( total );
      return true;
   }

   // Writes both, of an object that may be new.
   void is( Record const & total, Record const & snapshot ) {
      Key const key = keyOf( total );
      if( !totals_.lookup( key ) )
         isNew( snapshot, [ & ] { return total; } );
      else if( snapshots_.lookup( key ) == snapshot )
         totals_.is( total );
      else {
         Change const change{ key, total, snapshot };
         changes_.is( change );
         finish( change );
      }
   }

   void clear( Key const & key ) {
      if( std::optional<Record> const total = totals_.lookup( key ) )
         snapshots_.is( *total );
   }

   void clearAll() {
      for( Record const & total : totals_ )
         snapshots_.is( total );
   }

   void erase( Key const & key ) {
      totals_.del( key );
      snapshots_.del( key );
   }

   void eraseAll() {
      for( Record const & total : totals_ )
         erase( keyOf( total ) );
   }

 private:
   using Table = Plinx::Map<Key, Record>;

   struct Change { // under way
      Key key{};
      Record total{};
      Record snapshot{};

      VEK_VALUE( Change, key, total, snapshot );
   };

   static Key const & keyOf( Record const & record ) { return Plinx::Table<Key, Record>::keyOf( record ); }

   static void eraseUnless( Table & table, Table const & other ) {
      for( Record const & record : table )
         if( !other.lookup( keyOf( record ) ) )
            table.del( keyOf( record ) );
   }

   // With a new object, which stands in both tables, or in neither as long as one of them has no room.
   template<class Total>
   void isNew( Record const & snapshot, Total const & total ) {
      Key const key = keyOf( snapshot );
      snapshots_.is( snapshot );
      if( !snapshots_.lookup( key ) )
         return;
      totals_.is( total() );
      if( !totals_.lookup( key ) )
         snapshots_.del( key );
   }

   void finish( Change const & change ) {
      snapshots_.del( change.key ); // nobody sees one without the other, whoever dies in between
      totals_.is( change.total );
      snapshots_.is( change.snapshot );
      changes_.del( change.key );
   }

   Table totals_;
   Table snapshots_;
   Plinx::Map<Key, Change> changes_;
};

} // namespace Uxo::FlexCounter
