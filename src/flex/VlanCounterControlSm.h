#pragma once
// Counts the packets of each VLAN, in and out, and publishes them in "bridging/vlan/counter" and its snapshot.
//  - Chips and cores add up: a VLAN has one count a direction.
//  - The tables are also there for L3 sub-interfaces alone, which count by their internal VLANs. They go when a
//    feature is disabled and no VLAN is counted any more, whatever else stays enabled. Who comes at once gets new ones.
//  - Bridging::HwEnabled tells others which directions the hardware counts.

#include "feature/PolledFeatureSm.h"
#include "flex/VlanCommonCountersHelper.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

class VlanCounterControlSm : public PolledFeatureSm<Uxo::Counters::VlanCountersSm> {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::VlanIngress_, FlexCounters::VlanEgress_ };

   VlanCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   Vek::Ptr<Uxo::Counters::VlanCountersSm> pollerFactory() override;
   void updateHwEnabled() override;
   bool isNeeded( FeatureId feature ) const override;
   void doEnableOrDisableFeature( FeatureId feature ) override;
   Plinx::Bridging::VlanStats vlanStats( Bridging::VlanId vlanId ) const;

   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
};

} // namespace KoraCounters
