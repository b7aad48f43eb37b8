#pragma once
// Which tunnel a counter of packets that leave stands for. Two tables of other agents tell: one by counter address and
// FAP, one of the tunnels that are to be counted whatever the chips do at the moment.
//
// What users rely on:
//  - The owner is told of a tunnel whose counts are to go: it is in neither table any more, or has left the second one.
//  - Nobody takes counts away for damage: a tunnel that it hides isn't told, and inUse() gives none meanwhile.

#include "features/Routing.h"
#include "flex/KeyMap.h"
#include "flexcounters/Tables.h"

#include <set>

namespace KoraCounters {

class TunnelCounterKeys {
 public:
   using CounterIndex = FlexCounters::CounterIndex;

   template<class Owner>
   TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace, Owner * owner,
      void ( Owner::*gone )( CounterIndex ) )
      : TunnelCounterKeys( entities, trace, [ owner, gone ]( CounterIndex index ) { ( owner->*gone )( index ); } ) {}

   // Null: none. Else it holds until the next call.
   CounterIndex const * counterIndex( CounterHwKey const & key, Plinx::Hint const & hint = {} ) const;

   std::optional<std::set<CounterIndex>> inUse() const;

   static bool isTunnelId( CounterIndex index ) { return index <= Tunnel::TunnelTable::TunnelId::bounds.max; }

   // None: no tunnel has such an index.
   static std::optional<Tunnel::TunnelTable::TunnelId> tunnelId( CounterIndex index ) {
      return isTunnelId( index ) ? std::optional<Tunnel::TunnelTable::TunnelId>( index ) : std::nullopt;
   }

 private:
   using KeyMapTable = Hardware::Kora::CounterHwKeyMapTable;
   using CounterKeyTable = FlexCounters::CounterKeyTable;

   TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace,
      std::function<void( CounterIndex )> const & gone );

   void handleCounterKeyMapUpdate( CounterHwKey const & key );
   void handleActiveCounterKeyUpdate( CounterIndex const & index );
   bool tunnelCounterKeyIsActive( CounterIndex index ) const;

   Vek::Trace const & trace_;
   std::function<void( CounterIndex )> const gone_;
   std::unordered_map<CounterHwKey, CounterIndex> shadow_; // what the first table held last
   mutable KeyMapTable::Entry entry_;                      // the last one looked up
   Vek::Watch<KeyMapTable const> const counterKeyMapTable_;
   Vek::Watch<CounterKeyTable const> const activeCounterKeyTable_;
};

} // namespace KoraCounters
