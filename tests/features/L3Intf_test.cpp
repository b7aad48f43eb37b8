/*
 * Checks the table that maps interface names to L3 numbers and back, as UxoL3IntfSm fills it from
 * the internal VLANs of the configuration and from the VLAN interfaces that have a status. A name
 * without a number gives 0, a number without a name an empty IntfId.
 */
#include "uxo/L3Intf.h"

#include <gtest/gtest.h>

namespace {

TEST( UxoL3Intf, knowsInterfacesAndNumbersBothWays ) {
   auto const config = Vek::make<Bridging::Config>();
   auto const status = Vek::make<Interface::VlanIntfStatusDir>();
   auto const table = Vek::make<UxoL3Intf::Table>( "uxoL3IntfTable" );
   config->internalVlanIs( "Ethernet1.5", 1006 );
   auto const sm = Vek::make<Uxo::UxoL3IntfSm>( config, status, table );
   status->intfStatusIs( "Vlan12", Vek::make<Interface::IntfStatus>() );
   EXPECT_EQ( table->intfIdToL3Id( "Ethernet1.5" ), 1006u );
   EXPECT_EQ( table->l3IdToIntfId( 12 ), Nelto::IntfId( "Vlan12" ) );

   config->internalVlanIs( "Ethernet1.6", 1007 );
   config->internalVlanIs( "Ethernet1.5", 1007 ); // taken over: the former owner's end must not take it away
   config->internalVlanDel( "Ethernet1.6" );
   // Ethernet1.5 moved from 1006 to 1007, so its old number must no longer lead to it.
   EXPECT_EQ( table->l3IdToIntfId( 1006 ), Nelto::IntfId() );
   EXPECT_EQ( table->l3IdToIntfId( 1007 ), Nelto::IntfId( "Ethernet1.5" ) );
   status->intfStatusDel( "Vlan12" );
   EXPECT_EQ( table->intfIdToL3Id( "Vlan12" ), 0u );
   EXPECT_EQ( table->l3IdToIntfId( 12 ), Nelto::IntfId() );
   config->internalVlanDelAll();
   EXPECT_EQ( table->intfIdToL3Id( "Ethernet1.5" ), 0u );
}

} // namespace
