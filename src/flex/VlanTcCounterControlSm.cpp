#include "flex/VlanTcCounterControlSm.h"

#include "flex/VlanCounterAddr.h"
#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using FlexCounters::VlanTcIngress_;

namespace {
Vek::Trace trace( "VlanTcCounterControlSm" );
}

VlanTcCounterControlSm::VlanTcCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
   Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : FlexCounterControlSm( status, common, trace ),
     commonCountersHelper_( commonCountersHelper ),
     knownIntfs_( knownIntfs, this, { { KnownIntfs::intfAttr, &VlanTcCounterControlSm::handleL3Index } } ) {
   VEK_ASSERT( knownIntfs_ );
   isPublished( vlanTcCountersHelper_ );
   handleInitialized( features );
}

void VlanTcCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 9, feature, fap, core, counterHwAddr, packets, octets );
   VEK_ASSERT( feature == VlanTcIngress_ );
   if( !counterMemoryInitialized() ) {
      VEK_TRACE( trace, 2, "updateCounters ignoring CRPS entry VlanTcIngress feature not initialized" );
      return;
   }
   VlanTcCounterAddr const addr{ counterHwAddr };
   if( !addr.isValid() ) {
      VEK_TRACE( trace, 2, "updateCounters invalid VlanTcIngress counter address: ", counterHwAddr );
      return;
   }
   if( Nelto::IntfId const intfId = knownIntfs_->ofVlan( addr.vlanId() ); intfId != Nelto::IntfId() )
      vlanTcCountersHelper_.updateCounterEntry(
         { intfId, addr.trafficClass() }, { packets, octets }, hints( fap, counterHwAddr ).counts );
   commonCountersHelper_->updateCounterEntry( addr.vlanId(), false, packets, octets );
}

void VlanTcCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   vlanTcCountersHelper_.forEachKey( [ this ]( VlanTcKey const & key ) { // gone while nothing was counted
      if( !knownIntfs_->intfHas( key.intfId ) )
         vlanTcCountersHelper_.deleteCounterEntry( key );
   } );
}

void VlanTcCounterControlSm::handleL3Index( Nelto::IntfId const & intfId ) {
   auto const l3Id = knownIntfs_->intf( intfId );
   VEK_TRACE( trace, 1, "handleL3Index intfId:", intfId, " l3Id: ", l3Id );
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleL3Index VlanTcIngress counter feature is not initialzed!" );
   else
      for( U8 trafficClass = 0; trafficClass != 8; ++trafficClass )
         if( knownIntfs_->intfHas( intfId ) )
            vlanTcCountersHelper_.clearCounterEntry( { intfId, trafficClass } );
         else
            vlanTcCountersHelper_.deleteCounterEntry( { intfId, trafficClass } );
}

void VlanTcCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 1, "handleClearTcCountersRequest intfName:", intfName );
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleClearTcCountersRequest VlanTcIngress counter feature is not initialzed!" );
   else if( intfName == "all" )
      vlanTcCountersHelper_.clearAllCounters();
   else {
      VEK_TRACE( trace, 3, "handleClearTcCountersRequest Clearing counters for ", intfName );
      vlanTcCountersHelper_.clearCountersOnIntf( intfName );
   }
}

} // namespace KoraCounters
