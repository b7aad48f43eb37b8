/*
 * Pins down the counter values and keys: how they add up, what their index bits mean, and which
 * texts they are written to and read from. The tests work on plain values and need no switch.
 */
#include "queue/QueueCounterValues.h"

#include <gtest/gtest.h>

using namespace KoraCounters;

namespace {

// Holds nothing; it lets the test below run once for each counter type.
template<class Counter>
class CountersWithSlots : public testing::Test {};

using WithSlots = testing::Types<EgressCounter, EgressTmCounter, EgressLagCounter>;
TYPED_TEST_SUITE( CountersWithSlots, WithSlots );

TYPED_TEST( CountersWithSlots, addUpAndWrap ) {
   // The number of slots is asked of the type, so the test fits all three.
   U32 const last = TypeParam().qCounter.size() - 1;
   TypeParam one, other;
   EXPECT_FALSE( one );
   one.qCounter[ last ] = ~0ull;
   other.qCounter[ last ] = 3;
   other.byteDropTc = 5;
   EXPECT_TRUE( one );
   TypeParam sum;
   // The sum is taken modulo 2^64: all ones plus 3 gives 2.
   sum.qCounter[ last ] = 2;
   sum.byteDropTc = 5;
   EXPECT_EQ( one + other, sum );
   EXPECT_THROW( one.qCounter[ last + 1 ], Vek::RangeException );
}

} // namespace

TEST( VoqCounters, indexesSayWhatTheirSlotCounts ) {
   EgressCounterIndex index = 255;
   EXPECT_EQ( index.tc(), 7 );
   EXPECT_EQ( index.dropPrecedence(), 3u );
   EXPECT_EQ( index.destinationClass(), CrpsCounters::multicast_ );
   EXPECT_EQ( index.admissionResult(), CrpsCounters::dropped );
   EXPECT_EQ( index.counterType(), 1u );
   index.tcIs( 2 );
   // The class is in the top three bits: 255 is 111 11111, and with class 2 it becomes 010 11111.
   EXPECT_EQ( index, 0x5fu );

   EgressLagCounterIndex lag = 0x4c;
   EXPECT_TRUE( lag.ambiguousTc() );
   EXPECT_EQ( lag.tc(), 1 );

   EXPECT_EQ( IngressCounterIndex( 227 ).tc(), TrafficClass::all );
   EXPECT_THROW( IngressCounterIndex( 319 ).tc(), Vek::RangeException );
   // A plain try, because the text of the error is checked, too.
   try {
      EgressLagCounterIndex( 128 );
      ADD_FAILURE();
   } catch( Vek::RangeException const & error ) {
      EXPECT_STREQ( error.what(),
         "EgressLagCounterIndex::value < EgressLagCounterIndex::min or > EgressLagCounterIndex::max not allowed" );
   }
}

TEST( VoqCounters, haveTextsThatOthersRead ) {
   IngressCounterKey const ingress{ 3, 1, "Ethernet3/1", 254 };
   EXPECT_EQ( Vek::text( ingress ),
      "Value('KoraCounters::IngressCounterKey', ** "
      "{'fapId': 3, 'coreId': 1, 'intfId': Ethernet3/1, 'voqOffset': 254})" );
   EXPECT_EQ( IngressCounterKey::parse( Vek::text( ingress ) ), ingress );
   // A key without a class is written with 56, and 57 is already out of range.
   EXPECT_EQ( Vek::text( EgressCounterKey{ "Ethernet1", {} } ),
      "Value('KoraCounters::EgressCounterKey', ** {'intfId': Ethernet1, 'tc': 56})" );
   try {
      EgressCounterKey::parse( "Value('KoraCounters::EgressCounterKey', ** {'intfId': Ethernet1, 'tc': 57})" );
      ADD_FAILURE();
   } catch( Vek::ParseError const & error ) {
      EXPECT_TRUE( Vek::String( error.what() ).starts_with( "tc: " ) ) << error.what();
   }

   EXPECT_EQ( Vek::text( EgressAclCounter{ 12 } ), "12" );
   // All ones in the middle shows that the full 64 bits survive the text.
   EgressMtuCounter const mtu{ 1, ~0ull, 1 };
   EXPECT_EQ( EgressMtuCounter::parse( Vek::text( mtu ) ), mtu );
   EXPECT_NE( mtu, ( EgressMtuCounter{ 1, 0, 1 } ) );

   // Counts as something although its counters are 0. The text shows None for the set, and parsing
   // refuses such a value rather than lose it.
   EgressTmCounter tm;
   tm.tcLsbOfAmbiguousTcs.insert( 2 );
   EXPECT_TRUE( tm );
   EXPECT_TRUE(
      Vek::text( tm ).starts_with( "Value('KoraCounters::EgressTmCounter', ** {'pktEnqTc': 0, 'byteEnqTc': 0, "
                                   "'pktDropTc': 0, 'byteDropTc': 0, 'tcLsbOfAmbiguousTcs': None, "
                                   "'qCounter': [0, 0, 0, " ) );

   try {
      EgressTmCounter::parse( Vek::text( tm ) );
      ADD_FAILURE();
   } catch( Vek::ParseError const & error ) {
      EXPECT_STREQ( error.what(), "No String constructor for EgressTmCounter - has collection" );
   }

   EgressPerIntfCounter intf;
   EXPECT_FALSE( intf );
   // The last place at each of the three levels, so the 9 has to be at the very end of the text.
   intf.tcCounters[ 7 ].dpCounters[ 3 ].dtCounters[ 1 ].byteDrop = 9;
   EXPECT_TRUE( intf );
   EXPECT_TRUE( Vek::text( intf ).starts_with(
      "[[[Value('KoraCounters::EgressDtCounter', ** {'pktEnq': 0, 'byteEnq': 0, 'pktDrop': 0, 'byteDrop': 0}), " ) );
   EXPECT_TRUE( Vek::text( intf ).ends_with( "'byteDrop': 9})]]]" ) );
}
