// A feature is switched off and on again within seconds, often before anybody has heard of that. Nothing that it has counted
// is lost, and nothing is made up.

#include "tests/road/Road.h"

namespace {

struct OffAndOn : testing::TestWithParam<U32> {};

TEST_P( OffAndOn, losesAndInventsNothing ) {
   U32 const seconds = GetParam();
   for( std::size_t kind = 0; kind != Road( 1 ).sw.traffic().size(); ++kind ) {
      Road road( 1 );
      auto * const its = dynamic_cast<Sim::FlexTraffic *>( road.sw.traffic()[ kind ] );
      if( !its )
         continue;
      SCOPED_TRACE( its->kind() );
      road.sw.card( 3, Sim::Jericho2B0 ).ports( 4 );
      its->addSome();
      its->countingIs( true );
      road.start();
      road.forward( 15 );
      for( U32 times = 2; times; --times ) {
         its->countingIs( false );
         road.sw.run( seconds );
         its->countingIs( true );
         road.forward( 15 );
         road.check();
      }
   }
}

INSTANTIATE_TEST_SUITE_P( Seconds, OffAndOn, testing::Values( 0, 3 ) );

// Its engines begin at 0 then. A total that is lower than the last one is no counter that has wrapped.
TEST( Samples, areNotMadeUpByEnginesThatBeginAnew ) {
   for( U64 const before : { 100ull, 12'000'000'000ull } )
      for( bool const restarts : { false, true } ) {
         SCOPED_TRACE( before );
         Road road( 1 );
         Sim::Accelerator & its = road.everything.accelerator;
         Hardware::Kora::FapId const fap = road.sw.card( 3, Sim::Jericho2B0 ).ports( 1 ).fap();
         its.countingIs( true );
         road.start();
         road.sw.run( 20 );
         U32 const port = road.sw.status()->portMap( road.sw.status()->systemPhyPortId( "Ethernet3/1" ) ).fapPortId;
         auto const sample = [ & ]( U64 packets ) {
            EXPECT_TRUE( road.sw.count( FlexCounters::SflowAccel_, fap, 0, port, { packets, 0 } ) );
            road.sw.run( 10 );
         };
         for( U64 rest = before; rest; ) { // never more than a counter can tell
            U64 const now = std::min<U64>( rest, 3u << 30 );
            sample( now );
            rest -= now;
         }
         its.countingIs( false );
         road.sw.run( 1 );
         its.countingIs( true );
         if( restarts ) {
            road.sw.run( 5 );
            road.sw.stop();
            road.start();
         }
         road.sw.run( 20 );
         sample( 1000 );
         EXPECT_EQ( road.readers.read( its.kind() ), ( Sim::Shown{ { "all chips", { before + 1000 } } } ) );
      }
}

// Nobody can tell the chip meanwhile, so it samples on.
TEST( Samples, thatNobodyHasAskedForAreNotShownLater ) {
   Road road( 1 );
   Sim::Accelerator & its = road.everything.accelerator;
   Hardware::Kora::FapId const fap = road.sw.card( 3, Sim::Jericho2B0 ).ports( 1 ).fap();
   road.sw.card( 2, Sim::Jericho2B0 );
   its.countingIs( true );
   road.start();
   road.sw.run( 20 );
   U32 const port = road.sw.port( "Ethernet3/1" ).fapPortId;
   auto const sample = [ & ]( U64 packets ) {
      EXPECT_TRUE( road.sw.count( FlexCounters::SflowAccel_, fap, 0, port, { packets, 0 } ) );
      road.sw.run( 20 );
   };
   sample( 10 );
   road.sw.coprocessorIs( 3, false );
   its.countingIs( false );
   road.sw.run( 20 );
   sample( 1000 );
   its.countingIs( true );
   road.sw.run( 20 );
   sample( 5 );
   EXPECT_EQ( road.readers.read( its.kind() ), ( Sim::Shown{ { "all chips", { 5 } } } ) );
}

} // namespace
