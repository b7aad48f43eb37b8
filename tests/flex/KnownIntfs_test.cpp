/*
 * Checks which interfaces a KnownIntfs holds and which VLAN it assigns to whom, while statuses,
 * numbers, VLANs, configuration, port places and cards come and go. The fixture owns these inputs,
 * and they outlive the object under test, so replacing that object plays the restart of an agent.
 * What is written before a restart is found when the new object is made; what is written later
 * reaches it as a change. Many tests therefore run the same checks twice, before and after a
 * restart, or tell the same facts in both orders.
 */
#include "feature/KnownIntfs.h"

#include "tests/flex/FeatureTest.h"

namespace KoraCounters {
namespace {

using Nelto::IntfId;

// Ethernet1 has a status from the beginning, so that its sub-interfaces have a port to stand on.
// intfs is declared last and goes first, before the tables it was made from.
struct Known : FeatureTest {
   Known() {
      common->ethIntfStatusDirIs( statuses );
      statuses->intfStatusIs( "Ethernet1", Vek::make<Interface::IntfStatus>() );
      start();
   }

   void start() {
      // The old object is let go before the next is made. With the second assignment alone, both
      // would exist for a moment and listen to the same tables.
      intfs = nullptr;
      intfs = Vek::make<KnownIntfs>( common, numbers );
   }

   Vek::Ptr<Interface::EthIntfStatusDir> const statuses = Vek::make<Interface::EthIntfStatusDir>();
   Vek::Ptr<Bridging::Config> const vlans = entities->entityIs<Bridging::Config>( "bridging/config" );
   Vek::Ptr<UxoL3Intf::Table> const numbers = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   Vek::Ptr<KnownIntfs> intfs;
};

TEST_F( Known, whatChipsTellLateBelongsToWhoeverHadTheVlanLast ) {
   IntfId const one = "Ethernet1.1", other = "Ethernet1.2";
   numbers->l3IdIs( one, 1001 );
   numbers->l3IdIs( one, 1002 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), one );
   EXPECT_EQ( intfs->ofVlan( 1002 ), one );
   start();
   EXPECT_EQ( intfs->ofVlan( 1001 ), one ) << "also for the next agent";
   EXPECT_TRUE( intfs->isSubIntfVlan( 1002 ) ) << "its former one, too";
   numbers->l3IdIs( other, 1001 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), other );
   // With this 1001 is only a former number of Ethernet1.2, so an ordinary VLAN may take it. 1003
   // is its present one and stays with it although the same is told of it below.
   numbers->l3IdIs( other, 1003 );
   vlans->vlanIs( 1001 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() ) << "now an ordinary one";
   vlans->vlanIs( 1003 );
   EXPECT_EQ( intfs->ofVlan( 1003 ), other ) << "still in use";
   // Ethernet1.1 has neither a status nor a configuration here, so its number was all that kept
   // it. Its former VLAN 1002 goes with it.
   numbers->l3IdIs( one, 0 );
   EXPECT_EQ( intfs->ofVlan( 1002 ), IntfId() ) << "gone";
   EXPECT_FALSE( intfs->isSubIntfVlan( 1002 ) );
}

// Writes down for each event whether the interface is there at that moment. One that is replaced
// therefore appears twice, first with a minus and then with a plus.
struct Heard : Vek::Entity {
   explicit Heard( Vek::Ptr<KnownIntfs const> const & known )
      : known_( known, this, { { KnownIntfs::intfAttr, &Heard::handleIntf } } ) {}

   void handleIntf( IntfId const & intfId ) {
      events.push_back( ( known_->intfHas( intfId ) ? "+" : "-" ) + intfId.stringValue() );
   }

   // Declared before the watch, so it exists before anything can be heard and outlives the watch.
   std::vector<Vek::String> events;
   Vek::Watch<KnownIntfs const> const known_;
};

TEST_F( Known, interfacesOfACardThatCameWithoutAnAgentAreOthers ) {
   auto const cardIs = [ this ]( char const * slot, Vek::Seconds time ) {
      Hardware::Kora::SlotInfo info;
      info.cardGenIdTime = time;
      koraStatus->slotInfoIs( slot, info );
   };
   for( IntfId const intf : { "Ethernet3/1", "Ethernet3/1.7", "Ethernet4/1", "Port-Channel3" } )
      statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
   cardIs( "Linecard3", 10 );
   cardIs( "Linecard4", 20 );
   auto const heard = [ this ] {
      start();
      // It has to listen before cardsAreNew is called, as that call is what tells of replaced
      // interfaces.
      auto const its = Vek::make<Heard>( intfs );
      intfs->cardsAreNew();
      return its->events;
   };
   using Events = std::vector<Vek::String>;
   EXPECT_EQ( heard(), Events() ) << "nobody knows";
   EXPECT_EQ( heard(), Events() );
   // No agent may be running while these cards change. Linecard3 goes from 10 to 30 and
   // FixedSystem appears, so their interfaces and sub-interfaces are renewed. Ethernet4/1 keeps
   // its card, and Port-Channel3 belongs to none, whatever its number.
   intfs = nullptr;
   cardIs( "Linecard3", 30 );
   cardIs( "FixedSystem", 30 );
   EXPECT_EQ( heard(),
      ( Events{ "-Ethernet1", "+Ethernet1", "-Ethernet3/1", "+Ethernet3/1", "-Ethernet3/1.7", "+Ethernet3/1.7" } ) );
   cardIs( "Linecard4", 40 ); // the agent sees it
   cardIs( "Linecard4", Vek::never );
   EXPECT_EQ( heard(), Events() );
}

TEST_F( Known, interfacesAreThereUntilNothingIsLeftOfThem ) {
   // Ethernet1 has to come last, because its round removes the status of the port that Ethernet1.1
   // needs.
   for( IntfId const intf : { "Ethernet1.1", "Port-Channel1", "Ethernet1" } ) {
      SCOPED_TRACE( intf );
      statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
      numbers->l3IdIs( intf, 1001 );
      // The number is withdrawn but the status is still there, so the interface stays and goes on
      // answering with its last number.
      numbers->l3IdIs( intf, 0 );
      EXPECT_TRUE( intfs->intfHas( intf ) );
      EXPECT_EQ( intfs->intf( intf ), 1001 );
      numbers->l3IdIs( intf, 1001 );
      statuses->intfStatusDel( intf );
      EXPECT_EQ( intfs->intfHas( intf ), intf != IntfId( "Ethernet1" ) ) << "ports keep it without their card";
      numbers->l3IdIs( intf, 0 );
      EXPECT_FALSE( intfs->intfHas( intf ) );
   }
}

// Whoever tells statuses tells them anew. What people have configured stays meanwhile.
TEST_F( Known, interfacesStayAsLongAsTheyAreConfigured ) {
   for( auto const & [ intf, path ] : { std::pair( "Vlan100", "interface/config/eth/vlan" ),
           std::pair( "Ethernet1.1", "interface/config/subintf" ) } ) {
      SCOPED_TRACE( intf );
      auto const configs = entities->entityIs<Interface::IntfConfigDir>( path );
      configs->intfConfigIs( intf, Vek::make<Interface::EthPhyIntfConfig>() );
      numbers->l3IdIs( intf, 100 );
      // Once 100 exists as a VLAN, Vlan100 keeps it even without a number, while Ethernet1.1 has
      // to give it up.
      vlans->vlanIs( 100 );
      numbers->l3IdIs( intf, 0 );
      EXPECT_TRUE( intfs->intfHas( intf ) );
      EXPECT_EQ( intfs->ofVlan( 100 ), intf == IntfId( "Vlan100" ) ? intf : "" ) << "an ordinary VLAN";
      configs->intfConfigDel( intf );
      EXPECT_FALSE( intfs->intfHas( intf ) );
      vlans->vlanDel( 100 );
   }
}

// They come when they are routed, or with their status, which the next agent may hear of late.
TEST_F( Known, portChannelsAreThereUntilTheyAreDeconfigured ) {
   IntfId const lag = "Port-Channel1";
   auto const configs = entities->entityIs<Interface::IntfConfigDir>( "interface/config/eth/lag" );
   configs->intfConfigIs( lag, Vek::make<Interface::EthPhyIntfConfig>() );
   EXPECT_FALSE( intfs->intfHas( lag ) );
   // Configuration told to a running agent isn't enough. Having had a number once is, and from
   // then on the configuration alone keeps the interface and its last VLAN.
   numbers->l3IdIs( lag, 1001 );
   numbers->l3IdIs( lag, 0 );
   for( bool const restarted : { false, true } ) {
      EXPECT_EQ( intfs->intf( lag ), 1001 );
      EXPECT_EQ( intfs->ofVlan( 1001 ), lag );
      if( !restarted )
         start();
   }
   configs->intfConfigDel( lag );
   EXPECT_FALSE( intfs->intfHas( lag ) );
   EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() );
   configs->intfConfigIs( lag, Vek::make<Interface::EthPhyIntfConfig>() );
   // A configuration that is already there when the agent starts does count, unlike the one at the
   // beginning.
   start();
   EXPECT_TRUE( intfs->intfHas( lag ) );
}

TEST_F( Known, portsStayAsLongAsTheyHaveTheirPlace ) {
   numbers->l3IdIs( "Ethernet1.1", 1001 );
   koraStatus->systemPhyPortIdIs( "Ethernet1", 40 );
   for( bool const restarts : { false, true } ) {
      statuses->intfStatusDel( "Ethernet1" );
      if( restarts )
         start();
      for( IntfId const intf : { "Ethernet1", "Ethernet1.1" } )
         EXPECT_TRUE( intfs->intfHas( intf ) ) << intf;
      statuses->intfStatusIs( "Ethernet1", Vek::make<Interface::IntfStatus>() );
   }
   // Status and place each keep the port by themselves. Only when both have gone does it go, and
   // it takes Ethernet1.1 along although that still has number 1001.
   koraStatus->systemPhyPortIdDel( "Ethernet1" );
   EXPECT_TRUE( intfs->intfHas( "Ethernet1" ) );
   koraStatus->systemPhyPortIdIs( "Ethernet1", 40 );
   statuses->intfStatusDel( "Ethernet1" );
   koraStatus->systemPhyPortIdDel( "Ethernet1" );
   for( IntfId const intf : { "Ethernet1", "Ethernet1.1" } )
      EXPECT_FALSE( intfs->intfHas( intf ) ) << intf;
}

// Some slots keep the places of their ports until the next card's take them. Its status and its card go in either order.
TEST_F( Known, portsGoWithTheirCard ) {
   Hardware::Kora::SlotInfo slot;
   // The place, 40, is never withdrawn here. In the first pass it keeps the port after its status
   // has gone, until the card goes as well. In the second the card goes first, so the place no
   // longer helps and the port ends with its status.
   auto const cardIs = [ & ]( Vek::Seconds time ) {
      slot.cardGenIdTime = time;
      koraStatus->slotInfoIs( "FixedSystem", slot );
   };
   koraStatus->systemPhyPortIdIs( "Ethernet1", 40 );
   numbers->l3IdIs( "Ethernet1.1", 1001 );
   for( bool const cardFirst : { false, true } ) {
      cardIs( 10 + cardFirst );
      statuses->intfStatusIs( "Ethernet1", Vek::make<Interface::IntfStatus>() );
      if( cardFirst )
         cardIs( Vek::never );
      statuses->intfStatusDel( "Ethernet1" );
      EXPECT_EQ( intfs->intfHas( "Ethernet1" ), !cardFirst );
      cardIs( Vek::never );
      for( IntfId const intf : { "Ethernet1", "Ethernet1.1" } )
         EXPECT_FALSE( intfs->intfHas( intf ) ) << intf;
   }
}

// All but the statuses stays without the card, and is there before them when it is back.
TEST_F( Known, subInterfacesGoWithTheirPort ) {
   auto const configs = entities->entityIs<Interface::IntfConfigDir>( "interface/config/subintf" );
   numbers->l3IdIs( "Ethernet1.1", 1001 );
   configs->intfConfigIs( "Ethernet1.2", Vek::make<Interface::EthPhyIntfConfig>() );
   // One has only a number and the other only a configuration. Either would keep a sub-interface
   // whose port is there, but not one whose port has gone.
   std::array const onIt = { IntfId( "Ethernet1.1" ), IntfId( "Ethernet1.2" ) };
   for( bool const portFirst : { false, true } ) {
      auto const tell = [ & ]( Vek::Ptr<Interface::IntfStatus> const & status ) {
         if( portFirst )
            statuses->intfStatusIs( "Ethernet1", status );
         for( IntfId const & intf : onIt )
            statuses->intfStatusIs( intf, status );
         if( !portFirst )
            statuses->intfStatusIs( "Ethernet1", status );
      };
      tell( Vek::make<Interface::IntfStatus>() );
      EXPECT_EQ( intfs->ofVlan( 1001 ), onIt[ 0 ] );
      tell( nullptr );
      for( bool const restarted : { false, true } ) {
         for( IntfId const & intf : onIt )
            EXPECT_FALSE( intfs->intfHas( intf ) );
         EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() );
         if( !restarted )
            start();
      }
   }
   // The port's status alone brings Ethernet1.1 and its VLAN back, since its number was there all
   // the time.
   statuses->intfStatusIs( "Ethernet1", Vek::make<Interface::IntfStatus>() );
   EXPECT_EQ( intfs->ofVlan( 1001 ), onIt[ 0 ] );
}

// Other agents tell of a VLAN that changes hands in any order.
TEST_F( Known, vlansBelongToTheirNextOwnerInWhateverOrderThatIsTold ) {
   IntfId const one = "Ethernet1.1", other = "Ethernet1.2";
   for( IntfId const & intf : { one, other } )
      statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
   numbers->l3IdIs( one, 1001 );
   vlans->vlanIs( 1001 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), one );
   // That 1001 is an ordinary VLAN was told while Ethernet1.1 still used it. It has to be
   // remembered until now, when the interface moves on.
   numbers->l3IdIs( one, 1002 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() ) << "an ordinary one";
   vlans->vlanIs( 1002 );
   numbers->l3IdIs( one, 0 );
   EXPECT_EQ( intfs->ofVlan( 1002 ), IntfId() ) << "an ordinary one, too";

   numbers->l3IdIs( one, 1003 );
   numbers->l3IdIs( other, 1003 );
   // A status told anew must not win 1003 back for Ethernet1.1, whose number is older than the
   // claim of Ethernet1.2.
   statuses->intfStatusIs( one, Vek::make<Interface::IntfStatus>() );
   numbers->l3IdIs( one, 1004 );
   EXPECT_EQ( intfs->ofVlan( 1003 ), other );

   numbers->l3IdIs( one, 4095 ); // no VLAN
   numbers->l3IdIs( one, 1005 );
   EXPECT_EQ( intfs->ofVlan( 1005 ), one );

   IntfId const away = "Ethernet2.1"; // and back with its port before it has given up its VLAN
   numbers->l3IdIs( away, 1006 );
   numbers->l3IdIs( one, 1006 );
   // Ethernet2.1 comes back with its port and still claims 1006, but Ethernet1.1 took the VLAN in
   // the meantime and keeps it. Giving the number up later must not take the VLAN away from its
   // new owner either.
   statuses->intfStatusIs( "Ethernet2", Vek::make<Interface::IntfStatus>() );
   EXPECT_EQ( intfs->ofVlan( 1006 ), one );
   numbers->l3IdIs( away, 0 );
   EXPECT_EQ( intfs->ofVlan( 1006 ), one );
}

} // namespace
} // namespace KoraCounters
