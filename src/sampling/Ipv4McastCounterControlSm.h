/*
 * Ties together a total, a rate and a remembered total for each counter key, which have to come
 * and go together. The base class drives setup, cleanup and counting through the overrides, while
 * the rate clock and the timer drive the rates in between. Until setup has run, counts and rate
 * passes are turned away.
 */
#pragma once
// Counts the packets of each IPv4 multicast route, and publishes them in "counter/ipv4Mcast", with their rates.

#include "feature/ActiveCounterKeys.h"
#include "feature/FlexCounterControlSm.h"
#include "features/Routing.h"
#include "flexcounters/ClearConfig.h"
#include "flexcounters/FlexCounters.h"
#include "uxo/RateClock.h"

namespace KoraCounters {

class Ipv4McastCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::Ipv4Mcast_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   Ipv4McastCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using CounterIndex = FlexCounters::CounterIndex;
   using ClearConfig = Uxo::FlexCounter::Ipv4McastCliClearConfig;

   static constexpr Vek::Seconds pollingPeriod = 5;

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void updateRates();
   void removeStaleCounters();
   void deleteCounterEntry( CounterIndex counterKey );
   void handleClearCountersOnMrouteRequest( CounterIndex const & counterKey );

   CounterPublisher<CounterIndex> mrouteCounters_{ Catalogue::multicastRoutes };
   Vek::Ptr<FlexCounters::RateCounterTable> const rateCounterTable_;
   std::unordered_map<CounterIndex, FlexCounters::PacketsAndOctets> rated_; // the totals that the rates include
   // 0 means that no pass has been made since the last setup.
   Vek::Seconds ratesTime_ = 0;
   // Its callback deletes from the three members above, so it is declared after them: they are
   // constructed before it and destroyed after it.
   ActiveCounterKeys counterKeys_;
   Vek::Ptr<Routing::Multicast::Fib::VrfConfig const> const mcastVrfConfig_;
   Vek::Watch<ClearConfig const> const clearConfig_;
   Uxo::FlexCounter::RateClock const rateClock_;
   Vek::Timer updateRatesTimer_;
};

} // namespace KoraCounters
