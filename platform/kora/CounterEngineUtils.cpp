/*
 * Tells which features have counter engines, judged by the engine status, the configuration or the
 * chips' abilities, and mirrors the answer into a shared list. The questions are stateless walks
 * over the allocations or the chip majors. The handler watches the allowed list and the engine
 * status, and each change leads to the same recomputation through featuresEnabled(), so the order
 * in which changes arrive doesn't matter.
 */
#include "kora/CounterEngineUtils.h"

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsCounters.h"

namespace Hardware::Kora {
namespace Counters {

Vek::Ptr<FeatureIdList> CounterEngineUtils::featuresEnabled(
   Vek::Ptr<CounterEngineStatus const> const & status, Vek::Ptr<FeatureIdList const> const & features ) {
   auto const enabled = Vek::make<FeatureIdList>();
   for( auto const & [ key, allocation ] : status->sourceAllocationInfo() )
      for( FeatureId const feature : allocation->featureId() )
         if( features->featureIdHas( feature ) )
            enabled->featureIdIs( feature );
   return enabled;
}

bool CounterEngineUtils::isFeatureEnabled( CounterEngineStatus const & status, FeatureId feature ) {
   for( auto const & [ key, allocation ] : status.sourceAllocationInfo() )
      if( allocation->featureIdHas( feature ) )
         return true;
   return false;
}

bool CounterEngineUtils::isFeatureSupported( FeatureId feature, FeatureAttributes const & attributes,
   Vek::Ptr<KoraCounterFeatureInfo const> const & info, Vek::Ptr<Kora::Status const> const & status ) {
   auto const majors = status->supportedFapRevMajor();
   auto const & unsupported = info->featureUnsupportedFapRevMap( feature );
   // One able major is enough for someCan, while allNewest needs all of them. A system with
   // Jericho and Jericho2 chips may thus support IngressVoq_, but not with mirrorRateLimit. With
   // no majors, allNewest stays true and someCan false, so the answer is no.
   bool someCan = false, allNewest = true;
   for( auto const & [ major, fapType ] : majors ) {
      // A major that has a size for the feature can still be ruled out by the map, which may hold
      // no set for it.
      someCan |= CrpsCounters::crpsCountersFactory( major )->featureSize( feature ) > 0
         && !( unsupported && unsupported->fapRevMajorSetHas( major ) );
      allNewest &= fapType == fapTypeJericho2_;
   }
   return someCan && ( !attributes.mirrorRateLimit || ( feature == FlexCounters::IngressVoq_ && allNewest ) )
      && ( !attributes.pbrShareable || feature == FlexCounters::PbrIngress_ )
      && ( !attributes.tapAggShareable || feature == FlexCounters::TapAggIngress_ );
}

bool CounterEngineUtils::isFeatureAllocated( Vek::Ptr<CounterHwConfig const> const & config, FeatureId feature ) {
   for( auto const & [ key, allocation ] : config->sourceAllocationInfoPtr() )
      if( allocation->featureIdHas( feature ) )
         return true;
   return false;
}

FeatureAttributes CounterEngineUtils::translatePiFeatureAttributestoPd(
   FeatureId, FlexCounters::FeatureAttributeState ) {
   return {}; // these chips count every feature in one way
}

} // namespace Counters

CounterEngineStatusHandlerSm::CounterEngineStatusHandlerSm( Vek::Ptr<FeatureIdList const> const & allowed,
   Vek::Ptr<FeatureIdList> const & enabled, Vek::Ptr<CounterEngineStatus const> const & status )
   : enabledFeatures_( enabled ),
     allowedFeatures_(
        allowed, this, { { FeatureIdList::featureIdAttr, &CounterEngineStatusHandlerSm::handleFeatures } } ),
     counterEngineStatus_( status, this,
        { { CounterEngineStatus::sourceAllocationInfoAttr, &CounterEngineStatusHandlerSm::handleFeatures },
           { CounterEngineStatus::featuresValidAttr, &CounterEngineStatusHandlerSm::handleFeatures } } ) {
   // Settles the list without waiting for a change. If the allocation isn't valid yet this does
   // nothing, and the watch on featuresValid catches up later.
   handleFeatures();
}

void CounterEngineStatusHandlerSm::handleFeatures() {
   if( !counterEngineStatus_->featuresValid() )
      return;
   auto const now = Counters::CounterEngineUtils::featuresEnabled( counterEngineStatus_, allowedFeatures_ );
   // Additions and removals are applied as differences, so a feature that stays enabled never
   // leaves the list, not even for a moment.
   for( FlexCounters::FeatureId const feature : now->featureId() )
      enabledFeatures_->featureIdIs( feature );
   for( FlexCounters::FeatureId const feature : enabledFeatures_->featureId() )
      if( !now->featureIdHas( feature ) )
         enabledFeatures_->featureIdDel( feature );
}

} // namespace Hardware::Kora
