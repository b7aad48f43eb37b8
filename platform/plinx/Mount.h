#pragma once
// Puts the tables of an entity into files below the shared-memory root, where other processes read them.
//
// What users rely on:
//  - All mounts over one state database see the same object at a path. One mounted for reading becomes writable
//    when a writer mounts it; what its file holds stays.
//  - A reader may come before its writer: the table is empty and fills later.
//  - An unmounted table stays usable while anyone holds it, and mounting the path again attaches the same object.

#include "keldo/Keldo.h"
#include "plinx/Catalogue.h"
#include "plinx/Table.h"
#include "vek/Dir.h"
#include "vek/Loop.h"

#include <memory>

namespace VekPlinx {

enum VekPlinxType : U32 {
   writer = 0,
   notified = 1, // a reader that is told of each changed key
   reader = 2,
};

struct CollectionInfo {
   Vek::String name;
   U32 entries = 0; // a first capacity
};

class MountInfo {
 public:
   explicit MountInfo( VekPlinxType type ) : type_( type ) {}

   void collectionInfoIs( CollectionInfo const & info ) { entries_[ info.name ] = info.entries; }

   VekPlinxType type() const { return type_; }

   U32 entries( Vek::String const & collection ) const {
      auto const it = entries_.find( collection );
      return it == entries_.end() ? 0 : it->second;
   }

   std::map<Vek::String, U32> const & entries() const { return entries_; }

 private:
   VekPlinxType type_;
   std::map<Vek::String, U32> entries_;
};

} // namespace VekPlinx

namespace VekSharedMem {

using VekPlinx::MountInfo;

class EntityManager : public Vek::Entity {
 public:
   void doMount( Vek::String const & path, Vek::Type const & type, MountInfo const & info );
   void doUnmount( Vek::String const & path );

   // Tables that nobody holds any more are forgotten, mounted or not: a process has ended that shared this manager with
   // others. Whoever mounts them next opens their files.
   void holdersEnded();

   Vek::Ptr<Vek::Entity> getEntity( Vek::String const & path ) const; // null when not mounted

   template<class T>
   Vek::Ptr<T> getEntity( Vek::String const & path ) const { // null for another type
      return getEntity( path ).cast<T>();
   }

 private:
   struct Table {
      Vek::Ptr<Vek::Entity> entity;
      std::vector<VekPlinx::Collection *> collections;
      VekPlinx::VekPlinxType type;
      bool mounted;

      bool follows() const { return mounted && type == VekPlinx::notified; }
   };

   void handleTimer();

   std::map<Vek::String, std::shared_ptr<Table>> tables_;
   Vek::Timer changes_{ Vek::activityManager().clock(), this, &EntityManager::handleTimer };
};

// The one that belongs to a state database.
Vek::Ptr<EntityManager> getEntityManager( Vek::Ptr<Keldo::EntityManager const> const & entities );

} // namespace VekSharedMem

namespace VekPlinx {

class Mount { // a short-lived view of that manager
 public:
   explicit Mount( Vek::Ptr<Keldo::EntityManager const> const & entities )
      : tables_( VekSharedMem::getEntityManager( entities ) ) {}

   void handleInitialized() {}

   void doMount( Vek::String const & path, Vek::Type const & type, MountInfo const & info ) {
      tables_->doMount( path, type, info );
   }

   void doUnmount( Vek::String const & path ) { tables_->doUnmount( path ); }

   template<class T = Vek::Entity>
   Vek::Ptr<T> getEntity( Vek::String const & path ) const {
      return tables_->getEntity<T>( path );
   }

 private:
   Vek::Ptr<VekSharedMem::EntityManager> const tables_;
};

template<class Table>
Vek::Ptr<Table> mountTable( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path,
   VekPlinxType type, CollectionInfo const & collection = {} ) { // null: something else is there
   MountInfo info( type );
   info.collectionInfoIs( collection );
   Mount tables( entities );
   tables.doMount( path, Vek::type<Table>(), info );
   return tables.getEntity<Table>( path );
}

// What the catalogue lists for others, in the entity's table or array of that name.
template<class Entity>
Vek::Ptr<Entity> mountTable( Vek::Ptr<Keldo::EntityManager const> const & entities, Catalogue::Place const & its,
   VekPlinxType type, U32 entries = 0 ) {
   return mountTable<Entity>( entities, its.folder(), type, { its.name(), entries } );
}

template<class Entity, class K, class R>
Vek::Ptr<Entity> mountTable( Vek::Ptr<Keldo::EntityManager const> const & entities,
   Catalogue::Table<K, R> const & its, VekPlinxType type, U32 entries = 0 ) {
   static_assert(
      requires { Entity::hasTable( Layout<K, R>() ); }, "others read it by another layout" );
   return mountTable<Entity>( entities, static_cast<Catalogue::Place const &>( its ), type, entries );
}

inline void unmountTable( Vek::Ptr<Keldo::EntityManager const> const & entities, Catalogue::Place const & its ) {
   Mount( entities ).doUnmount( its.folder() );
}

} // namespace VekPlinx
