#pragma once
// The counts as the agent's parts share them. There are two stores:
//  - One ShmemAccessor for each counter source that needs memory. The counter engine adds every record to its current
//    counts, and a clear copies those to its snapshot.
//  - The queue counters' tables, which the queue-counter feature fills. Clears here leave them alone.
//
// What users rely on:
//  - A source has one memory for all chip families that count it, from the first setupCrpsMem() that needs it until
//    a complete publication leaves it allocated on no family. An allocation that changes keeps memory and counts.
//  - Every FAP id up to and including maxFapsInSystem has a slot; the last holds what is summed over FAPs.
//  - Memory and counts outlive the agent.

#include "keldo/Keldo.h"
#include "kora/ShmemAccessor.h"
#include "koracounters/QueueTables.h"
#include "koracounters/VoqCounters.h"
#include "koratm/TmMapping.h"

namespace KoraCounters {

class CounterEngineAccessor : public Vek::Entity {
 public:
   using CounterEngineStatus = Hardware::Kora::CounterEngineStatus;
   using CrpsSource = Hardware::Kora::Counters::CrpsSource;
   using FapAndCrpsSource = Hardware::Kora::CrpsCounters::FapAndCrpsSource;
   using ShmemAccessor = Hardware::Kora::ShmemAccessor;
   using SourceAndFapType = Hardware::Kora::SourceAndFapType;
   using Status = Hardware::Kora::Status;

   // Sets up the memory of all sources that are allocated by now.
   CounterEngineAccessor( Vek::Ptr<Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
      Vek::Ptr<CounterEngineStatus const> const & counterEngineStatus,
      Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode );

   Vek::Ptr<Status const> const & koraStatus() const { return koraStatus_; }

   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping() const { return tmMapping_; }

   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping() const { return trafficClassMapping_; }

   Vek::Ptr<QueueCountersTables> const & queueCountersTables() const { return queueCountersTables_; }

   U32 numFapsForCounters() const { return numFapsForCounters_; }

   // For the counter engine, after the status has changed: an allocation is published, or gone or about to be
   // replaced. In between, sourceAllocationInfoPtr() keeps the allocation as it was at set-up.
   void setupCrpsMem( SourceAndFapType const & key );
   void cleanupCrpsMem( SourceAndFapType const & key );

   VEK_KEYED( SourceAndFapType, Hardware::Kora::CrpsSourceAllocationInfoPtr, srcAndFapType, sourceAllocationInfoPtr );

   // The memory of a source, null where it has none; setupShmemAccessor() gives it one.
   VEK_HASH( CrpsSource, Vek::Ptr<ShmemAccessor>, shmemAccessor );
   Vek::Ptr<ShmemAccessor> setupShmemAccessor( CrpsSource const & source );

   // A FAP's counts of a source, laid out as kora/CrpsCounters.h says. Null without memory or slot.
   void * currentShmemPtr( FapAndCrpsSource const & key ) const;
   void * snapshotShmemPtr( FapAndCrpsSource const & key ) const;

   // Whether the source counts the feature on that family now.
   bool counterEngineConfigured(
      CrpsSource const & source, Hardware::Kora::FapType fapType, FlexCounters::FeatureId featureId ) const;

   // Forgets what a FAP has counted, as when its card has gone.
   void zeroCounters( FapAndCrpsSource const & key );

   // Forgets everything, queue counters too. On simulated switches only.
   void clearMem();

 private:
   void releaseUnusedMem();

   Vek::Ptr<Status const> const koraStatus_;
   Vek::Ptr<KoraTm::TmMapping const> const tmMapping_;
   Vek::Ptr<TrafficClassMapping const> const trafficClassMapping_;
   U32 const numFapsForCounters_;
   Vek::Ptr<QueueCountersTables> queueCountersTables_;
   Vek::Watch<CounterEngineStatus const> const counterEngineStatus_;
};

// A clear: copies current counts to the snapshot, on `numStrides` FAPs from the first on. Entries are 64-bit words of
// a core's block; what lies beyond its end is left out. Core 0 or 1 stands for itself, any other for all cores.
void doTakeSnapshot( Vek::Ptr<CounterEngineAccessor> const & accessor,
   Hardware::Kora::Counters::CrpsSource const & source, Hardware::Kora::FapId startFapId, U32 startEntry,
   U32 snapshotEntries, U32 numStrides, Hardware::Kora::LocalCoreId core );

} // namespace KoraCounters
