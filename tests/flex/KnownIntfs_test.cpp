#include "flex/KnownIntfs.h"

#include "tests/flex/FeatureTest.h"

namespace KoraCounters {
namespace {

using Nelto::IntfId;

struct Known : FeatureTest {
   Known() {
      common->ethIntfStatusDirIs( statuses );
      start();
   }

   void start() {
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
   numbers->l3IdIs( other, 1003 );
   vlans->vlanIs( 1001 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() ) << "now an ordinary one";
   vlans->vlanIs( 1003 );
   EXPECT_EQ( intfs->ofVlan( 1003 ), other ) << "still in use";
   numbers->l3IdIs( one, 0 );
   EXPECT_EQ( intfs->ofVlan( 1002 ), IntfId() ) << "gone";
   EXPECT_FALSE( intfs->isSubIntfVlan( 1002 ) );
}

TEST_F( Known, interfacesAreThereUntilNothingIsLeftOfThem ) {
   for( IntfId const intf : { "Ethernet1.1", "Port-Channel1", "Ethernet1" } ) {
      SCOPED_TRACE( intf );
      statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
      numbers->l3IdIs( intf, 1001 );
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

// Other agents tell of a VLAN that changes hands in any order.
TEST_F( Known, vlansBelongToTheirNextOwnerInWhateverOrderThatIsTold ) {
   IntfId const one = "Ethernet1.1", other = "Ethernet1.2";
   for( IntfId const & intf : { one, other } )
      statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
   numbers->l3IdIs( one, 1001 );
   vlans->vlanIs( 1001 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), one );
   numbers->l3IdIs( one, 1002 );
   EXPECT_EQ( intfs->ofVlan( 1001 ), IntfId() ) << "an ordinary one";
   vlans->vlanIs( 1002 );
   numbers->l3IdIs( one, 0 );
   EXPECT_EQ( intfs->ofVlan( 1002 ), IntfId() ) << "an ordinary one, too";

   numbers->l3IdIs( one, 1003 );
   numbers->l3IdIs( other, 1003 );
   statuses->intfStatusIs( one, Vek::make<Interface::IntfStatus>() );
   numbers->l3IdIs( one, 1004 );
   EXPECT_EQ( intfs->ofVlan( 1003 ), other );

   numbers->l3IdIs( one, 4095 ); // no VLAN
   numbers->l3IdIs( one, 1005 );
   EXPECT_EQ( intfs->ofVlan( 1005 ), one );
}

} // namespace
} // namespace KoraCounters
