#pragma once
// How the debug registers of a chip revision are read, and where the answers go. Made once; serves all its chips. Each
// poll goes through all of it, so the parts are small and lie side by side.

#include "hardware/Revision.h"
#include "kora/Tables.h"
#include "uxo/CounterDescriptors.h"

#include <array>

namespace KoraCounters {

using Uxo::Counters::CounterFetchType;

struct SchanDebugDescriptor { // the prepared read of a register
   std::array<U32, 2> command;
   U32 answer; // how the header of a good one looks
   U32 index;
   U16 words; // of data
   U16 slots; // that it fills: one, or one a field
};

struct SlotRead { // what goes into a slot of the chips' counter arrays
   U64 mask;
   U32 index;
   CounterFetchType fetchType;
   U32 word; // where it begins in the data
   U32 shift;
};

struct WideRead { // of a register that may count more than a slot holds
   U32 position;  // among the registers
   U32 width;
};

struct ExternalRead { // of what another process has counted in all
   U32 index;
   Hardware::Kora::DebugCounterKey key;
};

struct RegisterReads {
   RegisterReads(
      Hardware::Kora::FapRevision const & revision, Uxo::Counters::CounterDescriptorDir const & descriptors );

   U32 const headerFormat;
   U32 const headerMask;                        // the bits that tell a good answer
   std::vector<SchanDebugDescriptor> registers; // all whose address is known
   std::vector<SlotRead> slots;                 // in their order
   std::vector<ExternalRead> externals;
   std::vector<WideRead> wide;
   std::vector<Vek::String> names; // by slot: a register's, or a field's own

 private:
   void add( Uxo::Counters::CounterDescriptor const & its, Hardware::Kora::FapRevision const & revision );
};

} // namespace KoraCounters
