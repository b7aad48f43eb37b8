/*
 * Runs the whole agent against a simulated switch and checks what can be seen from outside. The
 * tests cover the order of its mounts, its survival when a path is missing, the features it has a
 * machine for, how it shows and catches up on clears, and what it leaves behind when stopped. Most
 * start it through agentFactory on a Sim::Switch, while requests() uses a bare entity manager
 * because it needs the mount list alone. Cases that end the process or depend on toggles run as
 * death tests in a child process.
 */
#include "agent/CounterAgent.h"

#include "agent/AgentFactory.h"
#include "kora/CrpsFeatures.h"
#include "mem/Dmamem.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"
#include "vek/Env.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>

using CounterAgent = KoraCounters::Agent;
using KoraCounters::agentFactory;
using Vek::Ptr;

namespace {

struct AgentTest : testing::Test {
   AgentTest() { sw.card( 3, Sim::Jericho2B0 ).ports( 8 ); }

   // The cast is by reference, so a factory that made some other agent would throw here instead of
   // yielding null.
   CounterAgent & start() { return dynamic_cast<CounterAgent &>( *sw.start( agentFactory ) ); }

   Sim::Switch sw;
};

// No switch is simulated: the mounts are those that the agent asks for when it is started on an
// empty state, in the order of asking.
std::vector<Keldo::Mount> requests() {
   auto const state = Vek::make<Keldo::EntityManager>();
   auto const agent = agentFactory( "KoraCounters" );
   AgentBase::start( agent, state, "cell/1" );
   return state->getMountGroup( agent.get() )->mounts();
}

TEST( Mounts, standInTheirOrder ) {
   struct {
      U32 row;
      char const * path;
      char const * mode;
   } const landmarks[] = {
      { 1, "hardware/kora/system/config/slice", "r" },
      { 26, "cell/1/hardware/schanAccel/lindel/coprocessor/chipaccel", "r" },
      { 28, "cell/1/hardware/kora/fap/status", "ri" },
      { 29, "cell/1/hardware/pciDeviceStatusDir", "r" },
      { 38, "cell/1/flexCounter/agent/statusDir", "w" },
      { 46, "interface/ethIntfCounter/writerStatus/KoraCounters", "wc" },
      { 47, "cell/1/interface/queueCounter/writerConfigDir/KoraCounters", "wc" },
      { 56, "cell/1/qos/hardware/status/slice", "ri" },
      { 72, "hardware/kora/pfcWatchdog/config", "w" },
      { 73, "hardware/counter/mplsLfib/clear/config", "r" }, // the features' own begin
      { 90, "interface/external/serviceType/winner", "r" },
      { 97, "routing/hardware/status", "r" },
   };
   std::vector<Keldo::Mount> const mounts = requests();
   // The last landmark's row guards the indexing below, so the table must stay sorted by row. Rows
   // count from 1, hence the - 1.
   ASSERT_GE( mounts.size(), std::rbegin( landmarks )->row );
   for( auto const & landmark : landmarks ) {
      EXPECT_EQ( mounts[ landmark.row - 1 ].path, landmark.path );
      EXPECT_EQ( mounts[ landmark.row - 1 ].mode, landmark.mode );
   }

   toggleIs( "MplsEvpnVpwsP25", false );
   // Index 89 is row 90, where the table above expects the winner of the service types while the
   // toggle is on.
   EXPECT_EQ( requests()[ 89 ].path, "pseudowire/agent/subintf" );
   toggleIs( "MplsEvpnVpwsP25", true );
}

TEST_F( AgentTest, aFailedMountStopsItWithTheReason ) {
   sw.state()->mountStatusIs( Keldo::mountFailed_ );
   EXPECT_DEATH( start(), "status == Keldo::mountSuccess_.*CounterAgent.cpp.*[0-9]+" );
}

// Two paths are added by hand to those that requests() yields; each path becomes one run of
// Missing.
std::vector<Vek::String> paths() { // of all that the agent reads
   std::vector<Vek::String> all{ "interface/config/eth/phy/all", "interface/status/eth/phy/all" };
   for( Keldo::Mount const & mount : requests() )
      all.push_back( mount.path );
   return all;
}

// Each in turn is of a type that it doesn't know, while all that a switch can count is counted.
struct Missing : testing::TestWithParam<Vek::String> {};

TEST_P( Missing, costsNeverTheAgent ) {
   Vek::String const & path = GetParam();
   Sim::Switch sw( 4 );
   // Hidden before the simulated parts and the agent are made, so that none of them gets to see
   // the path first.
   sw.hide( path );
   Sim::Everything everything{ sw, 1 };
   sw.card( 2, Sim::JerichoB0 ).ports( 2 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   // Without one of these three the agent must die at the start; with any other path hidden it has
   // to keep running.
   bool const isNeeded = path == "hardware/kora/system/status/kora" // there is no switch without it
      || path == "flexCounter/featureConfigDir"                     // and none that doesn't ask for what is always on
      || path == "flexCounter/featureConfigDir/koraCounters";
   if( isNeeded ) {
      EXPECT_DEATH( sw.start( agentFactory ), "assertion failed" );
      return;
   }
   sw.start( agentFactory );
   for( Sim::Traffic * const its : sw.traffic() ) {
      its->addSome();
      its->countingIs( true );
   }
   // Used twice, before and after the disturbance, so that counting goes on with a card gone as
   // well.
   auto const live = [ & ] {
      for( Sim::Traffic * const its : sw.traffic() )
         its->send( 5 );
      sw.run( 12 );
   };
   live();
   // Clears, changes and a pulled card reach the handlers that plain counting leaves alone, and
   // these too must bear the missing path.
   for( Sim::Traffic * const its : sw.traffic() ) {
      its->clear( "all" );
      its->change();
   }
   sw.pull( 3 );
   live();
   EXPECT_TRUE( sw.agent() );
}

// The list comes from an agent that paths() starts while tests are being registered, before the
// first of them runs.
INSTANTIATE_TEST_SUITE_P( Mounts, Missing, testing::ValuesIn( paths() ) );

// ---- Features ----

// In a process of its own: toggles are read once. Tells which features have no machine.
void endWithFeatures( std::initializer_list<char const *> switchedOff ) {
   for( char const * const toggle : switchedOff )
      toggleIs( toggle, false );
   Sim::Switch sw;
   sw.card( 3, Sim::Jericho2B0 );
   auto const & agent = dynamic_cast<CounterAgent &>( *sw.start( agentFactory ) );
   // A set gives the numbers in ascending order and once each, so that the expected text can be
   // fixed.
   std::set<U32> ids;
   for( auto const & feature : Hardware::Kora::crpsFeatures )
      if( !agent.flexCounterSmDir()->flexCounterSmTableHas( feature.id ) )
         ids.insert( feature.id );
   // Written to stderr because that is what EXPECT_EXIT matches its pattern against.
   for( U32 const id : ids )
      std::fprintf( stderr, "%u,", id );
   std::exit( 0 );
}

TEST( Features, countUnlessSwitchedOff ) {
   // In this style the child runs the test binary afresh, so no toggle has been read yet when
   // endWithFeatures sets them.
   GTEST_FLAG_SET( death_test_style, "threadsafe" );
   EXPECT_EXIT( endWithFeatures( {} ), testing::ExitedWithCode( 0 ), "^14,$" ); // the agent itself publishes them
   EXPECT_EXIT(
      endWithFeatures( { "KoraIndirectAclCountersPlinx" } ), testing::ExitedWithCode( 0 ), "^14,19,20,50,$" );
   EXPECT_EXIT( endWithFeatures( { "KoraAclCountersPlinx" } ), testing::ExitedWithCode( 0 ),
      "^13,14,15,17,18,19,20,42,46,47,50,51,$" );
}

// ---- Clearing counters ----

struct ClearReader : Vek::Entity {
   explicit ClearReader( CounterAgent const & agent )
      : status( agent.clearCountersStatus() ),
        request( agent.clearCountersRequest(), this,
           { { KoraCounters::ClearCountersRequest::requestAttr, &ClearReader::handleRequest } } ) {}

   // Notes the time as it stands at the moment of the reaction, which shows whether it was stamped
   // before or after the request changed.
   void handleRequest() {
      names.push_back( request->request() );
      timesBefore.push_back( status->timestampLastClear( "all" ) );
   }

   Ptr<KoraCounters::ClearCountersStatus const> const status;
   std::vector<Vek::String> names;
   std::vector<Vek::Seconds> timesBefore;
   // Declared last so that the lists which the handler fills exist before the watch does.
   Vek::Watch<KoraCounters::ClearCountersRequest const> const request;
};

TEST_F( AgentTest, showsAClearForOneReaction ) {
   CounterAgent const & agent = start();
   auto const reader = Vek::make<ClearReader>( agent );
   sw.clear( "all" );
   Vek::Seconds const first = Vek::System::currentTime();
   EXPECT_EQ( reader->status->timestampLastClear( "all" ), first );
   sw.clear( "all" );
   // Each clear shows its name and then an empty request. The time is still the old one with the
   // name and already the new one with the empty request, so a reader can take the last counts in
   // between.
   EXPECT_EQ( reader->names, ( std::vector<Vek::String>{ "all", "", "all", "" } ) );
   EXPECT_EQ( reader->timesBefore, ( std::vector<Vek::Seconds>{ 0, first, first, Vek::System::currentTime() } ) );
}

TEST_F( AgentTest, makesUpForClearsThatCameWhileItWasAway ) {
   start();
   sw.clear( "all" );
   sw.clear( "Ethernet3/1" );
   sw.stop();
   // Ethernet3/1 was also cleared during the first run, so it must be handled again for the newer
   // clear, while "all" must not be repeated.
   sw.clear( "Ethernet3/1" );
   sw.clear( "Ethernet3/2" );

   std::vector<Vek::String> cleared;
   Vek::Trace::maskIs( "ClearCountersSm", 1 );
   Vek::Trace::sinkIs( [ & ]( auto const &, U32, Vek::String const & text ) { cleared.push_back( text ); } );
   start();
   // The sink refers to the local list, so it has to be taken off before the test ends.
   Vek::Trace::sinkIs( nullptr );
   Vek::Trace::maskIs( "ClearCountersSm", 0 );
   EXPECT_EQ( cleared,
      ( std::vector<Vek::String>{ "handleInitialized", "handleClearCountersRequest for Ethernet3/1",
         "handleClearCountersRequest for Ethernet3/2" } ) );
}

// ---- Life ----

std::set<Vek::String> files() {
   std::set<Vek::String> paths;
   for( auto const & entry : std::filesystem::recursive_directory_iterator( Mem::root() ) )
      if( entry.is_regular_file() )
         paths.insert( entry.path() );
   return paths;
}

using Belongings = std::map<Vek::String, Ptr<Vek::Entity const>>; // by attribute

// The table is included with both macros set to the same thing, so an attribute added to it is
// checked for leaks without a change here.
Belongings belongings( CounterAgent const & agent ) {
   Belongings all;
#define SHARED( attribute, type ) all[ #attribute ] = agent.attribute();
#define MADE( attribute, type ) all[ #attribute ] = agent.attribute();
#include "agent/AgentTable.h"
   return all;
}

// Those that somebody holds beside the others of the list.
Belongings leaked( Belongings all ) {
   // An object held once is held by this map alone. Dropping it may release others, hence the
   // repetition: if b holds a, the first pass drops b and the second a. Objects that hold each
   // other in a ring are never held once and remain.
   while( std::erase_if( all, []( auto const & its ) { return its.second->heldOnce(); } ) )
      ;
   return all;
}

TEST_F( AgentTest, leavesNothingBehindAndStartsAgain ) {
   std::set<Vek::String> left;
   for( U32 life = 0; life != 3; ++life ) {
      // Holding the belongings across the stop is what makes it possible to ask afterwards who
      // else holds them.
      Belongings all = belongings( start() );
      EXPECT_FALSE( all.empty() );
      EXPECT_EQ( std::erase_if( all, []( auto const & its ) { return !its.second; } ), 0 );
      sw.run( 10 );
      sw.stop();
      for( auto const & [ name, object ] : leaked( std::move( all ) ) )
         ADD_FAILURE() << "somebody still holds " << name;
      // What remains after the first life is the measure, so a later life may add no file and
      // remove none.
      if( life == 0 )
         left = files();
      EXPECT_EQ( files(), left );
   }
}

TEST_F( AgentTest, takesOverTheCommandRingOfAFormerRun ) {
   U32 const formerSize = 70'000;
   // The former ring is larger than the agent's own and full of 0xff, so both a wrong size and
   // leftover bytes would show.
   ASSERT_TRUE( dmamem_alloc_func( "CmdRing", formerSize, "former", 0 ) );
   std::memset( dmamem_map( "CmdRing", 1, 0, 0 ), 0xff, formerSize );

   auto const & ring = *start().cmdRing();
   EXPECT_EQ( ring.size, 6664 );
   // Asking again for the same name and size yields the ring's address, which shows that the agent
   // allocated it under that name.
   EXPECT_EQ( dmamem_alloc_func( "CmdRing", ring.size, "", 0 ), ring.physicalAddress );
   auto const * const data = reinterpret_cast<char const *>( ring.virtualAddress );
   EXPECT_EQ( std::count( data, data + ring.size, 0 ), ring.size );
}

TEST( SchanErrors, someAreExpected ) {
   for( bool const jericho2 : { false, true } ) {
      Sim::Switch sw;
      sw.card( 0, Sim::JerichoB0 );
      // Jericho2 is merely supported here and no such card is plugged in, yet that alone makes 112
      // non-fatal.
      if( jericho2 )
         sw.supports( Sim::Jericho2B0 );
      CounterAgent const & agent = dynamic_cast<CounterAgent &>( *sw.start( agentFactory ) );
      EXPECT_TRUE( agent.liteRingManagerSm()->isNonFatal( 213 ) );
      EXPECT_EQ( agent.liteRingManagerSm()->isNonFatal( 112 ), jericho2 );
      EXPECT_FALSE( agent.liteRingManagerSm()->isNonFatal( 111 ) );
   }
}

} // namespace
