// How long it takes to make published statistics and rates of a poll of 576 ports with all their registers, beside a bare
// loop that adds the same answers to the same slots. "ratio" says how many times as long, each at its best; "traced" is
// the same with the fast trace on, which notes every register that isn't 0. There, more than 8 is an error.
//
// The bare loop takes along as much memory as the polls do, and like them finds it as others have left it. On a machine whose
// caches others use, both take longer.

#include "agent/AgentFactory.h"
#include "agent/CounterAgent.h"
#include "bench/Seconds.h"
#include "intf/IntfTrace.h"
#include "sim/Switch.h"

#include <benchmark/benchmark.h>

namespace {

using KoraCounters::LocalDescCounter;
using KoraCounters::LocalIntfCounterDir;

constexpr U32 busyCounters[] = { 0x46, 0x47, 0x48, 0x4a, 0x4b, 0x4d, 0x4e, 0x51, 0x52, 0x57, 0x6d, 0x72, 0x73, 0x74,
   0x76, 0x77, 0x79, 0x7a, 0x7c, 0x7d, 0x82, 0x90 };
constexpr U32 inUcastFrames = 0x6d;

void pollPorts( benchmark::State & state ) {
   Sim::Switch sw;
   for( U32 const slot : { 1, 2, 3 } )
      sw.card( slot, Sim::Jericho2B0, 2 ).ports( 192 );
   sw.start( KoraCounters::agentFactory );
   sw.run( 10 );
   sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" )->pollIntervalIs( 0 ); // polls on demand
   sw.run( 1 );
   auto const agent = static_cast<KoraCounters::Agent *>( sw.agent().get() );
   auto const & polls = agent->counterInterfaceSm();

   auto const answered = [ & ] { // by the chips
      for( auto const & [ intf, port ] : sw.status()->nifPortId() )
         for( U32 const counter : busyCounters )
            sw.chip( sw.port( intf ).fapId )
               ->countInc(
                  Sim::Chip::place( Hardware::InterfaceRegister( counter ), static_cast<U32>( port ) ), 100 );
      polls->doEnqueueCmds();
      sw.run( 0.001 );
   };

   struct Answer {
      U32 const * words;
      U64 * slot;
      std::array<U64, 4> others{}; // the register's command, its place and what it held before
   };
   std::vector<Answer> answers;
   std::vector<std::array<U64, LocalIntfCounterDir::counterEnums>> slots( sw.status()->nifPortIds() );
   Flitlogger::Handle const fastTrace = KoraCounters::intfFlitlog;
   F64 processing = Vek::never, traced = Vek::never, bareLoop = Vek::never;
   U64 frames = 0;
   for( auto _ : state ) {
      answered();
      answers.clear();
      for( auto slot = slots.begin(); auto const & [ intf, port ] : sw.status()->nifPortId() ) {
         for( LocalDescCounter const & reg : polls->counterDirSm( intf )->licd().descCounter() )
            answers.push_back( { reg.response + 1, &( *slot )[ reg.descEnum ] } );
         ++slot;
      }
      bareLoop = std::min( bareLoop, secondsOf( [ & ] {
         for( auto & [ words, slot, others ] : answers )
            *slot += others.back() = static_cast<U64>( words[ 1 ] ) << 32 | words[ 0 ];
      } ) );
      polls->doProcessResults();

      for( auto const trace : { Flitlogger::Handle(), fastTrace } ) {
         answered();
         KoraCounters::intfFlitlog = trace;
         F64 const its = secondsOf( [ & ] { polls->doProcessResults(); } );
         F64 & best = trace ? traced : processing;
         best = std::min( best, its );
         if( !trace )
            state.SetIterationTime( its );
      }
      frames += 300;
   }
   state.counters[ "registers" ] = static_cast<F64>( answers.size() );
   state.counters[ "ratio" ] = processing / bareLoop;
   state.counters[ "traced" ] = traced / bareLoop;
   for( auto const & its : slots )
      if( its[ inUcastFrames ] != frames / 3 )
         state.SkipWithError( "the bare loop reads something else" );
   for( auto const & [ intf, port ] : sw.status()->nifPortId() )
      if( agent->allEthIntfCounters()
             ->counter( intf )
             .intfStatistics.counter[ Interface::IntfStatistics::inUcastPkts ]
         != frames )
         state.SkipWithError( "frames are lost or invented" );
   if( traced > 8 * bareLoop )
      state.SkipWithError( Vek::format( "the polls take too long: %.0f and %.0f µs, the bare loop %.0f",
         processing * 1e6, traced * 1e6, bareLoop * 1e6 )
                              .c_str() );
}

BENCHMARK( pollPorts )->UseManualTime()->Iterations( 300 )->Unit( benchmark::kMicrosecond );

} // namespace
