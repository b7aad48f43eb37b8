#pragma once
// A counter source with one of its allocations, which chips of one family count by. What their engines need of it, they
// share.

#include "base/StatTracker.h"
#include "engine/CrpsSums.h"
#include "kora/CrpsCounters.h"

#include <map>

namespace KoraCounters {

struct CounterSource : Vek::Entity {
   CounterSource( Hardware::Kora::SourceAndFapType const & itsKey,
      Hardware::Kora::CrpsSourceAllocationInfoPtr const & itsAllocation )
      : key( itsKey ),
        allocation( itsAllocation ) {}

   Hardware::Kora::SourceAndFapType const key;
   Hardware::Kora::CrpsSourceAllocationInfoPtr const allocation;
   Vek::Ptr<DurationStatTracker> const sourceStatTracker = Vek::make<DurationStatTracker>(); // of the feature's work
   std::map<Hardware::Kora::LocalCoreId, CrpsSums> sums;
};

} // namespace KoraCounters
