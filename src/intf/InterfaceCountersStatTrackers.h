#pragma once
// How long the polls of the ports take, for whoever looks into the agent.

#include "base/StatTracker.h"

namespace KoraCounters {

struct InterfaceCountersStatTrackers : Vek::Entity {
   Vek::Ptr<SinceLastStatTracker> const betweenEnqueueBeginStat = Vek::make<SinceLastStatTracker>();
   Vek::Ptr<SinceLastStatTracker> const betweenProcessBeginStat = Vek::make<SinceLastStatTracker>();
   Vek::Ptr<DurationStatTracker> const schanAccelExecTime =
      Vek::make<DurationStatTracker>(); // until the answers are seen
   Vek::Ptr<DurationStatTracker> const doEnqueueCmdsExecTime = Vek::make<DurationStatTracker>();
   Vek::Ptr<DurationStatTracker> const doProcessResultsExecTime = Vek::make<DurationStatTracker>();
};

} // namespace KoraCounters
