#pragma once
// Everything stateful is an entity: a class with typed attributes that others watch. One line declares an
// attribute and gives its accessors, all of one scheme:
//
//    class Status : public Vek::Entity {
//       VEK_ATTR( bool, portMapValid );                     // portMapValid(), portMapValidIs( v )
//       VEK_ATTR( U32, portMapVersionNumber );              //   … and portMapVersionNumberInc( 1 )
//       VEK_COLL( FapId, FapRevision, fapRevision );        // fapRevision( id ), fapRevisionIs( id, v ), …Del, …Has
//    };
//
// and a Watch ties an entity to the reactions of its owner, as a table:
//
//    koraStatus_( status, this, { { Status::fapRevisionAttr, &ValidFapSm::handleFapRevision },
//                                 { Status::portMapVersionNumberAttr, &ValidFapSm::handlePortMapVersion } } )
//
// What users rely on:
//  - A change runs every reaction before the setter returns; reactions nest. They run in the order in which the
//    watches began, rows of one watch in table order. A reaction sees the state after the change.
//  - An equal value, or the same object, is not stored and tells nobody. NaN equals nothing.
//  - Keyed shapes tell the key that was added, changed or removed. Emptying a collection of plain values tells
//    once, without a key: handlers that take a key do not run. Sets, references and made members go key by key.
//  - A reaction may end or re-point any watch, add watches, and drop the last other reference to its owner or to
//    the watched entity: both live until it returns. Who begins to watch meanwhile is not told of this change.
//  - An owner in destruction, held only by its own running reactions, or taken down by who made it, hears nothing
//    more.
//  - Walks go on after any change, with the next greater key.
//  - An exception passes through the setter to its caller; later watchers are not told.

#include "vek/Ptr.h"
#include "vek/Reaction.h"
#include "vek/Written.h"

#include <any>
#include <initializer_list>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace Vek {

class Entity {
 public:
   explicit Entity( String name = "" ) : name_( std::move( name ) ) {}

   virtual ~Entity() = default;

   Entity( Entity const & ) = delete;
   Entity & operator=( Entity const & ) = delete;

   String const & name() const { return name_; }

   // Who made this entity under a name of its own; null once replaced or removed there.
   Entity * parent() const { return parent_; }

   void parentIs( Entity * parent ) { parent_ = parent; }

   // For whoever files entities of any class under their names: it gets its name even if its class takes none.
   template<class T>
   static Ptr<T> makeNamed( String const & name ) {
      if constexpr( std::is_constructible_v<T, String const &> )
         return make<T>( name );
      else {
         Ptr<T> const made = make<T>();
         made->name_ = name;
         return made;
      }
   }

   // The one object of that name in this process, made when first asked for.
   template<class T>
   static Ptr<T> singleton( String const & name ) {
      Ptr<Entity> & slot = singletonSlot( name );
      if( !slot )
         slot = makeNamed<T>( name );
      return slot.cast<T>();
   }

   // For setters that make their object: it remembers what it was made from.
   template<class... Args>
   void madeFromIs( Args const &... args ) {
      madeFrom_ = Remembered<Args...>( args... );
   }

   template<class... Args>
   bool isMadeFrom( Args const &... args ) const {
      auto const * const its = std::any_cast<Remembered<Args...>>( &madeFrom_ );
      return its && *its == Remembered<Args...>( args... );
   }

   // Runs a reaction, unless its owner hears nothing more. The hook itself may go meanwhile.
   static void react( Hook const & hook, void const * key = nullptr ) {
      if( hook.ownerEntity && !hook.ownerEntity->hears() )
         return;
      Running const owner( hook.ownerEntity );
      hook.run( hook, key );
   }

   // It stands in the state database, and so does all that it makes.
   void publishedIs( bool published ) { published_ = published; }

   bool published() const { return published_; }

   // Off: its reactions run no more, whoever still holds it.
   void hasNotificationActiveIs( bool active ) { hasNotificationActive_ = active; }

   bool heldOnce() const { return references_ == 1; }

   void referenceAdded() const { ++references_; }

   void referenceDropped() const {
      if( --references_ == 0 && !running_ )
         settle();
   }

 protected:
   // For the attribute shapes: tells all who watch.
   template<class Key>
   void tell( Attr<Key> attribute ) const {
      if( published_ )
         written();
      if( !hooks_.empty() )
         tellHooks( attribute.id, nullptr );
   }

   template<class Key>
   void tell( Attr<Key> attribute, std::type_identity_t<Key> const & key ) const {
      if( published_ )
         written();
      if( hooks_.empty() )
         return;
      Key const its = key; // the caller's may go with what the reactions change
      tellHooks( attribute.id, &its );
   }

 private:
   template<class T>
   friend class Watch;

   // Texts by content, numbers whatever their width.
   template<class... Args>
   using Remembered = std::tuple<std::conditional_t<std::is_convertible_v<Args const &, char const *>, String,
      std::conditional_t<std::is_integral_v<Args>, U64, std::decay_t<Args>>>...>;

   // Keeps an entity and the places of its hooks while one of its reactions, or one to its changes, runs.
   class Running {
    public:
      explicit Running( Entity const * entity ) : entity_( entity ) {
         if( entity_ )
            ++entity_->running_;
      }

      ~Running() {
         if( entity_ && --entity_->running_ == 0 && ( !entity_->references_ || entity_->hooksEnded_ ) )
            entity_->settle();
      }

      Running( Running const & ) = delete;

    private:
      Entity const * const entity_;
   };

   static constexpr U32 dying = 0x8000'0000;

   static Ptr<Entity> & singletonSlot( String const & name );

   bool hears() const { return hasNotificationActive_ && references_ && references_ < dying; }

   void hooksAdded( std::vector<Hook> const & hooks ) const;
   void hooksEnded( void const * watch ) const;
   void tellHooks( U64 attribute, void const * key ) const;
   void runNow( void const * watch ) const;
   template<class Wanted>
   void runHooks( void const * key, Wanted const & wanted ) const;
   void settle() const;

   mutable U32 references_ = 1;
   mutable U32 running_ = 0;
   mutable std::vector<Hook> hooks_; // in the order in which their watches began
   mutable bool hooksEnded_ = false; // some wait to be taken out
   bool published_ = false;
   bool hasNotificationActive_ = true;
   Entity * parent_ = nullptr;
   String name_;
   std::any madeFrom_;
};

// A reference to an entity that is being watched, together with its owner's reactions. A null entity is allowed.
template<class T>
class Watch : public Ptr<T> {
 public:
   template<class Owner>
   using Rows = std::initializer_list<Reaction<Owner, T>>;

   template<class Owner>
   Watch( Ptr<T> const & entity, Owner * owner, Rows<std::type_identity_t<Owner>> rows ) : Watch( owner, rows ) {
      notifierIs( entity );
   }

   template<class Owner>
   Watch( Owner * owner, Rows<std::type_identity_t<Owner>> rows ) : rows_( rows.begin(), rows.end() ) {
      for( Hook & row : rows_ ) {
         row.ownerIs( owner );
         row.watch = this;
      }
   }

   ~Watch() {
      if( *this )
         ( *this )->hooksEnded( this );
   }

   Watch( Watch const & ) = delete;
   Watch & operator=( Watch const & ) = delete;

   // Re-points the watch; the same entity changes nothing, null ends it.
   void notifierIs( Ptr<T> const & entity ) {
      if( entity == *this )
         return;
      Ptr<T> const kept = entity; // a `now` reaction may destroy this watch
      Ptr<T> const old = std::exchange( static_cast<Ptr<T> &>( *this ), kept );
      if( old )
         old->hooksEnded( this );
      if( !kept )
         return;
      kept->hooksAdded( rows_ );
      kept->runNow( this );
   }

 private:
   std::vector<Hook> rows_;
};

} // namespace Vek

#include "vek/Attributes.h"
