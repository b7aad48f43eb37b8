/*
 * Counts traffic of VLAN interfaces in a table keyed by VLAN and direction, summed over all chips.
 * An ingress address holds the VLAN itself, while an egress address has to be looked up in a key
 * map. Routed packets go into this class's own table, and whatever has a valid VLAN goes on to the
 * common VLAN counters. The poller reads the own table through intfStats().
 */
#include "flex/SviCounterControlSm.h"

#include "flex/VlanCounterAddr.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using namespace FlexCounters;
using Bridging::VlanId;

namespace {
Vek::Trace trace( "SviCounterControlSm" );
}

std::vector<Keldo::Mount> SviCounterControlSm::mounts() {
   return {
      { "interface/config/eth/vlan", Vek::type<Interface::VlanIntfConfigDir>(), "r" },
      { "interface/status/eth/vlan", Vek::type<Interface::VlanIntfStatusDir>(), "r" },
   };
}

SviCounterControlSm::SviCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper, Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : PolledIntfsSm( status, common, trace, knownIntfs ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     commonCountersHelper_( commonCountersHelper ),
     egressKeyMap_( common->entityManager(), "hardware/kora/svi/egress/counterkeyinfo" ),
     sviAllFapsCounterInfo_( "KoraCounters/sviAllFapsCounterInfo", 256 ) {
   handleInitialized( features );
}

void SviCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 9, feature, fap, core, counterHwAddr, packets, octets );
   auto const & its = hints( fap, counterHwAddr );
   // The direction is settled here, the VLAN in one of the branches below. Neither the chip nor
   // the core is part of the key: 10 packets from one chip and 5 from another make 15.
   VlanCommonCounterKey key{ {}, feature == SviEgress_ };
   // Stays true for egress, where the address has no bit to tell routed packets from bridged ones.
   bool routedPkt = true;
   if( feature == SviIngress_ ) {
      // Bits 0 to 11 hold the VLAN and bit 12 the routed mark. 0x1064 is routed traffic of VLAN
      // 100 and goes into both tables; 0x0064 is bridged traffic of the same VLAN and goes into
      // the common one alone.
      SviIngressCounterAddr const addr{ counterHwAddr };
      if( !addr.isValid() ) {
         VEK_TRACE( trace, 2, "updateCounters invalid SviIngress counter address: ", counterHwAddr );
         return;
      }
      key.vlanId = addr.vlanId();
      routedPkt = addr.routedPkt();
   } else {
      VEK_ASSERT( feature == SviEgress_, "unrecognized featureID in CRPS entry: ", feature );
      // The key includes the chip, since an egress address is mapped for each chip separately.
      // Without an entry the VLAN is unknown, and the counts reach neither table.
      auto const * const vlanId = egressKeyMap_.object( { counterHwAddr, fap }, its.object );
      if( !vlanId ) {
         VEK_TRACE( trace, 2, "updateCounters No sviEgressInfo, counterHwAddr: ", counterHwAddr, " fapId: ", fap,
            " coreId: ", core );
         return;
      }
      key.vlanId = *vlanId;
   }
   if( routedPkt ) {
      VEK_TRACE( trace, 9, "updateSviCounterEntry vlanId:", key.vlanId, " egressPkt:", key.egressPkt,
         " packets:", packets, " octets:", octets );
      sviAllFapsCounterInfo_.counterInc( key, { packets, octets }, its.counts );
   }
   // Outside the condition above, so that bridged packets are still counted for the VLAN.
   commonCountersHelper_->updateCounterEntry( key.vlanId, key.egressPkt, packets, octets );
}

void SviCounterControlSm::updateHwEnabled() {
   bridgingHwEnabled_->sviIngressCountersEnabledIs( isEnabled( SviIngress_ ) );
   bridgingHwEnabled_->sviEgressCountersEnabledIs( isEnabled( SviEgress_ ) );
   VEK_TRACE( trace, 1, "sviEgressCountersEnabled ", isEnabled( SviEgress_ ), " sviIngressCountersEnabled ",
      isEnabled( SviIngress_ ) );
}

Vek::Ptr<UxoCounters::SviCountersSm> SviCounterControlSm::pollerFactory() {
   return makePoller(
      { "interface/config/eth/vlan", "interface/status/eth/vlan", Catalogue::vlanIntfs }, numIntfs() );
}

std::optional<SviCounterControlSm::Polled> SviCounterControlSm::intfStats( Nelto::IntfId const & intfId ) const {
   VEK_TRACE( trace, 8, "intfStats intfId: ", intfId );
   U32 const vlanId = Nelto::VlanIntfId::vlanId( intfId );
   // 0 means that the interface has no VLAN to look up, so there is nothing to publish. This has
   // to be checked before a VlanId is made from it.
   if( !vlanId )
      return std::nullopt;
   return { { intfStatistics( sviAllFapsCounterInfo_, VlanId( vlanId ) ), // beyond 4094 it throws
      uncounted( isEnabled( SviIngress_ ), isEnabled( SviEgress_ ) ) } };
}

} // namespace KoraCounters
