#pragma once
// Follows the key map of another agent, and tells when an object has really gone: no key stands for it any more. The
// mirror lies in shared memory, too, so that an agent which starts finds out what went while there was none.
//
//    KeyMapMirror<Hardware::Kora::DecapGroupCounterHwKeyMapTable> mirror_{ commonSmInfo()->entityManager(),
//       "hardware/kora/counter/decapGroup/counterkeymap", trace, "handleCounterKeyMapConfig", "DecapGroup",
//       " decapIp: ", this, &DecapGroupCounterControlSm::handleDecapIpGone };
//
// What users rely on:
//  - It follows between start() and stop(), which belong into setupCounterMemory() and cleanupCounterMemory().
//  - A key that moves on to another object leaves the former one as it is: that may come back under another key. Only
//    start() can't tell, and calls it gone unless some key stands for it.
//  - A key leaves the mirror last, so that an agent which dies while it is told is told again when it starts.
//  - object() looks into the agent's map itself, not into the mirror.

#include "flex/KeyMap.h"

#include <functional>

namespace KoraCounters {

template<class Table>
class KeyMapMirror {
 public:
   using Key = typename KeyMap<Table>::Key;
   using Object = typename KeyMap<Table>::Object;

   // The map is path/config, the mirror path/status. `reaction`, `feature` and `label` are for traces.
   template<class Owner>
   KeyMapMirror( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::String const & path,
      Vek::Trace const & trace, char const * reaction, char const * feature, char const * label, Owner * owner,
      void ( Owner::*gone )( Object const & ) )
      : trace_( trace ),
        reaction_( reaction ),
        feature_( feature ),
        label_( label ),
        gone_( [ owner, gone ]( Object const & object ) { ( owner->*gone )( object ); } ),
        keyMap_( entities, path + "/config" ),
        mirror_( mountTable<Table>( entities, path + "/status", VekPlinx::writer ) ),
        published_( mountTable<Table>( entities, path + "/config", VekPlinx::notified ), this,
           { { Table::entryAttr, &KeyMapMirror::handleKey } } ) {
      VEK_ASSERT( mirror_ && published_ );
   }

   Object const * object( Key const & key, Plinx::Hint const & hint = {} ) const {
      return keyMap_.object( key, hint );
   }

   void start() {
      started_ = true;
      for( auto const & mirrored : mirror_->entry() ) {
         auto const * const now = object( mirrored.key );
         if( now && *now == mirrored.object )
            continue;
         endUnlessPublished( mirrored.key, mirrored.object );
         mirror_->entry().del( mirrored.key );
      }
      for( auto const & entry : published_->entry() )
         if( isObject( entry.object ) )
            mirror_->entry().is( entry );
   }

   void stop() {
      started_ = false;
      for( auto const & mirrored : mirror_->entry() )
         mirror_->entry().del( mirrored.key );
   }

 private:
   void handleKey( Key const & key ) {
      auto const & [ counterPtr, scope ] = key;
      VEK_TRACE( trace_, 1, reaction_, " counterPtr: ", counterPtr );
      if( !started_ ) {
         VEK_TRACE( trace_, 3, reaction_, " ", feature_, " counter feature is not initialzed!" );
         return;
      }
      if( auto const * const now = object( key ) ) {
         VEK_TRACE( trace_, 1, reaction_, " Add counterPtr: ", counterPtr, label_, *now );
         mirror_->entry().is( { key, *now } );
      } else if( auto const mirrored = mirror_->entry().lookup( key ) ) {
         endUnlessPublished( key, mirrored->object );
         VEK_TRACE( trace_, 1, reaction_, " Remove key from counterKeyMapStatus: ", key, label_, mirrored->object );
         mirror_->entry().del( key );
      } else
         VEK_TRACE( trace_, 1, reaction_, " CounterPtr: ", counterPtr, " not found." );
   }

   void endUnlessPublished( Key const & key, Object const & object ) {
      for( auto const & entry : published_->entry() )
         if( entry.object == object )
            return;
      if( !published_->entry().complete() ) // it may stand in the damaged part
         return;
      VEK_TRACE( trace_, 1, reaction_, " Remove counterPtr: ", key, label_, object );
      gone_( object );
   }

   Vek::Trace const & trace_;
   char const * const reaction_;
   char const * const feature_;
   char const * const label_;
   std::function<void( Object const & )> const gone_;
   KeyMap<Table> const keyMap_;
   Vek::Ptr<Table> const mirror_;
   Vek::Watch<Table const> const published_;
   bool started_ = false;
};

} // namespace KoraCounters
