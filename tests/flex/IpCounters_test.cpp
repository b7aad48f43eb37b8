// IP and MPLS packets by interface, as another process reads them.

#include "flex/EgressIpCounterControlSm.h"
#include "flex/IpCounterAddr.h"
#include "flexcounters/FlexCounters.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapRevision;

using Counts = PacketsAndOctets;

// Each row gives a kind of chip, an address and a core, and what is counted there. On Jericho2
// three addresses in a row belong to one port, and port 0 begins at 3: address 4 is 3 * (0 + 1) +
// 1, so port 0 and ip2_, and 770 is 3 * (255 + 1) + 2, so port 255 and mpls_. VLANs have no such
// shift: 16 is 3 * 5 + 1, VLAN 5.
TEST( IpCounterAddr, tellsThePortOrVlanAndTheKind ) {
   using namespace Hardware::Kora;
   auto const port = []( FapRevMajor major, U32 address, U32 core ) {
      return IpCountersCrpsIndex::counted( major, address, core );
   };
   // Takes a core it has no use for, so that all three lambdas fit the one function pointer type
   // in the table.
   auto const vsi = []( FapRevMajor major, U32 address, U32 ) {
      return VsiCountersCrpsIndex::counted( major, address );
   };
   auto const egress = []( FapRevMajor major, U32 address, U32 ) {
      return EgressVsiCountersCrpsIndex::counted( major, address );
   };
   // The number of addresses is itself the first address out of range, which has to give nothing.
   U32 const addresses = CrpsCounters::crpsCountersFactory( majorJericho2_ )->numEgressVsiCounters();
   struct {
      std::optional<IpCounted> ( *counted )( FapRevMajor major, U32 address, U32 core );
      FapRevMajor major;
      U32 address;
      U32 core;
      std::optional<IpCounted> its;
   } const cases[] = {
      { port, majorJericho_, 0x0860, 1, { { 67, ip1_ } } },
      { port, majorJericho_, 0x0860, 0, { { 3, mpls_ } } },
      { port, majorQumranAx_, 0x1820, 1, { { 65, ip2_ } } },
      { port, majorJericho2_, 2, 0, { { 256, mpls_ } } }, // none
      { port, majorJericho2_, 4, 0, { { 0, ip2_ } } },
      { port, majorQumran2a_, 770, 0, { { 255, mpls_ } } },
      { port, majorUnknown_, 4, 0, {} },
      { vsi, majorJerichoPlus_, 0x1005, 0, { { 5, mpls_ } } },
      { vsi, majorJerichoPlus_, 0x2005, 0, { { 5, ip2_ } } },
      { vsi, majorJerichoPlus_, 0x3000, 0, {} },
      { vsi, majorJericho2_, 16, 0, { { 5, ip2_ } } },
      { vsi, majorJericho2_, 0x3000, 0, {} },
      { vsi, majorArad_, 5, 0, {} },
      { egress, majorJericho2_, 17, 0, { { 5, mpls_ } } },
      { egress, majorJericho2_, addresses, 0, {} },
      { egress, majorJericho_, 5, 0, {} },
   };
   // The number printed on failure is the row's place in the table, counted from 0.
   for( auto const & c : cases )
      EXPECT_TRUE( c.counted( c.major, c.address, c.core ) == c.its ) << &c - cases;
}

struct IpCounters : FeatureTest {
   IpCounters() {
      chipIs( 0, FapRevision::fapRevJerichoB0() );
      chipIs( 1, FapRevision::fapRevJericho2B0() );
      common->ethIntfStatusDirIs( intfs );
      for( char const * const intf : { "Ethernet1", "Ethernet2", "Ethernet2.7" } )
         intfs->intfStatusIs( intf, Vek::make<Interface::EthPhyIntfStatus>() );
      // Made here and not where it is declared, because `common` gets its interface directory only
      // in this constructor.
      known = Vek::make<KnownIntfs>( common, l3 );
   }

   Vek::Ptr<Interface::EthIntfStatusDir> const intfs = Vek::make<Interface::EthIntfStatusDir>();
   Vek::Ptr<UxoL3Intf::Table> const l3 = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   Vek::Ptr<KnownIntfs> known;
   Vek::Ptr<Bridging::HwEnabled> const hwEnabled = Vek::make<Bridging::HwEnabled>();
};

// Addresses 0 to 6 each count once, and only four reach an interface. Address 0 has no
// encapsulation, 4 leads to a VLAN without a status, and 5 has a kind that doesn't exist. For 2
// the packets go to the port below the VLAN, but for 3 to the subinterface and not to its port.
TEST_F( IpCounters, routedPacketsLeaveThroughTheirEncapsulationsInterface ) {
   auto const encaps = table<Uxo::HwEgressEncapInfoTable>( "hardware/uxo/egressencapinfo" );
   auto const & constants = *Hardware::Kora::CrpsCounters::crpsCountersFactory( Hardware::Kora::majorJericho_ );
   // The machine is given addresses without the offset, while the table's keys include it, so it
   // is added here.
   auto const encapIs = [ & ]( U32 address, char const * l3Intf, char const * l2Intf ) {
      encaps->egressEncapInfoIs( { { address + constants.egressEncapIndexOffset(), 0 }, l3Intf, l2Intf, ip1_ } );
   };
   encapIs( 1, "Ethernet1", "" ); // a routed port
   encapIs( 2, "Vlan100", "Ethernet2" );
   encapIs( 3, "Ethernet2.7", "Ethernet2" );
   encapIs( 4, "Vlan100", "" );
   encapIs( 6, "Vlan200", "" );
   l3->l3IdIs( "Vlan100", 100 ); // without a status
   l3->l3IdIs( "Vlan200", 200 );
   intfs->intfStatusIs( "Vlan200", Vek::make<Interface::IntfStatus>() );
   encaps->egressEncapInfoIs(
      { { 5 + constants.egressEncapIndexOffset(), 0 }, "Ethernet1", "", static_cast<IpCounterType>( 77 ) } );
   PublishedCounts<IpCounterKey> shown( "counter/ip/" + stringValue( IpEgress_ ) );
   countedIs( { IpEgress_ } );
   EgressIpCounterControlSm sm( status, common, hwEnabled, known );
   for( U32 address = 0; address != 7; ++address )
      sm.updateCounters( IpEgress_, 0, 0, address, 10, 1000 );
   // The correction is per packet, so it counts ten times. Were it -4, the cast would wrap, but so
   // would the sum, and 960 octets would come out as they should.
   Counts const counts{ 10, 1000 + 10 * static_cast<U64>( constants.packetByteCorrection( IpEgress_ ) ) };
   for( char const * const intf : { "Ethernet1", "Ethernet2", "Ethernet2.7", "Vlan200" } )
      EXPECT_EQ( shown( { intf, ip1_ } ), counts ) << intf;
   EXPECT_EQ( shown.size(), 4 );
   // The status goes but the encapsulation stays, so the next ten packets are added to the ten
   // already there and make 20.
   intfs->intfStatusDel( "Vlan200" ); // it is told anew
   sm.updateCounters( IpEgress_, 0, 0, 6, 10, 1000 );
   EXPECT_EQ( shown( { "Vlan200", ip1_ } )->packets, 20 );
}

TEST_F( IpCounters, portsThatGoLeaveNoCounts ) {
   koraStatus->portMapToIntfIdIs( { 1, 3 }, "Ethernet1" );
   koraStatus->portMapToIntfIdIs( { 1, 4 }, "Ethernet2" );
   koraStatus->portMapValidIs( true );
   PublishedCounts<IpCounterKey> ip( "counter/ip/" + stringValue( IpIngress_ ) );
   PublishedCounts<Nelto::IntfId> mpls( "counter/mplsInterfaceIngress" );
   countedIs( { IpIngress_ } );
   auto const common_ = Vek::make<VlanCommonCountersHelper>( known );
   auto sm = Vek::make<IpCounterControlSm>( status, common, common_, hwEnabled, known );
   // Port 5 is mapped to no interface, so its counts must show up nowhere. Port 3 has the
   // addresses 12 to 14, and port 4 has 15 to 17.
   for( U32 const port : { 3, 4, 5 } )
      for( U32 const type : { 0, 1, 2 } )
         sm->updateCounters( IpIngress_, 1, 0, 3 * ( port + 1 ) + type, 10, 1000 );
   // Ethernet2 goes while no machine is there to hear of it. The next one has to find its counts
   // and drop them as it is constructed.
   sm = nullptr;
   intfs->intfStatusDel( "Ethernet2" );
   sm = Vek::make<IpCounterControlSm>( status, common, common_, hwEnabled, known );
   EXPECT_EQ( ip( { "Ethernet1", ip2_ } ), ( Counts{ 10, 1000 } ) );
   EXPECT_EQ( mpls( "Ethernet1" ), ( Counts{ 10, 1000 } ) );
   // What is left is Ethernet1 with its two IP kinds here and its MPLS count in the other table,
   // three in all.
   EXPECT_EQ( ip.size(), 2 );
   EXPECT_EQ( mpls.size(), 1 );

   for( U32 const type : { 0, 1, 2 } ) // the chip tells its last counts late
      sm->updateCounters( IpIngress_, 1, 0, 3 * ( 4 + 1 ) + type, 10, 1000 );
   // Still three: late counts for port 4 must not bring Ethernet2 back.
   EXPECT_EQ( ip.size() + mpls.size(), 3 );
}

// Features that see the same packets: the ports' counts go first. A wild address costs itself.
TEST_F( IpCounters, ofVlansBelongToTheirInterface ) {
   l3->l3IdIs( "Vlan5", 5 );
   PublishedCounts<IpCounterKey> in( "counter/ip/" + stringValue( IpVsiIngress_ ) );
   PublishedCounts<IpCounterKey> out( "counter/ip/" + stringValue( IpEgress_ ) );
   countedIs( { IpVsiIngress_, IpEgress_ } );
   auto const vlans = Vek::make<VlanCommonCountersHelper>( known );
   IpCounterControlSm ingress( status, common, vlans, hwEnabled, known );
   EgressIpCounterControlSm egress( status, common, hwEnabled, known );
   EXPECT_TRUE( hwEnabled->subintfL3CountersEnabled() );
   // 0x3000 is 3 * 4096, which would be VLAN 4096 and is refused. It goes first, so the good
   // address after it shows that nothing else was upset.
   for( U32 const address : { 0x3000, 16 } ) {
      ingress.updateCounters( IpVsiIngress_, 1, 0, address, 10, 1000 );
      egress.updateCounters( IpEgress_, 1, 0, address, 10, 1000 );
   }
   EXPECT_EQ( in( { "Vlan5", ip2_ } ), ( Counts{ 10, 1000 } ) );
   // The VLAN's common counts are fed by the same call, in the helper that was handed to the
   // machine.
   EXPECT_EQ( vlans->counter( { 5, false } ), ( Counts{ 10, 1000 } ) );
   EXPECT_EQ( out( { "Vlan5", ip2_ } )->packets, 10 );

   // With IpIngress_ counted as well, the ports already have these packets. The VLAN's count
   // therefore stays at 10 and doesn't become 20.
   countedIs( { IpIngress_, IpVsiIngress_, IpEgress_ } );
   ingress.updateCounters( IpVsiIngress_, 1, 0, 16, 10, 1000 );
   EXPECT_EQ( in( { "Vlan5", ip2_ } ), ( Counts{ 10, 1000 } ) );
   // Both machines have to drop the VLAN's counts, the one for ingress and the one for egress.
   l3->l3IdIs( "Vlan5", 0 ); // goes
   EXPECT_EQ( in.size() + out.size(), 0 );
}

} // namespace
