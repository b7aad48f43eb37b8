/*
 * Writes records through the fast trace and reads them back from its file as lines of text. The
 * fixture opens a default handle under a fresh root for each test and drops it afterwards. The
 * global allocation functions are replaced for the whole program, so that a test can show that
 * writing allocates nothing.
 */
#include "flitlogger/Flitlogger.h"
#include "flitlogger/Pairedlog.h"

#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

U64 allocations = 0;

} // namespace

[[gnu::noinline]] void * operator new( std::size_t size ) {
   ++allocations;
   // Memory comes from malloc because both forms of delete below give it back with free.
   if( void * const memory = std::malloc( size ) )
      return memory;
   throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete( void * memory ) noexcept { std::free( memory ); }

[[gnu::noinline]] void operator delete( void * memory, std::size_t ) noexcept { std::free( memory ); }

namespace {

constexpr Flitlogger::SizeSpec sizes{ 8, 16, 16, 8, 256, 8, 8, 8, 32, 32 };

struct FastTrace : testing::Test {
   FastTrace() {
      Flitlogger::initialize(
         "KoraCounters-%d.fl", sizes, nullptr, 0, 24, Flitlogger::MultiThreading( 0 ), true, 512 );
   }

   // Runs before root is destroyed, so the default handle does not outlast the files of its test.
   ~FastTrace() { Flitlogger::defaultFlitloggerHandle = nullptr; }

   static std::vector<Vek::String> texts() { // without their times
      std::vector<Vek::String> lines = Flitlogger::read( path() );
      // A line without a space stays whole, since npos + 1 is 0.
      for( Vek::String & line : lines )
         line.erase( 0, line.find( ' ' ) + 1 );
      return lines;
   }

   static Vek::String path() {
      return Mem::root() + "/Flitlogger/KoraCounters-" + std::to_string( getpid() ) + ".fl";
   }

   SharedRoot root;
};

using Lines = std::vector<Vek::String>;

TEST_F( FastTrace, givesBackWhatWasWritten ) {
   U64 const before = allocations;
   // Made after the allocations were noted, so this text must not allocate either. Reading the
   // file does, which is why the number is compared before texts() is called.
   Vek::String const text = "Ethernet1";
   FLIT( Flitlogger::defaultFlitloggerHandle, "fapId ", U16{ 3 }, " packets ", ~U64{ 0 }, " time ", 1.5, " ", text );
   FLIT( Flitlogger::defaultFlitloggerHandle, -1, " ", true );
   EXPECT_EQ( allocations, before );
   EXPECT_EQ( texts(), ( Lines{ "fapId 3 packets 18446744073709551615 time 1.5 Ethernet1", "-1 1" } ) );
}

TEST_F( FastTrace, aRecordOfManyValuesIsManyLines ) {
   // Each pair becomes a line of its own, with everything written before it repeated in front.
   Flitlogger::Numbered const values[] = { { 70, 3 }, { 65535, ~U64{ 0 } } };
   FLIT( Flitlogger::defaultFlitloggerHandle, "port ", 5, ", reg:", Flitlogger::Each{ " ] value:", values } );
   FLIT( Flitlogger::defaultFlitloggerHandle, "next" );
   EXPECT_EQ(
      texts(), ( Lines{ "port 5, reg:70 ] value:3", "port 5, reg:65535 ] value:18446744073709551615", "next" } ) );
}

TEST_F( FastTrace, evaluatesNothingWithoutHandle ) {
   // Taken out instead of just cleared, to show below that there was a handle. Otherwise the empty
   // file could simply mean that opening had failed.
   Flitlogger::Handle const handle = std::exchange( Flitlogger::defaultFlitloggerHandle, nullptr );
   U32 evaluated = 0;
   FLIT( Flitlogger::defaultFlitloggerHandle, ++evaluated );
   { Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "block" ); }
   EXPECT_TRUE( handle );
   EXPECT_EQ( evaluated, 0 );
   EXPECT_TRUE( texts().empty() );
}

TEST_F( FastTrace, keepsTheLatest ) {
   // The 0 to 15 dots make the records differ in length, so that they do not always meet the end
   // of the space at the same place.
   for( U32 number = 0; number < 100'000; ++number )
      FLIT( Flitlogger::defaultFlitloggerHandle, number, std::string_view( "................", number % 16 ) );
   FLIT( Flitlogger::defaultFlitloggerHandle, Vek::String( 5'000, 'x' ) );
   Lines lines = texts();
   // A text of 5'000 characters is cut to 1'000 and still does not spoil the records before it.
   EXPECT_EQ( lines.back(), Vek::String( 1'000, 'x' ) );
   lines.pop_back();
   ASSERT_GT( lines.size(), 5'000 );
   // Goes backwards from 99999 and allows no gap. stoul stops at the first dot, so the padding
   // does no harm.
   for( U32 number = 100'000; !lines.empty(); lines.pop_back() )
      ASSERT_EQ( std::stoul( lines.back() ), --number );
}

TEST_F( FastTrace, survivesWhoeverScribblesOverItsFile ) {
   Plinx::Mapping const file = Mem::mapFile( path(), 0 );
   // Overwrites every byte, including whatever the writer keeps there for itself, while its handle
   // stays in use.
   std::memset( file.data(), 0xff, file.size() );
   for( U32 number = 0; number < 100'000; ++number )
      FLIT( Flitlogger::defaultFlitloggerHandle, number );
   EXPECT_EQ( texts().back(), "99999" );
}

TEST_F( FastTrace, timesBlocks ) {
   {
      // The line is written when the timer is destroyed, so the block has to end before the file
      // is read.
      Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleTimer" );
      usleep( 10'000 );
   }
   F64 microseconds = 0;
   ASSERT_EQ( std::sscanf( texts().at( 0 ).c_str(), "handleTimer took %lf us", &microseconds ), 1 );
   // Half of the time slept, as a tolerance. There is no upper limit because a busy machine may
   // sleep much longer.
   EXPECT_GT( microseconds, 5'000 );
}

TEST_F( FastTrace, filesAreMadeOnceOrNotAtAll ) {
   Flitlogger::Handle const other = Flitlogger::initialize_handle( "KoraCountersInterface.fl", sizes, nullptr, 0, 0 );
   EXPECT_TRUE( other );
   EXPECT_NE( other, Flitlogger::defaultFlitloggerHandle );
   EXPECT_EQ( other, Flitlogger::initialize_handle( "KoraCountersInterface.fl", sizes, nullptr, 0, 0 ) );
   // The name climbs out of the root into /proc, where no file can be created, so there must be no
   // handle.
   EXPECT_FALSE( Flitlogger::initialize_handle( "none/../../../../../../proc/none.fl", sizes, nullptr, 0, 0 ) );
}

TEST_F( FastTrace, readsNoOtherFiles ) {
   EXPECT_TRUE( Flitlogger::read( Mem::root() + "/none" ).empty() );
   Mem::mapFile( Mem::root() + "/zeros", 100 );
   EXPECT_TRUE( Flitlogger::read( Mem::root() + "/zeros" ).empty() );
}

TEST_F( FastTrace, pairedLinesGoToBothTraces ) {
   static Vek::Trace const trace( "Paired" );
   Lines lines;
   Vek::Trace::sinkIs( [ & ]( auto &, U32, Vek::String const & text ) { lines.push_back( text ); } );
   // The trace is not enabled yet: this line reaches the file alone and is not handed to the sink
   // later.
   PAIRED( trace, "fifoId: %s, config: 0x%x", U32{ 10 }, U32{ 255 } );
   EXPECT_TRUE( lines.empty() );
   Vek::Trace::maskIs( "Paired", 1 << 2 );
   PAIRED( trace, "stopped" );
   // The sink refers to the local lines, so it must be gone before they are.
   Vek::Trace::sinkIs( nullptr );
   EXPECT_EQ( lines, Lines{ "stopped" } );
   EXPECT_EQ( texts(), ( Lines{ "fifoId: 10, config: 0xff", "stopped" } ) );
}

} // namespace
