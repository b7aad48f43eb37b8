#pragma once
// What the queues of an Ethernet interface have counted since it came, on all chips and whatever has been cleared since:
// 0 to 7 unicast, 8 to 15 multicast. Classes that share a counter have their sum at the lower one, where new records go.

#include "queue/CounterEngineAccessor.h"
#include "queue/IntfQueueCountersAccessor.h"

#include <functional>
#include <set>

namespace KoraCounters {

// On the way in, each chip has queues for every interface. Only what they have dropped is told: the rest goes out.
IntfQueueStats droppedOnTheWayIn( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );
IntfQueueStats countedOnTheWayOut( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );

U64 droppedPackets( IntfQueueStats const & queues );

// Interfaces whose counts can't be told yet, since nobody has mapped ports and queues. Once that is done, and what
// cards have left is forgotten, each is handled.
class WaitingIntfs {
 public:
   using Status = Hardware::Kora::Status;

   WaitingIntfs( Vek::Ptr<Status const> const & status, std::function<void( Nelto::IntfId const & )> handler );

   bool wait( Nelto::IntfId const & intfId ); // false: its counts can be told

 private:
   void handlePortMapVersion();

   std::function<void( Nelto::IntfId const & )> const handler_;
   std::set<Nelto::IntfId> intfs_;
   Vek::Watch<Status const> const status_;
};

// Of the chip that the interface is on: which of its counters count queues on the way out. Unknown: it is on none yet.
Hardware::Kora::FapRevision fapRevisionOf( CounterEngineAccessor const & counters, Nelto::IntfId const & intfId );

} // namespace KoraCounters
