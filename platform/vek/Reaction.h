#pragma once
// The rows of a watch: which attribute runs which handler of the watching object.

#include "vek/Types.h"

#include <array>
#include <bit>
#include <concepts>
#include <cstddef>
#include <type_traits>

namespace Vek {

class Entity;

// Names an attribute in watch rows. Key is what its notices carry, void for single values.
template<class K>
struct Attr {
   using Key = K;

   consteval Attr( char const * text ) : name( text ) {
      for( ; *text; ++text )
         id = ( id ^ static_cast<U8>( *text ) ) * 0x100000001b3;
   }

   char const * name;
   U64 id = 0xcbf29ce484222325; // by name, so every library that includes the class agrees on it

   template<class T>
   static constexpr bool isOf = true; // of whatever its user says
};

// Declares xAttr, whose type tells which class has it: rows about another one don't compile.
#define VEK_ATTR_OF_( K, x )                                                                                         \
   struct x##Attribute : Vek::Attr<K> {                                                                              \
      template<class T>                                                                                              \
      static constexpr bool isOf = requires { requires std::same_as<decltype( T::x##Attr ), x##Attribute const>; };  \
   };                                                                                                                \
   static constexpr x##Attribute x##Attr{ { #x } }

// One row, as the watched entity keeps it.
struct Hook {
   using Handler = std::array<std::byte, sizeof( void ( Hook::* )() )>;

   U64 attribute;
   void ( *run )( Hook const &, void const * key ); // reads the hook first: the handler may be the end of it
   Handler handler;
   bool now;
   void * owner = nullptr;
   Entity const * ownerEntity = nullptr; // null for owners that are no entities
   void const * watch = nullptr;         // null: ended, and about to go

   template<class Owner>
   void ownerIs( Owner * object ) {
      owner = object;
      if constexpr( std::is_base_of_v<Entity, Owner> )
         ownerEntity = object;
   }
};

// An attribute of T and the owner's handler, which is h( key ) or h(). With `now`, h() also runs whenever the watch is
// pointed at an entity. A handler alone serves timers.
template<class Owner, class T = void>
struct Reaction : Hook {
   template<class Its, class Base>
   Reaction( Its attribute, void ( Base::*handler )(), bool now = false )
      : Hook{ attribute.id, []( Hook const & hook, void const * ) { ( ownerOf( hook )->*handlerOf( hook ) )(); },
           packed<void ( Owner::* )()>( handler ), now } {
      static_assert( Its::template isOf<T>, "who is watched has no such attribute" );
   }

   template<class Its, class Base, class Arg>
   Reaction( Its attribute, void ( Base::*handler )( Arg ) )
      : Hook{ attribute.id,
           []( Hook const & hook, void const * key ) { // null when the notice has none
              if( key )
                 ( ownerOf( hook )->*handlerOf<Arg>( hook ) )( *static_cast<typename Its::Key const *>( key ) );
           },
           packed<void ( Owner::* )( Arg )>( handler ), false } {
      static_assert( Its::template isOf<T>, "who is watched has no such attribute" );
   }

   template<class Base>
   Reaction( void ( Base::*handler )() ) : Reaction( Attr<void>( "" ), handler ) {}

 private:
   template<class Method>
   static Handler packed( Method method ) {
      return std::bit_cast<Handler>( method );
   }

   template<class... Args>
   static auto handlerOf( Hook const & hook ) {
      return std::bit_cast<void ( Owner::* )( Args... )>( hook.handler );
   }

   static Owner * ownerOf( Hook const & hook ) { return static_cast<Owner *>( hook.owner ); }
};

} // namespace Vek
