#pragma once
// Packets that the chips drop inside themselves, for a few reasons: the counts of the debug registers that say so, and the
// sums that the agent makes of them, which go by the same names on all chips.

#include "host/PairReader.h"

class DropReader {
 public:
   explicit DropReader( std::string const & root )
      : root_( root ),
        sums_( root, "hardware/counter/internalDrop/KoraCounters/internalDrop" ) {}

   Shown read() {
      Shown drops;
      sums_.for_each( [ & ]( Sum const & sum ) {
         std::string const chip = std::to_string( sum.key.chip );
         Plinx::TableReader<Plinx::Text<64>, Slots> snapshots( root_, "KoraDebugCounters/" + chip + "/snapshot" );
         Plinx::ArrayReader<std::uint64_t> counts( root_, "KoraDebugCounters/" + chip + "/count" );
         std::optional<Slots> const now = snapshots.lookup( "" );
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
   struct Key {
      Plinx::Text<44> name;
      std::uint32_t chip;
   };

   struct Sum {
      Key key;
      std::uint64_t count, total;
      double lastChange;
   };

   struct Slots { // of a snapshot; those under the empty name hold the counts as they are now
      Plinx::Text<64> name;
      std::uint32_t first, size;
      double timestamp;
   };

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

   std::string const root_;
   Plinx::TableReader<Key, Sum> sums_;
};
