#pragma once
// What the chips' counter addresses stand for, as another agent tells in shared memory. A table that is absent, a key
// that is, and a record that is damaged or holds no such thing all give none.

#include "kora/KeyMaps.h"
#include "plinx/Mount.h"

namespace KoraCounters {

using Hardware::Kora::CounterHwKey;

// Whether bytes that another process wrote make a value of their type.
template<class T>
bool isSound( T const & value ) {
   if constexpr( requires { T::bounds; } )
      return value.value() >= T::bounds.min && value.value() <= T::bounds.max;
   else if constexpr( std::same_as<T, Nelto::IntfId> )
      return !reinterpret_cast<char const *>( &value )[ sizeof value - 1 ]; // the text ends in there
   else if constexpr( requires { T::vekFieldNames; } ) {
      bool all = true;
      value.vekFields( [ & ]( auto const &... fields ) { all = ( isSound( fields ) && ... ); } );
      return all;
   } else
      return true;
}

// Whether an entry stands for anything.
template<class Object>
bool isObject( Object const & object ) {
   if constexpr( std::same_as<Object, Nelto::IntfId> )
      if( object == Nelto::IntfId() )
         return false;
   return isSound( object );
}

// Whether another agent's table may hold a key: also while damage hides that.
template<class Key, class Record>
bool mayHold( Plinx::Map<Key, Record> const & table, Key const & key ) {
   try {
      bool present;
      table.safeLookup( key, present );
      return present;
   } catch( Ilvon::Exception const & exception ) {
      table.doCorruptionDetected( exception.msg() );
      return true;
   }
}

template<class Table>
class KeyMap {
 public:
   using Key = decltype( Table::Entry::key );
   using Object = decltype( Table::Entry::object );

   KeyMap( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path )
      : table_( mountTable<Table>( entities, path, VekPlinx::reader ) ) {}

   // Null: none. Else it holds until the next call. All in one piece, since every record passes through it.
   [[gnu::flatten]] Object const * object( Key const & key, Plinx::Hint const & hint = {} ) const {
      return table_ && table_->entry().lookup( key, entry_, hint ) && isObject( entry_.object ) ? &entry_.object
                                                                                                : nullptr;
   }

   bool isEmpty() const { return !table_ || !table_->entry().size(); } // no question for each record

   typename Table::Entry const & last() const { return entry_; } // that object() has found

 private:
   Vek::Ptr<Table const> const table_;
   mutable typename Table::Entry entry_; // the last one looked up
};

} // namespace KoraCounters
