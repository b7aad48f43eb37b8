#pragma once
// What the hardware's counter addresses stand for, as the agents tell that hand them out. A key whose FAP is
// FapId::anyFap() holds for all of them. An absent key reads the default entry. feature/KeyMap.h reads any of these tables.

#include "features/Bridging.h"
#include "features/Routing.h"
#include "features/Sampling.h"
#include "flexcounters/FeatureId.h"
#include "kora/Ids.h"
#include "plinx/Table.h"

namespace Hardware::Kora {

struct CounterHwKey {
   U32 address = 0;
   FapId fapId;

   VEK_VALUE( CounterHwKey, address, fapId );
};

struct DecapGroupCounterHwKey {
   U32 counterPtr = 0;
   U8 ptrType = 0; // 1: by incoming interface, 2: by index

   VEK_VALUE( DecapGroupCounterHwKey, counterPtr, ptrType );
};

struct VtepDecapCounterHwKey {
   U32 vtepId = 0;
   U8 ptrType = 0;

   VEK_VALUE( VtepDecapCounterHwKey, vtepId, ptrType );
};

template<class Key, class Object>
struct CounterKeyMapEntry {
   Key key{};
   Object object{}; // what is counted there

   VEK_VALUE( CounterKeyMapEntry, key, object );
};

template<class Key, class Object>
struct CounterKeyMapTable : Vek::Entity {
   using Entry = CounterKeyMapEntry<Key, Object>;
   PLINX_MAP( Key, Entry, entry );
};

struct SampledFlow {
   FlowTracking::IpFlowKey flowKey;
   Nelto::IntfId intfId;

   VEK_VALUE( SampledFlow, flowKey, intfId );
};

// clang-format off
struct CounterHwKeyMapTable :              CounterKeyMapTable<CounterHwKey, FlexCounters::CounterIndex> {};
struct SubIntfCounterHwKeyMapTable :       CounterKeyMapTable<CounterHwKey, Nelto::IntfId> {};
struct SviEgressCounterHwKeyMapTable :     CounterKeyMapTable<CounterHwKey, Bridging::VlanId> {};
struct LfibCounterHwKeyMapTable :          CounterKeyMapTable<CounterHwKey, Mpls::RouteKey> {};
struct SampFlowTrackCounterHwKeyMapTable : CounterKeyMapTable<CounterHwKey, SampledFlow> {};
struct VtepDecapCounterHwKeyMapTable :     CounterKeyMapTable<VtepDecapCounterHwKey, Nelto::IpGenAddr> {};
// clang-format on

using GreTunnelIntfCounterHwKeyMapEntry = CounterKeyMapEntry<CounterHwKey, Nelto::IntfId>;

struct GreTunnelIntfCounterHwKeyMapTable : Vek::Entity {
   using Entry = GreTunnelIntfCounterHwKeyMapEntry;
   PLINX_MAP( CounterHwKey, GreTunnelIntfCounterHwKeyMapEntry, greTunnelIntfCounterHwKeyMapEntry );

   static constexpr auto entryAttr = greTunnelIntfCounterHwKeyMapEntryAttr;
   auto & entry() { return greTunnelIntfCounterHwKeyMapEntry(); }
   auto const & entry() const { return greTunnelIntfCounterHwKeyMapEntry(); }
};

using DecapGroupCounterHwKeyMapEntry = CounterKeyMapEntry<DecapGroupCounterHwKey, Nelto::IpGenAddr>;

struct DecapGroupCounterHwKeyMapTable : Vek::Entity {
   using Entry = DecapGroupCounterHwKeyMapEntry;
   PLINX_MAP( DecapGroupCounterHwKey, DecapGroupCounterHwKeyMapEntry, decapGroupCounterHwKeyMapEntry );

   static constexpr auto entryAttr = decapGroupCounterHwKeyMapEntryAttr;
   auto & entry() { return decapGroupCounterHwKeyMapEntry(); }
   auto const & entry() const { return decapGroupCounterHwKeyMapEntry(); }
};

} // namespace Hardware::Kora
