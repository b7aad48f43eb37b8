#include "uxo/CounterPoller.h"

#include "vek/Trace.h"

namespace Uxo {

namespace {
Vek::Trace trace( "CounterPoller" );
}

void tracePollError( Vek::String const & object, std::exception const & error ) {
   VEK_TRACE( trace, 0, "No counters of ", object, " in this poll: ", error.what() );
}

namespace Counters {

VlanCountersSm::VlanCountersSm( Vek::Ptr<Bridging::Config const> const & config,
   Vek::Ptr<Bridging::VlanCountersCliReq const> const & requests,
   Vek::Ptr<Plinx::Bridging::VlanCounterDir> const & counters,
   Vek::Ptr<Plinx::Bridging::VlanCounterSnapshotDir> const & snapshots, Vek::Ptr<Ozy::TimerWheel> const & timerWheel,
   Vek::Ptr<UxoHelper::UxoVlanCountersHelper> const & helper )
   : CounterPoller( requests, timerWheel ),
     counters_( counters ),
     snapshots_( snapshots ),
     helper_( helper ),
     config_( config, this, { { Bridging::Config::vlanAttr, &VlanCountersSm::handleObject } } ) {
   for( auto const & counter : counters_->vlanCounter() )
      if( !exists( counter.vlanId ) )
         end( counter.vlanId );
   handleObjects();
}

std::vector<Bridging::VlanId> VlanCountersSm::objects() const {
   std::vector<Bridging::VlanId> vlanIds;
   if( config_ )
      for( Bridging::VlanId const vlanId : config_->vlan() )
         vlanIds.push_back( vlanId );
   return vlanIds;
}

bool VlanCountersSm::exists( Bridging::VlanId const & vlanId ) const { return config_ && config_->vlanHas( vlanId ); }

bool VlanCountersSm::begin( Bridging::VlanId const & vlanId ) {
   helper_->updatePrevCounters( vlanId );
   auto const before = Vek::make<UxoTypes::VlanCounters>();
   helper_->getVlanCounters( vlanId, Vek::make<UxoTypes::VlanCounters>(), before );
   snapshots_->vlanCounterSnapshotIs( { vlanId, before->vlanStats() } );
   return true;
}

void VlanCountersSm::count( Bridging::VlanId const & vlanId ) {
   auto const now = Vek::make<UxoTypes::VlanCounters>();
   helper_->getVlanCounters( vlanId, now, Vek::make<UxoTypes::VlanCounters>() );
   Plinx::Bridging::VlanStats const stats = now->vlanStats();
   counters_->vlanCounterIs( { vlanId, stats } );

   using Counts = std::array<U64, 8>;
   auto const snapshot = std::bit_cast<Counts>( snapshots_->vlanCounterSnapshot( vlanId ).vlanStats );
   Counts const low = lowered( snapshot, std::bit_cast<Counts>( stats ) );
   if( low != snapshot )
      snapshots_->vlanCounterSnapshotIs( { vlanId, std::bit_cast<Plinx::Bridging::VlanStats>( low ) } );
}

void VlanCountersSm::clear( Bridging::VlanId const & vlanId ) {
   snapshots_->vlanCounterSnapshotIs( counters_->vlanCounter( vlanId ) );
}

void VlanCountersSm::end( Bridging::VlanId const & vlanId ) {
   counters_->vlanCounterDel( vlanId );
   snapshots_->vlanCounterSnapshotDel( vlanId );
}

} // namespace Counters

} // namespace Uxo
