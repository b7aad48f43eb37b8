/*
 * Holds an interface's queue counts and rates in one flat record: a bit mask tells which queues
 * have an element, and the elements lie in a fixed array beside it. Counts and rates have a mask
 * each, so a queue can have one without the other.
 */
#pragma once
// The published counters of interfaces' transmit queues: 0 to 7 unicast, 8 to 15 multicast.

#include "interface/Rates.h"
#include "nelto/IntfId.h"
#include "plinx/Table.h"

#include <array>
#include <bit>

namespace Interface::QueueCounter {

VEK_ID( QueueIndex, U8, 0, 16, "QueueIndex::value < QueueIndex::min or > QueueIndex::max not allowed" );

// One element for each queue that has one, kept inline for shared memory. Writing to a queue makes its element.
template<class Element>
class PerQueue {
 public:
   // The bit is set on access, not on assignment, so a mere read through a non-const object makes
   // the element too.
   Element & operator[]( QueueIndex queue ) {
      present_ |= bit( queue );
      return element_[ queue ];
   }

   Element const & operator[]( QueueIndex queue ) const { return element_[ queue ]; }

   bool has( QueueIndex queue ) const { return present_ & bit( queue ); }

   // Queues 0 and 8 alone give 2, so this is no bound for a loop over indices.
   U32 size() const { return static_cast<U32>( std::popcount( present_ ) ); }

   bool operator==( PerQueue const & ) const = default;

 private:
   static U64 bit( QueueIndex queue ) { return U64( 1 ) << queue; }

   U64 present_ = 0;
   // Both bounds of QueueIndex are allowed, hence 17 slots for 0 to 16.
   std::array<Element, 17> element_{};
};

struct IntfQueueStat {
   U8 kind = 0; // 0 unicast, 1 multicast
   U64 bytes = 0;
   U64 pkts = 0;
   U64 bytesDropped = 0;
   U64 pktsDropped = 0;

   VEK_VALUE( IntfQueueStat, kind, bytes, pkts, bytesDropped, pktsDropped );
};

struct IntfQueueRates { // a second
   F64 bytes = 0;
   F64 pkts = 0;
   F64 bytesDropped = 0;
   F64 pktsDropped = 0;

   VEK_VALUE( IntfQueueRates, bytes, pkts, bytesDropped, pktsDropped );
};

// The old rates decay over elapsed, and the counts come in over period. With an interval of 300
// and 30 seconds elapsed, a rate of 100 without new counts falls to about 90.5. A period of 0
// drops the counts.
inline void updateIntfQueueMovingAverages( IntfQueueRates & rates, F64 elapsed, F64 period, F64 bytes, F64 pkts,
   F64 bytesDropped, F64 pktsDropped, LoadInterval own, LoadInterval global ) {
   rates = { movingAverage( rates.bytes, bytes, elapsed, period, own, global ),
      movingAverage( rates.pkts, pkts, elapsed, period, own, global ),
      movingAverage( rates.bytesDropped, bytesDropped, elapsed, period, own, global ),
      movingAverage( rates.pktsDropped, pktsDropped, elapsed, period, own, global ) };
}

struct IntfQueueCounter {
   Nelto::IntfId intfId;
   U64 totalPktsDropped = 0;
   U64 totalBytesDropped = 0;
   F64 updateTime = 0; // of the rates
   PerQueue<IntfQueueStat> intfQueueStat{};
   PerQueue<IntfQueueRates> intfQueueRates{};

   bool operator==( IntfQueueCounter const & ) const = default;
};

struct AllIntfQueueCounters : Vek::Entity {
   PLINX_MAP( Nelto::IntfId, IntfQueueCounter, intfQueueCounter );
};

} // namespace Interface::QueueCounter
