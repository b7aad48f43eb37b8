#pragma once
// What every feature state machine is given: the agent makes it once, before the first of them.

#include "flexcounters/FeatureConfig.h"
#include "interface/Interfaces.h"
#include "keldo/Keldo.h"
#include "kora/Status.h"
#include "koracounters/ClearCounters.h"

namespace KoraCounters {

class FlexCounterCommonSmInfo : public Vek::Entity {
 public:
   VEK_ATTR( Vek::Ptr<Vek::Dir>, agentConfigDir );
   VEK_ATTR( Vek::Ptr<Uxo::FlexCounterAgent::StatusDir const>, agentStatusDir );
   VEK_ATTR( Vek::Ptr<Keldo::EntityManager>, entityManager );
   VEK_ATTR( Vek::Ptr<ClearCountersRequest const>, clearCountersRequest );
   VEK_ATTR( Vek::Ptr<Hardware::Kora::Status const>, koraStatus );
   VEK_ATTR( Vek::Ptr<Interface::EthIntfStatusDir const>, ethIntfStatusDir );
};

} // namespace KoraCounters
