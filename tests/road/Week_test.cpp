// A switch lives for a week, and every day goes like the one before: cards are pulled and put back, things come that
// were never there before, count, and go for good, and each kind of them has its hours. In the end, nothing that the
// agent holds has grown since the first day.

#include "agent/AgentFactory.h"
#include "host/Readers.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"

#include <gtest/gtest.h>

#include <fstream>
#include <malloc.h>
#include <sys/stat.h>

namespace {
std::size_t heap = 0; // in use
}

void * operator new( std::size_t size, std::nothrow_t const & ) noexcept { // sanitizers bring one of their own
   void * const memory = std::malloc( size );
   heap += malloc_usable_size( memory );
   return memory;
}

void * operator new( std::size_t size ) {
   void * const memory = operator new( size, std::nothrow );
   if( !memory )
      throw std::bad_alloc();
   return memory;
}

[[gnu::noinline]] void operator delete( void * memory ) noexcept { // inlined, it looks mismatched to g++
   heap -= malloc_usable_size( memory );
   std::free( memory );
}

void operator delete( void * memory, std::size_t ) noexcept { operator delete( memory ); }

namespace {

namespace fs = std::filesystem;

using Sizes = std::map<Vek::String, U64>; // by what it is

struct Week : testing::TestWithParam<bool> {
   Week() {
      sw.card( 1, Sim::JerichoB0 ).ports( 2 );
      sw.card( 3, Sim::Jericho2B0, 2 ).ports( 2 );
      for( Sim::Traffic * const its : sw.traffic() )
         its->addSome(); // which stay
      start();
      heapOfAgent(); // the first one ever holds a little more
   }

   void start() { sw.start( KoraCounters::agentFactory ); }

   void forward( Vek::Seconds duration ) {
      for( ; duration > 0; duration -= 10 ) {
         for( Sim::Traffic * const its : sw.traffic() )
            its->send( 60 ); // so that the first day reaches every page of the tables
         sw.run( 10 );
      }
   }

   void check() {
      sw.run( Sim::Traffic::quiet );
      for( Sim::Traffic const * const its : sw.traffic() )
         EXPECT_EQ( readers.read( its->kind() ), its->shown() ) << its->kind();
   }

   void guestsAre( U32 number, bool there ) { // those of an hour
      for( auto const & [ kind, name, first ] : guests ) {
         Vek::String const guest = Vek::format( name, first + number );
         if( there )
            kind->add( guest );
         else
            kind->remove( guest );
      }
   }

   void play( U32 hour ) {
      SCOPED_TRACE( hour );
      Vek::Seconds const end = Vek::System::currentTime() + 3600;
      U32 const ofDay = hour % 24;
      auto const & kinds = sw.traffic();
      for( U32 kind = 0; kind != kinds.size(); ++kind )
         kinds[ kind ]->countingIs( kind == ofDay || kind + 1 == ofDay );
      guestsAre( hour, true );
      forward( 30 * minutes );
      switch( ofDay % 6 ) {
      case 1: {
         auto const & chip = sw.card( 3 ).chip();
         chip->goneIs( chip->accesses() + 9 );
         forward( 1 );
         sw.pull( 3 );
         forward( 10 );
         sw.card( 3, Sim::Jericho2B0, 2 ).ports( 2 );
         break;
      }
      case 3:
         if( restarts ) {
            if( ofDay == 3 || !sw.kill( ofDay ) )
               sw.stop();
            start();
         }
         break;
      case 5:
         for( Sim::Traffic * const its : kinds )
            its->clear( "all" );
      }
      forward( 30 * minutes );
      check();
      guestsAre( hour, false );
      sw.run( Sim::Traffic::quiet );
      Vek::System::timeIs( end );
   }

   Sizes sizesAfter( U32 days ) {
      for( ; hours != 24 * days && !HasFailure(); ++hours )
         play( hours );
      Sizes sizes;
      for( [[maybe_unused]] auto const & file : fs::directory_iterator( "/proc/self/fd" ) )
         ++sizes[ "open files" ];
      std::ifstream mappings( "/proc/self/maps" );
      for( std::string line; std::getline( mappings, line ); )
         if( auto const path = line.find( Mem::root() ); path != line.npos )
            ++sizes[ "mappings of " + line.substr( path ) ];
      for( auto const & entry : fs::recursive_directory_iterator( Mem::root() ) ) {
         struct stat status;
         if( entry.is_regular_file() && stat( entry.path().c_str(), &status ) == 0 )
            sizes[ "blocks of " + entry.path().string() ] = static_cast<U64>( status.st_blocks );
      }
      return sizes;
   }

   std::size_t heapOfAgent() { // which another one replaces
      std::size_t const before = heap;
      sw.stop();
      std::size_t const its = before - heap;
      start();
      return its;
   }

   bool const restarts = GetParam(); // else an agent lives on
   Sim::Switch sw;
   Sim::Everything everything{ sw, 1 };
   Readers readers;
   U32 hours = 0;

   struct Guest {
      Sim::FlexTraffic * kind;
      char const * name;
      U32 first;
   };
   std::vector<Guest> const guests{
      // MPLS routes stay until another agent has the table emptied
      { &everything.vlans, "%u", 1000 },
      { &everything.vlanClasses, "Port-Channel%u", 10 },
      { &everything.vlanIntfs, "Vlan%u", 2000 },
      { &everything.subIntfs, "Port-Channel1.%u", 10 },
      { &everything.subIntfs, "Port-Channel2.%u", 10 },
      { &everything.multicastRoutes, "route %u", 10 },
      { &everything.tunnels, "tunnel %u", 10 },
      { &everything.policies, "10.2.0.%u", 10 },
      { &everything.greTunnels, "Tunnel%u", 10 },
      { &everything.decapGroups, "10.0.0.%u", 10 },
      { &everything.vteps, "10.1.0.%u", 10 },
      { &everything.sampledFlows, "10.2.0.%u", 10 },
   };

   // Played of each hour; the clock jumps over the others. MINUTES=58 plays the whole week by hand.
   U32 const minutes = std::getenv( "MINUTES" ) ? static_cast<U32>( std::atoi( std::getenv( "MINUTES" ) ) ) : 1;
};

TEST_P( Week, leavesNothingLargerThanItsFirstDay ) {
   Sizes const first = sizesAfter( 1 );
   std::size_t const firstHeap = heapOfAgent();
   Sizes grown = sizesAfter( 7 );
   std::erase_if( grown, [ & ]( auto const & its ) {
      auto const before = first.find( its.first );
      return before != first.end() && its.second <= before->second;
   } );
   EXPECT_EQ( grown, Sizes() );
   EXPECT_LT( heapOfAgent(), firstHeap + 4096 );
}

INSTANTIATE_TEST_SUITE_P( Restarts, Week, testing::Bool() );

} // namespace
