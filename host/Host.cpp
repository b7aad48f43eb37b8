// Takes the agent through its life on a simulated switch, as the operating system would: loads its library, calls the
// factory, and lets it count packets of all kinds while cards and configuration come and go. After each event, a second
// process reads what the agent shows. The show fails when a single packet is missing or counted twice.

#include "host/Reader.h"
#include "host/Report.h"
#include "kora/Allocation.h"
#include "kora/Config.h"
#include "plinx/Mem.h"
#include "sim/DebugRegisters.h"
#include "sim/Everything.h"
#include "vek/Trace.h"

#include <dlfcn.h>
#include <filesystem>

namespace {

using AgentFactory = Vek::Ptr<AgentBase::CAgent> ( * )( Vek::String name );

// Looks beside the running program, so the working directory doesn't matter.
AgentFactory loadedFactory() { // null: it can't be loaded
   auto const path = std::filesystem::read_symlink( "/proc/self/exe" ).parent_path() / "../lib/libKoraCounters.so";
   // It stays loaded: the state database holds entities that its code has made.
   void * const library = dlopen( path.c_str(), RTLD_NOW | RTLD_LOCAL );
   // dlsym wants the mangled name, so another namespace, name or parameter of the factory means
   // another string here. The cast below can't check the signature either.
   void * const factory = library ? dlsym( library,
                             "_ZN12KoraCounters12agentFactoryENSt7__cxx1112basic_string"
                             "IcSt11char_traitsIcESaIcEEE" )
                                  : nullptr;
   // Without a library dlsym isn't called, so dlerror tells of whichever of the two has failed.
   if( !factory )
      std::fprintf( stderr, "%s\n", dlerror() );
   return reinterpret_cast<AgentFactory>( factory );
}

// Holds the simulated switch, the traffic on it, the reader and the report. run() is a script: its
// steps build on the cards, VLANs and counts that earlier ones have left, so moving one changes
// those after it.
class Show {
 public:
   Show( AgentFactory factory, U32 minutes ) : factory_( factory ), minutes_( minutes ) {}

   bool run() {
      switch_.card( 1, Sim::AradB1, 2 ).ports( 16 );
      switch_.card( 2, Sim::JerichoB0 ).ports( 16 );
      switch_.card( 3, Sim::Jericho2B0, 2 ).ports( 32 );
      switch_.card( 4, Sim::QumranAxB0 ).ports( 8 );
      for( char const * const vlan : { "1", "100", "200", "4094" } )
         everything_.vlans.add( vlan );
      everything_.queues.addSome();
      report_.heading( "Packets cross a switch with four cards. An agent counts them" );
      report_.line( Vek::format( "%69s%8s", "packets so far", "read" ) );
      start();
      // What is in use before any kind is switched on. The number must come back to this below.
      U32 const engines = enginesInUse();

      countingIs( atOnce_, true );
      traffic( "ports, queues, VLANs, access lists and drops are counted" );
      everything_.vlans.clear( "100" );
      traffic( "somebody clears VLAN 100" );
      everything_.vlans.clear( "all" );
      traffic( "somebody clears all VLANs" );
      everything_.vlans.add( "300" );
      traffic( "another VLAN comes" );
      macTableIs( 32 );
      macTableIs( 31 );

      // The chip goes after nine more accesses, so that it vanishes while the agent is polling it.
      // The card itself is pulled five seconds later.
      auto const & chip = switch_.card( 3 ).chip( 1 );
      chip->goneIs( chip->accesses() + 9 );
      forward( 5 );
      switch_.pull( 3 );
      traffic( "card 3 is pulled in the midst of a poll" );
      switch_.card( 3, Sim::Jericho2B0 ).ports( 16 );
      traffic( "another card comes" );

      forward( 8 );
      report_.check( "the agent is killed in the midst of a poll", switch_.kill( 7 ) );
      // Packets go on without an agent, and the next comparison includes them.
      forward( 5 );
      start();
      traffic( "it starts again" );
      switch_.stop();
      forward( 5 );
      start();
      traffic( "it ends in order, and starts again" );
      // Read while counting is still on, though the tables are printed at the end.
      keepTables( atOnce_ );

      U32 const all = enginesInUse();
      countingIs( atOnce_, false );
      U32 const left = enginesInUse();
      // With 4 engines in use at first and 20 while counting, 4 must be left, and the line says 16
      // of 20. `left < all` fails the check if counting took no engine at all.
      report_.check(
         Vek::format( "counting is switched off: %u of %u counter engines are free again", all - left, all ),
         left == engines && left < all );
      report_.line( "chips haven't the engines for everything at once; the other kinds take turns:" );
      // Goes through a copy of the list, and leaves out the kinds that were counted together
      // above.
      for( Sim::Traffic * const its : Kinds( switch_.traffic() ) )
         if( std::find( atOnce_.begin(), atOnce_.end(), its ) == atOnce_.end() )
            takeTurn( *its );

      report_.heading( "What people read, and what the chips have really sent since the last clear" );
      for( Report::Kind const & kind : tables_ )
         report_.table( kind );
      auto const polls =
         switch_.entity<Hardware::Kora::CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );
      report_.heading( Vek::format( "%s packets, %s polls, %s counts: ", Report::number( sent() ),
                          Report::number( polls->pollCount() ), Report::number( report_.compared() ) )
         + ( report_.right() ? "each is where it belongs." : "something is WRONG, see above." ) );
      switch_.stop();
      return report_.right();
   }

 private:
   using Kinds = std::vector<Sim::Traffic *>;

   void start() {
      switch_.start( factory_ );
      switch_.run( 5 );
   }

   // The five seconds give the agent time to take engines or give them back before the caller
   // counts them or sends packets.
   void countingIs( Kinds const & kinds, bool wanted ) {
      for( Sim::Traffic * const its : kinds )
         its->countingIs( wanted );
      switch_.run( 5 );
   }

   // The order matters: the table is read before counting ends, and counting ends before the next
   // kind asks for engines.
   void takeTurn( Sim::Traffic & its ) {
      its.addSome();
      countingIs( { &its }, true );
      traffic( "   " + its.kind() );
      keepTables( { &its } );
      countingIs( { &its }, false );
   }

   // Sends in steps of a quarter of a second, so that packets are spread over the polls: 5 seconds
   // are 20 rounds of send( 20 ) for each kind.
   void forward( Vek::Seconds duration ) {
      for( ; duration > 0; duration -= 0.25 ) {
         for( Sim::Traffic * const its : switch_.traffic() )
            its->send( 20 );
         switch_.run( 0.25 );
      }
   }

   // Nothing is sent in the quiet time, so that the agent can publish the last packets before they
   // are compared. Ten minutes are 600 seconds, or 2,400 rounds.
   void traffic( Vek::String const & event ) { // after which all must have been counted
      forward( 60 * minutes_ );
      switch_.run( Sim::Traffic::quiet );
      report_.check( event, sent(), read( switch_.traffic() ) );
   }

   // Puts what the traffic expects beside what the reader finds. The switch doesn't run in
   // between, so both tell of the same moment.
   std::vector<Report::Kind> read( Kinds const & kinds ) {
      std::vector<Report::Kind> all;
      for( Sim::Traffic const * const its : kinds )
         all.push_back( { its->kind(), its->columns(), its->shown(), reader_.read( its->kind() ) } );
      return all;
   }

   // A kind without a single row fails here, since an empty table would prove nothing at the end.
   void keepTables( Kinds const & kinds ) {
      for( Report::Kind & kind : read( kinds ) ) {
         if( kind.read.empty() )
            report_.check( kind.name + ": nothing is counted", false );
         tables_.push_back( std::move( kind ) );
      }
   }

   U64 sent() {
      U64 packets = 0;
      for( Sim::Traffic const * const its : switch_.traffic() )
         packets += its->sent().packets;
      return packets;
   }

   // As many MAC addresses wait in the table for those that fit nowhere else, which holds 32.
   void macTableIs( U32 entries ) {
      // The count is written into the chip's register, and the agent has to notice it. run() asks
      // for 32 and then 31, which shows that the warning is withdrawn as well.
      auto const lem = switch_.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" );
      Sim::FapId const fap = switch_.card( 4 ).fap();
      switch_.chip( fap )->wordsIs( Sim::debugRegister( switch_, fap, "Ppdb_b0LemCamEntriesCnt" ), { entries } );
      switch_.run( Sim::Traffic::quiet );
      bool const isFull = entries == 32;
      report_.check( isFull ? "the MAC table of card 4 is full, and everybody is told" : "there is room in it again",
         lem->lemOverflow() == isFull );
   }

   U32 enginesInUse() const { // as published
      auto const status =
         switch_.entity<Hardware::Kora::CounterEngineStatus>( "hardware/kora/system/counter/status" );
      U32 engines = 0;
      for( auto const & [ source, allocation ] : status->sourceAllocationInfo() )
         for( auto const & [ index, chunk ] : allocation->chunkInfo() )
            engines += chunk->coreCrpsInfos();
      return engines;
   }

   AgentFactory const factory_;
   U32 const minutes_; // of traffic after each event
   // The order of these members matters: everything_ is built on switch_, and atOnce_ points into
   // everything_.
   Sim::Switch switch_;
   Sim::Everything everything_{ switch_, 1 };
   Kinds const atOnce_{ &everything_.ports, &everything_.queues, &everything_.vlans, &everything_.accessLists,
      &everything_.drops, &everything_.ingressBytes };
   Reader reader_;
   Report report_;
   std::vector<Report::Kind> tables_; // for the end of the show
};

} // namespace

// Ends with 0 when all counts are right, 1 when something is wrong, and 2 when the show can't
// begin. With --read, this same program is the reader, which is settled before the arguments are
// checked.
int main( int argc, char ** argv ) {
   Vek::String const task = argc > 1 ? argv[ 1 ] : "";
   if( task == "--read" )
      return Reader::serve();
   if( argc > 2 || ( argc == 2 && task != "--short" ) ) {
      std::fprintf( stderr, "usage: %s [--short]\n", argv[ 0 ] );
      return 2;
   }
   std::setvbuf( stdout, nullptr, _IOLBF, 0 ); // who reads it through a pipe sees each line at once
   unsetenv( "SIMULATION_VMID" );              // it stands for simpler chips; ours are read like real ones
   auto const factory = loadedFactory();
   if( !factory )
      return 2;
   return Show( factory, task == "--short" ? 1 : 10 ).run() ? 0 : 1;
}
