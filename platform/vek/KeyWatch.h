#pragma once
// A watch of one keyed collection of plain values, for who needs to hear of every key. Entities tell none when such a
// collection is emptied: this remembers them, and tells its owner each one that went.
//
//    policies_( policyKeyToIdMap, VEK_KEYS( PolicyKeyToIdMap, policyId ), this, &EgressTunnelCounterControlSm::handlePolicy )
//
// A key that is there again by then has told so itself, and isn't told once more.

#include "vek/Entity.h"

#include <memory>
#include <unordered_set>

namespace Vek {

template<class T, class Key>
class KeyWatch : public Watch<T const> {
 public:
   template<class All, class Owner, class Base, class Arg>
   KeyWatch( Ptr<T const> const & entity, Attr<Key> attribute, All const & all,
      bool ( *has )( T const &, Key const & ), Owner * owner, void ( Base::*handler )( Arg ) )
      : Watch<T const>(
         entity, this, { { attribute, &KeyWatch::handleKey }, { attribute, &KeyWatch::handleNotice } } ),
        has_( has ),
        handler_( Reaction<Owner>( attribute, handler ) ) {
      handler_.ownerIs( owner );
      if( entity )
         for( auto const & [ key, value ] : all( *entity ) )
            keys_->insert( key );
   }

 private:
   using Watch<T const>::notifierIs; // it knows the keys of one entity
   using Keys = std::unordered_set<Key>;

   void handleKey( Key const & key ) { key_ = &key; } // the notice follows

   void handleNotice() {
      if( Key const * const key = std::exchange( key_, nullptr ) ) {
         if( has_( *this->get(), *key ) )
            keys_->insert( *key );
         else
            keys_->erase( *key );
         Entity::react( handler_, key );
         return;
      }
      std::weak_ptr<Keys> const watches = keys_; // until a reaction ends that
      for( Key const & key : std::exchange( *keys_, {} ) )
         if( watches.expired() )
            return;
         else if( has_( *this->get(), key ) )
            keys_->insert( key );
         else
            Entity::react( handler_, &key );
   }

   bool ( *const has_ )( T const &, Key const & );
   Hook handler_;
   Key const * key_ = nullptr; // of the notice that is being told
   std::shared_ptr<Keys> const keys_ = std::make_shared<Keys>();
};

} // namespace Vek

// The attribute, and how to find its keys.
#define VEK_KEYS( Class, x )                                                                                         \
   Class::x##Attr, []( Class const & its ) { return its.x(); },                                                      \
      []( Class const & its, auto const & key ) { return its.x##Has( key ); }
