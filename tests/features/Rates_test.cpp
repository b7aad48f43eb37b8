// A steady flow has a steady rate, whatever kept the agent from reading the chips for a while.

#include "agent/AgentFactory.h"
#include "features/CounterTables.h"
#include "features/Routing.h"
#include "flexcounters/FlexCounters.h"
#include "flexcounters/Tables.h"
#include "koracounters/VoqCounters.h"
#include "plinx/Mem.h"
#include "sim/Intfs.h"
#include "sim/Routes.h"

#include <gtest/gtest.h>

namespace {

using namespace FlexCounters;

// Two cards forward a steady flow for one VLAN interface and one multicast route, and the tests
// interrupt the reading of the chips in different ways. The interface, the route and the load
// intervals of 30 s are set up before the constructor starts the agent.
struct Rates : testing::Test {
   Rates() {
      for( U32 const slot : { 1, 2 } )
         sw.card( slot, Sim::Jericho2B0 );
      sw.entity<Interface::GlobalIntfConfig>( "interface/config/global" )->loadIntervalIs( { 30 } );
      sw.entity<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" )->loadIntervalIs( { 30 } );
      intfs.add( "Vlan7" );
      intfs.countingIs( true );
      routes.add( "route 7" );
      routes.countingIs( true );
      start();
   }

   void start() { sw.start( KoraCounters::agentFactory ); }

   // 1,000 packets a second, through both cards.
   void forward( Vek::Seconds seconds ) {
      // The bit above the 12 bits of a VLAN ID, so that routed | 7 is 4103.
      constexpr U32 routed = 1 << 12;
      while( seconds-- > 0 ) {
         for( U32 const slot : { 1, 2 } ) {
            // 500 packets from each of two cards in each second make the 1,000 that the checks
            // expect.
            sw.count( SviIngress_, sw.card( slot ).fap(), 0, routed | 7, { 500, 50'000 } );
            sw.count( Ipv4Mcast_, sw.card( slot ).fap(), 0, sw.numberOf( "route 7" ), { 500, 50'000 } );
         }
         sw.run( 1 );
      }
   }

   void expectSteadyRatesAfterAnAbsence() { // of a chip, for a minute
      auto const chip = sw.chip( sw.card( 1 ).fap() );
      chip->hardwarePresentIs( false );
      // The chip counts on while it can't be read: 60 s of 500 packets are 30,000, which must not
      // show up as the rate of a single poll.
      forward( 60 );
      chip->hardwarePresentIs( true );
      forward( 7 );
      expectSteadyRates( "a chip was absent" );
   }

   void expectSteadyRates( char const * after ) {
      Catalogue::TableReader counters( Catalogue::vlanIntfs.totals );
      Catalogue::TableReader rates( Catalogue::multicastRates );
      // 40 s is longer than the longest load interval, 30 s, so a jump is seen both when it enters
      // the averaged time and when it leaves it.
      for( U32 second = 0; second != 40; ++second ) {
         EXPECT_NEAR( counters.lookup( "Vlan7" )->inPacketRate, 1000, 50 ) << second << " s after " << after;
         EXPECT_NEAR( rates.lookup( 7 )->packets, 1000, 50 ) << second << " s after " << after;
         forward( 1 );
      }
   }

   Sim::Switch sw{ 4 };
   Sim::VlanIntfs intfs{ sw, 1 };
   Sim::MulticastRoutes routes{ sw, 1 };
};

TEST_F( Rates, areSteadyAfterATimeInWhichNobodyReadTheChips ) {
   forward( 300 );
   expectSteadyRates( "the start" );

   sw.stop();
   forward( 60 );
   start();
   forward( 7 );
   expectSteadyRates( "the agent was away" );

   auto const config = sw.entity<KoraCounters::VoqCounters::Config>( "hardware/kora/counter/voq/config" );
   config->pollPeriodIs( 0 );
   forward( 60 );
   // With no new readings the rates must stay near 1,000 rather than fall to zero.
   expectSteadyRates( "polls were off" ); // and still are
   config->pollPeriodIs( 1 );
   forward( 7 );
   expectSteadyRates( "polls were off" );

   expectSteadyRatesAfterAnAbsence();
}

// One card's chip is read after the other's, which tells at once what it has counted in a minute.
TEST_F( Rates, areSteadyWhenAnotherChipComesBack ) {
   sw.entity<Interface::GlobalIntfConfig>( "interface/config/global" )->loadIntervalIs( { 5 } );
   sw.entity<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" )->loadIntervalIs( { 5 } );
   // With a poll period as long as the load interval there is little to average, so a late reading
   // of one chip would show.
   sw.entity<KoraCounters::VoqCounters::Config>( "hardware/kora/counter/voq/config" )->pollPeriodIs( 5 );
   forward( 100 );
   expectSteadyRatesAfterAnAbsence();
}

} // namespace
