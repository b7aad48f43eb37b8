// What happens to a card, a port or an object while no agent runs. The next agent shows what one that had been there all the
// time would show.

#include "tests/road/Road.h"

namespace {

TEST( Absent, anotherCardBeginsAnew ) {
   struct {
      Sim::FapRevision before, after;
   } const cards[] = {
      { Sim::JerichoB0, Sim::JerichoB0 },
      { Sim::Jericho2B0, Sim::Jericho2B0 },
      { Sim::JerichoB0, Sim::Jericho2B0 },
   };
   for( auto const & [ before, after ] : cards )
      for( bool const busy : { false, true } ) { // while no agent runs
         SCOPED_TRACE( Vek::text( before ) + " " + Vek::text( after ) + ( busy ? " busy" : "" ) );
         Road road( 1 );
         road.sw.supports( after );
         road.sw.card( 2, before ).ports( 2 );
         road.sw.card( 3, before ).ports( 4 );
         for( Sim::Traffic * const its : road.sw.traffic() ) {
            its->addSome();
            its->countingIs( true );
         }
         road.start();
         road.forward( 20 );
         road.check();
         road.sw.stop();
         road.sw.pull( 3 );
         road.sw.card( 3, after ).ports( 4 );
         if( busy )
            road.forward( 2 );
         road.start();
         road.forward( 10 );
         road.check();
      }
}

// The first agent that finds another card dies after so many writes.
TEST( Absent, anotherCardBeginsAnewWhoeverTakesItUp ) {
   bool lives = false;
   for( U32 writes = 1; !lives && !testing::Test::HasFailure(); writes *= 2 ) {
      SCOPED_TRACE( writes );
      Road road( 1 );
      road.sw.card( 3, Sim::JerichoB0 ).ports( 2 );
      road.everything.ipPackets.countingIs( true );
      road.start();
      road.forward( 10 );
      road.check();
      road.sw.stop();
      road.sw.pull( 3 );
      road.sw.card( 3, Sim::JerichoB0 ).ports( 2 );
      road.sw.killAfter( writes, road.sw.writes );
      road.start();
      lives = bool( road.sw.agent() );
      road.sw.killAfter( road.sw.never );
      if( !lives )
         road.start();
      road.forward( 10 );
      road.check();
   }
}

} // namespace
