#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Reg cgm[] = {
   { "CGM_UC_PD_DROPPED_CNT_VALUE", "UcastPacketDescriptorsDropCtr", { { A | AP, 0xa4 } }, 32, drop,
      { .display = "Unicast Packet Descriptors Drop" } },
   { "CGM_MC_REP_PD_DROPPED_CNT_VALUE", "McastReplicationsPacketDescriptorsDropCtr", { { A | AP, 0xa5 } }, 32, drop,
      { .display = "Multicast Replications Packet Descriptors Drop" } },
   { "CGM_UC_DB_DROPPED_BY_RQP_CNT_VALUE", "UcastDataBuffersDropByRqpCtr", { { A | AP, 0xa6 } }, 32, drop,
      { .display = "Unicast Data Buffers Drop By Rqp" } },
   { "CGM_UC_DB_DROPPED_BY_PQP_CNT_VALUE", "UcastDataBuffersDropByPqpCtr", { { A | AP, 0xa7 } }, 32, drop,
      { .display = "Unicast Data Buffers Drop By Pqp" } },
   { "CGM_MC_REP_DB_DROPPED_CNT_VALUE", "McastReplicationsQueueLengthDropCtr", { { A | AP, 0xa8 } }, 32, drop,
      { .display = "Multicast Replications Queue Length Drop" } },
   { "CGM_MC_DB_DROPPED_CNT_VALUE", "McastDataBuffersDropCtr", { { A | AP, 0xa9 } }, 32, drop,
      { .display = "Multicast Data Buffers Drop" } },

   { "UC_PD_CNT_MAX_VALUE", "CongestionTrackingUcastPDMaxValue", { { A | AP, 0xaa } }, 15, peak,
      { .display = "Congestion Tracking Unicast PDMax Value" } },
   { "MC_PD_CNT_MAX_VALUE", "CongestionTrackingMcastPDMaxValue", { { A | AP, 0xab } }, 15, peak,
      { .display = "Congestion Tracking Multicast PDMax Value" } },
   { "TOTAL_PD_CNT_MAX_VALUE", "CongestionTrackingTotalPDMaxValue", { { A | AP, 0xac } }, 15, peak,
      { .display = "Congestion Tracking Total PDMax Value" } },
   { "UC_DB_CNT_MAX_VALUE", "CongestionTrackingUcastDBMaxValue", { { A | AP, 0xad } }, 14, peak,
      { .display = "Congestion Tracking Unicast DBMax Value" } },
   { "MC_DB_CNT_MAX_VALUE", "CongestionTrackingMcastDBMaxValue", { { A | AP, 0xae } }, 14, peak,
      { .display = "CongestionTrackingMulticastDBMaxValue" } },
   { "TOTAL_DB_CNT_MAX_VALUE", "CongestionTrackingTotalDBMaxValue", { { A | AP, 0xaf } }, 14, peak,
      { .display = "Congestion Tracking Total DBMax Value" } },
   { "MC_PD_SP_0-1_CNT_MAX_VALUE", "CongestionTrackingMcastPDSP#MaxValue", { { A | AP, 0xb0 } }, 15, peak,
      { .display = "Congestion Tracking Multicast PDSP# Max Value" } },
   { "MC_DB_SP_0-1_CNT_MAX_VALUE", "CongestionTrackingMcastDBSP#MaxValue", { { A | AP, 0xb2 } }, 14, peak,
      { .display = "Congestion Tracking Multicast DBSP# Max Value" } },
   { "MC_PD_SP_TC_CNT_MAX_VALUE(0-7)", "CongTrackMcastPDper0#", { { A | AP, 0xb4 } }, 15, peak,
      { .display = "Congestion Tracking Multicast PDper SP[0]TC[#]" } },
   { "MC_PD_SP_TC_CNT_MAX_VALUE(8-15)", "CongTrackMcastPDper1#", { { A | AP, 0xbc } }, 15, peak,
      { .display = "Congestion Tracking Multicast PDper SP[1]TC[#]", .elements = "0-7" } },
   { "MC_DB_SP_TC_CNT_MAX_VALUE(0-7)", "CongTrackMcastDBper0#", { { A | AP, 0xc4 } }, 14, peak,
      { .display = "Congestion Tracking Multicast DBper SP[0]TC[#]" } },
   { "MC_DB_SP_TC_CNT_MAX_VALUE(8-15)", "CongTrackMcastDBper1#", { { A | AP, 0xcc } }, 14, peak,
      { .display = "Congestion Tracking Multicast DBper SP[1]TC[#]", .elements = "0-7" } },
   { "UC_PD_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceUcastPDMax#", { { A | AP, 0xd4 } }, 15, peak,
      { .display = "Congestion Tracking Interface Unicast PDMax[#]" } },
   { "UC_SIZE_256_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceUcastLenMax#", { { A | AP, 0xf4 } }, 14, peak,
      { .display = "Congestion Tracking Interface Unicast Length[#]" } },
   { "MC_PD_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceMcastPDMax#", { { A | AP, 0x114 } }, 15, peak,
      { .display = "Congestion Tracking Interface Multicast PDMax[#]" } },
   { "MC_SIZE_256_IF_CNT_MAX_VALUE(0-31)", "CongTrackIfaceMcastRepLenMax#", { { A | AP, 0x134 } }, 18, peak,
      { .display = "Congestion Tracking Interface Multicast Repli[#]" } },

   { "UC_PD_CNT", "UcastPacketDescriptorsCtr", { { A | AP, 0x154 } }, 15, level,
      { .display = "Unicast Packet Descriptors" } },
   { "MC_PD_CNT", "McastReplicationsPacketDescriptorsCtr", { { A | AP, 0x155 } }, 15, level,
      { .display = "Multicast Replications Packet Descriptors" } },
   { "TOTAL_PD_CNT", "NumberOfAllocatedPacketDescriptors", { { A | AP, 0x156 } }, 15, level,
      { .display = "Total Packet Descriptors" } },
   { "UC_DB_CNT", "NumberOfUcastDataBuffers", { { A | AP, 0x157 } }, 14, level,
      { .display = "Unicast Data Buffers" } },
   { "MC_DB_CNT", "NumberOfMcastDataBuffers", { { A | AP, 0x158 } }, 14, level,
      { .display = "Multicast Data Buffers" } },
   { "TOTAL_DB_CNT", "NumberOfAllocatedDataBuffers", { { A | AP, 0x159 } }, 14, level,
      { .display = "Total Data Buffers" } },
   { "MC_PD_SP_0-1_CNT", "NumberOfMcastSP#PacketDescriptors", { { A | AP, 0x15a } }, 15, level,
      { .display = "Service Pool# Multicast Packet Descriptors" } },
   { "MC_DB_SP_0-1_CNT", "NumberOfMcastSP#DataBuffers", { { A | AP, 0x15c } }, 14, level,
      { .display = "Service Pool# Multicast Data Buffers" } },
   { "MC_RSVD_PD_SP_0-1_CNT", "AvailableSP#ReservedPacketDescriptors", { { A | AP, 0x15e } }, 15, level,
      { .display = "Service Pool# Reserved Packet Descriptors" } },
   { "MC_RSVD_DB_SP_0-1_CNT", "AvailableSP#ReservedDataBuffers", { { A | AP, 0x160 } }, 14, level,
      { .display = "Service Pool# Reserved Data Buffers" } },
   { "MC_PD_SP_TC_CNT(0-7)", "McPdSpTcCnt0#", { { A | AP, 0x162 } }, 15, peak,
      { .display = "Mc Pd Sp Tc SP[0] TC[#]" } },
   { "MC_PD_SP_TC_CNT(8-15)", "McPdSpTcCnt1#", { { A | AP, 0x16a } }, 15, peak,
      { .display = "Mc Pd Sp Tc SP[1] TC[#]", .elements = "0-7" } },
   { "MC_DB_SP_TC_CNT(0-7)", "McDbSpTcCnt0#", { { A | AP, 0x172 } }, 14, peak,
      { .display = "Mc Dd Sp Tc SP[0] TC[#]" } },
   { "MC_DB_SP_TC_CNT(8-15)", "McDbSpTcCnt1#", { { A | AP, 0x17a } }, 14, peak,
      { .display = "Mc Dd Sp Tc SP[1] TC[#]", .elements = "0-7" } },
   { "UC_PD_IF_CNT(0-31)", "IfaceUcastPcktDesc#", { { A | AP, 0x182 } }, 15, level,
      { .display = "Interface Unicast Packet Descriptor[#]" } },
   { "UC_SIZE_256_IF_CNT(0-31)", "IfaceUcastDesc#", { { A | AP, 0x1a2 } }, 14, level,
      { .display = "Interface Unicast Size[#]" } },
   { "MC_PD_IF_CNT(0-31)", "IfaceMcastPktDesc#", { { A | AP, 0x1c2 } }, 15, level,
      { .display = "Interface Multicast Packet Descriptor[#]" } },
   { "MC_SIZE_256_IF_CNT(0-31)", "IfaceMcastSize#", { { A | AP, 0x1e2 } }, 14, level,
      { .display = "Interface Multicast Size[#]" } },
};

constexpr Reg sch[] = {
   { "CREDIT_COUNTER", "CreditCnt", { { A | AP, 0xe0 } }, 32, count },
   { "SCHEDULER_COUNTER", "CMLSCHCreditCnt", { { A | AP, 0xe1 } }, 32, count },
   { "SMP_MESSAGE_COUNTER", "SMPMsgCnt", { { A | AP, 0xe6 } }, 32, count, { .display = "SMP Messsage" } },
};

constexpr Reg oamp[] = {
   { "RMAPEM_REQUESTS_COUNTER", "RemoteMepExactMatchRequestsCtr", { { A | AP, 0x20e } }, 32, count,
      { .display = "Remote Mep Exact Match Requests" } },
   { "RMAPEM_ERROR_TABLE_COHERENCY_COUNTER", "RemoteMepExactMatchErrorTableCoherencyCtr", { { A | AP, 0x20f } }, 8,
      drop, { .display = "Remote Mep Exact Match Error Table Coherency" } },
   { "RMAPEM_ERROR_DELETE_UNKNOWN_KEY_COUNTER", "RemoteMepExactMatchErrorDeleteUnknownKeyCtr", { { A | AP, 0x210 } },
      8, drop, { .display = "Remote Mep Exact Match Error Delete Unknown Key" } },
   { "RMAPEM_ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER", "RemoteMepExactMatchErrorReachedMaxEntryLimitCtr",
      { { A | AP, 0x211 } }, 8, drop, { .display = "Remote Mep Exact Match Error Reached Max Entry" } },
   { "RMAPEM_ERROR_CAM_TABLE_FULL_COUNTER", "RemoteMepExactMatchErrorCamTableFullCtr", { { A | AP, 0x212 } }, 8, drop,
      { .display = "Remote Mep Exact Match Error Cam Table Full" } },
   { "RMAPEM_WARNING_INSERTED_EXISTING_COUNTER", "RemoteMepExactMatchWarningInsertedExistingCtr",
      { { A | AP, 0x213 } }, 8, drop, { .display = "Remote Mep Exact Match Warning Inserted Existing" } },
   { "RMAPEM_ENTRIES_COUNTER", "RemoteMepExactMatchEntriesCtr", { { A | AP, 0x214 } }, 15, level,
      { .display = "Remote Mep Exact Match Entries" } },
   { "RMAPEM_CAM_ENTRIES_COUNTER", "RemoteMepExactMatchCamEntriesCtr", { { A | AP, 0x215 } }, 6, level,
      { .display = "Remote Mep Exact Match Cam Entries" } },
   { "RMAPEM_LOOKUP_ARBITER_LOOKUP_COUNTER", "RmapemLookupArbiterLookupCtr", { { A | AP, 0x220 } }, 32, count },
};

constexpr Block blocks[] = {
   { "cgm", A | AP, cgm },
   { "sch", A | AP, sch },
   { "oamp", A | AP, oamp },
};

} // namespace

constexpr std::span<Block const> aradCgmToOamp = blocks;

} // namespace KoraCounters::RegisterLines
