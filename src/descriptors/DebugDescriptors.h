#pragma once
// The debug registers that the agent polls, one row a register, for every chip family.
//
// The lists are filled while the library loads and never change. Their order is part of the contract: a chip
// revision numbers its counters in list order, each register first and then its fields, and that number is
// the counter's slot in shared memory.

#include "hardware/Revision.h"
#include "vek/Types.h"

#include <vector>

namespace KoraCounters {

struct CounterFieldDescriptorStruct {
   Vek::String vendorFieldName; // the counter's name is the register's, a dot and this
   U32 firstBit;
   U32 lastBit; // inclusive
   Vek::String fieldName;
   U32 fetchType;   // as the register's; 5: the register's own
   U32 counterType; // as the register's; 2: the register's own
};

struct DescriptorStruct {
   Vek::String name; // once a revision; holds no dot
   U32 fetchType;    // 0 adds what is read, 1 sets, 2 keeps the maximum, 3 the minimum
   U32 displayType;
   Vek::String blockName;
   U32 regAddr;                                      // inside the block
   U32 width;                                        // bits
   U64 mask;                                         // low bits that count; 0: all
   std::vector<Hardware::Kora::FapRevision> fapRevs; // a revision without stepping stands for all its steppings
   Vek::String displayName;
   Vek::String vendorRegisterName;
   U32 counterType;                                  // 1: errors and drops
   std::vector<CounterFieldDescriptorStruct> fields; // ascending, apart; counted in the register's place
   U32 instance;                                     // 0xFFFFFFFF: none
   bool isExternal;                                  // read from the external counters, not from the chip
   bool isTable;                                     // a memory entry, not a register
   bool isUnstated;                                  // regAddr is a guess: the chip isn't asked
};

// Whoever loads the agent's library finds them there, too.
#pragma GCC visibility push( default )
extern std::vector<DescriptorStruct> const aradDebugDescriptorList;
extern std::vector<DescriptorStruct> const jerichoDebugDescriptorList;
extern std::vector<DescriptorStruct> const jerichoTableDebugDescriptorList;
extern std::vector<DescriptorStruct> const jericho2DebugDescriptorList;
extern std::vector<DescriptorStruct> const jericho2TableDebugDescriptorList;
#pragma GCC visibility pop

} // namespace KoraCounters
