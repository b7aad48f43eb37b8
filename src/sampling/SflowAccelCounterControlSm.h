#pragma once
// Counts the samples that the accelerator takes and the datagrams that it sends, over all chips, and publishes them in
// "hardware/sflowAccel/counters". The chips tell running totals; only what they rise by is new. What they told last is
// kept for the next agent, together with the chip or card that told it: another one begins at 0. So does a chip that has given
// up its engines, if only to get them back at once.

#include "feature/FlexCounterControlSm.h"
#include "features/Sampling.h"
#include "flexcounters/FlexCounters.h"
#include "kora/SchanAccess.h"
#include "sampling/ChipAllocations.h"
#include "sampling/IreEventorCounterTable.h"
#include "sflowaccel/SflowAccel.h"
#include "uxo/DebugCounters.h"

namespace KoraCounters {

class SflowAccelCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::SflowAccel_ };
   static std::vector<Keldo::Mount> mounts(); // what it needs beside the agent's own

   SflowAccelCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common,
      Vek::Ptr<IreEventorCounterTable const> const & ireEventorCounterTable,
      Vek::Ptr<Hardware::Kora::CoprocessorAssociatedInfo const> const & chips );

   // `packets` is the counter's total.
   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   using CounterKey = Hardware::SflowAccel::SflowAccelCounterKey;
   using Counters = Hardware::SflowAccel::Counters;
   using PPMapping = Hardware::Kora::SflowAccelPPMapping;

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;

   void handleIntf( Nelto::IntfId const & intfId );
   void handlePortMapVersion();
   void handleChips();
   FapId fapIdFromIntf( Nelto::IntfId const & intfId ) const; // null: not known
   void forgetIntf( Nelto::IntfId const & intfId );
   void forgetIntfs();
   void handleAllocation();
   std::optional<bool> hasEngines( FapId fap ) const; // to count samples; none: not known

   struct Datagrams { // that a chip has sent in all
      IreEventorCounter sent;
      Uxo::Counters::FapInfo card{}; // whose debug counters say so

      VEK_VALUE( Datagrams, sent, card );
   };

   Datagrams datagramsOf( IreEventorCounter const & sent ) const;
   void handleIreEventorCounter( IreEventorCounterKey const & key );
   void handleCountersCleared();
   void updateSflowAccelCounters( U64 samples, U64 datagrams );

   Vek::Ptr<Hardware::SflowAccel::SflowAccelCounterTable> lastReadTable_; // null while nothing is counted
   Plinx::Map<CounterKey, Hardware::SflowAccel::SflowAccelCounterEntry>
      formerlyRead_; // of chips that go on all the same, for the next agent, too
   Vek::Ptr<Counters> sflowAccelTable_;
   Plinx::Hint const total_; // in there
   std::unordered_map<Nelto::IntfId, CounterKey> intfIdToCounterKey_;
   Plinx::Map<IreEventorCounterKey, Datagrams> datagrams_;
   Vek::Ptr<Hardware::SflowAccel::Config const> const sflowAccelConfig_;
   Vek::Watch<Sflow::CounterConfig const> const sflowCounterConfig_;
   Vek::Watch<PPMapping const> const sflowAccelPPMapping_;
   Vek::Watch<IreEventorCounterTable const> const ireEventorCounterTable_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   ChipAllocations const allocations_;
   Vek::Ptr<Uxo::Counters::Status const> const cards_;
   Vek::Watch<Hardware::Kora::CoprocessorAssociatedInfo const> const chips_;
};

} // namespace KoraCounters
