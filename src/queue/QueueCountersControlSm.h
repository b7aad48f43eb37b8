#pragma once
// Counts what each queue of the switch lets in and drops: virtual output queues on the way in, egress queues on the way
// out. A counter's record goes into the memory of its FAP and on to the interface whose queue it is (QueueRecords.h).
// Tables tell readers where the counts of each queue lie (QueueTable.h). This machine keeps them in step with the cards,
// the port map, the traffic classes and the port-channels, and clears them.
//
//  - What a card has counted on the way in outlives it, since the queues are those of other cards' ports, too. It goes to
//    a sum beside the FAPs. What it has counted on the way out goes with its ports.
//  - An interface that comes begins at 0. Queues that move to another place take their counts along, and those of classes
//    that share a counter are the lower one's.
//  - When traffic classes move to other queues, all egress queues read 0.

#include "feature/FlexCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "queue/QueueRecords.h"
#include "queue/QueueTable.h"

namespace KoraCounters {

class QueueCountersControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::IngressVoq_, FlexCounters::EgressQueue_ };

   QueueCountersControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping, Vek::Ptr<Lag::Config const> const & lagConfig,
      Vek::Ptr<Interface::EthLagIntfConfigDir const> const & ethLagIntfConfigDir,
      Vek::Ptr<VoqCounters::Status> const & voqStatus,
      Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
      Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCounters );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;
   void countersDone() override;

 private:
   using Faps = std::vector<U32>;
   using IngressQueues = QueueTable<IngressVoqKey, IngressVoqCountersMap>;
   using EgressQueues = QueueTable<EgressQueueKey, EgressQueueCountersMap>;

   struct Memory { // there while the queues are counted
      Memory( QueueCountersControlSm const & sm, Vek::Ptr<QueueCountersTables> const & tables );

      IngressQueues ingress;
      EgressQueues egress;
      LagQueueCounters lag;
      QueueRecords records;
   };

   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void clearCounters( Vek::String const & intfName ) override;

   struct Changes { // since the last port map. Without ports: everything may have changed
      SomePorts ports;
      std::set<Nelto::IntfId> intfs;                                              // whose these ports were and are
      std::tuple<QueuePlaces<IngressVoqKey>, QueuePlaces<EgressQueueKey>> queues; // that they had
   };

   void handleSlots();
   void handleCards() { settled_ = false; }
   void handlePortMapVersion();
   Changes takeChanges();
   std::vector<Hardware::Kora::SlotInfo> changedCards() const;
   void forgetFaps( std::vector<Hardware::Kora::SlotInfo> const & cards );

   // Those that may have counted something in the queue.
   Faps const & fapsOf( IngressVoqKey const & ) const { return faps_; }

   Faps fapsOf( EgressQueueKey const & key ) const;

   template<class Intfs, class Queues, class Key>
   void reconcile( Queues & queues, QueuePlaces<Key> const & places, bool complete, Changes const & changes );
   void reconcileEgressQueues( Changes const & changes );
   void handleTcToTxQueueMap();
   bool anyTcRemapped() const;
   void handleLag( Nelto::IntfId lagIntfId );
   template<class Queues>
   void clear( Queues & queues, Vek::String const & name );

   Vek::Ptr<VoqCounters::Status> const voqStatus_;
   Vek::Ptr<Lag::Config const> const lagConfig_;
   Vek::Ptr<IntfDiscardCountersAccessor> const intfDiscardCounters_;
   Vek::Ptr<IntfQueueCountersAccessor> const intfQueueCounters_;
   Vek::Ptr<IntfSppidCache> intfSppidCache_; // null: no port map was valid yet
   Faps faps_;                               // all there may be, and the sum of those that are gone
   std::optional<Memory> memory_;
   bool settled_ = false; // all queues are where the last port map had them; else the next one looks at each
   Vek::ChangedKeys<Hardware::Kora::SystemPhyPortId> mappedPorts_;
   Vek::ChangedKeys<Hardware::Kora::SystemPhyPortId> namedPorts_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   Vek::Watch<KoraTm::TmMapping const> const tmMapping_;
   Vek::Watch<TrafficClassMapping const> const trafficClassMapping_;
   Vek::Watch<Interface::EthLagIntfConfigDir const> const ethLagIntfConfigDir_;
};

} // namespace KoraCounters
