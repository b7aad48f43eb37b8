#pragma once
// The counts of a FAP's queues: a large array in shared memory, most of which is never written. To look at a page of a
// shared file makes it take memory, so the writer knows which ones hold something, and finds 0 elsewhere. It also knows
// which ones have changed since all counts were cleared.

#include "mem/Copies.h"
#include "plinx/Table.h"

namespace KoraCounters {

using QueueCounter = U64;

class QueueCounterArray : public VekPlinx::ArrayCollection<QueueCounter> {
   using Array = Plinx::Array<QueueCounter>;

 public:
   using ArrayCollection::ArrayCollection;

   void writerIs( Vek::String const & path, U32 entries ) override {
      ArrayCollection::writerIs( path, entries );
      parts_.assign( partOf( size() ) + 1, 0 );
      auto const file = path_.rfind( '/' );
      if( file == path_.npos ) // private memory
         return;
      Mem::Shared const shared( path_.substr( 0, file ), path_.substr( file + 1 ), true, 0, false, false );
      for( auto const & [ begin, end ] : shared.written( 0, parts_.size() * partSize ) )
         for( U64 part = begin / partSize; part * partSize < end; ++part )
            parts_[ part ] = held | changed;
   }

   void readerIs( Vek::String const & path ) override {
      ArrayCollection::readerIs( path );
      parts_.clear();
   }

   QueueCounter operator[]( U32 index ) const { return holds( index ) ? Array::operator[]( index ) : 0; }

   // A queue's counts, which lie on one page.
   std::array<QueueCounter, 4> ofQueue( U32 index ) {
      if( !holds( index ) )
         return {};
      if( QueueCounter const * const its = data(); its && U64{ index } + 4 <= size() )
         return { its[ index ], its[ index + 1 ], its[ index + 2 ], its[ index + 3 ] };
      auto const at = [ this ]( U32 place ) { return Array::operator[]( place ); };
      return { at( index ), at( index + 1 ), at( index + 2 ), at( index + 3 ) };
   }

   static bool onOnePage( U32 index, U32 other ) { return partOf( index ) == partOf( other ); }

   bool hasChanged( U32 index ) const { // anything on that page, since nothingHasChanged()
      U64 const part = partOf( index );
      return part >= parts_.size() || parts_[ part ] & changed;
   }

   void changes( U32 index ) { // whether or not what is written there is new
      if( holds( index ) )
         touch( index, changed );
   }

   void nothingHasChanged() {
      for( char & part : parts_ )
         part &= held;
   }

   // For one more of the copies that make a queue's counts those of another array. None where both hold nothing.
   void copyQueue( QueueCounterArray & from, U32 index, Mem::Copies & copies ) {
      auto const counts = from.ofQueue( index );
      if( U64{ index } + 4 > size() || ( !holds( index ) && counts == decltype( counts )() ) )
         return;
      touch( index, held );
      copies.add( data() + index, counts.data(), sizeof counts );
   }

   bool is( U32 index, QueueCounter value ) { return touch( index, held | changed ) && Array::is( index, value ); }

   bool inc( U32 index, QueueCounter delta ) { return touch( index, held | changed ) && Array::inc( index, delta ); }

   bool holds( U32 index ) const { // false: nothing but 0 there
      U64 const part = partOf( index );
      return part >= parts_.size() || parts_[ part ] & held;
   }

   void zero() {
      Array::zero();
      std::fill( parts_.begin(), parts_.end(), 0 );
   }

 private:
   static constexpr U64 partSize = 4096; // no page is smaller
   static constexpr char held = 1, changed = 2;

   static U64 partOf( U32 index ) { return ( Plinx::headerSize + U64{ index } * sizeof( QueueCounter ) ) / partSize; }

   bool touch( U32 index, char state ) {
      if( U64 const part = partOf( index ); part < parts_.size() )
         parts_[ part ] |= state;
      return true;
   }

   std::vector<char> parts_; // the state of each part of the file; empty for readers
};

} // namespace KoraCounters
