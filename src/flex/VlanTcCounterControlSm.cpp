/*
 * Adds each ingress count of the hardware to two places: the published entry of the interface that
 * the VLAN belongs to, and the common VLAN counters. updateCounters takes VLAN and traffic class
 * from the counter address and looks the interface up in knownIntfs_. handleIntf and clearCounters
 * reset what is published by interface and leave the common counters alone. Until the counter
 * memory is initialized, the three of them change nothing.
 */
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
   : PublishedIntfsSm( status, common, trace, knownIntfs ),
     commonCountersHelper_( commonCountersHelper ) {
   isPublishedByIntf( vlanTcCountersHelper_, 8 );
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
   // VLAN and class both come from the address, so an invalid one is dropped before either is
   // used.
   VlanTcCounterAddr const addr{ counterHwAddr };
   if( !addr.isValid() ) {
      VEK_TRACE( trace, 2, "updateCounters invalid VlanTcIngress counter address: ", counterHwAddr );
      return;
   }
   // A default IntfId means that no interface has this VLAN: nothing is published, but the common
   // counters below still count.
   if( Nelto::IntfId const & intfId = knownIntfs_->ofVlan( addr.vlanId() ); intfId != Nelto::IntfId() )
      count( vlanTcCountersHelper_, VlanTcKey{ intfId, addr.trafficClass() },
         FlexCounters::PacketsAndOctets{ packets, octets }, hints( fap, counterHwAddr ).counts );
   // Classes add up here: 10 packets in class 0 and 5 in class 3 reach the same VLAN as two calls.
   commonCountersHelper_->updateCounterEntry( addr.vlanId(), false, packets, octets );
}

void VlanTcCounterControlSm::handleIntf( Nelto::IntfId const & intfId ) {
   auto const l3Id = knownIntfs_->intf( intfId );
   VEK_TRACE( trace, 1, "handleL3Index intfId:", intfId, " l3Id: ", l3Id );
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleL3Index VlanTcIngress counter feature is not initialzed!" );
   else if( isThere( intfId ) )
      clearIntf( intfId );
   else
      forgetIntf( intfId );
}

void VlanTcCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 1, "handleClearTcCountersRequest intfName:", intfName );
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleClearTcCountersRequest VlanTcIngress counter feature is not initialzed!" );
   else if( intfName == "all" )
      vlanTcCountersHelper_.clearAllCounters();
   else {
      VEK_TRACE( trace, 3, "handleClearTcCountersRequest Clearing counters for ", intfName );
      clearIntf( intfName );
   }
}

} // namespace KoraCounters
