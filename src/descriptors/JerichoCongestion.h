/*
 * Builds a register table at compile time from fixed addresses and a small set of names supplied
 * by the caller. congestion() puts those names into the rows that differ and returns the table by
 * value, so the caller has to store it in an object with static storage before a span may refer to
 * it. The discard rows at the end refer to field arrays instead, which are shared by all tables
 * built this way.
 */
#pragma once
// The congestion registers. Jericho's two cgm blocks hold them, and Qumran AX's ecgm at the same addresses, where a
// few counters go by other names.

#include "descriptors/DiscardReasons.h"

#include <array>

namespace KoraCounters::RegisterLines {

// The members are plain pointers to text the struct doesn't own, so string literals are the
// natural arguments. All have the same type, which means that two swapped initializers still
// compile and only mislabel counters.
struct CongestionNames {
   // Names the row at 0x181. Its .display text is fixed in congestion(), so that stays the same
   // whichever name is passed.
   char const * unicastDrop;
   char const * replicationDrop;
   char const * buffersDrop;
   char const * elements; // by service pool and traffic class; they stand for # in the names below
   // Labels the sixteen peaks at 0x18e to 0x19d; maxBuffers does the same from 0x19e.
   char const * maxDescriptors;
   char const * maxBuffers;
   // Labels the current levels from 0x1bc, the counterpart of the peaks named by maxDescriptors.
   char const * descriptors;
   char const * buffers;
};

// Each reason is a single bit, so first and last bit are equal and several reasons can be set at
// once. The ten names cover bits 0 to 9 of the 50-bit register. Being inline, the array is one
// object across all files that include this header.
inline constexpr Field rqpDiscardReasons[] = {
   { "TotalPdsViolated", 0, 0, "Rqp Total PDs Violated" },
   { "TotalPdsUcPoolSizeViolated", 1, 1, "Rqp Total PDs UC Pool Size Violated" },
   { "McHpPacketDiscardedEhpMcFifoFull", 2, 2, "Rqp MC HP Packet Discarded in EHP (MC FIFO full)" },
   { "McLpPacketDiscardedEhpMcFifoFull", 3, 3, "Rqp MC LP Packet Discarded in EHP (MC FIFO full)" },
   { "TotalMcDbsPoolSizeViolated", 4, 4, "Rqp Total MC DBs Pool Size Violated" },
   { "PacketDpCantTakeFromShDbsRes", 5, 5, "Rqp Packet-PD Can't Take From Shared DBs Resources" },
   { "SpDbsThresholdViolated", 6, 6, "Rqp SP DBs Threshold Violated" },
   { "DiscretePartitioningMethodMcTcDbsViolated", 7, 7, "Rqp Discrete-Part Method:MC-TC DBs Violated" },
   { "StrictPrioMethodMcTcMapToSp0Violated", 8, 8, "Rqp Strict-prio Method:MC-TC Map To SP0 Violated" },
   { "StrictPrioMethodMcTcMapToSp1Violated", 9, 9, "Rqp Strict-prio Method:MC-TC Map To SP1 Violated" },
};

// The return type is deduced because it contains the number of rows; adding a row changes the type
// without a count to maintain.
constexpr auto congestion( CongestionNames const & names ) {
   // Covers the three chips that share these addresses, not every chip known to the program.
   constexpr U16 all = J | JP | QAX;
   // Descriptor values are 15 bits wide and buffer values 14, for peaks and levels alike.
   // Sixteen-entry rows take one address per entry, so 0x18e leads to 0x19e and then to 0x1ae. The
   // four rows indexed by pool and class pass names.elements, whose labels have to match the order
   // of entries 0 to 15. The last row leaves out QAX, so its 77-bit discard register is described
   // for J and JP only.
   return std::to_array<Reg>( {
      { { { all, 0x17e } }, 32, drop, "UNICAST_PACKET_DESCRIPTORS_DROP_COUNTER",
         "CgmUnicastPacketDescriptorDropCnt" },
      { { { all, 0x17f } }, 32, drop, "MULTICAST_REPLICATIONS_PACKET_DESCRIPTORS_DROP_COUNTER",
         "CgmMulticastPacketDescriptorDropCnt" },
      { { { all, 0x180 } }, 32, drop, "UNICAST_DATA_BUFFERS_DROP_BY_RQP_COUNTER",
         "CgmUnicastDataBufferDropReassemblyCnt" },
      { { { all, 0x181 } }, 32, drop, "UNICAST_DATA_BUFFERS_DROP_BY_PQP_COUNTER", names.unicastDrop,
         { .display = "Cgm Unicast Data Buffer Drop Queue/Port Cnt" } },
      { { { all, 0x182 } }, 32, drop, "MULTICAST_REPLICATIONS_QUEUE_LENGTH_DROP_COUNTER", names.replicationDrop,
         { .display = "Cgm Multicast Replication Drop Queue/Port Cnt" } },
      { { { all, 0x183 } }, 32, drop, "MULTICAST_DATA_BUFFERS_DROP_COUNTER", names.buffersDrop,
         { .display = "Cgm Multicast Data Buffers Drop" } },
      { { { all, 0x184 } }, 15, peak, "CONGESTION_TRACKING_UNICAST_PD_MAX_VALUE", "CgmUnicastMaxPacketDescriptor" },
      { { { all, 0x185 } }, 15, peak, "CONGESTION_TRACKING_MULTICAST_PD_MAX_VALUE",
         "CgmMulticastMaxPacketDescriptor" },
      { { { all, 0x186 } }, 15, peak, "CONGESTION_TRACKING_TOTAL_PD_MAX_VALUE", "CgmTotalMaxPacketDescriptor" },
      { { { all, 0x187 } }, 14, peak, "CONGESTION_TRACKING_UNICAST_DB_MAX_VALUE", "CgmUnicastMaxDataBuffer" },
      { { { all, 0x188 } }, 14, peak, "CONGESTION_TRACKING_MULTICAST_DB_MAX_VALUE", "CgmMulticastMaxDataBuffer" },
      { { { all, 0x189 } }, 14, peak, "CONGESTION_TRACKING_TOTAL_DB_MAX_VALUE", "CgmTotalMaxDataBuffer" },
      { { { all, 0x18a } }, 15, peak, "CONGESTION_TRACKING_MULTICAST_PDSP_0-1_MAX_VALUE",
         "CgmMulticastSp#MaxPacketDescriptor" },
      { { { all, 0x18c } }, 14, peak, "CONGESTION_TRACKING_MULTICAST_DBSP_0-1_MAX_VALUE",
         "CgmMulticastSp#MaxDataBuffer" },
      { { { all, 0x18e } }, 15, peak, "CONGESTION_TRACKING_MULTICAST_P_DPER_SP_TC_MAX_VALUE[0-15]",
         names.maxDescriptors, { .elements = names.elements } },
      { { { all, 0x19e } }, 14, peak, "CONGESTION_TRACKING_MULTICAST_D_BPER_SP_TC_MAX_VALUE[0-15]", names.maxBuffers,
         { .elements = names.elements } },
      { { { all, 0x1ae } }, 15, level, "UNICAST_PACKET_DESCRIPTORS_COUNTER", "CgmUnicastPacketDescriptor" },
      { { { all, 0x1af } }, 15, level, "MULTICAST_REPLICATIONS_PACKET_DESCRIPTORS_COUNTER",
         "CgmMulticastReplicatedPacketDescriptor" },
      { { { all, 0x1b0 } }, 15, level, "TOTAL_PACKET_DESCRIPTORS_COUNTER", "CgmTotalPacketDescriptor" },
      { { { all, 0x1b1 } }, 14, level, "UNICAST_DATA_BUFFERS_COUNTER", "CgmUnicastDataBuffer" },
      { { { all, 0x1b2 } }, 14, level, "MULTICAST_DATA_BUFFERS_COUNTER", "CgmMulticastDataBuffer" },
      { { { all, 0x1b3 } }, 14, level, "TOTAL_DATA_BUFFERS_COUNTER", "CgmTotalDataBuffer" },
      { { { all, 0x1b4 } }, 15, level, "SERVICE_POOL_0-1_MULTICAST_PACKET_DESCRIPTORS_COUNTER",
         "CgmMulticastSp#PacketDescriptor" },
      { { { all, 0x1b6 } }, 14, level, "SERVICE_POOL_0-1_MULTICAST_DATA_BUFFERS_COUNTER",
         "CgmMulticastSp#DataBuffer" },
      { { { all, 0x1b8 } }, 15, level, "SERVICE_POOL_0-1_RESERVED_PACKET_DESCRIPTORS",
         "CgmMulticastSp#ReservedPacketDescriptor" },
      { { { all, 0x1ba } }, 14, level, "SERVICE_POOL_0-1_RESERVED_DATA_BUFFERS",
         "CgmMulticastSp#ReservedDataBuffer" },
      { { { all, 0x1bc } }, 15, level, "MC_PD_SP_TC_CNT[0-15]", names.descriptors, { .elements = names.elements } },
      { { { all, 0x1cc } }, 14, level, "MC_DB_SP_TC_CNT[0-15]", names.buffers, { .elements = names.elements } },
      { { { all, 0x1dc } }, 50, dropPeak, "RQP_DISCARD_REASONS", { .fields = rqpDiscardReasons } },
      { { { J | JP, 0x1de } }, 77, dropPeak, "PQP_DISCARD_REASONS", { .fields = pqpDiscardReasons } },
   } );
}

} // namespace KoraCounters::RegisterLines
