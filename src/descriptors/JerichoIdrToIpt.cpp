#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoExactMatch.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Field reassembly[] = { { "REASSEMBLY_ERRORS", 14, 30 } };

constexpr Reg idr[] = {
   { "REASSEMBLY_ERRORS", { { J | JP, 0x145 } }, 64, drop, { .fields = reassembly } },
   { "DISCARDED_PACKETS_CNT[0-3]", { { J | JP, 0x30a } }, 64, drop,
      { .display = "Idr Discarded Packets Cnt[#]", .step = 2 } },
   { "OCB_INTERFACE_COUNTER", "OcbBubbleRequest", { { J | JP, 0x32e } }, 64, count,
      { .display = "Performance Counter of the Ocb Interface", .mask = 0xffffffff } },
   { "IQM_INTERFACE_COUNTER[0-1]", "IreIqmNotReadyCycleCntCore#", { { J | JP, 0x336 } }, 32, count,
      { .display = "Idr-Iqm Not Ready Cycle Cnt Core#" } },
};

constexpr Reg iep[] = {
   { "MCDA_OOP_FIFO_CNT", { { QAX, 0x11f } }, 32, count },
   { "MCDB_OOP_FIFO_CNT", { { QAX, 0x120 } }, 32, count },
};

constexpr Field txFifo[] = { { "TxFifoStatusWatermark", 12, 20, "Ihb Elk Tx Fifo Watermark" } };
constexpr Field rxFifo[] = { { "RxFifoStatusWatermark", 12, 20, "Ihb Elk Rx Fifo Watermark" } };

constexpr Reg ihb[] = {
   { "GOOD_REPLIES_COUNTER", "IhbElkGoodReplies", { { J | JP | QAX, 0x223 } }, 32, count },
   { unstated( "BAD_REPLIES_COUNTER" ), "IhbElkBadReplies", { { J | JP | QAX, 0x224 } }, 32, count },
   { unstated( "LOOKUPS_COUNTER" ), "IhbElkLookups", { { J | JP | QAX, 0x225 } }, 32, count },
   { unstated( "NIF_PHYSICAL_ERR_COUNTER" ), "IhbElkPhyscalErrors", { { J | JP | QAX, 0x226 } }, 32, drop,
      { .display = "Ihb Elk Physical Errors" } },
   { unstated( "LEARNS_COUNTER" ), "IhbElkLearnCnt", { { J | JP | QAX, 0x227 } }, 32, count },
   { "TRANSMIT_FIFO_STATUS", "IhbElkTxFifoWatermark", { { J | JP | QAX, 0x230 } }, 45, peak,
      { .display = "Ihb Elk Tx Fifo Status", .fields = txFifo } },
   { "RECEIVE_FIFO_STATUS", "IhbElkRxFifoWatermark", { { J | JP | QAX, 0x232 } }, 57, peak,
      { .display = "Ihb Elk Rx Fifo Status", .fields = rxFifo } },
   { unstated( "CPU_RECORDS_COUNTER" ), "IhbElkCpuReqCnt", { { J | JP | QAX, 0x273 } }, 32, count },
   { unstated( "CPU_LOOKUP_REPLY_COUNTER" ), "IhbElkCpuLookupReplyCnt", { { J | JP | QAX, 0x274 } }, 32, count },
   { unstated( "CPU_LOOKUP_REPLY_ERROR_COUNTER" ), "IhbElkCpuLookupReplyErrorCnt", { { J | JP | QAX, 0x275 } }, 32,
      drop },
   { unstated( "CPU_LOOKUP_REPLY_OVF_COUNTER" ), "IhbElkCpuLookupReplyOvfCnt", { { J | JP | QAX, 0x276 } }, 32,
      count },
   { unstated( "CPU_INFO_REPLY_COUNTER" ), "IhbElkCpuInfoReplyCnt", { { J | JP | QAX, 0x277 } }, 32, count },
   { unstated( "CPU_INFO_REPLY_ERROR_COUNTER" ), "IhbElkCpuInfoReplyErrorCnt", { { J | JP | QAX, 0x278 } }, 32,
      drop },
   { unstated( "CPU_INFO_REPLY_OVF_COUNTER" ), "IhbElkCpuInfoReplyOvfCnt", { { J | JP | QAX, 0x279 } }, 32, count },
};

constexpr auto isem( char const * table ) {
   return exactMatch( {
      .table = table,
      .first = 0x310,
      .entriesBits = 17,
      .master = { J | JP, 0x2e0 },
      .slave = { J | JP, 0x2e4 },
      .areNamesKnown = false,
   } );
}

constexpr auto isema = isem( "IsemA" );
constexpr auto isemb = isem( "IsemB" );

constexpr Reg ihp[] = {
   { "RCVD_PACKET_COUNTER", "IhpPacketsReceivedFromIre", { { J | JP | QAX, 0x14c } }, 32, count },
   { "DBG_FLP_PACKETS_REJECTED_BY_EGW_CNT", "IhpPacketsRejectedByEgw", { { J, 0x2f8 }, { JP | QAX, 0x2fb } }, 32,
      drop },
   { "DBG_FLP_FIFO", "IhpFlpFifoWatermark", { { J, 0x2f9 }, { JP, 0x2fc }, { QAX, 0x2fc, 27, 0x1ff } }, 30, peak,
      { .mask = 0x3ff } },
};

constexpr auto interlaken( char const * ports, char const * firstTxBytes ) {
   return std::to_array<Reg>( {
      { "RX_PKT_COUNTER[0-1]", "InterlakenRxPktCnt#", { { J | JP, 0x215 }, { QAX, 0x212 } }, 48, count,
         { .elements = ports } },
      { "RX_ERR_PKT_COUNTER[0-1]", "InterlakenRxErrPktCnt#", { { J | JP, 0x217 }, { QAX, 0x214 } }, 48, drop,
         { .elements = ports } },
      { "RX_BYTES_COUNTER[0-1]", "InterlakenRxBytesCnt#", { { J | JP, 0x219 }, { QAX, 0x216 } }, 68, count,
         { .elements = ports } },
      { "TX_PKT_COUNTER[0-1]", "InterlakenTxPktCnt#", { { J | JP, 0x21b }, { QAX, 0x218 } }, 48, count,
         { .elements = ports } },
      { "TX_ERR_PKT_COUNTER[0-1]", "InterlakenTxErrPktCnt#", { { J | JP, 0x21d }, { QAX, 0x21a } }, 48, drop,
         { .elements = ports } },
      { "TX_BYTES_COUNTER[0]", firstTxBytes, { { J | JP, 0x21f }, { QAX, 0x21c } }, 68, count },
   } );
}

constexpr auto ports0And1 = interlaken( "P0 P1", "InterlakenTxBytesCntP0" );
constexpr auto ports2And3 = interlaken( "P2 P3", "InterlakenTxBytesCntP2" );
constexpr auto ports4And5 = interlaken( "P4 P5", "InterlakenTxBytesCntP4" );

// The last registers' names don't always fit the port; readers know the counters by them.
constexpr Reg port1TxBytes[] = {
   { "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP1", { { J | JP, 0x220 }, { QAX, 0x21d } }, 68, count },
};
constexpr Reg port3TxBytes[] = {
   { "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP2[1]", { { JP, 0x220 }, { QAX, 0x21d } }, 68, count },
};
constexpr Reg port5TxBytes[] = {
   { "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP2", { { JP, 0x220 } }, 68, count },
   { "ILKN_INVERT_POLARITY_SIGNALS[0]", "InterlakenTxBytesCntP3", { { JP, 0x221 } }, 6, count },
};
constexpr Reg port5Polarity[] = {
   { "ILKN_INVERT_POLARITY_SIGNALS[1]", "InterlakenTxBytesCntP5", { { J | JP, 0x222 } }, 6, count },
};

constexpr Reg ips[] = {
   { "MAX_ACTIVE_QUEUE_COUNT", "MaxActiveQueueCnt", { { J | JP, 0x131 }, { QAX, 0x134, 16 } }, 18, peak },
   { unstated( "ACTIVE_QUEUE_COUNT" ), "ActiveQueueCnt", { { J | JP, 0x132 }, { QAX, 0x135, 16 } }, 18, level },
   { unstated( "MAX_DQCQ_QUEUE_COUNT" ), "MaxDqcqQueueCnt", { { J | JP, 0x133 } }, 13, peak },
   { unstated( "DQCQ_QUEUE_COUNT" ), "DqcqQueueCnt", { { J | JP, 0x134 } }, 13, level },
   { unstated( "MAX_FSMRQ_QUEUE_COUNT" ), "MaxFsmrqQueueCnt", { { J | JP, 0x13e }, { QAX, 0x149, 16 } }, 18, peak },
   { unstated( "FSMRQ_QUEUE_COUNT" ), "FsmrqQueueCnt", { { J | JP, 0x13f }, { QAX, 0x14a, 16 } }, 18, level },
   { unstated( "FCR_CREDIT_COUNTER" ), "FcrCreditCnt", { { J | JP, 0x143 }, { QAX, 0x14e } }, 32, count },
   { unstated( "GLOBAL_CREDIT_COUNTER" ), "GlobalCreditCnt", { { J | JP, 0x144 }, { QAX, 0x14f } }, 32, count },
   { unstated( "GLOBAL_FLOW_STATUS_COUNTER" ), "GlobalFlowStatusCnt", { { J | JP, 0x145 }, { QAX, 0x150 } }, 32,
      count },
   { unstated( "FSMRQ_FLOW_STATUS_COUNTER" ), "FsmrqFlowStatusCnt", { { J | JP, 0x146 }, { QAX, 0x151 } }, 32,
      count },
   { unstated( "GLOBAL_IQM_REPORT_COUNTER" ), "GlobalIqmReportCnt", { { J | JP, 0x147 } }, 32, count },
   { unstated( "DELETED_CREDIT_COUNTER" ), "DeletedCreditCnt", { { J | JP, 0x14a }, { QAX, 0x157 } }, 32, drop },
   { unstated( "LOST_CREDIT_COUNTER" ), "LostCreditCnt", { { J | JP, 0x14b }, { QAX, 0x158 } }, 32, count },
   { unstated( "RETURNED_CREDIT_COUNTER" ), "ReturnedCreditCnt", { { J | JP, 0x14c }, { QAX, 0x15b } }, 32, count },
   { unstated( "ONE_PACKET_DEQUEUE_REJECT_COUNTER" ), "OnePacketDequeueRejectCnt",
      { { J | JP, 0x14d }, { QAX, 0x15c } }, 32, drop },
   { unstated( "REJECT_EIR_CREDIT_COUNTER" ), "RejectEirCreditCnt", { { J | JP, 0x14e }, { QAX, 0x15d } }, 32, drop },
   { "FMC_CREDIT_CNT_0", "Fmc0CreditCnt", { { J | JP, 0x14f }, { QAX, 0x15e } }, 32, count },
   { "FMC_CREDIT_COUNTER_1", "Fmc1CreditCnt", { { J | JP, 0x150 }, { QAX, 0x15f } }, 32, count },
   { "FMC_CREDIT_CNT_2", "Fmc2CreditCnt", { { J | JP, 0x151 }, { QAX, 0x160 } }, 32, count },
   { "FMC_CREDIT_CNT_3", "Fmc3CreditCnt", { { J | JP, 0x152 }, { QAX, 0x161 } }, 32, count },
   { unstated( "FMC_RETURN_CREDIT_BFMC" ), "FmcReturnCreditBfmc", { { J | JP, 0x153 }, { QAX, 0x162 } }, 32, count },
   { unstated( "FMC_RETURN_CREDIT_GFMC" ), "FmcReturnCreditGfmc", { { J | JP, 0x154 }, { QAX, 0x163 } }, 32, count },
   { unstated( "MAX_FSMRQ_DELAY_COUNTER" ), "FsmrqDelayMax", { { J | JP, 0x157 }, { QAX, 0x166 } }, 16, peak },
   { unstated( "DEQ_CMD_BYTE_COUNTER" ), "DeqCmd64BytesCnt", { { J | JP, 0x181 } }, 32, count,
      { .display = "Deq Cmd 64Bytes Cnt" } },
   { unstated( "DEQ_CMD_COUNTER" ), "DeqCmdCnt", { { J | JP, 0x182 } }, 32, count },
   { unstated( "IQM_NRDY_CNT" ), "IpsIqmNrdyCnt", { { J | JP, 0x183 } }, 32, count,
      { .display = "Ips-Iqm Nrdy Cnt" } },
   { unstated( "FMS_MAX_OCCUPANCY" ), "FmsMaxOcc", { { J | JP, 0x1a5 }, { QAX, 0x1c0 } }, 8, peak },
   { unstated( "FMS_MAX_DELAY" ), "FmsMaxDelay", { { J | JP, 0x1a6 }, { QAX, 0x1c1 } }, 16, peak },
   { unstated( "FMS_FLOW_STATUS_COUNTER" ), "FmsFlowStatusCnt", { { J | JP, 0x1a9 }, { QAX, 0x1c4 } }, 32, count },
   { "CREDIT_FABRIC_LATENCY_COUNTER", "CreditFabricLatencyMax", { { J | JP, 0x1b2 }, { QAX, 0x112 } }, 16, peak },
   { unstated( "MAX_SDQCQ_QUEUE_COUNT" ), "MaxSdqcqQueueCount", { { QAX, 0x136 } }, 13, peak,
      { .display = "Max SDqcq Queue Count" } },
   { unstated( "MAX_SDQCQ_DRAM_QUEUE_COUNT" ), "MaxSdqcqDramQueueCount", { { QAX, 0x137 } }, 13, peak,
      { .display = "Max SDqcq Dram Queue Count" } },
   { unstated( "MAX_DDQCQ_QUEUE_COUNT" ), "MaxDdqcqQueueCount", { { QAX, 0x138 } }, 13, peak,
      { .display = "Max DDqcq Queue Count" } },
   { unstated( "SDQCQ_QUEUE_COUNT" ), "SdqcqQueueCount", { { QAX, 0x139 } }, 13, level,
      { .display = "SDqcq Queue Count" } },
   { unstated( "SDQCQ_DRAM_QUEUE_COUNT" ), "SdqcqDramQueueCount", { { QAX, 0x13a } }, 13, level,
      { .display = "SDqcq Dram Queue Count" } },
   { unstated( "DDQCQ_QUEUE_COUNT" ), "DdqcqQueueCount", { { QAX, 0x13b } }, 13, level,
      { .display = "DDqcq Queue Count" } },
   { "FSMRQ_DELAY_COUNTER", "FsmrqDelayCounter", { { QAX, 0x140 } }, 16, peak },
   { unstated( "MAX_CR_BAL" ), "MaxCrBal", { { QAX, 0x148 } }, 18, peak },
   { unstated( "GLOBAL_SQM_REPORT_COUNTER" ), "GlobalSqmReportCounter", { { QAX, 0x152 } }, 32, count },
   { unstated( "GLOBAL_DQM_REPORT_COUNTER" ), "GlobalDqmReportCounter", { { QAX, 0x153 } }, 32, count },
   { unstated( "CREDIT_DISCARD_COUNTER" ), "CreditDiscardCounter", { { QAX, 0x159 } }, 32, count },
   { "MIN_CR_BAL", "MinCrBal", { { QAX, 0x165 } }, 18, low },
   { unstated( "SQM_NRDY_CNT" ), "SqmNrdyCnt", { { QAX, 0x1a3 } }, 32, count },
   { unstated( "DQM_NRDY_CNT" ), "DqmNrdyCnt", { { QAX, 0x1a4 } }, 32, count },
   { unstated( "MAX_TOTAL_SRAM_TO_DRAM_LATENCY_COUNT" ), "MaxTotalSramToDramLatencyCount", { { QAX, 0x20d } }, 32,
      peak },
   { unstated( "TOTAL_SRAM_TO_DRAM_LATENCY_COUNT" ), "TotalSramToDramLatencyCount", { { QAX, 0x20e } }, 32, level },
};

constexpr Reg ipst[] = {
   { "CREDIT_ARBITER_IPS_0_CNT", { { J | JP, 0x109 } }, 32, count },
   { "FSM_GEN_CONFIG_2", "CreditArbiterIps1Cnt", { { J | JP, 0x110 } }, 24, count },
   { "FSM_IPS_0-1_CNT", { { J | JP, 0x115 } }, 32, count },
   { "FSM_GEN_CNT", { { J | JP, 0x117 } }, 32, count },
   { "FCT_NRDY_CNT", { { J | JP, 0x118 } }, 32, count },
};

constexpr Reg ipt[] = {
   { "CRC_ERROR_COUNTER", "CrcErrCnt", { { J | JP, 0x1dd } }, 32, drop, { .display = "Ipt Crc Error Cnt" } },
   { unstated( "CRC_ERR_DEL_BUFF_CNT" ), "IptCrcErrDelBuffCnt", { { J | JP, 0x1fc } }, 32, drop },
   { unstated( "CPU_DEL_BUFF_CNT" ), "IptCpuDelBuffCnt", { { J | JP, 0x1fd } }, 32, count },
   { unstated( "CPU_REL_BUFF_CNT" ), "IptCpuRelBuffCnt", { { J | JP, 0x1fe } }, 32, count },
   { unstated( "CRC_ERR_BUFF_FIFO_FULL_CNT" ), "IptCrcErrBuffFifoFullCnt", { { J | JP, 0x1ff } }, 32, drop },
   { unstated( "DELETED_CNM_PKTS_CNT" ), "IptDeletedCnmPktsCnt", { { J | JP, 0x200 } }, 32, drop },
   { unstated( "DELETED_BIG_LATENCY_PKT_CNT" ), "IptDeletedBigLatencyPktCnt", { { J | JP, 0x201 } }, 32, drop },
   { unstated( "FLIPPED_LAT_PKT_CNT" ), "IptFlippedLatPktCnt", { { J | JP, 0x202 } }, 32, count,
      { .display = "Ipt Flipped Latency Pkt Cnt" } },
   { unstated( "BIG_LAT_PKT_CNT" ), "IptBigLatPktCnt", { { J | JP, 0x203 } }, 32, count,
      { .display = "Ipt Big Latency Pkt Cnt" } },
   { unstated( "CFG_EVENT_CNT" ), "CfgEventCnt", { { J | JP, 0x2a4 } }, 32, count, { .display = "Cfg Event" } },
   { unstated( "GCI_CNT" ), "IptGciCnt", { { J | JP, 0x2a5 } }, 32, count },
   { "ENQ_0-1_PKT_CNT", "IptIqm#EnqCnt", { { J | JP, 0x2a6 } }, 32, count },
   { "EGQ_0-1_PKT_CNT", "IptEgq#PktCnt", { { J | JP, 0x2a8 } }, 32, count },
   { "FDT_0-1_PKT_CNT", "IptFdt#PktCnt", { { J | JP, 0x2aa } }, 32, count },
   { "CFG_BYTE_CNT", "CfgByteCnt", { { J | JP, 0x2ac } }, 47, count, { .display = "Cfg Byte" } },
};

constexpr Block blocks[] = {
   { "idr0", J | JP, idr },
   { "iep0", QAX, iep },
   { "ihb0", J | JP | QAX, ihb },
   { "ihb0", J | JP, isema, "Ihb0Isema", "IHB_ISEM_" },
   { "ihb1", J | JP, ihb },
   { "ihb1", J | JP, isemb, "Ihb1Isemb", "IHB_ISEM_" },
   { "ihp0", J | JP | QAX, ihp },
   { "ihp1", J | JP, ihp },
   { "ilkn_pmh0", J | JP, ports0And1 },
   { "ilkn_pmh0", J | JP, port1TxBytes },
   { "ilkn_pmh0", QAX, ports0And1, "Ilkn_Pmh0" },
   { "ilkn_pmh0", QAX, port1TxBytes, "Ilkn_Pmh0" },
   { "ilkn_pml0", J | JP, ports2And3 },
   { "ilkn_pml0", QAX, ports2And3, "Ilkn_Pml0" },
   { "ilkn_pml0", JP | QAX, port3TxBytes, "Ilkn_Pml0" },
   { "ilkn_pml1", J | JP, ports4And5 },
   { "ilkn_pml1", JP, port5TxBytes, "Ilkn_Pml1" },
   { "ilkn_pml1", J | JP, port5Polarity },
   { "imp0", QAX, iep },
   { "ips0", J | JP | QAX, ips },
   { "ips1", J | JP, ips },
   { "ipst0", J | JP, ipst },
   { "ipt0", J | JP, ipt },
};

} // namespace

constexpr std::span<Block const> jerichoIdrToIpt = blocks;

} // namespace KoraCounters::RegisterLines
