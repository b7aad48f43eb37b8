#pragma once

#include "keldo/Keldo.h"

namespace KoraCounters {

// Asks for what the counter features read beyond the agent's own mounts, feature by feature.
void doFlexCounterFeatureMounts( Vek::Ptr<Keldo::MountGroup> const & mounts );

} // namespace KoraCounters
