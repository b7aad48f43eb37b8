#pragma once
// How long the drain of the counter FIFOs takes, for whoever looks into the agent.

#include "base/StatTracker.h"
#include "kora/Allocation.h"

namespace KoraCounters {

struct CounterEngineStatTrackers : Vek::Entity {
   Vek::Ptr<DurationStatTracker> const fifoProcessTime = Vek::make<DurationStatTracker>(); // of one FIFO
   Vek::Ptr<DurationStatTracker> const fapProcessTime = Vek::make<DurationStatTracker>();  // of one chip

   // What the feature does with the counts of a source, each time a FIFO has some.
   VEK_HASH( Hardware::Kora::SourceAndFapType, Vek::Ptr<DurationStatTracker>, perSourceEntryHandlerStatTracker );
};

} // namespace KoraCounters
