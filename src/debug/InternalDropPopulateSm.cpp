/*
 * Passes each sum of the internalDrop_ sink on to InternalDropSm under its counter's name, since
 * many counters share that sink.
 */
#include "debug/InternalDropPopulateSm.h"

#include "debug/SpecialTrace.h"

namespace KoraCounters {

InternalDropPopulateSm::InternalDropPopulateSm(
   Vek::Ptr<Uxo::Counters::InternalDrop::InternalDropSm> const & internalDropSm,
   Vek::Ptr<SpecialDebugCounters> const & specialDebugCounters ) {
   VEK_TRACE( specialTrace, 8, "InternalDropPopulateSm::handleInitialized" );
   // Captures a copy of the pointer and not this, so the class needs no member for it.
   specialDebugCounters->callback[ internalDrop_ ] = [ internalDropSm ](
                                                        Vek::String const & name, U32 fapId, U64 sum, Vek::Seconds ) {
      internalDropSm->updateCounterWithName( name, fapId, sum );
   };
}

} // namespace KoraCounters
