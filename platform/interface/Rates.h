#pragma once
// The rates of interfaces and queues: exponential moving averages over a load interval.

#include "vek/Value.h"

#include <cmath>

namespace Interface {

struct LoadInterval {
   U32 seconds = 0; // 0: not configured

   VEK_VALUE( LoadInterval, seconds );
};

// Counts a second. An interface's own interval wins over the global one. No time passed: no change.
inline F64 movingAverage( F64 rate, F64 count, F64 elapsed, LoadInterval own, LoadInterval global ) {
   if( !( elapsed > 0 ) )
      return rate;
   U32 const seconds = own.seconds ? own.seconds : global.seconds ? global.seconds : 300;
   return rate - ( count / elapsed - rate ) * std::expm1( -elapsed / seconds );
}

} // namespace Interface
