/*
 * Gives the tables of nbih and nbil the rows and bit fields that both need, so that they are
 * written once. A caller of interlakenFifos passes port names and the first JP address, and gets
 * back a finished array for its block lines. The J and QAX addresses are fixed inside.
 */
#pragma once
// What the network interface blocks nbih and nbil have in common.

#include "descriptors/RegisterLines.h"

#include <array>

namespace KoraCounters::RegisterLines {

// Splits a 48-bit register into four values of 12 bits, each up to 4095. The bit numbers are
// inclusive and meet without a gap, 0 to 11, then 12 to 23 and so on.
inline constexpr Field rxMlfOccupancy[] = {
   { "RxMlfMaxOccupancyPort0Mlf0QmlfN", 0, 11, "RxMlfMaxOccupancyPort#Mlf0Qmlf" },
   { "RxMlfMaxOccupancyPort0Mlf1QmlfN", 12, 23, "RxMlfMaxOccupancyPort#Mlf1Qmlf" },
   { "RxMlfMaxOccupancyPort0Mlf2QmlfN", 24, 35, "RxMlfMaxOccupancyPort#Mlf2Qmlf" },
   { "RxMlfMaxOccupancyPort0Mlf3QmlfN", 36, 47, "RxMlfMaxOccupancyPort#Mlf3Qmlf" },
};

// The Interlaken registers of two ports, "2-3". On Jericho Plus they stand in the same order from the given address
// on. The Qumran AX ones are nbih's.
constexpr auto interlakenFifos( char const * ports, U32 plus ) {
   // Each JP offset is the J address less 0x519: 0x521 gives plus + 8, so 0x35e leads to 0x366.
   // The QAX addresses are 2 below J's. Where an index range is [2-3], ports still names the same
   // two ports, since those registers hold their Tdm half. The drop and retransmit counters are 32
   // bits wide, but 64 on JP.
   return std::to_array<Reg>( {
      { { { J, 0x519 }, { JP, plus }, { QAX, 0x517, 14, 0x1fff } }, 14, peak, "HRF_RX_CONTROLLER_MAX_OCCUPANCY[0-1]",
         "InterlakenRxFifoMaxOccupancyP#NonTdm", { .elements = ports } },
      { { { J, 0x51b }, { JP, plus + 2 }, { QAX, 0x519, 14, 0x1fff } }, 14, peak,
         "HRF_RX_CONTROLLER_MAX_OCCUPANCY[2-3]", "InterlakenRxFifoMaxOccupancyP#Tdm", { .elements = ports } },
      { { { J, 0x51f }, { JP, plus + 6 }, { QAX, 0x51d } }, 11, peak, "HRF_TX_CONTROLLER_MAX_OCCUPANCY[0-1]",
         "InterlakenTxFifoMaxOccupancyP#", { .elements = ports } },
      { { { J, 0x521 }, { JP, plus + 8, 64 }, { QAX, 0x51f } }, 32, drop, "PKT_DROP_COUNTER_RX_HRF[0-1]",
         "InterlakenRxFifoP#NonTdmDrop", { .elements = ports } },
      { { { J, 0x523 }, { JP, plus + 10, 64 }, { QAX, 0x521 } }, 32, drop, "PKT_DROP_COUNTER_RX_HRF[2-3]",
         "InterlakenRxFifoP#TdmDrop", { .elements = ports } },
      { { { J, 0x525 }, { JP, plus + 12, 64 }, { QAX, 0x523 } }, 32, drop, "NUM_DROPPED_BURSTS_COUNTER_RX_HRF[0-1]",
         "InterlakenRxFifoP#DroppedBurstNonTdm", { .elements = ports } },
      { { { J, 0x527 }, { JP, plus + 14, 64 }, { QAX, 0x525 } }, 32, drop, "NUM_DROPPED_BURSTS_COUNTER_RX_HRF[2-3]",
         "InterlakenRxFifoP#DroppedBurstTdm", { .elements = ports } },
      { { { J, 0x529 }, { JP, plus + 16, 64 }, { QAX, 0x527 } }, 32, count, "TX_RECEIVED_RETRANS_REQ_CNT_HRF[0-1]",
         "InterlakenTxRetransReqP#", { .elements = ports } },
      { { { J, 0x52b }, { JP, plus + 18, 64 }, { QAX, 0x529 } }, 32, count, "TX_IGNORED_RETRANS_REQ_CNT_HRF[0-1]",
         "InterlakenTxRetransIgnoredReqP#", { .elements = ports } },
      { { { J, 0x52e }, { JP, plus + 21 }, { QAX, 0x52c } }, 1, drop, "TX_ERROR_FROM_MEM_DIDNT_PROPAGATE_HRF[0-1]",
         "InterlakenTxErrorFromMemP#", { .elements = ports } },
   } );
}

} // namespace KoraCounters::RegisterLines
