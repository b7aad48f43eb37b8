// An agent begins while others are still at work on the maps of ports and queues, for longer than it waits for them.

#include "tests/road/Road.h"

namespace {

struct FirstMinute : testing::Test, Road {
   FirstMinute() : Road( 1 ) {
      for( U32 const slot : { 1, 2 } )
         sw.card( slot, Sim::Jericho2B0 ).ports( 2 );
   }
};

// The very first one, and access lists are configured meanwhile.
TEST( FirstStart, costsNoQueueItsFirstPackets ) {
   Road road( 1 );
   road.sw.card( 3, Sim::JerichoB0 ).ports( 2 );
   road.sw.change( [ & ] {
      road.start();
      road.forward( 1 );
      road.everything.accessLists.addSome();
      road.everything.accessLists.countingIs( true );
      road.forward( 60 );
   } );
   road.forward( 3 );
   road.sw.settle();
   EXPECT_EQ( road.readers.read( "queue" ), road.everything.queues.shown() );
}

TEST_F( FirstMinute, costsNeitherPortChannelsNorSamplesAnything ) {
   everything.queues.addSome(); // ports join port-channels
   everything.accelerator.countingIs( true );
   start();
   forward( 20 );
   check();
   sw.stop();
   sw.change( [ this ] {
      start();
      forward( 100 );
   } );
   check(); // before any port has more to tell
}

TEST_F( FirstMinute, endsAlsoWithMapsThatAreAsTheyWere ) {
   auto const queues = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   auto const validIs = [ & ]( bool valid ) { // under the same numbers
      queues->tmMapValidIs( valid );
      sw.status()->portMapValidIs( valid );
   };
   start();
   forward( 20 );
   sw.stop();
   validIs( false );
   start();
   forward( 10 );
   validIs( true );
   everything.mplsRoutes.addSome();
   everything.mplsRoutes.countingIs( true );
   forward( 20 );
   check();
   EXPECT_FALSE( readers.read( "MPLS route" ).empty() );
}

} // namespace
