/*
 * Checks when CrpsStatusAggregationSm publishes a new allocation of counter engines: only after
 * the chips it waits for report just the versions that the configuration asks for. The fixture
 * plays both neighbours of the machine: ask() and drop() change the configuration and raise its
 * version, apply() writes a chip's report, and version() lets the simulation run and returns the
 * published version. The tests then vary which chips are waited for, such as those that are
 * absent, out of reach or programmed by others.
 */
#include "crps/CrpsStatusAggregationSm.h"

#include "flexcounters/FlexCounters.h"
#include "sim/Switch.h"
#include "vek/Env.h"

#include <gtest/gtest.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

constexpr SourceAndFapType vlans{ { Counters::ingressFlex_, 8 }, fapTypeJericho2_ };
constexpr SourceAndFapType queues{ { Counters::ingressVoq_, 1 }, fapTypeJericho2_ };
constexpr SourceAndFapType olderVlans{ { Counters::ingressFlex_, 2 }, fapTypeJericho_ };

struct Aggregation : testing::Test {
   Aggregation() {
      sw.card( 3, Sim::Jericho2B0, 2 );
      ask( vlans, VlanIngress_ );
   }

   // The toggle outlives a test, and one test turns it off.
   ~Aggregation() override { toggleIs( "KoraCountersProgramSmJericho", true ); }

   void start() {
      // The new machine is made before the assignment releases the old one. A test that wants the
      // old one gone first sets sm to null before.
      sm = Vek::make<CrpsStatusAggregationSm>( featureStatus, sw.status(), config, koraCounters, koraFap, published,
         CrpsCounters::crpsAllocationInfoFactory() );
      sw.run( 0 );
   }

   void ask( SourceAndFapType const & source, FeatureId feature ) {
      auto const allocation = Vek::make<CrpsSourceAllocationInfo>( source );
      allocation->featureIdIs( feature );
      config->sourceAllocationInfoPtrIs( allocation );
      config->versionInc( source, 1 );
   }

   void drop( SourceAndFapType const & source ) {
      config->sourceAllocationInfoPtrDel( source );
      config->versionInc( source, 1 );
   }

   // A chip reports all that it is asked for, or that many versions more.
   void apply( U32 slot, U32 chip, int ahead = 0, Vek::Ptr<Vek::Dir> dir = nullptr ) {
      Sim::Card const & card = sw.card( slot );
      dir = dir ? dir : koraCounters;
      auto const slice = dir->createEntity( card.slotName(), Vek::type<CounterEngineStatusDir>() );
      auto const status = slice.cast<CounterEngineStatusDir>()->counterEngineStatusIs( card.fapName( chip ) );
      // The versions also hold dropped sources, so a chip confirms removals too. Sources for
      // another chip type are left out.
      for( auto const & [ source, version ] : config->version() )
         if( source.fapType == sw.status()->fapType( card.fap( chip ) ) )
            status->versionIs( source, version + ahead );
   }

   U32 version( Vek::Seconds after = 0 ) { // of what is published
      sw.run( after );
      return published->version();
   }

   bool state( FeatureId feature ) const {
      return featureStatus->entity<FeatureStatus>( stringValue( feature ) )->state();
   }

   Sim::Switch sw;
   Vek::Ptr<CounterHwConfig> const config = Vek::make<CounterHwConfig>();
   Vek::Ptr<Vek::Dir> const koraCounters = Vek::make<Vek::Dir>();
   Vek::Ptr<Vek::Dir> const koraFap = Vek::make<Vek::Dir>();
   Vek::Ptr<Vek::Dir> const featureStatus = Vek::make<Vek::Dir>();
   Vek::Ptr<CounterEngineStatus> const published = Vek::make<CounterEngineStatus>();
   Vek::Ptr<CrpsStatusAggregationSm> sm;
};

TEST_F( Aggregation, publishesWhenTheLastChipHasAppliedEverything ) {
   start();
   // One version behind on purpose. A chip that has reported at all is waited for.
   apply( 3, 1, -1 );
   apply( 3, 0 );
   EXPECT_EQ( version( 5 ), 0 );
   apply( 3, 1, 1 );
   EXPECT_EQ( version( 5 ), 0 ) << "it is ahead";
   EXPECT_FALSE( state( VlanIngress_ ) );
   apply( 3, 1 );
   // Read directly, since version() would let the simulation run: the machine acts later, not
   // inside the call that writes the report.
   EXPECT_EQ( published->version(), 0 ) << "not within the report";
   EXPECT_EQ( version(), 1 );
   EXPECT_EQ( published->sourceAllocationInfo( vlans ), config->sourceAllocationInfoPtr( vlans ) );
   EXPECT_TRUE( published->featuresValid() );
   EXPECT_TRUE( state( VlanIngress_ ) );
   EXPECT_EQ( version( 60 ), 1 );

   ask( queues, IngressVoq_ );
   drop( vlans );
   apply( 3, 0 );
   EXPECT_EQ( version( 5 ), 1 );
   EXPECT_TRUE( published->sourceAllocationInfoHas( vlans ) ) << "one chip may still send its records";
   apply( 3, 1 );
   EXPECT_EQ( version(), 2 );
   EXPECT_FALSE( published->sourceAllocationInfoHas( vlans ) );
   EXPECT_TRUE( published->sourceAllocationInfoHas( queues ) );
   EXPECT_FALSE( state( VlanIngress_ ) );
}

// Engines move from one source to another: the old one goes first, and nobody takes the gap for the result.
TEST_F( Aggregation, removesBeforeItAdds ) {
   start();
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );

   // Notes each change of a published source and whether the source is there at that moment. While
   // sources change, featuresValid() must be false, so that no reader takes a half-done state for
   // the result.
   struct Reader : Vek::Entity {
      explicit Reader( Vek::Ptr<CounterEngineStatus> const & status )
         : status_( status, this, { { CounterEngineStatus::sourceAllocationInfoAttr, &Reader::handleSource } } ) {}

      void handleSource( SourceAndFapType const & source ) {
         EXPECT_FALSE( status_->featuresValid() );
         seen.emplace_back( source, status_->sourceAllocationInfoHas( source ) );
      }

      std::vector<std::pair<SourceAndFapType, bool>> seen;
      Vek::Watch<CounterEngineStatus> const status_;
   };
   auto const reader = Vek::make<Reader>( published );
   ask( queues, IngressVoq_ ); // sorts before the other
   ask( vlans, VlanTcIngress_ );
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 2 );
   // The vlans source changes its feature, so it is removed and added again; the removal comes
   // before any addition, though queues sorts first.
   EXPECT_EQ( reader->seen, ( decltype( reader->seen ){ { vlans, false }, { queues, true }, { vlans, true } } ) );
}

TEST_F( Aggregation, cardsThatNobodyProgramsYetHoldBackNothing ) {
   sw.card( 4, Sim::Jericho2B0 );
   start();
   EXPECT_EQ( version( 5 ), 0 ) << "no card is complete";
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );
   ask( queues, IngressVoq_ );
   apply( 3, 0 );
   apply( 3, 1 );
   // With this report, one version behind, card 4 joins those that are waited for.
   apply( 4, 0, -1 );
   EXPECT_EQ( version( 5 ), 1 );
   sw.pull( 4 );
   EXPECT_EQ( version( 1 ), 2 ) << "looked at again without any report";
}

TEST_F( Aggregation, aChipThatNeverComesUpHoldsBackNothing ) {
   start();
   // Chip 0 has no report at all, which differs from a report of an older version: nobody waits
   // for it.
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );
}

TEST_F( Aggregation, aChipOutOfReachHoldsBackNothing ) {
   auto const outOfReachIs = [ this ]( U32 chip, bool outOfReach ) {
      koraCounters->entity<CounterEngineStatusDir>( sw.card( 3 ).slotName() )
         ->counterEngineStatus( sw.card( 3 ).fapName( chip ) )
         ->outOfReachIs( outOfReach );
   };
   start();
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );
   ask( queues, IngressVoq_ );
   apply( 3, 0 );
   EXPECT_EQ( version( 5 ), 1 );
   outOfReachIs( 1, true );
   EXPECT_EQ( version( 1 ), 2 );
   ask( vlans, VlanTcIngress_ );
   // Chip 0 has the previous version and is now ignored, but chip 1 is still out of reach, so
   // nobody would confirm the new request.
   outOfReachIs( 0, true );
   EXPECT_EQ( version( 5 ), 2 ) << "no chip has it";
   outOfReachIs( 1, false );
   EXPECT_EQ( version( 5 ), 2 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 3 );
}

TEST_F( Aggregation, chipsOfASlotThatNobodyTellsOfAreWaitedFor ) {
   sw.card( 4, Sim::Jericho2B0 );
   start();
   apply( 3, 0 );
   apply( 4, 0 );
   EXPECT_EQ( version(), 1 );
   // The report of Fap4/0 stays in place when its slot is forgotten, so the machine goes on
   // waiting for it until it is out of reach.
   sw.status()->slotInfoDel( "Linecard4" );
   ask( queues, IngressVoq_ );
   apply( 3, 0 );
   EXPECT_EQ( version( 5 ), 1 );
   koraCounters->entity<CounterEngineStatusDir>( "Linecard4" )->counterEngineStatus( "Fap4/0" )->outOfReachIs( true );
   EXPECT_EQ( version( 1 ), 2 );
}

TEST_F( Aggregation, whatAChipWithoutANameStillCountsIsWaitedFor ) {
   start();
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );
   // Only the name goes; the chip's report of the old version is still there and holds back the
   // removal.
   sw.status()->fapNameDel( sw.card( 3 ).fap( 1 ) );
   drop( vlans );
   apply( 3, 0 );
   EXPECT_EQ( version( 5 ), 1 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 2 );
}

TEST_F( Aggregation, theOnlySlotMayBeToldOfLate ) {
   SlotInfo const slot = sw.status()->slotInfo( "Linecard3" );
   sw.status()->slotInfoDelAll();
   start();
   apply( 3, 0 );
   apply( 3, 1 );
   sw.run( 5 );
   // No report follows, so the machine must look again when the slot appears.
   sw.status()->slotInfoIs( "Linecard3", slot );
   EXPECT_EQ( version( 1 ), 1 );
}

TEST_F( Aggregation, waitsForThePortMap ) {
   apply( 3, 0 );
   apply( 3, 1 );
   sw.status()->portMapValidIs( false );
   start();
   EXPECT_EQ( version( 5 ), 0 );
   sw.status()->portMapValidIs( true );
   EXPECT_EQ( version( 1 ), 1 );
}

TEST_F( Aggregation, olderChipsMayBeProgrammedByOthers ) {
   sw.card( 5, Sim::JerichoB0 );
   ask( olderVlans, VlanIngress_ );
   apply( 3, 0 );
   apply( 3, 1 );
   for( bool const byUs : { true, false } ) {
      toggleIs( "KoraCountersProgramSmJericho", byUs );
      start();
      U32 const before = version();
      // The feature alternates between the passes, so each one asks for a real change.
      ask( olderVlans, byUs ? VlanTcIngress_ : VlanIngress_ );
      // The right version in the directory that doesn't count, then in the other one a version too
      // high: neither may lead to a publication.
      apply( 5, 0, 0, byUs ? koraFap : koraCounters );
      apply( 5, 0, 1, byUs ? koraCounters : koraFap );
      EXPECT_EQ( version( 5 ), before ) << "the others' reports don't count";
      apply( 5, 0, 0, byUs ? koraCounters : koraFap );
      EXPECT_EQ( version(), before + 1 );
   }
}

TEST_F( Aggregation, featuresKeepTheirStateOverARestart ) {
   start();
   apply( 3, 0 );
   apply( 3, 1 );
   EXPECT_EQ( version(), 1 );
   sm = nullptr;
   // While no machine runs, a chip falls back by one version. The new machine must keep the
   // published state and not switch the feature off while it waits.
   apply( 3, 1, -1 );
   start();
   EXPECT_TRUE( state( VlanIngress_ ) );
   EXPECT_EQ( version( 5 ), 1 );
   auto const status = featureStatus->entity<FeatureStatus>( stringValue( VlanIngress_ ) );
   EXPECT_EQ( status->featureId(), VlanIngress_ );
   EXPECT_EQ(
      status->defaultState(), CrpsCounters::crpsAllocationInfoFactory()->isDefaultCrpsFeature( VlanIngress_ ) );
}

} // namespace
} // namespace KoraCounters
