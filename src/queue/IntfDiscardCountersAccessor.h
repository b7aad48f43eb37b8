#pragma once
// Packets that the queues have discarded, as running counts by interface and by chip. An interface that nobody has set up
// here isn't counted.

#include "kora/Ids.h"
#include "nelto/IntfId.h"
#include "vek/Entity.h"

namespace KoraCounters {

class IntfDiscardCountersAccessor : public Vek::Entity {
 public:
   VEK_HASH( Nelto::IntfId, U64, discardCounter );
   VEK_HASH( Hardware::Kora::FapId, U64, ingressDiscardCounter );
   VEK_HASH( Hardware::Kora::FapId, U64, egressDiscardCounter );

   void updateIngressDiscardCounter( Hardware::Kora::FapId fapId, Nelto::IntfId const & intfId, U64 count ) {
      if( !discardCounterHas( intfId ) )
         return;
      ingressDiscardCounterInc( fapId, count );
      discardCounterInc( intfId, count );
   }

   void updateEgressDiscardCounter( Hardware::Kora::FapId fapId, Nelto::IntfId const & intfId, U64 count ) {
      if( !discardCounterHas( intfId ) )
         return;
      egressDiscardCounterInc( fapId, count );
      discardCounterInc( intfId, count );
   }
};

} // namespace KoraCounters
