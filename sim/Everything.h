/*
 * Holds one object of each kind of traffic, all built with the same switch and seed, so that they
 * come and go together: they are built in the order in which they stand here and destroyed in
 * reverse.
 */
#pragma once
// All kinds of things that a switch counts, for whoever wants to see the whole of it.

#include "sim/Accelerator.h"
#include "sim/AccessLists.h"
#include "sim/Drops.h"
#include "sim/Flows.h"
#include "sim/IngressBytes.h"
#include "sim/Intfs.h"
#include "sim/Marks.h"
#include "sim/PortTraffic.h"
#include "sim/Ports.h"
#include "sim/Queues.h"
#include "sim/Routes.h"
#include "sim/Tunnels.h"
#include "sim/Vlans.h"

namespace Sim {

struct Everything { // a line for each kind
   Everything( Switch & itsSwitch, U32 seed );
   ~Everything();

   // These two come first because the initializers below read them, and members are initialized in
   // order of declaration. The switch is only referred to, so it has to outlive this object.
   Switch & itsSwitch;
   U32 const seed;

   Ports ports{ itsSwitch, seed };
   IngressBytes ingressBytes{ itsSwitch, seed };
   Vlans vlans{ itsSwitch, seed };
   VlanClasses vlanClasses{ itsSwitch, seed };
   VlanIntfs vlanIntfs{ itsSwitch, seed };
   SubIntfs subIntfs{ itsSwitch, seed };
   AccessLists accessLists{ itsSwitch, seed };
   AccessTables accessTables{ itsSwitch, seed };
   MplsRoutes mplsRoutes{ itsSwitch, seed };
   MulticastRoutes multicastRoutes{ itsSwitch, seed };
   EgressTunnels tunnels{ itsSwitch, seed };
   Policies policies{ itsSwitch, seed };
   GreTunnels greTunnels{ itsSwitch, seed };
   DecapGroups decapGroups{ itsSwitch, seed };
   Vteps vteps{ itsSwitch, seed };
   IpPackets ipPackets{ itsSwitch, seed };
   SubIntfPackets subIntfPackets{ itsSwitch, seed };
   RoutedPackets routedPackets{ itsSwitch, seed };
   CongestionMarks congestionMarks{ itsSwitch, seed };
   SampledFlows sampledFlows{ itsSwitch, seed };
   Accelerator accelerator{ itsSwitch, seed };
   Drops drops{ itsSwitch, seed };
   Queues queues{ itsSwitch, seed };
};

} // namespace Sim
