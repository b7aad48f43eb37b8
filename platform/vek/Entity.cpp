#include "vek/Entity.h"

namespace Vek {

std::function<void()> afterWrite;

Ptr<Entity> & Entity::singletonSlot( String const & name ) {
   static std::map<String, Ptr<Entity>> singletons;
   return singletons[ name ];
}

void Entity::hooksAdded( std::vector<Hook> const & hooks ) const {
   hooks_.insert( hooks_.end(), hooks.begin(), hooks.end() );
}

void Entity::hooksEnded( void const * watch ) const {
   for( Hook & hook : hooks_ )
      if( hook.watch == watch )
         hook.watch = nullptr;
   hooksEnded_ = true;
   if( !running_ )
      settle();
}

// Reactions may add hooks and end some, but until all are done the others keep their places.
template<class Wanted>
void Entity::runHooks( void const * key, Wanted const & wanted ) const {
   Running const running( this );
   std::size_t const hooks = hooks_.size(); // later ones are not told of this change
   for( std::size_t i = 0; i != hooks; ++i )
      if( Hook const & hook = hooks_[ i ]; wanted( hook ) )
         react( hook, key );
}

void Entity::tellHooks( U64 attribute, void const * key ) const {
   runHooks( key, [ = ]( Hook const & hook ) { return hook.attribute == attribute && hook.watch; } );
}

void Entity::runNow( void const * watch ) const {
   runHooks( nullptr, [ = ]( Hook const & hook ) { return hook.watch == watch && hook.now; } );
}

// What had to wait while reactions were running.
void Entity::settle() const {
   if( hooksEnded_ ) {
      std::erase_if( hooks_, []( Hook const & hook ) { return !hook.watch; } );
      hooksEnded_ = false;
   }
   if( !references_ ) {
      references_ = dying; // a passing Ptr( this ) in the destructor must not destroy again
      delete this;
   }
}

} // namespace Vek
