/*
 * Serves as the base of port tests: start() plugs a card with one port into the slot and restarts
 * the agent, count() raises registers of the port's chip, and published() reads the agent's
 * record. The agent pointer is null until start() or restart() has run, and time has to pass
 * between counting and reading.
 */
#pragma once
// One port of a simulated switch, whose registers are set by hand, and the record that the agent publishes of it.

#include "agent/AgentFactory.h"
#include "agent/CounterAgent.h"
#include "hardware/ChipRules.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

namespace KoraCounters {

using Hardware::InterfaceRegister;
using Interface::EthIntfCounterPlinx;
using Interface::IntfStatistics;
using Sim::Chip;

struct IntfTest : testing::Test {
   static constexpr U32 slot = 3;

   void start( Sim::FapRevision revision ) {
      sw.card( slot, revision ).ports( 1 );
      restart();
   }

   void restart() {
      // The pointer doesn't own the agent, so it is dropped before the switch ends what it points
      // to.
      agent = nullptr;
      sw.stop();
      sw.start( agentFactory );
      agent = static_cast<Agent *>( sw.agent().get() );
   }

   Vek::Ptr<Chip> chip() const { return sw.chip( sw.port( intf ).fapId ); }

   Chip::Place place( U32 counter ) const {
      // Registers are found by counter and by the port's number on its chip, which is looked up at
      // each call.
      return Chip::place( InterfaceRegister( counter ), static_cast<U32>( sw.status()->nifPortId( intf ) ) );
   }

   void count( std::initializer_list<std::pair<U32, U64>> counts ) const {
      for( auto const & [ counter, amount ] : counts )
         chip()->countInc( place( counter ), amount );
   }

   EthIntfCounterPlinx published() const { return agent->allEthIntfCounters()->counter( intf ); }

   U64 inUcast() const { return published().intfStatistics.counter[ IntfStatistics::inUcastPkts ]; }

   Nelto::IntfId const intf = "Ethernet3/1";
   Sim::Switch sw;
   Agent * agent = nullptr;
};

} // namespace KoraCounters
