/*
 * Starts the flex counter agent from its own constructor and makes further calls to
 * handleInitialized() do nothing.
 */
#include "feature/FlexCounterAgentSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "FlexCounterAgentSm" );
}

FlexCounterAgentSm::FlexCounterAgentSm( Vek::Ptr<Vek::Dir const> const & agentConfigDir,
   Vek::Ptr<Uxo::FlexCounterAgent::StatusDir> const & agentStatusDir,
   Vek::Ptr<Uxo::Counters::FapInfoDir const> const & copInfoDir,
   Vek::Ptr<Uxo::FlexCounter::CounterTableDir> const & counterTableDir,
   Vek::Ptr<Keldo::EntityManager> const & entityManager )
   : AgentSm( agentConfigDir, agentStatusDir, copInfoDir, counterTableDir, entityManager ) {
   // While the base was being constructed, a virtual call couldn't reach this override.
   handleInitialized();
}

void FlexCounterAgentSm::handleInitialized() {
   VEK_TRACE( trace, 0, "handleInitialized" );
   if( initialized() )
      return;
   AgentSm::handleInitialized();
   // Set last, so it stands for a start that came to its end.
   initializedIs( true );
}

} // namespace KoraCounters
