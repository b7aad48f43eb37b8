/*
 * Ties shared tables and arrays to the attributes of an entity. The two macros give an entity a
 * private collection member and the accessors around it; during construction each collection
 * enters itself in the list at beingMade, if one is set. Whoever holds that list can open the
 * collections through the virtual calls without knowing their key or record types. For maps, a
 * local write through the accessors and a change found by tellChanges end in the same callback,
 * which calls the entity's tell with the key; arrays tell no keys.
 */
#pragma once
// Tables and arrays in shared memory as attributes of an entity, one line each:
//
//    struct AllDropCounterDir : Vek::Entity {
//       PLINX_MAP( IntfId, DropCounter, counter );   // a record's first field is its key
//    };
//
// What users rely on, beyond plinx/Storage.h:
//  - They work like other attributes, but every write tells its key, an equal record too.
//  - An entity that nobody mounted keeps them in private memory. VekPlinx::Mount puts them into files.
//  - What another process writes is told from the loop soon after, where the mount asked for it.

#include "plinx/Storage.h"
#include "vek/Entity.h"

namespace VekPlinx {

// What a mount does with each table or array of an entity.
class Collection {
 public:
   // Runs before the derived part exists, so the virtual functions may be called through the list
   // only once the entity is complete. The list has the order in which the members are declared.
   // With beingMade null the collection goes unlisted.
   explicit Collection( char const * name ) : name_( name ) {
      if( beingMade )
         beingMade->push_back( this );
   }

   virtual ~Collection() = default;

   // The list holds addresses of collections, and the callback made in PLINX_MAP holds that of its
   // entity. A copied callback would still tell the first entity, so entities with such members
   // get no implicit copy or move either.
   Collection( Collection const & ) = delete;
   Collection & operator=( Collection const & ) = delete;

   char const * name() const { return name_; }

   virtual void writerIs( Vek::String const & path, U32 entries ) = 0;
   virtual void readerIs( Vek::String const & path ) = 0;
   virtual void followChanges() {} // from now on: a copy of each key is kept for that
   virtual void tellChanges() {}   // that another process made since the last call

   // The pointers are not owned, and a destroyed collection does not take itself out, so the list
   // must not be used once the entity is gone.
   static std::vector<Collection *> * beingMade; // takes the collections of an entity under construction

 private:
   // Only the pointer is kept; the macros pass a string literal, which lasts as long as the
   // program.
   char const * const name_;
};

template<class K, class R>
class MapCollection : public Collection, public Plinx::Map<K, R> {
 public:
   // tell must hold a function: calling an empty std::function throws std::bad_function_call.
   MapCollection( char const * name, std::function<void( K const & )> tell )
      : Collection( name ),
        tell_( std::move( tell ) ) {}

   // The qualified name is needed, since this override hides the table's function of the same name
   // and a plain call would end up here again.
   void writerIs( Vek::String const & path, U32 entries ) override { Plinx::Map<K, R>::writerIs( path, entries ); }

   void readerIs( Vek::String const & path ) override { Plinx::Map<K, R>::readerIs( path, false ); }

   // The keys that this call of changes() gives are dropped; tellChanges passes on those of later
   // calls.
   void followChanges() override { this->changes(); }

   void tellChanges() override {
      for( K const & key : this->changes() )
         tell_( key );
   }

   // The macros call this after they changed the table, so whoever reacts to the key already reads
   // the new state.
   void tell( K const & key ) const { tell_( key ); }

 private:
   std::function<void( K const & )> const tell_;
};

// Keeps the empty followChanges and tellChanges of Collection, so a mount can treat arrays and
// maps alike.
template<class T>
class ArrayCollection : public Collection, public Plinx::Array<T> {
 public:
   using Collection::Collection;

   // entries is a least size, never a limit. With entries 100, a file of 40 numbers grows to 100,
   // where 0 to 39 stay and the new ones are 0; a file of 200 stays at 200. If the file cannot be
   // made, the array is left detached with size 0, and the resize below then gives it 100 numbers
   // in private memory.
   void writerIs( Vek::String const & path, U32 entries ) override {
      Plinx::Array<T>::writerIs( path );
      if( entries > this->size() )
         this->resize( entries );
   }

   void readerIs( Vek::String const & path ) override { Plinx::Array<T>::readerIs( path ); }
};

// Turns sizes and alignments into a type: a key of 4 bytes aligned to 4 with a record of 16 bytes
// aligned to 8 gives index_sequence<4, 4, 16, 8>. hasTable takes it as a parameter, so overload
// resolution can answer at compile time whether an entity has a map of that layout.
template<class K, class R>
using Layout = std::index_sequence<sizeof( K ), alignof( K ), sizeof( R ), alignof( R )>;

} // namespace VekPlinx

// A missing key reads as R(), so only x##Has tells it from a stored default record. x##Is and
// x##Commit copy the key before they touch the table, and x##Del tells the key of the removed
// record, because the one passed in may refer into the table, as it can from x##DelAll. Deleting a
// missing key tells nothing. Changes made directly through x() are not told; after one through
// entry, x##Commit does it. The closing static_assert takes the semicolon after the macro.
#define PLINX_MAP( K, R, x )                                                                                         \
 private:                                                                                                            \
   VekPlinx::MapCollection<K, R> x##_{ #x, [ this ]( K const & key ) { this->tell( x##Attr, key ); } };              \
                                                                                                                     \
 public:                                                                                                             \
   static constexpr bool hasTable( VekPlinx::Layout<K, R> ) { return true; }                                         \
   VEK_ATTR_OF_( K, x );                                                                                             \
   template<int = 0>                                                                                                 \
   R x( K const & key ) const {                                                                                      \
      return x##_.lookup( key ).value_or( R() );                                                                     \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   bool x##Has( K const & key ) const {                                                                              \
      return x##_.lookup( key ).has_value();                                                                         \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##Is( R const & record ) {                                                                                  \
      K const key = Plinx::Table<K, R>::keyOf( record );                                                             \
      x##_.is( record );                                                                                             \
      x##_.tell( key );                                                                                              \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   R x##Del( K const & key ) {                                                                                       \
      std::optional<R> const removed = x##_.del( key );                                                              \
      if( removed )                                                                                                  \
         x##_.tell( Plinx::Table<K, R>::keyOf( *removed ) );                                                         \
      return removed.value_or( R() );                                                                                \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##DelAll() {                                                                                                \
      for( R const & record : x##_ )                                                                                 \
         x##Del( Plinx::Table<K, R>::keyOf( record ) );                                                              \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##Commit( R const * record ) { /* after a change through x().entry( key ) */                                \
      K const key = Plinx::Table<K, R>::keyOf( *record );                                                            \
      x##_.commit( record );                                                                                         \
      x##_.tell( key );                                                                                              \
   }                                                                                                                 \
   Plinx::Map<K, R> & x() { return x##_; }                                                                           \
   Plinx::Map<K, R> const & x() const { return x##_; }                                                               \
   static_assert( true )

// Reads beyond the end give T(); writes there change nothing and leave a trace. With size 100,
// index 99 is the last that can be written. A new array has size 0, so it needs a mount with
// entries or x().resize() before a write can land. One opened for reading also has no numbers of
// its own, so writes to it are dropped with the same trace.
#define PLINX_ARRAY( T, x )                                                                                          \
 private:                                                                                                            \
   VekPlinx::ArrayCollection<T> x##_{ #x };                                                                          \
                                                                                                                     \
 public:                                                                                                             \
   template<int = 0>                                                                                                 \
   T x( U32 index ) const {                                                                                          \
      return x##_[ index ];                                                                                          \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##Is( U32 index, T const & value ) {                                                                        \
      if( !x##_.is( index, value ) )                                                                                 \
         x##_.doCorruptionDetected( "Write beyond the end of " #x );                                                 \
   }                                                                                                                 \
   template<int = 0>                                                                                                 \
   void x##Inc( U32 index, T const & delta ) {                                                                       \
      if( !x##_.inc( index, delta ) )                                                                                \
         x##_.doCorruptionDetected( "Write beyond the end of " #x );                                                 \
   }                                                                                                                 \
   Plinx::Array<T> & x() { return x##_; }                                                                            \
   Plinx::Array<T> const & x() const { return x##_; }                                                                \
   static_assert( true )
