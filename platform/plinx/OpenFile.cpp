#include "plinx/OpenFile.h"

#include "plinx/Mem.h"

#include <array>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace Mem {

namespace fs = std::filesystem;

namespace {

// A file needs one only until it is mapped, and its folder another. So two are kept for when all others are used up.
std::array spares{ -1, -1 };

int openIn( int folder, char const * name, int flags, mode_t mode = 0 ) {
   int file = openat( folder, name, flags | O_CLOEXEC, mode );
   for( int & spare : spares )
      if( file < 0 && errno == EMFILE && spare >= 0 ) {
         close( std::exchange( spare, -1 ) );
         file = openat( folder, name, flags | O_CLOEXEC, mode );
      }
   return file;
}

int openFolder( int in, char const * name, bool isMade ) {
   constexpr int flags = O_PATH | O_DIRECTORY | O_NOFOLLOW;
   if( isMade && mkdirat( in, name, 0777 ) != 0 && errno != EEXIST )
      return -1;
   int const folder = openIn( in, name, flags );
   if( folder >= 0 || errno != ENOTDIR || !isMade || unlinkat( in, name, 0 ) != 0 || mkdirat( in, name, 0777 ) != 0 )
      return folder;
   return openIn( in, name, flags ); // in the place of a link
}

} // namespace

int openFile( Vek::String const & path, int flags, mode_t mode ) {
   bool const isMade = flags & O_CREAT;
   std::size_t const end = 1 + ( path.starts_with( root() + '/' ) ? root().size() : path.rfind( '/' ) );
   fs::path const start = path.substr( 0, end );
   fs::path const rest = fs::path( path.substr( end ) ).relative_path();
   std::error_code ignored; // it cannot be opened then
   if( isMade )
      fs::create_directories( start, ignored );
   int folder = openIn( AT_FDCWD, start.c_str(), O_PATH | O_DIRECTORY );
   for( fs::path const & step : rest.parent_path() )
      if( folder >= 0 )
         closeFile( std::exchange( folder, openFolder( folder, step.c_str(), isMade ) ) );
   if( folder < 0 )
      return -1;
   fs::path const name = rest.filename();
   int file = openIn( folder, name.c_str(), flags | O_NOFOLLOW, mode );
   if( file < 0 && errno == ELOOP && unlinkat( folder, name.c_str(), 0 ) == 0 )
      file = openIn( folder, name.c_str(), flags | O_NOFOLLOW, mode );
   closeFile( folder );
   return file;
}

void closeFile( int file ) {
   int const error = errno;
   if( file >= 0 )
      close( file );
   for( int & spare : spares )
      if( spare < 0 )
         spare = open( "/dev/null", O_RDONLY | O_CLOEXEC );
   errno = error;
}

} // namespace Mem
