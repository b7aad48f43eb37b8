// What the queues of an interface count, on its way to who shows it by interface: across restarts of the agent and from
// chips that count in different places.

#include "agent/CounterAgent.h"

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CrpsIndex.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

namespace {

using namespace Hardware::Kora;
using Nelto::IntfId;

// The two cards carry chips of different kinds because sendOut() picks the counter by the chip's
// revision. Tests put counts into the simulated hardware with dropOnTheWayIn() and sendOut(), and
// check() compares what the agent makes of them.
struct IntfQueues : testing::Test {
   IntfQueues() {
      sw.supports( Sim::JerichoB0 );
      sw.card( 0, Sim::Jericho2B0 ).ports( 2 );
      sw.card( 1, Sim::JerichoB0 ).ports( 2 );
      start();
   }

   void start() {
      // This plain pointer doesn't own the agent and would dangle once the switch stops it.
      agent = nullptr;
      sw.stop();
      agent = static_cast<KoraCounters::Agent *>( sw.start( KoraCounters::agentFactory ).get() );
      sw.run( 5 );
   }

   // Some packets of 100 bytes for class 2 of an interface.
   void dropOnTheWayIn( FapId fap, IntfId const & intf, U64 packets ) {
      // A queue has two entries, the odd one for drops: with a baseVoq of 100, class 2 is at 2 * (
      // 100 + 2 ) + 1 = 205. The chip is the one where packets come in, which needn't be the
      // interface's own.
      ASSERT_TRUE( sw.count(
         FlexCounters::IngressVoq_, fap, 0, 2 * ( sw.port( intf ).baseVoq + 2 ) + 1, { packets, 100 * packets } ) );
   }

   // A destClass of 0 is shown in queue 2, and 1 in queue 10, which is the same class 2 for
   // multicast.
   void sendOut( IntfId const & intf, U32 destClass, bool dropped, U64 packets ) {
      auto const port = sw.port( intf );
      FapRevMajor const major = sw.status()->fapRevision( port.fapId ).majorRev;
      // Sets what both kinds of index have in common. It takes a copy and returns it, so that it
      // works for either type.
      auto const address = [ & ]( auto index ) {
         index.destinationClassIs( destClass );
         index.admissionResultIs( dropped );
         return index;
      };
      U32 entry = 0;
      if( useEgqTm( major ) ) {
         EgressTmCrpsIndex index( major );
         // Queue pairs run against the classes: class 2 is on pair 7 - 2 = 5 above the base.
         index.qPairIs( port.baseQPair + 7 - 2 );
         index.tcLsbIs( 2 );
         entry = address( index );
      } else {
         EgressQueueCrpsIndex index( major );
         index.fapPortIs( port.fapPortId );
         index.tcIs( 2 );
         index.dpIs( 1 );
         entry = address( index ).entryAddr();
      }
      ASSERT_TRUE(
         sw.count( FlexCounters::EgressQueue_, port.fapId, port.coreId, entry, { packets, 100 * packets } ) );
   }

   void check( IntfId const & intf, U64 sent, U64 sentMulticast, U64 dropped ) {
      // The agent needs this time to poll and publish what was just put into the counters.
      sw.run( 5 );
      auto const shown = agent->allIntfQueueCounters()->intfQueueCounter( intf );
      EXPECT_EQ( shown.intfQueueStat[ 2 ].pkts, sent );
      EXPECT_EQ( shown.intfQueueStat[ 2 ].bytes, 100 * sent );
      EXPECT_EQ( shown.intfQueueStat[ 10 ].pkts, sentMulticast );
      EXPECT_EQ( shown.intfQueueStat[ 10 ].kind, 1 );
      EXPECT_EQ( shown.intfQueueStat[ 2 ].pktsDropped, dropped );
      EXPECT_EQ( shown.totalPktsDropped, dropped );
      EXPECT_EQ( shown.totalBytesDropped, 100 * dropped );
      EXPECT_EQ(
         agent->allEthIntfCounters()->counter( intf ).intfStatistics.counter[ Interface::IntfStatistics::discards ],
         dropped );
      EXPECT_TRUE( agent->queueCounterWriterConfig()->intf( intf ) );
   }

   Sim::Switch sw;
   KoraCounters::Agent * agent = nullptr;
};

TEST_F( IntfQueues, areShownWhateverHappensToTheAgent ) {
   for( IntfId const intf : { "Ethernet0/1", "Ethernet1/2" } ) {
      SCOPED_TRACE( Vek::text( intf ) );
      dropOnTheWayIn( 0, intf, 10 );
      dropOnTheWayIn( sw.port( "Ethernet1/1" ).fapId, intf, 5 );
      sendOut( intf, 0, false, 7 );
      sendOut( intf, 1, false, 4 );
      sendOut( intf, 0, true, 2 );
      // Drops add up over two chips on the way in and one on the way out: 10 + 5 + 2 = 17.
      check( intf, 7, 4, 17 );
      start();
      // The next agent has to show the same, neither losing counts nor adding them twice.
      check( intf, 7, 4, 17 );
      sendOut( intf, 0, false, 1 );
      sw.clear( "all" ); // these are totals
      check( intf, 8, 4, 17 );
   }
}

TEST_F( IntfQueues, addUpWhatEachPollTellsAndMakeRatesOfIt ) {
   IntfId const intf = "Ethernet0/1";
   U32 const dropped = 2 * ( sw.port( intf ).baseVoq + 3 ) + 1;
   // Ten rounds, a second apart, spread the counts over several polls: 10 * 100 packets and 10 *
   // 6400 bytes. A later poll that replaced the earlier ones would show less.
   for( U32 poll = 0; poll != 10; ++poll, sw.run( 1 ) )
      ASSERT_TRUE( sw.count( FlexCounters::IngressVoq_, 0, 0, dropped, { 100, 6400 } ) );
   sw.run( 5 );
   auto const shown = agent->allIntfQueueCounters()->intfQueueCounter( intf );
   EXPECT_EQ( shown.intfQueueStat[ 3 ].pktsDropped, 1000 );
   EXPECT_EQ( shown.intfQueueStat[ 3 ].bytesDropped, 64000 );
   EXPECT_EQ( shown.totalPktsDropped, 1000 );
   EXPECT_EQ( shown.totalBytesDropped, 64000 );
   EXPECT_GT( shown.intfQueueRates[ 3 ].pktsDropped, 0 );
   // What the rates have used is gone from the deltas, while the totals above keep it.
   EXPECT_EQ( agent->intfQueueCounters()->deltaCounters( intf )->intfQueueStat, KoraCounters::IntfQueueStats() );
}

TEST_F( IntfQueues, beginAnewWithTheCard ) {
   IntfId const mine = "Ethernet0/1", others = "Ethernet1/1";
   dropOnTheWayIn( 0, mine, 10 );
   // This interface is on card 1, but its packets are dropped by the chip of card 0, which is
   // about to go.
   dropOnTheWayIn( 0, others, 3 );
   sw.run( 5 );
   sw.pull( 0 );
   EXPECT_FALSE( agent->queueCounterWriterConfig()->intfHas( mine ) );
   sw.card( 0, Sim::Jericho2B0 ).ports( 2 );
   check( mine, 0, 0, 0 );
   agent = nullptr;
   sw.stop();
   // The card goes once more, now with no agent to see it, so the next one has to find out when it
   // starts.
   sw.pull( 0 );
   start();
   EXPECT_FALSE( agent->queueCounterWriterConfig()->intfHas( mine ) );
   check( others, 0, 0, 3 ); // the card that dropped them has gone
}

} // namespace
