// The features whose counts are published by object: what another process reads after the chips have counted.

#include "flex/MplsLfibCounterControlSm.h"
#include "flex/SubIntfCounterControlSm.h"
#include "flex/SviCounterControlSm.h"
#include "flex/VlanCounterControlSm.h"
#include "flex/VlanTcCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Bridging::VlanId;
using Hardware::Kora::FapId;

using Counts = PacketsAndOctets;

using InAndOut = std::array<U64, 4>; // packets and octets in, and out

// Interface counters have 13 fields, of which tests look at four. Their tables have other names
// than those of PublishedCounts, so the paths are put together here.
struct PublishedIntfs : Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> {
   explicit PublishedIntfs( Vek::String const & kind )
      : Published( "interface/counter/" + kind + "/current/counter",
         "interface/counter/" + kind + "/snapshot/counterSnapshot" ) {}

   InAndOut operator()( char const * intf ) { // after the next poll
      using Interface::IntfStatistics;
      Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
      // value throws if the interface isn't published, so that can't be mistaken for zeros. Tests
      // that expect nothing to be there ask for size instead.
      auto const counts = Published::operator()( intf ).value();
      return { counts[ IntfStatistics::inUcastPkts ], counts[ IntfStatistics::inOctets ],
         counts[ IntfStatistics::outUcastPkts ], counts[ IntfStatistics::outOctets ] };
   }
};

// The order of the members matters: known is made from l3, and common_ from known. Both outlive
// the machines that tests create and destroy, so what a next machine finds in them was left by the
// one before.
struct PublishedFeatures : FeatureTest {
   template<class Table, class Object>
   void keyIs( char const * path, U32 address, FapId fap, Object const & object ) {
      // Says that the counter at this address of this FAP belongs to the object. With anyFap it
      // holds for the address on whichever FAP counts.
      table<Table>( path )->entryIs( { { address, fap }, object } );
   }

   Vek::Ptr<UxoL3Intf::Table> const l3 = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   Vek::Ptr<Interface::SubIntfStatusDir> const subIntfs =
      entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" );
   Vek::Ptr<KnownIntfs> const known = Vek::make<KnownIntfs>( common, l3 );
   Vek::Ptr<VlanCommonCountersHelper> const common_ = Vek::make<VlanCommonCountersHelper>( known );
};

TEST_F( PublishedFeatures, trafficClassesBelongToTheInterfaceOfTheirVlan ) {
   l3->l3IdIs( "Vlan101", 101 );
   l3->l3IdIs( "Vlan102", 102 );
   PublishedCounts<VlanTcKey> shown( "counter/vlanTc" );
   auto sm = Vek::make<VlanTcCounterControlSm>( status, common, common_, known );
   // The address has the VLAN above three bits of traffic class: VLAN 101 and class 3 give 101 * 8
   // + 3 = 811.
   auto const count = [ & ]( U32 vlan, U32 tc, U64 packets ) {
      sm->updateCounters( VlanTcIngress_, 0, 0, vlan << 3 | tc, packets, 100 * packets );
   };
   count( 101, 3, 1 ); // not enabled
   countedIs( { VlanTcIngress_ } );
   count( 101, 3, 5 );
   count( 101, 3, 2 );
   count( 102, 7, 9 );
   count( 103, 0, 4 );   // no interface
   count( 0, 3, 1 );     // no VLAN
   count( 0xfff, 3, 1 ); // nor this
   EXPECT_EQ( shown( { "Vlan101", 3 } ), ( Counts{ 7, 700 } ) );
   EXPECT_EQ( shown( { "Vlan102", 7 } ), ( Counts{ 9, 900 } ) );
   // Only the two interfaces have an entry. VLAN 103 belongs to nobody and isn't published, but
   // the common sums below have it all the same, since they go by VLAN.
   EXPECT_EQ( shown.size(), 2 );
   EXPECT_EQ( common_->counter( { 101, false } ), ( Counts{ 7, 700 } ) );
   EXPECT_EQ( common_->counter( { 103, false } ), ( Counts{ 4, 400 } ) );

   clear( "Vlan101" );
   count( 101, 3, 1 );
   EXPECT_EQ( shown( { "Vlan101", 3 } ), ( Counts{ 1, 100 } ) );
   EXPECT_EQ( shown( { "Vlan102", 7 } ), ( Counts{ 9, 900 } ) );
   clear( "all" );
   EXPECT_EQ( shown( { "Vlan102", 7 } ), Counts() );
   // Clearing concerns only what is shown. The common sum goes on from 7 to 8.
   EXPECT_EQ( common_->counter( { 101, false } ), ( Counts{ 8, 800 } ) );

   count( 101, 3, 6 );
   sm = nullptr;
   // The next machine has to notice by itself that Vlan102 has gone, and to remove its entry.
   // Vlan101 still shows only the 6 packets since the clear, so the snapshot has survived the
   // restart, too.
   l3->l3IdIs( "Vlan102", 0 ); // goes while there is no agent
   sm = Vek::make<VlanTcCounterControlSm>( status, common, common_, known );
   EXPECT_EQ( shown( { "Vlan101", 3 } ), ( Counts{ 6, 600 } ) );
   EXPECT_FALSE( shown( { "Vlan102", 7 } ) );
   l3->l3IdIs( "Vlan101", 0 );
   EXPECT_EQ( shown.size(), 0 );
   // The interface returns with the same number but as a new one: it shows 1 and nothing of what
   // it had before.
   l3->l3IdIs( "Vlan101", 101 );
   count( 101, 3, 1 );
   EXPECT_EQ( shown( { "Vlan101", 3 } ), ( Counts{ 1, 100 } ) );
   countedIs( {} );
   EXPECT_EQ( shown.size(), 0 );
}

// An interface whose VLAN the next agent learns late hasn't moved.
TEST_F( PublishedFeatures, trafficClassesKeepTheirCountsWhenTheirVlanIsToldLate ) {
   subIntfs->intfStatusIs( "Ethernet1.1", Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1000 );
   // The interface has had two numbers, so the last one, 1001, is what its counts belong to.
   l3->l3IdIs( "Ethernet1.1", 1001 );
   PublishedCounts<VlanTcKey> shown( "counter/vlanTc" );
   countedIs( { VlanTcIngress_ } );
   auto sm = Vek::make<VlanTcCounterControlSm>( status, common, common_, known );
   sm->updateCounters( VlanTcIngress_, 0, 0, 1001 << 3, 5, 500 );
   sm = nullptr;
   // The number goes while no machine runs, and the status stays. The next KnownIntfs therefore
   // starts with an interface that has no number yet.
   l3->l3IdIs( "Ethernet1.1", 0 );
   auto const next = Vek::make<KnownIntfs>( common, l3 );
   sm = Vek::make<VlanTcCounterControlSm>( status, common, common_, next );
   // The number is the same as before the restart, so 5 packets stay. 1002 is a real move: the
   // entry remains, but it begins at zero.
   l3->l3IdIs( "Ethernet1.1", 1001 );
   EXPECT_EQ( shown( { "Ethernet1.1", 0 } ), ( Counts{ 5, 500 } ) );
   l3->l3IdIs( "Ethernet1.1", 1002 );
   EXPECT_EQ( shown( { "Ethernet1.1", 0 } ), Counts() );
}

TEST_F( PublishedFeatures, mplsRoutesAreClearedAndResetOnRequest ) {
   auto const resetAsked = entities->entityIs<Uxo::FlexCounter::MplsLfibCounterTableReset>(
      "hardware/counter/mplsLfib/counterTableReset/config" );
   auto const resetDone = entities->entityIs<Uxo::FlexCounter::MplsLfibCounterTableReset>(
      "hardware/counter/mplsLfib/counterTableReset/status" );
   auto const clears =
      entities->entityIs<Uxo::FlexCounter::MplsLfibCliClearConfig>( "hardware/counter/mplsLfib/clear/config" );
   Mpls::RouteKey const route{ { 1, { 16 } } }, other{ { 2, { 16, 17 } } };
   keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>(
      "hardware/kora/mplsLfib/counterkeyinfo", 5, FapId::anyFap(), route );
   keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>(
      "hardware/kora/mplsLfib/counterkeyinfo", 6, FapId::anyFap(), other );
   // The same object as at address 6, but for one FAP only. MPLS routes are looked up for all FAPs
   // together, so this entry has no effect.
   keyIs<Hardware::Kora::LfibCounterHwKeyMapTable>( "hardware/kora/mplsLfib/counterkeyinfo", 7, 1, other );
   PublishedCounts<Mpls::RouteKey> shown( "counter/mplsLfib" );
   countedIs( { MplsLfib_ } );
   auto const sm = Vek::make<MplsLfibCounterControlSm>( status, common );
   auto const count = [ & ]( U32 address, U32 fap ) { sm->updateCounters( MplsLfib_, fap, 0, address, 10, 1000 ); };
   count( 5, 0 );
   count( 5, 3 );
   count( 6, 1 );
   count( 7, 1 ); // that key isn't looked at
   count( 0, 1 );
   // Address 5 was counted on FAPs 0 and 3, and both add up to 20.
   EXPECT_EQ( shown( route ), ( Counts{ 20, 2000 } ) );
   EXPECT_EQ( shown( other ), ( Counts{ 10, 1000 } ) );
   // Addresses 7 and 0 lead to no route. Their packets aren't lost but gathered under the empty
   // key, 10 from each.
   EXPECT_EQ( shown( {} ), ( Counts{ 20, 2000 } ) );

   // A request with false changes nothing. With true it clears this label stack and no other.
   clears->clearCountersRequestIs( route.labelStack, false );
   EXPECT_EQ( shown( route ), ( Counts{ 20, 2000 } ) );
   clears->clearCountersRequestIs( route.labelStack, true );
   EXPECT_EQ( shown( route ), Counts() );
   EXPECT_EQ( shown( other ), ( Counts{ 10, 1000 } ) );
   // Clearing an interface doesn't concern routes; clearing all does.
   clear( "Ethernet1" );
   EXPECT_EQ( shown( other ), ( Counts{ 10, 1000 } ) );
   clear( "all" );
   EXPECT_EQ( shown( other ), Counts() );

   // A reset removes the entries themselves, where a clear would leave them with zeros. The
   // version is copied to the status to say that it has been done.
   resetAsked->versionIs( 7 );
   EXPECT_EQ( resetDone->version(), 7 );
   EXPECT_EQ( shown.size(), 0 );
   countedIs( {} );
   // A request made while the feature is off has to wait and is carried out when the feature is
   // back. 3 is less than 7, so what counts is that the version differs, not that it grows.
   resetAsked->versionIs( 3 );
   EXPECT_EQ( resetDone->version(), 7 ); // nothing there to reset
   countedIs( { MplsLfib_ } );
   EXPECT_EQ( resetDone->version(), 3 );
   count( 5, 0 );
   EXPECT_EQ( shown( route ), ( Counts{ 10, 1000 } ) );
}

TEST_F( PublishedFeatures, vlanInterfacesCountWhatIsRouted ) {
   auto const intfs = entities->entityIs<Interface::VlanIntfStatusDir>( "interface/status/eth/vlan" );
   // Two of these must never be published: 5000 is beyond the VLAN range, and Loopback0 isn't a
   // VLAN interface. That is why size is 2 below.
   for( char const * intf : { "Vlan100", "Vlan200", "Vlan5000", "Loopback0" } )
      intfs->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
   auto const hwEnabled = Vek::make<Bridging::HwEnabled>();
   hwEnabled->sviEgressCountersEnabledIs( true ); // left by an earlier agent
   using KeyMapTable = Hardware::Kora::SviEgressCounterHwKeyMapTable;
   keyIs<KeyMapTable>( "hardware/kora/svi/egress/counterkeyinfo", 0x40, 1, VlanId( 200 ) );
   keyIs<KeyMapTable>( "hardware/kora/svi/egress/counterkeyinfo", 0x41, 1, std::bit_cast<VlanId>( U16( 5000 ) ) );
   PublishedIntfs shown( "svi" );
   countedIs( { SviIngress_ } );
   auto const sm = Vek::make<SviCounterControlSm>( status, common, hwEnabled, common_, known );
   // Making the machine brings both flags in line with the features that are counted now, whatever
   // they were before.
   EXPECT_TRUE( hwEnabled->sviIngressCountersEnabled() );
   EXPECT_FALSE( hwEnabled->sviEgressCountersEnabled() );
   // 0x1000 marks a routed packet and the lower twelve bits are the VLAN, 0x64 = 100. Without the
   // mark a packet isn't shown for the interface, but the common sum has both: 2 + 3 = 5 packets
   // and 128 + 300 = 428 octets.
   sm->updateCounters( SviIngress_, 0, 0, 0x1064, 2, 128 );
   sm->updateCounters( SviIngress_, 1, 0, 0x64, 3, 300 ); // bridged
   sm->updateCounters( SviIngress_, 1, 0, 0x1fff, 3, 300 );
   // Ingress stays on while egress joins it, and what was counted before the next poll must not be
   // lost by that.
   countedIs( { SviIngress_, SviEgress_ } ); // before that was polled
   sm->updateCounters( SviEgress_, 1, 0, 0x40, 5, 500 );
   sm->updateCounters( SviEgress_, 2, 0, 0x40, 5, 500 ); // unknown there
   sm->updateCounters( SviEgress_, 1, 0, 0x41, 5, 500 ); // no VLAN
   EXPECT_EQ( shown( "Vlan100" ), ( InAndOut{ 2, 128, 0, 0 } ) );
   EXPECT_EQ( shown( "Vlan200" ), ( InAndOut{ 0, 0, 5, 500 } ) );
   EXPECT_EQ( shown.size(), 2 );
   EXPECT_EQ( common_->counter( { 100, false } ), ( Counts{ 5, 428 } ) );
   EXPECT_EQ( common_->counter( { 200, true } ), ( Counts{ 5, 500 } ) );

   countedIs( { SviEgress_ } ); // nobody counts what comes in
   // The direction that ended shows zeros and the other keeps its 5 packets. When ingress comes
   // back, it begins at 4 and not at 2 + 4.
   EXPECT_EQ( shown( "Vlan100" ), InAndOut() );
   EXPECT_EQ( shown( "Vlan200" ), ( InAndOut{ 0, 0, 5, 500 } ) );
   countedIs( { SviIngress_, SviEgress_ } );
   sm->updateCounters( SviIngress_, 0, 0, 0x1064, 4, 256 );
   EXPECT_EQ( shown( "Vlan100" ), ( InAndOut{ 4, 256, 0, 0 } ) );
   countedIs( {} );
   EXPECT_EQ( shown.size(), 0 );
   // With both directions off the entries had gone altogether, so this is a new beginning, too.
   countedIs( { SviIngress_ } );
   sm->updateCounters( SviIngress_, 0, 0, 0x1064, 1, 64 );
   EXPECT_EQ( shown( "Vlan100" ), ( InAndOut{ 1, 64, 0, 0 } ) );
}

// The agent before was killed while it published which features are counted.
TEST_F( PublishedFeatures, bothDirectionsCountOnWhoeverIsToldFirst ) {
   entities->entityIs<Interface::VlanIntfStatusDir>( "interface/status/eth/vlan" )
      ->intfStatusIs( "Vlan100", Vek::make<Interface::IntfStatus>() );
   entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" )
      ->intfStatusIs( "Ethernet1.1", Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1001 );
   keyIs<Hardware::Kora::SviEgressCounterHwKeyMapTable>(
      "hardware/kora/svi/egress/counterkeyinfo", 0x40, 1, VlanId( 100 ) );
   PublishedIntfs vlanIntf( "svi" ), subIntf( "subintf" );
   countedIs( { SviIngress_, SviEgress_, SubIntfL2Ingress_, SubIntfL3Ingress_ } );
   auto const hwEnabled = Vek::make<Bridging::HwEnabled>();
   auto svi = Vek::make<SviCounterControlSm>( status, common, hwEnabled, common_, known );
   auto sub = Vek::make<SubIntfCounterControlSm>( status, common, hwEnabled, common_, known );
   svi->updateCounters( SviIngress_, 1, 0, 0x1064, 1, 64 );
   svi->updateCounters( SviEgress_, 1, 0, 0x40, 2, 128 );
   sub->updateCounters( SubIntfL3Ingress_, 1, 0, 1001, 3, 192 );
   // Both passes expect the same counts. The first sees what was just counted, the second what is
   // left after both machines were replaced.
   for( U32 agent = 0; agent != 2; ++agent ) {
      EXPECT_EQ( vlanIntf( "Vlan100" ), ( InAndOut{ 1, 64, 2, 128 } ) );
      EXPECT_EQ( subIntf( "Ethernet1.1" ), ( InAndOut{ 3, 192, 0, 0 } ) );
      svi = nullptr;
      sub = nullptr;
      // The new machines are made while the features aren't valid yet. They must not take that for
      // features being off, or they would drop the counts of both directions before they are told.
      status->featuresValidIs( false );
      svi = Vek::make<SviCounterControlSm>( status, common, hwEnabled, common_, known );
      sub = Vek::make<SubIntfCounterControlSm>( status, common, hwEnabled, common_, known );
      status->featuresValidIs( true );
   }
}

// The agent before was killed when features had been switched off, but their counts were still there.
TEST_F( PublishedFeatures, whatIsSwitchedOffLeavesNothingToTheNextAgent ) {
   entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" )
      ->intfStatusIs( "Ethernet1.1", Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1001 );
   PublishedIntfs polled( "subintf" );
   PublishedCounts<VlanTcKey> published( "counter/vlanTc" );
   Vek::Ptr<VlanCounterControlSm> vlans; // follows routed sub-interfaces, too
   Vek::Ptr<SubIntfCounterControlSm> sub;
   Vek::Ptr<VlanTcCounterControlSm> classes;
   // Each call stands for an agent that starts, with flags of its own. common_ and known are
   // shared by all of them.
   auto const start = [ & ] {
      vlans = Vek::make<VlanCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_ );
      sub = Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_, known );
      classes = Vek::make<VlanTcCounterControlSm>( status, common, common_, known );
   };
   countedIs( { SubIntfL3Ingress_, VlanTcIngress_ } );
   start();
   // This one packet count reaches two tables: that of the traffic classes, and through the common
   // sums of VLAN 1001 that of the routed sub-interface.
   classes->updateCounters( VlanTcIngress_, 0, 0, 1001 << 3, 5, 500 );
   EXPECT_EQ( polled( "Ethernet1.1" ), ( InAndOut{ 5, 500, 0, 0 } ) );
   vlans = nullptr;
   sub = nullptr;
   classes = nullptr;
   // Nobody is there to hear that the features are off. The machines made next find entries
   // without a feature and have to remove them when they start.
   countedIs( {} );
   start();
   EXPECT_EQ( polled.size(), 0 );
   EXPECT_EQ( published.size(), 0 );
   // Switched on again, the sub-interface is shown at once with zeros, while a traffic class gets
   // an entry only when something is counted for it.
   countedIs( { SubIntfL3Ingress_, VlanTcIngress_ } );
   EXPECT_EQ( polled( "Ethernet1.1" ), InAndOut() );
   EXPECT_EQ( published.size(), 0 );
}

TEST_F( PublishedFeatures, subInterfacesCountOnWhateverTheirVlanOrService ) {
   auto const intfs = entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" );
   for( char const * intf : { "Ethernet1.1", "Ethernet1.2", "Ethernet1.3" } )
      intfs->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() );
   chipIs( 1, Hardware::Kora::FapRevision::fapRevJericho2B0() );
   // The correction is added per packet and may be negative. As U64 it wraps around, and the sum
   // below still comes out right: were it -4, then 1000 + 10 * -4 would be 960.
   U64 const correction =
      static_cast<U64>( Hardware::Kora::CrpsCounters::crpsCountersFactory( Hardware::Kora::majorJericho2_ )
                           ->packetByteCorrection( SubIntfL2Egress_ ) );
   // With a correction of zero the egress check at the end would pass even if nothing had been
   // corrected.
   ASSERT_NE( correction, 0 );
   using KeyMapTable = Hardware::Kora::SubIntfCounterHwKeyMapTable;
   auto const key = [ this ]( char const * direction, U32 address, FapId fap, char const * intf ) {
      Vek::String const path = Vek::format( "hardware/kora/l2subintf/%s/counterkeyinfo/config", direction );
      keyIs<KeyMapTable>( path.c_str(), address, fap, Nelto::IntfId( intf ) );
   };
   // Ingress is looked up for all FAPs together, egress for each FAP by itself. That is why
   // address 8 leads nowhere below, and address 7 counts for egress on FAP 1 but not on FAP 0.
   key( "ingress", 7, FapId::anyFap(), "Ethernet1.2" );
   key( "ingress", 8, 1, "Ethernet1.2" ); // holds for no FAP
   key( "egress", 7, 1, "Ethernet1.2" );
   key( "egress", 9, 1, "" );
   PublishedIntfs shown( "subintf" );
   l3->l3IdIs( "Ethernet1.1", 1006 );
   countedIs( { SubIntfL3Ingress_, SubIntfL3Egress_, SubIntfL2Ingress_, SubIntfL2Egress_ } );
   auto const sm =
      Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_, known );
   sm->updateCounters( SubIntfL3Ingress_, 0, 0, 0x1000 | 1006, 2, 200 );
   sm->updateCounters( SubIntfL3Ingress_, 0, 0, 0x1000, 2, 200 ); // no VLAN
   sm->updateCounters( SubIntfL3Egress_, 0, 0, 1007, 1, 100 );    // nobody's
   // The interface moves with 2 packets of VLAN 1006 not yet polled. They have to come along, but
   // the packet counted on 1007 while that was nobody's must not.
   l3->l3IdIs( "Ethernet1.1", 1007 );                             // before that was polled
   common_->updateCounterEntry( 1007, false, 3, 300 );            // another feature sees the same VLAN
   // The common sums are emptied before the poll, so the interface must have got its share by
   // then: 2 + 3 = 5 packets in, and 4 out that are counted afterwards.
   common_->deleteAllCounterEntries();
   sm->updateCounters( SubIntfL3Egress_, 0, 0, 1007, 4, 400 );
   EXPECT_EQ( shown( "Ethernet1.1" ), ( InAndOut{ 5, 500, 4, 400 } ) );

   sm->updateCounters( SubIntfL2Ingress_, 0, 0, 7, 5, 500 );
   sm->updateCounters( SubIntfL2Ingress_, 1, 0, 7, 5, 500 );
   sm->updateCounters( SubIntfL2Ingress_, 1, 0, 8, 5, 500 );
   sm->updateCounters( SubIntfL2Egress_, 1, 0, 7, 10, 1000 );
   sm->updateCounters( SubIntfL2Egress_, 0, 0, 7, 10, 1000 );
   sm->updateCounters( SubIntfL2Egress_, 1, 0, 9, 10, 1000 );
   // In are 5 packets from each FAP at address 7, out the 10 from FAP 1 only. Only egress octets
   // have the correction.
   EXPECT_EQ( shown( "Ethernet1.2" ), ( InAndOut{ 10, 1000, 10, 1000 + 10 * correction } ) );
   EXPECT_EQ( shown( "Ethernet1.3" ), InAndOut() );
}

TEST_F( PublishedFeatures, subInterfacesAreUpToDateWhenTheirServiceChanges ) {
   auto const services =
      entities->entityIs<YaloExt::ServiceIntfTypeWinner>( "interface/external/serviceType/winner" );
   subIntfs->intfStatusIs( "Ethernet1.1", Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1001 );
   countedIs( { SubIntfL3Ingress_ } );
   auto const sm =
      Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_, known );
   sm->updateCounters( SubIntfL3Ingress_, 0, 0, 1001, 5, 500 );
   services->serviceTypeIs( "Ethernet1.1", 1 );
   PublishedIntfs shown( "subintf" );
   // Reads without waiting for a poll, which the operator of PublishedIntfs itself would do. The 5
   // packets must have been written when the service type changed.
   EXPECT_EQ( shown.Published::operator()( "Ethernet1.1" ).value()[ Interface::IntfStatistics::inUcastPkts ], 5 );
}

// Neither who goes nor who isn't counted any more stays in memory, whatever comes late.
TEST_F( PublishedFeatures, subInterfacesThatGoLeaveNothing ) {
   using KeyMapTable = Hardware::Kora::SubIntfCounterHwKeyMapTable;
   // Counts the entries in memory, not the published ones. Each interface that has counted
   // something has one.
   auto const sums = [ this ] {
      U32 count = 0;
      common_->subIntfCounters()->forEachKey( [ & ]( IntfCountKey const & ) { ++count; } );
      return count;
   };
   Vek::Ptr<SubIntfCounterControlSm> sm;
   auto const start = [ & ] {
      sm = nullptr;
      // The old machine has gone by now, so the two never work on common_ at the same time.
      sm = Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_, known );
   };
   auto const count = [ & ] {
      sm->updateCounters( SubIntfL3Ingress_, 0, 0, 1001, 5, 500 );
      sm->updateCounters( SubIntfL2Ingress_, 0, 0, 7, 5, 500 );
   };
   auto const come = [ & ] {
      for( char const * const intf : { "Ethernet1.1", "Ethernet1.2" } )
         subIntfs->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() );
      l3->l3IdIs( "Ethernet1.1", 1001 );
   };
   // The key map entry for address 7 isn't withdrawn. A count that comes late still finds the name
   // Ethernet1.2 there, and must not create an entry for it.
   auto const go = [ & ] {
      subIntfs->intfStatusDelAll();
      l3->l3IdIs( "Ethernet1.1", 0 );
   };
   keyIs<KeyMapTable>(
      "hardware/kora/l2subintf/ingress/counterkeyinfo/config", 7, FapId::anyFap(), Nelto::IntfId( "Ethernet1.2" ) );
   countedIs( { SubIntfL3Ingress_, SubIntfL2Ingress_ } );
   start();
   come();
   count();
   EXPECT_EQ( sums(), 2 );
   go();
   // Chips may still tell counts of interfaces that have gone. These must not bring the entries
   // back.
   count();
   EXPECT_EQ( sums(), 0 );

   come();
   count();
   sm = nullptr;
   go(); // while there is no agent
   // Entries of interfaces that went in the meantime are removed when the next machine starts.
   start();
   EXPECT_EQ( sums(), 0 );

   come();
   count();
   EXPECT_EQ( sums(), 2 );
   // Here the interfaces stay and only the features go. The sums must go with them all the same.
   countedIs( {} );
   EXPECT_EQ( sums(), 0 );
}

TEST_F( FeatureTest, subInterfacesOfACardThatCameWithoutAnAgentBeginAnew ) {
   Nelto::IntfId const intf = "Ethernet3/1.1";
   entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" )
      ->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() );
   auto const l3 = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   l3->l3IdIs( intf, 1001 );
   countedIs( { SubIntfL3Ingress_ } );
   PublishedIntfs shown( "subintf" );
   // Each card sees two agents. The second adds to the first, so 5 becomes 10, and the next card
   // begins at 5 again. All three objects end with each inner pass, so a card always changes while
   // no agent is there.
   for( U32 card = 1; card != 3; ++card ) {
      Hardware::Kora::SlotInfo slot;
      slot.cardGenIdTime = card;
      koraStatus->slotInfoIs( "Linecard3", slot );
      for( U64 agent = 1; agent != 3; ++agent ) {
         auto const known = Vek::make<KnownIntfs>( common, l3 );
         auto const sums = Vek::make<VlanCommonCountersHelper>( known );
         auto const sm =
            Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), sums, known );
         // Called once the machine exists, so that it hears of interfaces that are replaced and
         // can drop their counts.
         known->cardsAreNew();
         sm->updateCounters( SubIntfL3Ingress_, 0, 0, 1001, 5, 500 );
         EXPECT_EQ( shown( "Ethernet3/1.1" ), ( InAndOut{ 5 * agent, 500 * agent, 0, 0 } ) ) << card;
      }
   }
}

// Routed and bridged sub-interfaces have features of their own. Where neither direction is counted any more, people read
// 0, and later what is counted from then on. A direction that goes alone leaves what it had.
TEST_F( PublishedFeatures, subInterfacesShowNothingWhileTheirKindIsNotCounted ) {
   auto const intfs = entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" );
   for( char const * intf : { "Ethernet1.1", "Ethernet1.2", "Ethernet1.3" } )
      intfs->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1001 );
   // Ethernet1.2 is bridged by its mode and Ethernet1.3 by its service. Both have to show the same
   // in every step below.
   intfs->intfStatus( "Ethernet1.2" )->modeIs( 4 );
   entities->entityIs<YaloExt::ServiceIntfTypeWinner>( "interface/external/serviceType/winner" )
      ->serviceTypeIs( "Ethernet1.3", 1 );
   for( U32 const number : { 2, 3 } ) {
      // The number is the address as well: 2 leads to Ethernet1.2 and 3 to Ethernet1.3. Egress
      // needs the FAP that is counted with below, 0.
      Nelto::IntfId const intf = Vek::format( "Ethernet1.%u", number );
      using KeyMapTable = Hardware::Kora::SubIntfCounterHwKeyMapTable;
      keyIs<KeyMapTable>( "hardware/kora/l2subintf/ingress/counterkeyinfo/config", number, FapId::anyFap(), intf );
      keyIs<KeyMapTable>( "hardware/kora/l2subintf/egress/counterkeyinfo/config", number, 0, intf );
   }
   auto const clears = entities->entityIs<Uxo::HwCliConfig>( "hardware/uxo/cliconfig" );
   PublishedIntfs shown( "subintf" );
   auto const sm =
      Vek::make<SubIntfCounterControlSm>( status, common, Vek::make<Bridging::HwEnabled>(), common_, known );

   constexpr auto in3 = SubIntfL3Ingress_, out3 = SubIntfL3Egress_, in2 = SubIntfL2Ingress_, out2 = SubIntfL2Egress_;
   using Features = std::initializer_list<FeatureId>;
   using Packets = std::array<U64, 2>; // in and out
   // Counts run on from step to step. In the second, bridged ingress is off and stays at 1 while
   // egress goes on to 2. In the fourth both bridged directions are off, so it shows zeros, and in
   // the fifth ingress begins at 1. The routed kind behaves the same when only out2 is left.
   struct {
      Features counted; // then each of them counts a packet of each interface
      Packets routed, bridged;
      bool clear = false; // after that
   } const steps[] = {
      { { in3, out3, in2, out2 }, { 1, 1 }, { 1, 1 } },
      { { in3, out3, out2 }, { 2, 2 }, { 1, 2 } },
      { { in3, out3, in2, out2 }, { 3, 3 }, { 2, 3 } },
      { { in3 }, { 4, 3 }, { 0, 0 } },
      { { in3, in2 }, { 5, 3 }, { 1, 0 } },
      { { in3, in2, out2 }, { 6, 3 }, { 2, 1 }, true },
      { { in3 }, { 1, 0 }, { 0, 0 }, true },
      { { in3, in2, out2 }, { 1, 0 }, { 1, 1 } },
      { { out2 }, { 0, 0 }, { 1, 2 } },
      { { IpVsiIngress_, out2 }, { 0, 0 }, { 1, 3 } },
      { { out3, out2 }, { 0, 1 }, { 1, 4 } },
   };
   for( auto const & [ counted, routed, bridged, clear ] : steps ) {
      SCOPED_TRACE( &counted - &steps[ 0 ].counted );
      countedIs( counted );
      for( FeatureId const feature : counted )
         for( U32 const address : { 1001, 2, 3 } )
            if( feature != IpVsiIngress_ )
               sm->updateCounters( feature, 0, 0, address, 1, 100 );
      auto const packets = [ & ]( char const * intf ) {
         InAndOut const its = shown( intf );
         return Packets{ its[ 0 ], its[ 2 ] };
      };
      EXPECT_EQ( packets( "Ethernet1.1" ), routed );
      EXPECT_EQ( packets( "Ethernet1.2" ), bridged );
      EXPECT_EQ( packets( "Ethernet1.3" ), bridged );
      if( clear )
         clears->clearCountersRequestIs( "all", Vek::System::currentTime() );
   }

   // Off and on again between two polls.
   sm->updateCounters( in2, 0, 0, 2, 7, 700 );
   // For the moment between these two lines no bridged direction is counted. The 7 packets from
   // before must not reappear at the next poll, although no poll has seen the gap.
   countedIs( { out3 } );
   countedIs( { out3, in2, out2 } );
   sm->updateCounters( in2, 0, 0, 2, 5, 500 );
   EXPECT_EQ( shown( "Ethernet1.2" ), ( InAndOut{ 5, 500, 0, 0 } ) );

   // Who counts all VLANs counts those of routed ones, too.
   U64 packets = 0;
   for( FeatureId const feature : { VlanIngress_, VlanTcIngress_, SviIngress_ } ) {
      countedIs( { feature, out2 } );
      // The feature's own machine isn't there, so its packets are added to the common sums
      // directly. Ingress grows to 3, 6 and 9 across the three features, and egress keeps the 1
      // packet it had, since only its direction has ended.
      common_->updateCounterEntry( 1001, false, 3, 300 );
      packets += 3;
      EXPECT_EQ( shown( "Ethernet1.1" ), ( InAndOut{ packets, 100 * packets, 1, 100 } ) );
   }
   // Routed sub-interfaces have no feature left that counts for them, though egress is counted for
   // something else. Both directions show zeros.
   countedIs( { IpEgress_, out2 } ); // which shows its counts elsewhere
   EXPECT_EQ( shown( "Ethernet1.1" ), InAndOut() );
   countedIs( { out2 } );
   EXPECT_EQ( shown( "Ethernet1.1" ), InAndOut() );
}

// The machines are told one after the other.
TEST_F( PublishedFeatures, routedSubInterfacesKeepTheirCountsWhenOthersTakeOver ) {
   entities->entityIs<Interface::SubIntfStatusDir>( "interface/status/subintf" )
      ->intfStatusIs( "Ethernet1.1", Vek::make<Interface::SubIntfStatus>() );
   l3->l3IdIs( "Ethernet1.1", 1001 );
   PublishedIntfs shown( "subintf" );
   auto const hwEnabled = Vek::make<Bridging::HwEnabled>();
   auto const vlans = Vek::make<VlanCounterControlSm>( status, common, hwEnabled, common_ );
   auto const sm = Vek::make<SubIntfCounterControlSm>( status, common, hwEnabled, common_, known );
   countedIs( { VlanIngress_, SubIntfL2Ingress_ } );
   // One machine counts and the other shows: this goes into the common sums of VLAN 1001, from
   // which the sub-interface gets its 5 packets.
   vlans->updateCounters( VlanIngress_, 0, 0, 1001, 5, 500 );
   // The counts change hands twice, from all VLANs to routed sub-interfaces and back. In between
   // one machine may know of the change and the other not, and neither may take that for the end
   // of counting.
   for( FeatureId const feature : { SubIntfL3Ingress_, VlanIngress_ } ) {
      countedIs( { feature, SubIntfL2Ingress_ } );
      EXPECT_EQ( shown( "Ethernet1.1" ), ( InAndOut{ 5, 500, 0, 0 } ) ) << feature;
   }
}

// Which flags others see, whatever the order in which features come and go.
TEST_F( PublishedFeatures, subInterfaceFlagsFollowTheFeatures ) {
   auto const hwEnabled = Vek::make<Bridging::HwEnabled>();
   hwEnabled->subintfL3CountersEnabledIs( true ); // left by an earlier agent
   hwEnabled->subintfL3CountersRateEnabledIs( true );
   auto const sm = Vek::make<SubIntfCounterControlSm>( status, common, hwEnabled, common_, known );
   // The flags are compared as one string. Their order tells the two kinds apart, as both have a
   // rate and both directions: what follows L3 is for routed sub-interfaces, what follows L2 for
   // bridged ones. The first step expects the flags of the earlier agent to be off.
   struct {
      std::initializer_list<FeatureId> counted;
      Vek::String flags;
   } const steps[] = {
      { {}, "" },
      { { SubIntfL3Ingress_ }, "L3 rate in " },
      { { SubIntfL3Ingress_, SubIntfL2Egress_ }, "L3 rate in L2 rate out " },
      { { SubIntfL2Egress_ }, "L2 rate out " },
      { { SubIntfL3Egress_, IpVsiIngress_ }, "L3 rate out " },
      { { IpVsiIngress_ }, "L3 rate " }, // who ends this one ends both
      { { SubIntfL2Ingress_ }, "L2 rate in " },
   };
   // The steps run on one machine, so each also checks that flags of the step before are taken
   // back. IpVsiIngress_ alone keeps the two L3 flags but sets no direction.
   for( auto const & [ counted, flags ] : steps ) {
      countedIs( counted );
      Vek::String its;
      auto const add = [ & ]( bool flag, char const * name ) { its += flag ? name : ""; };
      add( hwEnabled->subintfL3CountersEnabled(), "L3 " );
      add( hwEnabled->subintfL3CountersRateEnabled(), "rate " );
      add( hwEnabled->subintfIngressCountersEnabled(), "in " );
      add( hwEnabled->subintfEgressCountersEnabled(), "out " );
      add( hwEnabled->subintfL2CountersEnabled(), "L2 " );
      add( hwEnabled->subintfL2CountersRateEnabled(), "rate " );
      add( hwEnabled->subintfL2IngressCountersEnabled(), "in " );
      add( hwEnabled->subintfL2EgressCountersEnabled(), "out " );
      EXPECT_EQ( its, flags );
   }
}

} // namespace
