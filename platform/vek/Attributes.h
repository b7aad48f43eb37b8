/*
 * Generates the storage, accessors and change notices of an entity's attributes. A setter first
 * changes the stored value and then calls the entity's tell(), so a reaction finds the new state
 * in place. The keyed shapes leave this to Keyed, which knows nothing of entities and gets the
 * notice as a callback that the macros build. Shapes that make their objects go through makeFrom,
 * which records the arguments for a later comparison. Each public macro leaves the class in its
 * public section, so members declared after one are public unless a new label follows, and ends in
 * a static_assert that takes the semicolon.
 */
#pragma once
// The shapes of attributes, one line each in a class that derives from Vek::Entity. That header tells what they have
// in common.

#include "vek/Entity.h"
#include "vek/Exceptions.h"
#include "vek/Walk.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

namespace Vek {

// Gives at() something to refer to when a key is missing, so that it can return a reference in
// both cases and a look-up needs no insertion.
template<class T>
T const & absent() { // what an absent key reads
   // One object per type, built at the first miss and kept until the program ends, so references
   // to it do not dangle. The braces value-initialise it: a number reads 0, a text is empty, a
   // reference is null. It is const because all collections with this value type share it.
   static T const value{};
   return value;
}

// Stores a new value and tells, or does neither if the two are equal. With 3 in the slot and 5 as
// the value, `old` starts as 5, the swap puts 5 in the slot and 3 in `old`, the reactions read 5,
// and the 3 is destroyed on return. If a reaction throws, the slot keeps the 5.
template<class T, class Tell>
void replace( T & slot, T const & value, Tell const & tell ) {
   // This also ends loops between entities that set each other: once a value comes back unchanged,
   // nobody is told again. It covers a caller that passes the slot itself as the value, too.
   if( slot == value )
      return;
   // The copy is made before the slot is touched, so if copying throws, the slot still has its
   // former value and nobody has been told.
   T old = value; // an object dropped here goes after the notice
   std::swap( slot, old );
   // Must stay the last step. A reaction may remove the entry that the slot belongs to, after
   // which `slot` refers to nothing; only the local `old` is still used, by its destructor.
   tell();
}

// The arithmetic behind the Inc accessors. The result has the type of the attribute, not of the
// delta, so a small counter stays small whatever is added to it.
template<class T, class D>
T sum( T value, D delta ) { // wraps
   // Integers are added as U64, where overflow is defined, and then cut to the width of T. A U8 of
   // 255 plus 1 gives 256, which becomes 0. A negative delta works the same way: for a U32 of 5
   // and a delta of -1, the delta turns into the greatest U64, the sum wraps to 4, and 4 is
   // returned. Other types, such as floating point, use their own + instead.
   if constexpr( std::is_integral_v<T> )
      return static_cast<T>( static_cast<U64>( value ) + static_cast<U64>( delta ) );
   else
      return value + delta;
}

// What the keyed shapes share. `tell` is called with each key after its change.
template<class Map>
class Keyed {
 public:
   using K = typename Map::key_type;
   using V = typename Map::mapped_type;

   // The live map, not a copy: presence, size and walks of the shapes are read from it. It is
   // const so that callers cannot alter an entry without a notice; changes go through set, take
   // and clear.
   Map const & all() const { return map_; }

   // Reads without inserting, which operator[] would do. The result alone does not show whether a
   // key is there: a stored 0 and a missing number both read 0, so ask the Has accessor where that
   // matters. The reference to a stored value ends with its entry, so copy the value before doing
   // anything that may remove the key.
   V const & at( K const & key ) const {
      auto const it = map_.find( key );
      // Both branches are const lvalues of type V, so the conditional yields a reference to one of
      // them. Writing V{} in place of absent() would create a temporary and return a dangling
      // reference.
      return it == map_.end() ? absent<V>() : it->second;
   }

   // Ends in one of four ways: a null reference removes the key, a new key is added and told, a
   // different value replaces the stored one and is told, and an equal value does nothing. Adding
   // a key counts as a change even if the value is the default: setting 0 under a missing key is
   // told, although at() reads 0 before and after.
   template<class Tell>
   void set( K const & key, V const & value, Tell const & tell ) {
      // Decided at compile time, since only for references does an empty value mean removal. A
      // number 0 or an empty text is an ordinary value and gets stored. As null never gets past
      // this point, a null read from a collection of references means that the key is missing.
      if constexpr( isPtr<V> )
         if( !value ) {
            // Setting null under a missing key is silent, because take tells only if it found an
            // entry. The removed reference that it returns is dropped here, after the notice.
            take( key, tell );
            return;
         }
      // One look-up serves both cases: try_emplace inserts if the key is missing and otherwise
      // leaves the stored value as it is, with `it` pointing at the entry either way. The old
      // value is thus still there for replace to compare with.
      auto const [ it, added ] = map_.try_emplace( key, value );
      // Neither branch uses `it` or the map once the notice has gone out, because a reaction may
      // already have removed this entry or added others.
      if( added )
         tell( key );
      else
         replace( it->second, value, [ & ] { tell( key ); } );
   }

   // Removes an entry and hands its value to the caller, with the notice in between. A missing key
   // returns a default value and tells nobody. Both set, for null, and clear, for references,
   // remove through here, so a removed reference is told in the same way whichever setter was
   // used.
   template<class Tell>
   V take( K const & key, Tell const & tell ) {
      // Extracting takes the entry out of the map but destroys neither key nor value; the node
      // handle owns them until this method returns. That matters when `key` refers to the key
      // inside the map itself: an erase would destroy it before the notice could use it.
      auto const node = map_.extract( key );
      if( node.empty() )
         return V{};
      // The entry is already out, so a reaction finds the key missing. It may even set the same
      // key again: that makes a new entry, which this call leaves alone, and the caller still
      // receives the former value.
      tell( node.key() );
      // The handle is const, yet its mapped() gives a modifiable reference, so the value is moved
      // out and not copied. An object whose last reference was in the map therefore lives until
      // the caller lets go of it.
      return std::move( node.mapped() );
   }

   // Empties the collection, with two kinds of notice. Three references cause three calls of
   // `tell`, each with its key and after its own removal; three plain values cause a single call
   // of `tellAll`, after all of them have gone. An empty collection causes no call in either case.
   template<class Tell, class TellAll>
   void clear( Tell const & tell, TellAll const & tellAll ) {
      if constexpr( isPtr<V> ) {
         // Goes through take for each entry, so whoever watches can let go of the members one by
         // one. A plain iterator would not do here: take removes the very entry that the loop
         // stands on, and the reactions may add or remove others before the next step.
         for( auto const & [ key, value ] : Walk( map_ ) )
            take( key, tell );
      } else if( !map_.empty() ) {
         // Emptied before the notice, so a reaction to it reads defaults for all keys and may
         // start to fill the collection again.
         map_.clear();
         // Carries no key, and ChangedKeys depends on that. For a notice with a key it counts one
         // up and then one down again; here only the first handler runs, the count stays above
         // zero, and its next take() reports that any key may have changed.
         tellAll();
      }
   }

 private:
   // Changed only by set, take and clear, which tell after the change. The code relies on a
   // container with nodes, as std::map and std::unordered_map are: extract needs them, and a
   // reference to a value stays good while other keys come and go.
   Map map_;
};

// A value's own key, for collections that file a value under one of its fields.
#define VEK_KEY_OF_( value, field )                                                                                  \
   []( auto const & v ) -> decltype( auto ) {                                                                        \
      if constexpr( requires { v->field(); } ) {                                                                     \
         if( !v )                                                                                                    \
            throw Vek::NullArgument( #field );                                                                       \
         return v->field();                                                                                          \
      } else if constexpr( requires { v.field(); } )                                                                 \
         return v.field();                                                                                           \
      else                                                                                                           \
         return ( v.field );                                                                                         \
   }( value )

// Makes an object for a shape whose setter takes constructor arguments. It comes back complete but
// not yet filed: the calling macro stores it and tells, so reactions meet it with its arguments
// and its published flag already set.
template<class T, class... Args>
Ptr<T> makeFrom( Entity const & maker, Args const &... args ) {
   Ptr<T> const made = make<T>( args... );
   // Kept for isMadeFrom, which decides on the next request whether the object fits. Texts are
   // kept by content and integers as U64, so an object made from ( "a", 3 ) matches a request with
   // another pointer to the same text and a 3 of another width. Without this record no request
   // would match: VEK_MADE would throw on the second one, and VEK_MADE_ONE would replace its
   // object each time.
   made->madeFromIs( args... );
   // Copied once, when the object is made; a later change of the maker's flag does not reach it.
   // It comes after construction, so what the constructor sets in the object itself does not yet
   // count as a write to the state database.
   made->publishedIs( maker.published() );
   return made;
}

} // namespace Vek

// One value, or one reference; an optional third argument is its first value.
#define VEK_ATTR( T, x, ... )                                                                                        \
 private:                                                                                                            \
   T x##_{ __VA_ARGS__ };                                                                                            \
                                                                                                                     \
 public:                                                                                                             \
   VEK_ATTR_OF_( void, x );                                                                                          \
   T const & x() const { return x##_; }                                                                              \
   template<int = 0>                                                                                                 \
   void x##Is( T const & value ) {                                                                                   \
      Vek::replace( x##_, value, [ this ] { this->tell( x##Attr ); } );                                              \
   }                                                                                                                 \
   template<class D>                                                                                                 \
   T x##Inc( D delta ) {                                                                                             \
      T const value = Vek::sum( x##_, delta );                                                                       \
      x##Is( value );                                                                                                \
      return value;                                                                                                  \
   }                                                                                                                 \
   static_assert( true )

// What the keyed shapes have in common: storage, reading and removal; each adds a setter of its
// own. `Map` is the container template, and xTell binds a key to this entity's notice for use by
// Keyed. xDelAll holds a reference to the entity because clear may tell many times: a reaction to
// one key may drop the last other reference, and the map would then go in the middle of the walk.
// The default template argument means that an accessor is instantiated only where it is used.
#define VEK_READ_( Map, K, V, x )                                                                                    \
 private:                                                                                                            \
   Vek::Keyed<Map<K, V>> x##_;                                                                                       \
   template<int = 0>                                                                                                 \
   auto x##Tell() const {                                                                                            \
      return [ this ]( K const & key ) { this->tell( x##Attr, key ); };                                              \
   }                                                                                                                 \
                                                                                                                     \
 public:                                                                                                             \
   VEK_ATTR_OF_( K, x );                                                                                             \
   template<int = 0>                                                                                                 \
   V const & x( K const & key ) const { return x##_.at( key ); }                                                     \
   template<int = 0>                                                                                                 \
   bool x##Has( K const & key ) const { return x##_.all().contains( key ); }                                         \
   template<int = 0>                                                                                                 \
   V x##Del( K const & key ) { return x##_.take( key, x##Tell() ); }                                                 \
   template<int = 0>                                                                                                 \
   void x##DelAll() {                                                                                                \
      Vek::Ptr<Vek::Entity const> const kept( this );                                                                \
      x##_.clear( x##Tell(), [ this ] { this->tell( x##Attr ); } );                                                  \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   auto x() const { return Vek::Walk( x##_.all(), this ); }                                                          \
   template<int = 0>                                                                                                 \
   U32 x##s() const { return static_cast<U32>( x##_.all().size() ); }                                                \
   static_assert( true )

// Setters for collections whose key is passed apart from the value. It has no access label and
// needs the storage and the public section that VEK_READ_ leaves, so it must follow that macro
// with the same name. xInc starts from the default if the key is missing: adding 1 to an absent
// counter stores 1 as a new entry. Adding 0 stores and tells a missing key but does nothing to a
// present one. It returns the sum it computed, even if a reaction has changed the entry since.
#define VEK_WRITE_( K, V, x )                                                                                        \
   template<int = 0>                                                                                                 \
   void x##Is( K const & key, V const & value ) { x##_.set( key, value, x##Tell() ); }                               \
   template<class D>                                                                                                 \
   V x##Inc( K const & key, D delta ) {                                                                              \
      V const value = Vek::sum( x##_.at( key ), delta );                                                             \
      x##Is( key, value );                                                                                           \
      return value;                                                                                                  \
   }                                                                                                                 \
   static_assert( true )

// Key -> value, in ascending order of the keys. An absent key reads the value type's default; a null reference
// removes its key.
#define VEK_COLL( K, V, x )                                                                                          \
   VEK_READ_( std::map, K, V, x );                                                                                   \
   VEK_WRITE_( K, V, x )

// The same without order, for look-ups on hot paths.
#define VEK_HASH( K, V, x )                                                                                          \
   VEK_READ_( std::unordered_map, K, V, x );                                                                         \
   VEK_WRITE_( K, V, x )

// A collection whose values carry their key in `field`: xIs( value ).
#define VEK_KEYED( K, V, field, x )                                                                                  \
   VEK_READ_( std::map, K, V, x );                                                                                   \
   template<int = 0>                                                                                                 \
   void x##Is( V const & value ) { x##_.set( VEK_KEY_OF_( value, field ), value, x##Tell() ); }                      \
   static_assert( true )

// Key -> object, made by the collection: xIs( key, args... ) returns the member, made from ( key, args... ) or,
// where the class takes no key, from ( args... ). Asking again with other arguments raises Reinstantiation.
#define VEK_MADE( K, T, x )                                                                                          \
   VEK_READ_( std::map, K, Vek::Ptr<T>, x );                                                                         \
   template<class... Args>                                                                                           \
   Vek::Ptr<T> x##Is( K const & key, Args const &... args ) {                                                        \
      if constexpr( std::is_constructible_v<T, K const &, Args const &...> )                                         \
         return x##Made( key, key, args... );                                                                        \
      else                                                                                                           \
         return x##Made( key, args... );                                                                             \
   }                                                                                                                 \
                                                                                                                     \
 private:                                                                                                            \
   template<class... Args>                                                                                           \
   Vek::Ptr<T> x##Made( K const & key, Args const &... args ) {                                                      \
      Vek::Ptr<T> member = x( key );                                                                                 \
      if( !member )                                                                                                  \
         x##_.set( key, member = Vek::makeFrom<T>( *this, args... ), x##Tell() );                                    \
      else if( !member->isMadeFrom( args... ) )                                                                      \
         throw Vek::Reinstantiation( #x );                                                                           \
      return member;                                                                                                 \
   }                                                                                                                 \
                                                                                                                     \
 public:                                                                                                             \
   static_assert( true )

// One object made by its setter, whose parent this entity becomes. Equal arguments keep it, others replace it. What is
// replaced or deleted hears nothing more.
#define VEK_MADE_ONE( T, x )                                                                                         \
 private:                                                                                                            \
   Vek::Ptr<T> x##_;                                                                                                 \
   template<int = 0>                                                                                                 \
   Vek::Ptr<T> x##Held( Vek::Ptr<T> const & object ) {                                                               \
      Vek::Ptr<T> const old = x##_;                                                                                  \
      if( old )                                                                                                      \
         old->parentIs( nullptr );                                                                                   \
      if( object )                                                                                                   \
         object->parentIs( this );                                                                                   \
      Vek::replace( x##_, object, [ this ] { this->tell( x##Attr ); } );                                             \
      if( old )                                                                                                      \
         old->hasNotificationActiveIs( false );                                                                      \
      return old;                                                                                                    \
   }                                                                                                                 \
                                                                                                                     \
 public:                                                                                                             \
   VEK_ATTR_OF_( void, x );                                                                                          \
   Vek::Ptr<T> const & x() const { return x##_; }                                                                    \
   template<class... Args>                                                                                           \
   Vek::Ptr<T> x##Is( Args const &... args ) {                                                                       \
      Vek::Ptr<T> object = x##_;                                                                                     \
      if( !object || !object->isMadeFrom( args... ) )                                                                \
         x##Held( object = Vek::makeFrom<T>( *this, args... ) );                                                     \
      return object;                                                                                                 \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   Vek::Ptr<T> x##Del() { return x##Held( nullptr ); }                                                               \
   static_assert( true )

// An ordered set.
#define VEK_SET( T, x )                                                                                              \
 private:                                                                                                            \
   std::set<T> x##_;                                                                                                 \
                                                                                                                     \
 public:                                                                                                             \
   VEK_ATTR_OF_( T, x );                                                                                             \
   template<int = 0>                                                                                                 \
   auto x() const { return Vek::Walk( x##_, this ); }                                                                \
   template<int = 0>                                                                                                 \
   bool x##Has( T const & value ) const { return x##_.contains( value ); }                                           \
   template<int = 0>                                                                                                 \
   U32 x##s() const { return static_cast<U32>( x##_.size() ); }                                                      \
   template<int = 0>                                                                                                 \
   void x##Is( T const & value ) {                                                                                   \
      if( x##_.insert( value ).second )                                                                              \
         this->tell( x##Attr, value );                                                                               \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   bool x##Del( T const & value ) {                                                                                  \
      auto const node = x##_.extract( value );                                                                       \
      if( !node.empty() )                                                                                            \
         this->tell( x##Attr, node.value() );                                                                        \
      return !node.empty();                                                                                          \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##DelAll() {                                                                                                \
      for( T const & value : x() )                                                                                   \
         x##Del( value );                                                                                            \
   }                                                                                                                 \
   static_assert( true )

// First in, first out, under ever-growing indexes. Only new elements are told, so that a reaction takes elements out
// without nesting.
#define VEK_QUEUE( T, x )                                                                                            \
 private:                                                                                                            \
   std::map<U32, T> x##_;                                                                                            \
   U32 x##Next_ = 0;                                                                                                 \
                                                                                                                     \
 public:                                                                                                             \
   VEK_ATTR_OF_( U32, x );                                                                                           \
   template<int = 0>                                                                                                 \
   U32 x##Enq( T const & value ) {                                                                                   \
      U32 const index = x##Next_++;                                                                                  \
      x##_.emplace( index, value );                                                                                  \
      this->tell( x##Attr, index );                                                                                  \
      return index;                                                                                                  \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   T x##Deq() { return x##_.empty() ? T{} : std::move( x##_.extract( x##_.begin() ).mapped() ); }                    \
   template<int = 0>                                                                                                 \
   T x##Front() const { return x##_.empty() ? T{} : x##_.begin()->second; }                                          \
   template<int = 0>                                                                                                 \
   auto x() const { return Vek::Walk( x##_, this ); }                                                                \
   template<int = 0>                                                                                                 \
   U32 x##s() const { return static_cast<U32>( x##_.size() ); }                                                      \
   static_assert( true )
