/*
 * Adds each count to the VLAN's entry and, if a sub-interface uses that VLAN, to the interface's
 * entry as well.
 */
#include "flex/VlanCommonCountersHelper.h"

#include "vek/Trace.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "VlanCommonCountersHelper" );
}

VlanCommonCountersHelper::VlanCommonCountersHelper( Vek::Ptr<KnownIntfs const> const & knownIntfs )
   : CountTable( "KoraCounters/vlanCommonCounters", 2 * 4094 ), // in and out
     knownIntfs_( knownIntfs ) {}

void VlanCommonCountersHelper::updateCounterEntry(
   Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets ) {
   VEK_TRACE( trace, 2, "updateCounterEntry vlanId:", vlanId, " egressPkt:", egressPkt, " packets:", packets,
      " octets:", octets );
   Hints const & hints = hints_[ vlanId ][ egressPkt ];
   counterInc( { vlanId, egressPkt }, { packets, octets }, hints.vlan );
   // The owner is looked up at each update, so counts follow the current assignment of the VLAN.
   // The bridged mark is left at false, which makes these counts routed.
   if( knownIntfs_->isSubIntfVlan( vlanId ) )
      subIntfCounters_->counterInc(
         { knownIntfs_->ofVlan( vlanId ), egressPkt }, { packets, octets }, hints.subIntf );
}

void VlanCommonCountersHelper::deleteAllCounterEntries() {
   VEK_TRACE( trace, 1, "deleteAllCounterEntries" );
   counterDelAll();
}

} // namespace KoraCounters
