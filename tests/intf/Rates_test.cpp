// Packets come at a steady 1,000 a second. Whoever was away meanwhile, nobody is shown more, and soon all of it again.

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsIndex.h"
#include "koracounters/VoqCounters.h"
#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

struct SteadyStream : testing::Test {
   // The load interval is set before the agent starts, so its first rates are already taken over 5
   // seconds.
   SteadyStream() {
      loadIntervalIs( 5 );
      port.start();
   }

   void loadIntervalIs( U32 seconds ) {
      port.sw.entity<Interface::AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" )
         ->intfConfig( port.intf )
         ->loadIntervalIs( { seconds } );
   }

   // Port and queue get the same number of packets, so one pair of limits fits the rates of both.
   // The sum in frames is what the MACsec engine is told later.
   void come( U64 more ) {
      port.count( { { port.inUcastFrames, more } } );
      port.sw.count( FlexCounters::EgressQueue_, place.fapId, place.coreId, ofClass2(), { more, 100 * more } );
      frames += more;
   }

   // Each round adds 500 packets and then runs half a second, which makes 1,000 a second. Time
   // moves only as the switch runs, so flow( 7 ) takes 14 rounds. Rates are sampled after each
   // round, but only while there is an agent to ask.
   void flow( Vek::Seconds duration ) {
      for( Vek::Seconds const end = Vek::System::currentTime() + duration; Vek::System::currentTime() < end; ) {
         come( 500 );
         // At 500 a round this holds in every tenth one, so the engine's total is renewed each 5
         // seconds.
         if( frames % 5000 == 0 )
            port.engineTells( frames ); // now and then
         port.sw.run( 0.5 );
         if( port.agent && port.sw.agent() ) {
            highest = std::max( { highest, ofPort(), ofQueue() } );
            lowest = std::min( { lowest, ofPort(), ofQueue() } );
         }
      }
   }

   // Writes the same mapping with a new genTime and leaves the counters alone. The time is kept in
   // place, so later calls and counts go on from it.
   void setUpAnew() {
      place.genTime = port.sw.moment();
      port.sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" )
         ->portTmMapIs( port.sw.status()->systemPhyPortId( port.intf ), place );
   }

   // Queue pairs run against the classes here: class 7 would be at baseQPair, and class 2 is at
   // baseQPair + 5.
   U32 ofClass2() const {
      Hardware::Kora::EgressTmCrpsIndex index( Hardware::Kora::majorJericho2_ );
      index.qPairIs( place.baseQPair + 7 - 2 );
      index.tcLsbIs( 2 );
      return index;
   }

   F64 ofPort() const { return port.published().intfRates.inPkts; }

   F64 ofQueue() const {
      return port.agent->allIntfQueueCounters()->intfQueueCounter( port.intf ).intfQueueRates[ 2 ].pkts;
   }

   PortOnSwitch port{ Sim::Jericho2B0 };
   // Taken from port, so it must be declared after it.
   KoraTm::PortTmMap place = port.sw.port( port.intf );
   U64 frames = 0;
   // The lowest rate means something only after a test has raised it, as nothing sampled gets
   // below this 0.
   F64 highest = 0, lowest = 0;
};

// All breaks run on one switch, one after another, so each begins with what the last one left. The
// extremes are reset before each break and include the break itself as well as the 40 seconds
// after it. A rate that falls to 0 for a moment fails just as one that leaps up.
TEST_F( SteadyStream, showsItsRateAfterAnyBreak ) {
   auto const polls = port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   auto const drains = port.sw.entity<VoqCounters::Config>( "hardware/kora/counter/voq/config" );
   auto const missARegister = [ & ] {
      port.chip()->errorIs( port.place( port.inUcastFrames ), 7, 30 );
      flow( 70 );
   };
   struct {
      char const * what;
      std::function<void()> happens;
   } const breaks[] = {
      { "the port is set up anew", [ & ] { setUpAnew(); } },
      { "ports are mapped again and again",
         [ & ] {
            // The drains come every 5 seconds and the changes every 5.5, so mappings keep changing
            // between one drain and the next.
            drains->pollPeriodIs( 5 );
            for( U32 times = 0; times != 10; ++times ) {
               port.sw.change( [] {} );
               flow( 5.5 );
            }
            drains->pollPeriodIs( 1 );
         } },
      { "the agent stands still before it counts what it has read",
         [ & ] {
            for( U32 times = 0; times != 3; ++times ) {
               polls->enqueueRequestInc( 1 );
               port.sw.run( 0.01 );
               // The clock leaps 5 seconds without the loop being run, so what the poll has begun
               // is handled late. The 5,000 packets make up for the leap and keep the stream at
               // 1,000 a second.
               Vek::System::timeIs( Vek::System::currentTime() + 5 );
               come( 5000 );
               flow( 5 );
            }
         } },
      { "no polls",
         [ & ] {
            polls->pollIntervalIs( 0 );
            drains->pollPeriodIs( 0 );
            flow( 60 );
            polls->pollIntervalIs( 2 );
            drains->pollPeriodIs( 1 );
         } },
      { "the chip is out of reach",
         [ & ] {
            port.sw.coprocessorIs( 3, false );
            port.chip()->hardwarePresentIs( false );
            flow( 60 );
            port.chip()->hardwarePresentIs( true );
            port.sw.coprocessorIs( 3, true );
         } },
      { "it is so for some seconds, whenever rates were told",
         [ & ] {
            // Seven seconds away are longer than the load interval of 5, and nine are enough to be
            // read again before the next gap.
            for( U32 times = 0; times != 5; ++times ) {
               port.chip()->hardwarePresentIs( false );
               flow( 7 );
               port.chip()->hardwarePresentIs( true );
               flow( 9 );
            }
         } },
      { "the agent begins anew meanwhile",
         [ & ] {
            port.chip()->hardwarePresentIs( false );
            flow( 60 );
            // The new agent starts while the chip is still away. Its rates are sampled in the next
            // 3 seconds, so it must show the old rate before it has read anything itself.
            port.start();
            flow( 3 );
            port.chip()->hardwarePresentIs( true );
         } },
      { "the port is protected for a while",
         [ & ] {
            auto const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
            protection->intfIs( port.intf );
            flow( 62 );
            protection->intfDel( port.intf );
         } },
      { "one register can't be read", missARegister },
      { "both",
         [ & ] {
            setUpAnew();
            missARegister();
         } },
      { "no agent",
         [ & ] {
            // Nothing is sampled while the agent is gone, yet the packets go on counting. What is
            // judged is how the new agent takes the 60,000 that came meanwhile.
            port.stop();
            flow( 60 );
            port.start();
         } },
      { "none for long, and the coprocessor comes after it",
         [ & ] {
            port.stop();
            port.sw.coprocessorIs( 3, false );
            flow( 400 );
            port.start();
            flow( 5 );
            port.sw.coprocessorIs( 3, true );
         } },
   };
   // Twelve load intervals, for the rate to settle before the first break.
   flow( 60 );
   for( auto const & [ what, happens ] : breaks ) {
      SCOPED_TRACE( what );
      highest = 0;
      lowest = 1000;
      happens();
      flow( 40 );
      EXPECT_LT( highest, 1150 );
      EXPECT_GT( lowest, 850 );
      EXPECT_NEAR( ofQueue(), 1000, 100 );
   }
}

// Whoever tells of the port begins anew, and gives it a status of its own once more.
TEST_F( SteadyStream, goesOnWithAnotherStatus ) {
   flow( 60 );
   auto const statuses = port.sw.entity<Interface::AllEthPhyIntfStatusDir>( "interface/status/eth/phy/all" );
   // The new status is an empty one. The rate is checked before the loop runs again, so it must be
   // carried over at once, and again after 6 seconds, when fresh readings have come in.
   statuses->intfStatusIs( port.intf, Vek::make<Interface::EthPhyIntfStatus>() );
   EXPECT_NEAR( ofQueue(), 1000, 100 );
   flow( 6 );
   EXPECT_NEAR( ofQueue(), 1000, 100 );
}

// Over five minutes, as usual. The port was set up anew meanwhile, or its protection began, and it is silent by now.
TEST_F( SteadyStream, isNotThatOfAnHourAgo ) {
   // Nothing ends the protection begun in the second round, so the third sets up a port that is
   // still protected.
   for( bool const beginsProtection : { false, true, false } ) { // which stays
      loadIntervalIs( 5 );
      flow( 60 );
      // The rate settles over 5 seconds and would then fade over 300. After an hour, 12 such
      // intervals, 1000 * exp( -12 ) is about 0.006. Were only the last 30 seconds taken into
      // account, some 905 would be left.
      loadIntervalIs( 300 );
      port.stop();
      if( beginsProtection )
         port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
      else
         setUpAnew();
      port.sw.run( 3600 );
      // The total is the same as before, with a new time: no packet came in this hour.
      port.engineTells( frames );
      port.start();
      port.sw.run( 30 );
      EXPECT_LT( ofPort(), 1 );
      EXPECT_LT( ofQueue(), 1 );
   }
}

// Nor does what comes in one poll stand for the time before it: over five minutes, these are 333 a second.
TEST_F( SteadyStream, makesNoMoreOfABurstThanCame ) {
   loadIntervalIs( 300 );
   port.sw.run( 60 );
   port.stop();
   setUpAnew();
   port.sw.run( 1200 );
   port.start();
   // Lets the new agent take its first readings, so that the burst falls between two polls.
   port.sw.run( 2.5 );
   come( 100'000 );
   // The peak comes with one poll and fades from then on, so it is looked for every half second.
   // 100,000 packets over 300 seconds make 333, which has to lie between the limits below.
   for( U32 times = 0; times != 20; ++times ) {
      port.sw.run( 0.5 );
      highest = std::max( { highest, ofPort(), ofQueue() } );
   }
   EXPECT_GT( highest, 300 );
   EXPECT_LT( highest, 340 );
}

// All queue rates begin at 0 while the chip is out of reach, or nobody polls. What it tells then came in all that time.
TEST_F( SteadyStream, comesAsNoFloodAfterAClear ) {
   auto const drains = port.sw.entity<VoqCounters::Config>( "hardware/kora/counter/voq/config" );
   for( bool const polled : { true, false } ) {
      flow( 60 );
      polled ? port.chip()->hardwarePresentIs( false ) : drains->pollPeriodIs( 0 );
      flow( 60 );
      // The two rounds write different queues, 6 and then 7, so the second one is a change as
      // well. The clear comes in the middle of the gap, with 3 more seconds to go before anything
      // can be read.
      port.sw.entity<Qos::Status>( "qos/status" )->tcToTxQueueIs( 7, polled ? 6 : 7 );
      flow( 3 );
      polled ? port.chip()->hardwarePresentIs( true ) : drains->pollPeriodIs( 1 );
      flow( 40 );
      // The highest rate is kept over both rounds. The lowest isn't looked at, since 0 is right
      // after a clear.
      EXPECT_LT( highest, 1150 ) << polled;
      EXPECT_NEAR( ofQueue(), 1000, 50 ) << polled;
   }
}

// Another card drops what it can't send on to the port. What it tells after a while out of reach came in all that time.
TEST_F( SteadyStream, isDroppedByACardThatIsOutOfReach ) {
   port.stop();
   port.sw.card( 5, Sim::Jericho2B0 ).ports( 1 );
   auto const far = port.sw.port( "Ethernet5/1" ).fapId;
   port.start();
   F64 dropped = 0, most = 0;
   // Adds 100 drops a second and notes the rate after each. Every queue has two places in this
   // table, and the odd one is used: with a baseVoq of 8, class 2 would be at 2 * 10 + 1 = 21.
   auto const drop = [ & ]( U32 seconds ) {
      for( U32 second = 0; second != seconds; ++second ) {
         port.sw.count( FlexCounters::IngressVoq_, far, 0, 2 * ( place.baseVoq + 2 ) + 1, { 100, 6400 } );
         port.sw.run( 1 );
         dropped = port.agent->allIntfQueueCounters()->intfQueueCounter( port.intf ).intfQueueRates[ 2 ].pktsDropped;
         most = std::max( most, dropped );
      }
   };
   drop( 60 );
   port.sw.chip( far )->hardwarePresentIs( false );
   // 60,000 drops pile up here and are all told at once when the chip is back. Spread over the 600
   // seconds they are still 100 a second.
   drop( 600 );
   port.sw.chip( far )->hardwarePresentIs( true );
   drop( 10 );
   EXPECT_NEAR( dropped, 100, 10 );
   EXPECT_LT( most, 115 );
}

// The interface has the same name on the new card, where nothing is counted. Even a small rate
// would therefore be the old card's, which is why exactly 0 is expected.
TEST_F( SteadyStream, isNotThatOfAnotherCard ) {
   flow( 60 );
   port.stop();
   port.sw.pull( port.slot );
   port.sw.card( port.slot, Sim::Jericho2B0 ).ports( 1 );
   port.start();
   port.sw.run( 3 );
   EXPECT_EQ( ofPort(), 0 );
   EXPECT_EQ( ofQueue(), 0 );
}

// Else a port that is down would show traffic as long as it has a broken register, or a chip that is out of reach.
TEST_F( SteadyStream, isForgottenWhereItCannotBeReadAnyMore ) {
   for( bool const isTheChip : { false, true } ) {
      // Takes away, or gives back, either the whole chip or just the one register the port's rate
      // comes from.
      auto const readableIs = [ & ]( bool its ) {
         if( isTheChip ) {
            port.sw.coprocessorIs( 3, its );
            port.chip()->hardwarePresentIs( its );
         } else
            port.chip()->errorIs( port.place( port.inUcastFrames ), its ? 0 : 7 );
      };
      flow( 60 );
      readableIs( false );
      // The stream stops here as well, since run() adds no packets. An unreadable rate is still
      // held after 200 seconds and must be gone after 400.
      port.sw.run( 200 );
      EXPECT_NEAR( ofPort(), 1000, 50 );
      port.sw.run( 200 );
      EXPECT_LT( ofPort(), 1 );
      EXPECT_LT( ofQueue(), 1 );
      readableIs( true );
      // Set back here, so that only the return is judged: the first reading after the gap must not
      // look like a flood.
      highest = 0;
      flow( 60 );
      EXPECT_NEAR( ofPort(), 1000, 50 );
      EXPECT_LT( highest, 1150 );
   }
}

// The interface stays, and its lanes belong to another port now.
TEST_F( SteadyStream, endsWithTheQueuesOfItsPort ) {
   flow( 60 );
   // The mapping stays but has no queues any more. The last rate is held at 200 seconds, in case
   // they come back, and is gone by 700.
   place.numQPairs = 0;
   port.sw.change( [ this ] { setUpAnew(); } );
   port.sw.run( 200 );
   EXPECT_NEAR( ofQueue(), 1000, 50 ) << "they may only be told anew";
   port.sw.run( 500 );
   EXPECT_LT( ofQueue(), 1 );
}

// The chip was read once after a long break, and never again.
TEST_F( SteadyStream, isForgottenWhereTheFirstReadWasTheLast ) {
   flow( 60 );
   port.stop();
   setUpAnew();
   port.sw.run( 3600 );
   port.start();
   // Steps of 0.02 seconds stop soon after the first read, so that the coprocessor is gone before
   // a second one.
   while( !port.agent->counterInterfaceSm()->counterDirSm( port.intf )->licd().begun() )
      port.sw.run( 0.02 );
   port.sw.coprocessorIs( 3, false );
   port.sw.run( 3600 );
   EXPECT_LT( ofPort(), 1 );
}

} // namespace
} // namespace KoraCounters
