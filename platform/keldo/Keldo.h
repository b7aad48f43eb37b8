#pragma once
// The state database: entities by path, through which the agents of a switch tell each other what they want and
// what is. The host holds it, so that its contents outlive every agent.
//
// What users rely on:
//  - "/a/b" and "a/b" are one path.
//  - An entity stays the same object. Who comes first gets it empty, the others find it.
//  - An entity at P/x is entry x of the Vek::Dir at P, if there is one, and its name is x.

#include "vek/Dir.h"

namespace AgentBase {
class CAgent;
}

namespace Keldo {

class EntityManager;

enum MountStatus : U32 { mountPending_, mountSuccess_, mountFailed_ };

struct Mount {
   Vek::String path;
   Vek::Type type;
   Vek::String mode; // r read, w write; i with what is below, c create

   bool operator==( Mount const & ) const = default;
};

// What one agent wants to see before it begins. All of it is there, whatever the mode, when the status leaves
// `mountPending_`; that happens once, on a pass of the loop after doClose().
class MountGroup : public Vek::Entity {
 public:
   explicit MountGroup( Vek::Ptr<EntityManager> const & entityManager ) : entityManager_( entityManager ) {}

   VEK_ATTR( MountStatus, status );

   void doMount( Mount const & mount ) { mounts_.push_back( mount ); }

   void doClose( bool, Vek::String const &, F64 );

   std::vector<Mount> const & mounts() const { return mounts_; }

 private:
   Vek::Ptr<EntityManager> const entityManager_;
   std::vector<Mount> mounts_;
};

class EntityManager : public Vek::Entity {
 public:
   using Entity::Entity;

   // How mount groups end; a host sets another status to see an agent fail.
   VEK_ATTR( MountStatus, mountStatus, mountSuccess_ );

   Vek::Ptr<Vek::Entity> getEntity( Vek::String const & path ) const; // null when absent

   template<class T>
   Vek::Ptr<T> getEntity( Vek::String const & path ) const { // null also for another type
      return getEntity( path ).cast<T>();
   }

   // The entity at that path, whatever its type; a new one where there is none.
   Vek::Ptr<Vek::Entity> entityIs( Vek::String const & path, Vek::Type const & type );

   template<class T>
   Vek::Ptr<T> entityIs( Vek::String const & path ) {
      return entityIs( path, Vek::type<T>() ).template cast<T>();
   }

   // The object that goes with this database, made when first asked for: the manager of its shared-memory tables.
   template<class T>
   Vek::Ptr<T> companion() const {
      if( !companion_ )
         companion_ = Vek::make<T>();
      return companion_.cast<T>();
   }

   Vek::Ptr<MountGroup> getMountGroup( AgentBase::CAgent * agent ); // the agent's one group

 private:
   std::map<Vek::String, Vek::Ptr<Vek::Entity>> entities_; // those outside of any Vek::Dir
   mutable Vek::Ptr<Vek::Entity> companion_;
};

} // namespace Keldo
