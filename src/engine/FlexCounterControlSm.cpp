/*
 * Ties counter memory to the state of the chips' counter engines. handleInitialized() gives
 * handlerSm_ the permitted features and watches enabledFeatures_; a change there leads through
 * doEnableOrDisableFeature() to counterMemoryInitializedIs(), which sets up or cleans up whatever
 * stands in published_. A mark on the first feature is set before the setup and taken away after
 * the cleanup. Clear requests reach the same published_ list by a path of their own.
 */
#include "engine/FlexCounterControlSm.h"

#include "kora/CrpsCounters.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineStatusHandlerSm;

Vek::Trace FlexCounterControlSm::baseTrace( "FlexCounterControlSm" );

FlexCounterControlSm::FlexCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Trace const & trace )
   : trace_( trace ),
     counterEngineStatus_( status ),
     commonSmInfo_( common ),
     enabledFeaturesWatch_(
        this, { { FeatureIdList::featureIdAttr, &FlexCounterControlSm::doEnableOrDisableFeature } } ),
     clearCountersRequest_( common ? common->clearCountersRequest() : nullptr, this,
        { { ClearCountersRequest::requestAttr, &FlexCounterControlSm::handleClearCountersRequest } } ) {}

void FlexCounterControlSm::handleInitialized( std::vector<FeatureId> const & features ) {
   VEK_TRACE( trace_, 1, "handleInitialized" );
   auto const allowedFeatures = Vek::make<FeatureIdList>();
   for( FeatureId const feature : features )
      allowedFeatures->featureIdIs( feature );
   // The list is whole before anybody acts on it: an agent that starts finds its features counting.
   handlerSm_ = Vek::make<CounterEngineStatusHandlerSm>( allowedFeatures, enabledFeatures_, counterEngineStatus_ );
   enabledFeaturesWatch_.notifierIs( enabledFeatures_ );
   // The list must not be empty, as front() has no meaning then. This one feature carries the
   // memory mark for the whole machine.
   firstFeature_ = features.front();
   counterMemories_.writerIs( "KoraCounters/counterMemories" );
   counterMemories_.resize( 64 );
   // Features that were enabled before the watch was set are gone through by hand. Meeting one
   // twice does no harm, since counterMemoryInitializedIs() returns when nothing changes.
   for( FeatureId const feature : enabledFeatures_->featureId() )
      doEnableOrDisableFeature( feature );
   if( counterEngineStatus_->featuresValid() )
      cleanupFormerMemory();
}

// Acts on a mark that still stands though no feature is enabled. The memory is set up first
// because counterMemoryInitializedIs( false ) alone would return at once, the flag being false
// already.
void FlexCounterControlSm::cleanupFormerMemory() {
   if( enabledFeatures() || !hasCounterMemory( firstFeature_ ) )
      return;
   counterMemoryInitializedIs( true );
   counterMemoryInitializedIs( false );
}

bool FlexCounterControlSm::isEnabled( FeatureId feature ) const {
   return counterEngineStatus_->featuresValid()
      ? Hardware::Kora::Counters::CounterEngineUtils::isFeatureEnabled( *counterEngineStatus_, feature )
      : enabledFeatures_->featureIdHas( feature );
}

void FlexCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   VEK_TRACE( trace_, 1, "doEnableOrDisableFeature featureId: ", feature );
   // The feature itself doesn't decide: if one of two goes, the memory stays, and only when the
   // last goes is it cleaned up.
   counterMemoryInitializedIs( enabledFeatures() );
}

void FlexCounterControlSm::counterMemoryInitializedIs( bool wanted ) {
   if( wanted == counterMemoryInitialized_ )
      return;
   try {
      if( wanted ) {
         hasCounterMemoryIs( firstFeature_, true );
         setupCounterMemory();
      } else {
         cleanupCounterMemory();
         hasCounterMemoryIs( firstFeature_, false );
      }
      // Reached only if nothing threw. After a failure the flag keeps its old value, so the next
      // call with the same wish tries again.
      counterMemoryInitialized_ = wanted;
   } catch( std::exception const & error ) {
      VEK_TRACE( trace_, 0, wanted ? "setupCounterMemory" : "cleanupCounterMemory", " failed: ", error.what() );
   }
}

void FlexCounterControlSm::setupCounterMemory() {
   VEK_TRACE( trace_, 1, "setupCounterMemory" );
   // One that throws keeps the rest from being set up, and a new try begins at the first again.
   for( auto * const counters : published_ )
      counters->setupCounterMemory();
}

void FlexCounterControlSm::cleanupCounterMemory() {
   VEK_TRACE( trace_, 1, "cleanupCounterMemory" );
   for( auto * const counters : published_ )
      counters->cleanupCounterMemory();
}

void FlexCounterControlSm::handleClearCountersRequest() {
   Vek::String const intfName = clearCountersRequest_->request();
   if( intfName.empty() ) // that clear is over
      VEK_TRACE( trace_, 3, "handleClearCountersRequest delete key" );
   else
      clearCounters( intfName );
}

void FlexCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace_, 2, "handleClearCountersOnIntfRequest intfName:", intfName );
   // Only "all" clears anything here; another name is just traced.
   if( intfName == "all" )
      for( auto * const counters : published_ )
         counters->clearAllCounters();
}

bool FlexCounterControlSm::anySubIntfL3CounterFeatureEnabled() const {
   VEK_TRACE( trace_, 1, "anySubIntfL3CounterFeatureEnabled" );
   auto const features = Vek::make<FeatureIdList>();
   for( FeatureId const feature : { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_,
           FlexCounters::IpVsiIngress_, FlexCounters::IpEgress_ } )
      features->featureIdIs( feature );
   return Hardware::Kora::Counters::CounterEngineUtils::featuresEnabled( counterEngineStatus_, features )
      ->featureIds();
}

void FlexCounterControlSm::updateSubIntfL3CountersEnabled( Vek::Ptr<Bridging::HwEnabled> const & hwEnabled ) const {
   bool const any = anySubIntfL3CounterFeatureEnabled();
   hwEnabled->subintfL3CountersEnabledIs( any );
   // The rate flag is only ever turned off here; turning it on is left to others.
   if( !any )
      hwEnabled->subintfL3CountersRateEnabledIs( false );
}

U64 FlexCounterControlSm::correctedOctets( FeatureId feature, FapId fap, U64 packets, U64 octets ) const {
   auto const & chip =
      Hardware::Kora::CrpsCounters::crpsCountersFactory( commonSmInfo_->koraStatus()->fapRevision( fap ).majorRev );
   // The cast lets a negative correction work by wrapping: 10 packets with 1000 octets and a
   // correction of -4 give 960. commonSmInfo_ must be set, though the constructor takes a null
   // one.
   return octets + packets * static_cast<U64>( chip->packetByteCorrection( feature ) );
}

} // namespace KoraCounters
