/*
 * Drives the activity manager, its timers and a pipe under a clock that the tests set by hand.
 * Reactions append letters to one shared string, whose order and length show what ran and when. A
 * test takes single passes with runOnce or moves time with runUntil, then compares the string.
 */
#include "vek/Loop.h"

#include <gtest/gtest.h>

#include <unistd.h>

using Vek::activityManager;
using Vek::Seconds;
using Vek::System;
using Vek::Timer;

namespace {

// An alarm that does what the test says.
struct Alarm : Vek::Entity {
   explicit Alarm( std::function<void()> ring ) : ring( std::move( ring ) ) {}

   void handleTimer() { ring(); }

   std::function<void()> ring;
   // Declared after ring, so ring exists before the timer is set up and outlives it on
   // destruction.
   Timer timer{ activityManager().clock(), this, &Alarm::handleTimer };
};

class Loop : public testing::Test {
 protected:
   static Seconds now() { // from here on driven by hand
      System::timeIs( System::currentTime() );
      return System::currentTime();
   }

   auto rings( char const * name ) {
      return [ this, name ] { heard += name; };
   }

   Vek::String heard;
   Seconds const start = now();
};

TEST_F( Loop, firesOnceForEachSettingByTimeAndAge ) {
   auto const a = Vek::make<Alarm>( rings( "a" ) );
   auto const b = Vek::make<Alarm>( rings( "b" ) );
   EXPECT_EQ( heard, "" ) << "inside the constructor";
   EXPECT_TRUE( activityManager().runOnce() );
   EXPECT_FALSE( activityManager().runOnce() );
   EXPECT_EQ( std::exchange( heard, "" ), "ab" );
   EXPECT_EQ( a->timer.timeMin(), Vek::never );

   // b is set first, yet a rings first: at equal times the older timer goes ahead.
   b->timer.timeMinIs( start + 5 );
   a->timer.timeMinIs( start + 5 );
   activityManager().runUntil( start + 4 );
   EXPECT_EQ( heard, "" );
   activityManager().runUntil( start + 5 );
   EXPECT_EQ( std::exchange( heard, "" ), "ab" );

   a->timer.timeMinIs( start + 7 );
   b->timer.timeMinIs( start + 6 );
   a->timer.timeMinIs( start + 8 ); // replaces the former time
   activityManager().runUntil( start + 100 );
   EXPECT_EQ( std::exchange( heard, "" ), "ba" );
   EXPECT_EQ( System::currentTime(), start + 100 );
}

TEST_F( Loop, reactionsMayDoAnythingToTimers ) {
   Vek::Ptr<Alarm> b;
   U32 passes = 0;
   // The type is spelled out because the lambda names a inside its own initializer, which auto
   // forbids.
   Vek::Ptr<Alarm> const a = Vek::make<Alarm>( [ & ] {
      b = nullptr; // due in this very pass
      if( ++passes < 4 )
         a->timer.timeMinIs( System::currentTime() + 0.5 );
   } );
   b = Vek::make<Alarm>( rings( "b" ) );
   activityManager().runUntil( start + 10 );
   // a rings at start, +0.5, +1 and +1.5; the fourth ring sets no new time.
   EXPECT_EQ( passes, 4u );
   EXPECT_EQ( heard, "" );

   a->ring = [ & ] {
      heard += "a";
      if( heard.size() < 3 )
         a->timer.timeMinIs( 0 ); // long past: due on the next pass, never in here
      // A nested ring would put a second "a" before this slash.
      heard += "/";
   };
   a->timer.timeMinIs( 0 );
   activityManager().runOnce();
   EXPECT_EQ( heard, "a/" );
   activityManager().runOnce();
   EXPECT_EQ( heard, "a/a/" );
}

TEST_F( Loop, clocksWakeAndSilenceTimers ) {
   auto const a = Vek::make<Alarm>( rings( "a" ) );
   a->timer.notifierIs( nullptr );
   activityManager().runUntil( start + 1 );
   EXPECT_EQ( heard, "" );
   // Still due from its construction, the alarm rings once it has a clock again; setting the same
   // clock later adds no ring.
   a->timer.notifierIs( activityManager().clock() );
   activityManager().runUntil( start + 2 );
   a->timer.notifierIs( activityManager().clock() ); // the same one
   activityManager().runUntil( start + 3 );
   EXPECT_EQ( heard, "a" );
}

TEST_F( Loop, runsWhatIsPostedAndWhatBecomesReadable ) {
   int ends[ 2 ];
   ASSERT_EQ( pipe( ends ), 0 );
   activityManager().readable( ends[ 0 ], [ & ] {
      char byte;
      EXPECT_EQ( read( ends[ 0 ], &byte, 1 ), 1 );
      heard += byte;
      // Without a function the call ends the watch, so x and y are read and z stays in the pipe.
      if( byte == 'y' )
         activityManager().readable( ends[ 0 ] );
   } );
   activityManager().post( [ & ] {
      heard += "p";
      // Work posted from posted work waits for a later pass, so one runOnce gives only "p".
      activityManager().post( [ & ] {
         heard += "q";
         EXPECT_EQ( write( ends[ 1 ], "xyz", 3 ), 3 );
      } );
   } );
   activityManager().runOnce();
   EXPECT_EQ( heard, "p" );
   while( activityManager().runOnce() )
      ;
   EXPECT_EQ( heard, "pqxy" );
   close( ends[ 0 ] );
   close( ends[ 1 ] );
}

} // namespace
