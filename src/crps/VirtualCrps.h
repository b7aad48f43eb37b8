#pragma once
// Fitting counter sources into blocks of engines. Nothing here knows which engines a block will get.
//
// Lists are in order of preference: of equally good blocks the first is taken. A block that a list holds several
// times is there several times.

#include "koracounters/SmAllocationInfo.h"

#include <optional>

namespace KoraCounters {

VirtualCrpsList intersection(
   VirtualCrpsList blocks, VirtualCrpsList const & usable );                         // those that are usable at all
VirtualCrpsList difference( VirtualCrpsList blocks, VirtualCrpsList const & taken ); // one less for each one taken

// Large blocks first, the last one as small as will do; then what has become needless goes back. Nothing when even
// all of them hold too little.
std::optional<VirtualCrpsList> allocateCrpsForSize( U32 size, VirtualCrpsList available );

struct SrcVirtualAlloc { // what a source counts, what it needs for that, and what it gets
   using FeatureAttributes = Hardware::Kora::Counters::FeatureAttributes;

   Hardware::Kora::Counters::CrpsSource source;
   std::map<FlexCounters::FeatureId, FeatureAttributes> features; // as each asked for
   FeatureAttributes commonFeatureAttr;                           // serves all of them
   U32 numEntries = 0;
   VirtualCrpsList usableCrpsList;
   VirtualCrpsList virtualCrpsAlloc;
};

using VirtualAllocResult = std::vector<SrcVirtualAlloc>;

// Gives the source its blocks out of the available ones, or leaves both as they are.
bool allocateCrps( SrcVirtualAlloc & source, VirtualCrpsList & available );

// Distributes all blocks anew. The source with the fewest usable ones comes first, or others would take them away.
bool reshuffle( VirtualCrpsList all, VirtualAllocResult & sources );

} // namespace KoraCounters
