/*
 * Feeds packet counts into the VLAN counter machine and compares them with what a separate reader
 * finds in the shared tables. A test chooses the counted features, feeds counts, asks for clears
 * and polls, in an order that often is the very thing tested. The machine can be replaced at any
 * point, while the tables, the status and the enabled flags stay, just as a new agent would find
 * them.
 */
#include "flex/VlanCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "tests/flex/Published.h"
#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"

#include <random>

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Bridging::VlanId;
using Plinx::Bridging::VlanCounter;
using Plinx::Bridging::VlanStats;
using Vek::make;

// What another program shows of a VLAN: its counts since the last clear.
struct Shown : Published<VlanId, VlanCounter, VlanStats> {
   Shown() : Published( Catalogue::vlans.totals.file(), Catalogue::vlans.snapshots.file() ) {}
};

struct VlanCounterFeature : testing::Test {
   // The entity manager and the VLANs have to be in place before the machine starts.
   VlanCounterFeature() {
      Vek::System::timeIs( 1 );
      common->entityManagerIs( entities );
      for( U32 const vlanId : { 1, 100, 4094 } )
         config->vlanIs( vlanId );
      start();
   }

   void start() {
      // The old machine goes before its successor is built, so that there are never two at work on
      // the same tables.
      sm = nullptr;
      commonCounts = make<VlanCommonCountersHelper>( make<KnownIntfs>( common, make<UxoL3Intf::Table>() ) );
      sm = make<VlanCounterControlSm>( status, common, hwEnabled, commonCounts );
   }

   void countedIs( std::initializer_list<FeatureId> features ) {
      Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressFlex_, 0 } };
      // A new allocation replaces the former one as a whole: features that are not named are
      // switched off, and an empty list switches off everything.
      auto const allocation = make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
      for( FeatureId const feature : features )
         allocation->featureIdIs( feature );
      status->sourceAllocationInfoIs( allocation );
   }

   static void poll() { Vek::activityManager().runUntil( Vek::System::currentTime() + 5 ); }

   void clear( Vek::String const & name ) {
      // The time may stand still between two clears, so the growing number keeps their requests
      // apart: two clears at time 1 ask for 2 and 3. A clear divides the packets at the moment it
      // is asked for, not at the next poll.
      requests->clearCountersRequestIs( name, Vek::System::currentTime() + ++clears );
   }

   SharedRoot root;
   Vek::Ptr<Keldo::EntityManager> const entities = make<Keldo::EntityManager>();
   Vek::Ptr<Bridging::Config> const config = entities->entityIs<Bridging::Config>( "bridging/config" );
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests =
      entities->entityIs<Bridging::VlanCountersCliReq>( "bridging/vlan/clireq" );
   Vek::Ptr<Bridging::HwEnabled> const hwEnabled = make<Bridging::HwEnabled>();
   Vek::Ptr<FlexCounterCommonSmInfo> const common = make<FlexCounterCommonSmInfo>();
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const status = make<Hardware::Kora::CounterEngineStatus>();
   Vek::Ptr<VlanCommonCountersHelper> commonCounts;
   Vek::Ptr<VlanCounterControlSm> sm;
   Shown shown;
   U32 clears = 0;
};

// Many polls with clears in between, against a plain count.
TEST_F( VlanCounterFeature, losesAndInventsNothing ) {
   countedIs( { VlanIngress_, VlanEgress_ } );
   std::map<VlanId, VlanStats> expected{ { 1, {} }, { 100, {} }, { 4094, {} } };
   // Seeded with its default, so a failing step fails again in the next run.
   std::minstd_rand random;
   for( U32 step = 0; step < 3000; ++step ) {
      for( U32 count = random() % 20; count; --count ) {
         VlanId const vlanId = std::next( expected.begin(), random() % 3 )->first;
         // One in four counts may be far larger than 32 bits can hold, up to about 2^35 packets.
         U64 const packets = random() % 4 ? random() % 100 : U64( random() ) << 4;
         U64 const octets = packets * ( 64 + random() % 9000 );
         VlanStats & stats = expected[ vlanId ];
         bool const egress = random() % 2;
         ( egress ? stats.outUcastPkts : stats.inUcastPkts ) += packets;
         ( egress ? stats.outOctets : stats.inOctets ) += octets;
         // The shift leaves the low 12 bits zero for the VLAN. Whatever stands above them must not
         // matter.
         U32 const otherBits = random() << 12;
         sm->updateCounters(
            egress ? VlanEgress_ : VlanIngress_, random() % 4, random() % 2, otherBits | vlanId, packets, octets );
      }
      sm->updateCounters( VlanIngress_, 0, 0, 0x1000, 1, 64 ); // no VLAN
      sm->updateCounters( VlanEgress_, 0, 0, 0xfff, 1, 64 );
      if( random() % 10 == 0 ) {
         // The packets of this step were fed before the clear, so they go too, although no poll
         // has seen them yet.
         clear( "100" );
         expected[ 100 ] = {};
      }
      if( random() % 50 == 0 ) {
         clear( "all" );
         expected = { { 1, {} }, { 100, {} }, { 4094, {} } };
      }
      poll();
      for( auto const & [ vlanId, stats ] : expected )
         ASSERT_EQ( shown( vlanId ), stats ) << "VLAN " << vlanId << " in step " << step;
   }
}

// The agent dies right after the engines have been taken from VLANs. Sub-interfaces keep the tables.
TEST_F( VlanCounterFeature, leavesNoCountsBesideSubInterfaces ) {
   countedIs( { VlanIngress_, SubIntfL3Egress_ } );
   sm->updateCounters( VlanIngress_, 0, 0, 100, 5, 500 );
   poll();
   start(); // as it is
   EXPECT_EQ( shown( 100 )->inUcastPkts, 5 );
   // Without a machine nobody notices the change of features. The next one has to find the 5 stale
   // packets by itself when it starts.
   sm = nullptr;
   countedIs( { SubIntfL3Egress_ } );
   start();
   // No entry at all is as good as one full of zeros.
   EXPECT_EQ( shown( 100 ).value_or( VlanStats() ), VlanStats() );
}

// At most ten packets of 100 octets between two clears, whenever the other process looks.
TEST_F( VlanCounterFeature, readsExactWhileItIsWritten ) {
   countedIs( { VlanIngress_ } );
   // Publishes VLAN 100 before the reader first asks for it, as value() needs an entry.
   poll();
   ChildProcess reader( [] {
      Shown shown;
      for( ;; ) {
         VlanStats const stats = shown( 100 ).value();
         // Packets and octets have to be of the same moment: 3 packets with 200 octets would be a
         // torn read, and 11 packets a clear seen only in part.
         if( stats.inUcastPkts > 10 || stats.inOctets != 100 * stats.inUcastPkts )
            return false;
         // VLAN 4094 gets its only packet after everything else has been polled. Once it is
         // visible, VLAN 100 must be at its final count, so it is read again here: the last clear
         // follows packet 200'000, which leaves 7.
         if( shown( 4094 )->inUcastPkts ) // the end
            return shown( 100 )->inUcastPkts == 7;
      }
   } );
   for( U32 packet = 1; packet <= 200'007; ++packet ) {
      sm->updateCounters( VlanIngress_, 0, 0, 100, 1, 100 );
      poll();
      if( packet % 10 == 0 )
         clear( "100" );
   }
   sm->updateCounters( VlanIngress_, 0, 0, 4094, 1, 100 );
   poll();
   EXPECT_TRUE( reader.succeeded() );
}

TEST_F( VlanCounterFeature, publishesWhatIsEnabled ) {
   // The steps build on each other and cannot be reordered: SubIntfL3Egress_ alone is expected to
   // end publishing when it remains from a set with VlanEgress_, but to keep it up when it
   // replaces VlanIngress_.
   struct {
      std::initializer_list<FeatureId> counted;
      bool ingress, egress, published;
   } const steps[] = {
      { { SubIntfL3Ingress_ }, false, false, true }, { { SubIntfL3Ingress_, VlanIngress_ }, true, false, true },
      { { VlanIngress_ }, true, false, true }, { { VlanIngress_, VlanEgress_ }, true, true, true },
      { { VlanEgress_ }, false, true, true }, { { VlanEgress_, SubIntfL3Egress_ }, false, true, true },
      { { SubIntfL3Egress_ }, false, false, false }, // nobody counts VLANs any more
      { { SubIntfL3Egress_, VlanIngress_ }, true, false, true }, { { VlanIngress_ }, true, false, true },
      { { SubIntfL3Egress_ }, false, false, true },                                            // in its place
      { { SubIntfL3Ingress_ }, false, false, true }, { { SviIngress_ }, false, false, false }, // another machine's
   };
   for( auto const & step : steps ) {
      // The index of the step; this works only because step is a reference into the array.
      SCOPED_TRACE( &step - steps );
      countedIs( step.counted );
      // The flags have to follow the allocation at once, before any poll.
      EXPECT_EQ( hwEnabled->vlanIngressCountersEnabled(), step.ingress );
      EXPECT_EQ( hwEnabled->vlanEgressCountersEnabled(), step.egress );
      poll();
      EXPECT_EQ( shown( 100 ).has_value(), step.published );
   }
}

TEST_F( VlanCounterFeature, beginsAnewWhenNothingWasEnabled ) {
   countedIs( { VlanIngress_ } );
   sm->updateCounters( VlanIngress_, 0, 0, 100, 1000, 64000 );
   poll();
   clear( "all" );
   // The clear has not been polled when the last feature goes. Neither the 1000 old packets nor a
   // snapshot of them may have a part in the new count of 5.
   countedIs( {} );
   countedIs( { VlanIngress_ } );
   sm->updateCounters( VlanIngress_, 0, 0, 100, 5, 640 );
   poll();
   EXPECT_EQ( shown( 100 ), ( VlanStats{ .inOctets = 640, .inUcastPkts = 5 } ) );
}

// The common table keeps counting for others while VLANs come and go.
TEST_F( VlanCounterFeature, neverShowsClearedPacketsAgain ) {
   countedIs( { VlanIngress_, SubIntfL3Ingress_ } );
   // Each of these comes between a clear and the poll after it. The second round starts with the 5
   // packets of the first, so its clear has to remove 1005.
   std::function<void()> const interruptions[] = {
      [ & ] {
         config->vlanDel( 100 );
         config->vlanIs( 100 );
      },
      [ & ] {
         countedIs( { SubIntfL3Ingress_ } );
         // Counted while VLANs are not, so these must not turn up later: 5 packets are expected,
         // not 55.
         commonCounts->updateCounterEntry( 100, false, 50, 5000 );
         countedIs( { SubIntfL3Ingress_, VlanIngress_ } );
      },
   };
   for( auto const & interrupt : interruptions ) {
      sm->updateCounters( VlanIngress_, 0, 0, 100, 1000, 64000 );
      clear( "all" );
      interrupt();
      sm->updateCounters( VlanIngress_, 0, 0, 100, 5, 640 );
      poll();
      EXPECT_EQ( shown( 100 ), ( VlanStats{ .inOctets = 640, .inUcastPkts = 5 } ) );
   }
}

TEST_F( VlanCounterFeature, takesOverFromAnEarlierAgent ) {
   countedIs( { VlanIngress_, VlanEgress_ } );
   sm->updateCounters( VlanEgress_, 0, 0, 100, 1000, 64000 );
   clear( "all" );
   sm->updateCounters( VlanEgress_, 0, 0, 100, 7, 700 );
   // Nothing has been polled so far, yet the successor must know both the clear and the 7 packets
   // after it.
   start();
   EXPECT_EQ( shown( 100 )->outUcastPkts, 7u ); // polled or not
   sm->updateCounters( VlanEgress_, 0, 0, 100, 2000, 64000 );
   poll();
   EXPECT_EQ( shown( 100 )->outUcastPkts, 2007u );

   sm = nullptr;
   // The flags are still set from the former machine, and the change happens while there is none.
   // The new one has to reset them when it starts.
   countedIs( {} );
   start();
   EXPECT_FALSE( hwEnabled->vlanIngressCountersEnabled() || hwEnabled->vlanEgressCountersEnabled() );
}

} // namespace
