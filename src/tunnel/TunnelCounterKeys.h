#pragma once
// Which tunnel a counter of packets that leave stands for, by its address and FAP.

#include "feature/ActiveCounterKeys.h"
#include "features/Routing.h"

namespace KoraCounters {

struct TunnelCounterKeys : ActiveCounterKeys {
   // `level` is that of traces of the list, `reaction` what those of keys begin with. A `feature` is named where a key
   // comes while it isn't counted.
   TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace, U32 level,
      char const * reaction, Gone const & gone, char const * feature = nullptr )
      : ActiveCounterKeys( entities,
         { "hardware/kora/tunnel/counterkeyinfo", "hardware/counter/tunnel/activecounterkeys" }, trace, level, gone ),
        reaction_( reaction ),
        feature_( feature ) {}

   static bool isTunnelId( CounterIndex index ) { return index <= Tunnel::TunnelTable::TunnelId::bounds.max; }

   // None: no tunnel has such an index.
   static std::optional<Tunnel::TunnelTable::TunnelId> tunnelId( CounterIndex index ) {
      return isTunnelId( index ) ? std::optional<Tunnel::TunnelTable::TunnelId>( index ) : std::nullopt;
   }

 private:
   void handleTold( CounterHwKey const & key ) override {
      VEK_TRACE( trace_, 1, reaction_, " counterHwKey: ", key );
      if( feature_ && !isStarted() )
         VEK_TRACE( trace_, 3, reaction_, " ", feature_, " counter feature is not initialzed!" );
   }

   char const * const reaction_;
   char const * const feature_;
};

} // namespace KoraCounters
