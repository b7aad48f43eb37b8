/*
 * Follows register accesses from the agent's side to a simulated chip and back. Commands go in
 * batches into ringConfig, the ring carries them to the chip through CopPort, and their results
 * can be seen once the activity loop has run. Readiness joins which chips are known with which are
 * served, and writes the outcome to ready and required. The shadow keeps what was written through
 * it and uses the same ring to put it on the chip, at once or again on request.
 */
#include "kora/SchanAccess.h"
#include "sim/Chip.h"

#include <gtest/gtest.h>

using namespace Hardware;
using namespace Hardware::Kora;
using namespace Hardware::Kora::SchanAccelShadow;
using SchanAccel::Fapmask;
using Sim::Chip;

namespace {

constexpr U32 fap = 3;
FapRevision const revision = FapRevision::fapRevJericho2B0();

Fapmask maskOf( std::initializer_list<U32> faps ) {
   Fapmask mask;
   for( U32 const each : faps )
      mask.set( each );
   return mask;
}

// A chip behind the command ring, and the agent's side of it up to the shadow.
struct SchanAccessTest : testing::Test {
   // CopPort gets the chip before the ring is made, and the ring's configuration is entered before
   // the status that is filed under it.
   SchanAccessTest() {
      SchanAccel::CopPort::copPortIs( chip.get() );
      pairs->configEnq( ringConfig );
      pairs->statusIs( ringConfig, ringStatus );
      ring = Vek::make<SchanAccel::CmdRingSm>( "CmdRingSm", pairs, status, Vek::make<SchanAccel::CoprocessorStatus>(),
         Vek::make<SchanAccel::SchanAccelCmdRing>( "CmdRing", 6664, 0, 0 ), Vek::activityManager().clock(),
         Vek::activityManager().clock(), 17 );
      // Only one chip is described, while the coprocessor serves two. The tests of readiness build
      // on this difference.
      info->fapInfoIs( { "Fap3/0", fap, revision, 2, 1 } );
      status->coprocessorIs( 0, maskOf( { fap, fap + 1 } ) );
   }

   // CopPort is static and was given a bare pointer, which must not outlast the chip.
   ~SchanAccessTest() override { SchanAccel::CopPort::copPortIs( nullptr ); }

   static void run() {
      while( Vek::activityManager().runOnce() ) {
      }
   }

   // Puts all commands into one batch, raises the version by one for it, and returns when the loop
   // has no more to do. Results can be read from the commands right away.
   void run( std::initializer_list<Vek::Ptr<SchanAccel::SchanCmd>> commands ) {
      auto const batch = Vek::make<SchanAccel::SchanCmds>();
      for( auto const & command : commands )
         batch->cmdEnq( command );
      ringConfig->cmdBatchEnq( batch );
      ringConfig->enqueueVersionInc( 1 );
      run();
   }

   Vek::Ptr<Chip> const chip = Vek::make<Chip>( revision );
   // What the coprocessor serves goes in here, and what is found ready comes out in the next one.
   Vek::Ptr<SchanAccel::CoprocessorStatus> const status = Vek::make<SchanAccel::CoprocessorStatus>();
   Vek::Ptr<SchanAccel::CoprocessorStatus> const ready = Vek::make<SchanAccel::CoprocessorStatus>();
   Vek::Ptr<CoprocessorAssociatedInfo> const info = Vek::make<CoprocessorAssociatedInfo>();
   Vek::Ptr<KoraCmdletRequiredStatus> const required = Vek::make<KoraCmdletRequiredStatus>();
   Vek::Ptr<SchanAccel::CmdRingConfigStatusPairs> const pairs = SchanAccel::cmdRingConfigStatusPairsFactory( "" );
   Vek::Ptr<SchanAccel::CmdRingConfig> const ringConfig = Vek::make<SchanAccel::CmdRingConfig>();
   Vek::Ptr<SchanAccel::CmdRingStatus> const ringStatus = Vek::make<SchanAccel::CmdRingStatus>();
   Vek::Ptr<SchanAccel::CmdRingSm> ring;
};

struct ShadowTest : SchanAccessTest {
   // Asks the chip itself, past ring and shadow. The answer is empty for a register that was never
   // written or was lost in a reset.
   std::vector<U32> onChip( RegId const & reg ) const {
      return chip->words( { reg.dstBlock, reg.accessType, reg.address, reg.isTable } );
   }

   // The second differs from the first in a single number, and the third only in being no table. A
   // restore that matches too much would show on one of them.
   RegId const table{ fap, 2, 64, 5, true };
   RegId const other{ fap, 2, 65, 5, true };
   RegId const reg{ fap, 2, 64, 5, false };

   // Made before the shadow, since it fills required, which the shadow is given. Members are built
   // in the order in which they are declared.
   Vek::Ptr<CoprocessorReadinessSm> const readiness =
      Vek::make<CoprocessorReadinessSm>( status, info, ready, required );
   Vek::Ptr<ShadowConfig> const config = Vek::make<ShadowConfig>();
   Vek::Ptr<ShadowStatus> const shadowStatus = Vek::make<ShadowStatus>();
   Vek::Ptr<DownloadRequest> const request = downloadRequestFactory();
   Vek::Ptr<BypassHardware> const bypass = bypassHardwareFactory();
   Vek::Ptr<SchanAccelShadowSm> const shadow =
      Vek::make<SchanAccelShadowSm>( config, shadowStatus, 4096, ringConfig, ringStatus, required, request, bypass );
};

} // namespace

TEST_F( SchanAccessTest, AWriteTakesTheImageAsItWasAndAReadFillsIt ) {
   auto const image = std::make_shared<MibCounterCtrl::WithStorage>( revision.chipType() );
   image->cntmaxsizeIs( 10240 );
   // The command must keep its own copy: the image is set to 0 before anything is sent, and yet
   // 10240 has to reach the chip. The read shares the image and brings the value back into it.
   auto const write = SchanFapWriteCmd::SchanFapWriteCmdIs( fap, revision, { 7 }, image );
   image->cntmaxsizeIs( 0 );
   auto const read = Vek::make<SchanFapReadCmd>( fap, revision, SchanInfo{ 7 }, image );
   // The write went to 7, so 8 must still read as 0.
   auto const otherPort = Vek::make<SchanFapReadCmd>(
      fap, revision, SchanInfo{ 8 }, std::make_shared<MibCounterCtrl::WithStorage>( revision.chipType() ) );
   run( { write, read, otherPort } );
   EXPECT_TRUE( read->success() );
   EXPECT_EQ( image->cntmaxsize(), 10240 );
   EXPECT_EQ( *otherPort->asicUtilsObj()->data(), 0 );

   // Set before the chip vanishes. It is gone from its current number of accesses on, so the very
   // next one fails.
   chip->terminateOnHardwareRemovalIs( false );
   chip->goneIs( chip->accesses() );
   // The same command is sent again, so its earlier success must be taken back too.
   run( { read } );
   EXPECT_FALSE( read->success() );
   EXPECT_EQ( image->cntmaxsize(), 10240 ) << "a failed read leaves the image alone";
}

TEST_F( SchanAccessTest, FapsAreReadyWhenKnownAndServed ) {
   // Chip and coprocessor were entered before this was made, so it has to take in what is already
   // there and not just later changes.
   auto const readiness = Vek::make<CoprocessorReadinessSm>( status, info, ready, required );
   EXPECT_EQ( required->fapInfos(), 1 );
   EXPECT_EQ( required->fapIdForFapName( "Fap3/0" ), fap );
   EXPECT_TRUE( required->fapIdForFapName( "Fap3/1" ).isNull() );
   // The second chip is served but not described yet, so it isn't ready.
   EXPECT_EQ( ready->coprocessor( 0 ), maskOf( { fap } ) );

   info->fapInfoIs( { "Fap3/1", fap + 1, revision, 2, 1 } );
   // The same chip with a new generation replaces its entry and doesn't add one.
   info->fapInfoIs( { "Fap3/0", fap, revision, 2, 2 } );
   EXPECT_EQ( required->fapInfo( fap ).genId, 2 );
   EXPECT_EQ( ready->coprocessor( 0 ), maskOf( { fap, fap + 1 } ) );

   // Now each chip lacks one half: the first is known but no longer served, the second is served
   // but no longer known. Neither is ready, and required lists neither.
   status->coprocessorIs( 0, maskOf( { fap + 1 } ) );
   info->fapInfoDel( fap + 1 );
   EXPECT_EQ( required->fapInfos(), 0 );
   EXPECT_TRUE( ready->coprocessor( 0 ).empty() );
}

TEST_F( ShadowTest, KeepsWhatWasWrittenWhileTheHardwareIsBypassed ) {
   bypass->enabledIs( true );
   config->regIs( table, { 1 } );
   run();
   EXPECT_TRUE( onChip( table ).empty() );

   bypass->enabledIs( false );
   config->regIs( other, { 2, 3 } );
   run();
   // Ending the bypass sends nothing by itself. Only the new write reaches the chip, and the older
   // one waits in the shadow for a full download.
   EXPECT_TRUE( onChip( table ).empty() );
   EXPECT_EQ( onChip( other ), ( std::vector<U32>{ 2, 3 } ) );

   request->fullDownloadVersionInc( 1 );
   run();
   EXPECT_EQ( onChip( table ), std::vector<U32>{ 1 } );
   EXPECT_EQ( shadowStatus->fullDownloadCompletedVersion(), 1 );
   // The ring has nothing left to do: the version taken up equals the one reported done.
   EXPECT_EQ( ringConfig->dequeueVersion(), ringStatus->version() );
}

TEST_F( ShadowTest, RestoresTheBlocksListedAtTheRequest ) {
   for( RegId const & each : { table, other, reg } )
      config->regIs( each, { 1 } );
   run();
   // Wipes the chip but not the shadow, so whatever is found afterwards was put there by the
   // download.
   chip->reset();

   request->regBlockIdIs( { fap, 2, 64, RegId::wholeBlock, true } );
   request->blockDownloadVersionInc( 1 );
   // The list is emptied before the loop runs, so the shadow must have taken its own copy when the
   // version rose.
   request->regBlockIdDelAll();
   run();
   EXPECT_EQ( onChip( table ), std::vector<U32>{ 1 } );
   EXPECT_TRUE( onChip( other ).empty() );
   EXPECT_TRUE( onChip( reg ).empty() );
}

TEST_F( ShadowTest, ANewCardGetsNothingOfTheOldOne ) {
   config->regIs( table, { 1 } );
   run();
   // Removing the chip must make the shadow forget its registers. The new card has the same name
   // and number and differs only in its generation, 2 instead of 1.
   info->fapInfoDel( fap );
   chip->reset();
   info->fapInfoIs( { "Fap3/0", fap, revision, 2, 2 } );
   request->fullDownloadVersionInc( 1 );
   run();
   EXPECT_TRUE( onChip( table ).empty() );
   // A download with nothing to write still has to be reported as completed, or whoever waits for
   // this version would wait forever.
   EXPECT_EQ( shadowStatus->fullDownloadCompletedVersion(), 1 );
}
