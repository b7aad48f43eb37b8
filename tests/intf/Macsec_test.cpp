/*
 * Checks which frames are published for a port under MACsec protection, where an engine's running
 * totals take the place of the port's own registers. The engine tells absolute numbers, so the
 * agent has to remember a base: the first total is only a start, a rise adds the difference, and a
 * fall means that the engine began anew and its whole new total counts. Tests set totals with
 * engineTells(), switch protection through its status entity, let time pass and compare the
 * published counts. The last part does this at random against a small model of its own.
 */
#include "tests/intf/Breakout.h"
#include "tests/intf/PortOnSwitch.h"
#include "tests/road/Seeds.h"

#include <random>

namespace KoraCounters {
namespace {

// The port counts all frames, the engine those that count.
TEST( MacsecPorts, areCountedByTheirEngine ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.engine();
   auto const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
   // The port counts a million frames at each call, so a sum taken from the wrong source can't go
   // unnoticed.
   auto const total = [ & ]( U64 frames ) {
      port.engineTells( frames );
      port.count( { { port.inUcastFrames, 1'000'000 } } );
      port.sw.run( 2 );
   };
   // The engine has counted 1000 before the agent starts. They mustn't show up later.
   total( 1000 );
   protection->intfIs( port.intf );
   port.start();
   port.sw.run( 1 );

   struct {
      char const * what;
      std::function<void()> happens;
      U64 shown;
   } const steps[] = {
      { "what it had counted before is no matter", [ & ] { total( 1000 ); }, 0 },
      { "", [ & ] { total( 1100 ); }, 100 },
      { "the agent is away",
         [ & ] {
            // Frames that pass while the agent is away still count: the engine goes from 1100 to
            // 1111, and 100 becomes 111.
            port.stop();
            total( 1110 );
            port.start();
            port.sw.run( 1 );
            total( 1111 );
         },
         111 },
      { "the engine begins anew", [ & ] { total( 50 ); }, 161 },
      { "", [ & ] { total( 55 ); }, 166 },
      { "its table lacks the port",
         [ & ] {
            // A gap in the table isn't a new beginning. The base of 55 is kept, and 60 afterwards
            // adds 5, not 60.
            engine->counterDel( port.intf );
            port.sw.run( 2 );
         },
         166 },
      { "which comes back", [ & ] { total( 60 ); }, 171 },
   };
   for( auto const & [ what, happens, shown ] : steps ) {
      happens();
      EXPECT_EQ( port.inUcast(), shown ) << what;
   }
   EXPECT_GT( port.published().intfRates.inPkts, 0 );
   protection->intfDel( port.intf );
   total( 70 );
   // Without protection the port's own million counts, and the engine's step from 55 or 60 to 70
   // doesn't: 171 + 1'000'000.
   EXPECT_EQ( port.inUcast(), 1'000'171 );
   protection->intfIs( port.intf );
   total( 80 );
   // Now the engine adds 80 - 70 = 10, and the port's further million is left out.
   EXPECT_EQ( port.inUcast(), 1'000'181 );

   // Protection ends while the port is nowhere, or nobody is there to see it, and begins again later.
   std::function<void()> const ends[] = {
      [ & ] {
         auto const place = port.sw.status()->systemPhyPortIdDel( port.intf );
         protection->intfDel( port.intf );
         port.sw.status()->systemPhyPortIdIs( port.intf, place );
      },
      [ & ] {
         port.stop();
         protection->intfDel( port.intf );
         port.start();
      },
   };
   // The engine's total goes on rising through both rounds: 1000 and 1010, then 2000 + 10 and
   // 2020.
   for( U64 frames = 0; auto const & end : ends ) {
      end();
      total( frames += 1000 );
      // Read only now, because the port has just counted a million frames for itself.
      U64 const before = port.inUcast();
      protection->intfIs( port.intf );
      total( frames += 10 );
      // A base kept from before protection ended would give more: in the first round 1010 - 80 =
      // 930 instead of 10.
      EXPECT_EQ( port.inUcast(), before + 10 );
   }
}

// One of its counts of frames is soon beyond what it was, and another one isn't. What isn't of frames may fall alone.
TEST( MacsecPorts, areCountedAnewInAllWaysWhenTheirEngineBeginsAnew ) {
   PortOnSwitch port( Sim::JerichoB0 );
   // Sets two counts of frames and one that isn't of frames, then lets the agent see them.
   auto const tell = [ & ]( U64 in, U64 out, U64 other ) {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ its.inUcastPkts ] = in;
      its.counter[ 25 ] = out;
      its.counter[ 5 ] = other;
      port.engine()->counterIs( { port.intf, its } );
      port.sw.run( 5 );
   };
   auto const counts = [ & ] { return port.published().intfStatistics.counter; };
   tell( 0, 1, 0 );
   port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
   port.start();
   tell( 39'000, 8'999'000, 7 );
   auto const before = counts();
   // The last value falls from 7 to 3 while both counts of frames rise by 1000, which is no new
   // beginning.
   tell( 40'000, 9'000'000, 3 );
   // Outgoing frames fall from 9'000'000 to 60'000, so the engine began anew. Incoming ones only
   // seem to go on from 40'000 and must count in full too: 1000 + 50'000 = 51'000, where a plain
   // difference would give 11'000.
   tell( 50'000, 60'000, 3 );
   EXPECT_EQ( counts()[ IntfStatistics::inUcastPkts ] - before[ IntfStatistics::inUcastPkts ], 51'000 );
   EXPECT_EQ( counts()[ IntfStatistics::outUcastPkts ] - before[ IntfStatistics::outUcastPkts ], 61'000 );
}

// An engine may have run for long when it tells of the port. Until then the port counts for itself, unless others only tell
// of its protection once more.
TEST( MacsecPorts, beginWithTheFirstWordOfTheirEngine ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.engine();
   auto const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
   U64 frames = 0;
   // The total grows across all cases below, as the engine itself doesn't begin anew here.
   auto const more = [ & ]( U64 amount ) {
      port.engineTells( frames += amount );
      port.sw.run( 5 );
   };
   port.start();
   port.sw.run( 5 );
   struct {
      char const * what;
      std::function<void()> happens;
      // How much the published count grows between the event and the engine's first word after it.
      U64 meanwhile;
   } const cases[] = {
      { "protection begins", [ & ] { protection->intfIs( port.intf ); }, 7 },
      { "is switched off and on",
         [ & ] {
            protection->intfDel( port.intf );
            port.sw.run( 60 );
            protection->intfIs( port.intf );
         },
         7 },
      { "its agent begins anew",
         [ & ] {
            protection->intfDel( port.intf );
            protection->intfIs( port.intf );
         },
         1'000'000 },
   };
   U64 shown = 0;
   for( auto const & [ what, happens, meanwhile ] : cases ) {
      // The engine is silent before the event, so that its first word comes only after the port
      // has counted 7 frames.
      engine->counterDel( port.intf );
      happens();
      port.count( { { port.inUcastFrames, 7 } } );
      port.sw.run( 5 );
      more( 1'000'000 );
      // The sums are 7 and 17, then 24 and 34, then 1'000'034 and 1'000'044. In the first two
      // cases the engine's million is no more than a base.
      EXPECT_EQ( port.inUcast(), shown += meanwhile ) << what;
      more( 10 );
      EXPECT_EQ( port.inUcast(), shown += 10 ) << what;
   }
}

// Whoever sees it, another card has another engine, which has counted more by then than the former one.
TEST( MacsecPorts, ofAnotherCardBeginAnew ) {
   for( U32 const slots : { 8u, Sim::Switch::fixed } ) {
      SCOPED_TRACE( slots );
      PortOnSwitch port( Sim::JerichoB0, 1, slots );
      port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
      auto const total = [ & ]( U64 frames ) {
         port.engineTells( frames );
         port.sw.run( 5 );
      };
      port.start();
      // In the second round the agent is stopped before the cards are swapped, so the next one has
      // only the records left to it.
      for( bool const seen : { true, false } ) {
         total( 1000 );
         if( !seen )
            port.stop();
         port.sw.pull( port.slot );
         port.sw.card( port.slot, Sim::JerichoB0 ).ports( 1 );
         if( !seen )
            port.start();
         port.sw.run( 5 );
         EXPECT_EQ( port.inUcast(), 0 );
         port.count( { { 0x55, 5 } } ); // errors, which the port counts for itself
         port.sw.run( 5 );
         // Another start of the agent must neither lose the errors nor upset the base for the new
         // engine.
         port.start();
         port.sw.run( 5 );
         EXPECT_EQ( port.published().ethStatistics.counter[ 17 ], 5 );
         total( 1500 );
         // All 1500 count, as the new engine began with this card. A base kept from the former one
         // would leave 500.
         EXPECT_EQ( port.inUcast(), 1500 );
      }
   }
}

// The slot was told as empty for a moment, while the port was polled. The next card comes while no agent runs.
TEST( MacsecPorts, ofAnotherCardBeginAnewWhateverWasToldOfTheirSlot ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
   auto const total = [ & ]( U64 frames ) {
      port.engineTells( frames );
      port.sw.run( 5 );
   };
   port.engineTells( 0 );
   port.start();
   total( 0 );
   total( 1000 );
   // Small steps stop the clock while reads of the port are under way, so that the slot seems
   // empty in the middle of a poll.
   while( !port.agent->counterInterfaceSm()->counterDirSm( port.intf )->licd().readsAsked() )
      port.sw.run( 0.01 );
   auto const slot = port.sw.status()->slotInfo( "Linecard3" );
   auto empty = slot;
   empty.slotState = Hardware::Kora::slotStateAbsent_;
   empty.cardGenIdTime = Vek::never;
   port.sw.status()->slotInfoIs( "Linecard3", empty );
   port.sw.run( 0.1 );
   // The same card is told again, with the time it had before.
   port.sw.status()->slotInfoIs( "Linecard3", slot );
   total( 2000 );
   port.stop();
   port.sw.pull( 3 );
   port.engine()->counterDel( port.intf );
   port.sw.card( 3, Sim::JerichoB0 ).ports( 1 );
   port.start();
   total( 10 );
   // Nothing of the former card's 2000 is left, and the 10 frames of the new engine count in full.
   EXPECT_EQ( port.inUcast(), 10 );
}

// A port that was split comes back under a number of its chip that nobody has had. Its engine went on meanwhile.
TEST( MacsecPorts, thatWereSplitBeginAnewUnderAnyNumber ) {
   for( bool const seen : { true, false } ) {
      SCOPED_TRACE( seen );
      PortOnSwitch port( Sim::JerichoB0, 4 );
      Breakout breakout( port.sw );
      Nelto::IntfId const whole = Breakout::whole[ 0 ];
      port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( whole );
      auto const total = [ & ]( U64 frames ) {
         // The engine tells under the name of the whole port, also while that port is split.
         port.engineTells( frames, whole );
         port.sw.run( 6 );
      };
      auto const inUcast = [ & ] {
         return port.agent->allEthIntfCounters()
            ->counter( whole )
            .intfStatistics.counter[ Interface::IntfStatistics::inUcastPkts ];
      };
      port.start();
      total( 1000 );
      total( 1500 );
      EXPECT_EQ( inUcast(), 500 );
      if( !seen )
         port.stop();
      breakout.portsAre( Breakout::split );
      // The engine counts 998'500 frames during the split. They don't belong to the port that
      // comes back.
      total( 1'000'000 );
      breakout.numberIs( 0, 9 );
      breakout.portsAre( Breakout::whole );
      if( !seen )
         port.start();
      port.sw.run( 6 );
      total( 1'000'010 );
      // An agent that saw the split begins at 0 and adds 10. One that didn't keeps the 500 from
      // before: 500 + 10 = 510. In both cases 1'000'000 is the new base.
      EXPECT_EQ( inUcast(), seen ? 10 : 510 );
   }
}

// An engine that is gone, or that tells of a port only while it has traffic.
TEST( MacsecPorts, showNoTrafficOnceTheirEngineIsSilent ) {
   PortOnSwitch port( Sim::JerichoB0 );
   port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
   port.start();
   // A hundred rounds of 1000 frames in 2 seconds make 500 a second for 200 seconds, enough for
   // the rate to rise well above 100.
   for( U64 frames = 0; frames != 100'000; frames += 1000 ) {
      port.engineTells( frames );
      port.sw.run( 2 );
   }
   EXPECT_GT( port.published().intfRates.inPkts, 100 );
   port.sw.run( 400 );
   // Exactly 0 is expected, so a rate that merely fades to something tiny isn't enough.
   EXPECT_EQ( port.published().intfRates.inPkts, 0 );
}

// Protection, engines, agents and cards come and go while there is no traffic. Each frame counts once, and nothing that an
// engine has counted before it was about the port.
struct MacsecLife : testing::TestWithParam<U32> {
   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   void tell() { // the engine's total
      port.engineTells( total );
      tells = true;
   }

   void silence() {
      engine->counterDel( port.intf );
      tells = false;
   }

   void protectedIs( bool wanted ) {
      if( wanted )
         protection->intfIs( port.intf );
      else
         protection->intfDel( port.intf );
   }

   // Splits or merges the port after a random choice to stop the agent or to make sure that one
   // runs. An agent that sees the change begins the port's record at 0; without one the expected
   // sum is kept.
   void change( void ( Sim::Switch::*how )( Nelto::IntfId const & ) ) { // an agent sees it, or doesn't
      if( below( 2 ) )
         port.stop();
      else if( !port.sw.agent() )
         port.start();
      ( port.sw.*how )( port.intf );
      if( port.sw.agent() )
         shown = 0;
      port.sw.run( 6 );
   }

   struct Event {
      char const * name;
      std::function<void( bool isProtected )> happens;
   };

   void changeProtection( bool isProtected ) {
      protectedIs( !isProtected );
      // Protection that begins while the engine tells takes the current total as its base. In the
      // other cases there is none, and the port counts for itself.
      last = !isProtected && tells ? std::optional( total ) : std::nullopt;
   }

   std::vector<Event> const events{
      { "protection begins or ends", [ this ]( bool isProtected ) { changeProtection( isProtected ); } },
      { "so it does while no agent runs",
         [ this ]( bool isProtected ) {
            port.stop();
            changeProtection( isProtected );
         } },
      { "its agent tells of it once more",
         [ this ]( bool isProtected ) {
            protectedIs( false );
            // The model doesn't change here: ending and beginning protection at once must neither
            // lose frames nor take a new base.
            protectedIs( isProtected );
         } },
      { "the engine falls silent", [ this ]( bool ) { silence(); } },
      { "the engine tells", [ this ]( bool ) { tell(); } },
      { "another agent", [ this ]( bool ) { port.stop(); } },
      { "the agent is killed", [ this ]( bool ) { port.sw.kill( below( 300 ), 3 ); } },
      { "split and merged again, and its engine goes on under its name",
         [ this ]( bool isProtected ) {
            change( &Sim::Switch::split );
            // Frames of the time between split and merge raise the engine's total but not the
            // expected sum, since the base is set again after the merge.
            total += below( 1000 );
            if( tells )
               tell();
            change( &Sim::Switch::merge );
            last = isProtected && tells ? std::optional( total ) : std::nullopt;
         } },
      { "the engine begins anew",
         [ this ]( bool ) {
            if( !tells )
               return;
            // An engine that starts over has counted nothing, so a base, if there is one, becomes
            // 0 and whatever it tells next counts in full.
            total = 0;
            tell();
            if( last )
               last = 0;
         } },
      { "another card",
         [ this ]( bool ) {
            port.sw.pull( 3 );
            silence();
            port.sw.card( 3, revision ).ports( 1 );
            // Record and engine both start from nothing with a new card. The base becomes 0 only
            // where there was one; otherwise the port goes on counting for itself.
            shown = total = 0;
            if( last )
               last = 0;
         } },
   };

   void happens() {
      Event const & event = events[ below( static_cast<U32>( events.size() ) ) ];
      life += Vek::format( "\n%s", event.name );
      // The event is told whether the port was protected before it, as it may change that.
      event.happens( protection->intfHas( port.intf ) );
      // Events may leave no agent behind. One is started here, so forward() can rely on it.
      if( !port.sw.agent() )
         port.start();
      port.sw.run( 6 );
   }

   void forward() {
      U64 const frames = below( 1000 );
      port.count( { { port.inUcastFrames, frames } } );
      // The same frames pass the port and the engine, so both counts rise, even if the engine's
      // table doesn't show it yet.
      total += frames;
      if( tells )
         tell();
      port.sw.run( 6 );
      if( !last )
         shown += frames; // by the port itself
      else if( tells )
         shown += total - ( total < *last ? 0 : *last );
      // The first total told under protection becomes the base only after this round, whose frames
      // the port still counted by itself.
      if( tells && protection->intfHas( port.intf ) )
         last = total;
   }

   // Has to precede revision, which is drawn from it, and port, which is made of that.
   std::minstd_rand random{ GetParam() + 1 };
   Sim::FapRevision const revision = below( 2 ) ? Sim::JerichoB0 : Sim::Jericho2B0;
   PortOnSwitch port{ revision };
   Vek::Ptr<UxoMacSec::Counters::Status> const engine = port.engine();
   Vek::Ptr<Macsec::Status> const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
   U64 total = 1'000'000'000;
   bool tells = false;
   std::optional<U64> last; // of its totals that counts; none: the port counts by itself
   U64 shown = 0;
   Vek::String life;
};

TEST_P( MacsecLife, countsEachFrameOnce ) {
   port.start();
   port.sw.run( 6 );
   // Stopping at the first failure makes the printed list of events end with the one that led to
   // it.
   for( U32 step = 0; step != 30 && !HasFailure(); ++step ) {
      happens();
      forward();
      EXPECT_EQ( port.inUcast(), shown ) << life;
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, MacsecLife, seeds( 11 ) );

} // namespace
} // namespace KoraCounters
