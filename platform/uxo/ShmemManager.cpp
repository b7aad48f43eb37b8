#include "uxo/ShmemManager.h"

#include "plinx/Catalogue.h"

namespace Uxo::Counters {

namespace {

// By which a snapshot is found. Names that are too long for that are told apart by a number.
Plinx::Text<64> keyOf( Vek::String const & name ) {
   if( name.size() < 64 )
      return name;
   U64 number = 0;
   for( char const letter : name )
      number = Vek::mixed( number, static_cast<U64>( letter ) );
   return name.substr( 0, 46 ) + '~' + Vek::hex( number );
}

} // namespace

ShmemManager::ShmemManager( Hardware::Kora::FapId fapId, U32 size, ShmemFileMode mode, U64 registers )
   : size_( size ) {
   snapshots_.writerIs( Catalogue::debugSnapshots( fapId ).file(), 0 );
   counts_.writerIs( Catalogue::debugCounts( fapId ).file() );
   Plinx::Array<U64> which; // the registers
   which.writerIs( Vek::format( "KoraDebugCounters/%u/registers", fapId ) );
   which.resize( 1 );
   bool const areSame = !which[ 0 ] || which[ 0 ] == registers; // older agents didn't tell
   if( mode == keep_ && areSame && now().size == size && counts_.size() >= 2 * size ) {
      which.is( 0, registers );
      return;
   }
   for( ShmemSnapshot const & snapshot : snapshots_ ) // whoever looks for one waits until it goes with its counts
      snapshots_.hold( snapshot.name );
   counts_.resize( 0 );
   if( !counts_.resize( 2 * size ) )
      size_ = 0;
   for( ShmemSnapshot const & snapshot : snapshots_ )
      snapshots_.del( snapshot.name );
   which.is( 0, registers );
   snapshots_.is( { .name = "", .size = size } ); // last: without it, nothing here is kept
}

void ShmemManager::timestampIs( F64 timestamp ) {
   ShmemSnapshot record = now();
   record.timestamp = timestamp;
   snapshots_.is( record );
}

U64 ShmemManager::valueAt( Vek::String const & snapshot, U32 index ) const {
   auto const then = snapshots_.lookup( keyOf( snapshot ) );
   return then ? counts_[ then->first + index ] : 0;
}

void ShmemManager::doTotal( U32 index, U64 total ) {
   if( index >= size_ )
      return;
   if( total < counts_[ index ] )
      for( ShmemSnapshot const & snapshot : snapshots_ )
         if( snapshot.first )
            counts_.is( snapshot.first + index, 0 );
   counts_.is( index, total );
}

void ShmemManager::doClear( U32 index ) {
   if( index >= size_ )
      return;
   counts_.is( size_ + index, 0 ); // first: who dies in between leaves no value that would count
   counts_.is( index, 0 );
}

void ShmemManager::doSnapshotValue( Vek::String const & snapshot, std::vector<U32> const & indexes ) {
   if( !size_ )
      return;
   auto then = snapshots_.lookup( keyOf( snapshot ) );
   bool const isNew = !then;
   if( isNew ) {
      then = { .name = keyOf( snapshot ), .first = counts_.size(), .size = size_ };
      if( !counts_.resize( then->first + size_ ) )
         return;
   }
   for( U32 const index : indexes )
      if( index < size_ )
         counts_.is( then->first + index, counts_[ index ] );
   if( isNew ) // last: nobody subtracts from it what isn't there yet, whoever dies before
      snapshots_.is( *then );
}

} // namespace Uxo::Counters
