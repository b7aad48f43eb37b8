#pragma once
// Whether a chip is there. Its name, its revision and its slot are told by several agents, in any order and now and then
// anew. So none of them says that a chip has gone when it is missing: a chip goes with its card, and the slot tells that.
// What has been counted of a chip is taken away by this alone, never because somebody can't be asked for a moment. Who goes
// by it watches the slots, too: one may be told after its ports have been mapped.

#include "kora/Status.h"

namespace Hardware::Kora {

bool hasLeft( Status const & status, FapId fapId );
bool hasLeft( Status const & status, Vek::String const & fapName );

} // namespace Hardware::Kora
