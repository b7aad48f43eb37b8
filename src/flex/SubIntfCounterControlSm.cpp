/*
 * Adds up sub-interface counts from two sources in one table keyed by interface and direction.
 * Routed counts carry a VLAN in their address and go through the common VLAN helper, which finds
 * the interface. Bridged counts carry a number that a key map turns into an interface, and are
 * added here directly. The poller reads the sums through intfStats(), which also says whether each
 * direction is still being counted. Changes of the enabled features, of the published status or of
 * the pseudowire information lead to a new poll or to an emptied table.
 */
#include "flex/SubIntfCounterControlSm.h"

#include "flex/VlanCounterAddr.h"
#include "flexcounters/FlexCounters.h"
#include "vek/Env.h"

#include <algorithm>

namespace KoraCounters {

using namespace FlexCounters;
using Nelto::IntfId;

namespace {
Vek::Trace trace( "SubIntfCounterControlSm" );
}

std::vector<Keldo::Mount> SubIntfCounterControlSm::mounts() {
   // Must make the same choice as the constructor, which asks for the entity of the one path
   // mounted here and leaves the other watch null.
   if( hasServiceTypes() ) // who knows those of pseudowires
      return { { "interface/external/serviceType/winner", Vek::type<YaloExt::ServiceIntfTypeWinner>(), "r" } };
   return { { "pseudowire/agent/subintf", Vek::type<Interface::SubIntfPwStatus>(), "r" } };
}

SubIntfCounterControlSm::SubIntfCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper, Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : PolledIntfsSm( status, common, trace, knownIntfs ),
     published_( status, this,
        { { Hardware::Kora::CounterEngineStatus::featuresValidAttr, &SubIntfCounterControlSm::handlePublished } } ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     commonCountersHelper_( commonCountersHelper ),
     ingressKeyMap_( common->entityManager(), "hardware/kora/l2subintf/ingress/counterkeyinfo/config" ),
     egressKeyMap_( common->entityManager(), "hardware/kora/l2subintf/egress/counterkeyinfo/config" ),
     serviceIntfTypeWinner_( hasServiceTypes()
           ? entity<YaloExt::ServiceIntfTypeWinner const>( "interface/external/serviceType/winner" )
           : nullptr,
        this, { { YaloExt::ServiceIntfTypeWinner::serviceTypeAttr, &SubIntfCounterControlSm::handlePwSubIntf } } ),
     subIntfPwStatus_(
        hasServiceTypes() ? nullptr : entity<Interface::SubIntfPwStatus const>( "pseudowire/agent/subintf" ), this,
        { { Interface::SubIntfPwStatus::subIntfAttr, &SubIntfCounterControlSm::handlePwSubIntf } } ) {
   // Entries may be left from an earlier run, so those of interfaces no longer known are dropped
   // before the features are taken up.
   commonCountersHelper_->subIntfCounters()->forEachKey( [ this ]( IntfCountKey const & key ) {
      if( !isKnown( key.intfId ) )
         handleIntfGone( key.intfId ); // while there was no agent
   } );
   handleInitialized( features );
}

bool SubIntfCounterControlSm::hasServiceTypes() { return getToggleState( "MplsEvpnVpwsP25", "Yalo.json", true ); }

void SubIntfCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 8, feature, fap, core, counterHwAddr, packets, octets );
   if( feature == SubIntfL2Ingress_ || feature == SubIntfL2Egress_ ) {
      updateL2Counters( feature == SubIntfL2Egress_, fap, counterHwAddr, packets, octets );
      return;
   }
   VEK_ASSERT( feature == SubIntfL3Ingress_ || feature == SubIntfL3Egress_,
      "unrecognized featureID in CRPS entry: ", feature );
   // The VLAN is in the low 12 bits and higher bits are ignored: 0x1005 counts for VLAN 5. A field
   // of 0 or 0xfff is no VLAN, and its counts are dropped with a trace.
   VlanCounterAddr const addr{ counterHwAddr };
   if( addr.isValid() )
      commonCountersHelper_->updateCounterEntry( addr.vlanId(), feature == SubIntfL3Egress_, packets, octets );
   else
      VEK_TRACE( trace, 2, "updateCounters invalid SubInterfaceIngress (L3) counter address: ", counterHwAddr );
}

void SubIntfCounterControlSm::updateL2Counters( bool egress, FapId fap, U32 counterHwAddr, U64 packets, U64 octets ) {
   // Egress numbers are looked up per chip, so number 40 may stand for different interfaces on two
   // chips. Ingress numbers are looked up with anyFap() and mean the same on all of them.
   Hardware::Kora::CounterHwKey const hwKey{ counterHwAddr, egress ? fap : FapId::anyFap() };
   auto const & its = hints( fap, counterHwAddr );
   auto const intfId = ( egress ? egressKeyMap_ : ingressKeyMap_ ).object( hwKey, its.object );
   if( !intfId ) {
      VEK_TRACE( trace, 6, "updateCounterEntry no L2 subinterface ", egress ? "egress" : "ingress",
         " keymap entry for hwKey: ", hwKey );
      return;
   }
   // Corrected before the counts are built, so that both ways of adding below use the same octets.
   if( egress )
      octets = correctedOctets( SubIntfL2Egress_, fap, packets, octets );
   auto const & counters = commonCountersHelper_->subIntfCounters();
   IntfCountKey const key{ *intfId, egress };
   // The last field marks the counts as bridged, and adding takes over the newer mark. An entry of
   // 10 packets marked routed becomes 12 packets marked bridged after 2 bridged ones, and
   // isCounted() then goes by the L2 features.
   SubIntfCounts const counts{ packets, octets, true };
   // An existing entry is increased without asking whether the interface is known. A new one is
   // made just for a known interface, so late counts don't bring back an entry that
   // handleIntfGone() has deleted.
   if( !counters->knownCounterInc( key, counts, its.counts ) && isKnown( *intfId ) )
      counters->counterInc( key, counts );
}

void SubIntfCounterControlSm::updateHwEnabled() {
   auto const & enabled = bridgingHwEnabled_;
   enabled->subintfIngressCountersEnabledIs( isEnabled( SubIntfL3Ingress_ ) );
   enabled->subintfEgressCountersEnabledIs( isEnabled( SubIntfL3Egress_ ) );
   updateSubIntfL3CountersEnabled( enabled );
   if( isEnabled( SubIntfL3Ingress_ ) || isEnabled( SubIntfL3Egress_ ) )
      enabled->subintfL3CountersRateEnabledIs( true );

   enabled->subintfL2IngressCountersEnabledIs( isEnabled( SubIntfL2Ingress_ ) );
   enabled->subintfL2EgressCountersEnabledIs( isEnabled( SubIntfL2Egress_ ) );
   bool const l2 = isEnabled( SubIntfL2Ingress_ ) || isEnabled( SubIntfL2Egress_ );
   enabled->subintfL2CountersEnabledIs( l2 );
   enabled->subintfL2CountersRateEnabledIs( l2 );
}

Vek::Ptr<Uxo::SubIntfCountersSm> SubIntfCounterControlSm::pollerFactory() {
   return makePoller( { "interface/config/subintf", "interface/status/subintf", Catalogue::subIntfs }, numIntfs() );
}

// Empties the table by interface but leaves the one by VLAN, in which other features add up too.
void SubIntfCounterControlSm::handlePollerGone() { commonCountersHelper_->subIntfCounters()->counterDelAll(); }

void SubIntfCounterControlSm::handlePublished() {
   // While the status is not marked valid the feature set may be half changed, so nothing is
   // concluded from it.
   if( !published_->featuresValid() )
      return;
   if( enabledFeatures() )
      poll(); // others count routed ones, too
   else
      handlePollerGone(); // and nobody shows that
}

void SubIntfCounterControlSm::handleIntfGone( IntfId const & intfId ) {
   for( bool const egress : { false, true } )
      commonCountersHelper_->subIntfCounters()->counterDel( { intfId, egress } );
}

void SubIntfCounterControlSm::handlePwSubIntf( IntfId const & intfId ) {
   VEK_TRACE( trace, 1, "handlePwSubIntf intfId: ", intfId );
   pollObject( intfId );
}

bool SubIntfCounterControlSm::isAnyEnabled( std::initializer_list<FeatureId> features ) const {
   return std::any_of( features.begin(), features.end(), [ this ]( FeatureId its ) { return isEnabled( its ); } );
}

// The mark of the last counts picks the group of features to ask. If an outgoing entry is marked
// bridged and just SubIntfL2Ingress_ is enabled, the answer is true and the outgoing sum stays
// visible; with L3 features alone it is false.
bool SubIntfCounterControlSm::isCounted( IntfCountKey const & key ) const {
   return commonCountersHelper_->subIntfCounters()->counter( key ).bridged
      ? isAnyEnabled( { SubIntfL2Ingress_, SubIntfL2Egress_ } )
      : isAnyEnabled( { SubIntfL3Ingress_, SubIntfL3Egress_, VlanIngress_, VlanEgress_, IpVsiIngress_, SviIngress_,
         SviEgress_, VlanTcIngress_ } );
}

std::optional<SubIntfCounterControlSm::Polled> SubIntfCounterControlSm::intfStats( IntfId const & intfId ) const {
   VEK_TRACE( trace, 9, "getSubIntfCounters intfId: ", intfId );
   // The two directions are judged apart, since each entry has its own bridged mark.
   return { { intfStatistics( *commonCountersHelper_->subIntfCounters(), intfId ),
      uncounted( isCounted( { intfId, false } ), isCounted( { intfId, true } ) ) } };
}

} // namespace KoraCounters
