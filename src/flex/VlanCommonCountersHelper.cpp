#include "flex/VlanCommonCountersHelper.h"

#include "vek/Trace.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "VlanCommonCountersHelper" );
}

VlanCommonCountersHelper::VlanCommonCountersHelper( Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable )
   : CountTable( "KoraCounters/vlanCommonCounters", 2 * 4094 ), // in and out
     uxoL3IntfTable_( uxoL3IntfTable ),
     subIntfCounters_( Vek::make<IntfCountTable>( "KoraCounters/subIntfCounters", 256 ) ) {}

void VlanCommonCountersHelper::updateCounterEntry(
   Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets ) {
   VEK_TRACE( trace, 2, "updateCounterEntry vlanId:", vlanId, " egressPkt:", egressPkt, " packets:", packets,
      " octets:", octets );
   counterInc( { vlanId, egressPkt }, { packets, octets } );
   if( auto const & intfId = uxoL3IntfTable_->l3IdToIntfId( vlanId ); Nelto::SubIntfId::isSubIntfId( intfId ) )
      subIntfCounters_->counterInc( { intfId, egressPkt }, { packets, octets } );
}

void VlanCommonCountersHelper::deleteAllCounterEntries() {
   VEK_TRACE( trace, 1, "deleteAllCounterEntries" );
   counterDelAll();
}

} // namespace KoraCounters
