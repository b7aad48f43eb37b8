#pragma once
// The road of a queue's counter record: into the memory of its FAP, and on to the interface whose queue it is, to the
// packets that this one has discarded and to its port-channel.
//
//  - The memory takes each record as it comes. What goes to people is summed up by interface first, since the records of
//    an interface follow one another, and handed over with the next interface's, or by done().
//  - A record that names no queue we know costs itself and a trace. An address beyond the last raises RangeException.

#include "flitlogger/Flitlogger.h"
#include "queue/IntfDiscardCountersAccessor.h"
#include "queue/LagQueueCounters.h"
#include "queue/QueuePlaces.h"
#include "vek/ChangedKeys.h"

namespace KoraCounters {

class QueueRecords {
 public:
   using FapId = Hardware::Kora::FapId;

   struct Record {
      FapId fap;
      Hardware::Kora::LocalCoreId core;
      U32 address;
      U64 packets;
      U64 bytes;
   };

   QueueRecords( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
      Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
      Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCounters, Vek::Ptr<QueueCountersTables> const & tables,
      LagQueueCounters & lagCounters );

   void handleIngressEntry( Record const & record );
   void handleEgressEntry( Record record );
   void done();

   void handlePortMap(); // another one is valid

 private:
   using FapRevMajor = Hardware::Kora::FapRevMajor;
   using QueueMem = std::vector<QueueCounterArray *>; // by FAP

   struct Sum { // of what an interface's queues have counted on one FAP
      Nelto::IntfId intfId;
      FapId fap;
      bool egress;
      U32 numQPairs; // 0: the traffic manager has no part in it
      IntfQueueStats queues{};
   };

   struct Place { // of the last egress record, up to done()
      FapId fap{};
      Hardware::Kora::LocalCoreId core{};
      FapRevMajor major = Hardware::Kora::majorUnknown_;
      KoraTm::PortTmMap const * port = nullptr;
   };

   void handleFapRevision( FapId fap );
   void handleEgressCrpsEntry( Record const & record );
   void handleEgressTmCrpsEntry( Record const & record );
   void handlePort( Hardware::Kora::SystemPhyPortId port );
   template<class Use>
   void forEachQPair( KoraTm::PortTmMap const & port, Use const & use ) const;
   KoraTm::PortTmMap const * portOf( Record const & record, U32 qPair ); // null: no port has that queue pair
   TrafficClass tcOf( KoraTm::PortTmMap const & port, U32 qOffset, U32 tcLsb );
   void add(
      Nelto::IntfId const & intfId, U32 queue, bool dropped, Record const & record, bool egress, U32 numQPairs );
   void handOver();
   void timerIs( char const * handler );

   Vek::Ptr<KoraTm::TmMapping const> const tmMapping_;
   Vek::Ptr<TrafficClassMapping const> const trafficClassMapping_;
   Vek::Ptr<IntfDiscardCountersAccessor> const intfDiscardCounters_;
   Vek::Ptr<IntfQueueCountersAccessor> const intfQueueCounters_;
   Vek::Ptr<QueueCountersTables> const tables_; // keeps the memory
   LagQueueCounters & lagCounters_;
   U32 const ingressVoqCountersPerCore_;
   U32 const egressLsbCountersPerCore_;
   U32 const egressTmCountersPerCore_;
   std::array<S32, Hardware::Kora::numMajors> egressPacketBytes_; // to be added for each packet, by major
   QueueMem ingressMem_;
   QueueMem egressMem_;
   Plinx::Array<U64> egressWays_; // Catalogue::queueOutWays

   std::unordered_map<Hardware::Kora::SystemPhyPortId, KoraTm::PortTmMap> ports_;    // with queue pairs
   std::unordered_multimap<FapCoreAndQpair, KoraTm::PortTmMap const *> portOfQPair_; // in there
   Vek::ChangedKeys<Hardware::Kora::SystemPhyPortId> changedPorts_{ tmMapping_, KoraTm::TmMapping::portTmMapAttr };

   std::array<std::array<TrafficClass, 4>, 8> classes_; // of a port's queue pairs and low bits, if it has eight
   std::optional<U32> classesVersion_;

   Place place_;
   std::optional<Sum> sum_; // none yet

   // A time for each record would cost more than the record: each has that of its batch, or of all alike in a row.
   std::optional<Flitlogger::BlockTimer> timer_;
   char const * timed_ = nullptr;

   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
};

} // namespace KoraCounters
