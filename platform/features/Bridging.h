#pragma once
// VLANs: which are configured, and which of their counters the hardware keeps.

#include "nelto/IntfId.h"
#include "vek/Entity.h"
#include "vek/Value.h"

namespace Bridging {

VEK_ID( VlanId, U16, 1, 4094, "VlanId::value < 1 or > 4094 not allowed" );

struct Config : Vek::Entity {
   VEK_SET( VlanId, vlan );
   VEK_COLL( Nelto::IntfId, VlanId, internalVlan ); // of L3 sub-interfaces
};

struct HwCapabilities : Vek::Entity {
   VEK_ATTR( U32, frameSize ); // largest frame of the ports, 1 to 65535
};

struct VlanCountersCliReq : Vek::Entity {
   VEK_COLL( Vek::String, F64, clearCountersRequest ); // VLAN number, or "all": time of the request
};

// Written by the counter features, which read back what an earlier agent has left.
struct HwEnabled : Vek::Entity {
   VEK_ATTR( bool, vlanIngressCountersEnabled );
   VEK_ATTR( bool, vlanEgressCountersEnabled );
   VEK_ATTR( bool, sviIngressCountersEnabled );
   VEK_ATTR( bool, sviEgressCountersEnabled );
   VEK_ATTR( bool, subintfIngressCountersEnabled );
   VEK_ATTR( bool, subintfEgressCountersEnabled );
   VEK_ATTR( bool, subintfL3CountersEnabled );
   VEK_ATTR( bool, subintfL3CountersRateEnabled );
   VEK_ATTR( bool, subintfL2IngressCountersEnabled );
   VEK_ATTR( bool, subintfL2EgressCountersEnabled );
   VEK_ATTR( bool, subintfL2CountersEnabled );
   VEK_ATTR( bool, subintfL2CountersRateEnabled );
};

} // namespace Bridging
