#pragma once
// Grouping of a feature's counters.

#include "flexcounters/FlexCounters.h"
#include "vek/Entity.h"

namespace KoraCounters {

struct GroupSizeInfo : Vek::Entity {
   VEK_COLL( FlexCounters::FeatureId, U32, groupSize ); // absent: 1
};

struct GroupFeatureStatus : Vek::Entity {};

} // namespace KoraCounters
