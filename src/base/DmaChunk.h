#pragma once
// Memory that the chips can write.

#include "vek/Types.h"

namespace KoraCounters {

// The physical address of a chunk of it. A chunk of that name that an earlier run left with another size is given up
// for it. Without memory the agent can't work, and stops.
U32 allocateDma( Vek::String const & name, U32 size, char const * sourceFile );

} // namespace KoraCounters
