#pragma once
// The counts of a FAP's queues: a large array in shared memory, most of which is never written. To look at a page of a
// shared file makes it take memory, so the writer knows which ones hold something, and finds 0 elsewhere.

#include "plinx/Table.h"

namespace KoraCounters {

using QueueCounter = U64;

class QueueCounterArray : public VekPlinx::ArrayCollection<QueueCounter> {
   using Array = Plinx::Array<QueueCounter>;

 public:
   using ArrayCollection::ArrayCollection;

   void writerIs( Vek::String const & path, U32 entries ) override {
      ArrayCollection::writerIs( path, entries );
      held_.assign( partOf( size() ) + 1, false );
      auto const file = path_.rfind( '/' );
      if( file == path_.npos ) // private memory
         return;
      Mem::Shared const shared( path_.substr( 0, file ), path_.substr( file + 1 ), true, 0, false, false );
      for( auto const & [ begin, end ] : shared.written( 0, held_.size() * partSize ) )
         for( U64 part = begin / partSize; part * partSize < end; ++part )
            held_[ part ] = true;
   }

   void readerIs( Vek::String const & path ) override {
      ArrayCollection::readerIs( path );
      held_.clear();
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

   bool is( U32 index, QueueCounter value ) { return hold( index ) && Array::is( index, value ); }

   bool inc( U32 index, QueueCounter delta ) { return hold( index ) && Array::inc( index, delta ); }

   bool holds( U32 index ) const { // false: nothing but 0 there
      U64 const part = partOf( index );
      return part >= held_.size() || held_[ part ];
   }

   void zero() {
      Array::zero();
      std::fill( held_.begin(), held_.end(), false );
   }

 private:
   static constexpr U64 partSize = 4096; // no page is smaller

   static U64 partOf( U32 index ) { return ( Plinx::headerSize + U64{ index } * sizeof( QueueCounter ) ) / partSize; }

   bool hold( U32 index ) {
      if( U64 const part = partOf( index ); part < held_.size() )
         held_[ part ] = true;
      return true;
   }

   std::vector<char> held_; // by part of the file; empty for readers
};

} // namespace KoraCounters
