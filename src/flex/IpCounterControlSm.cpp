#include "flex/IpCounterControlSm.h"

#include "flex/IpCounterAddr.h"
#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

using namespace FlexCounters;
using Flitlogger::defaultFlitloggerHandle;
using Nelto::EthIntfId;
using Nelto::IntfId;

namespace {
Vek::Trace trace( "IpCountersSm" );
}

void deleteCounters( IpFlexCounters & counters, IntfId const & intfId ) {
   for( IpCounterType const type : { none_, ip1_, ip2_, mpls_ } )
      counters.deleteCounterEntry( { intfId, type } );
}

IpCounterControlSm::IpCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
   Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled, Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : FlexCounterControlSm( status, common, trace ),
     commonCountersHelper_( commonCountersHelper ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     knownIntfs_( knownIntfs, this, { { KnownIntfs::intfAttr, &IpCounterControlSm::handleIntfStatus } } ) {
   VEK_ASSERT( common->ethIntfStatusDir() );
   isPublished( ipFlexCounters_ );
   isPublished( l3IpFlexCounters_ );
   isPublished( mplsInterfaceIngressCounters_ );
   handleInitialized( features );
}

void IpCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   FlexCounterControlSm::doEnableOrDisableFeature( feature );
   updateSubIntfL3CountersEnabled( bridgingHwEnabled_ );
}

void IpCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   for( IpFlexCounters * const counters : { &ipFlexCounters_, &l3IpFlexCounters_ } ) // gone while there was no agent
      counters->forEachKey( [ & ]( IpCounterKey const & key ) {
         if( !isThere( key.intfId ) )
            counters->deleteCounterEntry( key );
      } );
   mplsInterfaceIngressCounters_.forEachKey( [ this ]( IntfId const & intfId ) {
      if( !isThere( intfId ) )
         mplsInterfaceIngressCounters_.deleteCounterEntry( intfId );
   } );
}

bool IpCounterControlSm::isThere( IntfId const & intfId ) const { // what no interface has counted stays, too
   return intfId == IntfId() || knownIntfs_->intfHas( intfId );
}

// ---- Counts ----

void IpCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   U32 const features = enabledFeatures();
   if( !features )
      FLIT( defaultFlitloggerHandle, "IpCounterControlSm: No counter feature enabled." );
   else if( features > 1 && feature != IpIngress_ ) // all of them count the same packets
      FLIT( defaultFlitloggerHandle, "IpCounterControlSm: skip updating duplicate entry" );
   else if( feature == IpVsiIngress_ )
      updateVsi( fap, counterHwAddr, { packets, octets } );
   else
      updatePort( fap, core, counterHwAddr, { packets, octets } );
}

void IpCounterControlSm::updatePort(
   FapId fap, LocalCoreId core, U32 counterHwAddr, PacketsAndOctets const & counts ) {
   auto const & koraStatus = commonSmInfo()->koraStatus();
   using Index = Hardware::Kora::IpCountersCrpsIndex;
   auto const counted = Index::counted( koraStatus->fapRevision( fap ).majorRev, counterHwAddr, core );
   if( !counted || counted->object >= Index::nullFapPortId ) {
      U32 const port = counted ? counted->object : Index::nullFapPortId;
      VEK_TRACE( trace, 3, port == Index::nullFapPortId ? "Skip null fapPortId: " : "Skip invalid fapPortId: ", port,
         " counterHwAddr: ", counterHwAddr, " coreId: ", core );
      return;
   }
   IntfId const & intfId = portIntfs_[ { fap, counted->object } ];
   if( !EthIntfId::isEthIntfId( intfId ) ) {
      VEK_TRACE( trace, 3, "Skip non-front panel interface: ", intfId, " counterHwAddr: ", counterHwAddr,
         " coreId: ", core, " fapPortId: ", counted->object );
      return;
   }
   publish( ipFlexCounters_, { intfId, counted->type }, counts, hints( fap, counterHwAddr ).counts );
}

void IpCounterControlSm::updateVsi( FapId fap, U32 counterHwAddr, PacketsAndOctets const & counts ) {
   auto const counted = Hardware::Kora::VsiCountersCrpsIndex::counted(
      commonSmInfo()->koraStatus()->fapRevision( fap ).majorRev, counterHwAddr );
   if( !counted || !counted->object || counted->object > Bridging::VlanId::bounds.max ) {
      VEK_TRACE( trace, 2, "updateCounters packet has invalid VSI: ", counted ? counted->object : 0,
         " counterHwAddr: ", counterHwAddr );
      return;
   }
   commonCountersHelper_->updateCounterEntry( counted->object, false, counts.packets, counts.octets );
   publish( l3IpFlexCounters_, { knownIntfs_->ofVlan( counted->object ), counted->type }, counts,
      hints( fap, counterHwAddr ).counts );
}

// What comes late brings back nobody who has gone.
void IpCounterControlSm::publish( IpFlexCounters & counters, IpCounterKey const & counted,
   PacketsAndOctets const & counts, Plinx::Hint const & hint ) {
   auto const add = [ & ]( auto & to, auto const & key ) {
      if( !to.updateKnownEntry( key, counts, hint ) && isThere( counted.intfId ) )
         to.updateCounterEntry( key, counts );
   };
   if( counted.type == mpls_ )
      add( mplsInterfaceIngressCounters_, counted.intfId );
   else
      add( counters, counted );
}

// ---- Clears, and interfaces that go ----

void IpCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 1, "handleClearCountersRequest intfName: ", intfName );
   if( !enabledFeatures() )
      VEK_TRACE( trace, 3, "handleClearCountersRequest No counter feature enabled, nothing to clear " );
   else if( intfName == "all" ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest Clear counters on all ethernet interfaces" );
      FlexCounterControlSm::clearCounters( intfName );
   } else if( EthIntfId::isEthIntfId( intfName ) ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest clear IP counters on intf ", intfName );
      ipFlexCounters_.clearCountersOnIntf( intfName );
      l3IpFlexCounters_.clearCountersOnIntf( intfName );
      mplsInterfaceIngressCounters_.clearCounterEntry( intfName );
   } else
      VEK_TRACE( trace, 3, "handleClearCountersRequest no IP counters for non-ethernet intf ", intfName );
}

void IpCounterControlSm::handleIntfStatus( IntfId const & intfId ) {
   VEK_TRACE( trace, 1, "handleIntfStatus intfId: ", intfId );
   if( isThere( intfId ) )
      return;
   deleteCounters( ipFlexCounters_, intfId );
   deleteCounters( l3IpFlexCounters_, intfId );
   mplsInterfaceIngressCounters_.deleteCounterEntry( intfId );
}

} // namespace KoraCounters
