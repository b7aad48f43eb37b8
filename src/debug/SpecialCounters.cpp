/*
 * Holds the table of sums that are made of debug counters, and answers what each of them adds up
 * on a given chip. listOf picks the text for the chip's family; counterList breaks it at blanks,
 * puts in the cores and lets spellOut turn the braces into plain names. isTold looks through the
 * same table, so whether a sum exists and what it consists of cannot drift apart. The table is
 * constant, so calls may come in any order.
 */
#include "debug/SpecialCounters.h"

#include <algorithm>
#include <sstream>

namespace KoraCounters {

using namespace Hardware::Kora;

namespace {

// A null list makes isTold false and counterList return nullopt.
constexpr char const * none = nullptr;
// Not null, so isTold still finds the sum and counterList returns a list rather than nullopt.
constexpr char const * zero = "";
// Two kinds of discard times three of traffic make 6 names for each core, so 12 on a chip with two
// cores.
constexpr char const * rqpOfJericho = "Egq#RqpPrpDebugCnt.PRP_{PACKET,SOP}_DISCARD_{UC,MC,TDM}_CNT";
// Without TDM there are 4 names for each core.
constexpr char const * rqpOfJericho2 = "Rqp#PrpDebugCounters.PRP_{PACKET,SOP}_DISCARD_{UC,MC}_CNT";

// Names stand apart by blanks. "{0,1}{a,b}" spells out four of them, and # is the number of each core of the chip.
// clang-format off
SpecialCounter const table[] = {
   // name, since, where its sum goes, when: Arad, Jericho, Qumran AX, Jericho2 and Jericho2c
   { "IngrReplFifoDrop", "", internalDrop_, alsoAway_,
      "IngrReplFifoDrop", "Irr0McFifoDropFifo{0,1}.McFifoFullDrop", "McFifoFullPktCtr", "Cgm#McFifoFullPktCtr" },
   { "IngrReplFifoSnoopDrop", "", internalDrop_, alsoAway_,
      zero, "Irr0McFifoDropFifo{0,1}.McFifoSnoopDrop", "Mc{h,l}SnoopPktDropCtr", "Cgm#Mc{h,l}Snif0PktDropCtr" },
   { "IngrReplFifoMirrorDrop", "", internalDrop_, alsoAway_,
      zero, "Irr0McFifoDropFifo{0,1}.McFifoMirrorDrop", "Mc{h,l}MirrorPktDropCtr", "Cgm#Mc{h,l}Snif1PktDropCtr" },
   { "IngrReplFifoSflowDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "Cgm#Mc{h,l}Snif2PktDropCtr" },
   { "UcFifoFullDrop", "", internalDrop_, alsoAway_,
      "UcFifoFullDrop", "Irr0UcFifoDropFifo{0,1}.UcFifoFullDrop", "Cgm0TarFifoRjctPktCtr", "Cgm#TarFifoRjctPktCtr" },
   { "UcFifoSnoopDrop", "", internalDrop_, alsoAway_,
      zero, "Irr0UcFifoDropFifo{0,1}.UcFifoSnoopDrop", "UcSnoopPktDropCtr", "Cgm#UcSnif0PktDropCtr" },
   { "UcFifoMirrorDrop", "", internalDrop_, alsoAway_,
      zero, "Irr0UcFifoDropFifo{0,1}.UcFifoMirrorDrop", "UcMirrorPktDropCtr", "Cgm#UcSnif1PktDropCtr" },
   { "UcFifoSflowDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "Cgm#UcSnif2PktDropCtr" },
   { "DeqDeletePktCnt", "", internalDrop_, alsoAway_,
      "DeqDeletePktCnt", "Iqm#DeqDeletePktCnt", "Cgm0CgmVoq{Sram,Dram}DelPktCtr",
      "Cgm#{VoqSramDelPkt,VoqDramDelBundle}Ctr" },
   { "IptCrcErrCnt", "", internalDrop_, alsoAway_,
      "IptCrcErrCnt", "Ipt0CrcErrCnt",
      "Ddp0PacketErrorCounters.DramPacket{CrcFlippedError,CrcError,CpyDatCrcErr,CpyDatEcc2bErr}Cnt",
      "Ddp#PacketErrorCounters.DRAM_PACKET_{CRC_FLIPPED_ERROR,CRC_ERROR}_CNT "
      "Ddp#PacketErrorCounters.DRAM_PACKET_CPY_DAT_{CRC,ECC1B,ECC2B}_ERR_CNT" },
   { "RqpDiscardPacketCtr", "", internalDrop_, alsoAway_,
      "RqpDiscardPacketCtr", rqpOfJericho, rqpOfJericho, rqpOfJericho2 },
   { "McastDataBuffersDropCtr", "", internalDrop_, alsoAway_,
      "McastDataBuffersDropCtr", "Cgm#McastDataBuffersDropCtr", "Ecgm0CgmMulticastDataBuffersDrop",
      "Ecgm#MulticastDataBuffersDropCounter" },
   { "EgrPpUcDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "Rqp#EmrDiscardsPacketCounter" },
   { "EgrReplMcHighDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "Rqp#EmrMcHighDiscardsCounter" },
   { "EgrReplMcLowDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "Rqp#EmrMcLowDiscardsCounter" },
   { "MeshMcReplDrop", "", internalDrop_, alsoAway_,
      zero, zero, zero, "FdaEgqMeshmc{0,1}Prio{0,1,2,3}DropCnt{0,1}", "FdaEgqMeshmc0Prio{0,1,2,3}DropCnt" },
   { "ReassemblyErrors", "", internalDrop_, alsoAway_,
      zero, "Idr0DiscardedPacketsCnt0", "Spb0ReassemblyErrors.REASSEMBLY_ERRORS",
      "Spb#ReassemblyErrors.REASSEMBLY_ERRORS" },

   { "RqpDiscardPacketCtr.status", "clear", rqpDiscards_, present_,
      "RqpDiscardPacketCtr", rqpOfJericho, rqpOfJericho, rqpOfJericho2 },
   { "MactCamEntriesCtr", "clear", mactCamEntries_, onceRead_,
      "MactCamEntriesCtr", "Ppdb_b0LemCamEntriesCnt", "Ppdb_b0LemCamEntriesCnt", none },
   { "CniPktCnt", "clear", ecnMarks_, present_,
      "CniPktCnt", "Iqm#CniPktCnt", "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT", none },
   { "IpsecInputCounter", "clear", ipsecInput_, present_,
      none, none, "IpsecInputCounter", none },
   { "IreEventorCounter", "", ireEventor_, present_,
      none, none, none, "Ire#EventorPacketCounter" },

   { "Iqm0EnqueueByteCnt", "", enqueuedBytesOfCore0_, present_, none, "Iqm0EnqueueByteCnt", none, none },
   { "Iqm0DiscardedByteCnt", "", discardedBytesOfCore0_, present_, none, "Iqm0DiscardedByteCnt", none, none },
   { "Iqm1EnqueueByteCnt", "", enqueuedBytesOfCore1_, present_, none, "Iqm1EnqueueByteCnt", none, none },
   { "Iqm1DiscardedByteCnt", "", discardedBytesOfCore1_, present_, none, "Iqm1DiscardedByteCnt", none, none },
   { "Cgm0VoqSramEnqByteCtr", "", enqueuedBytesOfCore0_, present_, none, none, none, "Cgm0VoqSramEnqByteCtr", none },
   { "Cgm0VoqSramEnqRjctByteCtr", "", discardedBytesOfCore0_, present_, none, none, none, "Cgm0VoqSramEnqRjctByteCtr", none },
   { "Cgm1VoqSramEnqByteCtr", "", enqueuedBytesOfCore1_, present_, none, none, none, "Cgm1VoqSramEnqByteCtr", none },
   { "Cgm1VoqSramEnqRjctByteCtr", "", discardedBytesOfCore1_, present_, none, none, none, "Cgm1VoqSramEnqRjctByteCtr", none },
};
// clang-format on

void spellOut( Vek::String const & text, std::vector<Vek::String> & names ) {
   // Only the first group is opened here and the calls below open the rest, so a{0,1}{x,y} gives
   // a0x, a0y, a1x and a1y, in this order.
   auto const open = text.find( '{' );
   if( open == text.npos ) {
      // No group is left, which ends the recursion: the text is now one whole name.
      names.push_back( text );
      return;
   }
   // The first closing brace ends the group, so each group needs its own and none can stand inside
   // another.
   auto const close = text.find( '}', open );
   std::istringstream choices( text.substr( open + 1, close - open - 1 ) );
   for( Vek::String choice; std::getline( choices, choice, ',' ); )
      spellOut( text.substr( 0, open ) + choice + text.substr( close + 1 ), names );
}

} // namespace

// The table lives as long as the program, so the span may be kept.
std::span<SpecialCounter const> specialCounters() { return table; }

// One entry with a list is enough, as several may feed a sink: enqueuedBytesOfCore0_ has one entry
// for Jericho and another for Jericho2.
bool isTold( SpecialSink sink, FapRevMajor major ) {
   return std::any_of( std::begin( table ), std::end( table ),
      [ & ]( SpecialCounter const & its ) { return its.sink == sink && its.listOf( major ); } );
}

// Families not named here, majorUnknown_ among them, have no sums at all. SpecialStatusPopulateSm
// relies on that when it forgets a chip.
char const * SpecialCounter::listOf( FapRevMajor major ) const {
   switch( major ) {
   case majorArad_:
   case majorAradPlus_:
      return arad;
   case majorJericho_:
   case majorJerichoPlus_:
      return jericho;
   case majorQumranAx_:
      return qumranAx;
   case majorJericho2_:
      return jericho2;
   case majorJericho2c_:
      // This compares pointers, not texts. An entry that leaves jericho2c out holds asJericho2
      // itself; a "=" written into the table might be another pointer and be taken for a counter's
      // name.
      return jericho2c == asJericho2 ? jericho2 : jericho2c;
   default:
      return none;
   }
}

// IptCrcErrCnt on a Jericho2 with two cores: the first text gives 2 cores x 2 errors = 4 names,
// the second 2 x 3 = 6, so the list has 10.
std::optional<std::vector<Vek::String>> SpecialCounter::counterList( FapRevision const & revision ) const {
   char const * const list = listOf( revision.majorRev );
   if( !list )
      return std::nullopt;
   std::vector<Vek::String> counters;
   // Reading with >> parts the names at blanks, which is why a list that runs over two literals
   // needs a blank at the end of the first.
   std::istringstream texts( list );
   for( Vek::String text; texts >> text; ) {
      // Must come before spellOut, since on more than one core the # itself becomes a group. Only
      // the first # of a text is replaced, so a name can hold just one.
      if( auto const core = text.find( '#' ); core != text.npos )
         text.replace( core, 1, numCoresForFapRevMajor( revision.majorRev ) == 1 ? "0" : "{0,1}" );
      spellOut( text, counters );
   }
   return counters;
}

} // namespace KoraCounters
