#pragma once
// Counts the IP and MPLS packets that leave, by interface, and publishes them in "counter/ip". Older chips count by the
// encapsulation that a packet gets, newer ones by the VLAN that it is routed on.

#include "flex/IpCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "uxo/Uxo.h"

namespace KoraCounters {

class EgressIpCounterControlSm : public PublishedIntfsSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::IpEgress_ };

   EgressIpCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
      Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void doEnableOrDisableFeature( FeatureId feature ) override;
   void clearCounters( Vek::String const & intfName ) override;

   // What an address counts; false: nothing known.
   bool byEncapsulation( FapId fap, LocalCoreId core, U32 counterHwAddr, IpCounterKey & key ) const;
   bool byVsi( FapId fap, U32 counterHwAddr, IpCounterKey & key ) const;

   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   Vek::Ptr<Uxo::HwEgressEncapInfoTable const> const egressEncapInfo_;
   IpFlexCounters ipFlexCounters_{ Catalogue::ipOut };
};

} // namespace KoraCounters
