/*
 * Keeps moving averages of packets and octets per second, each put together from several registers
 * that may answer at different times. Every register has a part with its own rate and time;
 * update() moves the parts on and sums them up. A stored total can't be taken apart again, so
 * split() books it on one part.
 */
#include "intf/PortRates.h"

#include "intf/LocalIntfCounterDir.h"

#include <algorithm>

namespace KoraCounters {

using Interface::IntfRates;

namespace {

// Rows of the same rate must stand together. split() gives the whole rate to the first row of each
// run: 300 outPkts become 300, 0 and 0, which still add up to 300.
struct {
   U32 counterEnum;
   F64 IntfRates::*rate;
} constexpr counters[] = {
   { 0x90, &IntfRates::outPkts }, // unicast first
   { 0x82, &IntfRates::outPkts },
   { 0x7c, &IntfRates::outPkts },
   { 0x6d, &IntfRates::inPkts },
   { 0x57, &IntfRates::inPkts },
   { 0x51, &IntfRates::inPkts },
   { 0x7d, &IntfRates::outOctets },
   { 0x52, &IntfRates::inOctets },
   { 0x6b, &IntfRates::inOctets },
};

} // namespace

PortRates::PortRates( IntfRates const & rates ) {
   split( rates );
   for( Part & part : parts_ )
      part.since = rates.updateTime;
}

void PortRates::split( IntfRates const & rates ) { // whose the parts are is no matter while all registers are read
   for( std::size_t i = 0; i != parts_.size(); ++i )
      parts_[ i ].rate = !i || counters[ i ].rate != counters[ i - 1 ].rate ? rates.*counters[ i ].rate : 0;
}

void PortRates::takeOver( IntfRates const & rates, LocalIntfCounterDir const & port, Vek::Seconds now ) {
   split( rates );
   for( std::size_t i = 0; i != parts_.size(); ++i )
      if( port.isAnswered( counters[ i ].counterEnum ) )
         parts_[ i ].since = now;
}

void PortRates::begin( Vek::Seconds now ) {
   for( Part & part : parts_ )
      part = { now - part.since > Interface::patience ? 0 : part.rate, now };
}

bool PortRates::miss( Vek::Seconds now ) {
   // An answer later than the noted miss starts a new one, so only unbroken silence uses up the
   // patience.
   if( missedSince_ <= std::ranges::max( parts_, {}, &Part::since ).since )
      missedSince_ = now;
   if( now - missedSince_ <= Interface::patience )
      return false;
   split( {} );
   return true;
}

void PortRates::update(
   IntfRates & rates, LocalIntfCounterDir const & port, Vek::Seconds now, Interface::LoadInterval global ) {
   if( !rates.updateTime ) // the first poll only notes its time
      begin( now );
   Vek::Seconds const before = rates.updateTime; // what no poll has asked for isn't silent
   rates = { .updateTime = now };
   Vek::Seconds elapsed = 0; // as a rule, all registers were read together
   F64 weight = 0;
   for( std::size_t i = 0; i != parts_.size(); ++i ) {
      auto const & [ counterEnum, rate ] = counters[ i ];
      Part & part = parts_[ i ];
      if( now - part.since != elapsed ) {
         elapsed = now - part.since;
         weight = Interface::movingWeight( elapsed, port.loadInterval, global );
      }
      // With 5000 counted in 5 seconds, an old rate of 600 and a weight of 0.25, the new rate is
      // 600 + ( 1000 - 600 ) * 0.25 = 700.
      if( port.isKnown( counterEnum ) && elapsed > 0 )
         part.rate += ( static_cast<F64>( port.val( counterEnum ) ) / elapsed - part.rate ) * weight;
      if( port.isAnswered( counterEnum ) )
         part.since = now;
      else if( before - part.since > Interface::patience )
         part.rate = 0;
      rates.*rate += part.rate;
   }
}

} // namespace KoraCounters
