#pragma once

#include "vek/Trace.h"

namespace KoraCounters {
inline Vek::Trace agentTrace( "KoraCounters" );
} // namespace KoraCounters
