#pragma once
// Opens, for each usable chip, the table of debug registers that another process reads.

#include "keldo/Keldo.h"
#include "koracounters/ExternalDebugCounters.h"
#include "uxo/FapFollower.h"

namespace KoraCounters {

class ExternalDebugCounterSm : public Vek::Entity {
 public:
   ExternalDebugCounterSm( Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir,
      Vek::Ptr<ExternalDebugCounterAccessor> const & accessor,
      Vek::Ptr<Keldo::EntityManager const> const & entityManager );

 private:
   void handleFapChange( U32 fapId );

   Vek::Ptr<ExternalDebugCounterAccessor> const accessor_;
   Vek::Ptr<Keldo::EntityManager const> const entityManager_;
   Uxo::Counters::FapFollower fapInfoDir_;
};

} // namespace KoraCounters
