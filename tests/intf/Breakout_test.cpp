// A port is split into lanes and merged again, as people do every day. Each interface shows what came in at it since it is
// there, and nothing of the others that were at its place.

#include "features/CounterTables.h"
#include "flexcounters/FlexCounters.h"
#include "tests/intf/Breakout.h"
#include "tests/intf/PortOnSwitch.h"
#include "tests/road/Seeds.h"

#include <functional>
#include <random>

namespace KoraCounters {
namespace {

struct PortWithLanes : PortOnSwitch {
   explicit PortWithLanes( Sim::FapRevision revision ) : PortOnSwitch( revision, 4 ), breakout( sw ) { start(); }

   void receive( U32 lane, U64 frames ) {
      sw.chip( breakout.port( lane ).fapId )
         ->countInc( Chip::place( InterfaceRegister( inUcastFrames, 1 ), breakout.number( lane ) ), frames );
   }

   void deny( U32 lane, U64 packets ) {
      auto const & place = breakout.port( lane );
      U32 const voq = sw.port( "AclDropPerPort" ).baseVoq + place.fapPortId % 64;
      sw.count( FlexCounters::IngressVoq_, place.fapId, place.coreId, 2 * voq + 1, { packets, 64 } );
   }

   U64 received( Nelto::IntfId const & port ) const {
      return agent->allEthIntfCounters()->counter( port ).intfStatistics.counter[ IntfStatistics::inUcastPkts ];
   }

   U64 denied( Nelto::IntfId const & port ) const { return agent->intfAclDropCountersDir()->counter( port ).count; }

   Breakout breakout;
};

TEST( Breakout, leavesToEachPortWhatCameInThere ) {
   for( auto const revision : { Sim::AradB1, Sim::JerichoB0, Sim::Jericho2B0 } )
      for( bool const polled : { true, false } ) {
         SCOPED_TRACE( Vek::text( revision ) + ( polled ? "" : " without polls" ) );
         PortWithLanes port( revision );
         auto const polls = port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
         port.sw.run( 12 );
         port.deny( 0, 10 );
         port.sw.run( 0.5 );
         std::map<Nelto::IntfId, U64> denied{ { Breakout::whole[ 0 ], 10 } };
         for( auto const & names : { Breakout::split, Breakout::whole, Breakout::split } ) {
            polls->pollIntervalIs( polled ? 2 : 0 );
            port.receive( 0, 1'000'000 );
            port.breakout.portsAre( names );
            port.sw.run( 60 );
            polls->pollIntervalIs( 2 );
            port.sw.run( 10 );
            port.receive( 0, 5 );
            port.deny( 0, 50 );
            port.sw.run( 12 );
            EXPECT_EQ( port.received( names[ 0 ] ), 5 );
            denied[ names[ 0 ] ] += 50;
            for( auto const & [ intf, packets ] : denied )
               EXPECT_EQ( port.denied( intf ), packets ) << intf;
         }
      }
}

// The agent has ended, or died, before it told of them, and their port is split before the next one begins.
TEST( Breakout, leavesDeniedPacketsToThePortThatWasThere ) {
   for( bool const killed : { false, true } ) {
      SCOPED_TRACE( killed );
      PortWithLanes port( Sim::Jericho2B0 );
      port.sw.run( 12 );
      port.deny( 0, 10 );
      port.sw.run( 2.5 );
      ASSERT_EQ( port.denied( Breakout::whole[ 0 ] ), 0 );
      port.agent = nullptr;
      if( killed )
         port.sw.kill( 0 );
      port.sw.stop();
      port.breakout.portsAre( Breakout::split );
      port.start();
      port.sw.run( 12 );
      EXPECT_EQ( port.denied( Breakout::whole[ 0 ] ), 10 );
      EXPECT_EQ( port.denied( Breakout::split[ 0 ] ), 0 );
   }
}

// A port that comes back to its lane while no agent runs finds there what others have received, too. Nobody can tell that
// apart, so it begins anew. One that nobody has touched goes on.
TEST( Breakout, leavesAloneWhatOthersHaveReceivedWithoutAnAgent ) {
   for( auto const revision : { Sim::AradB1, Sim::JerichoB0, Sim::Jericho2B0 } )
      for( bool const split : { false, true } ) {
         SCOPED_TRACE( Vek::text( revision ) + ( split ? " split" : "" ) );
         PortWithLanes port( revision );
         port.sw.run( 12 );
         port.receive( 0, 10 );
         port.sw.run( 12 );
         port.agent = nullptr;
         port.sw.stop();
         port.receive( 0, 100 );
         if( split ) {
            port.breakout.portsAre( Breakout::split );
            port.receive( 0, 1'000'000 );
            port.breakout.portsAre( Breakout::whole );
         }
         port.start();
         port.sw.run( 12 );
         port.receive( 0, 5 );
         port.sw.run( 12 );
         EXPECT_EQ( port.received( Breakout::whole[ 0 ] ), split ? 15 : 115 );
      }
}

// A port comes to a lane, leaves it before anybody has read there, and comes back.
TEST( Breakout, leavesAloneWhatAnotherPortHasLeftOnALane ) {
   for( auto const revision : { Sim::AradB1, Sim::JerichoB0, Sim::Jericho2B0 } ) {
      PortWithLanes port( revision );
      Nelto::IntfId const none, moving = "Ethernet3/2";
      Breakout::Names const first{ moving }, third{ none, none, moving };
      port.sw.run( 11 );
      port.receive( 0, 1000 );
      for( auto const & names : { first, third, first } ) {
         port.breakout.portsAre( names );
         port.sw.run( names == third ? 11 : 0 );
      }
      port.sw.run( 11 );
      port.receive( 0, 5 );
      port.sw.run( 11 );
      EXPECT_EQ( port.received( moving ), 5 ) << Vek::text( revision );
   }
}

// Whatever happens to the connector, a port shows all that came in since it is read there, and nothing from before it came.
struct BreakoutLife : testing::TestWithParam<U32> {
   struct Port {
      U64 most = 0;  // came in since the port is there
      U64 least = 0; // and since it is read
      U32 since = 0; // by polls
   };

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   U32 polled() const { return its.agent->intfStatus()->fetchCount(); }

   void portsAre( Breakout::Names const & names ) {
      its.breakout.portsAre( names );
      auto const before = std::exchange( ports, {} );
      for( Nelto::IntfId const & intf : names )
         if( auto const port = before.find( intf ); port != before.end() )
            ports[ intf ] = isNewest ? Port{ port->second.most, its.received( intf ), polled() } : port->second;
         else if( intf != Nelto::IntfId() )
            ports[ intf ] = { .since = polled() };
   }

   void beginAnew() { // the next reads tell what came in before, and don't count
      for( auto & [ intf, port ] : ports )
         port = { port.most, its.received( intf ), polled() };
   }

   void portsChangeWithoutAnAgent() { // who comes back by the same name goes on
      its.sw.run( 3 );                // all that was denied is read
      if( below( 2 ) || !its.sw.kill( below( 1000 ), 3 ) ) {
         its.agent = nullptr;
         its.sw.stop();
      }
      auto const before = std::exchange( ports, {} );
      for( U32 changes = 1 + below( 3 ); changes; --changes ) {
         its.breakout.portsAre( std::array{ Breakout::whole, Breakout::halves, Breakout::split }[ below( 3 ) ] );
         for( U32 lane = 0; lane != 4; ++lane )
            if( Nelto::IntfId const & intf = its.breakout.port( lane ).intfId; intf != Nelto::IntfId() ) {
               U64 const frames = below( 1000 );
               its.receive( lane, frames );
               unseen[ intf ] += frames;
            }
      }
      for( Nelto::IntfId const & intf : its.breakout.names() )
         if( intf != Nelto::IntfId() )
            ports[ intf ] = before.contains( intf ) ? before.at( intf ) : Port();
      its.start();
      beginAnew();
   }

   void send() {
      U32 const time = below( 20 );
      for( U32 lane = 0; lane != 4; ++lane ) {
         Nelto::IntfId const & intf = its.breakout.port( lane ).intfId;
         if( !ports.contains( intf ) || below( 3 ) )
            continue;
         Port & port = ports[ intf ];
         U64 const frames = 1 + below( 1000 );
         its.receive( lane, frames );
         port.most += frames;
         if( polled() > port.since + 3 )
            port.least += frames;
         if( !time || below( 2 ) ) // the chip must have told of them
            continue;
         its.deny( lane, frames );
         denied[ intf ] += frames;
      }
      its.sw.run( 0.15 * time ); // often in the midst of a poll
   }

   struct Event {
      char const * name;
      std::function<void()> happens;
   };

   std::vector<Event> const events{
      { "whole", [ this ] { portsAre( Breakout::whole ); } },
      { "halves", [ this ] { portsAre( Breakout::halves ); } },
      { "split", [ this ] { portsAre( Breakout::split ); } },
      { "other speeds", [ this ] { portsAre( its.breakout.names() ); } },
      { "another poll interval, or none", [ this ] { polls->pollIntervalIs( below( 3 ) ); } },
      { "a poll is asked for", [ this ] { polls->enqueueRequestInc( 1 ); } },
      { "another agent", [ this ] { its.start(); } },
      { "the agent is killed",
         [ this ] {
            if( its.sw.kill( below( 1000 ), 3 ) ) {
               its.start();
               beginAnew();
            }
         } },
      { "another card",
         [ this ] {
            its.sw.run( 3 );
            its.sw.pull( 3 );
            its.sw.run( 0.15 * below( 20 ) );
            its.sw.card( 3, revision ).ports( 4 );
            its.breakout.cardIs();
            ports = { { Breakout::whole[ 0 ], { .since = polled() } } };
            unseen.clear();
         } },
      { "ports change while no agent runs", [ this ] { portsChangeWithoutAnAgent(); } },
   };

   void happens() {
      Event const & event = events[ below( static_cast<U32>( events.size() ) ) ];
      life += Vek::format( "\n%s", event.name );
      event.happens();
   }

   void check() {
      polls->pollIntervalIs( 2 );
      its.sw.run( 12 );
      for( auto const & [ intf, port ] : ports ) {
         EXPECT_GE( its.received( intf ), port.least ) << intf << life;
         EXPECT_LE( its.received( intf ), port.most + unseen[ intf ] ) << intf << life;
      }
      for( auto const & [ intf, packets ] : denied )
         EXPECT_LE( its.denied( intf ), packets ) << intf << life;
   }

   std::minstd_rand random{ GetParam() + 1 };
   Sim::FapRevision const revision = std::array{ Sim::AradB1, Sim::JerichoB0, Sim::Jericho2B0 }[ below( 3 ) ];
   bool const isNewest = revision == Sim::Jericho2B0; // begins to count with the next read after each change
   PortWithLanes its{ revision };
   Vek::Ptr<Uxo::Counters::CliConfig> const polls =
      its.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
   std::map<Nelto::IntfId, Port> ports{ { Breakout::whole[ 0 ], {} } };
   std::map<Nelto::IntfId, U64> denied;
   std::map<Nelto::IntfId, U64> unseen; // came in while no agent ran
   Vek::String life;
};

TEST_P( BreakoutLife, mixesNoPorts ) {
   its.sw.run( 12 );
   for( U32 step = 0; step != 30 && !HasFailure(); ++step ) {
      send();
      happens();
      send();
      if( !below( 3 ) )
         check();
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, BreakoutLife, seeds( 11 ) );

} // namespace
} // namespace KoraCounters
