/*
 * Takes the switch and the seed that every kind is built with.
 */
#include "sim/Everything.h"

namespace Sim {

Everything::Everything( Switch & itsSwitch, U32 seed ) : itsSwitch( itsSwitch ), seed( seed ) {}

Everything::~Everything() = default;

} // namespace Sim
