#pragma once
// The rates of interfaces and queues: exponential moving averages over a load interval.

#include "vek/Value.h"

#include <cmath>

namespace Interface {

struct LoadInterval {
   U32 seconds = 0; // 0: not configured

   VEK_VALUE( LoadInterval, seconds );
};

constexpr F64 patience = 300; // with who can't tell his counts: until then, his rates stay as they are

// How much what was counted in `elapsed` seconds moves a rate. An interface's own interval wins over the
// global one.
inline F64 movingWeight( F64 elapsed, LoadInterval own, LoadInterval global ) {
   U32 const seconds = own.seconds ? own.seconds : global.seconds ? global.seconds : 300;
   return -std::expm1( -elapsed / seconds );
}

// Counts a second. No time passed: no change.
inline F64 movingAverage( F64 rate, F64 count, F64 elapsed, LoadInterval own, LoadInterval global ) {
   return elapsed > 0 ? rate + ( count / elapsed - rate ) * movingWeight( elapsed, own, global ) : rate;
}

// The same for what came in another time than the `elapsed` seconds since the last update: in the last `period` seconds,
// of which earlier updates knew nothing.
inline F64 movingAverage( F64 rate, F64 count, F64 elapsed, F64 period, LoadInterval own, LoadInterval global ) {
   return movingAverage( rate, 0, elapsed, own, global ) + movingAverage( 0, count, period, own, global );
}

} // namespace Interface
