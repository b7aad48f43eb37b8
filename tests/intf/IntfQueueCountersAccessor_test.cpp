/*
 * Feeds the queue counts of one interface to the accessor and checks the totals and drop rates
 * that it writes into a shared table. Counts handed to updateCounters add to the totals at once
 * and wait as deltas until updateQueueCounterRates makes rates of them. The fixture fills in the
 * port map, the traffic manager's map, the class mapping and the load interval that this second
 * step is given, and tests take single pieces away or change them. Time moves by the poll time
 * that update() sets before it asks for rates.
 */
#include "queue/IntfQueueCountersAccessor.h"

#include "vek/Loop.h"

#include <gtest/gtest.h>

namespace {

using namespace KoraCounters;
using Hardware::Kora::CounterEnginePollStatus;
using Hardware::Kora::FapRevision;
using Interface::QueueCounter::IntfQueueStat;
using Vek::make;

// An interface on a chip that counts its queues where the traffic manager lets packets out.
struct IntfQueueCounters : testing::Test {
   IntfQueueCounters() {
      status->portMapValidIs( true );
      status->systemPhyPortIdIs( intf, 7 );
      tmMapping->tmMapValidIs( true );
      tmMapping->fapTmMapIs( 3, { FapRevision::fapRevJericho2B0() } );
      numQPairsIs( 8 );
      tcMapping->mappingValidIs( true );
      auto const config = make<Interface::EthPhyIntfConfig>();
      config->loadIntervalIs( { 5 } );
      configs->intfConfigIs( intf, config );
      // The row has to be there before counts arrive: counts of an interface without one change
      // nothing.
      table->intfQueueCounterIs( { intf } );
      accessor->deltaCountersIs( intf, Vek::make<IntfQueueRateCounter>() );
   }

   // The key 7 is the port id given to the interface above, and chip 3 has to agree with the one
   // in fapTmMapIs and in the poll status.
   void numQPairsIs( U16 pairs ) {
      KoraTm::PortTmMap port;
      port.intfId = intf;
      port.fapId = 3;
      port.numQPairs = pairs;
      tmMapping->portTmMapIs( 7, port );
   }

   void update( Vek::Seconds now ) {
      polls->pollTimeIs( now );
      accessor->updateQueueCounterRates(
         clock, configs, make<Interface::GlobalIntfConfig>(), status, tmMapping, tcMapping );
   }

   // The four values are bytes and packets passed, then bytes and packets dropped, so 1000 packets
   // make 64000 dropped bytes.
   void drop( U32 queue, U64 packets ) {
      IntfQueueStats counts{};
      counts[ queue ] = { 0, 0, 64 * packets, packets };
      accessor->updateCounters( intf, counts, false );
   }

   F64 dropRate( U32 queue ) const { return table->intfQueueCounter( intf ).intfQueueRates[ queue ].pktsDropped; }

   Nelto::IntfId const intf = "Ethernet3/1";
   Vek::Ptr<Hardware::Kora::Status> const status = make<Hardware::Kora::Status>();
   Vek::Ptr<KoraTm::TmMapping> const tmMapping = make<KoraTm::TmMapping>();
   Vek::Ptr<TrafficClassMapping> const tcMapping = make<TrafficClassMapping>();
   Vek::Ptr<Keldo::EntityManager> const entities = make<Keldo::EntityManager>();
   Vek::Ptr<CounterEnginePollStatus> const polls =
      entities->entityIs<CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
   // Built on entities, as polls is, and so declared after it: members are initialised in the
   // order of their declaration.
   Uxo::FlexCounter::RateClock const clock{ entities, [] {} };
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir> const configs = make<Interface::AllEthPhyIntfConfigDir>();
   Vek::Ptr<Interface::QueueCounter::AllIntfQueueCounters> const table =
      make<Interface::QueueCounter::AllIntfQueueCounters>();
   Vek::Ptr<IntfQueueCountersAccessor> const accessor = make<IntfQueueCountersAccessor>( table, nullptr );
};

TEST_F( IntfQueueCounters, addUpWhatQueuesPassAndDrop ) {
   IntfQueueStats counts{};
   for( U32 queue = 0; queue != 16; ++queue )
      counts[ queue ] = { 100 + queue, 1, 200 + queue, 2 };
   // The second round hands in the same counts again, so the sums double: queue 3 shows 103 bytes,
   // then 206, and 16 queues with 2 drops apiece make 32, then 64.
   for( U32 const times : { 1, 2 } ) {
      accessor->updateCounters( intf, counts, true );
      accessor->updateCounters( "Ethernet9", counts, true ); // isn't there
      auto const shown = table->intfQueueCounter( intf );
      for( U32 queue = 0; queue != 16; ++queue )
         EXPECT_EQ( shown.intfQueueStat[ queue ],
            ( IntfQueueStat{ 0, times * ( 100 + queue ), times, times * ( 200 + queue ), 2 * times } ) );
      EXPECT_EQ( shown.totalPktsDropped, 32 * times );
      EXPECT_EQ( table->intfQueueCounter().size(), 1u );
   }
}

TEST_F( IntfQueueCounters, ratesCoverAllTimeSinceTheLast ) {
   update( 100 );
   drop( 3, 1000 );
   // Takes one precondition away, asks for rates at 105 and puts it back. The 1000 drops must stay
   // pending meanwhile, or the check at 110 would find too little.
   auto const waits = [ & ]( auto const & change, auto const & back ) {
      change();
      update( 105 );
      back();
      EXPECT_EQ( dropRate( 3 ), 0 );
   };
   waits( [ & ] { status->portMapValidIs( false ); }, [ & ] { status->portMapValidIs( true ); } );
   waits( [ & ] { numQPairsIs( 0 ); }, [ & ] { numQPairsIs( 8 ); } );
   waits( [ & ] { polls->chipPollsIs( 3, { .unreadSince = 100 } ); }, [ & ] { polls->chipPollsDel( 3 ); } );
   auto const config = configs->intfConfig( intf );
   waits( [ & ] { configs->intfConfigDel( intf ); }, [ & ] { configs->intfConfigIs( intf, config ); } );
   update( 110 );
   // 1000 packets over the 10 seconds since 100 are 100 a second. With a load interval of 5
   // seconds the rate has come up to 1 - exp( -10 / 5 ) of that, about 86.5.
   EXPECT_NEAR( dropRate( 3 ), 100 * ( 1 - std::exp( -2 ) ), 1e-9 );
   update( 1000 );
   EXPECT_NEAR( dropRate( 3 ), 0, 1e-9 );

   drop( 3, 1000 );
   Vek::System::timeIs( 1001 );
   // Drops that no rate has covered yet are forgotten here, but the total keeps both lots of 1000.
   accessor->clearAllQueueCounterRates();
   update( 1002 );
   EXPECT_EQ( dropRate( 3 ), 0 );
   EXPECT_EQ( table->intfQueueCounter( intf ).totalPktsDropped, 2000u );
}

// A class that begins to share another one's counter has nothing to show.
TEST_F( IntfQueueCounters, aClassWithoutACounterHasNoRate ) {
   update( 100 );
   drop( 5, 1000 );
   update( 110 );
   EXPECT_GT( dropRate( 5 ), 50 );
   // One queue pair leaves class 5 without a counter of its own, so its rate drops from about 86.5
   // to 0 at once instead of fading.
   numQPairsIs( 1 );
   update( 115 );
   EXPECT_EQ( dropRate( 5 ), 0 );
}

// With a single queue pair, classes 4 to 7 can't be told from 0 to 3.
TEST_F( IntfQueueCounters, dropsOfAmbiguousClassesCountOnce ) {
   for( U32 const pairs : { 1, 2 } ) {
      numQPairsIs( pairs );
      accessor->clearAllQueueCounterRates();
      // The rounds last from 1e9 to 2e9 and from 2e9 to 3e9, so time doesn't run backwards between
      // them.
      update( pairs * 1e9 );
      drop( 1, 10 );
      drop( 5, 20 );
      F64 const second = 1e9;
      update( pairs * 1e9 + second ); // long enough for a mere mean
      // Rate times elapsed time gives the packets back: with one pair class 1 shows 10 + 20 = 30
      // and class 5 nothing, with two pairs both keep their own.
      EXPECT_NEAR( dropRate( 1 ) * second, pairs == 1 ? 30 : 10, 1e-3 );
      EXPECT_NEAR( dropRate( 5 ) * second, pairs == 1 ? 0 : 20, 1e-3 );
   }
}

} // namespace
