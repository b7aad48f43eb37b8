#pragma once
// The state database: entities by path, through which the agents of a switch tell each other what they want and
// what is. The host holds it, so that its contents outlive every agent.
//
// What users rely on:
//  - "/a/b" and "a/b" are one path.
//  - An entity stays the same object. Who comes first gets it empty, the others find it.
//  - An entity at P/x is entry x of the Vek::Dir at P, if there is one, and its name is x.
//  - An agent looks up mounted(), and never asks whether something is there.

#include "vek/Dir.h"

#include <functional>
#include <set>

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

   // An entity of the agent's own beside them.
   void localIs( Vek::String const & path ) { locals_.insert( path ); }

   void doClose( bool, Vek::String const &, F64 );

   std::vector<Mount> const & mounts() const { return mounts_; }

   bool has( Vek::String const & path, bool writes ) const; // whether the agent has asked for it, also to write there

 private:
   Vek::Ptr<EntityManager> const entityManager_;
   std::vector<Mount> mounts_;
   std::set<Vek::String> locals_;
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

   // What an agent has mounted there. Where an entity of another type stands, it gets an empty one of its own, which
   // nobody else sees: it costs the agent what it would have read there, and nothing more.
   template<class T>
   Vek::Ptr<T> mounted( Vek::String const & path ) {
      using Its = std::remove_const_t<T>;
      Vek::Ptr<Vek::Entity> entity = entityIs( path, Vek::type<Its>() );
      if( lookedUp )
         lookedUp( path, !std::is_const_v<T>, entity );
      Vek::Ptr<Its> const its = entity.cast<Its>();
      return its ? its : another( path, Vek::type<Its>() ).template cast<Its>();
   }

   // For simulations: is told what an agent looks up, and whether it may write there, and may show it something else.
   std::function<void( Vek::String const & path, bool writes, Vek::Ptr<Vek::Entity> & entity )> lookedUp;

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
   static Vek::Ptr<Vek::Entity> another( Vek::String const & path, Vek::Type const & type );

   std::map<Vek::String, Vek::Ptr<Vek::Entity>> entities_; // those outside of any Vek::Dir
   mutable Vek::Ptr<Vek::Entity> companion_;
};

} // namespace Keldo
