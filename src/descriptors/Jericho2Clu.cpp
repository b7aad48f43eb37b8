/*
 * Describes the counter registers of the clu0-5 blocks, which exist here for J2C alone. One
 * register array feeds one block entry, and two field tables split the registers that pack several
 * values. Many register names also occur in the cdu tables, but addresses and often kinds differ,
 * so the rows are kept apart and a change to one set does not carry over to the other.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace Jericho2Clu {

// Sixteen 6-bit fields spaced 8 bits apart fill a 128-bit register: the last one starts at 15 * 8
// = 120 and ends at bit 125.
constexpr Field txCredits[] = { { "TX_NUM_CREDITS_FROM_PM_MLF0-15", 0, 5, { .step = 8 } } };
// Splits nine bits into an 8-bit count and a flag in bit 8. The cdu row of the same register name
// reads the same nine bits as one value through the mask 0x1ff.
constexpr Field intervals[] = {
   { "INTERVALS_COUNTER", 0, 7 },
   { "INTERVALS_COUNTER_WRAP_AROUND", 8, 8 },
};

// Addresses are local to the block type: 0x583 is a TX error byte counter here but SCH_CNT_DEC_TH
// in a J2C cdu. Kinds differ too, as with the runt counters, which are plain counts here for the
// whole range 0 to 15.
constexpr Reg clu[] = {
   { { { J2C, 0x165 } }, 64, drop, "PRD_PKT_DROP_CNT_PORT[0-15]" },
   { { { J2C, 0x175 } }, 64, drop, "PRD_ERR_PKT_DROP_CNT_PORT[0-15]" },
   { { { J2C, 0x2a4 } }, 128, count, "TX_MLF_NUM_CREDITS_FROM_PM", { .fields = txCredits } },
   { { { J2C, 0x4d6 } }, 64, count, "RX_NUM_TOTAL_DROPPED_EOPS" },
   { { { J2C, 0x4e8 } }, 64, drop, "RX_SMALL_PKT_ERR_DROP_COUNTER[0-15]" },
   { { { J2C, 0x4f8 } }, 64, drop, "RX_PKT_PRD_DROP_COUNTER[0-15]" },
   { { { J2C, 0x508 } }, 64, drop, "RX_PKT_OVF_DROP_COUNTER[0-15]" },
   { { { J2C, 0x538 } }, 64, count, "RX_RUNT_PKT_COUNTER[0-15]" },
   { { { J2C, 0x548 } }, 64, count, "RX_MISS_SOP_ERR_COUNTER[0-15]" },
   { { { J2C, 0x558 } }, 64, count, "RX_MISS_EOP_ERR_COUNTER[0-15]" },
   { { { J2C, 0x568 } }, 64, count, "RX_TOTAL_PKT_COUNTER" },
   { { { J2C, 0x56a } }, 128, count, "RX_TOTAL_BYTE_COUNTER" },
   { { { J2C, 0x56e } }, 32, count, "RX_TOTAL_PKT_WITH_ERR_COUNTER", { .mask = 0xffff } },
   { { { J2C, 0x56f } }, 32, count, "RX_TOTAL_BYTE_WITH_ERR_COUNTER" },
   { { { J2C, 0x570 } }, 64, count, "RX_TDM_PKT_COUNTER" },
   { { { J2C, 0x572 } }, 128, count, "RX_TDM_BYTE_COUNTER" },
   { { { J2C, 0x576 } }, 64, count, "TX_TOTAL_PKT_COUNTER" },
   { { { J2C, 0x578 } }, 128, count, "TX_TOTAL_BYTE_COUNTER" },
   { { { J2C, 0x57c } }, 64, count, "TX_TOTAL_ERR_ON_SOP_PKT_COUNTER" },
   { { { J2C, 0x57e } }, 128, count, "TX_TOTAL_ERR_ON_SOP_BYTE_COUNTER" },
   { { { J2C, 0x582 } }, 32, count, "TX_TOTAL_PKT_WITH_ERR_COUNTER", { .mask = 0xffff } },
   { { { J2C, 0x583 } }, 32, count, "TX_TOTAL_BYTE_WITH_ERR_COUNTER" },
   { { { J2C, 0x584 } }, 64, count, "INSTRUMENTATION_ECI_SIGNALS_COUNTER" },
   { { { J2C, 0x6b7 } }, 32, count, "ETH_TX_LLFC_STOP_TX_CNT" },
   { { { J2C, 0x6b8 } }, 32, count, "ETH_TX_GEN_LLFC_CNT" },
   { { { J2C, 0x756 } }, 32, count, "INSTRUMENTATION_INTERVALS_COUNTER", { .fields = intervals } },
   { { { J2C, 0x75d } }, 32, count, "SCH_RD_EN_WITHOUT_RD_EN_PER_RMC_CNT[0-15]" },
   { { { J2C, 0x76d } }, 32, count, "SCH_CNT_DEC_TH", { .mask = 0x7fff } },
   { { { J2C, 0x776 } }, 32, count, "RX_SCH_WIN_PRIOR_TDM_WITH_NO_WIN_RMC_CNT" },
   { { { J2C, 0x777 } }, 32, count, "RX_SCH_WIN_PRIOR_HIGH_WITH_NO_WIN_RMC_CNT" },
   { { { J2C, 0x778 } }, 32, count, "RX_SCH_WIN_PRIOR_LOW_WITH_NO_WIN_RMC_CNT" },
};

constexpr Block blocks[] = { { "clu0-5", J2C, clu } };

} // namespace Jericho2Clu

// The span points at the array and owns nothing, so the array has to stay at namespace scope,
// where it lives as long as the program.
constexpr std::span<Block const> jericho2Clu = Jericho2Clu::blocks;

} // namespace KoraCounters::RegisterLines
