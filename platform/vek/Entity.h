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
//  - An owner in destruction, or held only by its own running reactions, hears nothing more.
//  - Walks go on after any change, with the next greater key.
//  - An exception passes through the setter to its caller; later watchers are not told.

#include "vek/Exceptions.h"
#include "vek/Ptr.h"

#include <algorithm>
#include <any>
#include <array>
#include <bit>
#include <cstring>
#include <initializer_list>
#include <iterator>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <tuple>
#include <type_traits>
#include <unordered_map>
#include <vector>

namespace Vek {

// Names an attribute in watch rows. Key is what its notices carry, void for single values.
template<class Key>
struct Attr {
   consteval Attr( char const * text ) : name( text ) {
      for( ; *text; ++text )
         id = ( id ^ static_cast<U8>( *text ) ) * 0x100000001b3;
   }

   char const * name;
   U64 id = 0xcbf29ce484222325; // by name, so every library that includes the class agrees on it
};

// One reaction, as the watched entity keeps it.
struct Hook {
   using Handler = std::array<std::byte, sizeof( void ( Hook::* )() )>;

   U64 attribute;
   void ( *run )( Hook const &, void const * key ); // key is null when the notice has none
   Handler handler;
   bool now;
   void * owner = nullptr;
   class Entity const * ownerEntity = nullptr; // null for owners that are no entities
   void const * watch = nullptr;               // null: ended while reactions were running

   template<class Owner>
   void ownerIs( Owner * object ) {
      owner = object;
      if constexpr( std::is_base_of_v<Entity, Owner> )
         ownerEntity = object;
   }
};

// One row of a watch: an attribute and the owner's handler, which is h( key ) or h(). With `now`, h() also runs
// whenever the watch is pointed at an entity. A handler alone serves timers.
template<class Owner>
struct Reaction : Hook {
   template<class Key, class Base>
   Reaction( Attr<Key> attribute, void ( Base::*handler )(), bool now = false )
      : Hook{ attribute.id,
           []( Hook const & hook, void const * ) { ( ownerOf( hook )->*handlerOf( hook ) )(); },
           packed<void ( Owner::* )()>( handler ), now } {}

   template<class Key, class Base, class Arg>
   Reaction( Attr<Key> attribute, void ( Base::*handler )( Arg ) )
      : Hook{ attribute.id,
           []( Hook const & hook, void const * key ) {
              if( key )
                 ( ownerOf( hook )->*handlerOf<Arg>( hook ) )( *static_cast<Key const *>( key ) );
           },
           packed<void ( Owner::* )( Arg )>( handler ), false } {}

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

template<class T>
Ptr<T> makeNamed( String const & name );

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

   // The one object of that name in this process, made when first asked for.
   template<class T>
   static Ptr<T> singleton( String const & name ) {
      Ptr<Entity> & slot = singletonSlot( name );
      if( !slot )
         slot = makeNamed<T>( name );
      return slot.cast<T>();
   }

   // Runs a reaction, unless its owner hears nothing more; keeps the owner meanwhile.
   static void react( Hook const & hook, void const * key = nullptr );

   bool heldOnce() const { return references_ == 1; }

   void referenceAdded() const { ++references_; }

   void referenceDropped() const {
      if( --references_ == 0 ) {
         references_ = dying; // a passing Ptr( this ) in the destructor must not destroy again
         delete this;
      }
   }

 protected:
   // For the attribute shapes: tells all who watch.
   void tell( Attr<void> attribute ) const {
      if( hooks_ )
         runHooks( attribute.id, nullptr, nullptr );
   }

   template<class Key>
   void tell( Attr<Key> attribute, std::type_identity_t<Key> const & key ) const {
      if( hooks_ )
         runHooks( attribute.id, &key, nullptr );
   }

   template<class Key>
   void tellWithoutKey( Attr<Key> attribute ) const {
      if( hooks_ )
         runHooks( attribute.id, nullptr, nullptr );
   }

 private:
   template<class T>
   friend class Watch;
   template<class T>
   friend Ptr<T> makeNamed( String const & name );
   template<class T, class... Args>
   friend Ptr<T> makeFrom( Args const &... args );
   template<class T, class... Args>
   friend bool isMadeFrom( Ptr<T> const & object, Args const &... args );

   class Kept;
   struct Hooks {
      std::vector<Hook> rows;
      U32 running = 0;
      bool ended = false; // rows of ended watches wait for the last running reaction
   };

   static constexpr U32 dying = 0x8000'0000;

   static Ptr<Entity> & singletonSlot( String const & name );

   bool hears() const { return references_ < dying && references_ > reactions_; }

   void hooksAdded( std::vector<Hook> const & rows ) const;
   void hooksEnded( void const * watch ) const;
   void runHooks( U64 attribute, void const * key, void const * nowOf ) const;

   mutable U32 references_ = 1;
   mutable U32 reactions_ = 0; // references that running reactions hold
   mutable std::unique_ptr<Hooks> hooks_;
   Entity * parent_ = nullptr;
   String name_;
   std::any madeFrom_; // the arguments, where a setter made this object
};

// For whoever files entities of any class under their names: it gets its name even if its class takes none.
template<class T>
Ptr<T> makeNamed( String const & name ) {
   if constexpr( std::is_constructible_v<T, String const &> )
      return make<T>( name );
   else {
      Ptr<T> const made = make<T>();
      made->name_ = name;
      return made;
   }
}

// An entity that is being watched, together with its owner's reactions. A null entity is allowed.
template<class T>
class Watch {
 public:
   template<class Owner>
   Watch( Ptr<T> const & entity, Owner * owner, std::initializer_list<Reaction<std::type_identity_t<Owner>>> rows )
      : Watch( owner, rows ) {
      notifierIs( entity );
   }

   template<class Owner>
   Watch( Owner * owner, std::initializer_list<Reaction<std::type_identity_t<Owner>>> rows )
      : rows_( rows.begin(), rows.end() ) {
      for( Hook & row : rows_ ) {
         row.ownerIs( owner );
         row.watch = this;
      }
   }

   ~Watch() {
      if( entity_ )
         entity_->hooksEnded( this );
   }

   Watch( Watch const & ) = delete;
   Watch & operator=( Watch const & ) = delete;

   // Re-points the watch; the same entity changes nothing, null ends it.
   void notifierIs( Ptr<T> const & entity ) {
      if( entity == entity_ )
         return;
      Ptr<T> const old = std::exchange( entity_, entity );
      if( old )
         old->hooksEnded( this );
      if( !entity_ )
         return;
      Ptr<T> const kept = entity_; // a `now` reaction may destroy this watch
      kept->hooksAdded( rows_ );
      kept->runHooks( 0, nullptr, this );
   }

   Ptr<T> const & get() const { return entity_; }

   T * operator->() const { return entity_.get(); }

   explicit operator bool() const { return bool( entity_ ); }

 private:
   std::vector<Hook> rows_;
   Ptr<T> entity_;
};

template<class T>
T const & absent() { // what an absent key reads
   static T const value{};
   return value;
}

template<class T, class Tell>
void replace( T & slot, T const & value, Tell const & tell ) {
   if( slot == value )
      return;
   T old = value; // an object dropped here goes after the notice
   std::swap( slot, old );
   tell();
}

template<class T, class D>
T sum( T value, D delta ) { // wraps
   if constexpr( std::is_integral_v<T> )
      return static_cast<T>( static_cast<U64>( value ) + static_cast<U64>( delta ) );
   else
      return value + delta;
}

// A walk that survives every change of what it walks, the last other reference to its owner included. It hands out
// copies, so the current element may go too.
template<class Map>
class Walk {
   using Key = typename Map::key_type;
   using Value = typename Map::value_type;
   static constexpr bool ordered = requires( Map m, Key k ) { m.upper_bound( k ); };
   static constexpr bool pairs = requires { typename Map::mapped_type; };

 public:
   using Element = typename std::conditional_t<pairs, std::remove_const<Value>, std::type_identity<Key>>::type;

   class Iterator {
    public:
      using difference_type = std::ptrdiff_t;
      using value_type = Element;

      Iterator() = default;

      explicit Iterator( Map const & map ) : map_( &map ) {
         if constexpr( !ordered )
            for( auto const & [ key, value ] : map )
               keys_.push_back( key );
         if constexpr( ordered )
            take( map.begin() );
         else
            take( map.end() );
      }

      Element const & operator*() const { return *element_; }

      Element const * operator->() const { return &*element_; }

      Iterator & operator++() {
         if constexpr( ordered )
            take( map_->upper_bound( key() ) );
         else
            take( map_->end() );
         return *this;
      }

      void operator++( int ) { ++*this; }

      bool operator==( std::default_sentinel_t ) const { return !element_; }

    private:
      Key const & key() const {
         if constexpr( pairs )
            return element_->first;
         else
            return *element_;
      }

      void take( typename Map::const_iterator next ) {
         if constexpr( !ordered ) // keys present at the start, without those removed meanwhile
            while( next == map_->end() && nextKey_ < keys_.size() )
               next = map_->find( keys_[ nextKey_++ ] );
         if( next == map_->end() )
            element_.reset();
         else
            element_.emplace( *next );
      }

      struct NoKeys {};

      Map const * map_ = nullptr;
      std::optional<Element> element_;
      [[no_unique_address]] std::conditional_t<ordered, NoKeys, std::vector<Key>> keys_;
      std::size_t nextKey_ = 0;
   };

   explicit Walk( Map const & map, Ptr<Entity const> const & owner = nullptr ) : owner_( owner ), map_( &map ) {}

   Iterator begin() const { return Iterator( *map_ ); }

   std::default_sentinel_t end() const { return {}; }

   U32 size() const { return static_cast<U32>( map_->size() ); }

   bool empty() const { return map_->empty(); }

 private:
   Ptr<Entity const> const owner_;
   Map const * map_;
};

// What the keyed shapes share. `tell` is called with each key after its change.
template<class Map>
class Keyed {
 public:
   using K = typename Map::key_type;
   using V = typename Map::mapped_type;

   Map const & all() const { return map_; }

   V const & at( K const & key ) const {
      auto const it = map_.find( key );
      return it == map_.end() ? absent<V>() : it->second;
   }

   template<class Tell>
   void set( K const & key, V const & value, Tell const & tell ) {
      if constexpr( isPtr<V> )
         if( !value ) {
            take( key, tell );
            return;
         }
      auto const [ it, added ] = map_.try_emplace( key, value );
      K const its = key; // the caller's may go with what the reactions change
      if( added )
         tell( its );
      else
         replace( it->second, value, [ & ] { tell( its ); } );
   }

   template<class Tell>
   V take( K const & key, Tell const & tell ) {
      auto const node = map_.extract( key );
      if( node.empty() )
         return V{};
      tell( node.key() );
      return std::move( node.mapped() );
   }

   template<class Tell, class TellAll>
   void clear( Tell const & tell, TellAll const & tellAll ) {
      if constexpr( isPtr<V> ) {
         for( auto const & [ key, value ] : Walk( map_ ) )
            take( key, tell );
      } else if( !map_.empty() ) {
         map_.clear();
         tellAll();
      }
   }

 private:
   Map map_;
};

// A value's own key, for collections that file a value under one of its fields.
#define VEK_KEY_OF_( value, field )                                                                              \
   []( auto const & v ) {                                                                                        \
      if constexpr( requires { v->field(); } ) {                                                                 \
         if( !v )                                                                                                \
            throw Vek::NullArgument( #field );                                                                   \
         return v->field();                                                                                      \
      } else if constexpr( requires { v.field(); } )                                                             \
         return v.field();                                                                                       \
      else                                                                                                       \
         return v.field;                                                                                         \
   }( value )

// What a made object remembers of an argument: texts by content, numbers whatever their width.
template<class Arg>
using Remembered = std::conditional_t<std::is_convertible_v<Arg const &, char const *>, String,
   std::conditional_t<std::is_integral_v<Arg>, U64, std::decay_t<Arg>>>;

// For setters that make their object: it remembers what it was made from.
template<class T, class... Args>
Ptr<T> makeFrom( Args const &... args ) {
   Ptr<T> const made = make<T>( args... );
   made->madeFrom_ = std::tuple<Remembered<Args>...>( args... );
   return made;
}

template<class T, class... Args>
bool isMadeFrom( Ptr<T> const & object, Args const &... args ) {
   using Arguments = std::tuple<Remembered<Args>...>;
   auto const * const its = object ? std::any_cast<Arguments>( &object->madeFrom_ ) : nullptr;
   return its && *its == Arguments( args... );
}

} // namespace Vek

// One value, or one reference; an optional third argument is its first value.
#define VEK_ATTR( T, x, ... )                                                                                    \
 private:                                                                                                        \
   T x##_{ __VA_ARGS__ };                                                                                        \
                                                                                                                 \
 public:                                                                                                         \
   static constexpr Vek::Attr<void> x##Attr{ #x };                                                               \
   T const & x() const { return x##_; }                                                                          \
   void x##Is( T const & value ) {                                                                               \
      Vek::replace( x##_, value, [this] { this->tell( x##Attr ); } );                                            \
   }                                                                                                             \
   template<class D>                                                                                             \
   T x##Inc( D delta ) {                                                                                         \
      T const value = Vek::sum( x##_, delta );                                                                   \
      x##Is( value );                                                                                            \
      return value;                                                                                              \
   }                                                                                                             \
   static_assert( true )

#define VEK_READ_( Map, K, V, x )                                                                                \
 private:                                                                                                        \
   Vek::Keyed<Map<K, V>> x##_;                                                                                   \
   auto x##Tell() const {                                                                                        \
      return [this]( K const & key ) { this->tell( x##Attr, key ); };                                            \
   }                                                                                                             \
                                                                                                                 \
 public:                                                                                                         \
   static constexpr Vek::Attr<K> x##Attr{ #x };                                                                  \
   V const & x( K const & key ) const { return x##_.at( key ); }                                                 \
   bool x##Has( K const & key ) const { return x##_.all().contains( key ); }                                     \
   V x##Del( K const & key ) { return x##_.take( key, x##Tell() ); }                                             \
   void x##DelAll() {                                                                                            \
      Vek::Ptr<Vek::Entity const> const kept( this );                                                            \
      x##_.clear( x##Tell(), [this] { this->tellWithoutKey( x##Attr ); } );                                      \
   }                                                                                                             \
   auto x() const { return Vek::Walk( x##_.all(), this ); }                                                      \
   U32 x##s() const { return static_cast<U32>( x##_.all().size() ); }                                            \
   static_assert( true )

#define VEK_WRITE_( K, V, x )                                                                                    \
   void x##Is( K const & key, V const & value ) { x##_.set( key, value, x##Tell() ); }                           \
   template<class D>                                                                                             \
   V x##Inc( K const & key, D delta ) {                                                                          \
      V const value = Vek::sum( x##_.at( key ), delta );                                                         \
      x##Is( key, value );                                                                                       \
      return value;                                                                                              \
   }                                                                                                             \
   static_assert( true )

// Key -> value, in ascending order of the keys. An absent key reads the value type's default; a null reference
// removes its key.
#define VEK_COLL( K, V, x )                                                                                      \
   VEK_READ_( std::map, K, V, x );                                                                               \
   VEK_WRITE_( K, V, x )

// The same without order, for look-ups on hot paths.
#define VEK_HASH( K, V, x )                                                                                      \
   VEK_READ_( std::unordered_map, K, V, x );                                                                     \
   VEK_WRITE_( K, V, x )

// A collection whose values carry their key in `field`: xIs( value ).
#define VEK_KEYED( K, V, field, x )                                                                              \
   VEK_READ_( std::map, K, V, x );                                                                               \
   void x##Is( V const & value ) { x##_.set( VEK_KEY_OF_( value, field ), value, x##Tell() ); }                  \
   static_assert( true )

// Key -> object, made by the collection: xIs( key, args... ) returns the member, made from ( key, args... ) or,
// where the class takes no key, from ( args... ). Asking again with other arguments raises Reinstantiation.
#define VEK_MADE( K, T, x )                                                                                      \
   VEK_READ_( std::map, K, Vek::Ptr<T>, x );                                                                     \
   template<class... Args>                                                                                       \
   Vek::Ptr<T> x##Is( K const & key, Args const &... args ) {                                                    \
      if constexpr( std::is_constructible_v<T, K const &, Args const &...> )                                     \
         return x##Made( key, key, args... );                                                                    \
      else                                                                                                       \
         return x##Made( key, args... );                                                                         \
   }                                                                                                             \
                                                                                                                 \
 private:                                                                                                        \
   template<class... Args>                                                                                       \
   Vek::Ptr<T> x##Made( K const & key, Args const &... args ) {                                                  \
      Vek::Ptr<T> member = x( key );                                                                             \
      if( !member )                                                                                              \
         x##_.set( key, member = Vek::makeFrom<T>( args... ), x##Tell() );                                       \
      else if( !Vek::isMadeFrom( member, args... ) )                                                             \
         throw Vek::Reinstantiation( #x );                                                                       \
      return member;                                                                                             \
   }                                                                                                             \
                                                                                                                 \
 public:                                                                                                         \
   static_assert( true )

// One object made by its setter, whose parent this entity becomes. Equal arguments keep it, others replace it.
#define VEK_MADE_ONE( T, x )                                                                                     \
 private:                                                                                                        \
   Vek::Ptr<T> x##_;                                                                                             \
   Vek::Ptr<T> x##Held( Vek::Ptr<T> const & object ) {                                                           \
      Vek::Ptr<T> const old = x##_;                                                                              \
      if( old )                                                                                                  \
         old->parentIs( nullptr );                                                                               \
      if( object )                                                                                               \
         object->parentIs( this );                                                                               \
      Vek::replace( x##_, object, [this] { this->tell( x##Attr ); } );                                           \
      return old;                                                                                                \
   }                                                                                                             \
                                                                                                                 \
 public:                                                                                                         \
   static constexpr Vek::Attr<void> x##Attr{ #x };                                                               \
   Vek::Ptr<T> const & x() const { return x##_; }                                                                \
   template<class... Args>                                                                                       \
   Vek::Ptr<T> x##Is( Args const &... args ) {                                                                   \
      Vek::Ptr<T> object = x##_;                                                                                 \
      if( !Vek::isMadeFrom( object, args... ) )                                                                  \
         x##Held( object = Vek::makeFrom<T>( args... ) );                                                        \
      return object;                                                                                             \
   }                                                                                                             \
   Vek::Ptr<T> x##Del() { return x##Held( nullptr ); }                                                           \
   static_assert( true )

// An ordered set.
#define VEK_SET( T, x )                                                                                          \
 private:                                                                                                        \
   std::set<T> x##_;                                                                                             \
                                                                                                                 \
 public:                                                                                                         \
   static constexpr Vek::Attr<T> x##Attr{ #x };                                                                  \
   auto x() const { return Vek::Walk( x##_, this ); }                                                            \
   bool x##Has( T const & value ) const { return x##_.contains( value ); }                                       \
   U32 x##s() const { return static_cast<U32>( x##_.size() ); }                                                  \
   void x##Is( T const & value ) {                                                                               \
      if( x##_.insert( value ).second )                                                                          \
         this->tell( x##Attr, T( value ) );                                                                      \
   }                                                                                                             \
   bool x##Del( T const & value ) {                                                                              \
      auto const node = x##_.extract( value );                                                                   \
      if( !node.empty() )                                                                                        \
         this->tell( x##Attr, node.value() );                                                                    \
      return !node.empty();                                                                                      \
   }                                                                                                             \
   void x##DelAll() {                                                                                            \
      for( T const & value : x() )                                                                               \
         x##Del( value );                                                                                        \
   }                                                                                                             \
   static_assert( true )

// First in, first out, under ever-growing indexes. Only new and replaced elements are told, so that a reaction
// takes elements out without nesting.
#define VEK_QUEUE( T, x )                                                                                        \
 private:                                                                                                        \
   std::map<U32, T> x##_;                                                                                        \
   U32 x##Next_ = 0;                                                                                             \
                                                                                                                 \
 public:                                                                                                         \
   static constexpr Vek::Attr<U32> x##Attr{ #x };                                                                \
   U32 x##Enq( T const & value ) {                                                                               \
      U32 const index = x##Next_++;                                                                              \
      x##_.emplace( index, value );                                                                              \
      this->tell( x##Attr, index );                                                                              \
      return index;                                                                                              \
   }                                                                                                             \
   T x##Deq() { return x##_.empty() ? T{} : std::move( x##_.extract( x##_.begin() ).mapped() ); }                \
   T x##Front() const { return x##_.empty() ? T{} : x##_.begin()->second; }                                      \
   T x##Back() const { return x##_.empty() ? T{} : x##_.rbegin()->second; }                                      \
   T const & x( U32 index ) const {                                                                              \
      auto const it = x##_.find( index );                                                                        \
      return it == x##_.end() ? Vek::absent<T>() : it->second;                                                   \
   }                                                                                                             \
   void x##Is( U32 index, T const & value ) {                                                                    \
      auto const [ it, added ] = x##_.try_emplace( index, value );                                               \
      if( !added && it->second == value )                                                                        \
         return;                                                                                                 \
      it->second = value;                                                                                        \
      x##Next_ = std::max( x##Next_, index + 1 );                                                                \
      this->tell( x##Attr, index );                                                                              \
   }                                                                                                             \
   void x##Del( U32 index ) { x##_.erase( index ); }                                                             \
   void x##DelAll() { x##_.clear(); }                                                                            \
   auto x() const { return Vek::Walk( x##_, this ); }                                                            \
   U32 x##s() const { return static_cast<U32>( x##_.size() ); }                                                  \
   static_assert( true )
