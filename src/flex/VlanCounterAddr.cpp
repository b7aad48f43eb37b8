/*
 * Packs fields into counter addresses, the reverse of the readers in the header.
 */
#include "flex/VlanCounterAddr.h"

#include "kora/Status.h"
#include "vek/Env.h"
#include "vek/Trace.h"

namespace KoraCounters {

U32 VlanCounterAddr::buildCounterAddr( Bridging::VlanId vlanId ) {
   VEK_ASSERT( inSimulation() );
   return vlanId;
}

U32 SviIngressCounterAddr::buildCounterAddr( Bridging::VlanId vlanId, bool routedPkt ) {
   VEK_ASSERT( inSimulation() );
   // The shift binds tighter than the or: VLAN 100, routed, gives 0x1064.
   return vlanId | routedPkt << 12;
}

U32 VlanTcCounterAddr::buildCounterAddr( Bridging::VlanId vlanId, Qos::TrafficClass trafficClass ) {
   VEK_ASSERT( inSimulation() );
   VEK_ASSERT( trafficClass.value() < Hardware::Kora::Constants::trafficClassesPerPort() );
   // VLAN 5 with class 3 gives 5 * 8 + 3 = 43.
   return vlanId << 3 | trafficClass;
}

} // namespace KoraCounters
