/*
 * Lists the counters of the block nbih0 for J, JP and QAX. Most rows stand in one array, and the
 * Interlaken FIFO rows come from interlakenFifos; two block lines join both to the same block. A
 * row carries several addresses where the revisions have the same counter, and is written twice
 * where their register ranges differ.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoNbi.h"

namespace KoraCounters::RegisterLines {

namespace JerichoNbih {

// With 0x35e as the start, the JP registers run from 0x35e to 0x373, the last being 0x35e + 21.
// This call is also the one whose QAX addresses are put to use, as the block line names QAX.
constexpr auto interlaken = interlakenFifos( "0-1", 0x35e );

// The ELK counters have two registers on J and JP but one on QAX, so QAX gets rows of its own with
// P0 written out. RX_PKT_FC_ERR_COUNTER is split likewise: 24 ports from 0x9c3 on J, 16 from 0x9b9
// on QAX, each run ending just before RX_TOTAL_PKT_COUNTER. On JP many counters are twice as wide,
// 64 bits for packets and 128 for bytes, and the totals lie further apart: 0x56b, 0x56d, 0x571
// against 0x9db, 0x9dc, 0x9de on J. Both MLF occupancy rows need step 2, so
// RX_MLF_MAX_OCCUPANCY[3] is at 0x224 + 6 = 0x22a.
constexpr Reg nbih[] = {
   { { { QAX, 0x17e } }, 32, count, "PRD_ERR_PKT_DROP_CNT_PORT[0-15]" },
   { { { QAX, 0x18e } }, 32, count, "PRD_PKT_DROP_CNT_HRF[0-1]", { .display = "Prd Pkt Drop Cnt Hrf[#]" } },
   { { { QAX, 0x190 } }, 32, count, "PRD_ERR_PKT_DROP_CNT_HRF[0-1]", { .display = "Prd Err Pkt Drop Cnt Hrf[#]" } },
   { { { QAX, 0x224 } }, 48, peak, "RX_MLF_MAX_OCCUPANCY[0-3]",
      { .display = "Rx Mlf Max Occupancy[#]", .fields = rxMlfOccupancy, .step = 2 } },
   { { { QAX, 0x419 } }, 10, peak, "TX_MLF_MAX_OCCUPANCY[0-3]", { .display = "Tx Mlf Max Occupancy[#]", .step = 2 } },
   { { { QAX, 0x513 } }, 15, level, "HRF_RX_CONTROLLER_LEVEL[0-3]",
      { .display = "Hrf Rx Controller Level[#]", .mask = 0x1fff } },
   { { { QAX, 0x51b } }, 12, level, "HRF_TX_CONTROLLER_LEVEL[0-1]",
      { .display = "Hrf Tx Controller Level[#]", .mask = 0x7ff } },
   { { { QAX, 0x6b5 } }, 32, count, "ILKN_RX_LLFC_FROM_RX_CNT[0-3]", "IlkRxLlfcFromRxCnt#",
      { .display = "Ilk Rx Llfc From Rx Cnt[#]" } },
   { { { QAX, 0x6ba } }, 32, count, "ETH_TX_LLFC_STOP_TX_CNT" },
   { { { QAX, 0x6bb } }, 32, count, "ETH_TX_GEN_LLFC_CNT" },
   { { { QAX, 0x6bd } }, 32, count, "QSGMII_TX_LLFC_STOP_TX_CNT" },
   { { { QAX, 0x6be } }, 32, count, "QSGMII_TX_GEN_LLFC_CNT" },
   { { { QAX, 0x9d8 } }, 32, count, "TXI_PIPE_0_NOT_READY" },
   { { { QAX, 0x9d9 } }, 32, count, "TXI_TDM_NOT_READY" },
   { { { J, 0x900 }, { JP, 0x4e5, 64 } }, 32, count, "RX_ELK_BURSTS_CNT_ELK[0-1]", "ElkRxBurstCntP#" },
   { { { QAX, 0x900 } }, 32, count, "RX_ELK_BURSTS_CNT_ELK", "ElkRxBurstCntP0" },
   { { { J, 0x902 }, { JP, 0x4e7, 64 } }, 32, drop, "RX_ELK_ERR_BURSTS_CNT_ELK[0-1]", "ElkRxBurstErrCntP#" },
   { { { QAX, 0x901 } }, 32, drop, "RX_ELK_ERR_BURSTS_CNT_ELK", "ElkRxBurstErrCntP0" },
   { { { J, 0x904 }, { JP, 0x4e9 } }, 64, count, "RX_ELK_OCTETS_CNT_ELK[0-1]", "ElkRxByteCntP#" },
   { { { QAX, 0x902 } }, 64, count, "RX_ELK_OCTETS_CNT_ELK", "ElkRxByteCntP0" },
   { { { J, 0x906 }, { JP, 0x4eb, 64 } }, 32, drop, "RX_ELK_BURST_DROP_CNT_ELK[0-1]", "ElkRxBurstDropCntP#" },
   { { { QAX, 0x903 } }, 32, drop, "RX_ELK_BURST_DROP_CNT_ELK", "ElkRxBurstDropCntP0" },
   { { { J, 0x908 }, { JP, 0x4ed, 64 } }, 32, count, "TX_ELK_BURSTS_CNT_ELK[0-1]", "ElkTxBurstCntP#" },
   { { { QAX, 0x904 } }, 32, count, "TX_ELK_BURSTS_CNT_ELK", "ElkTxBurstCntP0" },
   { { { J, 0x90a }, { JP, 0x4ef, 128 } }, 64, count, "TX_ELK_OCTETS_CNT_ELK[0-1]", "ElkTxByteCntP#" },
   { { { QAX, 0x905 } }, 64, count, "TX_ELK_OCTETS_CNT_ELK", "ElkTxByteCntP0" },
   { { { J, 0x90e }, { JP, 0x4f3, 64 } }, 32, count, "STATS_BURSTS_CNT_PORT[0-1]", "StatBurstCntP#" },
   { { { J, 0x910 }, { JP, 0x4f5, 128 } }, 64, count, "STATS_OCTETS_CNT_PORT[0-1]", "StatByteCntP#" },
   { { { J, 0x9aa }, { JP, 0x521, 64 }, { QAX, 0x9a8 } }, 32, drop, "RX_NUM_TOTAL_DROPPED_EOPS",
      "NbihRxDroppedEops" },
   { { { J, 0x9c3 }, { JP, 0x553, 64 } }, 32, count, "RX_PKT_FC_ERR_COUNTER[0-23]", "FcRxErrorPort#" },
   { { { QAX, 0x9b9 } }, 32, count, "RX_PKT_FC_ERR_COUNTER[0-15]", "FcRxErrorPort#" },
   { { { J, 0x9db }, { JP, 0x56b, 64 }, { QAX, 0x9c9 } }, 32, count, "RX_TOTAL_PKT_COUNTER", "NbihRxPackets" },
   { { { J, 0x9dc }, { JP, 0x56d, 128 }, { QAX, 0x9ca } }, 62, count, "RX_TOTAL_BYTE_COUNTER", "NbihRxBytes" },
   { { { J, 0x9de }, { JP, 0x571, 64 }, { QAX, 0x9cc } }, 32, count, "RX_CORE_0_PKT_COUNTER", "NbihRxPacketsCore0" },
   { { { J, 0x9df }, { JP, 0x573, 128 }, { QAX, 0x9cd } }, 62, count, "RX_CORE_0_BYTE_COUNTER", "NbihRxBytesCore0" },
   { { { J, 0x9e1 }, { JP, 0x577, 64 } }, 32, count, "RX_CORE_1_PKT_COUNTER", "NbihRxPacketsCore1" },
   { { { J, 0x9e2 }, { JP, 0x579, 128 } }, 62, count, "RX_CORE_1_BYTE_COUNTER", "NbihRxBytesCore1" },
   { { { J, 0x9e4 }, { JP, 0x57d, 64 }, { QAX, 0x9cf } }, 32, count, "RX_TDM_PKT_COUNTER", "NbihRxTdmPackets" },
   { { { J, 0x9e5 }, { JP, 0x57f, 128 }, { QAX, 0x9d0 } }, 62, count, "RX_TDM_BYTE_COUNTER", "NbihRxTdmBytes" },
   { { { J, 0x9e7 }, { JP, 0x583, 64 }, { QAX, 0x9d2 } }, 32, count, "TX_TOTAL_PKT_COUNTER", "NbihTxPackets" },
   { { { J, 0x9e8 }, { JP, 0x585, 128 }, { QAX, 0x9d3 } }, 62, count, "TX_TOTAL_BYTE_COUNTER", "NbihTxBytes" },
   { { { J, 0x9ea }, { JP, 0x589, 64 }, { QAX, 0x9d5 } }, 32, count, "TX_CORE_0_PKT_COUNTER", "NbihTxPacketsCore0" },
   { { { J, 0x9eb }, { JP, 0x58b, 128 }, { QAX, 0x9d6 } }, 62, count, "TX_CORE_0_BYTE_COUNTER", "NbihTxBytesCore0" },
   { { { J, 0x9ed }, { JP, 0x58f, 64 } }, 32, count, "TX_CORE_1_PKT_COUNTER", "NbihTxPacketsCore1" },
   { { { J, 0x9ee }, { JP, 0x591, 128 } }, 62, count, "TX_CORE_1_BYTE_COUNTER", "NbihTxBytesCore1" },
};

// Both lines name all three revisions, and the rows decide by their addresses what each one has.
// The core 1 counters, for instance, have no QAX address.
constexpr Block blocks[] = {
   { "nbih0", J | JP | QAX, nbih },
   { "nbih0", J | JP | QAX, interlaken },
};

} // namespace JerichoNbih

// Refers to the array above without copying it, so blocks must stay an object of static storage.
constexpr std::span<Block const> jerichoNbih = JerichoNbih::blocks;

} // namespace KoraCounters::RegisterLines
