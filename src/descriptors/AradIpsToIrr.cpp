#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Reg ips[] = {
   { "MAX_ACTIVE_QUEUE_COUNT", "MaxActiveQueueCount", { { A, 0x154 } }, 18, peak },
   { "MAX_ACTIVE_QUEUE_COUNT", "MaxActiveQueueCount", { { AP, 0x157 } }, 18, peak,
      { .display = "Max Active Queue" } },
   { "ACTIVE_QUEUE_COUNT", "ActiveQueueCount", { { A, 0x155 } }, 18, level },
   { "ACTIVE_QUEUE_COUNT", "ActiveQueueCount", { { AP, 0x158 } }, 18, level, { .display = "Active Queue" } },
   { "FSMRQ_DELAY_COUNTER", "FsmrqDelayCtr", { { A, 0x157 }, { AP, 0x15a } }, 16, peak },
   { "FCR_CREDIT_COUNTER", "FcrCreditCtr", { { A, 0x162 }, { AP, 0x165 } }, 32, count },
   { "GLOBAL_CREDIT_COUNTER", "GlobalCreditCtr", { { A, 0x163 }, { AP, 0x166 } }, 32, count },
   { "GLOBAL_FLOW_STATUS_COUNTER", "GlobalFlowStatusCtr", { { A, 0x164 }, { AP, 0x167 } }, 32, count },
   { "FSMRQ_FLOW_STATUS_COUNTER", "FsmrqFlowStatusCtr", { { A, 0x165 }, { AP, 0x168 } }, 32, count },
   { "GLOBAL_IQM_REPORT_COUNTER", "GlblIqmRprtCtr", { { A, 0x166 }, { AP, 0x169 } }, 32, count },
   { "PROGRAMMABLE_IQM_REPORT_COUNTER", "PrgIqmRprtCtr", { { A, 0x167 }, { AP, 0x16a } }, 32, count },
   { "CRWD_EVENT_COUNTER", "CrwdCtr", { { A, 0x168 }, { AP, 0x16b } }, 32, count },
   { "RETURNED_CREDIT_COUNTER", "ReturnedCreditCount", { { A, 0x16b }, { AP, 0x16e } }, 32, count },
   { "INS_FSMRQ_DELAY_COUNTER", "InsFsmrqDelayCtr", { { A, 0x170 }, { AP, 0x173 } }, 16, level },
   { "DEQ_CMD_BYTE_COUNTER", "DeqCmdByteCtr", { { A | AP, 0x18f } }, 32, count },
   { "DEQ_CMD_COUNTER", "DeqCmdCtr", { { A | AP, 0x190 } }, 32, count },
   { "BFMC_1-3_CREDIT_COUNTER", "Bfmc#CreditCtr", { { A | AP, 0x1a5 } }, 32, count },
};

constexpr Reg ipt[] = {
   { "CRC_ERROR_COUNTER", "IptCrcErrCnt", { { A | AP, 0x1cf } }, 32, drop, { .display = "CRC Error Counter" } },
   { "CRC_ERR_DEL_BUFF_CNT", "CrcErrDelBuffCnt", { { A | AP, 0x1fb } }, 32, drop },
   { "CPU_DEL_BUFF_CNT", "CpuDelBuffCnt", { { A | AP, 0x1fc } }, 32, count },
   { "CPU_REL_BUFF_CNT", "CpuRelBuffCnt", { { A | AP, 0x1fd } }, 32, count },
   { "CFG_EVENT_CNT", "CfgEventCnt", { { A | AP, 0x224 } }, 32, count },
   { "GCI_CNT", "GciCnt", { { A | AP, 0x225 } }, 32, count },
   { "ENQ_PKT_CNT", "EnqPktCntIpt", { { A | AP, 0x226 } }, 32, count },
   { "EGQ_PKT_CNT", "EgqPktCnt", { { A | AP, 0x227 } }, 32, count },
   { "FDT_PKT_CNT", "FdtPktCnt", { { A | AP, 0x228 } }, 32, count },
   { "CFG_BYTE_CNT", "CfgByteCnt", { { A | AP, 0x229 } }, 47, count },
};

constexpr Field irrRejects[] = {
   { "RjctSnErrPktCnt", 0, 15, "Reject Sequence Number Error Pkt Cnt" },
   { "RjctMcErrPktCnt", 16, 31, "Reject Mc Irr Fifo Pkt Cnt" },
};
constexpr Field idrRejects[] = {
   { "RjctRsrcErrPktCnt", 0, 15, "Reject Resource Error Idr Pkt Cnt" },
   { "RjctQnvalidErrPktCnt", 16, 31, "Reject Queue Not Valid Pkt Cnt" },
};

constexpr Reg iqm[] = {
   { "GLOBAL_RESOURCE_COUNTERS_BD", "OcBdCount", { { A | AP, 0x203 } }, 21, level,
      { .display = "Global Resource Counters BD (Occupied)" } },
   { "GLOBAL_RESOURCE_COUNTERS_BD_2", "FrBdCount", { { A | AP, 0x204 } }, 21, level,
      { .display = "Global Resource Counters BD2 (Free)" } },
   { "OCCUPIED_UNICAST_DBUFFS_COUNTER", "OcDbCountUc", { { A | AP, 0x205 } }, 21, level },
   { "FREE_UNICAST_DBUFFS_COUNTER", "FrDbCountUc", { { A | AP, 0x206 } }, 21, level,
      { .display = "Free Unicast Dbuff" } },
   { "FREE_FULL_MULTICAST_DBUFFS_COUNTER", "FrDbCountFlmc", { { A | AP, 0x207 } }, 19, level,
      { .display = "Free Full Multicast Dbuff" } },
   { "FREE_MINI_MULTICAST_DBUFFS_COUNTER", "FrDbCountMnmc", { { A | AP, 0x208 } }, 17, level,
      { .display = "Free Mini Multicast Dbuff" } },
   { "ENQUEUE_PACKET_COUNTER", "EnqPktCnt", { { A | AP, 0x20d } }, 32, count },
   { "DEQUEUE_PACKET_COUNTER", "DeqPktCnt", { { A | AP, 0x20e } }, 32, count },
   { "TOTAL_DISCARDED_PACKET_COUNTER", "TotDscrdPktCnt", { { A | AP, 0x20f } }, 32, count },
   { "DELETED_PACKET_COUNTER", "DeqDeletePktCnt", { { A | AP, 0x210 } }, 32, count },
   { "ISP_PACKET_COUNTER", "IspPktCnt", { { A | AP, 0x211 } }, 32, count },
   { "ECN_DSCRD_MSK_PACKET_COUNTER", "EcnDscrdMskPktCnt", { { A | AP, 0x212 } }, 32, count },
   { "QUEUE_ENQUEUE_PACKET_COUNTER", "QEnqPktCnt", { { A | AP, 0x213 } }, 32, count },
   { "QUEUE_DEQUEUE_PACKET_COUNTER", "QDeqPktCnt", { { A | AP, 0x214 } }, 32, count },
   { "QUEUE_TOTAL_DISCARDED_PACKET_COUNTER", "QTotDscrdPktCnt", { { A | AP, 0x215 } }, 32, count },
   { "QUEUE_DELETED_PACKET_COUNTER", "QDeqDeletePktCnt", { { A | AP, 0x216 } }, 32, count },
   { "IRR_ERROR_REJECTED_PACKET_COUNTERS", "IqmIrrErrorRejectedPacketCounters", { { A | AP, 0x219 } }, 32, drop,
      { .display = "Iqm Irr Error Rejected Packet Counters", .fields = irrRejects } },
   { "IDR_ERROR_REJECT_PACKET_COUNTERS", "IqmIdrErrorRejectedPacketCounters", { { A | AP, 0x21a } }, 32, drop,
      { .display = "Iqm Idr Error Rejected Packet Counters", .fields = idrRejects } },
   { "VSQ_ENQUEUE_PACKET_COUNTER", "VsqEnqPktCnt", { { A | AP, 0x220 } }, 32, count },
   { "VSQ_DEQUEUE_PACKET_COUNTER", "VsqDeqPktCnt", { { A | AP, 0x221 } }, 32, count },
   { "ENQUEUE_BYTE_COUNTER", "EnqByteCnt", { { A | AP, 0x225 } }, 32, count },
   { "DEQUEUE_BYTE_COUNTER", "DeqByteCnt", { { A | AP, 0x226 } }, 32, count },
   { "TOT_DSCRD_BYTE_COUNTER", "TotDscrdByteCnt", { { A | AP, 0x227 } }, 32, count },
   { "CNM_PCKT_CNT", "CnmPktCnt", { { A | AP, 0x229 } }, 16, count, { .display = "Cnm Pkt" } },
   { "RJCT_CNM_PCKT_CNT", "RjctCnmPktCnt", { { A | AP, 0x22a } }, 16, drop },
   { "DYN_REJECT_PACKET_COUNTERS", "RjctDynSpacePktCnt", { { A | AP, 0x22b } }, 16, drop,
      { .display = "Dyn Reject Packet" } },
   { "CNI_PACKET_COUNTERS", "CniPktCnt", { { A | AP, 0x22c } }, 32, count, { .display = "Cni Packet" } },
   { "DRAM_DYN_SIZE_CNT", "DramDynSize", { { A | AP, 0x22d } }, 29, level },
   { "BUFF_DYN_SIZE_CNT", "BuffDynSize", { { A | AP, 0x22e } }, 21, level },
   { "BDB_DYN_SIZE_CNT", "BdbDynSize", { { A | AP, 0x22f } }, 19, level },
   { "GLOBAL_RESOURCE_COUNTERS_2", "OcBdbCount", { { A | AP, 0x230 } }, 18, level },
};

constexpr Reg fct[] = {
   { "TRANSMITTED_CONTROL_CELLS_COUNTER", "CtrlCellCnt", { { A | AP, 0x120 } }, 32, count },
   { "LOCAL_ROUTE_CELLS_COUNTER", "LocalRtCellCnt", { { A | AP, 0x122 } }, 32, count },
   { "TRANSMITTED_FS_CELLS_COUNTER", "FsCellCnt", { { A | AP, 0x125 } }, 32, count },
   { "TRANSMITTED_CR_CELLS_COUNTER", "CrCellCnt", { { A | AP, 0x126 } }, 32, count },
};

constexpr Reg ire[] = {
   { "REGI_PACKET_COUNTER", "RegiPC", { { A | AP, 0x159 } }, 64, count },
   { "CPU_PACKET_COUNTER", "CpuPC", { { A | AP, 0x161 } }, 64, count },
   { "OLP_PACKET_COUNTER", "OlpPC", { { A | AP, 0x163 } }, 64, count },
   { "OAMP_PACKET_COUNTER", "OampPC", { { A | AP, 0x165 } }, 64, count },
   { "CPU_CREDITS_CNT", "CpuCredits", { { A | AP, 0x167 } }, 32, count },
   { "OLP_CREDITS_CNT", "OlpCredits", { { A | AP, 0x168 } }, 32, count },
   { "OAMP_CREDITS_CNT", "OampCredits", { { A | AP, 0x169 } }, 32, count },
   { "RCY_PACKET_COUNTER", "RcyPC", { { A | AP, 0x170 } }, 64, count },
   { "RCY_CREDITS_CNT", "RcyCredits", { { A | AP, 0x172 } }, 32, count },
   { "NIF_PACKET_COUNTER", "NifPC", { { A | AP, 0x174 } }, 64, count },
   { "NIF_CREDITS_CNT", "NifCredits", { { A | AP, 0x176 } }, 32, count },
   { "FDT_CREDITS_CNT", "FdtCredits", { { A | AP, 0x178 } }, 32, count },
};

constexpr Reg idr[] = {
   { "MMU_DESC_CREDITS_CNT", "MmuDescCredits", { { A | AP, 0x193 } }, 32, count },
   { "RECEIVED_PACKETS_CNT(0-3)", "RcvdPktsCnt#", { { A | AP, 0x1c0 } }, 64, count,
      { .display = "Received Packet#", .step = 2 } },
   { "DISCARDED_PACKETS_CNT(0-3)", "DiscardedPktsCnt#", { { A | AP, 0x1c8 } }, 64, drop,
      { .display = "Discarded Packet#", .step = 2 } },
   { "RECEIVED_OCTETS_CNT(0-3)", "RcvdOctCnt#", { { A | AP, 0x1d0 } }, 64, count,
      { .display = "Received Octet#", .step = 2 } },
   { "DISCARDED_OCTETS_CNT(0-3)", "DiscardedOctCnt#", { { A | AP, 0x1d8 } }, 64, drop,
      { .display = "Discarded Octet#", .step = 2 } },
   { "MCDA_CBL_STAT_CTR", "McdaCblStatCtr", { { A | AP, 0x306 } }, 36, count },
   { "MCDA_EBL_STAT_CTR", "McdaEblStatCtr", { { A | AP, 0x308 } }, 36, count },
   { "MCDB_CBL_STAT_CTR", "McdbCblStatCtr", { { A | AP, 0x30b } }, 36, count },
   { "MCDB_EBL_STAT_CTR", "McdbEblStatCtr", { { A | AP, 0x30d } }, 36, count },
};

constexpr Reg irr[] = {
   { "IDR_READY_CLKS_CNT", "IdrReadyClks", { { A | AP, 0x160 } }, 32, count },
   { "IQM_CREDITS_CNT", "IqmCredits", { { A | AP, 0x161 } }, 32, count },
   { "IQM_DATA_READY_CLKS_CNT", "IqmDataReadyClksCnt", { { A | AP, 0x162 } }, 32, count,
      { .display = "Iqm Data Ready Clks Cnt" } },
   { "IRR_CREDITS_CNT", "IrrCredits", { { A | AP, 0x163 } }, 32, count },
   { "UC_FIFO_FULL_DROP_CNT", "UcFifoFullDrop", { { A | AP, 0x164 } }, 32, drop },
   { "UC_FIFO_SNOOP_DROP_CNT", "UcFifoSnoopDropCnt", { { AP, 0x165 } }, 32, drop,
      { .display = "Uc Fifo Snoop Drop Cnt" } },
   { "UC_FIFO_MIRROR_DROP_CNT", "UcFifoMirrorDropCnt", { { AP, 0x166 } }, 32, drop,
      { .display = "Uc Fifo Mirror Drop Cnt" } },
   { "", "IngrReplFifoDrop", { { A | AP, 0x168 } }, 32, drop, { .display = "Ingr Repl Fifo Drop" } },
};

constexpr Block blocks[] = {
   { "ips", A | AP, ips },
   { "ipt", A | AP, ipt },
   { "iqm", A | AP, iqm },
   { "fct", A | AP, fct },
   { "ire", A | AP, ire },
   { "idr", A | AP, idr },
   { "irr", A | AP, irr },
};

} // namespace

constexpr std::span<Block const> aradIpsToIrr = blocks;

} // namespace KoraCounters::RegisterLines
