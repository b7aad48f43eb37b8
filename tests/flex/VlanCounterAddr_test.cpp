/*
 * Checks how raw counter addresses are split into VLAN, routed flag and traffic class, and how
 * they are put together for simulated chips. One table of addresses goes through all three address
 * types, as two of them find the VLAN in the same bits and the third finds it higher up.
 */
#include "flex/VlanCounterAddr.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

using namespace KoraCounters;

// The last argument keeps a value that is already set; setenv returns 0 in that case too.
bool const simulated = setenv( "SIMULATION_VMID", "1", 0 ) == 0; // before anybody asks

TEST( VlanCounterAddr, readsItsFieldsAlone ) {
   // The VLAN is the low 12 bits, or with a traffic class the 12 bits above the lowest three; 0
   // and 0xfff mean none. So 0x7ffd holds VLAN 0xffd, but read the other way 0x7ffd >> 3 ends in
   // 0xfff, which is none.
   struct {
      U32 addr;
      U32 vlan;   // 0: none
      U32 tcVlan; // read as that of a traffic class
   } const cases[] = {
      { 0, 0, 0 },
      { 0x64, 100, 12 },
      { 0xffff5064, 100, 0xa0c },
      { 0xfff, 0, 0x1ff },
      { 0x1fff, 0, 0x3ff },
      { 0x1001, 1, 0x200 },
      { 0xb, 11, 1 },
      { 7, 7, 0 },
      { 0x7ffd, 0xffd, 0 },
   };
   auto const vlan = []( auto const & addr ) { return addr.isValid() ? addr.vlanId().value() : 0u; };
   for( auto const & [ addr, vlanId, tcVlan ] : cases ) {
      EXPECT_EQ( vlan( VlanCounterAddr{ addr } ), vlanId ) << addr;
      EXPECT_EQ( vlan( SviIngressCounterAddr{ addr } ), vlanId ) << addr;
      EXPECT_EQ( vlan( VlanTcCounterAddr{ addr } ), tcVlan ) << addr;
   }
   EXPECT_TRUE( SviIngressCounterAddr{ 0x1001 }.routedPkt() );
   EXPECT_FALSE( SviIngressCounterAddr{ 0xefff }.routedPkt() );
   EXPECT_EQ( VlanTcCounterAddr{ 0xb }.trafficClass(), 3 );
}

TEST( VlanCounterAddr, isBuiltForSimulatedChips ) {
   ASSERT_TRUE( simulated );
   EXPECT_EQ( VlanCounterAddr::buildCounterAddr( 4094 ), 0xffeu );
   EXPECT_EQ( SviIngressCounterAddr::buildCounterAddr( 100, true ), 0x1064u );
   EXPECT_EQ( VlanTcCounterAddr::buildCounterAddr( 1, 3 ), 0xbu );
   EXPECT_DEATH( VlanTcCounterAddr::buildCounterAddr( 1, 8 ), "trafficClassesPerPort" );
}

} // namespace
