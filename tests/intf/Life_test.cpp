// Much happens around a port that stays where it is. Each frame counts once.

#include "tests/intf/PortOnSwitch.h"
#include "tests/road/Seeds.h"

#include <functional>
#include <random>

namespace KoraCounters {
namespace {

// A random walk, fixed by the seed: events disturb the agent or the port while frames arrive, and
// sent keeps the sum that has to be published in the end.
struct PortLife : testing::TestWithParam<U32> {
   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   void passTime( F64 most = 3 ) {
      // One call in three brings no frames, the others up to 999. They are counted before time
      // passes, so a poll in this span can see them.
      U64 const frames = below( 3 ) ? below( 1000 ) : 0;
      port.count( { { port.inUcastFrames, frames } } );
      sent += frames;
      port.sw.run( most * below( 100 ) / 100 );
   }

   struct Event {
      char const * name;
      std::function<void()> happens;
   };

   // The lambdas use port and polls, which are declared further down. That works because they run
   // only after the fixture is complete.
   std::vector<Event> const events{
      { "frames of another size",
         [ this ] {
            port.sw.entity<Uxo::HwConfig>( "hardware/uxo/config" )
               ->operationalModeIs( below( 2 ) ? Uxo::largeFrame_ : Uxo::normal_ );
         } },
      { "another poll interval, or none", [ this ] { polls->pollIntervalIs( 0.1 * below( 30 ) ); } },
      { "a poll is asked for", [ this ] { polls->enqueueRequestInc( 1 ); } },
      { "its answers are asked for", [ this ] { polls->processRequestInc( 1 ); } },
      { "no configuration for a while",
         [ this ] {
            auto const configs = port.sw.entity<Interface::AllEthPhyIntfConfigDir>( "interface/config/eth/phy/all" );
            auto const config = configs->intfConfigDel( port.intf );
            passTime();
            configs->intfConfigIs( port.intf, config );
         } },
      { "ports are mapped anew",
         [ this ] {
            auto const mapping = port.sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
            mapping->tmMapValidIs( false );
            // Frames that arrive while the mapping is invalid must still be counted later.
            passTime();
            mapping->tmMapValidIs( true );
            mapping->tmMapVersionNumberInc( 1 );
         } },
      { "nowhere for a while",
         [ this ] {
            auto const id = port.sw.status()->systemPhyPortId( port.intf );
            auto const core = port.sw.status()->coreMapDel( id );
            passTime();
            port.sw.status()->coreMapIs( id, core );
         } },
      { "cannot be read", [ this ] { port.chip()->errorIs( port.place( port.inUcastFrames ), 7, 1 + below( 3 ) ); } },
      { "cannot be set up", [ this ] { port.chip()->errorIs( port.place( 0xa1 ), 7, 1 ); } },
      { "set up by somebody else, until an audit finds out",
         [ this ] {
            if( port.sw.status()->fapType( port.sw.port( port.intf ).fapId ) == Hardware::Kora::fapTypeJericho2_ )
               port.chip()->wordsIs( port.place( 0xa1 ), { below( 1 << 16 ) } );
            // Between 30 and 99 seconds, to give the audit time to come round.
            port.sw.run( 30 + below( 70 ) );
         } },
   };

   void happens() {
      Event const & event = events[ below( static_cast<U32>( events.size() ) ) ];
      life += Vek::format( "\n%s", event.name );
      event.happens();
   }

   // Declared ahead of kind and port, which draw from it or depend on what was drawn. The added 1
   // keeps seeds 0 and 1 apart, since this generator turns a seed of 0 into 1.
   std::minstd_rand random{ GetParam() + 1 };
   // Picks the chip: 2 and 3 share a revision and differ in the port's second argument, while 0
   // and 4 differ in what the test sets up before the agent starts.
   U32 const kind = below( 5 );
   PortOnSwitch port{ std::array{ Sim::JerichoB0, Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Jericho2cA1,
                         Sim::JerichoB0 }[ kind ],
      kind == 3 ? 50u : 1u }; // on another kind of SerDes
   Vek::Ptr<Uxo::Counters::CliConfig> const polls =
      port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   U64 sent = 0;
   Vek::String life;
};

TEST_P( PortLife, countsEachFrameOnce ) {
   if( kind == 4 ) { // reading its registers doesn't clear them
      port.sw.status()->qsgmiiIdIs( port.intf, 7 );
      port.chip()->wordsIs( port.place( 0xa0 ), { 0 } );
   }
   port.start();
   port.sw.run( 5 );
   for( U32 step = 0; step != 40; ++step ) {
      happens();
      passTime( below( 2 ) ? 0.1 : 3 );
   }
   // The walk may have ended with polling switched off, so it is set to 2 seconds, and 20 seconds
   // let the frames still waiting be read.
   polls->pollIntervalIs( 2 );
   port.sw.run( 20 );
   EXPECT_EQ( port.inUcast(), sent ) << life;
}

INSTANTIATE_TEST_SUITE_P( Seeds, PortLife, seeds( 11 ) );

} // namespace
} // namespace KoraCounters
