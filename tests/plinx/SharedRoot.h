#pragma once
// An empty folder for all shared files, as long as this object lives.

#include "mem/Mem.h"

#include <cstdlib>
#include <filesystem>

class SharedRoot {
 public:
   SharedRoot() {
      Vek::String folder = std::filesystem::temp_directory_path() / "sharedRoot-XXXXXX";
      if( !mkdtemp( folder.data() ) )
         std::abort();
      Mem::rootIs( folder );
   }

   ~SharedRoot() {
      std::filesystem::remove_all( Mem::root() );
      Mem::rootIs( former_ );
   }

   SharedRoot( SharedRoot const & ) = delete;

 private:
   Vek::String const former_ = Mem::root();
};
