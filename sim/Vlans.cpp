#include "sim/Vlans.h"

#include "flexcounters/FlexCounters.h"
#include "interface/Interfaces.h"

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

// For sub-interfaces alone from when they come, also in place of VLANs, until anything goes.
bool Vlans::hasTables( FeatureId feature ) const {
   if( isAnyEnabled( { feature } ) )
      came_ = Vek::System::currentTime();
   return isAnyCounted() || came_ == Vek::System::currentTime();
}

// ---- Routed interfaces ----

void RoutedIntfs::configure( Vek::String const & intf, bool there ) {
   auto const config = switch_.entity<Bridging::Config>( "bridging/config" );
   if( there )
      config->internalVlanIs( intf, vlanOf( intf ) );
   else
      config->internalVlanDel( intf );
}

void RoutedIntfs::tellAnew( Vek::String const & intf ) { // it has a status or a VLAN all the time
   auto const statuses = switch_.entity<Interface::EthIntfStatusDir>( "interface/status/eth/intf" );
   statuses->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
   configure( intf, false );
   passTime();
   configure( intf, true );
   statuses->intfStatusDel( intf );
}

void RoutedIntfs::clear( Vek::String const & what ) {
   switch_.clear( what );
   beginAnew( what );
}

SubIntfPackets::SubIntfPackets( Switch & itsSwitch, U32 seed )
   : RoutedIntfs( itsSwitch, seed, { "type 1", "type 2", "MPLS" }, { FlexCounters::IpVsiIngress_ },
      { FlexCounters::IpIngress_ } ) {
   switch_.entity<Interface::EthIntfStatusDir>( "interface/status/eth/intf" )
      ->intfStatusIs( "Ethernet9/1", Vek::make<Interface::IntfStatus>() );
}

std::optional<U32> SubIntfPackets::address( Vek::String const & intf, U32 column, FapId fap, U32 ) const {
   if( switch_.family( fap ) == Hardware::Kora::fapTypeJericho2_ )
      return 3 * vlanOf( intf ) + column;
   return vlanOf( intf ) | std::array{ 0, 2, 1 }[ column ] << 12;
}

} // namespace Sim
