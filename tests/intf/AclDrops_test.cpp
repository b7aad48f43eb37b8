#include "features/CounterTables.h"
#include "flexcounters/FlexCounters.h"
#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

void deny( PortOnSwitch & port, KoraTm::PortTmMap const & place ) { // 10 packets that come in there
   U32 const voq = port.sw.port( "AclDropPerPort" ).baseVoq + place.fapPortId % 64;
   ASSERT_TRUE( port.sw.count( FlexCounters::IngressVoq_, place.fapId, place.coreId, 2 * voq + 1, { 10, 640 } ) );
}

U64 shown( PortOnSwitch const & port ) { return port.agent->intfAclDropCountersDir()->counter( port.intf ).count; }

// An access list denies some packets, and the agent has just heard of them when their interface goes.
TEST( AclDrops, areToldOfInterfacesThatGo ) {
   struct {
      char const * what;
      void ( *goes )( PortOnSwitch & );
   } const cases[] = {
      { "the interface alone",
         []( PortOnSwitch & port ) {
            port.sw.entity<Interface::AllEthPhyIntfStatusDir>( "interface/status/eth/phy/all" )
               ->intfStatusDel( port.intf );
         } },
      { "its card", []( PortOnSwitch & port ) { port.sw.pull( 3 ); } },
   };
   for( auto const & [ what, goes ] : cases ) {
      PortOnSwitch port( Sim::JerichoB0 );
      port.start();
      port.sw.run( 10.1 );
      auto const place = port.sw.port( port.intf );
      deny( port, place );
      port.sw.run( 2.5 );
      EXPECT_EQ( shown( port ), 0 );
      goes( port );
      port.sw.run( 6 );
      EXPECT_EQ( shown( port ), 10 ) << what;
   }
}

// The port gets another number on its chip, and its queues are placed only after that.
TEST( AclDrops, countWhereAPortIsFromThenOn ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.start();
   port.sw.run( 10.1 );
   auto const status = port.sw.status();
   auto place = port.sw.port( port.intf );
   ++place.fapPortId;
   port.sw.change( [ & ] {
      status->portMapIs( status->systemPhyPortId( port.intf ), { place.fapId, place.fapPortId } );
      status->portMapValidIs( true );
      status->portMapVersionNumberInc( 1 );
   } );
   deny( port, place );
   port.sw.run( 12 );
   EXPECT_EQ( shown( port ), 10 );
}

// The chip has told of them, and the counter engine's next poll is still to come, when the port moves.
TEST( AclDrops, areThoseOfThePortThatMoves ) {
   PortOnSwitch port( Sim::JerichoB0, 2 );
   port.start();
   port.sw.run( 10.1 );
   auto const place = port.sw.port( port.intf );
   deny( port, place );
   port.sw.run( 0.15 );
   port.sw.move( port.intf );
   port.sw.run( 6 );
   EXPECT_EQ( shown( port ), 10 );
}

// Its interface goes before its card, and isn't told again when the next card and another agent come, or the port is split.
TEST( AclDrops, followAPortWhoseInterfaceHasGone ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const phy = port.sw.entity<Interface::AllEthPhyIntfStatusDir>( "interface/status/eth/phy/all" );
   port.start();
   port.sw.run( 10.1 );
   auto const intf = phy->intfStatusDel( port.intf );
   port.sw.pull( 3 );
   port.sw.run( 12 );
   port.start();
   port.sw.entity<Interface::EthIntfStatusDir>( "interface/status/eth/intf" )->intfStatusIs( port.intf, intf );
   port.sw.card( 3, Sim::JerichoB0 ).ports( 1 );
   port.sw.run( 12.1 );
   deny( port, port.sw.port( port.intf ) );
   port.sw.run( 12 );
   EXPECT_EQ( shown( port ), 10 );
   deny( port, port.sw.port( port.intf ) );
   port.sw.run( 0.15 );
   port.sw.split( port.intf );
   port.sw.run( 12 );
   EXPECT_EQ( shown( port ), 20 );
   EXPECT_EQ( port.agent->intfAclDropCountersDir()->counter( "Ethernet3/1/1" ).count, 0 );
}

TEST( AclDrops, areThoseOfOneCoreAlsoWhileItIsNotTold ) {
   PortOnSwitch port( Sim::Jericho2B0, 2 );
   auto const status = port.sw.status();
   auto const id = status->systemPhyPortId( port.intf );
   port.start();
   port.sw.run( 10.1 );
   for( U64 const expected : { 10, 20 } ) {
      auto const core = status->coreMapDel( id );
      deny( port, port.sw.port( "Ethernet3/1" ) ); // which has the same number on the other core
      deny( port, port.sw.port( port.intf ) );
      port.sw.run( 12 );
      EXPECT_EQ( shown( port ), expected );
      status->coreMapIs( id, core );
      port.sw.run( 12 );
      EXPECT_EQ( shown( port ), expected );
   }
}

} // namespace
} // namespace KoraCounters
