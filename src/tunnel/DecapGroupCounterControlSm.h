#pragma once
// Counts what is taken out of tunnels, by the address at which they end, and publishes it in "counter/decapGroup".

#include "feature/FlexCounterControlSm.h"
#include "feature/KeyMapMirror.h"
#include "flexcounters/ClearConfig.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

class DecapGroupCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::DecapGroup_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   DecapGroupCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using ClearConfig = Uxo::FlexCounter::DecapGroupCliClearConfig;

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void clearCounters( Vek::String const & intfName ) override;
   void handleClearCountersRequest( Nelto::IpGenAddr const & decapIp );

   CounterPublisher<Nelto::IpGenAddr> decapGroupCounters_{ Catalogue::decapGroups };
   KeyMapMirror<Hardware::Kora::DecapGroupCounterHwKeyMapTable> counterKeyMap_;
   Vek::Watch<ClearConfig const> const countersClearConfig_;
};

} // namespace KoraCounters
