/*
 * Checks tracing, fatal assertions and logging through the text they produce. Trace and log sinks
 * are replaced by lambdas that format each message into a vector, which the tests compare whole.
 * Assertions end the process, so they run as death tests that match the message. Sinks, masks and
 * the clock are shared by the whole process, so fixtures set what they need and take their sinks
 * away afterwards.
 */
#include "vek/Trace.h"

#include "vek/Loop.h"

#include <gtest/gtest.h>

namespace {

Vek::Trace trace( "Trace_test" );

using Lines = std::vector<Vek::String>;

struct TraceTest : testing::Test {
   TraceTest() {
      Vek::Trace::sinkIs( [ this ]( Vek::String const & name, U32 level, Vek::String const & text ) {
         lines.push_back( Vek::format( "%s %d %s", name, level, text ) );
      } );
   }

   ~TraceTest() override {
      // The sink holds this, so it must go before lines is destroyed; the mask would otherwise
      // carry over into the next test.
      Vek::Trace::sinkIs( nullptr );
      Vek::Trace::maskIs( "Trace_test", 0 );
   }

   Lines lines;
};

TEST_F( TraceTest, EvaluatesPiecesOnlyWhereTheLevelIsOn ) {
   U32 evaluated = 0;
   auto const piece = [ & ] { return ++evaluated; };
   VEK_TRACE( trace, 0, "off ", piece() );
   Vek::Trace::maskIs( "Trace_test", 1u << 3 );
   VEK_TRACE( trace, 2, "off ", piece() );
   // Only bit 3 is set, so this is the one line whose pieces are evaluated. A U8 prints as the
   // number 65, not as a letter, and hex adds no prefix of its own.
   VEK_TRACE( trace, 3, "fap ", U8( 65 ), ' ', piece(), " 0x", Vek::hex( 255 ), " ", true );
   EXPECT_EQ( evaluated, 1u );
   EXPECT_EQ( lines, Lines{ "Trace_test 3 fap 65 1 0xff True" } );
}

TEST_F( TraceTest, MasksReachHandlesOfThatNameNowAndLater ) {
   Vek::Trace::maskIs( "Trace_test", 1u << 0 | 1u << 9 );
   // Made after the mask was set, it still starts with levels 0 and 9 on, because masks belong to
   // the name.
   Vek::Trace const twin( "Trace_test" );
   Vek::Trace const other( "TraceTest.other" );
   EXPECT_TRUE( trace.on( 0 ) && trace.on( 9 ) && !trace.on( 5 ) );
   EXPECT_TRUE( twin.on( 9 ) && !other.on( 9 ) );
}

struct Thrower {
   friend std::ostream & operator<<( std::ostream &, Thrower const & ) { throw std::runtime_error( "no text" ); }
};

int thrown() { throw std::runtime_error( "no piece" ); }

U32 kindOf( U32 chipType ) {
   if( chipType < 4 )
      return 1;
   // No return follows, so this must not come back.
   VEK_FATAL( "Unhandled chipType ", chipType );
}

TEST( StopDeathTest, SaysWhyAndEndsTheProcess ) {
   U32 const fap = 3;
   // The pieces are evaluated only on failure; otherwise thrown() would throw here.
   VEK_ASSERT( fap == 3, thrown() );
   EXPECT_EXIT( VEK_ASSERT( fap == 4, "FAP ", fap ), testing::KilledBySignal( SIGABRT ),
      "fap == 4: FAP 3 \\(.*Trace_test.cpp:[0-9]+\\)" );
   EXPECT_DEATH( VEK_ASSERT( fap == 4 ), "fap == 4 \\(" );
   EXPECT_DEATH( kindOf( 17 ), "Unhandled chipType 17 \\(" );
   // Whoever handles vanished hardware must not swallow a broken invariant.
   EXPECT_DEATH(
      try { VEK_ASSERT( fap == 4, thrown() ); } catch( ... ){}, "fap == 4" );
   // Here the piece is made without trouble and throws only while it is printed. The process must
   // still die: an exception that got out would be swallowed by the catch, and the death test
   // would fail.
   EXPECT_DEATH(
      try { VEK_ASSERT( fap == 4, Thrower() ); } catch( ... ){}, "" );
}

struct LogTest : testing::Test {
   LogTest() {
      Vek::System::timeIs( 1000 );
      Vek::LogHandle::sinkIs(
         [ this ]( Vek::String const & id, Vek::LogSeverity severity, Vek::String const & text ) {
            lines.push_back( Vek::format( "%s %d %s", id, severity, text ) );
         } );
   }

   ~LogTest() override { Vek::LogHandle::sinkIs( nullptr ); }

   Lines lines;
};

TEST_F( LogTest, FillsTheFormat ) {
   Vek::LogHandle const handle( "DMA_ERROR", Vek::logError, "DMA error (%d) on FIFO %d occurred for %s after %f s",
      "An error.", Vek::ContactSupport, 0.0, 1.0, 0 );
   // A handle enters itself at the end of the list when it is constructed.
   EXPECT_EQ( Vek::LogHandle::all().back(), &handle );
   // The argument's own type decides the sign: %d prints this as 2147483648, not as a negative
   // number.
   Vek::log( handle, 0x80000000u, U8( 5 ), "Linecard3/0", 1.5 );
   Vek::log( handle, 0x80000000u, U8( 5 ), "Linecard3/0", 1.5 ); // no window, no limit
   Vek::String const line = "DMA_ERROR 3 DMA error (2147483648) on FIFO 5 occurred for Linecard3/0 after 1.500000 s";
   EXPECT_EQ( lines, ( Lines{ line, line } ) );
}

TEST_F( LogTest, LimitsByWindowAndLeadingArguments ) {
   // Allows two lines in 250 seconds for each pair of first two arguments. For 5 and Ethernet1,
   // frames 1 and 2 pass and 3 is dropped; 4 and 5 belong to other pairs. At 249 seconds 6 is
   // still dropped, at 250 the window is over and 7 passes.
   Vek::LogHandle const handle( "PFC", Vek::logInformation, "%s %s %u", "", Vek::NoActionRequired, 250.0, 2.0, 2 );
   Vek::Seconds const start = Vek::System::currentTime();
   for( U32 frames : { 1, 2, 3 } )
      Vek::log( handle, 5, "Ethernet1", frames );
   Vek::log( handle, 6, "Ethernet1", 4 );
   Vek::log( handle, 5, "Ethernet2", 5 );
   Vek::System::timeIs( start + 249 );
   Vek::log( handle, 5, "Ethernet1", 6 );
   Vek::System::timeIs( start + 250 );
   Vek::log( handle, 5, "Ethernet1", 7 );
   EXPECT_EQ( lines,
      ( Lines{ "PFC 6 5 Ethernet1 1", "PFC 6 5 Ethernet1 2", "PFC 6 6 Ethernet1 4", "PFC 6 5 Ethernet2 5",
         "PFC 6 5 Ethernet1 7" } ) );
}

} // namespace
