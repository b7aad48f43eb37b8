#pragma once
// Our part in the switch's flex counters, started when it is made.

#include "uxo/AgentSm.h"

namespace KoraCounters {

class FlexCounterAgentSm final : public Uxo::FlexCounterAgent::AgentSm {
 public:
   FlexCounterAgentSm( Vek::Ptr<Vek::Dir const> const & agentConfigDir,
      Vek::Ptr<Uxo::FlexCounterAgent::StatusDir> const & agentStatusDir,
      Vek::Ptr<Uxo::Counters::FapInfoDir const> const & copInfoDir,
      Vek::Ptr<Uxo::FlexCounter::CounterTableDir> const & counterTableDir,
      Vek::Ptr<Keldo::EntityManager> const & entityManager );

   void handleInitialized() override; // once is enough
};

} // namespace KoraCounters
