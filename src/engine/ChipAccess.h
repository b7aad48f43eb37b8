#pragma once
// Register access to a chip whose card can be pulled at any moment. A bus error comes back as an exception, so what
// is above unwinds in the ordinary way. Only the access itself is guarded: everywhere else the process's own handler
// of bus errors stays in force.

#include "fru/Fru.h"

#include <exception>

namespace KoraCounters {

struct ChipGone : std::exception {
   explicit ChipGone( U32 at ) : address( at ) {}

   char const * what() const noexcept override { return "The chip is gone"; }

   U32 const address; // of the register that was touched
};

U32 readRegister( Fru::HamImpl & chip, U32 address ); // 0xffffffff is handed on: some registers may hold it
void writeRegister( Fru::HamImpl & chip, U32 address, U32 value );

// For registers that never hold 0xffffffff, which is what a missing chip reads.
U32 readPresentRegister( Fru::HamImpl & chip, U32 address );

} // namespace KoraCounters
