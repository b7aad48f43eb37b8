/*
 * Plays VLANs and routed interfaces for the simulated switch, writing their configuration and
 * telling where their counters lie. Vlans are named by their number, which serves directly as the
 * address. Routed interfaces get an internal VLAN from vlanOf() in the derived class; configure()
 * publishes it and address() builds on it, so both sides meet at the same place.
 */
#include "sim/Vlans.h"

#include "flexcounters/FlexCounters.h"

namespace Sim {

Vlans::Vlans( Switch & itsSwitch, U32 seed )
   : FlexTraffic( itsSwitch, seed, { "in", "out" }, { FlexCounters::VlanIngress_, FlexCounters::VlanEgress_ },
      { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ } ),
     config_( switch_.entity<Bridging::Config>( "bridging/config" ) ),
     requests_( switch_.entity<Bridging::VlanCountersCliReq>( "bridging/vlan/clireq" ) ) {}

void Vlans::configure( Vek::String const & vlan, bool there ) {
   // The name is the VLAN's number in decimal; stoul() throws on a name that doesn't begin with
   // one.
   U32 const id = std::stoul( vlan );
   if( there )
      config_->vlanIs( id );
   else
      config_->vlanDel( id );
}

void Vlans::requestClear( Vek::String const & what ) { requests_->clearCountersRequestIs( what, switch_.moment() ); }

// For sub-interfaces alone from when they come, also in place of VLANs, until anything goes.
bool Vlans::hasTables( FeatureId feature ) const {
   // The time is noted before the comparison below, so asking about an enabled feature makes the
   // answer true at that moment.
   if( isAnyEnabled( { feature } ) )
      came_ = Vek::System::currentTime();
   // The noted time is shared by all features: within the same moment the answer is true for
   // others too. Once time has moved on, only an enabled VLAN feature keeps it true, unless the
   // feature asked about is itself enabled and renews it.
   return isAnyCounted() || came_ == Vek::System::currentTime();
}

// ---- Routed interfaces ----

RoutedIntfs::RoutedIntfs( Switch & itsSwitch, U32 seed, std::vector<char const *> columns,
   std::vector<FeatureId> features, Vek::Ptr<Interface::IntfConfigDir> const & configs,
   std::vector<FeatureId> const & others )
   : PublishedTraffic( itsSwitch, seed, std::move( columns ), std::move( features ), others ),
     configs_( configs ),
     bridging_( itsSwitch.entity<Bridging::Config>( "bridging/config" ) ) {}

void RoutedIntfs::configure( Vek::String const & intf, bool there ) {
   // A present interface gets a new config object on each call, and null takes it away. The
   // internal VLAN follows the interface in both directions.
   configs_->intfConfigIs( intf, there ? Vek::make<Interface::EthPhyIntfConfig>() : nullptr );
   if( there )
      bridging_->internalVlanIs( intf, vlanOf( intf ) );
   else
      bridging_->internalVlanDel( intf );
}

void RoutedIntfs::tellAnew( Vek::String const & intf ) {
   // Time has to pass between the removal and the new assignment, or the VLAN would be gone and
   // back within one moment. The interface's config stays throughout and is replaced by
   // configure().
   bridging_->internalVlanDel( intf );
   passTime();
   configure( intf, true );
}

void RoutedIntfs::clear( Vek::String const & what ) {
   // The switch clears first, and only then does the count for the same name begin anew.
   switch_.clear( what );
   beginAnew( what );
}

SubIntfPackets::SubIntfPackets( Switch & itsSwitch, U32 seed )
   : RoutedIntfs( itsSwitch, seed, { "type 1", "type 2", "MPLS" }, { FlexCounters::IpVsiIngress_ },
      itsSwitch.entity<Interface::SubIntfConfigDir>( "interface/config/subintf" ), { FlexCounters::IpIngress_ } ) {
   // The port below all the sub-interfaces that someObject() names, made once because configure()
   // only handles the sub-interfaces.
   switch_.entity<Interface::EthIntfStatusDir>( "interface/status/eth/intf" )
      ->intfStatusIs( "Ethernet9/1", Vek::make<Interface::IntfStatus>() );
}

std::optional<U32> SubIntfPackets::address( Vek::String const & intf, U32 column, FapId fap, U32 ) const {
   // For "Ethernet9/1.2", on VLAN 3602, the "MPLS" column is 2. Jericho2 has it at 3 * 3602 + 2 =
   // 10808; other families put the column above the VLAN's 12 bits, in another order, at 3602 | 1
   // << 12 = 7698. That needs VLANs below 4096 and columns below 3.
   if( switch_.family( fap ) == Hardware::Kora::fapTypeJericho2_ )
      return 3 * vlanOf( intf ) + column;
   return vlanOf( intf ) | std::array{ 0, 2, 1 }[ column ] << 12;
}

} // namespace Sim
