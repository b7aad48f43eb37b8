#pragma once
// Works out from QoS which class of service and which transmit queue each traffic class uses, and which classes the
// chips can't tell apart. Who uses the mapping goes by its version, which each rebuild raises once it is complete. A class
// of which nobody tells now stays as it was.

#include "features/Qos.h"
#include "koracounters/VoqCounters.h"
#include "vek/KeyWatch.h"

namespace KoraCounters {

class TrafficClassMappingSm : public Vek::Entity {
 public:
   TrafficClassMappingSm( Vek::Ptr<TrafficClassMapping> const & mapping,
      Vek::Ptr<Qos::Status const> const & qosStatus, Vek::Ptr<Qos::HwStatus const> const & qosHwStatus );

 private:
   void handleInitialized();
   void handleTcToCosMap( Qos::TrafficClass tc );
   void handleTcToTxQueueMap( Qos::TrafficClass tc );
   void updateTcToCosMapping();
   void updateTcToTxQueueMapping();
   Qos::Cos cosOf( TrafficClass tc ) const;
   Qos::TxQueueId txQueueOf( TrafficClass tc ) const;

   Vek::Ptr<TrafficClassMapping> const trafficClassMapping_;
   Vek::Ptr<Qos::Status const> const qosStatus_;
   Vek::KeyWatch<Qos::Status, Qos::TrafficClass> const tcToCos_;
   Vek::KeyWatch<Qos::Status, Qos::TrafficClass> const tcToTxQueue_;
   Vek::Watch<Qos::HwStatus const> const qosHwStatus_;
};

} // namespace KoraCounters
