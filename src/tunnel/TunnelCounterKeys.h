#pragma once
// Which tunnel a counter of packets that leave stands for, by its address and FAP.

#include "feature/ActiveCounterKeys.h"
#include "features/Routing.h"

namespace KoraCounters {

struct TunnelCounterKeys : ActiveCounterKeys {
   // `level` is that of traces of the list, `reaction` what those of keys begin with.
   TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace, U32 level,
      char const * reaction, Gone const & gone )
      : ActiveCounterKeys( entities,
         { "hardware/kora/tunnel/counterkeyinfo", "hardware/counter/tunnel/activecounterkeys" }, trace, level, gone ),
        reaction_( reaction ) {}

   static bool isTunnelId( CounterIndex index ) { return index <= Tunnel::TunnelTable::TunnelId::bounds.max; }

   // None: no tunnel has such an index.
   static std::optional<Tunnel::TunnelTable::TunnelId> tunnelId( CounterIndex index ) {
      return isTunnelId( index ) ? std::optional<Tunnel::TunnelTable::TunnelId>( index ) : std::nullopt;
   }

 private:
   void handleTold( CounterHwKey const & key ) override { VEK_TRACE( trace_, 1, reaction_, " counterHwKey: ", key ); }

   char const * const reaction_;
};

} // namespace KoraCounters
