/*
 * Lists the counters of the blocks nbil0 and nbil1. The two have the same registers and differ in
 * the ports these belong to, so small functions build the rows once per port range. The block
 * lines then choose, by block and revision, which of the named versions applies, while rows that
 * read alike in both blocks stand in nbil.
 */
#include "descriptors/BlockGroups.h"
#include "descriptors/JerichoNbi.h"

namespace KoraCounters::RegisterLines {

namespace JerichoNbil {

// The second block's ports go on where the first one's end, but only some revisions' names show it: see the blocks.
constexpr auto interlaken2And3 = interlakenFifos( "2-3", 0x366 );
// Has the same JP start as the array above because both blocks use the same addresses. Only J is
// listed with these names.
constexpr auto interlaken4And5 = interlakenFifos( "4-5", 0x366 );

// On QAX just the received bursts are built here, since only that counter is named by block, P2 or
// P4. Its other ELK counters are in nbil and say P2 for both blocks.
constexpr auto elk( char const * ports, char const * qumranAxBursts ) {
   // The 64-bit octet counters have no index range in their register names; elements supplies the
   // two ports and step 2 the distance, giving 0x804 and 0x806.
   return std::to_array<Reg>( {
      { { { J | JP, 0x800 } }, 32, count, "RX_ELK_BURSTS_CNT[0-1]", "ElkRxBurstCntP#", { .elements = ports } },
      { { { QAX, 0x800 } }, 32, count, "RX_ELK_BURSTS_CNT", qumranAxBursts },
      { { { J | JP, 0x802 } }, 32, drop, "RX_ELK_ERR_BURSTS_CNT[0-1]", "ElkRxBurstErrCntP#", { .elements = ports } },
      { { { J | JP, 0x804 } }, 64, count, "RX_ELK_OCTETS_CNT", "ElkRxByteCntP#", { .elements = ports, .step = 2 } },
      { { { J | JP, 0x808 } }, 17, drop, "RX_ELK_BURST_DROP_CNT[0-1]", "ElkRxBurstDropCntP#", { .elements = ports } },
      { { { J | JP, 0x80a } }, 32, count, "TX_ELK_BURSTS_CNT[0-1]", "ElkTxBurstCntP#", { .elements = ports } },
      { { { J | JP, 0x80c } }, 64, count, "TX_ELK_OCTETS_CNT", "ElkTxByteCntP#", { .elements = ports, .step = 2 } },
      { { { J | JP, 0x812 } }, 32, count, "STATS_BURSTS_CNT_PORT[0-1]", "StatBurstCntP#", { .elements = ports } },
      { { { J | JP, 0x814 } }, 64, count, "STATS_OCTETS_CNT_PORT", "StatByteCntP#",
         { .elements = ports, .step = 2 } },
   } );
}

constexpr auto elk2And3 = elk( "2-3", "ElkRxBurstCntP2" );
constexpr auto elk4And5 = elk( "4-5", "ElkRxBurstCntP4" );

// The port range must be as long as the register range [0-59], as each register takes the next
// port: with "24-83" index 0 is port 24 and index 59 is port 83.
constexpr auto fcErrors( char const * ports ) {
   return std::to_array<Reg>( { { { { J, 0x8ef }, { JP, 0x92c, 64 } }, 32, count, "RX_PKT_FC_ERR_COUNTER[0-59]",
      "FcRxErrorPort#", { .elements = ports } } } );
}

constexpr auto fcErrors24To83 = fcErrors( "24-83" );
constexpr auto fcErrors84To143 = fcErrors( "84-143" );

// Rows that both blocks report under the same names, nearly all for QAX alone. Its Interlaken FIFO
// counters stand here because interlakenFifos holds only nbih's QAX addresses.
// RX_PKT_FC_ERR_COUNTER[0-51] has 52 registers, matching the 52 ports from 24 to 75.
constexpr Reg nbil[] = {
   { { { QAX, 0x16b } }, 23, count, "PRD_ERR_PKT_DROP_CNT_PORT[0-15]" },
   { { { QAX, 0x17b } }, 32, count, "PRD_PKT_DROP_CNT_HRF_0" },
   { { { QAX, 0x17c } }, 32, count, "PRD_ERR_PKT_DROP_CNT_HRF_0" },
   { { { QAX, 0x22a } }, 48, peak, "RX_MLF_MAX_OCCUPANCY[0-3]",
      { .display = "Rx Mlf Max Occupancy[#]", .fields = rxMlfOccupancy, .step = 2 } },
   { { { QAX, 0x429 } }, 10, peak, "TX_MLF_MAX_OCCUPANCY[0-3]", { .display = "Tx Mlf Max Occupancy[#]", .step = 2 } },
   { { { QAX, 0x50a } }, 15, level, "HRF_RX_CONTROLLER_LEVEL[0-1]",
      { .display = "Hrf Rx Controller Level[#]", .mask = 0x1fff } },
   { { { QAX, 0x50c } }, 14, peak, "HRF_RX_CONTROLLER_MAX_OCCUPANCY[0-1]", "InterlakenRxFifoMaxOccupancyP#NonTdm",
      { .mask = 0x1fff, .elements = "2-3" } },
   { { { QAX, 0x50e } }, 12, level, "HRF_TX_CONTROLLER_LEVEL", { .mask = 0x7ff } },
   { { { QAX, 0x50f } }, 11, peak, "HRF_TX_CONTROLLER_MAX_OCCUPANCY", "InterlakenTxFifoMaxOccupancyP2" },
   { { { QAX, 0x510 } }, 32, drop, "PKT_DROP_COUNTER_RX_HRF[0-1]", "InterlakenRxFifoP#NonTdmDrop",
      { .elements = "2-3" } },
   { { { QAX, 0x512 } }, 32, drop, "NUM_DROPPED_BURSTS_COUNTER_RX_HRF[0-1]", "InterlakenRxFifoP#DroppedBurstNonTdm",
      { .elements = "2-3" } },
   { { { QAX, 0x514 } }, 32, count, "TX_RECEIVED_RETRANS_REQ_CNT_HRF", "InterlakenTxRetransReqP2" },
   { { { QAX, 0x515 } }, 32, count, "TX_IGNORED_RETRANS_REQ_CNT_HRF", "InterlakenTxRetransIgnoredReqP2" },
   { { { QAX, 0x517 } }, 1, drop, "TX_ERROR_FROM_MEM_DIDNT_PROPAGATE_HRF", "InterlakenTxErrorFromMemP2" },
   { { { QAX, 0x801 } }, 32, drop, "RX_ELK_ERR_BURSTS_CNT", "ElkRxBurstErrCntP2" },
   { { { QAX, 0x802 } }, 64, count, "RX_ELK_OCTETS_CNT", "ElkRxByteCntP2" },
   { { { QAX, 0x804 } }, 17, drop, "RX_ELK_BURST_DROP_CNT", "ElkRxBurstDropCntP2" },
   { { { QAX, 0x805 } }, 32, count, "TX_ELK_BURSTS_CNT", "ElkTxBurstCntP2" },
   { { { QAX, 0x806 } }, 64, count, "TX_ELK_OCTETS_CNT", "ElkTxByteCntP2" },
   { { { QAX, 0x809 } }, 32, count, "STATS_BURSTS_CNT_PORT", "StatBurstCntP2" },
   { { { QAX, 0x80a } }, 64, count, "STATS_OCTETS_CNT_PORT", "StatByteCntP2" },
   { { { J | JP, 0x8b2 }, { QAX, 0x88d } }, 32, drop, "RX_NUM_TOTAL_DROPPED_EOPS", "RxDroppedEops",
      { .display = "@$ Rx Dropped Eops" } },
   { { { QAX, 0x8c2 } }, 32, count, "RX_PKT_FC_ERR_COUNTER[0-51]", "FcRxErrorPort#", { .elements = "24-75" } },
};

// The name nbil0-1 covers both blocks. For nbil1, J goes on with ports 4 and 5 and flow control
// ports 84 to 143, while JP repeats the names of nbil0. Its ELK rows say 4 and 5 on all revisions.
constexpr Block blocks[] = {
   { "nbil0-1", J | JP | QAX, nbil },
   { "nbil0", J | JP, interlaken2And3 },
   { "nbil0", J | JP | QAX, elk2And3 },
   { "nbil0", J | JP, fcErrors24To83 },
   { "nbil1", J, interlaken4And5 },
   { "nbil1", JP, interlaken2And3 },
   { "nbil1", J | JP | QAX, elk4And5 },
   { "nbil1", J, fcErrors84To143 },
   { "nbil1", JP, fcErrors24To83 },
};

} // namespace JerichoNbil

constexpr std::span<Block const> jerichoNbil = JerichoNbil::blocks;

} // namespace KoraCounters::RegisterLines
