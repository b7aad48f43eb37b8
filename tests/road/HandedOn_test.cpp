// An engine goes from one feature to the next, which is switched off again before it is enabled, and the agent dies right
// after any of its writes. The next one leaves nothing of that on the chips, where it would count into other features.

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "kora/Allocation.h"
#include "tests/road/Road.h"

using namespace FlexCounters;

namespace {

constexpr FeatureId allEngines[] = { MplsLfib_, VtepDecap_, Ipv4Mcast_, DecapGroup_, SubIntfL2Ingress_,
   SubIntfL2Egress_, GreTunnelIntfIngress_, GreTunnelIntfEgress_, IpEgress_, Acl18_, Acl42_, Acl47_ };

struct Handover {
   explicit Handover( U32 passes ) { // of the agent's loop, since the engine is free
      for( U32 const slot : { 2, 3 } )
         sw.card( slot, Sim::Jericho2B0 );
      for( FeatureId const feature : allEngines )
         sw.enable( feature );
      sw.start( KoraCounters::agentFactory );
      sw.run( 10 );
      sw.disable( Acl47_ );
      sw.enable( SubIntfL3Ingress_ );
      auto const polls =
         sw.entity<Hardware::Kora::CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
      for( U64 const drained = polls->pollCount() + 2; polls->pollCount() < drained; )
         pass();
      while( passes-- )
         pass();
   }

   void pass() {
      if( !Vek::activityManager().runOnce() )
         Vek::System::timeIs( Vek::System::currentTime() + 0.05 );
   }

   bool isCounted() { // by any chip
      return sw.count( SubIntfL3Ingress_, sw.card( 2 ).fap(), 0, 100, { 5, 500 } )
         || sw.count( SubIntfL3Ingress_, sw.card( 3 ).fap(), 0, 100, { 5, 500 } );
   }

   Sim::Switch sw{ 4, 1 };
};

bool survives( U32 passes, U32 write ) {
   SCOPED_TRACE( Vek::format( "killed after %u passes and %u writes", passes, write ) );
   Handover handover( passes );
   handover.sw.killAfter( write, Sim::Switch::writes );
   handover.sw.disable( SubIntfL3Ingress_ );
   handover.sw.run( 0.1 );
   handover.sw.killAfter( Sim::Switch::never );
   bool const survived = bool( handover.sw.agent() );
   if( !survived )
      handover.sw.start( KoraCounters::agentFactory );
   handover.sw.run( 10 );
   handover.sw.enable( VlanIngress_ );
   handover.sw.run( 10 );
   EXPECT_FALSE( handover.isCounted() ) << "VLANs count a sub-interface's packets";
   return survived;
}

TEST( HandedOn, anEngineKeepsNothingOfWhoLostIt ) {
   constexpr U32 whole = 4; // passes until it is enabled
   EXPECT_FALSE( Handover( 0 ).isCounted() );
   EXPECT_TRUE( Handover( whole ).isCounted() );
   for( U32 const passes : { 0u, whole / 2 } )
      for( U32 write = 0; !HasFailure() && !survives( passes, write ); )
         ++write;
}

// Others can't be programmed yet, and its port is split. What the port has sent by then isn't its first lane's, and what
// new features have counted waits for them.
TEST( HandedOn, anEngineThatIsAheadKeepsNoQueueWaiting ) {
   for( Vek::Seconds const sincePoll : { 0.03, 0.5 } ) {
      SCOPED_TRACE( sincePoll );
      Road road( 1 );
      Sim::Switch & sw = road.sw;
      Sim::Card const & other = sw.card( 1, Sim::Jericho2B0 );
      sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
      for( FeatureId const feature : allEngines )
         sw.enable( feature );
      road.everything.vlans.add( "100" );
      road.everything.congestionMarks.add( "Ethernet3/2" );
      road.start();
      sw.run( 20 );
      other.chip()->hardwarePresentIs( false );
      sw.disable( Acl47_ );
      sw.enable( VlanIngress_ );
      sw.enable( EgressEcn_ );
      sw.run( 3 );
      auto const port = sw.port( "Ethernet3/1" ), marked = sw.port( "Ethernet3/2" );
      EXPECT_TRUE( sw.count( VlanIngress_, port.fapId, 0, 100, { 5, 500 } ) );
      EXPECT_TRUE( sw.count( EgressEcn_, marked.fapId, marked.coreId, 3 << 8 | marked.fapPortId, { 7, 700 } ) );
      EXPECT_TRUE( sw.count( IngressVoq_, port.fapId, 0, 2 * port.baseVoq, { 10, 640 } ) );
      auto const polls =
         sw.entity<Hardware::Kora::CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
      for( U32 const last = polls->pollCount(); polls->pollCount() == last; )
         sw.run( 0.01 );
      sw.run( sincePoll );
      sw.split( "Ethernet3/1" );
      sw.run( 5 );
      other.chip()->hardwarePresentIs( true );
      sw.run( 20 );
      EXPECT_EQ( road.readers.read( "queue" )[ "Ethernet3/1/1 queue 0" ], Sim::Numbers() );
      EXPECT_EQ( road.readers.read( "VLAN" )[ "100" ].at( 0 ), 5 );
      EXPECT_EQ( road.readers.read( "congestion marks" )[ "Ethernet3/2" ], ( Sim::Numbers{ 7, 0 } ) );
   }
}

// It always has more to tell than fits into its ring between two polls, and what the engine has counted comes last.
TEST( HandedOn, aBusyChipHasToldAllOfIt ) {
   Road road( 1 );
   Sim::Switch & sw = road.sw;
   Sim::Card const & card = sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( FeatureId const feature : allEngines )
      sw.enable( feature );
   road.everything.vlans.add( "100" );
   road.start();
   sw.run( 20 );
   std::vector<std::pair<FeatureId, U32>> others;
   for( auto const & [ feature, counters ] :
      { std::pair( VtepDecap_, 24576u ), { IpEgress_, 12288 }, { MplsLfib_, 8192 }, { Ipv4Mcast_, 8192 },
         { DecapGroup_, 8192 }, { SubIntfL2Ingress_, 8192 }, { SubIntfL2Egress_, 8192 } } )
      for( U32 address = 0; address != counters; ++address )
         others.emplace_back( feature, address );
   std::size_t next = 0;
   auto const count = [ & ]( std::size_t counters ) {
      while( counters-- ) {
         auto const & [ feature, address ] = others[ next++ % others.size() ];
         sw.count( feature, card.fap(), 0, address, { 1, 100 } );
      }
   };
   auto const run = [ & ]( U32 seconds ) {
      while( seconds-- ) {
         count( 17000 );
         sw.run( 1 );
      }
   };
   count( others.size() );
   sw.run( 2 );
   run( 8 ); // what has been told counts again, and waits in line
   for( U32 address = 0; address != 4096; ++address )
      EXPECT_TRUE( sw.count( Acl47_, card.fap(), 0, address, { 1000, 100000 } ) );
   sw.disable( Acl47_ );
   road.everything.vlans.countingIs( VlanIngress_, true );
   run( 25 );
   EXPECT_EQ( road.readers.read( "VLAN" ), ( Sim::Shown{ { "100", { 0, 0, 0, 0 } } } ) );
   EXPECT_TRUE( sw.count( VlanIngress_, card.fap(), 0, 1, { 1, 100 } ) ) << "it waits for ever";
}

} // namespace
