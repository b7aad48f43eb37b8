/*
 * Drives CrpsSrcSm through enabling and disabling a source, with helpers that record each request
 * and finish when the test lets them. Enabling waits for the flush and for free engines, then asks
 * for the features, the configuration and the engines, each step after the answers to the one
 * before. Disabling goes from the engines back to the features and releases the engines after two
 * more polls. Sources made in one test share polls, used and helpers, and so compete for engines.
 */
#include "crps/CrpsSrcSm.h"

#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

using Calls = std::vector<Vek::String>;

// Helpers that note their calls, and answer when told to.
struct Helpers : CrpsProgramHelperFactory {
   struct One : CrpsProgramHelperBase {
      One( Helpers & helpers, Vek::String name ) : all( helpers ), its( std::move( name ) ) {}

      void program( bool enable ) override {
         all.calls.push_back( ( enable ? "+" : "-" ) + its );
         all.open.push_back( this );
         if( all.answersAtOnce() )
            all.answer();
      }

      Helpers & all;
      Vek::String const its;
   };

   // No expected list contains "init", so a source that programmed this helper would fail the
   // exact comparisons of calls.
   Helper hardwareInitHelper( FapId ) override { return Vek::make<One>( *this, "init" ); }

   Helper featureHelper( FapId, FeatureId feature, Allocation const & ) override {
      return Vek::make<One>( *this, stringValue( feature ) );
   }

   Helper counterEngineConfigHelper( FapId, Allocation const & ) override {
      return Vek::make<One>( *this, "config" );
   }

   Helper counterEngineEnableHelper( FapId, Allocation const & ) override {
      return Vek::make<One>( *this, "engines" );
   }

   void answer() { // the last that was asked
      auto const helper = open.back();
      // Popped before the version goes up, because that can start the next step, whose program()
      // pushes onto the same list; popping afterwards would drop the new request. The helper is a
      // copy of the pointer, so it outlasts the pop.
      open.pop_back();
      helper->versionInc( 1 );
   }

   Calls calls;
   std::vector<Vek::Ptr<One>> open;
};

struct ProgramSrc : testing::Test {
   Vek::Ptr<CrpsSrcSm> source( std::initializer_list<U32> engines ) {
      auto const allocation = Vek::make<CrpsSourceAllocationInfo>( SourceAndFapType{ { 4, 0 }, fapTypeJericho2_ } );
      allocation->featureIdIs( AclIngress_ );
      allocation->featureIdIs( PbrIngress_ );
      // Chunks are numbered in the order of the engines: { 3, 4 } puts engine 3 of core 0 into
      // chunk 0 and engine 4 into chunk 1.
      U8 index = 0;
      for( U32 const engine : engines )
         allocation->chunkInfoIs( index++, 32768u )->coreCrpsInfoIs( { 0, engine } );
      return Vek::make<CrpsSrcSm>( 0, allocation, polls, used, helpers );
   }

   Vek::Ptr<::Agent::FlushEntityLogResponse> const flushed = [] {
      auto const response = Vek::make<::Agent::FlushEntityLogResponse>();
      response->completedIs( true );
      return response;
   }();
   Vek::Ptr<::Agent::FlushEntityLogResponse> const pending = Vek::make<::Agent::FlushEntityLogResponse>();
   Vek::Ptr<CounterEnginePollStatus> const polls = Vek::make<CounterEnginePollStatus>();
   Vek::Ptr<UsedCrpsDir> const used = Vek::make<UsedCrpsDir>();
   Vek::Ptr<Helpers> const helpers = Vek::make<Helpers>();
   Vek::String const acl = stringValue( AclIngress_ );
   Vek::String const pbr = stringValue( PbrIngress_ );
};

} // namespace

TEST_F( ProgramSrc, EachStepWaitsForAllBeforeIt ) {
   auto const its = source( { 3, 4 } );
   its->enable( pending );
   EXPECT_EQ( used->usedCrpss(), 0 );
   pending->completedIs( true );
   EXPECT_EQ( used->usedCrpss(), 2 );
   EXPECT_EQ( helpers->calls, ( Calls{ "+" + acl, "+" + pbr } ) );
   // One feature is still open after this answer, so no third call appears. The second answer
   // starts the configuration, the third the engines, and the fourth leads to enabled_.
   helpers->answer();
   EXPECT_EQ( helpers->calls.size(), 2 );
   helpers->answer();
   helpers->answer();
   EXPECT_EQ( its->state(), CrpsSrcSm::enableCrps_ );
   helpers->answer();
   EXPECT_EQ( its->state(), CrpsSrcSm::enabled_ );

   helpers->answersAtOnceIs( true );
   // A poll before the disable must not count towards the release: of the two polls that follow
   // the disable, the first still leaves both engines in use and the second frees them.
   polls->pollCountInc( 1 );
   its->disable( flushed );
   EXPECT_EQ( helpers->calls,
      ( Calls{ "+" + acl, "+" + pbr, "+config", "+engines", "-engines", "-config", "-" + acl, "-" + pbr } ) );
   polls->pollCountInc( 1 );
   EXPECT_EQ( used->usedCrpss(), 2 );
   polls->pollCountInc( 1 );
   EXPECT_EQ( used->usedCrpss(), 0 );
   EXPECT_EQ( its->state(), CrpsSrcSm::disabled_ );
}

TEST_F( ProgramSrc, WaitsUntilTheLastOfItsEnginesIsFree ) {
   helpers->answersAtOnceIs( true );
   auto const first = source( { 3 } ), second = source( { 4 } ), next = source( { 3, 4 } );
   first->enable( flushed );
   second->enable( flushed );
   next->enable( flushed );
   EXPECT_TRUE( next->waitsForCrps() );
   first->disable( flushed );
   polls->pollCountInc( 1 );
   polls->pollCountInc( 1 );
   EXPECT_EQ( first->state(), CrpsSrcSm::disabled_ );
   // Engine 3 is free by now, but next takes nothing until engine 4 is free too.
   EXPECT_EQ( next->state(), CrpsSrcSm::waitCrps_ );
   second->disable( flushed );
   polls->pollCountInc( 1 );
   polls->pollCountInc( 1 );
   EXPECT_EQ( next->state(), CrpsSrcSm::enabled_ );
   EXPECT_EQ( used->usedCrpss(), 2 );
}

// What a disable that comes early does to the chip: nothing without engines, everything with them.
TEST_F( ProgramSrc, ADisableLetsTheRunningStepEnd ) {
   Calls const undone{ "-engines", "-config", "-" + acl, "-" + pbr };
   // Four answers would complete the enabling, so 0 to 3 cover each point within it: 0 and 1 leave
   // features open, 2 the configuration, 3 the engines. In all four rounds the whole undo list is
   // expected, even for steps that were never asked for.
   for( U32 answers = 0; answers != 4; ++answers ) {
      SCOPED_TRACE( answers );
      auto const its = source( { 3 } );
      its->enable( flushed );
      for( U32 i = 0; i != answers; ++i )
         helpers->answer();
      auto const state = its->state();
      helpers->calls.clear();
      its->disable( flushed );
      // The second disable must change nothing: its flush never completes, yet the source still
      // has to reach disabled_.
      its->disable( pending );
      EXPECT_EQ( its->state(), state );
      EXPECT_EQ( helpers->calls, Calls() );
      helpers->answersAtOnceIs( true );
      while( !helpers->open.empty() )
         helpers->answer();
      EXPECT_EQ( helpers->calls, undone );
      polls->pollCountInc( 1 );
      polls->pollCountInc( 1 );
      EXPECT_EQ( its->state(), CrpsSrcSm::disabled_ );
      EXPECT_EQ( used->usedCrpss(), 0 );
      helpers->answersAtOnceIs( false );
   }
   auto const its = source( { 3 } );
   // Engine 3 is free here, and the undo steps run although the flush is still pending. In the
   // next test another source holds the engine, and a disable during the same wait makes no calls.
   its->enable( pending );
   helpers->calls.clear();
   helpers->answersAtOnceIs( true );
   its->disable( flushed ); // nothing was done yet
   EXPECT_EQ( helpers->calls, undone );
}

TEST_F( ProgramSrc, ADisableWithoutEnginesLeavesTheChipAlone ) {
   helpers->answersAtOnceIs( true );
   auto const holder = source( { 3 } );
   holder->enable( flushed );
   for( auto const & flush : { flushed, pending } ) { // waits for the engines, for the flush
      auto const its = source( { 3 } );
      its->enable( flush );
      helpers->calls.clear();
      its->disable( flushed );
      EXPECT_EQ( its->state(), CrpsSrcSm::disabled_ );
      EXPECT_EQ( helpers->calls, Calls() );
      // The one engine in use is still the holder's; the source that gave up neither took nor
      // released it.
      EXPECT_EQ( used->usedCrpss(), 1 );
   }
}

} // namespace KoraCounters
