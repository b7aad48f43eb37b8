#pragma once
// The FAPs whose counters are polled, and which generation of their card they belong to. One that leaves and comes back
// as it was has gone on counting meanwhile.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Uxo::Counters {

struct FapInfo { // the default means: no such FAP
   U32 fapId = 0;
   F64 cardGenIdTime = 0;
   U64 genId = 0; // of the chip itself: another number once it has been reset

   VEK_VALUE( FapInfo, fapId, cardGenIdTime, genId );
};

struct FapInfoDir : Vek::Entity {
   VEK_KEYED( U32, FapInfo, fapId, fapInfo );
};

} // namespace Uxo::Counters
