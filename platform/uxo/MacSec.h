#pragma once
// What the MACsec engines have counted, by interface: running totals in one table a linecard.

#include "nelto/IntfId.h"
#include "plinx/Table.h"
#include "uxo/Helpers.h"

#include <array>

namespace UxoMacSec::Counters {

struct MacSecIntfCounters {
   enum { inUcastPkts = 22 };

   static constexpr bool isOfFrames( std::size_t i ) { return ( i >= 22 && i <= 36 ) || ( i >= 39 && i <= 45 ); }

   F64 timestamp = 0;
   std::array<U64, 48> counter{};

   VEK_VALUE( MacSecIntfCounters, timestamp, counter );
};

// What was counted in between, as of the later time. When a count of frames has fallen, the engine has begun anew, and all
// are new. Others may fall alone.
inline MacSecIntfCounters operator-( MacSecIntfCounters now, MacSecIntfCounters before ) {
   for( std::size_t i = 0; i != now.counter.size(); ++i )
      if( now.isOfFrames( i ) && now.counter[ i ] < before.counter[ i ] )
         before = {};
   for( std::size_t i = 0; i != now.counter.size(); ++i )
      now.counter[ i ] = Uxo::rise( before.counter[ i ], now.counter[ i ] );
   return now;
}

struct Counter {
   Nelto::IntfId intfId;
   MacSecIntfCounters counters{};

   VEK_VALUE( Counter, intfId, counters );
};

struct Status : Vek::Entity {
   PLINX_MAP( Nelto::IntfId, Counter, counter );
};

struct AllIntfStatus : Vek::Entity {
   PLINX_MAP( Nelto::IntfId, Counter, current );
};

} // namespace UxoMacSec::Counters
