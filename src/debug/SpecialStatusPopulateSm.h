#pragma once
// Publishes what a few sums of debug registers mean to others: discards and congestion marks, the bandwidth of each core,
// packets for sampling and of the IPsec engines, and whether the table for MAC addresses and host routes is full.
//
// Congestion marks and packets for sampling have an entry for each chip, from the moment when it can first be asked until
// its card goes. While nobody can ask it, they stay as they are.

#include "debug/SpecialCounters.h"
#include "features/Qos.h"
#include "kora/Config.h"
#include "kora/Status.h"
#include "kora/Tables.h"
#include "koracounters/IpsecEngineDebugCounter.h"
#include "sampling/IreEventorCounterTable.h"
#include "uxo/DebugCounters.h"
#include "uxo/FapFollower.h"

namespace KoraCounters {

class SpecialStatusPopulateSm : public Vek::Entity {
 public:
   using Status = Hardware::Kora::Status;

   SpecialStatusPopulateSm( Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir,
      Vek::Ptr<Uxo::Counters::Status> const & status, Vek::Ptr<Status const> const & koraStatus,
      Vek::Ptr<SpecialDebugCounters> const & specialDebugCounters,
      Vek::Ptr<Hardware::Kora::L3Counters::LemCounter> const & lemCounter,
      Vek::Ptr<Qos::HwCounter> const & qosHwCounter,
      Vek::Ptr<KoraLibCounters::IpsecEngineDebugCounter> const & ipsecEngineDebugCounter,
      Vek::Ptr<IreEventorCounterTable> const & ireEventorCounterTable,
      Vek::Ptr<Hardware::Kora::FapIngressBwCounter> const & fapIngressBwCounters );

 private:
   void handleFapInfo( U32 fapId );
   void forget( U32 fapId, Hardware::Kora::FapRevMajor family );
   void forgetGoneChips();
   void handleMactCamEntries( U32 fapId );
   void tellLemFull();

   void rqpDiscardsIs( U32 fapId, U64 sum, Vek::Seconds time );
   void mactCamEntriesIs( U32 fapId, U64 sum, Vek::Seconds time );
   void ecnCounterIs( U32 fapId, U64 sum, Vek::Seconds time );
   void ingressBytesIs( U32 fapId, U32 core, U64 Hardware::Kora::IngressBwCounter::*bytes, U64 sum );

   Vek::Ptr<Hardware::Kora::L3Counters::LemCounter> const lemCounter_;
   Vek::Ptr<Qos::HwCounter> const qosHwCounter_;
   Vek::Ptr<KoraLibCounters::IpsecEngineDebugCounter> const ipsecEngineDebugCounter_; // null without such engines
   Vek::Ptr<IreEventorCounterTable> const ireEventorCounterTable_;
   Vek::Ptr<Hardware::Kora::FapIngressBwCounter> const fapIngressBwCounters_;
   std::set<U32> lemFull_; // FAPs
   Vek::Watch<Status const> const koraStatus_;
   Vek::Watch<Uxo::Counters::Status> const status_;
   Uxo::Counters::FapFollower fapInfoDir_;
};

} // namespace KoraCounters
