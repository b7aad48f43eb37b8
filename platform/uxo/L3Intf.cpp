/*
 * Keeps interfaces and their hardware numbers in step, both ways. The machine goes through both
 * sources at its start, then works out an interface's number afresh whenever either changes, and
 * the table moves the interface from its old slot to the new one.
 */
#include "uxo/L3Intf.h"

namespace UxoL3Intf {

void Table::l3IdIs( Nelto::IntfId const & intfId, L3Id l3Id ) {
   L3Id const before = intfL3Id( intfId );
   // Another interface may have taken the slot since, and must keep it.
   if( before != l3Id && l3Intf_[ before ] == intfId )
      l3Intf_[ before ] = {};
   if( l3Id && l3Id < l3Intf_.size() ) {
      l3Intf_[ l3Id ] = intfId;
      intfL3IdIs( intfId, l3Id );
   } else
      intfL3IdDel( intfId );
}

} // namespace UxoL3Intf

namespace Uxo {

UxoL3IntfSm::UxoL3IntfSm( Vek::Ptr<Bridging::Config const> const & bridgingConfig,
   Vek::Ptr<Interface::VlanIntfStatusDir const> const & vlanIntfStatusDir, Vek::Ptr<UxoL3Intf::Table> const & table )
   : table_( table ),
     bridgingConfig_( bridgingConfig, VEK_KEYS( Bridging::Config, internalVlan ), this, &UxoL3IntfSm::handleIntf ),
     vlanIntfStatusDir_(
        vlanIntfStatusDir, this, { { Interface::VlanIntfStatusDir::intfStatusAttr, &UxoL3IntfSm::handleIntf } } ) {
   for( auto const & [ intfId, vlanId ] : bridgingConfig->internalVlan() )
      handleIntf( intfId );
   for( auto const & [ intfId, status ] : vlanIntfStatusDir->intfStatus() )
      handleIntf( intfId );
}

void UxoL3IntfSm::handleIntf( Nelto::IntfId const & intfId ) {
   UxoL3Intf::L3Id l3Id = 0;
   // An internal VLAN goes first; with neither source, the 0 left over takes the interface out.
   if( bridgingConfig_->internalVlanHas( intfId ) )
      l3Id = bridgingConfig_->internalVlan( intfId );
   else if( vlanIntfStatusDir_->intfStatusHas( intfId ) )
      l3Id = Nelto::VlanIntfId::vlanId( intfId );
   table_->l3IdIs( intfId, l3Id );
}

} // namespace Uxo
