#pragma once
// Follows the key map of another agent while a feature counts, and tells which of the counted objects have gone:
//
//    KeyMapFollower<Hardware::Kora::VtepDecapCounterHwKeyMapTable> counterKeyMap_{ entities, "path",
//       [ this ]( IpGenAddr const & vtep ) { counters_.deleteCounterEntry( vtep ); },
//       [ this ]( IpGenAddr const & vtep ) { return vtepExists( vtep ); } };
//
//    setupCounterMemory():    counterKeyMap_.start( keysOf( counters_ ) );
//    cleanupCounterMemory():  counterKeyMap_.stop();
//    updateCounters():        counterKeyMap_.count( counters_, object, counts, hint );
//
// What users rely on:
//  - An object is there as long as a key stands for it, or a list of the feature's own names it. When neither does any
//    more, it has gone. So has one that leaves the list: its last records may still be on their way then, and don't
//    bring it back. It comes back with the list, or under another key.
//  - A key that moves on to another object leaves the former one as it is, until that key has gone, too: it may come back
//    under another one.
//  - Damage hides objects, but takes none away.
//  - What went while nobody followed is told by start(). An agent that dies while it is told is told again when it starts.
//  - Nobody is told from within a change. The map is looked through as a whole soon after, once for all that has changed,
//    and never for more than a twentieth of the time.

#include "flex/KeyMap.h"
#include "flexcounters/CounterPublisher.h"

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace KoraCounters {

template<class Key, class Counts>
std::vector<Key> keysOf( Uxo::FlexCounter::CounterPublisher<Key, Counts> & counters ) {
   std::vector<Key> keys;
   counters.forEachKey( [ & ]( Key const & key ) { keys.push_back( key ); } );
   return keys;
}

// What an object's counts are kept under: for a sampled flow the flow itself, wherever it comes in.
template<class Object>
Object const & countedOf( Object const & object ) {
   return object;
}

inline FlowTracking::IpFlowKey const & countedOf( Hardware::Kora::SampledFlow const & flow ) { return flow.flowKey; }

template<class Table>
class KeyMapFollower : public KeyMap<Table> {
 public:
   using typename KeyMap<Table>::Key;
   using Object = std::remove_cvref_t<decltype( countedOf( typename KeyMap<Table>::Object() ) )>;

   KeyMapFollower(
      Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path,
      std::function<void( Object const & )> const & gone,
      std::function<bool( Object const & )> const & isListed = []( Object const & ) { return false; } )
      : KeyMap<Table>( entities, path ),
        table_( mountTable<Table>( entities, path, VekPlinx::notified ) ),
        gone_( gone ),
        isListed_( isListed ) {}

   // Of what was counted before is told, too, what has gone. Who lets the list alone decide over that gives none, and
   // calls handleListed() for each.
   void start( std::vector<Object> const & counted = {} ) {
      for( Object const & object : counted )
         names_.try_emplace( object );
      started_ = true;
      watch_.notifierIs( table_ );
      look();
      timer_.timeMinIs( Vek::never );
   }

   void stop() {
      started_ = false;
      watch_.notifierIs( nullptr );
      timer_.timeMinIs( Vek::never );
      names_.clear();
      left_.clear();
   }

   bool isListed( Object const & object ) const { return isListed_( object ); }

   // The list names an object now, or doesn't.
   void handleListed( Object const & object ) {
      if( !started_ )
         return;
      if( isListed_( object ) ) {
         left_.erase( object );
         return;
      }
      left_.insert( object );
      lookSoon(); // what no key stands for is forgotten soon
      gone_( object );
   }

   // Adds what an object has counted, unless it has gone.
   template<class Counters, class Counts>
   void count( Counters & counters, Object const & object, Counts const & counts, Plinx::Hint const & hint = {} ) {
      if( !counters.updateKnownEntry( object, counts, hint ) && begins( object ) )
         counters.updateCounterEntry( object, counts, hint );
   }

   // Whether an object that has no counts yet may have some now. Else it has gone.
   bool begins( Object const & object ) {
      if( !started_ || left_.contains( object ) )
         return false;
      names_.try_emplace( object ); // its key may go again before the next look
      return true;
   }

   virtual ~KeyMapFollower() = default;

 protected:
   bool isNamed( Object const & object ) const { return names_.contains( object ); }

   virtual void handleLooked() {} // through the whole map

   Vek::Ptr<Table const> const table_; // null: something else is there

 private:
   struct Name {
      std::optional<Key> key; // one of them; none: only counted yet
      U32 look = 0;           // in which it was found
   };

   void handleChange( Key const & key ) {
      if( !left_.empty() )
         if( auto const object = this->object( key ) )
            if( auto const its = names_.find( countedOf( *object ) ); its == names_.end() || its->second.key != key )
               left_.erase( countedOf( *object ) ); // back, under another key
      lookSoon();
   }

   void lookSoon() {
      if( timer_.timeMin() == Vek::never )
         timer_.timeMinIs( nextLook_ );
   }

   void handleTimer() {
      if( !started_ )
         return;
      Vek::Seconds const begin = Vek::System::currentTime();
      look();
      Vek::Seconds const end = Vek::System::currentTime();
      nextLook_ = end + 20 * ( end - begin );
   }

   bool isAnyMissing() const {
      return std::any_of(
         names_.begin(), names_.end(), [ this ]( auto const & its ) { return its.second.look != look_; } );
   }

   void look() {
      if( !table_ )
         return;
      auto const & entries = table_->entry();
      ++look_;
      for( U32 walk = 0; walk == 0 || ( walk == 1 && isAnyMissing() );
           ++walk ) { // it may have moved behind the first one
         for( auto const & entry : entries )
            if( isObject( entry.object ) )
               names_[ countedOf( entry.object ) ] = { entry.key, look_ };
         if( !entries.complete() ) // the others may stand in the damaged part
            return;
      }
      std::erase_if( names_, [ & ]( auto const & its ) {
         auto const & [ object, name ] = its;
         if( name.look == look_ || ( name.key && mayHold( entries, *name.key ) ) )
            return false;
         if( !isListed_( object ) )
            gone_( object );
         return true;
      } );
      std::erase_if( left_, [ this ]( Object const & object ) { return !names_.contains( object ); } );
      handleLooked();
   }

   std::function<void( Object const & )> const gone_;
   std::function<bool( Object const & )> const isListed_;
   bool started_ = false;
   std::unordered_map<Object, Name> names_;
   std::unordered_set<Object> left_; // the list, while a key still stood for them
   U32 look_ = 0;
   Vek::Seconds nextLook_ = 0; // not before
   Vek::Watch<Table const> watch_{ this, { { Table::entryAttr, &KeyMapFollower::handleChange } } };
   Vek::Timer timer_{ Vek::activityManager().clock(), this, &KeyMapFollower::handleTimer };
};

} // namespace KoraCounters
