#pragma once
// What every agent derives from, and how a host brings one to life:
//
//    Vek::Ptr<AgentBase::CAgent> const agent = KoraCounters::agentFactory( "KoraCounters" );
//    AgentBase::start( agent, state, cellPath );
//    Vek::activityManager().run();
//
// start() ends after doInit(). The agent's mounts complete on a later pass of the loop, and with them comes
// doMountsComplete(), once. An agent dropped before that is never called again.

#include "agent/FlushEntityLog.h"
#include "keldo/Keldo.h"
#include "plinx/Mount.h"

namespace AgentBase {

class CAgent : public Vek::Entity {
 public:
   explicit CAgent( Vek::String const & name ) : Entity( name ) {}

   // Set by the host before doInit().
   VEK_ATTR( Vek::Ptr<Keldo::EntityManager>, entityManager );
   VEK_ATTR( Vek::String, agentKeldoName );
   VEK_ATTR( Vek::String, cellPath ); // with what is this cell's own, in front of the path as it stands
   VEK_ATTR( Vek::Ptr<VekSharedMem::EntityManager>, shmemEm );
   VEK_ATTR( Vek::Ptr<Agent::FlushEntityLogConfig>, flushEntityLogConfig );

   VEK_ATTR( bool, localEntitiesCreated ); // set by the agent after the last one

   virtual void doInit() {}

   virtual void doMountsComplete( Keldo::MountStatus, Vek::Ptr<Keldo::EntityManager> const & ) {}

   // An entity that no other agent writes. It stands among the mounted ones and goes by its path.
   Vek::Ptr<Vek::Entity> createLocalEntity(
      [[maybe_unused]] Vek::String const & name, Vek::Type const & type, Vek::String const & path ) {
      entityManager()->getMountGroup( this )->localIs( path );
      return entityManager()->entityIs( path, type );
   }

 private:
   friend class Keldo::EntityManager;

   void handleMountStatus() { doMountsComplete( mountGroup_->status(), entityManager() ); }

   Vek::Watch<Keldo::MountGroup> mountGroup_{ this,
      { { Keldo::MountGroup::statusAttr, &CAgent::handleMountStatus } } };
};

inline void start(
   Vek::Ptr<CAgent> const & agent, Vek::Ptr<Keldo::EntityManager> const & state, Vek::String const & cellPath = "" ) {
   agent->entityManagerIs( state );
   agent->agentKeldoNameIs( agent->name() );
   agent->cellPathIs( cellPath );
   agent->shmemEmIs( VekSharedMem::getEntityManager( state ) );
   agent->flushEntityLogConfigIs( Vek::make<Agent::FlushEntityLogConfig>() );
   agent->doInit();
}

} // namespace AgentBase
