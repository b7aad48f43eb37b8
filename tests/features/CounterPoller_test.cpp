#include "uxo/CounterPoller.h"
#include "uxo/DropMonitors.h"

#include <gtest/gtest.h>

namespace {

using Bridging::VlanId;

// Counts by hand. VLAN 13 throws.
struct VlanHelper : UxoHelper::UxoVlanCountersHelper {
   void getVlanCounters( VlanId vlanId, Vek::Ptr<UxoTypes::VlanCounters> const & newCounters,
      Vek::Ptr<UxoTypes::VlanCounters> const & ) override {
      if( vlanId == 13 )
         throw Vek::RangeException( "13" );
      newCounters->vlanStatsIs( { .inOctets = octets[ vlanId ] } );
   }

   void updatePrevCounters( VlanId ) override {}

   std::map<VlanId, U64> octets;
};

struct VlanCounters : testing::Test {
   VlanCounters() {
      Vek::System::timeIs( 1 );
      counters->vlanCounterIs( { 99 } ); // of a VLAN that went while nobody polled
      for( U32 vlanId : { 10, 13, 20 } )
         config->vlanIs( vlanId );
      requests->clearCountersRequestIs( "20", 1 );
      sm = Vek::make<Uxo::Counters::VlanCountersSm>( config, requests, counters, snapshots,
         Vek::make<Ozy::TimerWheel>( Vek::activityManager().clock() ), helper );
   }

   void pass( Vek::Seconds seconds ) { Vek::activityManager().runUntil( Vek::System::currentTime() + seconds ); }

   U64 shown( VlanId vlanId ) {
      return counters->vlanCounter( vlanId ).vlanStats.inOctets
         - snapshots->vlanCounterSnapshot( vlanId ).vlanStats.inOctets;
   }

   Vek::Ptr<Bridging::Config> const config = Vek::make<Bridging::Config>();
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests = Vek::make<Bridging::VlanCountersCliReq>();
   Vek::Ptr<Plinx::Bridging::VlanCounterDir> const counters = Vek::make<Plinx::Bridging::VlanCounterDir>();
   Vek::Ptr<Plinx::Bridging::VlanCounterSnapshotDir> const snapshots =
      Vek::make<Plinx::Bridging::VlanCounterSnapshotDir>();
   Vek::Ptr<VlanHelper> const helper = Vek::make<VlanHelper>();
   Vek::Ptr<Uxo::Counters::VlanCountersSm> sm;
};

TEST_F( VlanCounters, areThoseOfTheConfiguredVlans ) {
   helper->octets = { { 10, 100 }, { 20, 200 }, { 30, 300 } };
   pass( 0 );
   EXPECT_EQ( shown( 10 ), 100u );
   EXPECT_EQ( shown( 20 ), 200u ); // a helper that fails on 13 costs 13 alone
   EXPECT_FALSE( counters->vlanCounterHas( 99 ) );
   EXPECT_FALSE( counters->vlanCounterHas( 30 ) );

   config->vlanIs( 30 );
   EXPECT_EQ( shown( 30 ), 0u ); // what an earlier VLAN 30 has left
   helper->octets[ 30 ] = 307;
   sm->handleVlanConfig();
   EXPECT_EQ( shown( 30 ), 7u );
   config->vlanDel( 10 );
   EXPECT_FALSE( counters->vlanCounterHas( 10 ) );
   EXPECT_FALSE( snapshots->vlanCounterSnapshotHas( 10 ) );

   helper->octets[ 20 ] = 250;
   pass( 4 );
   EXPECT_EQ( shown( 20 ), 200u );
   pass( 1 );
   EXPECT_EQ( shown( 20 ), 250u );
   helper->octets[ 20 ] = 260;
   sm->handleVlanConfig();
   EXPECT_EQ( shown( 20 ), 260u );

   sm = nullptr;
   helper->octets[ 20 ] = 999;
   pass( 60 );
   EXPECT_EQ( shown( 20 ), 260u );
}

TEST_F( VlanCounters, startAgainAtZeroWhenCleared ) {
   helper->octets = { { 10, 100 }, { 20, 200 } };
   pass( 0 );
   EXPECT_EQ( shown( 20 ), 200u ); // a request from before is not served again

   helper->octets[ 10 ] = 150; // not polled yet
   requests->clearCountersRequestIs( "10", 2 );
   EXPECT_EQ( shown( 10 ), 0u );
   EXPECT_EQ( shown( 20 ), 200u );
   requests->clearCountersRequestDel( "10" );
   helper->octets[ 10 ] = 155;
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 5u );
   requests->clearCountersRequestIs( "all", 3 );
   EXPECT_EQ( shown( 10 ) + shown( 20 ), 0u );

   helper->octets[ 10 ] = 7; // the feature has begun to count anew
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 7u );
   helper->octets[ 10 ] = 9;
   pass( 5 );
   EXPECT_EQ( shown( 10 ), 9u );
}

struct SviHelper : UxoCounters::SviCountersHelper {
   void getSviCounters( Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & newCounters,
      Vek::Ptr<UxoTypes::IntfCountersBase> const & prevCounters ) override {
      initCountersForSvi( intfId, newCounters );
      if( newCounters->intfStatistics().counter < prevCounters->intfStatistics().counter )
         prevCounters->intfStatisticsIs( newCounters->intfStatistics() );
   }

   void initCountersForSvi( Nelto::IntfId const &, Vek::Ptr<UxoTypes::IntfCountersBase> const & counters ) override {
      Interface::IntfStatistics statistics;
      statistics.counter[ Interface::IntfStatistics::inUcastPkts ] = ingress ? packets : 0;
      counters->intfStatisticsIs( statistics );
   }

   U64 packets = 1'000'000;
   bool ingress = true;
};

TEST( IntfCounters, haveRatesOfWhatIsNew ) {
   Vek::System::timeIs( 1 );
   auto const config = Vek::make<Interface::VlanIntfConfigDir>();
   auto const status = Vek::make<Interface::VlanIntfStatusDir>();
   auto const global = Vek::make<Interface::GlobalIntfConfig>();
   auto const counters = Vek::make<Plinx::Interface::AllIntfCounterDir>();
   auto const snapshots = Vek::make<Plinx::Interface::AllIntfCounterSnapshotDir>();
   auto const helper = Vek::make<SviHelper>();
   global->loadIntervalIs( { 10 } );
   status->intfStatusIs( "Vlan7", Vek::make<Interface::IntfStatus>() );
   auto const sm = Vek::make<UxoCounters::SviCountersSm>( config, status, nullptr, counters, snapshots,
      Vek::make<Ozy::TimerWheel>( Vek::activityManager().clock() ), global, helper );
   auto const polls = [ & ]( U32 count, U64 packets ) {
      while( count-- ) {
         helper->packets += packets;
         Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
      }
      return counters->counter( "Vlan7" ).rates.inPkts;
   };
   EXPECT_EQ( polls( 1, 0 ), 0 ); // what was there before is no traffic
   EXPECT_NEAR( polls( 20, 500 ), 100, 1 );
   helper->packets = 0;
   EXPECT_LT( polls( 1, 0 ), 100 );
   EXPECT_NEAR( polls( 20, 0 ), 0, 1 );

   auto const shown = [ & ] {
      constexpr auto in = Interface::IntfStatistics::inUcastPkts;
      return counters->counter( "Vlan7" ).statistics.counter[ in ]
         - snapshots->counterSnapshot( "Vlan7" ).statistics.counter[ in ];
   };
   U64 const counted = shown();
   helper->packets = 700;
   helper->ingress = false;
   polls( 1, 0 );
   helper->ingress = true;
   sm->handleVlanIntf();
   EXPECT_EQ( shown(), counted ); // old packets don't count again
   polls( 1, 3 );
   EXPECT_EQ( shown(), counted + 3 );
}

// Counts by internal VLAN, which interfaces hand on to each other.
TEST( IntfCounters, showNoPacketsOfOthers ) {
   struct Helper : UxoHelper::UxoSubIntfCountersHelper {
      void getSubIntfCounters( Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & newCounters,
         Vek::Ptr<UxoTypes::IntfCountersBase> const & ) override {
         initCountersForSubIntf( intfId, newCounters );
      }

      bool initCountersForSubIntf(
         Nelto::IntfId const & intfId, Vek::Ptr<UxoTypes::IntfCountersBase> const & counters ) override {
         auto const vlan = table->intfIdToL3Id( intfId );
         counters->intfStatisticsIs( { .counter = { packets[ vlan ] } } );
         return vlan;
      }

      Vek::Ptr<UxoL3Intf::Table> const table = Vek::make<UxoL3Intf::Table>();
      std::map<U32, U64> packets;
   };
   Vek::System::timeIs( 1 );
   auto const helper = Vek::make<Helper>();
   auto const status = Vek::make<Interface::SubIntfStatusDir>();
   auto const counters = Vek::make<Plinx::Interface::AllIntfCounterDir>();
   auto const snapshots = Vek::make<Plinx::Interface::AllIntfCounterSnapshotDir>();
   auto const sm = Vek::make<Uxo::SubIntfCountersSm>( nullptr, status, nullptr, counters, snapshots, helper->table,
      Vek::make<Ozy::TimerWheel>( Vek::activityManager().clock() ), nullptr, helper );
   auto const shown = [ & ]( char const * intf ) {
      sm->handleSubIntf();
      return counters->counter( intf ).statistics.counter[ 0 ]
         - snapshots->counterSnapshot( intf ).statistics.counter[ 0 ];
   };
   auto const come = [ & ](
                        char const * intf ) { status->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() ); };
   come( "Ethernet1.1" );
   EXPECT_FALSE( counters->counterHas( "Ethernet1.1" ) ); // nothing counts it yet
   helper->table->l3IdIs( "Ethernet1.1", 1006 );
   helper->packets[ 1006 ] = 1000;
   EXPECT_EQ( shown( "Ethernet1.1" ), 1000u );

   status->intfStatusDel( "Ethernet1.1" );
   come( "Ethernet1.1" );
   EXPECT_EQ( shown( "Ethernet1.1" ), 0u );
   helper->packets[ 1006 ] = 1007;
   EXPECT_EQ( shown( "Ethernet1.1" ), 7u );
   helper->table->l3IdIs( "Ethernet1.1", 0 ); // down
   come( "Ethernet2.1" );
   helper->table->l3IdIs( "Ethernet2.1", 1006 );
   helper->packets = { { 1006, 1010 }, { 1007, 5000 } };
   EXPECT_EQ( shown( "Ethernet1.1" ), 7u );
   EXPECT_EQ( shown( "Ethernet2.1" ), 3u );
   helper->table->l3IdIs( "Ethernet1.1", 1007 ); // up again
   helper->packets[ 1007 ] += 2;
   EXPECT_EQ( shown( "Ethernet1.1" ), 9u );
}

TEST( DropMonitors, addUpTotalsThatMayStartOver ) {
   using namespace Uxo::Counters::InternalDrop;
   auto const status = Vek::make<Status>();
   auto const drops = [ & ] { return status->internalDrop( { "Queue12", 3 } ).drops.count; };
   auto sm = Vek::make<InternalDropSm>( status );
   sm->updateCounterWithName( "Queue12", 3, 0 );
   EXPECT_TRUE( status->internalDropHas( { "Queue12", 3 } ) );
   sm->updateCounterWithName( "Queue12", 3, 100 );
   sm->updateCounterWithName( "Queue12", 4, 1 );
   sm->updateCounterWithName( "Queue12", 3, 5 ); // another card
   EXPECT_EQ( drops(), 105u );
   sm = Vek::make<InternalDropSm>( status ); // another agent, the same totals
   sm->updateCounterWithName( "Queue12", 3, 7 );
   EXPECT_EQ( drops(), 107u );
}

TEST( DropMonitors, followAnInterfacesAclDrops ) {
   struct Helper : UxoHelper::UxoHelperCountersSm {
      U64 getIntfAclDropCounters( Nelto::IntfId const & ) override { return total; }

      U64 total = 8;
   };
   Vek::System::timeIs( 1 );
   auto const helper = Vek::make<Helper>();
   auto const counters = Vek::make<Plinx::Interface::AllDropCounterDir>();
   auto const start = [ & ] {
      return Vek::make<Uxo::Counters::IntfAclDropCountersSm>(
         "Ethernet1", Vek::activityManager().clock(), counters->counter( "Ethernet1" ), counters, helper );
   };
   auto const after = [ & ]( U64 total ) {
      helper->total = total;
      Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
      return counters->counter( "Ethernet1" ).count;
   };
   auto sm = start();
   EXPECT_EQ( after( 8 ), 8u );
   sm = start(); // the interface came back
   EXPECT_EQ( after( 10 ), 10u );
   EXPECT_EQ( after( 3 ), 13u );
}

} // namespace
