#pragma once
// The debug counters' descriptors, one directory a chip revision. Emptied and filled anew at every start.

#include "kora/Status.h"
#include "uxo/CounterDescriptors.h"

namespace KoraCounters {

struct FapDescriptor : Vek::Entity {
   VEK_COLL( Vek::String, U32, blockNameToAddr );
   VEK_MADE_ONE( Uxo::Counters::CounterDescriptorDir, descDir );
};

struct FapDescriptorDir : Vek::Entity {
   VEK_MADE( Hardware::Kora::FapRevision, FapDescriptor, desc );
};

// The descriptors of a FAP's revision; null where there are none.
Vek::Ptr<Uxo::Counters::CounterDescriptorDir const> descDirForFapRevision(
   Vek::Ptr<FapDescriptorDir const> const & descriptorDir, Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Hardware::Kora::FapId fapId );

// The slot of "Register" or "Register.FIELD" in the FAP's counter array. An unknown name has one that reads 0.
U32 shmemIndexForCounter(
   Vek::Ptr<Uxo::Counters::CounterDescriptorDir const> const & descDir, Vek::String const & name );

} // namespace KoraCounters
