/*
 * Describes the counters of seven blocks, from ips to irr, as constant register tables. Rows carry
 * one address for A and AP together, an address for each, or an address for just one of them. Two
 * registers that pack a pair of counters also point to field tables. The blocks array names the
 * block for each table, and aradIpsToIrr passes them to aradBlocks, which joins them with the
 * other groups. The order of rows and blocks decides the counters' slots, so a new row moves the
 * ones behind it.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace AradIpsToIrr {

// A row with two addresses is one counter that sits in different places for A and AP. Where they
// differ, AP's address is 3 higher: FSMRQ_DELAY_COUNTER is at 0x157 for A and 0x15a for AP. AP's
// 0x157 is MAX_ACTIVE_QUEUE_COUNT, so A's address would read another counter there. The two queue
// counts have separate rows because their displays differ; each name still occurs once a revision.
// From 0x18f on the addresses agree. BFMC_1-3 numbers its elements from 1, not 0.
constexpr Reg ips[] = {
   { { { A, 0x154 } }, 18, peak, "MAX_ACTIVE_QUEUE_COUNT" },
   { { { AP, 0x157 } }, 18, peak, "MAX_ACTIVE_QUEUE_COUNT", { .display = "Max Active Queue" } },
   { { { A, 0x155 } }, 18, level, "ACTIVE_QUEUE_COUNT" },
   { { { AP, 0x158 } }, 18, level, "ACTIVE_QUEUE_COUNT", { .display = "Active Queue" } },
   { { { A, 0x157 }, { AP, 0x15a } }, 16, peak, "FSMRQ_DELAY_COUNTER", "FsmrqDelayCtr" },
   { { { A, 0x162 }, { AP, 0x165 } }, 32, count, "FCR_CREDIT_COUNTER", "FcrCreditCtr" },
   { { { A, 0x163 }, { AP, 0x166 } }, 32, count, "GLOBAL_CREDIT_COUNTER", "GlobalCreditCtr" },
   { { { A, 0x164 }, { AP, 0x167 } }, 32, count, "GLOBAL_FLOW_STATUS_COUNTER", "GlobalFlowStatusCtr" },
   { { { A, 0x165 }, { AP, 0x168 } }, 32, count, "FSMRQ_FLOW_STATUS_COUNTER", "FsmrqFlowStatusCtr" },
   { { { A, 0x166 }, { AP, 0x169 } }, 32, count, "GLOBAL_IQM_REPORT_COUNTER", "GlblIqmRprtCtr" },
   { { { A, 0x167 }, { AP, 0x16a } }, 32, count, "PROGRAMMABLE_IQM_REPORT_COUNTER", "PrgIqmRprtCtr" },
   { { { A, 0x168 }, { AP, 0x16b } }, 32, count, "CRWD_EVENT_COUNTER", "CrwdCtr" },
   { { { A, 0x16b }, { AP, 0x16e } }, 32, count, "RETURNED_CREDIT_COUNTER", "ReturnedCreditCount" },
   { { { A, 0x170 }, { AP, 0x173 } }, 16, level, "INS_FSMRQ_DELAY_COUNTER", "InsFsmrqDelayCtr" },
   { { { A | AP, 0x18f } }, 32, count, "DEQ_CMD_BYTE_COUNTER", "DeqCmdByteCtr" },
   { { { A | AP, 0x190 } }, 32, count, "DEQ_CMD_COUNTER", "DeqCmdCtr" },
   { { { A | AP, 0x1a5 } }, 32, count, "BFMC_1-3_CREDIT_COUNTER", "Bfmc#CreditCtr" },
};

// EnqPktCntIpt needs its suffix: iqm has an EnqPktCnt, and a name may occur just once a revision.
constexpr Reg ipt[] = {
   { { { A | AP, 0x1cf } }, 32, drop, "CRC_ERROR_COUNTER", "IptCrcErrCnt", { .display = "CRC Error Counter" } },
   { { { A | AP, 0x1fb } }, 32, drop, "CRC_ERR_DEL_BUFF_CNT" },
   { { { A | AP, 0x1fc } }, 32, count, "CPU_DEL_BUFF_CNT" },
   { { { A | AP, 0x1fd } }, 32, count, "CPU_REL_BUFF_CNT" },
   { { { A | AP, 0x224 } }, 32, count, "CFG_EVENT_CNT" },
   { { { A | AP, 0x225 } }, 32, count, "GCI_CNT" },
   { { { A | AP, 0x226 } }, 32, count, "ENQ_PKT_CNT", "EnqPktCntIpt" },
   { { { A | AP, 0x227 } }, 32, count, "EGQ_PKT_CNT" },
   { { { A | AP, 0x228 } }, 32, count, "FDT_PKT_CNT" },
   { { { A | AP, 0x229 } }, 47, count, "CFG_BYTE_CNT" },
};

// Bit bounds are inclusive, and fields must ascend without overlap. A raw value of 0x00030005
// gives 5 for RjctSnErrPktCnt, from bits 0 to 15, and 3 for RjctMcErrPktCnt, from bits 16 to 31.
// Each half reaches 65535.
constexpr Field irrRejects[] = {
   { "RjctSnErrPktCnt", 0, 15, "Reject Sequence Number Error Pkt Cnt" },
   { "RjctMcErrPktCnt", 16, 31, "Reject Mc Irr Fifo Pkt Cnt" },
};
// The same split as in irrRejects, for the register at 0x21a: a raw value of 0x00020000 means 0
// resource errors and 2 packets under RjctQnvalidErrPktCnt.
constexpr Field idrRejects[] = {
   { "RjctRsrcErrPktCnt", 0, 15, "Reject Resource Error Idr Pkt Cnt" },
   { "RjctQnvalidErrPktCnt", 16, 31, "Reject Queue Not Valid Pkt Cnt" },
};

// Occupied and free amounts are of kind level because they fall as well as rise, so summing their
// readings would mean nothing. Packet and byte totals are count or drop. The registers at 0x219
// and 0x21a hold two counters each and therefore name their fields. Slots are numbered register
// first, then its fields, so a field added there moves the counters after it just as a new row
// would.
constexpr Reg iqm[] = {
   { { { A | AP, 0x203 } }, 21, level, "GLOBAL_RESOURCE_COUNTERS_BD", "OcBdCount",
      { .display = "Global Resource Counters BD (Occupied)" } },
   { { { A | AP, 0x204 } }, 21, level, "GLOBAL_RESOURCE_COUNTERS_BD_2", "FrBdCount",
      { .display = "Global Resource Counters BD2 (Free)" } },
   { { { A | AP, 0x205 } }, 21, level, "OCCUPIED_UNICAST_DBUFFS_COUNTER", "OcDbCountUc" },
   { { { A | AP, 0x206 } }, 21, level, "FREE_UNICAST_DBUFFS_COUNTER", "FrDbCountUc",
      { .display = "Free Unicast Dbuff" } },
   { { { A | AP, 0x207 } }, 19, level, "FREE_FULL_MULTICAST_DBUFFS_COUNTER", "FrDbCountFlmc",
      { .display = "Free Full Multicast Dbuff" } },
   { { { A | AP, 0x208 } }, 17, level, "FREE_MINI_MULTICAST_DBUFFS_COUNTER", "FrDbCountMnmc",
      { .display = "Free Mini Multicast Dbuff" } },
   { { { A | AP, 0x20d } }, 32, count, "ENQUEUE_PACKET_COUNTER", "EnqPktCnt" },
   { { { A | AP, 0x20e } }, 32, count, "DEQUEUE_PACKET_COUNTER", "DeqPktCnt" },
   { { { A | AP, 0x20f } }, 32, count, "TOTAL_DISCARDED_PACKET_COUNTER", "TotDscrdPktCnt" },
   { { { A | AP, 0x210 } }, 32, count, "DELETED_PACKET_COUNTER", "DeqDeletePktCnt" },
   { { { A | AP, 0x211 } }, 32, count, "ISP_PACKET_COUNTER", "IspPktCnt" },
   { { { A | AP, 0x212 } }, 32, count, "ECN_DSCRD_MSK_PACKET_COUNTER", "EcnDscrdMskPktCnt" },
   { { { A | AP, 0x213 } }, 32, count, "QUEUE_ENQUEUE_PACKET_COUNTER", "QEnqPktCnt" },
   { { { A | AP, 0x214 } }, 32, count, "QUEUE_DEQUEUE_PACKET_COUNTER", "QDeqPktCnt" },
   { { { A | AP, 0x215 } }, 32, count, "QUEUE_TOTAL_DISCARDED_PACKET_COUNTER", "QTotDscrdPktCnt" },
   { { { A | AP, 0x216 } }, 32, count, "QUEUE_DELETED_PACKET_COUNTER", "QDeqDeletePktCnt" },
   { { { A | AP, 0x219 } }, 32, drop, "IRR_ERROR_REJECTED_PACKET_COUNTERS", "IqmIrrErrorRejectedPacketCounters",
      { .display = "Iqm Irr Error Rejected Packet Counters", .fields = irrRejects } },
   { { { A | AP, 0x21a } }, 32, drop, "IDR_ERROR_REJECT_PACKET_COUNTERS", "IqmIdrErrorRejectedPacketCounters",
      { .display = "Iqm Idr Error Rejected Packet Counters", .fields = idrRejects } },
   { { { A | AP, 0x220 } }, 32, count, "VSQ_ENQUEUE_PACKET_COUNTER", "VsqEnqPktCnt" },
   { { { A | AP, 0x221 } }, 32, count, "VSQ_DEQUEUE_PACKET_COUNTER", "VsqDeqPktCnt" },
   { { { A | AP, 0x225 } }, 32, count, "ENQUEUE_BYTE_COUNTER", "EnqByteCnt" },
   { { { A | AP, 0x226 } }, 32, count, "DEQUEUE_BYTE_COUNTER", "DeqByteCnt" },
   { { { A | AP, 0x227 } }, 32, count, "TOT_DSCRD_BYTE_COUNTER", "TotDscrdByteCnt" },
   { { { A | AP, 0x229 } }, 16, count, "CNM_PCKT_CNT", "CnmPktCnt", { .display = "Cnm Pkt" } },
   { { { A | AP, 0x22a } }, 16, drop, "RJCT_CNM_PCKT_CNT", "RjctCnmPktCnt" },
   { { { A | AP, 0x22b } }, 16, drop, "DYN_REJECT_PACKET_COUNTERS", "RjctDynSpacePktCnt",
      { .display = "Dyn Reject Packet" } },
   { { { A | AP, 0x22c } }, 32, count, "CNI_PACKET_COUNTERS", "CniPktCnt", { .display = "Cni Packet" } },
   { { { A | AP, 0x22d } }, 29, level, "DRAM_DYN_SIZE_CNT", "DramDynSize" },
   { { { A | AP, 0x22e } }, 21, level, "BUFF_DYN_SIZE_CNT", "BuffDynSize" },
   { { { A | AP, 0x22f } }, 19, level, "BDB_DYN_SIZE_CNT", "BdbDynSize" },
   { { { A | AP, 0x230 } }, 18, level, "GLOBAL_RESOURCE_COUNTERS_2", "OcBdbCount" },
};

// The addresses have holes, at 0x121, 0x123 and 0x124, so no range could stand for these rows.
constexpr Reg fct[] = {
   { { { A | AP, 0x120 } }, 32, count, "TRANSMITTED_CONTROL_CELLS_COUNTER", "CtrlCellCnt" },
   { { { A | AP, 0x122 } }, 32, count, "LOCAL_ROUTE_CELLS_COUNTER", "LocalRtCellCnt" },
   { { { A | AP, 0x125 } }, 32, count, "TRANSMITTED_FS_CELLS_COUNTER", "FsCellCnt" },
   { { { A | AP, 0x126 } }, 32, count, "TRANSMITTED_CR_CELLS_COUNTER", "CrCellCnt" },
};

// A 64-bit counter takes two addresses, a 32-bit one a single address: CPU_PACKET_COUNTER fills
// 0x161 and 0x162 and OLP_PACKET_COUNTER starts at 0x163, while the credit counters at 0x167,
// 0x168 and 0x169 follow each other directly.
constexpr Reg ire[] = {
   { { { A | AP, 0x159 } }, 64, count, "REGI_PACKET_COUNTER", "RegiPC" },
   { { { A | AP, 0x161 } }, 64, count, "CPU_PACKET_COUNTER", "CpuPC" },
   { { { A | AP, 0x163 } }, 64, count, "OLP_PACKET_COUNTER", "OlpPC" },
   { { { A | AP, 0x165 } }, 64, count, "OAMP_PACKET_COUNTER", "OampPC" },
   { { { A | AP, 0x167 } }, 32, count, "CPU_CREDITS_CNT", "CpuCredits" },
   { { { A | AP, 0x168 } }, 32, count, "OLP_CREDITS_CNT", "OlpCredits" },
   { { { A | AP, 0x169 } }, 32, count, "OAMP_CREDITS_CNT", "OampCredits" },
   { { { A | AP, 0x170 } }, 64, count, "RCY_PACKET_COUNTER", "RcyPC" },
   { { { A | AP, 0x172 } }, 32, count, "RCY_CREDITS_CNT", "RcyCredits" },
   { { { A | AP, 0x174 } }, 64, count, "NIF_PACKET_COUNTER", "NifPC" },
   { { { A | AP, 0x176 } }, 32, count, "NIF_CREDITS_CNT", "NifCredits" },
   { { { A | AP, 0x178 } }, 32, count, "FDT_CREDITS_CNT", "FdtCredits" },
};

// The elements of the ranges are 64 bits wide, hence .step = 2: RECEIVED_PACKETS_CNT(0-3) lies at
// 0x1c0, 0x1c2, 0x1c4 and 0x1c6, and the next row starts at 0x1c8. At a step of 1, element 1 would
// begin in the second half of element 0.
constexpr Reg idr[] = {
   { { { A | AP, 0x193 } }, 32, count, "MMU_DESC_CREDITS_CNT", "MmuDescCredits" },
   { { { A | AP, 0x1c0 } }, 64, count, "RECEIVED_PACKETS_CNT(0-3)", "RcvdPktsCnt#",
      { .display = "Received Packet#", .step = 2 } },
   { { { A | AP, 0x1c8 } }, 64, drop, "DISCARDED_PACKETS_CNT(0-3)", "DiscardedPktsCnt#",
      { .display = "Discarded Packet#", .step = 2 } },
   { { { A | AP, 0x1d0 } }, 64, count, "RECEIVED_OCTETS_CNT(0-3)", "RcvdOctCnt#",
      { .display = "Received Octet#", .step = 2 } },
   { { { A | AP, 0x1d8 } }, 64, drop, "DISCARDED_OCTETS_CNT(0-3)", "DiscardedOctCnt#",
      { .display = "Discarded Octet#", .step = 2 } },
   { { { A | AP, 0x306 } }, 36, count, "MCDA_CBL_STAT_CTR" },
   { { { A | AP, 0x308 } }, 36, count, "MCDA_EBL_STAT_CTR" },
   { { { A | AP, 0x30b } }, 36, count, "MCDB_CBL_STAT_CTR" },
   { { { A | AP, 0x30d } }, 36, count, "MCDB_EBL_STAT_CTR" },
};

// The rows at 0x165 and 0x166 are for AP alone. Each pushes the slots of later counters up by one
// for AP and leaves A's as they are.
constexpr Reg irr[] = {
   { { { A | AP, 0x160 } }, 32, count, "IDR_READY_CLKS_CNT", "IdrReadyClks" },
   { { { A | AP, 0x161 } }, 32, count, "IQM_CREDITS_CNT", "IqmCredits" },
   { { { A | AP, 0x162 } }, 32, count, "IQM_DATA_READY_CLKS_CNT", { .display = "Iqm Data Ready Clks Cnt" } },
   { { { A | AP, 0x163 } }, 32, count, "IRR_CREDITS_CNT", "IrrCredits" },
   { { { A | AP, 0x164 } }, 32, drop, "UC_FIFO_FULL_DROP_CNT", "UcFifoFullDrop" },
   { { { AP, 0x165 } }, 32, drop, "UC_FIFO_SNOOP_DROP_CNT", { .display = "Uc Fifo Snoop Drop Cnt" } },
   { { { AP, 0x166 } }, 32, drop, "UC_FIFO_MIRROR_DROP_CNT", { .display = "Uc Fifo Mirror Drop Cnt" } },
   { { { A | AP, 0x168 } }, 32, drop, "", "IngrReplFifoDrop", { .display = "Ingr Repl Fifo Drop" } },
};

// No line adds a prefix, so the names in the rows must differ across all seven tables. Addresses
// may repeat between blocks: 0x163 is a different counter in ips, ire and irr.
constexpr Block blocks[] = {
   { "ips", A | AP, ips },
   { "ipt", A | AP, ipt },
   { "iqm", A | AP, iqm },
   { "fct", A | AP, fct },
   { "ire", A | AP, ire },
   { "idr", A | AP, idr },
   { "irr", A | AP, irr },
};

} // namespace AradIpsToIrr

// The span points into blocks, which has static storage and so lives as long as the program.
// Without BlockGroups.h included above, this constant would be local to the file and aradBlocks
// couldn't link to it.
constexpr std::span<Block const> aradIpsToIrr = AradIpsToIrr::blocks;

} // namespace KoraCounters::RegisterLines
