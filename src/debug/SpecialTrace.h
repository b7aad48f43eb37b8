#pragma once
// The trace that all machines of the special counters share.

#include "vek/Trace.h"

namespace KoraCounters {
inline Vek::Trace specialTrace( "CounterDebugSpecialSm" );
} // namespace KoraCounters
