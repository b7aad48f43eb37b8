#include "plinx/Mem.h"

#include "plinx/OpenFile.h"
#include "vek/Loop.h"
#include "vek/Trace.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <sys/statvfs.h>

namespace Mem {

namespace {

struct Root {
   Vek::String folder = Plinx::root();
   Vek::String const named = std::getenv( "SHARED_MEM_ROOT" ) ? std::getenv( "SHARED_MEM_ROOT" ) : "";

   static Root & its() {
      static Root root;
      return root;
   }
};

Vek::Trace trace( "Mem" );

Vek::LogHandle const full( "SHARED_MEMORY_FULL", Vek::logError, "No room is left for shared memory below %s",
   "The memory file system is full. Some counters are not shown, or lost when their agent restarts.",
   "Remove files that take room there, then restart the agent.", 3600, 1, 0 );

[[maybe_unused]] auto const platformsTime = Plinx::hundredths = Vek::System::hundredths;

// ---- What is mapped ----

struct Memory {
   U64 size;
   bool isWritten;
   Vek::String path{};            // of a file that is written
   ino_t file = 0;                // 0: there is none yet, for lack of room
   std::vector<bool> isWaiting{}; // for room there: each page
   bool isWhole = false;          // others see all of it or nothing
};

auto & mapped = *new std::map<std::byte *, Memory>; // some of it ends after everything else
std::atomic_flag isLocked;
std::atomic<bool> isAnyWaiting, isFull;

// Other threads may map and read, too. Nobody holds it over an access that could fault, so the handler may take it.
class Lock {
 public:
   Lock() {
      while( isLocked.test_and_set( std::memory_order_acquire ) )
         sched_yield();
   }

   ~Lock() { isLocked.clear( std::memory_order_release ); }

   Lock( Lock const & ) = delete;
};

void handleMapping( Plinx::Mapping const & its, int protection ) {
   Lock const lock;
   if( protection == PROT_NONE )
      mapped.erase( its.data() );
   else
      mapped.insert_or_assign( its.data(), Memory{ its.size(), bool( protection & PROT_WRITE ) } );
}

U64 pagesOf( U64 size ) { return ( size + Plinx::Mapping::pageSize() - 1 ) / Plinx::Mapping::pageSize(); }

// ---- Pages that aren't there ----

bool isReplaced( std::byte * page ) { // by an empty one of our own
   int const flags = MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED;
   return mmap( page, Plinx::Mapping::pageSize(), PROT_READ | PROT_WRITE, flags, -1, 0 ) == page;
}

bool isMended( std::byte * address ) {
   Lock const lock;
   auto its = mapped.upper_bound( address );
   if( its == mapped.begin() )
      return false;
   auto & [ begin, memory ] = *--its;
   U64 const page = static_cast<U64>( address - begin ) / Plinx::Mapping::pageSize();
   if( page >= pagesOf( memory.size ) || !isReplaced( begin + page * Plinx::Mapping::pageSize() ) )
      return false;
   if( page < memory.isWaiting.size() )
      memory.isWaiting[ page ] = isAnyWaiting = isFull = true;
   else if( !memory.isWritten && isReplaced( begin ) )
      reinterpret_cast<Plinx::FileHeader *>( begin )->replaced = ~0U;
   return true;
}

struct sigaction formerHandler;

// The first write to a page of a file raises a bus error if there is no room for it. The writer gets a page of its own
// instead. Who reads a file that was cut off gets one, too, and is told to look for another file. Both may be in the midst
// of anything, so all that is called here is safe in a signal handler.
void handleFault( int, siginfo_t * info, void * ) {
   int const error = errno;
   if( !isMended( static_cast<std::byte *>( info->si_addr ) ) )
      sigaction( SIGBUS, &formerHandler, nullptr ); // and it happens again
   errno = error;
}

// ---- Files ----

bool reserve( int file, U64 size ) {
   // Looked at first: to try would take all that is left, and others write meanwhile. Some file systems have no size.
   struct statvfs memory;
   bool const fits = fstatvfs( file, &memory ) != 0 || !memory.f_blocks || memory.f_bavail * memory.f_frsize >= size;
   int const error = fits ? allocate( file, 0, size ) : ENOSPC;
   if( error == ENOSPC || error == EFBIG )
      Vek::log( full, root() );
   return !error;
}

// Only the last page takes room. Another process may be making it longer, too. This way it never becomes shorter, without a
// lock that any reader could hold.
bool extend( int file, U64 size ) {
   struct stat status;
   if( fstat( file, &status ) == 0 && static_cast<U64>( status.st_size ) >= size )
      return true;
   errno = allocate( file, size - 1, 1 );
   // A sparse file needs no room to become longer. Beyond the first page only its writer makes it so.
   return !errno || ( size > Plinx::Mapping::pageSize() && ftruncate( file, static_cast<off_t>( size ) ) == 0 );
}

// The first `inFile` pages are in the file, and the others wait for room there.
void note( Plinx::Mapping const & mapping, Vek::String const & path, ino_t file, U64 inFile, bool isWhole ) {
   std::vector<bool> waiting( pagesOf( mapping.size() ), true );
   std::fill_n( waiting.begin(), inFile, false );
   Lock const lock;
   isAnyWaiting = isAnyWaiting || inFile != waiting.size();
   mapped.insert_or_assign(
      mapping.data(), Memory{ mapping.size(), true, path, file, std::move( waiting ), isWhole } );
}

// What there is of a file that can't grow, and private memory behind it.
Plinx::Mapping mapShort( int file, U64 fileSize, U64 size ) {
   Plinx::Mapping mapping( -1, std::max( size, fileSize ), PROT_READ | PROT_WRITE );
   U64 const rest = fileSize % Plinx::Mapping::pageSize(), whole = fileSize - rest;
   int const flags = MAP_SHARED | MAP_FIXED | MAP_NORESERVE;
   if( mapping
      && ( ( whole && mmap( mapping.data(), whole, PROT_READ | PROT_WRITE, flags, file, 0 ) == MAP_FAILED )
         || ( rest
            && pread( file, mapping.data() + whole, rest, static_cast<off_t>( whole ) )
               != static_cast<ssize_t>( rest ) ) ) )
      mapping = {};
   return mapping;
}

Plinx::Mapping map( Vek::String const & path, U64 size, int flags, bool ( *provide )( int file, U64 size ) ) {
   guard();
   Plinx::Mapping mapping;
   int const file = openFile( path, O_RDWR | O_CREAT | flags );
   bool const fits = file >= 0 && provide( file, size );
   bool const waits = !fits && provide == extend && ( errno == ENOSPC || errno == EDQUOT || errno == EFBIG );
   struct stat status = {};
   if( waits && file >= 0 && fstat( file, &status ) == 0 ) // its last page has room
      extend( file, pagesOf( static_cast<U64>( status.st_size ) ) * Plinx::Mapping::pageSize() );
   if( file >= 0 && fstat( file, &status ) != 0 )
      status = {};
   auto const fileSize = static_cast<U64>( status.st_size );
   if( fits )
      mapping = Plinx::Mapping( file, fileSize, PROT_READ | PROT_WRITE );
   else if( waits )
      mapping = mapShort( file, fileSize, size );
   if( file >= 0 && !mapping && flags & O_EXCL )
      unlink( path.c_str() );
   closeFile( file );
   U64 const inFile = fits ? pagesOf( fileSize ) : fileSize / Plinx::Mapping::pageSize();
   if( mapping )
      note( mapping, path, inFile ? status.st_ino : 0, inFile, false );
   if( waits )
      isFull = true;
   ++Plinx::missing.replaced;
   return mapping;
}

// ---- What waits for room ----

bool isEmpty( std::byte const * data, U64 size ) {
   return data[ 0 ] == std::byte() && std::memcmp( data, data + 1, size - 1 ) == 0;
}

// False: some of it goes on waiting.
bool hasRoom( std::byte * begin, Memory & its ) {
   bool const isNew = !its.file && its.isWhole;
   Vek::String const path = isNew ? its.path + ".new" : its.path;
   int const file = openFile( path, O_RDWR | ( its.file ? 0 : O_CREAT ) | ( isNew ? O_EXCL : 0 ) );
   struct stat status;
   bool fits = file >= 0 && fstat( file, &status ) == 0 && ( !its.file || status.st_ino == its.file )
      && ( isNew ? reserve( file, its.size ) : extend( file, its.size ) );
   if( fits )
      its.file = status.st_ino;
   for( U64 page = 0, at = 0; fits && at < its.size; ++page, at += Plinx::Mapping::pageSize() ) {
      if( !its.isWaiting[ page ] )
         continue;
      U64 const size = std::min( Plinx::Mapping::pageSize(), its.size - at );
      auto const offset = static_cast<off_t>( at );
      bool const isBehind = at >= static_cast<U64>( status.st_size ); // else its former bytes may be there
      fits = ( ( isBehind && isEmpty( begin + at, size ) )
                || pwrite( file, begin + at, size, offset ) == static_cast<ssize_t>( size ) )
         && mmap( begin + at, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_FIXED | MAP_NORESERVE, file, offset )
            != MAP_FAILED;
      its.isWaiting[ page ] = !fits;
   }
   closeFile( file );
   if( isNew && fits )
      replace( its.path );
   else if( isNew ) {
      its.file = 0;
      its.isWaiting.assign( its.isWaiting.size(), true );
   }
   return fits;
}

class Waiting {
 public:
   void soon() { // whatever the clock has done since then
      timer_.timeMinIs( std::min( timer_.timeMin(), Vek::System::currentTime() + 1 ) );
   }

 private:
   void handleTimer() {
      if( isFull.exchange( false ) )
         Vek::log( full, root() );
      if( isAnyWaiting.exchange( false ) ) {
         std::vector<std::pair<std::byte *, Memory *>> places;
         {
            Lock const lock;
            for( auto & [ begin, its ] : mapped )
               if( std::ranges::find( its.isWaiting, true ) != its.isWaiting.end() )
                  places.emplace_back( begin, &its );
         }
         for( auto const & [ begin, its ] : places )
            if( !hasRoom( begin, *its ) )
               isAnyWaiting = true;
      }
      soon();
   }

   Vek::Timer timer_{ Vek::activityManager().clock(), this, &Waiting::handleTimer };
};

} // namespace

void guard() {
   static Waiting & waiting = *new Waiting;
   waiting.soon();
   [[maybe_unused]] static bool const guarded = [] {
      Plinx::Mapping::listener = handleMapping;
      Plinx::Mapping::opener = openToRead;
      Plinx::Mapping::closer = closeFile;
      struct sigaction handler = {};
      handler.sa_sigaction = handleFault;
      handler.sa_flags = SA_SIGINFO;
      std::signal( SIGXFSZ, SIG_IGN ); // a file that may not grow is like one without room
      return sigaction( SIGBUS, &handler, &formerHandler ) == 0;
   }();
}

Vek::String const & root() { return Root::its().folder; }

bool isRootNamed() { return root() == Root::its().named; }

void rootIs( Vek::String const & folder ) {
   Root::its().folder = folder;
   setenv( "SHARED_MEM_ROOT", folder.c_str(), 1 );
}

int allocate( int file, U64 begin, U64 size ) {
   int error;
   do
      error = posix_fallocate( file, static_cast<off_t>( begin ), static_cast<off_t>( size ) );
   while( error == EINTR );
   return error;
}

Plinx::Mapping mapFile( Vek::String const & path, U64 size ) { return map( path, size, 0, extend ); }

Plinx::Mapping mapLonger( Plinx::Mapping const & former, Vek::String const & path, U64 size ) {
   Plinx::Mapping mapping = mapFile( path, size );
   // Looked at without the lock: there may be no room for its first page.
   bool const isFresh = mapping && !reinterpret_cast<Plinx::FileHeader *>( mapping.data() )->format;
   std::vector<bool> waiting;
   if( Lock const lock; mapping && mapped.contains( former.data() ) ) {
      Memory const & its = mapped.at( former.data() );
      waiting = its.isWaiting;
      if( isFresh && its.file != mapped.at( mapping.data() ).file ) // somebody has removed that one
         waiting.assign( waiting.size(), true );
   }
   for( U64 page = 0; page != waiting.size(); ++page )
      if( U64 const at = page * Plinx::Mapping::pageSize(); waiting[ page ] )
         std::memcpy(
            mapping.data() + at, former.data() + at, std::min( Plinx::Mapping::pageSize(), former.size() - at ) );
   return mapping;
}

Plinx::Mapping mapNewFile( Vek::String const & path, U64 size ) { return map( path, size, O_EXCL, reserve ); }

void replace( Vek::String const & path ) {
   // Marked first: were it the other way round, a death in between would leave readers with the old file for good.
   if( Plinx::Mapping const old = mapFile( path, Plinx::headerSize ) )
      ++reinterpret_cast<Plinx::FileHeader *>( old.data() )->replaced;
   if( std::rename( ( path + ".new" ).c_str(), path.c_str() ) != 0 )
      VEK_TRACE( trace, 0, "Cannot be replaced: ", path );
   else {
      Lock const lock;
      for( auto & [ begin, its ] : mapped )
         if( its.path == path + ".new" )
            its.path = path;
   }
}

void replaceLater( Vek::String const & path, Plinx::Mapping const & mapping ) { note( mapping, path, 0, 0, true ); }

bool isPrivate( Plinx::Mapping const & mapping ) {
   Lock const lock;
   auto const its = mapped.find( mapping.data() );
   return its == mapped.end() || !its->second.file;
}

void zero( std::byte * data, U64 size ) {
   U64 const page = Plinx::Mapping::pageSize();
   U64 const before = std::min( size, -reinterpret_cast<U64>( data ) % page );
   U64 const end = before + ( size - before ) / page * page;
   std::memset( data, 0, before );
   if( end != before && madvise( data + before, end - before, MADV_REMOVE ) != 0 )
      for( U64 at = before; at != end; at += page ) // some of them wait for room
         if( madvise( data + at, page, MADV_REMOVE ) != 0 )
            std::memset( data + at, 0, page );
   std::memset( data + end, 0, size - end );
}

Shared::Shared( Vek::String const & directory, Vek::String const & file, bool, int, bool, bool )
   : path_( directory + '/' + file ) {}

void * Shared::attach( U64 size, int, Vek::String const & ) {
   mapping_ = mapFile( path_, size );
   return mapping_.data();
}

void Shared::detach() { mapping_ = {}; }

void Shared::removeFile() { unlink( path_.c_str() ); }

Shared::Ranges Shared::written( Ranges const & within ) const {
   Ranges parts;
   struct stat status = {};
   int const file = openToRead( path_.c_str(), O_RDONLY | O_NONBLOCK );
   bool isOurs = file >= 0 && fstat( file, &status ) == 0 && S_ISREG( status.st_mode );
   if( Lock const lock; mapped.contains( mapping_.data() ) ) {
      Memory const & its = mapped.at( mapping_.data() );
      isOurs = isOurs && its.file == status.st_ino; // else somebody has removed or replaced it
      U64 const page = Plinx::Mapping::pageSize();
      for( auto const & [ begin, end ] : within )
         for( U64 at = begin / page; at < std::min( pagesOf( end ), its.isWaiting.size() ); ++at )
            if( its.isWaiting[ at ] )
               parts.emplace_back( std::max( begin, at * page ), std::min( end, ( at + 1 ) * page ) );
   }
   for( auto [ begin, end ] : within )
      while( isOurs && begin < end ) {
         off_t const data = lseek( file, static_cast<off_t>( begin ), SEEK_DATA );
         off_t const hole = data < 0 ? data : lseek( file, data, SEEK_HOLE );
         if( hole < 0 || static_cast<U64>( data ) >= end )
            break;
         parts.emplace_back( data, std::min( static_cast<U64>( hole ), end ) );
         begin = static_cast<U64>( hole );
      }
   closeFile( file );
   return isOurs ? parts : within;
}

} // namespace Mem

Vek::String VekSharedMem::RootPath( Vek::String const & name, bool ) {
   Vek::String const folder = Mem::root() + '/' + name;
   int const file = Mem::openFolder( folder, O_CREAT ); // without it its files cannot be made
   Mem::closeFile( file );
   bool const isOthers = file < 0 && ( errno == EPERM || errno == EACCES ); // and may lead anywhere
   return isOthers ? "/dev/null" : folder;
}
