/*
 * Lists the debug registers of the Arad blocks from cfc to mmu as constants, with no work left for
 * run time. Each line gives the address for each revision, the width in bits, how the value
 * behaves (drop, count or level) and its names; fields, a mask or a text for display follow where
 * needed. blocks joins each table to its block, and aradCfcToMmu at the end hands out the whole.
 */
#include "descriptors/AradExactMatch.h"
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace AradCfcToMmu {

// One line stands for a row of like registers: the vendor's name holds the range 0-1 and the other
// name a # in its place.
constexpr Reg cfc[] = {
   { { { A | AP, 0x2c1 } }, 16, drop, "ILKN_0-1_OOB_RX_CRC_ERR_CNT", "Ilkn#OobRxCrcErrCntr" },
};

// Two counts share each 32-bit register. First and last bit both belong to a field, so 0 to 15 and
// 16 to 31 are 16 bits each and leave no gap.
constexpr Field pipeCounters[] = {
   { "CrpsCmdCnt", 0, 15, "CrpsCmdCnt[#]" },
   { "CrpsCpuReqCnt", 16, 31, "CrpsCpuReqCnt[#]" },
};
constexpr Field pipeCounters2[] = {
   { "CrpsPrfchCnt", 0, 15, "CrpsPrfchCnt[#]" },
   { "CrpsOvfCntrsCnt", 16, 31, "CrpsOvfCntrsCnt[#]" },
};
// Bits 0 to 14 make a field of 15 bits; bit 15 belongs to no field and must not be counted in.
constexpr Field counterStatus[] = { { "CrpsOvthCntrsCnt", 0, 14, "CrpsOvthCntrsCnt[#]" } };
// The same register on AP has a second field in bits 16 to 30. Bits 15 and 31 stay outside both.
constexpr Field counterStatusPlus[] = {
   { "CrpsOvthCntrsCnt", 0, 14, "CrpsOvthCntrsCnt[#]" },
   { "CrpsActCntrsCnt", 16, 30, "CrpsActCntrsCnt[#]" },
};

// Where only the address differs, A and AP share a line. CRPS_COUNTER_STS_1 has two lines because
// its fields differ as well. The range [0-3] takes four addresses: on A the groups begin at 0x13c,
// 0x140 and 0x144, so a new one must not begin in between.
constexpr Reg crps[] = {
   { { { A, 0x13c }, { AP, 0x148 } }, 32, count, "CRPS_PIPE_COUNTERS[0-3]", "CrpsCrpsPipeCounters#",
      { .fields = pipeCounters } },
   { { { A, 0x140 }, { AP, 0x154 } }, 32, count, "CRPS_PIPE_COUNTERS_2[0-3]", "CrpsCrpsPipeCounters2_#",
      { .fields = pipeCounters2 } },
   { { { A, 0x144 } }, 32, level, "CRPS_COUNTER_STS_1[0-3]", "CrpsCrpsCounterSts1_#", { .fields = counterStatus } },
   { { { AP, 0x158 } }, 32, level, "CRPS_COUNTER_STS_1[0-3]", "CrpsCrpsCounterSts1_#",
      { .fields = counterStatusPlus } },
   { { { AP, 0x15c } }, 32, level, "CRPS_PRE_RD_FIFO_STS_1[0-3]", "CrpsCrpsPreRdFifoSts1_#", { .mask = 0x7f } },
};

// Counters of 33 or 47 bits need two words of 32, so from 0x257 on the addresses go up by two. The
// kind cannot be told from the name: EMPTY_MCID_COUNTER is a drop, the discard counters here are
// counts. The Arad lists in SpecialCounters refer to RqpDiscardPacketCtr by name, so both
// spellings must stay the same.
constexpr Reg egq[] = {
   { { { A | AP, 0x169 } }, 32, count, "CNM_PACKETS_CNT", "CnmPktsCnt" },
   { { { A | AP, 0x257 } }, 33, drop, "EMPTY_MCID_COUNTER", "EmptyMcidCtr" },
   { { { A | AP, 0x259 } }, 33, count, "CPU_PACKET_COUNTER", "CpuPktCtr", { .display = "Cpu Packet Counter" } },
   { { { A | AP, 0x25b } }, 33, count, "IPT_PACKET_COUNTER", "IptPC" },
   { { { A | AP, 0x25d } }, 33, count, "FDR_PRIMARY_PACKET_COUNTER", "FdrPrimaryPC" },
   { { { A | AP, 0x25f } }, 33, count, "FDR_SECONDARY_PACKET_COUNTER", "FdrSecondaryPC" },
   { { { A | AP, 0x261 } }, 33, count, "RQP_PACKET_COUNTER", "RqpPC" },
   { { { A | AP, 0x263 } }, 33, count, "RQP_DISCARD_PACKET_COUNTER", "RqpDiscardPacketCtr" },
   { { { A | AP, 0x265 } }, 33, count, "EHP_UNICAST_PACKET_COUNTER", "EhpUcastPC" },
   { { { A | AP, 0x267 } }, 33, count, "EHP_MULTICAST_HIGH_PACKET_COUNTER", "EhpMcastHighPC" },
   { { { A | AP, 0x269 } }, 33, count, "EHP_MULTICAST_LOW_PACKET_COUNTER", "EhpMcastLowPC" },
   { { { A | AP, 0x26b } }, 33, count, "EHP_DISCARD_PACKET_COUNTER", "EhpDiscardPC" },
   { { { A | AP, 0x26d } }, 33, count, "PQP_UNICAST_PACKET_COUNTER", "PqpUcastPC" },
   { { { A | AP, 0x26f } }, 33, count, "PQP_MULTICAST_PACKET_COUNTER", "PqpMcastPC" },
   { { { A | AP, 0x271 } }, 47, count, "PQP_UNICAST_BYTES_COUNTER", "PqpUcastBytesCtr" },
   { { { A | AP, 0x273 } }, 47, count, "PQP_MULTICAST_BYTES_COUNTER", "PqpMcastBytesCtr" },
   { { { A | AP, 0x275 } }, 33, count, "PQP_DISCARD_UNICAST_PACKET_COUNTER", "PqpDiscardUcastPC" },
   { { { A | AP, 0x277 } }, 33, count, "PQP_DISCARD_MULTICAST_PACKET_COUNTER", "PqpDiscardMcastPC" },
   { { { A | AP, 0x279 } }, 33, count, "FQP_PACKET_COUNTER", "FqpPC" },
};

// All three are wider than 32 bits, hence the step of two between their addresses.
constexpr Reg epni[] = {
   { { { A | AP, 0x18c } }, 33, count, "EPE_PACKET_COUNTER", "EpePC" },
   { { { A | AP, 0x18e } }, 47, count, "EPE_BYTES_COUNTER", "EpeBytesCtr" },
   { { { A | AP, 0x190 } }, 33, count, "EPE_DISCARDED_PACKETS_COUNTER", "EpeDiscardedPktsCtr" },
};

// aradExactMatch makes these lines at compile time from a few numbers. They belong to the block
// epni but stay a table of their own, since blocks gives them prefixes that the other epni
// registers lack.
constexpr auto esem = aradExactMatch( { .first = 0x1b0, .entriesBits = 15, .lookups = { A | AP, 0x195 } } );

// Address 0x195 is also used by esem above. That is no clash, as an address counts only within its
// block, and esem lies in epni.
constexpr Reg fcr[] = {
   { { { A | AP, 0x194 } }, 32, count, "CREDIT_CELLS_COUNTER", "CreditCellsCtr" },
   { { { A | AP, 0x195 } }, 32, count, "FLOW_STATUS_CELLS_COUNTER", "FsCellsCtr" },
   { { { A | AP, 0x196 } }, 32, count, "REACHABILITY_CELLS_COUNTER", "ReachCellsCtr" },
   { { { A | AP, 0x198 } }, 32, count, "TOTAL_CELLS_COUNTER", "TotalCellsCtr" },
   { { { A | AP, 0x19a } }, 16, drop, "CELL_DROP_COUNTER_1", "ReachDropCount",
      { .display = "Cell Drop Counter1 - Reachability Drop" } },
};

// Each of these 13 registers fits one word, so they lie side by side from 0x249 to 0x255.
constexpr Reg fdr[] = {
   { { { A | AP, 0x249 } }, 32, count, "CELL_IN_CNT_TOTAL", "CellInCnt" },
   { { { A | AP, 0x24a } }, 32, count, "CELL_IN_CNT_PRIMARY", "PrmCellInCnt" },
   { { { A | AP, 0x24b } }, 32, count, "CELL_IN_CNT_SECONDARY", "SecCellInCnt" },
   { { { A | AP, 0x24c } }, 32, count, "CELL_OUT_CNT_PRIMARY", "PrmCellOutCnt" },
   { { { A | AP, 0x24d } }, 32, count, "CELL_OUT_CNT_SECONDARY", "SecCellOutCnt" },
   { { { A | AP, 0x24e } }, 32, count, "FDR_FIFO_DISCARD_COUNTER_A_PRIMARY", "FDRFifoDescCntAPrim",
      { .display = "FDRFifo Discard Counter Aprimary" } },
   { { { A | AP, 0x24f } }, 32, count, "FDR_FIFO_DISCARD_COUNTER_B_PRIMARY", "FDRFifoDescCntBPrim",
      { .display = "FDRFifo Discard Counter BPrimary" } },
   { { { A | AP, 0x250 } }, 32, count, "FDR_FIFO_DISCARD_COUNTER_A_SECONDARY", "FDRFifoDescCntASec",
      { .display = "FDRFifo Discard Counter ASecondary" } },
   { { { A | AP, 0x251 } }, 32, count, "FDR_FIFO_DISCARD_COUNTER_B_SECONDARY", "FDRFifoDescCntBSec",
      { .display = "FDRFifo Discard Counter BSecondary" } },
   { { { A | AP, 0x252 } }, 32, count, "FDR_DISCARD_COUNTER_A_PRIMARY", "FDRDescCntAPrim",
      { .display = "FDRDiscard Counter Aprimary" } },
   { { { A | AP, 0x253 } }, 32, count, "FDR_DISCARD_COUNTER_B_PRIMARY", "FDRDescCntBPrim",
      { .display = "FDRDiscard Counter BPrimary" } },
   { { { A | AP, 0x254 } }, 32, count, "FDR_DISCARD_COUNTER_A_SECONDARY", "FDRDescCntASec",
      { .display = "FDRDiscard Counter ASecondary" } },
   { { { A | AP, 0x255 } }, 32, count, "FDR_DISCARD_COUNTER_B_SECONDARY", "FDRDescCntBSec",
      { .display = "FDRDiscard Counter BSecondary" } },
};

// The last three lines give only the vendor's name and go straight on to the text for display.
// FABRIC_DATA_BYTE_CNT, with 41 bits, is the only one here that needs a second word.
constexpr Reg fdt[] = {
   { { { A | AP, 0x230 } }, 32, count, "TRANSMITTED_DATA_CELLS_COUNTER", "DataCellCnt" },
   { { { A | AP, 0x231 } }, 16, count, "UNREACHABLE_DESTINATION_DISCARDED_CELLS_COUNTER", "UnrchDestCnt" },
   { { { A | AP, 0x233 } }, 32, count, "CONTEXT_CELL_COUNTER", "ContextCellCnt" },
   { { { A | AP, 0x234 } }, 32, count, "IPT_DESC_CELL_COUNTER", "IptDescCellCnt" },
   { { { A | AP, 0x235 } }, 32, count, "IRE_DESC_CELL_COUNTER", "IreDescCellCnt" },
   { { { A | AP, 0x236 } }, 32, count, "TDM_CELLS_COUNTER", "TdmDataCellCnt" },
   { { { A | AP, 0x237 } }, 32, count, "LOCAL_TDM_CELLS_COUNTER", "LocalTdmDataCellCnt" },
   { { { A | AP, 0x238 } }, 32, drop, "CRC_DROPPED_PCK_CNT", { .display = "CRCDropped Pck" } },
   { { { A | AP, 0x239 } }, 32, drop, "CRC_DROPPED_CELL_CNT", { .display = "CRCDropped Cell" } },
   { { { A | AP, 0x23a } }, 41, count, "FABRIC_DATA_BYTE_CNT", { .display = "FabricDataByte" } },
};

// This register is for A alone, and the line for mmu in blocks says the same; the two have to
// agree.
constexpr Reg mmu[] = {
   { { { A, 0x132 } }, 32, count, "IPT_DESCRIPTOR_COUNTER", "IptDescriptorCtr" },
};

// epni stands here twice, because the three texts after esem apply to a whole line: they mark the
// exact match registers and leave the names in the epni table as they are.
constexpr Block blocks[] = {
   { "cfc", A | AP, cfc },
   { "crps", A | AP, crps },
   { "egq", A | AP, egq },
   { "epni", A | AP, epni },
   { "epni", A | AP, esem, "Esem", "EPNI_ESEM_", "Esem " },
   { "fcr", A | AP, fcr },
   { "fdr", A | AP, fdr },
   { "fdt", A | AP, fdt },
   { "mmu", A, mmu },
};

} // namespace AradCfcToMmu

// The span only points to blocks, which lives as long as the program. The inner namespace keeps
// short table names such as egq and fdt from clashing with those of other register lists.
constexpr std::span<Block const> aradCfcToMmu = AradCfcToMmu::blocks;

} // namespace KoraCounters::RegisterLines
