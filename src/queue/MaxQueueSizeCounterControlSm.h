#pragma once
// Publishes how long each virtual output queue has been at most, as its chip reported it last. Queues of chips that are
// gone go with the next port map, and those of a card that was replaced while nobody counted them as soon as somebody does.

#include "feature/FlexCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "kora/Tables.h"
#include "plinx/Storage.h"

namespace KoraCounters {

class MaxQueueSizeCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::MaxQueueSize_ };

   MaxQueueSizeCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   // The size comes as the number of packets.
   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void handlePortMapVersion();

   Vek::Ptr<Hardware::Kora::MaxQueueSizeCounterTable> plinxTable_; // null: no counter memory
   Plinx::Array<F64> cards_; // by FAP: when it came, of those that are published. Their own time is the wall clock's
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
};

} // namespace KoraCounters
