/*
 * Traces what goes wrong in a poll and supplies the poller of VLAN counters. That poller takes its
 * list of VLANs from the bridging configuration, which it also watches for changes.
 */
#include "uxo/CounterPoller.h"

#include "vek/Trace.h"

namespace Uxo {

namespace {
Vek::Trace trace( "CounterPoller" );
}

void tracePollError( Vek::String const & object, std::exception const & error ) {
   VEK_TRACE( trace, 0, "No counters of ", object, " in this poll: ", error.what() );
}

void traceFall( Vek::String const & object ) { VEK_TRACE( trace, 6, "counters for:", object, " moved backwards" ); }

namespace Counters {

using Bridging::VlanId;

VlanCountersSm::VlanCountersSm( Vek::Ptr<Keldo::EntityManager> const & entities, Helper helper )
   : CounterPoller( Catalogue::vlans, 4094,
      entities->mounted<Bridging::VlanCountersCliReq const>( "bridging/vlan/clireq" ), std::move( helper ) ),
     config_( entities->mounted<Bridging::Config const>( "bridging/config" ), this,
        { { Bridging::Config::vlanAttr, &VlanCountersSm::handleObject } } ) {
   // Comes last, when config_ has been built: objects() reads it, and the base's constructor runs
   // before it exists.
   start();
}

// Returns a copy, which later configuration changes leave as it is.
std::vector<VlanId> VlanCountersSm::objects() const {
   std::vector<VlanId> vlanIds;
   for( VlanId const vlanId : config_->vlan() )
      vlanIds.push_back( vlanId );
   return vlanIds;
}

} // namespace Counters

} // namespace Uxo
