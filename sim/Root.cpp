/*
 * Gives a simulation a folder of its own as the root of Mem, and puts the former root back at the
 * end. In between, files copies what was written there and filesAre writes such a copy back. Files
 * that the copy doesn't have are left as they are.
 */
#include "sim/Root.h"

#include "plinx/Mem.h"
#include "vek/FilesOfTheDead.h"
#include "vek/Trace.h"

#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <unistd.h>

namespace Sim {

namespace fs = std::filesystem;

Root::Root() : former_( Mem::root() ) {
   Vek::String const prefix = former_ + "-sim-";
   fs::create_directories( fs::path( prefix ).parent_path() );
   // The pattern has to match the names made below, process number and six characters.
   Vek::removeFilesOfTheDead( prefix + "%d-??????", fs::file_type::directory );
   folder_ = prefix + std::to_string( getpid() ) + "-XXXXXX";
   VEK_ASSERT( mkdtemp( folder_.data() ), folder_ );
   Mem::rootIs( folder_ );
}

// A failure to remove goes to the error code, as an exception that leaves a destructor ends the
// program.
Root::~Root() {
   Mem::rootIs( former_ );
   std::error_code ignored;
   fs::remove_all( folder_, ignored );
}

Root::Files Root::files() const {
   constexpr std::uintmax_t largest = 1 << 20;
   Files files;
   for( auto const & entry : fs::recursive_directory_iterator( folder_ ) ) {
      if( !entry.is_regular_file() || entry.file_size() > largest )
         continue;
      fs::path const & path = entry.path();
      File & its = files[ path ];
      its.size = entry.file_size();
      std::ifstream file( path, std::ios::binary );
      // Gaps aren't stored, so a large file with little in it takes little memory.
      for( auto const & [ begin, end ] :
         Mem::Shared( path.parent_path(), path.filename(), true, 0, false, false ).written( 0, its.size ) ) {
         Vek::String & bytes = its.parts[ begin ];
         bytes.resize( end - begin );
         file.seekg( static_cast<std::streamoff>( begin ) )
            .read( bytes.data(), static_cast<std::streamsize>( bytes.size() ) );
      }
   }
   return files;
}

void Root::filesAre( Files const & files ) const {
   for( auto const & [ path, its ] : files ) { // in place: others have them mapped
      int const file = open( path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0644 );
      VEK_ASSERT( file >= 0 && ftruncate( file, static_cast<off_t>( its.size ) ) == 0, path );
      U64 end = 0;
      // Makes the gap from end to begin read as zeros again. With parts at 0 and 65536 of 4096
      // bytes each, that is 4096 to 65536, and then 69632 to the file's size. An empty gap is
      // skipped, since fallocate refuses a length of 0.
      auto const emptyUntil = [ &, &path = path ]( U64 begin ) {
         VEK_ASSERT( begin == end
               || fallocate( file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, static_cast<off_t>( end ),
                     static_cast<off_t>( begin - end ) )
                  == 0,
            path );
      };
      for( auto const & [ begin, bytes ] : its.parts ) {
         emptyUntil( begin );
         end = begin + bytes.size();
         VEK_ASSERT( pwrite( file, bytes.data(), bytes.size(), static_cast<off_t>( begin ) )
               == static_cast<ssize_t>( bytes.size() ),
            path );
      }
      emptyUntil( its.size );
      close( file );
   }
}

} // namespace Sim
