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

using Bridging::VlanId;
using Plinx::Bridging::VlanCounter;
using Plinx::Bridging::VlanStats;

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
      handleObject( counter.vlanId );
   handleObjects();
}

std::vector<VlanId> VlanCountersSm::objects() const {
   std::vector<VlanId> vlanIds;
   if( config_ )
      for( VlanId const vlanId : config_->vlan() )
         vlanIds.push_back( vlanId );
   return vlanIds;
}

bool VlanCountersSm::exists( VlanId const & vlanId ) const { return config_ && config_->vlanHas( vlanId ); }

std::optional<VlanCountersSm::Counts> VlanCountersSm::published( VlanId const & vlanId ) const {
   return counters_->vlanCounterHas( vlanId )
      ? std::optional( std::bit_cast<Counts>( counters_->vlanCounter( vlanId ).vlanStats ) )
      : std::nullopt;
}

// What the helper has handed out before goes unused: the tables know it, too, and outlive the agent.
std::optional<VlanCountersSm::Counts> VlanCountersSm::totals(
   VlanId const & vlanId, std::optional<Counts> const & last ) {
   if( !last )
      helper_->updatePrevCounters( vlanId );
   auto const now = Vek::make<UxoTypes::VlanCounters>();
   helper_->getVlanCounters( vlanId, now, Vek::make<UxoTypes::VlanCounters>() );
   return std::bit_cast<Counts>( now->vlanStats() );
}

void VlanCountersSm::publish( VlanId const & vlanId, Counts const & totals, Counts const &, Counts const & old ) {
   auto const snapshot = std::bit_cast<Counts>( snapshots_->vlanCounterSnapshot( vlanId ).vlanStats );
   write( snapshots_->vlanCounterSnapshot(), VlanCounter{ vlanId, std::bit_cast<VlanStats>( sum( snapshot, old ) ) },
      [ & ] {
         counters_->vlanCounterIs( { vlanId, std::bit_cast<VlanStats>( totals ) } );
      } );
}

void VlanCountersSm::clear( VlanId const & vlanId ) {
   snapshots_->vlanCounterSnapshotIs( counters_->vlanCounter( vlanId ) );
}

void VlanCountersSm::end( VlanId const & vlanId ) {
   counters_->vlanCounterDel( vlanId );
   snapshots_->vlanCounterSnapshotDel( vlanId );
}

} // namespace Counters

} // namespace Uxo
