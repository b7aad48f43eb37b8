#pragma once
// Counts the packets of each sub-interface, in and out, and publishes them in "interface/counter/subintf". The chips
// count routed ones by their internal VLAN, and bridged ones, pseudowires among them, under numbers that another agent
// chooses. All of it adds up by interface, so that one which changes its VLAN or its service counts on.
//
// While one direction is counted, the other one keeps what it had. While neither is, an interface shows 0. Of which kind
// it is, its last packets say: what others tell of it may come late, or be missing for a moment. Routed ones are also
// counted by whoever counts their internal VLANs. That goes by what is published, since features that come and go
// together are told of it one after the other.

#include "feature/KeyMap.h"
#include "feature/PolledFeatureSm.h"
#include "features/Ports.h"
#include "flex/VlanCommonCountersHelper.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

class SubIntfCounterControlSm : public PolledIntfsSm<Uxo::SubIntfCountersSm> {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::SubIntfL2Ingress_,
      FlexCounters::SubIntfL2Egress_, FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   SubIntfCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
      Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
      Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

   // Another agent tells the type of each service. Otherwise one tells which interfaces are pseudowires.
   static bool hasServiceTypes();

 private:
   using KeyMapTable = Hardware::Kora::SubIntfCounterHwKeyMapTable;

   Vek::Ptr<Uxo::SubIntfCountersSm> pollerFactory() override;
   void handlePollerGone() override;
   void updateHwEnabled() override;
   void updateL2Counters( bool egress, FapId fap, U32 counterHwAddr, U64 packets, U64 octets );
   void handlePublished();
   void handleIntfGone( Nelto::IntfId const & intfId ) override;
   void handlePwSubIntf( Nelto::IntfId const & intfId );
   bool isAnyEnabled( std::initializer_list<FeatureId> features ) const;
   bool isCounted( IntfCountKey const & key ) const; // in any direction
   std::optional<Polled> intfStats( Nelto::IntfId const & intfId ) const override;

   Vek::Watch<Hardware::Kora::CounterEngineStatus const> const published_;
   Vek::Ptr<Bridging::HwEnabled> const bridgingHwEnabled_;
   Vek::Ptr<VlanCommonCountersHelper> const commonCountersHelper_;
   KeyMap<KeyMapTable> const ingressKeyMap_;
   KeyMap<KeyMapTable> const egressKeyMap_;
   Vek::Watch<YaloExt::ServiceIntfTypeWinner const> const
      serviceIntfTypeWinner_; // one of these two tells pseudowires
   Vek::Watch<Interface::SubIntfPwStatus const> const subIntfPwStatus_;
};

} // namespace KoraCounters
