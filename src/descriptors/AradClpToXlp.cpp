#include "descriptors/BlockGroups.h"

#include <array>

namespace KoraCounters::RegisterLines {

namespace {

constexpr auto portFifos( char const * ports ) {
   return std::to_array<Reg>( {
      { "TXFIFO_CELL_CNT", "PortTxFifoCellCtr#", { { A | AP, 0x21100 } }, 32, level,
         { .display = "@$ Port Tx Fifo Cell Count[#]", .elements = ports } },
      { "TXFIFO_CELL_REQ_CNT", "PortTxFifoCellReqCtr#", { { A | AP, 0x21200 } }, 32, level,
         { .display = "@$ Port Tx Fifo Cell Request Count[#]", .elements = ports } },
      { "CDC_TXFIFO_CELL_CNT", "PortCdcTxFifoCellCtr#", { { A | AP, 0x21400 } }, 32, level,
         { .display = "@$ Port Cdc Tx Fifo Cell Count[#]", .elements = ports } },
      { "CDC_TXFIFO_CELL_REQ_CNT", "PortCdcTxFifoCellReqCtr#", { { A | AP, 0x21500 } }, 32, level,
         { .display = "@$ Port Cdc Tx Fifo Cell Request Count[#]", .elements = ports } },
   } );
}

constexpr auto clp = portFifos( "0-11" );
constexpr auto xlp = portFifos( "0-3" );

constexpr Reg nbi[] = {
   { "TX_ILKN_0-1_RECEIVED_RETRANS_REQ_CNT", "TxIlkn#RcvdRetransReqCnt", { { A | AP, 0x230 } }, 32, count },
   { "RX_ILKN_CRC_32_ERR_CNT", "RxIlknCrc32ErrCnt", { { A | AP, 0x2ad } }, 32, drop },
   { "RX_ILKN_0-1_CRC_24_ERR_CNT", "RxIlkn#Crc24ErrCnt", { { A | AP, 0x2ae } }, 32, drop, { .step = 6 } },
   { "RX_ILKN_0-1_BURST_ERR_CNT", "RxIlkn#BurstErrCnt", { { A | AP, 0x2af } }, 32, drop, { .step = 6 } },
   { "RX_ILKN_0-1_MISS_SOP_ERR_CNT", "RxIlkn#MissSopErrCnt", { { A | AP, 0x2b0 } }, 32, drop, { .step = 6 } },
   { "RX_ILKN_0-1_MISS_EOP_ERR_CNT", "RxIlkn#MissEopErrCnt", { { A | AP, 0x2b1 } }, 32, drop, { .step = 6 } },
   { "RX_ILKN_0-1_MISALIGNED_CNT", "RxIlkn#MisalignedCnt", { { A | AP, 0x2b2 } }, 32, drop, { .step = 6 } },
   { "TX_ILKN_0_FLUSHED_BURSTS_CNT", "TxIlkn0FlushedBurstsCnt", { { A | AP, 0x2b3 } }, 32, count,
      { .display = "Rx Ilkn0 Flushed Bursts" } },
   { "TX_ILKN_1_FLUSHED_BURSTS_CNT", "TxIlkn1FlushedBurstsCnt", { { A | AP, 0x2b9 } }, 32, count },
   { "RX_ILKN_0-1_SENT_RETRANS_REQ_CNT", "RxIlkn#SentRetransReqCnt", { { A | AP, 0x2ba } }, 32, count },
   { "STATISTICS_RX_BURSTS_OK_CNT", "NbiStatRxBurOkCnt", { { A | AP, 0x309 } }, 49, count,
      { .display = "Statistics Rx Bursts Ok Counter" } },
   { "STATISTICS_RX_BURSTS_ERR_CNT", "NbiStatRxBurErrCnt", { { A | AP, 0x30b } }, 32, drop,
      { .display = "Statistics Rx Bursts Error Counter" } },
   { "STATISTICS_TX_BURSTS_CNT", "NbiStatTxBurCnt", { { A | AP, 0x30c } }, 49, count,
      { .display = "Statistics Tx Bursts Counter" } },
   { "RX_NUM_THROWN_EOPS_COUNTER", "RxNumThrownEops", { { A | AP, 0x4e9 } }, 32, count,
      { .display = "Rx Num Thrown Eops Counter" } },
};

constexpr Block blocks[] = {
   { "clp0-1", A | AP, clp, "@$", "PORT_" },
   { "nbi", A | AP, nbi },
   { "xlp0-1", A | AP, xlp, "@$", "PORT_" },
};

} // namespace

constexpr std::span<Block const> aradClpToXlp = blocks;

} // namespace KoraCounters::RegisterLines
