#pragma once
// The counter tables that the command line and other agents read: VLANs, interfaces, port-channel queues.

#include "features/Bridging.h"
#include "interface/EthCounters.h"
#include "plinx/Table.h"

namespace Plinx::Bridging {

using ::Bridging::VlanId;

struct VlanStats {
   U64 inOctets = 0;
   U64 inUcastPkts = 0;
   U64 inMulticastPkts = 0;
   U64 inBroadcastPkts = 0;
   U64 outOctets = 0;
   U64 outUcastPkts = 0;
   U64 outMulticastPkts = 0;
   U64 outBroadcastPkts = 0;

   VEK_VALUE( VlanStats, inOctets, inUcastPkts, inMulticastPkts, inBroadcastPkts, outOctets, outUcastPkts,
      outMulticastPkts, outBroadcastPkts );
};

struct VlanCounter {
   VlanId vlanId;
   VlanStats vlanStats{};

   VEK_VALUE( VlanCounter, vlanId, vlanStats );
};

} // namespace Plinx::Bridging

namespace Plinx::Interface {

using ::Interface::IntfRates;
using ::Interface::IntfStatistics;

struct IntfCounter {
   Nelto::IntfId intfId;
   IntfStatistics statistics{};
   IntfRates rates{};

   VEK_VALUE( IntfCounter, intfId, statistics, rates );
};

struct DropCounter { // packets that an ACL has denied
   Nelto::IntfId intfId;
   U64 count = 0;

   // For the writer alone: up to where of which running total it has counted.
   U64 total = 0;
   U32 place = 0;

   VEK_VALUE( DropCounter, intfId, count, total, place );
};

struct AllDropCounterDir : Vek::Entity {
   PLINX_MAP( Nelto::IntfId, DropCounter, counter );
};

} // namespace Plinx::Interface

namespace Plinx::Lag {

VEK_ENUM( DestinationClass, unicast_ = 0, multicast_ = 1 );

struct IngressVoqKey {
   Nelto::IntfId intfId; // the port-channel
   U8 tc = 0;

   VEK_VALUE( IngressVoqKey, intfId, tc );
};

struct EgressQueueKey {
   Nelto::IntfId intfId;
   U8 tcBitmap = 0; // one bit, or the two of classes that share a counter
   DestinationClass destinationClass = unicast_;

   VEK_VALUE( EgressQueueKey, intfId, tcBitmap, destinationClass );
};

struct IngressVoqCountersEntry {
   IngressVoqKey ingressVoqKey;
   U64 pktEnq = 0;
   U64 byteEnq = 0;
   U64 pktDrop = 0;
   U64 byteDrop = 0;

   VEK_VALUE( IngressVoqCountersEntry, ingressVoqKey, pktEnq, byteEnq, pktDrop, byteDrop );
};

struct EgressQueueCountersEntry {
   EgressQueueKey egressQueueKey;
   U64 pktEnq = 0;
   U64 byteEnq = 0;
   U64 pktDrop = 0;
   U64 byteDrop = 0;

   VEK_VALUE( EgressQueueCountersEntry, egressQueueKey, pktEnq, byteEnq, pktDrop, byteDrop );
};

struct IngressVoqCountersTable : Vek::Entity {
   PLINX_MAP( IngressVoqKey, IngressVoqCountersEntry, ingressVoqCountersEntry );
};

struct EgressQueueCountersTable : Vek::Entity {
   PLINX_MAP( EgressQueueKey, EgressQueueCountersEntry, egressQueueCountersEntry );
};

} // namespace Plinx::Lag
