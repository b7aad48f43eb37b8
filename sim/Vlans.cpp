#include "sim/Vlans.h"

namespace Sim {

Vlans::Vlans( Switch & itsSwitch, U32 seed )
   : FlexTraffic( itsSwitch, seed, { "in", "out" }, { FlexCounters::VlanIngress_, FlexCounters::VlanEgress_ },
      { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ } ),
     config_( switch_.entity<Bridging::Config>( "bridging/config" ) ),
     requests_( switch_.entity<Bridging::VlanCountersCliReq>( "bridging/vlan/clireq" ) ) {}

void Vlans::configure( Vek::String const & vlan, bool there ) {
   U32 const id = std::stoul( vlan );
   if( there )
      config_->vlanIs( id );
   else
      config_->vlanDel( id );
}

void Vlans::requestClear( Vek::String const & what ) { requests_->clearCountersRequestIs( what, switch_.moment() ); }

} // namespace Sim
