#include "flex/VlanCommonCountersHelper.h"

#include "vek/Trace.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "VlanCommonCountersHelper" );
}

void VlanCommonCountersHelper::updateCounterEntry(
   Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets ) {
   VEK_TRACE( trace, 2, "updateCounterEntry vlanId:", vlanId, " egressPkt:", egressPkt, " packets:", packets,
      " octets:", octets );
   counterInc( { vlanId, egressPkt }, { packets, octets } );
}

void VlanCommonCountersHelper::deleteAllCounterEntries() {
   VEK_TRACE( trace, 1, "deleteAllCounterEntries" );
   counterDelAll();
}

} // namespace KoraCounters
