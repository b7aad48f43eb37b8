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
//  - An object whose last key moves on to another one may come back under another key. It has gone a minute later, or with
//    that key.
//  - Damage hides objects, but takes none away. A map or list that begins afresh has a minute to tell them again.
//  - So has everybody at the start, since others may have begun anew just as well. Whoever is told by then is there like any
//    other; the rest went while nobody followed. An agent that dies before that leaves it to the next one.
//  - Nobody is told from within a change. Each changed key is looked up, and no other. The map is read as a whole at the
//    start and after damage.
//
// What an object can be that no list names:
//
//    named      keys stand for it
//    left       they do, but it has left its list: it has gone, and has no counts until another key stands for it
//    unnamed    its last key was deleted: it has gone with the next look, unless another one comes before
//    moved on   its last key stands for another object: it is unnamed once that key is deleted, or a minute later
//    late       beside these, it may be told anew: it has gone a minute later, unless keys stand for it by then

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

   using Gone = std::function<void( Object const & )>;

   KeyMapFollower(
      Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path, Gone const & gone,
      std::function<bool( Object const & )> const & isListed = []( Object const & ) { return false; } )
      : KeyMap<Table>( entities, path ),
        table_( mountTable<Table>( entities, path, VekPlinx::notified ) ),
        birth_( table_ ? table_->entry().birth() : 0 ),
        gone_( gone ),
        isListed_( isListed ) {}

   // `stale` is for who lets the list alone decide over what was `counted` before: it is told what that lacks when the
   // minute is over, whatever the keys say.
   void start( std::vector<Object> const & counted = {}, Gone const & stale = {} ) {
      stale_ = stale;
      started_ = true;
      for( Object const & object : counted )
         handleToldAnew( object );
      readAll();
      timer_.timeMinIs( 0 );
      lateTimer_.timeMinIs( Vek::System::currentTime() + TableBirth::longestTelling );
   }

   void stop() {
      started_ = false;
      keys_.clear();
      names_.clear();
      unnamed_.clear();
      late_.clear();
      untold_.clear();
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
      bool const isListed = isListed_( object );
      if( auto const its = names_.find( object ); its != names_.end() )
         its->second.left = !isListed;
      if( isListed )
         return;
      unnamed_.erase( object );
      late_.erase( object );
      gone_( object );
   }

   void handleListed( Object const & object, TableBirth & list, U64 birth ) { // for a list in another agent's table
      if( list.isTelling( birth ) && !isListed_( object ) )
         handleToldAnew( object );
      else
         handleListed( object );
   }

   // Adds what an object has counted, unless it has gone.
   template<class Counters, class Counts>
   void count( Counters & counters, Object const & object, Counts const & counts, Plinx::Hint const & hint = {} ) {
      if( !counters.updateKnownEntry( object, counts, hint ) && admit( object ) )
         counters.updateCounterEntry( object, counts, hint );
   }

   // Takes up the key that was just looked up, of which nobody may have told yet. False: its object has gone, and may not
   // begin to have counts.
   bool admit( Object const & object ) {
      if( !started_ )
         return false;
      if( auto const & last = this->last(); countedOf( last.object ) == object && keyIs( last.key, &object ) ) {
         untold_.insert( last.key );
         timer_.timeMinIs( std::min( timer_.timeMin(), Vek::System::currentTime() + 1 ) );
      }
      return isNamed( object );
   }

   // As far as anybody knows. Everything may be while nobody follows.
   bool isThere( Object const & object ) const {
      auto const its = unnamed_.find( object );
      return !started_ || isNamed( object ) || ( its != unnamed_.end() && !its->second.until )
         || late_.contains( object ) || isListed_( object );
   }

   virtual ~KeyMapFollower() = default;

 protected:
   using Entry = typename Table::Entry;

   virtual void handleTold( Key const & ) {}               // of a change, also while nobody follows
   virtual void handleKey( Key const &, Entry const * ) {} // as the map has it now; null: it has gone

   bool isStarted() const { return started_; }

   bool isNamed( Object const & object ) const { // by a key, unless it has left the list
      auto const its = names_.find( object );
      return its != names_.end() && !its->second.left;
   }

   void read( Key const & key ) {
      try {
         bool isThere;
         Entry const entry = table_->entry().safeLookup( key, isThere );
         take( key, isThere ? &entry : nullptr );
      } catch( Ilvon::Exception const & exception ) {
         table_->entry().doCorruptionDetected( exception.msg() );
         isWhole_ = false;
      }
   }

   Vek::Ptr<Table const> const table_; // null: something else is there

 private:
   struct Name {
      U32 keys = 0;      // that stand for it
      bool left = false; // the list, while they did
   };

   struct MovedOn { // the last key of an object
      Key key;
      Vek::Seconds until; // it may come back; 0: the key was deleted
   };

   void handleChange( Key const & key ) {
      handleTold( key );
      if( !started_ )
         return;
      untold_.erase( key );
      read( key );
      timer_.timeMinIs( 0 );
   }

   void take( Key const & key, Entry const * entry ) {
      if( entry && !isObject( entry->object ) )
         return;
      keyIs( key, entry ? &countedOf( entry->object ) : nullptr );
      handleKey( key, entry );
   }

   bool keyIs( Key const & key, Object const * object ) { // null: it stands for none. False: nothing new
      auto const its = keys_.find( key );
      if( its == keys_.end() ? !object : object && its->second == *object )
         return false;
      if( its != keys_.end() ) {
         Object const former = its->second;
         keys_.erase( its );
         if( auto const name = names_.find( former ); --name->second.keys == 0 ) {
            if( !name->second.left )
               unnamed_.emplace(
                  former, MovedOn{ key, object ? Vek::System::currentTime() + TableBirth::longestTelling : 0 } );
            names_.erase( name );
         }
      }
      if( object ) {
         keys_.emplace( key, *object );
         Name & name = names_[ *object ];
         ++name.keys;
         name.left = false;
         unnamed_.erase( *object );
         if( !stale_ )
            late_.erase( *object ); // it is there like any other
      }
      return true;
   }

   bool isTelling() { return table_ && birth_.isTelling( table_->entry().birth() ); }

   bool readAll() { // false: not everything can be seen yet
      isWhole_ = true;
      if( !table_ )
         return true;
      std::vector<Key> known;
      for( auto const & [ key, object ] : keys_ )
         known.push_back( key );
      for( Key const & key : known )
         if( isWhole_ )
            read( key );
      for( Entry const & entry : table_->entry() )
         take( entry.key, &entry );
      return isWhole_ = isWhole_ && table_->entry().complete();
   }

   void handleTimer() {
      if( !started_ )
         return;
      std::erase_if( untold_, [ this ]( Key const & key ) {
         bool const isThere = mayHold( table_->entry(), key );
         isWhole_ = isWhole_ && isThere; // others may be untold, too, that stand for the same object by now
         return !isThere;
      } );
      if( !isWhole_ && !readAll() ) { // who has lost its keys may have others in the damaged part
         timer_.timeMinIs( Vek::System::currentTime() + 1 );
         return;
      }
      bool const isLate = isTelling();
      Vek::Seconds const now = Vek::System::currentTime();
      Vek::Seconds next = Vek::never;
      std::vector<Object> keyless;
      std::erase_if( unnamed_, [ & ]( auto const & its ) {
         auto const & [ object, movedOn ] = its;
         if( now < movedOn.until && keys_.contains( movedOn.key ) && !isLate ) {
            next = std::min( next, movedOn.until );
            return false;
         }
         keyless.push_back( object );
         return true;
      } );
      for( Object const & object : keyless )
         if( late_.contains( object ) || isListed_( object ) )
            continue;
         else if( isLate )
            handleToldAnew( object );
         else
            gone_( object );
      timer_.timeMinIs( std::min( { timer_.timeMin(), next, untold_.empty() ? Vek::never : now + 1 } ) );
   }

   void handleLateTimer() {
      if( !started_ )
         return;
      if( !isWhole_ ) {
         lateTimer_.timeMinIs( Vek::System::currentTime() + 1 );
         return;
      }
      Gone const stale = std::exchange( stale_, {} ); // later on, keys count again
      for( Object const & object : std::exchange( late_, {} ) )
         if( !isListed_( object ) && ( stale || !names_.contains( object ) ) ) {
            unnamed_.erase( object );
            ( stale ? stale : gone_ )( object );
         }
   }

   TableBirth birth_;
   Gone const gone_;
   std::function<bool( Object const & )> const isListed_;
   Gone stale_;
   bool started_ = false;
   bool isWhole_ = true;                         // all that is there has been read
   std::unordered_map<Key, Object> keys_;        // what each stands for
   std::unordered_map<Object, Name> names_;      // named, or left
   std::unordered_map<Object, MovedOn> unnamed_; // or moved on
   std::unordered_set<Object> late_;
   std::unordered_set<Key> untold_; // counted before anybody told of them: nobody may tell when they go, either
   Vek::Watch<Table const> const watch_{ table_, this, { { Table::entryAttr, &KeyMapFollower::handleChange } } };
   Vek::Timer timer_{ Vek::activityManager().clock(), this, &KeyMapFollower::handleTimer };
   Vek::Timer lateTimer_{ Vek::activityManager().clock(), this, &KeyMapFollower::handleLateTimer };
};

} // namespace KoraCounters
