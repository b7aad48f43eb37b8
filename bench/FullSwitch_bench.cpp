// How long the agent's only thread stands still on a full switch: 16 cards of 6 chips, 2,000 ports and as many
// sub-interfaces, and tables as full as the chips allow. Each row is an event, its time that of the longest activity until
// all is quiet again, without what the simulated chips take of it. More than half a second is an error; a start may take
// one.
//
//    benchmarks --benchmark_filter=fullSwitch

#include "agent/AgentFactory.h"
#include "features/Qos.h"
#include "sim/Everything.h"

#include <benchmark/benchmark.h>

namespace {

using Vek::Seconds;

struct FullSwitch {
   static constexpr U32 cards = 16, chips = 6, portsOfCard = 125, subIntfs = 2000;

   explicit FullSwitch( U32 subIntfsAtStart = subIntfs ) {
      for( U32 slot = 0; slot != cards; ++slot )
         sw.card( slot, Sim::Jericho2B0, chips ).ports( portsOfCard );
      for( U32 number = 0; number != subIntfsAtStart; ++number )
         addSubIntf();
      for( U32 number = 1; number != 4095; ++number )
         vlans.add( std::to_string( number ) );
      for( U32 number = 0; number != 8192; ++number )
         tunnels.add( Vek::format( "tunnel %u", number ) );
      for( U32 number = 0; number != 16000; ++number )
         decapGroups.add( Vek::format( "10.0.%u.%u", number / 250, number % 250 ) );
      for( U32 number = 0; number != 4096; ++number )
         mplsRoutes.add( Vek::format( "label %u", 100 + number ) );
      for( Sim::Traffic * const its : sw.traffic() )
         its->countingIs( true );
      Vek::activityManager().afterActivity = [ this ] { handleActivity(); };
      Sim::Busy::isMeasured = true;
   }

   ~FullSwitch() {
      Vek::activityManager().afterActivity = nullptr;
      Sim::Busy::isMeasured = false;
   }

   void addSubIntf() {
      U32 const number = numSubIntfs_++;
      sw.subIntf( Vek::format( "Ethernet%u/%u.%u", number % cards, 1 + number / cards % portsOfCard, 1 + number ) );
   }

   void begin() {
      last_ = Sim::Busy::Clock::now();
      busy_ = Sim::Busy::total;
   }

   void handleActivity() {
      auto const now = Sim::Busy::Clock::now();
      auto const took = now - last_ - ( Sim::Busy::total - busy_ );
      longest = std::max( longest, std::chrono::duration<Seconds>( took ).count() );
      begin();
   }

   Seconds longestOf( std::function<void()> const & event ) {
      longest = 0;
      begin();
      event();
      handleActivity();
      for( U32 step = 0; step != 200; ++step ) {
         begin();
         sw.run( 0.1 );
      }
      return longest;
   }

   void start() { sw.start( KoraCounters::agentFactory ); }

   Sim::Switch sw{ cards, chips };
   Sim::Ports ports{ sw, 1 };
   std::optional<Sim::Queues> queues{ std::in_place, sw, 1 };
   Sim::Drops drops{ sw, 1 };
   Sim::Vlans vlans{ sw, 1 };
   Sim::MplsRoutes mplsRoutes{ sw, 1 };
   Sim::EgressTunnels tunnels{ sw, 1 };
   Sim::DecapGroups decapGroups{ sw, 1 };
   Seconds longest = 0;

 private:
   U32 numSubIntfs_ = 0;
   Sim::Busy::Clock::time_point last_;
   Sim::Busy::Clock::duration busy_;
};

struct Event {
   char const * name;
   std::function<void( FullSwitch & )> happens;
   Seconds limit = 0.5;
};

Event const events[] = {
   { "start", []( FullSwitch & its ) { its.start(); }, 1 },
   { "an idle minute", []( FullSwitch & its ) { its.sw.run( 60 ); } },
   { "a minute of traffic",
      []( FullSwitch & its ) {
         for( U32 second = 0; second != 60; ++second ) {
            for( Sim::Traffic * const traffic : its.sw.traffic() )
               traffic->send( 1000 );
            its.begin();
            its.sw.run( 1 );
         }
      } },
   { "new sub-interfaces, one by one",
      []( FullSwitch & its ) {
         for( U32 number = 0; number != 50; ++number ) {
            its.begin();
            its.addSubIntf();
            its.handleActivity();
         }
      } },
   { "clear all", []( FullSwitch & its ) { its.sw.clear( "all" ); } },
   { "a class joins another queue",
      []( FullSwitch & its ) {
         its.sw.live( [ & ] { its.sw.entity<Qos::Status>( "qos/status" )->tcToTxQueueIs( 5, 1 ); } );
      } },
   { "ten tunnels go",
      []( FullSwitch & its ) {
         for( U32 number = 0; number != 10; ++number )
            its.tunnels.remove( Vek::format( "tunnel %u", number ) );
      } },
   { "a card is pulled", []( FullSwitch & its ) { its.sw.pull( 3 ); } },
   { "another card comes",
      []( FullSwitch & its ) { its.sw.card( 3, Sim::Jericho2B0, its.chips ).ports( its.portsOfCard ); } },
};

void fullSwitch( benchmark::State & state, std::size_t number ) {
   Event const & event = events[ number ];
   static auto const its = std::make_unique<FullSwitch>(); // goes before what it needs
   if( number && !its->sw.agent() )
      its->longestOf( [ & ] { its->start(); } );
   for( auto _ : state ) {
      Seconds const longest = its->longestOf( [ & ] { event.happens( *its ); } );
      state.SetIterationTime( longest );
      if( longest > event.limit )
         state.SkipWithError( Vek::format( "%g ms", 1000 * longest ).c_str() );
   }
}

// All in a row, as after a start of the switch: the time is that of all of them together. Simulated queues look at the
// whole map each time, and would take longer than all else.
void subIntfsOneByOne( benchmark::State & state ) {
   FullSwitch its( 0 );
   its.queues.reset();
   its.longestOf( [ & ] { its.start(); } );
   for( auto _ : state )
      state.SetIterationTime( its.longestOf( [ & ] {
         for( U32 number = 0; number != its.subIntfs; ++number )
            its.addSubIntf();
      } ) );
}

bool const registered = [] {
   benchmark::RegisterBenchmark( "fullSwitch/all sub-interfaces, one by one", subIntfsOneByOne )
      ->Iterations( 1 )
      ->UseManualTime()
      ->Unit( benchmark::kMillisecond );
   for( std::size_t number = 0; number != std::size( events ); ++number )
      benchmark::RegisterBenchmark(
         Vek::format( "fullSwitch/%s", events[ number ].name ).c_str(), fullSwitch, number )
         ->Iterations( 1 )
         ->UseManualTime()
         ->Unit( benchmark::kMillisecond );
   return true;
}();

} // namespace
