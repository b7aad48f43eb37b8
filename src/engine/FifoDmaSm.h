#pragma once
// Answers the requests for the counter engines' DMA: for each chip that has some, a machine of its own does the work.
// The chip itself may have gone when it is asked for. Where the platform doesn't have its slot ready, the answer waits
// until it has.

#include "engine/FifoDmaFapSm.h"
#include "kora/SliceConfig.h"

namespace KoraCounters {

class FifoDmaSm : public Vek::Entity {
 public:
   static constexpr Vek::Seconds retryPeriod = 1;

   FifoDmaSm( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig, Vek::Ptr<FifoDmaConfig const> const & config,
      Vek::Ptr<FifoDmaStatus> const & status, Vek::Ptr<Hardware::Kora::BypassHardware const> const & bypassHardware );

   VEK_COLL( Hardware::Kora::FapId, Vek::Ptr<FifoDmaFapSm>, fifoDmaFapSm );

 private:
   void handleFapConfig( Hardware::Kora::FapId fap );
   void handleTimer();
   Vek::Ptr<FifoDmaFapSm> makeFapSm( Hardware::Kora::FapId fap, Vek::Ptr<FifoDmaFapStatus> const & status ) const;
   Vek::String slotNameForFap( Hardware::Kora::FapId fap ) const; // empty: it is in no linecard slot
   Vek::Ptr<Fru::HamImpl> setupChipHamImpl( Hardware::Kora::FapConfig const & fapConfig ) const;

   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Hardware::Kora::SliceConfig const> const sliceConfig_;
   Vek::Ptr<FifoDmaStatus> const fifoDmaStatus_;
   Vek::Ptr<Hardware::Kora::BypassHardware const> const bypassHardware_;
   Vek::Timer timer_; // while a request has no answer
   Vek::Watch<FifoDmaConfig const> const fifoDmaConfig_;
};

} // namespace KoraCounters
