/*
 * Turns the counts of one poll into decaying rates a second, and sums Ethernet statistics position
 * by position. The rates are worked on in a copy, which goes back unchanged where the times allow
 * no update.
 */
#include "interface/EthCounters.h"

namespace Interface {

namespace {

constexpr U64 notAvailable = U64( 1 ) << 63;

void add( EthPerPrioStatistics & sum, EthPerPrioStatistics const & more ) {
   for( std::size_t priority = 0; priority != sum.count.size(); ++priority )
      sum.count[ priority ] += more.count[ priority ];
}

} // namespace

IntfRates updateIntfMovingAverages( IntfRates const & before, IntfStatistics const & counted, F64 time,
   LoadInterval own, LoadInterval global, F64 since ) {
   IntfRates rates = before;
   if( !before.updateTime ) {
      rates.updateTime = time;
      return rates;
   }
   F64 const elapsed = time - before.updateTime;
   F64 const period = since ? time - since : elapsed;
   // The negated test turns away NaN too. An elapsed time of 0 passes if the period is positive:
   // nothing decays then, but the counts still come in.
   if( !( elapsed >= 0 && period > 0 ) )
      return rates;
   F64 const kept = 1 - movingWeight( elapsed, own, global );
   F64 const added = movingWeight( period, own, global ) / period;
   // With an interval of 300 and 30 seconds for both times, 3000 packets move a rate of 0 to about
   // 9.5.
   auto const update = [ & ]( F64 & rate, U64 count ) { rate = rate * kept + static_cast<F64>( count ) * added; };
   auto const & counter = counted.counter;
   update( rates.outPkts, counter[ 0 ] + counter[ 1 ] + counter[ 2 ] );
   update( rates.inPkts, counter[ 3 ] + counter[ 4 ] + counter[ 5 ] );
   U64 const outOctets = counter[ IntfStatistics::outOctets ];
   // Without a count the rate just decays, instead of taking in 2 to the 63rd octets or more.
   update( rates.outOctets, outOctets & notAvailable ? 0 : outOctets );
   update( rates.inOctets, counter[ IntfStatistics::inOctets ] );
   rates.updateTime = time;
   return rates;
}

EthStatistics & operator+=( EthStatistics & sum, EthStatistics const & more ) {
   for( std::size_t position = 0; position != sum.counter.size(); ++position )
      sum.counter[ position ] += more.counter[ position ];
   add( sum.perPrio0, more.perPrio0 );
   add( sum.perPrio1, more.perPrio1 );
   return sum;
}

} // namespace Interface
