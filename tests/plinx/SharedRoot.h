#pragma once
// An empty folder for all shared files, as long as this object lives.

#include "plinx/Mem.h"

#include <cstdlib>
#include <filesystem>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

class SharedRoot {
 public:
   SharedRoot() {
      if( !mkdtemp( folder_.data() ) )
         std::abort();
      Mem::rootIs( folder_ );
   }

   ~SharedRoot() {
      std::filesystem::remove_all( folder_ );
      Mem::rootIs( former_ );
   }

   SharedRoot( SharedRoot const & ) = delete;

 private:
   Vek::String const former_ = Mem::root();
   Vek::String folder_ = std::filesystem::temp_directory_path() / "sharedRoot-XXXXXX";
};

// A small file system in memory for the shared files, and only for this process. Their folder is a link there. False where
// nobody may mount one.
inline bool smallRoot( char const * size = "size=1m" ) {
   Vek::String const folder = std::filesystem::temp_directory_path();
   Mem::rootIs( folder + "/link" );
   return unshare( CLONE_NEWNS ) == 0 && mount( nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr ) == 0
      && mount( "none", folder.c_str(), "tmpfs", 0, size ) == 0
      && symlink( folder.c_str(), Mem::root().c_str() ) == 0;
}
