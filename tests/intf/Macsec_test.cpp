#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

// The port counts all frames, the engine those that count.
TEST( MacsecPorts, areCountedByTheirEngine ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.sw.table<UxoMacSec::Counters::Status>( "hardware/counter/macsec/Linecard3" );
   auto const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
   auto const total = [ & ]( U64 frames ) {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ 22 ] = frames;
      engine->counterIs( { port.intf, its } );
      port.count( { { port.inUcastFrames, 1'000'000 } } );
      port.sw.run( 2 );
   };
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
            port.agent = nullptr;
            port.sw.stop();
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
   EXPECT_EQ( port.inUcast(), 1'000'171 );
   protection->intfIs( port.intf );
   total( 80 );
   EXPECT_EQ( port.inUcast(), 1'000'181 );

   // Protection ends while the port is nowhere, or nobody is there to see it, and begins again later.
   std::function<void()> const ends[] = {
      [ & ] {
         auto const place = port.sw.status()->systemPhyPortIdDel( port.intf );
         protection->intfDel( port.intf );
         port.sw.status()->systemPhyPortIdIs( port.intf, place );
      },
      [ & ] {
         port.agent = nullptr;
         port.sw.stop();
         protection->intfDel( port.intf );
         port.start();
      },
   };
   for( U64 frames = 0; auto const & end : ends ) {
      end();
      total( frames += 1000 );
      U64 const before = port.inUcast();
      protection->intfIs( port.intf );
      total( frames += 10 );
      EXPECT_EQ( port.inUcast(), before + 10 );
   }
}

// An engine may have run for long when it tells of the port. Until then the port counts for itself, unless others only tell
// of its protection once more.
TEST( MacsecPorts, beginWithTheFirstWordOfTheirEngine ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.sw.table<UxoMacSec::Counters::Status>( "hardware/counter/macsec/Linecard3" );
   auto const protection = port.sw.entity<Macsec::Status>( "macsec/status" );
   U64 frames = 0;
   auto const more = [ & ]( U64 amount ) {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ 22 ] = frames += amount;
      engine->counterIs( { port.intf, its } );
      port.sw.run( 5 );
   };
   port.start();
   port.sw.run( 5 );
   struct {
      char const * what;
      std::function<void()> happens;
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
      engine->counterDel( port.intf );
      happens();
      port.count( { { port.inUcastFrames, 7 } } );
      port.sw.run( 5 );
      more( 1'000'000 );
      EXPECT_EQ( port.inUcast(), shown += meanwhile ) << what;
      more( 10 );
      EXPECT_EQ( port.inUcast(), shown += 10 ) << what;
   }
}

// Whoever sees it, another card has another engine, which has counted more by then than the former one.
TEST( MacsecPorts, ofAnotherCardBeginAnew ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.sw.table<UxoMacSec::Counters::Status>( "hardware/counter/macsec/Linecard3" );
   port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
   auto const total = [ & ]( U64 frames ) {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ 22 ] = frames;
      engine->counterIs( { port.intf, its } );
      port.sw.run( 5 );
   };
   port.start();
   for( bool const seen : { true, false } ) {
      total( 1000 );
      if( !seen ) {
         port.agent = nullptr;
         port.sw.stop();
      }
      port.sw.pull( 3 );
      port.sw.card( 3, Sim::JerichoB0 ).ports( 1 );
      if( !seen )
         port.start();
      port.sw.run( 5 );
      EXPECT_EQ( port.inUcast(), 0 );
      total( 1500 );
      EXPECT_EQ( port.inUcast(), 1500 );
   }
}

// An engine that is gone, or that tells of a port only while it has traffic.
TEST( MacsecPorts, showNoTrafficOnceTheirEngineIsSilent ) {
   PortOnSwitch port( Sim::JerichoB0 );
   auto const engine = port.sw.table<UxoMacSec::Counters::Status>( "hardware/counter/macsec/Linecard3" );
   port.sw.entity<Macsec::Status>( "macsec/status" )->intfIs( port.intf );
   port.start();
   for( U64 frames = 0; frames != 100'000; frames += 1000 ) {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ 22 ] = frames;
      engine->counterIs( { port.intf, its } );
      port.sw.run( 2 );
   }
   EXPECT_GT( port.published().intfRates.inPkts, 100 );
   port.sw.run( 400 );
   EXPECT_EQ( port.published().intfRates.inPkts, 0 );
}

} // namespace
} // namespace KoraCounters
