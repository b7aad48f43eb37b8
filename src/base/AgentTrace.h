#pragma once
// The trace of whatever has none of its own, under the agent's name.

#include "vek/Trace.h"

namespace KoraCounters {
inline Vek::Trace agentTrace( "KoraCounters" );
} // namespace KoraCounters
