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

// ---- Traffic classes ----

VlanClasses::VlanClasses( Switch & itsSwitch, U32 seed )
   : PublishedTraffic( itsSwitch, seed,
      { "class 0", "class 1", "class 2", "class 3", "class 4", "class 5", "class 6", "class 7" },
      { FlexCounters::VlanTcIngress_ } ),
     config_( switch_.entity<Bridging::Config>( "bridging/config" ) ) {}

void VlanClasses::configure( Vek::String const & intf, bool there ) {
   if( there )
      config_->internalVlanIs( intf, vlanOf( intf ) );
   else
      config_->internalVlanDel( intf );
}

void VlanClasses::clear( Vek::String const & what ) { // each interface can be cleared by itself
   switch_.clear( what );
   beginAnew( what );
}

} // namespace Sim
