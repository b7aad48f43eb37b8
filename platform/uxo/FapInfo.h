#pragma once
// The FAPs whose counters are polled, and which generation of their card they belong to. One that leaves and comes back
// as it was has gone on counting meanwhile.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Uxo::Counters {

struct FapInfo { // the default means: no such FAP
   U32 fapId = 0;
   F64 cardGenIdTime = 0;
   U32 resets = 0; // of the chip itself, while it was watched

   VEK_VALUE( FapInfo, fapId, cardGenIdTime, resets );
};

struct FapInfoDir : Vek::Entity {
   VEK_KEYED( U32, FapInfo, fapId, fapInfo );
};

} // namespace Uxo::Counters
