#include "agent/Agent.h"

namespace Keldo {

// Here, since the group is the agent's: the state database knows none of its agents.
Vek::Ptr<MountGroup> EntityManager::getMountGroup( AgentBase::CAgent * agent ) {
   if( !agent->mountGroup_ )
      agent->mountGroup_.notifierIs( Vek::make<MountGroup>( this ) );
   return agent->mountGroup_;
}

} // namespace Keldo
