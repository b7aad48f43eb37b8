#pragma once
// The shared-memory tables and arrays of all queue counters, mounted together.
//
// Who mounts them again gets the same objects, so the counter accessor sees what the queue-counter feature writes.
// An unmount takes nothing from others who hold them: they keep reading, and the next mount goes on with them.

#include "keldo/Keldo.h"
#include "kora/Status.h"
#include "koracounters/QueueCounters.h"

namespace KoraCounters {

// A writer makes what is not there, with room for all that this chassis counts.
Vek::Ptr<QueueCountersTables> mountQueueCountersTables( Vek::Ptr<Hardware::Kora::Status const> const & status,
   Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode );

// The caller drops his after that.
void unmountQueueCountersTables(
   Vek::Ptr<Hardware::Kora::Status const> const & status, Vek::Ptr<Keldo::EntityManager> const & entityManager );

} // namespace KoraCounters
