/*
 * Describes the cell, drop and credit counters of the blocks from fcr to fqp, again as constant
 * tables of fields, registers and blocks. The two chips differ more here than in register
 * addresses: index ranges, field widths and display texts change too, so many registers have one
 * row for J2 and another for J2C. The block list decides which rows count for which unit, and
 * lists some units once per chip because their naming differs. A span at the end passes that list
 * on for expansion.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2FcrToFqp {

// Two 16-bit counts share one 32-bit register, so reading it whole would mix them: 0x00020005
// means 5 credit drops and 2 FS drops.
constexpr Field dropCount[] = { { "CREDIT_DROP_COUNT", 0, 15 }, { "FS_DROP_COUNT", 16, 31 } };
// Seven 16-bit counts take 112 bits. The register is 128 wide, and its top 16 bits have no field.
constexpr Field efms[] = {
   { "EFMS_DB_AGE_CNT", 0, 15 },
   { "EFMS_DBG_FSM_IN_CNT", 16, 31 },
   { "EFMS_DBG_FORWARD_CNT", 32, 47 },
   { "EFMS_DBG_DB_HIT_CNT", 48, 63 },
   { "EFMS_DBG_DB_HIT_OLD_CNT", 64, 79 },
   { "EFMS_DBG_DB_HIT_NEW_CNT", 80, 95 },
   { "EFMS_DBG_HAZARD_CNT", 96, 111 },
};

// The J2C addresses are the J2 ones minus 0x62, except for EFMS_COUNTERS, where the difference is
// 0x63, so a new address should not be worked out from its neighbours. The drop counters have a
// row per chip because the display texts differ, and for CELL_DROP_COUNTER_1 the mask does as
// well: 16 bits on J2, 15 on J2C.
constexpr Reg fcr[] = {
   { { { J2, 0x1a2 }, { J2C, 0x140 } }, 32, count, "PROGRAMMABLE_CELLS_COUNTER" },
   { { { J2, 0x1a7 }, { J2C, 0x145 } }, 32, count, "CREDIT_CELLS_COUNTER" },
   { { { J2, 0x1a8 }, { J2C, 0x146 } }, 32, count, "FLOW_STATUS_CELLS_COUNTER",
      { .display = "Fcr Fsm Rx Cell Cnt" } },
   { { { J2, 0x1a9 }, { J2C, 0x147 } }, 32, count, "REACHABILITY_CELLS_COUNTER",
      { .display = "Fcr Reachability Rx Cell Cnt" } },
   { { { J2, 0x1ab }, { J2C, 0x149 } }, 32, count, "TOTAL_CELLS_COUNTER", { .display = "Fcr Total Rx Cell Cnt" } },
   { { { J2, 0x1ac } }, 32, drop, "CELL_DROP_COUNTER_0", { .fields = dropCount } },
   { { { J2C, 0x14a } }, 32, drop, "CELL_DROP_COUNTER_0",
      { .display = "Fcr Reachability Rx Drop Cnt0", .fields = dropCount } },
   { { { J2, 0x1ad } }, 32, drop, "CELL_DROP_COUNTER_1",
      { .display = "Fcr Reachability Rx Drop Cnt", .mask = 0xffff } },
   { { { J2C, 0x14b } }, 32, drop, "CELL_DROP_COUNTER_1",
      { .display = "Fcr Reachability Rx Drop Cnt1", .mask = 0x7fff } },
   { { { J2, 0x1b9 }, { J2C, 0x156 } }, 128, count, "EFMS_COUNTERS", { .fields = efms } },
};

// The J2C addresses are the J2 ones minus 2. Just the last row is a drop: it counts cells lost for
// want of links, while the others count cells handled.
constexpr Reg fct[] = {
   { { { J2, 0x114 }, { J2C, 0x112 } }, 32, count, "TRANSMITTED_CONTROL_CELLS_COUNTER",
      { .display = "Fct Control Cell Cnt" } },
   { { { J2, 0x116 }, { J2C, 0x114 } }, 32, count, "LOCAL_ROUTE_CELLS_COUNTER", { .display = "Fct Local Cell Cnt" } },
   { { { J2, 0x117 }, { J2C, 0x115 } }, 32, count, "TRANSMITTED_RTP_CELLS_COUNTER",
      { .display = "Fct Tx Rtp Cell Cnt" } },
   { { { J2, 0x119 }, { J2C, 0x117 } }, 32, count, "TRANSMITTED_FS_CELLS_COUNTER",
      { .display = "Fct Tx Fsm Cell Cnt" } },
   { { { J2, 0x11a }, { J2C, 0x118 } }, 32, count, "TRANSMITTED_CR_CELLS_COUNTER",
      { .display = "Fct Tx Credit Cell Cnt" } },
   { { { J2, 0x11b }, { J2C, 0x119 } }, 32, drop, "MIN_NUM_OF_LINKS_DROPS", { .display = "Fct Drop Cell No Links" } },
};

// The J2 rows come first and index two instances; the J2C rows after the blank line have one and
// so no index. With .step set to 2 the instances are two addresses apart: IPT_0 is at 0x141 and
// 0x143, and the next row starts at 0x145. Without it they are adjacent, as with the TDM cells at
// 0x151 and 0x152. On J2C the three FAB_PIPE counters are adjacent too, which allows a single row
// for 0x123 to 0x125; on J2 the two instances of a pipe come between.
constexpr Reg fda[] = {
   { { { J2, 0x13f } }, 32, peak, "EGQ_TDM_FIFO_WM[0-1]", { .mask = 0x3f } },
   { { { J2, 0x141 } }, 32, count, "EGQ_CELLS_IN_CNT_IPT_0[0-1]", { .step = 2 } },
   { { { J2, 0x145 } }, 32, count, "EGQ_CELLS_IN_CNT_IPT_1[0-1]", { .step = 2 } },
   { { { J2, 0x149 } }, 32, count, "EGQ_CELLS_IN_CNT_MESHMC_0[0-1]", { .step = 2 } },
   { { { J2, 0x14d } }, 32, count, "EGQ_CELLS_IN_CNT_MESHMC_1[0-1]", { .step = 2 } },
   { { { J2, 0x151 } }, 32, count, "EGQ_CELLS_IN_CNT_TDM[0-1]", { .display = "Fda Egq0 Tdm Cell In Cnt[#]" } },
   { { { J2, 0x153 } }, 32, count, "EGQ_CELLS_OUT_CNT_IPT_0[0-1]" },
   { { { J2, 0x155 } }, 32, count, "EGQ_CELLS_OUT_CNT_IPT_1[0-1]" },
   { { { J2, 0x157 } }, 32, count, "EGQ_CELLS_OUT_CNT_FAB_PIPE_0[0-1]" },
   { { { J2, 0x159 } }, 32, count, "EGQ_CELLS_OUT_CNT_FAB_PIPE_1[0-1]" },
   { { { J2, 0x15b } }, 32, count, "EGQ_CELLS_OUT_CNT_FAB_PIPE_2[0-1]" },
   { { { J2, 0x15d } }, 32, count, "EGQ_CELLS_OUT_CNT_MESHMC_0[0-1]" },
   { { { J2, 0x15f } }, 32, count, "EGQ_CELLS_OUT_CNT_MESHMC_1[0-1]" },
   { { { J2, 0x161 } }, 32, count, "EGQ_CELLS_OUT_CNT_TDM[0-1]", { .display = "Fda Egq0 Cell Out Tdm[#]" } },
   { { { J2, 0x163 } }, 32, drop, "EGQ_MESHMC_0_PRIO_0_DROP_CNT[0-1]" },
   { { { J2, 0x165 } }, 32, drop, "EGQ_MESHMC_0_PRIO_1_DROP_CNT[0-1]" },
   { { { J2, 0x167 } }, 32, drop, "EGQ_MESHMC_0_PRIO_2_DROP_CNT[0-1]" },
   { { { J2, 0x169 } }, 32, drop, "EGQ_MESHMC_0_PRIO_3_DROP_CNT[0-1]" },
   { { { J2, 0x16b } }, 32, drop, "EGQ_MESHMC_1_PRIO_0_DROP_CNT[0-1]" },
   { { { J2, 0x16d } }, 32, drop, "EGQ_MESHMC_1_PRIO_1_DROP_CNT[0-1]" },
   { { { J2, 0x16f } }, 32, drop, "EGQ_MESHMC_1_PRIO_2_DROP_CNT[0-1]" },
   { { { J2, 0x171 } }, 32, drop, "EGQ_MESHMC_1_PRIO_3_DROP_CNT[0-1]" },
   { { { J2, 0x173 } }, 32, drop, "EGQ_TDM_OVF_DROP_COUNT[0-1]" },

   { { { J2C, 0x11d } }, 32, count, "EGQ_CELLS_IN_CNT_IPT_0" },
   { { { J2C, 0x11f } }, 32, count, "EGQ_CELLS_IN_CNT_MESHMC_0" },
   { { { J2C, 0x121 } }, 32, count, "EGQ_CELLS_IN_CNT_TDM" },
   { { { J2C, 0x122 } }, 32, count, "EGQ_CELLS_OUT_CNT_IPT_0" },
   { { { J2C, 0x123 } }, 32, count, "EGQ_CELLS_OUT_CNT_FAB_PIPE_0-2" },
   { { { J2C, 0x126 } }, 32, count, "EGQ_CELLS_OUT_CNT_MESHMC_0" },
   { { { J2C, 0x127 } }, 32, count, "EGQ_CELLS_OUT_CNT_TDM" },
   { { { J2C, 0x128 } }, 32, drop, "EGQ_MESHMC_0_PRIO_0-3_DROP_CNT" },
   { { { J2C, 0x12c } }, 32, drop, "EGQ_TDM_OVF_DROP_COUNT" },
   { { { J2C, 0x12d } }, 32, drop, "EGQ_MESHMC_0_OVF_DROP_COUNT" },
};

// The address belongs to the first index of a range, even when that is not 0: P_CELL_IN_CNT[1-3]
// on J2 has number 1 at 0x3a8 and number 3 at 0x3aa, and the next row starts at 0x3ab. The ranges
// differ by chip. The MACN counters run from 1 to 7 on J2 and from 0 to 5 on J2C, so the same
// index range cannot serve both, and the J2C sets follow each other every six addresses from
// 0x34f.
constexpr Reg fdr[] = {
   { { { J2C, 0x223 } }, 32, count, "P_PROGRAMMABLE_CELLS_COUNTER[1-3]" },
   { { { J2C, 0x297 } }, 32, count, "P_ERROR_FILTER_CNT[1-3]" },
   { { { J2C, 0x2a0 } }, 32, drop, "P_DROP_FILTER_CNT[1-3]" },
   { { { J2C, 0x2a3 } }, 32, drop, "P_DROP_LOW_PRIO_MC_CNT[1-3]" },
   { { { J2, 0x3a7 }, { J2C, 0x345 } }, 32, count, "CELL_IN_CNT_TOTAL" },
   { { { J2, 0x3a8 }, { J2C, 0x346 } }, 32, count, "P_CELL_IN_CNT[1-3]" },
   { { { J2, 0x3ab } }, 32, count, "P_FDR_IN_OUTGOING_CELL_CNT[1-2]" },
   { { { J2C, 0x349 } }, 32, count, "P_FDR_IN_OUTGOING_CELL_CNT[1-3]" },
   { { { J2, 0x3ae } }, 32, count, "P_FDR_OUT_OUTGOING_TAG_CNT[1-2]" },
   { { { J2C, 0x34c } }, 32, count, "P_FDR_OUT_OUTGOING_TAG_CNT[1-3]" },
   { { { J2, 0x3b2 } }, 32, drop, "P_1_FDR_FIFO_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x34f } }, 32, drop, "P_1_FDR_FIFO_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x3ba } }, 32, drop, "P_2_FDR_FIFO_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x355 } }, 32, drop, "P_2_FDR_FIFO_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x3c2 } }, 32, drop, "P_3_FDR_FIFO_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x35b } }, 32, drop, "P_3_FDR_FIFO_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x3ca } }, 32, drop, "P_1_FDR_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x361 } }, 32, drop, "P_1_FDR_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x3d2 } }, 32, drop, "P_2_FDR_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x367 } }, 32, drop, "P_2_FDR_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x3da } }, 32, drop, "P_3_FDR_DISCARD_COUNTER_MACN[1-7]" },
   { { { J2C, 0x36d } }, 32, drop, "P_3_FDR_DISCARD_COUNTER_MACN[0-5]" },
   { { { J2, 0x4bb } }, 32, drop, "OFM_FIFO_OVFLW_DROP_CNT_P[1-2]" },
   { { { J2C, 0x41d } }, 32, drop, "OFM_FIFO_OVFLW_DROP_CNT_P[1-3]" },
   { { { J2, 0x4be } }, 32, drop, "OFM_FIFO_TRAFFIC_CLASS_DROP_CNT_P[1-2]" },
   { { { J2C, 0x420 } }, 32, drop, "OFM_FIFO_TRAFFIC_CLASS_DROP_CNT_P[1-3]" },
};

// Two 24-bit counts in the low 48 bits of a 64-bit register. Display texts are spelled out because
// the J2 register is itself an array, and [#] keeps a place for its index.
constexpr Field meshmc[] = {
   { "CORE_MESHMC_CELL_CNT_DEST0", 0, 23, "CoreMeshmcCellCntDest0[#]" },
   { "CORE_MESHMC_CELL_CNT_DEST1", 24, 47, "CoreMeshmcCellCntDest1[#]" },
};
// The same two 24-bit counts written as one range: DEST0 has bits 0-23 and DEST1 follows at 24-47.
constexpr Field meshmcJ2c[] = { { "CORE_N_MESHMC_CELL_CNT_DEST0-1", 0, 23 } };
// The range may stand in the middle of a name; DEST0 and DEST1 take 24 bits each, as in the table
// above.
constexpr Field ireLocal[] = { { "IRE_LOCAL_CELL_DEST0-1_CNT", 0, 23 } };
// J2C keeps both drop counts in one 64-bit register, where J2 has an array of two 32-bit registers
// that need no field table.
constexpr Field linksDrop[] = { { "MIN_NOF_LINKS_DROP_CNT_N", 0, 31 }, { "MIN_NOF_LINKS_DROP_IRE_CNT_N", 32, 63 } };
constexpr Field srdRate[] = { { "FABRIC_SRD_RATE_CNT", 0, 31 }, { "CORE0_FABRIC_SRD_RATE_CNT", 32, 63 } };
// J2 packs the counts of two cores into one 32-bit register. The J2C row has no such split and
// keeps the low 16 bits through its mask.
constexpr Field dtqCells[] = {
   { "CTX_CORE0_CELL_CNT", 0, 15, "CtxCore0CellCnt[#]" },
   { "CTX_CORE1_CELL_CNT", 16, 31, "CtxCore1CellCnt[#]" },
};
// Three 16-bit counts in the low 48 bits of a 64-bit register, which on J2 comes twice, hence the
// index in the display texts.
constexpr Field fabricCells[] = {
   { "FABRIC_CELL_CORE_N_CELL_CNT", 0, 15, "FabricCellCoreNCellCnt[#]" },
   { "MESH_DEST_1_CORE_N_CELL_CNT", 16, 31, "MeshDest1CoreNCellCnt[#]" },
   { "MESH_DEST_2_CORE_N_CELL_CNT", 32, 47, "MeshDest2CoreNCellCnt[#]" },
};
// Same bits as for J2, but the register is not an array here, so display texts with an index would
// not fit.
constexpr Field fabricCellsJ2c[] = {
   { "FABRIC_CELL_CORE_N_CELL_CNT", 0, 15 },
   { "MESH_DEST_1_CORE_N_CELL_CNT", 16, 31 },
   { "MESH_DEST_2_CORE_N_CELL_CNT", 32, 47 },
};

// The byte counters are read as 64 bits but masked to 48, so they wrap at 2^48. J2 has a set of
// six for each of two cores, and J2C a single set of eight for core 0. The J2C row for unreachable
// destinations is in the next array, since it is listed under a different block name.
constexpr Reg fdt[] = {
   { { { J2, 0x162 } }, 32, drop, "UNREACHABLE_DESTINATION_DISCARDED_CELLS_COUNTER[0-1]",
      { .display = "Fdt Unreachable Drops[#]", .mask = 0xffff } },
   { { { J2, 0x166 } }, 64, count, "FABRIC_BYTES_CORE_0_CTX_CNT[0-5]", { .mask = 0xffffffffffff } },
   { { { J2C, 0x15b } }, 64, count, "FABRIC_BYTES_CORE_0_CTX_CNT[0-7]", { .mask = 0xffffffffffff } },
   { { { J2, 0x172 } }, 64, count, "FABRIC_BYTES_CORE_1_CTX_CNT[0-5]", { .mask = 0xffffffffffff } },
   { { { J2, 0x17e } }, 64, count, "CORE_MESHMC_CELL_CNT[0-1]", { .fields = meshmc } },
   { { { J2C, 0x16b } }, 64, count, "CORE_MESHMC_CELL_CNT", { .fields = meshmcJ2c } },
   { { { J2C, 0x16d } }, 64, count, "IRE_LOCAL_CELL_DEST_CNT", { .fields = ireLocal } },
   { { { J2, 0x184 } }, 32, drop, "MIN_NOF_LINKS_DROP_CNT[0-1]" },
   { { { J2C, 0x16f } }, 64, drop, "MIN_NOF_LINKS_DROP_CNT", { .fields = linksDrop } },
   { { { J2C, 0x1bc } }, 64, count, "FABRIC_SRD_RATE_CNT", { .fields = srdRate } },
   { { { J2C, 0x1ef } }, 32, count, "CPU_CELL_CNT", { .mask = 0xffff } },
   { { { J2C, 0x1f0 } }, 32, count, "IRE_CELL_CNT", { .mask = 0xffff } },
   { { { J2, 0x252 } }, 32, count, "DTQ_CELL_CNT[0-5]", { .fields = dtqCells } },
   { { { J2C, 0x1f1 } }, 32, count, "DTQ_CELL_CNT[0-5]", { .mask = 0xffff } },
   { { { J2, 0x258 } }, 64, count, "FABRIC_CELLS_CNT[0-1]", { .fields = fabricCells } },
   { { { J2C, 0x1f7 } }, 64, count, "FABRIC_CELLS_CNT", { .fields = fabricCellsJ2c } },
};

// Listed for fdt0 with the name Fdt, which the other J2C rows of that block do not get.
constexpr Reg fdtUnnumbered[] = {
   { { { J2C, 0x159 } }, 32, count, "UNREACHABLE_DESTINATION_DISCARDED_CELLS_COUNTER", { .mask = 0xffff } },
};

// Addresses agree on both chips; what differs is the number of blocks, and the block list takes
// care of that.
constexpr Reg fmac[] = {
   { { { J2 | J2C, 0x14c } }, 32, drop, "RX_RRR_DATA_LINKDOWN_DROP_CNT[0-3]" },
   { { { J2 | J2C, 0x151 } }, 32, drop, "RX_RRR_CRL_OVF_DROP_CNT[0-3]" },
   { { { J2 | J2C, 0x15e } }, 32, count, "FMAL_TX_SIMPLE_UNPACKING_CNT[0-3]", { .mask = 0xffff } },
};

constexpr Field cancels[] = {
   { "FQP_CANCEL_EMPTY_CNT", 0, 31 },
   { "FQP_CANCEL_IF_CLOSE_CNT", 32, 63 },
   { "FQP_CANCEL_LINK_BUF_CNT", 64, 95 },
};
// The number and the count have to be split before use: a raw value of 0x305 means number 5 with a
// count of 3. The count has 13 bits, 8 to 20.
constexpr Field txiCredits[] = { { "READING_TXI_NUMBER", 0, 7 }, { "TXI_CREDITS_COUNTER", 8, 20 } };

// The packet, segment and byte counters have masks wider than 32 bits, so they need 64-bit rows
// even though not all of those bits are used. J2 has an address in the first row alone, so fqp1,
// listed for J2, gets just the cancel counts.
constexpr Reg fqp[] = {
   { { { J2, 0x196 }, { J2C, 0x161 } }, 96, count, "FQP_CANCEL_CNT", { .fields = cancels } },
   { { { J2C, 0x165 } }, 32, count, "FQP_TXI_BLOCK_CNT" },
   { { { J2C, 0x167 } }, 64, count, "FQP_PACKETS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2C, 0x169 } }, 64, count, "FQP_SEGMENTS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2C, 0x16b } }, 64, count, "FQP_BYTES_COUNTER", { .mask = 0x7fffffffffff } },
   { { { J2C, 0x16d } }, 32, count, "TXI_CREDITS_COUNTER", { .fields = txiCredits } },
};

// fcr0, fct0 and fdt0 have one entry per chip over the same register array, because J2 passes a
// name without a number and J2C does not; merging the flags would rename the counters of one chip.
// fda0 passes its name for both and needs no such split. For fmac, blocks 0 to 11 are on both
// chips and 12 to 27 on J2 alone.
constexpr Block blocks[] = {
   { "fcr0", J2, fcr, "Fcr" },
   { "fcr0", J2C, fcr },
   { "fct0", J2, fct, "Fct" },
   { "fct0", J2C, fct },
   { "fda0", J2 | J2C, fda, "Fda" },
   { "fdr0", J2 | J2C, fdr },
   { "fdr1", J2, fdr },
   { "fdt0", J2, fdt, "Fdt" },
   { "fdt0", J2C, fdt },
   { "fdt0", J2C, fdtUnnumbered, "Fdt" },
   { "fmac0-11", J2 | J2C, fmac },
   { "fmac12-27", J2, fmac },
   { "fqp0", J2 | J2C, fqp },
   { "fqp1", J2, fqp },
};

} // namespace Jericho2FcrToFqp

constexpr std::span<Block const> jericho2FcrToFqp = Jericho2FcrToFqp::blocks;

} // namespace KoraCounters::RegisterLines
