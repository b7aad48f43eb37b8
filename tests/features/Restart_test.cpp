/*
 * Sends packets to a simulated chip, stops the agent and starts it again, four times over, and
 * checks that the published VLAN count goes on from its exact former total, with nothing lost or
 * counted twice.
 */
#include "agent/AgentFactory.h"
#include "features/CounterTables.h"
#include "flexcounters/FlexCounters.h"
#include "koracounters/VoqCounters.h"
#include "plinx/Reader.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

namespace {

using Bridging::VlanId;
using FlexCounters::VlanIngress_;

// From the chip to the published table, with the whole agent, which ends at any moment.
TEST( Restart, leavesTheCountsOfVlansAsTheyWere ) {
   Sim::Switch sw;
   auto const & card = sw.card( 3, Sim::Jericho2B0 );
   sw.entity<Bridging::Config>( "bridging/config" )->vlanIs( 100 );
   sw.entity<KoraCounters::VoqCounters::Config>( "hardware/kora/counter/voq/config" )->pollPeriodIs( 1 );
   sw.enable( VlanIngress_ );
   Plinx::TableReader<VlanId, Plinx::Bridging::VlanCounter> table( Mem::root(), "bridging/vlan/counter/vlanCounter" );
   U64 sent = 0;
   for( U32 start = 0; start != 4; ++start ) {
      sw.start( KoraCounters::agentFactory );
      for( U32 step = 0; step != 200; ++step ) { // until it has settled
         sw.run( 0.1 );
         // Before the first packets the table may have no entry, so nothing is looked up then.
         ASSERT_EQ( sent ? table.lookup( 100 )->vlanStats.inUcastPkts : 0, sent ) << start << ", step " << step;
      }
      ASSERT_TRUE( sw.count( VlanIngress_, card.fap(), 0, 100, { 10, 1000 } ) );
      sent += 10;
      // 1.5, 2.5, 3.5 and 4.5 s, so each stop comes after another number of polls.
      sw.run( 1.5 + start );
      sw.stop();
   }
}

} // namespace
