#include "vek/Entity.h"

namespace Vek {

// Keeps an entity alive while one of its reactions runs, without making it worth telling anything.
class Entity::Kept {
 public:
   explicit Kept( Entity const * entity ) : entity_( entity ) {
      if( !entity_ )
         return;
      entity_->referenceAdded();
      ++entity_->reactions_;
   }

   ~Kept() {
      if( !entity_ )
         return;
      --entity_->reactions_;
      entity_->referenceDropped();
   }

   Kept( Kept const & ) = delete;
   Kept & operator=( Kept const & ) = delete;

 private:
   Entity const * const entity_;
};

Ptr<Entity> & Entity::singletonSlot( String const & name ) {
   static std::map<String, Ptr<Entity>> singletons;
   return singletons[ name ];
}

void Entity::hooksAdded( std::vector<Hook> const & rows ) const {
   if( !hooks_ )
      hooks_ = std::make_unique<Hooks>();
   hooks_->rows.insert( hooks_->rows.end(), rows.begin(), rows.end() );
}

void Entity::hooksEnded( void const * watch ) const {
   if( !hooks_->running ) {
      std::erase_if( hooks_->rows, [ = ]( Hook const & row ) { return row.watch == watch; } );
      return;
   }
   for( Hook & row : hooks_->rows )
      if( row.watch == watch )
         row.watch = nullptr;
   hooks_->ended = true;
}

void Entity::react( Hook const & hook, void const * key ) {
   if( hook.ownerEntity && !hook.ownerEntity->hears() )
      return;
   Kept const owner( hook.ownerEntity );
   hook.run( hook, key );
}

void Entity::runHooks( U64 attribute, void const * key, void const * nowOf ) const {
   Kept const kept( this );
   struct Running {
      Hooks & hooks;

      explicit Running( Hooks & running ) : hooks( running ) { ++hooks.running; }

      ~Running() {
         if( --hooks.running || !hooks.ended )
            return;
         std::erase_if( hooks.rows, []( Hook const & row ) { return !row.watch; } );
         hooks.ended = false;
      }
   } const running( *hooks_ );

   std::size_t const rows = hooks_->rows.size(); // later ones are not told of this change
   for( std::size_t i = 0; i != rows; ++i ) {
      Hook const & row = hooks_->rows[ i ];
      if( nowOf ? row.watch != nowOf || !row.now : row.attribute != attribute || !row.watch )
         continue;
      react( Hook( row ), key ); // a copy: the rows may move while it runs
   }
}

} // namespace Vek
