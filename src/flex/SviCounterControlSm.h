#pragma once
// Counts what is routed through each VLAN interface, in and out, and publishes it in "interface/counter/svi". All that
// the chips count for it goes into the common VLAN counters, too, bridged packets as well.

#include "feature/KeyMap.h"
#include "feature/PolledFeatureSm.h"
#include "flex/VlanCommonCountersHelper.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

class SviCounterControlSm : public PolledIntfsSm<UxoCounters::SviCountersSm> {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::SviIngress_, FlexCounters::SviEgress_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   SviCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
      Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   Vek::Ptr<UxoCounters::SviCountersSm> pollerFactory() override;
   void updateHwEnabled() override;
   std::optional<Polled> intfStats( Nelto::IntfId const & intfId ) const override;

   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
   KeyMap<Hardware::Kora::SviEgressCounterHwKeyMapTable> const egressKeyMap_;
   CountTable<VlanCommonCounterKey> sviAllFapsCounterInfo_;
};

} // namespace KoraCounters
