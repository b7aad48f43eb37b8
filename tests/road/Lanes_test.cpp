// Ports on the lanes of one connector: at full speed, one has the queue pairs of all, and the others aren't active.

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CrpsIndex.h"
#include "plinx/Catalogue.h"
#include "sim/Traffic.h"

#include <gtest/gtest.h>

namespace {

using namespace Hardware::Kora;

struct Lanes : testing::Test {
   using Shown = std::map<Vek::String, U64>; // packets by port

   static constexpr U32 lanes = 4;

   Lanes() { sw.card( 2, Sim::Jericho2B0 ).ports( 2 * lanes ); }

   void start() {
      sw.start( KoraCounters::agentFactory );
      sw.run( Sim::Traffic::quiet );
   }

   // Lanes 0 to 3 are Ethernet2/1, 2/3, 2/5 and 2/7, which is why the card gets twice as many
   // ports as lanes.
   static Vek::String name( U32 lane ) { return Vek::format( "Ethernet2/%u", 1 + 2 * lane ); } // all on one core

   void change( U32 lane, bool active, U16 pairs ) {
      KoraTm::PortTmMap port = sw.port( name( lane ) );
      port.active = active;
      // The base stays at twice the lane even when the port isn't active. With 8 pairs the first
      // lane covers 0 to 7, and so the pairs 2 to 7 that the others still name.
      port.baseQPair = static_cast<U16>( 2 * lane );
      port.numQPairs = pairs;
      sw.change( [ & ] { tm->portTmMapIs( sw.status()->systemPhyPortId( name( lane ) ), port ); } );
   }

   void fullSpeedIs( bool full, bool firstLaneFirst = true ) {
      // Both orders occur. If the first lane goes first to full speed, its 8 pairs overlap those
      // of lanes that are still active until their turn comes.
      for( bool const isFirst : { firstLaneFirst, !firstLaneFirst } )
         if( isFirst )
            change( 0, true, full ? 8 : 2 );
         else
            for( U32 lane = 1; lane != lanes; ++lane )
               change( lane, !full, 2 );
   }

   void send( U32 lane, U64 packets ) { // of each class
      KoraTm::PortTmMap const port = sw.port( name( lane ) );
      for( U32 tc = 0; tc != 8; ++tc ) {
         EgressTmCrpsIndex index( majorJericho2_ );
         // Higher classes get lower pairs. With 8 pairs from 0, class 0 is on pair 7 and class 7
         // on pair 0. With 2 pairs from 2, classes 0 to 3 share pair 3 and 4 to 7 share pair 2,
         // told apart by the low bits of the class.
         index.qPairIs( port.baseQPair + port.numQPairs - 1 - tc * port.numQPairs / 8 );
         index.tcLsbIs( tc & 3 );
         ASSERT_TRUE(
            sw.count( FlexCounters::EgressQueue_, port.fapId, port.coreId, index, { packets, 64 * packets } ) );
      }
      sw.run( Sim::Traffic::quiet );
   }

   static Shown shown() {
      Shown packets;
      Catalogue::QueueReader( Catalogue::queuesOut ).for_each( [ & ]( auto const & key, auto const & its ) {
         // Ports without packets are left out, so the expected maps name only those that have
         // sent.
         if( its.packets )
            packets[ Vek::String( key.intf.view() ) ] += its.packets;
      } );
      return packets;
   }

   Sim::Switch sw{ 4 };
   // Initialised from sw, so it must be declared after it.
   Vek::Ptr<KoraTm::TmMapping> const tm = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
};

TEST_F( Lanes, showTheirOwnAtAnySpeed ) {
   start();
   for( U64 const round : { 1, 2 } ) {
      bool const firstLaneFirst = round == 1;
      fullSpeedIs( true, firstLaneFirst );
      EXPECT_EQ( shown()[ name( 0 ) ], 800 * ( round - 1 ) );
      send( 0, 100 );
      // In the second round the 80 packets of lane 1 are no longer shown, since the first lane has
      // taken its pairs. Lane 1 later begins again at 80, not 160.
      EXPECT_EQ( shown(), ( Shown{ { name( 0 ), 800 * round } } ) );
      fullSpeedIs( false, firstLaneFirst );
      EXPECT_EQ( shown(), ( Shown{ { name( 0 ), 800 * round } } ) );
      send( 1, 10 );
      EXPECT_EQ( shown(), ( Shown{ { name( 0 ), 800 * round }, { name( 1 ), 80 } } ) );
   }
}

TEST_F( Lanes, thatAreToldLaterCostTheActiveOneNothing ) {
   fullSpeedIs( true );
   SystemPhyPortId const id = sw.status()->systemPhyPortId( name( 1 ) );
   KoraTm::PortTmMap const port = tm->portTmMap( id );
   // The agent starts without knowing lane 1. Its inactive entry arrives after the first lane has
   // counted on pairs 2 and 3, which it names too, and must take nothing from the 800.
   sw.change( [ & ] { tm->portTmMapDel( id ); } );
   start();
   send( 0, 100 );
   sw.change( [ & ] { tm->portTmMapIs( id, port ); } );
   EXPECT_EQ( shown(), ( Shown{ { name( 0 ), 800 } } ) );
}

TEST_F( Lanes, thatAreNotActiveForAWhileKeepWhatNobodyElseHas ) {
   start();
   fullSpeedIs( false );
   send( 1, 10 );
   for( bool const active : { false, true } ) {
      // The first lane keeps to its 2 pairs here, so nobody takes over those of lane 1 and its 80
      // packets stay.
      change( 1, active, 2 );
      EXPECT_EQ( shown(), ( Shown{ { name( 1 ), 80 } } ) );
   }
}

} // namespace
