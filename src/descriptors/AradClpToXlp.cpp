/*
 * Describes the port FIFO counters of the clp and xlp blocks and the burst, retransmit and error
 * counters of nbi. One function builds the FIFO rows for both port blocks, which differ just in
 * their port range. The blocks array then ties each table to its block, and aradClpToXlp hands
 * them on to aradBlocks.
 */
#include "descriptors/BlockGroups.h"

#include <array>

namespace KoraCounters::RegisterLines {

namespace AradClpToXlp {

constexpr auto portFifos( char const * ports ) {
   // to_array deduces the row count, and its result can be returned by value, which a plain array
   // can't. The bases lie at least 0x100 apart, which leaves room for twelve ports.
   return std::to_array<Reg>( {
      { { { A | AP, 0x21100 } }, 32, level, "TXFIFO_CELL_CNT", "PortTxFifoCellCtr#",
         { .display = "@$ Port Tx Fifo Cell Count[#]", .elements = ports } },
      { { { A | AP, 0x21200 } }, 32, level, "TXFIFO_CELL_REQ_CNT", "PortTxFifoCellReqCtr#",
         { .display = "@$ Port Tx Fifo Cell Request Count[#]", .elements = ports } },
      { { { A | AP, 0x21400 } }, 32, level, "CDC_TXFIFO_CELL_CNT", "PortCdcTxFifoCellCtr#",
         { .display = "@$ Port Cdc Tx Fifo Cell Count[#]", .elements = ports } },
      { { { A | AP, 0x21500 } }, 32, level, "CDC_TXFIFO_CELL_REQ_CNT", "PortCdcTxFifoCellReqCtr#",
         { .display = "@$ Port Cdc Tx Fifo Cell Request Count[#]", .elements = ports } },
   } );
}

constexpr auto clp = portFifos( "0-11" );
constexpr auto xlp = portFifos( "0-3" );

// With .step = 6 the registers of RX_ILKN 0 and 1 interleave: the CRC 24 errors are at 0x2ae and
// 0x2b4. The flushed-burst rows lie six apart too, at 0x2b3 and 0x2b9. A 49-bit register takes two
// addresses, so 0x309 is followed by 0x30b.
constexpr Reg nbi[] = {
   { { { A | AP, 0x230 } }, 32, count, "TX_ILKN_0-1_RECEIVED_RETRANS_REQ_CNT", "TxIlkn#RcvdRetransReqCnt" },
   { { { A | AP, 0x2ad } }, 32, drop, "RX_ILKN_CRC_32_ERR_CNT" },
   { { { A | AP, 0x2ae } }, 32, drop, "RX_ILKN_0-1_CRC_24_ERR_CNT", { .step = 6 } },
   { { { A | AP, 0x2af } }, 32, drop, "RX_ILKN_0-1_BURST_ERR_CNT", { .step = 6 } },
   { { { A | AP, 0x2b0 } }, 32, drop, "RX_ILKN_0-1_MISS_SOP_ERR_CNT", { .step = 6 } },
   { { { A | AP, 0x2b1 } }, 32, drop, "RX_ILKN_0-1_MISS_EOP_ERR_CNT", { .step = 6 } },
   { { { A | AP, 0x2b2 } }, 32, drop, "RX_ILKN_0-1_MISALIGNED_CNT", { .step = 6 } },
   { { { A | AP, 0x2b3 } }, 32, count, "TX_ILKN_0_FLUSHED_BURSTS_CNT", { .display = "Rx Ilkn0 Flushed Bursts" } },
   { { { A | AP, 0x2b9 } }, 32, count, "TX_ILKN_1_FLUSHED_BURSTS_CNT" },
   { { { A | AP, 0x2ba } }, 32, count, "RX_ILKN_0-1_SENT_RETRANS_REQ_CNT" },
   { { { A | AP, 0x309 } }, 49, count, "STATISTICS_RX_BURSTS_OK_CNT", "NbiStatRxBurOkCnt",
      { .display = "Statistics Rx Bursts Ok Counter" } },
   { { { A | AP, 0x30b } }, 32, drop, "STATISTICS_RX_BURSTS_ERR_CNT", "NbiStatRxBurErrCnt",
      { .display = "Statistics Rx Bursts Error Counter" } },
   { { { A | AP, 0x30c } }, 49, count, "STATISTICS_TX_BURSTS_CNT", "NbiStatTxBurCnt",
      { .display = "Statistics Tx Bursts Counter" } },
   { { { A | AP, 0x4e9 } }, 32, count, "RX_NUM_THROWN_EOPS_COUNTER", "RxNumThrownEops",
      { .display = "Rx Num Thrown Eops Counter" } },
};

constexpr Block blocks[] = {
   { "clp0-1", A | AP, clp, "@$", "PORT_" },
   { "nbi", A | AP, nbi },
   { "xlp0-1", A | AP, xlp, "@$", "PORT_" },
};

} // namespace AradClpToXlp

// The extern declaration in BlockGroups.h lets aradBlocks link to this constant.
constexpr std::span<Block const> aradClpToXlp = AradClpToXlp::blocks;

} // namespace KoraCounters::RegisterLines
