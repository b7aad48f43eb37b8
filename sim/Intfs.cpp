/*
 * Puts VLAN interfaces and sub-interfaces into the tables that an agent reads, and tells at which
 * address their packets are counted. configure() writes or withdraws the entries of one interface;
 * tellAnew() takes some of them away, lets time pass and puts them back, so that a running agent
 * can meet the gap. address() has to agree with the keys and internal VLANs that configure() has
 * written. Whether a sub-interface is bridged or routed follows from its name alone.
 */
#include "sim/Intfs.h"

#include "features/Ports.h"
#include "flexcounters/FlexCounters.h"
#include "interface/Interfaces.h"

namespace Sim {

using namespace FlexCounters;

namespace {

// One pointer decides for both directories: without a status no config is made either, so the two
// entries come and go together.
template<class Configs, class Statuses, class Status>
void interfaceIs( Switch const & sw, Vek::String const & kind, Nelto::IntfId const & intf,
   Vek::Ptr<Status> const & status ) { // null: it goes
   auto const configs = sw.entity<Configs>( "interface/config/" + kind );
   auto const statuses = sw.entity<Statuses>( "interface/status/" + kind );
   configs->intfConfigIs( intf, status ? Vek::make<Interface::EthPhyIntfConfig>() : nullptr );
   statuses->intfStatusIs( intf, status );
}

} // namespace

// ---- VLAN interfaces ----

VlanIntfs::VlanIntfs( Switch & itsSwitch, U32 seed )
   : IntfTraffic( itsSwitch, seed, { "in", "out" }, { SviIngress_, SviEgress_ } ) {
   switch_.entity<Interface::Hardware::Capability>( "interface/hardware/capability" )->numIntfsIs( 64 );
}

void VlanIntfs::configure( Vek::String const & intf, bool there ) {
   // One entry for each chip number up to the system's maximum. The first half of the key is also
   // what address() returns for outgoing packets, so the two must stay the same.
   for( U32 fap = 0; fap != switch_.status()->maxFapsInSystem(); ++fap )
      keyIs<Hardware::Kora::SviEgressCounterHwKeyMapTable>( "hardware/kora/svi/egress/counterkeyinfo",
         { numberOf( intf ), fap }, Bridging::VlanId( Nelto::VlanIntfId::vlanId( intf ) ), there );
   interfaceIs<Interface::VlanIntfConfigDir, Interface::VlanIntfStatusDir>(
      switch_, "eth/vlan", intf, there ? Vek::make<Interface::IntfStatus>() : nullptr );
}

// Config and egress keys stay, just the status goes. Without the pause an agent might never see it
// missing.
void VlanIntfs::tellAnew( Vek::String const & intf ) {
   switch_.entity<Interface::VlanIntfStatusDir>( "interface/status/eth/vlan" )->intfStatusDel( intf );
   passTime();
   configure( intf, true );
}

// Incoming packets are counted by VLAN, with a bit set above the 12 that a VLAN number needs:
// Vlan902 has 4096 + 902 = 4998. Chip and core make no difference.
std::optional<U32> VlanIntfs::address( Vek::String const & intf, U32 column, FapId, U32 ) const {
   constexpr U32 routed = 1 << 12;
   return column ? numberOf( intf ) : routed | Nelto::VlanIntfId::vlanId( intf );
}

// ---- Sub-interfaces ----

SubIntfs::SubIntfs( Switch & itsSwitch, U32 seed )
   : IntfTraffic( itsSwitch, seed, { "in", "out" },
      { SubIntfL3Ingress_, SubIntfL3Egress_, SubIntfL2Ingress_, SubIntfL2Egress_ } ) {}

FeatureId SubIntfs::feature( Vek::String const & intf, U32 column ) const {
   if( isBridged( intf ) )
      return column ? SubIntfL2Egress_ : SubIntfL2Ingress_;
   return column ? SubIntfL3Egress_ : SubIntfL3Ingress_;
}

// Either direction keeps both: with SubIntfL2Egress_ alone enabled, the answer for
// SubIntfL2Ingress_ is yes too. SviEgress_ alone is enough for routed ones, but does nothing for
// bridged ones.
bool SubIntfs::keepsLast( FeatureId feature ) const { // while anybody counts routed ones, or bridged ones
   return feature == SubIntfL2Ingress_ || feature == SubIntfL2Egress_
      ? isAnyEnabled( { SubIntfL2Ingress_, SubIntfL2Egress_ } )
      : isAnyEnabled( { SubIntfL3Ingress_, SubIntfL3Egress_, IpVsiIngress_, VlanIngress_, VlanEgress_, SviIngress_,
         SviEgress_, VlanTcIngress_ } );
}

void SubIntfs::configure( Vek::String const & intf, bool there ) {
   using KeyMap = Hardware::Kora::SubIntfCounterHwKeyMapTable;
   Nelto::IntfId const id = intf;
   if( isBridged( intf ) ) {
      keyIs<KeyMap>(
         "hardware/kora/l2subintf/ingress/counterkeyinfo/config", { numberOf( intf ), FapId::anyFap() }, id, there );
      for( U32 fap = 0; fap != switch_.status()->maxFapsInSystem(); ++fap )
         keyIs<KeyMap>(
            "hardware/kora/l2subintf/egress/counterkeyinfo/config", { numberOf( intf ), fap }, id, there );
   } else if( there )
      switch_.entity<Bridging::Config>( "bridging/config" )->internalVlanIs( id, vlanOf( intf ) );
   else
      switch_.entity<Bridging::Config>( "bridging/config" )->internalVlanDel( id );
   // Null when the interface goes, which makes interfaceIs() withdraw it. So the mode below may be
   // set only while it is there.
   auto const status = there ? Vek::make<Interface::SubIntfStatus>() : nullptr;
   // Port-Channel2.3 gets a service type in place of the mode that 2.1 and 2.2 have.
   if( isBridged( intf ) && indexOf( intf ) == 3 ) {
      auto const services = switch_.entity<YaloExt::ServiceIntfTypeWinner>( "interface/external/serviceType/winner" );
      if( there )
         services->serviceTypeIs( id, 1 );
      else
         services->serviceTypeDel( id );
   } else if( isBridged( intf ) && there )
      status->modeIs( 4 );
   interfaceIs<Interface::SubIntfConfigDir, Interface::SubIntfStatusDir>( switch_, "subintf", intf, status );
}

void SubIntfs::tellAnew( Vek::String const & intf ) {
   Nelto::IntfId const id = intf;
   auto const statuses = switch_.entity<Interface::SubIntfStatusDir>( "interface/status/subintf" );
   auto const bridging = switch_.entity<Bridging::Config>( "bridging/config" );
   if( isBridged( intf ) ) { // and doesn't look like it for a while
      switch_.entity<YaloExt::ServiceIntfTypeWinner>( "interface/external/serviceType/winner" )->serviceTypeDel( id );
      // By chance it keeps a status without a mode, or has none at all. configure() restores
      // either.
      statuses->intfStatusIs( id, below( 2 ) ? Vek::make<Interface::SubIntfStatus>() : nullptr );
      passTime();
      configure( intf, true );
   } else if( below( 2 ) ) {
      statuses->intfStatusDel( id );
      passTime();
      statuses->intfStatusIs( id, Vek::make<Interface::SubIntfStatus>() );
   } else {
      // The set changes after the pause, but before vlanOf() reads it for the new entry.
      // Port-Channel1.2 goes from 3902 to 3912, and the next time back to 3902.
      bridging->internalVlanDel( id );
      passTime();
      if( !moved_.erase( intf ) )
         moved_.insert( intf );
      bridging->internalVlanIs( id, vlanOf( intf ) );
   }
}

std::optional<U32> SubIntfs::address( Vek::String const & intf, U32, FapId, U32 ) const {
   return isBridged( intf ) ? numberOf( intf ) : vlanOf( intf );
}

} // namespace Sim
