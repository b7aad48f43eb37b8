#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Field writeDataBuffer[] = {
   { "WDB_READ_FROM_FREE_ADDR", 0, 15 },
   { "WDB_WRITE_TO_FULL_ADDR", 16, 31 },
   { "WDB_WMK", 32, 41, { .fetch = peak, .type = 1 } },
};
constexpr Field timing[] = {
   { "TOTAL_WRITE_DURATION", 0, 39 },
   { "TOTAL_READ_DURATION", 40, 79 },
   { "READ_WRITE_SWITCH_COUNT", 80, 111 },
   { "OUTSTANDING_SINGLE_BANK_REFRESHES_WATERMARK", 112, 121, { .fetch = peak } },
};
constexpr Field blocked[] = {
   { "LEAKY_BUCKET_INCREMENT_COUNT", 0, 39 },
   { "STATE_IS_WRITE_COUNTER_WATERMARK", 40, 59, { .fetch = peak } },
   { "READ_IS_BLOCKED_COUNTER_WATERMARK", 60, 79, { .fetch = peak } },
};
constexpr Field hbmErrors[] = {
   { "COMMAND_ADDRESS_PARITY_ERR_CNT", 0, 39 },
   { "WRITE_PARITY_DWORD0-3_ERR_CNT", 40, 79 },
   { "READ_PARITY_DWORD0-3_ERR_CNT", 200, 239 },
   { "ECC_PSEUDO_CHANNEL0-1_CORRECTED_ERR_CNT", 360, 399 },
   { "ECC_PSEUDO_CHANNEL0-1_DETECTED_ERR_CNT", 440, 479 },
};
constexpr Field hbmCommands[] = {
   { "ACTIVATE_CNT", 0, 39 },
   { "WRITE_CNT", 40, 79 },
   { "WRITE_AUTO_PRECHARGE_CNT", 80, 119 },
   { "READ_CNT", 120, 159 },
   { "READ_AUTO_PRECHARGE_CNT", 160, 199 },
   { "REFRESH_CNT", 200, 239 },
   { "SINGLE_BANK_REFRESH_CNT", 240, 279 },
};

constexpr Reg hbc[] = {
   { "WDB_STATUS", { { J2B1, 0x125 } }, 64, count, { .fields = writeDataBuffer } },
   { "WPBQ_STATUS", { { J2B1, 0x128 } }, 256, level },
   { "BLOCKED_BY_COHERENCY_CNT[0-31]", { { J2C, 0x12e } }, 32, count, { .mask = 0xffff } },
   { "RPBQ_STATUS", { { J2B1, 0x131 } }, 256, level },
   { "RDR_DS_TRANS_CNT[0-1]", { { J2B1, 0x13a } }, 32, count },
   { "RDR_RD_INFO_WMK", { { J2B1, 0x13c } }, 32, peak, { .mask = 0xff } },
   { "RDR_TOT_TRANS_CNT", { { J2C, 0x14e } }, 32, count },
   { "TSM_DEBUG", { { J2B1, 0x151 } }, 128, count, { .display = "Timing State Machine Debug", .fields = timing } },
   { "DRAM_CHANNEL_BLOCKED_STATUS", { { J2B1, 0x157 } }, 96, count, { .fields = blocked } },
   { "HBM_ERR_COUNTERS", { { J2B1, 0x161 }, { J2C, 0x174 } }, 544, drop, { .fields = hbmErrors } },
   { "HBM_COMMAND_COUNTERS", { { J2B1, 0x17b }, { J2C, 0x18e } }, 288, count, { .fields = hbmCommands } },
};

// Where no known address bounds them, registers stand from 0x100 on, as the other blocks' do.
constexpr Reg ile[] = {
   { "TX_ILKN_0-1_FLUSHED_PACKETS_CNT", { { J2 | J2C, unstated( 0x100 ) } }, 32, drop },
   { "RX_PKT_COUNTER[0-1]", { { J2 | J2C, unstated( 0x102 ) } }, 64, count, { .mask = 0xffffffffffff } },
   { "RX_ERR_PKT_COUNTER[0-1]", { { J2 | J2C, unstated( 0x104 ) } }, 64, drop, { .mask = 0xffffffffffff } },
   { "RX_BYTES_COUNTER[0]", { { J2 | J2C, unstated( 0x106 ) } }, 96, count },
   { "RX_BYTES_COUNTER[1]", { { J2, unstated( 0x107 ) } }, 96, count },
   { "TX_PKT_COUNTER[0-1]", { { J2 | J2C, unstated( 0x108 ) } }, 64, count, { .mask = 0xffffffffffff } },
   { "TX_ERR_PKT_COUNTER[0-1]", { { J2 | J2C, unstated( 0x10a ) } }, 64, drop, { .mask = 0xffffffffffff } },
   { "TX_BYTES_COUNTER[0]", { { J2 | J2C, unstated( 0x10c ) } }, 96, count },
   { "TX_BYTES_COUNTER[1]", { { J2, unstated( 0x10d ) } }, 96, count },
   { "ILKN_RX_DEBUG_VALID_COUNTER", { { J2C, unstated( 0x10e ) } }, 32, count },
   { "ILKN_TX_DEBUG_VALID_COUNTER", { { J2C, unstated( 0x10f ) } }, 32, count },
   { "ILKN_TX_DEBUG_CREDIT_COUNTER", { { J2C, unstated( 0x110 ) } }, 32, count },
   { "ILKN_RX_RETRANS_FSM_ENTER_STATE_CNT[0-1]", { { J2C, unstated( 0x111 ) } }, 32, count },
   { "ILKN_RX_RETRANS_FSM_CLKS_IN_STATE_CNT[0-1]", { { J2C, unstated( 0x113 ) } }, 32, count },
   { "ILKN_RX_DEBUG_ALIGNMENT_LOST_COUNTER[0-1]", { { J2C, unstated( 0x115 ) } }, 32, count },
   { "ILKN_RX_DEBUG_ALIGNMENT_ACHIEVED_COUNTER[0-1]", { { J2C, unstated( 0x117 ) } }, 32, count },
   { "RX_ELK_BURSTS_CNT", { { J2, 0x1c8 }, { J2C, 0x1cb } }, 64, count, { .display = "Ile Rx Burst Cnt P" } },
   { "RX_ELK_ERR_BURSTS_CNT", { { J2, 0x1c9 }, { J2C, 0x1cc } }, 64, drop, { .display = "Ile Rx Burst Err Cnt P" } },
   { "RX_ELK_OCTETS_CNT", { { J2, 0x1ca }, { J2C, 0x1cd } }, 64, count, { .display = "Ile Rx Byte Cnt P" } },
   { "RX_ELK_BURST_DROP_CNT", { { J2, 0x1cb }, { J2C, 0x1ce } }, 64, drop, { .display = "Ile Rx Burst Drop Cnt P" } },
   { "TX_ELK_BURSTS_CNT", { { J2, 0x1cc }, { J2C, 0x1cf } }, 64, count, { .display = "Ile Tx Burst Cnt P" } },
   { "TX_ELK_OCTETS_CNT", { { J2, 0x1cd }, { J2C, 0x1d0 } }, 128, count, { .display = "Ile Tx Byte Cnt P" } },
   { "TX_ELK_ERR_BURSTS_CNT", { { J2, 0x1ce }, { J2C, 0x1d1 } }, 64, drop },
   { "RX_FEC_DECODER_CORRECTED_CODE_WORD_CNT[0-5]", { { J2, unstated( 0x1d2 ) } }, 32, count },
   { "RX_FEC_DECODER_UNCORRECTED_CODE_WORD_CNT[0-5]", { { J2, unstated( 0x1d8 ) } }, 32, drop },
   { "RX_FEC_DECODER_CORRECTED_BIT_CNT[0-5]", { { J2, unstated( 0x1de ) } }, 32, count },
};

constexpr Reg ilu[] = {
   { "PKT_DROP_COUNTER_RX_HRF[0-3]", { { J2C, unstated( 0x100 ) } }, 64, drop },
   { "NUM_DROPPED_BURSTS_COUNTER_RX_HRF[0-3]", { { J2C, unstated( 0x104 ) } }, 64, count },
   { "ILKN_TX_LLFC_STOP_TX_CNT[0-1]", { { J2C, unstated( 0x108 ) } }, 32, count },
   { "ILKN_TX_GEN_LLFC_CNT[0-1]", { { J2C, unstated( 0x10a ) } }, 32, count },
   { "ILKN_RX_LLFC_FROM_RX_CNT[0-1]", { { J2C, unstated( 0x10c ) } }, 32, count },
   { "ILU_RX_NUM_TOTAL_DROPPED_EOPS", { { J2C, unstated( 0x10e ) } }, 64, drop },
   { "RX_TOTAL_PKT_COUNTER", { { J2C, unstated( 0x110 ) } }, 64, count },
   { "RX_TOTAL_BYTE_COUNTER", { { J2C, unstated( 0x112 ) } }, 128, count },
   { "RX_TDM_PKT_COUNTER", { { J2C, unstated( 0x116 ) } }, 64, count },
   { "RX_TDM_BYTE_COUNTER", { { J2C, unstated( 0x118 ) } }, 128, count },
   { "TX_TOTAL_PKT_COUNTER", { { J2C, unstated( 0x11c ) } }, 64, count },
   { "TX_TOTAL_BYTE_COUNTER", { { J2C, unstated( 0x11e ) } }, 128, count },
   { "TX_ILKN_IBE_BYTE_COUNTER[0]", { { J2C, unstated( 0x122 ) } }, 128, count },
   { "TX_ILKN_IBE_PKT_COUNTER[0-1]", { { J2C, unstated( 0x123 ) } }, 64, count },
   { "TX_ILKN_IBE_TDM_BYTE_COUNTER[0]", { { J2C, unstated( 0x125 ) } }, 128, count },
   { "TX_ILKN_IBE_TDM_PKT_COUNTER[0-1]", { { J2C, unstated( 0x126 ) } }, 64, count },
   { "TX_ILKN_IBE_ERROR_PKT_COUNTER[0-1]", { { J2C, unstated( 0x128 ) } }, 64, count },
   { "TX_ILKN_IBE_BURST_COUNTER[0-1]", { { J2C, unstated( 0x12a ) } }, 64, count },
   { "INSTRUMENTATION_ECI_SIGNALS_COUNTER", { { J2C, unstated( 0x12c ) } }, 64, count },
   { "INSTRUMENTATION_INTERVALS_COUNTER_PORT[0-1]", { { J2C, unstated( 0x12e ) } }, 32, count, { .mask = 0x7ff } },
   { "PRD_PKT_DROP_CNT_HRF[0-1]", { { J2C, unstated( 0x130 ) } }, 64, drop },
   { "PRD_ERR_PKT_DROP_CNT_HRF[0-1]", { { J2C, unstated( 0x132 ) } }, 64, drop },
};

constexpr Reg ippb[] = {
   { "DBG_FLP_PACKETS_REJECTED_BY_EGW_CNT", { { J2 | J2C, unstated( 0x100 ) } }, 32, drop,
      { .display = "Ippb Packets Rejected By Egw" } },
   { "EGW_OPCODE_ERROR_DROP_COUNTER", { { J2 | J2C, unstated( 0x101 ) } }, 32, drop, { .mask = 0x1ffff } },
};

constexpr Reg ippd[] = {
   { "GOOD_REPLIES_COUNTER", { { J2 | J2C, unstated( 0x100 ) } }, 32, count, { .display = "Ippd Elk Good Replies" } },
   { "BAD_REPLIES_COUNTER", { { J2 | J2C, unstated( 0x101 ) } }, 32, drop, { .display = "Ippd Elk Bad Replies" } },
   { "LOOKUPS_COUNTER", { { J2 | J2C, unstated( 0x102 ) } }, 32, count, { .display = "Ippd Elk Lookups" } },
   { "NIF_PHYSICAL_ERR_COUNTER", { { J2 | J2C, unstated( 0x103 ) } }, 32, count,
      { .display = "Ippd Elk Physical Errors" } },
   { "CPU_RECORDS_COUNTER", { { J2 | J2C, unstated( 0x104 ) } }, 32, count, { .display = "Ippd Elk Cpu Req Cnt" } },
   { "CPU_LOOKUP_REPLY_COUNTER", { { J2 | J2C, unstated( 0x105 ) } }, 32, count,
      { .display = "Ippd Elk Cpu Lookup Reply Cnt" } },
   { "CPU_LOOKUP_REPLY_ERROR_COUNTER", { { J2 | J2C, unstated( 0x106 ) } }, 32, drop,
      { .display = "Ippd Elk Cpu Lookup Reply Error Cnt" } },
   { "CPU_LOOKUP_REPLY_OVF_COUNTER", { { J2 | J2C, unstated( 0x107 ) } }, 32, drop,
      { .display = "Ippd Elk Cpu Lookup Reply Ovf Cnt" } },
   { "CPU_INFO_REPLY_COUNTER", { { J2 | J2C, unstated( 0x108 ) } }, 32, count,
      { .display = "Ippd Elk Cpu Info Reply Cnt" } },
   { "CPU_INFO_REPLY_ERROR_COUNTER", { { J2 | J2C, unstated( 0x109 ) } }, 32, drop,
      { .display = "Ippd Elk Cpu Info Reply Error Cnt" } },
   { "CPU_INFO_REPLY_OVF_COUNTER", { { J2 | J2C, unstated( 0x10a ) } }, 32, drop,
      { .display = "Ippd Elk Cpu Info Reply Ovf Cnt" } },
};

constexpr Field deletedQueue[] = {
   { "DEL_QNUM", 0, 16 },
   { "DEL_QNUM_LAST_CRDT_WD_TIME", 17, 21 },
   { "DEL_QNUM_CURRENT_CRDT_WD_TIME", 22, 26 },
};

constexpr Reg ips[] = {
   { "INS_CRDT_LTNCY_CTR", { { J2C, 0x139 } }, 32, level, { .mask = 0xffff } },
   { "CRDT_LTNCY_CTR", { { J2C, unstated( 0x13a ) } }, 32, peak, { .mask = 0xffff } },
   { "MAX_ACTIVE_QUEUE_COUNT", { { J2, 0x248 }, { J2C, unstated( 0x13b ) } }, 32, peak, { .mask = 0x1ffff } },
   { "ACTIVE_QUEUE_COUNT", { { J2, unstated( 0x249 ) }, { J2C, unstated( 0x13c ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_SQM_ACTIVE_QUEUE_COUNT", { { J2C, unstated( 0x13d ) } }, 32, count, { .mask = 0x1ffff } },
   { "SQM_ACTIVE_QUEUE_COUNT", { { J2C, unstated( 0x13e ) } }, 32, count, { .mask = 0x1ffff } },
   { "MAX_SQM_ACTIVE_QUEUE_COUNT_A", { { J2, unstated( 0x24a ) }, { J2C, unstated( 0x13f ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "SQM_ACTIVE_QUEUE_COUNT_A", { { J2, unstated( 0x24b ) }, { J2C, unstated( 0x140 ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_SQM_ACTIVE_QUEUE_COUNT_B", { { J2, unstated( 0x24c ) }, { J2C, unstated( 0x141 ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "SQM_ACTIVE_QUEUE_COUNT_B", { { J2, unstated( 0x24d ) }, { J2C, unstated( 0x142 ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_SQM_ACTIVE_QUEUE_COUNT_C", { { J2, unstated( 0x24e ) }, { J2C, unstated( 0x143 ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "SQM_ACTIVE_QUEUE_COUNT_C", { { J2, unstated( 0x24f ) }, { J2C, unstated( 0x144 ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_SQM_ACTIVE_QUEUE_COUNT_D", { { J2, unstated( 0x250 ) }, { J2C, unstated( 0x145 ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "SQM_ACTIVE_QUEUE_COUNT_D", { { J2, unstated( 0x251 ) }, { J2C, unstated( 0x146 ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_DQM_ACTIVE_QUEUE_COUNT", { { J2C, unstated( 0x147 ) } }, 32, count, { .mask = 0x1ffff } },
   { "DQM_ACTIVE_QUEUE_COUNT", { { J2C, unstated( 0x148 ) } }, 32, count, { .mask = 0x1ffff } },
   { "MAX_DQM_ACTIVE_QUEUE_COUNT_A", { { J2, unstated( 0x252 ) }, { J2C, unstated( 0x149 ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "DQM_ACTIVE_QUEUE_COUNT_A", { { J2, unstated( 0x253 ) }, { J2C, unstated( 0x14a ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_DQM_ACTIVE_QUEUE_COUNT_B", { { J2, unstated( 0x254 ) }, { J2C, unstated( 0x14b ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "DQM_ACTIVE_QUEUE_COUNT_B", { { J2, unstated( 0x255 ) }, { J2C, unstated( 0x14c ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_DQM_ACTIVE_QUEUE_COUNT_C", { { J2, unstated( 0x256 ) }, { J2C, unstated( 0x14d ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "DQM_ACTIVE_QUEUE_COUNT_C", { { J2, unstated( 0x257 ) }, { J2C, unstated( 0x14e ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "MAX_DQM_ACTIVE_QUEUE_COUNT_D", { { J2, unstated( 0x258 ) }, { J2C, unstated( 0x14f ) } }, 32, peak,
      { .mask = 0x1ffff } },
   { "DQM_ACTIVE_QUEUE_COUNT_D", { { J2, unstated( 0x259 ) }, { J2C, unstated( 0x150 ) } }, 32, level,
      { .mask = 0x1ffff } },
   { "FMS_MAX_OCCUPANCY", { { J2, unstated( 0x25a ) }, { J2C, unstated( 0x151 ) } }, 32, peak, { .mask = 0xff } },
   { "FMS_DELAY_CTR", { { J2C, unstated( 0x152 ) } }, 32, peak, { .mask = 0xffff } },
   { "INS_FMS_DELAY_CTR", { { J2C, unstated( 0x153 ) } }, 32, level, { .mask = 0xffff } },
   { "FSM_SN_CNT", { { J2, unstated( 0x25b ) }, { J2C, unstated( 0x154 ) } }, 32, level, { .mask = 0xffffff } },
   { "OPDL_HP_CTR_STATUS", { { J2, unstated( 0x25c ) }, { J2C, unstated( 0x155 ) } }, 32, level, { .mask = 0x7f } },
   { "OPDL_HP_CTR_MAX_STATUS", { { J2, unstated( 0x25d ) }, { J2C, unstated( 0x156 ) } }, 32, peak,
      { .mask = 0x7f } },
   { "OPDL_LP_CTR_STATUS", { { J2, unstated( 0x25e ) }, { J2C, unstated( 0x157 ) } }, 32, level, { .mask = 0x7f } },
   { "OPDL_LP_CTR_MAX_STATUS", { { J2, unstated( 0x25f ) }, { J2C, unstated( 0x158 ) } }, 32, peak,
      { .mask = 0x7f } },
   { "CRBAL_OVERFLOW_QNUM", { { J2C, unstated( 0x159 ) } }, 32, level, { .mask = 0x1ffff } },
   { "ACTIVE_PUSH_QUEUE_QNUM", { { J2C, unstated( 0x15a ) } }, 32, level, { .mask = 0x1ffff } },
   { "DEL_QNUM", { { J2C, unstated( 0x15b ) } }, 32, level, { .fields = deletedQueue } },
   { "FMC_GFMC_CRDT_CTR", { { J2, unstated( 0x260 ) }, { J2C, unstated( 0x15c ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "FMC_BFMC_2_CRDT_CTR", { { J2, unstated( 0x262 ) }, { J2C, unstated( 0x15e ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "FMC_BFMC_1_CRDT_CTR", { { J2, unstated( 0x264 ) }, { J2C, unstated( 0x160 ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "FMC_BFMC_0_CRDT_CTR", { { J2, unstated( 0x266 ) }, { J2C, unstated( 0x162 ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "FMC_GFMC_RTRN_CRDT_CTR", { { J2, unstated( 0x268 ) }, { J2C, unstated( 0x164 ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "FMC_BFMC_RTRN_CRDT_CTR", { { J2, unstated( 0x26a ) }, { J2C, unstated( 0x166 ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "CRDT_FLOW_ID_ERR_CTR", { { J2, unstated( 0x26c ) }, { J2C, unstated( 0x168 ) } }, 64, count,
      { .mask = 0x3ffffffff } },
   { "DELETED_CRDT_CTR", { { J2C, unstated( 0x16a ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "MAX_FSMRQ_REQ_QUEUES", { { J2, unstated( 0x26e ), 64, 0x3ffffffff }, { J2C, unstated( 0x16c ) } }, 32, peak,
      { .mask = 0x3ffff } },
   { "FSMRQ_REQ_QUEUES", { { J2, 0x2fa, 64, 0x3ffffffff }, { J2C, unstated( 0x16d ) } }, 32, level,
      { .mask = 0x3ffff } },
   { "LOST_CRDT_CTR", { { J2C, unstated( 0x16e ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "LOST_FMC_CRDT_CTR", { { J2C, unstated( 0x170 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "DISCARD_CRDT_CTR", { { J2C, unstated( 0x172 ) } }, 64, drop, { .mask = 0x3ffffffff } },
   { "RTRN_CRDT_CTR", { { J2C, unstated( 0x174 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "RJCT_CRDT_CTR", { { J2C, unstated( 0x176 ) } }, 64, drop, { .mask = 0x3ffffffff } },
   { "SQM_ENQ_EVNT_CTR", { { J2C, unstated( 0x178 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "SQM_DEQ_EVNT_CTR", { { J2C, unstated( 0x17a ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "SQM_DEQ_TO_DRAM_EVNT_CTR", { { J2C, unstated( 0x17c ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "DQM_ENQ_EVNT_CTR", { { J2C, unstated( 0x17e ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "DQM_DEQ_EVNT_CTR", { { J2C, unstated( 0x180 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "GLBL_QM_EVNT_CTR", { { J2C, unstated( 0x182 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "FCR_CRDT_EVNT_CTR", { { J2C, unstated( 0x184 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "LCL_CRDT_EVNT_CTR", { { J2C, unstated( 0x186 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "GLBL_CRDT_EVNT_CTR", { { J2C, unstated( 0x188 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "CRDT_WD_EVNT_CTR", { { J2C, unstated( 0x18a ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "FSM_EVNT_CTR", { { J2C, unstated( 0x18c ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "FSMRQ_FLOW_STATUS_CTR", { { J2C, unstated( 0x18e ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "GLBL_FLOW_STATUS_CTR", { { J2C, unstated( 0x190 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "GLBL_TX_FLOW_STATUS_CTR", { { J2C, unstated( 0x192 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "OPDL_RJCT_CTR", { { J2C, unstated( 0x194 ) } }, 64, drop, { .mask = 0x3ffffffff } },
   { "SQM_DEQ_CMD_CTR", { { J2C, unstated( 0x196 ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "SQM_DEQ_CMD_BYTES_CTR", { { J2C, unstated( 0x198 ) } }, 64, count, { .mask = 0xffffffffffff } },
   { "SQM_DEQ_TO_DRAM_CMD_CTR", { { J2C, unstated( 0x19a ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "SQM_DEQ_TO_DRAM_CMD_BYTES_CTR", { { J2C, unstated( 0x19c ) } }, 64, count, { .mask = 0xffffffffffff } },
   { "DQM_DEQ_CMD_CTR", { { J2C, unstated( 0x19e ) } }, 64, count, { .mask = 0x3ffffffff } },
   { "DQM_DEQ_CMD_BYTES_CTR", { { J2C, unstated( 0x1a0 ) } }, 64, count, { .mask = 0xffffffffffff } },
   { "FSMRQ_DELAY_CTR", { { J2C, unstated( 0x1a2 ) } }, 32, count, { .mask = 0xfffff } },
   { "FSMRQ_MAX_DELAY_CTR", { { J2C, 0x226 } }, 32, count, { .mask = 0xfffff } },
};

constexpr Field pdqDebug[] = { { "CGM_RXI_PACKET_COUNT", 52, 67 } };
constexpr Field pdqDebugJ2c[] = { { "CGM_RXI_PACKET_COUNT", 68, 99 } };
constexpr Field sramDebug[] = { { "SPB_PACKET_COUNT", 77, 92 }, { "DDP_TX_BUFFER_COUNTER", 141, 156 } };
constexpr Field sramDebugJ2c[] = { { "SPB_PACKET_COUNT", 93, 124 }, { "DDP_TX_BUFFER_COUNTER", 205, 236 } };
constexpr Field iteDebug[] = { { "PACKET_DISCARD", 48, 63, "ItePacketDiscard" } };
constexpr Field iteDebugJ2c[] = { { "PACKET_DISCARD", 80, 111, "ItePacketDiscard" } };

constexpr Reg ipt[] = {
   { "GCI_CNT", { { J2 | J2C, unstated( 0x100 ) } }, 32, count, { .display = "Ipt Gci Cnt" } },
   { "PDQ_DEBUG", { { J2, unstated( 0x101 ) } }, 192, count, { .display = "PDQ Debug", .fields = pdqDebug } },
   { "PDQ_DEBUG", { { J2C, unstated( 0x102 ) } }, 288, count, { .display = "PDQ Debug", .fields = pdqDebugJ2c } },
   { "SRAM_RRF_GLB_DEBUG", { { J2, unstated( 0x107 ) } }, 160, count, { .fields = sramDebug } },
   { "SRAM_RRF_GLB_DEBUG", { { J2C, unstated( 0x10d ) } }, 256, count, { .fields = sramDebugJ2c } },
   { "ITE_DEBUG", { { J2, unstated( 0x10c ) } }, 192, count, { .fields = iteDebug } },
   { "ITE_DEBUG", { { J2C, unstated( 0x115 ) } }, 256, count, { .fields = iteDebugJ2c } },
};

constexpr Reg iqm[] = {
   { "QM_RPRT_TXI_NRDY_CTR", { { J2, 0x20b }, { J2C, 0x10b } }, 32, count },
   { "TO_DRAM_CMD_TXI_NRDY_CTR", { { J2, 0x20c }, { J2C, 0x10c } }, 32, count },
   { "TO_FABRIC_CMD_TXI_NRDY_CTR", { { J2, 0x20d }, { J2C, 0x10d } }, 32, count },
};

constexpr Field tdmPackets[] = {
   { "TDM_PACKET_COUNTER", 0, 63 },
   { "TDM_DROPPED_PACKET_COUNTER", 64, 95 },
   { "ERR_TDM_PACKET_COUNTER", 96, 127 },
   { "FDT_TDM_PACKET_COUNTER", 128, 191 },
};
constexpr Field fdtInterface[] = { { "FDT_CREDITS", 0, 63 }, { "FDT_TXI_NOT_READY_CLOCKS_COUNTER", 64, 127 } };
constexpr Field ihpInterface[] = {
   { "IHP_IRDY_CLKS", 0, 63 },
   { "IHP_NOT_READY_CLOCKS_COUNTER", 64, 127 },
   { "IHP_SENT_DATA_COUNTER", 128, 191 },
};

constexpr Reg ire[] = {
   { "NIF_PACKET_COUNTER", { { J2, 0x13a } }, 64, count },
   { "NIF_PACKET_COUNTER", { { J2C, 0x195 } }, 64, count, { .display = "Ire Rx Packets Cnt" } },
   { "RCYH_PACKET_COUNTER", { { J2, 0x13b }, { J2C, 0x197 } }, 64, count },
   { "RCYL_PACKET_COUNTER", { { J2, 0x13c }, { J2C, 0x199 } }, 64, count },
   { "SAT_PACKET_COUNTER", { { J2, 0x13d }, { J2C, 0x19b } }, 64, count, { .display = "Ire Rx Packet Cnt" } },
   { "SAT_TDM_PACKET_COUNTER", { { J2, 0x13e }, { J2C, 0x19d } }, 64, count, { .display = "Ire Tdm Rx Packet Cnt" } },
   { "CPU_PACKET_COUNTER", { { J2, 0x13f } }, 64, count },
   { "CPU_PACKET_COUNTER", { { J2C, 0x19f } }, 64, count, { .display = "Ire Cpu Rx Packets Cnt" } },
   { "OLP_PACKET_COUNTER", { { J2, 0x140 } }, 64, count },
   { "OLP_PACKET_COUNTER", { { J2C, 0x1a1 } }, 64, count, { .display = "Ire Olp Rx Packets Cnt" } },
   { "EVENTOR_PACKET_COUNTER", { { J2, 0x141 }, { J2C, 0x1a3 } }, 64, count },
   { "OAMP_PACKET_COUNTER", { { J2, 0x142 } }, 64, count },
   { "OAMP_PACKET_COUNTER", { { J2C, 0x1a5 } }, 64, count, { .display = "Ire Oamp Rx Packets Cnt" } },
   { "REGISTER_INTERFACE_PACKET_COUNTER", { { J2, 0x143 } }, 64, count },
   { "REGISTER_INTERFACE_PACKET_COUNTER", { { J2C, 0x1a7 } }, 64, count,
      { .display = "Ire Reg Intf Rx Packets Cnt" } },
   { "BAD_REASSEMBLY_CONTEXT_PACKET_COUNTER", { { J2, 0x144 }, { J2C, 0x1a9 } }, 64, drop,
      { .display = "Ire Reassembly Context Packets Cnt" } },
   { "TDM_PACKET_COUNTER", { { J2, 0x145 }, { J2C, 0x1ab } }, 192, count, { .fields = tdmPackets } },
   { "NIF_CREDITS_COUNTER", { { J2, 0x146 } }, 64, count, { .display = "Ire Credit Cnt Core" } },
   { "NIF_CREDITS_COUNTER", { { J2C, 0x1b1 } }, 64, count },
   { "RCYH_CREDITS_COUNTER", { { J2, 0x147 }, { J2C, 0x1b3 } }, 64, count },
   { "RCYL_CREDITS_COUNTER", { { J2, 0x148 }, { J2C, 0x1b5 } }, 64, count },
   { "SAT_CREDITS_COUNTER", { { J2, 0x149 }, { J2C, 0x1b7 } }, 64, count },
   { "CPU_CREDITS_COUNTER", { { J2, 0x14a }, { J2C, 0x1b9 } }, 64, count },
   { "OLP_CREDITS_COUNTER", { { J2, 0x14b }, { J2C, 0x1bb } }, 64, count },
   { "EVENTOR_CREDITS_COUNTER", { { J2, 0x14c }, { J2C, 0x1bd } }, 64, count },
   { "OAMP_CREDITS_COUNTER", { { J2, 0x14d }, { J2C, 0x1bf } }, 64, count },
   { "FDT_INTERFACE_COUNTER", { { J2, 0x14e } }, 128, count,
      { .display = "Ire Counter of the Fdt Interface", .fields = fdtInterface } },
   { "FDT_INTERFACE_COUNTER", { { J2C, 0x1c1 } }, 128, count, { .fields = fdtInterface } },
   { "IHP_INTERFACE_COUNTER", { { J2, 0x14f }, { J2C, 0x1c5 } }, 192, count, { .fields = ihpInterface } },
   { "IHB_INTERFACE_COUNTER", { { J2, 0x150 } }, 32, count, { .display = "Ire Transaction Cnt" } },
   { "IHB_INTERFACE_COUNTER", { { J2C, 0x1cb } }, 64, count },
};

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

} // namespace

constexpr std::span<Block const> jericho2HbcToIre = blocks;

} // namespace KoraCounters::RegisterLines
