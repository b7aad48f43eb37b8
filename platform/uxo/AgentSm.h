#pragma once
// The agent's part in the switch's flex counters. The subclass starts it once. Counters that come out of the
// hardware's own addresses, as ours do, need no pools and no entries made ahead, so that is all there is to it.

#include "flexcounters/FeatureConfig.h"
#include "keldo/Keldo.h"
#include "uxo/FapInfo.h"

namespace Uxo::FlexCounterAgent {

class AgentSm : public Vek::Entity {
 public:
   AgentSm( Vek::Ptr<Vek::Dir const> const & agentConfigDir, Vek::Ptr<StatusDir> const & agentStatusDir,
      Vek::Ptr<Counters::FapInfoDir const> const & copInfoDir,
      Vek::Ptr<FlexCounter::CounterTableDir> const & counterTableDir,
      Vek::Ptr<Keldo::EntityManager> const & entityManager )
      : agentConfigDir_( agentConfigDir ),
        agentStatusDir_( agentStatusDir ),
        copInfoDir_( copInfoDir ),
        counterTableDir_( counterTableDir ),
        entityManager_( entityManager ) {}

   VEK_ATTR( Vek::Ptr<Vek::Dir const>, agentConfigDir );
   VEK_ATTR( Vek::Ptr<StatusDir>, agentStatusDir );
   VEK_ATTR( Vek::Ptr<Counters::FapInfoDir const>, copInfoDir );
   VEK_ATTR( Vek::Ptr<FlexCounter::CounterTableDir>, counterTableDir );
   VEK_ATTR( Vek::Ptr<Keldo::EntityManager>, entityManager );
   VEK_ATTR( bool, initialized );

   virtual void handleInitialized() {}
};

} // namespace Uxo::FlexCounterAgent
