#include "flex/VlanCommonCountersHelper.h"

#include "vek/Trace.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "VlanCommonCountersHelper" );
}

VlanCommonCountersHelper::VlanCommonCountersHelper( Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable )
   : CountTable( "KoraCounters/vlanCommonCounters", 2 * 4094 ), // in and out
     uxoL3IntfTable_(
        uxoL3IntfTable, this, { { UxoL3Intf::Table::intfL3IdAttr, &VlanCommonCountersHelper::handleL3Index } } ),
     subIntfCounters_( Vek::make<IntfCountTable>( "KoraCounters/subIntfCounters", 256 ) ) {
   for( auto const & [ intfId, l3Id ] : uxoL3IntfTable->intfL3Id() )
      handleL3Index( intfId );
}

void VlanCommonCountersHelper::handleL3Index( Nelto::IntfId const & intfId ) {
   U32 const l3Id = uxoL3IntfTable_->intfIdToL3Id( intfId );
   if( l3Id < vlans_.size() && Nelto::SubIntfId::isSubIntfId( intfId ) )
      vlans_[ l3Id ].subIntf = intfId;
}

void VlanCommonCountersHelper::updateCounterEntry(
   Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets ) {
   VEK_TRACE( trace, 2, "updateCounterEntry vlanId:", vlanId, " egressPkt:", egressPkt, " packets:", packets,
      " octets:", octets );
   Vlan const & vlan = vlans_[ vlanId ];
   auto const & hints = vlan.hints[ egressPkt ];
   counterInc( { vlanId, egressPkt }, { packets, octets }, hints.vlan );
   Nelto::IntfId const & intfId = vlan.subIntf;
   if( intfId != Nelto::IntfId() && intfId == uxoL3IntfTable_->l3IdToIntfId( vlanId ) )
      subIntfCounters_->counterInc( { intfId, egressPkt }, { packets, octets }, hints.subIntf );
}

void VlanCommonCountersHelper::deleteAllCounterEntries() {
   VEK_TRACE( trace, 1, "deleteAllCounterEntries" );
   counterDelAll();
}

} // namespace KoraCounters
