#pragma once
// Register access to a chip whose card can be pulled at any moment. A bus error comes back as an exception, so what
// is above unwinds in the ordinary way. Only the access itself is guarded: everywhere else the process's own handler
// of bus errors stays in force.

#include "fru/Fru.h"

#include <csignal>
#include <exception>

namespace KoraCounters {

struct ChipGone : std::exception {
   explicit ChipGone( U32 at, siginfo_t const & by = {} ) : address( at ), cause( by ) {}

   char const * what() const noexcept override { return "The chip is gone"; }

   U32 const address;     // of the register that was touched
   siginfo_t const cause; // the bus error; without signal where the register read as if there were no chip
};

// The chip's registers. Whoever uses them copes with its removal. Null on simulated switches without PCI.
Vek::Ptr<Fru::HamImpl> chipHamImpl( Fru::PciHam const & pciHam );

U32 readRegister( Fru::HamImpl & chip, U32 address ); // 0xffffffff is handed on: some registers may hold it
void writeRegister( Fru::HamImpl & chip, U32 address, U32 value );

// For registers that never hold 0xffffffff, which is what a missing chip reads.
U32 readPresentRegister( Fru::HamImpl & chip, U32 address );

} // namespace KoraCounters
