#pragma once
// Whether this agent programs the counter engines of that family. Another agent may do so on the older ones; it reports
// in a directory of its own.

#include "hardware/Revision.h"
#include "vek/Env.h"

namespace KoraCounters {

inline bool programsChipsOf( Hardware::Kora::FapType type ) {
   return type == Hardware::Kora::fapTypeJericho2_
      || getToggleState( "KoraCountersProgramSmJericho", "KoraToggles.json", true );
}

} // namespace KoraCounters
