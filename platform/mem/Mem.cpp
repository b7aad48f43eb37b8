#include "mem/Mem.h"

#include <cstdlib>
#include <filesystem>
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

Plinx::Mapping map( Vek::String const & path, U64 size, int flags ) {
   std::error_code ignored; // the file cannot be opened then
   std::filesystem::create_directories( std::filesystem::path( path ).parent_path(), ignored );
   Plinx::Mapping mapping;
   int const file = open( path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | flags, 0644 );
   struct stat status;
   if( file >= 0 && fstat( file, &status ) == 0 ) {
      U64 const length = static_cast<U64>( status.st_size );
      // Unlike ftruncate, this cannot shrink a file that another process has just made longer.
      if( length >= size || posix_fallocate( file, static_cast<off_t>( size - 1 ), 1 ) == 0 )
         mapping = Plinx::Mapping( file, std::max( length, size ), PROT_READ | PROT_WRITE );
   }
   if( file >= 0 )
      close( file );
   return mapping;
}

} // namespace

Vek::String const & root() { return rootFolder(); }

void rootIs( Vek::String const & folder ) { rootFolder() = folder; }

Plinx::Mapping mapFile( Vek::String const & path, U64 size ) { return map( path, size, 0 ); }

Plinx::Mapping mapNewFile( Vek::String const & path, U64 size ) {
   unlink( path.c_str() );
   return map( path, size, O_EXCL );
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

} // namespace Mem

Vek::String VekSharedMem::RootPath( Vek::String const & name, bool ) {
   Vek::String const folder = Mem::root() + '/' + name;
   std::error_code ignored; // its files cannot be made then
   std::filesystem::create_directories( folder, ignored );
   return folder;
}
