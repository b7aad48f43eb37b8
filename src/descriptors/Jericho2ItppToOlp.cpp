#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Reg itpp[] = {
   { "DELETED_LAT_PKTS_CNT", { { J2 | J2C, 0x20d } }, 32, drop, { .display = "@ Deleted Big Latency Pkt Cnt" } },
   { "BIG_LAT_CNI_CNTR", { { J2 | J2C, 0x20e } }, 32, count },
   { "INCOMING_PACKET_CNTR", { { J2 | J2C, 0x20f } }, 32, count },
};

constexpr Field requestsA[] = {
   { "LARGE_EM_MNGMNT_REQ_LARGE_EM_DB_EXCEED_LIMIT_COUNTER", 0, 7 },
   { "LARGE_EM_MNGMNT_REQ_LARGE_EM_DB_EXCEED_LIMIT_ALLOWED_COUNTER", 8, 15 },
};
constexpr Field requestsB[] = {
   { "LARGE_EM_MNGMNT_REQ_FID_EXCEED_LIMIT_COUNTER", 0, 7 },
   { "LARGE_EM_MNGMNT_REQ_FID_EXCEED_LIMIT_ALLOWED_COUNTER", 8, 15 },
};
constexpr Field requestsC[] = {
   { "LARGE_EM_MNGMNT_REQ_REPLY_DROP_REPLY_NOT_NEEDED_COUNTER", 0, 7 },
   { "EMP_NON_LARGE_EM_EVENT_DROP_COUNTER", 8, 15 },
};
constexpr Field replyDrops[] = {
   { "LARGE_EM_REPLY_FIFO_MRQ_REPLY_DROP_COUNTER", 0, 15 },
   { "LARGE_EM_REPLY_FIFO_EMC_REPLY_DROP_COUNTER", 16, 31 },
};

constexpr Reg mact[] = {
   { "LARGE_EM_DB_ENTRIES_COUNTER", { { J2 | J2C, 0x203 } }, 32, level, { .mask = 0x1fffff } },
   { "LARGE_EM_MNGMNT_REQ_COUNTERS_A", { { J2 | J2C, 0x204 } }, 32, count, { .fields = requestsA } },
   { "LARGE_EM_MNGMNT_REQ_COUNTERS_B", { { J2 | J2C, 0x205 } }, 32, count, { .fields = requestsB } },
   { "LARGE_EM_MNGMNT_REQ_COUNTERS_C", { { J2 | J2C, 0x206 } }, 32, count, { .fields = requestsC } },
   { "LARGE_EM_MNGMNT_REQ_REQUEST_COUNTER", { { J2 | J2C, 0x208 } }, 32, count,
      { .display = "Mact Mngmnt Request Cnt" } },
   { "LARGE_EM_MNGMNT_REQ_REQUEST_FIFO_WATERMARK", { { J2 | J2C, 0x209 } }, 32, peak, { .mask = 0xff } },
   { "LARGE_EM_EVENT_FIFO_EVENT_COUNTER", { { J2 | J2C, 0x227 } }, 32, count },
   { "LARGE_EM_REPLY_FIFO_REPLY_DROP_COUNTERS", { { J2, 0x230 } }, 32, drop, { .fields = replyDrops } },
   { "LARGE_EM_REPLY_FIFO_WATERMARK", { { J2 | J2C, 0x232 } }, 32, peak, { .mask = 0xff } },
   { "LARGE_EM_REPLY_FIFO_REPLY_COUNTER", { { J2 | J2C, 0x233 } }, 32, count },
   { "LARGE_EM_ERROR_LEARN_REQUEST_OVER_STRONGER_COUNTER", { { J2 | J2C, 0x234 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_WARNING_LEARN_OVER_EXISTING_COUNTER", { { J2 | J2C, 0x235 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_ERROR_DELETE_NON_EXIST_COUNTER", { { J2 | J2C, 0x236 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_ERROR_TRANSPLANT_REQUEST_OVER_STRONGER_COUNTER", { { J2 | J2C, 0x237 } }, 32, count,
      { .display = "Lem Error Transplant Request Over Stronger Counter", .mask = 0xff } },
   { "LARGE_EM_ERROR_REFRESH_REQUEST_OVER_STRONGER_COUNTER", { { J2 | J2C, 0x238 } }, 32, count,
      { .display = "Lem Error Refresh Request Over Stronger Counter", .mask = 0xff } },
   { "LARGE_EM_WARNING_TRANSPLANT_NON_EXIST_COUNTER", { { J2 | J2C, 0x239 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_WARNING_REFRESH_NON_EXIST_COUNTER", { { J2 | J2C, 0x23a } }, 32, count, { .mask = 0xff } },
};

constexpr Reg mactNumbered[] = {
   { "LARGE_EM_MNGMNT_REQ_REQUEST_FIFO_ENTRY_COUNT", { { J2C, 0x207 } }, 32, level, { .mask = 0xff } },
   { "LARGE_EM_EVENT_FIFO_EVENT_FIFO_ENTRY_COUNT", { { J2C, 0x226 } }, 32, level, { .mask = 0xff } },
   { "LARGE_EM_REPLY_FIFO_REPLY_DROP_COUNTERS", { { J2C, 0x230 } }, 32, count, { .fields = replyDrops } },
   { "LARGE_EM_REPLY_FIFO_ENTRY_COUNT", { { J2C, 0x231 } }, 32, level, { .mask = 0xff } },
   { "LARGE_EM_LELA_RXI_COUNTERS", { { J2C, 0x23c } }, 32, count, { .mask = 0x1ff } },
   { "LARGE_EM_LELB_RXI_COUNTERS", { { J2C, 0x23d } }, 32, count, { .mask = 0x1ff } },
   { "LARGE_EM_LELA_COUNTERS_A", { { J2C, 0x240 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_LELA_COUNTERS_B", { { J2C, 0x241 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_LELB_COUNTERS_A", { { J2C, 0x243 } }, 32, count, { .mask = 0xff } },
   { "LARGE_EM_LELB_COUNTERS_B", { { J2C, 0x244 } }, 32, count, { .mask = 0xff } },
};

constexpr Reg mdbArm[] = { { "ARM_KAPS_R_5_COUNTERS[0-15]", { { J2C, 0xb00 } }, 32, count } };

constexpr Field controlCells[] = { { "RCV_CTL1-2", 0, 15 } };

constexpr Reg meshTopology[] = {
   { "TOPOLOGY_FAP_DETECT_CTRL_CELLS_CNT", { { J2, 0x15e }, { J2C, 0x132 } }, 32, count, { .fields = controlCells } },
};

constexpr Reg mrps[] = {
   { "ING_IN_COLOR_CTR[0-3]", { { J2 | J2C, 0x249 } }, 64, count, { .mask = 0xffffffffffff } },
   { "ING_OUT_COLOR_CTR[0-3]", { { J2 | J2C, 0x251 } }, 64, count, { .mask = 0xffffffffffff } },
   { "ING_ENG_STAT_CTR[0]", { { J2 | J2C, 0x259 } }, 64, count,
      { .display = "Ingress Meter Granted Cbl Credits", .mask = 0xffffffffffff } },
   { "ING_ENG_STAT_CTR[1]", { { J2 | J2C, 0x25a } }, 64, count,
      { .display = "Ingress Meter Granted Ebl Credits", .mask = 0xffffffffffff } },
   { "ING_ENG_STAT_CTR[2]", { { J2 | J2C, 0x25b } }, 64, count,
      { .display = "Ingress Meter Rejected Packets", .mask = 0xffffffffffff } },
   { "EGR_IN_COLOR_CTR[0-3]", { { J2 | J2C, 0x25f } }, 64, count, { .mask = 0xffffffffffff } },
   { "EGR_OUT_COLOR_CTR[0-3]", { { J2 | J2C, 0x267 } }, 64, count, { .mask = 0xffffffffffff } },
   { "EGR_ENG_STAT_CTR[0]", { { J2 | J2C, 0x26f } }, 64, count,
      { .display = "Egress Meter Granted Cbl Credits", .mask = 0xffffffffffff } },
   { "EGR_ENG_STAT_CTR[1]", { { J2 | J2C, 0x270 } }, 64, count,
      { .display = "Egress Meter Granted Ebl Credits", .mask = 0xffffffffffff } },
   { "EGR_ENG_STAT_CTR[2]", { { J2 | J2C, 0x271 } }, 64, count,
      { .display = "Egress Meter Rejected Packets", .mask = 0xffffffffffff } },
   { "ING_GLBL_ENG_IN_RED_COLOR_CTR[0-4]", { { J2 | J2C, 0x275 } }, 64, count, { .mask = 0xffffffffffff } },
   { "ING_GLBL_ENG_IN_BLACK_COLOR_CTR[0-4]", { { J2 | J2C, 0x285 } }, 64, count, { .mask = 0xffffffffffff } },
   { "ING_GLBL_ENG_RJCT_CTR[0-4]", { { J2 | J2C, 0x295 } }, 64, drop, { .mask = 0xffffffffffff } },
   { "ING_ENG_OOP_FIFO_WR_CTR[0-3]", { { J2 | J2C, 0x2a5 } }, 32, count },
   { "EGR_ENG_OOP_FIFO_WR_CTR[0-1]", { { J2 | J2C, 0x2ad } }, 32, count },
};

constexpr Reg mtm[] = {
   { "ING_0-1_MCH_REPLICATION_DISCARD_CTR", { { J2, 0x122 } }, 64, drop, { .step = 4 } },
   { "ING_0-1_MCL_REPLICATION_DISCARD_CTR", { { J2, 0x124 } }, 64, drop, { .step = 4 } },
   { "EGR_0-1_TDM_REPLICATION_DISCARD_CTR", { { J2, 0x12a } }, 64, drop, { .step = 8 } },
   { "EGR_0-1_UC_REPLICATION_DISCARD_CTR", { { J2, 0x12c } }, 64, drop, { .step = 8 } },
   { "EGR_0-1_MCH_REPLICATION_DISCARD_CTR", { { J2, 0x12e } }, 64, drop, { .step = 8 } },
   { "EGR_0-1_MCL_REPLICATION_DISCARD_CTR", { { J2, 0x130 } }, 64, drop, { .step = 8 } },
   { "ING_0-1_MCH_MCDB_REQUESTS_CTR", { { J2, 0x13a } }, 64, count, { .step = 4 } },
   { "ING_0-1_MCL_MCDB_REQUESTS_CTR", { { J2, 0x13c } }, 64, count, { .step = 4 } },
   { "EGR_0-1_TDM_MCDB_REQUESTS_CTR", { { J2, 0x142 } }, 64, count, { .step = 8 } },
   { "EGR_0-1_UC_MCDB_REQUESTS_CTR", { { J2, 0x144 } }, 64, count, { .step = 8 } },
   { "EGR_0-1_MCH_MCDB_REQUESTS_CTR", { { J2, 0x146 } }, 64, count, { .step = 8 } },
   { "EGR_0-1_MCL_MCDB_REQUESTS_CTR", { { J2, 0x148 } }, 64, count, { .step = 8 } },
   { "EQP_0-1_MCDB_REQUESTS_CTR", { { J2, 0x152 } }, 64, count, { .step = 2 } },
   { "MCDB_BANK_COLLISION_CTR[0-9]", { { J2, 0x156 }, { J2C, 0x133 } }, 32, drop },

   { "ING_MCH_REPLICATION_DISCARD_CTR", { { J2C, 0x119 } }, 64, drop },
   { "ING_MCL_REPLICATION_DISCARD_CTR", { { J2C, 0x11b } }, 64, drop },
   { "EGR_TDM_REPLICATION_DISCARD_CTR", { { J2C, 0x11d } }, 64, drop },
   { "EGR_UC_REPLICATION_DISCARD_CTR", { { J2C, 0x11f } }, 64, drop },
   { "EGR_MCH_REPLICATION_DISCARD_CTR", { { J2C, 0x121 } }, 64, drop },
   { "EGR_MCL_REPLICATION_DISCARD_CTR", { { J2C, 0x123 } }, 64, drop },
   { "ING_MCH_MCDB_REQUESTS_CTR", { { J2C, 0x125 } }, 64, count },
   { "ING_MCL_MCDB_REQUESTS_CTR", { { J2C, 0x127 } }, 64, count },
   { "EGR_TDM_MCDB_REQUESTS_CTR", { { J2C, 0x129 } }, 64, count },
   { "EGR_UC_MCDB_REQUESTS_CTR", { { J2C, 0x12b } }, 64, count },
   { "EGR_MCH_MCDB_REQUESTS_CTR", { { J2C, 0x12d } }, 64, count },
   { "EGR_MCL_MCDB_REQUESTS_CTR", { { J2C, 0x12f } }, 64, count },
   { "EQP_MCDB_REQUESTS_CTR", { { J2C, 0x131 } }, 64, count },
   { "MCDB_BANK_COLLISION_CTR[10-31]", { { J2C, 0x13d } }, 32, count },
};

constexpr Field tdmErrors[] = {
   { "SCH_TOOK_CRDT_FROM_TDM_TXI_WITHOUT_IRE_TRANSACTION_COUNTER", 0, 31 },
   { "IRE_TDM_TRANSACTION_WITHOUT_CRDT_TAKEN_COUNTER", 32, 63 },
};
constexpr Field nonTdmErrors[] = {
   { "SCH_TOOK_CRDT_FROM_NON_TDM_TXI_WITHOUT_IRE_TRANSACTION_COUNTER", 0, 31,
      "SchTookCrdtFromNonTdmTxiWithoutIreTransaction" },
   { "IRE_NON_TDM_TRANSACTION_WITHOUT_CRDT_TAKEN_COUNTER", 32, 63 },
};
constexpr Field txErrors[] = {
   { "TX_TOTAL_PKT_WITH_ERR_ON_EOP_COUNTER", 0, 31 },
   { "TX_BYTES_WITH_ERR_ON_EOP_COUNTER", 32, 95 },
};
constexpr Field rxErrors[] = {
   { "RX_TOTAL_PKT_WITH_ERR_ON_EOP_COUNTER", 0, 31 },
   { "RX_BYTES_WITH_ERR_ON_EOP_COUNTER", 32, 95 },
};

constexpr Reg nmg[] = {
   { "TXI_TDM_NOT_READY", { { J2, 0x10d }, { J2C, 0x10b } }, 64, count },
   { "SIF_TOTAL_PACKETS_COUNTER[0-3]", { { J2, 0x113 } }, 32, count },
   { "SIF_TOTAL_PACKETS_COUNTER[0-1]", { { J2C, 0x10f } }, 32, count },
   { "SIF_TOTAL_PACKETS_WITH_ERR_COUNTER[0-3]", { { J2, 0x117 } }, 32, drop, { .mask = 0xffff } },
   { "SIF_TOTAL_PACKETS_WITH_ERR_COUNTER[0-1]", { { J2C, 0x111 } }, 32, drop, { .mask = 0xffff } },
   { "SIF_MISS_SOP_ERR_COUNTER[0-3]", { { J2, 0x11b } }, 32, drop, { .mask = 0xffff } },
   { "SIF_MISS_SOP_ERR_COUNTER[0-1]", { { J2C, 0x113 } }, 32, drop, { .mask = 0xffff } },
   { "SIF_MISS_EOP_ERR_COUNTER[0-3]", { { J2, 0x11f } }, 32, drop, { .mask = 0xffff } },
   { "SIF_MISS_EOP_ERR_COUNTER[0-1]", { { J2C, 0x115 } }, 32, drop, { .mask = 0xffff } },
   { "SIF_EGQ_DIS_SIF_FOR_N_CYCLES_COUNTER[0-3]", { { J2, 0x12b } }, 32, count, { .mask = 0xffff } },
   { "SIF_EGQ_DIS_SIF_FOR_N_CYCLES_COUNTER[0-1]", { { J2C, 0x11b } }, 32, count, { .mask = 0xffff } },
   { "STATS_BURSTS_CNT_PORT[0-3]", { { J2, 0x1c9 } }, 64, count, { .display = "Nmg Burst Cnt P[#]" } },
   { "STATS_BURSTS_CNT_PORT[0-1]", { { J2C, 0x1a3 } }, 64, count, { .display = "Nmg Burst Cnt P[#]" } },
   { "STATS_OCTETS_CNT_PORT[0-3]", { { J2, 0x1cd } }, 128, count, { .display = "Nmg Byte Cnt P[#]" } },
   { "STATS_OCTETS_CNT_PORT[0]", { { J2C, 0x1a5 } }, 128, count, { .display = "Nmg Byte Cnt P[0]" } },
   { "BIST_TX_PKT_CNT", { { J2C, 0x1b6 } }, 64, count, { .mask = 0xffffffffffff } },
   { "BIST_RX_OK_PKT_CNT", { { J2C, 0x1ca } }, 64, count, { .mask = 0xffffffffffff } },
   { "BIST_RX_FLOW_CNT", { { J2C, 0x1cf } }, 32, count, { .mask = 0xffff } },
   { "SYNC_ETH_COUNTER[0-1]", { { J2, 0x203 }, { J2C, 0x1d7 } }, 32, count },
   { "EGQ_CRDT_BALANCE_CNT_PER_NIF_PORT[0-9]", { { J2, 0x23f } }, 32, level, { .mask = 0xfff } },
   { "TDM_TXI_RXI_ERR_COUNTER", { { J2, 0x271 } }, 64, count, { .fields = tdmErrors } },
   { "NON_TDM_TXI_RXI_ERR_COUNTER", { { J2, 0x273 } }, 64, count, { .fields = nonTdmErrors } },
   { "TX_WITH_ERR_COUNTER", { { J2, 0x279 }, { J2C, 0x309 } }, 96, drop, { .fields = txErrors } },
   { "RX_WITH_ERR_COUNTER", { { J2, 0x27c }, { J2C, 0x30d } }, 96, drop, { .fields = rxErrors } },
};

constexpr Reg oamp[] = {
   { "RX_PKT_COUNTER", { { J2 | J2C, 0x19a } }, 96, count, { .mask = 0xfffffffff } },
   { "TXM_PKT_COUNTER", { { J2 | J2C, 0x5a1 } }, 64, count, { .mask = 0xfffffffff } },
   { "RSP_PKT_COUNTER", { { J2 | J2C, 0x5a3 } }, 64, count, { .mask = 0xfffffffff } },
   { "RXB_PKT_COUNTER", { { J2 | J2C, 0x5a5 } }, 64, count, { .mask = 0xfffffffff } },
   { "TXO_PKT_COUNTER", { { J2 | J2C, 0x5aa } }, 64, count, { .mask = 0xfffffffff } },
   { "DROPPED_EVENTS_COUNT", { { J2 | J2C, 0x669 } }, 32, count, { .mask = 0xffff } },
};

constexpr Field statistics[] = {
   { "DBG_NOF_WRITE_ORDY", 0, 63 },
   { "DBG_NOF_WRITE_NOT_ELIG", 64, 127 },
   { "DBG_NOF_S2D_READ_ORDY", 128, 191 },
   { "DBG_NOF_S2D_READ_NOT_ELIG", 192, 255 },
};
constexpr Field statisticsJ2c[] = {
   { "DBG_NOF_WRITE_ORDY", 0, 63 },
   { "DBG_NOF_WRITE_NOT_ELIG", 64, 127 },
   { "DBG_NOF_S_2D_READ_ORDY", 128, 191 },
   { "DBG_NOF_S_2D_READ_NOT_ELIG", 192, 255 },
};

constexpr Reg ocb[] = {
   { "STATISTICS_COUNTERS", { { J2, 0x118 } }, 256, count, { .fields = statistics } },
   { "STATISTICS_COUNTERS", { { J2C, 0x119 } }, 256, count, { .fields = statisticsJ2c } },
};

constexpr Field badPackets[] = {
   { "INCOMING_BAD_IDENTIFIER_COUNTER", 0, 15 },
   { "INCOMING_BAD_REASSEMBLY_COUNTER", 16, 31 },
};

constexpr Reg olp[] = {
   { "INCOMING_EVENT_COUNTER", { { J2 | J2C, 0x147 } }, 32, count,
      { .display = "Olp Incoming Event Cnt", .mask = 0xffff } },
   { "LPBK_EVENT_COUNTER", { { J2 | J2C, 0x148 } }, 32, count,
      { .display = "Olp Loopback Event Cnt", .mask = 0xffff } },
   { "FIFO_0-1_EVENT_COUNTER", { { J2 | J2C, 0x149 } }, 32, count,
      { .display = "Olp Fifo# Event Cnt", .mask = 0xffff } },
   { "FIFO_DMA_EVENT_COUNTER", { { J2 | J2C, 0x14b } }, 32, count,
      { .display = "Olp Fifo Dma Event Cnt", .mask = 0xffff } },
   { "OUTGOING_PACKET_COUNTER", { { J2 | J2C, 0x14c } }, 32, count,
      { .display = "Olp Outgoing Pkt Cnt", .mask = 0xffff } },
   { "IP_TRANSACTION_COUNTER", { { J2 | J2C, 0x14d } }, 32, count,
      { .display = "Olp Ip Transaction Cnt", .mask = 0xffff } },
   { "EP_TRANSACTION_COUNTER", { { J2 | J2C, 0x14e } }, 32, count,
      { .display = "Olp Ep Trasaction Cnt", .mask = 0xffff } },
   { "INCOMING_VALID_PACKET_COUNTER", { { J2 | J2C, 0x14f } }, 32, count,
      { .display = "Olp Incoming Valid Pkt Cnt", .mask = 0xffff } },
   { "INCOMING_BAD_PACKET_COUNTER", { { J2 | J2C, 0x150 } }, 32, drop,
      { .display = "Olp Incoming Error Pkt Cnt", .fields = badPackets } },
   { "INCOMING_VALID_DSP_COMMANDS_COUNTER", { { J2 | J2C, 0x151 } }, 32, count,
      { .display = "Olp Incoming Valid Dsp Command Cnt", .mask = 0xffff } },
   { "OUTGOING_REQUEST_COUNTER", { { J2 | J2C, 0x152 } }, 32, count,
      { .display = "Olp Outgoing Request Cnt", .mask = 0xffff } },
};

constexpr Block blocks[] = {
   { "itpp0", J2 | J2C, itpp },
   { "itpp1", J2, itpp },
   { "itppd0", J2 | J2C, itpp },
   { "itppd1", J2, itpp },
   { "mact0", J2 | J2C, mact, "Mact" },
   { "mact0", J2C, mactNumbered },
   { "mdb_arm0", J2C, mdbArm, "Mdb_Arm0", "MDB_" },
   { "mesh_topology0", J2 | J2C, meshTopology, "Mesh_Topology", "MESH_" },
   { "mrps0", J2 | J2C, mrps },
   { "mrps1", J2, mrps },
   { "mtm0", J2 | J2C, mtm, "Mtm" },
   { "nmg0", J2 | J2C, nmg },
   { "nmg1", J2, nmg },
   { "oamp0", J2 | J2C, oamp, "Oamp" },
   { "ocb0", J2 | J2C, ocb },
   { "ocb1", J2, ocb },
   { "olp0", J2 | J2C, olp, "Olp" },
};

} // namespace

constexpr std::span<Block const> jericho2ItppToOlp = blocks;

} // namespace KoraCounters::RegisterLines
