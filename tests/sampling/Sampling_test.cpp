// What another process reads of multicast routes, sampled flows, congestion marks and the sampling accelerator.

#include "agent/SettledStatus.h"
#include "flexcounters/FlexCounters.h"
#include "sampling/EgressEcnCounterControlSm.h"
#include "sampling/Ipv4McastCounterControlSm.h"
#include "sampling/SampledFlowTrackingCounterControlSm.h"
#include "sampling/SflowAccelCounterControlSm.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"
#include "uxo/DebugCounters.h"
#include "vek/Env.h"
#include "vimba/Vimba.h"

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevision;
using Qos::EcnCounterKey;

using Counts = PacketsAndOctets;

using Sampling = FeatureTest;

// The route's key is told for anyFap, so both chips add to the same entry. A route that is cleared
// keeps its entry and shows 0, while one that is taken away loses its counts and its rates
// together.
TEST_F( Sampling, multicastRoutesHaveRates ) {
   entities->entityIs<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" )->loadIntervalIs( { 5 } );
   auto const clears =
      entities->entityIs<Uxo::FlexCounter::Ipv4McastCliClearConfig>( "hardware/counter/ipv4Mcast/clear/config" );
   table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/ipv4Mcast/counterkeyinfo" )
      ->entryIs( { { 0x1234, FapId::anyFap() }, 77 } );
   auto const active = table<CounterKeyTable>( "hardware/kora/ipv4Mcast/activecounterkeys" );
   active->counterKeyIs( { 77 } );
   countedIs( { Ipv4Mcast_ } );
   PublishedCounts<CounterIndex> routes( "counter/ipv4Mcast" );
   Plinx::TableReader<CounterIndex, RateEntry> rates( Mem::root(), "counter/ipv4Mcast/rate/rate" );
   Ipv4McastCounterControlSm sm( status, common );
   // Each of the 60 seconds brings 10 packets and 1000 octets from each of two chips. That makes
   // 60 * 2 * 10 = 1200 packets and 120000 octets in all, and rates near 20 packets and 2000
   // octets a second.
   for( U32 second = 0; second != 60; ++second ) {
      for( U32 const fap : { 0, 1 } )
         sm.updateCounters( Ipv4Mcast_, fap, 0, 0x1234, 10, 1000 );
      // The clock has to move between the updates, or all of them would fall into one moment and
      // have no rate.
      Vek::activityManager().runUntil( Vek::System::currentTime() + 1 );
   }
   EXPECT_EQ( routes( 77 ), ( Counts{ 1200, 120000 } ) );
   ASSERT_TRUE( rates.lookup( 77 ) );
   EXPECT_NEAR( rates.lookup( 77 )->packetRate, 20, 0.1 );
   EXPECT_NEAR( rates.lookup( 77 )->octetRate, 2000, 10 );
   clears->clearCountersRequestIs( 77, true );
   EXPECT_EQ( routes( 77 ), Counts() );
   active->counterKeyDel( 77 );
   // No entry may be left here. An entry with nothing counted would be Counts(), as after the
   // clear above.
   EXPECT_FALSE( routes( 77 ) );
   EXPECT_FALSE( rates.lookup( 77 ) );
   sm.updateCounters( Ipv4Mcast_, 0, 0, 0x1234, 10, 1000 ); // was on its way
   EXPECT_FALSE( routes( 77 ) );
   // The same key comes back as a new route. It shows the 10 packets of the next update alone; had
   // the late one above been kept, there would be 20.
   active->counterKeyIs( { 77 } );
   sm.updateCounters( Ipv4Mcast_, 0, 0, 0x1234, 10, 1000 );
   EXPECT_EQ( routes( 77 ), ( Counts{ 10, 1000 } ) );
}

// An agent dies after any write while a route goes. The next one finds all that is left of it.
TEST_F( Sampling, multicastRoutesTakeTheirRatesAlong ) {
   struct Death {};
   entities->entityIs<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" );
   auto const keys = table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/ipv4Mcast/counterkeyinfo" );
   auto const active = table<CounterKeyTable>( "hardware/kora/ipv4Mcast/activecounterkeys" );
   countedIs( { Ipv4Mcast_ } );
   PublishedCounts<CounterIndex> routes( "counter/ipv4Mcast" );
   Plinx::TableReader<CounterIndex, RateEntry> rates( Mem::root(), "counter/ipv4Mcast/rate/rate" );
   bool dies = true;
   // Each round lets the agent die one write later than the round before. The first round in which
   // the removal gets through without dying leaves dies at false and ends the loop, after its own
   // checks, so every write of the removal has had its turn.
   for( U32 writes = 1; dies; ++writes ) {
      keys->entryIs( { { 0x1234, FapId::anyFap() }, 77 } );
      active->counterKeyIs( { 77 } );
      auto sm = std::make_unique<Ipv4McastCounterControlSm>( status, common );
      sm->updateCounters( Ipv4Mcast_, 0, 0, 0x1234, 10, 1000 );
      Vek::activityManager().runUntil( Vek::System::currentTime() + 6 );
      // A rate has to be there before the route goes, or its absence at the end of the round would
      // prove nothing.
      ASSERT_TRUE( rates.lookup( 77 ) );
      // Counts down to the write that kills. With writes at 3, the first two writes pass and the
      // third throws.
      U32 left = writes;
      Vek::afterWrite = [ & ] {
         if( --left == 0 )
            throw Death();
      };
      dies = false;
      try {
         active->counterKeyDel( 77 );
      } catch( Death const & ) {
         dies = true;
      }
      // The hook refers to left, which ends with this round, and it must not count the writes of
      // the clean-up and of the next agent.
      Vek::afterWrite = nullptr;
      keys->entryDel( { 0x1234, FapId::anyFap() } );
      active->counterKeyDel( 77 ); // that agent has written it
      sm = std::make_unique<Ipv4McastCounterControlSm>( status, common );
      Vek::activityManager().runUntil( Vek::System::currentTime() + 61 ); // nobody has told it anew by then
      EXPECT_FALSE( routes( 77 ) ) << writes;
      EXPECT_FALSE( rates.lookup( 77 ) ) << writes;
   }
}

// The list of active routes gets damaged while no agent runs. The next agent must not take the
// route for gone because of that.
TEST_F( Sampling, damageHidesNoRoute ) {
   entities->entityIs<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" );
   table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/ipv4Mcast/counterkeyinfo" )
      ->entryIs( { { 0x1234, FapId::anyFap() }, 77 } );
   char const * const activePath = "hardware/kora/ipv4Mcast/activecounterkeys";
   table<CounterKeyTable>( activePath )->counterKeyIs( { 77 } );
   countedIs( { Ipv4Mcast_ } );
   // This agent is only a temporary. It publishes 10 packets for the route and is let go before
   // the file is touched.
   Vek::make<Ipv4McastCounterControlSm>( status, common )->updateCounters( Ipv4Mcast_, 0, 0, 0x1234, 10, 1000 );

   Vek::String const file = Plinx::tablePath( Mem::root(), Vek::String( activePath ) + "/counterKey" );
   Plinx::Mapping const mapping = Mem::mapFile( file, 0 );
   // Writes through the mapping into the table's own header, behind the back of whoever wrote the
   // table. The next agent reads the file as it is left here.
   Plinx::Table<CounterIndex, ActiveCounterKey>( mapping, file )->capacity = 17;
   Ipv4McastCounterControlSm const next( status, common );
   EXPECT_EQ( PublishedCounts<CounterIndex>( "counter/ipv4Mcast" )( 77 ), ( Counts{ 10, 1000 } ) );
}

TEST_F( Sampling, flowsTellWhereAndWhenTheyWereSeen ) {
   FlowTracking::IpFlowKey const flow{ Nelto::IpGenAddr::parse( "10.0.0.1" ), Nelto::IpGenAddr::parse( "10.0.0.2" ),
      1, 2, 17 };
   // A counter is found by its address and its chip together: address 5 on chip 1 belongs to this
   // flow, and the same address on chip 0 doesn't.
   table<Hardware::Kora::SampFlowTrackCounterHwKeyMapTable>(
      "hardware/kora/counter/sampledFlowTracking/counterkeymap" )
      ->entryIs( { { 5, 1 }, { flow, "Ethernet1" } } );
   auto const flows = table<FlowTracking::HoFlowStatus>( "flowtracking/sampled/hwOffload/status" );
   flows->hoFlowIs( { flow } );
   countedIs( { SampledFlowTracking_ } );
   using Table = Plinx::TableReader<FlowTracking::IpFlowKey, CounterEntry<FlowTracking::IpFlowKey, FlowCounts>>;
   Table shown( Mem::root(), "counter/sampledFlowTracking/current" );
   SampledFlowTrackingCounterControlSm sm( status, common );
   sm.updateCounters( SampledFlowTracking_, 1, 0, 5, 10, 1000 );
   sm.updateCounters( SampledFlowTracking_, 1, 1, 5, 10, 1000 );
   sm.updateCounters( SampledFlowTracking_, 0, 0, 5, 10, 1000 ); // another chip's
   ASSERT_TRUE( shown.lookup( flow ) );
   // Two updates of chip 1 make 10 + 10 = 20 packets and 2000 octets. The time is compared
   // exactly, so the clock must stand still between the updates and this line.
   EXPECT_EQ( shown.lookup( flow )->counts, ( FlowCounts{ 20, 2000, "Ethernet1", Vek::System::currentTimeUtc() } ) );
   flows->hoFlowDel( flow );
   EXPECT_FALSE( shown.lookup( flow ) );
   sm.updateCounters( SampledFlowTracking_, 1, 0, 5, 10, 1000 ); // was on its way
   EXPECT_FALSE( shown.lookup( flow ) );
}

// Their lists are damaged, and then one key after the other is told as changed.
TEST_F( Sampling, damageTakesNoRouteOrFlowThatIsTold ) {
   FlowTracking::IpFlowKey const flow{ Nelto::IpGenAddr::parse( "10.0.0.1" ), Nelto::IpGenAddr::parse( "10.0.0.2" ),
      1, 2, 17 };
   entities->entityIs<Routing::Multicast::Fib::VrfConfig>( "routing/multicast/vrf/config" );
   table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/ipv4Mcast/counterkeyinfo" )
      ->entryIs( { { 5, FapId::anyFap() }, 77 } );
   table<Hardware::Kora::SampFlowTrackCounterHwKeyMapTable>(
      "hardware/kora/counter/sampledFlowTracking/counterkeymap" )
      ->entryIs( { { 5, 1 }, { flow, "Ethernet1" } } );
   Vek::String const routesPath = "hardware/kora/ipv4Mcast/activecounterkeys/counterKey";
   Vek::String const flowsPath = "flowtracking/sampled/hwOffload/status/hoFlow";
   // Both lists are written by maps of the test's own instead of through table(), so that their
   // files can be damaged while their writers live on.
   Plinx::Map<CounterIndex, ActiveCounterKey> routes; // of other processes
   Plinx::Map<FlowTracking::IpFlowKey, FlowTracking::HoFlow> flows;
   routes.writerIs( routesPath, 1 );
   flows.writerIs( flowsPath, 1 );
   routes.is( { 77 } );
   flows.is( { flow } );
   countedIs( { Ipv4Mcast_, SampledFlowTracking_ } );
   Ipv4McastCounterControlSm mcast( status, common );
   SampledFlowTrackingCounterControlSm sampled( status, common );
   mcast.updateCounters( Ipv4Mcast_, 1, 0, 5, 10, 1000 );
   sampled.updateCounters( SampledFlowTracking_, 1, 0, 5, 10, 1000 );

   // Both keys are told again before the damage is done. The agents come to read of it only when
   // the activities run below, and by then the lists are damaged.
   routes.is( { 77 } );
   flows.is( { flow } );
   // The map itself isn't used. It is passed so that K and R are deduced from it and the table is
   // laid over the file with the types it was written with.
   auto const damage = []<class K, class R>( Plinx::Map<K, R> const &, Vek::String const & path, K const & key ) {
      Vek::String const file = Plinx::tablePath( Mem::root(), path );
      Plinx::Mapping const mapping = Mem::mapFile( file, 0 );
      Plinx::Table<K, R>( mapping, file ).head( key ) = 1000;
   };
   // The key is spelled out as a CounterIndex, since K is deduced from the map and from the key,
   // and a plain 77 would make it an int.
   damage( routes, routesPath, CounterIndex( 77 ) );
   damage( flows, flowsPath, flow );
   // Gives both agents time to notice the change. Without it the checks would see the tables as
   // they were before the damage.
   Vek::activityManager().runUntil( Vek::System::currentTime() + 0.1 );
   EXPECT_TRUE( PublishedCounts<CounterIndex>( "counter/ipv4Mcast" )( 77 ) );
   using Table = Plinx::TableReader<FlowTracking::IpFlowKey, CounterEntry<FlowTracking::IpFlowKey, FlowCounts>>;
   EXPECT_TRUE( Table( Mem::root(), "counter/sampledFlowTracking/current" ).lookup( flow ) );
}

// How an address splits into port and class depends on the generation of the chip. 0x305 is 3 *
// 0x100 + 5 on Jericho2, port 5 and class 3, but 0x60 * 8 + 5 on Jericho2c and Qumran2a, port 0x60
// and class 5.
TEST( EgressEcnCounterAddr, holdsPortAndClass ) {
   using namespace Hardware::Kora;
   struct {
      FapRevMajor major;
      U32 offset, port, tc;
   } const cases[] = { { majorJericho_, 0x1a8, 6, 5 }, { majorJericho2_, 0x305, 5, 3 },
      { majorJericho2c_, 0x305, 0x60, 5 }, { majorQumran2a_, 0x305, 0x60, 5 } };
   for( auto const & c : cases ) {
      FapRevEcnCounterData const data( c.major );
      // On Jericho the offset counts from the base of the range for ecn_ entries, so the base is
      // added. The other generations here take the offset as the whole address.
      U32 const address = c.offset
         + ( c.major == majorJericho_ ? CrpsCounters::egressEntryRangeBase( CrpsCounters::ecn_, c.major ) : 0 );
      EXPECT_TRUE( data.contains( address ) );
      EXPECT_EQ( data.fapPortId( address ), c.port ) << c.major;
      EXPECT_EQ( data.tc( address ), c.tc ) << c.major;
      EXPECT_FALSE( data.contains( 0xffffffff ) );
   }
   // For these generations not even address 0 is taken for a counter of this kind.
   for( FapRevMajor const major : { majorArad_, majorAradPlus_, majorQumranAx_ } )
      EXPECT_FALSE( FapRevEcnCounterData( major ).contains( 0 ) ) << major;
}

// One card with one chip, one port and one queue that is asked for. Address 0x305 of chip 1 is
// port 0x60 and class 5; the port map turns the port into Ethernet3/1 and the class mapping turns
// the class into queue 5. The tests then change one link of this chain at a time. All of it is
// told before make(), so an agent finds it when it starts.
struct Ecn : FeatureTest {
   Ecn() {
      chipIs( 1, FapRevision::fapRevJericho2cA1() );
      koraStatus->portMapToIntfIdIs( { 1, 0x60 }, "Ethernet3/1" );
      koraStatus->portMapValidIs( true );
      koraStatus->portMapVersionNumberIs( 1 );
      Hardware::Kora::SlotInfo slot;
      slot.slotId = "3";
      slot.slotType = Hardware::Kora::linecardSlot;
      slot.slotState = Hardware::Kora::slotStateInitialized_;
      // Tells one card in this slot from the next. Tests raise it to 2 to put another card in
      // place, and tell the slot again with the same value when the card is still the same.
      slot.cardGenIdTime = 1;
      slot.fapType = Hardware::Kora::fapRevToFapType( FapRevision::fapRevJericho2cA1() );
      slot.numChips = 1;
      koraStatus->slotInfoIs( "Linecard3", slot );
      // Counts are published by transmit queue and not by class, so a class needs this mapping to
      // get to its key.
      mapping->tcToTxQueueIs( 5, 5 );
      intf->intfIdIs( "Ethernet3/1" );
      intf->counterEnabledIs( 5, true );
      slice->ecnIntfCounterHwStatusIs( "Ethernet3/1", intf );
      slices->entityIs( "KoraFapNi-Linecard3", slice );
      countedIs( { EgressEcn_ } );
   }

   // Starts an agent on whatever the fixture holds at the moment. What it publishes outlives it,
   // so letting one go and making another plays a restart.
   Vek::Ptr<EgressEcnCounterControlSm> make() const {
      return Vek::make<EgressEcnCounterControlSm>( status, common, handled, mapping, slices );
   }

   // Puts a SettledStatus between koraStatus and the agent. Tests go on writing to koraStatus, but
   // the agent sees what the door makes of it, which matters while the port map isn't valid.
   Vek::Ptr<EgressEcnCounterControlSm> makeBehindTheDoor() {
      tmMapping->tmMapValidIs( true );
      common->koraStatusIs( door.emplace( koraStatus, tmMapping, Vek::make<SettledStatus::Chips>() ).status );
      return make();
   }

   Vek::Ptr<KoraTm::TmMapping> const tmMapping = Vek::make<KoraTm::TmMapping>();
   // A member, so that it outlives the agents, which are local to the tests and hold on to its
   // status.
   std::optional<SettledStatus> door;
   Vek::Ptr<VoqCounters::Status> const handled = Vek::make<VoqCounters::Status>();
   Vek::Ptr<TrafficClassMapping> const mapping = Vek::make<TrafficClassMapping>();
   Vek::Ptr<Qos::EcnIntfCounterStatus> const intf = Vek::make<Qos::EcnIntfCounterStatus>();
   Vek::Ptr<Qos::SliceHwStatus> const slice = Vek::make<Qos::SliceHwStatus>();
   Vek::Ptr<Vek::Dir> const slices = Vek::make<Vek::Dir>( "slices" );
   Published<EcnCounterKey, CounterEntry<EcnCounterKey, U64>, U64> shown{ "counter/ecn/current",
      "counter/ecn/snapshot" };
};

// Follows one queue through its life: counted, cleared, left to the next agent, taken back, asked
// for again, moved to another card and gone with its slice. An entry that shows 0 is there with
// nothing counted, while EXPECT_FALSE means that there is no entry.
TEST_F( Ecn, countsTheQueuesThatQosAsksFor ) {
   auto sm = make();
   EcnCounterKey const key{ "Ethernet3/1", 5 };
   EXPECT_EQ( shown( key ), 0 );
   auto const count = [ & ]( U32 address ) { sm->updateCounters( EgressEcn_, 1, 0, address, 10, 1000 ); };
   count( 0x305 );
   count( 0x304 ); // a queue that isn't asked for
   count( 0x2ff ); // no such port
   count( 0xffffffff );
   EXPECT_EQ( shown( key ), 10 );
   // The three stray addresses must not bring entries of their own either.
   EXPECT_EQ( shown.size(), 1 );
   clear( "Ethernet3/1" );
   EXPECT_EQ( shown( key ), 0 );
   count( 0x305 );

   // The old agent has to go first. In a plain assignment the new one would be made while the old
   // one still lives, and two would write the same tables.
   sm = nullptr;
   sm = make();
   EXPECT_EQ( shown( key ), 10 ); // as the last agent left it
   intf->counterEnabledIs( 5, false );
   EXPECT_FALSE( shown( key ) );
   intf->counterEnabledIs( 5, true );
   intf->counterEnabledDelAll();
   EXPECT_FALSE( shown( key ) );
   intf->counterEnabledIs( 5, true );
   count( 0x305 );
   // The queue begins at 0 when it is asked for again. Had its former counts come back, more than
   // these 10 would show.
   EXPECT_EQ( shown( key ), 10 );

   auto slot = koraStatus->slotInfo( "Linecard3" ); // another card, with nothing counted yet
   slot.cardGenIdTime = 2;
   koraStatus->slotInfoIs( "Linecard3", slot );
   koraStatus->portMapVersionNumberInc( 1 );
   EXPECT_EQ( shown( key ), 0 );
   slices->entityDel( "KoraFapNi-Linecard3" );
   EXPECT_FALSE( shown( key ) );
}

// Five updates come to the same address, and each goes to whoever owns it then: two to
// Ethernet3/1, one to queue 5 of Ethernet3/2, one to its queue 6 after the class has moved, and
// the last to nobody.
TEST_F( Ecn, countsForWhoeverHasThePortAndItsClassAtTheMoment ) {
   // Both interfaces share one status, so queues 5 and 6 are asked for on either of them.
   slice->ecnIntfCounterHwStatusIs( "Ethernet3/2", intf );
   intf->counterEnabledIs( 6, true );
   auto const sm = makeBehindTheDoor();
   auto const count = [ & ] { sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 ); };
   count();
   koraStatus->portMapValidIs( false );
   koraStatus->portMapToIntfIdDel( { 1, 0x60 } );
   // The port has already left the map, but the map isn't valid, so Ethernet3/1 still gets this
   // one: 10 + 10 = 20.
   count(); // while others are at work on the map
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 20 );
   auto const mapIsValid = [ this ] {
      koraStatus->portMapValidIs( true );
      koraStatus->portMapVersionNumberInc( 1 );
   };
   koraStatus->portMapToIntfIdIs( { 1, 0x60 }, "Ethernet3/2" );
   mapIsValid();
   count();
   mapping->tcToTxQueueIs( 5, 6 );
   count();
   koraStatus->portMapToIntfIdDel( { 1, 0x60 } );
   mapIsValid();
   // The map is valid again and has no port 0x60, so this update must not show up in the sums
   // below.
   count();
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 20 );
   EXPECT_EQ( shown( { "Ethernet3/2", 5 } ), 10 );
   EXPECT_EQ( shown( { "Ethernet3/2", 6 } ), 10 );
}

// Others may be at work on the map for long. What it says already holds, also for an agent that starts.
TEST_F( Ecn, countsForPortsThatComeWhileOthersAreAtWorkOnTheMap ) {
   auto sm = make();
   slice->ecnIntfCounterHwStatusIs( "Ethernet3/2", intf );
   koraStatus->portMapValidIs( false );
   koraStatus->portMapToIntfIdIs( { 1, 0x61 }, "Ethernet3/2" );
   // Eight further on is the same class of the next port: 0x30d = 0x61 * 8 + 5, which the map
   // gives to Ethernet3/2.
   auto const count = [ & ] { sm->updateCounters( EgressEcn_, 1, 0, 0x305 + 8, 10, 1000 ); };
   count();
   EXPECT_EQ( shown( { "Ethernet3/2", 5 } ), 10 );
   sm = nullptr;
   // This agent starts while the map is still not valid, and has to go on from the 10 of the one
   // before.
   sm = make();
   count();
   EXPECT_EQ( shown( { "Ethernet3/2", 5 } ), 20 );
}

// What the former card has counted goes, and what the new one has by the time when the map is valid stays.
TEST_F( Ecn, beginAnewWithACardThatComesWhileOthersAreAtWorkOnTheMap ) {
   auto const sm = makeBehindTheDoor();
   auto const count = [ & ] { sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 ); };
   count();
   koraStatus->portMapValidIs( false );
   auto slot = koraStatus->slotInfo( "Linecard3" );
   slot.cardGenIdTime = 2;
   koraStatus->slotInfoIs( "Linecard3", slot );
   // The new card counts from 0 as soon as its slot is told, without waiting for the map.
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 0 );
   count();
   koraStatus->portMapValidIs( true );
   koraStatus->portMapVersionNumberInc( 1 );
   // There is one new beginning and not two. A second one when the map becomes valid would show 0
   // here, and none at all would show 20.
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 10 );
}

// The QoS agent has started anew, and tells by another entity what it wants: one queue as before, and one no more.
TEST_F( Ecn, followsASliceThatIsReplaced ) {
   intf->counterEnabledIs( 6, true );
   mapping->tcToTxQueueIs( 6, 6 );
   auto const sm = make();
   auto const count = [ & ] {
      for( U32 const address : { 0x305, 0x306 } )
         sm->updateCounters( EgressEcn_, 1, 0, address, 10, 1000 );
   };
   count();
   // The new status is filled before it gets into slices, so the agent sees the whole change at
   // once. Queue 6 is told as false, which takes it away; a queue that is merely missing would
   // stay for now.
   auto const wanted = Vek::make<Qos::EcnIntfCounterStatus>();
   wanted->intfIdIs( "Ethernet3/1" );
   wanted->counterEnabledIs( 5, true );
   wanted->counterEnabledIs( 6, false );
   auto const another = Vek::make<Qos::SliceHwStatus>();
   another->ecnIntfCounterHwStatusIs( "Ethernet3/1", wanted );
   slices->entityIs( "KoraFapNi-Linecard3", another );
   count();
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 20 );
   EXPECT_FALSE( shown( { "Ethernet3/1", 6 } ) );
   intf->counterEnabledIs( 6, false ); // nobody listens there any more
   wanted->counterEnabledIs( 6, true );
   // The queue comes back with a new entry at 0, and not with the 10 from before it was taken
   // back.
   EXPECT_EQ( shown( { "Ethernet3/1", 6 } ), 0 );
}

// The QoS agent begins anew, alone or together with this one, and tells a card's interfaces and their queues one by one.
TEST_F( Ecn, goOnWhenTheyAreToldAnew ) {
   mapping->tcToTxQueueIs( 6, 6 );
   intf->counterEnabledIs( 6, true );
   // Four rounds: either the status of one interface or the slice of the whole card is told anew,
   // and the agent either lives on or restarts with it. Counting must not pause in any of them.
   for( bool const wholeCard : { false, true } )
      for( bool const together : { false, true } ) {
         SCOPED_TRACE( Vek::format( "%s%s", wholeCard ? "card " : "", together ? "together" : "" ) );
         auto sm = make();
         // The tables last from round to round, so each one clears them to come to the same 40.
         clear( "all" );
         auto const count = [ & ] {
            for( U32 const address : { 0x305, 0x306 } )
               sm->updateCounters( EgressEcn_, 1, 0, address, 10, 1000 );
         };
         count();
         if( together )
            sm = nullptr;
         auto const card = wholeCard ? Vek::make<Qos::SliceHwStatus>() : slice;
         slices->entityIs( "KoraFapNi-Linecard3", card );
         auto const anew = Vek::make<Qos::EcnIntfCounterStatus>();
         anew->intfIdIs( "Ethernet3/1" );
         // Here the interface is there with no queues yet, while a whole card begins without even
         // the interface.
         if( !wholeCard )
            card->ecnIntfCounterHwStatusIs( "Ethernet3/1", anew );
         if( together )
            sm = make();
         // Nothing told at this moment asks for the queues, but nothing has said that they aren't
         // wanted either, so they go on counting.
         count();
         card->ecnIntfCounterHwStatusIs( "Ethernet3/1", anew );
         for( U32 const queue : { 5, 6 } ) {
            anew->counterEnabledIs( queue, true );
            count();
         }
         // Both queues are counted four times in each round: before the change, while nothing is
         // told, after queue 5 and after queue 6. A gap in between would leave 30 or less.
         for( U32 const queue : { 5, 6 } )
            EXPECT_EQ( shown( { "Ethernet3/1", queue } ), 40 );
         slices->entityIs( "KoraFapNi-Linecard3", slice );
      }
}

// The QoS agent begins anew with one queue less, and then takes all back at once.
TEST_F( Ecn, goWhenAllAreTakenBack ) {
   intf->counterEnabledIs( 6, true );
   auto const sm = make();
   auto const anew = Vek::make<Qos::EcnIntfCounterStatus>();
   anew->counterEnabledIs( 5, true );
   // Queue 6 isn't told as false here, only left out, so it has to wait until more is known.
   slice->ecnIntfCounterHwStatusIs( "Ethernet3/1", anew );
   EXPECT_TRUE( shown( { "Ethernet3/1", 6 } ) ) << "it may still be told";
   // Taking back all of them also settles queue 6, which this status never had.
   anew->counterEnabledDelAll();
   EXPECT_EQ( shown.size(), 0 );
}

// Nobody tells that a queue isn't wanted any more when its port has gone meanwhile.
TEST_F( Ecn, goWithTheirPort ) {
   auto const ports = Vek::make<Interface::EthIntfStatusDir>();
   common->ethIntfStatusDirIs( ports );
   // The port goes under the eyes of a running agent in one round, and between two agents in the
   // other. The one that starts later has to find out by itself that the port isn't there.
   for( bool const withoutAgent : { false, true } ) {
      ports->intfStatusIs( "Ethernet3/1", Vek::make<Interface::IntfStatus>() );
      slices->entityIs( "KoraFapNi-Linecard3", slice );
      auto sm = make();
      EXPECT_TRUE( shown( { "Ethernet3/1", 5 } ) );
      // The new slice asks for nothing, which by itself could still mean that it is being filled.
      // The port that goes next decides it.
      slices->entityIs( "KoraFapNi-Linecard3", Vek::make<Qos::SliceHwStatus>() );
      if( withoutAgent )
         sm = nullptr;
      ports->intfStatusDel( "Ethernet3/1" );
      if( withoutAgent )
         sm = make();
      EXPECT_FALSE( shown( { "Ethernet3/1", 5 } ) );
   }
}

// Its status is told anew, or later than its queues.
TEST_F( Ecn, stayWhileTheStatusOfTheirPortIsMissing ) {
   auto const ports = Vek::make<Interface::EthIntfStatusDir>();
   common->ethIntfStatusDirIs( ports );
   auto sm = make();
   auto const count = [ & ] { sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 ); };
   ports->intfStatusIs( "Ethernet3/1", Vek::make<Interface::IntfStatus>() );
   count();
   // The slice still asks for the queue, so a missing port status alone takes nothing away.
   ports->intfStatusDel( "Ethernet3/1" );
   count();
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 20 );
   sm = nullptr;
   sm = make();
   ports->intfStatusIs( "Ethernet3/1", Vek::make<Interface::IntfStatus>() );
   count();
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 30 );
   ports->intfStatusDel( "Ethernet3/1" );
   // Now both are missing, the port and the wish for its queue, and only that ends the entry. In
   // the test before, they went in the other order.
   slice->ecnIntfCounterHwStatusDel( "Ethernet3/1" );
   EXPECT_FALSE( shown( { "Ethernet3/1", 5 } ) );
}

// Where all queues are counted, only their card takes them along. In a process of its own: the toggle is read once.
TEST_F( Ecn, stayWithTheirCardWithoutTheToggle ) {
   // Runs in a process of its own, where the toggle is set before an agent is made. The parent
   // doesn't see which checks fail in there, so the result is handed over as the exit code.
   auto const live = [ & ] {
      toggleIs( "EcnCountersPlinx", false );
      auto const ports = Vek::make<Interface::EthIntfStatusDir>();
      common->ethIntfStatusDirIs( ports );
      ports->intfStatusIs( "Ethernet3/1", Vek::make<Interface::IntfStatus>() );
      auto sm = make();
      sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 );
      ports->intfStatusDel( "Ethernet3/1" );
      sm = nullptr;
      sm = make();
      EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 10 );
      auto slot = koraStatus->slotInfo( "Linecard3" );
      slot.cardGenIdTime = 2;
      koraStatus->slotInfoIs( "Linecard3", slot );
      // No entry is left at all, while countsTheQueuesThatQosAsksFor still finds one at 0 after
      // the same change of card.
      EXPECT_EQ( shown.size(), 0 );
      // std::exit doesn't unwind the stack, so the fixture isn't destroyed in this process and the
      // files have to be removed by hand.
      std::filesystem::remove_all( Mem::root() );
      std::exit( HasFailure() );
   };
   // In this style the binary is run again for the child instead of only being forked, so nothing
   // that the parent has read of the toggle is carried over.
   GTEST_FLAG_SET( death_test_style, "threadsafe" );
   EXPECT_EXIT( live(), testing::ExitedWithCode( 0 ), "" );
}

// Its card is at work only after all others have been told.
TEST_F( Ecn, countsOnACardThatIsReadyLast ) {
   auto slot = koraStatus->slotInfo( "Linecard3" );
   slot.slotState = Hardware::Kora::slotStateAbsent_;
   koraStatus->slotInfoIs( "Linecard3", slot );
   auto const sm = make();
   // A queue on a card that is absent has no entry, not even one at 0.
   EXPECT_FALSE( shown( { "Ethernet3/1", 5 } ) );
   slot.slotState = Hardware::Kora::slotStateInitialized_;
   koraStatus->slotInfoIs( "Linecard3", slot );
   sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 );
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 10 );
}

// While somebody tells the slot anew, so does the QoS agent what it wants there.
TEST_F( Ecn, outliveASlotThatIsToldAnew ) {
   auto const sm = makeBehindTheDoor();
   auto const count = [ & ] { sm->updateCounters( EgressEcn_, 1, 0, 0x305, 10, 1000 ); };
   count();
   // The slot is kept and told again unchanged below. Its cardGenIdTime is the same, so it is the
   // same card and nothing may begin anew: 10 + 10 + 10 = 30.
   auto const slot = koraStatus->slotInfoDel( "Linecard3" );
   auto const another = Vek::make<Qos::SliceHwStatus>();
   another->ecnIntfCounterHwStatusIs( "Ethernet3/1", intf );
   slices->entityIs( "KoraFapNi-Linecard3", another );
   count();
   koraStatus->slotInfoIs( "Linecard3", slot );
   count();
   EXPECT_EQ( shown( { "Ethernet3/1", 5 } ), 30 );
   another->ecnIntfCounterHwStatusDel( "Ethernet3/1" );
   EXPECT_FALSE( shown( { "Ethernet3/1", 5 } ) );
}

// One chip whose counter 7 belongs to Ethernet3/1. Unlike in the tests above, updateCounters gets
// a running total here and not a rise, so the agent has to remember the last total of each counter
// and add only the difference. Most of the tests ask when that last total still holds and when
// counting begins at 0.
struct Accelerator : FeatureTest {
   Accelerator() {
      chipIs( 1, FapRevision::fapRevJericho2B0() );
      koraStatus->fapNameIs( 1, "Fap3/0" );
      beginAnew( 1 );
      // An interface leads to its chip in two steps: Ethernet3/1 is system port 40, and that is
      // port 3 on chip 1.
      koraStatus->systemPhyPortIdIs( "Ethernet3/1", 40 );
      koraStatus->portMapIs( 40, { 1, 3 } );
      koraStatus->portMapValidIs( true );
      config->sampleMultiplierIs( 1000 );
      mapping->counterIdxIs( "Ethernet3/1", 7 );
      countedIs( { SflowAccel_ } );
   }

   void beginAnew( U64 genId ) const { // the chip, or another one in its place
      chips->fapInfoIs( { "Fap3/0", 1, FapRevision::fapRevJericho2B0(), 2, genId } );
   }

   // Without an entry it gives zeros, so a missing entry and one with nothing counted look alike
   // here. Index 0 rises with the samples and index 1 with the eventor counters.
   std::array<U64, 9> shown() const {
      using Table = Plinx::TableReader<Hardware::SflowAccel::AccelId, Hardware::SflowAccel::FpgaCounter>;
      auto const its = Table( Mem::root(), "hardware/sflowAccel/counters/fpgaCounter" )
                          .lookup( Hardware::SflowAccel::AccelId::totalAccelId() );
      return its ? its->counter : std::array<U64, 9>();
   }

   Vek::Ptr<Hardware::Kora::CoprocessorAssociatedInfo> const chips =
      Vek::make<Hardware::Kora::CoprocessorAssociatedInfo>();
   Vek::Ptr<Hardware::SflowAccel::Config> const config =
      entities->entityIs<Hardware::SflowAccel::Config>( "hardware/sflowAccel/config" );
   Vek::Ptr<Sflow::CounterConfig> const clears = entities->entityIs<Sflow::CounterConfig>( "sflow/counterConfig" );
   Vek::Ptr<Hardware::Kora::SflowAccelPPMapping> const mapping =
      entities->entityIs<Hardware::Kora::SflowAccelPPMapping>( "hardware/kora/sflowAccel/sflowPPMapping" );
   Vek::Ptr<IreEventorCounterTable> const eventors = Vek::make<IreEventorCounterTable>();
};

TEST_F( Accelerator, countsWhatRunningTotalsRiseBy ) {
   eventors->ireEventorCounterIs( { { 1 }, 100 } );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   auto const count = [ & ]( U32 address, U64 total ) { sm.updateCounters( SflowAccel_, 1, 0, address, total, 0 ); };
   // The total at which a counter begins again at 0.
   U64 const wrap = 1ull
      << Hardware::Kora::CrpsCounters::crpsCountersFactory( Hardware::Kora::majorJericho2_ )->narrowEntryBitLength();
   // Leaves the counter 6 short of its end. After the clear it reads 4, so it has risen by 6 + 4 =
   // 10.
   count( 7, wrap - 6 );
   clears->clearGenerationIs( 1 );
   count( 7, 4 );
   count( 8, 50 ); // nobody's
   eventors->ireEventorCounterIs( { { 1 }, 125 } );
   eventors->ireEventorCounterDel( { 1 } ); // nobody can ask the chip for a while
   eventors->ireEventorCounterIs( { { 1 }, 0 } );
   eventors->ireEventorCounterIs( { { 1 }, 130 } );
   // The eventor counter rises from 100 to 125 and then to 130, which makes 25 + 5 = 30; the 0 in
   // between is no new beginning. The last value is the 10 samples times the multiplier of 1000.
   EXPECT_EQ( shown(), ( std::array<U64, 9>{ 10, 30, 10, 10, 0, 10, 0, 30, 10000 } ) );

   // Another interface takes the counter over, and then the first one goes.
   koraStatus->systemPhyPortIdIs( "Ethernet3/2", 41 );
   koraStatus->portMapIs( 41, { 1, 4 } );
   mapping->counterIdxIs( "Ethernet3/2", 7 );
   mapping->counterIdxDel( "Ethernet3/1" );
   // The last total of counter 7 stays when its owner changes: from 4 to 5 is 1 more, not 5.
   count( 7, 5 );
   EXPECT_EQ( shown()[ 0 ], 11 );
   mapping->counterIdxIs( "Ethernet3/2", 9 );
   count( 7, 6 ); // was on its way
   // The late total of counter 7 still adds 1, and counter 9 begins at 0 and adds 1: 11 + 1 + 1 =
   // 13.
   count( 9, 1 );
   EXPECT_EQ( shown()[ 0 ], 13 );

   // A port and its port-channel have the same one for a while.
   mapping->counterIdxIs( "Ethernet3/1", 9 );
   mapping->counterIdxDel( "Ethernet3/1" );
   count( 9, 2 );
   // Taking the counter from Ethernet3/1 must not take it from Ethernet3/2, so from 1 to 2 adds 1
   // more.
   EXPECT_EQ( shown()[ 0 ], 14 );
}

// A chip's total lasts as long as its card, whoever looks at it, and whenever somebody can ask the chip at last.
TEST_F( Accelerator, countsEachDatagramOnce ) {
   auto const cards = entities->entityIs<Uxo::Counters::Status>( "hardware/kora/counter/debug/status" );
   struct {
      F64 card;
      // Each case has an agent of its own. On the same card, 130 after 100 adds 30. Card 2 adds
      // its whole 20, and card 3 its whole 500, though 500 is more than the 20 before and could
      // pass for a rise of 480.
      U64 total, shown;
   } const cases[] = { { 1, 100, 100 }, { 1, 130, 130 }, { 2, 20, 150 }, { 3, 500, 650 } };
   for( auto const & c : cases ) {
      SflowAccelCounterControlSm const sm( status, common, eventors, chips );
      cards->fapInfoIs( { 1, c.card } );
      for( U64 const total : { U64( 0 ), c.total } ) // the chip has just come
         eventors->ireEventorCounterIs( { { 1 }, total } );
      EXPECT_EQ( shown()[ 1 ], c.shown );
      eventors->ireEventorCounterDel( { 1 } );
   }
}

TEST_F( Accelerator, keepsTheTotalsOfAChipWithoutAName ) {
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   for( U64 const total : { 100, 130 } ) {
      sm.updateCounters( SflowAccel_, 1, 0, 7, total, 0 );
      for( U64 const datagrams : { U64( 0 ), total } )
         eventors->ireEventorCounterIs( { { 1 }, datagrams } );
      eventors->ireEventorCounterDel( { 1 } );
      koraStatus->fapNameDel( 1 );
      koraStatus->portMapVersionNumberInc( 1 );
      koraStatus->fapNameIs( 1, "Fap3/0" );
      koraStatus->portMapVersionNumberInc( 1 );
   }
   // The chip loses its name and gets it back after each total. Had that been taken for another
   // chip, 100 + 130 = 230 would show.
   EXPECT_EQ( shown()[ 0 ], 130 );
   EXPECT_EQ( shown()[ 1 ], 130 );
}

// Its total may come from a chip that counts in another width, or from a damaged file.
TEST_F( Accelerator, isNotMisledByATotalThatNoCounterHolds ) {
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   // Plants a last total that is out of range. If it were believed, the next total of 20 would
   // look like a counter that has wrapped, and the rise would be far off.
   table<Hardware::SflowAccel::SflowAccelCounterTable>( "flexCounters/counterTable/SflowAccel" )
      ->entryIs( { { 7, 0, 1 }, 1ull << 60, 1, "Ethernet3/1" } );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 20, 0 );
   EXPECT_EQ( shown()[ 0 ], 20 );
}

// Nobody can program the chip when samples aren't to be counted any more, nor until they are again. Its counters run on.
TEST_F( Accelerator, goesOnWithAChipThatWasNotSwitchedOff ) {
   using namespace Hardware::Kora;
   auto const chip = Vek::make<CounterEngineStatusDir>();
   entities->entityIs<Vek::Dir>( "hardware/kora/crps/KoraCounters" )->entityIs( "Linecard3", chip );
   auto const running = chip->counterEngineStatusIs( "Fap3/0" );
   // An optional, since emplace() destroys the old agent before it makes the next one, as a
   // restart does.
   std::optional<SflowAccelCounterControlSm> sm( std::in_place, status, common, eventors, chips );
   for( auto const & [ isOutOfReach, restarts ] :
      { std::pair( true, false ), std::pair( false, false ), std::pair( true, true ), std::pair( false, true ) } ) {
      running->outOfReachIs( isOutOfReach );
      sm->updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
      for( auto const & [ key, allocation ] : status->sourceAllocationInfo() ) {
         // The chip gets the engines first and loses them again only if it can be reached.
         // Otherwise they stay there while status has given them up, which shows that its counters
         // run on.
         running->sourceAllocationInfoIs( allocation );
         if( !isOutOfReach )
            running->sourceAllocationInfoDel( key );
         status->sourceAllocationInfoDel( key );
      }
      sm->updateCounters( SflowAccel_, 1, 0, 7, 110, 0 ); // nobody wants to know
      if( restarts )
         sm.emplace( status, common, eventors, chips );
      countedIs( { SflowAccel_ } );
      sm->updateCounters( SflowAccel_, 1, 0, 7, 130, 0 );
      // What showed before the feature was switched off is gone in any case. A chip out of reach
      // went on from 110, so 130 adds 20. The others begin at 0 with new engines, and the whole
      // 130 counts.
      EXPECT_EQ( shown()[ 0 ], isOutOfReach ? 20 : 130 ) << restarts;
   }
}

// It has its engines before the last chip does. Its ring is read meanwhile, since something else is switched off.
TEST_F( Accelerator, countsTheFirstSamplesOfAChipThatIsReadyBeforeOthers ) {
   using namespace Hardware::Kora;
   auto const chip = Vek::make<CounterEngineStatusDir>();
   entities->entityIs<Vek::Dir>( "hardware/kora/crps/KoraCounters" )->entityIs( "Linecard3", chip );
   auto const running = chip->counterEngineStatusIs( "Fap3/0" );
   // The chip has the engines already, but status doesn't list them yet.
   for( auto const & [ key, allocation ] : status->sourceAllocationInfo() ) {
      running->sourceAllocationInfoIs( allocation );
      status->sourceAllocationInfoDel( key );
   }
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   countedIs( { SflowAccel_ } );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 130, 0 );
   // The 100 that was read before countedIs() belongs to the feature too. If it were taken as a
   // mere starting point, only 30 would show.
   EXPECT_EQ( shown()[ 0 ], 130 );
}

TEST_F( Accelerator, countsAChipWhoseNameIsToldAfterItBegan ) {
   // The fixture has already named the chip, so the name is taken away before the agent starts.
   koraStatus->fapNameDel( 1 );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   koraStatus->fapNameIs( 1, "Fap3/0" );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   EXPECT_EQ( shown()[ 0 ], 100 );
}

TEST_F( Accelerator, countsOnACardThatIsReadyLast ) {
   koraStatus->maxFapsPerSlotIs( 1 );
   Hardware::Kora::SlotInfo slot;
   // With one chip to a slot, this ties chip 1 to the card. The agent starts while the slot isn't
   // initialized, and must take the chip in when that changes.
   slot.firstFapId = 1;
   koraStatus->slotInfoIs( "Linecard3", slot );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   slot.slotState = Hardware::Kora::slotStateInitialized_;
   koraStatus->slotInfoIs( "Linecard3", slot );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   EXPECT_EQ( shown()[ 0 ], 100 );
}

TEST( IreEventorCounters, countWhatTheirWriterDoes ) {
   U64 const & written = Vimba::writer( "ireEventorCounterIs" );
   U64 const & removed = Vimba::writer( "ireEventorCounterDel" );
   U64 const & told = Vimba::writer( "ireEventorCounterNotify" );
   // The writers' counts belong to the process and may not be 0 when this test begins, so only the
   // differences are checked.
   U64 const before[] = { written, removed, told };
   auto const table = Vek::make<IreEventorCounterTable>();
   for( Hardware::Kora::FapId const fap : { 1, 1, 2 } )
      table->ireEventorCounterIs( { { fap }, 5 } );
   table->ireEventorCounterCommit( table->ireEventorCounter().entry( { 2 } ) );
   table->ireEventorCounterDel( { 3 } ); // which isn't there
   table->ireEventorCounterDelAll();
   // Three entries are written, one of them twice with the same value, and one is committed: 3 + 1
   // = 4.
   EXPECT_EQ( written - before[ 0 ], 4u );
   EXPECT_EQ( removed - before[ 1 ], 3u );
   // Less is told than is done: 4 writes and 3 removals are 7, but only 6 of them are told.
   EXPECT_EQ( told - before[ 2 ], 6u );
}

TEST_F( Accelerator, isNotMisledByAChipThatBeginsAnew ) {
   // Each call makes an agent of its own and lets it go, so the last total has to come from what
   // the former one has left.
   auto const count = [ & ]( U64 total ) {
      SflowAccelCounterControlSm( status, common, eventors, chips ).updateCounters( SflowAccel_, 1, 0, 7, total, 0 );
   };
   count( 100 );
   count( 130 );
   beginAnew( 2 ); // while there is no agent
   count( 20 );
   // 130 from the first chip and the whole 20 of the second.
   EXPECT_EQ( shown()[ 0 ], 150 );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   // This time the chip changes under a running agent, which adds the whole 10 to the 150.
   beginAnew( 3 );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 10, 0 );
   EXPECT_EQ( shown()[ 0 ], 160 );
}

TEST_F( Accelerator, isNotMisledByAGenerationThatIsToldLate ) {
   beginAnew( 0 );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   // Going from generation 0 to 1 only means that it is known at last. The chip is the same, so
   // 130 adds 30 to the 100, and not all of it.
   beginAnew( 1 );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 130, 0 );
   EXPECT_EQ( shown()[ 0 ], 130 );
}

TEST_F( Accelerator, isNotMisledByAChipThatBeginsAnewWhileOthersAreAtWorkOnTheMaps ) {
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   koraStatus->portMapValidIs( false );
   beginAnew( 2 );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 20, 0 );
   koraStatus->portMapValidIs( true );
   koraStatus->portMapVersionNumberInc( 1 );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 30, 0 );
   // The new chip begins once, at its first total: 100 + 20 + 10 = 130. A second beginning when
   // the map becomes valid would add the whole 30 and show 150.
   EXPECT_EQ( shown()[ 0 ], 130 );
}

// The agent dies right after the engines have been taken from the feature. They begin at 0 when it gets them back.
TEST_F( Accelerator, isNotMisledByAnAgentThatDiesWhenItIsSwitchedOff ) {
   status->featuresValidIs( true );
   Vek::make<SflowAccelCounterControlSm>( status, common, eventors, chips )
      ->updateCounters( SflowAccel_, 1, 0, 7, 100, 0 );
   // No agent is left to see this, so the next one has to learn from status alone that the engines
   // were given up.
   for( auto const & [ key, allocation ] : status->sourceAllocationInfo() )
      status->sourceAllocationInfoDel( key );
   SflowAccelCounterControlSm sm( status, common, eventors, chips );
   countedIs( { SflowAccel_ } );
   sm.updateCounters( SflowAccel_, 1, 0, 7, 20, 0 );
   // Neither the 100 that was shown nor the last total of 100 may survive: the new engines have
   // counted 20, and that is all.
   EXPECT_EQ( shown()[ 0 ], 20 );
}

} // namespace
