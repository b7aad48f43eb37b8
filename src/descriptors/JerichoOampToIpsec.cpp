/*
 * Constant tables of the counters in the blocks from oamp to ipsec, some for all revisions and
 * others for QAX only. Exact-match tables get their common registers from exactMatch, and their
 * other counters stand in arrays beside it. The block lines then put both under the same table
 * name, so these arrays have to be listed with matching texts. Registers that hold more than one
 * value are taken apart by Field arrays, which are defined before the rows that use them.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoExactMatch.h"

namespace KoraCounters::RegisterLines {

namespace JerichoOampToIpsec {

// Covers 0x20e to 0x215, with the entries at 0x214 in 16 bits on all revisions.
constexpr auto remoteMep = exactMatch( 0x20e, 16, 16 );

// The lookup counter belongs to the table above, but its block line adds no table name. The row
// therefore spells it out in both of its reported names.
constexpr Reg oamp[] = {
   { { { J | JP | QAX, 0x220 } }, 32, count, "RMAPEM_LOOKUP_ARBITER_LOOKUP_COUNTER", "RmepemLookupArbiterCnt",
      { .display = "RemoteMepExactMatch Lookup Arbiter Cnt" } },
   { { { J | JP, 0x529 }, { QAX, 0x578 } }, 8, drop, "DROPPED_EVENTS_COUNT", "OamDroppedEventCnt" },
};

// Each range of 16 banks fills the addresses up to the next row: 0x205 to 0x214, then 0x215 to
// 0x224, and so on. The FIFO watermarks are narrow, with 5 bits for read addresses, at most 31,
// and 3 bits for read data, at most 7.
constexpr Reg ocb[] = {
   { { { J | JP, 0x202 } }, 32, count, "OCB_WR_CTR", "OcbWriteCnt" },
   { { { J | JP, 0x203 } }, 32, count, "OCB_RD_CTR", "OcbReadCnt" },
   { { { J | JP, 0x204 } }, 32, count, "OCB_CRC_ERR", "OcbCrcCnt" },
   { { { J | JP, 0x205 } }, 32, count, "OCB_BANK_CRC_ERR[0-15]", "OcbCrcCntBank#",
      { .display = "Ocb Crc Cnt Bank[#]" } },
   { { { J | JP, 0x215 } }, 32, count, "OCB_WR_CTR_BANK[0-15]", "OcbWriteCntBank#",
      { .display = "Ocb Write Cnt Bank[#]" } },
   { { { J | JP, 0x225 } }, 32, count, "OCB_RD_CTR_BANK[0-15]", "OcbReadCntBank#",
      { .display = "Ocb Read Cnt Bank[#]" } },
   { { { J | JP, 0x235 } }, 32, count, "RD_ADDR_FIFO_ALMOST_FULL_BANK[0-15]", "OcbIptCyclesBlockedBank#",
      { .display = "Ocb Ipt Cycles Blocked Bank[#]" } },
   { { { J | JP, 0x245 } }, 9, peak, "BANK_ORDER_FIFO_STATUS", "OcbBankOrderFifoWatermark" },
   { { { J | JP, 0x246 } }, 5, peak, "READ_ADDR_FIFO_STATUS_BANK[0-15]", "OcbReadAddressFifoWatermarkBank#",
      { .display = "Ocb Read Address Fifo Watermark Bank[#]" } },
   { { { J | JP, 0x256 } }, 3, peak, "READ_DATA_FIFO_STATUS_BANK[0-15]", "OcbReadDataFifoWatermarkBank#",
      { .display = "Ocb Read Data Fifo Watermark Bank[#]" } },
};

// INCOMING_BAD_PACKET_COUNTER is a 32-bit register, and its mask brings the counter down to the 16
// bits the others have. FIFO_0-1_EVENT_COUNTER takes 0x127 and 0x128, so the DMA counter follows
// at 0x129.
constexpr Reg olp[] = {
   { { { J | JP | QAX, 0x125 } }, 16, count, "INCOMING_EVENT_COUNTER", "OlpIncomingEventCnt" },
   { { { J | JP | QAX, 0x126 } }, 16, count, "LPBK_EVENT_COUNTER", "OlpLoopbackEventCnt" },
   { { { J | JP | QAX, 0x127 } }, 16, count, "FIFO_0-1_EVENT_COUNTER", "OlpFifo#EventCnt" },
   { { { J | JP | QAX, 0x129 } }, 16, count, "FIFO_DMA_EVENT_COUNTER", "OlpFifoDmaEventCnt" },
   { { { J | JP | QAX, 0x12a } }, 16, count, "OUTGOING_PACKET_COUNTER", "OlpOutgoingPktCnt" },
   { { { J | JP | QAX, 0x12b } }, 16, count, "IP_TRANSACTION_COUNTER", "OlpIpTransactionCnt" },
   { { { J | JP | QAX, 0x12c } }, 16, count, "EP_TRANSACTION_COUNTER", "OlpEpTrasactionCnt" },
   { { { J | JP | QAX, 0x12d } }, 16, count, "INCOMING_VALID_PACKET_COUNTER", "OlpIncomingValidPktCnt" },
   { { { J | JP | QAX, 0x12e } }, 32, drop, "INCOMING_BAD_PACKET_COUNTER", "OlpIncomingErrorPktCnt",
      { .mask = 0xffff } },
   { { { J | JP | QAX, 0x12f } }, 16, count, "INCOMING_VALID_DSP_COMMANDS_COUNTER", "OlpIncomingValidDspCommandCnt" },
   { { { J | JP | QAX, 0x130 } }, 16, count, "OUTGOING_REQUEST_COUNTER", "OlpOutgoingRequestCnt" },
};

// The entries register at 0x414 has 16 bits on J and JP but 15 on QAX. The widths differ, so
// exactMatch gives QAX an At of its own with the same address.
constexpr auto oema = exactMatch( 0x40e, 16, 15 );
// Starts 0x80 after the first table, and its entries at 0x494 have one bit less on each side, 15
// and 14.
constexpr auto oemb = exactMatch( 0x48e, 15, 14 );

// The two lookup counters are 3 addresses apart, at 0x440 and 0x443, so they can't be written as a
// range with the default step.
constexpr Reg oemaLookups[] = {
   { { { J | JP | QAX, 0x440 } }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER_MASTER", "LookupArbiterMasterCnt" },
   { { { J | JP | QAX, 0x443 } }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER_SLAVE", "LookupArbiterSlaveCnt" },
};
// These lie 0xb0 after the ones of the first table, although the tables themselves are 0x80 apart.
// The addresses therefore can't be derived from the start given to exactMatch.
constexpr Reg oembLookups[] = {
   { { { J | JP | QAX, 0x4f0 } }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER_MASTER", "LookupArbiterMasterCnt" },
   { { { J | JP | QAX, 0x4f3 } }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER_SLAVE", "LookupArbiterSlaveCnt" },
};

// The largest table here: 21 bits of entries on J and JP, up to 2097151, and 19 bits on QAX, up to
// 524287. Both are read at 0x2ba.
constexpr auto lem = exactMatch( 0x2b4, 21, 19 );

// Only some of these counters have a QAX address, and the distance isn't constant: the two MNGMNT
// registers are 9 lower there, the later ones 19 lower, as 0x25a and 0x247. The QAX numbers 0x215
// and 0x216 are the learn drop counters on J and JP, so an address must not be taken over from one
// revision to another. Some reported names differ in sense from the register's:
// REPLY_FIFO_HIGH_THRESHOLD is given as ReplyFifoWatermark, while REPLY_FIFO_WATERMARK is given as
// CpuReplyFifoWatermark. Go by the address when you match them.
constexpr Reg lemLearning[] = {
   { { { J | JP, 0x202 } }, 32, count, "MASTER_LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER",
      "LookupArbiterSourceMasterCnt" },
   { { { J | JP, 0x203 } }, 32, count, "MASTER_LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER",
      "LookupArbiterDestinationMasterCnt" },
   { { { J | JP, 0x204 } }, 32, count, "MASTER_LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LookupArbiterLearnMasterCnt" },
   { { { J | JP, 0x205 } }, 32, count, "SLAVE_LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER", "LookupArbiterSourceSlaveCnt" },
   { { { J | JP, 0x206 } }, 32, count, "SLAVE_LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER",
      "LookupArbiterDestinationSlaveCnt" },
   { { { J | JP, 0x207 } }, 32, count, "SLAVE_LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LookupArbiterLearnSlaveCnt" },
   { { { J | JP, 0x210 } }, 32, count, "MASTER_LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "MasterLearnLookupIngressCnt" },
   { { { J | JP, 0x211 } }, 32, count, "SLAVE_LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "SlaveLearnLookupIngressCnt" },
   { { { J | JP, 0x212 } }, 32, count, "MASTER_LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "MasterLearnLookupEgressCnt" },
   { { { J | JP, 0x213 } }, 32, count, "SLAVE_LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "SlaveLearnLookupEgressCnt" },
   { { { J | JP, 0x215 } }, 32, drop, "MASTER_LEARN_NOT_NEEDED_DROP_COUNTER", "MasterLearnNotNeededDropCnt" },
   { { { J | JP, 0x216 } }, 32, drop, "SLAVE_LEARN_NOT_NEEDED_DROP_COUNTER", "SlaveLearnNotNeededDropCnt" },
   { { { J | JP, 0x21e }, { QAX, 0x215 } }, 32, count, "MNGMNT_REQ_REQUEST_COUNTER", "MngmntRequestCnt" },
   { { { J | JP, 0x21f }, { QAX, 0x216 } }, 8, peak, "MNGMNT_REQ_REQUEST_FIFO_WATERMARK", "MngmntFifoWatermark" },
   { { { J | JP, 0x250 } }, 8, peak, "MASTER_EVENT_FIFO_WATERMARK", "MasterEventFifoWatermark" },
   { { { J | JP, 0x251 } }, 8, peak, "SLAVE_EVENT_FIFO_WATERMARK", "SlaveEventFifoWatermark" },
   { { { J | JP, 0x252 } }, 32, count, "MASTER_EVENT_FIFO_EVENT_COUNTER", "MasterEventCnt" },
   { { { J | JP, 0x253 } }, 32, count, "SLAVE_EVENT_FIFO_EVENT_COUNTER", "SlaveEventCnt" },
   { { { J | JP, 0x25a }, { QAX, 0x247 } }, 7, peak, "REPLY_FIFO_HIGH_THRESHOLD", "ReplyFifoWatermark" },
   { { { J | JP, 0x25d }, { QAX, 0x24a } }, 8, peak, "REPLY_FIFO_WATERMARK", "CpuReplyFifoWatermark" },
   { { { J | JP, 0x25e }, { QAX, 0x24b } }, 32, count, "REPLY_FIFO_REPLY_COUNTER", "ReplyFifoCnt" },
   { { { J | JP, 0x25f }, { QAX, 0x24c } }, 8, drop, "ERROR_LEARN_REQUEST_OVER_STATIC_COUNTER",
      "ErrorLearnOverStaticCnt" },
   { { { J | JP, 0x260 }, { QAX, 0x24d } }, 8, drop, "WARNING_LEARN_OVER_EXISTING_COUNTER",
      "WarningLearnOverExistingCnt" },
   { { { J | JP, 0x261 }, { QAX, 0x24e } }, 8, drop, "ERROR_CHANGE_FAIL_NON_EXIST_COUNTER",
      "WarningChangeEntryNotFoundAllCnt" },
   { { { J | JP, 0x262 }, { QAX, 0x24f } }, 8, drop, "ERROR_CHANGE_REQUEST_OVER_STATIC_COUNTER",
      "ErrorChangeAppliesToDynamic" },
   { { { J | JP, 0x263 }, { QAX, 0x250 } }, 8, drop, "WARNING_CHANGE_NON_EXIST_FROM_OTHER_COUNTER",
      "WarningChangeEntryNotFoundRemoteCnt" },
   { { { J | JP, 0x264 }, { QAX, 0x251 } }, 8, drop, "WARNING_CHANGE_NON_EXIST_FROM_SELF_COUNTER",
      "WarningChangeEntryNotFoundLocalCnt" },
   { { { J | JP, 0x265 }, { QAX, 0x252 } }, 8, drop, "AR_TO_JR_TRANSLATION_ERR_REQUEST_COUNTER",
      "AradToJerichoTranslationRequestErrorCnt", { .display = "Arad To jericho Translation Request Error Cnt" } },
   { { { J | JP, 0x266 } }, 8, drop, "MASTER_JR_TO_AR_TRANSLATION_ERR_EVENT_COUNTER",
      "AradToJerichoTranslationMasterErrorCnt", { .display = "Arad To jericho Translation Master Error Cnt" } },
   { { { J | JP, 0x267 } }, 8, drop, "SLAVE_JR_TO_AR_TRANSLATION_ERR_EVENT_COUNTER",
      "AradToJerichoTranslationSlaveErrorCnt", { .display = "Arad To jericho Translation Slave Error Cnt" } },
   { { { J | JP, 0x287 } }, 15, count, "MASTER_EVENT_FID_OR_LIF_EXCEED_LIMIT_CNTR_PTR",
      "EventFidOrLifExceedsLimitMaster" },
   { { { J | JP, 0x288 } }, 15, count, "SLAVE_EVENT_FID_OR_LIF_EXCEED_LIMIT_CNTR_PTR",
      "EventFidOrLifExceedsLimitSlave" },
   { { { J | JP, 0x28a } }, 8, drop, "MASTER_EGRESS_OPPORTUNISTIC_FIFO_DROP_COUNTER",
      "EgressOpportunisticFifoDropMaster" },
   { { { J | JP, 0x28b } }, 8, drop, "SLAVE_EGRESS_OPPORTUNISTIC_FIFO_DROP_COUNTER",
      "EgressOpportunisticFifoDropSlave" },
};

// Bits 11 to 27, 17 bits in all. The idr register of the same name has its count at 14 to 30, so
// the two Field arrays can't be swapped.
constexpr Field reassembly[] = { { "REASSEMBLY_ERRORS", 11, 27 } };

// The field is needed because the register has 64 bits and the count fills only 17 of them.
constexpr Reg spb[] = {
   { { { QAX, 0x115 } }, 64, drop, "REASSEMBLY_ERRORS", { .fields = reassembly } },
};

// Seven registers in a row from 0x114. The last two are narrower than the rest:
// PDM_RD_ACCESS_DROP_CTR has 16 bits and ends at 65535, FR_PDB_CTR has 15 and ends at 32767.
constexpr Reg sqm[] = {
   { { { QAX, 0x114 } }, 32, count, "PKT_ENQ_CTR" },
   { { { QAX, 0x115 } }, 32, count, "PKT_DEQ_CTR" },
   { { { QAX, 0x116 } }, 32, count, "BUNDLE_DEQ_CTR" },
   { { { QAX, 0x117 } }, 32, count, "PDM_WR_ACCESS_VALID_CTR" },
   { { { QAX, 0x118 } }, 32, count, "PDM_RD_ACCESS_VALID_CTR" },
   { { { QAX, 0x119 } }, 16, count, "PDM_RD_ACCESS_DROP_CTR" },
   { { { QAX, 0x11a } }, 15, count, "FR_PDB_CTR" },
};

// The first nine come in threes, forward, snoop and mirror, for UC, MCH and MCL in turn: 0x10c,
// 0x10f and 0x112 are the forward ones. The MCH and MCL rows state their names in full, as the
// register names alone don't contain the words high and low. After 0x114 the addresses jump to
// 0x118.
constexpr Reg tar[] = {
   { { { QAX, 0x10c } }, 32, count, "UC_FWD_RX_REP_CTR" },
   { { { QAX, 0x10d } }, 32, count, "UC_SNOOP_RX_REP_CTR" },
   { { { QAX, 0x10e } }, 32, count, "UC_MIRROR_RX_REP_CTR" },
   { { { QAX, 0x10f } }, 32, count, "MCH_FWD_RX_REP_CTR", "Mc-HighFwdRxRepCtr",
      { .display = "Mc-high Fwd Rx Rep Ctr" } },
   { { { QAX, 0x110 } }, 32, count, "MCH_SNOOP_RX_REP_CTR", "Mc-HighSnoopRxRepCtr",
      { .display = "Mc-high Snoop Rx Rep Ctr" } },
   { { { QAX, 0x111 } }, 32, count, "MCH_MIRROR_RX_REP_CTR", "Mc-HighMirrorRxRepCtr",
      { .display = "Mc-high Mirror Rx Rep Ctr" } },
   { { { QAX, 0x112 } }, 32, count, "MCL_FWD_RX_REP_CTR", "Mc-LowFwdRxRepCtr",
      { .display = "Mc-low Fwd Rx Rep Ctr" } },
   { { { QAX, 0x113 } }, 32, count, "MCL_SNOOP_RX_REP_CTR", "Mc-LowSnoopRxRepCtr",
      { .display = "Mc-low Snoop Rx Rep Ctr" } },
   { { { QAX, 0x114 } }, 32, count, "MCL_MIRROR_RX_REP_CTR", "Mc-LowMirrorRxRepCtr",
      { .display = "Mc-low Mirror Rx Rep Ctr" } },
   { { { QAX, 0x118 } }, 32, count, "EGRESS_MCDB_REQUESTS_CTR" },
   { { { QAX, 0x119 } }, 32, count, "INGRESS_MCH_MCDB_REQUESTS_CTR", "IngressMc-HighMcdbRequestsCtr",
      { .display = "Ingress Mc-high Mcdb Requests Ctr" } },
   { { { QAX, 0x11a } }, 32, count, "INGRESS_MCL_MCDB_REQUESTS_CTR", "IngressMc-LowMcdbRequestsCtr",
      { .display = "Ingress Mc-low Mcdb Requests Ctr" } },
   { { { QAX, 0x11b } }, 32, count, "IRE_DEST_REQUESTS_CTR" },
   { { { QAX, 0x11c } }, 32, count, "TAR_DEST_REQUESTS_CTR" },
};

// Two 32-bit counts out of one register, the second beginning 96 bits in. The bits between them
// are left out.
constexpr Field toFdt[] = { { "PRG_0_PACKET_CNT", 0, 31 }, { "PRG_1_PACKET_CNT", 96, 127 } };
// Here the second count begins 64 bits in, so the positions of toFdt don't fit this register.
constexpr Field toEgq[] = { { "LOC_SRAM_PACKET_CNT", 0, 31 }, { "LOC_DRAM_PACKET_CNT", 64, 95 } };

// These registers are 384 and 128 bits wide, far more than one integer holds. The Field arrays
// pick out the four 32-bit counts, and each must end within the width given in its row: bit 127 is
// the last one of EGQ_COUNTER.
constexpr Reg txq[] = {
   { { { QAX, 0x115 } }, 384, count, "FDT_COUNTER", "TxqFdtCounter",
      { .display = "FDT Transactions Counts", .fields = toFdt } },
   { { { QAX, 0x11a } }, 128, count, "EGQ_COUNTER", "TxqEgqCounter",
      { .display = "Egq Transaction Counts", .fields = toEgq } },
};

// The rows named CTX_0-7 stand for eight registers, one per context, with the index shown in place
// of # in the text: REASSEMBLY_ID_ERROR runs from 0x105 to 0x10c and the fragment order errors
// from 0x10d to 0x114. A single register after such a range must start at least 8 further on, as
// 0x11e does after 0x116. The error counters are of kind count here, not drop as in many other
// blocks.
constexpr Reg ipsec[] = {
   { { { QAX, 0x105 } }, 32, count, "REASSEMBLY_ID_ERROR_CTX_0-7_CNT",
      { .display = "IP security reassembly ID errors[#]" } },
   { { { QAX, 0x10d } }, 32, count, "REASSEMBLY_FRG_ORDER_ERROR_CTX_0-7_CNT",
      { .display = "IP security reassembly fragment order errors[#]" } },
   { { { QAX, 0x115 } }, 32, count, "REASSEMBLY_INPUT_ORDER_ERROR_CNT",
      { .display = "IP security reassembly input order errors" } },
   { { { QAX, 0x116 } }, 32, count, "REASSEMBLY_SZ_ERROR_CTX_0-7_CNT",
      { .display = "IP security reassembly size errors[#]" } },
   { { { QAX, 0x11e } }, 32, count, "REASSEMBLY_IP_OPTIONS_CNT", { .display = "IP security packets with options" } },
   { { { QAX, 0x11f } }, 32, count, "IPSEC_AUTHENTICATION_ERROR",
      { .display = "IP security authentication errors" } },
   { { { QAX, 0x120 } }, 32, count, "BFD_AUTHENTICATION_ERROR",
      { .display = "IP security BFD authentication errors" } },
   { { { QAX, 0x121 } }, 32, count, "SEQUENCE_ERROR_CNT", { .display = "IP security sequence errors" } },
   { { { QAX, 0x122 } }, 32, count, "REASSEMBLY_CTX_FIFO_MEM_ERR_CNT",
      { .display = "IP security reassembly context FIFO memory errors" } },
   { { { QAX, 0x123 } }, 32, count, "REASSEMBLY_BYPASS_FIFO_MEM_ERR_CNT",
      { .display = "IP security reassembly bypass FIFO memory errors" } },
   { { { QAX, 0x124 } }, 32, count, "FRG_TOO_MANY_FRAGMENTS_ERR_CNT",
      { .display = "IP security too many fragments errors" } },
   { { { QAX, 0x125 } }, 32, count, "SEQUENCE_NUMBER_WRAP_CNT", { .display = "IP security sequence number wraps" } },
   { { { QAX, 0x126 } }, 32, count, "REASSEMBLY_MIDDLE_FRG_CTX_0-7_CNT",
      { .display = "IP security reassembly middle fragments[#]" } },
   { { { QAX, 0x12e } }, 32, count, "POST_SIZE_ERROR_CNT", { .display = "IP security post size errors" } },
   { { { QAX, 0x136 } }, 32, count, "REASSEMBLY_CTX_0-7_CNT", { .display = "IP security reassembled packets[#]" } },
   { { { QAX, 0x13e } }, 32, count, "IPSEC_INPUT_COUNTER", { .display = "IP security input packets" } },
   { { { QAX, 0x13f } }, 32, count, "IPSEC_OUTPUT_COUNTER", { .display = "IP security output packets" } },
   { { { QAX, 0x151 } }, 32, count, "PRGE_PACKET_INPUT_CNT",
      { .display = "IP security packets that entered the PRGE" } },
   { { { QAX, 0x152 } }, 32, count, "SPU_CTRL_PACKET_INPUT_CNT",
      { .display = "IP security pkts that entered the SPU control blk" } },
   { { { QAX, 0x153 } }, 32, count, "POST_PROCESSING_PACKET_INPUT_CNT",
      { .display = "IP security pkts that entered the post proc block" } },
   { { { QAX, 0x154 } }, 32, count, "FRAGMENTATION_PACKET_INPUT_CNT",
      { .display = "IP security packets that entered fragment block" } },
};

// The three texts after the rows put the table's name into the names of its counters. Both arrays
// of a table need the same ones, as with oema and oemaLookups, or its counters would be split over
// two names. lemLearning is on two lines because QAX uses another first text, while lem has one
// line for all revisions. Register addresses repeat freely between lines: 0x115 occurs in spb0,
// sqm0, txq0 and ipsec0, each time as another counter.
constexpr Block blocks[] = {
   { "oamp0", J | JP | QAX, remoteMep, "@$Rmepem", "OAMP_REMOTE_MEP_EXACT_MATCH_", "RemoteMepExactMatch " },
   { "oamp0", J | JP | QAX, oamp },
   { "ocb0", J | JP, ocb },
   { "olp0", J | JP | QAX, olp },
   { "ppdb_a0", J | JP | QAX, oema, "@$Oema", "PPDB_A_OEMA_", "OemA " },
   { "ppdb_a0", J | JP | QAX, oemaLookups, "@$Oema", "PPDB_A_OEMA_", "OemA " },
   { "ppdb_a0", J | JP | QAX, oemb, "@$Oemb", "PPDB_A_OEMB_", "OemB " },
   { "ppdb_a0", J | JP | QAX, oembLookups, "@$Oemb", "PPDB_A_OEMB_", "OemB " },
   { "ppdb_b0", J | JP, lemLearning, "@$Lem", "PPDB_B_LARGE_EM_", "Lem " },
   { "ppdb_b0", QAX, lemLearning, "Ppdb_B0Lem", "PPDB_B_LARGE_EM_", "Lem " },
   { "ppdb_b0", J | JP | QAX, lem, "@$Lem", "PPDB_B_LARGE_EM_", "Lem " },
   { "spb0", QAX, spb },
   { "sqm0", QAX, sqm },
   { "tar0", QAX, tar },
   { "txq0", QAX, txq },
   { "ipsec0", QAX, ipsec, "" },
};

} // namespace JerichoOampToIpsec

// Built from the array at compile time, so it has to stay below blocks, whose length it takes.
constexpr std::span<Block const> jerichoOampToIpsec = JerichoOampToIpsec::blocks;

} // namespace KoraCounters::RegisterLines
