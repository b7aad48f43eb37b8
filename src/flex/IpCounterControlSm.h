#pragma once
// Counts the IP and MPLS packets that come in, by port or by the VLAN they are routed on, and publishes them by
// interface in "counter/ip" and "counter/mplsInterfaceIngress". By VLAN, they go into the common VLAN counters, too.

#include "feature/PublishedIntfsSm.h"
#include "flex/VlanCommonCountersHelper.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

struct IpCounterKey {
   Nelto::IntfId intfId;
   FlexCounters::IpCounterType type = FlexCounters::none_;

   VEK_VALUE( IpCounterKey, intfId, type );
};

using IpFlexCounters = CounterPublisher<IpCounterKey>;

class IpCounterControlSm : public PublishedIntfsSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::IpIngress_, FlexCounters::IpVsiIngress_,
      FlexCounters::IpIngress30_ };

   IpCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
      Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled, Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void doEnableOrDisableFeature( FeatureId feature ) override;
   void clearCounters( Vek::String const & intfName ) override;

   void updatePort( FapId fap, LocalCoreId core, U32 counterHwAddr, FlexCounters::PacketsAndOctets const & counts );
   void updateVsi( FapId fap, U32 counterHwAddr, FlexCounters::PacketsAndOctets const & counts );
   void publish( IpFlexCounters & counters, IpCounterKey const & counted,
      FlexCounters::PacketsAndOctets const & counts, Plinx::Hint const & hint );

   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   IpFlexCounters ipFlexCounters_{ Catalogue::ipIn };
   IpFlexCounters l3IpFlexCounters_{ Catalogue::ipRoutedIn };
   CounterPublisher<Nelto::IntfId> mplsInterfaceIngressCounters_{ Catalogue::mplsIn };
};

} // namespace KoraCounters
