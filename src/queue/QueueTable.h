#pragma once
// The queues of one direction, for the one who makes, clears and moves them.
//
// What users rely on:
//  - Both tables hold the same queues at the same places. A new one begins at 0, whoever was counted there before.
//  - A queue's version is odd while anybody but the chips changes its counts, and another one after that.
//  - Whatever an agent was doing when it died, the next one finds each count either where it was or where it went to.
//    Only a clear and the end of a FAP must be asked for again.

#include "queue/QueueStore.h"

namespace KoraCounters {

template<class Key, class Record>
class QueueTable : public QueueStore<Key, Record> {
 public:
   using Store = QueueStore<Key, Record>;
   using typename Store::Faps;
   using typename Store::Kind;

   static Key const & keyOf( Record const & record ) { return Plinx::Table<Key, Record>::keyOf( record ); }

   QueueTable( Vek::String const & name, Kind const & current, Kind const & snapshot ) : Store( current, snapshot ) {
      moves_.writerIs( "KoraCounters/moveOf" + name, 1 );
      for( Move const & move : moves_ )
         finish( move );
      for( Kind * const kind : { &snapshot_, &current_ } ) {
         auto const & other = kind == &current_ ? snapshot_ : current_;
         for( Record const & record : kind->table )
            if( !other.table.lookup( keyOf( record ) ) )
               kind->table.del( keyOf( record ) );
            else if( record.version % 2 )
               write( kind->table, keyOf( record ), [] {} );
      }
   }

   std::optional<Record> operator[]( Key const & key ) const { return current_.table.lookup( key ); }

   auto begin() const { return current_.table.begin(); } // anything may change on the way

   auto end() const { return current_.table.end(); }

   void add( Key const & key, U32 index, Faps const & faps ) {
      for( U32 const fap : faps )
         zeroBlocks( fap, index );
      snapshot_.table.is( { key, index, 0 } );
      current_.table.is( { key, index, 0 } );
   }

   void del( Key const & key ) {
      current_.table.del( key );
      snapshot_.table.del( key );
   }

   void clear( Record const & its, Faps const & faps ) {
      write( snapshot_.table, keyOf( its ), [ & ] {
         for( U32 const fap : faps )
            blockIs( snapshot_, fap, its.index, block( current_, fap, its.index ) );
      } );
   }

   // What the FAP has counted there is forgotten.
   void zero( Record const & its, U32 fap ) {
      if( countsAnything( fap, its.index ) )
         writeBoth( keyOf( its ), [ & ] { zeroBlocks( fap, its.index ); } );
   }

   // It goes to the sum of those that are gone.
   void moveToSum( Record const & its, U32 fap ) {
      if( !countsAnything( fap, its.index ) )
         return;
      auto const moved = [ & ]( Kind const & kind ) {
         Block sum = block( kind, sumOfGone(), its.index );
         Block const gone = block( kind, fap, its.index );
         return sum += gone;
      };
      Move const move{ keyOf( its ), fap, its.index, moved( current_ ), moved( snapshot_ ) };
      moves_.is( move );
      finish( move );
   }

   // Also what lies where no queue is any more.
   void wipe( U32 fap ) {
      for( Kind const * const kind : { &snapshot_, &current_ } )
         kind->mem[ fap ]->queueCounter().zero();
   }

   U32 sumOfGone() const { return static_cast<U32>( current_.mem.size() - 1 ); }

 private:
   using Store::block;
   using Store::blockIs;
   using Store::current_;
   using Store::snapshot_;
   using Block = QueueBlock;

   struct Move { // under way, and what the sum will be
      Key key{};
      U32 fap = 0;
      U32 index = 0;
      Block current{};
      Block snapshot{};

      VEK_VALUE( Move, key, fap, index, current, snapshot );
   };

   bool countsAnything( U32 fap, U32 index ) const {
      return block( current_, fap, index ) != Block() || block( snapshot_, fap, index ) != Block();
   }

   void zeroBlocks( U32 fap, U32 index ) {
      blockIs( snapshot_, fap, index, {} );
      blockIs( current_, fap, index, {} );
   }

   template<class Change>
   static void write( Plinx::Map<Key, Record> & table, Key const & key, Change const & change ) {
      auto const versionIs = [ & ]( U32 beyondEven ) {
         if( Record * const record = table.entry( key ) ) {
            record->version = ( ( record->version + 1 ) & ~1u ) + beyondEven;
            table.commit( record );
         }
      };
      versionIs( 1 );
      change();
      versionIs( 0 );
   }

   template<class Change>
   void writeBoth( Key const & key, Change const & change ) {
      write( current_.table, key, [ & ] { write( snapshot_.table, key, change ); } );
   }

   void finish( Move const & move ) {
      writeBoth( move.key, [ & ] {
         blockIs( current_, sumOfGone(), move.index, move.current );
         blockIs( snapshot_, sumOfGone(), move.index, move.snapshot );
         zeroBlocks( move.fap, move.index );
      } );
      moves_.del( move.key );
   }

   Plinx::Map<Key, Move> moves_;
};

} // namespace KoraCounters
