#pragma once
// The forwarding layer's state: operational mode, requests of the command line, and which object a number of the
// hardware stands for.

#include "features/Bridging.h"
#include "flexcounters/FeatureId.h"
#include "interface/Interfaces.h"
#include "nelto/Address.h"
#include "plinx/Table.h"
#include "vek/Dir.h"

namespace Uxo {

VEK_ENUM( HwOperationalMode, normal_ = 0, largeFrame_ = 2 );

struct HwConfig : Vek::Entity {
   VEK_ATTR( HwOperationalMode, operationalMode );
};

struct HwCliConfig : Vek::Entity {
   VEK_COLL( Vek::String, F64, clearCountersRequest ); // interface name, or "all": time of the request
};

VEK_ID( ChipId, U8, 0, 127, 128, "ChipId::value < ChipId::min or > ChipId::null not allowed" );

struct HwEgressEncapIndex {
   U32 encapIndex = 0;
   ChipId chipId;

   VEK_VALUE( HwEgressEncapIndex, encapIndex, chipId );
};

struct HwEgressEncapInfo { // the interfaces that a routed packet leaves by, and which of their counters it counts in
   HwEgressEncapIndex index;
   Nelto::IntfId l3IntfId;
   Nelto::IntfId l2IntfId;
   FlexCounters::IpCounterType ipCounterType = FlexCounters::none_;

   VEK_VALUE( HwEgressEncapInfo, index, l3IntfId, l2IntfId, ipCounterType );
};

struct HwEgressEncapInfoTable : Vek::Entity {
   PLINX_MAP( HwEgressEncapIndex, HwEgressEncapInfo, egressEncapInfo );
};

namespace VXLAN {

struct UxoVxlanHwHerVtepStatusDir : Vek::Entity { // tunnel ends that get replicated packets
   VEK_SET( Nelto::IpGenAddr, herVtepStatus );
};

} // namespace VXLAN

} // namespace Uxo

namespace UxoCapacity {

struct TableThreshold : Vek::Entity {};

// The operating system's own: reports hardware tables that fill up.
class CapacitySm : public Vek::Entity {
 public:
   CapacitySm( Vek::Ptr<TableThreshold const> const &, Vek::Ptr<Vek::Dir const> const & ) {}
};

} // namespace UxoCapacity
