#pragma once
// Who asks for the counter engines' DMA, and the answer. Whoever programs the engines of a chip makes its entry in
// FifoDmaConfig, then takes engines in and out of it; FifoDmaSm answers in FifoDmaStatus.
//
//  - A setter returns after the request has been dealt with, so the caller finds the answer on its next line:
//
//       config->crpsEnableIs( engine );
//       VEK_ASSERT( status->crpsEnabledHas( engine ) );
//
//  - A chip's answer appears when it is complete, and goes before the request's removal returns.
//  - The answer says that the request was dealt with. A chip that has gone answers like any other, and engines on
//    cores that the chip doesn't have get no answer.

#include "kora/Allocation.h"

namespace KoraCounters {

class FifoDmaFapConfig : public Vek::Entity {
   VEK_SET( Hardware::Kora::Counters::CoreCrpsInfo, crpsEnable );
};

class FifoDmaConfig : public Vek::Entity {
   VEK_MADE( Hardware::Kora::FapId, FifoDmaFapConfig, fifoDmaFapConfig );
};

class FifoDmaFapStatus : public Vek::Entity {
 public:
   explicit FifoDmaFapStatus( Hardware::Kora::FapId fap ) : fapId_( fap ) {}

   Hardware::Kora::FapId fapId() const { return fapId_; }

   VEK_SET( Hardware::Kora::Counters::CoreCrpsInfo, crpsEnabled );

 private:
   Hardware::Kora::FapId const fapId_;
};

class FifoDmaStatus : public Vek::Entity {
   VEK_KEYED( Hardware::Kora::FapId, Vek::Ptr<FifoDmaFapStatus>, fapId, fifoDmaFapStatus );
};

} // namespace KoraCounters
