#pragma once
// The traces of the counter engine: what it does, and for performance tests when.

#include "flitlogger/Flitlogger.h"
#include "vek/Env.h"
#include "vek/Trace.h"

namespace KoraCounters {

inline Vek::Trace engineTrace( "CounterEngineSm" );

// Where performance tests find what a poll does and when. Null unless the environment asks for it.
inline Flitlogger::Handle perfTestLog() {
   static bool const wanted = Env::performanceTestFltrace();
   return wanted ? Flitlogger::defaultFlitloggerHandle : nullptr;
}

} // namespace KoraCounters
