#pragma once
// What operators are told of interfaces.

#include "vek/Trace.h"

namespace KoraCounters {

extern Vek::LogHandle const pfcUnconfiguredPriority; // priority, interface, pause frames
extern Vek::LogHandle const mibMisprogrammed;        // interface

} // namespace KoraCounters
