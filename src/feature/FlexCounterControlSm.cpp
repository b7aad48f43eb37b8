/*
 * Keeps a machine in step with the features that the counter engine status publishes, and passes
 * clear requests on to its tables. Feature sets are bit masks: the new one is compared with the
 * one before, and tell() hands each difference to doEnableOrDisableFeature(), which by default
 * keeps counter memory while one of the machine's features is enabled. What has been told also
 * stands in a word that outlasts the agent, from which handleInitialized() finishes what an
 * earlier agent left open. The rest helps updateCounters() with hint memory for each chip and with
 * byte correction.
 */
#include "feature/FlexCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "kora/CrpsCounters.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineStatus;

Vek::Trace FlexCounterControlSm::baseTrace( "FlexCounterControlSm" );

// `trace` is kept by reference and has to outlive the machine. Without `common` no clear request
// is watched.
FlexCounterControlSm::FlexCounterControlSm( Vek::Ptr<CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Trace const & trace )
   : trace_( trace ),
     commonSmInfo_( common ),
     counterEngineStatus_( status, this,
        { { CounterEngineStatus::sourceAllocationInfoAttr, &FlexCounterControlSm::handleFeatures },
           { CounterEngineStatus::featuresValidAttr, &FlexCounterControlSm::handleFeatures } } ),
     clearCountersRequest_( common ? common->clearCountersRequest() : nullptr, this,
        { { ClearCountersRequest::requestAttr, &FlexCounterControlSm::handleClearCountersRequest } } ) {}

// ---- Features that come and go ----

void FlexCounterControlSm::handleInitialized(
   std::vector<FeatureId> const & features, std::vector<FeatureId> const & others ) {
   VEK_TRACE( trace_, 1, "handleInitialized" );
   // Ids are bit numbers in a U64, so they have to stay below 64.
   for( FeatureId const feature : features )
      ownFeatures_ |= Features{ 1 } << feature;
   features_ = features;
   features_.insert( features_.end(), others.begin(), others.end() );
   for( FeatureId const feature : features_ )
      followedFeatures_ |= Features{ 1 } << feature;
   toldFeatures_.writerIs( "KoraCounters/toldFeatures" );
   for( U32 word = toldFeatures_.size(); word > 1; ) // an earlier version had one for each machine
      toldFeatures_.is( 0, toldFeatures_[ 0 ] | toldFeatures_[ --word ] );
   toldFeatures_.resize( 1 );
   enabledFeatures_ = publishedFeatures();
   // Told earlier but not published any more: told 0b0110, followed 0b0110 and enabled 0b0010
   // leave 0b0100. As long as the status isn't valid, the enabled set is the told word itself, and
   // nothing has gone yet.
   Features const gone = toldFeatures_[ 0 ] & followedFeatures_ & ~enabledFeatures_;
   tell( enabledFeatures_ );
   // The flag starts as false, and counterMemoryInitializedIs( false ) would return without
   // cleaning anything up.
   if( gone ) {
      counterMemoryInitializedIs( true ); // as the last agent had it
      tell( gone );
   }
}

FlexCounterControlSm::Features FlexCounterControlSm::publishedFeatures() const {
   // Reached only from handleInitialized(), as handleFeatures() returns earlier. What was told
   // before counts as enabled until the status is valid; handleFeatures() then tells the
   // differences.
   if( !counterEngineStatus_->featuresValid() )
      return toldFeatures_[ 0 ];
   Features all = 0;
   // Several sources may serve one feature. Its bit stays until the last of them drops it.
   for( auto const & [ source, allocation ] : counterEngineStatus_->sourceAllocationInfo() )
      for( FeatureId const feature : allocation->featureId() )
         all |= Features{ 1 } << feature;
   return all;
}

void FlexCounterControlSm::handleFeatures() {
   if( !counterEngineStatus_->featuresValid() )
      return;
   // The new set is in place before anybody is told, so isEnabled() answers alike in each call.
   // From 0b0011 to 0b0110 the change is 0b0101: bit 2 has come, bit 0 has gone. An unchanged set
   // tells nothing.
   Features const before = std::exchange( enabledFeatures_, publishedFeatures() );
   tell( before ^ enabledFeatures_ );
}

void FlexCounterControlSm::tell( Features changed ) {
   changedFeatures_ = changed;
   for( bool const enabled : { true, false } ) // what stays needed isn't taken down in between
      for( FeatureId const feature : features_ ) {
         Features const its = Features{ 1 } << feature;
         if( !( changed & its ) || enabled != bool( enabledFeatures_ & its ) )
            continue;
         // The bit is set before the work and cleared after it. An agent that ends in between
         // leaves it set, and the next one finds the work still to do. Bits of `others` are left
         // for their own machine to clear.
         if( enabled )
            toldFeatures_.is( 0, toldFeatures_[ 0 ] | its );
         doEnableOrDisableFeature( feature );
         if( !enabled )
            toldFeatures_.is( 0, toldFeatures_[ 0 ] & ~( its & ownFeatures_ ) );
      }
}

void FlexCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   VEK_TRACE( trace_, 1, "doEnableOrDisableFeature featureId: ", feature );
   counterMemoryInitializedIs( enabledFeatures() );
}

void FlexCounterControlSm::counterMemoryInitializedIs( bool wanted ) {
   if( wanted == counterMemoryInitialized_ )
      return;
   // After an exception the flag stays as it was, so a later call with the same wish starts again
   // with the first table.
   try {
      if( wanted )
         setupCounterMemory();
      else
         cleanupCounterMemory();
      counterMemoryInitialized_ = wanted;
   } catch( std::exception const & error ) {
      VEK_TRACE( trace_, 0, wanted ? "setupCounterMemory" : "cleanupCounterMemory", " failed: ", error.what() );
   }
}

void FlexCounterControlSm::setupCounterMemory() {
   VEK_TRACE( trace_, 1, "setupCounterMemory" );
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
   // Other names have no effect here; an override has to deal with them.
   if( intfName == "all" )
      for( auto * const counters : published_ )
         counters->clearAllCounters();
}

void FlexCounterControlSm::makeHints( FapId fap ) const {
   // If chip 3 comes first, this makes four slots, and 0 to 2 stay empty until their own records
   // come. A failed mapping leaves its slot empty, too, so the next record tries again.
   if( fap >= hints_.size() )
      hints_.resize( fap + 1u );
   hints_[ fap ] = Plinx::Mapping( -1, numHints * sizeof( Hints ), PROT_READ | PROT_WRITE );
   if( !hints_[ fap ] )
      throw std::bad_alloc();
}

bool FlexCounterControlSm::anySubIntfL3CounterFeatureEnabled() const {
   VEK_TRACE( trace_, 1, "anySubIntfL3CounterFeatureEnabled" );
   return isEnabled( FlexCounters::SubIntfL3Ingress_ ) || isEnabled( FlexCounters::SubIntfL3Egress_ )
      || isEnabled( FlexCounters::IpVsiIngress_ ) || isEnabled( FlexCounters::IpEgress_ );
}

void FlexCounterControlSm::updateSubIntfL3CountersEnabled( Vek::Ptr<Bridging::HwEnabled> const & hwEnabled ) const {
   bool const any = anySubIntfL3CounterFeatureEnabled();
   hwEnabled->subintfL3CountersEnabledIs( any );
   // The rate flag is only lowered here, and doesn't come back with the other one.
   if( !any )
      hwEnabled->subintfL3CountersRateEnabledIs( false );
}

U64 FlexCounterControlSm::correctedOctets( FeatureId feature, FapId fap, U64 packets, U64 octets ) const {
   auto const major = commonSmInfo_->koraStatus()->fapRevision( fap ).majorRev;
   static struct {
      FeatureId feature{};
      Hardware::Kora::FapRevMajor major{};
      U64 packetBytes = 0;
   } last; // the next record's, too
   // One result is remembered for all machines, by revision and not by chip, so chips of the same
   // revision share it.
   if( feature != last.feature || major != last.major ) [[unlikely]] {
      auto const & chip = Hardware::Kora::CrpsCounters::crpsCountersFactory( major );
      last = { feature, major, static_cast<U64>( chip->packetByteCorrection( feature ) ) };
   }
   // A negative correction works by unsigned wrapping: with -4, 10 packets and 1000 octets give
   // 960.
   return octets + packets * last.packetBytes;
}

} // namespace KoraCounters
