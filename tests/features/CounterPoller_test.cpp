/*
 * Drives the machines that turn the running totals of features into published counters: VLAN
 * counters, interface counters with rates, and drop monitors. The tests keep the totals in plain
 * variables, move the clock on so that polls fall due, and compare what is then shown. A total
 * lower than the one before is taken as a fresh start and adds to what was counted. Destroying a
 * machine and making another on the same data stands for a restart, after which the counts have to
 * carry on.
 */
#include "uxo/CounterPoller.h"

#include "tests/flex/Published.h"
#include "tests/plinx/SharedRoot.h"
#include "uxo/DropMonitors.h"

#include <gtest/gtest.h>

namespace {

using Bridging::VlanId;
using Interface::IntfStatistics;
using Plinx::Bridging::VlanStats;

// Runs the activities that fall due up to then, so polls happen within the call.
void pass( Vek::Seconds seconds ) { Vek::activityManager().runUntil( Vek::System::currentTime() + seconds ); }

// The feature counts by hand. VLAN 13 throws.
struct VlanCounters : testing::Test {
   VlanCounters() {
      Vek::System::timeIs( 1 );
      for( U32 vlanId : { 10, 13, 20 } )
         config->vlanIs( vlanId );
      // Older than the first machine, so that a test can tell whether a later poll serves it
      // again.
      requests->clearCountersRequestIs( "20", 1 );
      start();
   }

   void start() {
      // Assignment alone would make the new machine while the old one still exists. Clearing sm
      // first keeps the two from working on the same tables.
      sm = nullptr;
      sm = Vek::make<Uxo::Counters::VlanCountersSm>( entities, [ this ]( VlanId vlanId ) {
         return vlanId == 13 ? throw Vek::RangeException( "13" ) : VlanStats{ .inOctets = octets[ vlanId ] };
      } );
   }

   // No value means that the VLAN isn't published at all, as opposed to a count of 0.
   std::optional<U64> shown( VlanId vlanId ) {
      auto const stats = published( vlanId );
      return stats ? std::optional( stats->inOctets ) : std::nullopt;
   }

   // First, and so destroyed last, after the reader and the machine.
   SharedRoot root;
   Vek::Ptr<Keldo::EntityManager> const entities = Vek::make<Keldo::EntityManager>();
   Vek::Ptr<Bridging::Config> const config = entities->entityIs<Bridging::Config>( "bridging/config" );
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests =
      entities->entityIs<Bridging::VlanCountersCliReq>( "bridging/vlan/clireq" );
   Published<VlanId, Plinx::Bridging::VlanCounter, VlanStats> published{ "bridging/vlan/counter/vlanCounter",
      "bridging/vlan/counterSnapshot/vlanCounterSnapshot" };
   // The feature's totals, read anew whenever the machine asks; a VLAN without an entry counts as
   // 0.
   std::map<VlanId, U64> octets;
   Vek::Ptr<Uxo::Counters::VlanCountersSm> sm;
};

TEST_F( VlanCounters, areThoseOfTheConfiguredVlans ) {
   octets = { { 10, 100 }, { 20, 200 }, { 30, 300 } };
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 100 );
   EXPECT_EQ( shown( 20 ), 200 ); // a feature that fails on 13 costs 13 alone
   EXPECT_FALSE( shown( 13 ) || shown( 30 ) );

   config->vlanIs( 30 );
   EXPECT_EQ( shown( 30 ), 0 ); // what an earlier VLAN 30 has left
   octets[ 30 ] = 307;
   // Polls at once, without waiting for the clock. The total was 300 when the VLAN was added, so
   // 307 shows 7.
   sm->handleObjects();
   EXPECT_EQ( shown( 30 ), 7 );
   config->vlanDel( 10 );
   EXPECT_FALSE( shown( 10 ) );

   sm = nullptr;
   config->vlanDel( 30 );
   octets[ 20 ] = 999;
   pass( 60 );
   // Without a machine the last count stays published, whatever the feature's total does.
   EXPECT_EQ( shown( 20 ), 200 );
   start();
   // No time has passed, so the new machine has to poll as it is made.
   EXPECT_EQ( shown( 20 ), 999 );
   EXPECT_FALSE( shown( 30 ) ); // went while nobody polled
}

TEST_F( VlanCounters, startAgainAtZeroWhenCleared ) {
   octets = { { 10, 100 }, { 20, 200 } };
   pass( 5 );
   EXPECT_EQ( shown( 20 ), 200 ); // a request from before is not served again

   octets[ 10 ] = 150; // not polled yet
   // Clearing has to read the total anew: with 150 as the base, 155 shows 5 below, while the 100
   // polled last would give 55.
   requests->clearCountersRequestIs( "10", 2 );
   EXPECT_EQ( shown( 10 ), 0 );
   EXPECT_EQ( shown( 20 ), 200 );
   // Taking the request back must not undo the clearing.
   requests->clearCountersRequestDel( "10" );
   octets[ 10 ] = 155;
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 5 );
   requests->clearCountersRequestIs( "all", 3 );
   EXPECT_EQ( shown( 10 ), 0 );
   EXPECT_EQ( shown( 20 ), 0 );

   octets[ 10 ] = 7; // the feature has begun to count anew
   pass( 5 );
   // 7 is below the base of 155, so it counts in full, and 9 then adds 2.
   EXPECT_EQ( shown( 10 ), 7 );
   octets[ 10 ] = 9;
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 9 );
}

TEST_F( VlanCounters, areClearedLateWhenNobodyWasThere ) {
   octets = { { 10, 100 }, { 20, 200 } };
   pass( 5 );
   sm = nullptr;
   octets[ 10 ] = 150;
   requests->clearCountersRequestIs( "10", 2 );
   start();
   EXPECT_EQ( shown( 10 ), 0 );
   EXPECT_EQ( shown( 20 ), 200 );
   octets[ 10 ] = 155;
   start(); // another one, and no other request
   // Serving the request a second time would give 0 here instead of 155 - 150.
   EXPECT_EQ( shown( 10 ), 5 );
}

// The first agent that comes dies over it.
TEST_F( VlanCounters, areAllClearedLate ) {
   struct Killed {};
   Vek::Seconds time = 10;
   // The agent is killed after its first write, in the next turn after its second, and so on,
   // until one gets through its start. A failure ends the loop as well.
   for( U32 writes = 1, isOver = 0; !isOver && !HasFailure(); ++writes ) {
      SCOPED_TRACE( writes );
      // Gives both VLANs something new to clear in each turn.
      for( U32 const vlanId : { 10, 20 } )
         octets[ vlanId ] += 100;
      sm->handleObjects();
      sm = nullptr;
      time += 10;
      requests->clearCountersRequestIs( "10", time );
      // The older of the two requests, 15 against 20 in the first turn. If an agent dies having
      // served just VLAN 10, its successor must not take this one for served because its time is
      // earlier.
      requests->clearCountersRequestIs( "20", time - 5 );
      Vek::afterWrite = [ left = writes ]() mutable {
         if( !--left )
            throw Killed();
      };
      try {
         start();
         isOver = 1;
      } catch( Killed const & ) {
      }
      // The successor has to finish undisturbed, and to leave both at 0 however far the first one
      // got.
      Vek::afterWrite = nullptr;
      start();
      EXPECT_EQ( shown( 10 ), 0 );
      EXPECT_EQ( shown( 20 ), 0 );
   }
}

TEST( IntfCounters, haveRatesOfWhatIsNew ) {
   SharedRoot const root;
   Vek::System::timeIs( 1 );
   auto const entities = Vek::make<Keldo::EntityManager>();
   entities->entityIs<Interface::GlobalIntfConfig>( "interface/config/global" )->loadIntervalIs( { 10 } );
   auto const status = entities->entityIs<Interface::VlanIntfStatusDir>( "interface/status/eth/vlan" );
   status->intfStatusIs( "Vlan7", Vek::make<Interface::IntfStatus>() );
   // Without a value, the feature doesn't count the interface.
   std::optional<U64> packets;
   auto const sm = Vek::make<UxoCounters::SviCountersSm>( entities,
      Uxo::IntfPaths{ "interface/config/eth/vlan", "interface/status/eth/vlan", Catalogue::vlanIntfs }, 16,
      [ & ]( Nelto::IntfId const & ) {
         return packets ? std::optional( IntfStatistics{ .counter = { *packets } } ) : std::nullopt;
      } );
   Plinx::TableReader<Nelto::IntfId, Plinx::Interface::IntfCounter> table(
      Mem::root(), "interface/counter/svi/current/counter" );
   Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> shown(
      "interface/counter/svi/current/counter", "interface/counter/svi/snapshot/counterSnapshot" );
   // Adds more before each of count polls, 5 seconds apart, and gives the rate after the last.
   // packets must have a value, as it is dereferenced.
   auto const polls = [ & ]( U32 count, U64 more ) {
      while( count-- ) {
         *packets += more;
         pass( 5 );
      }
      return table.lookup( "Vlan7" )->rates.outPkts;
   };
   EXPECT_FALSE( shown( "Vlan7" ) ); // nothing counts it yet
   packets = 1'000'000;
   EXPECT_EQ( polls( 1, 0 ), 0 ); // what was there before is no traffic
   // 500 packets in 5 seconds are 100 a second. 20 polls cover 100 seconds, long enough for the
   // average to settle.
   EXPECT_NEAR( polls( 20, 500 ), 100, 1 );
   // The total starts over, and the rate has to fall instead of jumping with the difference.
   packets = 0;
   EXPECT_LT( polls( 1, 0 ), 100 );
   EXPECT_NEAR( polls( 20, 0 ), 0, 1 );
   // 20 times 500: neither the first million nor the fall to 0 adds anything.
   EXPECT_EQ( shown( "Vlan7" )->front(), 10'000 );

   packets.reset();
   pass( 5 );
   EXPECT_EQ( shown( "Vlan7" )->front(), 10'000 );
   // The last total read was 0, so 4 more are shown.
   packets = 4;
   pass( 5 );
   EXPECT_EQ( shown( "Vlan7" )->front(), 10'004 );
}

TEST( DropMonitors, addUpTotalsThatMayStartOver ) {
   using namespace Uxo::Counters::InternalDrop;
   auto const status = Vek::make<Status>();
   auto const drops = [ & ] { return status->internalDrop( { "Queue12", 3 } ).drops.count; };
   auto sm = Vek::make<InternalDropSm>( status );
   // Even a total of 0 makes an entry.
   sm->updateCounterWithName( "Queue12", 3, 0 );
   EXPECT_TRUE( status->internalDropHas( { "Queue12", 3 } ) );
   sm->updateCounterWithName( "Queue12", 3, 100 );
   sm->updateCounterWithName( "Queue12", 4, 1 );
   sm->updateCounterWithName( "Queue12", 3, 5 ); // another card
   // 5 is less than the 100 before, so it is added whole: 100 + 5. The 1 for the other key stays
   // apart.
   EXPECT_EQ( drops(), 105u );
   sm = Vek::make<InternalDropSm>( status ); // another agent, the same totals
   // status is what the test hands from one machine to the next, so the last total has to be found
   // through it: 7 - 5 adds 2 to 105.
   sm->updateCounterWithName( "Queue12", 3, 7 );
   EXPECT_EQ( drops(), 107u );
}

TEST( DropMonitors, followAnInterfacesAclDrops ) {
   struct Helper : UxoHelper::UxoHelperCountersSm {
      U64 getIntfAclDropCounters( Nelto::IntfId const & ) const override { return total; }
      U32 getIntfPlace( Nelto::IntfId const & ) const override { return place; }

      U64 total = 8; // of who was there before
      U32 place = 1;
   };
   Vek::System::timeIs( 1 );
   auto const helper = Vek::make<Helper>();
   auto const counters = Vek::make<Plinx::Interface::AllDropCounterDir>();
   // counters and helper outlast the machine, so a new one meets the old count and the current
   // total.
   auto const start = [ & ] {
      return Vek::make<Uxo::Counters::IntfAclDropCountersSm>(
         "Ethernet1", Vek::activityManager().clock(), counters, helper );
   };
   // Sets the total, gives a poll time to come due and returns the count shown.
   auto const after = [ & ]( U64 total ) {
      helper->total = total;
      Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
      return counters->counter( "Ethernet1" ).count;
   };
   auto sm = start();
   // The 8 found at the start is the base and isn't counted; 10 then gives 2.
   EXPECT_EQ( after( 8 ), 0u );
   EXPECT_EQ( after( 10 ), 2u );
   EXPECT_EQ( after( 3 ), 5u ) << "another card began at 0";
   sm = start(); // the interface came back, with fewer in its total than it shows
   // The base is the 3 found at this start, and the 5 already shown is kept, so 4 makes 6.
   EXPECT_EQ( after( 4 ), 6u );
   helper->place = 0; // ports are being mapped
   // While the place is 0 the total is passed over. The base of 4 stays, so the 5 afterwards adds
   // 1 and not 5.
   EXPECT_EQ( after( 0 ), 6u );
   helper->place = 1;
   EXPECT_EQ( after( 5 ), 7u );
   helper->place = 2;
   // At another place the total has a past of its own, so 100 becomes the base and 101 adds 1.
   EXPECT_EQ( after( 100 ), 7u );
   EXPECT_EQ( after( 101 ), 8u );
}

} // namespace
