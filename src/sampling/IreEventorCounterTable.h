#pragma once
// Packets that each chip's ingress receive editor sent for sampling, as other agents read them.

#include "kora/Ids.h"
#include "plinx/Table.h"

namespace KoraCounters {

struct IreEventorCounterKey {
   Hardware::Kora::FapId fapId;

   VEK_VALUE( IreEventorCounterKey, fapId );
};

struct IreEventorCounter {
   IreEventorCounterKey key;
   U64 packetCount = 0;

   VEK_VALUE( IreEventorCounter, key, packetCount );
};

struct IreEventorCounterTable : Vek::Entity {
   PLINX_MAP( IreEventorCounterKey, IreEventorCounter, ireEventorCounter );
};

} // namespace KoraCounters
