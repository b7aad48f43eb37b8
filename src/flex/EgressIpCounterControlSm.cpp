/*
 * Turns a chip's counter record into a key of interface and packet type and adds its counts to the
 * published ones. updateCounters() chooses the way by chip type: byEncapsulation() looks the
 * address up in a mounted table, byVsi() computes VSI and type from it. Both return false where
 * they find no usable interface, and the record is dropped. Clears arrive by interface name and do
 * nothing while no feature is enabled.
 */
#include "flex/EgressIpCounterControlSm.h"

#include "feature/KeyMap.h"
#include "flex/IpCounterAddr.h"
#include "flitlogger/Flitlogger.h"
#include "kora/CrpsCounters.h"

namespace KoraCounters {

using namespace FlexCounters;
using Nelto::IntfId;
using Nelto::SubIntfId;

namespace {

Vek::Trace trace( "IpCountersSm" );

// A subinterface is counted as itself, even if an L2 interface is set. Otherwise the L2 interface
// goes first, and the L3 one is used where that is empty. The result refers into info, which must
// outlive it.
IntfId const & intfIdToUseForEgressEncapInfo( Uxo::HwEgressEncapInfo const & info ) {
   bool const subIntf = SubIntfId::isSubIntfId( info.l3IntfId );
   bool const l2Intf = !subIntf && info.l2IntfId != IntfId();
   IntfId const & intfId = l2Intf ? info.l2IntfId : info.l3IntfId;
   VEK_TRACE( trace, 3, "intfIdToUseForEgressEncapInfo",
      subIntf     ? "l3Intf is subintf: "
         : l2Intf ? "l3Intf is not subintf, l2Intf valid: "
                  : "l3Intf is not subintf, l2Intf not valid: ",
      intfId );
   return intfId;
}

} // namespace

EgressIpCounterControlSm::EgressIpCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : PublishedIntfsSm( status, common, trace, knownIntfs ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     egressEncapInfo_( mountTable<Uxo::HwEgressEncapInfoTable>(
        common->entityManager(), "hardware/uxo/egressencapinfo", VekPlinx::reader ) ) {
   // byEncapsulation() uses this directory without testing it again.
   VEK_ASSERT( common->ethIntfStatusDir() );
   isPublishedByIntf( ipFlexCounters_, mpls_ + 1 );
   handleInitialized( features );
}

void EgressIpCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   FlexCounterControlSm::doEnableOrDisableFeature( feature );
   updateSubIntfL3CountersEnabled( bridgingHwEnabled_ );
}

void EgressIpCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   if( !enabledFeatures() ) {
      FLIT( Flitlogger::defaultFlitloggerHandle, "EgressIpCounterControlSm: No counter feature enabled." );
      return;
   }
   auto const type = commonSmInfo()->koraStatus()->fapType( fap );
   bool const older = type == Hardware::Kora::fapTypeArad_ || type == Hardware::Kora::fapTypeJericho_;
   IpCounterKey key;
   // Octets are corrected and the hint is fetched only after the key is known, so dropped records
   // cost neither.
   if( older ? byEncapsulation( fap, core, counterHwAddr, key ) : byVsi( fap, counterHwAddr, key ) )
      count( ipFlexCounters_, key, PacketsAndOctets{ packets, correctedOctets( feature, fap, packets, octets ) },
         hints( fap, counterHwAddr ).counts );
}

bool EgressIpCounterControlSm::byEncapsulation(
   FapId fap, LocalCoreId core, U32 counterHwAddr, IpCounterKey & key ) const {
   using Hardware::Kora::CrpsCounters;
   // The table knows chips by the low eight bits of the FAP: FAP 0x102 is looked up as chip 2. The
   // range is checked before the index is built.
   U32 const chip = fap & 0xff;
   U32 const offset = CrpsCounters::crpsCountersFactory( commonSmInfo()->koraStatus()->fapRevision( fap ).majorRev )
                         ->egressEncapIndexOffset();
   if( chip > Uxo::ChipId::bounds.max || !egressEncapInfo_ )
      return false;
   Uxo::HwEgressEncapIndex const index{ counterHwAddr + offset, chip };
   auto const info = egressEncapInfo_->egressEncapInfo().lookup( index );
   // The entry is checked before use: a type above mpls_ would lie outside the range that the
   // constructor gave to isPublishedByIntf().
   if( !info || !isSound( *info ) || info->ipCounterType > mpls_ ) {
      VEK_TRACE(
         trace, 3, "No encapInfo, encapIndex: ", index, " counterHwAddr: ", counterHwAddr, " coreId: ", core );
      return false;
   }
   IntfId const & intfId = intfIdToUseForEgressEncapInfo( *info );
   // Set before the last checks because counterEntryHas() needs it, so the key is filled in even
   // when they return false.
   key = { intfId, info->ipCounterType };
   // A VLAN interface without status is refused only while it has no counter entry for this key.
   // One that was counted before goes on counting after its status has gone.
   bool const neverHadStatus = Nelto::VlanIntfId::isVlanIntfId( intfId ) // and is known by its configuration alone
      && !commonSmInfo()->ethIntfStatusDir()->intfStatusHas( intfId ) && !ipFlexCounters_.counterEntryHas( key );
   if( !knownIntfs_->intfHas( intfId ) || neverHadStatus ) {
      VEK_TRACE( trace, 3, "updateCounters not in intfStatus: ", intfId );
      return false;
   }
   return true;
}

bool EgressIpCounterControlSm::byVsi( FapId fap, U32 counterHwAddr, IpCounterKey & key ) const {
   auto const counted = Hardware::Kora::EgressVsiCountersCrpsIndex::counted(
      commonSmInfo()->koraStatus()->fapRevision( fap ).majorRev, counterHwAddr );
   // VSI 0 is no VLAN: addresses 0 to 2 decode to it and are dropped, while address 7 gives VSI 2
   // and ip2_.
   if( !counted || !counted->object || counted->object > Bridging::VlanId::bounds.max ) {
      VEK_TRACE( trace, 2, "updateCounters packet has invalid VSI: ", counted ? counted->object : 0,
         " counterHwAddr: ", counterHwAddr );
      return false;
   }
   IntfId const & intfId = knownIntfs_->ofVlan( counted->object );
   key = { intfId, counted->type };
   // An empty interface means that the VLAN has none to count for.
   return intfId != IntfId();
}

// Apart from "all", a name must be an Ethernet subinterface; for other names the request is traced
// and changes nothing.
void EgressIpCounterControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 1, "handleClearCountersRequest intfName: ", intfName );
   if( !enabledFeatures() )
      VEK_TRACE( trace, 3, "handleClearCountersRequest No counter feature enabled, nothing to clear " );
   else if( intfName == "all" ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest Clear counters on all ethernet interfaces" );
      FlexCounterControlSm::clearCounters( intfName );
   } else if( Nelto::EthIntfId::isEthIntfId( intfName ) && SubIntfId::isSubIntfId( intfName ) ) {
      VEK_TRACE( trace, 3, "handleClearCountersRequest clear IP counters on intf ", intfName );
      clearIntf( intfName );
   } else
      VEK_TRACE( trace, 3, "handleClearCountersRequest not valid subintf: ", intfName );
}

} // namespace KoraCounters
