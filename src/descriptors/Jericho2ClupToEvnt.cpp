/*
 * Describes the counters, fill levels and discard reasons of the blocks from clup to evnt, as
 * constant tables. Field tables name bit ranges, register rows point to them and add addresses per
 * chip, and the block list at the end joins register arrays to block names and chips. Where J2 and
 * J2C differ in field names, widths or kinds there are paired tables or rows, so an edit often has
 * to be weighed for both. Two templates build the field tables of the FIFO level registers from a
 * bit width. A single span hands the block list to the code that expands it.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/DiscardReasons.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2ClupToEvnt {

// The mask keeps the low three bits, so the value runs from 0 to 7. It is a level, a present value
// rather than a running count.
constexpr Reg clup[] = { { { { J2C, 0x215 } }, 32, level, "TS_CFG_NUM_OF_SAMP", { .mask = 0x7 } } };

// One row serves four chips because the width, kind and 9-bit mask agree and just the address
// differs. crps1 is listed for J2 and J2CP, so the Q2A and J2C addresses matter to crps0 alone.
constexpr Reg crps[] = {
   { { { J2, 0x138 }, { Q2A, 0x13c }, { J2CP, 0x178 }, { J2C, 0x17d } }, 32, level, "CRPS_DMA_FIFO_STATUS[0-1]",
      { .mask = 0x1ff } },
};

// Names 32 of the register's 192 bits; the rest have no field here. The fourth value is the
// display text.
constexpr Field iteDebug[] = {
   { "PACKET_DISCARD", 48, 63, "ItePacketDiscard" },
   { "PACKET_ERROR", 64, 79, "ItePacketError" },
};
// On J2C the error field is 32 bits wide instead of 16 and begins at bit 128, beyond the end of
// the J2 field, so the J2 table cannot be reused.
constexpr Field iteDebugJ2c[] = { { "PACKET_ERROR", 128, 159, "ItePacketError" } };
// Three 32-bit counters side by side, which matches the row's width of 96 bits.
constexpr Field noReadWhenReady[] = {
   { "PKP2BEC_NO_READ_CLOCKS_COUNTER", 0, 31 },
   { "MMU2BTC_NO_READ_CLOCKS_COUNTER", 32, 63 },
   { "PKUP_DFIF_NO_READ_CLOCKS_COUNTER", 64, 95 },
};
// Same bit ranges as the J2 table. The first two names differ by an underscore, PKP2_BEC against
// PKP2BEC, and that alone is why a second table exists.
constexpr Field noReadWhenReadyJ2c[] = {
   { "PKP2_BEC_NO_READ_CLOCKS_COUNTER", 0, 31 },
   { "MMU2_BTC_NO_READ_CLOCKS_COUNTER", 32, 63 },
   { "PKUP_DFIF_NO_READ_CLOCKS_COUNTER", 64, 95 },
};
// Eight counters of 32 bits fill the 256-bit register without a gap, so a field's place in the
// list times 32 is its first bit: the sixth, at index 5, starts at 160.
constexpr Field notOutReady[] = {
   { "RX_CFIF_NOT_OUT_READY_CLOCKS_COUNTER", 0, 31 },
   { "WCF_NOT_OUT_READY_CLOCKS_COUNTER", 32, 63 },
   { "PKP2BEC_NOT_OUT_READY_CLOCKS_COUNTER", 64, 95 },
   { "BDQ_NOT_OUT_READY_CLOCKS_COUNTER", 96, 127 },
   { "DBDF_NOT_OUT_READY_CLOCKS_COUNTER", 128, 159 },
   { "MMU2BTC_NOT_OUT_READY_CLOCKS_COUNTER", 160, 191 },
   { "BTC2PKUP_NOT_OUT_READY_CLOCKS_COUNTER", 192, 223 },
   { "DQM2DDP_PTR_FIF_NOT_OUT_READY_CLOCKS_COUNTER", 224, 255 },
};
// Repeats the J2 layout bit for bit with four names spelled differently. A change to a bit range
// that holds for both chips has to be made in both tables.
constexpr Field notOutReadyJ2c[] = {
   { "RX_CFIF_NOT_OUT_READY_CLOCKS_COUNTER", 0, 31 },
   { "WCF_NOT_OUT_READY_CLOCKS_COUNTER", 32, 63 },
   { "PKP2_BEC_NOT_OUT_READY_CLOCKS_COUNTER", 64, 95 },
   { "BDQ_NOT_OUT_READY_CLOCKS_COUNTER", 96, 127 },
   { "DBDF_NOT_OUT_READY_CLOCKS_COUNTER", 128, 159 },
   { "MMU2_BTC_NOT_OUT_READY_CLOCKS_COUNTER", 160, 191 },
   { "BTC2_PKUP_NOT_OUT_READY_CLOCKS_COUNTER", 192, 223 },
   { "DQM2_DDP_PTR_FIF_NOT_OUT_READY_CLOCKS_COUNTER", 224, 255 },
};
// Fourteen 32-bit clock counters make up the 448-bit register. One entry among them, at bits 192
// to 223, is named for clocks spent almost empty rather than not ready, so the fields do not all
// measure the same condition.
constexpr Field txiNotReady[] = {
   { "DBDF_NOT_IN_READY_CLOCKS_COUNTER", 0, 31 },
   { "PKP2BEC_NOT_IN_READY_CLOCKS_COUNTER", 32, 63 },
   { "WCF_NOT_IN_READY_CLOCKS_COUNTER", 64, 95 },
   { "BEC_WAIT_FIF_NOT_IN_READY_CLOCKS_COUNTER", 96, 127 },
   { "BEC_ENQ_FIF_NOT_IN_READY_CLOCKS_COUNTER", 128, 159 },
   { "BEC2MMU_DATA_NOT_IN_READY_CLOCKS_COUNTER", 160, 191 },
   { "BDM_STAT_FR_BDBS_ALMOST_EMPTY_CLOCKS_COUNTER", 192, 223 },
   { "DQM_ENQ_NOT_IN_READY_CLOCKS_COUNTER", 224, 255 },
   { "BTC2MMU_RD_NOT_IN_READY_CLOCKS_COUNTER", 256, 287 },
   { "BTC2PKUP_NOT_IN_READY_CLOCKS_COUNTER", 288, 319 },
   { "TXQ_NOT_IN_READY_CLOCKS_COUNTER", 320, 351 },
   { "CGM_TX_RPRT_NOT_IN_READY_CLOCKS_COUNTER", 352, 383 },
   { "IDB_RELEASE_NOT_IN_READY_CLOCKS_COUNTER", 384, 415 },
   { "END_BUFF_FIF_NOT_IN_READY_CLOCKS_COUNTER", 416, 447 },
};
// The J2 layout again, with an underscore added in four names: those for PKP2_BEC, BEC2_MMU,
// BTC2_MMU and BTC2_PKUP.
constexpr Field txiNotReadyJ2c[] = {
   { "DBDF_NOT_IN_READY_CLOCKS_COUNTER", 0, 31 },
   { "PKP2_BEC_NOT_IN_READY_CLOCKS_COUNTER", 32, 63 },
   { "WCF_NOT_IN_READY_CLOCKS_COUNTER", 64, 95 },
   { "BEC_WAIT_FIF_NOT_IN_READY_CLOCKS_COUNTER", 96, 127 },
   { "BEC_ENQ_FIF_NOT_IN_READY_CLOCKS_COUNTER", 128, 159 },
   { "BEC2_MMU_DATA_NOT_IN_READY_CLOCKS_COUNTER", 160, 191 },
   { "BDM_STAT_FR_BDBS_ALMOST_EMPTY_CLOCKS_COUNTER", 192, 223 },
   { "DQM_ENQ_NOT_IN_READY_CLOCKS_COUNTER", 224, 255 },
   { "BTC2_MMU_RD_NOT_IN_READY_CLOCKS_COUNTER", 256, 287 },
   { "BTC2_PKUP_NOT_IN_READY_CLOCKS_COUNTER", 288, 319 },
   { "TXQ_NOT_IN_READY_CLOCKS_COUNTER", 320, 351 },
   { "CGM_TX_RPRT_NOT_IN_READY_CLOCKS_COUNTER", 352, 383 },
   { "IDB_RELEASE_NOT_IN_READY_CLOCKS_COUNTER", 384, 415 },
   { "END_BUFF_FIF_NOT_IN_READY_CLOCKS_COUNTER", 416, 447 },
};
// The register is of kind drop, but not every field in it counts errors. Setting .type to 0 on the
// good-packet and report counts sets them apart from that kind, so they need the override to avoid
// being classed with the errors.
constexpr Field packetErrors[] = {
   { "SPB_PACKET_ERROR_CNT", 0, 31 },
   { "SPB_GOOD_PACKET_CNT", 32, 63, { .type = 0 } },
   { "DRAM_PACKET_CRC_FLIPPED_ERROR_CNT", 64, 95 },
   { "DRAM_PACKET_CRC_ERROR_CNT", 96, 127 },
   { "DRAM_PACKET_PKUP_DISCARD_CNT", 128, 159 },
   { "DRAM_GOOD_PACKET_CNT", 160, 191, { .type = 0 } },
   { "DRAM_PACKET_CPY_DAT_CRC_ERR_CNT", 192, 223 },
   { "DRAM_PACKET_CPY_DAT_ECC1B_ERR_CNT", 224, 255 },
   { "DRAM_PACKET_CPY_DAT_ECC2B_ERR_CNT", 256, 287 },
   { "PKUP2CGM_PKT_TX_RPRT_CNT", 288, 319, { .type = 0 } },
};
// J2C has an extra size error count at bits 288 to 319. It pushes PKUP2CGM_PKT_TX_RPRT_CNT up to
// 320, so the register is 352 bits wide instead of 320, and using the J2 table would give the new
// count the wrong name.
constexpr Field packetErrorsJ2c[] = {
   { "SPB_PACKET_ERROR_CNT", 0, 31 },
   { "SPB_GOOD_PACKET_CNT", 32, 63, { .type = 0 } },
   { "DRAM_PACKET_CRC_FLIPPED_ERROR_CNT", 64, 95 },
   { "DRAM_PACKET_CRC_ERROR_CNT", 96, 127 },
   { "DRAM_PACKET_PKUP_DISCARD_CNT", 128, 159 },
   { "DRAM_GOOD_PACKET_CNT", 160, 191, { .type = 0 } },
   { "DRAM_PACKET_CPY_DAT_CRC_ERR_CNT", 192, 223 },
   { "DRAM_PACKET_CPY_DAT_ECC1B_ERR_CNT", 224, 255 },
   { "DRAM_PACKET_CPY_DAT_ECC2B_ERR_CNT", 256, 287 },
   { "DRAM_PACKET_CPY_DAT_PSIZE_GT_BSIZE_ERR_CNT", 288, 319 },
   { "PKUP2CGM_PKT_TX_RPRT_CNT", 320, 351 },
};
// Shared by both chips. They still have separate rows, because the J2C row alone sets a display
// text.
constexpr Field mmu[] = {
   { "MMU_WR_REQ_CNT", 0, 31 },
   { "MMU_RD_REQ_CNT", 32, 63 },
   { "MMU_RD_RES_CNT", 64, 95 },
};
// Listed in full for J2C, where eleven 32-bit counts make 352 bits. The order matters beyond this
// table, since the J2 view below takes the leading entries by position.
constexpr Field bundles[] = {
   { "SPB_BUNDLE_CNT", 0, 31 },
   { "DQM_ENQ_RPRT_CNT", 32, 63 },
   { "DQM_EOB_RPRT_CNT", 64, 95 },
   { "DQM_RCV_PTR_CNT", 96, 127 },
   { "TX_CMD_CNT", 128, 159 },
   { "WRITE_BUFF_CNT", 160, 191 },
   { "READ_BUFF_CNT", 192, 223 },
   { "TX_CMD_EOB_CNT", 224, 255 },
   { "TX_PKT_EOB_CNT", 256, 287 },
   { "DELETE_CMD_EOB_CNT", 288, 319 },
   { "DELETE_PKT_EOB_CNT", 320, 351 },
};
// The J2 register is 224 bits wide, which is 7 * 32, so its view ends after READ_BUFF_CNT at bit
// 223. This is a view and not a copy: inserting or moving an entry among the first seven in
// bundles changes J2 as well.
constexpr std::span<Field const> bundlesJ2 = std::span( bundles ).first( 7 );

// For the wide registers the addresses advance by one per 32 bits, which gives a check on widths.
// On J2, 0x13f plus 14 words is 0x14d, plus 10 is 0x157, plus 3 is 0x15a; on J2C, 0x16a plus 11
// words is 0x175. The J2C versions of ITE_DEBUG and BUFF_CRC_ERR_CNT are not here but in the next
// array.
constexpr Reg ddp[] = {
   { { { J2, 0x115 } }, 192, count, "ITE_DEBUG", { .fields = iteDebug } },
   { { { J2, 0x121 } }, 32, count, "BUFF_CRC_ERR_CNT" },
   { { { J2, 0x122 }, { J2C, 0x13f } }, 32, count, "CRC_ERR_DEL_BDB_CNT" },
   { { { J2, 0x123 }, { J2C, 0x140 } }, 32, count, "TDU_ERR_DEL_BDB_CNT" },
   { { { J2, 0x124 }, { J2C, 0x141 } }, 32, count, "TDU_CORRECTED_ERR_DEL_BDB_CNT" },
   { { { J2, 0x125 }, { J2C, 0x142 } }, 32, count, "CPYDAT_ECC_ERR_DEL_BDB_CNT" },
   { { { J2, 0x126 }, { J2C, 0x143 } }, 32, count, "CPYDAT_CRC_ERR_DEL_BDB_CNT" },
   { { { J2, 0x127 }, { J2C, 0x144 } }, 32, count, "CPYDAT_PKTSIZE_ERR_DEL_BDB_CNT" },
   { { { J2, 0x128 }, { J2C, 0x145 } }, 32, count, "CPU_DEL_BDB_CNT" },
   { { { J2, 0x129 }, { J2C, 0x146 } }, 32, count, "CPU_REL_BDB_CNT" },
   { { { J2, 0x12a }, { J2C, 0x147 } }, 32, count, "CRC_ERR_BDB_FIFO_FULL_CNT" },
   { { { J2, 0x12b }, { J2C, 0x148 } }, 32, count, "CRC_ERR_BDB_CAM_FULL_CNT" },
   { { { J2, 0x134 } }, 96, count, "NO_READ_WHEN_READY_COUNTERS", { .fields = noReadWhenReady } },
   { { { J2C, 0x151 } }, 96, count, "NO_READ_WHEN_READY_COUNTERS", { .fields = noReadWhenReadyJ2c } },
   { { { J2, 0x137 } }, 256, count, "NOT_OUT_READY_COUNTERS",
      { .display = "Ddp Out Ready Counters", .fields = notOutReady } },
   { { { J2C, 0x154 } }, 256, count, "NOT_OUT_READY_COUNTERS",
      { .display = "Ddp Out Ready Counters", .fields = notOutReadyJ2c } },
   { { { J2, 0x13f } }, 448, count, "TXI_NOT_READY_COUNTERS",
      { .display = "Ddp Not Ready Counters", .fields = txiNotReady } },
   { { { J2C, 0x15c } }, 448, count, "TXI_NOT_READY_COUNTERS",
      { .display = "Ddp Not Ready Counters", .fields = txiNotReadyJ2c } },
   { { { J2, 0x14d } }, 320, drop, "PACKET_ERROR_COUNTERS",
      { .display = "Ddp Error Counters", .fields = packetErrors } },
   { { { J2C, 0x16a } }, 352, drop, "PACKET_ERROR_COUNTERS",
      { .display = "Ddp Error Counters", .fields = packetErrorsJ2c } },
   { { { J2, 0x157 } }, 96, count, "MMU_COUNTERS", { .fields = mmu } },
   { { { J2C, 0x175 } }, 96, count, "MMU_COUNTERS", { .display = "Ddp Debug Counters", .fields = mmu } },
   { { { J2, 0x15a } }, 224, count, "BUNDLE_COUNTERS", { .fields = bundlesJ2 } },
   { { { J2C, 0x178 } }, 352, count, "BUNDLE_COUNTERS", { .fields = bundles } },
};

// Kept apart because the fourth value of a block entry covers its whole register array. These two
// rows are listed under ddp0 with the name Ddp, while the other J2C rows go without one.
constexpr Reg ddpUnnumbered[] = {
   { { { J2C, 0x112 } }, 288, count, "ITE_DEBUG", { .fields = iteDebugJ2c } },
   { { { J2C, 0x13c } }, 32, count, "BUFF_CRC_ERR_CNT" },
};

// The J2C addresses are the J2 ones plus 3, so the ranges overlap: 0x105 is
// BDM_RD_ACCESS_VALID_CTR on J2 and BUNDLE_ENQ_CTR on J2C.
constexpr Reg dqm[] = {
   { { { J2, 0x102 }, { J2C, 0x105 } }, 32, count, "BUNDLE_ENQ_CTR" },
   { { { J2, 0x103 }, { J2C, 0x106 } }, 32, count, "BUNDLE_DEQ_CTR" },
   { { { J2, 0x104 }, { J2C, 0x107 } }, 32, count, "BDM_WR_ACCESS_VALID_CTR" },
   { { { J2, 0x105 }, { J2C, 0x108 } }, 32, count, "BDM_RD_ACCESS_VALID_CTR" },
   { { { J2, 0x106 }, { J2C, 0x109 } }, 32, count, "BDM_RD_ACCESS_DROP_CTR" },
   { { { J2, 0x107 }, { J2C, 0x10a } }, 32, count, "BD_WR_REQ_NRDY_CTR" },
   { { { J2, 0x108 }, { J2C, 0x10b } }, 32, count, "BD_RD_REQ_NRDY_CTR" },
   { { { J2, 0x109 }, { J2C, 0x10c } }, 32, count, "BDB_ALLOCATE_NRDY_CTR" },
   { { { J2, 0x10a }, { J2C, 0x10d } }, 32, count, "IQM_BUNDLE_TX_NRDY_CTR" },
};

// One bit per reason, from 0 to 10 with no gaps. The register is 64 bits wide, and the bits from
// 11 up have no name here. Both chips use this table, though their rows differ in kind.
constexpr Field rqpDiscards[] = {
   { "TotalDbsViolated", 0, 0, "Rqp Total DBs Violated" },
   { "TotalUcDbsPoolSizeViolated", 1, 1, "Rqp Total UC DBs Pool Size Violated" },
   { "UcInEmrUcFifoFull", 2, 2, "Rqp UC Discarded in EMR (UC FIFO full)" },
   { "McHpEmrMcFifoFull", 3, 3, "Rqp MC HP Discarded in EMR (MC FIFO full)" },
   { "McLpEmrMcFifoFull", 4, 4, "Rqp MC LP Discarded in EMR (MC FIFO full)" },
   { "TotalMcDbsPoolViolated", 5, 5, "Rqp Total MC DBs Pool Size Violated" },
   { "DpIneligibleSharedDb", 6, 6, "Rqp DP Ineligible for Shared DBs Resources" },
   { "SpDbsThresholdViolated", 7, 7, "Rqp SP DBs Threshold Violated" },
   { "DiscretePartitioningMethodMcTcDbsViolated", 8, 8, "Rqp Discrete-Part Method:MC-TC DBs Threshold" },
   { "StrictPrioMethodMcTcMapToSp0DbsViolated", 9, 9, "Rqp Strict-prio Method:MC-TC Map To SP0 Violated" },
   { "StrictPrioMethodMcTcMapToSp1Violated", 10, 10, "Rqp Strict-prio Method:MC-TC Map To SP1 Violated" },
};
// Three 32-bit counts filling 96 bits. The layout is the same on both chips, but the J2 row treats
// them as drops and the J2C row as plain counts, so the rows are separate.
constexpr Field cgmDebug[] = {
   { "MC_HIGH_DISCARDED_PACKETS", 0, 31 },
   { "MC_LOW_DISCARDED_PACKETS", 32, 63 },
   { "UNICAST_DISCARDED_PACKETS", 64, 95 },
};

// Where a register exists on both chips, its J2C address is the J2 address plus 0x17, as in 0x158
// and 0x16f. Masks follow the unit: packet descriptor values keep 16 bits (0xffff) and data buffer
// values 15 (0x7fff), while the drop counters use their full 32. J2C has six more MC_PD_SP_TC_CNT
// and MC_DB_SP_TC_CNT entries than J2. They sit right after the first ten, 0x1ad plus ten being
// 0x1b7, but need rows of their own because they carry no display text.
constexpr Reg ecgm[] = {
   { { { J2, 0x158 }, { J2C, 0x16f } }, 32, drop, "UNICAST_PACKET_DESCRIPTORS_DROP_COUNTER",
      { .display = "Ecgm Unicast Packet Descriptor Drop Cnt" } },
   { { { J2, 0x159 }, { J2C, 0x170 } }, 32, drop, "MULTICAST_REPLICATIONS_PACKET_DESCRIPTORS_DROP_COUNTER",
      { .display = "Ecgm Multicast Packet Descriptor Drop Cnt" } },
   { { { J2, 0x15a }, { J2C, 0x171 } }, 32, drop, "UNICAST_DATA_BUFFERS_DROP_BY_RQP_COUNTER",
      { .display = "Ecgm Unicast Data Buffer Drop Reassembly Cnt" } },
   { { { J2, 0x15b }, { J2C, 0x172 } }, 32, drop, "UNICAST_DATA_BUFFERS_DROP_BY_PQP_COUNTER",
      { .display = "Ecgm Unicast Data Buffer Drop Queue/Port Cnt" } },
   { { { J2, 0x15c }, { J2C, 0x173 } }, 32, drop, "MULTICAST_REPLICATIONS_QUEUE_LENGTH_DROP_COUNTER",
      { .display = "Ecgm Multicast Replication Drop Queue/Port Cnt" } },
   { { { J2, 0x15d }, { J2C, 0x174 } }, 32, drop, "MULTICAST_DATA_BUFFERS_DROP_COUNTER",
      { .display = "Ecgm Multicast Data Buffers Drop" } },
   { { { J2, 0x160 } }, 32, peak, "CONGESTION_TRACKING_TOTAL_PD_MAX_VALUE",
      { .display = "Ecgm Total Max Packet Descriptor", .mask = 0xffff } },
   { { { J2C, 0x177 } }, 32, peak, "CONGESTION_TRACKING_TOTAL_PD_MAX_VALUE", { .mask = 0xffff } },
   { { { J2, 0x163 } }, 32, peak, "CONGESTION_TRACKING_TOTAL_DB_MAX_VALUE",
      { .display = "Ecgm Total Max Data Buffer", .mask = 0x7fff } },
   { { { J2C, 0x17a } }, 32, peak, "CONGESTION_TRACKING_TOTAL_DB_MAX_VALUE", { .mask = 0x7fff } },
   { { { J2, 0x188 }, { J2C, 0x19f } }, 32, level, "UNICAST_PACKET_DESCRIPTORS_COUNTER",
      { .display = "Ecgm Unicast Packet Descriptor", .mask = 0xffff } },
   { { { J2, 0x189 }, { J2C, 0x1a0 } }, 32, level, "MULTICAST_REPLICATIONS_PACKET_DESCRIPTORS_COUNTER",
      { .display = "Ecgm Multicast Replicated Packet Descriptor", .mask = 0xffff } },
   { { { J2, 0x18a }, { J2C, 0x1a1 } }, 32, level, "TOTAL_PACKET_DESCRIPTORS_COUNTER",
      { .display = "Ecgm Total Packet Descriptor", .mask = 0xffff } },
   { { { J2, 0x18b }, { J2C, 0x1a2 } }, 32, level, "UNICAST_DATA_BUFFERS_COUNTER",
      { .display = "Ecgm Unicast Data Buffer", .mask = 0x7fff } },
   { { { J2, 0x18c }, { J2C, 0x1a3 } }, 32, level, "MULTICAST_DATA_BUFFERS_COUNTER",
      { .display = "Ecgm Multicast Data Buffer", .mask = 0x7fff } },
   { { { J2, 0x18d }, { J2C, 0x1a4 } }, 32, level, "TOTAL_DATA_BUFFERS_COUNTER",
      { .display = "Ecgm Total Data Buffer", .mask = 0x7fff } },
   { { { J2, 0x18e }, { J2C, 0x1a5 } }, 32, level, "SERVICE_POOL_0-1_MULTICAST_PACKET_DESCRIPTORS_COUNTER",
      { .display = "Ecgm Multicast Sp# Packet Descriptor", .mask = 0xffff } },
   { { { J2, 0x190 }, { J2C, 0x1a7 } }, 32, level, "SERVICE_POOL_0-1_MULTICAST_DATA_BUFFERS_COUNTER",
      { .display = "Ecgm Multicast Sp# Data Buffer", .mask = 0x7fff } },
   { { { J2, 0x196 }, { J2C, 0x1ad } }, 32, peak, "MC_PD_SP_TC_CNT[0-9]",
      { .display = "Ecgm Multicast Sp0 Tc4 Packet Descriptor[#]", .mask = 0xffff } },
   { { { J2C, 0x1b7 } }, 32, peak, "MC_PD_SP_TC_CNT[10-15]", { .mask = 0xffff } },
   { { { J2, 0x1a6 }, { J2C, 0x1bd } }, 32, peak, "MC_DB_SP_TC_CNT[0-9]",
      { .display = "Ecgm Multicast Sp0 Tc0 Data Buffer[#]", .mask = 0x7fff } },
   { { { J2C, 0x1c7 } }, 32, peak, "MC_DB_SP_TC_CNT[10-15]", { .mask = 0x7fff } },
   { { { J2, 0x1b6 } }, 64, dropPeak, "RQP_DISCARD_REASONS", { .fields = rqpDiscards } },
   { { { J2C, 0x1cd } }, 64, drop, "RQP_DISCARD_REASONS", { .fields = rqpDiscards } },
   { { { J2, 0x1b8 } }, 96, dropPeak, "PQP_DISCARD_REASONS", { .fields = pqpDiscardReasons } },
   { { { J2C, 0x1cf } }, 96, drop, "PQP_DISCARD_REASONS", { .fields = pqpDiscardReasons } },
   { { { J2, 0x1cb } }, 96, drop, "CGM_DEBUG_COUNTERS", { .fields = cgmDebug } },
   { { { J2C, 0x1e2 } }, 96, count, "CGM_DEBUG_COUNTERS", { .fields = cgmDebug } },
};

// Three 20-bit numbers packed without padding take 60 of 64 bits. The middle one spans bits 20 to
// 39 and so crosses the 32-bit boundary, which means it cannot be taken from one 32-bit half.
constexpr Field lastEvents[] = {
   { "CGM_INSTRUMENTATION_DBG_LAST_EVENT_NUM", 0, 19 },
   { "CDU_INSTRUMENTATION_DBG_LAST_EVENT_NUM", 20, 39 },
   { "CRPS_INSTRUMENTATION_DBG_LAST_EVENT_NUM", 40, 59 },
};

// An event number identifies the latest event rather than adding up, hence the kind level and not
// count.
constexpr Reg eci[] = { { { { J2C, 0x294 } }, 64, level, "DBG_LAST_EVENT_NUM", { .fields = lastEvents } } };

// Both chips use the same addresses, so the flags are combined in one pair instead of listing two.
// A range inside a name counts up addresses just like one at its end: RQP_WR_0-1_REQ_CNT takes
// 0x11a and 0x11b, and the next row starts at 0x11c.
constexpr Reg edb[] = {
   { { { J2 | J2C, 0x11a } }, 32, count, "RQP_WR_0-1_REQ_CNT" },
   { { { J2 | J2C, 0x11c } }, 32, count, "RQP_WR_0-1_RES_CNT" },
   { { { J2 | J2C, 0x120 } }, 32, count, "FQP_RD_0-1_REQ_CNT" },
   { { { J2 | J2C, 0x122 } }, 32, count, "FBC_FREE_CNT[0-9]" },
};

// The J2C addresses are the J2 ones plus 0xc. The two DISC rows are drops, and the other three are
// plain counts.
constexpr Reg epni[] = {
   { { { J2, 0x10f }, { J2C, 0x11b } }, 32, count, "EPNI_Q_CNT" },
   { { { J2, 0x110 }, { J2C, 0x11c } }, 32, count, "EPNI_IFC_CNT" },
   { { { J2, 0x111 }, { J2C, 0x11d } }, 32, count, "EPNI_MIRR_CNT" },
   { { { J2, 0x112 }, { J2C, 0x11e } }, 32, drop, "EPNI_DISC_CNT" },
   { { { J2, 0x113 }, { J2C, 0x11f } }, 32, drop, "EPNI_FRWD_DISC_CNT" },
};

constexpr Reg eps[] = {
   { { { J2 | J2C, 0x103 } }, 32, count, "EPS_CANCEL_CNT" },
   { { { J2 | J2C, 0x104 } }, 32, count, "EPS_PRIO_PROG_MIS_MATCH_CNT" },
};

// How full a FIFO is, the lowest it has been and, where the chip keeps it, the highest.
template<U16 bits>
constexpr Field fifo[] = { { "*", 0, bits - 1 }, { "*_MIN", 2 * bits, 3 * bits - 1, { .fetch = low } } };

// Here the three values are adjacent, while fifo<> leaves a gap of one width between the level and
// the minimum. For 8 bits this gives 0-7, 8-15 and 16-23, so the minimum is at 8 here but at 16 in
// fifo<8>; picking the wrong template would show another value as the minimum. The star in place
// of a name lets one table serve many registers. The row's kind is level, and .fetch overrides it
// for the minimum and maximum.
template<U16 bits>
constexpr Field fifoWithMax[] = {
   { "*", 0, bits - 1 },
   { "*_MIN", bits, 2 * bits - 1, { .fetch = low } },
   { "*_MAX", 2 * bits, 3 * bits - 1, { .fetch = peak } },
};

// J2C has an additional register at 0x217, which moves the system headers FIFO from 0x217 to
// 0x218. Another at 0x552 comes ahead of the later group, whose J2C addresses are the J2 ones plus
// 0x31. The template argument is the width of one value and not of the register: fifoWithMax<10>
// uses 30 of the 32 bits, the widest here.
constexpr Reg erpp[] = {
   { { { J2 | J2C, 0x215 } }, 32, level, "NUM_ENTRIES_TM_FIELDS_FIFO", { .fields = fifo<8> } },
   { { { J2 | J2C, 0x216 } }, 32, level, "NUM_ENTRIES_NETWORK_HEADERS_FIFO", { .fields = fifo<7> } },
   { { { J2, 0x217 }, { J2C, 0x218 } }, 32, level, "NUM_ENTRIES_SYSTEM_HEADERS_CONTAINER_FIFO",
      { .fields = fifo<7> } },
   { { { J2C, 0x217 } }, 32, level, "NUM_ENTRIES_PP_DSP_FOR_VISIBILITY_AND_IS_TDM_FIFO", { .fields = fifo<7> } },
   { { { J2C, 0x552 } }, 32, level, "NUM_ENTRIES_PRP_PER_PORT_INFO_FIFO", { .fields = fifoWithMax<8> } },
   { { { J2, 0x522 }, { J2C, 0x553 } }, 32, level, "NUM_ENTRIES_PRP_WAIT_FOR_GLEM_FIFO",
      { .fields = fifoWithMax<8> } },
   { { { J2, 0x523 }, { J2C, 0x554 } }, 32, level, "NUM_ENTRIES_PRP_WAIT_FOR_NETWORK_HEADER_FIFO",
      { .fields = fifoWithMax<5> } },
   { { { J2, 0x524 }, { J2C, 0x555 } }, 32, level, "NUM_ENTRIES_PRP_SAVE_NETWORK_HEADER_FIFO",
      { .fields = fifoWithMax<8> } },
   { { { J2, 0x525 }, { J2C, 0x556 } }, 32, level, "NUM_ENTRIES_TM_DATA_BYPASS_FIFO", { .fields = fifoWithMax<10> } },
   { { { J2, 0x526 }, { J2C, 0x557 } }, 32, level, "NUM_ENTRIES_PMF_INITIAL_ACTIONS_FIFO",
      { .fields = fifoWithMax<8> } },
};

// The sole row has just a J2C address, which agrees with esb0 being listed for J2C alone.
constexpr Reg esb[] = { { { { J2C, 0x12b } }, 32, count, "ESB_Q_CNT" } };

// The bypass FIFO needs a 64-bit register because three 11-bit values take 33 bits, one more than
// 32 can hold. The four rows from 0x365 repeat the names and widths of the J2C erpp rows from
// 0x215, in the same address order.
constexpr Reg etppa[] = {
   { { { J2C, 0x104 } }, 64, level, "NUM_ENTRIES_BYPASS_FIFO", { .fields = fifoWithMax<11> } },
   { { { J2C, 0x365 } }, 32, level, "NUM_ENTRIES_TM_FIELDS_FIFO", { .fields = fifo<8> } },
   { { { J2C, 0x366 } }, 32, level, "NUM_ENTRIES_NETWORK_HEADERS_FIFO", { .fields = fifo<7> } },
   { { { J2C, 0x367 } }, 32, level, "NUM_ENTRIES_PP_DSP_FOR_VISIBILITY_AND_IS_TDM_FIFO", { .fields = fifo<7> } },
   { { { J2C, 0x368 } }, 32, level, "NUM_ENTRIES_SYSTEM_HEADERS_CONTAINER_FIFO", { .fields = fifo<7> } },
   { { { J2C, 0x93f } }, 32, level, "NUM_ENTRIES_PRP_SYSTEM_HEADER_FIFO", { .fields = fifoWithMax<9> } },
   { { { J2C, 0x940 } }, 32, level, "NUM_ENTRIES_PRP_NETWORK_HEADER_FIFO", { .fields = fifoWithMax<9> } },
};

// The 64-bit register at 0x105 covers two addresses, so the next row starts at 0x107.
// ENCAPSULATION_2-5 stands for four registers from 0x1d8; number 1 of that set belongs to etppc.
// With fifo<4> the level is in bits 0-3 and the minimum in 8-11.
constexpr Reg etppb[] = {
   { { { J2C, 0x105 } }, 64, level, "NUM_ENTRIES_TRAP_ORIGINAL_FTMH_FIFO", { .fields = fifoWithMax<11> } },
   { { { J2C, 0x107 } }, 32, level, "NUM_ENTRIES_TRAP_BYPASS_FIFO", { .fields = fifoWithMax<9> } },
   { { { J2C, 0x1d8 } }, 32, level, "NUM_ENTRIES_ENCAPSULATION_2-5_DATA_FIFO", { .fields = fifo<4> } },
};

// TERM_PIPE_FIFO_2 comes before TERM_PIPE_FIFO_1 in the address space, so the two cannot be folded
// into an ascending range such as the ESEM_1-2 row, which covers 0x805 and 0x806.
constexpr Reg etppc[] = {
   { { { J2C, 0x13c } }, 32, level, "NUM_ENTRIES_ENCAPSULATION_1_DATA_FIFO", { .fields = fifo<4> } },
   { { { J2C, 0x710 } }, 32, level, "NUM_ENTRIES_BIER_BIT_MASK_FIFO", { .fields = fifoWithMax<10> } },
   { { { J2C, 0x711 } }, 32, level, "NUM_ENTRIES_FWD_BYPASS_FIFO", { .fields = fifoWithMax<5> } },
   { { { J2C, 0x803 } }, 32, level, "NUM_ENTRIES_TERM_PIPE_FIFO_2", { .fields = fifoWithMax<8> } },
   { { { J2C, 0x804 } }, 32, level, "NUM_ENTRIES_TERM_PIPE_FIFO_1", { .fields = fifoWithMax<8> } },
   { { { J2C, 0x805 } }, 32, level, "NUM_ENTRIES_ESEM_1-2_RESULT_FIFO", { .fields = fifoWithMax<5> } },
   { { { J2C, 0x807 } }, 32, level, "NUM_ENTRIES_EXEM_RESULT_FIFO", { .fields = fifoWithMax<5> } },
   { { { J2C, 0x808 } }, 32, level, "NUM_ENTRIES_VSD_RESULT_FIFO", { .fields = fifoWithMax<5> } },
   { { { J2C, 0x809 } }, 32, level, "NUM_ENTRIES_OEM_RESULT_FIFO", { .fields = fifoWithMax<5> } },
};

// Ten counters from 0x19b, with an address for J2 and none for J2C.
constexpr Reg evnt[] = { { { { J2, 0x19b } }, 32, count, "TX_ENG_EVENTS_CNT[0-9]" } };

// Where a second unit is listed, its entry leaves out J2C, so that chip gets unit 0 alone. Both
// entries share one register array, and the chip flags of the second keep the J2C addresses in it
// from applying there. ddp0 appears twice because its J2C registers are spread over two arrays
// with different naming. The optional fourth value gives the block a name without its number, as
// in Ddp or Evnt.
constexpr Block blocks[] = {
   { "clup0-5", J2C, clup },
   { "crps0", J2 | J2C | J2CP | Q2A, crps },
   { "crps1", J2 | J2CP, crps },
   { "ddp0", J2 | J2C, ddp },
   { "ddp0", J2C, ddpUnnumbered, "Ddp" },
   { "ddp1", J2, ddp },
   { "dqm0", J2 | J2C, dqm },
   { "dqm1", J2, dqm },
   { "ecgm0", J2 | J2C, ecgm },
   { "ecgm1", J2, ecgm },
   { "eci0", J2C, eci },
   { "edb0", J2 | J2C, edb },
   { "edb1", J2, edb },
   { "epni0", J2 | J2C, epni },
   { "epni1", J2, epni },
   { "eps0", J2 | J2C, eps },
   { "eps1", J2, eps },
   { "erpp0", J2 | J2C, erpp },
   { "erpp1", J2, erpp },
   { "esb0", J2C, esb },
   { "etppa0", J2C, etppa },
   { "etppb0", J2C, etppb },
   { "etppc0", J2C, etppc },
   { "evnt0", J2, evnt, "Evnt" },
};

} // namespace Jericho2ClupToEvnt

// Takes its length from the array, so a block added above is passed on without a further edit
// here.
constexpr std::span<Block const> jericho2ClupToEvnt = Jericho2ClupToEvnt::blocks;

} // namespace KoraCounters::RegisterLines
