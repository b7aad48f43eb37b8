#include "interface/EthCounters.h"

namespace Interface {

namespace {

constexpr U64 notAvailable = U64( 1 ) << 63;

EthPerPrioStatistics operator+( EthPerPrioStatistics a, EthPerPrioStatistics const & b ) {
   for( std::size_t priority = 0; priority != a.count.size(); ++priority )
      a.count[ priority ] += b.count[ priority ];
   return a;
}

} // namespace

IntfRates updateIntfMovingAverages(
   IntfRates const & before, IntfStatistics const & counted, F64 time, LoadInterval own, LoadInterval global ) {
   IntfRates rates = before;
   if( !before.updateTime ) {
      rates.updateTime = time;
      return rates;
   }
   F64 const elapsed = time - before.updateTime;
   if( !( elapsed > 0 ) )
      return rates;
   auto const update = [ & ]( F64 & rate, U64 count ) {
      rate = movingAverage( rate, static_cast<F64>( count ), elapsed, own, global );
   };
   auto const & counter = counted.counter;
   update( rates.outPkts, counter[ 0 ] + counter[ 1 ] + counter[ 2 ] );
   update( rates.inPkts, counter[ 3 ] + counter[ 4 ] + counter[ 5 ] );
   U64 const outOctets = counter[ IntfStatistics::outOctets ];
   update( rates.outOctets, outOctets & notAvailable ? 0 : outOctets );
   update( rates.inOctets, counter[ IntfStatistics::inOctets ] );
   rates.updateTime = time;
   return rates;
}

EthStatistics operator+( EthStatistics const & a, EthStatistics const & b ) {
   EthStatistics sum = a;
   for( std::size_t position = 0; position != sum.counter.size(); ++position )
      sum.counter[ position ] += b.counter[ position ];
   sum.perPrio0 = a.perPrio0 + b.perPrio0;
   sum.perPrio1 = a.perPrio1 + b.perPrio1;
   return sum;
}

} // namespace Interface
