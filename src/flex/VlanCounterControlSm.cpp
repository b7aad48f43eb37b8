#include "flex/VlanCounterControlSm.h"

#include "flex/VlanCounterAddr.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Bridging::VlanId;
using Plinx::Bridging::VlanStats;

namespace {

Vek::Trace trace( "VlanCounterControlSm" );

constexpr char const * currentPath = "bridging/vlan/counter";
constexpr char const * snapshotPath = "bridging/vlan/counterSnapshot";
constexpr U32 vlans = 4094;

// Answers the polling machine out of the common table.
class VlanCountersPollingHelper : public UxoHelper::UxoVlanCountersHelper {
 public:
   explicit VlanCountersPollingHelper( Vek::Ptr<VlanCommonCountersHelper const> const & commonCountersHelper )
      : commonCountersHelper_( commonCountersHelper ) {}

   void getVlanCounters( VlanId vlanId, Vek::Ptr<UxoTypes::VlanCounters> const & newCounters,
      Vek::Ptr<UxoTypes::VlanCounters> const & prevCounters ) override {
      VlanStats const stats = vlanStats( vlanId );
      newCounters->vlanStatsIs( stats );
      prevCounters->vlanStatsIs( std::exchange( prevVlanStats_[ vlanId ], stats ) );
   }

   void updatePrevCounters( VlanId vlanId ) override { prevVlanStats_[ vlanId ] = vlanStats( vlanId ); }

 private:
   VlanStats vlanStats( VlanId vlanId ) const {
      auto const in = commonCountersHelper_->counter( { vlanId, false } );
      auto const out = commonCountersHelper_->counter( { vlanId, true } );
      return {
         .inOctets = in.octets, .inUcastPkts = in.packets, .outOctets = out.octets, .outUcastPkts = out.packets
      };
   }

   Vek::Ptr<VlanCommonCountersHelper const> const commonCountersHelper_;
   std::unordered_map<VlanId, VlanStats> prevVlanStats_;
};

} // namespace

VlanCounterControlSm::VlanCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<Bridging::HwEnabled> const & bridgingHwEnabled,
   Vek::Ptr<VlanCommonCountersHelper> const & commonCountersHelper )
   : FlexCounterControlSm( status, common ),
     bridgingHwEnabled_( bridgingHwEnabled ),
     commonCountersHelper_( commonCountersHelper ) {
   for( FeatureId const feature : { FlexCounters::VlanIngress_, FlexCounters::VlanEgress_,
           FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ } )
      allowedFeatures()->featureIdIs( feature );
   handleInitialized();
   updateHwEnabled( FlexCounters::VlanIngress_ ); // an earlier agent may have left it otherwise
   updateHwEnabled( FlexCounters::VlanEgress_ );
}

void VlanCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   VEK_TRACE( trace, 7, "updateCounters featureId: ", feature, " fapId: ", fap, " coreId: ", core,
      " counterHwAddr: ", counterHwAddr, " packetCount: ", packets, " octetCount: ", octets );
   VEK_ASSERT( feature == FlexCounters::VlanIngress_ || feature == FlexCounters::VlanEgress_,
      "unrecognized featureID in CRPS entry: ", feature );
   VlanCounterAddr const addr{ counterHwAddr };
   if( !addr.isValid() ) {
      VEK_TRACE( trace, 2, "updateCounters invalid vlan counter address: ", counterHwAddr );
      return;
   }
   commonCountersHelper_->updateCounterEntry( addr.vlanId(), feature == FlexCounters::VlanEgress_, packets, octets );
}

void VlanCounterControlSm::doEnableOrDisableFeature( FeatureId feature ) {
   VEK_TRACE( trace, 1, "doEnableOrDisableFeature featureId: ", feature );
   updateHwEnabled( feature );
   if( isEnabled( feature ) ) {
      if( counterMemoryInitialized() )
         uxoVlanCountersSm_->handleVlanConfig();
      else
         counterMemoryInitializedIs( true );
   } else if( !isEnabled( FlexCounters::VlanIngress_ ) && !isEnabled( FlexCounters::VlanEgress_ ) ) {
      if( counterMemoryInitialized() )
         VEK_TRACE( trace, 2, "doEnableOrDisableFeature stopping polling SM" );
      counterMemoryInitializedIs( false );
      if( !anyEnabled() ) {
         VEK_TRACE( trace, 3, "removeStaleCommonCounters deleting all common counter table entries" );
         commonCountersHelper_->deleteAllCounterEntries();
      }
   }
}

// One at a time: when an agent starts, the features that count already come one after the other.
void VlanCounterControlSm::updateHwEnabled( FeatureId feature ) {
   if( feature == FlexCounters::VlanIngress_ )
      bridgingHwEnabled_->vlanIngressCountersEnabledIs( isEnabled( feature ) );
   else if( feature == FlexCounters::VlanEgress_ )
      bridgingHwEnabled_->vlanEgressCountersEnabledIs( isEnabled( feature ) );
}

void VlanCounterControlSm::setupCounterMemory() {
   VEK_TRACE( trace, 2, "setupCounterMemory" );
   vlanCountersDir_ =
      mountTable<Plinx::Bridging::VlanCounterDir>( currentPath, VekPlinx::writer, { "vlanCounter", vlans } );
   vlanCountersSnapshotDir_ = mountTable<Plinx::Bridging::VlanCounterSnapshotDir>(
      snapshotPath, VekPlinx::writer, { "vlanCounterSnapshot", vlans } );
   auto const & entities = commonSmInfo()->entityManager();
   uxoVlanCountersSm_ = Vek::make<Uxo::Counters::VlanCountersSm>(
      entities->getEntity<Bridging::Config const>( "bridging/config" ),
      entities->getEntity<Bridging::VlanCountersCliReq const>( "bridging/vlan/clireq" ), vlanCountersDir_,
      vlanCountersSnapshotDir_, Ozy::TimerWheel::TimerWheelIs( Vek::activityManager().clock(), 100, 20, false, 1024 ),
      Vek::make<VlanCountersPollingHelper>( commonCountersHelper_ ) );
}

void VlanCounterControlSm::cleanupCounterMemory() {
   VEK_TRACE( trace, 2, "cleanupCounterMemory" );
   uxoVlanCountersSm_ = nullptr;
   vlanCountersDir_->vlanCounterDelAll();
   vlanCountersSnapshotDir_->vlanCounterSnapshotDelAll();
   unmountTable( currentPath );
   unmountTable( snapshotPath );
   vlanCountersDir_ = nullptr;
   vlanCountersSnapshotDir_ = nullptr;
}

} // namespace KoraCounters
