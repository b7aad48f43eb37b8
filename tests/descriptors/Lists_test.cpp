// The lists decide every counter's slot in shared memory, so a row lost, moved or renamed is caught here.

#include "descriptors/DebugDescriptors.h"
#include "descriptors/RegisterLines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <dlfcn.h>
#include <filesystem>
#include <set>
#include <sstream>

using Hardware::Kora::FapRevision;

namespace KoraCounters {
namespace {

using List = std::vector<DescriptorStruct>;

Vek::String text( FapRevision revision ) {
   Vek::String const major = stringValue( revision.majorRev ).substr( 5 );
   return revision.minorRev ? major + stringValue( revision.minorRev ).substr( 5 ) : major;
}

// FNV-1a over blocks, revisions and names in their order.
U64 digest( List::const_iterator row, List::const_iterator end ) {
   U64 hash = 0xcbf29ce484222325;
   auto const add = [ & ]( Vek::String const & part ) {
      for( unsigned char c : part )
         hash = ( hash ^ c ) * 0x100000001b3;
   };
   for( ; row != end; ++row ) {
      add( row->blockName );
      char const * separator = "|";
      for( FapRevision revision : row->fapRevs ) {
         add( separator + text( revision ) );
         separator = "+";
      }
      add( "|" + row->name + "\n" );
   }
   return hash;
}

struct Group {
   char const * list;
   List const & rows;
   char const * firstBlock;
   char const * lastBlock;
   U32 count;
   U64 digest;

   friend void PrintTo( Group const & group, std::ostream * out ) { *out << group.count << " rows"; }
};

Group const groups[] = {
   { "Arad", aradDebugDescriptorList, "cfc", "mmu", 90, 0xce88aeb4f698cad9 },
   { "Arad", aradDebugDescriptorList, "clp0", "xlp1", 149, 0xa192f4e0b3b2076d },
   { "Arad", aradDebugDescriptorList, "ips", "irr", 115, 0xba29cb9d2fe564e4 },
   { "Arad", aradDebugDescriptorList, "ihp", "ihb", 87, 0x7d2ae170ac51f0ae },
   { "Arad", aradDebugDescriptorList, "cgm", "oamp", 362, 0xbefbb354b3bdd617 },
   { "Arad", aradDebugDescriptorList, "cfc", "oamp", 803, 0x246cb5767cce9e4d },
   { "Jericho", jerichoDebugDescriptorList, "cgm0", "cgm1", 296, 0x11c0fff2c89f4085 },
   { "Jericho", jerichoDebugDescriptorList, "crps0", "ecgm0", 232, 0x043e836f8127149a },
   { "Jericho", jerichoDebugDescriptorList, "edb0", "fsrd3", 338, 0x1784496629b0c865 },
   { "Jericho", jerichoDebugDescriptorList, "idr0", "ipt0", 257, 0xffe7274f270482e2 },
   { "Jericho", jerichoDebugDescriptorList, "iqm0", "mmu0", 335, 0x7f164e600d26b2ab },
   { "Jericho", jerichoDebugDescriptorList, "nbih0", "nbih0", 247, 0xa4434ffe7bc35b7a },
   { "Jericho", jerichoDebugDescriptorList, "nbil0", "nbil1", 554, 0x6b1aa6e5fa050bc7 },
   { "Jericho", jerichoDebugDescriptorList, "oamp0", "ipsec0", 280, 0xba1a35c0da2769a3 },
   { "Jericho", jerichoDebugDescriptorList, "cgm0", "ipsec0", 2539, 0x7608db4af743884c },
   { "Jericho2", jericho2DebugDescriptorList, "cdu0", "cdu9", 2518, 0x95a210ae547fe06f },
   { "Jericho2", jericho2DebugDescriptorList, "cdum0", "cgm1", 701, 0xf161fbab71031c07 },
   { "Jericho2", jericho2DebugDescriptorList, "clu0", "evnt0", 1340, 0x333d5631a57a5d40 },
   { "Jericho2", jericho2DebugDescriptorList, "fcr0", "fqp1", 653, 0x8c7cbc1ce04868f9 },
   { "Jericho2", jericho2DebugDescriptorList, "hbc0", "ire1", 1292, 0x7c245513706689f9 },
   { "Jericho2", jericho2DebugDescriptorList, "itpp0", "olp0", 356, 0xfed68176984b50ce },
   { "Jericho2", jericho2DebugDescriptorList, "pqp0", "tdu1", 519, 0x4f55446ec2f76a79 },
   { "Jericho2", jericho2DebugDescriptorList, "cdu0", "tdu1", 7379, 0x189371260b94f0a9 },
};

class GroupOfBlocks : public testing::TestWithParam<Group> {};

TEST_P( GroupOfBlocks, HoldsItsRowsInOrder ) {
   Group const & group = GetParam();
   auto const isIn = []( char const * block ) {
      return [ = ]( DescriptorStruct const & row ) { return row.blockName == block; };
   };
   auto const first = std::find_if( group.rows.begin(), group.rows.end(), isIn( group.firstBlock ) );
   auto const end = std::find_if( group.rows.rbegin(), group.rows.rend(), isIn( group.lastBlock ) ).base();
   ASSERT_LT( first, end );
   EXPECT_EQ( end - first, group.count );
   EXPECT_EQ( digest( first, end ), group.digest );
}

INSTANTIATE_TEST_SUITE_P( Lists, GroupOfBlocks, testing::ValuesIn( groups ), []( auto const & test ) {
   return Vek::String( test.param.list ) + "_" + test.param.firstBlock + "_" + test.param.lastBlock;
} );

struct Totals {
   char const * list;
   List const & rows;
   std::array<U32, 4> fetchTypes;
   U32 errors;
   U32 masked;
   U32 rowsWithFields;
   U32 fields;
   U32 names;
   U32 arrayElements; // by the chip's name
   U32 numbered;
   U32 external;

   friend void PrintTo( Totals const & totals, std::ostream * out ) { *out << totals.list; }
};

class WholeList : public testing::TestWithParam<Totals> {};

TEST_P( WholeList, AddsUp ) {
   Totals const & expected = GetParam();
   Totals found{ expected.list, expected.rows, {}, 0, 0, 0, 0, 0, 0, 0, 0 };
   std::set<Vek::String> names;
   for( DescriptorStruct const & row : expected.rows ) {
      ++found.fetchTypes.at( row.fetchType );
      found.errors += row.counterType;
      found.masked += row.mask != 0;
      found.rowsWithFields += !row.fields.empty();
      found.fields += row.fields.size();
      found.arrayElements += row.vendorRegisterName.ends_with( "]" );
      found.numbered += row.instance != 0xFFFFFFFF;
      found.external += row.isExternal;
      names.insert( row.name );
   }
   EXPECT_EQ( found.fetchTypes, expected.fetchTypes );
   EXPECT_EQ( found.errors, expected.errors );
   EXPECT_EQ( found.masked, expected.masked );
   EXPECT_EQ( found.rowsWithFields, expected.rowsWithFields );
   EXPECT_EQ( found.fields, expected.fields );
   EXPECT_EQ( names.size(), expected.names );
   EXPECT_EQ( found.arrayElements, expected.arrayElements );
   EXPECT_EQ( found.numbered, expected.numbered );
   EXPECT_EQ( found.external, expected.external );
}

TEST_P( WholeList, IsSound ) {
   std::set<std::pair<FapRevision, Vek::String>> names;
   std::set<std::tuple<FapRevision, Vek::String, U32>> addresses;
   for( DescriptorStruct const & row : GetParam().rows ) {
      SCOPED_TRACE( row.name );
      EXPECT_EQ( row.name.find( '.' ), row.name.npos );
      EXPECT_FALSE( row.displayName.empty() );
      EXPECT_EQ( row.mask & ( row.mask + 1 ), 0 );
      EXPECT_TRUE( row.width >= 64 || row.mask < ( U64( 1 ) << row.width ) - 1 );
      EXPECT_FALSE( row.fapRevs.empty() );
      for( FapRevision revision : row.fapRevs ) {
         EXPECT_TRUE( names.emplace( revision, row.name ).second );
         EXPECT_TRUE( addresses.emplace( revision, row.blockName, row.regAddr ).second );
      }
      U32 free = 0;
      std::set<Vek::String> fields;
      for( CounterFieldDescriptorStruct const & field : row.fields ) {
         EXPECT_TRUE( free <= field.firstBit && field.firstBit <= field.lastBit && field.lastBit < row.width )
            << field.vendorFieldName;
         EXPECT_TRUE( fields.insert( field.vendorFieldName ).second ) << field.vendorFieldName;
         free = field.lastBit + 1;
      }
   }
}

Totals const totals[] = {
   { "Arad", aradDebugDescriptorList, { 278, 316, 209, 0 }, 93, 4, 26, 48, 771, 28, 0, 0 },
   { "Jericho", jerichoDebugDescriptorList, { 1917, 271, 322, 29 }, 440, 38, 137, 491, 1973, 1372, 0, 4 },
   { "Jericho2", jericho2DebugDescriptorList, { 6944, 234, 192, 9 }, 3553, 1375, 340, 1915, 6437, 5492, 384, 0 },
};

INSTANTIATE_TEST_SUITE_P(
   Lists, WholeList, testing::ValuesIn( totals ), []( auto const & test ) { return test.param.list; } );

TEST( DescriptorLists, GiveEveryRevisionItsCounters ) {
   struct {
      FapRevision revision;
      U32 registers;
      U32 fields;
   } const revisions[] = {
      { FapRevision::fapRevAradA0(), 765, 24 },
      { FapRevision::fapRevAradB1(), 765, 24 },
      { FapRevision::fapRevAradPlusA0(), 770, 28 },
      { FapRevision::fapRevJerichoA0(), 1396, 279 },
      { FapRevision::fapRevJerichoA1(), 1396, 279 },
      { FapRevision::fapRevJerichoB0(), 1396, 279 },
      { FapRevision::fapRevJerichoPlus84A1(), 1401, 279 },
      { FapRevision::fapRevQumranAxB0(), 923, 248 },
      { FapRevision::fapRevJericho2B0(), 4010, 787 },
      { FapRevision::fapRevJericho2B1(), 4170, 1267 },
      { FapRevision::fapRevJericho2cA1(), 3623, 738 },
      { FapRevision::fapRevJericho2cPlusA0(), 4, 0 },
      { FapRevision::fapRevQumran2aB0(), 2, 0 },
   };

   for( auto const & expected : revisions ) {
      U32 registers = 0;
      U32 fields = 0;
      for( List const * list : { &aradDebugDescriptorList, &jerichoDebugDescriptorList,
              &jerichoTableDebugDescriptorList, &jericho2DebugDescriptorList, &jericho2TableDebugDescriptorList } ) {
         for( DescriptorStruct const & row : *list ) {
            U32 const times = std::count( row.fapRevs.begin(), row.fapRevs.end(), expected.revision )
               + std::count( row.fapRevs.begin(), row.fapRevs.end(), expected.revision.fapRevMajorOnly() );
            registers += times;
            fields += times * row.fields.size();
         }
      }
      EXPECT_EQ( registers, expected.registers ) << text( expected.revision );
      EXPECT_EQ( fields, expected.fields ) << text( expected.revision );
   }
}

// A row with all its columns: the counter's name, fetch type, block, address, bits, mask, revisions, display, chip's
// name, counter type, element; then a field each: chip's name, first and last bit, name, fetch and counter type.
Vek::String inFull( DescriptorStruct const & row ) {
   std::ostringstream out;
   out << row.name << '|' << row.fetchType << '|' << row.blockName << std::hex << "|0x" << row.regAddr << std::dec
       << '|' << row.width << std::hex << "|0x" << row.mask << std::dec;
   for( FapRevision revision : row.fapRevs )
      out << ( revision == row.fapRevs.front() ? '|' : '+' ) << text( revision );
   out << '|' << row.displayName << '|' << row.vendorRegisterName << '|' << row.counterType << '|';
   if( row.instance != 0xFFFFFFFF )
      out << row.instance;
   out << ( row.isExternal ? "|external" : "" );
   for( CounterFieldDescriptorStruct const & field : row.fields )
      out << '|' << field.vendorFieldName << ' ' << field.firstBit << '-' << field.lastBit << ' ' << field.fieldName
          << ' ' << field.fetchType << ' ' << field.counterType;
   return out.str();
}

TEST( DescriptorLists, HoldTheseRowsToTheLastColumn ) {
   struct {
      List const & rows;
      Vek::String row;
   } const expected[] = {
      { aradDebugDescriptorList,
         "CrpsCrpsCounterSts1_3|1|crps|0x15b|32|0x0|AradPlus|Crps Counter Sts1[3]|CRPS_CRPS_COUNTER_STS_1[3]|0||"
         "CrpsOvthCntrsCnt 0-14 CrpsOvthCntrsCnt[3] 5 2|CrpsActCntrsCnt 16-30 CrpsActCntrsCnt[3] 5 2" },
      { aradDebugDescriptorList,
         "Clp1PortCdcTxFifoCellReqCtr11|1|clp1|0x2150b|32|0x0|Arad+AradPlus|"
         "Clp1 Port Cdc Tx Fifo Cell Request Count[11]|PORT_CDC_TXFIFO_CELL_REQ_CNT|0|" },
      { aradDebugDescriptorList,
         "MaxActiveQueueCount|2|ips|0x154|18|0x0|Arad|Max Active Queue Count|IPS_MAX_ACTIVE_QUEUE_COUNT|0|" },
      { aradDebugDescriptorList, "IngrReplFifoDrop|0|irr|0x168|32|0x0|Arad+AradPlus|Ingr Repl Fifo Drop||1|" },
      { aradDebugDescriptorList,
         "MactRequestsCtr|0|ihp|0x274|32|0x0|Arad|Mact Requests|IHP_MACT_REQUESTS_COUNTER|1|" },
      { aradDebugDescriptorList,
         "CongTrackMcastPDper10|2|cgm|0xbc|15|0x0|Arad+AradPlus|Congestion Tracking Multicast PDper SP[1]TC[0]|"
         "CGM_MC_PD_SP_TC_CNT_MAX_VALUE(8)|0|" },
      { aradDebugDescriptorList,
         "RemoteMepExactMatchErrorReachedMaxEntryLimitCtr|0|oamp|0x211|8|0x0|Arad+AradPlus|"
         "Remote Mep Exact Match Error Reached Max Entry|OAMP_RMAPEM_ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER|1|" },
      { jerichoDebugDescriptorList,
         "Cgm1McastDataBuffersDropCtr|0|cgm1|0x183|32|0x0|Jericho+JerichoPlus|Cgm Multicast Data Buffers Drop|"
         "CGM_MULTICAST_DATA_BUFFERS_DROP_COUNTER|1|" },
      { jerichoDebugDescriptorList,
         "McFifoFullPktCtr|0|cgm0|0x4a0|16|0x0|QumranAx|Cgm Mc Fifo Full Pkt Ctr|CGM_MC_FIFO_FULL_PKT_CTR|0|" },
      { jerichoDebugDescriptorList,
         "Crps0CrpsPipeCounters2_10|0|crps0|0x24f|32|0x0|Jericho+JerichoPlus+QumranAx|Crps Pipe Counters2[10]|"
         "CRPS_CRPS_PIPE_COUNTERS_2[10]|0||CrpsNPrfchCnt 0-15 CrpsPrfchCnt[10] 5 2|"
         "CrpsNOvfCntrsCnt 16-31 CrpsOvfCntrsCnt10] 5 2" },
      { jerichoDebugDescriptorList,
         "Epni0EpePacketCnt|0|epni0|0x1d9|33|0x0|JerichoA0+JerichoA1|Epe Packet Cnt|EPNI_EPE_PACKET_COUNTER|0|" },
      { jerichoDebugDescriptorList,
         "Fda0FdaEgq1FabFifoWatermark|2|fda0|0x163|32|0x0|Jericho+JerichoPlus|Fda Egq1 Fab Fifo Watermark|"
         "FDA_EGQ_FAB_FIFOS_WM[1]|0||EgqFab0FifoWm 0-9 Fda Egq1 Fab0 Fifo Watermark 5 2|"
         "EgqFab1FifoWm 10-19 Fda Egq1 Fab1 Fifo Watermark 5 2|EgqFab2FifoWm 20-29 Fda Egq1 Fab2 Fifo Watermark 5 "
         "2" },
      { jerichoDebugDescriptorList,
         "Ihp0IhpFlpFifoWatermark|2|ihp0|0x2fc|27|0x1ff|QumranAx|Ihp Flp Fifo Watermark|IHP_DBG_FLP_FIFO|0|" },
      { jerichoDebugDescriptorList,
         "Ihb0IsemaReachedMaxEntryLimitCnt|0|ihb0|0x313|8|0x0|Jericho+JerichoPlus|IsemA Reached Max Entry Limit Cnt|"
         "IHB_ISEM_ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER|0|" },
      { jerichoDebugDescriptorList,
         "Iqm1DiscardedByteCnt|0|iqm1|0x175|32|0x0|Jericho+JerichoPlus|Discarded Byte Cnt|IQM_TOT_DSCRD_BYTE_COUNTER|"
         "1||external" },
      { jerichoDebugDescriptorList,
         "Irr0McFifoDropFifo1|0|irr0|0x33d|352|0x0|Jericho+JerichoPlus|Mc Fifo Drop Fifo1|IRR_MC_FIFO_DROP_CNT[1]|1||"
         "McFifoFullDrop 0-31 Mc Fifo1 Full Drop 5 2|McFifoSnoopDrop 32-63 Mc Fifo1 Snoop Drop 5 2|"
         "McFifoMirrorDrop 64-95 Mc Fifo1 Mirror Drop 5 2" },
      { jerichoDebugDescriptorList,
         "Nbih0InterlakenRxFifoMaxOccupancyP0NonTdm|2|nbih0|0x517|14|0x1fff|QumranAx|"
         "Interlaken Rx Fifo Max Occupancy P0 Non-Tdm|NBIH_HRF_RX_CONTROLLER_MAX_OCCUPANCY[0]|0|" },
      { jerichoDebugDescriptorList,
         "Nbil1ElkRxBurstCntP4|0|nbil1|0x800|32|0x0|QumranAx|Elk Rx Burst Cnt P4|NBIL_RX_ELK_BURSTS_CNT|0|" },
      { jerichoDebugDescriptorList,
         "Nbil1RxDroppedEops|0|nbil1|0x88d|32|0x0|QumranAx|Nbil1 Rx Dropped Eops|NBIL_RX_NUM_TOTAL_DROPPED_EOPS|1|" },
      { jerichoDebugDescriptorList,
         "Ppdb_B0LemMngmntRequestCnt|0|ppdb_b0|0x215|32|0x0|QumranAx|Lem Mngmnt Request Cnt|"
         "PPDB_B_LARGE_EM_MNGMNT_REQ_REQUEST_COUNTER|0|" },
      { jerichoDebugDescriptorList,
         "FragmentationPacketInputCnt|0|ipsec0|0x154|32|0x0|QumranAx|IP security packets that entered fragment block|"
         "IPSEC_FRAGMENTATION_PACKET_INPUT_CNT|0|" },
      { jericho2DebugDescriptorList,
         "Cdu0PrdPktDropCntPort0|0|cdu0|0x165|64|0x0|Jericho2+Jericho2c|Prd Pkt Drop Cnt Port[0]|"
         "CDU_PRD_PKT_DROP_CNT_PORT[0]|1|" },
      { jericho2DebugDescriptorList,
         "Cdum1RxPktPrdDropCounter15|0|cdum1|0x3a7|64|0x0|Jericho2|Rx Pkt Prd Drop Counter[15]|"
         "CDUM_RX_PKT_PRD_DROP_COUNTER[15]|1|15" },
      { jericho2DebugDescriptorList,
         "Cfc0SpiOobRxErrorCounter1|0|cfc0|0x22e|32|0x0|Jericho2c|Spi Oob Rx Error Counter[1]|"
         "CFC_SPI_OOB_RX_ERROR_COUNTER[1]|0||SPI_OOB_N_RX_FRM_ERR_CNT 0-6 SpiOobNRxFrmErrCnt[1] 5 2|"
         "SPI_OOB_N_RX_DIP2_ERR_CNT 8-14 SpiOobNRxDip2ErrCnt[1] 5 2" },
      { jericho2DebugDescriptorList,
         "DdpIteDebug|0|ddp0|0x112|288|0x0|Jericho2c|Ite Debug|DDP_ITE_DEBUG|0||"
         "PACKET_ERROR 128-159 ItePacketError 5 2" },
      { jericho2DebugDescriptorList,
         "Etppb0NumEntriesTrapOriginalFtmhFifo|1|etppb0|0x105|64|0x0|Jericho2c|Num Entries Trap Original Ftmh Fifo|"
         "ETPPB_NUM_ENTRIES_TRAP_ORIGINAL_FTMH_FIFO|0||"
         "NUM_ENTRIES_TRAP_ORIGINAL_FTMH_FIFO 0-10 NumEntriesTrapOriginalFtmhFifo 5 2|"
         "NUM_ENTRIES_TRAP_ORIGINAL_FTMH_FIFO_MIN 11-21 NumEntriesTrapOriginalFtmhFifoMin 3 2|"
         "NUM_ENTRIES_TRAP_ORIGINAL_FTMH_FIFO_MAX 22-32 NumEntriesTrapOriginalFtmhFifoMax 2 2" },
      { jericho2DebugDescriptorList,
         "FdtDtqCellCnt5|0|fdt0|0x257|32|0x0|Jericho2|Dtq Cell Cnt[5]|FDT_DTQ_CELL_CNT[5]|0||"
         "CTX_CORE0_CELL_CNT 0-15 CtxCore0CellCnt[5] 5 2|CTX_CORE1_CELL_CNT 16-31 CtxCore1CellCnt[5] 5 2" },
      { jericho2DebugDescriptorList,
         "Hbc15WdbStatus|0|hbc15|0x125|64|0x0|Jericho2B1|Wdb Status|HBC_WDB_STATUS|0||"
         "WDB_READ_FROM_FREE_ADDR 0-15 WdbReadFromFreeAddr 5 2|WDB_WRITE_TO_FULL_ADDR 16-31 WdbWriteToFullAddr 5 2|"
         "WDB_WMK 32-41 WdbWmk 2 1" },
      { jericho2DebugDescriptorList,
         "Mdb_Arm0ArmKapsR5Counters7|0|mdb_arm0|0xb07|32|0x0|Jericho2c|Arm Kaps R5 Counters[7]|"
         "MDB_ARM_KAPS_R_5_COUNTERS[7]|0|" },
      { jericho2DebugDescriptorList,
         "SpbPtcS2dDebug|0|spb0|0x1ac|416|0x0|Jericho2c|Ptc S 2d Debug|SPB_PTC_S_2D_DEBUG|0||"
         "DDP_PACKETS 272-291 DdpPackets 5 2|DDP_ERROR_PACKETS 312-327 DdpErrorPackets 5 1" },
   };

   for( auto const & [ rows, row ] : expected ) {
      Vek::String found;
      for( DescriptorStruct const & candidate : rows ) {
         if( row.starts_with( candidate.name + "|" ) && found != row )
            found = inFull( candidate );
      }
      EXPECT_EQ( found, row );
   }
}

// Other counters add these up. They find them by the register's name, or by its name, a dot and the field's chip name;
// # stands for each core.
TEST( DescriptorLists, HoldWhatOthersLookUp ) {
   std::vector<Vek::String> const arad{
      "IngrReplFifoDrop",
      "UcFifoFullDrop",
      "DeqDeletePktCnt",
      "IptCrcErrCnt",
      "RqpDiscardPacketCtr",
      "McastDataBuffersDropCtr",
      "MactCamEntriesCtr",
      "CniPktCnt",
   };
   std::vector<Vek::String> const everyJericho{
      "Irr0McFifoDropFifo#.McFifoFullDrop",
      "Irr0McFifoDropFifo#.McFifoSnoopDrop",
      "Irr0McFifoDropFifo#.McFifoMirrorDrop",
      "Irr0UcFifoDropFifo#.UcFifoFullDrop",
      "Irr0UcFifoDropFifo#.UcFifoSnoopDrop",
      "Irr0UcFifoDropFifo#.UcFifoMirrorDrop",
      "Iqm#DeqDeletePktCnt",
      "Ipt0CrcErrCnt",
      "Cgm#McastDataBuffersDropCtr",
      "Idr0DiscardedPacketsCnt0",
      "Egq#RqpPrpDebugCnt.PRP_PACKET_DISCARD_UC_CNT",
      "Egq#RqpPrpDebugCnt.PRP_PACKET_DISCARD_MC_CNT",
      "Egq#RqpPrpDebugCnt.PRP_PACKET_DISCARD_TDM_CNT",
      "Egq#RqpPrpDebugCnt.PRP_SOP_DISCARD_UC_CNT",
      "Egq#RqpPrpDebugCnt.PRP_SOP_DISCARD_MC_CNT",
      "Egq#RqpPrpDebugCnt.PRP_SOP_DISCARD_TDM_CNT",
      "Ppdb_b0LemCamEntriesCnt",
      "Iqm#CniPktCnt",
      "Iqm#EnqueueByteCnt",
      "Iqm#DiscardedByteCnt",
   };
   std::vector<Vek::String> const qumranAx{
      "McFifoFullPktCtr",
      "MchSnoopPktDropCtr",
      "MclSnoopPktDropCtr",
      "MchMirrorPktDropCtr",
      "MclMirrorPktDropCtr",
      "Cgm0TarFifoRjctPktCtr",
      "UcSnoopPktDropCtr",
      "UcMirrorPktDropCtr",
      "Cgm0CgmVoqSramDelPktCtr",
      "Cgm0CgmVoqDramDelPktCtr",
      "Ddp0PacketErrorCounters.DramPacketCrcFlippedErrorCnt",
      "Ddp0PacketErrorCounters.DramPacketCrcErrorCnt",
      "Ddp0PacketErrorCounters.DramPacketCpyDatCrcErrCnt",
      "Ddp0PacketErrorCounters.DramPacketCpyDatEcc2bErrCnt",
      "Ecgm0CgmMulticastDataBuffersDrop",
      "Spb0ReassemblyErrors.REASSEMBLY_ERRORS",
      "Egq0RqpPrpDebugCnt.PRP_PACKET_DISCARD_UC_CNT",
      "Egq0RqpPrpDebugCnt.PRP_PACKET_DISCARD_MC_CNT",
      "Egq0RqpPrpDebugCnt.PRP_PACKET_DISCARD_TDM_CNT",
      "Egq0RqpPrpDebugCnt.PRP_SOP_DISCARD_UC_CNT",
      "Egq0RqpPrpDebugCnt.PRP_SOP_DISCARD_MC_CNT",
      "Egq0RqpPrpDebugCnt.PRP_SOP_DISCARD_TDM_CNT",
      "Ppdb_b0LemCamEntriesCnt",
      "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT",
      "IpsecInputCounter",
   };
   std::vector<Vek::String> const everyJericho2{
      "Cgm#VoqSramEnqByteCtr",
      "Cgm#VoqSramEnqRjctByteCtr",
      "Cgm#VoqSramDelPktCtr",
      "Cgm#VoqDramDelBundleCtr",
      "Cgm#McFifoFullPktCtr",
      "Cgm#TarFifoRjctPktCtr",
      "Cgm#UcSnif0PktDropCtr",
      "Cgm#UcSnif1PktDropCtr",
      "Cgm#UcSnif2PktDropCtr",
      "Cgm#MchSnif0PktDropCtr",
      "Cgm#MchSnif1PktDropCtr",
      "Cgm#MchSnif2PktDropCtr",
      "Cgm#MclSnif0PktDropCtr",
      "Cgm#MclSnif1PktDropCtr",
      "Cgm#MclSnif2PktDropCtr",
      "Ddp#PacketErrorCounters.DRAM_PACKET_CRC_FLIPPED_ERROR_CNT",
      "Ddp#PacketErrorCounters.DRAM_PACKET_CRC_ERROR_CNT",
      "Ddp#PacketErrorCounters.DRAM_PACKET_CPY_DAT_CRC_ERR_CNT",
      "Ddp#PacketErrorCounters.DRAM_PACKET_CPY_DAT_ECC1B_ERR_CNT",
      "Ddp#PacketErrorCounters.DRAM_PACKET_CPY_DAT_ECC2B_ERR_CNT",
      "Ecgm#MulticastDataBuffersDropCounter",
      "Ire#EventorPacketCounter",
      "Rqp#EmrDiscardsPacketCounter",
      "Rqp#EmrMcHighDiscardsCounter",
      "Rqp#EmrMcLowDiscardsCounter",
      "Rqp#PrpDebugCounters.PRP_PACKET_DISCARD_UC_CNT",
      "Rqp#PrpDebugCounters.PRP_PACKET_DISCARD_MC_CNT",
      "Rqp#PrpDebugCounters.PRP_SOP_DISCARD_UC_CNT",
      "Rqp#PrpDebugCounters.PRP_SOP_DISCARD_MC_CNT",
      "Spb#ReassemblyErrors.REASSEMBLY_ERRORS",
   };

   struct {
      List const & rows;
      FapRevision revision; // as the rows name it
      std::vector<Vek::String> cores;
      std::vector<Vek::String> names;
   } const expected[] = {
      { aradDebugDescriptorList, FapRevision::fapRevArad(), { "" }, arad },
      { aradDebugDescriptorList, FapRevision::fapRevAradPlus(), { "" }, arad },
      { jerichoDebugDescriptorList, FapRevision::fapRevJericho(), { "0", "1" }, everyJericho },
      { jerichoDebugDescriptorList, FapRevision::fapRevJerichoPlus(), { "0", "1" }, everyJericho },
      { jerichoDebugDescriptorList, FapRevision::fapRevQumranAx(), { "" }, qumranAx },
      { jericho2DebugDescriptorList, FapRevision::fapRevJericho2(), { "0", "1" }, everyJericho2 },
      { jericho2DebugDescriptorList, FapRevision::fapRevJericho2(), { "0", "1" },
         { "FdaEgqMeshmc0Prio0DropCnt#", "FdaEgqMeshmc0Prio1DropCnt#", "FdaEgqMeshmc0Prio2DropCnt#",
            "FdaEgqMeshmc0Prio3DropCnt#", "FdaEgqMeshmc1Prio0DropCnt#", "FdaEgqMeshmc1Prio1DropCnt#",
            "FdaEgqMeshmc1Prio2DropCnt#", "FdaEgqMeshmc1Prio3DropCnt#" } },
      { jericho2DebugDescriptorList, FapRevision::fapRevJericho2c(), { "0" }, everyJericho2 },
      { jericho2DebugDescriptorList, FapRevision::fapRevJericho2c(), { "" },
         { "FdaEgqMeshmc0Prio0DropCnt", "FdaEgqMeshmc0Prio1DropCnt", "FdaEgqMeshmc0Prio2DropCnt",
            "FdaEgqMeshmc0Prio3DropCnt" } },
   };

   for( auto const & group : expected ) {
      std::set<Vek::String> known;
      for( DescriptorStruct const & row : group.rows ) {
         if( std::count( row.fapRevs.begin(), row.fapRevs.end(), group.revision ) == 0 )
            continue;
         known.insert( row.name );
         for( CounterFieldDescriptorStruct const & field : row.fields )
            known.insert( row.name + "." + field.vendorFieldName );
      }
      for( Vek::String const & core : group.cores ) {
         for( Vek::String name : group.names ) {
            if( size_t const place = name.find( '#' ); place != name.npos )
               name.replace( place, 1, core );
            EXPECT_TRUE( known.contains( name ) ) << text( group.revision ) << ' ' << name;
         }
      }
   }
}

// These stay 0, or show no chip name, until the chip's register description fills them in.
TEST( DescriptorLists, CountWhatIsNotKnownYet ) {
   using namespace RegisterLines;

   struct {
      char const * list;
      Blocks blocks;
      U32 addresses;
      U32 chipNames;
   } const lists[] = {
      { "Arad", aradBlocks(), 0, 0 },
      { "Jericho", jerichoBlocks(), 136, 234 },
      { "Jericho2", jericho2Blocks(), 241, 0 },
   };

   for( auto const & expected : lists ) {
      std::set<Reg const *> registers; // twin blocks share theirs
      for( std::span<Block const> const & group : expected.blocks )
         for( Block const & block : group )
            for( Reg const & reg : block.registers )
               registers.insert( &reg );
      U32 addresses = 0;
      U32 chipNames = 0;
      for( Reg const * reg : registers ) {
         addresses += std::count_if(
            std::begin( reg->at ), std::end( reg->at ), []( At const & at ) { return !at.address.known; } );
         chipNames += !reg->chip.known;
      }
      EXPECT_EQ( addresses, expected.addresses ) << expected.list;
      EXPECT_EQ( chipNames, expected.chipNames ) << expected.list;
   }
}

TEST( DescriptorLists, AreThereForWhoeverLoadsTheLibrary ) {
   auto const path = std::filesystem::read_symlink( "/proc/self/exe" ).parent_path() / "../lib/libKoraCounters.so";
   void * const library = dlopen( path.c_str(), RTLD_NOW | RTLD_LOCAL );
   ASSERT_TRUE( library ) << dlerror();
   for( auto const & [ name, rows ] : { std::pair( "23aradDebugDescriptorList", 803 ),
           { "26jerichoDebugDescriptorList", 2539 }, { "31jerichoTableDebugDescriptorList", 0 },
           { "27jericho2DebugDescriptorList", 7379 }, { "32jericho2TableDebugDescriptorList", 0 } } ) {
      auto const list =
         static_cast<List const *>( dlsym( library, ( Vek::String( "_ZN12KoraCounters" ) + name + "E" ).c_str() ) );
      ASSERT_TRUE( list ) << name;
      EXPECT_EQ( list->size(), rows ) << name;
   }
}

} // namespace
} // namespace KoraCounters
