#pragma once
// Answers the requests for the counter engines' DMA: for each chip that has some, a machine of its own does the work.
// What a request relies on of the chip must be in place when it is made, except the chip itself: its card may have
// gone by then.

#include "engine/FifoDmaFapSm.h"
#include "kora/SliceConfig.h"

namespace KoraCounters {

class FifoDmaSm : public Vek::Entity {
 public:
   FifoDmaSm( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig, Vek::Ptr<FifoDmaConfig const> const & config,
      Vek::Ptr<FifoDmaStatus> const & status, Vek::Ptr<Hardware::Kora::BypassHardware const> const & bypassHardware );

   VEK_COLL( Hardware::Kora::FapId, Vek::Ptr<FifoDmaFapSm>, fifoDmaFapSm );

 private:
   void handleFapConfig( Hardware::Kora::FapId fap );
   Vek::String slotNameForFap( Hardware::Kora::FapId fap ) const;
   Vek::Ptr<Fru::HamImpl> setupChipHamImpl( Hardware::Kora::FapConfig const & fapConfig ) const;

   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Hardware::Kora::SliceConfig const> const sliceConfig_;
   Vek::Ptr<FifoDmaStatus> const fifoDmaStatus_;
   Vek::Ptr<Hardware::Kora::BypassHardware const> const bypassHardware_;
   Vek::Watch<FifoDmaConfig const> const fifoDmaConfig_;
};

} // namespace KoraCounters
