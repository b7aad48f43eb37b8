#pragma once

#include "host/PairReader.h"

class AcceleratorReader { // samples of all chips since the last clear
 public:
   explicit AcceleratorReader( std::string const & root )
      : counters_( root, "hardware/sflowAccel/counters/fpgaCounter" ) {}

   Shown read() {
      auto const all = counters_.lookup( 0xfffe );
      return all && all->samples ? Shown{ { "all chips", { all->samples } } } : Shown();
   }

 private:
   struct Record {
      std::uint16_t accelerator;
      std::uint32_t unused, clears;
      std::uint64_t samples;
      std::array<std::uint64_t, 8> others;
   };

   Plinx::TableReader<std::uint16_t, Record> counters_;
};
