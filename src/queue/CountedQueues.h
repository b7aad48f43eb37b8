#pragma once
// What the queues of an Ethernet interface have counted since it came, on all chips and whatever has been cleared since:
// 0 to 7 unicast, 8 to 15 multicast. Classes that share a counter have their sum at the lower one, where new records go.

#include "intf/IntfQueueCountersAccessor.h"
#include "queue/CounterEngineAccessor.h"

namespace KoraCounters {

// On the way in, each chip has queues for every interface. Only what they have dropped is told: the rest goes out.
IntfQueueStats droppedOnTheWayIn( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );
IntfQueueStats countedOnTheWayOut( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );

U64 droppedPackets( IntfQueueStats const & queues );

// Of the chip that the interface is on: which of its counters count queues on the way out. Unknown: it is on none yet.
Hardware::Kora::FapRevision fapRevisionOf( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );

} // namespace KoraCounters
