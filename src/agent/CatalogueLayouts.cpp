// Other processes read the agent's tables by the layouts of plinx/Catalogue.h, which stands alone. Here they are compared
// with the agent's own. Pairs of tables that features publish are compared where they are opened, too.

#include "features/CounterTables.h"
#include "features/Sampling.h"
#include "flex/IpCounterControlSm.h"
#include "flex/VlanTcCounterControlSm.h"
#include "interface/QueueCounter.h"
#include "kora/AclCounters.h"
#include "kora/Tables.h"
#include "koracounters/IpsecEngineDebugCounter.h"
#include "koracounters/QueueCounters.h"
#include "sampling/IreEventorCounterTable.h"
#include "sampling/SampledFlowTrackingCounterControlSm.h"
#include "sflowaccel/SflowAccel.h"
#include "tunnel/VtepDecapCounterControlSm.h"
#include "uxo/DropMonitors.h"
#include "uxo/ShmemManager.h"

// A member of ours lies where that of theirs does, and the records are equally large.
#define SAME( Ours, ours, Theirs, theirs )                                                                           \
   static_assert( Catalogue::isAlike<Ours,                                                                           \
                     Catalogue::Theirs> && offsetof( Ours, ours ) == offsetof( Catalogue::Theirs, theirs ) )

namespace KoraCounters {

SAME( Interface::EthIntfCounterPlinx, intfStatistics, Port, outUnicast );
SAME( Interface::EthIntfCounterPlinx, intfRates, Port, rateTime );
SAME( Interface::EthIntfCounterPlinx, ethStatistics.perPrio0, Port, pauses );
SAME( Plinx::Interface::IntfCounter, statistics.timestamp, IntfCounts, timestamp );
SAME( Plinx::Interface::IntfCounter, rates, IntfCounts, rateTime );
SAME( Plinx::Interface::DropCounter, count, Denied, packets );
SAME( Interface::QueueCounter::IntfQueueCounter, intfQueueStat, TransmitQueues, hasQueue );
SAME( Interface::QueueCounter::IntfQueueCounter, intfQueueRates, TransmitQueues, hasRates );
SAME( Interface::QueueCounter::IntfQueueStat, pktsDropped, TransmitQueues::Queue, droppedPackets );

SAME( Plinx::Bridging::VlanCounter, vlanStats.inUcastPkts, Vlan, inPackets );
SAME( Plinx::Bridging::VlanCounter, vlanStats.outUcastPkts, Vlan, outPackets );
SAME( VlanTcKey, trafficClass, IntfClass, number );
SAME( IpCounterKey, type, IntfPackets, type );
SAME( Nelto::BoundedMplsLabelStack, label, Labels, label );
SAME( Nelto::IpGenAddr, bytes, Address, bytes );
SAME( SrTePolicy::PolicyKey, color, Policy, color );
SAME( FlexCounters::RateEntry, octetRate, Rate, bytes );
SAME( VtepDecapCounts, byType, VtepCounts, dropped );
SAME( FlowTracking::IpFlowKey, ipProtocol, Flow, protocol );
SAME( FlowCounts, lastTime, FlowCounts, time );
SAME( Hardware::SflowAccel::FpgaCounter, counter, Accelerator, samples );

SAME( IngressVoqKey, tc, QueueIn, trafficClass );
SAME( EgressQueueKey, tcBitmap, QueueOut, trafficClasses );
SAME( EgressQueueKey, destType, QueueOut, multicast );
SAME( IngressVoqCountersMap, version, QueuePlace<Catalogue::QueueIn>, version );
SAME( EgressQueueCountersMap, version, QueuePlace<Catalogue::QueueOut>, version );
SAME( Plinx::Lag::EgressQueueKey, destinationClass, PortChannelQueue, multicast );
SAME( Plinx::Lag::EgressQueueCountersEntry, pktEnq, PortChannelOut, counts );
SAME( Hardware::Kora::MaxQueueSizeCounterEntry, timestamp, QueueLength, microseconds );

SAME( Hardware::Kora::AclCounterEntry, packets, Entry<Catalogue::Rule>, counts );
SAME( Hardware::Kora::IngressBwCounter, discardedBytes, Core, discardedBytes );
SAME( Uxo::Counters::InternalDrop::InternalDropEntry, drops.count, Drops, count );
SAME( Uxo::Counters::InternalDrop::InternalDropEntry, lastChange, Drops, lastChange );
SAME( Uxo::Counters::FlowTrendMonitor::FlowTrend, packets, Trend, inPackets );
SAME( Uxo::Counters::ShmemSnapshot, timestamp, DebugCounts, timestamp );
SAME( IreEventorCounter, packetCount, Samples, packets );
SAME( KoraLibCounters::IpsecEngineCounter, count, Ipsec, packets );

} // namespace KoraCounters
