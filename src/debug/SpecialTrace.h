#pragma once

#include "vek/Trace.h"

namespace KoraCounters {
inline Vek::Trace specialTrace( "CounterDebugSpecialSm" );
} // namespace KoraCounters
