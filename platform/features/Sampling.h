#pragma once
// Sampled traffic: sFlow and flow tracking.

#include "nelto/Address.h"
#include "plinx/Table.h"

namespace Sflow {

struct CounterConfig : Vek::Entity {
   VEK_ATTR( U32, clearGeneration ); // raised to ask for a clear
};

} // namespace Sflow

namespace FlowTracking {

struct IpFlowKey {
   Nelto::IpGenAddr srcAddr;
   Nelto::IpGenAddr dstAddr;
   U16 srcPort = 0;
   U16 dstPort = 0;
   U8 ipProtocol = 0;

   void trim() {} // it is looked up in other agents' tables as it was told

   VEK_VALUE( IpFlowKey, srcAddr, dstAddr, srcPort, dstPort, ipProtocol );
};

struct HoFlow { // a flow that the hardware samples
   IpFlowKey key;

   VEK_VALUE( HoFlow, key );
};

struct HoFlowStatus : Vek::Entity {
   PLINX_MAP( IpFlowKey, HoFlow, hoFlow );
};

} // namespace FlowTracking
