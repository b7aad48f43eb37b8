#include "intf/PortRates.h"

#include "intf/LocalIntfCounterDir.h"

namespace KoraCounters {

using Interface::IntfRates;

namespace {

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

void PortRates::takeOver( IntfRates const & rates ) {
   if( rates.updateTime == updateTime_ )
      return;
   for( std::size_t i = 0; i != parts_.size(); ++i ) { // whose they are is no matter while all registers are read
      bool const isFirst = !i || counters[ i ].rate != counters[ i - 1 ].rate;
      parts_[ i ] = { isFirst ? rates.*counters[ i ].rate : 0, rates.updateTime };
   }
}

void PortRates::begin( IntfRates & rates, Vek::Seconds now ) {
   if( !rates.updateTime )
      return;
   takeOver( rates );
   rates.updateTime = updateTime_ = now;
   for( Part & part : parts_ )
      part.since = now;
}

void PortRates::update(
   IntfRates & rates, LocalIntfCounterDir const & port, Vek::Seconds now, Interface::LoadInterval global ) {
   if( !rates.updateTime )
      rates.updateTime = now;
   takeOver( rates );
   Vek::Seconds const before = rates.updateTime; // what no poll has asked for isn't silent
   rates = { .updateTime = updateTime_ = now };
   for( std::size_t i = 0; i != parts_.size(); ++i ) {
      auto const & [ counterEnum, rate ] = counters[ i ];
      Part & part = parts_[ i ];
      if( port.isKnown( counterEnum ) )
         part.rate = movingAverage(
            part.rate, static_cast<F64>( port.val( counterEnum ) ), now - part.since, port.loadInterval, global );
      if( port.isAnswered( counterEnum ) )
         part.since = now;
      else if( before - part.since > patience )
         part.rate = 0;
      rates.*rate += part.rate;
   }
}

} // namespace KoraCounters
