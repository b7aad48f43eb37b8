#pragma once
// The counters of queues. Each has four 64-bit counts in a row in one array a FAP; the tables tell where.

#include "features/CounterTables.h"
#include "kora/CrpsCounters.h"
#include "kora/Ids.h"
#include "koracounters/QueueCounterArray.h"
#include "nelto/IntfId.h"

namespace KoraCounters {

struct QueueCountersMem : Vek::Entity {
   QueueCounter queueCounter( U32 index ) const { return queueCounter_[ index ]; }
   void queueCounterIs( U32 index, QueueCounter value ) { queueCounter_.is( index, value ); }
   void queueCounterInc( U32 index, QueueCounter delta ) { queueCounter_.inc( index, delta ); }

   QueueCounterArray & queueCounter() { return queueCounter_; }

 private:
   QueueCounterArray queueCounter_{ "queueCounter" };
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

// All of them as one process has them mounted. Null: not found.
struct QueueCountersTables : Vek::Entity {
   using Vek::Entity::Entity;

   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, ingressCurrentMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, ingressSnapshotMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, egressCurrentMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, egressSnapshotMem );
   VEK_ATTR( Vek::Ptr<IngressVoqCountersTable>, ingressVoqCountersCurrentTable );
   VEK_ATTR( Vek::Ptr<IngressVoqCountersTable>, ingressVoqCountersSnapshotTable );
   VEK_ATTR( Vek::Ptr<EgressQueueCountersTable>, egressQueueCountersCurrentTable );
   VEK_ATTR( Vek::Ptr<EgressQueueCountersTable>, egressQueueCountersSnapshotTable );
   VEK_ATTR( Vek::Ptr<Plinx::Lag::IngressVoqCountersTable>, ingressLagVoqCountersCurrentTable );
   VEK_ATTR( Vek::Ptr<Plinx::Lag::IngressVoqCountersTable>, ingressLagVoqCountersSnapshotTable );
   VEK_ATTR( Vek::Ptr<Plinx::Lag::EgressQueueCountersTable>, egressLagQueueCountersCurrentTable );
   VEK_ATTR( Vek::Ptr<Plinx::Lag::EgressQueueCountersTable>, egressLagQueueCountersSnapshotTable );
};

struct FapCoreAndQpair {
   Hardware::Kora::FapId fapId;
   Hardware::Kora::LocalCoreId coreId;
   U16 qPair = 0;

   VEK_VALUE( FapCoreAndQpair, fapId, coreId, qPair );
};

} // namespace KoraCounters
