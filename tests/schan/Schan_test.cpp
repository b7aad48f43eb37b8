/*
 * Tests how S-channel commands travel from a ring to a simulated chip and back, and how the record
 * of which coprocessor serves which FAP is kept. SchanTest is itself the port: a command that a
 * ring runs arrives in its execute, which notes the address and passes the command to one of two
 * chips. Posting or announcing a batch runs nothing yet; commands run in pass(), so tests check
 * the state before and after a pass. LiteRingTest reads answers through the pointers it got when
 * enqueuing, while CmdRingTest gets whole batches back through a status queue and lets a helper
 * judge the failures.
 */
#include "schan/Schan.h"

#include "hardware/Registers.h"
#include "sim/Chip.h"

#include <gtest/gtest.h>

using namespace SchanAccel;
using Hardware::Kora::FapRevision;
using Sim::Chip;
using Vek::make;
using Vek::Ptr;

namespace {

void pass() { // one pass of the loop
   Vek::activityManager().runOnce();
}

Fapmask mask( std::initializer_list<U32> faps ) {
   Fapmask mask;
   for( U32 const fap : faps )
      mask.set( fap );
   return mask;
}

struct SchanTest : testing::Test, CopPort {
   SchanTest() {
      // The port is registered for the length of one test, and the destructor takes it away so
      // that nothing can call a fixture that is gone. Coprocessor 2 serves FAPs 5 and 6 from the
      // start; a FAP such as 7 stays unserved unless a test adds it.
      copPortIs( this );
      status->coprocessorIs( 2, mask( { 5, 6 } ) );
   }

   ~SchanTest() override { copPortIs( nullptr ); }

   bool execute( FapId fap, U32 const * command, U32 words, U32 * response, U32 responseWords ) override {
      // Noted before the chip gets the command, so ran also lists commands that the chip fails to
      // answer.
      ran.push_back( command[ 1 ] );
      return ( fap == 5 ? old : young )->execute( fap, command, words, response, responseWords );
   }

   static Ptr<Chip> chip( FapRevision revision ) {
      auto const chip = make<Chip>( revision );
      // Otherwise an access to a vanished chip would end the test process instead of making the
      // command fail.
      chip->terminateOnHardwareRemovalIs( false );
      return chip;
   }

   Ptr<Chip> const old = chip( FapRevision::fapRevAradB1() );       // FAP 5
   Ptr<Chip> const young = chip( FapRevision::fapRevJericho2B0() ); // FAP 6
   Ptr<CoprocessorStatus> const status = make<CoprocessorStatus>( "status" );
   std::vector<U32> ran; // addresses
};

TEST( Command, headerByFormat ) {
   // Both formats keep the opcode from bit 26 and the access type from bit 14, but the block
   // starts at bit 20 in format 3 and at bit 19 in format 4, where it is one bit wider. Block bits
   // that don't fit are dropped and must not spill into the opcode: 0x2b5 becomes 0x35 in seven
   // bits, and 0x45 becomes 0x05 in six.
   struct {
      U32 format, opcode, block, accessType, words, header;
   } const cases[] = {
      { 3, fifoRead, 0x21, 5, 4, 0xaa114200 },
      { 4, fifoRead, 0x21, 5, 4, 0xa9094200 },
      { 4, readRegister, 0x2b, 10, 0, 11u << 26 | 0x2b << 19 | 10 << 14 },
      { 4, readRegister, 0x2b5, 0, 0, 11u << 26 | 0x35 << 19 },
      { 3, readMemory, 0x45, 0, 0, 7u << 26 | 0x05 << 20 },
   };
   for( auto const & c : cases )
      EXPECT_EQ( commandHeader( c.format, c.opcode, c.block, c.accessType, c.words ), c.header );
}

TEST( Registers, fieldsKeepToTheirBits ) {
   U32 word = 0xffffffff;
   Hardware::CmicFifoRdDmaCfg config( Hardware::chipType9_, &word, 4, false, 3 );
   // The value is one bit too wide for its eight-bit field. Just 0x03 may land in bits 8 to 15,
   // which turns 0xffffffff into 0xffff03ff and leaves the neighbouring fields at all ones.
   config.beatCountIs( 0x103 );
   EXPECT_EQ( word, 0xffff03ff );
   EXPECT_EQ( config.beatCount(), 3 );
   EXPECT_EQ( config.timeoutCount(), 0xffff );

   auto const mode = std::make_shared<Hardware::MibCounterCtrl::WithStorage>( Hardware::chipType9_ );
   // The size starts at bit 1, so the raw word is 10240 << 1 and enable still reads 0.
   mode->cntmaxsizeIs( 10240 );
   EXPECT_EQ( mode->cntmaxsize(), 10240 );
   EXPECT_EQ( mode->enable(), 0 );
   std::shared_ptr<AsicUtils::ChipAsicBase> const base = mode;
   EXPECT_FALSE( std::dynamic_pointer_cast<Hardware::CntMaxSize>( base ) );
   EXPECT_EQ( *base->data(), 10240 << 1 );
}

TEST( FapId, isBounded ) {
   EXPECT_TRUE( FapId( 128 ).isNull() );
   EXPECT_THROW( FapId( 129 ), Vek::RangeException );
   // 261 cut to eight bits would be 5, a valid FAP, so the range check has to come before any
   // narrowing.
   EXPECT_THROW( FapId( 256 + 5 ), Vek::RangeException );
   EXPECT_THROW( FapId( Hardware::Kora::FapId( 129 ) ), Vek::RangeException );
}

// A FAP that two coprocessors claim for a moment must never be seen in two masks.
TEST_F( SchanTest, aFapMovesBetweenCoprocessors ) {
   struct Listener : Vek::Entity {
      explicit Listener( Ptr<ValidCop> const & cops )
         : cops( cops, this, { { ValidCop::fapmaskAttr, &Listener::look } } ) {}

      // Runs on each change of the masks, so it also sees the states between two steps of a move,
      // which the checks in the test body would miss.
      void look() {
         U32 all = 0;
         for( auto const & [ cop, mask ] : cops->fapmask() )
            all += mask.has( 5 );
         EXPECT_LE( all, 1 );
      }

      Vek::Watch<ValidCop> cops;
   };

   auto const cops = validCopFactory();
   auto const listener = make<Listener>( cops );
   auto const manager = make<SchanLiteRingManagerSm>( "manager", 8, 4096, 128, status, cops );
   EXPECT_EQ( cops->fapmask( 2 ), mask( { 5, 6 } ) );
   // For a moment coprocessors 2 and 3 both claim FAP 5, until the next line takes it from 2.
   // Further down, 1 claims it before 3 is deleted, which tries the same overlap with a removal at
   // the end.
   status->coprocessorIs( 3, mask( { 5 } ) );
   status->coprocessorIs( 2, mask( { 6 } ) );
   EXPECT_EQ( cops->fapmask( 3 ), mask( { 5 } ) );
   EXPECT_EQ( cops->fapmask( 2 ), mask( { 6 } ) );
   status->coprocessorIs( 1, mask( { 5, 7 } ) );
   status->coprocessorDel( 3 );
   EXPECT_EQ( cops->fapmask( 1 ), mask( { 5, 7 } ) );
   status->coprocessorDelAll();
   EXPECT_EQ( cops->fapmasks(), 0 );
}

TEST_F( SchanTest, statusFollowsTheLog ) {
   auto const log = make<CoprocessorStatusAttrLog>( "chipaccel" );
   log->coprocessorIs( 1, mask( { 3 } ) );
   // Made after the log has an entry, so it has to copy what is already there as well as follow
   // later changes.
   auto const adapter = make<CoprocessorStatusAttrLogAdapterSm>( log, status );
   EXPECT_EQ( status->coprocessors(), 1 );
   EXPECT_TRUE( status->serves( 3 ) );
   log->coprocessorDelAll();
   EXPECT_EQ( status->coprocessors(), 0 );
}

struct LiteRingTest : SchanTest {
   // Enqueues one read and returns the place where its answer will appear, or null if the ring
   // refuses it. The answer takes words + 1 words because a header comes first, so the data starts
   // at index 1.
   U32 const * read( Chip::Place const & place, U32 fap, U32 words = 2 ) {
      U32 const format = fap == 5 ? 3 : 4;
      U32 const command[] = { commandHeader(
                                 format, place.isTable ? readMemory : readRegister, place.block, place.accessType ),
         place.address };
      return ring->enqmsg( command, 2, words + 1, fap, format );
   }

   Ptr<SchanLiteRingManagerSm> const manager =
      make<SchanLiteRingManagerSm>( "manager", 8, 4096, 128, status, validCopFactory() );
   Ptr<SchanLiteRing> const ring = SchanLiteRing::SchanLiteRingIs( "ring", manager, manager->validCop() );
};

TEST_F( LiteRingTest, oneBatch ) {
   Chip::Place const memory{ 0x25, 0, 7, true };
   Chip::Place const reg{ 0x45, 10, 7, false };
   old->wordsIs( memory, { 1, 2, 3 } );
   young->wordsIs( reg, { 4 } );

   EXPECT_FALSE( ring->ready() );
   ring->prepare();
   U32 const * const first = read( memory, 5, 3 );
   U32 const * const second = read( reg, 6 );
   EXPECT_FALSE( read( reg, 7 ) ) << "no coprocessor serves it";
   ring->post();
   EXPECT_EQ( ring->state(), 2 );
   EXPECT_FALSE( ring->ready() );
   // Has no effect while a batch is posted: the ring opens for new commands after reclaim.
   ring->prepare();
   EXPECT_FALSE( read( reg, 6 ) ) << "a batch is posted";

   pass();
   ASSERT_TRUE( ring->ready() );
   // The header of an answer carries the opcode of its command plus one, 8 for a memory read (7)
   // and 12 for a register read (11). The register was given one word, so the second word asked
   // for reads as 0.
   EXPECT_EQ( std::vector<U32>( first, first + 4 ), ( std::vector<U32>{ 8u << 26, 1, 2, 3 } ) );
   EXPECT_EQ( std::vector<U32>( second, second + 3 ), ( std::vector<U32>{ 12u << 26, 4, 0 } ) );
   ring->reclaim();
   EXPECT_EQ( ring->state(), 0 );
   EXPECT_FALSE( ring->ready() );

   ring->prepare();
   ring->post(); // empty
   pass();
   EXPECT_TRUE( ring->ready() );
}

TEST_F( LiteRingTest, answersStayInPlaceHoweverManyTheyAre ) {
   constexpr U32 reads = 5000;
   // The pointers are kept until all reads are enqueued, so the ring must not move earlier answers
   // as it grows. The second round reuses the ring with values one higher, so an answer left over
   // from the first would be noticed.
   for( U32 round = 0; round != 2; ++round ) {
      ring->prepare();
      std::vector<U32 const *> answers;
      for( U32 i = 0; i != reads; ++i ) {
         young->wordsIs( { 1, 0, i, false }, { i + round } );
         answers.push_back( read( { 1, 0, i, false }, 6, 1 + i % 32 ) );
      }
      ring->post();
      pass();
      for( U32 i = 0; i != reads; ++i )
         ASSERT_EQ( answers[ i ][ 1 ], i + round );
      ring->reclaim();
   }
}

TEST_F( LiteRingTest, aVanishedChipAnswersWithAnError ) {
   young->wordsIs( { 1, 0, 1, false }, { 77 } );
   young->wordsIs( { 1, 0, 2, false }, { 78 } );
   // Accesses are numbered from accesses(): the next one still works and those after it fail, so
   // the first read gets 77 and the second gets a header with bit 6 set.
   young->goneIs( young->accesses() + 1 );
   ring->prepare();
   U32 const * const there = read( { 1, 0, 1, false }, 6 );
   U32 const * const gone = read( { 1, 0, 2, false }, 6 );
   ring->post();
   pass();
   ASSERT_TRUE( ring->ready() );
   EXPECT_EQ( there[ 1 ], 77 );
   EXPECT_EQ( gone[ 0 ], 12u << 26 | 1u << 6 );
   EXPECT_EQ( gone[ 1 ], 0 );
}

TEST_F( LiteRingTest, commandsWaitForThePort ) {
   copPortIs( nullptr );
   ring->prepare();
   // Even an empty batch needs the port before it counts as done. After a pass without one, the
   // ring tries again when portRetryDelay is over, hence the sleep before the second pass.
   ring->post();
   pass();
   EXPECT_FALSE( ring->ready() );
   copPortIs( this );
   Vek::System::sleep( portRetryDelay );
   pass();
   EXPECT_TRUE( ring->ready() );
}

TEST_F( LiteRingTest, aBatchTakenBackIsNotRun ) {
   ring->prepare();
   read( { 1, 0, 1, false }, 6 );
   ring->post();
   // Reclaiming before the pass withdraws the batch, so the command never reaches the port and the
   // ring doesn't become ready.
   ring->reclaim();
   pass();
   EXPECT_TRUE( ran.empty() );
   EXPECT_FALSE( ring->ready() );
}

struct Cmd : SchanCmd {
   explicit Cmd( U32 address, U32 fap = 6 ) : address( address ), fap( fap ) {}

   FapId fapId() const override { return fap; }

   U32 request( U32 * words ) const override {
      words[ 0 ] = commandHeader( 4, readRegister, 1, 0 );
      words[ 1 ] = address;
      return 2;
   }

   void responseIs( U32 const * words, bool its ) override {
      // Word 0 is the header of the answer.
      data = words[ 1 ];
      success = its;
   }

   U32 const address;
   U32 const fap;
   U32 data = 0;
   bool success = false;
};

struct Helper : SchanErrorHelper {
   U32 handleError( AccelErrorState const & error, Ptr<SchanCmds> const &, Ptr<SchanCmd> const & ) override {
      // Error 213 costs just the command that met it; any other error ends the batch.
      codes.push_back( error.code );
      return error.code == 213 ? tolerated : failsBatch;
   }

   std::vector<U32> codes;
};

struct CmdRingTest : SchanTest {
   struct Ring : Vek::Entity {
      Ring()
         : status( make<CmdRingStatus>(), this, { { CmdRingStatus::cmdsCompletedAttr, &Ring::handleCompleted } } ) {}

      // Empties the whole queue before it reports the version as dequeued. The waiting batch is
      // taken out of next first, so it is announced once.
      void handleCompleted() {
         while( status->cmdsCompleteds() ) {
            CmdsStatus completed = status->cmdsCompletedDeq();
            while( auto const batch = completed.cmdBatchDeq() )
               back.push_back( batch );
         }
         config->dequeueVersionIs( status->version() );
         if( auto const batch = std::exchange( next, nullptr ) )
            announce( batch );
      }

      void announce( Ptr<SchanCmds> const & batch ) {
         // The batch is queued before the version goes up, so the version never counts a batch
         // that isn't there yet.
         config->cmdBatchEnq( batch );
         config->enqueueVersionInc( 1 );
      }

      Ptr<CmdRingConfig> const config = make<CmdRingConfig>();
      Vek::Watch<CmdRingStatus> status;
      std::vector<Ptr<SchanCmds>> back;
      Ptr<SchanCmds> next; // announced by the next completion
   };

   CmdRingTest() {
      auto const pairs = cmdRingConfigStatusPairsFactory( "pairs" );
      // The order in which the pairs are added decides which ring is served first, whichever ring
      // announces first.
      for( auto const & ring : { first, second } ) {
         pairs->configEnq( ring->config );
         pairs->statusIs( ring->config, ring->status );
      }
      auto const clock = Vek::activityManager().clock();
      sm = make<CmdRingSm>(
         "sm", pairs, status, attached, make<SchanAccelCmdRing>( "CmdRing", 6664, 0, 0 ), clock, clock, 17 );
      sm->errorHelperIs( helper );
      pass();
   }

   static Ptr<SchanCmds> batch( std::initializer_list<Ptr<Cmd>> cmds ) {
      auto const batch = make<SchanCmds>();
      for( auto const & cmd : cmds )
         batch->cmdEnq( cmd );
      return batch;
   }

   Ptr<Ring> const first = make<Ring>();
   Ptr<Ring> const second = make<Ring>();
   Ptr<CoprocessorStatus> const attached = make<CoprocessorStatus>( "attached" );
   Ptr<Helper> const helper = make<Helper>();
   Ptr<CmdRingSm> sm;
};

TEST_F( CmdRingTest, batchesComeBackInOrderOnALaterPass ) {
   EXPECT_EQ( attached->coprocessor( 2 ), mask( { 5, 6 } ) );
   young->wordsIs( { 1, 0, 2, false }, { 22 } );
   auto const two = make<Cmd>( 2 );
   auto const a = batch( { make<Cmd>( 1 ), two } );
   auto const b = batch( { make<Cmd>( 3 ) } );
   auto const c = batch( { make<Cmd>( 4 ) } );
   auto const d = batch( { make<Cmd>( 5 ) } );
   second->announce( c );
   first->announce( a );
   first->announce( b );
   // Announced from inside the completion of a and b, so it has to wait for the next pass; ran
   // stops at 4 in this one.
   first->next = d;
   EXPECT_TRUE( ran.empty() );
   pass();
   EXPECT_EQ( ran, ( std::vector<U32>{ 1, 2, 3, 4 } ) ) << "the first ring goes first";
   EXPECT_EQ( first->back, ( std::vector{ a, b } ) );
   EXPECT_EQ( second->back, std::vector{ c } );
   EXPECT_EQ( two->data, 22 );
   EXPECT_TRUE( two->success );
   EXPECT_EQ( first->config->dequeueVersion(), 2 );
   pass();
   EXPECT_EQ( first->back.back(), d );
}

TEST_F( CmdRingTest, theHelperDecidesWhatAFailureMeans ) {
   // Address 1 fails but is tolerated, so 2 still runs. Address 3 fails the batch, so 4 is never
   // sent. FAP 7 has no coprocessor, so 9 doesn't reach the port, while 10 does and finds its chip
   // gone; both count as noAnswer. All three batches come back nevertheless.
   young->errorIs( { 1, 0, 1, false }, 213 );
   young->errorIs( { 1, 0, 3, false }, 111 );
   std::vector<Ptr<Cmd>> cmds;
   auto const all = make<SchanCmds>();
   for( U32 address = 1; address != 5; ++address ) {
      cmds.push_back( make<Cmd>( address ) );
      all->cmdEnq( cmds.back() );
   }
   auto const unserved = make<Cmd>( 9, 7 );
   auto const vanished = make<Cmd>( 10, 5 );
   old->goneIs( 0 );
   first->announce( all );
   first->announce( batch( { unserved } ) );
   first->announce( batch( { vanished } ) );
   pass();
   EXPECT_EQ( first->back.size(), 3 );
   EXPECT_EQ( ran, ( std::vector<U32>{ 1, 2, 3, 10 } ) );
   EXPECT_EQ( helper->codes, ( std::vector<U32>{ 213, 111, AccelErrorState::noAnswer, AccelErrorState::noAnswer } ) );
   EXPECT_FALSE( cmds[ 0 ]->success );
   EXPECT_TRUE( cmds[ 1 ]->success );
   EXPECT_FALSE( cmds[ 2 ]->success );
   EXPECT_FALSE( cmds[ 3 ]->success );
}

TEST_F( CmdRingTest, aPassRunsWhatTheRingHolds ) {
   // The ring is made with 6664 bytes, or 1666 words of four bytes. At two words a command, 833
   // batches fit into the first pass and the other 167 follow in the second.
   constexpr U32 batches = 1000; // of two words; the ring holds 1666
   for( U32 i = 0; i != batches; ++i )
      first->announce( batch( { make<Cmd>( i ) } ) );
   pass();
   EXPECT_EQ( first->back.size(), 833 );
   pass();
   EXPECT_EQ( first->back.size(), batches );
}

} // namespace
