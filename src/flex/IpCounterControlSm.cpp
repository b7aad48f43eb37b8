/*
 * Decodes each ingress record to a port or a VSI, finds the interface for it and adds the counts
 * there. updateCounters() first decides whether the record may count at all, then hands it to
 * updatePort() or updateVsi(). Both end in publish(), which separates MPLS from IP. Port and VSI
 * counts of IP packets stay in separate publishers, while MPLS counts share one.
 */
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

IpCounterControlSm::IpCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper,
   Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled, Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : PublishedIntfsSm( status, common, trace, knownIntfs ),
     commonCountersHelper_( commonCountersHelper ),
     bridgingHwEnabled_( bridgingHwEnabled ) {
   VEK_ASSERT( common->ethIntfStatusDir() );
   isPublishedByIntf( ipFlexCounters_, mpls_ + 1 );
   isPublishedByIntf( l3IpFlexCounters_, mpls_ + 1 );
   isPublishedByIntf( mplsInterfaceIngressCounters_ );
   handleInitialized( features );
}

void IpCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   FlexCounterControlSm::doEnableOrDisableFeature( feature );
   updateSubIntfL3CountersEnabled( bridgingHwEnabled_ );
}

// ---- Counts ----

void IpCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   // Each feature is one bit, and x & ( x - 1 ) removes the lowest one set: 6 & 5 = 4 means
   // several are enabled, 4 & 3 = 0 only one. With several, just the records of IpIngress_ count,
   // or packets would be counted twice.
   Features const features = enabledFeatures();
   if( !features )
      FLIT( defaultFlitloggerHandle, "IpCounterControlSm: No counter feature enabled." );
   else if( features & ( features - 1 ) && feature != IpIngress_ ) // several, which count the same packets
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
   // nullFapPortId is also the upper limit for ports. On newer chips addresses 0 to 2 give 256
   // itself, address 770 gives port 255, the last one accepted, and 771 gives 256 again. An
   // address that can't be decoded is traced as a null port, too.
   if( !counted || counted->object >= Index::nullFapPortId ) {
      U32 const port = counted ? counted->object : Index::nullFapPortId;
      VEK_TRACE( trace, 3, port == Index::nullFapPortId ? "Skip null fapPortId: " : "Skip invalid fapPortId: ", port,
         " counterHwAddr: ", counterHwAddr, " coreId: ", core );
      return;
   }
   IntfId const & intfId = koraStatus->portMapToIntfId( { fap, counted->object } );
   // A port may map to something other than an Ethernet interface; its packets are not published.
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
   // The VSI serves as VLAN number from here on, so 0 and numbers above the VLAN range must stop
   // here, before they reach the common counters.
   if( !counted || !counted->object || counted->object > Bridging::VlanId::bounds.max ) {
      VEK_TRACE( trace, 2, "updateCounters packet has invalid VSI: ", counted ? counted->object : 0,
         " counterHwAddr: ", counterHwAddr );
      return;
   }
   // The type plays no part here: IP and MPLS packets of a VLAN add up in the same entry.
   commonCountersHelper_->updateCounterEntry( counted->object, false, counts.packets, counts.octets );
   publish( l3IpFlexCounters_, { knownIntfs_->ofVlan( counted->object ), counted->type }, counts,
      hints( fap, counterHwAddr ).counts );
}

void IpCounterControlSm::publish( IpFlexCounters & counters, IpCounterKey const & counted,
   PacketsAndOctets const & counts, Plinx::Hint const & hint ) {
   // MPLS counts are kept by interface alone, so the type is dropped from the key and the counters
   // passed in stay untouched.
   if( counted.type == mpls_ )
      count( mplsInterfaceIngressCounters_, counted.intfId, counts, hint );
   else
      count( counters, counted, counts, hint );
}

// ---- Clears ----

void IpCounterControlSm::clearCounters( Vek::String const & intfName ) {
   // Any Ethernet interface can be cleared here, not just subinterfaces, since updatePort() counts
   // for ports as well. "all" is left to the base class, and other names only leave a trace.
   VEK_TRACE( trace, 1, "handleClearCountersRequest intfName: ", intfName );
   if( !enabledFeatures() )
      VEK_TRACE( trace, 3, "handleClearCountersRequest No counter feature enabled, nothing to clear " );
   else if( intfName == "all" ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest Clear counters on all ethernet interfaces" );
      FlexCounterControlSm::clearCounters( intfName );
   } else if( EthIntfId::isEthIntfId( intfName ) ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest clear IP counters on intf ", intfName );
      clearIntf( intfName );
   } else
      VEK_TRACE( trace, 3, "handleClearCountersRequest no IP counters for non-ethernet intf ", intfName );
}

} // namespace KoraCounters
