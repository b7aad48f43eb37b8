/*
 * Exercises the counter memory that an accessor keeps in files below a folder: reading, clearing
 * and writing, the limits of its ranges, its life beyond one accessor, and what happens when files
 * or space go missing. Counts are added through the raw pointer by the fixture's count and read
 * back through the accessor, either in full or since the last clear. The fixture names its own
 * folder as the root before an accessor is made and removes it at the end.
 */
#include "kora/ShmemAccessor.h"

#include "tests/plinx/ChildProcess.h"

#include <filesystem>
#include <fstream>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>

using namespace Hardware::Kora;
using Counters::CrpsSource;

namespace {

constexpr U32 faps = 4; // and the slot that stands for the sum of all
constexpr CrpsSource egressQueue{ 2, 0 };

class ShmemAccessorTest : public testing::Test {
 protected:
   ShmemAccessorTest() {
      Mem::rootIs( folder_ );
      status_->supportedFapRevMajorIs( majorJericho_, fapTypeJericho_ );
      status_->supportedFapRevMajorIs( majorJericho2_, fapTypeJericho2_ );
   }

   ~ShmemAccessorTest() { std::filesystem::remove_all( folder_ ); }

   Vek::Ptr<ShmemAccessor> accessor() const {
      return shmemAccessorFactory( nullptr, status_, egressQueue, faps + 1, true );
   }

   // As the drain adds: through the raw pointer.
   void count( Vek::Ptr<ShmemAccessor> const & memory, FapId fap, U32 core, U32 entry, U64 packets ) const {
      U32 const coreBytes =
         CrpsCounters::crpsCountersFactory( majorJericho2_ )->countersMemSizePerCore( egressQueue );
      auto * const current = static_cast<std::byte *>( memory->currentShmemPtr( { fap, egressQueue } ) );
      // Each entry is a pair of 64 bit counters with the packets first, so entry 100 is element
      // 200 of its core's part, 1600 bytes in. The caller has to keep fap, core and entry in
      // range.
      reinterpret_cast<U64 *>( current + core * coreBytes )[ 2 * entry ] += packets;
   }

   Vek::String const folder_ = testing::TempDir() + "counterMemory" + std::to_string( getpid() );
   Vek::Ptr<Status> const status_ = Vek::make<Status>( "kora" );
};

constexpr auto allCores = LocalCoreId::all();

} // namespace

TEST_F( ShmemAccessorTest, SumsCoresAndCountsFromTheLastClear ) {
   auto const memory = accessor();
   count( memory, 2, 0, 100, 5 );
   count( memory, 2, 1, 100, 7 );
   EXPECT_EQ( memory->readCounter( 2, allCores, 100, false ), 12 );
   EXPECT_EQ( memory->readCounter( 2, 1, 100, false ), 7 );
   EXPECT_EQ( memory->readCounter( 1, allCores, 100, false ), 0 );

   memory->clearCounters( 2, allCores, 100, 1 );
   count( memory, 2, 1, 100, 3 );
   count( memory, 2, 0, 101, 1 );
   // Only the 3 that came after the clear count here; the full reading is still 5 + 7 + 3 = 15.
   EXPECT_EQ( memory->readCounter( 2, allCores, 100, true ), 3 );
   EXPECT_EQ( memory->readCounter( 2, allCores, 100, false ), 15 );
   EXPECT_EQ( memory->readCounter( 2, allCores, 101, true ), 1 );

   // For allCores the 42 has to come back as the sum over the cores, so it can't simply be stored
   // in each.
   for( bool const sinceClear : { true, false } )
      for( LocalCoreId const core : { LocalCoreId( 1 ), allCores } ) {
         memory->writeCounter( 2, core, 100, { 42 }, sinceClear );
         EXPECT_EQ( memory->readCounter( 2, core, 100, sinceClear ), 42 );
      }
}

TEST_F( ShmemAccessorTest, AClearTakesNoMemoryWhereNothingHasBeenCounted ) {
   auto const used = [ this ] {
      U64 blocks = 0;
      for( auto const & file : std::filesystem::recursive_directory_iterator( folder_ ) ) {
         struct stat status;
         if( file.is_regular_file() && stat( file.path().c_str(), &status ) == 0 )
            blocks += static_cast<U64>( status.st_blocks );
      }
      // st_blocks counts units of 512 bytes that are really taken, so holes in a sparse file add
      // nothing.
      return 512 * blocks;
   };
   auto const memory = accessor();
   count( memory, 2, 0, 10000, 5 );
   for( U32 fap = 0; fap <= faps; ++fap )
      memory->clearCounters( fap, allCores, 0, ~0u );
   EXPECT_LE( used(), 32 * 1024 );
   EXPECT_EQ( memory->readCounter( 2, 0, 10000, true ), 0 );
   count( memory, 2, 0, 10000, 5 );
   EXPECT_EQ( memory->readCounter( 2, 0, 10000, true ), 5 );
}

TEST_F( ShmemAccessorTest, AClearIsOneWhateverHasBecomeOfTheFile ) {
   auto const memory = accessor();
   Vek::String const file = folder_ + "/crpsCounters/egressQueue0-current";
   // Leaves the path empty, puts a fifo there or an unrelated file. The memory already in use must
   // still be cleared, and a fifo would hold up a plain open for reading until a writer came.
   void ( *const events[] )( char const * ) = { []( char const * ) {},
      []( char const * its ) { mkfifo( its, 0644 ); },
      []( char const * its ) { std::ofstream( its ) << "another"; } };
   for( auto const event : events ) {
      std::filesystem::remove( file );
      event( file.c_str() );
      count( memory, 2, 0, 10'000, 5 );
      memory->clearCounters( 2, allCores, 10'000, 1 );
      EXPECT_EQ( memory->readCounter( 2, 0, 10'000, true ), 0 );
   }
}

TEST_F( ShmemAccessorTest, StaysWithinItsMemory ) {
   auto const memory = accessor();
   U32 const entries = CrpsCounters::crpsCountersFactory( majorJericho_ )->numCounters( egressQueue ) / 2;
   count( memory, faps, 1, entries - 1, 9 ); // the very last
   EXPECT_EQ( memory->readCounter( faps, 1, entries - 1, false ), 9 );

   // Two of the entries are chosen for overflow: 0x10000000 times 16 bytes is 0 in 32 bits, and so
   // is ~0u plus 1. A check made after such arithmetic would let them in.
   struct {
      FapId fap;
      LocalCoreId core;
      U32 entry;
   } const outside[] = { { faps + 1, 0, 0 }, { FapId::myFap(), allCores, 0 }, { 0, 2, 0 }, { 0, 0, entries },
      { 0, allCores, 0x10000000 }, { faps, allCores, ~0u } };
   for( auto const & [ fap, core, entry ] : outside ) {
      EXPECT_FALSE( memory->readCounter( fap, core, entry, false ).present() ) << fap << " " << core << " " << entry;
      memory->writeCounter( fap, core, entry, { 1 }, false );
      memory->clearCounters( fap, core, entry, ~0u );
   }
   EXPECT_EQ( memory->readCounter( 0, 1, 0, false ), 0 ); // not what follows core 0
   EXPECT_EQ( memory->readCounter( faps, 1, entries - 1, true ), 9 );

   // In 32 bits entries - 1 plus ~0u wraps to entries - 2, so the count has to be cut to what is
   // left without relying on that sum.
   memory->clearCounters( faps, allCores, entries - 1, ~0u );
   EXPECT_EQ( memory->readCounter( faps, allCores, entries - 1, true ), 0 );
   EXPECT_EQ( memory->currentShmemPtr( { 0, { 3, 0 } } ), nullptr );
   EXPECT_EQ( memory->snapshotShmemPtr( { faps + 1, egressQueue } ), nullptr );
}

TEST_F( ShmemAccessorTest, OutlivesTheAgentUntilCleanedUp ) {
   count( accessor(), 1, 0, 7, 70 );
   auto const memory = accessor();
   EXPECT_EQ( memory->readCounter( 1, 0, 7, false ), 70 );

   struct stat file;
   ASSERT_EQ( stat( ( folder_ + "/crpsCounters/egressQueue0-current" ).c_str(), &file ), 0 );
   EXPECT_GT( file.st_size, 5 << 20 );
   EXPECT_LT( file.st_blocks * 512, 1 << 16 ); // only what was touched

   // After this the accessor has no memory left: pointers are null and readings absent. A new
   // accessor starts from 0.
   memory->cleanupCounterMem();
   EXPECT_EQ( memory->currentShmemPtr( { 1, egressQueue } ), nullptr );
   EXPECT_FALSE( memory->readCounter( 1, 0, 7, false ).present() );
   EXPECT_EQ( accessor()->readCounter( 1, 0, 7, false ), 0 );
}

TEST_F( ShmemAccessorTest, ASourceThatNothingUsesHasNoMemory ) {
   auto const memory = shmemAccessorFactory( nullptr, status_, CrpsSource::notAllocatedSource(), faps + 1, true );
   EXPECT_EQ( memory->currentShmemPtr( { 0, {} } ), nullptr );
   EXPECT_FALSE( memory->readCounter( 0, allCores, 0, false ).present() );
}

TEST_F( ShmemAccessorTest, ClearsWhatHadNoRoomInMemory ) {
   auto const smallFolder = [ this ] {
      std::filesystem::create_directories( folder_ );
      // The new mount namespace belongs to the child alone, and making / private first keeps the
      // small file system from spreading to the parent's.
      return unshare( CLONE_NEWNS ) == 0 && mount( nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr ) == 0
         && mount( "none", folder_.c_str(), "tmpfs", 0, "size=64k" ) == 0;
   };
   // A trial in a child of its own. Its mount ends with it, so the next child has to mount again.
   if( !ChildProcess( smallFolder ).succeeded() )
      GTEST_SKIP() << "may not mount a file system";
   EXPECT_TRUE( ChildProcess( [ & ] {
      smallFolder();
      auto const memory = accessor();
      // 10'000 entries of 16 bytes come to 160,000 bytes, more than the 64 KiB the file system
      // has.
      for( U32 entry = 0; entry != 10'000; ++entry )
         count( memory, 1, 0, entry, 5 );
      memory->clearCounters( 1, 0, 0, 10'000 );
      // A failed expectation inside the child wouldn't reach the parent, so wrong readings are
      // counted and decide the child's result.
      U32 wrong = 0;
      for( U32 entry = 0; entry != 10'000; ++entry )
         wrong += memory->readCounter( 1, 0, entry, true ) != 0;
      return !wrong;
   } ).succeeded() );
}
