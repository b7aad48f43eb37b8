#pragma once
// Requests of the command line to clear a feature's counters, one object a key.

#include "flexcounters/FeatureId.h"
#include "nelto/Address.h"
#include "vek/Entity.h"

namespace Uxo::FlexCounter {

template<class Key>
struct ClearConfig : Vek::Entity {
   VEK_COLL( Key, bool, clearCountersRequest ); // true asks for a clear
};

using TunnelCounterKey = FlexCounters::CounterIndex;

struct DecapGroupCliClearConfig : ClearConfig<Nelto::IpGenAddr> {};
struct Ipv4McastCliClearConfig : ClearConfig<FlexCounters::CounterIndex> {};
struct MplsLfibCliClearConfig : ClearConfig<Nelto::BoundedMplsLabelStack> {};
struct TunnelCliClearConfig : ClearConfig<TunnelCounterKey> {}; // any notice asks for a clear, a removal too

} // namespace Uxo::FlexCounter
