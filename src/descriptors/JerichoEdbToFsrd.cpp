/*
 * Describes counters of the edb, egq, epni, fcr, fct, fda, fdr, fdt and fsrd blocks in three
 * layers: bit fields, registers with their address on each chip, and blocks pairing a register
 * table with an instance and its chips. jerichoBlocks() picks up the closing span for expansion.
 * unstated() marks what isn't known and had to be derived, while plain addresses are the fixed
 * points. In egq, for example, the known pairs 0x1b5/0x1d8 and 0x2c5/0x2e8 both put JP 0x23 above
 * J, and the derived rows between them keep that distance.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace JerichoEdbToFsrd {

// What isn't known of these two tables is as in all others: eight registers in a row.
constexpr Reg esem[] = {
   { { { J | JP | QAX, 0x190 } }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER", "LookupArbiterCnt" },
   { { { J | JP | QAX, unstated( 0x1b0 ) } }, 32, count, "REQUESTS_COUNTER", "RequestCnt" },
   { { { J | JP | QAX, unstated( 0x1b1 ) } }, 8, drop, unstated( "ERROR_TABLE_COHERENCY_COUNTER" ),
      "TableCoherencyErrorCnt" },
   { { { J | JP | QAX, unstated( 0x1b2 ) } }, 8, drop, unstated( "ERROR_DELETE_UNKNOWN_KEY_COUNTER" ),
      "DeleteUnknownKeyErrorCnt" },
   { { { J | JP | QAX, unstated( 0x1b3 ) } }, 8, count, unstated( "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER" ),
      "ReachedMaxEntryLimitCnt" },
   { { { J | JP | QAX, unstated( 0x1b4 ) } }, 8, drop, unstated( "ERROR_CAM_TABLE_FULL_COUNTER" ),
      "CamFullErrorCnt" },
   { { { J | JP | QAX, unstated( 0x1b5 ) } }, 8, drop, unstated( "WARNING_INSERTED_EXISTING_COUNTER" ),
      "WarningInsertedExistingCnt" },
   { { { J | JP, 0x1b6 }, { QAX, 0x1b6, 16 } }, 17, level, "ENTRIES_COUNTER", "EntriesCnt" },
   { { { J | JP | QAX, unstated( 0x1b7 ) } }, 6, level, unstated( "CAM_ENTRIES_COUNTER" ), "CamEntriesCnt" },
};
// Repeats the run of eight registers of esem at another place. The known 0x313 is the seventh of
// them, so the run starts at 0x313 - 6 = 0x30d, and the known 0x314 fits as the eighth. The lookup
// counters aren't part of the run: they are given for J and JP only and follow the last esem
// address, 0x1b7. In the entries row the 17 after the QAX address is the width on that chip, in
// place of the 18 bits of the others.
constexpr Reg glem[] = {
   { { { J | JP, unstated( 0x1b8 ) } }, 32, count, unstated( "LOOKUP_ARBITER_LOOKUP_COUNTER_MASTER" ),
      "LookupArbiterMasterCnt" },
   { { { J | JP, unstated( 0x1b9 ) } }, 32, count, unstated( "LOOKUP_ARBITER_LOOKUP_COUNTER_SLAVE" ),
      "LookupArbiterSlaveCnt" },
   { { { J | JP | QAX, unstated( 0x30d ) } }, 32, count, unstated( "REQUESTS_COUNTER" ), "RequestCnt" },
   { { { J | JP | QAX, unstated( 0x30e ) } }, 8, drop, unstated( "ERROR_TABLE_COHERENCY_COUNTER" ),
      "TableCoherencyErrorCnt" },
   { { { J | JP | QAX, unstated( 0x30f ) } }, 8, drop, unstated( "ERROR_DELETE_UNKNOWN_KEY_COUNTER" ),
      "DeleteUnknownKeyErrorCnt" },
   { { { J | JP | QAX, unstated( 0x310 ) } }, 8, count, unstated( "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER" ),
      "ReachedMaxEntryLimitCnt" },
   { { { J | JP | QAX, unstated( 0x311 ) } }, 8, drop, unstated( "ERROR_CAM_TABLE_FULL_COUNTER" ),
      "CamFullErrorCnt" },
   { { { J | JP | QAX, unstated( 0x312 ) } }, 8, drop, unstated( "WARNING_INSERTED_EXISTING_COUNTER" ),
      "WarningInsertedExistingCnt" },
   { { { J | JP, 0x313 }, { QAX, 0x313, 17 } }, 18, level, "ENTRIES_COUNTER", "EntriesCnt" },
   { { { J | JP | QAX, 0x314 } }, 6, level, unstated( "CAM_ENTRIES_COUNTER" ), "CamEntriesCnt" },
};

// One 64-bit counter and five of 32 bits give the 224 bits of the register. In egq such a register
// takes one address for every 32 bits: seven words from 0x12b lead to 0x132, where the next one
// starts.
constexpr Field fabricCells[] = {
   { "FltFabricCellCnt", 0, 63 },
   { "FltIptCellCnt", 64, 95 },
   { "FltMcMeshCellCnt", 96, 127 },
   { "FltTdmCellCnt", 128, 159 },
   { "FltFilterDueToFcCellCnt", 160, 191 },
   { "FltFilterDueConfigCellCnt", 192, 223 },
};
// The 64-bit counter comes second here, so the fields after it start at bit 96. The total of 192
// bits is six words, from 0x132 up to 0x138.
constexpr Field cellDecoder[] = {
   { "CdcErrCellCnt", 0, 31 },
   { "CdcFabricPacketCnt", 32, 95 },
   { "CdcIptPacketCnt", 96, 127 },
   { "CdcMcMeshPacketCnt", 128, 159 },
   { "CdcTdmPacketCnt", 160, 191 },
};
// Fabric cells are counted apart from the others, each in 32 bits. The two words explain the step
// from 0x138 to 0x13a in egq.
constexpr Field cupErrors[] = { { "CupErrFabricCnt", 0, 31 }, { "CupErrOthersCnt", 32, 63 } };
// Same layout as cupErrors, but the field names differ, so the table can't be shared.
constexpr Field crcErrors[] = { { "CrcErrFabricCnt", 0, 31 }, { "CrcErrOthersCnt", 32, 63 } };
// Four 64-bit counters come first and seven 32-bit ones follow from bit 256, which makes 4 * 64 +
// 7 * 32 = 480 bits, the width given in egq. Discards and good packets share this register, and
// the kind is set for the register as a whole, so it is a count even though some of its fields
// count discards.
constexpr Field prpPackets[] = {
   { "PRP_PACKET_IN_CNT", 0, 63, "Prp Packet In Cnt" },
   { "PRP_PACKET_GOOD_UC_CNT", 64, 127, "Prp Packet Good Uc Cnt" },
   { "PRP_PACKET_GOOD_MC_CNT", 128, 191, "Prp Packet Good Mc Cnt" },
   { "PRP_PACKET_GOOD_TDM_CNT", 192, 255, "Prp Packet Good Tdm Cnt" },
   { "PRP_PACKET_DISCARD_UC_CNT", 256, 287, "Prp Packet Discard Uc Cnt" },
   { "PRP_PACKET_DISCARD_MC_CNT", 288, 319, "Prp Packet Discard Mc Cnt" },
   { "PRP_PACKET_DISCARD_TDM_CNT", 320, 351, "Prp Packet Discard Tdm Cnt" },
   { "PRP_SOP_DISCARD_UC_CNT", 352, 383, "Prp Sop Discard Uc Cnt" },
   { "PRP_SOP_DISCARD_MC_CNT", 384, 415, "Prp Sop Discard Mc Cnt" },
   { "PRP_SOP_DISCARD_TDM_CNT", 416, 447, "Prp Sop Discard Tdm Cnt" },
   { "PRP_TDM_BYPASS_PACKET_CNT", 448, 479, "Prp Tdm Bypass Packet Cnt" },
};

// Where an address of egq, fcr, fct or fdt isn't known, it is that of Arad's register of the same name, if there
// is one, moved as far as the known ones around it are.
constexpr Reg egq[] = {
   { { { QAX, 0x12b } }, 224, count, "FILETER_DEBUG_COUNTERS", "EgqFabricCells", { .fields = fabricCells } },
   { { { QAX, 0x132 } }, 192, count, "CELL_DECODER_DEBUG_COUNTERS", "EgqCellDecoderErrors",
      { .fields = cellDecoder } },
   { { { QAX, 0x138 } }, 64, count, "CUP_DEBUG_COUNTERS", "EgqCupFabricCellErrs", { .fields = cupErrors } },
   { { { QAX, 0x13a } }, 64, count, "CRC_DEBUG_COUNTERS", "EgqCrcFabricCellErrors", { .fields = crcErrors } },
   { { { QAX, 0x13c }, { J | JP, 0x13f } }, 480, count, "PRP_DEBUG_COUNTERS", "RqpPrpDebugCnt",
      { .display = "Rqp - Prp Debug Counters", .fields = prpPackets } },
   { { { QAX, 0x156 }, { J, 0x1b5 }, { JP, 0x1d8 } }, 32, count, "CNM_PACKETS_CNT", "EgqCnmPacketCnt" },
   { { { J, unstated( 0x257 ) }, { JP, unstated( 0x27a ) }, { QAX, unstated( 0x1e8 ) } }, 33, drop,
      unstated( "EMPTY_MCID_COUNTER" ), "EgqEmptyMcidCnt" },
   { { { J, unstated( 0x265 ) }, { JP, unstated( 0x288 ) }, { QAX, unstated( 0x1f6 ) } }, 33, count,
      unstated( "EHP_UNICAST_PACKET_COUNTER" ), "EgqEhpUcPacketCnt" },
   { { { J, unstated( 0x267 ) }, { JP, unstated( 0x28a ) }, { QAX, unstated( 0x1f8 ) } }, 33, count,
      unstated( "EHP_MULTICAST_HIGH_PACKET_COUNTER" ), "EgqEhpMcHighPacketCnt" },
   { { { J, unstated( 0x269 ) }, { JP, unstated( 0x28c ) }, { QAX, unstated( 0x1fa ) } }, 33, count,
      unstated( "EHP_MULTICAST_LOW_PACKET_COUNTER" ), "EgqEhpMcLowPacketCnt" },
   { { { J, unstated( 0x26b ) }, { JP, unstated( 0x28e ) }, { QAX, unstated( 0x1fc ) } }, 33, drop,
      unstated( "EHP_DISCARD_PACKET_COUNTER" ), "EgqEhpDiscardPacketCnt" },
   { { { J, unstated( 0x26d ) }, { JP, unstated( 0x290 ) }, { QAX, unstated( 0x1fe ) } }, 33, count,
      unstated( "PQP_UNICAST_PACKET_COUNTER" ), "EgqPqpUcPacketCnt" },
   { { { J, unstated( 0x26f ) }, { JP, unstated( 0x292 ) }, { QAX, unstated( 0x200 ) } }, 33, count,
      unstated( "PQP_MULTICAST_PACKET_COUNTER" ), "EgqPqpMcPacketCnt" },
   { { { J, unstated( 0x271 ) }, { JP, unstated( 0x294 ) }, { QAX, unstated( 0x202 ) } }, 47, count,
      unstated( "PQP_UNICAST_BYTES_COUNTER" ), "EgqPqpUcPacketBytesCnt" },
   { { { J, unstated( 0x273 ) }, { JP, unstated( 0x296 ) }, { QAX, unstated( 0x204 ) } }, 47, count,
      unstated( "PQP_MULTICAST_BYTES_COUNTER" ), "EgqPqpMcPacketBytesCnt" },
   { { { J, unstated( 0x275 ) }, { JP, unstated( 0x298 ) }, { QAX, unstated( 0x206 ) } }, 33, drop,
      unstated( "PQP_DISCARD_UNICAST_PACKET_COUNTER" ), "EgqPqpDiscardUcPacketCnt" },
   { { { J, unstated( 0x277 ) }, { JP, unstated( 0x29a ) }, { QAX, unstated( 0x208 ) } }, 33, drop,
      unstated( "PQP_DISCARD_MULTICAST_PACKET_COUNTER" ), "EgqPqpDiscardMcPacketCnt" },
   { { { J, unstated( 0x279 ) }, { JP, unstated( 0x29c ) }, { QAX, unstated( 0x20a ) } }, 33, count,
      unstated( "FQP_PACKET_COUNTER" ), "EgqFqpPacketCnt" },
   { { { J, unstated( 0x2a3 ) }, { JP, unstated( 0x2c6 ) }, { QAX, unstated( 0x234 ) } }, 33, count,
      unstated( "FQP_CELL_COUNTER" ), "EgqFqpCellCnt" },
   { { { J, unstated( 0x2a5 ) }, { JP, unstated( 0x2c8 ) }, { QAX, unstated( 0x236 ) } }, 33, drop,
      unstated( "EHP_MULTICAST_HIGH_DISCARD_COUNTER" ), "EhpMulticastHighDiscardCnt" },
   { { { J, unstated( 0x2a7 ) }, { JP, unstated( 0x2ca ) }, { QAX, unstated( 0x238 ) } }, 33, drop,
      unstated( "EHP_MULTICAST_LOW_DISCARD_COUNTER" ), "EhpMulticastLowDiscardCnt" },
   { { { J, unstated( 0x2a9 ) }, { JP, unstated( 0x2cc ) }, { QAX, unstated( 0x23a ) } }, 33, drop,
      unstated( "ERPP_VLAN_MEMBERSHIP_DISCARD_COUNTER" ), "ErppVlanMembershipDiscardCnt" },
   { { { J, unstated( 0x2ab ) }, { JP, unstated( 0x2ce ) }, { QAX, unstated( 0x23c ) } }, 33, drop,
      unstated( "ERPP_LAG_MULTICAST_PRUNING_DISCARD_COUNTER" ), "ErppLagMcPruningDiscardCnt" },
   { { { J, 0x2c5 }, { JP, 0x2e8 }, { QAX, 0x256 } }, 33, drop, unstated( "ERPP_PMF_DISCARD_COUNTER" ),
      "ErppPmfDiscardCnt" },
};

// J is split into JA0, JA1 and JB0 here because the registers of JB0 lie 0xa higher, for example
// 0x1e3 against 0x1d9. The block table must name the same three for epni. Counters of 33 and 47
// bits both need two 32-bit words, so the rows are two addresses apart on each chip.
constexpr Reg epni[] = {
   { { { JP, 0x11c }, { QAX, 0x13f }, { JA0 | JA1, 0x1d9 }, { JB0, 0x1e3 } }, 33, count, "EPE_PACKET_COUNTER",
      "EpePacketCnt" },
   { { { JP, 0x11e }, { QAX, 0x141 }, { JA0 | JA1, 0x1db }, { JB0, 0x1e5 } }, 47, count,
      unstated( "EPE_BYTES_COUNTER" ), "EpeByteCnt" },
   { { { JP, 0x120 }, { QAX, 0x143 }, { JA0 | JA1, 0x1dd }, { JB0, 0x1e7 } }, 33, count,
      unstated( "EPE_DISCARDED_PACKETS_COUNTER" ), "EpeDiscardedPacketCnt" },
};

// Both ends of the table are known, and JP is 0xa9 above J and QAX at each of them: 0x195 and
// 0x23e, 0x19a and 0x243. The derived rows between keep that distance. In the last row 0xffff
// applies to J and QAX but not to JP. The 32 before it repeats the width of the row only because a
// positional initialiser can't skip a member.
constexpr Reg fcr[] = {
   { { { J | QAX, 0x195 }, { JP, 0x23e } }, 32, count, "FLOW_STATUS_CELLS_COUNTER", "FcrFsmRxCellCnt" },
   { { { J | QAX, unstated( 0x196 ) }, { JP, unstated( 0x23f ) } }, 32, count,
      unstated( "REACHABILITY_CELLS_COUNTER" ), "FcrReachabilityRxCellCnt" },
   { { { J | QAX, unstated( 0x198 ) }, { JP, unstated( 0x241 ) } }, 32, count, unstated( "TOTAL_CELLS_COUNTER" ),
      "FcrTotalRxCellCnt" },
   { { { J | QAX, 0x19a, 32, 0xffff }, { JP, 0x243 } }, 32, drop, "CELL_DROP_COUNTER_1", "FcrReachabilityRxDropCnt" },
};

// The three chips share their addresses here. Only the first and last, 0x120 and 0x127, are known,
// and the rows between are derived. The run has gaps at 0x121 and 0x124, so the position of a row
// in the table doesn't give its address.
constexpr Reg fct[] = {
   { { { J | JP | QAX, 0x120 } }, 32, count, "TRANSMITTED_CONTROL_CELLS_COUNTER", "FctControlCellCnt" },
   { { { J | JP | QAX, unstated( 0x122 ) } }, 32, count, unstated( "LOCAL_ROUTE_CELLS_COUNTER" ), "FctLocalCellCnt" },
   { { { J | JP | QAX, unstated( 0x123 ) } }, 32, count, unstated( "TRANSMITTED_RTP_CELLS_COUNTER" ),
      "FctTxRtpCellCnt" },
   { { { J | JP | QAX, unstated( 0x125 ) } }, 32, count, unstated( "TRANSMITTED_FS_CELLS_COUNTER" ),
      "FctTxFsmCellCnt" },
   { { { J | JP | QAX, unstated( 0x126 ) } }, 32, count, unstated( "TRANSMITTED_CR_CELLS_COUNTER" ),
      "FctTxCreditCellCnt" },
   { { { J | JP | QAX, 0x127 } }, 32, drop, unstated( "MIN_NUM_OF_LINKS_DROPS" ), "FctDropCellNoLinks" },
};

// Three 10-bit watermarks in a 32-bit register, with the top two bits unused by any field. The #
// stands for the egq, while the number of the fifo is part of each name.
constexpr Field fabFifos[] = {
   { "EgqFab0FifoWm", 0, 9, "Fda Egq# Fab0 Fifo Watermark" },
   { "EgqFab1FifoWm", 10, 19, "Fda Egq# Fab1 Fifo Watermark" },
   { "EgqFab2FifoWm", 20, 29, "Fda Egq# Fab2 Fifo Watermark" },
};

// On J and JP most registers come in pairs, one for each egq, at neighbouring addresses. A step of
// 2 marks arrays that don't lie in a row: FAB_36 takes 0x172, 0x174 and 0x176 while FAB_18 takes
// the odd addresses between, and the next array starts at 0x178. JP has FAB_48 and FAB_24 at those
// same addresses, so these rows can't be shared. The QAX rows at the end have no egq array and
// write Egq0 into the name, which matches what element 0 gives on the other chips.
constexpr Reg fda[] = {
   { { { J | JP, 0x159 } }, 16, drop, "EGQ_IPT_DROP_CNT[0-1]", "FdaEgq#IptDropCnt" },
   { { { J | JP, 0x15b } }, 16, drop, unstated( "EGQ_TDM_DROP_CNT[0-1]" ), "FdaEgq#TdmDropCnt" },
   { { { J | JP, 0x15d } }, 16, drop, unstated( "EGQ_MESHMC_DROP_CNT[0-1]" ), "FdaEgq#MeshmcDropCnt" },
   { { { J | JP, 0x15f } }, 16, drop, unstated( "EGQ_FAB_DROP_CNT[0-1]" ), "FdaEgq#FabDropCnt" },
   { { { J | JP, 0x161 } }, 16, count, "FAB_MCT_DROP_CNT", "FdaFabmcDropCnt" },
   { { { J | JP, 0x162 } }, 32, peak, "EGQ_FAB_FIFOS_WM[0-1]", "FdaEgq#FabFifoWatermark", { .fields = fabFifos } },
   { { { J | JP, 0x164 } }, 8, peak, "EGQ_MESHMC_FIFO_WM[0-1]", "FdaEgq#MeshmcFifoWatermark" },
   { { { J | JP, 0x166 } }, 6, peak, "EGQ_TDM_FIFO_WM[0-1]", "FdaEgq#TdmFifoWatermark" },
   { { { J | JP, 0x168 } }, 32, count, unstated( "EGQ_CELLS_IN_CNT[0-1]" ), "FdaEgq#CellInCnt", { .step = 2 } },
   { { { J | JP, 0x16c } }, 32, count, unstated( "EGQ_CELLS_IN_CNT_MESHMC[0-1]" ), "FdaEgq#MeshmcCellInCnt",
      { .step = 2 } },
   { { { J | JP, unstated( 0x170 ) } }, 32, count, unstated( "EGQ_CELLS_IN_CNT_TDM[0-1]" ), "FdaEgq#TdmCellInCnt" },
   { { { J, 0x172 } }, 32, count, "FAB_36_SCH_CELLS_IN_CNT_P_1-3", "FdaFab36SchCellInP#Cnt", { .step = 2 } },
   { { { J, 0x173 } }, 32, count, "FAB_18_SCH_CELLS_IN_CNT_P_1-3", "FdaFab18SchCellInP#Cnt", { .step = 2 } },
   { { { JP, 0x172 } }, 32, count, "FAB_48_SCH_CELLS_IN_CNT_P_1-3", "FdaFab48SchCellInP#Cnt", { .step = 2 } },
   { { { JP, 0x173 } }, 32, count, "FAB_24_SCH_CELLS_IN_CNT_P_1-3", "FdaFab24SchCellInP#Cnt", { .step = 2 } },
   { { { J | JP, 0x178 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_FIFO_0[0-1]" ), "FdaEgq#CellOutCntFabFifo0" },
   { { { J | JP, 0x17a } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_FIFO_1[0-1]" ), "FdaEgq#CellOutCntFabFifo1" },
   { { { J | JP, 0x17c } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_FIFO_2[0-1]" ), "FdaEgq#CellOutCntFabFifo2" },
   { { { J | JP, 0x17e } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_IPT[0-1]" ), "FdaEgq#CellOutIptCnt" },
   { { { J | JP, 0x180 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_PIPE_0[0-1]" ), "FdaEgq#CellOutFabPipe0" },
   { { { J | JP, 0x182 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_PIPE_1[0-1]" ), "FdaEgq#CellOutFabPipe1" },
   { { { J | JP, 0x184 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_PIPE_2[0-1]" ), "FdaEgq#CellOutFabPipe2" },
   { { { J | JP, 0x186 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_MESHMC[0-1]" ), "FdaEgq#CellOutMeshmc" },
   { { { J | JP, 0x188 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_TDM[0-1]" ), "FdaEgq#CellOutTdm" },
   { { { J | JP, 0x18a } }, 32, drop, unstated( "EGQ_FAB_FIFO_0_PRIO_0_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo0Prio0DropCnt" },
   { { { J | JP, 0x18c } }, 32, drop, unstated( "EGQ_FAB_FIFO_0_PRIO_1_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo0Prio1DropCnt" },
   { { { J | JP, 0x18e } }, 32, drop, unstated( "EGQ_FAB_FIFO_0_PRIO_2_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo0Prio2DropCnt" },
   { { { J | JP, 0x190 } }, 32, drop, unstated( "EGQ_FAB_FIFO_1_PRIO_0_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo1Prio0DropCnt" },
   { { { J | JP, 0x192 } }, 32, drop, unstated( "EGQ_FAB_FIFO_1_PRIO_1_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo1Prio1DropCnt" },
   { { { J | JP, 0x194 } }, 32, drop, unstated( "EGQ_FAB_FIFO_1_PRIO_2_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo1Prio2DropCnt" },
   { { { J | JP, 0x196 } }, 32, drop, unstated( "EGQ_FAB_FIFO_2_PRIO_0_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo2Prio0DropCnt" },
   { { { J | JP, 0x198 } }, 32, drop, unstated( "EGQ_FAB_FIFO_2_PRIO_1_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo2Prio1DropCnt" },
   { { { J | JP, 0x19a } }, 32, drop, unstated( "EGQ_FAB_FIFO_2_PRIO_2_DROP_CNT[0-1]" ),
      "FdaEgq#FabFifo2Prio2DropCnt" },
   { { { J | JP, 0x19c } }, 32, drop, unstated( "EGQ_MESHMC_PRIO_0_DROP_CNT[0-1]" ), "FdaEgq#MeshmcPrio0DropCnt" },
   { { { J | JP, 0x19e } }, 32, drop, unstated( "EGQ_MESHMC_PRIO_1_DROP_CNT[0-1]" ), "FdaEgq#MeshmcPrio1DropCnt" },
   { { { J | JP, 0x1a0 } }, 32, drop, unstated( "EGQ_MESHMC_PRIO_2_DROP_CNT[0-1]" ), "FdaEgq#MeshmcPrio2DropCnt" },
   { { { J | JP, 0x1a2 } }, 32, drop, unstated( "EGQ_FAB_0_OVF_DROP_COUNT[0-1]" ), "FdaEgq#Fab0OvfDropCnt" },
   { { { J | JP, 0x1a4 } }, 32, drop, unstated( "EGQ_FAB_1_OVF_DROP_COUNT[0-1]" ), "FdaEgq#Fab1OvfDropCnt" },
   { { { J | JP, 0x1a6 } }, 32, drop, unstated( "EGQ_FAB_2_OVF_DROP_COUNT[0-1]" ), "FdaEgq#Fab2OvfDropCnt" },
   { { { J, 0x1b4 }, { JP, 0x1a8 } }, 32, drop, unstated( "EGQ_TDM_OVF_DROP_COUNT[0-1]" ), "FdaEgq#TdmOvfDropCnt" },
   { { { J, 0x1b6 }, { JP, 0x1aa } }, 32, drop, unstated( "EGQ_TDM_MESHMC_OVF_DROP_COUNT[0-1]" ),
      "FdaEgq#TdmMeshmcOvfDropCnt" },

   { { { QAX, 0x156 } }, 16, drop, "EGQ_IPT_DROP_CNT", "FdaEgq0IptDropCnt" },
   { { { QAX, 0x157 } }, 16, drop, unstated( "EGQ_TDM_DROP_CNT" ), "FdaEgq0TdmDropCnt" },
   { { { QAX, 0x158 } }, 16, drop, unstated( "EGQ_MESHMC_DROP_CNT" ), "FdaEgq0MeshmcDropCnt" },
   { { { QAX, 0x159 } }, 16, drop, unstated( "EGQ_FAB_DROP_CNT" ), "FdaEgq0FabDropCnt" },
   { { { QAX, 0x15a } }, 8, peak, "EGQ_MESHMC_FIFO_WM", "FdaEgq0MeshmcFifoWatermark" },
   { { { QAX, 0x15b } }, 6, peak, "EGQ_TDM_FIFO_WM", "FdaEgq0TdmFifoWatermark" },
   { { { QAX, 0x15c } }, 32, count, unstated( "EGQ_CELLS_IN_CNT" ), "FdaEgq0CellInCnt" },
   { { { QAX, 0x15e } }, 32, count, unstated( "EGQ_CELLS_IN_CNT_MESHMC" ), "FdaEgq0MeshmcCellInCnt" },
   { { { QAX, 0x160 } }, 32, count, unstated( "EGQ_CELLS_IN_CNT_TDM" ), "FdaEgq0TdmCellInCnt" },
   { { { QAX, 0x161 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_IPT" ), "FdaEgq0CellOutIptCnt" },
   { { { QAX, 0x162 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_FAB_PIPE_0-2" ), "FdaEgq0CellOutFabPipe#" },
   { { { QAX, 0x165 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_MESHMC" ), "FdaEgq0CellOutMeshmc" },
   { { { QAX, 0x166 } }, 32, count, unstated( "EGQ_CELLS_OUT_CNT_TDM" ), "FdaEgq0CellOutTdm" },
   { { { QAX, 0x167 } }, 32, drop, unstated( "EGQ_MESHMC_PRIO_0-2_DROP_CNT" ), "FdaEgq0MeshmcPrio#DropCnt" },
   { { { QAX, 0x16a } }, 32, drop, unstated( "EGQ_TDM_OVF_DROP_COUNT" ), "FdaEgq0TdmOvfDropCnt" },
   { { { QAX, 0x16b } }, 32, drop, unstated( "EGQ_TDM_MESHMC_OVF_DROP_COUNT" ), "FdaEgq0TdmMeshmcOvfDropCnt" },
};

// The step belongs to the row and not to a chip, which is why QAX has rows of its own for the
// discard counters. On J, counters A and B alternate: A is at 0x284, 0x286 and 0x288, B at 0x285,
// 0x287 and 0x289, and the next group starts at 0x28a. QAX lists only A, in a row from 0x1e6 to
// 0x1e8, so its next group starts at 0x1e9.
constexpr Reg fdr[] = {
   { { { J, 0x280 }, { JP, 0x28e }, { QAX, 0x1e2 } }, 32, count, "CELL_IN_CNT_TOTAL", "FdrCellInTotalCnt" },
   { { { J, 0x281 }, { JP, 0x28f }, { QAX, 0x1e3 } }, 32, count, unstated( "CELL_IN_CNT_P_1-3" ), "FdrP#CellCnt" },
   { { { J, 0x284 }, { JP, 0x292 } }, 32, drop, unstated( "FDR_FIFO_DISCARD_COUNTER_A_P_1-3" ), "FdrP#FifoDiscardA",
      { .step = 2 } },
   { { { QAX, 0x1e6 } }, 32, drop, unstated( "FDR_FIFO_DISCARD_COUNTER_A_P_1-3" ), "FdrP#FifoDiscardA" },
   { { { J, 0x285 }, { JP, 0x293 } }, 32, drop, unstated( "FDR_FIFO_DISCARD_COUNTER_B_P_1-3" ), "FdrP#FifoDiscardB",
      { .step = 2 } },
   { { { J, 0x28a }, { JP, 0x298 } }, 32, drop, unstated( "FDR_DISCARD_COUNTER_A_P_1-3" ), "FdrP#DiscardA",
      { .step = 2 } },
   { { { QAX, 0x1e9 } }, 32, drop, unstated( "FDR_DISCARD_COUNTER_A_P_1-3" ), "FdrP#DiscardA" },
   { { { J, 0x28b }, { JP, 0x299 } }, 32, drop, unstated( "FDR_DISCARD_COUNTER_B_P_1-3" ), "FdrP#DiscardB",
      { .step = 2 } },
};

// QAX lies 0xbd below J and JP throughout, as in 0x230 and 0x173 or 0x23c and 0x17f. Several
// registers still have two rows because the counter name differs: FdtIptDescCellCnt on J and JP is
// IptFdtDescCellCnt on QAX. Joining such rows would rename a counter on one side. The 41-bit byte
// count needs two words, hence the step from 0x23a to 0x23c.
constexpr Reg fdt[] = {
   { { { J | JP, 0x230 }, { QAX, 0x173 } }, 32, count, "TRANSMITTED_DATA_CELLS_COUNTER", "FdtTxDataCells" },
   { { { J | JP, unstated( 0x231 ) }, { QAX, unstated( 0x174 ) } }, 17, drop,
      unstated( "UNREACHABLE_DESTINATION_DISCARDED_CELLS_COUNTER" ), "FdtUnreachableDrops" },
   { { { J | JP, unstated( 0x234 ) } }, 32, count, unstated( "IPT_DESC_CELL_COUNTER" ), "FdtIptDescCellCnt",
      { .display = "Ipt-Fdt Desc Cell Cnt" } },
   { { { QAX, unstated( 0x177 ) } }, 32, count, unstated( "IPT_DESC_CELL_COUNTER" ), "IptFdtDescCellCnt",
      { .display = "Ipt-Fdt Desc Cell Cnt" } },
   { { { J | JP, unstated( 0x235 ) } }, 32, count, unstated( "IRE_DESC_CELL_COUNTER" ), "FdtIreDescCellCnt",
      { .display = "Ire-Fdt Desc Cell Cnt" } },
   { { { QAX, unstated( 0x178 ) } }, 32, count, unstated( "IRE_DESC_CELL_COUNTER" ), "IreFdtDescCellCnt",
      { .display = "Ire-Fdt Desc Cell Cnt" } },
   { { { J | JP, 0x236 } }, 32, count, "TDM_CELLS_COUNTER", "FdtTdmTxCellCnt", { .display = "Tdm Tx Cell Cnt" } },
   { { { QAX, 0x179 } }, 32, count, "TDM_CELLS_COUNTER", "TdmTxCellCnt" },
   { { { J | JP, unstated( 0x237 ) } }, 32, count, unstated( "LOCAL_TDM_CELLS_COUNTER" ), "FdtTdmTxLocalCellCnt",
      { .display = "Tdm Tx Local Cell Cnt" } },
   { { { QAX, unstated( 0x17a ) } }, 32, count, unstated( "LOCAL_TDM_CELLS_COUNTER" ), "TdmTxLocalCellCnt" },
   { { { J | JP, unstated( 0x23a ) }, { QAX, unstated( 0x17d ) } }, 41, count, unstated( "FABRIC_DATA_BYTE_CNT" ),
      "FdtFabricDataBytes" },
   { { { J | JP, 0x23c }, { QAX, 0x17f } }, 32, drop, unstated( "MIN_NUM_OF_LINKS_DROPS" ), "FdtMinNoLinksDrops" },
};

// The register is at 0x207 in each fsrd block, so the link range can't come from the address and
// is written into the names. That is why there are three tables with one row each instead of a
// shared one.
constexpr Reg links0To11[] = {
   { { { J | JP, 0x207 } }, 32, drop, "OUTPUT_DROP_COUNTER", "FabricCellDropDueToLinkDown011",
      { .display = "Fabric Cell Drop Due To Link Down 0-11" } },
};
// Meant for the second fsrd block, as the block table pairs them. Only the names differ from the
// table above.
constexpr Reg links12To23[] = {
   { { { J | JP, 0x207 } }, 32, drop, "OUTPUT_DROP_COUNTER", "FabricCellDropDueToLinkDown1223",
      { .display = "Fabric Cell Drop Due To Link Down 12-23" } },
};
// Used with fsrd2. A wrong pairing in the block table would still compile and report drops under
// the wrong links.
constexpr Reg links24To35[] = {
   { { { J | JP, 0x207 } }, 32, drop, "OUTPUT_DROP_COUNTER", "FabricCellDropDueToLinkDown2435",
      { .display = "Fabric Cell Drop Due To Link Down 24-35" } },
};

// The esem and glem tables both sit in edb0 and use the same names, such as REQUESTS_COUNTER and
// RequestCnt, so the extra strings are needed to tell them apart. esem is listed twice because its
// register prefix on JP is EDB_ESEM_0_ and not EDB_ESEM_. The second instances egq1 and epni1
// leave out QAX, and fsrd has no QAX entry at all. The chips given here should agree with those in
// the rows of the table, as with JA0, JA1 and JB0 for epni.
constexpr Block blocks[] = {
   { "edb0", J | QAX, esem, "@$Esem", "EDB_ESEM_", "Esem " },
   { "edb0", JP, esem, "@$Esem", "EDB_ESEM_0_", "Esem " },
   { "edb0", J | JP | QAX, glem, "@$Glem", "EDB_GLEM_", "Glem " },
   { "egq0", J | JP | QAX, egq },
   { "egq1", J | JP, egq },
   { "epni0", JA0 | JA1 | JB0 | JP | QAX, epni },
   { "epni1", JA0 | JA1 | JB0 | JP, epni },
   { "fcr0", J | JP | QAX, fcr },
   { "fct0", J | JP | QAX, fct },
   { "fda0", J | JP | QAX, fda },
   { "fdr0", J | JP | QAX, fdr },
   { "fdt0", J | JP | QAX, fdt },
   { "fsrd0", J | JP, links0To11 },
   { "fsrd1", J | JP, links12To23 },
   { "fsrd2", J | JP, links24To35 },
   { "fsrd3", JP, links0To11 },
};

} // namespace JerichoEdbToFsrd

// The span only points at the block table, which has static storage and so outlives any use of it.
// A new block is picked up without a change here, since the size is taken from the array.
constexpr std::span<Block const> jerichoEdbToFsrd = JerichoEdbToFsrd::blocks;

} // namespace KoraCounters::RegisterLines
