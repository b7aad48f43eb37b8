#include "flex/SubIntfCounterControlSm.h"

#include "flex/VlanCounterAddr.h"

#include <algorithm>
#include <span>

namespace KoraCounters {

using namespace FlexCounters;

namespace {
Vek::Trace trace( "SubIntfCounterControlSm" );
}

SubIntfCounterControlSm::SubIntfCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper )
   : PolledFeatureSm( status, common, trace ),
     published_( status, this,
        { { Hardware::Kora::CounterEngineStatus::featuresValidAttr, &SubIntfCounterControlSm::handlePublished } } ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     commonCountersHelper_( commonCountersHelper ),
     ingressKeyMap_( common->entityManager(), "hardware/kora/l2subintf/ingress/counterkeyinfo/config" ),
     egressKeyMap_( common->entityManager(), "hardware/kora/l2subintf/egress/counterkeyinfo/config" ),
     subIntfStatusDir_( entity<Interface::SubIntfStatusDir const>( "interface/status/subintf" ) ),
     serviceIntfTypeWinner_(
        entity<YaloExt::ServiceIntfTypeWinner const>( "interface/external/serviceType/winner" ) ),
     subIntfPwStatus_( entity<Interface::SubIntfPwStatus const>( "pseudowire/agent/subintf" ) ) {
   handleInitialized( { SubIntfL3Ingress_, SubIntfL3Egress_, SubIntfL2Ingress_, SubIntfL2Egress_ } );
}

void SubIntfCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 8, feature, fap, core, counterHwAddr, packets, octets );
   if( feature == SubIntfL2Ingress_ || feature == SubIntfL2Egress_ ) {
      updateL2Counters( feature == SubIntfL2Egress_, fap, counterHwAddr, packets, octets );
      return;
   }
   VEK_ASSERT( feature == SubIntfL3Ingress_ || feature == SubIntfL3Egress_,
      "unrecognized featureID in CRPS entry: ", feature );
   VlanCounterAddr const addr{ counterHwAddr };
   if( addr.isValid() )
      commonCountersHelper_->updateCounterEntry( addr.vlanId(), feature == SubIntfL3Egress_, packets, octets );
   else
      VEK_TRACE( trace, 2, "updateCounters invalid SubInterfaceIngress (L3) counter address: ", counterHwAddr );
}

void SubIntfCounterControlSm::updateL2Counters( bool egress, FapId fap, U32 counterHwAddr, U64 packets, U64 octets ) {
   Hardware::Kora::CounterHwKey const hwKey{ counterHwAddr, egress ? fap : FapId::anyFap() };
   auto const & its = hints( fap, counterHwAddr );
   auto const intfId = ( egress ? egressKeyMap_ : ingressKeyMap_ ).object( hwKey, its.object );
   if( !intfId ) {
      VEK_TRACE( trace, 6, "updateCounterEntry no L2 subinterface ", egress ? "egress" : "ingress",
         " keymap entry for hwKey: ", hwKey );
      return;
   }
   if( egress )
      octets = correctedOctets( SubIntfL2Egress_, fap, packets, octets );
   commonCountersHelper_->subIntfCounters()->counterInc( { *intfId, egress }, { packets, octets }, its.counts );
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
   return Vek::make<Uxo::SubIntfCountersSm>( commonSmInfo()->entityManager(),
      Uxo::IntfPaths{ "interface/config/subintf", "interface/status/subintf", "interface/counter/subintf" },
      numIntfs(), [ this ]( Nelto::IntfId const & intfId ) { return intfStats( intfId ); } );
}

bool SubIntfCounterControlSm::isBridged( Nelto::IntfId const & intfId ) const {
   constexpr U32 l2Mode = 4, pseudowire = 1;
   auto const status = subIntfStatusDir_ ? subIntfStatusDir_->intfStatus( intfId ) : nullptr;
   return ( status && status->mode() == l2Mode )
      || ( serviceIntfTypeWinner_ && serviceIntfTypeWinner_->serviceType( intfId ) == pseudowire )
      || ( subIntfPwStatus_ && subIntfPwStatus_->subIntfHas( intfId ) );
}

void SubIntfCounterControlSm::handlePublished() {
   if( published_->featuresValid() )
      poll(); // others count routed ones, too
}

bool SubIntfCounterControlSm::isCounted( Nelto::IntfId const & intfId ) const {
   static constexpr FeatureId routed[] = { SubIntfL3Ingress_, SubIntfL3Egress_, VlanIngress_, VlanEgress_,
      IpVsiIngress_, IpEgress_, SviIngress_, SviEgress_, VlanTcIngress_ };
   static constexpr FeatureId bridged[] = { SubIntfL2Ingress_, SubIntfL2Egress_ };
   auto const & features = isBridged( intfId ) ? std::span<FeatureId const>( bridged ) : routed;
   return std::any_of( features.begin(), features.end(), [ this ]( FeatureId its ) { return isEnabled( its ); } );
}

Uxo::SubIntfCountersSm::Polled SubIntfCounterControlSm::intfStats( Nelto::IntfId const & intfId ) const {
   VEK_TRACE( trace, 9, "getSubIntfCounters intfId: ", intfId );
   bool const counted = isCounted( intfId );
   return { intfStatistics( *commonCountersHelper_->subIntfCounters(), intfId ), uncounted( counted, counted ) };
}

} // namespace KoraCounters
