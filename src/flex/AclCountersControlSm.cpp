/*
 * Adds up the packets and octets of ACL features in mounted tables, which come in two layouts.
 * Directly mapped features share one array for each chip, where core and hardware address make up
 * the index; indirectly mapped ones have a table of their own for each chip, keyed by both. The
 * chip's major revision decides which layout a feature uses. Enabling a feature mounts its tables
 * and disabling it lets go of them, while updateCounters() mounts what an enabled feature still
 * lacks before it counts.
 */
#include "flex/AclCountersControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::AclCountersUtil;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::FapRevMajor;

namespace {
Vek::Trace trace( "AclCountersControlSm" );
}

// The constructor doesn't fill features_ from this list but from aclCountersFeatureIdList(), so a
// feature that is only here has no entry there.
std::vector<FeatureId> const AclCountersControlSm::features{ FlexCounters::Acl15_, FlexCounters::AclIngress_,
   FlexCounters::Acl46_, FlexCounters::Acl50_, FlexCounters::Acl42_, FlexCounters::Acl47_, FlexCounters::PbrIngress_,
   FlexCounters::Acl18_, FlexCounters::Acl19_, FlexCounters::Acl20_, FlexCounters::TapAggIngress_ };

AclCountersControlSm::AclCountersControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common ) {
   VEK_TRACE( trace, 8, "handleInitialized" );
   std::vector<FeatureId> ids;
   for( FeatureId const feature : AclCountersUtil::aclCountersFeatureIdList()->featureId() ) {
      ids.push_back( feature );
      features_.emplace( feature,
         Feature{ CrpsCounters::countersPerEntryForFeature( feature ),
            CrpsCounters::maxCountersPerCoreForFeature( common->koraStatus(), feature ),
            CrpsCounters::memoryStorageTypeForFeature( feature ) == CrpsCounters::packetsAndBytes_ } );
   }
   // Comes after features_ is filled: whatever enables, disables or counts a feature looks it up
   // with at(), which throws if it is missing.
   handleInitialized( ids );
}

// ---- Memory ----

void AclCountersControlSm::doEnableOrDisableFeature( FeatureId id ) {
   VEK_TRACE( trace, 8, "doEnableOrDisableFeature featureId: ", id );
   if( isEnabled( id ) )
      setupMemory( id );
   else
      cleanupMemory( id );
}

void AclCountersControlSm::setupMemory( FeatureId id ) {
   Feature & feature = features_.at( id );
   // Both can become true, as a switch may have chips of several revisions. If neither does,
   // nothing is mounted.
   bool direct = false, indirect = false;
   for( auto const & [ major, fapType ] : commonSmInfo()->koraStatus()->supportedFapRevMajor() )
      if( AclCountersUtil::isDirectTcamMappedFeature( id, major ) )
         direct = true;
      else
         indirect |= AclCountersUtil::isIndirectTcamMappedFeature( id, major );
   VEK_TRACE( trace, 8, "featureUsesDirectMapping=", direct, ", featureUsesIndirectMapping=", indirect );
   if( direct )
      setupDirectTcamMappedMem( feature );
   if( indirect )
      setupIndirectTcamMappedMem( id, feature );
}

void AclCountersControlSm::cleanupMemory( FeatureId id ) {
   Feature & feature = features_.at( id );
   // Cleaning up works from the handles in direct_ and feature.indirect, which a new agent doesn't
   // have yet. So the tables are mounted first, just to be unmounted.
   if( !feature.isDirect && feature.indirect.empty() )
      setupMemory( id ); // an earlier agent's
   cleanupDirectTcamMappedMem( feature );
   cleanupIndirectTcamMappedMem( id, feature );
}

void AclCountersControlSm::setupDirectTcamMappedMem( Feature & feature ) {
   // The flag is set even if the arrays are there already: they belong to all direct features
   // together, and these flags tell who still uses them.
   feature.isDirect = true;
   if( !direct_.empty() )
      return;
   VEK_TRACE( trace, 8, "setupDirectTcamMappedMem" );
   forEachFap( [ this ]( FapId fap ) {
      // The position in direct_ serves as the chip's number later, so forEachFap() has to go up
      // from 0 without a gap.
      direct_.push_back( AclCountersUtil::mountDirectTcamMappedMem( entities(), commonSmInfo()->koraStatus(), fap ) );
   } );
}

void AclCountersControlSm::cleanupDirectTcamMappedMem( Feature & feature ) {
   // Cleared before the search below, which would otherwise find this very feature and keep the
   // arrays mounted for good.
   feature.isDirect = false;
   if( std::any_of( features_.begin(), features_.end(), []( auto const & its ) { return its.second.isDirect; } ) )
      return;
   VEK_TRACE( trace, 8, "cleanupDirectTcamMappedMem" );
   if( direct_.empty() )
      VEK_TRACE( trace, 8, "Direct TCAM mapped counter memory not initialized." );
   for( U32 fap = 0; fap != direct_.size(); ++fap )
      AclCountersUtil::unmountDirectTcamMappedMem( entities(), fap, direct_[ fap ] );
   direct_.clear();
}

void AclCountersControlSm::setupIndirectTcamMappedMem( FeatureId id, Feature & feature ) {
   VEK_TRACE( trace, 8, "setupIndirectTcamMappedMem featureId: ", id );
   forEachFap( [ & ]( FapId fap ) {
      // Mounted for each chip that forEachFap() gives, whatever its revision. updateCounters()
      // picks the layout by chip.
      feature.indirect[ fap ] = AclCountersUtil::mountIndirectTcamMappedMem( entities(), fap, id );
   } );
}

void AclCountersControlSm::cleanupIndirectTcamMappedMem( FeatureId id, Feature & feature ) {
   VEK_TRACE( trace, 8, "cleanupIndirectTcamMappedMem featureId: ", id );
   if( feature.indirect.empty() )
      VEK_TRACE( trace, 8, "Indirect TCAM mapped counter memory not initialized." );
   for( auto const & [ fap, memory ] : feature.indirect )
      AclCountersUtil::unmountIndirectTcamMappedMem( entities(), fap, id, memory );
   // An empty map means "not set up" to cleanupMemory() and updateCounters(), so no handle may
   // stay behind.
   feature.indirect.clear();
}

// ---- Counts ----

void AclCountersControlSm::updateCounters(
   FeatureId id, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   // Taken from the chip that counted, not from the feature: the same feature can be direct on one
   // chip and indirect on another.
   FapRevMajor const major = commonSmInfo()->koraStatus()->fapRevision( fap ).majorRev;
   VEK_TRACE( trace, 8, "updateCounters featureId: ", id, " fapId: ", fap, " fapRevMajor: ", major, " coreId: ", core,
      " counterHwAddr: ", counterHwAddr, " packetCount: ", packets, " octetCount: ", octets );
   Feature & feature = features_.at( id );
   if( AclCountersUtil::isDirectTcamMappedFeature( id, major ) ) {
      // Counts may arrive for an enabled feature before its memory is set up, which is made up for
      // here. For a disabled one nothing is mounted, and its late counts are logged and dropped
      // below.
      if( !feature.isDirect && isEnabled( id ) )
         setupDirectTcamMappedMem( feature );
      if( feature.isDirect )
         updateDirectTcamMappedCounters( id, feature, fap, core, counterHwAddr, packets, octets );
      else {
         FLIT( defaultFlitloggerHandle,
            "AclCountersControlSm::updateDirectTcamMappedCounters: feature not initialized: ", U32{ id } );
         VEK_TRACE( trace, 8, "updateDirectTcamMappedCounters: feature not initialized: ", id );
      }
   } else if( AclCountersUtil::isIndirectTcamMappedFeature( id, major ) ) {
      // As above, but by feature: an indirect table is never shared, so its own map tells whether
      // it is there.
      if( feature.indirect.empty() && isEnabled( id ) )
         setupIndirectTcamMappedMem( id, feature );
      if( !feature.indirect.empty() )
         updateIndirectTcamMappedCounters( id, feature, fap, core, counterHwAddr, packets, octets );
      else {
         FLIT( defaultFlitloggerHandle,
            "AclCountersControlSm::updateIndirectTcamMappedCounters: counter table does not exist for featureId: ",
            U32{ id } );
         VEK_TRACE( trace, 8, "updateIndirectTcamMappedCounters: counter table does not exist for featureId: ", id );
      }
   } else
      VEK_TRACE(
         trace, 2, "Feature ", id, " not supported for direct or indirect TCAM mapping on fapRevMajor ", major );
}

void AclCountersControlSm::updateDirectTcamMappedCounters( FeatureId id, Feature const & feature, FapId fap,
   LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) const {
   U64 const inCore = U64{ counterHwAddr } * feature.countersPerEntry;
   // Each core has a stretch of countersPerCore counters. With 2 counters per entry and 1000 per
   // core, address 5 on core 1 gives 10 in the core and index 1010: packets go to 1010, octets to
   // 1011. The factors are widened to 64 bits first, so that the products don't wrap.
   U64 const index = inCore + U64{ core } * feature.countersPerCore;
   VEK_TRACE( trace, 2, "updateDirectTcamMappedCounters featureId: ", id, " fapId: ", fap, " coreId: ", core,
      " counterHwAddr: ", counterHwAddr, " index: ", index, " packetCount: ", packets, " octetCount: ", octets );
   // The index alone wouldn't do: with the same sizes, address 500 on core 0 gives 1000, which is
   // within the array but is core 1's first counter. Adding countsOctets, which is 0 or 1, makes
   // sure that the octets' counter fits, too.
   if( fap >= direct_.size() || inCore >= feature.countersPerCore
      || index + feature.countsOctets >= direct_[ fap ]->aclCounter().size() ) {
      VEK_TRACE( trace, 2, "updateDirectTcamMappedCounters no counter at counterHwAddr: ", counterHwAddr );
      return;
   }
   direct_[ fap ]->aclCounterInc( static_cast<U32>( index ), packets );
   if( feature.countsOctets )
      direct_[ fap ]->aclCounterInc( static_cast<U32>( index + 1 ), octets );
}

void AclCountersControlSm::updateIndirectTcamMappedCounters( FeatureId id, Feature const & feature, FapId fap,
   LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) const {
   VEK_TRACE( trace, 2, "updateIndirectTcamMappedCounters featureId: ", id, " fapId: ", fap, " coreId: ", core,
      " counterHwAddr: ", counterHwAddr, " packetCount: ", packets, " octetCount: ", octets );
   auto const memory = feature.indirect.find( fap );
   // Without a table for this chip the counts are dropped, with no more than the trace above.
   if( memory == feature.indirect.end() )
      return;
   Hardware::Kora::AclCounterKey const key{ core, counterHwAddr };
   auto & table = memory->second->aclCounterEntry();
   // Stays 0 for a feature that counts packets only, whatever the caller passes.
   U64 const counted = feature.countsOctets ? octets : 0;
   // The hint tells cores 0 and 1 apart: address 5 gives 10 and 11. A key that has no entry yet
   // gets one below, with these counts as its first.
   if( auto * const entry = table.entry( key, hints( fap, 2 * counterHwAddr + core ).counts ) ) {
      entry->packets += packets;
      entry->octets += counted;
      // Both sums are changed in place, so this has to follow the second one.
      table.commit( entry );
   } else
      table.is( { key, packets, counted } );
}

} // namespace KoraCounters
