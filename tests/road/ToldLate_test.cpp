// Agents begin together, and those that know tunnels, routes and flows tell of them only after this one has started, one by
// one. What they have counted by then stays. Only what nobody tells of any more is forgotten.

#include "tests/road/Road.h"

namespace {

TEST( ToldLate, keepsItsCounts ) {
   Road road( 1 );
   road.sw.card( 2, Sim::JerichoB0 ).ports( 1 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   Sim::Everything & all = road.everything;
   Sim::FlexTraffic * const kinds[] = { &all.multicastRoutes, &all.sampledFlows, &all.tunnels, &all.policies,
      &all.greTunnels, &all.decapGroups, &all.vteps };
   for( Sim::FlexTraffic * const its : kinds ) {
      its->addSome();
      its->countingIs( true );
   }
   road.start();
   road.forward( 10 );
   road.sw.clear( "all" );
   road.forward( 10 );
   road.check();
   road.sw.stop();
   for( Sim::FlexTraffic * const its : kinds ) {
      its->remove( Vek::String( *its->objects().begin() ) );
      its->toldIs( false );
   }
   road.start();
   road.sw.run( 20 );
   for( Sim::FlexTraffic * const its : kinds ) {
      its->toldIs( true );
      road.sw.run( 1 );
   }
   road.forward( 10 );
   road.sw.run( 30 );
   road.check();
}

// The status of a tunnel interface is away for a moment, with the agent and without one. Its keys tell that it is there.
TEST( ToldLate, keepsTheCountsOfTunnelInterfaces ) {
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   Sim::GreTunnels & tunnels = road.everything.greTunnels;
   auto const intfs = road.sw.entity<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" );
   tunnels.add( "Tunnel1" );
   tunnels.countingIs( true );
   road.start();
   for( bool const restarts : { false, true } ) {
      road.forward( 10 );
      intfs->intfStatusIs( "Tunnel1", nullptr );
      if( restarts ) {
         road.sw.stop();
         road.start();
      }
      road.forward( 7 );
      intfs->intfStatusIs( "Tunnel1", Vek::make<Interface::IntfStatus>() );
      road.check();
   }
   tunnels.remove( "Tunnel1" );
   road.check();
}

} // namespace
