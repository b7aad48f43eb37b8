/*
 * Takes counter records of egress tunnels and adds each to up to two tables: first to the
 * tunnel's, then, if a policy uses that tunnel, to the policy's. The hardware address and chip
 * lead to a tunnel index, and the index leads to a policy key. Clears come from four sources: an
 * interface name, a tunnel key, a policy or a VTEP. Those for policies and VTEPs go through the
 * WholeClear members, which call back into clearPolicy, clearAllPolicies and clearVtep; the others
 * act on the tunnel table directly.
 */
#include "tunnel/EgressTunnelCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

using namespace FlexCounters;
using namespace SrTePolicy;
using Flitlogger::defaultFlitloggerHandle;
using Nelto::IpGenAddr;
using Tunnel::TunnelTable::TunnelId;
using Vxlan::VxlanHwCounter;

namespace {

Vek::Trace trace( "EgressTunnelCounterControlSm" );

// Gives the index under which a VTEP's tunnel is cleared. It is built from the hash of the IPv4
// address, so nothing else in the address has a say.
CounterIndex tunnelOfVtep( IpGenAddr const & vtep ) {
   return TunnelId::convertToTunnelValue( Tunnel::TunnelTable::vtep_, vtep.v4Addr().hash() );
}

} // namespace

std::vector<Keldo::Mount> EgressTunnelCounterControlSm::mounts() {
   return {
      { "hardware/counter/tunnel/clear/config", Vek::type<Uxo::FlexCounter::TunnelCliClearConfig>(), "r" },
      { "te/segmentrouting/srtepolicy/allpolicy", Vek::type<SrTePolicy::PolicySelectionInput>(), "r" },
      { "te/segmentrouting/srtepolicy/policycounterclear", Vek::type<SrTePolicy::Counters::PolicyCliClearConfig>(),
         "r" },
      { "te/segmentrouting/srtepolicy/policykeyidmap", Vek::type<SrTePolicy::PolicyKeyToIdMap>(), "r" },
      { "vxlan/hardware/counter", Vek::type<Vxlan::VxlanHwCounter>(), "r" },
      { "vxlan/hardware/status", Vek::type<Vxlan::VxlanHwStatusDir>(), "r" },
      { "hardware/kora/tunnel/vxlan/herVtepStatus", Vek::type<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>(), "r" },
   };
}

EgressTunnelCounterControlSm::EgressTunnelCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     counterKeys_( common->entityManager(), trace, 1, "handleCounterKeyMapUpdate",
        [ this ]( CounterIndex index ) { tunnelCounters_.deleteCounterEntry( index ); } ),
     policyKeys_(
        common->entityManager(), "srTePolicy/tunnelIdToPolicyKey",
        [ this ]( PolicyKey const & policyKey ) { policyCounters_.deleteCounterEntry( policyKey ); },
        [ this ]( PolicyKey const & policyKey ) {
           // Tells the follower whether a policy is still listed; without the map, none is.
           return policyKeyToIdMap_ && policyKeyToIdMap_->policyIdHas( policyKey );
        } ),
     policyKeyToIdMap_( entity<PolicyKeyToIdMap const>( "te/segmentrouting/srtepolicy/policykeyidmap" ),
        VEK_KEYS( PolicyKeyToIdMap, policyId ), this, &EgressTunnelCounterControlSm::handlePolicy ),
     policySelectionInput_( entity<PolicySelectionInput const>( "te/segmentrouting/srtepolicy/allpolicy" ) ),
     vxlanHwStatusDir_( entity<Vxlan::VxlanHwStatusDir const>( "vxlan/hardware/status" ) ),
     vxlanHwHerVtepStatusDir_(
        entity<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir const>( "hardware/kora/tunnel/vxlan/herVtepStatus" ) ),
     clearConfig_( entity<TunnelCliClearConfig const>( "hardware/counter/tunnel/clear/config" ), this,
        { { TunnelCliClearConfig::clearCountersRequestAttr,
           &EgressTunnelCounterControlSm::handleClearCountersOnTunnelRequest } } ),
     policyClearConfig_( entity<PolicyCliClearConfig const>( "te/segmentrouting/srtepolicy/policycounterclear" ),
        this,
        { { PolicyCliClearConfig::policyClearRequestAttr,
             &EgressTunnelCounterControlSm::handleClearCountersOnPolicyRequest },
           { PolicyCliClearConfig::clearAllAttr,
              &EgressTunnelCounterControlSm::handleClearAllPolicyCountersRequest } } ),
     vxlanClearConfig_( entity<VxlanHwCounter const>( "vxlan/hardware/counter" ), this,
        { { VxlanHwCounter::vtepClearRequestAttr,
           &EgressTunnelCounterControlSm::handleClearCountersOnVtepRequest } } ) {
   isPublished( tunnelCounters_ );
   isPublished( policyCounters_ );
   handleInitialized( features );
   // The callbacks behind these three read the publishers and the watched tables, so they have to
   // wait until the whole object is built.
   policy_.finish();
   allPolicies_.finish();
   vtep_.finish();
   // Looks at the flag once at the start, so that a clearAll that is already set is acted on
   // without waiting for it to change.
   handleClearAllPolicyCountersRequest();
}

void EgressTunnelCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   removeStaleCounters();
}

void EgressTunnelCounterControlSm::cleanupCounterMemory() {
   // Both followers delete from the published tables through their callbacks, so they stop before
   // the base class cleans up.
   counterKeys_.stop();
   policyKeys_.stop();
   FlexCounterControlSm::cleanupCounterMemory();
}

void EgressTunnelCounterControlSm::removeStaleCounters() { // of what went while nothing was counted
   VEK_TRACE( trace, 1, "removeStaleCounters" );
   // Each follower gets the keys that its own table still holds, which lets it find the entries
   // whose mapping has gone.
   counterKeys_.start( keysOf( tunnelCounters_ ) );
   policyKeys_.start( keysOf( policyCounters_ ) );
}

void EgressTunnelCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId, U32 counterHwAddr, U64 packets, U64 octets ) {
   if( !counterMemoryInitialized() ) {
      FLIT( defaultFlitloggerHandle, "EgressTunnelCounterControlSm:: Counter table does not exist for featureId ",
         U32{ EgressTunnel_ } );
      VEK_TRACE(
         trace, 3, "EgressTunnelCounterControlSm:: Counter table does not exist for featureId ", EgressTunnel_ );
      return;
   }
   // The same address may stand for different tunnels on different chips, so the chip is part of
   // both the hint and the key.
   auto const & its = hints( fap, counterHwAddr );
   auto const index = counterKeys_.object( { counterHwAddr, fap }, its.object );
   if( !index ) {
      FLIT( defaultFlitloggerHandle, "EgressTunnelCounterControlSm:: entry not found for counterHwAddr ",
         counterHwAddr, " fapId ", fap );
      VEK_TRACE( trace, 3, "EgressTunnelCounterControlSm:: entry not found for counterHwAddr ", counterHwAddr,
         " fapId ", fap );
      return;
   }
   // The octets are corrected once, and the tunnel and its policy are given the same counts.
   PacketsAndOctets const counts{ packets, correctedOctets( feature, fap, packets, octets ) };
   counterKeys_.count( tunnelCounters_, *index, counts, its.counts );
   // The index has been counted by now; if it is no tunnel ID, only the policy step is left out,
   // since policies are looked up by tunnel.
   if( !TunnelCounterKeys::isTunnelId( *index ) ) {
      FLIT( defaultFlitloggerHandle, "EgressTunnelCounterControlSm:: Invalid counterKey ", *index );
      VEK_TRACE( trace, 3, "EgressTunnelCounterControlSm:: Invalid counterKey ", *index );
      return;
   }
   // The answer is kept until countersDone resets it, so that with no policies at all a run of
   // records costs one check and not a lookup for each.
   if( !hasPolicies_ )
      hasPolicies_ = !policyKeys_.isEmpty();
   if( !*hasPolicies_ )
      return;
   // The policy lookup needs hints of its own, as the slot of this address already serves the
   // tunnel. The complement provides another: for address 5 it is 4294967290.
   auto const & policys = hints( fap, ~counterHwAddr ); // where no tunnel counts
   if( auto const policyKey = policyKeys_.object( *index, policys.object ) )
      policyKeys_.count( policyCounters_, *policyKey, counts, policys.counts );
}

// ---- Clears ----

void EgressTunnelCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 1, "handleClearCountersOnIntfRequest intfName: ", intfName );
   if( intfName == "all" )
      tunnelCounters_.clearAllCounters(); // policies are cleared by a request of their own
   else
      tunnelCounters_.forEachKey( [ & ]( CounterIndex index ) {
         // An index that is no tunnel ID belongs to no interface, so clearing by name passes over
         // it; only "all" reaches it.
         auto const tunnelId = TunnelCounterKeys::tunnelId( index );
         if( tunnelId && Tunnel::TunnelTable::L3IntfTunnelTableBase::tunnelIntfId( *tunnelId ) == intfName )
            tunnelCounters_.clearCounterEntry( index );
      } );
}

void EgressTunnelCounterControlSm::handleClearCountersOnTunnelRequest(
   Uxo::FlexCounter::TunnelCounterKey const & tunnelCounterKey ) {
   VEK_TRACE( trace, 1, "handleClearCountersOnTunnelRequest tunnelCounterKey: ", tunnelCounterKey );
   tunnelCounters_.clearCounterEntry( tunnelCounterKey );
}

void EgressTunnelCounterControlSm::handleClearCountersOnPolicyRequest( PolicyKey const & policyKey ) {
   VEK_TRACE( trace, 1, "handleClearCountersOnPolicyRequest policyKey: ", policyKey );
   // The handler is told of a key, not of what happened to it, so it makes sure that the request
   // exists before it clears.
   if( policyClearConfig_->policyClearRequestHas( policyKey ) )
      policy_.run( policyKey );
}

// Clears the tunnels that carry the policy along with the policy itself, so that both tables start
// again together.
void EgressTunnelCounterControlSm::clearPolicy( PolicyKey const & policyKey ) {
   for( TunnelId const tunnelId : tunnelIdsForPolicy( policyKey, policyKeyToIdMap_, policySelectionInput_ ) )
      tunnelCounters_.clearCounterEntry( tunnelId.value() );
   policyCounters_.clearCounterEntry( policyKey );
}

void EgressTunnelCounterControlSm::handleClearAllPolicyCountersRequest() {
   VEK_TRACE( trace, 1, "handleClearAllPolicyCountersRequest" );
   // A change of the flag back to false ends up here as well and must not clear a second time.
   if( policyClearConfig_ && policyClearConfig_->clearAll() )
      allPolicies_.run();
}

void EgressTunnelCounterControlSm::clearAllPolicies() {
   if( policyKeyToIdMap_ && policySelectionInput_ ) {
      // Collects the IDs of the listed policies first, then goes through the tunnels once. If the
      // listed policies have IDs 7 and 8, a tunnel mapped to 7 is cleared and one mapped to 9 is
      // left alone.
      std::set<U32> policies;
      for( auto const & [ policyKey, id ] : policyKeyToIdMap_->policyId() )
         policies.insert( id );
      for( auto const & [ tunnelId, id ] : policySelectionInput_->policyIdForTunnel() )
         if( policies.contains( id ) )
            tunnelCounters_.clearCounterEntry( tunnelId.value() );
   }
   // Runs even if the maps above are not there: the policy table needs neither of them to be
   // cleared.
   policyCounters_.clearAllCounters();
}

void EgressTunnelCounterControlSm::handleClearCountersOnVtepRequest( IpGenAddr const & vtep ) {
   VEK_TRACE( trace, 1, "handleClearCountersOnVtepRequest VTEP: ", vtep );
   // The address is the whole request; no value is looked up, and clearVtep sorts out what the
   // address means.
   vtep_.run( vtep );
}

void EgressTunnelCounterControlSm::clearVtep( IpGenAddr const & vtep ) {
   // The broadcast address stands for all VTEPs and is not looked up as one.
   if( vtep.isBroadcast() )
      clearAllVteps();
   else
      tunnelCounters_.clearCounterEntry( tunnelOfVtep( vtep ) );
}

// VTEPs are gathered from two places, the VLAN lists of each VXLAN interface and the HER status.
// Either directory may be missing without keeping the other from being cleared.
void EgressTunnelCounterControlSm::clearAllVteps() {
   if( vxlanHwStatusDir_ )
      for( auto const & [ intfId, status ] : vxlanHwStatusDir_->vxlanHwStatus() )
         for( IpGenAddr const & its : status->vtepToVlanList() )
            tunnelCounters_.clearCounterEntry( tunnelOfVtep( its ) );
   if( vxlanHwHerVtepStatusDir_ )
      for( IpGenAddr const & its : vxlanHwHerVtepStatusDir_->herVtepStatus() )
         tunnelCounters_.clearCounterEntry( tunnelOfVtep( its ) );
}

} // namespace KoraCounters
