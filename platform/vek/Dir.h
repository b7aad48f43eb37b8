#pragma once
// Named entities of any type. Who watches one hears of the names that come and go, not of changes inside.

#include "vek/Entity.h"
#include "vek/Value.h"

namespace Vek {

// What it takes to make an entity of a type that only the asking side knows.
struct Type {
   String name;
   Ptr<Entity> ( *make )( String const & name );

   bool operator==( Type const & other ) const { return name == other.name; }
};

template<class T>
Type const & type() {
   static Type const its{ String( typeName<T>() ),
      []( String const & name ) -> Ptr<Entity> { return Entity::makeNamed<T>( name ); } };
   return its;
}

class Dir : public Entity {
 public:
   using Entity::Entity;

   VEK_COLL( String, Ptr<Entity>, entity );

   template<class T>
   Ptr<T> entity( String const & name ) const { // null also for another type
      return entity( name ).cast<T>();
   }

   // The entity of that name, whatever its type; a new one where there is none.
   Ptr<Entity> createEntity( String const & name, Type const & type ) {
      Ptr<Entity> made = entity( name );
      if( !made ) {
         made = type.make( name );
         made->publishedIs( published() );
         entityIs( name, made );
      }
      return made;
   }

   void deleteEntity( String const & name ) { entityDel( name ); }
};

} // namespace Vek
