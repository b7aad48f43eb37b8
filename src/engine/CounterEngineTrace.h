#pragma once

#include "vek/Trace.h"

namespace KoraCounters {
inline Vek::Trace engineTrace( "CounterEngineSm" );
} // namespace KoraCounters
