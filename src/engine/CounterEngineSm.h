#pragma once
// The counter engine: once a poll period it drains the counter FIFOs of every chip on every card, and hands what the
// chips have counted to the features.
//
//  - An agent that starts while others are at work on the maps of ports and queues leaves all records to the chips until
//    both are valid, for a minute at most: chips haven't room for ever.
//  - When the maps turn invalid, what lies in the rings is read at once: its ports may be others' afterwards.
//  - A card is taken up at the first poll that finds it initialised and configured, and dropped at the first that
//    doesn't, or that finds another card there.
//  - So is each of its chips: one that isn't known, or isn't there any more, leaves the others alone.
//  - A chip that vanishes costs the rest of its own poll and nothing else; the next poll tries again.
//  - One record a chip tells how far the polls have come with it, and for how long others wait for it. Its own sources give
//    no engine back before all that was counted by then has been read, however much the chip has to tell all the time.
//  - What a chip counts is read by the allocation that this chip has, as it reports itself: others may be earlier or
//    later, or out of reach. Where none reports, the published one holds, at once when it changes.
//  - counterEnginePollStatus tells others how far the polls have come. A source's version there rises after at least
//    5 seconds' worth of polls that have reached each chip: by then all that its engines had counted before has been read.

#include "engine/CounterEngineStatTrackers.h"
#include "engine/CounterProcessorFapInfo.h"
#include "kora/SliceConfig.h"
#include "ozy/AgentSocket.h"
#include "vek/Dir.h"
#include "vek/Loop.h"

#include <memory>

namespace KoraCounters {

class CounterEngineSm : public Vek::Entity {
 public:
   using CounterEngineStatus = Hardware::Kora::CounterEngineStatus;
   using SourceAndFapType = Hardware::Kora::SourceAndFapType;
   using Status = Hardware::Kora::Status;

   CounterEngineSm( Vek::Ptr<Status const> const & koraStatus,
      Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig,
      Vek::Ptr<VoqCounters::Config const> const & voqConfig, Vek::Ptr<VoqCounters::Status> const & voqStatus,
      Vek::Ptr<CounterEngineStatus const> const & counterEngineStatus,
      Vek::Ptr<Hardware::Kora::CounterEnginePollStatus> const & counterEnginePollStatus,
      Vek::Ptr<CounterEngineAccessor> const & counterAccessor, Vek::Ptr<CrpsEntryHandler> const & entryHandler,
      Vek::Ptr<Vek::Dir const> const & fapStatusDir ); // what runs on the chips, by slot; null: as allocated

   Vek::Ptr<CounterEngineStatTrackers> const & statTrackers() const { return statTrackers_; }

   Vek::Ptr<Ozy::AgentSocketHandlerSm> const & agentsocketSm() const { return agentsocketSm_; }

   CounterProcessorFapInfo * counterProcFapInfo( U32 fapId ); // null for a chip that isn't drained

   void dumpCounterInfo() const; // into the trace, a line for each FIFO that has had records

 private:
   struct LocalSlotInfo { // a card whose chips are drained
      Vek::Seconds genTime = 0;
      Hardware::Kora::FapRevMajor major = {}; // of its chips
      U32 dmaPa = 0;
      std::shared_ptr<std::byte> linecardDma; // unmapped after the last of the chips has gone
      std::map<FapId, CounterProcessorFapInfo> counterProcFapInfo;
   };

   using ChipPolls = Hardware::Kora::ChipPolls;
   using Chips = std::map<FapId, ChipPolls>; // those with which not all is well

   void handlePortMapValid();
   void handleTimer();
   Chips readRings();
   void pollSlot( Vek::String const & slotName, Hardware::Kora::SlotInfo const & slot, Chips & chips );
   ChipPolls missed( FapId fapId ) const;
   ChipPolls pollFap(
      Vek::String const & slotName, LocalSlotInfo & slot, FapId fapId, Hardware::Kora::FapConfig const & config );
   bool isAhead( FapId fapId, Hardware::Kora::CounterEngineFapStatus const & chip ) const;
   bool isPublished( Hardware::Kora::CrpsSourceAllocationInfo const & allocation ) const;
   void chipPollsAre( Chips const & chips );
   Hardware::Kora::FapRevMajor fapRevMajor( Hardware::Kora::SlotInfo const & slot ) const;
   void updateFaps( Vek::String const & slotName, LocalSlotInfo & its, Hardware::Kora::SlotInfo const & slot );
   void doSetupLinecard( Vek::String const & slotName, Hardware::Kora::SlotInfo const & slot );
   void doCleanupLinecard( Vek::String const & slotName );

   void handleCounterSource( SourceAndFapType const & key );
   void doSetupCounterSource( SourceAndFapType const & key );
   void doCleanupCounterSource( SourceAndFapType const & key );
   Vek::Ptr<CounterSource> counterSource( Hardware::Kora::CrpsSourceAllocationInfoPtr const & allocation );
   Vek::Ptr<Hardware::Kora::CounterEngineFapStatus const> fapStatus(
      Vek::String const & slotName, FapId fapId ) const;
   std::vector<Vek::Ptr<CounterSource>> counterSources( Vek::String const & slotName, FapId fapId );

   void handlePeriodPoll();
   void scheduleNextPoll();
   U32 minPollsForCrpsDrain() const;
   void updateCrpsDrainStatus();
   Vek::Seconds countsSince( FapId fapId, Vek::Seconds cardGenIdTime ) const;

   Vek::Ptr<Status const> const koraStatus_;
   Vek::Ptr<Hardware::Kora::SliceConfig const> const sliceConfig_;
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus> const counterEnginePollStatus_;
   Vek::Ptr<CounterEngineAccessor> const counterAccessor_;
   Vek::Ptr<CrpsEntryHandler> const entryHandler_;
   Vek::Ptr<Vek::Dir const> const fapStatusDir_;
   Vek::Ptr<CounterEngineStatTrackers> const statTrackers_ = Vek::make<CounterEngineStatTrackers>();
   std::map<SourceAndFapType, Vek::Ptr<CounterSource>> counterSource_; // as published
   std::vector<Vek::Ptr<CounterSource>> unpublishedSource_;            // as some chips still have it, or already
   std::map<Vek::String, LocalSlotInfo> localSlotInfo_;
   Vek::Seconds lastPollTime_ = 0;     // or when the maps turned invalid after that
   Vek::Seconds previousPollTime_ = 0; // of the poll before the one under way
   Vek::Seconds mapsDue_;
   Vek::Ptr<Ozy::AgentSocketHandlerSm> const agentsocketSm_;
   Vek::Watch<VoqCounters::Config const> const voqConfig_;
   Vek::Watch<CounterEngineStatus const> const counterEngineStatus_;
   Vek::Watch<Status const> const portMap_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
