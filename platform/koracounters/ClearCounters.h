#pragma once
// Clearing counters: the agent's one request and when what was last cleared.

#include "vek/Entity.h"

namespace KoraCounters {

// Set to a name ("all", or an interface) and at once back to nothing. Whoever clears does so inside the first write.
struct ClearCountersRequest : Vek::Entity {
   VEK_ATTR( Vek::String, request );
};

struct ClearCountersStatus : Vek::Entity { // survives a restart of the agent
   VEK_COLL( Vek::String, F64, timestampLastClear );
};

} // namespace KoraCounters
