#pragma once
// What each queue of an interface has passed and dropped, as the counter engine tells it: the totals go to the shared
// table that people read, and what came since the last look gives the rates beside them.
//
// An interface is counted while it has both its entry in the table and its delta counter. Who follows the interfaces
// makes and removes both.

#include "interface/Interfaces.h"
#include "interface/QueueCounter.h"
#include "koracounters/VoqCounters.h"
#include "koratm/TmMapping.h"
#include "queue/QueueCounterValues.h"
#include "uxo/RateClock.h"

namespace KoraCounters {

struct IntfQueueRateStat {
   U64 bytes = 0;
   U64 pkts = 0;
   U64 bytesDropped = 0;
   U64 pktsDropped = 0;

   VEK_VALUE( IntfQueueRateStat, bytes, pkts, bytesDropped, pktsDropped );

   IntfQueueRateStat & operator+=( IntfQueueRateStat const & other ) {
      bytes += other.bytes;
      pkts += other.pkts;
      bytesDropped += other.bytesDropped;
      pktsDropped += other.pktsDropped;
      return *this;
   }
};

// 0 to 7 unicast, 8 to 15 multicast, by traffic class.
VEK_ID( QueueRateStatIndex, U8, 0, 15,
   "QueueRateStatIndex::value < QueueRateStatIndex::min or > QueueRateStatIndex::max not allowed" );

constexpr U32 queueOf( U32 tc, CrpsCounters::DestinationClass destinationClass ) {
   return tc + CrpsCounters::trafficClasses() * destinationClass;
}

using IntfQueueStats = Slots<IntfQueueRateStat, QueueRateStatIndex>;

struct IntfQueueRateCounter : Vek::Entity { // what the polls have told since the rates were updated
   IntfQueueStats intfQueueStat{};
};

class IntfQueueCountersAccessor : public Vek::Entity {
 public:
   using AllIntfQueueCounters = Interface::QueueCounter::AllIntfQueueCounters;
   using WriterConfig = Interface::QueueCounter::WriterConfig;

   IntfQueueCountersAccessor(
      Vek::Ptr<AllIntfQueueCounters> const & allIntfQueueCounters, Vek::Ptr<WriterConfig> const & writerConfig )
      : allIntfQueueCounters_( allIntfQueueCounters ),
        queueCounterWriterConfig_( writerConfig ) {}

   Vek::Ptr<AllIntfQueueCounters> const & allIntfQueueCounters() const { return allIntfQueueCounters_; }

   Vek::Ptr<WriterConfig> const & queueCounterWriterConfig() const { return queueCounterWriterConfig_; }

   VEK_HASH( Nelto::IntfId, Vek::Ptr<IntfQueueRateCounter>, deltaCounters );

   // Adds what the chips have told of an interface's queues.
   void updateCounters( Nelto::IntfId const & intfId, IntfQueueStats const & counts, bool egress );

   // An interface whose place on the chips or whose load interval isn't known now keeps its deltas for the next time, and so
   // does one whose chip has missed the poll. One that has had no queues for long sends nothing.
   void updateQueueCounterRates( Uxo::FlexCounter::RateClock const & clock,
      Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const & intfConfigDir,
      Vek::Ptr<Interface::GlobalIntfConfig const> const & globalIntfConfig,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<TrafficClassMapping const> const & tcMapping );

   void clearAllQueueCounterRates(); // what has been counted stays

 private:
   Vek::Ptr<AllIntfQueueCounters> const allIntfQueueCounters_;
   Vek::Ptr<WriterConfig> const queueCounterWriterConfig_;
};

} // namespace KoraCounters
