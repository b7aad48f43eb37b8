/*
 * Feeds per-VLAN counts into the common VLAN table and lets a poller publish them from there. The
 * table is shared with other features, so a VLAN's published figures include what those add for
 * it. This class also follows the L3 sub-interface features, because their counts land in the same
 * table, and it empties that table when no feature is left that needs it.
 */
#include "flex/VlanCounterControlSm.h"

#include "flex/VlanCounterAddr.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using namespace FlexCounters;
using Bridging::VlanId;

namespace {
Vek::Trace trace( "VlanCounterControlSm" );
}

VlanCounterControlSm::VlanCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper )
   : PolledFeatureSm( status, common, trace ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     commonCountersHelper_( commonCountersHelper ) {
   handleInitialized( features, { SubIntfL3Ingress_, SubIntfL3Egress_ } );
   if( enabledFeatures() )
      counterMemoryInitializedIs( true ); // also where VLANs went while there was no agent
}

void VlanCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 7, feature, fap, core, counterHwAddr, packets, octets );
   VEK_ASSERT( feature == VlanIngress_ || feature == VlanEgress_, "unrecognized featureID in CRPS entry: ", feature );
   VlanCounterAddr const addr{ counterHwAddr };
   if( addr.isValid() )
      commonCountersHelper_->updateCounterEntry( addr.vlanId(), feature == VlanEgress_, packets, octets );
   else
      VEK_TRACE( trace, 2, "updateCounters invalid vlan counter address: ", counterHwAddr );
}

bool VlanCounterControlSm::isNeeded( FeatureId feature ) const {
   // The feature asked about can be one of the L3 sub-interface ones, which the two VLAN checks
   // don't cover.
   return isEnabled( feature ) || isEnabled( VlanIngress_ ) || isEnabled( VlanEgress_ );
}

void VlanCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   PolledFeatureSm::doEnableOrDisableFeature( feature );
   if( isNew( SubIntfL3Ingress_ ) || isNew( SubIntfL3Egress_ ) )
      counterMemoryInitializedIs( true ); // anew, if they have come in place of VLANs
   VEK_TRACE( trace, 2, "removeStaleCommonCounters" );
   if( !enabledFeatures() ) {
      VEK_TRACE( trace, 3, "removeStaleCommonCounters deleting all common counter table entries" );
      // This drops the sums of every feature that adds to the common table. The sub-interface
      // table, keyed by interface, is kept.
      commonCountersHelper_->deleteAllCounterEntries();
   }
}

void VlanCounterControlSm::updateHwEnabled() {
   bridgingHwEnabled_->vlanIngressCountersEnabledIs( isEnabled( VlanIngress_ ) );
   bridgingHwEnabled_->vlanEgressCountersEnabledIs( isEnabled( VlanEgress_ ) );
}

Vek::Ptr<Uxo::Counters::VlanCountersSm> VlanCounterControlSm::pollerFactory() {
   // The callback holds a plain this, so the poller must not outlive this object.
   return Vek::make<Uxo::Counters::VlanCountersSm>(
      commonSmInfo()->entityManager(), [ this ]( VlanId vlanId ) { return vlanStats( vlanId ); } );
}

Plinx::Bridging::VlanStats VlanCounterControlSm::vlanStats( VlanId vlanId ) const {
   VEK_TRACE( trace, 9, "vlanStats vlanId: ", vlanId );
   // If VlanIngress_ brought 10 packets for a VLAN and SviIngress_ another 4, this reads 14.
   auto const in = commonCountersHelper_->counter( { vlanId, false } );
   auto const out = commonCountersHelper_->counter( { vlanId, true } );
   // All packets go into the unicast fields, as the table doesn't tell kinds of packets apart.
   return { .inOctets = in.octets, .inUcastPkts = in.packets, .outOctets = out.octets, .outUcastPkts = out.packets };
}

} // namespace KoraCounters
