/*
 * Describes the debug counters of Arad's cgm, sch and oamp blocks as compile-time tables. Each
 * register row gives addresses, a width in bits, a kind and names. The blocks array ties each
 * table to the block it is read from and to any name prefixes, and aradCgmToOamp exposes the
 * result as a span. aradBlocks joins that span with the other groups for expand to turn into
 * descriptors. The order of rows and blocks matters, because a counter's place in the list is its
 * slot in shared memory.
 */
#include "descriptors/AradExactMatch.h"
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace AradCgmToOamp {

// A vendor name with a range stands for one register per element, at consecutive addresses unless
// a step is given. UC_PD_IF_CNT_MAX_VALUE(0-31) starts at 0xd4 and runs to 0xf3, right up to the
// next row at 0xf4, so a wrong base or range would overlap a neighbour. In the (8-15) rows
// .elements restarts the numbers at 0: vendor entry 8 at 0xbc is TC 0 of SP 1, and entry 15 at
// 0xc3 is TC 7. Designators must keep the order in which the members are declared, display before
// elements.
constexpr Reg cgm[] = {
   { { { A | AP, 0xa4 } }, 32, drop, "CGM_UC_PD_DROPPED_CNT_VALUE", "UcastPacketDescriptorsDropCtr",
      { .display = "Unicast Packet Descriptors Drop" } },
   { { { A | AP, 0xa5 } }, 32, drop, "CGM_MC_REP_PD_DROPPED_CNT_VALUE", "McastReplicationsPacketDescriptorsDropCtr",
      { .display = "Multicast Replications Packet Descriptors Drop" } },
   { { { A | AP, 0xa6 } }, 32, drop, "CGM_UC_DB_DROPPED_BY_RQP_CNT_VALUE", "UcastDataBuffersDropByRqpCtr",
      { .display = "Unicast Data Buffers Drop By Rqp" } },
   { { { A | AP, 0xa7 } }, 32, drop, "CGM_UC_DB_DROPPED_BY_PQP_CNT_VALUE", "UcastDataBuffersDropByPqpCtr",
      { .display = "Unicast Data Buffers Drop By Pqp" } },
   { { { A | AP, 0xa8 } }, 32, drop, "CGM_MC_REP_DB_DROPPED_CNT_VALUE", "McastReplicationsQueueLengthDropCtr",
      { .display = "Multicast Replications Queue Length Drop" } },
   { { { A | AP, 0xa9 } }, 32, drop, "CGM_MC_DB_DROPPED_CNT_VALUE", "McastDataBuffersDropCtr",
      { .display = "Multicast Data Buffers Drop" } },

   { { { A | AP, 0xaa } }, 15, peak, "UC_PD_CNT_MAX_VALUE", "CongestionTrackingUcastPDMaxValue",
      { .display = "Congestion Tracking Unicast PDMax Value" } },
   { { { A | AP, 0xab } }, 15, peak, "MC_PD_CNT_MAX_VALUE", "CongestionTrackingMcastPDMaxValue",
      { .display = "Congestion Tracking Multicast PDMax Value" } },
   { { { A | AP, 0xac } }, 15, peak, "TOTAL_PD_CNT_MAX_VALUE", "CongestionTrackingTotalPDMaxValue",
      { .display = "Congestion Tracking Total PDMax Value" } },
   { { { A | AP, 0xad } }, 14, peak, "UC_DB_CNT_MAX_VALUE", "CongestionTrackingUcastDBMaxValue",
      { .display = "Congestion Tracking Unicast DBMax Value" } },
   { { { A | AP, 0xae } }, 14, peak, "MC_DB_CNT_MAX_VALUE", "CongestionTrackingMcastDBMaxValue",
      { .display = "CongestionTrackingMulticastDBMaxValue" } },
   { { { A | AP, 0xaf } }, 14, peak, "TOTAL_DB_CNT_MAX_VALUE", "CongestionTrackingTotalDBMaxValue",
      { .display = "Congestion Tracking Total DBMax Value" } },
   { { { A | AP, 0xb0 } }, 15, peak, "MC_PD_SP_0-1_CNT_MAX_VALUE", "CongestionTrackingMcastPDSP#MaxValue",
      { .display = "Congestion Tracking Multicast PDSP# Max Value" } },
   { { { A | AP, 0xb2 } }, 14, peak, "MC_DB_SP_0-1_CNT_MAX_VALUE", "CongestionTrackingMcastDBSP#MaxValue",
      { .display = "Congestion Tracking Multicast DBSP# Max Value" } },
   { { { A | AP, 0xb4 } }, 15, peak, "MC_PD_SP_TC_CNT_MAX_VALUE(0-7)", "CongTrackMcastPDper0#",
      { .display = "Congestion Tracking Multicast PDper SP[0]TC[#]" } },
   { { { A | AP, 0xbc } }, 15, peak, "MC_PD_SP_TC_CNT_MAX_VALUE(8-15)", "CongTrackMcastPDper1#",
      { .display = "Congestion Tracking Multicast PDper SP[1]TC[#]", .elements = "0-7" } },
   { { { A | AP, 0xc4 } }, 14, peak, "MC_DB_SP_TC_CNT_MAX_VALUE(0-7)", "CongTrackMcastDBper0#",
      { .display = "Congestion Tracking Multicast DBper SP[0]TC[#]" } },
   { { { A | AP, 0xcc } }, 14, peak, "MC_DB_SP_TC_CNT_MAX_VALUE(8-15)", "CongTrackMcastDBper1#",
      { .display = "Congestion Tracking Multicast DBper SP[1]TC[#]", .elements = "0-7" } },
   { { { A | AP, 0xd4 } }, 15, peak, "UC_PD_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceUcastPDMax#",
      { .display = "Congestion Tracking Interface Unicast PDMax[#]" } },
   { { { A | AP, 0xf4 } }, 14, peak, "UC_SIZE_256_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceUcastLenMax#",
      { .display = "Congestion Tracking Interface Unicast Length[#]" } },
   { { { A | AP, 0x114 } }, 15, peak, "MC_PD_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceMcastPDMax#",
      { .display = "Congestion Tracking Interface Multicast PDMax[#]" } },
   { { { A | AP, 0x134 } }, 18, peak, "MC_SIZE_256_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceMcastRepLenMax#",
      { .display = "Congestion Tracking Interface Multicast Repli[#]" } },

   { { { A | AP, 0x154 } }, 15, level, "UC_PD_CNT", "UcastPacketDescriptorsCtr",
      { .display = "Unicast Packet Descriptors" } },
   { { { A | AP, 0x155 } }, 15, level, "MC_PD_CNT", "McastReplicationsPacketDescriptorsCtr",
      { .display = "Multicast Replications Packet Descriptors" } },
   { { { A | AP, 0x156 } }, 15, level, "TOTAL_PD_CNT", "NumberOfAllocatedPacketDescriptors",
      { .display = "Total Packet Descriptors" } },
   { { { A | AP, 0x157 } }, 14, level, "UC_DB_CNT", "NumberOfUcastDataBuffers",
      { .display = "Unicast Data Buffers" } },
   { { { A | AP, 0x158 } }, 14, level, "MC_DB_CNT", "NumberOfMcastDataBuffers",
      { .display = "Multicast Data Buffers" } },
   { { { A | AP, 0x159 } }, 14, level, "TOTAL_DB_CNT", "NumberOfAllocatedDataBuffers",
      { .display = "Total Data Buffers" } },
   { { { A | AP, 0x15a } }, 15, level, "MC_PD_SP_0-1_CNT", "NumberOfMcastSP#PacketDescriptors",
      { .display = "Service Pool# Multicast Packet Descriptors" } },
   { { { A | AP, 0x15c } }, 14, level, "MC_DB_SP_0-1_CNT", "NumberOfMcastSP#DataBuffers",
      { .display = "Service Pool# Multicast Data Buffers" } },
   { { { A | AP, 0x15e } }, 15, level, "MC_RSVD_PD_SP_0-1_CNT", "AvailableSP#ReservedPacketDescriptors",
      { .display = "Service Pool# Reserved Packet Descriptors" } },
   { { { A | AP, 0x160 } }, 14, level, "MC_RSVD_DB_SP_0-1_CNT", "AvailableSP#ReservedDataBuffers",
      { .display = "Service Pool# Reserved Data Buffers" } },
   { { { A | AP, 0x162 } }, 15, peak, "MC_PD_SP_TC_CNT(0-7)", "McPdSpTcCnt0#",
      { .display = "Mc Pd Sp Tc SP[0] TC[#]" } },
   { { { A | AP, 0x16a } }, 15, peak, "MC_PD_SP_TC_CNT(8-15)", "McPdSpTcCnt1#",
      { .display = "Mc Pd Sp Tc SP[1] TC[#]", .elements = "0-7" } },
   { { { A | AP, 0x172 } }, 14, peak, "MC_DB_SP_TC_CNT(0-7)", "McDbSpTcCnt0#",
      { .display = "Mc Dd Sp Tc SP[0] TC[#]" } },
   { { { A | AP, 0x17a } }, 14, peak, "MC_DB_SP_TC_CNT(8-15)", "McDbSpTcCnt1#",
      { .display = "Mc Dd Sp Tc SP[1] TC[#]", .elements = "0-7" } },
   { { { A | AP, 0x182 } }, 15, level, "UC_PD_IF_CNT(0-31)", "IfaceUcastPcktDesc#",
      { .display = "Interface Unicast Packet Descriptor[#]" } },
   { { { A | AP, 0x1a2 } }, 14, level, "UC_SIZE_256_IF_CNT(0-31)", "IfaceUcastDesc#",
      { .display = "Interface Unicast Size[#]" } },
   { { { A | AP, 0x1c2 } }, 15, level, "MC_PD_IF_CNT(0-31)", "IfaceMcastPktDesc#",
      { .display = "Interface Multicast Packet Descriptor[#]" } },
   { { { A | AP, 0x1e2 } }, 14, level, "MC_SIZE_256_IF_CNT(0-31)", "IfaceMcastSize#",
      { .display = "Interface Multicast Size[#]" } },
};

// Addresses count inside a block, so 0xe0 here doesn't clash with cgm's 0xe0, which is element 12
// of the interface row that starts at 0xd4.
constexpr Reg sch[] = {
   { { { A | AP, 0xe0 } }, 32, count, "CREDIT_COUNTER", "CreditCnt" },
   { { { A | AP, 0xe1 } }, 32, count, "SCHEDULER_COUNTER", "CMLSCHCreditCnt" },
   { { { A | AP, 0xe6 } }, 32, count, "SMP_MESSAGE_COUNTER", "SMPMsgCnt", { .display = "SMP Messsage" } },
};

// aradExactMatch lays out eight registers from first: requests at 0x20e, the max-entry error at
// 0x20e + 3 = 0x211, the 15-bit entry level at 0x214 and the CAM entry level at 0x215.
// maxEntryLimit replaces the display of the 0x211 row alone. lookups keeps its empty default, as
// this table's lookup counter has its own row in oamp.
constexpr auto remoteMep =
   aradExactMatch( { .first = 0x20e, .entriesBits = 15, .maxEntryLimit = "Error Reached Max Entry" } );

// This row goes to a block line without prefixes, so it spells out RMAPEM itself, where
// remoteMep's rows leave that to their line.
constexpr Reg oamp[] = {
   { { { A | AP, 0x220 } }, 32, count, "RMAPEM_LOOKUP_ARBITER_LOOKUP_COUNTER", "RmapemLookupArbiterLookupCtr" },
};

// The oamp block has two lines because prefixes apply to a whole table: remoteMep's rows are
// generic and need the table's name, so that REQUESTS_COUNTER goes under OAMP_RMAPEM_, while the
// row in oamp is complete. A line inserted here moves the slots of the counters after it.
constexpr Block blocks[] = {
   { "cgm", A | AP, cgm },
   { "sch", A | AP, sch },
   { "oamp", A | AP, remoteMep, "RemoteMepExactMatch", "OAMP_RMAPEM_", "Remote Mep Exact Match " },
   { "oamp", A | AP, oamp },
};

} // namespace AradCgmToOamp

// A constexpr variable at namespace scope has internal linkage unless it was declared extern
// before, as BlockGroups.h does. It is constant-initialized, so it is ready before
// aradDebugDescriptorList is built at load time, whatever the order of the source files.
constexpr std::span<Block const> aradCgmToOamp = AradCgmToOamp::blocks;

} // namespace KoraCounters::RegisterLines
