// The whole way of a packet on a simulated switch: from the chip that counts it to somebody who reads the VLAN's counts.
// Whatever happens, each packet is shown exactly once.

#include "agent/AgentFactory.h"
#include "host/Readers.h"
#include "mem/Mem.h"
#include "sim/Vlans.h"

#include <gtest/gtest.h>

namespace {

using FlexCounters::VlanEgress_;
using FlexCounters::VlanIngress_;
using Sim::Chip;

struct Road {
   explicit Road( U32 seed ) : vlans( sw, seed ), random( seed ) {}

   void start() { sw.start( KoraCounters::agentFactory ); }

   // Packets on their way all the time, now and then more than a record can tell of.
   void forward( Vek::Seconds duration ) {
      for( Vek::Seconds const end = Vek::System::currentTime() + duration; Vek::System::currentTime() < end; ) {
         vlans.send( below( 30 ), below( 20 ) ? 1000 : 1u << 31 );
         sw.run( 0.05 + 0.01 * below( 50 ) );
      }
   }

   void check() {
      sw.run( Sim::Traffic::quiet );
      for( Sim::Traffic const * const its : sw.traffic() )
         EXPECT_EQ( readers.read( its->kind() ), its->shown() ) << its->kind();
   }

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   Sim::Switch sw;
   Sim::Vlans vlans;
   Readers readers{ Mem::root() };
   std::minstd_rand random;
};

// Each agent dies one register access later in its life than the one before, while packets go on.
TEST( Restart, atAnyStepLosesNoPacket ) {
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 );
   road.vlans.add( "100" );
   road.sw.enable( VlanIngress_ );
   road.sw.enable( VlanEgress_ );
   road.start();
   road.sw.run( 5 );
   road.sw.stop();
   U32 agents = 0;
   for( ; !road.sw.agent(); ++agents ) {
      road.vlans.send( 5 );
      road.sw.killAfter( agents );
      road.start();
      road.forward( 2 );
   }
   road.sw.killAfter( road.sw.never );
   EXPECT_GT( agents, 30 );
   road.check();
}

// What a seed makes of a switch with a few cards and VLANs.
struct RandomLife : testing::TestWithParam<U32>, Road {
   RandomLife() : Road( GetParam() ) {
      for( Sim::FapRevision const revision : revisions )
         sw.supports( revision );
   }

   void card() { // comes, or is pulled in the midst of a poll
      U32 const slot = below( 4 );
      if( cards.insert( slot ).second ) {
         sw.card( slot, revisions[ below( 2 ) ], 1 + below( 2 ) );
         return;
      }
      Chip::Absence const absence = below( 2 ) ? Chip::busError : Chip::allOnes;
      for( U32 number : { 0, 1 } )
         if( auto const chip = sw.chip( sw.card( slot ).fap( number ) ) )
            chip->goneIs( chip->accesses() + ( number ? 0 : below( 15 ) ), Chip::forever, absence );
      forward( 1 );
      sw.pull( slot );
      cards.erase( slot );
   }

   void object() { vlans.change(); }

   void feature() { // is switched on or off
      // One that comes back while it is on its way out counts nothing until it has moved to other engines.
      while( !vlans.isSettled() ) {
         if( cards.empty() )
            card();
         forward( 1 );
      }
      U32 const its = below( 2 );
      wanted[ its ] = !wanted[ its ];
      vlans.countingIs( its, wanted[ its ] );
   }

   void clear() { vlans.clear( below( 3 ) ? std::to_string( 1 + below( 6 ) * 800 ) : "all" ); }

   void restart() { // after a kill or an end in order, and the next one may be killed, too
      forward( 1 );
      if( below( 3 ) )
         sw.kill( below( 50 ), 5 );
      else
         sw.stop();
      if( below( 2 ) )
         forward( 2 );
      while( !sw.agent() ) {
         sw.killAfter( below( 3 ) ? sw.never : below( 50 ) );
         start();
      }
      sw.killAfter( sw.never );
   }

   Sim::FapRevision const revisions[ 2 ] = { std::array{ Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0 }[ below( 3 ) ],
      std::array{ Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Qumran2aB1 }[ below( 3 ) ] };
   std::set<U32> cards;
   std::array<bool, 2> wanted{};
};

TEST_P( RandomLife, showsEachPacketOnce ) {
   struct {
      char const * name;
      void ( RandomLife::*happens )();
   } const events[] = { { "card", &RandomLife::card }, { "object", &RandomLife::object },
      { "object", &RandomLife::object }, { "feature", &RandomLife::feature }, { "clear", &RandomLife::clear },
      { "clear", &RandomLife::clear }, { "restart", &RandomLife::restart } };
   card();
   object();
   start();
   feature();
   feature();
   Vek::String life;
   for( U32 step = 0; step != 15 && !HasFailure(); ++step ) {
      auto const & event = events[ below( std::size( events ) ) ];
      life += Vek::String( " " ) + event.name;
      ( this->*event.happens )();
      forward( below( 3 ) );
      if( below( 2 ) ) {
         SCOPED_TRACE( life );
         check();
         life += ".";
      }
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, RandomLife, testing::Range( 1u, 25u ) );

} // namespace
