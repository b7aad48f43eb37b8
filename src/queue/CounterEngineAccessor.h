#pragma once
// The counts as the agent's parts share them. There are two stores:
//  - One ShmemAccessor for each counter source that needs memory. The counter engine adds every record to its current
//    counts, and a clear copies those to its snapshot.
//  - The queue counters' tables, which the queue-counter feature fills. Clears here leave them alone. Another process
//    reads them with an accessor of its own, made with plinxMountMode false.
//
// What users rely on:
//  - A source has one memory for all chip families that count it, from the first setupCrpsMem() that needs it until
//    a complete publication leaves it allocated on no family. An allocation that changes keeps memory and counts.
//  - Every FAP id up to and including maxFapsInSystem has a slot; the last holds what is summed over FAPs.
//  - Memory and counts outlive the agent.
//  - Readers tell what was counted since the last clear; their raw twins whatever was cleared. What isn't counted reads 0,
//    or absent where the counter can say so.
//  - Writers are for simulations: their reader gives back what was written. The traffic manager's add to what is there.

#include "keldo/Keldo.h"
#include "kora/ShmemAccessor.h"
#include "koracounters/QueueCounters.h"
#include "koracounters/VoqCounters.h"
#include "koratm/TmMapping.h"
#include "queue/QueueCounterValues.h"
#include "queue/QueueStore.h"

namespace KoraCounters {

class CounterEngineAccessor : public Vek::Entity {
 public:
   using CounterEngineStatus = Hardware::Kora::CounterEngineStatus;
   using CrpsSource = Hardware::Kora::Counters::CrpsSource;
   using FapAndCrpsSource = Hardware::Kora::CrpsCounters::FapAndCrpsSource;
   using FapId = Hardware::Kora::FapId;
   using LocalCoreId = Hardware::Kora::LocalCoreId;
   using ShmemAccessor = Hardware::Kora::ShmemAccessor;
   using SourceAndFapType = Hardware::Kora::SourceAndFapType;
   using Status = Hardware::Kora::Status;

   // Sets up the memory of all sources that are allocated by now.
   CounterEngineAccessor( Vek::Ptr<Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
      Vek::Ptr<CounterEngineStatus const> const & counterEngineStatus,
      Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode );

   ~CounterEngineAccessor() override;

   Vek::Ptr<Status const> const & koraStatus() const { return koraStatus_; }

   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping() const { return tmMapping_; }

   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping() const { return trafficClassMapping_; }

   Vek::Ptr<QueueCountersTables> const & queueCountersTables() const { return queueCountersTables_; }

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

   // Queues on the way in. FapId::myFap() stands for all FAPs, LocalCoreId::all() for all cores, VoqOffset::all() for all
   // queues of the interface. A port-channel has its counts for all FAPs and cores only.
   IngressCounter ingressCounter( IngressCounterKey const & key ) const;
   IngressCounter rawIngressCounter( IngressCounterKey const & key ) const;
   IngressTcCounter ingressTcCounter( FapId fapId, LocalCoreId coreId, Nelto::IntfId const & intfId ) const;
   void ingressCounterIs( IngressCounterKey const & key, IngressCounter const & value );
   void rawIngressCounterIs( IngressCounterKey const & key, IngressCounter const & value );

   // The first queue of an interface, whichever the key names: all that interfaces of the chips themselves have.
   IngressCounter voqCounter( IngressCounterKey const & key ) const;
   IngressCounter rawVoqCounter( IngressCounterKey const & key ) const;
   void voqCounterIs( IngressCounterKey const & key, IngressCounter const & value );
   void rawVoqCounterIs( IngressCounterKey const & key, IngressCounter const & value );

   // Queues on the way out, of one traffic class or all: on FAPs that count there, on those whose traffic manager
   // counts, and of port-channels. Classes that share a counter have it at the lower one when all are asked for.
   EgressCounter egressCounter( EgressCounterKey const & key ) const;
   EgressCounter rawEgressCounter( EgressCounterKey const & key ) const;
   void egressCounterIs( EgressCounterKey const & key, EgressCounter const & value );
   void rawEgressCounterIs( EgressCounterKey const & key, EgressCounter const & value );
   EgressTmCounter egressTmCounter( EgressCounterKey const & key ) const;
   EgressTmCounter rawEgressTmCounter( EgressCounterKey const & key ) const;
   void egressTmCounterIs( EgressCounterKey const & key, EgressTmCounter const & value );
   void rawEgressTmCounterIs( EgressCounterKey const & key, EgressTmCounter const & value );
   EgressLagCounter egressLagCounter( EgressCounterKey const & key ) const;
   EgressLagCounter rawEgressLagCounter( EgressCounterKey const & key ) const;
   void egressLagCounterIs( EgressCounterKey const & key, EgressLagCounter const & value );
   void rawEgressLagCounterIs( EgressCounterKey const & key, EgressLagCounter const & value );
   EgressLagCounter egressLagCounterDel( EgressCounterKey const & key ); // the snapshot stays

   // What reading queues has taken so far.
   U64 queueLookups() const { return ingressQueues_.lookups() + egressQueues_.lookups(); }

   // Packets that FAPs count at entries of their own: denied by egress ACLs, routed multicast at the end of its life,
   // denied between MLAG peers, checked for their size.
   Ozy::MaybeU63 egressAclDropCounter( FapId fapId ) const;
   Ozy::MaybeU63 egressMcastRoutedTtl1DropCounter( FapId fapId ) const;
   void egressMcastRoutedTtl1DropCounterIs( FapId fapId, LocalCoreId coreId, Ozy::MaybeU63 const & value );
   EgressAclCounter egressAclCounter( EgressCounterKey const & key ) const;
   void egressAclCounterIs( EgressCounterKey const & key, EgressAclCounter const & value );
   EgressMtuCounter egressMtuCounter( FapId fapId ) const;
   void egressMtuCounterIs( FapId fapId, LocalCoreId coreId, EgressMtuCounter const & value );

 private:
   using Faps = std::vector<U32>;

   void handleSourceAllocationInfo( SourceAndFapType const & key );
   void releaseUnusedMem();

   Faps fapsWithCore( FapId fapId, U32 core ) const;
   Faps presentFaps( Faps faps ) const;
   template<class Use>
   void forEachVoq( IngressCounterKey const & key, bool sinceClear, Use const & use ) const;
   IngressCounter readIngress( IngressCounterKey const & key, bool sinceClear ) const;
   void writeIngress( IngressCounterKey const & key, IngressCounter const & value, bool sinceClear );
   template<class Counter, class Use>
   void forEachEgressQueue( EgressCounterKey const & key, Use const & use ) const;
   template<class Counter>
   Counter readEgress( EgressCounterKey const & key, bool sinceClear ) const;
   template<class Counter>
   void writeEgress( EgressCounterKey const & key, Counter const & value, bool sinceClear );
   template<class Use>
   void forEachLagQueue( EgressCounterKey const & key, Use const & use ) const;
   EgressLagCounter readEgressLag( EgressCounterKey const & key, bool sinceClear ) const;
   void writeEgressLag( EgressCounterKey const & key, EgressLagCounter const & value, bool sinceClear );

   Vek::Ptr<Status const> const koraStatus_;
   Vek::Ptr<KoraTm::TmMapping const> const tmMapping_;
   Vek::Ptr<TrafficClassMapping const> const trafficClassMapping_;
   U32 const numFapsForCounters_;
   bool const writes_;
   Vek::Ptr<QueueCountersTables> const queueCountersTables_;
   QueueStore<IngressVoqKey, IngressVoqCountersMap> const ingressQueues_;
   QueueStore<EgressQueueKey, EgressQueueCountersMap> const egressQueues_;
   Plinx::Array<U64> egressWays_; // Catalogue::queueOutWays
   Vek::Watch<CounterEngineStatus const> const counterEngineStatus_;
};

struct SnapshotEntries { // 64-bit words of a core's block
   U32 start;
   U32 count;
};

// A clear: copies current counts to the snapshot, on `numStrides` FAPs from the first on. What lies beyond the end of a
// core's block is left out. Core 0 or 1 stands for itself, any other for all cores.
void doTakeSnapshot( Vek::Ptr<CounterEngineAccessor> const & accessor,
   Hardware::Kora::Counters::CrpsSource const & source, Hardware::Kora::FapId startFapId,
   std::vector<SnapshotEntries> const & entries, U32 numStrides, Hardware::Kora::LocalCoreId core );

inline void doTakeSnapshot( Vek::Ptr<CounterEngineAccessor> const & accessor,
   Hardware::Kora::Counters::CrpsSource const & source, Hardware::Kora::FapId startFapId, U32 startEntry,
   U32 snapshotEntries, U32 numStrides, Hardware::Kora::LocalCoreId core ) {
   doTakeSnapshot( accessor, source, startFapId, { { startEntry, snapshotEntries } }, numStrides, core );
}

} // namespace KoraCounters
