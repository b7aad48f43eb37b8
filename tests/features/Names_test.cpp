/*
 * Checks the small value types that the features share: interface names and the kinds read from
 * them, IP addresses, tunnel IDs and the lookup of a policy's tunnels. The tests don't depend on
 * one another and need no simulated switch.
 */
#include "features/Routing.h"

#include <bit>
#include <gtest/gtest.h>

namespace {

using Nelto::IntfId;

TEST( IntfId, tellsItsKindByItsName ) {
   struct {
      char const * name;
      char const * kinds; // of Ethernet, sub-interface, port-Channel, Vlan, Tunnel, Fabric, Queue
   } const rows[] = {
      { "Ethernet3/1", "E" },
      { "Ethernet3/1.100", "Es" },
      { "Ethernet3/1.", "E" },
      { "Port-Channel7", "p" },
      { "Port-Channel7.2", "ps" },
      { "Vlan12", "V" },
      { "Vlan", "" },
      { "Vlan12x", "" },
      { "Tunnel0", "T" },
      { "FabricMcast0", "F" },
      { "Queue12", "Q" },
      { "", "" },
   };
   // The letters are appended in a fixed order, so the expected text must keep it: a sub-interface
   // of a port channel gives ps. A prefix without a number, as Vlan, or with text after the
   // number, as Vlan12x, has no kind at all.
   for( auto const & row : rows ) {
      IntfId const intfId = row.name;
      Vek::String kinds;
      kinds += Nelto::EthIntfId::isEthIntfId( intfId ) ? "E" : "";
      kinds += Nelto::PortChannelIntfId::isPortChannelIntfId( intfId ) ? "p" : "";
      kinds += Nelto::SubIntfId::isSubIntfId( intfId ) ? "s" : "";
      kinds += Nelto::VlanIntfId::isVlanIntfId( intfId ) ? "V" : "";
      kinds += Nelto::TunnelIntfId::isTunnelIntfId( intfId ) ? "T" : "";
      kinds += Nelto::FabricMcastIntfId::isFabricMcastIntfId( intfId ) ? "F" : "";
      kinds += Nelto::QueueIntfId::isQueueIntfId( intfId ) ? "Q" : "";
      EXPECT_EQ( kinds, row.kinds ) << row.name;
   }
}

TEST( IntfId, cutsWhatDoesNotFitAndOrdersAsText ) {
   IntfId const longName = Vek::String( 100, 'x' );
   // 31 of the 100 characters are kept, one less than the 32 bytes of an IntfId.
   EXPECT_EQ( longName.stringValue(), Vek::String( 31, 'x' ) );
   std::array<char, 32> others; // as they may have written it into shared memory, with no end
   others.fill( 'y' );
   // With all 32 bytes in use there is no terminator, so the reader must stop at the end of the
   // array.
   EXPECT_EQ( std::bit_cast<IntfId>( others ).stringValue(), Vek::String( 32, 'y' ) );
   EXPECT_LT( IntfId( "Ethernet1" ), IntfId( "Ethernet1/1" ) );
   // Bytes compare as unsigned: 0x7a is below 0xc3, which as a signed char would be negative and
   // come first.
   EXPECT_LT( IntfId( "z" ), IntfId( "\xc3\xa4" ) );
}

TEST( IpGenAddr, readsWhatItWrites ) {
   for( char const * text : { "", "10.1.2.3", "255.255.255.255", "2001:db8::1" } )
      EXPECT_EQ( Vek::text( Nelto::IpGenAddr::parse( text ) ), text );
   for( char const * text : { "10.1.2", "10.1.2.256", "x", "::1::" } )
      EXPECT_THROW( Nelto::IpGenAddr::parse( text ), Vek::ParseError ) << text;
   EXPECT_TRUE( Nelto::IpGenAddr::parse( "255.255.255.255" ).isBroadcast() );
   // The low 32 bits are all ones here too, but this is an IPv6 address.
   EXPECT_FALSE( Nelto::IpGenAddr::parse( "::ffff:ffff" ).isBroadcast() );
   EXPECT_EQ( Nelto::IpGenAddr::parse( "::10.1.2.3" ).v4Addr().hash(), 0x0a010203u );
}

TEST( TunnelId, holdsTypeAndIndex ) {
   using namespace Tunnel::TunnelTable;
   TunnelId const gre = TunnelId::convertToTunnelValue( greTunnelIntf_, 7 );
   TunnelId const vtep = TunnelId::convertToTunnelValue( vtep_, 0xffffffff );
   EXPECT_EQ( vtep.tunnelType(), vtep_ );
   EXPECT_EQ( L3IntfTunnelTableBase::tunnelIntfId( gre ), IntfId( "Tunnel7" ) );
   EXPECT_EQ( L3IntfTunnelTableBase::tunnelIntfId( vtep ), IntfId() );
   // The largest value with 49 bits still fits, one more does not.
   EXPECT_NO_THROW( TunnelId( 0x1ffff'ffffffff ) );
   EXPECT_THROW( TunnelId( 0x20000'00000000 ), Vek::RangeException );
}

TEST( SrTePolicy, findsThePolicysTunnels ) {
   auto const ids = Vek::make<SrTePolicy::PolicyKeyToIdMap>();
   auto const input = Vek::make<SrTePolicy::PolicySelectionInput>();
   SrTePolicy::PolicyKey const policy{ Nelto::IpGenAddr::parse( "10.0.0.1" ), 5 };
   input->policyIdForTunnelIs( 1, 0 ); // what an unknown policy must not match
   EXPECT_TRUE( tunnelIdsForPolicy( policy, ids, input ).empty() );
   ids->policyIdIs( policy, 3 );
   input->policyIdForTunnelIs( 9, 3 );
   input->policyIdForTunnelIs( 4, 3 );
   // Tunnels 9 and 4 belong to policy ID 3; tunnel 1 has ID 0 and stays out.
   EXPECT_EQ( tunnelIdsForPolicy( policy, ids, input ), ( std::set<SrTePolicy::TunnelId>{ 4, 9 } ) );
   EXPECT_TRUE( tunnelIdsForPolicy( policy, ids, nullptr ).empty() );
}

} // namespace
