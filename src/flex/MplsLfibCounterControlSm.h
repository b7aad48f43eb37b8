#pragma once
// Counts the packets of each MPLS route, and publishes them in "counter/mplsLfib". What no route is known for counts on
// the empty one.

#include "feature/FlexCounterControlSm.h"
#include "feature/KeyMap.h"
#include "flexcounters/ClearConfig.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

class MplsLfibCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::MplsLfib_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   MplsLfibCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using ClearConfig = Uxo::FlexCounter::MplsLfibCliClearConfig;
   using CounterTableReset = Uxo::FlexCounter::MplsLfibCounterTableReset;

   void setupCounterMemory() override;
   void handleCounterTableReset();
   void handleClearCountersOnLabelStackRequest( Nelto::BoundedMplsLabelStack const & labelStack );

   CounterPublisher<Mpls::RouteKey> helper_{ Catalogue::mplsRoutes };
   KeyMap<Hardware::Kora::LfibCounterHwKeyMapTable> const counterKeyMap_;
   Vek::Ptr<CounterTableReset> const counterTableResetStatus_;
   Vek::Watch<CounterTableReset const> const counterTableResetConfig_;
   Vek::Watch<ClearConfig const> const clearConfig_;
};

} // namespace KoraCounters
