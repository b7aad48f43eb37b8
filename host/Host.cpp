// Takes the agent through its life on a simulated switch, as the operating system would: loads its library, calls the
// factory, lets it work while cards come and go. Shows what it sees, and fails when that is wrong.

#include "host/Report.h"
#include "host/Tables.h"
#include "koracounters/ClearCounters.h"
#include "mem/Mem.h"
#include "sim/Switch.h"
#include "vek/Trace.h"

#include <dlfcn.h>
#include <filesystem>
#include <set>

namespace {

using AgentFactory = Vek::Ptr<AgentBase::CAgent> ( * )( Vek::String name );

AgentFactory loadedFactory() { // null: it can't be loaded
   auto const path = std::filesystem::read_symlink( "/proc/self/exe" ).parent_path() / "../lib/libKoraCounters.so";
   // It stays loaded: the state database holds entities that its code has made.
   void * const library = dlopen( path.c_str(), RTLD_NOW | RTLD_LOCAL );
   void * const factory = library ? dlsym( library,
                             "_ZN12KoraCounters12agentFactoryENSt7__cxx1112basic_string"
                             "IcSt11char_traitsIcESaIcEEE" )
                                  : nullptr;
   if( !factory )
      std::fprintf( stderr, "%s\n", dlerror() );
   return reinterpret_cast<AgentFactory>( factory );
}

class Show {
 public:
   Show( AgentFactory factory, Vek::Seconds patience ) : factory_( factory ), patience_( patience ) {
      Vek::Trace::maskIs( "KoraCounters", 1 );
      Vek::Trace::sinkIs( [ this ]( auto const &, U32, Vek::String const & text ) { handleTrace( text ); } );
   }

   ~Show() { Vek::Trace::sinkIs( nullptr ); }

   bool run() {
      report_.heading( "A switch with two cards, and the agent starts" );
      switch_.card( 3, Sim::Jericho2B0, 2 ).ports( 16 );
      switch_.card( 5, Sim::Jericho2cA1 ).ports( 8 );
      start();
      work();
      showChips();

      report_.heading( "Somebody clears all counters" );
      switch_.clear( "all" );
      showClear();

      report_.heading( "Card 3 is pulled, and another one comes" );
      switch_.pull( 3 );
      showChips();
      switch_.card( 3, Sim::Jericho2B0 ).ports( 8 );
      work();
      showChips();

      report_.heading( "The agent ends, counters are cleared meanwhile, and it starts again" );
      stop();
      switch_.clear( "all" );
      start();
      work();
      showChips();
      showClear();

      report_.heading( "Shared tables as another process reads them" );
      auto const tables = tablesSeenByAnotherProcess( Mem::root() );
      for( auto const & [ path, records ] : tables )
         report_.line( path, Vek::format( "%u records", records ) );
      report_.compare( "any tables", true, !tables.empty() );
      stop();
      return report_.right();
   }

 private:
   void start() { switch_.start( factory_ ); }

   void stop() {
      switch_.stop();
      usable_.clear();
   }

   void work() {
      switch_.run( patience_ );
      report_.line( "the agent works", Vek::format( "for %.0f s of the switch's clock", patience_ ) );
   }

   // The agent keeps the list of usable chips to itself, but tells of each change.
   void handleTrace( Vek::String const & text ) {
      U32 fap = 0;
      char answer = 0;
      if( std::sscanf( text.c_str(), "ValidFapSm::doSetValidFap( %u ) - %c", &fap, &answer ) != 2 )
         return;
      if( answer == 't' )
         usable_.insert( fap );
      else
         usable_.erase( fap );
   }

   void showChips() {
      Vek::String present;
      Vek::String usable;
      for( auto const & [ fap, name ] : switch_.status()->fapName() ) {
         present += name + " ";
         if( usable_.contains( fap ) )
            usable += name + " ";
      }
      report_.compare( "usable chips", present, usable );
   }

   void showClear() {
      auto const at = []( Vek::Seconds time ) { return Vek::format( "at %.3f s", time ); };
      report_.compare( "cleared",
         at( switch_.entity<Hardware::Kora::CliReqConfig>( "hardware/kora/system/config/clireq" )
                ->clearCountersRequest( "all" ) ),
         at( switch_.entity<KoraCounters::ClearCountersStatus>( "hardware/kora/counter/clear/status" )
                ->timestampLastClear( "all" ) ) );
   }

   AgentFactory const factory_;
   Vek::Seconds const patience_;
   Sim::Switch switch_;
   std::set<U32> usable_;
   Report report_;
};

} // namespace

int main( int argc, char ** argv ) {
   Vek::String const task = argc > 1 ? argv[ 1 ] : "";
   if( task == "--tables" && argc == 3 )
      return showTables( argv[ 2 ] );
   if( argc > 2 || ( argc == 2 && task != "--short" ) ) {
      std::fprintf( stderr, "usage: %s [--short]\n", argv[ 0 ] );
      return 2;
   }
   auto const factory = loadedFactory();
   if( !factory )
      return 2;
   bool const right = Show( factory, task == "--short" ? 60 : 3600 ).run();
   std::printf( "\n%s\n", right ? "All as it should be." : "Something is WRONG, see above." );
   return right ? 0 : 1;
}
