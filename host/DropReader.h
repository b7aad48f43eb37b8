#pragma once
// Packets that the chips drop for want of multicast buffers: the count of one debug register of each chip, and the sum
// that the agent makes of all such registers.

#include "host/PairReader.h"

class DropReader {
 public:
   explicit DropReader( std::string const & root )
      : root_( root ),
        sums_( root, "hardware/counter/internalDrop/KoraCounters/internalDrop" ) {}

   Shown read() {
      Shown drops;
      sums_.for_each( [ & ]( Sum const & sum ) {
         if( sum.key.name != "McastDataBuffersDropCtr" )
            return;
         std::string const chip = std::to_string( sum.key.chip );
         drops[ "all on chip " + chip ] = { sum.count };
         Plinx::TableReader<Plinx::Text<64>, Slots> snapshots( root_, "KoraDebugCounters/" + chip + "/snapshot" );
         Plinx::ArrayReader<std::uint64_t> counts( root_, "KoraDebugCounters/" + chip + "/count" );
         std::optional<Slots> const now = snapshots.lookup( "" );
         for( Register const & its : registers )
            if( now && now->size == its.slots )
               drops[ std::string( its.name ) + " of chip " + chip ] = { counts[ its.slot ] };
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
      char const * name;
      std::uint32_t slot;
   };

   static constexpr Register registers[] = {
      { 789, "McastDataBuffersDropCtr", 432 },
      { 798, "McastDataBuffersDropCtr", 441 },
      { 1675, "Cgm0McastDataBuffersDropCtr", 5 },
      { 1680, "Cgm0McastDataBuffersDropCtr", 5 },
      { 1171, "Ecgm0CgmMulticastDataBuffersDrop", 340 },
      { 4797, "Ecgm0MulticastDataBuffersDropCounter", 3055 },
      { 5437, "Ecgm0MulticastDataBuffersDropCounter", 3055 },
      { 4361, "Ecgm0MulticastDataBuffersDropCounter", 2210 },
   };

   std::string const root_;
   Plinx::TableReader<Key, Sum> sums_;
};
