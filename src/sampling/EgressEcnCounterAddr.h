#pragma once
// Where each major counts the packets that leave with a congestion mark, and which port and class an address stands for.

#include "kora/CrpsCounters.h"

namespace KoraCounters {

class FapRevEcnCounterData { // the block of a major
 public:
   explicit FapRevEcnCounterData( Hardware::Kora::FapRevMajor major );

   bool contains( U32 address ) const { return address - counterAddrStart_ < numEntries_; }

   U32 fapPortId( U32 address ) const { return ( address - counterAddrStart_ ) >> portShift_ & 0xff; }

   U32 tc( U32 address ) const { return ( address - counterAddrStart_ ) >> tcShift_ & 7; }

 private:
   U32 counterAddrStart_ = 0;
   U32 numEntries_ = 0; // 0: it has none
   U32 portShift_ = 0;
   U32 tcShift_ = 0;
};

} // namespace KoraCounters
