/*
 * Holds pointers to the ingress and egress queue counters, each in a current and a snapshot form,
 * and defines a value that names a queue pair by chip, core and number.
 */
#pragma once
// All queue counters as one process has them mounted. Null: not found.

#include "features/CounterTables.h"
#include "koracounters/QueueCounters.h"

namespace KoraCounters {

struct QueueCountersTables : Vek::Entity {
   using Vek::Entity::Entity;

   // Looked up by FAP, so the memory of one chip can be absent while that of another is there.
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, ingressCurrentMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, ingressSnapshotMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, egressCurrentMem );
   VEK_HASH( Hardware::Kora::FapId, Vek::Ptr<QueueCountersMem>, egressSnapshotMem );
   // From here on there is a single pointer for each table, not one for each FAP as above.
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
   // 0 is a number like the others, not a mark for none; KoraTm::PortTmMap uses 1024 for that.
   U16 qPair = 0;

   VEK_VALUE( FapCoreAndQpair, fapId, coreId, qPair );
};

} // namespace KoraCounters
