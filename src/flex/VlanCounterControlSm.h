#pragma once
// Counts the packets of each VLAN, in and out, and publishes them in "bridging/vlan/counter" and its snapshot.
//  - Chips and cores add up: a VLAN has one count a direction.
//  - The tables are also there for L3 sub-interfaces alone, which count by their internal VLANs. They go when a
//    feature is disabled and no VLAN is counted any more, whatever else stays enabled.
//  - Bridging::HwEnabled tells others which directions the hardware counts.

#include "engine/FlexCounterControlSm.h"
#include "flex/VlanCommonCountersHelper.h"
#include "uxo/CounterPoller.h"

namespace KoraCounters {

class VlanCounterControlSm : public FlexCounterControlSm {
 public:
   VlanCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void doEnableOrDisableFeature( FeatureId feature ) override;
   void updateHwEnabled( FeatureId feature );

   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
   Vek::Ptr<Plinx::Bridging::VlanCounterDir> vlanCountersDir_;
   Vek::Ptr<Plinx::Bridging::VlanCounterSnapshotDir> vlanCountersSnapshotDir_;
   Vek::Ptr<Uxo::Counters::VlanCountersSm> uxoVlanCountersSm_; // polls as long as it lives
};

} // namespace KoraCounters
