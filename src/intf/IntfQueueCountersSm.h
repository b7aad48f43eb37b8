#pragma once
// Publishes what the queues of each Ethernet interface count. An interface's entry begins with what they have counted
// since it came; the queue-counter feature adds all that follows. This machine makes rates of it. They go on from those of
// a former agent.

#include "queue/CountedQueues.h"
#include "uxo/RateClock.h"
#include "vek/Loop.h"

namespace KoraCounters {

class IntfQueueCountersSm : public Vek::Entity {
 public:
   static constexpr Vek::Seconds periodPoll = 5;

   IntfQueueCountersSm( Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const & intfStatusDir,
      Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCountersAccessor,
      Vek::Ptr<CounterEngineAccessor const> const & counterAccessor,
      Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const & intfConfigDir,
      Vek::Ptr<Interface::GlobalIntfConfig const> const & globalIntfConfig,
      Vek::Ptr<Keldo::EntityManager const> const & entityManager );

 private:
   void handleIntf( Nelto::IntfId const & intfId );
   void setCurrentIntfQueueCounter( Nelto::IntfId const & intfId );
   void updateRates();
   void handleTimer();

   Vek::Ptr<IntfQueueCountersAccessor> const intfQueueCountersAccessor_;
   Vek::Ptr<CounterEngineAccessor const> const counterAccessor_;
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const intfConfigDir_;
   Vek::Ptr<Interface::GlobalIntfConfig const> const globalIntfConfig_;
   Uxo::FlexCounter::RateClock const rateClock_;
   WaitingIntfs waiting_;
   Vek::Watch<Interface::AllEthPhyIntfStatusDir const> const intfStatusDir_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
