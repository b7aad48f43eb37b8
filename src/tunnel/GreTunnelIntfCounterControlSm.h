#pragma once
// Counts what comes in and leaves through GRE tunnel interfaces, and publishes it in "interface/counter/tunnel/fastpath".

#include "feature/CountTable.h"
#include "feature/KeyMapMirror.h"
#include "feature/PolledFeatureSm.h"
#include "flexcounters/FlexCounters.h"
#include "tunnel/TunnelCounterKeys.h"

namespace KoraCounters {

using GreTunnelIntfCounterKey = IntfCountKey;

class GreTunnelIntfCounterControlSm : public PolledFeatureSm<UxoCounters::GreTunnelIntfCountersSm> {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::GreTunnelIntfIngress_,
      FlexCounters::GreTunnelIntfEgress_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   GreTunnelIntfCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   Vek::Ptr<UxoCounters::GreTunnelIntfCountersSm> pollerFactory() override;
   void handlePollerMade() override;
   void handlePollerGone() override;
   std::optional<UxoCounters::GreTunnelIntfCountersSm::Polled> intfStats( Nelto::IntfId const & intfId ) const;

   Nelto::IntfId const & tunnelIntfId( FlexCounters::CounterIndex index ); // empty for other tunnels
   static FlexCounters::CounterIndex tunnelIndex( Nelto::IntfId const & intfId );
   void removeCounter( GreTunnelIntfCounterKey const & key );

   IntfCountTable greTunnelIntfAllFapsCounterInfo_;
   KeyMapMirror<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable> ingressCounterKeyMap_;
   TunnelCounterKeys egressCounterKeys_;

   struct Name {
      FlexCounters::CounterIndex index = ~0ull;
      Nelto::IntfId intfId;
   };

   std::vector<Name> tunnelIntfIds_ = std::vector<Name>( 4096 ); // the last ones asked for, by the index's low bits
};

} // namespace KoraCounters
