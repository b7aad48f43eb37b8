// What may happen to a port while it is counted. Whatever it is, each frame is counted once.

#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

using SchanAccel::AccelErrorState;

// The fixture holds a port of a Jericho2B0; tests that need another chip make their own
// PortOnSwitch. A second startCounting() within a test stands for another agent that takes over
// from the first, so what the first has told must carry over.
struct IntfAccidents : testing::Test {
   void startCounting() {
      port.start();
      port.sw.run( 3 );
   }

   PortOnSwitch port{ Sim::Jericho2B0 };
};

TEST_F( IntfAccidents, aRegisterThatCannotBeReadKeepsItsCount ) {
   startCounting();
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   // An error code and no answer at all have to end alike: what the register holds waits for a
   // later read.
   for( U32 const error : { 7u, AccelErrorState::noAnswer } ) {
      port.count( { { port.inUcastFrames, 10 }, { port.outUcastFrames, 10 } } );
      port.chip()->errorIs( port.place( port.inUcastFrames ), error, 2 );
      port.sw.run( 2 );
   }
   // The two rounds put 10 + 10 frames into the unreadable register, and the count stays at the 5
   // read before.
   EXPECT_EQ( port.inUcast(), 5 );
   // One bad register doesn't hold up the others of its port: both rounds are in, 2 * 10.
   EXPECT_EQ( port.published().intfStatistics.counter[ IntfStatistics::outUcastPkts ], 20 );
   port.sw.run( 4 );
   // 5 + 10 + 10: the late read brings what had gathered, once.
   EXPECT_EQ( port.inUcast(), 25 );
}

// A chip goes on counting while its coprocessor is away. One that has been reset meanwhile begins anew.
TEST_F( IntfAccidents, aPortCountsWithoutItsCoprocessor ) {
   startCounting();
   U64 counted = 0;
   // The totals are 1005, then 1010, then 2015. The last round shows that a reset doesn't spoil
   // the next plain absence.
   for( bool const reset : { false, true, false } ) {
      port.sw.coprocessorIs( 3, false );
      if( reset )
         port.sw.reset( port.sw.port( port.intf ).fapId );
      // In the round with a reset these come after it, while the agent can't read. They are given
      // up, and counting goes on with the 5 below.
      port.count( { { port.inUcastFrames, 1000 } } );
      port.sw.run( 70 ); // time for an audit, too
      EXPECT_EQ( port.inUcast(), counted );
      port.sw.coprocessorIs( 3, true );
      // The agent needs this time to take the chip up again before the next frames come; after a
      // reset, earlier ones would be lost with the 1000.
      port.sw.run( 6 );
      port.count( { { port.inUcastFrames, 5 } } );
      port.sw.run( 2 );
      EXPECT_EQ( port.inUcast(), counted += reset ? 5 : 1005 );
   }
   // Neither an absence nor a reset may pass for a misprogrammed port when the audit comes.
   EXPECT_TRUE( port.logs.empty() );
}

TEST_F( IntfAccidents, aChipResetBeforeItsPortsAreSetUpBeginsAnew ) {
   startCounting();
   port.sw.coprocessorIs( 3, false );
   startCounting(); // an agent that can't set up the port yet
   port.sw.coprocessorIs( 3, true );
   // No time runs between coming and going, so the second agent has to remember across another
   // absence that the port isn't set up. The reset then falls into that absence, and the 1000
   // frames must not show up as 1005.
   port.sw.coprocessorIs( 3, false );
   port.sw.reset( port.sw.port( port.intf ).fapId );
   port.count( { { port.inUcastFrames, 1000 } } );
   port.sw.coprocessorIs( 3, true );
   port.sw.run( 6 );
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 5 );
}

// Nothing from before reaches people, although the first read has missed a register, and whoever reads it then.
TEST_F( IntfAccidents, aRegisterMissedByTheFirstReadBeginsLater ) {
   port.count( { { port.inUcastFrames, 1000 } } );
   // Set before the agent starts, so that its very first read meets the error and can't tell what
   // the register held.
   port.chip()->errorIs( port.place( port.inUcastFrames ), 7, 2 );
   startCounting();
   // The second agent inherits a port with one register still unread. It must treat the 1000 in
   // there as old, just as the first would have.
   startCounting();
   port.sw.run( 2 );
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 5 );
   port.count( { { port.inUcastFrames, 5 } } );
   // This time the register has been read before, so the 5 frames that wait across the change of
   // agents do count: 5 + 5.
   startCounting();
   EXPECT_EQ( port.inUcast(), 10 );
}

// The chips have answered, and nobody has looked yet.
TEST_F( IntfAccidents, anAgentThatEndsInOrderTakesNothingAlong ) {
   startCounting();
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->enqueueRequestInc( 1 );
   // Long enough for the answers, too short for the agent to take them up. Where a read clears the
   // register, the 5 frames now exist in the answer alone: dropped, they would be lost, and told
   // twice, they would be 10.
   port.sw.run( 0.01 );
   startCounting();
   EXPECT_EQ( port.inUcast(), 5 );
}

TEST_F( IntfAccidents, theLargestFrameMayBeToldLate ) {
   auto const capabilities = port.sw.entity<Bridging::HwCapabilities>( "bridging/hwcapabilities" );
   // 0 stands for a size that hasn't been told yet.
   capabilities->frameSizeIs( 0 );
   startCounting();
   // The size comes, goes again and comes back as another one. The frames are sent just before
   // each change, so new settings must not cost what is still unread: 3 * 5.
   for( U32 const size : { 9236, 0, 10240 } ) {
      port.count( { { port.inUcastFrames, 5 } } );
      capabilities->frameSizeIs( size );
      // Time for audits as well, which must compare with the size of now and log nothing.
      port.sw.run( 100 );
   }
   EXPECT_EQ( port.inUcast(), 15 );
   // Compared with an empty list rather than asked for empty(), so that a failure prints the
   // messages.
   EXPECT_EQ( port.logs, std::vector<Vek::String>() );
}

// The registers are cleared by then.
TEST( IntfPlacement, waitsForAnswersOnTheirWay ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.start();
   port.sw.run( 3 );
   port.count( { { port.inUcastFrames, 5 } } );
   // No time passes from this request to the new genTime below, so the poll's answers arrive when
   // the map already tells of another generation.
   port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->enqueueRequestInc( 1 );
   auto const mapping = port.sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   auto its = port.sw.port( port.intf );
   // The place stays the same, and genTime alone says that the port has been set up anew. If the
   // agent dropped the answers for that, the 5 frames would be gone.
   its.genTime = port.sw.moment();
   mapping->portTmMapIs( port.sw.status()->systemPhyPortId( port.intf ), its );
   port.sw.run( 0.1 );
   EXPECT_EQ( port.inUcast(), 5 );
   // Waiting must end: the new generation is taken up once the answers are in.
   EXPECT_EQ( port.agent->intfStatus()->qualifiedIntf( port.intf ).portGenTime, its.genTime );
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 10 );
}

// As on some ports of older chips: reading a register doesn't clear it.
TEST( IntfRegisters, thatRunOnCountByWhatTheyRise ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.sw.status()->qsgmiiIdIs( port.intf, 7 );
   port.chip()->wordsIs( port.place( 0xa0 ), { 0 } );
   // The first read finds 7 and is where counting begins. With 100 and 5 more the register stands
   // at 112, and 112 - 7 = 105 are counted.
   port.count( { { port.inUcastFrames, 7 } } ); // before the agent came
   port.start();
   port.sw.run( 5 );
   U64 counted = 0;
   auto const modes = port.sw.entity<Uxo::HwConfig>( "hardware/uxo/config" );
   auto const polls = port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   // The cases follow one another on the same port, so each starts from the register values that
   // the one before has left. The totals are 105, 210, 315 and 320; lost is the part of a case's
   // 105 frames that can't be known.
   struct {
      char const * what;
      std::function<void()> happens;
      U64 lost = 0;
   } const cases[] = {
      { "is set up again in its place", [ & ] { modes->operationalModeIs( Uxo::largeFrame_ ); } },
      { "is nowhere for a while",
         [ & ] {
            auto const id = port.sw.status()->systemPhyPortId( port.intf );
            auto const core = port.sw.status()->coreMapDel( id );
            port.sw.run( 3 );
            port.sw.status()->coreMapIs( id, core );
         } },
      { "its chip is reset, and nobody knows yet",
         [ & ] {
            // A poll reads the 100 before the reset wipes them out. Afterwards the register is
            // lower than at the last read, which must be taken as a new start from 0 and not as a
            // fall: the 5 count in full.
            port.sw.run( 2 );
            // This resets the chip alone, while sw.reset() in the next case also lets the switch
            // know.
            port.chip()->reset();
            port.chip()->wordsIs( port.place( 0xa0 ), { 0 } );
            port.sw.run( 2 );
         } },
      { "its chip is reset",
         [ & ] {
            // The poll is asked for, but no time passes before the reset, so the 100 are gone
            // unread and 5 remain.
            polls->enqueueRequestInc( 1 );
            port.sw.reset( port.sw.port( port.intf ).fapId );
            port.chip()->wordsIs( port.place( 0xa0 ), { 0 } );
            port.sw.run( 5 );
         },
         100 },
   };
   for( auto const & [ what, happens, lost ] : cases ) {
      port.count( { { port.inUcastFrames, 100 } } );
      happens();
      port.count( { { port.inUcastFrames, 5 } } );
      port.sw.run( 5 );
      EXPECT_EQ( port.inUcast(), counted += 105 - lost ) << what;
   }
}

// Others are at work on the map of ports, and one of them seems to be where another one is.
TEST( IntfPlacement, waitsForAValidPortMap ) {
   PortOnSwitch port( Sim::Jericho2cA1, 2 );
   auto const status = port.sw.status();
   Nelto::IntfId const other = "Ethernet3/1";
   auto const place = status->nifPortId( other );
   port.start();
   port.sw.run( 3 );
   // While the map isn't valid, both interfaces seem to have the same registers. An agent that
   // believed it could give the 5 frames to the wrong one.
   status->portMapValidIs( false );
   status->nifPortIdIs( other, status->nifPortId( port.intf ) );
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 5 );
   // The right place is back before the map is called valid again; in the other order the agent
   // could act on the false one.
   status->nifPortIdIs( other, place );
   status->portMapValidIs( true );
   port.sw.run( 3 );
   EXPECT_EQ( port.inUcast(), 5 );
   EXPECT_EQ(
      port.agent->allEthIntfCounters()->counter( other ).intfStatistics.counter[ IntfStatistics::inUcastPkts ], 0 );
}

// It comes to where another one has counted, and nobody has read that since.
TEST( IntfPlacement, takesNothingFromTheFormerPort ) {
   for( auto const revision : { Sim::JerichoB0, Sim::Jericho2B0 } ) {
      PortOnSwitch port( revision, 2 );
      port.start();
      port.sw.run( 3 );
      auto const status = port.sw.status();
      Nelto::IntfId const other = "Ethernet3/1";
      // Noted before the move, after which the status tells another place for it.
      auto const place = status->nifPortId( other );
      auto const serdes = status->primarySerdes( other );
      Chip::Place const at = Chip::place( InterfaceRegister( port.inUcastFrames, 1 ), static_cast<U32>( place ) );
      // Counted by place and not by port, since both ports have this place in turn. No time runs
      // before the next one comes, so these 1000 are unread.
      port.chip()->countInc( at, 1000 );
      port.sw.move( other );
      for( U32 step = 0; step != 2; ++step ) // the second changes only its generation
         port.sw.change( [ & ] {
            auto its = port.sw.port( port.intf );
            its.genTime = port.sw.moment();
            port.sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" )
               ->portTmMapIs( status->systemPhyPortId( port.intf ), its );
            status->nifPortIdIs( port.intf, place );
            status->primarySerdesIs( port.intf, serdes );
         } );
      // Time to take up the port and to read what is left there, so that the 5 below are told
      // apart from the 1000.
      port.sw.run( 6 );
      port.chip()->countInc( at, 5 );
      port.sw.run( 3 );
      EXPECT_EQ( port.inUcast(), 5 );
   }
}

// What its last poll has brought would be told with the next one.
TEST( IntfPlacement, leavesTheDiscardsOfASwappedCard ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.start();
   port.sw.run( 6 );
   auto const discards = [ & ] { return port.published().intfStatistics.counter[ IntfStatistics::inDiscards ]; };
   auto const discard = [ & ]( U64 packets ) {
      port.chip()->countInc(
         Chip::place( InterfaceRegister( Hardware::Kora::nbiIndiscardPort_, 1 ), 0, 0, port.number ), packets );
      // The frames go along as a signal: once they show, the poll that read the discards is in.
      port.count( { { port.inUcastFrames, 7 } } );
   };
   discard( 50 );
   // Small steps stop right after that poll, when the 50 discards have been read and not yet told.
   // A longer run would tell them before the card is swapped.
   while( !port.inUcast() )
      port.sw.run( 0.01 );
   auto slot = port.sw.status()->slotInfo( "Linecard3" );
   slot.cardGenIdTime = port.sw.moment();
   port.sw.change( [ & ] { port.sw.status()->slotInfoIs( "Linecard3", slot ); } );
   port.sw.run( 6 );
   // The 50 were those of the former card. Kept, they would make 53 of the 3 that follow.
   EXPECT_EQ( discards(), 0 );
   discard( 3 );
   port.sw.run( 6 );
   EXPECT_EQ( discards(), 3 );
}

// There is nothing of the former port left by then.
TEST( IntfPlacement, countsFromTheResetOfAChipThatItHasYetToRead ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.start();
   port.sw.run( 3 );
   port.sw.move( port.intf );
   // Move and reset reach the agent together. A first read at a new place is otherwise taken for
   // what others have left, but after a reset the register began at 0, so these 5 belong to the
   // port.
   port.sw.reset( port.sw.port( port.intf ).fapId );
   auto const number = static_cast<U32>( port.sw.status()->nifPortId( port.intf ) );
   port.chip()->countInc( Chip::place( InterfaceRegister( port.inUcastFrames, 1 ), number ), 5 );
   port.sw.run( 3 );
   EXPECT_EQ( port.inUcast(), 5 );
}

TEST_F( IntfAccidents, aPortThatIsNotAskedCountsNothing ) {
   startCounting();
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   auto const configs = port.sw.entity<Interface::AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" );
   // The config is kept to be put back as it was. Without it the port isn't polled, yet its count
   // stays as told and later goes on from 5.
   auto const config = configs->intfConfigDel( port.intf );
   port.sw.run( 6 );
   EXPECT_EQ( port.inUcast(), 5 );
   configs->intfConfigIs( port.intf, config );
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 10 );
}

// Large frames are counted in two registers, which may be read in different polls.
TEST_F( IntfAccidents, aLargeFrameIsOfOneSize ) {
   startCounting();
   // 0x58 holds the frames up to 1522 octets, and 0x4a those and the larger ones. After this poll
   // the difference would be 0 - 3, which must not wrap around; with the 4 of the next it is 4 - 3
   // = 1.
   port.count( { { 0x58, 3 } } );
   port.sw.run( 2 );
   port.count( { { 0x4a, 4 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.published().ethStatistics.counter[ EthStatistics::in1024To1522OctetFrames ], 3 );
   EXPECT_EQ( port.published().ethStatistics.counter[ EthStatistics::in1523ToMaxOctetFrames ], 1 );
}

TEST_F( IntfAccidents, requestsLeaveTheBatchUnderWayAlone ) {
   startCounting();
   auto const requests = port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   port.count( { { port.inUcastFrames, 5 } } );
   requests->processRequestInc( 1 ); // there is none
   requests->enqueueRequestInc( 1 );
   port.sw.run( 0.01 );
   port.count( { { port.inUcastFrames, 5 } } );
   requests->enqueueRequestInc( 1 );
   // No time passes from the second request to the check, so the first batch may show its 5 and
   // nothing else. The later 5 wait for the regular poll.
   requests->processRequestInc( 1 );
   EXPECT_EQ( port.inUcast(), 5 );
   port.sw.run( 2.1 );
   EXPECT_EQ( port.inUcast(), 10 );
}

TEST_F( IntfAccidents, aMisprogrammedPortIsSetUpAgain ) {
   startCounting();
   Chip::Place const ctrl = port.place( 0xa1 );
   auto const right = port.chip()->words( ctrl );
   // That is 20481. The test can't go on without the word, as right[ 0 ] is used below.
   ASSERT_EQ( right, std::vector<U32>{ 1 | 10240 << 1 } );
   // Clears the lowest bit and leaves the size, which gives 20480.
   port.chip()->wordsIs( ctrl, { right[ 0 ] & ~1u } );
   port.sw.run( 31 ); // from the first audit on
   // One audit that finds the port wrong isn't enough for a message; the next has to confirm it.
   EXPECT_TRUE( port.logs.empty() );
   port.count( { { port.inUcastFrames, 5 } } );
   port.chip()->errorIs( ctrl, 7, 1 ); // and again, when that fails
   port.sw.run( 10 );
   EXPECT_EQ( port.logs,
      ( std::vector<Vek::String>{
         "KORA_COUNTER_INTF_MIB_MISPROGRAMMED: Misprogrammed MIB counters for interface Ethernet3/1" } ) );
   EXPECT_EQ( port.chip()->words( ctrl ), right );
   port.sw.run( 200 );
   // One message for one incident, although the repair took more than one attempt.
   EXPECT_EQ( port.logs.size(), 1 );
   EXPECT_EQ( port.inUcast(), 5 );
}

// Chips answer some commands with errors that mean nothing.
TEST_F( IntfAccidents, aToleratedErrorCostsNothing ) {
   // Set before the start, so that setting up the port meets it. Were it taken for a failure, as 7
   // is above, the port would not count the 5 frames.
   port.chip()->errorIs( port.place( 0xa1 ), 213 );
   startCounting();
   port.count( { { port.inUcastFrames, 5 } } );
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 5 );
}

TEST_F( IntfAccidents, aMisprogrammedPortIsRepairedWithoutPolls ) {
   startCounting();
   // 0 turns polls off. Audits and repairs must not depend on them.
   port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->pollIntervalIs( 0 );
   Chip::Place const ctrl = port.place( 0xa1 );
   auto const right = port.chip()->words( ctrl );
   port.chip()->wordsIs( ctrl, { right[ 0 ] & ~1u } );
   port.sw.run( 100 );
   EXPECT_EQ( port.logs.size(), 1 );
   EXPECT_EQ( port.chip()->words( ctrl ), right );
}

// Another period begins while a poll is on its way.
TEST_F( IntfAccidents, statisticsOfPollsHoldWhatWasMeasured ) {
   startCounting();
   auto const polls = port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   polls->enqueueRequestInc( 1 );
   // The period changes before any time has run for the poll just asked for.
   polls->pollIntervalIs( 1 );
   port.sw.run( 10 );
   auto const its = port.agent->counterInterfaceSm()->statTrackers();
   EXPECT_GT( its->schanAccelExecTime->numEvents(), 5 );
   // Less than a second: a measure that ran from one poll to the next would be about as long as
   // the period.
   EXPECT_LT( its->schanAccelExecTime->maxNs(), 1'000'000'000 );
}

TEST_F( IntfAccidents, interfacesComeAndGo ) {
   startCounting();
   port.count( { { port.inUcastFrames, 5 } } );
   auto const statuses = port.sw.entity<Interface::AllEthPhyIntfStatusDir>( "interface/status/eth/phy/all" );
   statuses->intfStatusIs( port.intf, Vek::make<Interface::EthPhyIntfStatus>() ); // another object, the same port
   port.sw.run( 2 );
   EXPECT_EQ( port.inUcast(), 5 );

   auto const writer =
      port.sw.entity<Interface::EthIntfCounterWriterStatus>( "interface/ethIntfCounter/writerStatus/KoraCounters" );
   EXPECT_TRUE( writer->intf( port.intf ) );
   port.stop();
   // No agent hears of this. The next one has to find out at its start, from what the former has
   // left, and clear away the count, the writer's entry and the place.
   statuses->intfStatusDel( port.intf ); // while nobody is there
   port.start();
   EXPECT_FALSE( port.agent->allEthIntfCounters()->counterHas( port.intf ) );
   EXPECT_FALSE( writer->intfHas( port.intf ) );
   EXPECT_FALSE( port.agent->intfStatus()->qualifiedIntfHas( port.intf ) );
}

} // namespace
} // namespace KoraCounters
