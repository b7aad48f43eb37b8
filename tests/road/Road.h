#pragma once
// A switch that counts everything, with its agent and its readers.

#include "agent/AgentFactory.h"
#include "host/Readers.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"

#include <gtest/gtest.h>

struct Road {
   explicit Road( U32 seed, U32 slots = 4 ) : sw( slots ), everything( sw, seed ), random( seed ) {}

   void start() { sw.start( KoraCounters::agentFactory ); }

   // Packets on their way all the time, now and then more than a record can tell of.
   void forward( Vek::Seconds duration ) {
      for( Vek::Seconds const end = Vek::System::currentTime() + duration; Vek::System::currentTime() < end; ) {
         for( Sim::Traffic * const its : sw.traffic() )
            its->send( below( 30 ), below( 20 ) ? 1000 : 1u << 31 );
         sw.run( 0.05 + 0.01 * below( 50 ) );
      }
   }

   void check( bool killed = false ) { // an agent, with what it had in hand
      sw.settle();
      for( Sim::Traffic * const its : sw.traffic() )
         if( !unread.contains( its->kind() ) ) {
            Sim::Shown const seen = readers.read( its->kind() );
            if( killed )
               its->handleSeen( seen );
            EXPECT_EQ( seen, its->shown() ) << its->kind();
         }
   }

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   Sim::Traffic & someTraffic() { return *sw.traffic()[ below( static_cast<U32>( sw.traffic().size() ) ) ]; }

   Sim::Switch sw;
   Sim::Everything everything;
   Readers readers;
   std::minstd_rand random;
   std::set<Vek::String> unread; // kinds that nobody looks at
};
