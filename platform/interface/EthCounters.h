#pragma once
// The published counters of Ethernet interfaces.

#include "interface/Rates.h"
#include "nelto/IntfId.h"
#include "ozy/MaybeU63.h"
#include "plinx/Table.h"

#include <array>

namespace Interface {

VEK_ID( Dot1pIndex, U8, 0, 7, "Dot1pIndex::value < Dot1pIndex::min or > Dot1pIndex::max not allowed" );

// Counts of an interface, in total or of one poll. The first three are outgoing packets by kind, the next three
// incoming ones. The top bit of outOctets and of discards means that there is no count.
struct IntfStatistics {
   enum { outUcastPkts = 0, inUcastPkts = 3, outOctets = 7, inOctets = 8, inDiscards = 9, discards = 11 };

   std::array<U64, 13> counter{};
   F64 timestamp = 0;

   VEK_VALUE( IntfStatistics, counter, timestamp );
};

struct IntfRates { // a second
   F64 updateTime = 0;
   F64 inPkts = 0;
   F64 outPkts = 0;
   F64 inOctets = 0;
   F64 outOctets = 0;

   VEK_VALUE( IntfRates, updateTime, inPkts, outPkts, inOctets, outOctets );
};

// The rates after a poll. The first poll only notes its time. What was counted came since the poll before, or since
// another time.
IntfRates updateIntfMovingAverages( IntfRates const & before, IntfStatistics const & counted, F64 time,
   LoadInterval own, LoadInterval global, F64 since = 0 );

struct EthPerPrioStatistics {
   std::array<Ozy::MaybeU63, 8> count{};

   void countIs( Dot1pIndex priority, Ozy::MaybeU63 const & value ) { count[ priority ] = value; }

   VEK_VALUE( EthPerPrioStatistics, count );
};

struct EthStatistics {
   enum {
      in1024To1522OctetFrames = 24,
      in1523ToMaxOctetFrames = 25,
      out1523ToMaxOctetFrames = 32,
   };

   std::array<U64, 35> counter{};
   EthPerPrioStatistics perPrio0{}; // pause frames by priority, two kinds
   EthPerPrioStatistics perPrio1{};

   VEK_VALUE( EthStatistics, counter, perPrio0, perPrio1 );
};

EthStatistics & operator+=( EthStatistics & sum, EthStatistics const & more );

struct EthIntfCounterPlinx {
   Nelto::IntfId intfId;
   IntfStatistics intfStatistics{};
   IntfRates intfRates{};
   EthStatistics ethStatistics{};

   VEK_VALUE( EthIntfCounterPlinx, intfId, intfStatistics, intfRates, ethStatistics );
};

struct AllEthIntfCounterPlinx : Vek::Entity {
   PLINX_MAP( Nelto::IntfId, EthIntfCounterPlinx, counter );
};

} // namespace Interface
