/*
 * Simulates a switch with one port under test, adds to its registers by hand and reads back what
 * the agent publishes. The constructor puts in the card and gathers the log. A test then calls
 * start(), counts, lets sw run and looks at published(). The registers belong to the chip within
 * sw, so they outlast stop() and start(), while agent is set only between these two.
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
using Interface::EthStatistics;
using Interface::IntfStatistics;
using Sim::Chip;

struct PortOnSwitch {
   enum : U32 { inUcastFrames = 0x6d, outUcastFrames = 0x90 };

   // A fixed system has slot 0 and Ethernet1/1, whatever port is. Otherwise port counts from 1 and
   // number from 0: port 50 is Ethernet3/50 with number 49.
   explicit PortOnSwitch( Sim::FapRevision revision, U32 port = 1, U32 slots = 8 )
      : slot( slots == Sim::Switch::fixed ? 0 : 3 ),
        intf( slots == Sim::Switch::fixed ? "Ethernet1/1" : "Ethernet3/" + std::to_string( port ) ),
        number( port - 1 ),
        sw( slots ) {
      sw.card( slot, revision ).ports( port );
      Vek::LogHandle::sinkIs( [ this ]( Vek::String const & id, Vek::LogSeverity, Vek::String const & text ) {
         logs.push_back( id + ": " + text );
      } );
   }

   // The sink holds this, and logs is destroyed before sw, so the sink must go first.
   ~PortOnSwitch() { Vek::LogHandle::sinkIs( nullptr ); }

   void start() { // or again
      stop();
      sw.start( agentFactory );
      agent = static_cast<Agent *>( sw.agent().get() );
   }

   void stop() {
      // The pointer is only borrowed from sw, so it is cleared before sw lets its agent go.
      agent = nullptr;
      sw.stop();
   }

   // What the card's MACsec engine has counted, in all. It may do so for any port, protected or not.
   Vek::Ptr<UxoMacSec::Counters::Status> engine() const {
      return sw.table<UxoMacSec::Counters::Status>(
         Vek::String( "hardware/counter/macsec/" ) + ( slot ? "Linecard3" : "FixedSystem" ) );
   }

   // Frames is a total, not an increase, and is stamped with the current simulated time.
   void engineTells( U64 frames, Nelto::IntfId const & of ) const {
      UxoMacSec::Counters::MacSecIntfCounters its{ Vek::System::currentTime() };
      its.counter[ its.inUcastPkts ] = frames;
      engine()->counterIs( { of, its } );
   }

   void engineTells( U64 frames ) const { engineTells( frames, intf ); }

   Vek::Ptr<Chip> chip() const { return sw.chip( sw.port( intf ).fapId ); }

   Chip::Place place( U32 counter ) const { return Chip::place( InterfaceRegister( counter, 1 ), number ); }

   void count( std::initializer_list<std::pair<U32, U64>> counts ) const {
      for( auto const & [ counter, amount ] : counts )
         chip()->countInc( place( counter ), amount );
   }

   EthIntfCounterPlinx published() const { return agent->allEthIntfCounters()->counter( intf ); }

   U64 inUcast() const { return published().intfStatistics.counter[ IntfStatistics::inUcastPkts ]; }

   U32 const slot;
   Nelto::IntfId const intf;
   U32 const number; // on its chip
   Sim::Switch sw;
   Agent * agent = nullptr;
   std::vector<Vek::String> logs;
};

} // namespace KoraCounters
