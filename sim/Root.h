#pragma once
// A folder of its own for the shared files and DMA memory of one simulated switch, as long as this object lives.
// What a process left that died is removed by the next one.

#include "vek/Types.h"

#include <filesystem>
#include <map>

namespace Sim {

class Root {
 public:
   Root();
   ~Root();

   Root( Root const & ) = delete;

   // What the files hold now, and back to that: how a process leaves them that has no chance to tidy up. Without the
   // large ones, which nobody tidies up: counter arrays and DMA memory.
   struct File {
      U64 size = 0;
      std::map<U64, Vek::String> parts; // that were ever written, by their first byte
   };
   using Files = std::map<std::filesystem::path, File>;
   Files files() const;
   void filesAre( Files const & files ) const;

 private:
   Vek::String const former_;
   Vek::String folder_;
};

} // namespace Sim
