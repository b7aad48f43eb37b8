/*
 * Holds constant tables that describe the counter registers of the cdu and cdum blocks. A block
 * entry ties a range of block numbers and a set of chip flags to a register array; a register row
 * gives its address per chip, its width and its kind, and may point to a field table that splits
 * up its bits. Rows that cdu and cdum share sit in one array and the differing ones in two small
 * arrays, so a block is listed twice to get its full set. The result leaves through one span,
 * which Jericho2DebugDescriptors.cpp adds to its list for expansion.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2Cdu {

// The range in the name stands for sixteen fields, and the bits given are those of the first.
// Sixteen values of 15 bits need 240 bits, which is why the register is 256 wide.
constexpr Field rxMlf[] = { { "RX_MLF_MAX_OCCUPANCY_MLF0-15", 0, 14 } };
constexpr Field txMlf[] = { { "TX_MLF_MAX_OCCUPANCY_MLF0-7", 0, 13 } };
// J2C needs its own table because its values are 10 bits, not 14: eight of them take 80 bits and
// fit its 96-bit register, where eight of 14 bits would need 112.
constexpr Field txMlfJ2c[] = { { "TX_MLF_MAX_OCCUPANCY_MLF0-7", 0, 9 } };
// Fields are 6 bits wide but start 8 bits apart, giving 0-5, 8-13, 16-21 and 24-29. The second
// entry is needed because MLF4 starts at bit 30, not at 32 where a single run with step 8 would
// put it; MLF7 then ends at bit 59.
constexpr Field txCredits[] = {
   { "TX_NUM_CREDITS_FROM_PM_MLF0-3", 0, 5, { .step = 8 } },
   { "TX_NUM_CREDITS_FROM_PM_MLF4-7", 30, 35, { .step = 8 } },
};

// An address means nothing without its chip flag: 0x423 is the TX byte error counter on J2 but the
// TX packet error counter on J2C. The distance between the chips is not fixed either, being 1 for
// many rows, 5 at 0x4f5 and 6 at 0x56d. A register gets separate rows when its width, kind, fields
// or options differ by chip. On J2C the runt counters are split at 10 because the kind changes
// from drop to count there, and 0x3d9 plus ten gives the second row's 0x3e3.
constexpr Reg common[] = {
   { { { J2 | J2C, 0x165 } }, 64, drop, "PRD_PKT_DROP_CNT_PORT[0-15]" },
   { { { J2 | J2C, 0x175 } }, 64, drop, "PRD_ERR_PKT_DROP_CNT_PORT[0-15]", { .numbered = true } },
   { { { J2 | J2C, 0x228 } }, 256, peak, "RX_MLF_MAX_OCCUPANCY", { .fields = rxMlf } },
   { { { J2, 0x258 } }, 128, peak, "TX_MLF_MAX_OCCUPANCY", { .fields = txMlf } },
   { { { J2C, 0x258 } }, 96, peak, "TX_MLF_MAX_OCCUPANCY", { .fields = txMlfJ2c } },
   { { { J2C, 0x25a } }, 64, count, "TX_MLF_NUM_CREDITS_FROM_PM", { .fields = txCredits } },
   { { { J2, 0x376 }, { J2C, 0x377 } }, 64, drop, "RX_NUM_TOTAL_DROPPED_EOPS", { .display = "@ Rx Dropped Eops" } },
   { { { J2, 0x388 }, { J2C, 0x389 } }, 64, drop, "RX_SMALL_PKT_ERR_DROP_COUNTER[0-15]" },
   { { { J2, 0x398 } }, 64, drop, "RX_PKT_PRD_DROP_COUNTER[0-15]", { .numbered = true } },
   { { { J2C, 0x399 } }, 64, drop, "RX_PKT_PRD_DROP_COUNTER[0-15]" },
   { { { J2, 0x3a8 }, { J2C, 0x3a9 } }, 64, drop, "RX_PKT_OVF_DROP_COUNTER[0-15]" },
   { { { J2, 0x3b8 } }, 64, count, "RX_PKT_CTRL_DROP_COUNTER[0-15]" },
   { { { J2, 0x3c8 } }, 64, drop, "RX_PKT_CTRL_NON_DROP_COUNTER[0-15]" },
   { { { J2, 0x3d8 } }, 64, drop, "RX_RUNT_PKT_COUNTER[0-15]" },
   { { { J2C, 0x3d9 } }, 64, drop, "RX_RUNT_PKT_COUNTER[0-9]" },
   { { { J2C, 0x3e3 } }, 64, count, "RX_RUNT_PKT_COUNTER[10-15]" },
   { { { J2, 0x3e8 } }, 64, drop, "RX_MISS_SOP_ERR_COUNTER[0-15]" },
   { { { J2C, 0x3e9 } }, 64, drop, "RX_MISS_SOP_ERR_COUNTER[0-9]" },
   { { { J2C, 0x3f3 } }, 64, count, "RX_MISS_SOP_ERR_COUNTER[10-15]" },
   { { { J2, 0x3f8 } }, 64, drop, "RX_MISS_EOP_ERR_COUNTER[0-15]" },
   { { { J2C, 0x3f9 } }, 64, drop, "RX_MISS_EOP_ERR_COUNTER[0-9]" },
   { { { J2C, 0x403 } }, 64, count, "RX_MISS_EOP_ERR_COUNTER[10-15]" },
   { { { J2, 0x408 }, { J2C, 0x409 } }, 64, count, "RX_TOTAL_PKT_COUNTER", { .display = "@ Rx Packets" } },
   { { { J2, 0x40a }, { J2C, 0x40b } }, 128, count, "RX_TOTAL_BYTE_COUNTER", { .display = "@ Rx Bytes" } },
   { { { J2, 0x410 }, { J2C, 0x411 } }, 64, count, "RX_TDM_PKT_COUNTER", { .display = "@ Rx Tdm Packets" } },
   { { { J2, 0x412 }, { J2C, 0x413 } }, 128, count, "RX_TDM_BYTE_COUNTER", { .display = "@ Rx Tdm Bytes" } },
   { { { J2, 0x416 }, { J2C, 0x417 } }, 64, count, "TX_TOTAL_PKT_COUNTER", { .display = "@ Tx Packets" } },
   { { { J2, 0x418 }, { J2C, 0x419 } }, 128, count, "TX_TOTAL_BYTE_COUNTER", { .display = "@ Tx Bytes" } },
   { { { J2, 0x41c }, { J2C, 0x41d } }, 64, drop, "TX_TOTAL_ERR_ON_SOP_PKT_COUNTER" },
   { { { J2, 0x41e }, { J2C, 0x41f } }, 128, drop, "TX_TOTAL_ERR_ON_SOP_BYTE_COUNTER" },
   { { { J2, 0x422 }, { J2C, 0x423 } }, 32, drop, "TX_TOTAL_PKT_WITH_ERR_COUNTER", { .mask = 0xffff } },
   { { { J2, 0x423 }, { J2C, 0x424 } }, 32, drop, "TX_TOTAL_BYTE_WITH_ERR_COUNTER" },
   { { { J2C, 0x425 } }, 64, count, "INSTRUMENTATION_ECI_SIGNALS_COUNTER" },
   { { { J2, 0x4f5 }, { J2C, 0x4fa } }, 32, count, "ETH_TX_LLFC_STOP_TX_CNT" },
   { { { J2, 0x4f6 }, { J2C, 0x4fb } }, 32, count, "ETH_TX_GEN_LLFC_CNT" },
   { { { J2C, 0x561 } }, 32, count, "INSTRUMENTATION_INTERVALS_COUNTER", { .mask = 0x1ff } },
   { { { J2, 0x56d }, { J2C, 0x573 } }, 32, count, "SCH_RD_EN_WITHOUT_RD_EN_PER_RMC_CNT[0-15]" },
   { { { J2C, 0x583 } }, 32, count, "SCH_CNT_DEC_TH", { .mask = 0x7fff } },
   { { { J2C, 0x58f } }, 32, count, "RX_SCH_WIN_PRIOR_TDM_WITH_NO_WIN_RMC_CNT" },
   { { { J2C, 0x590 } }, 32, count, "RX_SCH_WIN_PRIOR_HIGH_WITH_NO_WIN_RMC_CNT" },
   { { { J2C, 0x591 } }, 32, count, "RX_SCH_WIN_PRIOR_LOW_WITH_NO_WIN_RMC_CNT" },
   { { { J2C, 0x5c2 } }, 32, count, "RX_FEC_DECODER_CORRECTED_CODE_WORD_CNT[0-3]" },
   { { { J2C, 0x5c6 } }, 32, count, "RX_FEC_DECODER_UNCORRECTED_CODE_WORD_CNT[0-3]" },
   { { { J2C, 0x5ca } }, 32, count, "RX_FEC_DECODER_CORRECTED_BIT_CNT[0-3]" },
};

// The one difference between the two: whether these count errors.
constexpr Reg cdu[] = {
   { { { J2, 0x40e }, { J2C, 0x40f } }, 32, count, "RX_TOTAL_PKT_WITH_ERR_COUNTER", { .mask = 0xffff } },
   { { { J2, 0x40f }, { J2C, 0x410 } }, 32, count, "RX_TOTAL_BYTE_WITH_ERR_COUNTER" },
};

// Same J2 addresses as in the cdu array, with drop as the kind. No J2C addresses are needed, since
// cdum0-1 is listed for J2 alone.
constexpr Reg cdum[] = {
   { { { J2, 0x40e } }, 32, drop, "RX_TOTAL_PKT_WITH_ERR_COUNTER", { .mask = 0xffff } },
   { { { J2, 0x40f } }, 32, drop, "RX_TOTAL_BYTE_WITH_ERR_COUNTER" },
};

// The chip flags here limit a block range, and those in the rows limit a register. On J2C the cdu
// blocks stop at 3, so cdu4-9 is a separate entry for J2, and a row in common with just a J2C
// address has nothing to give it.
constexpr Block blocks[] = {
   { "cdu0-3", J2 | J2C, common },
   { "cdu0-3", J2 | J2C, cdu },
   { "cdu4-9", J2, common },
   { "cdu4-9", J2, cdu },
   { "cdum0-1", J2, common },
   { "cdum0-1", J2, cdum },
};

} // namespace Jericho2Cdu

// A constexpr variable has internal linkage unless an earlier declaration says otherwise, so use
// from another source file depends on the declaration that comes with the include.
constexpr std::span<Block const> jericho2Cdu = Jericho2Cdu::blocks;

} // namespace KoraCounters::RegisterLines
