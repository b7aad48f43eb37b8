#pragma once
// Which tunnel a counter of packets that leave stands for, by its address and FAP.

#include "feature/ActiveCounterKeys.h"
#include "features/Routing.h"

namespace KoraCounters {

struct TunnelCounterKeys : ActiveCounterKeys {
   TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace, U32 level,
      std::function<void( CounterIndex const & )> const & gone )
      : ActiveCounterKeys( entities,
         { "hardware/kora/tunnel/counterkeyinfo", "hardware/counter/tunnel/activecounterkeys" }, trace, level,
         gone ) {}

   static bool isTunnelId( CounterIndex index ) { return index <= Tunnel::TunnelTable::TunnelId::bounds.max; }

   // None: no tunnel has such an index.
   static std::optional<Tunnel::TunnelTable::TunnelId> tunnelId( CounterIndex index ) {
      return isTunnelId( index ) ? std::optional<Tunnel::TunnelTable::TunnelId>( index ) : std::nullopt;
   }
};

} // namespace KoraCounters
