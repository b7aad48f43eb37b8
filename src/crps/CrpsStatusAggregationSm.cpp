/*
 * Publishes the configured source allocations once the reachable chips have caught up with their
 * versions, and tells for the dynamic features whether they are allocated. Events don't publish by
 * themselves: they set crpsStatusClock_, whose kickReview() looks at all slots and then publishes,
 * tries again later or lets it rest. Throughout a publication featuresValid is false, and
 * complete() raises it and the version at the end, so a reader can tell a finished set of
 * allocations from one in the making.
 */
#include "crps/CrpsStatusAggregationSm.h"

#include "crps/ProgrammedChips.h"
#include "vek/Trace.h"

#include <set>

namespace KoraCounters {

using FlexCounters::FeatureId;
using FlexCounters::FeatureStatus;
using Hardware::Kora::CounterEngineStatus;
using Hardware::Kora::CounterEngineStatusDir;
using Hardware::Kora::CounterHwConfig;
using Hardware::Kora::FapType;

namespace {

Vek::Trace trace( "CounterEngineDynamicSm" );

// The slots and the port map are read from koraStatus_ without a handler for their changes, so a
// review that waits for them has to look again by itself.
constexpr Vek::Seconds retryPeriod = 1;

} // namespace

CrpsStatusAggregationSm::CrpsStatusAggregationSm( Vek::Ptr<Vek::Dir> const & fcFeatureStatusDir,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<CounterHwConfig const> const & counterEngineHwConfig,
   Vek::Ptr<Vek::Dir const> const & counterEngineStatusDirKoraCounters,
   Vek::Ptr<Vek::Dir const> const & counterEngineStatusDirKoraFap,
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const & counterEngineStatus,
   Vek::Ptr<Hardware::Kora::CrpsCounters::CrpsAllocationInfo const> const & crpsAllocationInfo )
   : fcFeatureStatusDir_( fcFeatureStatusDir ),
     koraStatus_( koraStatus ),
     counterEngineStatus_( counterEngineStatus ),
     crpsAllocationInfo_( crpsAllocationInfo ),
     crpsStatusClock_( Vek::activityManager().clock(), this, &CrpsStatusAggregationSm::kickReview ),
     counterEngineHwConfig_(
        counterEngineHwConfig, this, { { CounterHwConfig::versionAttr, &CrpsStatusAggregationSm::handleVersion } } ),
     counterEngineStatusDirKoraCounters_( counterEngineStatusDirKoraCounters, this,
        { { Vek::Dir::entityAttr, &CrpsStatusAggregationSm::handleKoraCountersSlice } } ),
     counterEngineStatusDirKoraFap_( counterEngineStatusDirKoraFap, this,
        { { Vek::Dir::entityAttr, &CrpsStatusAggregationSm::handleKoraFapSlice } } ) {
   VEK_TRACE( trace, 0, "CrpsStatusAggregationSm::handleInitialized" );
   initializeFeatureStatus();
   // Has to precede the slices below: a review that they ask for would be cancelled if the clock
   // were set to never afterwards.
   crpsStatusClock_.timeMinIs( Vek::never ); // until a chip has reported
   VEK_TRACE( trace, 0, "CrpsStatusAggregationSm handleCounterEngineStatusDir" );
   // Directories that exist already are taken up by hand, through the same handlers as later ones.
   for( auto const & [ slice, status ] : counterEngineStatusDirKoraCounters->entity() )
      handleKoraCountersSlice( slice );
   for( auto const & [ slice, status ] : counterEngineStatusDirKoraFap->entity() )
      handleKoraFapSlice( slice );
}

// What an earlier run has left stays until the first publication.
void CrpsStatusAggregationSm::initializeFeatureStatus() {
   for( auto const & [ feature, isDynamic ] : crpsAllocationInfo_->isDynamicCrpsFeature() ) {
      VEK_TRACE( trace, 0, "initializeFeatureStatus for dynamic feature ", feature );
      Vek::String const name = stringValue( feature );
      // A status that exists keeps its state, so a feature doesn't flicker when the agent
      // restarts.
      if( fcFeatureStatusDir_->entity<FeatureStatus>( name ) )
         continue;
      auto const status = Vek::make<FeatureStatus>( name );
      status->featureIdIs( feature );
      status->defaultStateIs( crpsAllocationInfo_->isDefaultCrpsFeature( feature ) );
      // Entered only when filled in, so whoever watches the directory sees no half-made status.
      // The name is the key by which publish() finds it again.
      fcFeatureStatusDir_->entityIs( name, status );
   }
}

// ---- What calls for a review ----

void CrpsStatusAggregationSm::handleKoraCountersSlice( Vek::String const & slice ) {
   // A notification brings only the name of the slice, so each directory has its own handler to
   // say which one it was.
   handleSlice( *counterEngineStatusDirKoraCounters_, slice );
}

void CrpsStatusAggregationSm::handleKoraFapSlice( Vek::String const & slice ) {
   handleSlice( *counterEngineStatusDirKoraFap_, slice );
}

void CrpsStatusAggregationSm::handleSlice( Vek::Dir const & dir, Vek::String const & slice ) {
   VEK_TRACE( trace, 0, "CrpsStatusAggregationSm handleCounterEngineStatusDir sliceName: ", slice );
   // The same slot name may occur in both directories, so the address of the directory is part of
   // the key.
   std::pair const key( &dir, slice );
   // The entity may have been replaced under its name, and the old watcher would stay with the
   // former one. If the slice is gone, none is made again.
   inputCounterStatusDirSm_.erase( key );
   if( auto const sliceDir = dir.entity<CounterEngineStatusDir const>( slice ) ) {
      VEK_TRACE( trace, 1, "Create inputCounterStatusDirDm for slice ", slice );
      inputCounterStatusDirSm_.emplace( key, Vek::make<InputCounterStatusDirSm>( sliceDir, this ) );
   }
}

void CrpsStatusAggregationSm::handleVersion() {
   VEK_TRACE( trace, 0, "CrpsStatusAggregationSm handleVersion" );
   // Moves the clock and leaves the review to it, so several changes in a row can be met by one
   // review.
   crpsStatusClock_.timeMinIs( Vek::System::currentTime() );
}

// ---- Review ----

void CrpsStatusAggregationSm::kickReview() {
   VEK_TRACE( trace, 9, "CrpsStatusAggregationSm::kickReview" );
   // Version 0 means that nothing has been published yet. Features that are always on don't wait
   // for linecards, so they go out before any check of the slots.
   if( !counterEngineStatus_->version() )
      publishAlwaysOn();
   if( !koraStatus_->portMapValid() ) {
      VEK_TRACE( trace, 1, "Port map invalid" );
      kickReviewAgain();
      return;
   }

   // Takes three findings from the slots: whether there is a card, whether one has chips that are
   // programmed, and whether all of those have caught up. If one slot is ready, one isn't
   // initialized and one lags behind, the review is repeated; once the third has caught up it
   // publishes, without waiting for the second.
   bool anyLinecard = false;
   bool anyReady = false;
   bool allReady = true;
   for( auto const & [ slotName, slot ] : koraStatus_->slotInfo() ) {
      anyLinecard = true;
      if( slot.slotState != Hardware::Kora::slotStateInitialized_ )
         continue;
      auto const sliceDir =
         counterEngineStatusDirAgent( slot.fapType ).entity<CounterEngineStatusDir const>( slotName );
      // A slot without reachable chips neither holds the publication back nor allows it.
      if( !sliceDir || !isProgrammed( *sliceDir ) )
         continue;
      VEK_ASSERT( slot.numChips >= 1 );
      // The &= calls isReady() even after a slot has failed, so the mismatches of all slots are
      // traced.
      allReady &= isReady( *sliceDir );
      // Says only that a programmed slot was seen. Whether it is ready is in allReady, which is
      // tested first.
      anyReady = true;
   }
   // Such a slice can hold the publication back but doesn't set anyReady, so on its own it leads
   // to another look and not to publishing.
   for( auto const & [ slotName, entity ] : counterEngineStatusDirKoraCounters_->entity() )
      if( !koraStatus_->slotInfoHas( slotName ) ) // nobody has told of it yet
         if( auto const sliceDir = entity.cast<CounterEngineStatusDir const>() ) {
            anyLinecard = true;
            allReady &= isReady( *sliceDir );
         }

   if( !allReady ) {
      VEK_TRACE( trace, 1, "Found at least one source for which all FAPs aren't ready. Kick review again" );
      kickReviewAgain();
      return;
   }
   if( anyReady ) {
      publish();
      return;
   }
   VEK_TRACE( trace, 1, "No initialized linecards found" );
   // Without any card no retry is set, and the clock waits for the next event.
   if( anyLinecard ) {
      VEK_TRACE( trace, 1, "Linecards present but not initialized. Kick review again" );
      kickReviewAgain();
   }
}

void CrpsStatusAggregationSm::kickReviewAgain() {
   crpsStatusClock_.timeMinIs( Vek::System::currentTime() + retryPeriod );
}

// Where those who program the chips of that family report.
Vek::Dir const & CrpsStatusAggregationSm::counterEngineStatusDirAgent( FapType fapType ) const {
   // An initialized slot must have a known family, or the choice of directory below would be
   // arbitrary.
   VEK_ASSERT( fapType != FapType::fapTypeUnknown_ );
   return *( programsChipsOf( fapType ) ? counterEngineStatusDirKoraCounters_ : counterEngineStatusDirKoraFap_ )
              .get();
}

bool CrpsStatusAggregationSm::isProgrammed( CounterEngineStatusDir const & sliceDir ) {
   // One reachable chip is enough. An empty directory gives false here, whereas isReady() would
   // give true for it.
   for( auto const & [ fapName, status ] : sliceDir.counterEngineStatus() )
      if( !status->outOfReach() )
         return true;
   return false;
}

bool CrpsStatusAggregationSm::isReady( CounterEngineStatusDir const & sliceDir ) const {
   bool ready = true;
   for( auto const & [ fapName, status ] : sliceDir.counterEngineStatus() ) {
      if( status->outOfReach() )
         continue; // it goes on as it is for who knows how long
      FapType const fapType = koraStatus_->fapType( koraStatus_->fapIdForFapName( fapName ) );
      for( auto const & [ source, version ] : counterEngineHwConfig_->version() )
         if( ( fapType ? source.fapType == fapType : status->versionHas( source ) ) // what it is may be told late
            && version != status->version( source ) ) {
            VEK_TRACE( trace, 9, "Version mismatch on ", fapName, " for source ", source, " HwConfig version is ",
               version, " FAP version is ", status->version( source ) );
            ready = false;
         }
   }
   return ready;
}

// First all that goes, then all that comes: an engine may move from one source to another.
void CrpsStatusAggregationSm::copyAllocations( CounterHwConfig const & config, CounterEngineStatus & status ) {
   // If an engine moves from source A to B, the old allocation of A goes in this loop and the new
   // one of B comes in the next, so the engine is never published for both.
   for( auto const & [ source, published ] : status.sourceAllocationInfo() )
      if( !published->isEqual( config.sourceAllocationInfoPtr( source ) ) ) {
         VEK_TRACE( trace, 1, "Deleting Allocation Info ", source );
         status.featuresValidIs( false );
         status.sourceAllocationInfoDel( source );
      }
   for( auto const & [ source, allocation ] : config.sourceAllocationInfoPtr() ) {
      VEK_TRACE( trace, 1, "Adding Allocation Info ", source );
      // Set for unchanged allocations too, so a publication with at least one allocation gets a
      // new version.
      status.featuresValidIs( false );
      status.sourceAllocationInfoIs( allocation );
   }
}

void CrpsStatusAggregationSm::complete( CounterEngineStatus & status ) {
   if( !status.featuresValid() ) {
      // Raised before the version, so whoever waits for a new version finds the features valid.
      status.featuresValidIs( true );
      status.versionInc( 1 );
   }
}

void CrpsStatusAggregationSm::finishPublication( CounterHwConfig const & config, CounterEngineStatus & status ) {
   // Allocations or a version without valid features mean that a publication was broken off, and
   // it is carried through here. A status with neither is fresh and left as it is: a version now
   // would keep kickReview() from calling publishAlwaysOn().
   if( status.featuresValid() || !( status.version() || status.sourceAllocationInfos() ) )
      return;
   copyAllocations( config, status );
   complete( status );
}

void CrpsStatusAggregationSm::publishAlwaysOn() {
   auto const isAlwaysOn = [ this ](
                              FeatureId feature ) { return crpsAllocationInfo_->isStaticCrpsFeatureHas( feature ); };
   for( auto const & [ source, allocation ] : counterEngineHwConfig_->sourceAllocationInfoPtr() )
      if( std::ranges::any_of( allocation->featureId(), isAlwaysOn ) ) {
         counterEngineStatus_->featuresValidIs( false );
         counterEngineStatus_->sourceAllocationInfoIs( allocation );
      }
   // Gives the status its first version even if no allocation qualified, so kickReview() doesn't
   // come here again.
   complete( *counterEngineStatus_ );
}

void CrpsStatusAggregationSm::publish() {
   copyAllocations( *counterEngineHwConfig_, *counterEngineStatus_ );
   std::set<FeatureId> allocated;
   for( auto const & [ source, allocation ] : counterEngineHwConfig_->sourceAllocationInfoPtr() )
      for( FeatureId const feature : allocation->featureId() )
         allocated.insert( feature );

   for( auto const & [ feature, isDynamic ] : crpsAllocationInfo_->isDynamicCrpsFeature() ) {
      auto const status = fcFeatureStatusDir_->entity<FeatureStatus>( stringValue( feature ) );
      VEK_ASSERT( status );
      // With two dynamic features of which only one is in an allocation, that one gets true and
      // the other false.
      bool const state = isDynamic && allocated.contains( feature );
      VEK_TRACE( trace, 0, "setFeatureStatus for dynamic feature ", feature, ", state ", state );
      status->stateIs( state );
   }
   // Comes after the feature states, so a reader of the new version finds them in line with the
   // allocations.
   complete( *counterEngineStatus_ );
}

} // namespace KoraCounters
