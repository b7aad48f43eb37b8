#pragma once
// The FAPs whose counters are polled, and which generation of their card they belong to.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Uxo::Counters {

struct FapInfo { // the default means: no such FAP
   U32 fapId = 0;
   F64 cardGenIdTime = 0;

   VEK_VALUE( FapInfo, fapId, cardGenIdTime );
};

struct FapInfoDir : Vek::Entity {
   VEK_KEYED( U32, FapInfo, fapId, fapInfo );
};

} // namespace Uxo::Counters
