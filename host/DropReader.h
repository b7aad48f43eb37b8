#pragma once
// Packets that the chips drop inside themselves, for a few reasons: the counts of the debug registers that say so, and the
// sums that the agent makes of them, which go by the same names on all chips.

#include "host/Shown.h"

class DropReader {
 public:
   Shown read() {
      Shown drops;
      sums_.for_each( [ & ]( Catalogue::Drops const & sum ) {
         std::string const chip = std::to_string( sum.key.chip );
         Catalogue::ArrayReader counts( Catalogue::debugCounts( sum.key.chip ) );
         auto const now = Catalogue::TableReader( Catalogue::debugSnapshots( sum.key.chip ) ).lookup( "" );
         for( Register const & its : registers )
            if( sum.key.name == its.reason ) {
               drops[ "chip " + chip + ' ' + its.reason ] = { sum.count };
               if( now && now->size == its.slots )
                  drops[ "chip " + chip + " register " + its.name ] = { counts[ its.slot ] };
            }
      } );
      return drops;
   }

 private:
   struct Register { // where it is in the array of a chip that has so many slots
      std::uint32_t slots;
      char const * reason;
      char const * name;
      std::uint32_t slot;
   };

   static constexpr Register registers[] = {
      { 789, "DeqDeletePktCnt", "DeqDeletePktCnt", 279 },
      { 789, "McastDataBuffersDropCtr", "McastDataBuffersDropCtr", 432 },
      { 798, "DeqDeletePktCnt", "DeqDeletePktCnt", 286 },
      { 798, "McastDataBuffersDropCtr", "McastDataBuffersDropCtr", 441 },
      { 1675, "DeqDeletePktCnt", "Iqm0DeqDeletePktCnt", 840 },
      { 1675, "McastDataBuffersDropCtr", "Cgm0McastDataBuffersDropCtr", 5 },
      { 1680, "DeqDeletePktCnt", "Iqm0DeqDeletePktCnt", 844 },
      { 1680, "McastDataBuffersDropCtr", "Cgm0McastDataBuffersDropCtr", 5 },
      { 1171, "DeqDeletePktCnt", "Cgm0CgmVoqSramDelPktCtr", 33 },
      { 1171, "McastDataBuffersDropCtr", "Ecgm0CgmMulticastDataBuffersDrop", 340 },
      { 4797, "EgrPpUcDrop", "Rqp0EmrDiscardsPacketCounter", 4492 },
      { 4797, "McastDataBuffersDropCtr", "Ecgm0MulticastDataBuffersDropCounter", 3055 },
      { 5437, "EgrPpUcDrop", "Rqp0EmrDiscardsPacketCounter", 5132 },
      { 5437, "McastDataBuffersDropCtr", "Ecgm0MulticastDataBuffersDropCounter", 3055 },
      { 4361, "EgrPpUcDrop", "Rqp0EmrDiscardsPacketCounter", 4097 },
      { 4361, "McastDataBuffersDropCtr", "Ecgm0MulticastDataBuffersDropCounter", 2210 },
   };

   Catalogue::TableReader<Catalogue::Drop, Catalogue::Drops> sums_{ Catalogue::drops };
};
