#pragma once
// A folder of its own for the shared files and DMA memory of one simulated switch, as long as this object lives.
// What a process left that died is removed by the next one.

#include "vek/Types.h"

namespace Sim {

class Root {
 public:
   Root();
   ~Root();

   Root( Root const & ) = delete;

 private:
   Vek::String const former_;
   Vek::String folder_;
};

} // namespace Sim
