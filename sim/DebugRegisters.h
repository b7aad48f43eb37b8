#pragma once
// The debug registers of a simulated chip by the names that everybody uses: "Ddp0DdpMlmCounters".

#include "sim/Switch.h"

namespace Sim {

// Where a register is. Known once an agent has started.
Chip::Place debugRegister( Switch const & sw, FapId fap, Vek::String const & name );

} // namespace Sim
