#pragma once
// The debug counters' descriptors, one directory a chip revision. Emptied and filled anew at every start.

#include "kora/Revision.h"
#include "uxo/CounterDescriptors.h"

namespace KoraCounters {

struct FapDescriptor : Vek::Entity {
   VEK_COLL( Vek::String, U32, blockNameToAddr );
   VEK_MADE_ONE( Uxo::Counters::CounterDescriptorDir, descDir );
};

struct FapDescriptorDir : Vek::Entity {
   VEK_MADE( Hardware::Kora::FapRevision, FapDescriptor, desc );
};

} // namespace KoraCounters
