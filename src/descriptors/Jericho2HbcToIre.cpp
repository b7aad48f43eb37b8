/*
 * Builds, at compile time, a catalogue of the counter and status registers in a group of hardware
 * blocks, for the chip tags J2, J2B1 and J2C. The data nests in three levels: a Block row names a
 * range of instances, the chips that have it and a Reg table; a Reg row gives the addresses per
 * chip, the width in bits, the kind and the name; a Field row cuts a bit range out of a wide
 * register. Tables are named by the level above, so each must be declared before the table that
 * uses it. The nested namespace holds the tables, and one span at the end presents the block list
 * outside it.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2HbcToIre {

// Field bounds are the first and last bit, both included, so 0 to 15 is 16 bits wide and 32 to 41
// is 10. The watermark sets its own fetch kind, peak, because its register is declared count and a
// highest-seen value cannot be treated as a running total.
constexpr Field writeDataBuffer[] = {
   { "WDB_READ_FROM_FREE_ADDR", 0, 15 },
   { "WDB_WRITE_TO_FULL_ADDR", 16, 31 },
   { "WDB_WMK", 32, 41, { .fetch = peak, .type = 1 } },
};
// The two durations are 40 bits each, so the second crosses the 64-bit boundary at bits 40 to 79,
// and whatever extracts it must join bits from neighbouring words. The last field ends at bit 121
// of the 128-bit TSM_DEBUG register; bits 122 to 127 are left undescribed.
constexpr Field timing[] = {
   { "TOTAL_WRITE_DURATION", 0, 39 },
   { "TOTAL_READ_DURATION", 40, 79 },
   { "READ_WRITE_SWITCH_COUNT", 80, 111 },
   { "OUTSTANDING_SINGLE_BANK_REFRESHES_WATERMARK", 112, 121, { .fetch = peak } },
};
// One 40-bit count is followed by two 20-bit watermarks, which override the register's count kind
// with peak. They end at bit 79, leaving the top 16 bits of the 96-bit register undescribed.
constexpr Field blocked[] = {
   { "LEAKY_BUCKET_INCREMENT_COUNT", 0, 39 },
   { "STATE_IS_WRITE_COUNTER_WATERMARK", 40, 59, { .fetch = peak } },
   { "READ_IS_BLOCKED_COUNTER_WATERMARK", 60, 79, { .fetch = peak } },
};
// Where a name carries a range, the bounds are those of its first element only, and the others
// follow at the same 40-bit step. DWORD0-3 at 40 to 79 thus takes four slots up to bit 199, which
// is why the read parity counts start at 200; they in turn run to 359. The two-channel ECC ranges
// take 360 to 439 and 440 to 519, inside the 544-bit register. Changing a range or a width means
// moving each later field.
constexpr Field hbmErrors[] = {
   { "COMMAND_ADDRESS_PARITY_ERR_CNT", 0, 39 },
   { "WRITE_PARITY_DWORD0-3_ERR_CNT", 40, 79 },
   { "READ_PARITY_DWORD0-3_ERR_CNT", 200, 239 },
   { "ECC_PSEUDO_CHANNEL0-1_CORRECTED_ERR_CNT", 360, 399 },
   { "ECC_PSEUDO_CHANNEL0-1_DETECTED_ERR_CNT", 440, 479 },
};
// Seven 40-bit counters lie back to back, each starting at 40 times its position: READ_CNT is the
// fourth, so it starts at 3 * 40 = 120. Together they fill 280 of the 288 bits of
// HBM_COMMAND_COUNTERS.
constexpr Field hbmCommands[] = {
   { "ACTIVATE_CNT", 0, 39 },
   { "WRITE_CNT", 40, 79 },
   { "WRITE_AUTO_PRECHARGE_CNT", 80, 119 },
   { "READ_CNT", 120, 159 },
   { "READ_AUTO_PRECHARGE_CNT", 160, 199 },
   { "REFRESH_CNT", 200, 239 },
   { "SINGLE_BANK_REFRESH_CNT", 240, 279 },
};

// A row lists one place per chip tag, and all places in it share the width, kind, name and options
// that follow. Addresses have to be compared within one chip only: BLOCKED_BY_COHERENCY_CNT[0-31]
// covers 0x12e to 0x14d on J2C, ending just before RDR_TOT_TRANS_CNT at 0x14e, while the J2B1 rows
// at 0x131 to 0x13c fall in the same numbers without a clash. The options hold either a mask for
// the bits that count, such as 0xff for the low 8, or a field table for registers that pack
// several values.
constexpr Reg hbc[] = {
   { { { J2B1, 0x125 } }, 64, count, "WDB_STATUS", { .fields = writeDataBuffer } },
   { { { J2B1, 0x128 } }, 256, level, "WPBQ_STATUS" },
   { { { J2C, 0x12e } }, 32, count, "BLOCKED_BY_COHERENCY_CNT[0-31]", { .mask = 0xffff } },
   { { { J2B1, 0x131 } }, 256, level, "RPBQ_STATUS" },
   { { { J2B1, 0x13a } }, 32, count, "RDR_DS_TRANS_CNT[0-1]" },
   { { { J2B1, 0x13c } }, 32, peak, "RDR_RD_INFO_WMK", { .mask = 0xff } },
   { { { J2C, 0x14e } }, 32, count, "RDR_TOT_TRANS_CNT" },
   { { { J2B1, 0x151 } }, 128, count, "TSM_DEBUG", { .display = "Timing State Machine Debug", .fields = timing } },
   { { { J2B1, 0x157 } }, 96, count, "DRAM_CHANNEL_BLOCKED_STATUS", { .fields = blocked } },
   { { { J2B1, 0x161 }, { J2C, 0x174 } }, 544, drop, "HBM_ERR_COUNTERS", { .fields = hbmErrors } },
   { { { J2B1, 0x17b }, { J2C, 0x18e } }, 288, count, "HBM_COMMAND_COUNTERS", { .fields = hbmCommands } },
};

// Where no known address bounds them, registers stand from 0x100 on, as the other blocks' do.
constexpr Reg ile[] = {
   { { { J2 | J2C, unstated( 0x100 ) } }, 32, drop, "TX_ILKN_0-1_FLUSHED_PACKETS_CNT" },
   { { { J2 | J2C, unstated( 0x102 ) } }, 64, count, "RX_PKT_COUNTER[0-1]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, unstated( 0x104 ) } }, 64, drop, "RX_ERR_PKT_COUNTER[0-1]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, unstated( 0x106 ) } }, 96, count, "RX_BYTES_COUNTER[0]" },
   { { { J2, unstated( 0x107 ) } }, 96, count, "RX_BYTES_COUNTER[1]" },
   { { { J2 | J2C, unstated( 0x108 ) } }, 64, count, "TX_PKT_COUNTER[0-1]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, unstated( 0x10a ) } }, 64, drop, "TX_ERR_PKT_COUNTER[0-1]", { .mask = 0xffffffffffff } },
   { { { J2 | J2C, unstated( 0x10c ) } }, 96, count, "TX_BYTES_COUNTER[0]" },
   { { { J2, unstated( 0x10d ) } }, 96, count, "TX_BYTES_COUNTER[1]" },
   { { { J2C, unstated( 0x10e ) } }, 32, count, "ILKN_RX_DEBUG_VALID_COUNTER" },
   { { { J2C, unstated( 0x10f ) } }, 32, count, "ILKN_TX_DEBUG_VALID_COUNTER" },
   { { { J2C, unstated( 0x110 ) } }, 32, count, "ILKN_TX_DEBUG_CREDIT_COUNTER" },
   { { { J2C, unstated( 0x111 ) } }, 32, count, "ILKN_RX_RETRANS_FSM_ENTER_STATE_CNT[0-1]" },
   { { { J2C, unstated( 0x113 ) } }, 32, count, "ILKN_RX_RETRANS_FSM_CLKS_IN_STATE_CNT[0-1]" },
   { { { J2C, unstated( 0x115 ) } }, 32, count, "ILKN_RX_DEBUG_ALIGNMENT_LOST_COUNTER[0-1]" },
   { { { J2C, unstated( 0x117 ) } }, 32, count, "ILKN_RX_DEBUG_ALIGNMENT_ACHIEVED_COUNTER[0-1]" },
   { { { J2, 0x1c8 }, { J2C, 0x1cb } }, 64, count, "RX_ELK_BURSTS_CNT", { .display = "Ile Rx Burst Cnt P" } },
   { { { J2, 0x1c9 }, { J2C, 0x1cc } }, 64, drop, "RX_ELK_ERR_BURSTS_CNT", { .display = "Ile Rx Burst Err Cnt P" } },
   { { { J2, 0x1ca }, { J2C, 0x1cd } }, 64, count, "RX_ELK_OCTETS_CNT", { .display = "Ile Rx Byte Cnt P" } },
   { { { J2, 0x1cb }, { J2C, 0x1ce } }, 64, drop, "RX_ELK_BURST_DROP_CNT", { .display = "Ile Rx Burst Drop Cnt P" } },
   { { { J2, 0x1cc }, { J2C, 0x1cf } }, 64, count, "TX_ELK_BURSTS_CNT", { .display = "Ile Tx Burst Cnt P" } },
   { { { J2, 0x1cd }, { J2C, 0x1d0 } }, 128, count, "TX_ELK_OCTETS_CNT", { .display = "Ile Tx Byte Cnt P" } },
   { { { J2, 0x1ce }, { J2C, 0x1d1 } }, 64, drop, "TX_ELK_ERR_BURSTS_CNT" },
   { { { J2, unstated( 0x1d2 ) } }, 32, count, "RX_FEC_DECODER_CORRECTED_CODE_WORD_CNT[0-5]" },
   { { { J2, unstated( 0x1d8 ) } }, 32, drop, "RX_FEC_DECODER_UNCORRECTED_CODE_WORD_CNT[0-5]" },
   { { { J2, unstated( 0x1de ) } }, 32, count, "RX_FEC_DECODER_CORRECTED_BIT_CNT[0-5]" },
};

// Two address steps are in use here. A name with an index takes one address per element whatever
// its width, so the four 64-bit PKT_DROP_COUNTER_RX_HRF[0-3] fill 0x100 to 0x103, and the 128-bit
// TX_ILKN_IBE_BYTE_COUNTER[0] at 0x122 is followed directly by 0x123. A name without an index
// takes one address per 32 bits: RX_TOTAL_BYTE_COUNTER, 128 bits at 0x112, pushes the next row to
// 0x116. A row inserted in the middle shifts the ones after it by the matching step.
constexpr Reg ilu[] = {
   { { { J2C, unstated( 0x100 ) } }, 64, drop, "PKT_DROP_COUNTER_RX_HRF[0-3]" },
   { { { J2C, unstated( 0x104 ) } }, 64, count, "NUM_DROPPED_BURSTS_COUNTER_RX_HRF[0-3]" },
   { { { J2C, unstated( 0x108 ) } }, 32, count, "ILKN_TX_LLFC_STOP_TX_CNT[0-1]" },
   { { { J2C, unstated( 0x10a ) } }, 32, count, "ILKN_TX_GEN_LLFC_CNT[0-1]" },
   { { { J2C, unstated( 0x10c ) } }, 32, count, "ILKN_RX_LLFC_FROM_RX_CNT[0-1]" },
   { { { J2C, unstated( 0x10e ) } }, 64, drop, "ILU_RX_NUM_TOTAL_DROPPED_EOPS" },
   { { { J2C, unstated( 0x110 ) } }, 64, count, "RX_TOTAL_PKT_COUNTER" },
   { { { J2C, unstated( 0x112 ) } }, 128, count, "RX_TOTAL_BYTE_COUNTER" },
   { { { J2C, unstated( 0x116 ) } }, 64, count, "RX_TDM_PKT_COUNTER" },
   { { { J2C, unstated( 0x118 ) } }, 128, count, "RX_TDM_BYTE_COUNTER" },
   { { { J2C, unstated( 0x11c ) } }, 64, count, "TX_TOTAL_PKT_COUNTER" },
   { { { J2C, unstated( 0x11e ) } }, 128, count, "TX_TOTAL_BYTE_COUNTER" },
   { { { J2C, unstated( 0x122 ) } }, 128, count, "TX_ILKN_IBE_BYTE_COUNTER[0]" },
   { { { J2C, unstated( 0x123 ) } }, 64, count, "TX_ILKN_IBE_PKT_COUNTER[0-1]" },
   { { { J2C, unstated( 0x125 ) } }, 128, count, "TX_ILKN_IBE_TDM_BYTE_COUNTER[0]" },
   { { { J2C, unstated( 0x126 ) } }, 64, count, "TX_ILKN_IBE_TDM_PKT_COUNTER[0-1]" },
   { { { J2C, unstated( 0x128 ) } }, 64, count, "TX_ILKN_IBE_ERROR_PKT_COUNTER[0-1]" },
   { { { J2C, unstated( 0x12a ) } }, 64, count, "TX_ILKN_IBE_BURST_COUNTER[0-1]" },
   { { { J2C, unstated( 0x12c ) } }, 64, count, "INSTRUMENTATION_ECI_SIGNALS_COUNTER" },
   { { { J2C, unstated( 0x12e ) } }, 32, count, "INSTRUMENTATION_INTERVALS_COUNTER_PORT[0-1]", { .mask = 0x7ff } },
   { { { J2C, unstated( 0x130 ) } }, 64, drop, "PRD_PKT_DROP_CNT_HRF[0-1]" },
   { { { J2C, unstated( 0x132 ) } }, 64, drop, "PRD_ERR_PKT_DROP_CNT_HRF[0-1]" },
};

// Both chips use the same addresses, so one place with the tags joined by | serves them. The mask
// 0x1ffff keeps the low 17 bits of the opcode error counter, while the packet counter above it has
// no mask.
constexpr Reg ippb[] = {
   { { { J2 | J2C, unstated( 0x100 ) } }, 32, drop, "DBG_FLP_PACKETS_REJECTED_BY_EGW_CNT",
      { .display = "Ippb Packets Rejected By Egw" } },
   { { { J2 | J2C, unstated( 0x101 ) } }, 32, drop, "EGW_OPCODE_ERROR_DROP_COUNTER", { .mask = 0x1ffff } },
};

// Each register is 32 bits wide and takes one address, so the table runs without gaps from 0x100
// to 0x10a, the same on both chips. The kind separates failures from traffic: bad, error and
// overflow replies are drop, whereas NIF_PHYSICAL_ERR_COUNTER is count.
constexpr Reg ippd[] = {
   { { { J2 | J2C, unstated( 0x100 ) } }, 32, count, "GOOD_REPLIES_COUNTER", { .display = "Ippd Elk Good Replies" } },
   { { { J2 | J2C, unstated( 0x101 ) } }, 32, drop, "BAD_REPLIES_COUNTER", { .display = "Ippd Elk Bad Replies" } },
   { { { J2 | J2C, unstated( 0x102 ) } }, 32, count, "LOOKUPS_COUNTER", { .display = "Ippd Elk Lookups" } },
   { { { J2 | J2C, unstated( 0x103 ) } }, 32, count, "NIF_PHYSICAL_ERR_COUNTER",
      { .display = "Ippd Elk Physical Errors" } },
   { { { J2 | J2C, unstated( 0x104 ) } }, 32, count, "CPU_RECORDS_COUNTER", { .display = "Ippd Elk Cpu Req Cnt" } },
   { { { J2 | J2C, unstated( 0x105 ) } }, 32, count, "CPU_LOOKUP_REPLY_COUNTER",
      { .display = "Ippd Elk Cpu Lookup Reply Cnt" } },
   { { { J2 | J2C, unstated( 0x106 ) } }, 32, drop, "CPU_LOOKUP_REPLY_ERROR_COUNTER",
      { .display = "Ippd Elk Cpu Lookup Reply Error Cnt" } },
   { { { J2 | J2C, unstated( 0x107 ) } }, 32, drop, "CPU_LOOKUP_REPLY_OVF_COUNTER",
      { .display = "Ippd Elk Cpu Lookup Reply Ovf Cnt" } },
   { { { J2 | J2C, unstated( 0x108 ) } }, 32, count, "CPU_INFO_REPLY_COUNTER",
      { .display = "Ippd Elk Cpu Info Reply Cnt" } },
   { { { J2 | J2C, unstated( 0x109 ) } }, 32, drop, "CPU_INFO_REPLY_ERROR_COUNTER",
      { .display = "Ippd Elk Cpu Info Reply Error Cnt" } },
   { { { J2 | J2C, unstated( 0x10a ) } }, 32, drop, "CPU_INFO_REPLY_OVF_COUNTER",
      { .display = "Ippd Elk Cpu Info Reply Ovf Cnt" } },
};

// Describes the DEL_QNUM register of the ips table. The queue number takes bits 0 to 16, the same
// 17 bits that the mask 0x1ffff selects in the other queue number registers there, and two 5-bit
// times follow it.
constexpr Field deletedQueue[] = {
   { "DEL_QNUM", 0, 16 },
   { "DEL_QNUM_LAST_CRDT_WD_TIME", 17, 21 },
   { "DEL_QNUM_CURRENT_CRDT_WD_TIME", 22, 26 },
};

// Rows ascend in address on each chip, so addresses given through unstated stay between the plain
// ones: on J2 they run from 0x249 up to 0x26e, below the known 0x2fa. A 32-bit register takes one
// address and a 64-bit one takes two, as with FMC_GFMC_CRDT_CTR at 0x15c and its successor at
// 0x15e. The mask 0x3ffffffff covers 34 bits, which is why those counters need the 64-bit width. A
// place may add its own width and mask: MAX_FSMRQ_REQ_QUEUES is 64 bits with 34 used on J2, but 32
// bits with 18 used on J2C.
constexpr Reg ips[] = {
   { { { J2C, 0x139 } }, 32, level, "INS_CRDT_LTNCY_CTR", { .mask = 0xffff } },
   { { { J2C, unstated( 0x13a ) } }, 32, peak, "CRDT_LTNCY_CTR", { .mask = 0xffff } },
   { { { J2, 0x248 }, { J2C, unstated( 0x13b ) } }, 32, peak, "MAX_ACTIVE_QUEUE_COUNT", { .mask = 0x1ffff } },
   { { { J2, unstated( 0x249 ) }, { J2C, unstated( 0x13c ) } }, 32, level, "ACTIVE_QUEUE_COUNT",
      { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x13d ) } }, 32, count, "MAX_SQM_ACTIVE_QUEUE_COUNT", { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x13e ) } }, 32, count, "SQM_ACTIVE_QUEUE_COUNT", { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24a ) }, { J2C, unstated( 0x13f ) } }, 32, peak, "MAX_SQM_ACTIVE_QUEUE_COUNT_A",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24b ) }, { J2C, unstated( 0x140 ) } }, 32, level, "SQM_ACTIVE_QUEUE_COUNT_A",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24c ) }, { J2C, unstated( 0x141 ) } }, 32, peak, "MAX_SQM_ACTIVE_QUEUE_COUNT_B",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24d ) }, { J2C, unstated( 0x142 ) } }, 32, level, "SQM_ACTIVE_QUEUE_COUNT_B",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24e ) }, { J2C, unstated( 0x143 ) } }, 32, peak, "MAX_SQM_ACTIVE_QUEUE_COUNT_C",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x24f ) }, { J2C, unstated( 0x144 ) } }, 32, level, "SQM_ACTIVE_QUEUE_COUNT_C",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x250 ) }, { J2C, unstated( 0x145 ) } }, 32, peak, "MAX_SQM_ACTIVE_QUEUE_COUNT_D",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x251 ) }, { J2C, unstated( 0x146 ) } }, 32, level, "SQM_ACTIVE_QUEUE_COUNT_D",
      { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x147 ) } }, 32, count, "MAX_DQM_ACTIVE_QUEUE_COUNT", { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x148 ) } }, 32, count, "DQM_ACTIVE_QUEUE_COUNT", { .mask = 0x1ffff } },
   { { { J2, unstated( 0x252 ) }, { J2C, unstated( 0x149 ) } }, 32, peak, "MAX_DQM_ACTIVE_QUEUE_COUNT_A",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x253 ) }, { J2C, unstated( 0x14a ) } }, 32, level, "DQM_ACTIVE_QUEUE_COUNT_A",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x254 ) }, { J2C, unstated( 0x14b ) } }, 32, peak, "MAX_DQM_ACTIVE_QUEUE_COUNT_B",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x255 ) }, { J2C, unstated( 0x14c ) } }, 32, level, "DQM_ACTIVE_QUEUE_COUNT_B",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x256 ) }, { J2C, unstated( 0x14d ) } }, 32, peak, "MAX_DQM_ACTIVE_QUEUE_COUNT_C",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x257 ) }, { J2C, unstated( 0x14e ) } }, 32, level, "DQM_ACTIVE_QUEUE_COUNT_C",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x258 ) }, { J2C, unstated( 0x14f ) } }, 32, peak, "MAX_DQM_ACTIVE_QUEUE_COUNT_D",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x259 ) }, { J2C, unstated( 0x150 ) } }, 32, level, "DQM_ACTIVE_QUEUE_COUNT_D",
      { .mask = 0x1ffff } },
   { { { J2, unstated( 0x25a ) }, { J2C, unstated( 0x151 ) } }, 32, peak, "FMS_MAX_OCCUPANCY", { .mask = 0xff } },
   { { { J2C, unstated( 0x152 ) } }, 32, peak, "FMS_DELAY_CTR", { .mask = 0xffff } },
   { { { J2C, unstated( 0x153 ) } }, 32, level, "INS_FMS_DELAY_CTR", { .mask = 0xffff } },
   { { { J2, unstated( 0x25b ) }, { J2C, unstated( 0x154 ) } }, 32, level, "FSM_SN_CNT", { .mask = 0xffffff } },
   { { { J2, unstated( 0x25c ) }, { J2C, unstated( 0x155 ) } }, 32, level, "OPDL_HP_CTR_STATUS", { .mask = 0x7f } },
   { { { J2, unstated( 0x25d ) }, { J2C, unstated( 0x156 ) } }, 32, peak, "OPDL_HP_CTR_MAX_STATUS",
      { .mask = 0x7f } },
   { { { J2, unstated( 0x25e ) }, { J2C, unstated( 0x157 ) } }, 32, level, "OPDL_LP_CTR_STATUS", { .mask = 0x7f } },
   { { { J2, unstated( 0x25f ) }, { J2C, unstated( 0x158 ) } }, 32, peak, "OPDL_LP_CTR_MAX_STATUS",
      { .mask = 0x7f } },
   { { { J2C, unstated( 0x159 ) } }, 32, level, "CRBAL_OVERFLOW_QNUM", { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x15a ) } }, 32, level, "ACTIVE_PUSH_QUEUE_QNUM", { .mask = 0x1ffff } },
   { { { J2C, unstated( 0x15b ) } }, 32, level, "DEL_QNUM", { .fields = deletedQueue } },
   { { { J2, unstated( 0x260 ) }, { J2C, unstated( 0x15c ) } }, 64, count, "FMC_GFMC_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x262 ) }, { J2C, unstated( 0x15e ) } }, 64, count, "FMC_BFMC_2_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x264 ) }, { J2C, unstated( 0x160 ) } }, 64, count, "FMC_BFMC_1_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x266 ) }, { J2C, unstated( 0x162 ) } }, 64, count, "FMC_BFMC_0_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x268 ) }, { J2C, unstated( 0x164 ) } }, 64, count, "FMC_GFMC_RTRN_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x26a ) }, { J2C, unstated( 0x166 ) } }, 64, count, "FMC_BFMC_RTRN_CRDT_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x26c ) }, { J2C, unstated( 0x168 ) } }, 64, count, "CRDT_FLOW_ID_ERR_CTR",
      { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x16a ) } }, 64, count, "DELETED_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2, unstated( 0x26e ), 64, 0x3ffffffff }, { J2C, unstated( 0x16c ) } }, 32, peak, "MAX_FSMRQ_REQ_QUEUES",
      { .mask = 0x3ffff } },
   { { { J2, 0x2fa, 64, 0x3ffffffff }, { J2C, unstated( 0x16d ) } }, 32, level, "FSMRQ_REQ_QUEUES",
      { .mask = 0x3ffff } },
   { { { J2C, unstated( 0x16e ) } }, 64, count, "LOST_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x170 ) } }, 64, count, "LOST_FMC_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x172 ) } }, 64, drop, "DISCARD_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x174 ) } }, 64, count, "RTRN_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x176 ) } }, 64, drop, "RJCT_CRDT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x178 ) } }, 64, count, "SQM_ENQ_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x17a ) } }, 64, count, "SQM_DEQ_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x17c ) } }, 64, count, "SQM_DEQ_TO_DRAM_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x17e ) } }, 64, count, "DQM_ENQ_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x180 ) } }, 64, count, "DQM_DEQ_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x182 ) } }, 64, count, "GLBL_QM_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x184 ) } }, 64, count, "FCR_CRDT_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x186 ) } }, 64, count, "LCL_CRDT_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x188 ) } }, 64, count, "GLBL_CRDT_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x18a ) } }, 64, count, "CRDT_WD_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x18c ) } }, 64, count, "FSM_EVNT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x18e ) } }, 64, count, "FSMRQ_FLOW_STATUS_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x190 ) } }, 64, count, "GLBL_FLOW_STATUS_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x192 ) } }, 64, count, "GLBL_TX_FLOW_STATUS_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x194 ) } }, 64, drop, "OPDL_RJCT_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x196 ) } }, 64, count, "SQM_DEQ_CMD_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x198 ) } }, 64, count, "SQM_DEQ_CMD_BYTES_CTR", { .mask = 0xffffffffffff } },
   { { { J2C, unstated( 0x19a ) } }, 64, count, "SQM_DEQ_TO_DRAM_CMD_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x19c ) } }, 64, count, "SQM_DEQ_TO_DRAM_CMD_BYTES_CTR", { .mask = 0xffffffffffff } },
   { { { J2C, unstated( 0x19e ) } }, 64, count, "DQM_DEQ_CMD_CTR", { .mask = 0x3ffffffff } },
   { { { J2C, unstated( 0x1a0 ) } }, 64, count, "DQM_DEQ_CMD_BYTES_CTR", { .mask = 0xffffffffffff } },
   { { { J2C, unstated( 0x1a2 ) } }, 32, count, "FSMRQ_DELAY_CTR", { .mask = 0xfffff } },
   { { { J2C, 0x226 } }, 32, count, "FSMRQ_MAX_DELAY_CTR", { .mask = 0xfffff } },
};

// The ipt debug registers differ in layout between the chips, so each has one field table per
// chip. Here the J2 count is 16 bits wide and crosses bit 64, within a 192-bit register.
constexpr Field pdqDebug[] = { { "CGM_RXI_PACKET_COUNT", 52, 67 } };
// On J2C the same count is 32 bits wide and starts 16 bits later, in a 288-bit register. Reading
// it with the J2 bounds would return unrelated bits.
constexpr Field pdqDebugJ2c[] = { { "CGM_RXI_PACKET_COUNT", 68, 99 } };
// Both J2 counts are 16 bits wide, and the second ends at bit 156, just inside the 160-bit
// register.
constexpr Field sramDebug[] = { { "SPB_PACKET_COUNT", 77, 92 }, { "DDP_TX_BUFFER_COUNTER", 141, 156 } };
// Both counts widen to 32 bits on J2C, and their offsets grow by different amounts, 16 and 64, so
// the J2 bounds cannot be turned into these by one fixed shift. The last bit, 236, needs the
// 256-bit width.
constexpr Field sramDebugJ2c[] = { { "SPB_PACKET_COUNT", 93, 124 }, { "DDP_TX_BUFFER_COUNTER", 205, 236 } };
// The text after the bounds is given without braces, in the position where other fields carry
// their options.
constexpr Field iteDebug[] = { { "PACKET_DISCARD", 48, 63, "ItePacketDiscard" } };
// The text is the same as for J2, so the counter goes by one name on both chips although its bits
// moved from 48 to 63 to 80 to 111.
constexpr Field iteDebugJ2c[] = { { "PACKET_DISCARD", 80, 111, "ItePacketDiscard" } };

// Each debug register has two rows of the same name, one per chip, because width and field table
// belong to the row and both differ. Addresses advance by one per 32 bits: on J2 the 192-bit
// PDQ_DEBUG at 0x101 takes six, which puts SRAM_RRF_GLB_DEBUG at 0x107, and that one's 160 bits
// take five, which puts ITE_DEBUG at 0x10c. A field table must be paired with the row of its own
// chip.
constexpr Reg ipt[] = {
   { { { J2 | J2C, unstated( 0x100 ) } }, 32, count, "GCI_CNT", { .display = "Ipt Gci Cnt" } },
   { { { J2, unstated( 0x101 ) } }, 192, count, "PDQ_DEBUG", { .display = "PDQ Debug", .fields = pdqDebug } },
   { { { J2C, unstated( 0x102 ) } }, 288, count, "PDQ_DEBUG", { .display = "PDQ Debug", .fields = pdqDebugJ2c } },
   { { { J2, unstated( 0x107 ) } }, 160, count, "SRAM_RRF_GLB_DEBUG", { .fields = sramDebug } },
   { { { J2C, unstated( 0x10d ) } }, 256, count, "SRAM_RRF_GLB_DEBUG", { .fields = sramDebugJ2c } },
   { { { J2, unstated( 0x10c ) } }, 192, count, "ITE_DEBUG", { .fields = iteDebug } },
   { { { J2C, unstated( 0x115 ) } }, 256, count, "ITE_DEBUG", { .fields = iteDebugJ2c } },
};

// The registers are identical on both chips apart from their base: each J2 address is the J2C one
// plus 0x100.
constexpr Reg iqm[] = {
   { { { J2, 0x20b }, { J2C, 0x10b } }, 32, count, "QM_RPRT_TXI_NRDY_CTR" },
   { { { J2, 0x20c }, { J2C, 0x10c } }, 32, count, "TO_DRAM_CMD_TXI_NRDY_CTR" },
   { { { J2, 0x20d }, { J2C, 0x10d } }, 32, count, "TO_FABRIC_CMD_TXI_NRDY_CTR" },
};

// The four counters fill the 192-bit register exactly. The dropped and error counts are only 32
// bits wide, against 64 for the other two, so they wrap much sooner.
constexpr Field tdmPackets[] = {
   { "TDM_PACKET_COUNTER", 0, 63 },
   { "TDM_DROPPED_PACKET_COUNTER", 64, 95 },
   { "ERR_TDM_PACKET_COUNTER", 96, 127 },
   { "FDT_TDM_PACKET_COUNTER", 128, 191 },
};
// Two 64-bit counters fill the 128-bit register. The layout is the same on both chips, so both
// FDT_INTERFACE_COUNTER rows share this table.
constexpr Field fdtInterface[] = { { "FDT_CREDITS", 0, 63 }, { "FDT_TXI_NOT_READY_CLOCKS_COUNTER", 64, 127 } };
// Three 64-bit counters fill the 192-bit IHP_INTERFACE_COUNTER with no bits left over.
constexpr Field ihpInterface[] = {
   { "IHP_IRDY_CLKS", 0, 63 },
   { "IHP_NOT_READY_CLOCKS_COUNTER", 64, 127 },
   { "IHP_SENT_DATA_COUNTER", 128, 191 },
};

// The chips number these registers differently. On J2 each takes one address whatever its width,
// so the 192-bit TDM_PACKET_COUNTER at 0x145 is followed by 0x146; on J2C each takes one address
// per 32 bits, so the same register at 0x1ab is followed by 0x1b1. The display text belongs to the
// whole row, so a counter that has such a text on one chip only, like NIF_PACKET_COUNTER, is split
// into two rows. IHB_INTERFACE_COUNTER is split for its width as well, 32 bits on J2 and 64 on
// J2C.
constexpr Reg ire[] = {
   { { { J2, 0x13a } }, 64, count, "NIF_PACKET_COUNTER" },
   { { { J2C, 0x195 } }, 64, count, "NIF_PACKET_COUNTER", { .display = "Ire Rx Packets Cnt" } },
   { { { J2, 0x13b }, { J2C, 0x197 } }, 64, count, "RCYH_PACKET_COUNTER" },
   { { { J2, 0x13c }, { J2C, 0x199 } }, 64, count, "RCYL_PACKET_COUNTER" },
   { { { J2, 0x13d }, { J2C, 0x19b } }, 64, count, "SAT_PACKET_COUNTER", { .display = "Ire Rx Packet Cnt" } },
   { { { J2, 0x13e }, { J2C, 0x19d } }, 64, count, "SAT_TDM_PACKET_COUNTER", { .display = "Ire Tdm Rx Packet Cnt" } },
   { { { J2, 0x13f } }, 64, count, "CPU_PACKET_COUNTER" },
   { { { J2C, 0x19f } }, 64, count, "CPU_PACKET_COUNTER", { .display = "Ire Cpu Rx Packets Cnt" } },
   { { { J2, 0x140 } }, 64, count, "OLP_PACKET_COUNTER" },
   { { { J2C, 0x1a1 } }, 64, count, "OLP_PACKET_COUNTER", { .display = "Ire Olp Rx Packets Cnt" } },
   { { { J2, 0x141 }, { J2C, 0x1a3 } }, 64, count, "EVENTOR_PACKET_COUNTER" },
   { { { J2, 0x142 } }, 64, count, "OAMP_PACKET_COUNTER" },
   { { { J2C, 0x1a5 } }, 64, count, "OAMP_PACKET_COUNTER", { .display = "Ire Oamp Rx Packets Cnt" } },
   { { { J2, 0x143 } }, 64, count, "REGISTER_INTERFACE_PACKET_COUNTER" },
   { { { J2C, 0x1a7 } }, 64, count, "REGISTER_INTERFACE_PACKET_COUNTER",
      { .display = "Ire Reg Intf Rx Packets Cnt" } },
   { { { J2, 0x144 }, { J2C, 0x1a9 } }, 64, drop, "BAD_REASSEMBLY_CONTEXT_PACKET_COUNTER",
      { .display = "Ire Reassembly Context Packets Cnt" } },
   { { { J2, 0x145 }, { J2C, 0x1ab } }, 192, count, "TDM_PACKET_COUNTER", { .fields = tdmPackets } },
   { { { J2, 0x146 } }, 64, count, "NIF_CREDITS_COUNTER", { .display = "Ire Credit Cnt Core" } },
   { { { J2C, 0x1b1 } }, 64, count, "NIF_CREDITS_COUNTER" },
   { { { J2, 0x147 }, { J2C, 0x1b3 } }, 64, count, "RCYH_CREDITS_COUNTER" },
   { { { J2, 0x148 }, { J2C, 0x1b5 } }, 64, count, "RCYL_CREDITS_COUNTER" },
   { { { J2, 0x149 }, { J2C, 0x1b7 } }, 64, count, "SAT_CREDITS_COUNTER" },
   { { { J2, 0x14a }, { J2C, 0x1b9 } }, 64, count, "CPU_CREDITS_COUNTER" },
   { { { J2, 0x14b }, { J2C, 0x1bb } }, 64, count, "OLP_CREDITS_COUNTER" },
   { { { J2, 0x14c }, { J2C, 0x1bd } }, 64, count, "EVENTOR_CREDITS_COUNTER" },
   { { { J2, 0x14d }, { J2C, 0x1bf } }, 64, count, "OAMP_CREDITS_COUNTER" },
   { { { J2, 0x14e } }, 128, count, "FDT_INTERFACE_COUNTER",
      { .display = "Ire Counter of the Fdt Interface", .fields = fdtInterface } },
   { { { J2C, 0x1c1 } }, 128, count, "FDT_INTERFACE_COUNTER", { .fields = fdtInterface } },
   { { { J2, 0x14f }, { J2C, 0x1c5 } }, 192, count, "IHP_INTERFACE_COUNTER", { .fields = ihpInterface } },
   { { { J2, 0x150 } }, 32, count, "IHB_INTERFACE_COUNTER", { .display = "Ire Transaction Cnt" } },
   { { { J2C, 0x1cb } }, 64, count, "IHB_INTERFACE_COUNTER" },
};

// A block type gets two rows when the chips have different numbers of instances: hbc0-7 exists on
// J2B1 and J2C, while hbc8-15 is J2B1 alone, and both use the same register table. Instance ranges
// of one type must not overlap on a chip, or an instance would be listed twice. The chips of a row
// also limit which registers apply: ile2-7 is J2C only, so the J2 rows of ile, such as the
// RX_FEC_DECODER counters, have no address there.
constexpr Block blocks[] = {
   { "hbc0-7", J2B1 | J2C, hbc },
   { "hbc8-15", J2B1, hbc },
   { "ile0-1", J2 | J2C, ile },
   { "ile2-7", J2C, ile },
   { "ilu0-7", J2C, ilu },
   { "ippb0", J2 | J2C, ippb },
   { "ippb1", J2, ippb },
   { "ippd0", J2 | J2C, ippd },
   { "ippd1", J2, ippd },
   { "ips0", J2 | J2C, ips },
   { "ips1", J2, ips },
   { "ipt0", J2 | J2C, ipt },
   { "ipt1", J2, ipt },
   { "iqm0", J2 | J2C, iqm },
   { "iqm1", J2, iqm },
   { "ire0", J2 | J2C, ire },
   { "ire1", J2, ire },
};

} // namespace Jericho2HbcToIre

// The span only refers to the block array, which stays valid because namespace-scope arrays live
// for the whole program. Its length comes from the array, so a row added to blocks is included
// without a change here. A constexpr variable at this scope has internal linkage unless an earlier
// declaration makes it extern, so use from another source file depends on such a declaration being
// seen before this line.
constexpr std::span<Block const> jericho2HbcToIre = Jericho2HbcToIre::blocks;

} // namespace KoraCounters::RegisterLines
