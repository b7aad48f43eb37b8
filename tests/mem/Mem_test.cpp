/*
 * Checks shared files and the DMA chunks that live together in one file, dmamem, below the shared
 * root. Chunks are found by name: allocating gives a physical address, and mapping by name or
 * translating that address leads to the same bytes. The tests play several processes, some of them
 * as real children, and look at what survives a death, a cut, a garbled list or a signal. What
 * cannot be had is answered with 0 or null.
 */
#include "mem/Dmamem.h"
#include "plinx/Mem.h"

#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"

#include <map>
#include <random>
#include <set>
#include <sys/file.h>
#include <sys/resource.h>

namespace {

// Every test gets a fixture object of its own, and with it a SharedRoot of its own.
struct Memory : testing::Test {
   SharedRoot root;
};

Mem::Shared shared( Vek::String const & directory ) {
   return Mem::Shared( directory, "indexMap", false, Mem::Shared::SHARED_DEFAULT_FLAGS, false, false );
}

TEST_F( Memory, filesKeepWhatTheyHold ) {
   Vek::String const directory = VekSharedMem::RootPath( "KoraQueueCounters", false );
   Mem::Shared file = shared( directory );
   // Twelve bytes hold three numbers, so index 2 is the last that fits.
   auto * data = static_cast<U32 *>( file.attach( 12, 0, "" ) );
   ASSERT_TRUE( data );
   EXPECT_EQ( data[ 2 ], 0 );
   data[ 2 ] = 7;
   file.detach();
   file.detach();

   // A second object stands for a later process: it finds the 7, since detaching keeps the file.
   // Only after removal does attaching start from zeros again. Doing either twice is allowed.
   Mem::Shared again = shared( directory );
   data = static_cast<U32 *>( again.attach( 12, 0, "" ) );
   EXPECT_EQ( data[ 2 ], 7 );
   again.removeFile();
   again.removeFile();
   EXPECT_EQ( static_cast<U32 *>( file.attach( 12, 0, "" ) )[ 2 ], 0 );

   Mem::Shared nowhere = shared( "/proc/none" );
   EXPECT_FALSE( nowhere.attach( 12, 0, "" ) );
}

TEST_F( Memory, zeroingReachesExactlyItsBytes ) {
   constexpr U64 size = 40'000;
   for( bool const isShared : { true, false } ) {
      Plinx::Mapping const mapping =
         isShared ? Mem::mapFile( Mem::root() + "/file", size ) : Plinx::Mapping( -1, size, PROT_READ | PROT_WRITE );
      // The ranges lie within a page, fill one exactly, and cross several. With pages of 4096
      // bytes, the last one has a head from 4000, four whole pages from 4096, and a tail from
      // 20480 to 24000.
      for( auto const & [ from, length ] : { std::pair<U64, U64>{ 100, 50 }, { 4096, 4096 }, { 4000, 20'000 } } ) {
         std::memset( mapping.data(), 1, size );
         Mem::zero( mapping.data() + from, length );
         // Bytes outside the range must still be 1 and those inside 0, which is just what the
         // comparison yields as a number.
         for( U64 at = 0; at < size; ++at )
            ASSERT_EQ( static_cast<U32>( mapping.data()[ at ] ), at < from || at >= from + length ) << at;
      }
   }
}

TEST_F( Memory, dmaChunksOutliveTheirProcess ) {
   ChildProcess chip( [] {
      U32 const physical = dmamem_alloc_func( "slot3", 200'000, "chip", 0 );
      // The last four bytes of the chunk, so that its full length must have reached the file
      // before the child ends.
      void * const data = dmamem_ptr( physical + 199'996 );
      return data && std::memcpy( data, "abcd", 4 );
   } );
   ASSERT_TRUE( chip.succeeded() );

   U32 const physical = dmamem_alloc_func( "slot3", 200'000, "agent", 0 );
   ASSERT_TRUE( physical );
   auto * const data = static_cast<char *>( dmamem_map( "slot3", 1, 0, 0 ) );
   ASSERT_TRUE( data );
   EXPECT_EQ( std::string_view( data + 199'996, 4 ), "abcd" );
   dmamem_unmap( "slot3", data, 200'000 );
   // Unmapping by name does not end the translation of addresses. That covers exactly the chunk,
   // from its first byte to physical + 199'999.
   EXPECT_TRUE( dmamem_ptr( physical ) );
   EXPECT_FALSE( dmamem_ptr( physical - 1 ) );
   EXPECT_FALSE( dmamem_ptr( physical + 200'000 ) );
   EXPECT_FALSE( dmamem_ptr( 0 ) );
}

TEST_F( Memory, dmaChunksTakeNoLongerFileThanTheyNeed ) {
   EXPECT_TRUE( ChildProcess( [] {
      // Set in a child, because a lowered hard limit cannot be raised again without privilege. The
      // first chunk must fit below 1 GiB; the second would end beyond it and is refused.
      rlimit const limit{ 1U << 30, 1U << 30 };
      setrlimit( RLIMIT_FSIZE, &limit );
      return dmamem_alloc_func( "a", 1U << 20, "", 0 ) != 0 && dmamem_alloc_func( "b", 1U << 30, "", 0 ) == 0;
   } ).succeeded() );
}

TEST_F( Memory, aGarbledListCostsItsChunksOnly ) {
   ASSERT_TRUE( dmamem_alloc_func( "garbled", 100'000, "", 0 ) );
   U32 const intact = dmamem_alloc_func( "intact", 100'000, "", 0 );
   Plinx::Mapping const file = Mem::mapFile( Mem::root() + "/dmamem", 0 );
   std::memset( file.data(), 0xff, 140 ); // an endless chunk without a name
   // The chunk whose entry is still readable must keep its address, since others may hold it. The
   // garbled one is simply made again.
   EXPECT_EQ( dmamem_alloc_func( "intact", 100'000, "", 0 ), intact );
   EXPECT_TRUE( dmamem_alloc_func( "garbled", 100'000, "", 0 ) );
}

// The list and what lies behind it, or only that. The chip had written on meanwhile, into pages that nobody else sees.
TEST_F( Memory, dmaChunksThatWereCutOffAreWholeForWhoeverAsksForThem ) {
   // Counts up through the translated address and reads through the mapping by name; equal values
   // show that both lead to the same page.
   auto const isShared = [] {
      U32 const physical = dmamem_alloc_func( "ring", 1 << 20, "", 0 );
      auto * const data = static_cast<char *>( dmamem_map( "ring", 0, 0, 0 ) );
      auto * const chips = static_cast<char *>( dmamem_ptr( physical ) );
      bool const reaches = data && chips && ( ++*chips, *data == *chips );
      dmamem_unmap( "ring", data, 1 << 20 );
      return reaches;
   };
   for( U32 const size : { 200'000, 100 } ) {
      ASSERT_TRUE( isShared() );
      // Taken before the cut, as by a chip that keeps its pointer. Afterwards a new process asks
      // first, then this one, which still has its old mappings.
      void * const chips = dmamem_ptr( dmamem_alloc_func( "ring", 1 << 20, "", 0 ) );
      std::filesystem::resize_file( Mem::root() + "/dmamem", size );
      *static_cast<char *>( chips ) = 7;
      EXPECT_TRUE( ChildProcess( isShared ).succeeded() ) << size;
      EXPECT_TRUE( isShared() ) << size;
   }
}

TEST_F( Memory, dmaChunksAreWaitedForWhateverSignalComes ) {
   dmamem_alloc_func( "ring", 1, "", 0 );
   auto const opened = [] { return open( ( Mem::root() + "/dmamem" ).c_str(), O_RDWR ); };
   int const holder = opened(), next = opened();
   ASSERT_EQ( flock( holder, LOCK_EX ), 0 );
   // The child inherits the holder's open file, and with it the lock, so its unlocking releases
   // the lock taken here.
   ChildProcess const other( [ holder ] {
      usleep( 100'000 );
      return flock( holder, LOCK_UN ) == 0;
   } );
   // Without SA_RESTART, a waiting flock returns with EINTR at each alarm. The lock is held for
   // 100 ms with an alarm every 20 ms, so the allocation has to resume its wait several times.
   struct sigaction handler = {}, former;
   handler.sa_handler = []( int ) {};
   sigaction( SIGALRM, &handler, &former );
   ualarm( 20'000, 20'000 );
   dmamem_alloc_func( "ring", 1, "", 0 );
   // Succeeds only if the holder's lock is gone and the allocation has released its own. An
   // allocation that had given up early would be caught here.
   EXPECT_EQ( flock( next, LOCK_EX | LOCK_NB ), 0 );
   // The timer stops before the former handler returns, for by default a SIGALRM ends the process.
   ualarm( 0, 0 );
   sigaction( SIGALRM, &former, nullptr );
   close( holder );
   close( next );
}

TEST_F( Memory, anotherSizeNeedsTheChunkFreed ) {
   U32 const first = dmamem_alloc_func( "CmdRing", 6664, "agent", 0 );
   *static_cast<U32 *>( dmamem_ptr( first ) ) = 7;
   // A chunk keeps its size while its name exists, even if only 4 bytes more are wanted. Freeing
   // twice is no error, and the chunk made anew must not show the old 7.
   EXPECT_EQ( dmamem_alloc_func( "CmdRing", 6668, "agent", 0 ), 0 );
   EXPECT_EQ( dmamem_free( "CmdRing" ), 0 );
   EXPECT_EQ( dmamem_free( "CmdRing" ), 0 );
   EXPECT_FALSE( dmamem_map( "CmdRing", 1, 0, 0 ) );
   U32 const second = dmamem_alloc_func( "CmdRing", 6668, "agent", 0 );
   ASSERT_TRUE( second );
   EXPECT_EQ( *static_cast<U32 *>( dmamem_ptr( second ) ), 0 );
}

TEST_F( Memory, dmaChunksNeverOverlap ) {
   std::map<U32, std::pair<U32, U32>> chunks; // number -> place and size
   std::minstd_rand random;
   // Fifty names are freed and allocated again with other sizes, which leaves gaps of many
   // lengths. The generator has its default seed, so each run repeats the same steps.
   for( U32 step = 0; step < 300; ++step ) {
      U32 const number = random() % 50;
      U32 const size = 1 + random() % 500'000;
      Vek::String const name = std::to_string( number );
      dmamem_free( name.c_str() );
      chunks[ number ] = { dmamem_alloc_func( name.c_str(), size, "", 0 ), size };
   }
   std::set<std::pair<U32, U32>> places;
   for( auto const & [ number, chunk ] : chunks )
      places.insert( chunk );
   // The set is ordered by place, so comparing neighbours is enough. Starting at 1 also catches a
   // failed allocation, whose place is 0.
   U32 end = 1;
   for( auto const & [ physical, size ] : places ) {
      EXPECT_GE( physical, end );
      end = physical + size;
   }
}

TEST_F( Memory, refusesChunksThatCannotBe ) {
   EXPECT_EQ( dmamem_alloc_func( "none", 0, "", 0 ), 0 );
   EXPECT_EQ( dmamem_alloc_func( "huge", ~0U, "", 0 ), 0 );
   EXPECT_EQ( dmamem_alloc_func( Vek::String( 100, 'n' ).c_str(), 1, "", 0 ), 0 );
   Mem::rootIs( "/proc/none" );
   EXPECT_EQ( dmamem_alloc_func( "CmdRing", 1, "", 0 ), 0 );
   EXPECT_FALSE( dmamem_map( "CmdRing", 1, 0, 0 ) );
   EXPECT_FALSE( dmamem_ptr( 1 << 20 ) );
}

} // namespace
