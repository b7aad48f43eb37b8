/*
 * Looks up the one published record that stands for all accelerators, and shows no row while it is
 * missing or its count is 0.
 */
#pragma once

#include "host/Shown.h"

class AcceleratorReader { // samples of all chips since the last clear
 public:
   explicit AcceleratorReader( std::string const & root ) : counters_( root, Catalogue::accelerators.path ) {}

   Shown read() {
      auto const all = counters_.lookup( Catalogue::allAccelerators );
      return all && all->samples ? Shown{ { "all chips", { all->samples } } } : Shown();
   }

 private:
   Plinx::TableReader<std::uint16_t, Catalogue::Accelerator> counters_;
};
