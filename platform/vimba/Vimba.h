#pragma once
// Activity counters of this process, by name: by them its watchers see that its writers are alive.

#include "vek/Text.h"

namespace Vimba {

U64 & writer( Vek::String const & name ); // stays where it is

} // namespace Vimba
