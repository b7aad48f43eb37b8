/*
 * Feeds a simulated switch with tunnels, policies, decap groups and VXLAN endpoints by writing the
 * tables and entities that tie hardware numbers to what is counted under them. Each configure()
 * writes its object's entries when there is true and takes the same ones out when it is false, so
 * both ways must derive identical keys. EgressTunnels, Policies and GreTunnels share tunnelIs(),
 * which links a number to a counter index. The numbers are those that address() gives for the same
 * object, so the two must change together. Clear requests go in by the index, address or key under
 * which the object was written.
 */
#include "sim/Tunnels.h"

#include "flexcounters/FlexCounters.h"
#include "flexcounters/Tables.h"
#include "interface/Interfaces.h"

namespace Sim {

using namespace FlexCounters;
using Hardware::Kora::CounterHwKeyMapTable;
using Tunnel::TunnelTable::TunnelId;

namespace {

// What leaves through the tunnel is counted under that number, on each FAP.
void tunnelIs( Switch & sw, U32 number, CounterIndex index, bool there, U32 chance ) {
   // Two tables work together here: this one leads from number and FAP to an index, the next one
   // lists the indexes in use.
   auto const keys = sw.table<CounterHwKeyMapTable>( "hardware/kora/tunnel/counterkeyinfo" );
   auto const active = sw.table<CounterKeyTable>( "hardware/counter/tunnel/activecounterkeys" );
   // Serves both adding and removing, so the same set of keys is covered each way. It runs up to
   // the system's maximum of FAPs: with a maximum of 4, number 9 gets the keys { 9, 0 } to { 9, 3
   // }, all with one index.
   auto const keysAre = [ & ] {
      for( U32 fap = 0; fap != sw.status()->maxFapsInSystem(); ++fap )
         if( there )
            keys->entryIs( { { number, fap }, index } );
         else
            keys->entryDel( { number, fap } );
   };
   // On the way in the order is fixed: the index is active before a key refers to it. On the way
   // out either table may lose its entry first, and chance goes to inEitherOrder() for that. It
   // has no effect when there is true, which is why callers then pass 0.
   if( there ) {
      active->counterKeyIs( { index } );
      keysAre();
   } else
      inEitherOrder( sw, chance, keysAre, [ & ] { active->counterKeyDel( index ); } );
}

} // namespace

void EgressTunnels::configure( Vek::String const & tunnel, bool there ) {
   // The number is what packets are counted under, the index is the tunnel's own: "tunnel 7" has
   // index 7 whatever numberOf() gives for it.
   tunnelIs( switch_, numberOf( tunnel ), indexOf( tunnel ), there, there ? 0 : below( 4 ) );
}

void EgressTunnels::requestClear( Vek::String const & tunnel ) {
   clearRequestIs<Uxo::FlexCounter::TunnelCliClearConfig>(
      "hardware/counter/tunnel/clear/config", indexOf( tunnel ) );
}

// ---- Policies ----

void Policies::configure( Vek::String const & policy, bool there ) {
   // The id is the last byte of the policy's address, and pathIs() derives it again in the same
   // way. The id is written before the tunnels that refer to it; when the policy goes, the two
   // parts may go in either order, and so may the two tables within each tunnel.
   auto const ids = switch_.entity<SrTePolicy::PolicyKeyToIdMap>( "te/segmentrouting/srtepolicy/policykeyidmap" );
   if( there ) {
      ids->policyIdIs( keyOf( policy ), addressOf( policy ).bytes[ 3 ] );
      pathIs( policy, true, 0 );
   } else
      inEitherOrder(
         switch_, below( 4 ), [ & ] { pathIs( policy, false, below( 4 ) ); },
         [ & ] { ids->policyIdDel( keyOf( policy ) ); } );
}

// The tunnels that carry it, by core. Plain ones have lower numbers.
void Policies::pathIs( Vek::String const & policy, bool there, U32 chance ) {
   // Works on the path that otherPath_ names at the time of the call, for the tunnel id here as
   // well as for the number from address(). To reach the tunnels of the other path, the caller has
   // to change otherPath_ first.
   U32 const id = addressOf( policy ).bytes[ 3 ];
   auto const selection =
      switch_.entity<SrTePolicy::PolicySelectionInput>( "te/segmentrouting/srtepolicy/allpolicy" );
   auto const policies = switch_.table<SrTePolicy::TunnelIdToPolicyKey>( "srTePolicy/tunnelIdToPolicyKey" );
   for( U32 const core : { 0, 1 } ) {
      // Four ids for each policy, two paths by two cores. Id 3 has 1012 and 1013 on its first path
      // and 1014 and 1015 on its second, so both paths can exist side by side during a reroute.
      // With ids 1 to 5 this covers 1004 to 1023, clear of the 1 to 5 of EgressTunnels.
      TunnelId const tunnel = 1000 + 4 * id + 2 * otherPath_.contains( policy ) + core;
      if( there ) {
         selection->policyIdForTunnelIs( tunnel, id );
         policies->policyKeyIs( { tunnel, keyOf( policy ) } );
      }
      // The tunnel is tied to its policy before its counter comes and until its counter has gone,
      // hence the two blocks around this call.
      tunnelIs( switch_, *address( policy, 0, 0, core ), tunnel.value(), there, chance );
      if( !there ) {
         selection->policyIdForTunnelDel( tunnel );
         policies->policyKeyDel( tunnel );
      }
   }
}

// Its packets take another path from now on. What chips still hold of the former one goes with that.
void Policies::reroute( Vek::String const & policy ) {
   // Flips the path: erase() returns 0 when the policy wasn't in the set, and then it is put in.
   auto const takesOther = [ & ] {
      if( !otherPath_.erase( policy ) )
         otherPath_.insert( policy );
   };
   // The new path is set up before the old one goes, and time passes with both in place. Since
   // pathIs() follows otherPath_, the set is flipped back just to remove the former tunnels, then
   // flipped again. Three flips leave the policy on the new path; leaving out the last would make
   // address() name tunnels that are gone.
   takesOther();
   pathIs( policy, true, 0 );
   switch_.run( 0.1 * below( 30 ) );
   lose( policy );
   takesOther();
   pathIs( policy, false, 0 );
   takesOther();
}

void Policies::requestClear( Vek::String const & what ) {
   auto const requests =
      switch_.entity<SrTePolicy::Counters::PolicyCliClearConfig>( "te/segmentrouting/srtepolicy/policycounterclear" );
   // Each request is made and withdrawn at once. The flag ends as false and the policy's entry is
   // gone, so a later request for the same thing is a change again.
   if( what == "all" ) {
      requests->clearAllIs( true );
      requests->clearAllIs( false );
   } else {
      requests->policyClearRequestIs( keyOf( what ), true );
      requests->policyClearRequestDel( keyOf( what ) );
   }
}

Vek::String Policies::change() {
   // The policy is drawn before the kind of change, so a clear may name one that isn't configured.
   Vek::String const policy = someObject();
   if( !below( 3 ) ) {
      clear( below( 2 ) ? "all" : policy );
      return kind() + " clear";
   }
   // A policy that isn't there can only be added. One that is there is either rerouted or removed,
   // and adding and removing return the same text.
   if( !objects().contains( policy ) )
      add( policy );
   else if( below( 2 ) ) {
      reroute( policy );
      return kind() + " takes another path " + policy;
   } else
      remove( policy );
   return kind() + " " + policy;
}

// ---- GRE tunnel interfaces ----

GreTunnels::GreTunnels( Switch & itsSwitch, U32 seed )
   : IntfTraffic( itsSwitch, seed, { "in", "out" }, { GreTunnelIntfIngress_, GreTunnelIntfEgress_ } ) {
   // Set once for the switch, before any tunnel is configured; configure() relies on it and
   // doesn't repeat it.
   switch_.entity<Routing::Hardware::Status>( "routing/hardware/status" )->numTunnelIntfsIs( 64 );
}

// Runs for new tunnels, for removed ones and, through tellAnew(), for tunnels that are already
// there, so each step has to bear being repeated.
void GreTunnels::configure( Vek::String const & tunnel, bool there ) {
   auto const keys = switch_.table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
      "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/config" );
   // One entry with anyFap() serves here, whereas tunnelIs() below writes a key for each FAP under
   // the same number.
   Hardware::Kora::CounterHwKey const key{ numberOf( tunnel ), FapId::anyFap() };
   if( there )
      keys->greTunnelIntfCounterHwKeyMapEntryIs( { key, tunnel } );
   else
      keys->greTunnelIntfCounterHwKeyMapEntryDel( key );
   // Cuts off the six letters of "Tunnel", so "Tunnel7" gives 7, which is then converted together
   // with the tunnel's type. The bare 7 would be the index that EgressTunnels uses for "tunnel 7".
   CounterIndex const index =
      TunnelId::convertToTunnelValue( Tunnel::TunnelTable::greTunnelIntf_, std::stoul( tunnel.substr( 6 ) ) );
   tunnelIs( switch_, numberOf( tunnel ), index, there, there ? 0 : below( 4 ) );
   // Config and status come and go together, and null stands for an interface that is gone.
   switch_.entity<Interface::TunnelIntfConfigDir>( "interface/config/tunnel/intf" )
      ->intfConfigIs( tunnel, there ? Vek::make<Interface::EthPhyIntfConfig>() : nullptr );
   switch_.entity<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" )
      ->intfStatusIs( tunnel, there ? Vek::make<Interface::IntfStatus>() : nullptr );
}

// ---- What is taken out of tunnels ----

void DecapGroups::configure( Vek::String const & group, bool there ) {
   auto const keys = switch_.table<Hardware::Kora::DecapGroupCounterHwKeyMapTable>(
      "hardware/kora/counter/decapGroup/counterkeymap/config" );
   // Each group has an entry under both types, and both lead to its one address. Both must be
   // removed, or the number would still lead to a group that is gone.
   for( U8 const type : { 1, 2 } )
      if( there )
         keys->decapGroupCounterHwKeyMapEntryIs( { { numberOf( group ), type }, addressOf( group ) } );
      else
         keys->decapGroupCounterHwKeyMapEntryDel( { numberOf( group ), type } );
}

void DecapGroups::requestClear( Vek::String const & group ) {
   clearRequestIs<Uxo::FlexCounter::DecapGroupCliClearConfig>(
      "hardware/counter/decapGroup/clear/config", addressOf( group ) );
}

Vteps::Vteps( Switch & itsSwitch, U32 seed )
   : PublishedTraffic( itsSwitch, seed, { "dropped", "known", "unknown" }, { VtepDecap_ } ) {}

void Vteps::configure( Vek::String const & vtep, bool there ) {
   auto const intfs = switch_.entity<Vxlan::VxlanHwStatusDir>( "vxlan/hardware/status" );
   // The interface is made on first use and then stays, as the calls below go through it. Making
   // it anew each time would replace the object in which the other endpoints are listed.
   if( !intfs->vxlanHwStatusHas( "Vxlan1" ) )
      intfs->vxlanHwStatusIs( "Vxlan1", Vek::make<Vxlan::VxlanHwStatus>() );
   // The endpoint is listed before its keys are written. On removal the list and the keys may go
   // in either order.
   if( there )
      intfs->vxlanHwStatus( "Vxlan1" )->vtepToVlanListIs( addressOf( vtep ) );
   auto const keysAre = [ & ] {
      for( U8 const type : { 1, 2 } )
         keyIs<Hardware::Kora::VtepDecapCounterHwKeyMapTable>( "hardware/kora/counter/vtepDecap/counterkeymap/config",
            { numberOf( vtep ), type }, addressOf( vtep ), there );
   };
   if( there )
      keysAre();
   else
      inEitherOrder( switch_, below( 4 ), keysAre,
         [ & ] { intfs->vxlanHwStatus( "Vxlan1" )->vtepToVlanListDel( addressOf( vtep ) ); } );
}

void Vteps::requestClear( Vek::String const & vtep ) {
   switch_.entity<Vxlan::VxlanHwCounter>( "vxlan/hardware/counter" )
      ->vtepClearRequestIs( addressOf( vtep ), switch_.moment() );
}

std::optional<U32> Vteps::address( Vek::String const & vtep, U32 column, FapId fap, U32 ) const {
   // The columns are "dropped", "known" and "unknown", and the FAP's family decides how they lie.
   // Number 5 takes 17, 15 and 16 on Jericho2, in packed groups of three, and 21, 22 and 20
   // elsewhere, in groups of four whose last place, 23, stays unused. The column must be below 3,
   // since the arrays don't check it.
   U32 const number = numberOf( vtep );
   if( switch_.family( fap ) == Hardware::Kora::fapTypeJericho2_ )
      return 3 * number + std::array{ 2, 0, 1 }[ column ];
   return number << 2 | std::array{ 1, 2, 0 }[ column ];
}

} // namespace Sim
