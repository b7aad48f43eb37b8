/*
 * Describes, as compile-time data, the counter registers of a run of hardware blocks on two chips,
 * J2 and J2C. Three layers of table build on each other: Field arrays name bit ranges inside a
 * register, Reg arrays give address, width, kind and name, and the block table ties Reg arrays to
 * block instances. Each layer refers to the one before it, so field arrays have to stand above the
 * registers that use them, and registers above the block table. Chip masks sit on both block and
 * register rows, so the two have to be read together.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2ItppToOlp {

// Four block rows share this table (itpp0, itpp1, itppd0 and itppd1), so an edit here reaches all
// of them. J2 | J2C in one address entry means that both chips keep the register at the same
// address; itpp1 and itppd1 are still limited to J2 by their block rows.
constexpr Reg itpp[] = {
   { { { J2 | J2C, 0x20d } }, 32, drop, "DELETED_LAT_PKTS_CNT", { .display = "@ Deleted Big Latency Pkt Cnt" } },
   { { { J2 | J2C, 0x20e } }, 32, count, "BIG_LAT_CNI_CNTR" },
   { { { J2 | J2C, 0x20f } }, 32, count, "INCOMING_PACKET_CNTR" },
};

// Bit ranges start at zero and include both ends, so 0 to 7 and 8 to 15 are two 8-bit counters in
// the low half of a 32-bit register. The upper 16 bits have no name here.
constexpr Field requestsA[] = {
   { "LARGE_EM_MNGMNT_REQ_LARGE_EM_DB_EXCEED_LIMIT_COUNTER", 0, 7 },
   { "LARGE_EM_MNGMNT_REQ_LARGE_EM_DB_EXCEED_LIMIT_ALLOWED_COUNTER", 8, 15 },
};
// Split like requestsA, but attached to the next address, 0x205.
constexpr Field requestsB[] = {
   { "LARGE_EM_MNGMNT_REQ_FID_EXCEED_LIMIT_COUNTER", 0, 7 },
   { "LARGE_EM_MNGMNT_REQ_FID_EXCEED_LIMIT_ALLOWED_COUNTER", 8, 15 },
};
// Uses the same two byte lanes as requestsA, for the register at 0x206.
constexpr Field requestsC[] = {
   { "LARGE_EM_MNGMNT_REQ_REPLY_DROP_REPLY_NOT_NEEDED_COUNTER", 0, 7 },
   { "EMP_NON_LARGE_EM_EVENT_DROP_COUNTER", 8, 15 },
};
// Two 16-bit halves fill the 32-bit register. Both mact and mactNumbered use this array at 0x230,
// so a changed range affects J2 and J2C together.
constexpr Field replyDrops[] = {
   { "LARGE_EM_REPLY_FIFO_MRQ_REPLY_DROP_COUNTER", 0, 15 },
   { "LARGE_EM_REPLY_FIFO_EMC_REPLY_DROP_COUNTER", 16, 31 },
};

// Rows with one value narrow it with a mask, while rows that pack several values give a field list
// instead. For example, 0x1fffff keeps the low 21 bits of the entry count at 0x203. The reply drop
// row at 0x230 is limited to J2 because J2C lists that address in mactNumbered with another kind,
// count instead of drop; widening the chip mask here would describe the register twice on J2C.
constexpr Reg mact[] = {
   { { { J2 | J2C, 0x203 } }, 32, level, "LARGE_EM_DB_ENTRIES_COUNTER", { .mask = 0x1fffff } },
   { { { J2 | J2C, 0x204 } }, 32, count, "LARGE_EM_MNGMNT_REQ_COUNTERS_A", { .fields = requestsA } },
   { { { J2 | J2C, 0x205 } }, 32, count, "LARGE_EM_MNGMNT_REQ_COUNTERS_B", { .fields = requestsB } },
   { { { J2 | J2C, 0x206 } }, 32, count, "LARGE_EM_MNGMNT_REQ_COUNTERS_C", { .fields = requestsC } },
   { { { J2 | J2C, 0x208 } }, 32, count, "LARGE_EM_MNGMNT_REQ_REQUEST_COUNTER",
      { .display = "Mact Mngmnt Request Cnt" } },
   { { { J2 | J2C, 0x209 } }, 32, peak, "LARGE_EM_MNGMNT_REQ_REQUEST_FIFO_WATERMARK", { .mask = 0xff } },
   { { { J2 | J2C, 0x227 } }, 32, count, "LARGE_EM_EVENT_FIFO_EVENT_COUNTER" },
   { { { J2, 0x230 } }, 32, drop, "LARGE_EM_REPLY_FIFO_REPLY_DROP_COUNTERS", { .fields = replyDrops } },
   { { { J2 | J2C, 0x232 } }, 32, peak, "LARGE_EM_REPLY_FIFO_WATERMARK", { .mask = 0xff } },
   { { { J2 | J2C, 0x233 } }, 32, count, "LARGE_EM_REPLY_FIFO_REPLY_COUNTER" },
   { { { J2 | J2C, 0x234 } }, 32, count, "LARGE_EM_ERROR_LEARN_REQUEST_OVER_STRONGER_COUNTER", { .mask = 0xff } },
   { { { J2 | J2C, 0x235 } }, 32, count, "LARGE_EM_WARNING_LEARN_OVER_EXISTING_COUNTER", { .mask = 0xff } },
   { { { J2 | J2C, 0x236 } }, 32, count, "LARGE_EM_ERROR_DELETE_NON_EXIST_COUNTER", { .mask = 0xff } },
   { { { J2 | J2C, 0x237 } }, 32, count, "LARGE_EM_ERROR_TRANSPLANT_REQUEST_OVER_STRONGER_COUNTER",
      { .display = "Lem Error Transplant Request Over Stronger Counter", .mask = 0xff } },
   { { { J2 | J2C, 0x238 } }, 32, count, "LARGE_EM_ERROR_REFRESH_REQUEST_OVER_STRONGER_COUNTER",
      { .display = "Lem Error Refresh Request Over Stronger Counter", .mask = 0xff } },
   { { { J2 | J2C, 0x239 } }, 32, count, "LARGE_EM_WARNING_TRANSPLANT_NON_EXIST_COUNTER", { .mask = 0xff } },
   { { { J2 | J2C, 0x23a } }, 32, count, "LARGE_EM_WARNING_REFRESH_NON_EXIST_COUNTER", { .mask = 0xff } },
};

// J2C-only registers of the same mact0 block. They need their own table because a block row has
// one display name for all its registers: the row for mact carries "Mact", while the row for this
// table leaves that name out. Moving an entry between the two tables therefore changes the block
// name it is shown under.
constexpr Reg mactNumbered[] = {
   { { { J2C, 0x207 } }, 32, level, "LARGE_EM_MNGMNT_REQ_REQUEST_FIFO_ENTRY_COUNT", { .mask = 0xff } },
   { { { J2C, 0x226 } }, 32, level, "LARGE_EM_EVENT_FIFO_EVENT_FIFO_ENTRY_COUNT", { .mask = 0xff } },
   { { { J2C, 0x230 } }, 32, count, "LARGE_EM_REPLY_FIFO_REPLY_DROP_COUNTERS", { .fields = replyDrops } },
   { { { J2C, 0x231 } }, 32, level, "LARGE_EM_REPLY_FIFO_ENTRY_COUNT", { .mask = 0xff } },
   { { { J2C, 0x23c } }, 32, count, "LARGE_EM_LELA_RXI_COUNTERS", { .mask = 0x1ff } },
   { { { J2C, 0x23d } }, 32, count, "LARGE_EM_LELB_RXI_COUNTERS", { .mask = 0x1ff } },
   { { { J2C, 0x240 } }, 32, count, "LARGE_EM_LELA_COUNTERS_A", { .mask = 0xff } },
   { { { J2C, 0x241 } }, 32, count, "LARGE_EM_LELA_COUNTERS_B", { .mask = 0xff } },
   { { { J2C, 0x243 } }, 32, count, "LARGE_EM_LELB_COUNTERS_A", { .mask = 0xff } },
   { { { J2C, 0x244 } }, 32, count, "LARGE_EM_LELB_COUNTERS_B", { .mask = 0xff } },
};

// One row stands for sixteen counters: the bracketed range [0-15] gives the indexes, and 0xb00 is
// the address of index 0.
constexpr Reg mdbArm[] = { { { { J2C, 0xb00 } }, 32, count, "ARM_KAPS_R_5_COUNTERS[0-15]" } };

// A range inside a field name stands for several fields of equal width. RCV_CTL1-2 with bits 0 to
// 15 describes two 16-bit counters, the second following in bits 16 to 31 of the 32-bit register.
constexpr Field controlCells[] = { { "RCV_CTL1-2", 0, 15 } };

// When the chips keep the same register at different addresses, one row holds an address entry for
// each: 0x15e on J2 and 0x132 on J2C. This works only while width, kind, name and fields agree on
// both chips; otherwise the row has to be split.
constexpr Reg meshTopology[] = {
   { { { J2, 0x15e }, { J2C, 0x132 } }, 32, count, "TOPOLOGY_FAP_DETECT_CTRL_CELLS_CNT", { .fields = controlCells } },
};

// The mask 0xffffffffffff keeps 48 bits of a 64-bit register; the 32-bit FIFO rows at the end use
// their full width and need none. The red, black and reject groups start 0x10 addresses apart
// (0x275, 0x285, 0x295) although each lists five entries, [0-4], so the start of the next group
// can't be worked out from the number of entries. Both mrps0 and the J2-only mrps1 use this table.
constexpr Reg mrps[] = {
   { { { J2 | J2C, 0x249 } }, 64, count, "ING_IN_COLOR_CTR[0-3]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x251 } }, 64, count, "ING_OUT_COLOR_CTR[0-3]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x259 } }, 64, count, "ING_ENG_STAT_CTR[0]",
      { .display = "Ingress Meter Granted Cbl Credits", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x25a } }, 64, count, "ING_ENG_STAT_CTR[1]",
      { .display = "Ingress Meter Granted Ebl Credits", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x25b } }, 64, count, "ING_ENG_STAT_CTR[2]",
      { .display = "Ingress Meter Rejected Packets", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x25f } }, 64, count, "EGR_IN_COLOR_CTR[0-3]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x267 } }, 64, count, "EGR_OUT_COLOR_CTR[0-3]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x26f } }, 64, count, "EGR_ENG_STAT_CTR[0]",
      { .display = "Egress Meter Granted Cbl Credits", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x270 } }, 64, count, "EGR_ENG_STAT_CTR[1]",
      { .display = "Egress Meter Granted Ebl Credits", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x271 } }, 64, count, "EGR_ENG_STAT_CTR[2]",
      { .display = "Egress Meter Rejected Packets", .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x275 } }, 64, count, "ING_GLBL_ENG_IN_RED_COLOR_CTR[0-4]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x285 } }, 64, count, "ING_GLBL_ENG_IN_BLACK_COLOR_CTR[0-4]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x295 } }, 64, drop, "ING_GLBL_ENG_RJCT_CTR[0-4]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, 0x2a5 } }, 32, count, "ING_ENG_OOP_FIFO_WR_CTR[0-3]" },
   { { { J2 | J2C, 0x2ad } }, 32, count, "EGR_ENG_OOP_FIFO_WR_CTR[0-1]" },
};

// On J2 a row covers instances 0 and 1, and step is the address distance between them. The
// instances are interleaved: ING MCH with step 4 sits at 0x122 and 0x126, with MCL between them at
// 0x124 and then at 0x128. The EGR groups hold four 64-bit counters of two addresses each, hence
// step 8: TDM is at 0x12a and 0x132. J2C has one instance, so its rows drop the 0-1 and the step.
// Its bank collision counters come in two rows, [0-9] from 0x133 to 0x13c and [10-31] from 0x13d.
constexpr Reg mtm[] = {
   { { { J2, 0x122 } }, 64, drop, "ING_0-1_MCH_REPLICATION_DISCARD_CTR", { .step = 4 } },
   { { { J2, 0x124 } }, 64, drop, "ING_0-1_MCL_REPLICATION_DISCARD_CTR", { .step = 4 } },
   { { { J2, 0x12a } }, 64, drop, "EGR_0-1_TDM_REPLICATION_DISCARD_CTR", { .step = 8 } },
   { { { J2, 0x12c } }, 64, drop, "EGR_0-1_UC_REPLICATION_DISCARD_CTR", { .step = 8 } },
   { { { J2, 0x12e } }, 64, drop, "EGR_0-1_MCH_REPLICATION_DISCARD_CTR", { .step = 8 } },
   { { { J2, 0x130 } }, 64, drop, "EGR_0-1_MCL_REPLICATION_DISCARD_CTR", { .step = 8 } },
   { { { J2, 0x13a } }, 64, count, "ING_0-1_MCH_MCDB_REQUESTS_CTR", { .step = 4 } },
   { { { J2, 0x13c } }, 64, count, "ING_0-1_MCL_MCDB_REQUESTS_CTR", { .step = 4 } },
   { { { J2, 0x142 } }, 64, count, "EGR_0-1_TDM_MCDB_REQUESTS_CTR", { .step = 8 } },
   { { { J2, 0x144 } }, 64, count, "EGR_0-1_UC_MCDB_REQUESTS_CTR", { .step = 8 } },
   { { { J2, 0x146 } }, 64, count, "EGR_0-1_MCH_MCDB_REQUESTS_CTR", { .step = 8 } },
   { { { J2, 0x148 } }, 64, count, "EGR_0-1_MCL_MCDB_REQUESTS_CTR", { .step = 8 } },
   { { { J2, 0x152 } }, 64, count, "EQP_0-1_MCDB_REQUESTS_CTR", { .step = 2 } },
   { { { J2, 0x156 }, { J2C, 0x133 } }, 32, drop, "MCDB_BANK_COLLISION_CTR[0-9]" },

   { { { J2C, 0x119 } }, 64, drop, "ING_MCH_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x11b } }, 64, drop, "ING_MCL_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x11d } }, 64, drop, "EGR_TDM_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x11f } }, 64, drop, "EGR_UC_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x121 } }, 64, drop, "EGR_MCH_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x123 } }, 64, drop, "EGR_MCL_REPLICATION_DISCARD_CTR" },
   { { { J2C, 0x125 } }, 64, count, "ING_MCH_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x127 } }, 64, count, "ING_MCL_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x129 } }, 64, count, "EGR_TDM_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x12b } }, 64, count, "EGR_UC_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x12d } }, 64, count, "EGR_MCH_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x12f } }, 64, count, "EGR_MCL_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x131 } }, 64, count, "EQP_MCDB_REQUESTS_CTR" },
   { { { J2C, 0x13d } }, 32, count, "MCDB_BANK_COLLISION_CTR[10-31]" },
};

// Two 32-bit counters share one 64-bit register, the second starting at bit 32.
constexpr Field tdmErrors[] = {
   { "SCH_TOOK_CRDT_FROM_TDM_TXI_WITHOUT_IRE_TRANSACTION_COUNTER", 0, 31 },
   { "IRE_TDM_TRANSACTION_WITHOUT_CRDT_TAKEN_COUNTER", 32, 63 },
};
// Same layout as tdmErrors. The first field also passes an explicit fourth value, a name spelled
// out by hand, which the other fields here leave at its default.
constexpr Field nonTdmErrors[] = {
   { "SCH_TOOK_CRDT_FROM_NON_TDM_TXI_WITHOUT_IRE_TRANSACTION_COUNTER", 0, 31,
      "SchTookCrdtFromNonTdmTxiWithoutIreTransaction" },
   { "IRE_NON_TDM_TRANSACTION_WITHOUT_CRDT_TAKEN_COUNTER", 32, 63 },
};
// The fields differ in width: a 32-bit packet count comes first, then a 64-bit byte count in bits
// 32 to 95. Together they fill the 96-bit register, so the byte count starts in the middle of a
// 64-bit word.
constexpr Field txErrors[] = {
   { "TX_TOTAL_PKT_WITH_ERR_ON_EOP_COUNTER", 0, 31 },
   { "TX_BYTES_WITH_ERR_ON_EOP_COUNTER", 32, 95 },
};
// Mirrors txErrors for the receive direction; the register widths in nmg rely on both arrays
// ending at bit 95.
constexpr Field rxErrors[] = {
   { "RX_TOTAL_PKT_WITH_ERR_ON_EOP_COUNTER", 0, 31 },
   { "RX_BYTES_WITH_ERR_ON_EOP_COUNTER", 32, 95 },
};

// Most port counters come in pairs of rows because J2 has four entries, [0-3], and J2C two, [0-1],
// and the index range is part of the name. With 32-bit entries the addresses follow from that: J2
// packets take 0x113 to 0x116 and the error counters start at 0x117, while on J2C they start at
// 0x10f and 0x111. The # in a display name stands for the index. Registers alike on both chips,
// such as SYNC_ETH_COUNTER, stay in one row.
constexpr Reg nmg[] = {
   { { { J2, 0x10d }, { J2C, 0x10b } }, 64, count, "TXI_TDM_NOT_READY" },
   { { { J2, 0x113 } }, 32, count, "SIF_TOTAL_PACKETS_COUNTER[0-3]" },
   { { { J2C, 0x10f } }, 32, count, "SIF_TOTAL_PACKETS_COUNTER[0-1]" },
   { { { J2, 0x117 } }, 32, drop, "SIF_TOTAL_PACKETS_WITH_ERR_COUNTER[0-3]", { .mask = 0xffff } },
   { { { J2C, 0x111 } }, 32, drop, "SIF_TOTAL_PACKETS_WITH_ERR_COUNTER[0-1]", { .mask = 0xffff } },
   { { { J2, 0x11b } }, 32, drop, "SIF_MISS_SOP_ERR_COUNTER[0-3]", { .mask = 0xffff } },
   { { { J2C, 0x113 } }, 32, drop, "SIF_MISS_SOP_ERR_COUNTER[0-1]", { .mask = 0xffff } },
   { { { J2, 0x11f } }, 32, drop, "SIF_MISS_EOP_ERR_COUNTER[0-3]", { .mask = 0xffff } },
   { { { J2C, 0x115 } }, 32, drop, "SIF_MISS_EOP_ERR_COUNTER[0-1]", { .mask = 0xffff } },
   { { { J2, 0x12b } }, 32, count, "SIF_EGQ_DIS_SIF_FOR_N_CYCLES_COUNTER[0-3]", { .mask = 0xffff } },
   { { { J2C, 0x11b } }, 32, count, "SIF_EGQ_DIS_SIF_FOR_N_CYCLES_COUNTER[0-1]", { .mask = 0xffff } },
   { { { J2, 0x1c9 } }, 64, count, "STATS_BURSTS_CNT_PORT[0-3]", { .display = "Nmg Burst Cnt P[#]" } },
   { { { J2C, 0x1a3 } }, 64, count, "STATS_BURSTS_CNT_PORT[0-1]", { .display = "Nmg Burst Cnt P[#]" } },
   { { { J2, 0x1cd } }, 128, count, "STATS_OCTETS_CNT_PORT[0-3]", { .display = "Nmg Byte Cnt P[#]" } },
   { { { J2C, 0x1a5 } }, 128, count, "STATS_OCTETS_CNT_PORT[0]", { .display = "Nmg Byte Cnt P[0]" } },
   { { { J2C, 0x1b6 } }, 64, count, "BIST_TX_PKT_CNT", { .mask = 0xffffffffffff } },
   { { { J2C, 0x1ca } }, 64, count, "BIST_RX_OK_PKT_CNT", { .mask = 0xffffffffffff } },
   { { { J2C, 0x1cf } }, 32, count, "BIST_RX_FLOW_CNT", { .mask = 0xffff } },
   { { { J2, 0x203 }, { J2C, 0x1d7 } }, 32, count, "SYNC_ETH_COUNTER[0-1]" },
   { { { J2, 0x23f } }, 32, level, "EGQ_CRDT_BALANCE_CNT_PER_NIF_PORT[0-9]", { .mask = 0xfff } },
   { { { J2, 0x271 } }, 64, count, "TDM_TXI_RXI_ERR_COUNTER", { .fields = tdmErrors } },
   { { { J2, 0x273 } }, 64, count, "NON_TDM_TXI_RXI_ERR_COUNTER", { .fields = nonTdmErrors } },
   { { { J2, 0x279 }, { J2C, 0x309 } }, 96, drop, "TX_WITH_ERR_COUNTER", { .fields = txErrors } },
   { { { J2, 0x27c }, { J2C, 0x30d } }, 96, drop, "RX_WITH_ERR_COUNTER", { .fields = rxErrors } },
};

// The mask 0xfffffffff keeps 36 bits, more than one 32-bit word holds, so these packet counters
// have to be read across words. RX_PKT_COUNTER uses the same mask although its register is 96 bits
// wide.
constexpr Reg oamp[] = {
   { { { J2 | J2C, 0x19a } }, 96, count, "RX_PKT_COUNTER", { .mask = 0xfffffffff } },
   { { { J2 | J2C, 0x5a1 } }, 64, count, "TXM_PKT_COUNTER", { .mask = 0xfffffffff } },
   { { { J2 | J2C, 0x5a3 } }, 64, count, "RSP_PKT_COUNTER", { .mask = 0xfffffffff } },
   { { { J2 | J2C, 0x5a5 } }, 64, count, "RXB_PKT_COUNTER", { .mask = 0xfffffffff } },
   { { { J2 | J2C, 0x5aa } }, 64, count, "TXO_PKT_COUNTER", { .mask = 0xfffffffff } },
   { { { J2 | J2C, 0x669 } }, 32, count, "DROPPED_EVENTS_COUNT", { .mask = 0xffff } },
};

// Four 64-bit counters fill the 256-bit register without gaps.
constexpr Field statistics[] = {
   { "DBG_NOF_WRITE_ORDY", 0, 63 },
   { "DBG_NOF_WRITE_NOT_ELIG", 64, 127 },
   { "DBG_NOF_S2D_READ_ORDY", 128, 191 },
   { "DBG_NOF_S2D_READ_NOT_ELIG", 192, 255 },
};
// The ranges equal those of statistics; just the S_2D spelling in the last two names differs. A
// change to the layout has to be made in both arrays.
constexpr Field statisticsJ2c[] = {
   { "DBG_NOF_WRITE_ORDY", 0, 63 },
   { "DBG_NOF_WRITE_NOT_ELIG", 64, 127 },
   { "DBG_NOF_S_2D_READ_ORDY", 128, 191 },
   { "DBG_NOF_S_2D_READ_NOT_ELIG", 192, 255 },
};

// The register has the same name, width and kind on both chips, but field names belong to the row,
// so the different spellings need two rows as well as the two addresses.
constexpr Reg ocb[] = {
   { { { J2, 0x118 } }, 256, count, "STATISTICS_COUNTERS", { .fields = statistics } },
   { { { J2C, 0x119 } }, 256, count, "STATISTICS_COUNTERS", { .fields = statisticsJ2c } },
};

// Splits the bad packet count by cause, 16 bits each, so the register's full 32 bits are in use.
constexpr Field badPackets[] = {
   { "INCOMING_BAD_IDENTIFIER_COUNTER", 0, 15 },
   { "INCOMING_BAD_REASSEMBLY_COUNTER", 16, 31 },
};

// Single-value rows keep the low 16 bits through the mask 0xffff; the bad packet row has fields
// instead, which already cut the register up. FIFO_0-1 describes two registers, 0x149 and 0x14a,
// which is why the next row starts at 0x14b. Members in the braces are designated initializers and
// must keep their declared order, with .display ahead of .mask and .fields.
constexpr Reg olp[] = {
   { { { J2 | J2C, 0x147 } }, 32, count, "INCOMING_EVENT_COUNTER",
      { .display = "Olp Incoming Event Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x148 } }, 32, count, "LPBK_EVENT_COUNTER",
      { .display = "Olp Loopback Event Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x149 } }, 32, count, "FIFO_0-1_EVENT_COUNTER",
      { .display = "Olp Fifo# Event Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x14b } }, 32, count, "FIFO_DMA_EVENT_COUNTER",
      { .display = "Olp Fifo Dma Event Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x14c } }, 32, count, "OUTGOING_PACKET_COUNTER",
      { .display = "Olp Outgoing Pkt Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x14d } }, 32, count, "IP_TRANSACTION_COUNTER",
      { .display = "Olp Ip Transaction Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x14e } }, 32, count, "EP_TRANSACTION_COUNTER",
      { .display = "Olp Ep Trasaction Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x14f } }, 32, count, "INCOMING_VALID_PACKET_COUNTER",
      { .display = "Olp Incoming Valid Pkt Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x150 } }, 32, drop, "INCOMING_BAD_PACKET_COUNTER",
      { .display = "Olp Incoming Error Pkt Cnt", .fields = badPackets } },
   { { { J2 | J2C, 0x151 } }, 32, count, "INCOMING_VALID_DSP_COMMANDS_COUNTER",
      { .display = "Olp Incoming Valid Dsp Command Cnt", .mask = 0xffff } },
   { { { J2 | J2C, 0x152 } }, 32, count, "OUTGOING_REQUEST_COUNTER",
      { .display = "Olp Outgoing Request Cnt", .mask = 0xffff } },
};

// Each row gives an instance name, its chips, its registers and, where needed, a display name and
// a further prefix. Second instances such as itpp1 or nmg1 exist on J2 alone and reuse the table
// of instance 0, so the registers are written once. mact0 appears twice on purpose: J2C takes both
// rows, J2 the first one only. The mask here must cover the chips that the register rows are meant
// for.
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

} // namespace Jericho2ItppToOlp

// The span takes its length from the array, so a new block row needs no count to be updated. It
// only views the rows; they have static storage and outlive any reader.
constexpr std::span<Block const> jericho2ItppToOlp = Jericho2ItppToOlp::blocks;

} // namespace KoraCounters::RegisterLines
