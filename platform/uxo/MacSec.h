#pragma once
// What the MACsec engines have counted, by interface: running totals in one table a linecard.

#include "nelto/IntfId.h"
#include "plinx/Table.h"

#include <array>

namespace UxoMacSec::Counters {

struct MacSecIntfCounters {
   enum { inUcastPkts = 22 };

   F64 timestamp = 0;
   std::array<U64, 48> counter{};

   VEK_VALUE( MacSecIntfCounters, timestamp, counter );
};

// What was counted in between, as of the later time. Once any count has fallen, the engine has begun anew: all are new.
inline MacSecIntfCounters operator-( MacSecIntfCounters now, MacSecIntfCounters const & before ) {
   MacSecIntfCounters const total = now;
   for( std::size_t i = 0; i != now.counter.size(); ++i ) {
      if( now.counter[ i ] < before.counter[ i ] )
         return total;
      now.counter[ i ] -= before.counter[ i ];
   }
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
