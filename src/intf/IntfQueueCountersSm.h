#pragma once
// Publishes what the queues of each Ethernet interface count. An interface's entry begins with what they have counted
// since it came; the queue-counter feature adds all that follows. This machine makes rates of it: what the polls of the
// chips have told, by the time that lies between them. They go on from those of a former agent.

#include "queue/CountedQueues.h"
#include "vek/Loop.h"

namespace KoraCounters {

class IntfQueueCountersSm : public Vek::Entity {
 public:
   using PollStatus = Hardware::Kora::CounterEnginePollStatus;

   static constexpr Vek::Seconds periodPoll = 5;

   IntfQueueCountersSm( Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const & intfStatusDir,
      Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCountersAccessor,
      Vek::Ptr<CounterEngineAccessor const> const & counterAccessor,
      Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const & intfConfigDir,
      Vek::Ptr<Interface::GlobalIntfConfig const> const & globalIntfConfig,
      Vek::Ptr<PollStatus const> const & counterEnginePollStatus );

 private:
   void handleIntf( Nelto::IntfId const & intfId );
   void setCurrentIntfQueueCounter( Nelto::IntfId const & intfId );
   void handleTimer();

   Vek::Ptr<IntfQueueCountersAccessor> const intfQueueCountersAccessor_;
   Vek::Ptr<CounterEngineAccessor const> const counterAccessor_;
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const intfConfigDir_;
   Vek::Ptr<Interface::GlobalIntfConfig const> const globalIntfConfig_;
   Vek::Ptr<PollStatus const> const counterEnginePollStatus_;
   WaitingIntfs waiting_;
   Vek::Watch<Interface::AllEthPhyIntfStatusDir const> const intfStatusDir_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
