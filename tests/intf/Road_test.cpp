// Ports of all families, from their registers to the published record.

#include "tests/intf/PortOnSwitch.h"

namespace KoraCounters {
namespace {

// The newest chips begin with a read that isn't counted.
TEST( IntfCounters, countWhatAPortReceivesAndSendsInEachFamily ) {
   for( Sim::FapRevision const revision : { Sim::AradB1, Sim::AradPlusA0, Sim::JerichoB0, Sim::JerichoPlusA1,
           Sim::QumranAxB0, Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Qumran2aB1 } ) {
      SCOPED_TRACE( Vek::text( revision ) );
      PortOnSwitch port( revision );
      port.sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->pollIntervalIs( 1 );
      port.start();
      // Brings the agent up before its first poll, so that each later second holds exactly one.
      port.sw.run( 0.05 );
      // How many polls count so far: 1 at the first poll in older families and 0 from Jericho2 on.
      // At the third poll the older ones show 300 unicast frames and the newer ones 200.
      U64 counted = revision.majorRev < Hardware::Kora::majorJericho2_;
      for( U64 poll = 1; poll != 4; ++poll, ++counted ) {
         // The amounts are unlike the published 8 and 7 on purpose of the check: each of these two
         // size ranges must be added up from several registers.
         port.count( { { 0x6d, 100 }, { 0x90, 40 }, { 0x48, 5 }, { 0x4a, 1 }, { 0x4c, 2 }, { 0x4f, 3 }, { 0x49, 4 },
            { 0x58, 3 } } );
         port.sw.run( 1 );
         EXPECT_EQ( port.agent->intfStatus()->pollCount(), poll );
         EXPECT_EQ( port.agent->intfStatus()->fetchCount(), poll );
         auto const its = port.published();
         EXPECT_EQ( its.intfStatistics.counter[ IntfStatistics::inUcastPkts ], 100 * counted );
         EXPECT_EQ( its.intfStatistics.counter[ IntfStatistics::outUcastPkts ], 40 * counted );
         EXPECT_EQ( its.ethStatistics.counter[ EthStatistics::in1024To1522OctetFrames ], 8 * counted );
         EXPECT_EQ( its.ethStatistics.counter[ EthStatistics::in1523ToMaxOctetFrames ], 7 * counted );
         // Nothing has counted yet, so there is neither a trend nor a rate to compare.
         if( !counted )
            continue;
         auto const trend = port.agent->flowTrendStatus()->flowTrend( "MacCounters" );
         EXPECT_EQ( trend.packets.inUcastPkts, 100 );
         EXPECT_EQ( trend.packets.outUcastPkts, 40 );
         // The first counted poll only sets a beginning, with a rate of 0. The second gives 100 *
         // ( 1 - exp( -1 / 300 ) ), about 0.33, as one second weighs little in a load interval of
         // 300.
         EXPECT_NEAR(
            its.intfRates.inPkts, 100 * ( 1 - std::exp( ( 1. - static_cast<F64>( counted ) ) / 300 ) ), 1e-6 );
      }
   }
}

// What a port has counted before it was set up is nobody's, where chips don't begin at 0 by themselves. Ports that
// don't clear their registers are counted by differences, and have no count while the agent is away.
TEST( IntfCounters, beginAndGoOnInEachFamily ) {
   // Where scrubbed is set, the 7 frames from before the start must vanish. A discards of 0 means
   // that no such register is counted, and none are expected.
   struct {
      Sim::FapRevision revision;
      U32 port;
      bool qsgmii;
      U32 discards; // their register
      bool scrubbed;
   } const cases[] = {
      { Sim::AradB1, 1, false, 69, false },
      { Sim::QumranAxB0, 1, false, 67, false },
      { Sim::JerichoB0, 1, true, 66, true },
      { Sim::Jericho2B0, 1, false, 15, true },
      { Sim::Jericho2cA1, 50, false, 0, true }, // on another kind of SerDes
      { Sim::Jericho2cA1, 50, true, 0, true },
   };
   for( auto const & [ revision, number, qsgmii, discards, scrubbed ] : cases ) {
      SCOPED_TRACE( Vek::text( revision ) + ( qsgmii ? " QSGMII" : "" ) );
      PortOnSwitch port( revision, number );
      if( qsgmii ) {
         port.sw.status()->qsgmiiIdIs( port.intf, 7 );
         if( revision == Sim::JerichoB0 ) // somebody else sets these up
            port.chip()->wordsIs( port.place( 0xa0 ), { 0 } );
      }
      // The two names are copied explicitly, since a lambda can't capture structured bindings by
      // reference before C++20.
      auto const count = [ &, discards = discards, number = number ]( U64 frames ) {
         port.count( { { port.inUcastFrames, frames } } );
         if( discards )
            port.chip()->countInc( Chip::place( InterfaceRegister( discards ), 0, 0, number - 1 ), frames );
      };
      count( 7 );
      port.start();
      port.sw.run( 2.1 );
      U64 expected = scrubbed ? 0 : 7;
      EXPECT_EQ( port.inUcast(), expected );
      count( 100 );
      port.sw.run( 5 );
      expected += 100;
      EXPECT_EQ( port.inUcast(), expected );
      EXPECT_EQ( port.published().intfStatistics.counter[ IntfStatistics::inDiscards ], discards ? expected : 0 );

      // The agent is replaced, and 1,000 frames come before it has run. Ports that clear their
      // registers still find them there: Jericho2B0 ends at 1,100 and AradB1, with its first 7, at
      // 1,107. A QSGMII port takes its first reading as the new base and stays at 100.
      port.start();
      count( 1000 );
      port.sw.run( 100 );
      EXPECT_EQ( port.inUcast(), expected + ( qsgmii ? 0 : 1000 ) );
      // The log spans both starts, so a complaint from either one fails the case.
      EXPECT_EQ( port.logs, std::vector<Vek::String>() ) << "it is set up wrongly";
   }
}

// Bits 8 to 47 make a counter of 40 bits. From 16 below its end to 16 past it are 32 counts, where
// a plain 64-bit difference would be enormous.
TEST( IntfCounters, cutOutOfRegistersWrapAtTheirWidth ) {
   LocalCounter counter( 0x50, false, 8, 47 );
   counter.counterReadValIs( ( U64( 1 ) << 40 ) - 16 );
   EXPECT_EQ( counter.counterReadValIs( 16 ), 32 );
}

// Each call tells the amount given in the call before, less the correction that comes with this
// one. The second takes 25 from the 10 held back, so it tells 0 and leaves 15 as residual. With
// that cleared, the third tells 10 - 4 = 6.
TEST( IntfCounters, inputDiscardsAreToldLateAndCorrected ) {
   InDiscards discards;
   EXPECT_EQ( discards.told( 10, 0 ), 0 );
   EXPECT_EQ( discards.told( 10, 25 ), 0 );
   EXPECT_EQ( discards.residual, 15 );
   discards.residual = 0;
   EXPECT_EQ( discards.told( 0, 4 ), 6 );
   EXPECT_EQ( discards.residual, 0 );
}

} // namespace
} // namespace KoraCounters
