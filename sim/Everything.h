#pragma once
// All kinds of things that a switch counts, for whoever wants to see the whole of it.

#include "sim/AccessLists.h"
#include "sim/Drops.h"
#include "sim/Intfs.h"
#include "sim/Ports.h"
#include "sim/Vlans.h"

namespace Sim {

struct Everything {
   Everything( Switch & itsSwitch, U32 seed )
      : ports( itsSwitch, seed ),
        vlans( itsSwitch, seed ),
        vlanIntfs( itsSwitch, seed ),
        accessLists( itsSwitch, seed ),
        drops( itsSwitch, seed ) {}

   Ports ports;
   Vlans vlans;
   VlanIntfs vlanIntfs;
   AccessLists accessLists;
   Drops drops;
};

} // namespace Sim
