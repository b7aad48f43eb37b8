#pragma once
// An empty folder for all shared files, as long as this object lives.

#include "plinx/Mem.h"

#include <cstdlib>
#include <filesystem>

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
