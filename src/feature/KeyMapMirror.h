#pragma once
// A followed key map, of which others are shown what has been taken up: path/status is a copy of path/config while the
// feature counts, and empty else.
//
//    KeyMapMirror<Hardware::Kora::DecapGroupCounterHwKeyMapTable> mirror_{ commonSmInfo()->entityManager(),
//       "hardware/kora/counter/decapGroup/counterkeymap", trace, "handleCounterKeyMapConfig", "DecapGroup", " decapIp: ",
//       [ this ]( Nelto::IpGenAddr const & decapIp ) { decapGroupCounters_.deleteCounterEntry( decapIp ); } };

#include "feature/KeyMapFollower.h"

namespace KoraCounters {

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
      VEK_ASSERT( this->table_ && mirror_ );
   }

   void stop() {
      KeyMapFollower<Table>::stop();
      for( auto const & mirrored : mirror_->entry() )
         mirror_->entry().del( mirrored.key );
   }

 private:
   void traceChange( Key const & key ) {
      auto const & [ counterPtr, scope ] = key;
      VEK_TRACE( trace_, 1, reaction_, " counterPtr: ", counterPtr );
      if( !this->isStarted() )
         VEK_TRACE( trace_, 3, reaction_, " ", feature_, " counter feature is not initialzed!" );
      else if( !this->object( key ) && !mirror_->entry().lookup( key ) )
         VEK_TRACE( trace_, 1, reaction_, " CounterPtr: ", counterPtr, " not found." );
   }

   void handleLooked() override {
      for( auto const & [ key, object ] : mirror_->entry() ) {
         if( this->object( key ) )
            continue;
         if( !this->isThere( object ) )
            VEK_TRACE( trace_, 1, reaction_, " Remove counterPtr: ", key, label_, object );
         VEK_TRACE( trace_, 1, reaction_, " Remove key from counterKeyMapStatus: ", key, label_, object );
         mirror_->entry().del( key );
      }
      for( auto const & entry : this->table_->entry() ) {
         if( !isObject( entry.object ) || mirror_->entry().lookup( entry.key ) == entry )
            continue;
         auto const & [ counterPtr, scope ] = entry.key;
         VEK_TRACE( trace_, 1, reaction_, " Add counterPtr: ", counterPtr, label_, entry.object );
         mirror_->entry().is( entry );
      }
   }

   Vek::Trace const & trace_;
   char const * const reaction_;
   char const * const feature_;
   char const * const label_;
   Vek::Ptr<Table> const mirror_;
   Vek::Watch<Table const> const changes_{ this->table_, this, { { Table::entryAttr, &KeyMapMirror::traceChange } } };
};

} // namespace KoraCounters
