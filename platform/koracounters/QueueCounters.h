#pragma once
// The counters of queues. Each has four 64-bit counts in a row in one array a FAP; the tables tell where.

#include "kora/CrpsCounters.h"
#include "kora/Ids.h"
#include "nelto/IntfId.h"
#include "plinx/Table.h"

namespace KoraCounters {

using QueueCounter = U64;

struct QueueCountersMem : Vek::Entity {
   PLINX_ARRAY( QueueCounter, queueCounter );
};

struct IngressVoqKey { // no FAP: one entry serves all of them
   Hardware::Kora::LocalCoreId coreId;
   Nelto::IntfId intfId;
   U8 tc = 0;

   VEK_VALUE( IngressVoqKey, coreId, intfId, tc );
};

struct EgressQueueKey {
   Hardware::Kora::FapId fapId; // or FapId::myFap()
   Hardware::Kora::LocalCoreId coreId;
   Nelto::IntfId intfId;
   U8 tcBitmap = 0; // one bit, or the two of classes that share a counter
   U8 dpBitmap = 0; // one bit, or 0x0f where the traffic manager counts
   Hardware::Kora::CrpsCounters::DestinationClass destType = Hardware::Kora::CrpsCounters::unicast_;

   VEK_VALUE( EgressQueueKey, fapId, coreId, intfId, tcBitmap, dpBitmap, destType );
};

struct IngressVoqCountersMap {
   IngressVoqKey ingressVoqKey;
   U32 index = 0;   // of the first count
   U32 version = 0; // odd while the counts change

   VEK_VALUE( IngressVoqCountersMap, ingressVoqKey, index, version );
};

struct EgressQueueCountersMap {
   EgressQueueKey egressQueueKey;
   U32 index = 0;
   U32 version = 0;

   VEK_VALUE( EgressQueueCountersMap, egressQueueKey, index, version );
};

struct IngressVoqCountersTable : Vek::Entity {
   PLINX_MAP( IngressVoqKey, IngressVoqCountersMap, ingressVoqCountersMap );
};

struct EgressQueueCountersTable : Vek::Entity {
   PLINX_MAP( EgressQueueKey, EgressQueueCountersMap, egressQueueCountersMap );
};

} // namespace KoraCounters
