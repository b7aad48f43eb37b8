/*
 * Checks when the watchdog declares a traffic class stuck because of pause frames, and when it
 * lets go of it. Tests raise the port's pause and release registers, step from one poll to the
 * next with poll(), and read the outcome from the entity that lists congested ports. Configuration
 * and mapping are changed in place while the agent runs, so much of the code here is about which
 * changes count at once and which need a poll.
 */
#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

struct PfcWatchdogTest : testing::Test {
   // The priority is added to these: pauses of priority 3 are at 0x5b + 3 = 0x5e and its releases
   // at 0x63 + 3 = 0x66.
   static constexpr U32 pauses = 0x5b, releases = 0x63; // of priority 0

   PfcWatchdogTest() {
      polls->pollIntervalIs( 1 );
      portConfig->enabledIs( true );
      // A mask with one bit for each priority. Only priority 3 is watched.
      portConfig->prioritiesIs( 1 << 3 );
      config->portConfigIs( port.intf.stringValue(), portConfig );
      config->watchdogPollPeriodIs( 1 );
      config->watchdogTimeoutIs( 1 );
      config->recoveryConfigIs( { .recoveryTimeout = 2 } );
      port.start();
      mapping->tcToCosDel( 7 ); // which then has no priority
   }

   // One poll, with pause frames of these priorities.
   void poll( std::initializer_list<U32> paused = {} ) {
      for( U32 const priority : paused )
         port.count( { { pauses + priority, 12 } } );
      // The number of fetches is remembered once, before time moves, and the loop ends as soon as
      // it has changed. Short steps keep a second poll from slipping in.
      for( U32 const polls = port.agent->intfStatus()->fetchCount();
           port.agent->intfStatus()->fetchCount() == polls; )
         port.sw.run( 0.1 );
   }

   std::set<U32> stuck() const {
      std::set<U32> classes;
      // A port without an entry and one with an empty entry both give an empty set. Where the
      // difference matters, tests ask for congestedPorts() too.
      if( auto const its = congested->congestedPort( port.intf ) )
         for( auto const & [ tc, is ] : its->tc() )
            classes.insert( tc );
      return classes;
   }

   PortOnSwitch port{ Sim::JerichoB0 };
   Vek::Ptr<Uxo::Counters::CliConfig> const polls =
      port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   Vek::Ptr<TrafficClassMapping> const mapping =
      port.sw.entity<TrafficClassMapping>( "hardware/kora/counter/trafficClassMapping" );
   Vek::Ptr<Pfc::Config> const config = port.sw.entity<Pfc::Config>( "dcb/pfc/config" );
   Vek::Ptr<Pfc::PortConfig> const portConfig = Vek::make<Pfc::PortConfig>();
   Vek::Ptr<Hardware::Kora::PfcWatchdogConfig> const congested =
      port.sw.entity<Hardware::Kora::PfcWatchdogConfig>( "hardware/kora/pfcWatchdog/config" );
   std::set<U32> const none, third{ 3 };
};

// What an agent leaves is the next one's, however it ended.
TEST_F( PfcWatchdogTest, releasesNoQueueWhenTheAgentEnds ) {
   // More polls than needed: two in a row with pauses and no release are enough.
   for( U32 polls = 0; polls != 4; ++polls )
      poll( { 3 } );
   ASSERT_EQ( stuck(), third );
   EXPECT_TRUE( port.sw.kill( 5 ) );
   EXPECT_EQ( stuck(), third );
   // An agent that starts and is stopped at once, without a poll in between, has to leave the
   // queue as it found it.
   port.start();
   port.sw.stop();
   EXPECT_EQ( stuck(), third );
}

TEST_F( PfcWatchdogTest, declaresPausedQueuesStuckUntilThePausesAreOver ) {
   poll( { 3 } );
   port.count( { { releases + 3, 1 } } ); // the queue may send in between
   poll( { 3 } );
   // The release spoiled the poll before, so this one is the first of a new row and the next one
   // the second.
   poll( { 3 } );
   EXPECT_EQ( stuck(), none );
   poll( { 3 } );
   EXPECT_EQ( stuck(), third );
   poll();
   // A pause in between starts the recovery over. Two quiet polls after it aren't enough, the
   // third comes 2 seconds after the first and ends it.
   poll( { 3 } );
   poll();
   poll();
   EXPECT_EQ( stuck(), third );
   poll();
   EXPECT_EQ( stuck(), none );
   EXPECT_TRUE( port.logs.empty() );

   poll( { 5 } ); // which isn't configured
   EXPECT_EQ( port.logs,
      ( std::vector<Vek::String>{ "PFC_UNCONFIGURED_PRIORITY: Priority 5 on interface Ethernet3/1 received 12 "
                                  "priority flow control pause frames" } ) );
}

TEST_F( PfcWatchdogTest, forgetsWhatWasBegunWhenItCannotLook ) {
   auto const statuses = port.sw.entity<Interface::AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" );
   std::function<void()> const interruptions[] = {
      [ & ] {
         config->watchdogPollPeriodIs( 0 );
         poll();
         config->watchdogPollPeriodIs( 1 );
      },
      [ & ] {
         polls->pollIntervalIs( 0 );
         port.sw.run( 10 );
         polls->pollIntervalIs( 1 );
      },
      [ & ] { // the port isn't counted
         auto const its = statuses->intfConfigDel( port.intf );
         poll();
         statuses->intfConfigIs( port.intf, its );
      },
      [ & ] {
         mapping->mappingValidIs( false );
         poll( { 3 } );
         mapping->mappingValidIs( true );
      },
      [ & ] { // no chip can be asked
         port.sw.coprocessorIs( 3, false );
         port.sw.run( 5 );
         port.sw.coprocessorIs( 3, true );
      },
      [ & ] { // it may have been released
         port.chip()->errorIs( port.place( releases + 3 ), 7, 1 );
         poll( { 3 } );
      },
   };
   // Pauses before and after would be two in a row and make the class stuck if the first were
   // remembered across the interruption.
   for( auto const & interruption : interruptions ) {
      poll( { 3 } );
      interruption();
      poll( { 3 } );
      EXPECT_EQ( stuck(), none );
      // A quiet poll ends the row, so that the next interruption starts from nothing.
      poll();
   }
}

TEST_F( PfcWatchdogTest, keepsWhatIsStuckUntilItKnowsBetter ) {
   // Without a recovery time, a failed read that was taken for no pauses could release the class
   // at once.
   config->recoveryConfigIs( { .recoveryTimeout = 0 } );
   poll( { 3 } );
   poll( { 3 } );
   port.chip()->errorIs( port.place( pauses + 3 ), 7, 1 );
   poll( { 3 } );
   EXPECT_EQ( stuck(), third );
   auto const same = Vek::make<Pfc::PortConfig>();
   same->enabledIs( true );
   same->prioritiesIs( 1 << 3 );
   // Another object with the same content is no change, so the class stays stuck.
   config->portConfigIs( port.intf.stringValue(), same );
   EXPECT_EQ( stuck(), third );
   // Changing the new object takes effect without a poll, which also shows that it is the one
   // watched now.
   same->prioritiesIs( 0 );
   EXPECT_EQ( stuck(), none );
}

TEST_F( PfcWatchdogTest, releasesWhatIsNoLongerItsOwn ) {
   std::function<void()> const changes[] = {
      [ & ] { portConfig->prioritiesIs( 0 ); },
      [ & ] { portConfig->enabledIs( false ); },
      [ & ] { config->portConfigDel( port.intf.stringValue() ); },
      [ & ] { config->watchdogPollPeriodIs( 0 ); },
      [ & ] { polls->pollIntervalIs( 0 ); },
      [ & ] {
         // Class 3 now belongs to priority 6, which isn't in the mask. This change is noticed at
         // the next poll.
         mapping->tcToCosIs( 3, 6 );
         poll();
      },
      [ & ] { // another card comes while no agent runs
         port.stop();
         port.sw.pull( 3 );
         port.sw.card( 3, Sim::JerichoB0 ).ports( 1 );
         port.start();
      },
   };
   for( auto const & change : changes ) {
      poll( { 3 } );
      poll( { 3 } );
      EXPECT_EQ( stuck(), third );
      change();
      EXPECT_EQ( stuck(), none );
      // The entry of the port has to go as well, which an empty set alone wouldn't show.
      EXPECT_EQ( congested->congestedPorts(), 0 );
      // Puts back whatever any of the changes may have altered, then a quiet poll ends what was
      // begun.
      mapping->tcToCosIs( 3, 3 );
      portConfig->prioritiesIs( 1 << 3 );
      portConfig->enabledIs( true );
      config->portConfigIs( port.intf.stringValue(), portConfig );
      config->watchdogPollPeriodIs( 1 );
      polls->pollIntervalIs( 1 );
      poll();
   }
}

// The agent before has died between two steps.
TEST_F( PfcWatchdogTest, clearsUpEmptyEntries ) {
   port.stop();
   // With all eight priorities on and class 7 mapped again, no class is excluded by configuration.
   // The entry has to go because it is empty.
   mapping->tcToCosIs( 7, 7 );
   portConfig->prioritiesIs( 0xff );
   congested->congestedPortIs( port.intf );
   port.start();
   EXPECT_EQ( congested->congestedPorts(), 0 );
}

} // namespace
} // namespace KoraCounters
