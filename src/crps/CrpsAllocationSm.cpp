/*
 * Turns changes of the configured features into changes of the published engine allocation, with
 * one CrpsAllocator for a chip family. A change goes through handleFeatureStates, which keeps
 * steps from nesting, to doHandleFeature, which compares what is wanted with what is published and
 * allocates or deallocates. The allocators first work out a virtual allocation and publish it on a
 * second call, so a failure on one family can still stop the others. Publishing reports whether
 * engines were released; pendingFeatureHandlingRequested_ carries that back to
 * handleFeatureStates, which then goes through the features again.
 */
#include "crps/CrpsAllocationSm.h"

#include "kora/CounterEngineUtils.h"
#include "vek/Env.h"
#include "vek/Trace.h"

#include <set>

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapType;
using Hardware::Kora::Counters::CounterEngineUtils;

namespace {

Vek::Trace trace( "CrpsAllocationSm" );

Vek::LogHandle const DATAPLANE_COUNTER_RESOURCE_FULL( "DATAPLANE_COUNTER_RESOURCE_FULL", Vek::logWarning,
   "Hardware resources are insufficient to enable counters for feature %s on switch chip type %s",
   "The switch is unable to program the named counter feature due to insufficient hardware resources on the named "
   "switch chip type.",
   "Use counter feature command (no hardware counter feature FEATURE) to disable some features", 0.0, 1.0, 0 );

Vek::LogHandle const DATAPLANE_COUNTER_RESOURCE_CONFLICT( "DATAPLANE_COUNTER_RESOURCE_CONFLICT", Vek::logWarning,
   "Counter resource conflict between features %s and %s",
   "The named counter features are mutually exclusive. Only one of them can be enabled.",
   "Use counter feature command to enable only one of the features", 0.0, 1.0, 0 );

} // namespace

CrpsAllocationSm::CrpsAllocationSm( Vek::Ptr<FeatureConfigDir const> const & features,
   Vek::Ptr<Hardware::Kora::Status const> const & status, Vek::Ptr<Hardware::Kora::CounterHwConfig> const & config )
   : koraStatus_( status ),
     counterEngineHwConfig_( config ),
     koraCounterFeatureInfo_( Hardware::Kora::koraCounterFeatureInfoFactory() ),
     featureConfigDir_(
        features, this, { { FeatureConfigDir::featureEnabledAttr, &CrpsAllocationSm::handleFeatureState } } ) {
   // The work starts in the body, when the watch, the last member, exists: handling features reads
   // the configuration through it.
   handleInitialized();
}

// The order matters: an allocator adopts what an earlier run published for its family when it is
// made, so all of them must exist before leftovers of other families are withdrawn and before
// features are compared with what is allocated.
void CrpsAllocationSm::handleInitialized() {
   VEK_TRACE( trace, 0, "CrpsAllocationSm::handleInitialized" );
   for( auto const & [ major, fapType ] : koraStatus_->supportedFapRevMajor() )
      if( !allocators_.contains( fapType ) ) { // majors of a family share one allocation
         VEK_TRACE( trace, 0, "Supporting fapType: ", fapType, " (using ", major, ")" );
         allocators_.try_emplace( fapType,
            Vek::make<SmAllocationInfo>( fapType, CrpsCounters::crpsCountersFactory( major ) ),
            counterEngineHwConfig_ );
      }
   for( auto const & [ key, allocation ] : counterEngineHwConfig_->sourceAllocationInfoPtr() )
      if( !allocators_.contains( key.fapType ) ) // the last card of that family has left for good
         CrpsAllocator::withdraw( *counterEngineHwConfig_, key );

   handleFeatureStates( featuresByPriority() );
   for( auto const & [ feature, isStatic ] : CrpsCounters::crpsAllocationInfoFactory()->isStaticCrpsFeature() )
      VEK_ASSERT( CounterEngineUtils::isFeatureAllocated( counterEngineHwConfig_, feature ),
         "Failed to allocate always-on counter feature ", feature );
}

void CrpsAllocationSm::handleFeatureState( FeatureId feature ) { handleFeatureStates( { feature } ); }

// Whoever watches the allocation may change the features while it is being published. Such changes wait until the
// step is complete.
void CrpsAllocationSm::handleFeatureStates( std::vector<FeatureId> const & features ) {
   VEK_TRACE( trace, 9, "HandlePendingHelper::handleInitialized" );
   // A nested call can drop its list, because the repeat takes all features from
   // featuresByPriority, including ones that have just left the configuration but still hold
   // engines.
   if( handling_ ) {
      pendingFeatureHandlingRequested_ = true;
      return;
   }
   // The assignment yields handling_ itself, so flag refers to the member and the destructor
   // clears it on every way out, the early return below included.
   struct Handling {
      bool & flag;

      ~Handling() { flag = false; }
   } const handling{ handling_ = true };

   VEK_TRACE( trace, 6, "HandlePendingHelper::handleInitialized" );

   for( FeatureId const feature : features )
      doHandleFeature( feature );
   VEK_TRACE( trace, 6, "HandlePendingHelper::doCleanup" );
   // Two repeats run at most. On the early return the flag stays set, so the next call, whatever
   // its features, goes into this loop again.
   for( U32 retries = 0; pendingFeatureHandlingRequested_; ++retries ) {
      if( retries == 2 ) { // two features may be driving each other out; the next change goes on from here
         VEK_TRACE( trace, 1, "HandlePendingHelper::doCleanup reached maximum retries for handlePendingFeatures" );
         VEK_ASSERT( !inSimulation(), "too many pendingFeatureHandlingRequested retries" );
         return;
      }
      // Cleared before the round, so that engines released during it ask for another one.
      pendingFeatureHandlingRequested_ = false;
      for( FeatureId const feature : featuresByPriority() )
         doHandleFeature( feature );
   }
}

// Collects features from what is allocated, disabled and configured: one that has left the
// configuration is found through its engines or its disabled entry, and so gets cleaned up. The
// set removes duplicates and orders by id, and the stable sort keeps that order among equal
// priorities.
std::vector<CrpsAllocationSm::FeatureId> CrpsAllocationSm::featuresByPriority() const {
   VEK_TRACE( trace, 0, "CrpsAllocationSm::handleFeatureState" );
   std::set<FeatureId> known;
   for( auto const & [ key, allocation ] : counterEngineHwConfig_->sourceAllocationInfoPtr() )
      for( FeatureId const feature : allocation->featureId() )
         known.insert( feature );
   for( FeatureId const feature : counterEngineHwConfig_->disabledFeature() )
      known.insert( feature );
   for( auto const & [ feature, attributes ] : featureConfigDir_->featureEnabled() )
      known.insert( feature );

   std::vector<FeatureId> features( known.begin(), known.end() );
   auto const priority = [ this ]( FeatureId feature ) {
      return CrpsCounters::crpsAllocationInfoFactory()->startupPriority(
         feature, featureConfigDir_->featureEnabledHas( feature ) );
   };
   std::stable_sort(
      features.begin(), features.end(), [ & ]( FeatureId a, FeatureId b ) { return priority( a ) > priority( b ); } );
   return features;
}

// Brings one feature from what is published to what is wanted. Unsupported counts as not wanted,
// so such a feature loses its engines and isn't listed as disabled.
void CrpsAllocationSm::doHandleFeature( FeatureId feature ) {
   VEK_TRACE( trace, 5, "CrpsAllocationSm::handleFeatureState featureId: ", feature );
   FeatureAttributes const attributes = featureConfigDir_->featureEnabled( feature );
   bool const configured = featureConfigDir_->featureEnabledHas( feature );
   bool const requested = configured
      && CounterEngineUtils::isFeatureSupported( feature, attributes, koraCounterFeatureInfo_, koraStatus_ );
   if( configured && !requested )
      VEK_TRACE( trace, 1, feature, " is not supported" );
   bool const reallocate = requested
      && std::any_of( allocators_.begin(), allocators_.end(),
         [ & ]( auto const & its ) { return its.second.shouldReallocateFeature( feature, attributes ); } );
   bool const allocated = CounterEngineUtils::isFeatureAllocated( counterEngineHwConfig_, feature );
   VEK_TRACE( trace, 5, "CrpsAllocationSm::handleFeatureState feature ", feature, ", attributes: ", attributes,
      ", isFeatureRequested: ", requested, ", wasFeatureEnabled: ", allocated, ", shouldReallocate: ", reallocate );
   if( requested && reallocate ) {
      VEK_TRACE( trace, 5, "handleFeatureState allocating ", feature );
      doAllocateFeature( feature, attributes );
   } else if( !requested && allocated ) {
      VEK_TRACE( trace, 5, "handleFeatureState deallocating ", feature );
      doDeallocateFeature( feature );
   } else
      VEK_TRACE( trace, 9,
         requested ? "handleFeatureState feature is already allocated and doesn't need reallocation"
                   : "handleFeatureState feature is already not allocated" );

   // Asked again instead of using allocated, as the step above may have failed or taken the
   // engines away.
   if( requested && !CounterEngineUtils::isFeatureAllocated( counterEngineHwConfig_, feature ) )
      counterEngineHwConfig_->disabledFeatureIs( feature );
   else
      counterEngineHwConfig_->disabledFeatureDel( feature );
}

// Works out all families before publishing any. At least one allocator must need the feature,
// which doHandleFeature has checked, or containers would be empty and there would be no maximum to
// take.
void CrpsAllocationSm::doAllocateFeature( FeatureId feature, FeatureAttributes const & attributes ) {
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doAllocateFeature featureId: ", feature, ", featureAttr: ", attributes );
   std::map<FapType, VirtualAllocContainer> containers;
   for( auto const & [ fapType, allocator ] : allocators_ )
      if( allocator.shouldReallocateFeature( feature, attributes ) ) {
         VEK_TRACE( trace, 7, "Need to reallocate for fapType: ", fapType );
         VEK_TRACE( trace, 6, "Creating virtual allocation for fapType: ", fapType );
         auto const & container = containers[ fapType ] = allocator.doAllocateFeature( feature, attributes );
         VEK_TRACE( trace, 2, "Virtual allocation outcome for ", fapType, ": ", container.outcome );
      }
   // Relies on success_ being the smallest outcome: the maximum is then a success only if every
   // family in the list succeeded. Among equal failures the first family in the map is the one
   // logged.
   auto const & [ fapType, worst ] = *std::max_element( containers.begin(), containers.end(),
      []( auto const & a, auto const & b ) { return a.second.outcome < b.second.outcome; } );

   switch( worst.outcome ) {
   case success_:
      for( auto const & [ type, container ] : containers ) {
         VEK_TRACE( trace, 5, "CrpsAllocationSm::updateHwConfigAllocation enable: ", true,
            ", changedFeatureId: ", feature, ", changedFeatureAttr: ", attributes, ", fapType: ", type );
         // With |= the update runs for every family in the list; a short-circuiting || would skip
         // the rest once one had released engines.
         pendingFeatureHandlingRequested_ |= allocators_.at( type ).updateHwConfigAllocation( container.result );
      }
      return;
   case exhausted_:
      Vek::log( DATAPLANE_COUNTER_RESOURCE_FULL, feature, fapTypeSuffix( fapType ) );
      break;
   case conflict_:
      Vek::log( DATAPLANE_COUNTER_RESOURCE_CONFLICT, feature, worst.conflictingFeature );
      break;
   }
   // The feature may still be counted with its former attributes. Example: new attributes fit on
   // one family and not on another; the fitting result is discarded and the former allocation goes
   // from both.
   if( CounterEngineUtils::isFeatureAllocated( counterEngineHwConfig_, feature ) ) {
      VEK_TRACE( trace, 5, "CrpsAllocationSm::doAllocateFeature featureId: ", feature,
         " - forcing full deallocation upon allocation failure" );
      doDeallocateFeature( feature );
   }
}

// Families without the feature return an empty result, for which the update publishes nothing and
// reports no release.
void CrpsAllocationSm::doDeallocateFeature( FeatureId feature ) {
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doDeallocateFeature feature ", feature );
   for( auto & [ fapType, allocator ] : allocators_ ) {
      VEK_TRACE( trace, 6, "Creating virtual allocation for fapType: ", fapType );
      VirtualAllocResult const changed = allocator.doDeallocateFeature( feature );
      VEK_TRACE( trace, 5, "CrpsAllocationSm::updateHwConfigAllocation enable: ", false,
         ", changedFeatureId: ", feature, ", changedFeatureAttr: ", FeatureAttributes(), ", fapType: ", fapType );
      pendingFeatureHandlingRequested_ |= allocator.updateHwConfigAllocation( changed );
   }
}

} // namespace KoraCounters
