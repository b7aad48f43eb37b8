// An engine goes from one feature to the next, which is switched off again before it is enabled, and the agent dies right
// after any of its writes. The next one leaves nothing of that on the chips, where it would count into other features.

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "kora/Allocation.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

using namespace FlexCounters;

namespace {

struct Life {
   explicit Life( U32 passes ) { // of the agent's loop, since the engine is free
      for( U32 const slot : { 2, 3 } )
         sw.card( slot, Sim::Jericho2B0 );
      for( FeatureId const feature :
         { MplsLfib_, VtepDecap_, Ipv4Mcast_, DecapGroup_, SubIntfL2Ingress_, SubIntfL2Egress_, GreTunnelIntfIngress_,
            GreTunnelIntfEgress_, IpEgress_, Acl18_, Acl42_, Acl47_ } ) // all engines
         sw.enable( feature );
      sw.start( KoraCounters::agentFactory );
      sw.run( 10 );
      sw.disable( Acl47_ );
      sw.enable( SubIntfL3Ingress_ );
      auto const polls =
         sw.entity<Hardware::Kora::CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
      for( U64 const drained = polls->pollCount() + 2; polls->pollCount() < drained; )
         pass();
      while( passes-- )
         pass();
   }

   void pass() {
      if( !Vek::activityManager().runOnce() )
         Vek::System::timeIs( Vek::System::currentTime() + 0.05 );
   }

   bool isCounted() { // by any chip
      return sw.count( SubIntfL3Ingress_, sw.card( 2 ).fap(), 0, 100, { 5, 500 } )
         || sw.count( SubIntfL3Ingress_, sw.card( 3 ).fap(), 0, 100, { 5, 500 } );
   }

   Sim::Switch sw{ 4, 1 };
};

bool survives( U32 passes, U32 write ) {
   SCOPED_TRACE( Vek::format( "killed after %u passes and %u writes", passes, write ) );
   Life life( passes );
   life.sw.killAfter( write, Sim::Switch::writes );
   life.sw.disable( SubIntfL3Ingress_ );
   life.sw.run( 0.1 );
   life.sw.killAfter( Sim::Switch::never );
   bool const survived = bool( life.sw.agent() );
   if( !survived )
      life.sw.start( KoraCounters::agentFactory );
   life.sw.run( 10 );
   life.sw.enable( VlanIngress_ );
   life.sw.run( 10 );
   EXPECT_FALSE( life.isCounted() ) << "VLANs count a sub-interface's packets";
   return survived;
}

TEST( HandedOn, anEngineKeepsNothingOfWhoLostIt ) {
   constexpr U32 whole = 4; // passes until it is enabled
   EXPECT_FALSE( Life( 0 ).isCounted() );
   EXPECT_TRUE( Life( whole ).isCounted() );
   for( U32 const passes : { 0u, whole / 2 } )
      for( U32 write = 0; !HasFailure() && !survives( passes, write ); )
         ++write;
}

} // namespace
