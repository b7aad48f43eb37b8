/*
 * Constant tables of the hardware counters in the blocks from idr to ipt, put together at compile
 * time. Each Reg row ties a register's address on the revisions that have it to a width, a kind of
 * value and the names it is reported under. The Block lines near the end join those arrays to
 * block names and revisions, and one array can serve several blocks. Rows that recur with small
 * differences come from exactMatch and interlaken. An address counts only within its block, so the
 * same number in two arrays means two registers.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoExactMatch.h"

namespace KoraCounters::RegisterLines {

namespace JerichoIdrToIpt {

// Both bit numbers are inclusive: 14 to 30 is 17 bits, so the counter can hold at most 131071. The
// rest of the 64-bit register isn't part of it.
constexpr Field reassembly[] = { { "REASSEMBLY_ERRORS", 14, 30 } };

// A range in a register's name stands for a run of registers, and # in the other names takes the
// index. DISCARDED_PACKETS_CNT[0-3] needs step 2, as each register takes two addresses: 0x30a,
// 0x30c, 0x30e and 0x310. IQM_INTERFACE_COUNTER[0-1] has no step and takes 0x336 and 0x337.
// OCB_INTERFACE_COUNTER is 64 bits wide, but its mask keeps just the low 32 for the counter.
constexpr Reg idr[] = {
   { { { J | JP, 0x145 } }, 64, drop, "REASSEMBLY_ERRORS", { .fields = reassembly } },
   { { { J | JP, 0x30a } }, 64, drop, "DISCARDED_PACKETS_CNT[0-3]",
      { .display = "Idr Discarded Packets Cnt[#]", .step = 2 } },
   { { { J | JP, 0x32e } }, 64, count, "OCB_INTERFACE_COUNTER", "OcbBubbleRequest",
      { .display = "Performance Counter of the Ocb Interface", .mask = 0xffffffff } },
   { { { J | JP, 0x336 } }, 32, count, "IQM_INTERFACE_COUNTER[0-1]", "IreIqmNotReadyCycleCntCore#",
      { .display = "Idr-Iqm Not Ready Cycle Cnt Core#" } },
};

// Two blocks use these rows, iep0 and imp0, so a change here shows in both.
constexpr Reg iep[] = {
   { { { QAX, 0x11f } }, 32, count, "MCDA_OOP_FIFO_CNT" },
   { { { QAX, 0x120 } }, 32, count, "MCDB_OOP_FIFO_CNT" },
};

// Bits 12 to 20 are 9 bits, so the watermark ends at 511. The register around it is 45 bits wide,
// and without the field the other bits would be read as part of the value.
constexpr Field txFifo[] = { { "TxFifoStatusWatermark", 12, 20, "Ihb Elk Tx Fifo Watermark" } };
// The same bit positions as in txFifo, but in a 57-bit register and with other names, hence an
// array of its own.
constexpr Field rxFifo[] = { { "RxFifoStatusWatermark", 12, 20, "Ihb Elk Rx Fifo Watermark" } };

// These addresses hold for J, JP and QAX alike, so one At per row is enough. The two FIFO status
// registers are of kind peak because the field taken from them is a watermark, not a running
// count.
constexpr Reg ihb[] = {
   { { { J | JP | QAX, 0x223 } }, 32, count, "GOOD_REPLIES_COUNTER", "IhbElkGoodReplies" },
   { { { J | JP | QAX, 0x224 } }, 32, count, unstated( "BAD_REPLIES_COUNTER" ), "IhbElkBadReplies" },
   { { { J | JP | QAX, 0x225 } }, 32, count, unstated( "LOOKUPS_COUNTER" ), "IhbElkLookups" },
   { { { J | JP | QAX, 0x226 } }, 32, drop, unstated( "NIF_PHYSICAL_ERR_COUNTER" ), "IhbElkPhyscalErrors",
      { .display = "Ihb Elk Physical Errors" } },
   { { { J | JP | QAX, 0x227 } }, 32, count, unstated( "LEARNS_COUNTER" ), "IhbElkLearnCnt" },
   { { { J | JP | QAX, 0x230 } }, 45, peak, "TRANSMIT_FIFO_STATUS", "IhbElkTxFifoWatermark",
      { .display = "Ihb Elk Tx Fifo Status", .fields = txFifo } },
   { { { J | JP | QAX, 0x232 } }, 57, peak, "RECEIVE_FIFO_STATUS", "IhbElkRxFifoWatermark",
      { .display = "Ihb Elk Rx Fifo Status", .fields = rxFifo } },
   { { { J | JP | QAX, 0x273 } }, 32, count, unstated( "CPU_RECORDS_COUNTER" ), "IhbElkCpuReqCnt" },
   { { { J | JP | QAX, 0x274 } }, 32, count, unstated( "CPU_LOOKUP_REPLY_COUNTER" ), "IhbElkCpuLookupReplyCnt" },
   { { { J | JP | QAX, 0x275 } }, 32, drop, unstated( "CPU_LOOKUP_REPLY_ERROR_COUNTER" ),
      "IhbElkCpuLookupReplyErrorCnt" },
   { { { J | JP | QAX, 0x276 } }, 32, count, unstated( "CPU_LOOKUP_REPLY_OVF_COUNTER" ),
      "IhbElkCpuLookupReplyOvfCnt" },
   { { { J | JP | QAX, 0x277 } }, 32, count, unstated( "CPU_INFO_REPLY_COUNTER" ), "IhbElkCpuInfoReplyCnt" },
   { { { J | JP | QAX, 0x278 } }, 32, drop, unstated( "CPU_INFO_REPLY_ERROR_COUNTER" ),
      "IhbElkCpuInfoReplyErrorCnt" },
   { { { J | JP | QAX, 0x279 } }, 32, count, unstated( "CPU_INFO_REPLY_OVF_COUNTER" ), "IhbElkCpuInfoReplyOvfCnt" },
};

// The eight registers are 0x310 to 0x317. The entries take 17 bits on QAX too, so exactMatch
// leaves its variable apart at 0 and a single address, 0x316, covers all revisions. The block
// lines list this table for J and JP.
constexpr auto isem = exactMatch( 0x310, 17, 17 );
// These two stand below the table's first register, at 0x2e0 and 0x2e4, outside the run that
// exactMatch lays out. They are therefore rows of their own, and the block lines must give them
// the same table names as isem.
constexpr Reg isemLookups[] = {
   { { { J | JP, 0x2e0 } }, 32, count, unstated( "LOOKUP_ARBITER_LOOKUP_COUNTER_MASTER" ), "LookupArbiterMasterCnt" },
   { { { J | JP, 0x2e4 } }, 32, count, unstated( "LOOKUP_ARBITER_LOOKUP_COUNTER_SLAVE" ), "LookupArbiterSlaveCnt" },
};

// The two DBG_FLP registers move between revisions: 0x2f8 and 0x2f9 on J, 0x2fb and 0x2fc on the
// others. For the FIFO, JP and QAX share the address 0x2fc but still need an At each, since QAX
// has 27 bits instead of 30 and the mask 0x1ff instead of 0x3ff. The watermark thus ends at 511 on
// QAX and at 1023 elsewhere.
constexpr Reg ihp[] = {
   { { { J | JP | QAX, 0x14c } }, 32, count, "RCVD_PACKET_COUNTER", "IhpPacketsReceivedFromIre" },
   { { { J, 0x2f8 }, { JP | QAX, 0x2fb } }, 32, drop, "DBG_FLP_PACKETS_REJECTED_BY_EGW_CNT",
      "IhpPacketsRejectedByEgw" },
   { { { J, 0x2f9 }, { JP, 0x2fc }, { QAX, 0x2fc, 27, 0x1ff } }, 30, peak, "DBG_FLP_FIFO", "IhpFlpFifoWatermark",
      { .mask = 0x3ff } },
};

// Builds the rows for a pair of ports. The list in ports replaces the register indexes in the
// names, so with "P2 P3" the register RX_PKT_COUNTER[0] becomes InterlakenRxPktCntP2. The sent
// bytes are the exception: only index 0 is here, under the full name in firstTxBytes, because
// index 1 isn't there on each revision or has an irregular name. The arrays for ports 1, 3 and 5
// add it.
constexpr auto interlaken( char const * ports, char const * firstTxBytes ) {
   // In each row the QAX address is 3 below that of J and JP, for example 0x212 against 0x215. The
   // byte counters are 68 bits wide, more than a 64-bit integer holds.
   return std::to_array<Reg>( {
      { { { J | JP, 0x215 }, { QAX, 0x212 } }, 48, count, "RX_PKT_COUNTER[0-1]", "InterlakenRxPktCnt#",
         { .elements = ports } },
      { { { J | JP, 0x217 }, { QAX, 0x214 } }, 48, drop, "RX_ERR_PKT_COUNTER[0-1]", "InterlakenRxErrPktCnt#",
         { .elements = ports } },
      { { { J | JP, 0x219 }, { QAX, 0x216 } }, 68, count, "RX_BYTES_COUNTER[0-1]", "InterlakenRxBytesCnt#",
         { .elements = ports } },
      { { { J | JP, 0x21b }, { QAX, 0x218 } }, 48, count, "TX_PKT_COUNTER[0-1]", "InterlakenTxPktCnt#",
         { .elements = ports } },
      { { { J | JP, 0x21d }, { QAX, 0x21a } }, 48, drop, "TX_ERR_PKT_COUNTER[0-1]", "InterlakenTxErrPktCnt#",
         { .elements = ports } },
      { { { J | JP, 0x21f }, { QAX, 0x21c } }, 68, count, "TX_BYTES_COUNTER[0]", firstTxBytes },
   } );
}

// Serves ilkn_pmh0 on all three revisions, through two block lines, as QAX is listed with a name
// text of its own.
constexpr auto ports0And1 = interlaken( "P0 P1", "InterlakenTxBytesCntP0" );
// The same registers as for ports 0 and 1, read in the block ilkn_pml0. Only the names tell the
// pairs apart.
constexpr auto ports2And3 = interlaken( "P2 P3", "InterlakenTxBytesCntP2" );
// Listed for J and JP only, since the blocks have no ilkn_pml1 line for QAX.
constexpr auto ports4And5 = interlaken( "P4 P5", "InterlakenTxBytesCntP4" );

// The last registers' names don't always fit the port; readers know the counters by them.
constexpr Reg port1TxBytes[] = {
   { { { J | JP, 0x220 }, { QAX, 0x21d } }, 68, count, "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP1" },
};
// J has no address here, and the block line leaves it out as well. The two must agree when a
// revision is added.
constexpr Reg port3TxBytes[] = {
   { { { JP, 0x220 }, { QAX, 0x21d } }, 68, count, "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP2[1]" },
};
// JP only. The second row is 6 bits wide and stands right after the first, at 0x221.
constexpr Reg port5TxBytes[] = {
   { { { JP, 0x220 } }, 68, count, "TX_BYTES_COUNTER[1]", "InterlakenTxBytesCntP2" },
   { { { JP, 0x221 } }, 6, count, "ILKN_INVERT_POLARITY_SIGNALS[0]", "InterlakenTxBytesCntP3" },
};
// Kept apart from port5TxBytes because J has this register too and its block line passes no name
// text, while the JP rows above go under "Ilkn_Pml1".
constexpr Reg port5Polarity[] = {
   { { { J | JP, 0x222 } }, 6, count, "ILKN_INVERT_POLARITY_SIGNALS[1]", "InterlakenTxBytesCntP5" },
};

// QAX addresses can't be worked out from those of J and JP, as the distance changes along the
// list: 0x131 becomes 0x134, 0x13e becomes 0x149, 0x14c becomes 0x15b, and 0x1b2 even falls to
// 0x112. The same number can also be another counter: 0x134 is DQCQ_QUEUE_COUNT on J and JP but
// MAX_ACTIVE_QUEUE_COUNT on QAX. Some queue counts are 18 bits wide and only 16 on QAX, which the
// third value of their At says. The kind follows the value: a present count is level, a highest
// one peak, and MIN_CR_BAL is low.
constexpr Reg ips[] = {
   { { { J | JP, 0x131 }, { QAX, 0x134, 16 } }, 18, peak, "MAX_ACTIVE_QUEUE_COUNT", "MaxActiveQueueCnt" },
   { { { J | JP, 0x132 }, { QAX, 0x135, 16 } }, 18, level, unstated( "ACTIVE_QUEUE_COUNT" ), "ActiveQueueCnt" },
   { { { J | JP, 0x133 } }, 13, peak, unstated( "MAX_DQCQ_QUEUE_COUNT" ), "MaxDqcqQueueCnt" },
   { { { J | JP, 0x134 } }, 13, level, unstated( "DQCQ_QUEUE_COUNT" ), "DqcqQueueCnt" },
   { { { J | JP, 0x13e }, { QAX, 0x149, 16 } }, 18, peak, unstated( "MAX_FSMRQ_QUEUE_COUNT" ), "MaxFsmrqQueueCnt" },
   { { { J | JP, 0x13f }, { QAX, 0x14a, 16 } }, 18, level, unstated( "FSMRQ_QUEUE_COUNT" ), "FsmrqQueueCnt" },
   { { { J | JP, 0x143 }, { QAX, 0x14e } }, 32, count, unstated( "FCR_CREDIT_COUNTER" ), "FcrCreditCnt" },
   { { { J | JP, 0x144 }, { QAX, 0x14f } }, 32, count, unstated( "GLOBAL_CREDIT_COUNTER" ), "GlobalCreditCnt" },
   { { { J | JP, 0x145 }, { QAX, 0x150 } }, 32, count, unstated( "GLOBAL_FLOW_STATUS_COUNTER" ),
      "GlobalFlowStatusCnt" },
   { { { J | JP, 0x146 }, { QAX, 0x151 } }, 32, count, unstated( "FSMRQ_FLOW_STATUS_COUNTER" ),
      "FsmrqFlowStatusCnt" },
   { { { J | JP, 0x147 } }, 32, count, unstated( "GLOBAL_IQM_REPORT_COUNTER" ), "GlobalIqmReportCnt" },
   { { { J | JP, 0x14a }, { QAX, 0x157 } }, 32, drop, unstated( "DELETED_CREDIT_COUNTER" ), "DeletedCreditCnt" },
   { { { J | JP, 0x14b }, { QAX, 0x158 } }, 32, count, unstated( "LOST_CREDIT_COUNTER" ), "LostCreditCnt" },
   { { { J | JP, 0x14c }, { QAX, 0x15b } }, 32, count, unstated( "RETURNED_CREDIT_COUNTER" ), "ReturnedCreditCnt" },
   { { { J | JP, 0x14d }, { QAX, 0x15c } }, 32, drop, unstated( "ONE_PACKET_DEQUEUE_REJECT_COUNTER" ),
      "OnePacketDequeueRejectCnt" },
   { { { J | JP, 0x14e }, { QAX, 0x15d } }, 32, drop, unstated( "REJECT_EIR_CREDIT_COUNTER" ), "RejectEirCreditCnt" },
   { { { J | JP, 0x14f }, { QAX, 0x15e } }, 32, count, "FMC_CREDIT_CNT_0", "Fmc0CreditCnt" },
   { { { J | JP, 0x150 }, { QAX, 0x15f } }, 32, count, "FMC_CREDIT_COUNTER_1", "Fmc1CreditCnt" },
   { { { J | JP, 0x151 }, { QAX, 0x160 } }, 32, count, "FMC_CREDIT_CNT_2", "Fmc2CreditCnt" },
   { { { J | JP, 0x152 }, { QAX, 0x161 } }, 32, count, "FMC_CREDIT_CNT_3", "Fmc3CreditCnt" },
   { { { J | JP, 0x153 }, { QAX, 0x162 } }, 32, count, unstated( "FMC_RETURN_CREDIT_BFMC" ), "FmcReturnCreditBfmc" },
   { { { J | JP, 0x154 }, { QAX, 0x163 } }, 32, count, unstated( "FMC_RETURN_CREDIT_GFMC" ), "FmcReturnCreditGfmc" },
   { { { J | JP, 0x157 }, { QAX, 0x166 } }, 16, peak, unstated( "MAX_FSMRQ_DELAY_COUNTER" ), "FsmrqDelayMax" },
   { { { J | JP, 0x181 } }, 32, count, unstated( "DEQ_CMD_BYTE_COUNTER" ), "DeqCmd64BytesCnt",
      { .display = "Deq Cmd 64Bytes Cnt" } },
   { { { J | JP, 0x182 } }, 32, count, unstated( "DEQ_CMD_COUNTER" ), "DeqCmdCnt" },
   { { { J | JP, 0x183 } }, 32, count, unstated( "IQM_NRDY_CNT" ), "IpsIqmNrdyCnt",
      { .display = "Ips-Iqm Nrdy Cnt" } },
   { { { J | JP, 0x1a5 }, { QAX, 0x1c0 } }, 8, peak, unstated( "FMS_MAX_OCCUPANCY" ), "FmsMaxOcc" },
   { { { J | JP, 0x1a6 }, { QAX, 0x1c1 } }, 16, peak, unstated( "FMS_MAX_DELAY" ), "FmsMaxDelay" },
   { { { J | JP, 0x1a9 }, { QAX, 0x1c4 } }, 32, count, unstated( "FMS_FLOW_STATUS_COUNTER" ), "FmsFlowStatusCnt" },
   { { { J | JP, 0x1b2 }, { QAX, 0x112 } }, 16, peak, "CREDIT_FABRIC_LATENCY_COUNTER", "CreditFabricLatencyMax" },
   { { { QAX, 0x136 } }, 13, peak, unstated( "MAX_SDQCQ_QUEUE_COUNT" ), "MaxSdqcqQueueCount",
      { .display = "Max SDqcq Queue Count" } },
   { { { QAX, 0x137 } }, 13, peak, unstated( "MAX_SDQCQ_DRAM_QUEUE_COUNT" ), "MaxSdqcqDramQueueCount",
      { .display = "Max SDqcq Dram Queue Count" } },
   { { { QAX, 0x138 } }, 13, peak, unstated( "MAX_DDQCQ_QUEUE_COUNT" ), "MaxDdqcqQueueCount",
      { .display = "Max DDqcq Queue Count" } },
   { { { QAX, 0x139 } }, 13, level, unstated( "SDQCQ_QUEUE_COUNT" ), "SdqcqQueueCount",
      { .display = "SDqcq Queue Count" } },
   { { { QAX, 0x13a } }, 13, level, unstated( "SDQCQ_DRAM_QUEUE_COUNT" ), "SdqcqDramQueueCount",
      { .display = "SDqcq Dram Queue Count" } },
   { { { QAX, 0x13b } }, 13, level, unstated( "DDQCQ_QUEUE_COUNT" ), "DdqcqQueueCount",
      { .display = "DDqcq Queue Count" } },
   { { { QAX, 0x140 } }, 16, peak, "FSMRQ_DELAY_COUNTER" },
   { { { QAX, 0x148 } }, 18, peak, unstated( "MAX_CR_BAL" ), "MaxCrBal" },
   { { { QAX, 0x152 } }, 32, count, unstated( "GLOBAL_SQM_REPORT_COUNTER" ), "GlobalSqmReportCounter" },
   { { { QAX, 0x153 } }, 32, count, unstated( "GLOBAL_DQM_REPORT_COUNTER" ), "GlobalDqmReportCounter" },
   { { { QAX, 0x159 } }, 32, count, unstated( "CREDIT_DISCARD_COUNTER" ), "CreditDiscardCounter" },
   { { { QAX, 0x165 } }, 18, low, "MIN_CR_BAL" },
   { { { QAX, 0x1a3 } }, 32, count, unstated( "SQM_NRDY_CNT" ), "SqmNrdyCnt" },
   { { { QAX, 0x1a4 } }, 32, count, unstated( "DQM_NRDY_CNT" ), "DqmNrdyCnt" },
   { { { QAX, 0x20d } }, 32, peak, unstated( "MAX_TOTAL_SRAM_TO_DRAM_LATENCY_COUNT" ),
      "MaxTotalSramToDramLatencyCount" },
   { { { QAX, 0x20e } }, 32, level, unstated( "TOTAL_SRAM_TO_DRAM_LATENCY_COUNT" ), "TotalSramToDramLatencyCount" },
};

// A range may also stand inside a name without brackets: FSM_IPS_0-1_CNT covers 0x115 and 0x116,
// which is why the next row starts at 0x117. FSM_GEN_CONFIG_2 is reported as CreditArbiterIps1Cnt
// and has 24 bits, so it ends at 16777215.
constexpr Reg ipst[] = {
   { { { J | JP, 0x109 } }, 32, count, "CREDIT_ARBITER_IPS_0_CNT" },
   { { { J | JP, 0x110 } }, 24, count, "FSM_GEN_CONFIG_2", "CreditArbiterIps1Cnt" },
   { { { J | JP, 0x115 } }, 32, count, "FSM_IPS_0-1_CNT" },
   { { { J | JP, 0x117 } }, 32, count, "FSM_GEN_CNT" },
   { { { J | JP, 0x118 } }, 32, count, "FCT_NRDY_CNT" },
};

// The ranges ENQ_0-1, EGQ_0-1 and FDT_0-1 take two addresses each, from 0x2a6, 0x2a8 and 0x2aa,
// and so fill the gap up to CFG_BYTE_CNT at 0x2ac. Widening one of them would run into the next
// row's registers.
constexpr Reg ipt[] = {
   { { { J | JP, 0x1dd } }, 32, drop, "CRC_ERROR_COUNTER", "CrcErrCnt", { .display = "Ipt Crc Error Cnt" } },
   { { { J | JP, 0x1fc } }, 32, drop, unstated( "CRC_ERR_DEL_BUFF_CNT" ), "IptCrcErrDelBuffCnt" },
   { { { J | JP, 0x1fd } }, 32, count, unstated( "CPU_DEL_BUFF_CNT" ), "IptCpuDelBuffCnt" },
   { { { J | JP, 0x1fe } }, 32, count, unstated( "CPU_REL_BUFF_CNT" ), "IptCpuRelBuffCnt" },
   { { { J | JP, 0x1ff } }, 32, drop, unstated( "CRC_ERR_BUFF_FIFO_FULL_CNT" ), "IptCrcErrBuffFifoFullCnt" },
   { { { J | JP, 0x200 } }, 32, drop, unstated( "DELETED_CNM_PKTS_CNT" ), "IptDeletedCnmPktsCnt" },
   { { { J | JP, 0x201 } }, 32, drop, unstated( "DELETED_BIG_LATENCY_PKT_CNT" ), "IptDeletedBigLatencyPktCnt" },
   { { { J | JP, 0x202 } }, 32, count, unstated( "FLIPPED_LAT_PKT_CNT" ), "IptFlippedLatPktCnt",
      { .display = "Ipt Flipped Latency Pkt Cnt" } },
   { { { J | JP, 0x203 } }, 32, count, unstated( "BIG_LAT_PKT_CNT" ), "IptBigLatPktCnt",
      { .display = "Ipt Big Latency Pkt Cnt" } },
   { { { J | JP, 0x2a4 } }, 32, count, unstated( "CFG_EVENT_CNT" ), "CfgEventCnt", { .display = "Cfg Event" } },
   { { { J | JP, 0x2a5 } }, 32, count, unstated( "GCI_CNT" ), "IptGciCnt" },
   { { { J | JP, 0x2a6 } }, 32, count, "ENQ_0-1_PKT_CNT", "IptIqm#EnqCnt" },
   { { { J | JP, 0x2a8 } }, 32, count, "EGQ_0-1_PKT_CNT", "IptEgq#PktCnt" },
   { { { J | JP, 0x2aa } }, 32, count, "FDT_0-1_PKT_CNT", "IptFdt#PktCnt" },
   { { { J | JP, 0x2ac } }, 47, count, "CFG_BYTE_CNT", { .display = "Cfg Byte" } },
};

// A block appears on several lines when its rows need different name texts. Both isem arrays are
// listed for ihb0 as IsemA and for ihb1 as IsemB; without those texts the counters of the two
// tables would have the same names. The interlaken rows are split by revision for the same reason.
// A revision must be named both here and in a row's At for the row to have an address there.
constexpr Block blocks[] = {
   { "idr0", J | JP, idr },
   { "iep0", QAX, iep },
   { "ihb0", J | JP | QAX, ihb },
   { "ihb0", J | JP, isem, "@$Isema", "IHB_ISEM_", "IsemA " },
   { "ihb0", J | JP, isemLookups, "@$Isema", "IHB_ISEM_", "IsemA " },
   { "ihb1", J | JP, ihb },
   { "ihb1", J | JP, isem, "@$Isemb", "IHB_ISEM_", "IsemB " },
   { "ihb1", J | JP, isemLookups, "@$Isemb", "IHB_ISEM_", "IsemB " },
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

} // namespace JerichoIdrToIpt

// The span takes its length from the array, so a new block line needs no change here. It owns
// nothing and points into blocks, which lives as long as the program.
constexpr std::span<Block const> jerichoIdrToIpt = JerichoIdrToIpt::blocks;

} // namespace KoraCounters::RegisterLines
