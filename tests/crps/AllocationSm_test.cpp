/*
 * Drives the state machine that gives counter engines to sources, and checks what it publishes in
 * CounterHwConfig. Tests switch features on and off, and the machine reacts at once. start()
 * builds a new machine on the same features and configuration, which stands for a restart of the
 * agent, perhaps with other chips. check() then works out from the published state and the chips'
 * own tables whether the result keeps the rules, with fits() to tell whether a refusal was
 * justified. Meddler changes the features in the midst of publishing.
 */
#include "crps/CrpsAllocationSm.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CounterEngineUtils.h"
#include "vek/Trace.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <set>

using namespace FlexCounters;
using namespace Hardware::Kora;
using Counters::CounterEngineUtils;
using Counters::CrpsSource;

namespace KoraCounters {
namespace {

// These have to be enabled before a machine is made, because it ends the process if it can't place
// them. On Jericho2 they take engines 0 to 3.
constexpr FeatureId alwaysOn[] = { EgressAclDrop_, IngressVoq_, EgressQueue_ };

// One engine each where engines are large. The always-on ones take the other four.
constexpr FeatureId twelveFeatures[] = { VlanTcIngress_, AclIngress_, Acl15_, Acl18_, Acl19_, Acl20_, EgressTunnel_,
   VtepDecap_, MplsLfib_, Ipv4Mcast_, MaxQueueSize_, DecapGroup_ };

struct Allocation : testing::Test {
   Allocation() {
      // Both sinks hold a pointer to this fixture, so the destructor has to unset them before the
      // members go.
      Vek::LogHandle::sinkIs(
         [ this ]( Vek::String const &, Vek::LogSeverity, Vek::String const & text ) { logged.push_back( text ); } );
      // The machine tells through its trace that it has given up, so the trace has to be on for
      // unsettled to count it.
      Vek::Trace::maskIs( "CrpsAllocationSm", 1 << 1 );
      Vek::Trace::sinkIs( [ this ]( Vek::String const &, U32, Vek::String const & text ) {
         unsettled += text.find( "maximum retries" ) != Vek::String::npos;
      } );
      for( FeatureId const feature : alwaysOn )
         features->featureEnabledIs( feature, {} );
   }

   ~Allocation() override {
      // Holds for each test of the fixture: a machine that gives up makes the test fail, unless
      // the test sets the count back itself.
      EXPECT_EQ( unsettled, 0 );
      Vek::Trace::sinkIs( nullptr );
      Vek::Trace::maskIs( "CrpsAllocationSm", 0 );
      Vek::LogHandle::sinkIs( nullptr );
   }

   void start( std::vector<FapRevMajor> const & majors ) {
      // The old machine has to go first, or it would still follow the features and write to the
      // configuration that the new one takes over. The status is made anew, while features and
      // config live on as they would through a restart.
      sm = nullptr;
      status = Vek::make<Status>();
      for( FapRevMajor const major : majors )
         status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
      sm = Vek::make<CrpsAllocationSm>( features, status, config );
   }

   // Gives the families in which a published source has the feature. Two sources in one family
   // would count it twice, which fails here.
   std::set<FapType> families( FeatureId feature ) const { // that count it
      std::set<FapType> its;
      for( auto const & [ key, allocation ] : config->sourceAllocationInfoPtr() )
         if( allocation->featureIdHas( feature ) ) {
            EXPECT_TRUE( its.insert( key.fapType ).second ) << feature << " is counted twice";
         }
      return its;
   }

   // Lists the engines of a source by chunk, as core 0 has them. The source has to be published,
   // as the result of the lookup is used unchecked.
   std::vector<U32> engines( CrpsSource const & source, FapType type ) const {
      std::vector<U32> its;
      for( auto const & [ index, chunk ] : config->sourceAllocationInfoPtr( { source, type } )->chunkInfo() )
         its.push_back( chunk->coreCrpsInfo( 0 ).crpsId.value() );
      return its;
   }

   // A snapshot for comparing. If it is equal later on, no source has been published again or
   // withdrawn in between.
   std::map<SourceAndFapType, U32> versions() const {
      std::map<SourceAndFapType, U32> its;
      for( auto const & [ key, version ] : config->version() )
         its[ key ] = version;
      return its;
   }

   void check() const;
   bool fits( FeatureId feature, FapType type, CrpsCounters const & chip ) const;

   Vek::Ptr<FeatureConfigDir> const features = Vek::make<FeatureConfigDir>();
   Vek::Ptr<CounterHwConfig> const config = Vek::make<CounterHwConfig>();
   Vek::Ptr<Status> status;
   Vek::Ptr<CrpsAllocationSm> sm;
   std::vector<Vek::String> logged;
   U32 unsettled = 0; // changes that the machine has given up on
};

struct Meddler : Vek::Entity { // acts while an allocation is being published
   Meddler( Vek::Ptr<CounterHwConfig> const & config, std::function<void()> its )
      : act( std::move( its ) ),
        watch( config, this, { { CounterHwConfig::versionAttr, &Meddler::handleVersion } } ) {}

   void handleVersion() { act(); }

   // Declared before the watch and so set first, since the watch calls it through handleVersion().
   std::function<void()> const act;
   Vek::Watch<CounterHwConfig> const watch;
};

// Whether some source could take the feature besides all that is published. Blocks of a family are all alike.
bool Allocation::fits( FeatureId feature, FapType type, CrpsCounters const & chip ) const {
   // Counts in chunks, and a chunk has one engine on each core. Where the cores have the same ids,
   // each id makes one chunk. Otherwise an id belongs to one core, so that 16 ids on 2 cores, say,
   // would make 8 chunks.
   U32 free = chip.numCrps() / ( chip.sameCrpsIdOnAllCores() ? 1 : chip.maxNumCores() );
   for( auto const & [ key, allocation ] : config->sourceAllocationInfoPtr() ) {
      if( key.fapType != type )
         continue;
      // Can't fall below zero: check() has asserted before that chunks have an engine for each
      // core and that no engine is used twice.
      free -= allocation->chunkInfos();
      // Such a conflict counts across sources, so no choice of source or amount of room can help.
      for( FeatureId const other : allocation->featureId() )
         if( chip.isGloballyConflictingFeature( other, feature ) )
            return false;
   }
   // Rounds up, so one entry more than an engine holds needs a second engine.
   U32 const needed = ( chip.featureSize( feature ) + chip.crpsEntries() - 1 ) / chip.crpsEntries();
   for( CrpsSource const & source : chip.crpsSourceListForFeature( feature )->crpsSource() ) {
      auto const & allocation = config->sourceAllocationInfoPtr( { source, type } );
      bool conflict = false;
      if( allocation )
         for( auto const & [ other, its ] : allocation->inputFeatureAttr() )
            conflict |= chip.isConflictingCrpsFeature(
               source, source, other, its, feature, features->featureEnabled( feature ) );
      // Features of one source share its chunks, so the source needs as many as its largest
      // feature, not the sum. A source with two chunks and one free beside it can take a feature
      // that needs three. One that isn't published yet has just the free ones.
      if( !conflict && needed <= free + ( allocation ? allocation->chunkInfos() : 0 ) )
         return true;
   }
   return false;
}

void Allocation::check() const {
   std::map<FapType, Vek::Ptr<CrpsCounters const>> chips;
   // If several revisions belong to one family, the first of them stands for all.
   for( auto const & [ major, type ] : status->supportedFapRevMajor() )
      chips.try_emplace( type, CrpsCounters::crpsCountersFactory( major ) );

   std::set<std::tuple<FapType, U32, U32>> used;
   for( auto const & [ key, allocation ] : config->sourceAllocationInfoPtr() ) {
      // Throws if something is still published for a family that the system no longer has.
      auto const & chip = *chips.at( key.fapType );
      U32 entries = 0;
      for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
         entries += chunk->size();
         ASSERT_EQ( chunk->coreCrpsInfos(), chip.maxNumCores() );
         for( auto const & [ core, info ] : chunk->coreCrpsInfo() ) {
            ASSERT_LT( info.crpsId.value(), chip.numCrps() );
            // Where the cores share ids, the same id on another core is another engine, so the
            // core is part of the key. Elsewhere the id alone must be unique in the family.
            U32 const unique = chip.sameCrpsIdOnAllCores() ? core.value() : 0;
            ASSERT_TRUE( used.emplace( key.fapType, unique, info.crpsId.value() ).second )
               << "engine " << info << " has two sources";
         }
      }
      ASSERT_LE( allocation->numEntries(), entries );
      for( FeatureId const feature : allocation->featureId() ) {
         // Each feature has to fit by itself, since those of one source share the entries.
         ASSERT_LE( chip.featureSize( feature ), allocation->numEntries() );
         ASSERT_TRUE( features->featureEnabledHas( feature ) ) << feature;
         // The attributes are kept with the allocation, so a change of them has to reach it even
         // if the engines stay the same.
         ASSERT_EQ( allocation->inputFeatureAttr( feature ), features->featureEnabled( feature ) ) << feature;
      }
   }

   auto const info = koraCounterFeatureInfoFactory();
   for( auto const & [ feature, attributes ] : features->featureEnabled() ) {
      std::set<FapType> able;
      // Becomes false as soon as one family that can count the feature has no place for it. A
      // feature counts on all such families or on none, so this is what justifies a refusal.
      bool room = true;
      for( auto const & [ type, chip ] : chips )
         if( chip->featureSize( feature ) ) {
            able.insert( type );
            room &= fits( feature, type, *chip );
         }
      bool const supported = CounterEngineUtils::isFeatureSupported( feature, attributes, info, status );
      bool const disabled = config->disabledFeatureHas( feature );
      // A supported feature is either published on every family that can count it or listed as
      // disabled. An unsupported one is neither published nor listed.
      ASSERT_EQ( families( feature ), supported && !disabled ? able : std::set<FapType>() ) << feature;
      ASSERT_FALSE( disabled && ( room || !supported ) ) << feature << " would fit";
   }
}

} // namespace

TEST_F( Allocation, FollowsTheFeatures ) {
   start( { majorJericho2_, majorJericho2c_ } );
   EXPECT_EQ( engines( { 2, 0 }, fapTypeJericho2_ ), ( std::vector<U32>{ 0 } ) );
   EXPECT_EQ( engines( { 1, 1 }, fapTypeJericho2_ ), ( std::vector<U32>{ 1, 2 } ) );
   EXPECT_EQ( engines( { 3, 0 }, fapTypeJericho2_ ), ( std::vector<U32>{ 3 } ) );

   features->featureEnabledIs( AclIngress_, {} );
   SourceAndFapType const acl{ { 4, 0 }, fapTypeJericho2_ };
   // Engines 0 to 3 are taken by the always-on features, so this one gets the next.
   EXPECT_EQ( engines( acl.crpsSource, acl.fapType ), ( std::vector<U32>{ 4 } ) );
   features->featureEnabledDel( AclIngress_ );
   EXPECT_FALSE( config->sourceAllocationInfoPtrHas( acl ) );
   // Publishing and withdrawing have each raised the version by one. The source below was
   // published once and not touched by either.
   EXPECT_EQ( config->version( acl ), 2 );
   EXPECT_EQ( config->version( { { 1, 1 }, fapTypeJericho2_ } ), 1 );
   EXPECT_EQ( config->disabledFeatures(), 0 );
}

TEST_F( Allocation, TellsWhatDoesNotFitAndTriesAgainWhenThereIsRoom ) {
   start( { majorArad_ } );
   for( FeatureId const feature : twelveFeatures )
      features->featureEnabledIs( feature, {} );
   EXPECT_TRUE( logged.empty() ) << Vek::text( logged );
   auto const published = versions();
   // The features so far have left no room for this one. The refusal is logged once, and it must
   // not disturb what is already published.
   features->featureEnabledIs( SampledFlowTracking_, {} );
   ASSERT_EQ( logged.size(), 1 );
   EXPECT_NE( logged[ 0 ].find( "Hardware resources are insufficient to enable counters for feature "
                 + stringValue( SampledFlowTracking_ ) + " on switch chip type Arad" ),
      Vek::String::npos );
   EXPECT_TRUE( config->disabledFeatureHas( SampledFlowTracking_ ) );
   EXPECT_EQ( versions(), published );

   // Frees the room that was missing. The refused feature must be placed without being requested
   // again.
   features->featureEnabledDel( DecapGroup_ );
   EXPECT_FALSE( config->disabledFeatureHas( SampledFlowTracking_ ) );
   check();
}

TEST_F( Allocation, OnlyOneOfTwoConflictingFeaturesCounts ) {
   start( { majorJericho2_ } );
   features->featureEnabledIs( VlanIngress_, {} );
   features->featureEnabledIs( SviIngress_, {} );
   ASSERT_EQ( logged.size(), 1 );
   EXPECT_NE( logged[ 0 ].find( "Counter resource conflict between features " + stringValue( SviIngress_ ) + " and "
                 + stringValue( VlanIngress_ ) ),
      Vek::String::npos );
   // The feature that came first has kept its place. When it goes, the refused one takes over.
   features->featureEnabledDel( VlanIngress_ );
   EXPECT_EQ( families( SviIngress_ ).size(), 1 );
   EXPECT_EQ( config->disabledFeatures(), 0 );
}

TEST_F( Allocation, AFeatureThatFailsOnOneFamilyCountsOnNone ) {
   start( { majorJericho2_ } );
   for( FeatureId const feature : twelveFeatures )
      features->featureEnabledIs( feature, {} );
   EXPECT_EQ( families( DecapGroup_ ).size(), 1 );
   EXPECT_TRUE( logged.empty() );

   start( { majorJericho_, majorJericho2_ } ); // Jericho's engines are half as large
   EXPECT_TRUE( families( DecapGroup_ ).empty() );
   EXPECT_TRUE( config->disabledFeatureHas( DecapGroup_ ) );
   ASSERT_FALSE( logged.empty() );
   // Compares the end of the message, because "Jericho" is also found within "Jericho2".
   EXPECT_TRUE( logged.back().ends_with( "on switch chip type Jericho" ) ) << logged.back();
   check();
}

TEST_F( Allocation, ARestartChangesNothing ) {
   start( { majorJericho_, majorJericho2_ } );
   features->featureEnabledIs( AclIngress_, {} );
   auto const published = versions();
   start( { majorJericho_, majorJericho2_ } );
   // Equal versions mean that the new machine has taken over the allocation as it found it.
   EXPECT_EQ( versions(), published );
   check();
}

// What an earlier run has published must never keep the agent from starting.
TEST_F( Allocation, SurvivesOtherChipsAfterARestart ) {
   start( { majorJericho_ } );
   features->featureEnabledIs( AclIngress_, {} );
   // With no machine to see the next change, the allocation stays published although its feature
   // is gone, and the next machine has to clear it away.
   sm = nullptr;
   features->featureEnabledDel( AclIngress_ ); // published on one family only, and no longer wanted
   start( { majorJericho_, majorJericho2_ } );
   EXPECT_TRUE( families( AclIngress_ ).empty() );

   SourceAndFapType const voq{ { 1, 1 }, fapTypeJericho_ };
   U32 const version = config->version( voq );
   start( { majorJericho2_ } );
   EXPECT_FALSE( config->sourceAllocationInfoPtrHas( voq ) );
   EXPECT_FALSE( config->sourceAllocationInfoHas( voq ) );
   // A withdrawal is announced by a new version too, even for a family that is no longer
   // supported.
   EXPECT_EQ( config->version( voq ), version + 1 );
   check();

   start( { majorJericho_ } );
   start( { majorQumranAx_ } ); // the same family with smaller engines
   check();
}

TEST_F( Allocation, SurvivesADeathInTheMiddleOfPublishing ) {
   start( { majorJericho2_ } );
   features->featureEnabledIs( AclIngress_, {} );
   // Keeps the allocation alive after its withdrawal, to be put back below when its engine belongs
   // to another source.
   auto const acl = config->sourceAllocationInfoPtr( { { 4, 0 }, fapTypeJericho2_ } );
   features->featureEnabledDel( AclIngress_ );
   features->featureEnabledIs( MplsLfib_, {} );
   for( FeatureId const feature : { Acl15_, Acl18_, Acl19_, Acl20_, EgressTunnel_, VtepDecap_, Ipv4Mcast_,
           MaxQueueSize_, DecapGroup_, VlanTcIngress_, SampledFlowTracking_ } )
      features->featureEnabledIs( feature, {} ); // the engine has another source now
   features->featureEnabledIs( AclIngress_, {} );
   // Written past the machine and without a new version, as if the agent had died between the two.
   // Two sources now claim one engine, and the next machine has to sort that out.
   config->sourceAllocationInfoPtrIs( acl );
   start( { majorJericho2_ } );
   check();
}

TEST_F( Allocation, SurvivesADeathWhileAFeatureMoves ) {
   start( { majorJericho2_ } );
   features->featureEnabledIs( AclIngress_, {} );
   auto const former = config->sourceAllocationInfoPtr( { { 4, 0 }, fapTypeJericho2_ } );
   ASSERT_TRUE( former && former->featureIdHas( AclIngress_ ) );
   auto const next = config->sourceAllocationInfoIs( { { 4, 3 }, fapTypeJericho2_ } ); // has its engines already
   next->featureIdIs( AclIngress_ );
   next->featureAttrIs( AclIngress_, {} );
   next->inputFeatureAttrIs( AclIngress_, {} );
   // Now both the former and the next source have the feature, as in a move that was cut short.
   // The new machine must leave it with one of them.
   config->sourceAllocationInfoPtrIs( next );
   start( { majorJericho2_ } );
   U32 sources = 0;
   for( auto const & [ source, allocation ] : config->sourceAllocationInfoPtr() )
      sources += allocation->featureIdHas( AclIngress_ );
   EXPECT_EQ( sources, 1 );
   check();
}

TEST_F( Allocation, ChangesMadeWhilePublishingWaitForTheirTurn ) {
   start( { majorJericho2_ } );
   // Runs whenever a version changes, so for the first time while AclIngress_ is being published.
   // It asks for the same state each time, so a repeated call changes nothing and the machine can
   // come to rest.
   auto const meddler = Vek::make<Meddler>( config, [ this ] {
      features->featureEnabledDel( AclIngress_ );
      features->featureEnabledIs( MplsLfib_, {} );
   } );
   features->featureEnabledIs( AclIngress_, {} );
   EXPECT_TRUE( families( AclIngress_ ).empty() );
   EXPECT_EQ( families( MplsLfib_ ).size(), 1 );
   check();
}

TEST_F( Allocation, GivesUpOnChangesThatNeverSettle ) {
   start( { majorJericho2_ } );
   U32 groupSize = 1;
   // Asks for another group size each time, so every publishing causes the next, until the machine
   // stops trying.
   auto meddler = Vek::make<Meddler>(
      config, [ & ] { features->featureEnabledIs( AclIngress_, { .groupSize = ++groupSize } ); } );
   features->featureEnabledIs( AclIngress_, {} );
   // Expects that it gave up exactly once, and clears the count so that the destructor accepts it.
   EXPECT_EQ( std::exchange( unsettled, 0 ), 1 );
   // Has to go before the next change, which could not settle either with the meddler still there.
   meddler = nullptr;
   features->featureEnabledIs( MplsLfib_, {} ); // makes up for it
   check();
}

TEST_F( Allocation, StopsWithoutAnAlwaysOnFeature ) {
   features->featureEnabledDel( IngressVoq_ );
   // The machine is made inside the death test, so the child process ends and this one goes on
   // without a machine.
   EXPECT_DEATH( start( { majorJericho2_ } ), "Failed to allocate always-on counter feature" );
}

TEST_F( Allocation, HoldsThroughRandomChangesAndRestarts ) {
   std::vector<std::vector<FapRevMajor>> const systems = { { majorArad_ }, { majorJericho_, majorJerichoPlus_ },
      { majorQumranAx_ }, { majorJericho2_, majorJericho2cPlus_ }, { majorQumran2a_ }, { majorArad_, majorJericho_ },
      { majorAradPlus_, majorJerichoPlus_, majorJericho2c_ } };
   std::vector<FeatureId> optional;
   for( auto const & [ feature, dynamic ] : CrpsCounters::crpsAllocationInfoFactory()->isDynamicCrpsFeature() )
      optional.push_back( feature );
   // The seed is fixed and the standard defines this generator's sequence, so a step that fails
   // will fail again in the next run.
   std::mt19937 random( 7 );
   start( systems[ 0 ] );
   U32 refused = 0;
   for( U32 step = 0; step < 10000; ++step ) {
      SCOPED_TRACE( step );
      FeatureId const feature = optional[ random() % optional.size() ];
      // About one step in a hundred restarts, perhaps on other chips. Of the rest a third removes
      // a feature and two thirds enable one, which keeps the engines scarce. Enabling a feature
      // again with the other group size changes an allocation that may already be published.
      if( random() % 100 == 0 )
         start( systems[ random() % systems.size() ] );
      else if( random() % 3 == 0 )
         features->featureEnabledDel( feature );
      else
         features->featureEnabledIs( feature,
            { .groupSize = 1 + U32( random() % 2 ),
               .pbrShareable = U8( feature == PbrIngress_ && random() % 2 ),
               .tapAggShareable = U8( feature == TapAggIngress_ && random() % 2 ) } );
      check();
      // A failed assertion leaves check() but not this loop, which would go on and bury the first
      // failure under later ones.
      if( HasFatalFailure() )
         return;
      refused += config->disabledFeatures() != 0;
   }
   // Makes sure that the run has often been short of engines or in conflict, as the rules for
   // refusals would hardly be tried otherwise.
   EXPECT_GT( refused, 1000 );
}

} // namespace KoraCounters
