#pragma once
// Gives each Ethernet interface its count of packets that queues have discarded. It begins with what they have counted
// since the interface came; the queue-counter feature adds all that follows.

#include "interface/Interfaces.h"
#include "queue/CountedQueues.h"
#include "queue/IntfDiscardCountersAccessor.h"

namespace KoraCounters {

class IntfDiscardCountersSm : public Vek::Entity {
 public:
   IntfDiscardCountersSm( Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const & intfStatusDir,
      Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
      Vek::Ptr<CounterEngineAccessor const> const & counterAccessor );

 private:
   void handleIntf( Nelto::IntfId const & intfId );
   U64 currentDiscardCounter( Nelto::IntfId const & intfId ) const;

   Vek::Ptr<IntfDiscardCountersAccessor> const intfDiscardCounters_;
   Vek::Ptr<CounterEngineAccessor const> const counterAccessor_;
   WaitingIntfs waiting_;
   Vek::Watch<Interface::AllEthPhyIntfStatusDir const> const intfStatusDir_;
};

} // namespace KoraCounters
