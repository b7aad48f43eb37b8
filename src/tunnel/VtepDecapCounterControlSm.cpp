/*
 * Turns raw counter records into counts for each remote tunnel end. A record's address is split
 * into an end's number and a kind, counterKeyMap_ finds the IP address for that number, and the
 * counts are added to vtepCounters_ under it. The VXLAN interfaces and the HER list tell which
 * ends exist, and their changes are handed to the key map, which is started when counter memory is
 * set up and stopped before it is cleaned up. Clear requests take their own way through vtep_ to
 * clearVtep.
 */
#include "tunnel/VtepDecapCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "vek/Env.h"

namespace KoraCounters {

using FlexCounters::VtepDecap_;
using Nelto::IpGenAddr;
using Vxlan::VxlanHwCounter;

namespace {
Vek::Trace trace( "VtepDecapCounterControlSm" );
}

U32 VtepDecapCounterAddr::buildCounterAddr( U16 inLifIndex, U8 knownBitVal, U8 dropBitVal ) {
   VEK_ASSERT( inSimulation() );
   // The index fills bits 2 to 14, which is what inLifIndex() reads back, so one above 8191 loses
   // its high bits. Index 5 with known 1 and drop 0 gives 20 + 2 = 22, which decodes to index 5
   // and known_.
   return ( inLifIndex << 2 & 0x7ffc ) | ( knownBitVal & 1 ) << 1 | ( dropBitVal & 1 );
}

std::vector<Keldo::Mount> VtepDecapCounterControlSm::mounts() {
   return {
      { "vxlan/hardware/counter", Vek::type<Vxlan::VxlanHwCounter>(), "r" },
      { "vxlan/hardware/status", Vek::type<Vxlan::VxlanHwStatusDir>(), "r" },
      { "hardware/kora/tunnel/vxlan/herVtepStatus", Vek::type<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>(), "r" },
   };
}

// counterKeyMap_ is declared ahead of the two directories that vtepExists reads, so it is built
// before them, and its callbacks must not run until they exist too.
VtepDecapCounterControlSm::VtepDecapCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     counterKeyMap_(
        common->entityManager(), "hardware/kora/counter/vtepDecap/counterkeymap/config",
        [ this ]( IpGenAddr const & vtep ) { vtepCounters_.deleteCounterEntry( vtep ); },
        [ this ]( IpGenAddr const & vtep ) { return vtepExists( vtep ); } ),
     vxlanHwStatusDir_( entity<VxlanHwStatusDir const>( "vxlan/hardware/status" ), this,
        { { VxlanHwStatusDir::vxlanHwStatusAttr, &VtepDecapCounterControlSm::handleVxlanIntf } } ),
     herVtepStatusDir_( entity<HerVtepStatusDir const>( "hardware/kora/tunnel/vxlan/herVtepStatus" ), this,
        { { HerVtepStatusDir::herVtepStatusAttr, &VtepDecapCounterControlSm::handleVtep } } ),
     vxlanHwCounter_( entity<VxlanHwCounter const>( "vxlan/hardware/counter" ), this,
        { { VxlanHwCounter::vtepClearRequestAttr, &VtepDecapCounterControlSm::handleVtepClearRequest } } ) {
   VEK_ASSERT( vxlanHwStatusDir_ && herVtepStatusDir_ && vxlanHwCounter_ );
   isPublished( vtepCounters_ );
   // Interfaces that are already there each need a watch on their own list of ends, which
   // handleVxlanIntf makes.
   for( auto const & [ intfId, status ] : vxlanHwStatusDir_->vxlanHwStatus() )
      handleVxlanIntf( intfId );
   handleInitialized( features );
   vtep_.finish();
}

void VtepDecapCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 9, feature, fap, core, counterHwAddr, packets, octets );
   if( !counterMemoryInitialized() ) {
      VEK_TRACE( trace, 2, "updateCounters ignoring CRPS entry VTEP counter feature not initialized" );
      return;
   }
   VEK_ASSERT( feature == VtepDecap_ );
   // The chip type decides how the address is read. Address 7 is end 2 and unknown_ where each end
   // has three counters, but index 1 and drop_ where the kind is told by two bits. The pointer
   // type in the key, 2 or 1, keeps these two numberings apart.
   VtepDecapCounterAddr const addr{ counterHwAddr, commonSmInfo()->koraStatus()->fapType( fap ) };
   auto const & its = hints( fap, counterHwAddr );
   auto const vtep = counterKeyMap_.object( { addr.vtepId(), addr.counterPtrType() }, its.object );
   if( !vtep ) {
      VEK_TRACE( trace, 2, "updateCounters VtepIp not found for counterAddress: ", counterHwAddr );
      return;
   }
   VtepDecapCounts counts;
   // The other two kinds stay zero, so adding this to the end's total changes one kind alone.
   counts.byType[ addr.decapType() ] = { packets, octets };
   counterKeyMap_.count( vtepCounters_, *vtep, counts, its.counts );
}

// ---- Tunnel ends that go ----

void VtepDecapCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   VEK_TRACE( trace, 3, "removeStaleCounters" );
   // The ends that already have counts are handed over here, so that those which went in the
   // meantime can be removed.
   counterKeyMap_.start(
      keysOf( vtepCounters_ ), [ this ]( IpGenAddr const & vtep ) { removeStaleCounter( vtep ); } );
}

void VtepDecapCounterControlSm::cleanupCounterMemory() {
   counterKeyMap_.stop();
   FlexCounterControlSm::cleanupCounterMemory();
}

// Of one that went while nothing was counted.
void VtepDecapCounterControlSm::removeStaleCounter( IpGenAddr const & vtep ) {
   // The entry under an address made of nothing but the IPv4 family is kept.
   if( vtep == IpGenAddr{ IpGenAddr::ipv4 } )
      return;
   VEK_TRACE( trace, 3, "removeStaleCounters remove stale counters for vtep ", vtep );
   vtepCounters_.deleteCounterEntry( vtep );
}

// An end exists while either source names it. The HER list is asked first because it takes one
// lookup, while the other way walks all interfaces.
bool VtepDecapCounterControlSm::vtepExists( IpGenAddr const & vtep ) const {
   if( herVtepStatusDir_->herVtepStatusHas( vtep ) )
      return true;
   for( auto const & [ intfId, status ] : vxlanHwStatusDir_->vxlanHwStatus() )
      if( status->vtepToVlanListHas( vtep ) )
         return true;
   return false;
}

void VtepDecapCounterControlSm::handleVtep( IpGenAddr const & vtep ) {
   VEK_TRACE( trace, 1, "handleVtep vtep: ", vtep );
   if( !vtepExists( vtep ) )
      VEK_TRACE( trace, 3, "handleVtep vtep is deleted" );
   // Told for ends that came as well as for those that went; the test above only chooses a trace.
   counterKeyMap_.handleListed( vtep );
}

void VtepDecapCounterControlSm::handleVxlanIntf( Nelto::IntfId const & intfId ) { // came, went or was replaced
   // Holding the extracted watch until the end keeps the old list of ends readable after a new one
   // has taken its place.
   auto const former = vxlanHwStatus_.extract( intfId );
   if( auto const status = vxlanHwStatusDir_->vxlanHwStatus( intfId ) ) {
      vxlanHwStatus_.try_emplace( intfId, status, this,
         Vek::Watch<VxlanHwStatus const>::Rows<VtepDecapCounterControlSm>{
            { VxlanHwStatus::vtepToVlanListAttr, &VtepDecapCounterControlSm::handleVtep } } );
      for( IpGenAddr const & vtep : status->vtepToVlanList() ) // that it brings along
         handleVtep( vtep );
   }
   if( !former )
      return;
   // An interface that is still there was replaced. If its list changes from A, B to B, C, then B
   // and C are handled above and A and B are told anew here. If it went, A and B are handled as
   // ends that may be gone.
   for( IpGenAddr const & vtep : former.mapped()->vtepToVlanList() )
      if( vxlanHwStatus_.contains( intfId ) )
         counterKeyMap_.handleToldAnew( vtep );
      else
         handleVtep( vtep );
}

// ---- Clears ----

void VtepDecapCounterControlSm::handleVtepClearRequest( IpGenAddr const & vtep ) {
   VEK_TRACE( trace, 1, "handleVtepClearRequest VTEP: ", vtep );
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleVtepClearRequest Vtep counter feature is not initialzed!" );
   vtep_.run( vtep );
}

void VtepDecapCounterControlSm::clearVtep( IpGenAddr const & vtep ) {
   // The broadcast address stands for all ends.
   if( vtep.isBroadcast() )
      vtepCounters_.clearAllCounters();
   else
      vtepCounters_.clearCounterEntry( vtep );
}

void VtepDecapCounterControlSm::clearCounters( Vek::String const & intfName ) {
   if( counterMemoryInitialized() && intfName == "all" )
      VEK_TRACE( trace, 3, "handleClearCountersOnIntfRequest Clearing all Vtep counters" );
   FlexCounterControlSm::clearCounters( intfName );
}

} // namespace KoraCounters
