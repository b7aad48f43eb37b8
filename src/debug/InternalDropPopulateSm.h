#pragma once
// Keeps the system's list of packets that the chips drop inside themselves.

#include "debug/SpecialCounters.h"
#include "uxo/DropMonitors.h"

namespace KoraCounters {

class InternalDropPopulateSm : public Vek::Entity {
 public:
   InternalDropPopulateSm( Vek::Ptr<Uxo::Counters::InternalDrop::InternalDropSm> const & internalDropSm,
      Vek::Ptr<SpecialDebugCounters> const & specialDebugCounters );
};

} // namespace KoraCounters
