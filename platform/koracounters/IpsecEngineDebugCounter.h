#pragma once
// Packets that went through the FAPs' IPsec engines.

#include "plinx/Table.h"

namespace KoraLibCounters {

struct IpsecEngineCounter {
   U32 fapId = 0;
   U64 count = 0;

   VEK_VALUE( IpsecEngineCounter, fapId, count );
};

struct IpsecEngineDebugCounter : Vek::Entity {
   PLINX_MAP( U32, IpsecEngineCounter, ipsecEngineCounter );
};

} // namespace KoraLibCounters
