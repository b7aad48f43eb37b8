#pragma once
// Counts the packets that leave with a congestion mark, by interface and transmit queue, and publishes them in
// "counter/ecn". The QoS agent chooses which queues are counted, slice by slice. Until it says that one isn't, its counter
// stays: that agent begins anew now and then, and tells its queues one by one. Who it never tells again goes with the port.

#include "feature/FlexCounterControlSm.h"
#include "features/Qos.h"
#include "flexcounters/FlexCounters.h"
#include "koracounters/VoqCounters.h"
#include "sampling/EgressEcnCounterAddr.h"
#include "vek/Dir.h"
#include "vek/KeyWatch.h"

namespace KoraCounters {

using EcnCountersHelper = CounterPublisher<Qos::EcnCounterKey, U64>;

// Makes a counter for each queue of a slice's interfaces that is to be counted, and ends those that aren't any more.
class EgressEcnCounterControlSliceSm {
 public:
   EgressEcnCounterControlSliceSm( Vek::Ptr<Qos::SliceHwStatus const> const & status, EcnCountersHelper & counters );
   ~EgressEcnCounterControlSliceSm();

   void sliceHwStatusIs( Vek::Ptr<Qos::SliceHwStatus const> const & status );
   bool isWanted( Qos::EcnCounterKey const & key ) const;

 private:
   using EcnIntfCounterStatus = Qos::EcnIntfCounterStatus;

   struct Intf {
      Intf( EgressEcnCounterControlSliceSm & slice, Nelto::IntfId const & intfId,
         Vek::Ptr<EcnIntfCounterStatus const> const & status )
         : slice_( slice ),
           intfId_( intfId ),
           status_(
              status, EcnIntfCounterStatus::counterEnabledAttr, []( auto const & ) { return allQueues(); },
              []( auto const & its, auto const & queue ) { return its.counterEnabledHas( queue ); }, this,
              &Intf::handleCounterEnabled ) {}

      // Any may be counted, also one that wasn't told again: when all are taken back at once, it goes, too.
      static std::map<Qos::TxQueueId, bool> allQueues();
      void handleCounterEnabled( Qos::TxQueueId const & txQueueId );

      EgressEcnCounterControlSliceSm & slice_;
      Nelto::IntfId const intfId_;
      Vek::KeyWatch<EcnIntfCounterStatus, Qos::TxQueueId> const status_;
   };

   void handleEcnIntfCounterStatus( Nelto::IntfId const & intfId );
   void updateCounter( char const * operation, Qos::EcnCounterKey const & key, bool wanted );

   EcnCountersHelper & counters_;
   std::map<Nelto::IntfId, Intf> intfs_;
   Vek::Watch<Qos::SliceHwStatus const> sliceHwStatus_;
};

class EgressEcnCounterControlSm : public FlexCounterControlSm {
 public:
   static inline std::vector<FeatureId> const features{ FlexCounters::EgressEcn_ };

   EgressEcnCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<VoqCounters::Status> const & ecnCounterStatus,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
      Vek::Ptr<Vek::Dir const> const & qosSliceHwStatusDir );

   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) override;

 private:
   void setupCounterMemory() override;
   void cleanupCounterMemory() override;
   void clearCounters( Vek::String const & intfName ) override;

   Vek::String sliceHwStatusName( Vek::String const & sliceId ) const;
   Vek::String sliceId( Vek::String const & sliceHwStatusName ) const; // empty: it names no slice of ours
   void handleQosSliceHwStatusDir( Vek::String const & sliceHwStatusName );
   void sliceSmDel( Vek::String const & sliceId );
   void handleIntfStatus( Nelto::IntfId const & intfId );
   void handleSlotInfo( Vek::String const & sliceId );
   void handlePortMapVersion();
   void doCleanEcnCounters( Vek::String const & sliceId );

   EcnCountersHelper ecnCounters_{ Catalogue::congestionMarks, 24576 };
   Vek::Ptr<VoqCounters::Status> const ecnCounterStatus_;
   Vek::Ptr<TrafficClassMapping const> const trafficClassMapping_;
   std::map<Hardware::Kora::FapRevMajor, FapRevEcnCounterData> fapRevEcnCounterData_;
   std::map<Vek::String, EgressEcnCounterControlSliceSm> slices_; // by id
   Vek::Watch<Vek::Dir const> const qosSliceHwStatusDir_;
   Vek::Watch<Interface::EthIntfStatusDir const> const ethIntfStatusDir_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
};

} // namespace KoraCounters
