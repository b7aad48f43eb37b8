#pragma once
// Counts the flows that the chips sample by themselves, and publishes them in "counter/sampledFlowTracking", with the
// interface and the time at which a flow was seen last. Nobody clears them.

#include "feature/FlexCounterControlSm.h"
#include "feature/KeyMapFollower.h"
#include "features/Sampling.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

struct FlowCounts {
   U64 packets = 0;
   U64 bytes = 0;
   Nelto::IntfId intfId;
   F64 lastTime = 0; // UTC

   FlowCounts & operator+=( FlowCounts const & other ) {
      packets += other.packets;
      bytes += other.bytes;
      intfId = other.intfId;
      lastTime = other.lastTime;
      return *this;
   }

   VEK_VALUE( FlowCounts, packets, bytes, intfId, lastTime );
};

class SampledFlowTrackingCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::SampledFlowTracking_ };

   SampledFlowTrackingCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using HoFlowStatus = FlowTracking::HoFlowStatus;

   void countersDone() override { now_ = 0; }
   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void clearCounters( Vek::String const & ) override {}
   void handleHoFlow( FlowTracking::IpFlowKey const & flowKey ) {
      counterKeyMap_.handleListed( flowKey, hoFlowBirth_, hoFlowStatus_->hoFlow().birth() );
   }

   CounterPublisher<FlowTracking::IpFlowKey, FlowCounts> flowCounters_{ Catalogue::sampledFlows, 16384 };
   F64 now_ = 0; // UTC, while counts are told; then 0
   KeyMapFollower<Hardware::Kora::SampFlowTrackCounterHwKeyMapTable> counterKeyMap_;
   Vek::Watch<HoFlowStatus const> const hoFlowStatus_;
   TableBirth hoFlowBirth_;
};

} // namespace KoraCounters
