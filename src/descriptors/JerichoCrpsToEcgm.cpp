/*
 * Describes counter registers of the crps, ddp, dqm, drca to drch and ecgm blocks as compile-time
 * tables. Field tables split a register into named bit ranges, register tables add the address for
 * each chip along with width, kind and names, and the block table ties a register table to a block
 * instance and the chips it applies to. Only the closing span is used outside, where
 * jerichoBlocks() hands it on to be expanded. Each layer refers to the one before it, so fields
 * must be declared before registers and registers before blocks.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoCongestion.h"

namespace KoraCounters::RegisterLines {

namespace JerichoCrpsToEcgm {

// Two 16-bit counters share one 32-bit register, the first in the low half. The # marks where the
// number of the element goes, which is why one table serves the whole array.
constexpr Field pipeCounters[] = {
   { "CrpsNCmdCnt", 0, 15, "CrpsCmdCnt[#]" },
   { "CrpsNCpuReqCnt", 16, 31, "CrpsCpuReqCnt[#]" },
};
constexpr Field pipeCounters2[] = {
   { "CrpsNPrfchCnt", 0, 15, "CrpsPrfchCnt[#]" },
   { "CrpsNOvfCntrsCnt", 16, 31, "CrpsOvfCntrsCnt[#]" },
};
// Same bits as pipeCounters2, kept as its own table only for the spelling of the last name.
// Merging the two would rename a counter of element 10.
constexpr Field pipeCounters2Of10[] = {
   { "CrpsNPrfchCnt", 0, 15, "CrpsPrfchCnt[#]" },
   { "CrpsNOvfCntrsCnt", 16, 31, "CrpsOvfCntrsCnt#]" }, // readers know it by this name
};
// Bits 15 and 31 belong to no field, so each count is 15 bits wide, unlike the full halves above.
constexpr Field counterStatus[] = {
   { "CrpsNOvthCntrsCnt", 0, 14, "CrpsOvthCntrsCnt[#]" },
   { "CrpsNActCntrsCnt", 16, 30, "CrpsActCntrsCnt[#]" },
};

// Rows are split by chip because J and JP have 18 elements and QAX has 17. The first arrays end
// together, 0x233 + 18 = 0x234 + 17 = 0x245, so the second array can share its address. Its
// element 10 sits at 0x245 + 10 = 0x24f and has a row of its own for its field names, and element
// 17 at 0x256 exists on J and JP alone. On QAX that same 0x256 already starts the status array, so
// the two rows must never share a chip.
constexpr Reg crps[] = {
   { { { J | JP, 0x233 } }, 32, count, "CRPS_PIPE_COUNTERS[0-17]",
      { .display = "Crps Pipe Counters[#]", .fields = pipeCounters } },
   { { { QAX, 0x234 } }, 32, count, "CRPS_PIPE_COUNTERS[0-16]",
      { .display = "Crps Pipe Counters[#]", .fields = pipeCounters } },
   { { { J | JP | QAX, 0x245 } }, 32, count, "CRPS_PIPE_COUNTERS_2[0-9]", "CrpsPipeCounters2_#",
      { .display = "Crps Pipe Counters2[#]", .fields = pipeCounters2 } },
   { { { J | JP | QAX, 0x24f } }, 32, count, "CRPS_PIPE_COUNTERS_2[10]", "CrpsPipeCounters2_#",
      { .display = "Crps Pipe Counters2[#]", .fields = pipeCounters2Of10, .elements = "10" } },
   { { { J | JP | QAX, 0x250 } }, 32, count, "CRPS_PIPE_COUNTERS_2[11-16]", "CrpsPipeCounters2_#",
      { .display = "Crps Pipe Counters2[#]", .fields = pipeCounters2 } },
   { { { J | JP, 0x256 } }, 32, count, "CRPS_PIPE_COUNTERS_2[17]", "CrpsPipeCounters2_#",
      { .display = "Crps Pipe Counters2[#]", .fields = pipeCounters2, .elements = "17" } },
   { { { J | JP, 0x257 } }, 32, level, "CRPS_COUNTER_STS_1[0-17]", "CrpsCounterSts1_#",
      { .display = "Crps Counter Sts1[#]", .fields = counterStatus } },
   { { { QAX, 0x256 } }, 32, level, "CRPS_COUNTER_STS_1[0-16]", "CrpsCounterSts1_#",
      { .display = "Crps Counter Sts1[#]", .fields = counterStatus } },
   { { { J | JP, 0x269 }, { QAX, 0x267 } }, 32, level, "CRPS_0_TO_3_PRE_RD_FIFO_STS_1",
      { .display = "Crps0to3 Pre Rd Fifo Sts1", .mask = 0x7f } },
   { { { J | JP, 0x26a }, { QAX, 0x268 } }, 32, level, "CRPS_4_TO_7_PRE_RD_FIFO_STS_1",
      { .display = "Crps4to7 Pre Rd Fifo Sts1", .mask = 0x7f } },
   { { { J | JP, 0x26b }, { QAX, 0x269 } }, 32, level, "CRPS_8_TO_11_PRE_RD_FIFO_STS_1",
      { .display = "Crps8to11 Pre Rd Fifo Sts1", .mask = 0x7f } },
   { { { QAX, 0x26a } }, 32, level, "CRPS_12_TO_16_PRE_RD_FIFO_STS_1",
      { .display = "Crps12to16 Pre Rd Fifo Sts1", .mask = 0x7f } },
   { { { J | JP, 0x26c } }, 32, level, "CRPS_12_TO_17_PRE_RD_FIFO_STS_1",
      { .display = "Crps12to17 Pre Rd Fifo Sts1", .mask = 0x7f } },
};

// Eight 32-bit counters fill the 256 bits of the register. A fourth string gives a different
// spelling where the name to be shown isn't the field name.
constexpr Field notOutReady[] = {
   { "RxCfifNotOutReadyClocksCounter", 0, 31 },
   { "WcfNotOutReadyClocksCounter", 32, 63 },
   { "Pkp2BecNotOutReadyClocksCounter", 64, 95, "Pkp2becNotOutReadyClocksCounter" },
   { "Fbc2BecNotOutReadyClocksCounter", 96, 127, "Fbc2becNotOutReadyClocksCounter" },
   { "BdqNotOutReadyClocksCounter", 128, 159 },
   { "DbdfNotOutReadyClocksCounter", 160, 191 },
   { "Mmu2BtcNotOutReadyClocksCounter", 192, 223, "Mmu2btcNotOutReadyClocksCounter" },
   { "Btc2PkupNotOutReadyClocksCounter", 224, 255, "Btc2pkupNotOutReadyClocksCounter" },
};
// Twelve counters of 32 bits make up the 384 bits that ddp gives as the width, so a field added
// here needs a wider register there.
constexpr Field txiNotReady[] = {
   { "Fbc2MmuWrNotInReadyClocksCounter", 0, 31, "Fbc2mmuWrNotInReadyClocksCounter" },
   { "Pkp2BecNotInReadyClocksCounter", 32, 63, "Pkp2becNotInReadyClocksCounter" },
   { "WcfNotInReadyClocksCounter", 64, 95 },
   { "Bec2MmuDescNotInReadyClocksCounter", 96, 127, "Bec2mmuDescNotInReadyClocksCounter" },
   { "Bec2MmuDataNotInReadyClocksCounter", 128, 159, "Bec2mmuDataNotInReadyClocksCounter" },
   { "CgmEnqNotInReadyClocksCounter", 160, 191 },
   { "Btc2MmuRdNotInReadyClocksCounter", 192, 223, "Btc2mmuRdNotInReadyClocksCounter" },
   { "Btc2PkupNotInReadyClocksCounter", 224, 255, "Btc2pkupNotInReadyClocksCounter" },
   { "Fbc2BtcNotInReadyClocksCounter", 256, 287, "Fbc2btcNotInReadyClocksCounter" },
   { "DblfNotInReadyClocksCounter", 288, 319 },
   { "TxqNotInReadyClocksCounter", 320, 351 },
   { "CgmTxRprtNotInReadyClocksCounter", 352, 383 },
};
// Eleven 32-bit fields, 352 bits in all. Good packets and errors are mixed here, so the register
// as a whole is a count and not a drop.
constexpr Field packetErrors[] = {
   { "SpbPacketErrorCnt", 0, 31 },
   { "SpbGoodPacketCnt", 32, 63 },
   { "DramPacketCrcFlippedErrorCnt", 64, 95 },
   { "DramPacketCrcErrorCnt", 96, 127 },
   { "DramPacketMlmDiscardCnt", 128, 159 },
   { "DramPacketPkupDiscardCnt", 160, 191 },
   { "DramGoodPacketCnt", 192, 223 },
   { "DramPacketCpyDatCrcErrCnt", 224, 255 },
   { "DramPacketCpyDatEcc1bErrCnt", 256, 287 },
   { "DramPacketCpyDatEcc2bErrCnt", 288, 319 },
   { "Pkup2CgmPktTxRprtCnt", 320, 351, "Pkup2cgmPktTxRprtCnt" },
};
constexpr Field mmuRequests[] = {
   { "MMU_WR_REQ_CNT", 0, 31 },
   { "MMU_WR_DATA_REQ_CNT", 32, 63 },
   { "MMU_RD_REQ_CNT", 64, 95 },
   { "MMU_RD_DATA_REQ_CNT", 96, 127 },
   { "MMU_RD_REP_CNT", 128, 159 },
   { "MMU_FBC_WR_REQ_CNT", 160, 191 },
   { "MMU_FBC_RD_REQ_CNT", 192, 223 },
   { "MMU_FBC_RD_REP_CNT", 224, 255 },
};
constexpr Field bundles[] = {
   { "SpbBundleCnt", 0, 31 },
   { "CgmEnqRprtCnt", 32, 63 },
   { "PtsDeqCmdCnt", 64, 95 },
   { "WriteBuffCnt", 96, 127 },
   { "ReadBuffCnt", 128, 159 },
};
// Unlike the wide tables above, these are four 8-bit counters packed into a single 32-bit
// register.
constexpr Field mlmPackets[] = {
   { "MLM_DISCARD_PACKET_CNT", 0, 7 },
   { "MLM_CNI_SET_CNT", 8, 15 },
   { "CGM_CNI_SET_CNT", 16, 23 },
   { "FTMH_CNI_SET_CNT", 24, 31 },
};

// A wide register takes up one address here whatever its width: the 384 bits at 0x148 are followed
// directly by 0x149. Don't work out the next address from the width.
constexpr Reg ddp[] = {
   { { { QAX, 0x10d } }, 32, count, "BUFF_CRC_ERR_CNT" },
   { { { QAX, 0x10e } }, 32, count, "CRC_ERR_DEL_BUFF_CNT" },
   { { { QAX, 0x10f } }, 32, count, "CPU_DEL_BUFF_CNT" },
   { { { QAX, 0x110 } }, 32, count, "CPU_REL_BUFF_CNT" },
   { { { QAX, 0x111 } }, 32, count, "CRC_ERR_BUFF_FIFO_FULL_CNT" },
   { { { QAX, 0x147 } }, 256, count, "NOT_OUT_READY_COUNTERS", { .fields = notOutReady } },
   { { { QAX, 0x148 } }, 384, count, "TXI_NOT_READY_COUNTERS", { .fields = txiNotReady } },
   { { { QAX, 0x149 } }, 352, count, "PACKET_ERROR_COUNTERS", { .fields = packetErrors } },
   { { { QAX, 0x14b } }, 160, count, "BUNDLE_COUNTERS", { .fields = bundles } },
   { { { QAX, 0x14c } }, 32, count, "MLM_COUNTERS", "DdpMlmCounters",
      { .display = "MLM/CNI Debug Counters", .fields = mlmPackets } },
};
// Fills the gap at 0x14a between 0x149 and 0x14b of ddp. It is a table of its own because the
// block table gives it another name prefix.
constexpr Reg ddpMmu[] = {
   { { { QAX, 0x14a } }, 256, count, "MMU_COUNTERS", { .display = "Packet Debug Counters", .fields = mmuRequests } },
};

constexpr Reg dqm[] = {
   { { { QAX, 0x103 } }, 32, count, "BUNDLE_ENQ_CTR" },
   { { { QAX, 0x104 } }, 32, count, "BUNDLE_DEQ_CTR" },
   { { { QAX, 0x105 } }, 32, count, "ENQ_RPRT_CTR" },
   { { { QAX, 0x106 } }, 32, count, "DEQ_RPRT_CTR" },
   { { { QAX, 0x107 } }, 20, level, "FREE_BDBLL_SIZE" },
   { { { QAX, 0x108 } }, 20, low, "FREE_BDBLL_MIN_SIZE" },
};

// Builds the registers of one DRAM channel. The addresses are the same for each channel, since
// each is a block of its own, and only the letter put in place of # differs. std::to_array is used
// because a plain array can't be returned from a function.
constexpr auto dramChannel( char const * letter ) {
   return std::to_array<Reg>( {
      { { { J | JP | QAX, 0x231 } }, 6, peak, "RXI_WATERMARK", "DramRxiWatermarkChannel#", { .elements = letter } },
      { { { J | JP | QAX, 0x232 } }, 5, peak, "WR_CRC_WATERMARK", "DramWriteCrcWatermarkChannel#",
         { .elements = letter } },
      { { { J | JP | QAX, 0x233 } }, 6, peak, "DWF_WATERMARK", "DramDataWriteFifoWatermarkChannel#",
         { .elements = letter } },
   } );
}

constexpr auto drca = dramChannel( "A" );
constexpr auto drcb = dramChannel( "B" );
constexpr auto drcc = dramChannel( "C" );
constexpr auto drcd = dramChannel( "D" );
constexpr auto drce = dramChannel( "E" );
constexpr auto drcf = dramChannel( "F" );
constexpr auto drcg = dramChannel( "G" );
constexpr auto drch = dramChannel( "H" );

// The elements string starts with a space on purpose: the first of the 16 elements is empty, so it
// gets no suffix, and the second gets [1]. Trimming the string would shift the suffixes by one.
constexpr auto ecgm = congestion( {
   .unicastDrop = "CgmUnicastDataBufferDropQueue/PortCnt",
   .replicationDrop = "CgmMulticastReplicationDropQueue/PortCnt",
   .buffersDrop = "CgmMulticastDataBuffersDrop",
   .elements = " [1] [2] [3] [4] [5] [6] [7] [8] [9] [10] [11] [12] [13] [14] [15]", // nothing for the first
   .maxDescriptors = "CgmMulticastSp0Tc0MaxPacketDescriptors#",
   .maxBuffers = "CgmMulticastSp0Tc0MaxDataBuffers#",
   .descriptors = "CgmMulticastSp0Tc0PacketDescriptor#",
   .buffers = "CgmMulticastSp0Tc0DataBuffer#",
} );

// QAX is left out from drcd0 onwards, so it has three DRAM channels where J and JP have eight.
// ddp0 is listed twice to give its MMU counters a different prefix.
constexpr Block blocks[] = {
   { "crps0", J | JP | QAX, crps },
   { "ddp0", QAX, ddp },
   { "ddp0", QAX, ddpMmu, "Dpp" }, // readers know it by this name
   { "dqm0", QAX, dqm },
   { "drca0", J | JP | QAX, drca },
   { "drcb0", J | JP | QAX, drcb },
   { "drcc0", J | JP | QAX, drcc },
   { "drcd0", J | JP, drcd },
   { "drce0", J | JP, drce },
   { "drcf0", J | JP, drcf },
   { "drcg0", J | JP, drcg },
   { "drch0", J | JP, drch },
   { "ecgm0", QAX, ecgm },
};

} // namespace JerichoCrpsToEcgm

// A constexpr variable at namespace scope is local to its file unless it was declared extern
// before, so the header with that declaration must stay included for jerichoBlocks() to link.
constexpr std::span<Block const> jerichoCrpsToEcgm = JerichoCrpsToEcgm::blocks;

} // namespace KoraCounters::RegisterLines
