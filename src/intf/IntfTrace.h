#pragma once
// The interface counters' traces. What goes with every register and poll is written to a fast trace of their own.

#include "flitlogger/Flitlogger.h"
#include "vek/Trace.h"

namespace KoraCounters {

inline Vek::Trace intfTrace( "CounterInterfaceSm" );
inline Flitlogger::Handle intfFlitlog = nullptr; // until intfCtrFlInit()

void intfCtrFlInit();

} // namespace KoraCounters
