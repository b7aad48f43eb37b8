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
//  - Keys that move on to another object leave the former one as it is, until the last of them has gone, too: it may come
//    back under another one.
//  - Damage hides objects, but takes none away. A map that begins afresh has a minute to tell them again.
//  - What was counted before start() and isn't told yet stays for a minute, since others may have begun anew just as well.
//    Whoever is told by then is there like any other; the rest went while nobody followed. An agent that dies before that
//    leaves it to the next one.
//  - Nobody is told from within a change. The map is looked through as a whole soon after, once for all that has changed,
//    and never for more than a twentieth of the time.

#include "feature/KeyMap.h"
#include "feature/TableBirth.h"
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
        birth_( table_ ? table_->entry().birth() : 0 ),
        gone_( gone ),
        isListed_( isListed ) {}

   using Stale = std::function<void( std::vector<Object> const & )>;

   // `stale` is for who lets the list alone decide over what was `counted` before: it is told what that lacks when the
   // minute is over, whatever the keys say.
   void start( std::vector<Object> const & counted = {}, Stale const & stale = {} ) {
      stale_ = stale;
      started_ = true;
      for( Object const & object : counted )
         handleToldAnew( object );
      watch_.notifierIs( table_ );
      look();
      timer_.timeMinIs( Vek::never );
   }

   void stop() {
      started_ = false;
      watch_.notifierIs( nullptr );
      timer_.timeMinIs( Vek::never );
      lateTimer_.timeMinIs( Vek::never );
      names_.clear();
      left_.clear();
      late_.clear();
   }

   // Who told of it has begun anew, and may tell of it once more within a minute.
   void handleToldAnew( Object const & object ) {
      if( !started_ )
         return;
      late_.insert( object );
      lateTimer_.timeMinIs( Vek::System::currentTime() + TableBirth::longestTelling );
   }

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
      go( object );
   }

   void handleListed( Object const & object, TableBirth & list, U64 birth ) { // for a list in another agent's table
      if( !isListed_( object ) && list.isTelling( birth ) )
         handleToldAnew( object );
      else
         handleListed( object );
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
      names_.try_emplace( object, Name{ {}, walk_ } ); // its key may go again before the next look
      return true;
   }

   // As far as anybody knows. Everything may be while nobody follows.
   bool isThere( Object const & object ) const {
      return !started_
         || ( !left_.contains( object ) && ( isNamed( object ) || late_.contains( object ) || isListed_( object ) ) );
   }

   virtual ~KeyMapFollower() = default;

 protected:
   virtual void handleLooked() {} // through the whole map

   bool isStarted() const { return started_; }

   Vek::Ptr<Table const> const table_; // null: something else is there

 private:
   struct Name {
      std::vector<Key> keys; // when it was found last; none: only counted yet
      U32 walk = 0;          // in which that was
   };

   bool isNamed( Object const & object ) const {
      auto const its = names_.find( object );
      return its != names_.end() && its->second.walk >= look_;
   }

   void go( Object const & object ) {
      late_.erase( object );
      gone_( object );
   }

   void handleChange( Key const & key ) {
      if( !left_.empty() )
         if( auto const object = this->object( key ) ) {
            auto const its = names_.find( countedOf( *object ) );
            if( !isNamed( countedOf( *object ) )
               || std::ranges::find( its->second.keys, key ) == its->second.keys.end() )
               left_.erase( countedOf( *object ) ); // back, under another key
         }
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

   void handleLateTimer() {
      if( !started_ )
         return;
      if( !look() ) {
         lateTimer_.timeMinIs( Vek::System::currentTime() + TableBirth::longestTelling );
         return;
      }
      std::vector<Object> stale;
      for( Object const & object : std::exchange( late_, {} ) )
         if( !isListed_( object ) && ( stale_ || !names_.contains( object ) ) )
            stale.push_back( object );
      if( stale_ )
         stale_( stale );
      else
         std::ranges::for_each( stale, gone_ );
   }

   bool look() { // false: not everything can be seen yet
      if( !table_ )
         return true;
      auto const & entries = table_->entry();
      U32 const lastLook = std::exchange( look_, walk_ + 1 );
      do {
         ++walk_;
         for( auto const & entry : entries )
            if( isObject( entry.object ) ) {
               Name & its = names_[ countedOf( entry.object ) ];
               if( std::exchange( its.walk, walk_ ) != walk_ )
                  its.keys.clear();
               its.keys.push_back( entry.key );
            }
         if( !entries.complete() ) // the others may stand in the damaged part
            return false;
         if( birth_.isNew( entries.birth() ) ) {
            for( auto const & [ object, name ] : std::exchange( names_, {} ) )
               handleToldAnew( object );
            look();
            return false;
         }
      } while( walk_ == look_ && std::ranges::any_of( names_, [ & ]( auto const & its ) {
         return its.second.walk >= lastLook && its.second.walk < look_; // it may have moved behind the first walk
      } ) );
      std::vector<Object> gone;
      std::erase_if( names_, [ & ]( auto const & its ) {
         auto const & [ object, name ] = its;
         if( name.walk >= look_
            || std::ranges::any_of( name.keys, [ & ]( Key const & key ) { return mayHold( entries, key ); } ) )
            return false;
         if( !isListed_( object ) && !( stale_ && late_.contains( object ) ) ) // else the list may yet name it
            gone.push_back( object );
         return true;
      } );
      std::erase_if( left_, [ this ]( Object const & object ) { return !names_.contains( object ); } );
      std::ranges::for_each( gone, [ this ]( Object const & object ) { go( object ); } );
      handleLooked();
      return true;
   }

   TableBirth birth_;
   std::function<void( Object const & )> const gone_;
   std::function<bool( Object const & )> const isListed_;
   Stale stale_;
   bool started_ = false;
   std::unordered_map<Object, Name> names_;
   std::unordered_set<Object> left_; // the list, while a key still stood for them
   std::unordered_set<Object> late_; // counted before; whether they are there is told in the end
   U32 walk_ = 0;                    // through the map
   U32 look_ = 0;                    // the first walk of the last look
   Vek::Seconds nextLook_ = 0;       // not before
   Vek::Watch<Table const> watch_{ this, { { Table::entryAttr, &KeyMapFollower::handleChange } } };
   Vek::Timer timer_{ Vek::activityManager().clock(), this, &KeyMapFollower::handleTimer };
   Vek::Timer lateTimer_{ Vek::activityManager().clock(), this, &KeyMapFollower::handleLateTimer };
};

} // namespace KoraCounters
