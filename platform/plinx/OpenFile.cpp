#include "plinx/OpenFile.h"

#include "plinx/Mem.h"
#include "vek/Trace.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <random>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace Mem {

namespace fs = std::filesystem;

namespace {

Vek::Trace trace( "OpenFile" );

// A file needs one only until it is mapped, and its folder another. So two are kept for when all others are used up. Other
// threads may read, too.
std::array<std::atomic<int>, 2> spares{ -1, -1 };

int openIn( int folder, char const * name, int flags, mode_t mode = 0 ) {
   int file = openat( folder, name, flags | O_CLOEXEC, mode );
   for( std::atomic<int> & spare : spares )
      if( file < 0 && errno == EMFILE && spare >= 0 ) {
         close( spare.exchange( -1 ) );
         file = openat( folder, name, flags | O_CLOEXEC, mode );
      }
   if( file < 0 )
      closeFile( file ); // who looks for nothing takes no spare one
   return file;
}

bool isOurs( struct stat const & its ) { return !its.st_uid || its.st_uid == geteuid() || isRootNamed(); }

// Whatever has that name. A folder that holds something goes on under another one.
bool givesWay( int in, Vek::String const & name ) {
   Vek::String const other = name + '-' + std::to_string( std::random_device()() );
   bool const isGone = unlinkat( in, name.c_str(), 0 ) == 0 || unlinkat( in, name.c_str(), AT_REMOVEDIR ) == 0
      || renameat( in, name.c_str(), in, other.c_str() ) == 0 || errno == ENOENT;
   VEK_TRACE( trace, 0, isGone ? "Gave way to ours: " : "Is in the way of ours: ", name );
   return isGone;
}

// A file, or with O_DIRECTORY a folder.
int openOurs( int in, Vek::String const & name, int flags, mode_t mode = 0755 ) {
   bool const isMade = flags & O_CREAT, isFolder = flags & O_DIRECTORY;
   if( isFolder )
      flags &= ~O_CREAT;
   for( U32 tries = 0; tries != 1000; ++tries ) { // others may be quicker, now and then
      bool const isNewFolder = isMade && isFolder && mkdirat( in, name.c_str(), mode ) == 0;
      if( isMade && isFolder && !isNewFolder && errno != EEXIST )
         return -1;
      if( flags & O_EXCL )
         unlinkat( in, name.c_str(), 0 );
      int const how = flags | O_NOFOLLOW | O_NONBLOCK;
      int file = openIn( in, name.c_str(), how, mode );
      if( file < 0 && errno == EACCES && ( flags & ( O_CREAT | O_EXCL ) ) == O_CREAT )
         file = openIn( in, name.c_str(), how & ~O_CREAT ); // a folder like /tmp refuses that for what others have made
      struct stat its;
      if( file >= 0 && isMade && fstat( file, &its ) == 0 && isOurs( its )
         && ( isFolder || S_ISREG( its.st_mode ) ) ) {
         bool const isNew = isFolder ? isNewFolder : !its.st_size;
         if( ( isNew || ( !isRootNamed() && !( its.st_mode & S_ISVTX ) ) ) && mode != ( its.st_mode & 07777 ) )
            fchmod( file, mode ); // whatever the umask was, or is
         return file;
      }
      if( !isMade )
         return file;
      bool const isAnother = file >= 0 || errno == ENOTDIR || errno == ELOOP || errno == EISDIR || errno == ENXIO
         || errno == EEXIST || ( errno == ENOENT && isFolder );
      closeFile( file );
      if( !isAnother || !givesWay( in, name ) )
         return -1;
   }
   return -1;
}

void makeFolders( fs::path const & path ) {
   fs::path made;
   for( fs::path const & step : path )
      if( mkdir( ( made /= step ).c_str(), 0755 ) == 0 )
         chmod( made.c_str(), 0755 );
}

int openAsItIs( fs::path const & folder, int flags ) {
   if( flags & O_CREAT )
      makeFolders( folder );
   return openIn( AT_FDCWD, folder.c_str(), O_PATH | O_DIRECTORY );
}

int openRoot( int flags ) {
   struct stat its;
   bool const isOurLink = lstat( root().c_str(), &its ) == 0 && S_ISLNK( its.st_mode ) && isOurs( its );
   if( isRootNamed() || isOurLink )
      return openAsItIs( root(), flags );
   if( flags & O_CREAT )
      makeFolders( fs::path( root() ).parent_path() );
   return openOurs( AT_FDCWD, root(), flags );
}

} // namespace

int openFolder( Vek::String const & path, int flags ) {
   flags = ( flags & O_CREAT ) | O_DIRECTORY;
   fs::path const folder = fs::path( path ).lexically_normal();
   fs::path const below = folder.lexically_relative( fs::path( root() ).lexically_normal() );
   if( below.empty() || *below.begin() == ".." )
      return openAsItIs( folder, flags );
   int file = openRoot( flags );
   for( fs::path const & step : below )
      if( file >= 0 && step != "." )
         closeFile( std::exchange( file, openOurs( file, step, flags ) ) );
   return file;
}

int openFile( Vek::String const & path, int flags, mode_t mode ) {
   fs::path const whole = path;
   int const folder = openFolder( whole.parent_path(), flags );
   if( folder < 0 )
      return -1;
   int const file = openOurs( folder, whole.filename(), flags, mode );
   closeFile( folder );
   return file;
}

int openToRead( char const * path, int flags ) { return openIn( AT_FDCWD, path, flags ); }

void closeFile( int file ) {
   int const error = errno;
   if( file >= 0 )
      close( file );
   for( std::atomic<int> & spare : spares )
      if( int none = -1; spare == none ) {
         int const next = open( "/dev/null", O_RDONLY | O_CLOEXEC );
         if( !spare.compare_exchange_strong( none, next ) )
            close( next );
      }
   errno = error;
}

} // namespace Mem
