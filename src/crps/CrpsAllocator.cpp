/*
 * Decides for one chip family which counter source a feature is counted on and which engines that
 * source gets, then publishes the result. Allocation and deallocation are const: they build a list
 * of changed sources from published_, and updateHwConfigAllocation later turns that list into
 * records, so the caller can drop it after a failure. The two calls must see the same published_,
 * since publishing looks for engines that match the virtual ones. Free engines aren't stored; they
 * are what published_ leaves of crpss_, whose order decides which of several equal engines is
 * taken first.
 */
#include "crps/CrpsAllocator.h"

#include "flexcounters/FlexCounters.h"
#include "vek/Trace.h"

#include <limits>

namespace KoraCounters {

using Hardware::Kora::CrpsChunkInfo;
using Hardware::Kora::SourceAndFapType;

namespace {

Vek::Trace trace( "CrpsAllocationSm" );

// An engine goes by its id on core 0, which is also its index in chip_->blocks; the ids on the
// other cores follow from crpsOnCore.
U32 firstCrps( CrpsChunkInfo const & chunk ) { return chunk.coreCrpsInfo( 0 ).crpsId.value(); }

} // namespace

CrpsAllocator::CrpsAllocator(
   Vek::Ptr<SmAllocationInfo const> const & chip, Vek::Ptr<CounterHwConfig> const & config )
   : chip_( chip ),
     config_( config ) {
   for( U32 crps = 0; crps < chip_->blocks.size(); ++crps )
      if( chip_->blocks[ crps ].size )
         crpss_.push_back( crps );
   // Adopted entries go into published_ one by one, and isPossible compares with those already
   // there: of two that claim the same engine or feature, the first one met stays and the other is
   // withdrawn.
   for( auto const & [ key, allocation ] : config_->sourceAllocationInfoPtr() )
      if( key.fapType != chip_->fapType )
         continue;
      else if( isPossible( *allocation ) )
         published_[ key.crpsSource ] = allocation;
      else
         withdraw( *config_, key );
}

// The last run may have worked with other chips. It may also have died between two sources, when the first already
// had an engine or a feature that the second was about to lose.
bool CrpsAllocator::isPossible( CrpsSourceAllocationInfo const & allocation ) const {
   CrpsSet const used = usedCrpss();
   for( FeatureId const feature : allocation.featureId() )
      if( !chip_->isAllocatableFeature( feature ) ) {
         VEK_TRACE( trace, 0, "Found old allocation for feature ", feature, ", which is not allocatable on ",
            chip_->fapType );
         return false;
      } else if( sourceOf( feature ) != CrpsSource() ) {
         VEK_TRACE(
            trace, 0, "Found old allocation for feature ", feature, ", which has another one on ", chip_->fapType );
         return false;
      }
   // The range test must stay first, as both the size and the used bit are looked up by this id:
   // with 32 blocks, id 40 is turned down before either is indexed.
   for( auto const & [ index, chunk ] : allocation.chunkInfo() ) {
      U32 const crps = firstCrps( *chunk );
      if( crps >= chip_->blocks.size() || chip_->blocks[ crps ].size != chunk->size() || used[ crps ]
         || chunk->coreCrpsInfos() != chip_->crpsCounters->maxNumCores() ) {
         VEK_TRACE(
            trace, 0, "Found old allocation of crpsId ", crps, ", which is not possible on ", chip_->fapType );
         return false;
      }
   }
   return true;
}

// ---- What is published ----

CrpsAllocator::CrpsSource CrpsAllocator::sourceOf( FeatureId feature ) const {
   // The first match is enough because a feature has at most one source in a family: isPossible
   // refuses a second one, and moving a feature takes it off its old source.
   for( auto const & [ source, allocation ] : published_ )
      if( allocation->featureIdHas( feature ) )
         return source;
   return {};
}

CrpsAllocator::Features CrpsAllocator::publishedFeatures( CrpsSource const & source ) const {
   // These are the attributes as requested, not the common ones the source runs with. Starting
   // from the widened set would keep it wide after the feature that asked for it has gone.
   Features features;
   if( auto const its = published_.find( source ); its != published_.end() )
      for( auto const & [ feature, attributes ] : its->second->inputFeatureAttr() )
         features[ feature ] = attributes;
   return features;
}

CrpsAllocator::CrpsSet CrpsAllocator::crpssOf( CrpsSourceAllocationInfo const & allocation ) {
   CrpsSet crpss;
   for( auto const & [ index, chunk ] : allocation.chunkInfo() )
      crpss.set( firstCrps( *chunk ) );
   return crpss;
}

VirtualCrpsList CrpsAllocator::publishedCrpsList( CrpsSource const & source ) const {
   VirtualCrpsList blocks;
   if( auto const its = published_.find( source ); its != published_.end() )
      for( auto const & [ index, chunk ] : its->second->chunkInfo() )
         blocks.push_back( chip_->blocks[ firstCrps( *chunk ) ] );
   return blocks;
}

CrpsAllocator::CrpsSet CrpsAllocator::usedCrpss() const {
   CrpsSet used;
   for( auto const & [ source, allocation ] : published_ )
      used |= crpssOf( *allocation );
   return used;
}

VirtualCrpsList CrpsAllocator::freeVirtualCrpsList() const {
   VirtualCrpsList free;
   CrpsSet const used = usedCrpss();
   for( U32 const crps : crpss_ )
      if( !used[ crps ] )
         free.push_back( chip_->blocks[ crps ] );
   return free;
}

bool CrpsAllocator::shouldReallocateFeature( FeatureId feature, FeatureAttributes const & attributes ) const {
   if( !chip_->isAllocatableFeature( feature ) ) {
      VEK_TRACE( trace, 9, "Feature is not allocatable for this fapType" );
      return false;
   }
   VEK_TRACE( trace, 7, "shouldReallocateFeatureOnFapType featureId: ", feature,
      ", requestedFeatureAttr: ", attributes, ", fapType: ", chip_->fapType );
   CrpsSource const source = sourceOf( feature );
   if( source == CrpsSource() ) {
      VEK_TRACE( trace, 9, "shouldReallocateFeatureOnFapType Cannot find allocation for allocatable feature" );
      return true;
   }
   // The common attributes may be wider on account of other features, so comparing with them would
   // ask for a reallocation again and again.
   FeatureAttributes const & published = published_.at( source )->inputFeatureAttr( feature );
   if( published == attributes )
      return false;
   VEK_TRACE( trace, 9, "shouldReallocateFeatureOnFapType attributes don't match; requestedFeatureAttr: ", attributes,
      ", hwAllocInputFeatAttr: ", published );
   return true;
}

// ---- Where a feature goes ----

VirtualAllocContainer CrpsAllocator::doAllocateFeature(
   FeatureId feature, FeatureAttributes const & attributes ) const {
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doAllocateFeatureForFapType featureId: ", feature,
      ", featureAttr: ", attributes, ", fapType: ", chip_->fapType );
   if( FeatureId const other = globallyConflictingFeature( feature ) )
      return { conflict_, {}, other };
   Selection const selected = selectCounterSource( feature, attributes );
   if( selected.source == CrpsSource() )
      return { conflict_, {}, selected.conflictingFeature };

   // The old source has to come before the new one: doAllocateVirtualCrps adds the former engines
   // of a source when its turn comes, so what the feature leaves behind is in the pool when the
   // new source is served.
   VirtualAllocContainer container;
   if( selected.oldSource != CrpsSource() && selected.oldSource != selected.source )
      container.result.push_back( without( feature, selected.oldSource ) );
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doAllocateVirtualCrpsForFapType enable: ", true,
      ", changedFeatureId: ", feature, ", changedFeatureAttr: ", attributes, ", source: ", selected.source,
      ", fapType: ", chip_->fapType );
   Features features = publishedFeatures( selected.source );
   features[ feature ] = attributes;
   container.result.push_back( needsOf( selected.source, features ) );
   if( !doAllocateVirtualCrps( container.result ) )
      return { exhausted_, {} };
   return container;
}

VirtualAllocResult CrpsAllocator::doDeallocateFeature( FeatureId feature ) const {
   CrpsSource const source = sourceOf( feature );
   if( source == CrpsSource() )
      return {};
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doDeallocateFeatureForFapType featureId: ", feature,
      ", crpsSource: ", source, ", fapType: ", chip_->fapType );
   VirtualAllocResult changed{ without( feature, source ) };
   // The asserted call does the work: it chooses the engines for the features that stay, and the
   // source's own engines are offered to it again.
   VEK_ASSERT( doAllocateVirtualCrps( changed ), "Deallocation must always succeed" );
   return changed;
}

// When the last feature goes, the source stays in the result with no features, which publish takes
// as the order to withdraw it.
SrcVirtualAlloc CrpsAllocator::without( FeatureId feature, CrpsSource const & source ) const {
   VEK_TRACE( trace, 5, "CrpsAllocationSm::doAllocateVirtualCrpsForFapType enable: ", false,
      ", changedFeatureId: ", feature, ", changedFeatureAttr: ", FeatureAttributes(), ", source: ", source,
      ", fapType: ", chip_->fapType );
   Features features = publishedFeatures( source );
   features.erase( feature );
   return needsOf( source, features );
}

CrpsAllocator::FeatureId CrpsAllocator::globallyConflictingFeature( FeatureId feature ) const {
   VEK_TRACE( trace, 7, "checkForGloballyConflictingFeature newFeatureId: ", feature, ", fapType: ", chip_->fapType );
   for( auto const & [ source, allocation ] : published_ )
      for( FeatureId const enabled : allocation->featureId() )
         if( chip_->crpsCounters->isGloballyConflictingFeature( enabled, feature ) )
            return enabled;
   return FlexCounters::Invalid_;
}

// Prefers the source that already has the feature, then the one shared by the most features, then
// the first unused one. Example: of an unused source, one with 1 feature and one with 3, none in
// conflict, the weights are 0, 1 and 3 and the third is taken. Ties go to the source listed first.
CrpsAllocator::Selection CrpsAllocator::selectCounterSource(
   FeatureId feature, FeatureAttributes const & attributes ) const {
   VEK_TRACE( trace, 5, "selectCounterSource newFeatureId: ", feature, ", newFeatureAttr: ", attributes,
      ", fapType: ", chip_->fapType );
   Selection selected;
   U32 selectedWeight = 0;
   for( CrpsSource const & source : chip_->crpsCounters->crpsSourceListForFeature( feature )->crpsSource() ) {
      auto const its = published_.find( source );
      if( its == published_.end() ) {
         if( selected.source == CrpsSource() )
            selected.source = source; // weighs nothing: any that can be shared is better
         continue;
      }
      VEK_TRACE( trace, 7, "checkForConflictingFeature newFeatureId: ", feature, ", newFeatureAttr: ", attributes,
         ", crpsSource: ", source );
      CrpsSourceAllocationInfo const & allocation = *its->second;
      U32 weight = allocation.featureIds();
      if( allocation.featureIdHas( feature ) ) {
         // Remembered even if the new attributes conflict there and another source is chosen, as
         // doAllocateFeature must then take the feature off this one.
         selected.oldSource = source;
         weight = std::numeric_limits<U32>::max();
      }
      selected.conflictingFeature = FlexCounters::Invalid_;
      for( auto const & [ enabled, enabledAttr ] : allocation.inputFeatureAttr() )
         if( chip_->crpsCounters->isConflictingCrpsFeature(
                source, source, enabled, enabledAttr, feature, attributes ) ) {
            VEK_TRACE( trace, 9, "Conflict on source: ", source, " between newFeatureId: ", feature,
               ", newFeatureAttr: ", attributes, " and enabledFeature: ", enabled,
               ", enabledFeatureAttr: ", enabledAttr );
            selected.conflictingFeature = enabled;
            break;
         }
      if( !selected.conflictingFeature && weight > selectedWeight ) {
         VEK_TRACE( trace, 9, "Shareable source found: ", source, " old selectedSourceWeight: ", selectedWeight,
            " new selectedSourceWeight: ", weight );
         selected.source = source;
         selectedWeight = weight;
      }
   }
   return selected;
}

// ---- What a source gets ----

SrcVirtualAlloc CrpsAllocator::needsOf( CrpsSource const & source, Features const & features ) const {
   SrcVirtualAlloc needs;
   needs.source = source;
   needs.features = features;
   if( !features.empty() )
      needs.commonFeatureAttr = features.begin()->second;
   for( auto const & [ feature, attributes ] : features )
      needs.commonFeatureAttr =
         chip_->crpsCounters->supersetAttributeForFeature( feature, attributes, needs.commonFeatureAttr );
   VEK_TRACE( trace, 9, "doAllocateVirtualCrpsForFapType commonFeatureAttr ", needs.commonFeatureAttr );
   // A second pass, because the size of a feature depends on the final common attributes. The
   // features share the entries, so sizes of 1000 and 4000 need 4000 and not 5000.
   for( auto const & [ feature, attributes ] : features ) {
      needs.numEntries = std::max( needs.numEntries, chip_->featureSize( feature, needs.commonFeatureAttr ) );
      VirtualCrpsList const & usable = chip_->featureUsableCrpsList( feature );
      // The shortest list of usable engines is taken for all features, which counts on the longer
      // ones containing it: with lists of 12 and 8 engines, the 8 are used. The first feature has
      // to set the list, as none is shorter than the empty one at the start.
      if( feature == features.begin()->first || usable.size() < needs.usableCrpsList.size() )
         needs.usableCrpsList = usable;
   }
   return needs;
}

// Tries first to leave the other sources alone: the pool is the free engines plus, as their turn
// comes, those the changed sources hold now. If that fails, every other published source joins the
// list and all are placed anew on the whole chip.
bool CrpsAllocator::doAllocateVirtualCrps( VirtualAllocResult & changed ) const {
   VirtualCrpsList available = freeVirtualCrpsList();
   bool const fits = std::all_of( changed.begin(), changed.end(), [ & ]( SrcVirtualAlloc & source ) {
      VirtualCrpsList const former = publishedCrpsList( source.source );
      available.insert( available.end(), former.begin(), former.end() );
      return allocateCrps( source, available );
   } );
   if( fits )
      return true;
   // Sources that come out of the reshuffle with equal engines are dropped again by isPublished,
   // so being listed here doesn't mean being published anew.
   for( auto const & [ source, allocation ] : published_ )
      if( std::none_of( changed.begin(), changed.end(),
             [ &source = source ]( SrcVirtualAlloc const & its ) { return its.source == source; } ) )
         changed.push_back( needsOf( source, publishedFeatures( source ) ) );
   VEK_TRACE( trace, 5, "CrpsAllocationHelper::reshuffle" );
   for( SrcVirtualAlloc const & source : changed )
      VEK_TRACE( trace, 9,
         "CrpsAllocationHelper::reshuffle srcAndFapType: ", SourceAndFapType{ source.source, chip_->fapType },
         ", size: ", source.numEntries );
   return reshuffle( chip_->allVirtualCrpsList, changed );
}

// ---- Publication ----

bool CrpsAllocator::featureAttrListMatches( SrcVirtualAlloc const & source ) const {
   CrpsSourceAllocationInfo const & published = *published_.at( source.source );
   if( published.featureIds() != source.features.size() ) {
      VEK_TRACE( trace, 9, "featureAttrListMatches number of features changed" );
      return false;
   }
   // With equal counts, finding every feature is enough to show that the sets are the same. The
   // membership test comes first since the others read the feature's attributes.
   for( auto const & [ feature, attributes ] : source.features ) {
      VEK_TRACE( trace, 9, "featureAttrListMatches featureId: ", feature, ", inputFeatureAttr: ", attributes );
      char const * const difference = !published.featureIdHas( feature ) ? " missing "
         : published.featureAttr( feature ) != source.commonFeatureAttr  ? " attr changed for "
         : published.inputFeatureAttr( feature ) != attributes           ? " input attr changed for "
                                                                         : nullptr;
      if( difference ) {
         VEK_TRACE( trace, 9, "featureAttrListMatches", difference, feature );
         return false;
      }
   }
   return true;
}

bool CrpsAllocator::isPublished( SrcVirtualAlloc const & source ) const {
   auto const its = published_.find( source.source );
   // A source without features must stay in the list, or it would not be withdrawn.
   if( its == published_.end() || source.features.empty() )
      return false;
   // Compares descriptions and not ids: a source that was dealt other engines of equal kind counts
   // as unchanged and stays where it is.
   if( publishedCrpsList( source.source ) != source.virtualCrpsAlloc ) {
      VEK_TRACE( trace, 9, "oldAllocMatchesNewAlloc needs republishing because CRPS allocation changed" );
      return false;
   }
   if( !featureAttrListMatches( source ) ) {
      VEK_TRACE( trace, 9, "oldAllocMatchesNewAlloc needs republishing because features/attributes changed" );
      return false;
   }
   VEK_TRACE( trace, 9, "updateHwConfigAllocation skip ", SourceAndFapType{ source.source, chip_->fapType },
      " as the virtual allocation matches the currently published one" );
   return true;
}

bool CrpsAllocator::updateHwConfigAllocation( VirtualAllocResult sources ) {
   std::erase_if( sources, [ this ]( SrcVirtualAlloc const & source ) { return isPublished( source ); } );
   std::sort( sources.begin(), sources.end(),
      []( SrcVirtualAlloc const & a, SrcVirtualAlloc const & b ) { return a.source < b.source; } );

   // Collected before anything is published, because publish replaces the entries that tell which
   // engines were held.
   CrpsSet released;
   for( SrcVirtualAlloc const & source : sources )
      if( auto const its = published_.find( source.source ); its != published_.end() ) {
         VEK_TRACE( trace, 7, "CrpsAllocationSm::releaseUsedCrpsFromChunk fapType: ", chip_->fapType );
         released |= crpssOf( *its->second );
      }
   for( U32 const crps : crpss_ )
      for( U8 core = 0; released[ crps ] && core != chip_->crpsCounters->maxNumCores(); ++core )
         VEK_TRACE( trace, 9, "releaseUsedCrpsFromChunk Marking as free localCoreId: ", core,
            ", crpsId: ", chip_->crpsOnCore( crps, core ) );
   CrpsSet used = usedCrpss() & ~released;
   // Moves released engines to the end, so that publish takes one that was free before if an equal
   // one exists. Example: with order 0, 1, 2, 3 and 1 released it becomes 0, 2, 3, 1, and later
   // calls start from that order.
   std::stable_partition( crpss_.begin(), crpss_.end(), [ & ]( U32 crps ) { return !released[ crps ]; } );
   for( SrcVirtualAlloc const & source : sources )
      publish( source, used );
   // True even if the same sources took the engines back at once; the caller then gives all
   // features another try.
   return released.any();
}

// Readers follow the published entry, which changes last: they never see a record that is being filled.
void CrpsAllocator::publish( SrcVirtualAlloc const & source, CrpsSet & used ) {
   SourceAndFapType const key{ source.source, chip_->fapType };
   if( source.features.empty() ) {
      published_.erase( source.source );
      withdraw( *config_, key );
      return;
   }
   VEK_TRACE( trace, 7, "populateNewSourceAllocation ", key );
   // Deleted first so that the record starts empty and nothing of the former allocation's features
   // and chunks is carried over.
   config_->sourceAllocationInfoDel( key );
   auto const allocation = config_->sourceAllocationInfoIs( key );
   for( auto const & [ feature, attributes ] : source.features ) {
      VEK_TRACE( trace, 0, feature, " allocated on ", source.source, " for ", chip_->fapType );
      allocation->featureIdIs( feature );
      allocation->featureAttrIs( feature, source.commonFeatureAttr );
      allocation->inputFeatureAttrIs( feature, attributes );
   }
   U8 index = 0;
   for( VirtualCrps const & block : source.virtualCrpsAlloc ) {
      VEK_TRACE( trace, 7, "CrpsAllocationSm::allocateFreeCrpsIntoChunk fapType: ", chip_->fapType );
      // Turns a virtual engine into a real one: the first unused index with an equal description.
      // The engine is marked in used at once, so that the next block can't get the same one.
      auto const crps = std::find_if(
         crpss_.begin(), crpss_.end(), [ & ]( U32 its ) { return !used[ its ] && chip_->blocks[ its ] == block; } );
      VEK_ASSERT( crps != crpss_.end(), "No free CRPS matching virtualCrps found" );
      used.set( *crps );
      auto const chunk = allocation->chunkInfoIs( index++, block.size );
      for( U8 core = 0; core < chip_->crpsCounters->maxNumCores(); ++core ) {
         auto const crpsId = chip_->crpsOnCore( *crps, core );
         VEK_TRACE(
            trace, 9, "allocateFreeCrpsIntoChunk Allocating localCoreId: ", U32{ core }, ", crpsId: ", crpsId );
         chunk->coreCrpsInfoIs( { core, crpsId } );
      }
   }
   allocation->numEntriesIs( source.numEntries );
   published_[ source.source ] = allocation;
   VEK_TRACE( trace, 9, "updateHwConfigAllocation adding/updating ", key );
   // The version goes up before the pointer changes, so whoever reacts to the pointer finds the
   // new number.
   config_->versionInc( key, 1 );
   config_->sourceAllocationInfoPtrIs( allocation );
}

// Leaves published_ alone, as it also serves families without an allocator; publish erases its own
// entry first.
void CrpsAllocator::withdraw( CounterHwConfig & config, SourceAndFapType const & key ) {
   VEK_TRACE( trace, 9, "updateHwConfigAllocation deleting ", key );
   config.sourceAllocationInfoDel( key );
   config.versionInc( key, 1 );
   config.sourceAllocationInfoPtrDel( key );
}

} // namespace KoraCounters
