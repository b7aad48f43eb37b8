#include "plinx/Mem.h"

#include "vek/Trace.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <sstream>
#include <sys/file.h>
#include <sys/statvfs.h>

namespace Mem {

namespace {

Vek::String defaultRoot() {
   if( char const * const folder = std::getenv( "SHARED_MEM_ROOT" ) )
      return folder;
   // Containers often come with a memory file system that is too small for the counters. Its size is the same for
   // every process, unlike the space left on it.
   constexpr U64 enough = 1ULL << 30;
   struct statvfs memory;
   bool const fits = statvfs( "/dev/shm", &memory ) == 0 && memory.f_blocks * memory.f_frsize >= enough;
   return fits ? "/dev/shm/kora" : "/tmp/kora";
}

Vek::String & rootFolder() {
   static Vek::String folder = defaultRoot();
   return folder;
}

Vek::LogHandle const full( "SHARED_MEMORY_FULL", Vek::logError, "No room is left for shared memory below %s",
   "The memory file system is full. Some counters are not shown, or lost when their agent restarts.",
   "Remove files that take room there, then restart the agent.", 3600, 1, 0 );

// ---- Descriptors ----

// A file needs one only until it is mapped, so one is kept for times when all others are used up.
int spare = -1;

int openFile( char const * path, int flags ) {
   int const file = open( path, flags | O_CLOEXEC, 0644 );
   if( file >= 0 || errno != EMFILE || spare < 0 )
      return file;
   close( std::exchange( spare, -1 ) );
   return open( path, flags | O_CLOEXEC, 0644 );
}

void closeFile( int file ) {
   if( file >= 0 )
      close( file );
   if( spare < 0 )
      spare = open( "/dev/null", O_RDONLY | O_CLOEXEC );
}

// ---- Pages that aren't there ----

struct MappedFile {
   std::byte * begin; // where its first byte lies
   bool isWritten;
};

std::optional<MappedFile> sharedFileAt( std::byte const * address ) {
   Vek::String maps;
   int const file = openFile( "/proc/self/maps", O_RDONLY );
   char part[ 4096 ];
   for( ssize_t size; file >= 0 && ( size = read( file, part, sizeof part ) ) > 0; )
      maps.append( part, static_cast<std::size_t>( size ) );
   closeFile( file );
   std::istringstream lines( maps );
   for( Vek::String line; std::getline( lines, line ); ) {
      U64 begin, end, offset;
      char access[ 5 ];
      int path = 0;
      if( std::sscanf( line.c_str(), "%lx-%lx %4s %lx %*s %*s %n", &begin, &end, access, &offset, &path ) == 4
         && reinterpret_cast<U64>( address ) - begin < end - begin )
         return line.compare( static_cast<std::size_t>( path ), root().size(), root() ) == 0
            ? std::optional( MappedFile{ reinterpret_cast<std::byte *>( begin - offset ), access[ 1 ] == 'w' } )
            : std::nullopt;
   }
   return std::nullopt;
}

bool isReplaced( std::byte * page ) { // by an empty one of our own
   int const flags = MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED;
   return mmap( page, Plinx::Mapping::pageSize(), PROT_READ | PROT_WRITE, flags, -1, 0 ) == page;
}

struct sigaction formerHandler;

// The first write to a page of a file raises a bus error if there is no room for it. The writer gets a page of its own
// instead. Who reads a file that was cut off gets one, too, and is told to look for another file. Both are in the midst
// of a plain access, so all that is called here is at rest.
void handleFault( int, siginfo_t * info, void * ) {
   int const error = errno;
   auto * const address = static_cast<std::byte *>( info->si_addr );
   auto const file = sharedFileAt( address );
   bool const isMended =
      file && isReplaced( address - reinterpret_cast<U64>( address ) % Plinx::Mapping::pageSize() );
   if( !isMended )
      sigaction( SIGBUS, &formerHandler, nullptr ); // and it happens again
   else if( file->isWritten )
      Vek::log( full, root() );
   else if( isReplaced( file->begin ) )
      reinterpret_cast<Plinx::FileHeader *>( file->begin )->replaced = ~0U;
   errno = error;
}

} // namespace

void guard() {
   [[maybe_unused]] static bool const guarded = [] {
      struct sigaction handler = {};
      handler.sa_sigaction = handleFault;
      handler.sa_flags = SA_SIGINFO;
      return sigaction( SIGBUS, &handler, &formerHandler ) == 0;
   }();
}

// ---- Files ----

namespace {

bool reserve( int file, U64 size ) {
   // Looked at first: to try would take all that is left, and others write meanwhile.
   struct statvfs memory;
   if( fstatvfs( file, &memory ) == 0 && memory.f_bavail * memory.f_frsize < size ) {
      Vek::log( full, root() );
      return false;
   }
   int const error = posix_fallocate( file, 0, static_cast<off_t>( size ) );
   if( error == ENOSPC )
      Vek::log( full, root() );
   return !error;
}

// Under a lock: another process may be making it longer, too.
bool extend( int file, U64 size ) {
   struct stat status;
   flock( file, LOCK_EX );
   bool const extended = fstat( file, &status ) == 0
      && ( static_cast<U64>( status.st_size ) >= size || ftruncate( file, static_cast<off_t>( size ) ) == 0 );
   flock( file, LOCK_UN ); // a mapping would keep it beyond the closing
   return extended;
}

Plinx::Mapping map( Vek::String const & path, U64 size, int flags, bool ( *provide )( int file, U64 size ) ) {
   std::error_code ignored; // the file cannot be opened then
   std::filesystem::create_directories( std::filesystem::path( path ).parent_path(), ignored );
   Plinx::Mapping mapping;
   int const file = openFile( path.c_str(), O_RDWR | O_CREAT | flags );
   struct stat status;
   if( file >= 0 && provide( file, size ) && fstat( file, &status ) == 0 )
      mapping = Plinx::Mapping( file, static_cast<U64>( status.st_size ), PROT_READ | PROT_WRITE );
   closeFile( file );
   guard();
   return mapping;
}

} // namespace

Vek::String const & root() { return rootFolder(); }

void rootIs( Vek::String const & folder ) { rootFolder() = folder; }

Plinx::Mapping mapFile( Vek::String const & path, U64 size ) { return map( path, size, 0, extend ); }

Plinx::Mapping mapNewFile( Vek::String const & path, U64 size ) {
   unlink( path.c_str() );
   Plinx::Mapping mapping = map( path, size, O_EXCL, reserve );
   if( !mapping )
      unlink( path.c_str() );
   return mapping;
}

void zero( std::byte * data, U64 size ) {
   U64 const page = static_cast<U64>( sysconf( _SC_PAGESIZE ) );
   U64 const before = std::min( size, -reinterpret_cast<U64>( data ) % page );
   U64 const pages = ( size - before ) / page * page;
   bool const dropped = pages && madvise( data + before, pages, MADV_REMOVE ) == 0;
   std::memset( data, 0, dropped ? before : size );
   if( dropped )
      std::memset( data + before + pages, 0, size - before - pages );
}

Shared::Shared( Vek::String const & directory, Vek::String const & file, bool, int, bool, bool )
   : path_( directory + '/' + file ) {}

void * Shared::attach( U64 size, int, Vek::String const & ) {
   mapping_ = mapFile( path_, size );
   return mapping_.data();
}

void Shared::detach() { mapping_ = {}; }

void Shared::removeFile() { unlink( path_.c_str() ); }

std::vector<std::pair<U64, U64>> Shared::written( U64 begin, U64 end ) const {
   std::vector<std::pair<U64, U64>> parts;
   int const file = open( path_.c_str(), O_RDONLY | O_CLOEXEC );
   if( file < 0 )
      return { { begin, end } };
   while( begin < end ) {
      off_t const data = lseek( file, static_cast<off_t>( begin ), SEEK_DATA );
      off_t const hole = data < 0 ? data : lseek( file, data, SEEK_HOLE );
      if( hole < 0 || static_cast<U64>( data ) >= end )
         break;
      parts.emplace_back( data, std::min( static_cast<U64>( hole ), end ) );
      begin = static_cast<U64>( hole );
   }
   close( file );
   return parts;
}

} // namespace Mem

Vek::String VekSharedMem::RootPath( Vek::String const & name, bool ) {
   Vek::String const folder = Mem::root() + '/' + name;
   std::error_code ignored; // its files cannot be made then
   std::filesystem::create_directories( folder, ignored );
   return folder;
}
