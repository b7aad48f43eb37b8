#include "kora/ShmemAccessor.h"

#include "vek/Trace.h"

#include <cstring>

namespace Hardware::Kora {

ShmemAccessor::ShmemAccessor(
   Vek::Ptr<Status const> const & status, Counters::CrpsSource const & source, U32 fapSlots )
   : source_( source ),
     fapSlots_( fapSlots ),
     coreBytes_( CrpsCounters::maxCountersMemSizePerCore( status, source ) ),
     fapBytes_( CrpsCounters::maxCountersMemSize( status, source ) ),
     current_( mapped( "current" ) ),
     snapshot_( mapped( "snapshot" ) ) {}

ShmemAccessor::Buffers ShmemAccessor::mapped( char const * table ) const {
   Buffers made{ { VekSharedMem::RootPath( "crpsCounters", false ), Vek::text( source_ ) + '-' + table, false,
      Mem::Shared::SHARED_DEFAULT_FLAGS, false, false } };
   if( U64 const size = fapSlots_ * fapBytes_ ) {
      made.data = static_cast<std::byte *>( made.file.attach( size, 0, "" ) );
      VEK_ASSERT( made.data, "no memory for the counters of ", source_ );
   }
   return made;
}

void * ShmemAccessor::at( Buffers const & buffers, FapAndCrpsSource const & key ) const {
   bool const has = buffers.data && key.crpsSource == source_ && key.fapId < fapSlots_;
   return has ? buffers.data + key.fapId * fapBytes_ : nullptr;
}

void * ShmemAccessor::currentShmemPtr( FapAndCrpsSource const & key ) const { return at( current_, key ); }

void * ShmemAccessor::snapshotShmemPtr( FapAndCrpsSource const & key ) const { return at( snapshot_, key ); }

template<class Visit>
void ShmemAccessor::forEachCore( FapId fap, LocalCoreId core, U32 first, U32 count, Visit const & visit ) const {
   auto * const current = static_cast<std::byte *>( currentShmemPtr( { fap, source_ } ) );
   auto * const snapshot = static_cast<std::byte *>( snapshotShmemPtr( { fap, source_ } ) );
   U64 const entries = coreBytes_ / sizeof( CounterEntry );
   if( !current || first >= entries )
      return;
   for( U64 c = 0, at = first * sizeof( CounterEntry ); c < fapBytes_ / coreBytes_; ++c, at += coreBytes_ )
      if( core == c || core == LocalCoreId::all() )
         visit( reinterpret_cast<CounterEntry *>( current + at ), reinterpret_cast<CounterEntry *>( snapshot + at ),
            std::min<U64>( count, entries - first ) );
}

Ozy::MaybeU63 ShmemAccessor::readCounter( FapId fap, LocalCoreId core, U32 entry, bool sinceClear ) const {
   Ozy::MaybeU63 sum;
   bool present = false;
   forEachCore( fap, core, entry, 1, [ & ]( CounterEntry * current, CounterEntry * snapshot, U64 ) {
      sum += current->count - ( sinceClear ? snapshot->count : 0 );
      present = true;
   } );
   return present ? sum : Ozy::MaybeU63( ~U64( 0 ) );
}

void ShmemAccessor::writeCounter(
   FapId fap, LocalCoreId core, U32 entry, CounterEntry const & value, bool sinceClear ) {
   CounterEntry rest = value; // the first core takes it all
   forEachCore( fap, core, entry, 1, [ & ]( CounterEntry * current, CounterEntry * snapshot, U64 ) {
      CounterEntry const base = sinceClear ? *snapshot : CounterEntry();
      *current = { base.count + rest.count, base.second + rest.second };
      rest = {};
   } );
}

void ShmemAccessor::clearCounters( FapId fap, LocalCoreId core, U32 first, U32 count ) {
   auto const * const begin = static_cast<std::byte *>( currentShmemPtr( { fap, source_ } ) );
   forEachCore( fap, core, first, count, [ & ]( CounterEntry * current, CounterEntry *, U64 entries ) {
      takeSnapshot( fap, static_cast<U64>( reinterpret_cast<std::byte *>( current ) - begin ),
         entries * sizeof( CounterEntry ) );
   } );
}

void ShmemAccessor::takeSnapshot( FapId fap, U64 first, U64 bytes ) {
   if( !currentShmemPtr( { fap, source_ } ) )
      return;
   U64 at = fap * fapBytes_ + first;
   U64 const end = at + std::min( bytes, fapBytes_ - std::min( first, fapBytes_ ) );
   auto const zeroUntil = [ & ]( U64 next ) {
      for( auto const & [ from, to ] : snapshot_.file.written( at, next ) )
         Mem::zero( snapshot_.data + from, to - from );
   };
   for( auto const & [ from, to ] : current_.file.written( at, end ) ) {
      zeroUntil( from );
      std::memcpy( snapshot_.data + from, current_.data + from, to - from );
      at = to;
   }
   zeroUntil( end );
}

void ShmemAccessor::cleanupCounterMem() {
   for( Buffers * const buffers : { &current_, &snapshot_ } ) {
      buffers->data = nullptr;
      buffers->file.detach();
      buffers->file.removeFile();
   }
}

} // namespace Hardware::Kora
