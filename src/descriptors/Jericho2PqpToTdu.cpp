/*
 * Holds the compile-time register tables for a second run of J2 and J2C blocks, built from fields
 * up through registers to block rows. Many registers here are wide debug words that pack several
 * counters, and the two chips often pack them differently; those have one field array for each
 * chip, and the register row picks the right one. A field array, the register's width and the chip
 * in the row thus have to be changed together. The block table comes last because it refers to the
 * register arrays above it.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2PqpToTdu {

// Two masks recur: 0x1ffffffff keeps 33 bits for packet counts and 0x7fffffffffff keeps 47 bits
// for byte counts. In the shared rows the J2C address is the J2 address less 0x10, for example
// 0x167 and 0x157. The size bins are split into two rows because J2 has ten of them and J2C
// sixteen.
constexpr Reg pqp[] = {
   { { { J2, 0x12f } }, 64, count, "PACKET_SIZES_BINS_COUNTER[0-9]", { .mask = 0xffffffffffff } },
   { { { J2C, 0x11f } }, 64, count, "PACKET_SIZES_BINS_COUNTER[0-15]", { .mask = 0xffffffffffff } },
   { { { J2, 0x167 }, { J2C, 0x157 } }, 64, count, "PQP_ENQ_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x169 }, { J2C, 0x159 } }, 64, count, "PQP_ENQ_BYTES_COUNTER", { .mask = 0x7fffffffffff } },
   { { { J2, 0x16c }, { J2C, 0x15c } }, 64, count, "PQP_UNICAST_PACKET_COUNTER",
      { .display = "Pqp Pqp Uc Packet Cnt", .mask = 0x1ffffffff } },
   { { { J2, 0x16e }, { J2C, 0x15e } }, 64, count, "PQP_MULTICAST_PACKET_COUNTER",
      { .display = "Pqp Pqp Mc Packet Cnt", .mask = 0x1ffffffff } },
   { { { J2, 0x170 }, { J2C, 0x160 } }, 64, count, "PQP_UNICAST_BYTES_COUNTER",
      { .display = "Pqp Pqp Uc Packet Bytes Cnt", .mask = 0x7fffffffffff } },
   { { { J2, 0x172 }, { J2C, 0x162 } }, 64, count, "PQP_MULTICAST_BYTES_COUNTER",
      { .display = "Pqp Pqp Mc Packet Bytes Cnt", .mask = 0x7fffffffffff } },
   { { { J2, 0x174 }, { J2C, 0x164 } }, 64, drop, "PQP_DISCARD_UNICAST_PACKET_COUNTER",
      { .display = "Pqp Pqp Discard Uc Packet Cnt", .mask = 0x1ffffffff } },
   { { { J2, 0x176 }, { J2C, 0x166 } }, 64, drop, "PQP_DISCARD_MULTICAST_PACKET_COUNTER",
      { .display = "Pqp Pqp Discard Mc Packet Cnt", .mask = 0x1ffffffff } },
   { { { J2, 0x178 }, { J2C, 0x168 } }, 64, count, "PQP_LCD_MULTICAST_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x17d }, { J2C, 0x16d } }, 64, count, "VISIBILITY_PACKET_COUNTER", { .mask = 0x1ffffffff } },
};

// One 64-bit counter and three 32-bit ones add up to 160 bits, the width given in the rqp row for
// J2.
constexpr Field filter[] = {
   { "FLT_FABRIC_CELL_CNT", 0, 63 },
   { "FLT_IPT_CELL_CNT", 64, 95 },
   { "FLT_MC_MESH_CELL_CNT", 96, 127 },
   { "FLT_FILTER_DUE_CONFIG_CELL_CNT", 128, 159 },
};
// J2C puts a TDM count at bits 128 to 159, which moves the configuration filter count up to 160
// and the register to 192 bits. Reading J2C with the J2 array would show TDM cells under the wrong
// name.
constexpr Field filterJ2c[] = {
   { "FLT_FABRIC_CELL_CNT", 0, 63 },
   { "FLT_IPT_CELL_CNT", 64, 95 },
   { "FLT_MC_MESH_CELL_CNT", 96, 127 },
   { "FLT_TDM_CELL_CNT", 128, 159 },
   { "FLT_FILTER_DUE_CONFIG_CELL_CNT", 160, 191 },
};
// The error count carries type 1, while the packet count keeps the default type. Both are 32 bits
// wide.
constexpr Field decoder[] = {
   { "CDC_ERR_CELL_CNT", 0, 31, { .type = 1 } },
   { "CDC_PACKET_CNT", 32, 63 },
};
// Where J2 has one packet count, J2C has four by source, each 32 bits wide, so the register grows
// from 64 to 160 bits.
constexpr Field decoderJ2c[] = {
   { "CDC_ERR_CELL_CNT", 0, 31, { .type = 1 } },
   { "CDC_FABRIC_PACKET_CNT", 32, 63 },
   { "CDC_IPT_PACKET_CNT", 64, 95 },
   { "CDC_MC_MESH_PACKET_CNT", 96, 127 },
   { "CDC_TDM_PACKET_CNT", 128, 159 },
};
// Serves the J2 and the J2C row alike, since the layout is the same and only address, kind and
// display name differ.
constexpr Field cupErrors[] = { { "CUP_ERR_FABRIC_CNT", 0, 31 }, { "CUP_ERR_OTHERS_CNT", 32, 63 } };
// Also shared by both chips; the fabric count is the low word.
constexpr Field crcErrors[] = { { "CRC_ERR_FABRIC_CNT", 0, 31 }, { "CRC_ERR_OTHERS_CNT", 32, 63 } };
// Three 64-bit counters take bits 0 to 191 and five 32-bit ones follow, ending at bit 351 of the
// 352-bit register. The discard fields carry type 1; the others leave it out.
constexpr Field prp[] = {
   { "PRP_PACKET_IN_CNT", 0, 63 },
   { "PRP_PACKET_GOOD_UC_CNT", 64, 127 },
   { "PRP_PACKET_GOOD_MC_CNT", 128, 191 },
   { "PRP_PACKET_DISCARD_UC_CNT", 192, 223, { .type = 1 } },
   { "PRP_PACKET_DISCARD_MC_CNT", 224, 255, { .type = 1 } },
   { "PRP_SOP_DISCARD_UC_CNT", 256, 287, { .type = 1 } },
   { "PRP_SOP_DISCARD_MC_CNT", 288, 319, { .type = 1 } },
   { "PRP_DBF_ERR_CNT", 320, 351 },
};
// TDM variants are inserted in the middle of the list, so the fields after PRP_PACKET_GOOD_MC_CNT
// have other positions than in prp: the unicast discard count moves from bit 192 to 256. The total
// is four 64-bit and eight 32-bit counters, 512 bits.
constexpr Field prpJ2c[] = {
   { "PRP_PACKET_IN_CNT", 0, 63 },
   { "PRP_PACKET_GOOD_UC_CNT", 64, 127 },
   { "PRP_PACKET_GOOD_MC_CNT", 128, 191 },
   { "PRP_PACKET_GOOD_TDM_CNT", 192, 255 },
   { "PRP_PACKET_DISCARD_UC_CNT", 256, 287, { .type = 1 } },
   { "PRP_PACKET_DISCARD_MC_CNT", 288, 319, { .type = 1 } },
   { "PRP_PACKET_DISCARD_TDM_CNT", 320, 351, { .type = 1 } },
   { "PRP_SOP_DISCARD_UC_CNT", 352, 383, { .type = 1 } },
   { "PRP_SOP_DISCARD_MC_CNT", 384, 415, { .type = 1 } },
   { "PRP_SOP_DISCARD_TDM_CNT", 416, 447, { .type = 1 } },
   { "PRP_TDM_BYPASS_PACKET_CNT", 448, 479 },
   { "PRP_DBF_ERR_CNT", 480, 511 },
};
// CELL0-1 stands for two 32-bit counters, in bits 0 to 31 and 32 to 63 of a 64-bit register.
constexpr Field cells[] = { { "CELL0-1_CNT", 0, 31 } };
// Ranges in names explain the apparent gaps. The local counts of cells 0 and 1 take bits 0 to 63,
// the bypass count 64 to 95, and the two fabric counts 96 to 159, which fills the 160-bit
// register.
constexpr Field fdaCells[] = {
   { "FDA_CELL0-1_LOCAL_CNT", 0, 31 },
   { "FDA_TDM_BYPASS_CNT", 64, 95 },
   { "FDA_CELL0-1_FAB_CNT", 96, 127 },
};
// Has the same bit positions as fdaCells, under EGQ names.
constexpr Field egqCells[] = {
   { "EGQ_CELL0-1_LOCAL_CNT", 0, 31 },
   { "EGQ_TDM_BYPASS_CNT", 64, 95 },
   { "EGQ_CELL0-1_FAB_CNT", 96, 127 },
};
// Three pipes of 32 bits each give the 96 bits of the J2 register.
constexpr Field emptyPipes[] = { { "PIPE0-2_EMPTY_CNT", 0, 31 } };
// Used for J2, which counts the two cells separately in 64 bits. J2C has one plain 32-bit counter
// of that name and needs no fields.
constexpr Field droppedCells[] = { { "PRS_DROP_CELL0-1_CNT", 0, 31 } };

// A register gets two rows when the chips differ in anything but the address.
// EMR_DISCARDS_PACKET_COUNTER, for instance, is a count on J2 and a drop on J2C, so merging its
// rows would change the kind for one chip. Neighbouring addresses help to check a width at 32 bits
// an address: on J2, 0x1b3 with 160 bits takes five addresses and the next row is 0x1b8. The
// spelling FILETER is part of the register name; the corrected wording belongs in .display.
constexpr Reg rqp[] = {
   { { { J2, 0x12d } }, 160, count, "FILETER_DEBUG_COUNTERS",
      { .display = "Filter Debug Counters", .fields = filter } },
   { { { J2C, 0x142 } }, 192, count, "FILETER_DEBUG_COUNTERS",
      { .display = "Rqp Fabric Cells", .fields = filterJ2c } },
   { { { J2, 0x132 } }, 64, count, "CELL_DECODER_DEBUG_COUNTERS", { .fields = decoder } },
   { { { J2C, 0x148 } }, 160, count, "CELL_DECODER_DEBUG_COUNTERS",
      { .display = "Rqp Cell Decoder Errors", .fields = decoderJ2c } },
   { { { J2, 0x134 } }, 64, count, "CUP_DEBUG_COUNTERS", { .fields = cupErrors } },
   { { { J2C, 0x14d } }, 64, drop, "CUP_DEBUG_COUNTERS",
      { .display = "Rqp Cup Fabric Cell Errs", .fields = cupErrors } },
   { { { J2, 0x136 } }, 64, drop, "CRC_DEBUG_COUNTERS", { .fields = crcErrors } },
   { { { J2C, 0x14f } }, 64, drop, "CRC_DEBUG_COUNTERS",
      { .display = "Rqp Crc Fabric Cell Errors", .fields = crcErrors } },
   { { { J2, 0x138 } }, 352, count, "PRP_DEBUG_COUNTERS", { .fields = prp } },
   { { { J2C, 0x151 } }, 512, count, "PRP_DEBUG_COUNTERS", { .fields = prpJ2c } },
   { { { J2, 0x150 }, { J2C, 0x16e } }, 64, count, "EMR_TDM_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x152 }, { J2C, 0x170 } }, 64, count, "EMR_UNICAST_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x154 }, { J2C, 0x172 } }, 64, count, "EMR_MC_HIGH_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x156 }, { J2C, 0x174 } }, 64, count, "EMR_MC_LOW_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x158 } }, 64, count, "EMR_DISCARDS_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2C, 0x176 } }, 64, drop, "EMR_DISCARDS_PACKET_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x15a } }, 64, count, "EMR_MC_HIGH_DISCARDS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2C, 0x178 } }, 64, drop, "EMR_MC_HIGH_DISCARDS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x15c } }, 64, count, "EMR_MC_LOW_DISCARDS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2C, 0x17a } }, 64, drop, "EMR_MC_LOW_DISCARDS_COUNTER", { .mask = 0x1ffffffff } },
   { { { J2, 0x1b1 }, { J2C, 0x1cf } }, 64, count, "PRS_CELL_COUNTERS", { .fields = cells } },
   { { { J2, 0x1b3 }, { J2C, 0x1d1 } }, 160, count, "PRS_FDA_COUNTERS", { .fields = fdaCells } },
   { { { J2, 0x1b8 }, { J2C, 0x1d6 } }, 160, count, "PRS_EGQ_COUNTERS", { .fields = egqCells } },
   { { { J2, 0x1bd } }, 96, count, "PRS_FAB_EMPTY_COUNTERS", { .fields = emptyPipes } },
   { { { J2C, 0x1db } }, 32, count, "CLOSE_PAIR_CONTEXT_COUNTER" },
   { { { J2, 0x1c0 } }, 64, drop, "PRS_DROP_CELL_CNT", { .fields = droppedCells } },
   { { { J2C, 0x1dc } }, 32, drop, "PRS_DROP_CELL_CNT" },
   { { { J2, 0x1c2 }, { J2C, 0x1dd } }, 32, count, "PRS_SRC_CHANGE_CNT" },
};

// Every row is J2C-only, matching the chip mask of sch0 in the block table.
constexpr Reg sch[] = {
   { { { J2C, 0x1a5 } }, 32, count, "DBG_CREDIT_COUNTER" },
   { { { J2C, 0x1a6 } }, 32, count, "DBG_CML_SCHEDULER_COUNTER" },
   { { { J2C, 0x1aa } }, 32, count, "DBG_SMP_MESSAGE_COUNTER" },
   { { { J2C, 0x1b5 } }, 32, count, "DVS_CREDIT_COUNTER" },
   { { { J2C, 0x1b6 } }, 32, count, "DBG_DVS_RCI_COUNTER" },
   { { { J2C, 0x1b7 } }, 32, count, "DBG_DVS_FLOW_CONTROL_COUNTER" },
};

// J2 has twice as many entries per block as J2C: six against three for billing, four against two
// for queue size. The ranges set the address distances, so six entries from 0x138 lead to 0x13e,
// and three from 0x11d lead to 0x120. Changing a range without checking the next address would
// make rows overlap.
constexpr Reg sif[] = {
   { { { J2, 0x138 } }, 32, count, "ST_BILL_RPRT_CTR[0-5]" },
   { { { J2C, 0x11d } }, 32, count, "ST_BILL_RPRT_CTR[0-2]" },
   { { { J2, 0x13e } }, 32, drop, "ST_BILL_RPRT_DROP_CTR[0-5]" },
   { { { J2C, 0x120 } }, 32, drop, "ST_BILL_RPRT_DROP_CTR[0-2]" },
   { { { J2, 0x144 } }, 32, drop, "ST_BILL_RPRT_DROP_ECC_CTR[0-5]" },
   { { { J2C, 0x123 } }, 32, drop, "ST_BILL_RPRT_DROP_ECC_CTR[0-2]" },
   { { { J2, 0x14a } }, 32, count, "ST_QSIZE_RPRT_CTR[0-3]" },
   { { { J2C, 0x126 } }, 32, count, "ST_QSIZE_RPRT_CTR[0-1]" },
   { { { J2, 0x14e } }, 32, drop, "ST_QSIZE_RPRT_DROP_CTR[0-3]" },
   { { { J2C, 0x128 } }, 32, drop, "ST_QSIZE_RPRT_DROP_CTR[0-1]" },
   { { { J2, 0x152 } }, 32, drop, "ST_QSIZE_RPRT_DROP_ECC_CTR[0-3]" },
   { { { J2C, 0x12a } }, 32, drop, "ST_QSIZE_RPRT_DROP_ECC_CTR[0-1]" },
   { { { J2, 0x16f } }, 32, count, "QSIZE_OUTPUT_FC_CTR[0-3]" },
   { { { J2C, 0x139 } }, 32, count, "QSIZE_OUTPUT_FC_CTR[0-1]" },
   { { { J2, 0x173 } }, 32, count, "QSIZE_INPUT_FC_CTR[0-3]" },
   { { { J2C, 0x13b } }, 32, count, "QSIZE_INPUT_FC_CTR[0-1]" },
   { { { J2, 0x177 } }, 32, count, "BILLING_OUTPUT_FC_CTR[0-5]" },
   { { { J2C, 0x13d } }, 32, count, "BILLING_OUTPUT_FC_CTR[0-2]" },
   { { { J2, 0x17d } }, 32, count, "BILLING_INPUT_FC_CTR[0-5]" },
   { { { J2C, 0x140 } }, 32, count, "BILLING_INPUT_FC_CTR[0-2]" },
};

// The value starts at bit 11 and crosses the 32-bit word boundary: bits 11 to 43 make 33 bits.
constexpr Field reassemblyErrors[] = { { "REASSEMBLY_ERRORS", 11, 43 } };
// On J2C the counter also starts at bit 11 but has just 17 bits and stays inside the first word.
constexpr Field reassemblyErrorsJ2c[] = { { "REASSEMBLY_ERRORS", 11, 27 } };
// Two 48-bit counters in 96 bits, so the second one starts in the middle of a word.
constexpr Field learnInfo[] = { { "LEARN_INFO_VALID", 0, 47 }, { "LEARN_INFO_EVENT", 48, 95 } };
// J2C narrows both counters to 32 bits, which brings the register down to 64.
constexpr Field learnInfoJ2c[] = { { "LEARN_INFO_VALID", 0, 31 }, { "LEARN_INFO_EVENT", 32, 63 } };
// Picks one 48-bit counter out of a 352-bit debug register; the other bits are left unnamed.
constexpr Field irePackets[] = { { "IRE_PACKETS", 240, 287 } };
// The same count is 20 bits wide on J2C, at bit 96 of a 160-bit register.
constexpr Field irePacketsJ2c[] = { { "IRE_PACKETS", 96, 115 } };
constexpr Field iptPackets[] = { { "IPT_PACKETS", 264, 311 } };
// J2C adds an error count. Its 16 bits, 276 to 291, cross the word boundary at 288, so an
// extraction by whole words would lose the top four.
constexpr Field iptPacketsJ2c[] = {
   { "IPT_PACKETS", 236, 255 },
   { "IPT_ERROR_PACKETS", 276, 291, { .type = 1 } },
};
constexpr Field ddpPackets[] = { { "DDP_PACKETS", 360, 407 } };
// Both ranges cross a word boundary here: 272 to 291 at 288, and 312 to 327 at 320.
constexpr Field ddpPacketsJ2c[] = {
   { "DDP_PACKETS", 272, 291 },
   { "DDP_ERROR_PACKETS", 312, 327, { .type = 1 } },
};
constexpr Field brcDebug[] = { { "CGM_REPORT_COUNTER", 16, 63 } };
// The report counter keeps its start at bit 16 but shrinks from 48 to 20 bits. The two deletion
// counters sit side by side further up, 20 bits each.
constexpr Field brcDebugJ2c[] = {
   { "CGM_REPORT_COUNTER", 16, 35 },
   { "BRC_DEL_PACKETS", 156, 175, { .type = 1 } },
   { "BRC_DEL_LAST", 176, 195, { .type = 1 } },
};

// With step 2, four 64-bit entries from 0x129 reach up to 0x130, and the next row starts at 0x131.
// The SRAM reject counters use step 4, so entries 0 to 2 are at 0x14b, 0x14f and 0x153. On J2C
// this table ends with entry 0 of RECEIVED_BYTES_CNT; the remaining entries continue in
// spbUnnumbered.
constexpr Reg spb[] = {
   { { { J2, 0x125 } }, 64, drop, "REASSEMBLY_ERRORS", { .fields = reassemblyErrors } },
   { { { J2C, 0x143 } }, 64, drop, "REASSEMBLY_ERRORS", { .fields = reassemblyErrorsJ2c } },
   { { { J2, 0x129 }, { J2C, 0x14c } }, 64, count, "RECEIVED_PACKETS_CNT[0-3]", { .step = 2 } },
   { { { J2, 0x131 }, { J2C, 0x154 } }, 64, drop, "DISCARDED_PACKETS_CNT[0-3]", { .step = 2 } },
   { { { J2, 0x139 } }, 64, count, "RECEIVED_BYTES_CNT[0-3]", { .step = 2 } },
   { { { J2C, 0x15c } }, 64, count, "RECEIVED_BYTES_CNT[0]" },
   { { { J2, 0x141 } }, 64, drop, "DISCARDED_BYTES_CNT[0-3]", { .step = 2 } },
   { { { J2, 0x149 } }, 64, drop, "FULL_SRAM_REJECT_COUNTER" },
   { { { J2, 0x14b } }, 64, drop, "ALMOST_FULL_SRAM_REJECT_COUNTER[0-2]", { .mask = 0x7fffffffffffffff, .step = 4 } },
   { { { J2, 0x157 } }, 128, drop, "ALMOST_FULL_SRAM_REJECT_GLB_COUNTER", { .mask = 0x7fffffffffffffff } },
   { { { J2, 0x158 } }, 96, count, "LEARN_INFO_COUNTER", { .fields = learnInfo } },
   { { { J2, 0x15b } }, 352, count, "PEC_DEBUG_2", { .display = "PEC Debug 2", .fields = irePackets } },
   { { { J2, 0x15c } }, 544, count, "PTC_S_2F_DEBUG", { .fields = iptPackets } },
   { { { J2, 0x15d } }, 640, count, "PTC_S_2D_DEBUG", { .fields = ddpPackets } },
   { { { J2, 0x15e } }, 480, count, "BRC_DEBUG", { .fields = brcDebug } },
};

// Continues the J2C registers of spb0 under the display name "Spb". It picks up RECEIVED_BYTES_CNT
// at entry 1, address 0x15e, right after entry 0 at 0x15c in spb. The split runs through the
// middle of one counter array, so the two ranges, [0] and [1-3], have to be kept complementary.
constexpr Reg spbUnnumbered[] = {
   { { { J2C, 0x15e } }, 64, count, "RECEIVED_BYTES_CNT[1-3]", { .step = 2 } },
   { { { J2C, 0x164 } }, 64, drop, "DISCARDED_BYTES_CNT[0-3]", { .step = 2 } },
   { { { J2C, 0x16c } }, 64, drop, "FULL_SRAM_REJECT_COUNTER" },
   { { { J2C, 0x16e } }, 64, drop, "ALMOST_FULL_SRAM_REJECT_COUNTER[0-2]",
      { .mask = 0x7fffffffffffffff, .step = 4 } },
   { { { J2C, 0x17a } }, 128, drop, "ALMOST_FULL_SRAM_REJECT_GLB_COUNTER", { .mask = 0x7fffffffffffffff } },
   { { { J2C, 0x17e } }, 64, count, "LEARN_INFO_COUNTER", { .fields = learnInfoJ2c } },
   { { { J2C, 0x19c } }, 160, count, "PEC_DEBUG_2", { .display = "PEC Debug 2", .fields = irePacketsJ2c } },
   { { { J2C, 0x1a1 } }, 384, count, "PTC_S_2F_DEBUG", { .fields = iptPacketsJ2c } },
   { { { J2C, 0x1ac } }, 416, count, "PTC_S_2D_DEBUG", { .fields = ddpPacketsJ2c } },
   { { { J2C, 0x1b8 } }, 224, count, "BRC_DEBUG", { .fields = brcDebugJ2c } },
};

// The J2C address is the J2 address plus 3 in each row, for example 0x10b and 0x10e.
// DCC_READ_ACTIVE_CTR_STATUS is a level, not a running count, and its mask 0x1f limits it to 0 to
// 31.
constexpr Reg sqm[] = {
   { { { J2, 0x10b }, { J2C, 0x10e } }, 64, count, "PKT_ENQ_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x10d }, { J2C, 0x110 } }, 64, count, "PKT_DEQ_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x10f }, { J2C, 0x112 } }, 64, count, "BUNDLE_DEQ_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x111 }, { J2C, 0x114 } }, 64, count, "PDM_WR_ACCESS_VALID_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x113 }, { J2C, 0x116 } }, 64, count, "PDM_RD_ACCESS_VALID_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x115 }, { J2C, 0x118 } }, 64, count, "PDM_RD_ACCESS_DROP_CTR", { .mask = 0xffffffffffff } },
   { { { J2, 0x122 }, { J2C, 0x125 } }, 32, level, "DCC_READ_ACTIVE_CTR_STATUS", { .mask = 0x1f } },
   { { { J2, 0x123 }, { J2C, 0x126 } }, 32, count, "DCC_NO_ACTIVE_READS_CTR" },
   { { { J2, 0x124 }, { J2C, 0x127 } }, 32, count, "TO_DRAM_IQM_PKT_TX_NRDY_CTR" },
   { { { J2, 0x125 }, { J2C, 0x128 } }, 32, count, "TO_FABRIC_IQM_PKT_TX_NRDY_CTR" },
   { { { J2, 0x126 }, { J2C, 0x129 } }, 32, count, "PDB_ALLOCATE_NRDY_CTR" },
   { { { J2, 0x127 }, { J2C, 0x12a } }, 32, count, "PDB_RELEASE_NRDY_CTR" },
};

constexpr Reg tcam[] = { { { { J2C, 0x219 } }, 32, count, "TCAM_ACCESS_COUNTER" } };

// The watermark has 8 bits, 128 to 135; the remaining 24 bits of the 160-bit register stay
// unnamed.
constexpr Field writeRequests[] = {
   { "WRITE_REQUEST_COUNT", 0, 63 },
   { "WRITE_REQUEST_32BYTE_COUNT", 64, 127 },
   { "WRITE_REQUEST_RXI_WATERMARK", 128, 135 },
};
// The blocked count follows the 8-bit watermark directly, so its 32 bits start at 136 and run over
// the word boundary at 160.
constexpr Field readRequests[] = {
   { "READ_REQUEST_COUNT", 0, 63 },
   { "READ_REQUEST_32BYTE_COUNT", 64, 127 },
   { "READ_REQUEST_RXI_WATERMARK", 128, 135 },
   { "READ_REQUEST_BLOCKED_BY_COHERENCY_COUNT", 136, 167 },
};
// After bit 127 the fields are packed without alignment: 14, 32, 16 and 32 bits bring the end to
// bit 221 of 224. Changing one width shifts all the fields behind it.
constexpr Field readData[] = {
   { "READ_DATA_COUNT", 0, 63 },
   { "READ_DATA_WITH_ERR_COUNT", 64, 95 },
   { "READ_DATA_WITH_CORRECTED_ERR_COUNT", 96, 127 },
   { "CHANNEL_ORDER_FIFO_WATERMARK", 128, 141 },
   { "CHANNEL_ORDER_FIFO_NOT_IRDY_COUNT", 142, 173 },
   { "READ_DATA_TXI_CREDIT_WATERMARK", 174, 189 },
   { "READ_DATA_TXI_NOT_IRDY_COUNT", 190, 221 },
};

// The path registers are common to both chips, while the breakdowns by address bit, channel and
// bank exist for J2C only. Their 20-bit mask, 0xfffff, makes them wrap much earlier than the
// 64-bit totals. Addresses follow from the ranges: 24 entries from 0x107 lead to 0x11f, and 16
// more lead to 0x12f.
constexpr Reg tdu[] = {
   { { { J2 | J2C, 0x102 } }, 160, count, "WRITE_REQUEST_PATH_COUNTERS", { .fields = writeRequests } },
   { { { J2C, 0x107 } }, 32, count, "WRITE_REQUEST_PER_LOGICAL_ADDRESS_BIT_COUNT[0-23]", { .mask = 0xfffff } },
   { { { J2C, 0x11f } }, 32, count, "WRITE_REQUEST_PER_CHANNEL_COUNT[0-15]", { .mask = 0xfffff } },
   { { { J2C, 0x12f } }, 32, count, "WRITE_REQUEST_PER_BANK_COUNT[0-31]", { .mask = 0xfffff } },
   { { { J2 | J2C, 0x151 } }, 192, count, "READ_REQUEST_PATH_COUNTERS", { .fields = readRequests } },
   { { { J2C, 0x157 } }, 32, count, "READ_REQUEST_PER_LOGICAL_ADDRESS_BIT_COUNT[0-23]", { .mask = 0xfffff } },
   { { { J2C, 0x16f } }, 32, count, "READ_REQUEST_PER_CHANNEL_COUNT[0-15]", { .mask = 0xfffff } },
   { { { J2C, 0x17f } }, 32, count, "READ_REQUEST_PER_BANK_COUNT[0-31]", { .mask = 0xfffff } },
   { { { J2 | J2C, 0x1a1 } }, 224, count, "READ_DATA_PATH_COUNTERS", { .fields = readData } },
};

// spb0 has two rows so that its J2C registers can appear under two display names; J2 matches only
// the first. The second instances are J2-only and share the tables of instance 0.
constexpr Block blocks[] = {
   { "pqp0", J2 | J2C, pqp },
   { "pqp1", J2, pqp },
   { "rqp0", J2 | J2C, rqp },
   { "rqp1", J2, rqp },
   { "sch0", J2C, sch },
   { "sif0", J2 | J2C, sif },
   { "sif1", J2, sif },
   { "spb0", J2 | J2C, spb },
   { "spb0", J2C, spbUnnumbered, "Spb" },
   { "spb1", J2, spb },
   { "sqm0", J2 | J2C, sqm },
   { "sqm1", J2, sqm },
   { "tcam0", J2C, tcam },
   { "tdu0", J2 | J2C, tdu },
   { "tdu1", J2, tdu },
};

} // namespace Jericho2PqpToTdu

// Exposes the nested table under a name of its own; the inner namespace lets this table be called
// blocks without clashing with its namesakes.
constexpr std::span<Block const> jericho2PqpToTdu = Jericho2PqpToTdu::blocks;

} // namespace KoraCounters::RegisterLines
