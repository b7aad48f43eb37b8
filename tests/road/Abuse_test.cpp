// Others' entries vanish, contradict each other and come back. Their tables are removed, cut off and half written, until
// they begin anew. Descriptors or room for files run out. Whatever people see meanwhile: from the moment that all is sound
// again, each packet is shown once.

#include "kora/Config.h"
#include "tests/road/Road.h"
#include "tests/road/Seeds.h"

#include <sys/resource.h>

namespace {

namespace fs = std::filesystem;

using namespace Hardware::Kora;

class Limit { // of this process, as long as it lives
 public:
   Limit( __rlimit_resource resource, rlim_t limit ) : resource_( resource ) {
      getrlimit( resource_, &former_ );
      rlimit const its{ std::min( limit, former_.rlim_max ), former_.rlim_max };
      setrlimit( resource_, &its );
   }

   ~Limit() { setrlimit( resource_, &former_ ); }

   Limit( Limit const & ) = delete;

 private:
   __rlimit_resource const resource_;
   rlimit former_;
};

#ifdef __SANITIZE_ADDRESS__
// To look at an object that it meets for the first time the sanitizer opens a pipe, also while the tests leave it none.
extern "C" int pipe( int ends[ 2 ] ) noexcept {
   Limit const limit( RLIMIT_NOFILE, RLIM_INFINITY );
   return pipe2( ends, 0 );
}
#endif

struct Abuse : testing::TestWithParam<U32>, Road {
   Abuse() : Road( GetParam() ) {
      sw.card( 1, std::array{ Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0 }[ below( 3 ) ] ).ports( 2 );
      sw.card( 3, std::array{ Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Qumran2aB1 }[ below( 3 ) ] ).ports( 2 );
      for( Sim::Traffic * const its : sw.traffic() )
         its->addSome();
      for( auto const & entry : fs::recursive_directory_iterator( Mem::root() ) )
         if( entry.is_regular_file() )
            tables.push_back( entry.path() );
      start();
      for( Sim::Traffic * const its : sw.traffic() )
         its->countingIs( below( 3 ) );
      forward( 10 );
      unread.insert( everything.ports.kind() ); // their rates remember for minutes
   }

   void live() { // with an agent that begins anew, now and then
      forward( 1 + below( 5 ) );
      if( below( 3 ) )
         return;
      sw.stop();
      start();
      forward( 1 + below( 5 ) );
   }

   // What one of them tells of a card isn't what others tell.
   Vek::String entries() {
      Sim::Card const & card = sw.card( below( 2 ) ? 1 : 3 );
      FapId const fap = card.fap();
      Status & status = *sw.status();
      auto const chips = sw.entity<CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
      U32 const what = below( 6 );
      SlotInfo const slot = status.slotInfo( card.slotName() );
      FapRevision const revision = status.fapRevision( fap );
      FapType const type = status.fapType( fap );
      U16 const cores = status.fapNumCores( fap );
      FapInfo const info = chips->fapInfo( fap );
      sw.change( [ & ] {
         SlotInfo other = slot;
         FapInfo another = info;
         switch( what ) {
         case 0:
            other.numChips = 5000;
            status.slotInfoIs( card.slotName(), other );
            break;
         case 1:
            status.fapRevisionIs( fap, { majorUnknown_, minorA0_ } );
            break;
         case 2:
            status.fapTypeDel( fap );
            break;
         case 3:
            status.slotInfoDel( card.slotName() );
            break;
         case 4:
            another.numCores = 80;
            chips->fapInfoIs( another );
            break;
         default:
            chips->fapInfoDel( fap );
         }
      } );
      live();
      sw.change( [ & ] {
         status.slotInfoIs( card.slotName(), slot );
         status.fapRevisionIs( fap, revision );
         status.fapTypeIs( fap, type );
         status.fapNumCoresIs( fap, cores );
         chips->fapInfoIs( info );
      } );
      return Vek::format( "entries %u", what );
   }

   Vek::String table() {
      fs::path const & file = tables[ below( static_cast<U32>( tables.size() ) ) ];
      if( !fs::exists( file ) )
         return "";
      U32 const what = below( 4 );
      switch( what ) {
      case 0:
         fs::remove( file );
         break;
      case 1:
         fs::resize_file( file, 0 );
         break;
      case 2:
         fs::resize_file( file, fs::file_size( file ) / 2 );
         break;
      default: // its writer died while it changed the index
         reinterpret_cast<Plinx::TableHeader *>( Mem::mapFile( file, 0 ).data() )->links |= 1;
      }
      live();
      sw.restartOthers();
      return Vek::format( "%s %u", file.lexically_relative( Mem::root() ).string(), what );
   }

   Vek::String shortage() {
      bool const ofFiles = below( 2 );
      {
         int const firstFree = dup( 0 );
         close( firstFree );
         Limit const limit(
            ofFiles ? RLIMIT_NOFILE : RLIMIT_FSIZE, ofFiles ? static_cast<rlim_t>( firstFree ) : 4096 );
         someTraffic().countingIs( below( 2 ) );
         sw.run( 5 );
      }
      return ofFiles ? "no descriptors" : "no room";
   }

   std::vector<fs::path> tables; // of other agents

   // What people see grows by what crosses the switch.
   void checkFromNowOn() {
      sw.run( 2 * Sim::Traffic::quiet );
      std::map<Vek::String, std::pair<Sim::Shown, Sim::Shown>> before;
      for( Sim::Traffic * const its : sw.traffic() )
         before[ its->kind() ] = { readers.read( its->kind() ), its->shown() };
      forward( 5 );
      sw.run( Sim::Traffic::quiet );
      for( Sim::Traffic * const its : sw.traffic() ) {
         if( unread.contains( its->kind() ) )
            continue;
         auto & [ seenBefore, shownBefore ] = before[ its->kind() ];
         Sim::Shown seen = readers.read( its->kind() );
         Sim::Shown expected = its->shown();
         std::erase_if( seen, [ & ]( auto const & one ) { // counted while nobody could tell whose it was
            return !expected.contains( one.first ) && one.second == seenBefore[ one.first ];
         } );
         for( auto & [ object, numbers ] : expected ) {
            Sim::Numbers & first = seenBefore[ object ];
            Sim::Numbers & last = shownBefore[ object ];
            first.resize( numbers.size() );
            last.resize( numbers.size() );
            auto const now = seen.find( object );
            for( U32 column = 0; column != numbers.size(); ++column )
               if( now == seen.end() || now->second[ column ] != numbers[ column ] )
                  numbers[ column ] += first[ column ] - last[ column ];
         }
         EXPECT_EQ( seen, expected ) << its->kind();
      }
   }
};

TEST_P( Abuse, isOverOnceAllIsSoundAgain ) {
   Vek::String life;
   for( U32 step = 0; step != 8 && !HasFailure(); ++step ) {
      Vek::String ( Abuse::*const abuses[] )() = { &Abuse::entries, &Abuse::table, &Abuse::table, &Abuse::shortage };
      for( U32 times = 1 + below( 2 ); times; --times )
         life += ' ' + ( this->*abuses[ below( 4 ) ] )();
      SCOPED_TRACE( life );
      checkFromNowOn();
      life += '.';
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, Abuse, seeds( 11 ) );

} // namespace
