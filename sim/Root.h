#pragma once
// A folder of its own for the shared files and DMA memory of one simulated switch, as long as this object lives.
// What a process left that died is removed by the next one.

#include "vek/Types.h"

#include <functional>

namespace Sim {

class Root {
 public:
   Root();
   ~Root();

   Root( Root const & ) = delete;

   // Runs it, after which the files are as they were before: how a process leaves them that has no chance to tidy up.
   // Not so the counter arrays and the DMA memory, which nobody tidies up.
   void preserved( std::function<void()> const & body ) const;

 private:
   Vek::String const former_;
   Vek::String folder_;
};

} // namespace Sim
