// IP and MPLS packets by interface, as another process reads them.

#include "flex/EgressIpCounterControlSm.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapRevision;

using Counts = PacketsAndOctets;

struct IpCounters : FeatureTest {
   IpCounters() {
      chipIs( 0, FapRevision::fapRevJerichoB0() );
      chipIs( 1, FapRevision::fapRevJericho2B0() );
      common->ethIntfStatusDirIs( intfs );
      for( char const * const intf : { "Ethernet1", "Ethernet2", "Ethernet2.7" } )
         intfs->intfStatusIs( intf, Vek::make<Interface::EthPhyIntfStatus>() );
   }

   Vek::Ptr<Interface::EthIntfStatusDir> const intfs = Vek::make<Interface::EthIntfStatusDir>();
   Vek::Ptr<UxoL3Intf::Table> const l3 = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   Vek::Ptr<Bridging::HwEnabled> const hwEnabled = Vek::make<Bridging::HwEnabled>();
};

TEST_F( IpCounters, routedPacketsLeaveThroughTheirEncapsulationsInterface ) {
   auto const encaps = table<Uxo::HwEgressEncapInfoTable>( "hardware/uxo/egressencapinfo" );
   auto const & constants = *Hardware::Kora::CrpsCounters::crpsCountersFactory( Hardware::Kora::majorJericho_ );
   auto const encapIs = [ & ]( U32 address, char const * l3Intf, char const * l2Intf ) {
      encaps->egressEncapInfoIs( { { address + constants.egressEncapIndexOffset(), 0 }, l3Intf, l2Intf, ip1_ } );
   };
   encapIs( 1, "Ethernet1", "" ); // a routed port
   encapIs( 2, "Vlan100", "Ethernet2" );
   encapIs( 3, "Ethernet2.7", "Ethernet2" );
   encapIs( 4, "Vlan100", "" );
   PublishedCounts<IpCounterKey> shown( "counter/ip/" + stringValue( IpEgress_ ) );
   countedIs( { IpEgress_ } );
   EgressIpCounterControlSm sm( status, common, hwEnabled, l3 );
   for( U32 address = 0; address != 6; ++address )
      sm.updateCounters( IpEgress_, 0, 0, address, 10, 1000 );
   Counts const counts{ 10, 1000 + 10 * static_cast<U64>( constants.packetByteCorrection( IpEgress_ ) ) };
   for( char const * const intf : { "Ethernet1", "Ethernet2", "Ethernet2.7" } )
      EXPECT_EQ( shown( { intf, ip1_ } ), counts ) << intf;
   EXPECT_EQ( shown.size(), 3 );
}

TEST_F( IpCounters, portsThatGoWhileThereIsNoAgentLeaveNoCounts ) {
   koraStatus->portMapToIntfIdIs( { 1, 3 }, "Ethernet1" );
   koraStatus->portMapToIntfIdIs( { 1, 4 }, "Ethernet2" );
   PublishedCounts<IpCounterKey> ip( "counter/ip/" + stringValue( IpIngress_ ) );
   PublishedCounts<Nelto::IntfId> mpls( "counter/mplsInterfaceIngress" );
   countedIs( { IpIngress_ } );
   auto const common_ = Vek::make<VlanCommonCountersHelper>( l3 );
   auto sm = Vek::make<IpCounterControlSm>( status, common, common_, hwEnabled, l3 );
   for( U32 const port : { 3, 4, 5 } )
      for( U32 const type : { 0, 1, 2 } )
         sm->updateCounters( IpIngress_, 1, 0, 3 * ( port + 1 ) + type, 10, 1000 );
   sm = nullptr;
   intfs->intfStatusDel( "Ethernet2" );
   sm = Vek::make<IpCounterControlSm>( status, common, common_, hwEnabled, l3 );
   EXPECT_EQ( ip( { "Ethernet1", ip2_ } ), ( Counts{ 10, 1000 } ) );
   EXPECT_EQ( mpls( "Ethernet1" ), ( Counts{ 10, 1000 } ) );
   EXPECT_EQ( ip.size(), 2 );
   EXPECT_EQ( mpls.size(), 1 );
}

} // namespace
