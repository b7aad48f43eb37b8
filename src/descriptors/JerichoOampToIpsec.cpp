#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoExactMatch.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr auto remoteMep = exactMatch( { .table = "RemoteMepExactMatch", .first = 0x20e, .entriesBits = 16 } );

constexpr Reg oamp[] = {
   { "RMAPEM_LOOKUP_ARBITER_LOOKUP_COUNTER", "RmepemLookupArbiterCnt", { { J | JP | QAX, 0x220 } }, 32, count,
      { .display = "RemoteMepExactMatch Lookup Arbiter Cnt" } },
   { "DROPPED_EVENTS_COUNT", "OamDroppedEventCnt", { { J | JP, 0x529 }, { QAX, 0x578 } }, 8, drop },
};

constexpr Reg ocb[] = {
   { "OCB_WR_CTR", "OcbWriteCnt", { { J | JP, 0x202 } }, 32, count },
   { "OCB_RD_CTR", "OcbReadCnt", { { J | JP, 0x203 } }, 32, count },
   { "OCB_CRC_ERR", "OcbCrcCnt", { { J | JP, 0x204 } }, 32, count },
   { "OCB_BANK_CRC_ERR[0-15]", "OcbCrcCntBank#", { { J | JP, 0x205 } }, 32, count,
      { .display = "Ocb Crc Cnt Bank[#]" } },
   { "OCB_WR_CTR_BANK[0-15]", "OcbWriteCntBank#", { { J | JP, 0x215 } }, 32, count,
      { .display = "Ocb Write Cnt Bank[#]" } },
   { "OCB_RD_CTR_BANK[0-15]", "OcbReadCntBank#", { { J | JP, 0x225 } }, 32, count,
      { .display = "Ocb Read Cnt Bank[#]" } },
   { "RD_ADDR_FIFO_ALMOST_FULL_BANK[0-15]", "OcbIptCyclesBlockedBank#", { { J | JP, 0x235 } }, 32, count,
      { .display = "Ocb Ipt Cycles Blocked Bank[#]" } },
   { "BANK_ORDER_FIFO_STATUS", "OcbBankOrderFifoWatermark", { { J | JP, 0x245 } }, 9, peak },
   { "READ_ADDR_FIFO_STATUS_BANK[0-15]", "OcbReadAddressFifoWatermarkBank#", { { J | JP, 0x246 } }, 5, peak,
      { .display = "Ocb Read Address Fifo Watermark Bank[#]" } },
   { "READ_DATA_FIFO_STATUS_BANK[0-15]", "OcbReadDataFifoWatermarkBank#", { { J | JP, 0x256 } }, 3, peak,
      { .display = "Ocb Read Data Fifo Watermark Bank[#]" } },
};

constexpr Reg olp[] = {
   { "INCOMING_EVENT_COUNTER", "OlpIncomingEventCnt", { { J | JP | QAX, 0x125 } }, 16, count },
   { "LPBK_EVENT_COUNTER", "OlpLoopbackEventCnt", { { J | JP | QAX, 0x126 } }, 16, count },
   { "FIFO_0-1_EVENT_COUNTER", "OlpFifo#EventCnt", { { J | JP | QAX, 0x127 } }, 16, count },
   { "FIFO_DMA_EVENT_COUNTER", "OlpFifoDmaEventCnt", { { J | JP | QAX, 0x129 } }, 16, count },
   { "OUTGOING_PACKET_COUNTER", "OlpOutgoingPktCnt", { { J | JP | QAX, 0x12a } }, 16, count },
   { "IP_TRANSACTION_COUNTER", "OlpIpTransactionCnt", { { J | JP | QAX, 0x12b } }, 16, count },
   { "EP_TRANSACTION_COUNTER", "OlpEpTrasactionCnt", { { J | JP | QAX, 0x12c } }, 16, count },
   { "INCOMING_VALID_PACKET_COUNTER", "OlpIncomingValidPktCnt", { { J | JP | QAX, 0x12d } }, 16, count },
   { "INCOMING_BAD_PACKET_COUNTER", "OlpIncomingErrorPktCnt", { { J | JP | QAX, 0x12e } }, 32, drop,
      { .mask = 0xffff } },
   { "INCOMING_VALID_DSP_COMMANDS_COUNTER", "OlpIncomingValidDspCommandCnt", { { J | JP | QAX, 0x12f } }, 16, count },
   { "OUTGOING_REQUEST_COUNTER", "OlpOutgoingRequestCnt", { { J | JP | QAX, 0x130 } }, 16, count },
};

constexpr auto oema = exactMatch( {
   .table = "OemA",
   .first = 0x40e,
   .entriesBits = 16,
   .entriesBitsQumranAx = 15,
   .master = { J | JP | QAX, 0x440 },
   .slave = { J | JP | QAX, 0x443 },
} );
constexpr auto oemb = exactMatch( {
   .table = "OemB",
   .first = 0x48e,
   .entriesBits = 15,
   .entriesBitsQumranAx = 14,
   .master = { J | JP | QAX, 0x4f0 },
   .slave = { J | JP | QAX, 0x4f3 },
} );

constexpr auto lem = exactMatch( {
   .table = "Lem",
   .first = 0x2b4,
   .entriesBits = 21,
   .entriesBitsQumranAx = 19,
} );

constexpr Reg lemLearning[] = {
   { "MASTER_LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER", "LemLookupArbiterSourceMasterCnt", { { J | JP, 0x202 } }, 32,
      count },
   { "MASTER_LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER", "LemLookupArbiterDestinationMasterCnt",
      { { J | JP, 0x203 } }, 32, count },
   { "MASTER_LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LemLookupArbiterLearnMasterCnt", { { J | JP, 0x204 } }, 32,
      count },
   { "SLAVE_LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER", "LemLookupArbiterSourceSlaveCnt", { { J | JP, 0x205 } }, 32,
      count },
   { "SLAVE_LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER", "LemLookupArbiterDestinationSlaveCnt", { { J | JP, 0x206 } },
      32, count },
   { "SLAVE_LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LemLookupArbiterLearnSlaveCnt", { { J | JP, 0x207 } }, 32, count },
   { "MASTER_LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "LemMasterLearnLookupIngressCnt", { { J | JP, 0x210 } }, 32,
      count },
   { "SLAVE_LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "LemSlaveLearnLookupIngressCnt", { { J | JP, 0x211 } }, 32, count },
   { "MASTER_LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "LemMasterLearnLookupEgressCnt", { { J | JP, 0x212 } }, 32, count },
   { "SLAVE_LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "LemSlaveLearnLookupEgressCnt", { { J | JP, 0x213 } }, 32, count },
   { "MASTER_LEARN_NOT_NEEDED_DROP_COUNTER", "LemMasterLearnNotNeededDropCnt", { { J | JP, 0x215 } }, 32, drop },
   { "SLAVE_LEARN_NOT_NEEDED_DROP_COUNTER", "LemSlaveLearnNotNeededDropCnt", { { J | JP, 0x216 } }, 32, drop },
   { "MNGMNT_REQ_REQUEST_COUNTER", "LemMngmntRequestCnt", { { J | JP, 0x21e }, { QAX, 0x215 } }, 32, count },
   { "MNGMNT_REQ_REQUEST_FIFO_WATERMARK", "LemMngmntFifoWatermark", { { J | JP, 0x21f }, { QAX, 0x216 } }, 8, peak },
   { "MASTER_EVENT_FIFO_WATERMARK", "LemMasterEventFifoWatermark", { { J | JP, 0x250 } }, 8, peak },
   { "SLAVE_EVENT_FIFO_WATERMARK", "LemSlaveEventFifoWatermark", { { J | JP, 0x251 } }, 8, peak },
   { "MASTER_EVENT_FIFO_EVENT_COUNTER", "LemMasterEventCnt", { { J | JP, 0x252 } }, 32, count },
   { "SLAVE_EVENT_FIFO_EVENT_COUNTER", "LemSlaveEventCnt", { { J | JP, 0x253 } }, 32, count },
   { "REPLY_FIFO_HIGH_THRESHOLD", "LemReplyFifoWatermark", { { J | JP, 0x25a }, { QAX, 0x247 } }, 7, peak },
   { "REPLY_FIFO_WATERMARK", "LemCpuReplyFifoWatermark", { { J | JP, 0x25d }, { QAX, 0x24a } }, 8, peak },
   { "REPLY_FIFO_REPLY_COUNTER", "LemReplyFifoCnt", { { J | JP, 0x25e }, { QAX, 0x24b } }, 32, count },
   { "ERROR_LEARN_REQUEST_OVER_STATIC_COUNTER", "LemErrorLearnOverStaticCnt", { { J | JP, 0x25f }, { QAX, 0x24c } },
      8, drop },
   { "WARNING_LEARN_OVER_EXISTING_COUNTER", "LemWarningLearnOverExistingCnt", { { J | JP, 0x260 }, { QAX, 0x24d } },
      8, drop },
   { "ERROR_CHANGE_FAIL_NON_EXIST_COUNTER", "LemWarningChangeEntryNotFoundAllCnt",
      { { J | JP, 0x261 }, { QAX, 0x24e } }, 8, drop },
   { "ERROR_CHANGE_REQUEST_OVER_STATIC_COUNTER", "LemErrorChangeAppliesToDynamic",
      { { J | JP, 0x262 }, { QAX, 0x24f } }, 8, drop },
   { "WARNING_CHANGE_NON_EXIST_FROM_OTHER_COUNTER", "LemWarningChangeEntryNotFoundRemoteCnt",
      { { J | JP, 0x263 }, { QAX, 0x250 } }, 8, drop },
   { "WARNING_CHANGE_NON_EXIST_FROM_SELF_COUNTER", "LemWarningChangeEntryNotFoundLocalCnt",
      { { J | JP, 0x264 }, { QAX, 0x251 } }, 8, drop },
   { "AR_TO_JR_TRANSLATION_ERR_REQUEST_COUNTER", "LemAradToJerichoTranslationRequestErrorCnt",
      { { J | JP, 0x265 }, { QAX, 0x252 } }, 8, drop,
      { .display = "Lem Arad To jericho Translation Request Error Cnt" } },
   { "MASTER_JR_TO_AR_TRANSLATION_ERR_EVENT_COUNTER", "LemAradToJerichoTranslationMasterErrorCnt",
      { { J | JP, 0x266 } }, 8, drop, { .display = "Lem Arad To jericho Translation Master Error Cnt" } },
   { "SLAVE_JR_TO_AR_TRANSLATION_ERR_EVENT_COUNTER", "LemAradToJerichoTranslationSlaveErrorCnt",
      { { J | JP, 0x267 } }, 8, drop, { .display = "Lem Arad To jericho Translation Slave Error Cnt" } },
   { "MASTER_EVENT_FID_OR_LIF_EXCEED_LIMIT_CNTR_PTR", "LemEventFidOrLifExceedsLimitMaster", { { J | JP, 0x287 } }, 15,
      count },
   { "SLAVE_EVENT_FID_OR_LIF_EXCEED_LIMIT_CNTR_PTR", "LemEventFidOrLifExceedsLimitSlave", { { J | JP, 0x288 } }, 15,
      count },
   { "MASTER_EGRESS_OPPORTUNISTIC_FIFO_DROP_COUNTER", "LemEgressOpportunisticFifoDropMaster", { { J | JP, 0x28a } },
      8, drop },
   { "SLAVE_EGRESS_OPPORTUNISTIC_FIFO_DROP_COUNTER", "LemEgressOpportunisticFifoDropSlave", { { J | JP, 0x28b } }, 8,
      drop },
};

constexpr Field reassembly[] = { { "REASSEMBLY_ERRORS", 11, 27 } };

constexpr Reg spb[] = {
   { "REASSEMBLY_ERRORS", { { QAX, 0x115 } }, 64, drop, { .fields = reassembly } },
};

constexpr Reg sqm[] = {
   { "PKT_ENQ_CTR", { { QAX, 0x114 } }, 32, count },
   { "PKT_DEQ_CTR", { { QAX, 0x115 } }, 32, count },
   { "BUNDLE_DEQ_CTR", { { QAX, 0x116 } }, 32, count },
   { "PDM_WR_ACCESS_VALID_CTR", { { QAX, 0x117 } }, 32, count },
   { "PDM_RD_ACCESS_VALID_CTR", { { QAX, 0x118 } }, 32, count },
   { "PDM_RD_ACCESS_DROP_CTR", { { QAX, 0x119 } }, 16, count },
   { "FR_PDB_CTR", { { QAX, 0x11a } }, 15, count },
};

constexpr Reg tar[] = {
   { "UC_FWD_RX_REP_CTR", { { QAX, 0x10c } }, 32, count },
   { "UC_SNOOP_RX_REP_CTR", { { QAX, 0x10d } }, 32, count },
   { "UC_MIRROR_RX_REP_CTR", { { QAX, 0x10e } }, 32, count },
   { "MCH_FWD_RX_REP_CTR", "Mc-HighFwdRxRepCtr", { { QAX, 0x10f } }, 32, count,
      { .display = "Mc-high Fwd Rx Rep Ctr" } },
   { "MCH_SNOOP_RX_REP_CTR", "Mc-HighSnoopRxRepCtr", { { QAX, 0x110 } }, 32, count,
      { .display = "Mc-high Snoop Rx Rep Ctr" } },
   { "MCH_MIRROR_RX_REP_CTR", "Mc-HighMirrorRxRepCtr", { { QAX, 0x111 } }, 32, count,
      { .display = "Mc-high Mirror Rx Rep Ctr" } },
   { "MCL_FWD_RX_REP_CTR", "Mc-LowFwdRxRepCtr", { { QAX, 0x112 } }, 32, count,
      { .display = "Mc-low Fwd Rx Rep Ctr" } },
   { "MCL_SNOOP_RX_REP_CTR", "Mc-LowSnoopRxRepCtr", { { QAX, 0x113 } }, 32, count,
      { .display = "Mc-low Snoop Rx Rep Ctr" } },
   { "MCL_MIRROR_RX_REP_CTR", "Mc-LowMirrorRxRepCtr", { { QAX, 0x114 } }, 32, count,
      { .display = "Mc-low Mirror Rx Rep Ctr" } },
   { "EGRESS_MCDB_REQUESTS_CTR", { { QAX, 0x118 } }, 32, count },
   { "INGRESS_MCH_MCDB_REQUESTS_CTR", "IngressMc-HighMcdbRequestsCtr", { { QAX, 0x119 } }, 32, count,
      { .display = "Ingress Mc-high Mcdb Requests Ctr" } },
   { "INGRESS_MCL_MCDB_REQUESTS_CTR", "IngressMc-LowMcdbRequestsCtr", { { QAX, 0x11a } }, 32, count,
      { .display = "Ingress Mc-low Mcdb Requests Ctr" } },
   { "IRE_DEST_REQUESTS_CTR", { { QAX, 0x11b } }, 32, count },
   { "TAR_DEST_REQUESTS_CTR", { { QAX, 0x11c } }, 32, count },
};

constexpr Field toFdt[] = { { "PRG_0_PACKET_CNT", 0, 31, "Prg0PacketCnt" },
   { "PRG_1_PACKET_CNT", 96, 127, "Prg1PacketCnt" } };
constexpr Field toEgq[] = { { "LOC_SRAM_PACKET_CNT", 0, 31 }, { "LOC_DRAM_PACKET_CNT", 64, 95 } };

constexpr Reg txq[] = {
   { "FDT_COUNTER", "TxqFdtCounter", { { QAX, 0x115 } }, 384, count,
      { .display = "FDT Transactions Counts", .fields = toFdt } },
   { "EGQ_COUNTER", "TxqEgqCounter", { { QAX, 0x11a } }, 128, count,
      { .display = "Egq Transaction Counts", .fields = toEgq } },
};

constexpr Reg ipsec[] = {
   { "REASSEMBLY_ID_ERROR_CTX_0-7_CNT", { { QAX, 0x105 } }, 32, count,
      { .display = "IP security reassembly ID errors[#]" } },
   { "REASSEMBLY_FRG_ORDER_ERROR_CTX_0-7_CNT", { { QAX, 0x10d } }, 32, count,
      { .display = "IP security reassembly fragment order errors[#]" } },
   { "REASSEMBLY_INPUT_ORDER_ERROR_CNT", { { QAX, 0x115 } }, 32, count,
      { .display = "IP security reassembly input order errors" } },
   { "REASSEMBLY_SZ_ERROR_CTX_0-7_CNT", { { QAX, 0x116 } }, 32, count,
      { .display = "IP security reassembly size errors[#]" } },
   { "REASSEMBLY_IP_OPTIONS_CNT", { { QAX, 0x11e } }, 32, count, { .display = "IP security packets with options" } },
   { "IPSEC_AUTHENTICATION_ERROR", { { QAX, 0x11f } }, 32, count,
      { .display = "IP security authentication errors" } },
   { "BFD_AUTHENTICATION_ERROR", { { QAX, 0x120 } }, 32, count,
      { .display = "IP security BFD authentication errors" } },
   { "SEQUENCE_ERROR_CNT", { { QAX, 0x121 } }, 32, count, { .display = "IP security sequence errors" } },
   { "REASSEMBLY_CTX_FIFO_MEM_ERR_CNT", { { QAX, 0x122 } }, 32, count,
      { .display = "IP security reassembly context FIFO memory errors" } },
   { "REASSEMBLY_BYPASS_FIFO_MEM_ERR_CNT", { { QAX, 0x123 } }, 32, count,
      { .display = "IP security reassembly bypass FIFO memory errors" } },
   { "FRG_TOO_MANY_FRAGMENTS_ERR_CNT", { { QAX, 0x124 } }, 32, count,
      { .display = "IP security too many fragments errors" } },
   { "SEQUENCE_NUMBER_WRAP_CNT", { { QAX, 0x125 } }, 32, count, { .display = "IP security sequence number wraps" } },
   { "REASSEMBLY_MIDDLE_FRG_CTX_0-7_CNT", { { QAX, 0x126 } }, 32, count,
      { .display = "IP security reassembly middle fragments[#]" } },
   { "POST_SIZE_ERROR_CNT", { { QAX, 0x12e } }, 32, count, { .display = "IP security post size errors" } },
   { "REASSEMBLY_CTX_0-7_CNT", { { QAX, 0x136 } }, 32, count, { .display = "IP security reassembled packets[#]" } },
   { "IPSEC_INPUT_COUNTER", { { QAX, 0x13e } }, 32, count, { .display = "IP security input packets" } },
   { "IPSEC_OUTPUT_COUNTER", { { QAX, 0x13f } }, 32, count, { .display = "IP security output packets" } },
   { "PRGE_PACKET_INPUT_CNT", { { QAX, 0x151 } }, 32, count,
      { .display = "IP security packets that entered the PRGE" } },
   { "SPU_CTRL_PACKET_INPUT_CNT", { { QAX, 0x152 } }, 32, count,
      { .display = "IP security pkts that entered the SPU control blk" } },
   { "POST_PROCESSING_PACKET_INPUT_CNT", { { QAX, 0x153 } }, 32, count,
      { .display = "IP security pkts that entered the post proc block" } },
   { "FRAGMENTATION_PACKET_INPUT_CNT", { { QAX, 0x154 } }, 32, count,
      { .display = "IP security packets that entered fragment block" } },
};

constexpr Block blocks[] = {
   { "oamp0", J | JP | QAX, remoteMep, "@$Rmepem", "OAMP_REMOTE_MEP_EXACT_MATCH_" },
   { "oamp0", J | JP | QAX, oamp },
   { "ocb0", J | JP, ocb },
   { "olp0", J | JP | QAX, olp },
   { "ppdb_a0", J | JP | QAX, oema, "@$Oema", "PPDB_A_OEMA_" },
   { "ppdb_a0", J | JP | QAX, oemb, "@$Oemb", "PPDB_A_OEMB_" },
   { "ppdb_b0", J | JP, lemLearning, "@$", "PPDB_B_LARGE_EM_" },
   { "ppdb_b0", QAX, lemLearning, "Ppdb_B0", "PPDB_B_LARGE_EM_" },
   { "ppdb_b0", J | JP | QAX, lem, "@$Lem", "PPDB_B_LARGE_EM_" },
   { "spb0", QAX, spb },
   { "sqm0", QAX, sqm },
   { "tar0", QAX, tar },
   { "txq0", QAX, txq },
   { "ipsec0", QAX, ipsec, "" },
};

} // namespace

constexpr std::span<Block const> jerichoOampToIpsec = blocks;

} // namespace KoraCounters::RegisterLines
