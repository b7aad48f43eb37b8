#pragma once
// How the debug registers of a chip revision are read, and where the answers go. Made once; serves all its chips.

#include "kora/Revision.h"
#include "kora/Tables.h"
#include "uxo/CounterDescriptors.h"

#include <array>

namespace KoraCounters {

struct SchanDebugDescriptor { // a prepared read
   U64 mask;                  // the bits that count
   U32 index;                 // the slot in the chips' counter arrays
   Uxo::Counters::CounterFetchType fetchType;
   U16 words;  // of data
   U16 fields; // counted in its place; the next ones in RegisterReads
   std::array<U32, 2> command;
   Vek::Ptr<Uxo::Counters::CounterDescriptor const> descriptor;
};

struct ExternalRead { // of what another process has counted
   Hardware::Kora::DebugCounterKey key;
   U32 index;
   Uxo::Counters::CounterFetchType fetchType;
};

struct RegisterReads {
   RegisterReads(
      Hardware::Kora::FapRevision const & revision, Uxo::Counters::CounterDescriptorDir const & descriptors );

   U32 const headerFormat;
   std::vector<SchanDebugDescriptor> registers; // all whose address is known
   std::vector<Vek::Ptr<Uxo::Counters::CounterFieldDescriptor const>> fields;
   std::vector<ExternalRead> externals;
};

} // namespace KoraCounters
