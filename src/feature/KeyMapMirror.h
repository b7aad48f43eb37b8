/*
 * Extends the key map follower by a copy for others to read. The base reads the followed table and
 * hands each result to handleKey(), which writes or deletes the same key in the mirror, while
 * handleTold() only traces. start() also drops what an earlier agent left behind, and stop()
 * empties the mirror.
 */
#pragma once
// A followed key map, of which others are shown what has been taken up: path/status is a copy of path/config while the
// feature counts, and empty else.
//
//    KeyMapMirror<Hardware::Kora::DecapGroupCounterHwKeyMapTable> mirror_{ commonSmInfo()->entityManager(),
//       "hardware/kora/counter/decapGroup/counterkeymap", trace, "handleCounterKeyMapConfig", "DecapGroup", " decapIp: ",
//       [ this ]( Nelto::IpGenAddr const & decapIp ) { decapGroupCounters_.deleteCounterEntry( decapIp ); } };

#include "feature/KeyMapFollower.h"

namespace KoraCounters {

// start() and stop() hide those of the base, which aren't virtual, so they have to be called on
// this type. The trace and the three texts aren't copied and have to outlive the object.
template<class Table>
class KeyMapMirror final : public KeyMapFollower<Table> {
 public:
   using typename KeyMapFollower<Table>::Key;
   using typename KeyMapFollower<Table>::Object;

   // `reaction`, `feature` and `label` are for traces.
   KeyMapMirror( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path,
      Vek::Trace const & trace, char const * reaction, char const * feature, char const * label,
      std::function<void( Object const & )> const & gone )
      : KeyMapFollower<Table>( entities, path + "/config", gone ),
        trace_( trace ),
        reaction_( reaction ),
        feature_( feature ),
        label_( label ),
        mirror_( mountTable<Table>( entities, path + "/status", VekPlinx::writer ) ) {
      // start(), stop() and handleKey() use the tables without asking again.
      VEK_ASSERT( this->table_ && mirror_ );
   }

   void start( std::vector<Object> const & counted = {} ) {
      KeyMapFollower<Table>::start( counted );
      // The base doesn't know keys that only the mirror holds. read() finds them absent from the
      // config and calls handleKey() with null, which deletes them.
      for( auto const & mirrored : mirror_->entry() ) // by an earlier agent
         this->read( mirrored.key );
   }

   void stop() {
      // This comes first, so that later changes are traced but don't fill the mirror again.
      KeyMapFollower<Table>::stop();
      for( auto const & mirrored : mirror_->entry() )
         mirror_->entry().del( mirrored.key );
   }

 private:
   using typename KeyMapFollower<Table>::Entry;

   void handleTold( Key const & key ) override {
      auto const & [ counterPtr, scope ] = key;
      VEK_TRACE( trace_, 1, reaction_, " counterPtr: ", counterPtr );
      if( !this->isStarted() )
         VEK_TRACE( trace_, 3, reaction_, " ", feature_, " counter feature is not initialzed!" );
   }

   void handleKey( Key const & key, Entry const * entry ) override {
      auto const & [ counterPtr, scope ] = key;
      auto const mirrored = mirror_->entry().lookup( key );
      if( entry ) {
         // When the base reads everything again, it can bring a key twice; an unchanged one is
         // neither written nor traced.
         if( mirrored == *entry )
            return;
         VEK_TRACE( trace_, 1, reaction_, " Add counterPtr: ", counterPtr, label_, entry->object );
         mirror_->entry().is( *entry );
      } else if( mirrored ) {
         // The base has already taken the key off its object. If keys 7 and 9 stand for one
         // object, deleting 7 traces the key alone, and deleting 9 the object as well.
         if( !this->isNamed( mirrored->object ) )
            VEK_TRACE( trace_, 1, reaction_, " Remove counterPtr: ", key, label_, mirrored->object );
         VEK_TRACE( trace_, 1, reaction_, " Remove key from counterKeyMapStatus: ", key, label_, mirrored->object );
         mirror_->entry().del( key );
      } else
         VEK_TRACE( trace_, 1, reaction_, " CounterPtr: ", counterPtr, " not found." );
   }

   Vek::Trace const & trace_;
   char const * const reaction_;
   char const * const feature_;
   char const * const label_;
   Vek::Ptr<Table> const mirror_;
};

} // namespace KoraCounters
