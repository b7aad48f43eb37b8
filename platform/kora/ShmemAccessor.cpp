/*
 * Keeps the counts of one source in two shared files of equal layout, current and snapshot: FAP
 * after FAP, core after core, entry after entry. A clear leaves current alone and copies it to the
 * snapshot, so the count since then is the difference of the two. Reads, writes and clears find
 * their entries through forEachCore(), which relies on at() to check source and slot. After
 * cleanupCounterMem() every lookup gives null.
 */
#include "kora/ShmemAccessor.h"

#include "mem/Copies.h"
#include "vek/Trace.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

namespace Hardware::Kora {

// mapped() uses source_, fapSlots_ and fapBytes_, so the two buffers must stay declared after
// them.
ShmemAccessor::ShmemAccessor(
   Vek::Ptr<Status const> const & status, Counters::CrpsSource const & source, U32 fapSlots )
   : source_( source ),
     fapSlots_( fapSlots ),
     coreBytes_( CrpsCounters::maxCountersMemSizePerCore( status, source ) ),
     fapBytes_( CrpsCounters::maxCountersMemSize( status, source ) ),
     current_( mapped( "current" ) ),
     snapshot_( mapped( "snapshot" ) ) {}

namespace {

Vek::String folder() { return VekSharedMem::RootPath( "crpsCounters", false ); }

Vek::String fileName( Counters::CrpsSource const & source, char const * table ) {
   return Vek::text( source ) + '-' + table;
}

} // namespace

ShmemAccessor::Buffers ShmemAccessor::mapped( char const * table ) const {
   Buffers made{ { folder(), fileName( source_, table ), false, Mem::Shared::SHARED_DEFAULT_FLAGS, false, false } };
   // With no slots, or no bytes per FAP, nothing is attached and data stays null, which at() takes
   // for absent.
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
   // Also returns when coreBytes_ is 0, since entries is 0 then, too; the division below depends
   // on that.
   if( !current || first >= entries )
      return;
   // An entry takes 16 bytes. With coreBytes_ 64, first 3 and count 5, core 0 starts at byte 48
   // and core 1 at 112, each with 4 - 3 = 1 entry.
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
   // A sum of 0 is a real count, so presence is tracked apart.
   return present ? sum : Ozy::MaybeU63( ~U64( 0 ) );
}

void ShmemAccessor::writeCounter(
   FapId fap, LocalCoreId core, U32 entry, CounterEntry const & value, bool sinceClear ) {
   CounterEntry rest = value; // the first core takes it all
   forEachCore( fap, core, entry, 1, [ & ]( CounterEntry * current, CounterEntry * snapshot, U64 ) {
      // With snapshots of 10 and 4, writing 7 since the clear sets the two cores to 17 and 4,
      // which reads back as 7 + 0.
      CounterEntry const base = sinceClear ? *snapshot : CounterEntry();
      *current = { base.count + rest.count, base.second + rest.second };
      rest = {};
   } );
}

void ShmemAccessor::clearCounters( FapId fap, LocalCoreId core, U32 first, U32 count ) {
   auto const * const begin = static_cast<std::byte *>( currentShmemPtr( { fap, source_ } ) );
   std::vector<Part> parts;
   forEachCore( fap, core, first, count, [ & ]( CounterEntry * current, CounterEntry *, U64 entries ) {
      parts.push_back( { fap, static_cast<U64>( reinterpret_cast<std::byte *>( current ) - begin ),
         entries * sizeof( CounterEntry ) } );
   } );
   takeSnapshot( parts );
}

void ShmemAccessor::takeSnapshot( std::vector<Part> const & parts ) {
   constexpr U64 page = 4096;       // none is smaller
   constexpr U64 apart = 16 * page; // what lies between takes longer than another look
   Mem::Shared::Ranges ranges, looks;
   for( Part const & part : parts )
      if( currentShmemPtr( { part.fap, source_ } ) && part.first < fapBytes_ ) {
         // Offset in the whole file; a part that runs past its FAP's buffer is cut there, short of
         // the next FAP's counts.
         U64 const first = part.fap * fapBytes_ + part.first;
         ranges.emplace_back( first, first + std::min( part.bytes, fapBytes_ - part.first ) );
      }
   std::sort( ranges.begin(), ranges.end() );
   // Sorted, each range needs comparing with the last look only. After 0 to 100, a range from 5000
   // to 5100 extends the look to 5100; a new one opens for ranges from 5100 + 65536 = 70636 on,
   // rounded down to its page at 69632.
   for( auto const & [ begin, end ] : ranges )
      if( looks.empty() || begin >= looks.back().second + apart )
         looks.emplace_back( begin / page * page, end );
      else
         looks.back().second = std::max( looks.back().second, end );
   auto const writtenPages = [ & ]( Buffers const & buffers ) {
      std::vector<bool> pages( looks.empty() ? 0 : looks.back().second / page + 1 );
      for( auto const & [ first, last ] : buffers.file.written( looks ) )
         for( U64 at = first / page; at * page < last; ++at )
            pages[ at ] = true;
      return pages;
   };
   auto const counted = writtenPages( current_ ), cleared = writtenPages( snapshot_ );
   Mem::Copies copies;
   for( auto const & [ begin, end ] : ranges )
      for( U64 at = begin, next; at < end; at = next ) {
         next = std::min( end, ( at / page + 1 ) * page );
         // If only the snapshot's page was written, current still reads as 0 there, so zeros
         // replace the older snapshot. If neither was, both read as 0 already, and writing would
         // only take memory.
         if( counted[ at / page ] )
            copies.add( snapshot_.data + at, current_.data + at, next - at );
         else if( cleared[ at / page ] )
            std::memset( snapshot_.data + at, 0, next - at );
         if( copies.isFull() )
            copies.make();
      }
   copies.make();
}

void ShmemAccessor::cleanupCounterMem() {
   for( Buffers * const buffers : { &current_, &snapshot_ } ) {
      // Reset first, so that later lookups give null; pointers handed out before no longer hold.
      buffers->data = nullptr;
      buffers->file.detach();
      buffers->file.removeFile();
   }
}

void ShmemAccessor::cleanupOthers( std::set<Counters::CrpsSource> const & used ) {
   std::set<Vek::String> names;
   for( Counters::CrpsSource const & source : used )
      for( char const * const table : { "current", "snapshot" } )
         names.insert( fileName( source, table ) );
   std::error_code ignored; // then they stay
   // Gathered before the first removal, since it's unspecified whether a running
   // directory_iterator notices removed files.
   std::vector<std::filesystem::path> left;
   for( auto const & file : std::filesystem::directory_iterator( folder(), ignored ) ) {
      Vek::String const name = file.path().filename();
      if( !names.contains( name ) && ( name.ends_with( "-current" ) || name.ends_with( "-snapshot" ) ) )
         left.push_back( file.path() );
   }
   for( auto const & path : left )
      std::filesystem::remove( path, ignored );
}

} // namespace Hardware::Kora
