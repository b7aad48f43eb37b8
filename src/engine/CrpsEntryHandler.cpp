/*
 * Turns what a drain has summed up for one source on one core into calls on the state machine of a
 * single feature. That feature is chosen once for the whole allocation, and its machine then gets
 * the packets and bytes of one counter after another. With or without a machine the sums end up
 * empty, so that the next drain that uses them starts from zero.
 */
#include "engine/CrpsEntryHandler.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Pairedlog.h"
#include "kora/CounterEngineUtils.h"
#include "kora/CrpsCounters.h"

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::Counters::CounterEngineUtils;

namespace {

Vek::Trace trace( "CounterEngineEntryInfo" );

// Whether a feature is counted where that source is. What else a source may tell of has no state machine.
bool takes( FeatureId feature, Hardware::Kora::Counters::CrpsSource const & source ) {
   using namespace Hardware::Kora::Counters;
   // For ingressVoq_ the instance decides: 0 counts MaxQueueSize_ alone, 1 counts IngressVoq_
   // alone, and an instance of 2 counts nothing.
   switch( source.sourceType ) {
   case ingressVoq_:
      return ( source.instance == 0 && feature == FlexCounters::MaxQueueSize_ )
         || ( source.instance == 1 && feature == FlexCounters::IngressVoq_ );
   case egressQueue_:
      return feature == FlexCounters::EgressQueue_ || feature == FlexCounters::EgressEcn_;
   case egressTm_:
      return feature == FlexCounters::EgressQueue_;
   case ingressFlex_:
   case egressFlex_:
   case sample_:
      return CrpsCounters::isFlexCounterTableFeature( feature );
   default:
      return false;
   }
}

} // namespace

CrpsEntryHandler::CrpsEntryHandler( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & counterEngineStatus,
   Vek::Ptr<FlexCounterSmDir> const & flexCounterSmDir )
   : counterEngineStatus_( counterEngineStatus ),
     flexCounterSmDir_( flexCounterSmDir ) {}

FeatureId CrpsEntryHandler::crpsEntryFeature( Allocation const & allocation ) const {
   auto const & [ source, fapType ] = allocation.srcAndFapType();
   if( !allocation.featureIds() ) {
      FLIT( defaultFlitloggerHandle, "No features found for sourceType ", source.pretty(), " and fapType ",
         U32{ fapType } );
      return FlexCounters::Invalid_;
   }
   // Features that split their source's memory can't be told apart here. Of those that share it, the first one that has
   // somebody to take the counts gets them.
   if( allocation.featureIds() != 1 && !CrpsCounters::isSharedCrpsMemRangeFeature( allocation.primaryFeatureId() ) )
      return FlexCounters::Invalid_;
   // Remembers an enabled feature that can't be served here, so that the caller can tell this from
   // having no enabled feature at all. Invalid_ has to convert to false for the tests below.
   FeatureId enabled = FlexCounters::Invalid_;
   for( FeatureId const feature : allocation.featureId() )
      if( CounterEngineUtils::isFeatureEnabled( *counterEngineStatus_, feature ) ) {
         // An enabled feature that fails either test doesn't end the search: if the first has no
         // machine and the second has one, the second is returned.
         if( takes( feature, source ) && flexCounterSmDir_->flexCounterSmTableHas( feature ) )
            return feature;
         enabled = feature;
      }
   if( !enabled && source.sourceType == Hardware::Kora::Counters::sample_ )
      return allocation.primaryFeatureId(); // whose totals run on
   if( !enabled )
      FLIT( defaultFlitloggerHandle, "No sourceAllocationInfo found for sourceType ", source.pretty(),
         " and fapType ", U32{ fapType } );
   return enabled;
}

void CrpsEntryHandler::handleCrpsEntries(
   Allocation const & allocation, FapId fap, LocalCoreId core, CrpsSums & sums ) const {
   Flitlogger::BlockTimer const timer(
      defaultFlitloggerHandle, "handleCrpsEntries" ); // each alone would cost too much
   auto const & source = allocation.srcAndFapType().crpsSource;
   FeatureId const feature = crpsEntryFeature( allocation );
   VEK_ASSERT( !feature || CrpsCounters::useFifoDmaToSupe( feature ), "feature ", feature,
      " not expected to have sent FIFO DMA updates to supervisor" );
   // Asked again because the feature may be one that was merely enabled, or the primary one of a
   // sample source, and neither need have passed this test.
   bool const taken = takes( feature, source );
   auto const machine = taken ? flexCounterSmDir_->flexCounterSmTable( feature ) : nullptr;
   if( !machine ) {
      if( taken )
         PAIRED( trace, "no counter control SM found for feature %s", U32{ feature } );
      else if( feature && source.sourceType >= Hardware::Kora::Counters::ingressFlex_ )
         PAIRED( trace, "Feature not associated with FlexCounterControlSm: fapId %s, coreId %s, feature %s.", fap,
            core, U32{ feature } );
      // Taking the counts and doing nothing with them is what resets the sums.
      sums.takeAll( []( U32, CrpsEntry const & ) {} );
      return;
   }
   sums.takeAll( [ & ]( U32 counterAddr, CrpsEntry const & entry ) {
      FLIT( defaultFlitloggerHandle, "handleFlexCounterCrpsEntry featureId ", U32{ feature }, " fapId ", fap,
         " coreId ", core, " counterAddr ", counterAddr, " packetCount ", entry.pktCount, " byteCount ",
         entry.byteCount );
      // Caught for each counter, since an exception that left takeAll() would keep the remaining
      // counters in the sums for the next drain.
      try {
         machine->updateCounters( feature, fap, core, counterAddr, entry.pktCount, entry.byteCount );
      } catch( std::exception const & error ) {
         PAIRED( trace, "No counter for featureId %s, fapId %s, coreId %s, counterAddr %s: %s", U32{ feature }, fap,
            core, counterAddr, error.what() );
      }
   } );
   // Comes once, after the last counter, also when some of them were dropped.
   machine->countersDone();
}

} // namespace KoraCounters
