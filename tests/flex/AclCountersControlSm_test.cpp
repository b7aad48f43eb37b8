/*
 * Feeds packet and octet counts to the ACL counter machine and reads them back from shared memory
 * by path. Each test names the chips and the counted features through the fixture, calls
 * updateCounters() and then looks into the cells or into a feature's own table. Some features
 * share the cells while Acl19_ has a table to itself, so switching one off must not take what
 * another still uses. The readers are opened anew at each look, after the machine has made or
 * dropped the memory.
 */
#include "flex/AclCountersControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "tests/flex/FeatureTest.h"

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapRevision;

// What another program reads.
struct AclCounters : FeatureTest {
   // A rule's packets and octets lie side by side: address 10 on core 0 has its packets in cell
   // 20, and on core 1 everything lies 16384 cells further on.
   U64 cell( U32 fap, U32 index ) {
      return Plinx::ArrayReader<U64>( Mem::root(), Vek::format( "aclCounters/fap%02u/aclCounter", fap ) )[ index ];
   }

   std::optional<Hardware::Kora::AclCounterEntry> entry( U32 fap, FeatureId feature, U32 core, U32 address ) {
      using Table = Plinx::TableReader<Hardware::Kora::AclCounterKey, Hardware::Kora::AclCounterEntry>;
      return Table(
         Mem::root(), Vek::format( "aclCounters/fap%02u-%s/aclCounterEntry", fap, stringValue( feature ) ) )
         .lookup( { core, address } );
   }
};

TEST_F( AclCounters, liveInCellsByRuleOrInTablesOfTheirOwn ) {
   chipIs( 0, FapRevision::fapRevJerichoB0() );
   chipIs( 1, FapRevision::fapRevJericho2B0() );
   countedIs( { AclIngress_ } );
   AclCountersControlSm sm( status, common );
   U32 const core = 2 * 8192; // cells
   sm.updateCounters( AclIngress_, 1, 1, 10, 5, 640 );
   sm.updateCounters( AclIngress_, 1, 1, 10, 3, 300 );
   sm.updateCounters( AclIngress_, 1, 0, 10, 7, 700 );
   EXPECT_EQ( cell( 1, core + 20 ), 8 );
   EXPECT_EQ( cell( 1, core + 21 ), 940 );
   EXPECT_EQ( cell( 1, 20 ), 7 );
   EXPECT_EQ( cell( 0, 20 ), 0 );

   // A wild address writes nowhere, not into the next core's cells either.
   for( U32 const address : { 8192u, 16384u, 0x80000000u, 0xffffffffu } )
      sm.updateCounters( AclIngress_, 1, 0, address, 1, 1 );
   // Address 8192 on core 0 would come out as cell 16384, which is this one, the first of core 1.
   EXPECT_EQ( cell( 1, core ), 0 );
   sm.updateCounters( Acl19_, 0, 0, 10, 1, 1 ); // not enabled
   EXPECT_FALSE( entry( 0, Acl19_, 0, 10 ) );

   countedIs( { AclIngress_, Acl19_, Acl15_ } );
   sm.updateCounters( Acl19_, 0, 1, 10, 5, 640 );
   sm.updateCounters( Acl19_, 0, 1, 10, 3, 300 );
   ASSERT_TRUE( entry( 0, Acl19_, 1, 10 ) );
   EXPECT_EQ( entry( 0, Acl19_, 1, 10 )->packets, 8 );
   EXPECT_EQ( entry( 0, Acl19_, 1, 10 )->octets, 940 );

   countedIs( { Acl15_ } ); // shares the cells, which stay
   EXPECT_EQ( cell( 1, 20 ), 7 );
   EXPECT_FALSE( entry( 0, Acl19_, 1, 10 ) );
   countedIs( {} );
   EXPECT_EQ( cell( 1, 20 ), 0 );
}

// Memory follows the chips, not what they were when a feature went.
TEST_F( AclCounters, surviveTheLastCardOfAKind ) {
   chipIs( 0, FapRevision::fapRevJericho2B0() );
   countedIs( { AclIngress_, Acl19_ } );
   AclCountersControlSm sm( status, common );
   // The kinds of chip go before the features do, so what to free can't be worked out from the
   // kinds supported at that moment.
   koraStatus->supportedFapRevMajorDelAll();
   countedIs( {} );
   chipIs( 0, FapRevision::fapRevJericho2B0() );
   countedIs( { AclIngress_, Acl19_ } );
   sm.updateCounters( AclIngress_, 0, 0, 1, 5, 640 );
   sm.updateCounters( Acl19_, 0, 0, 1, 5, 640 );
   EXPECT_EQ( cell( 0, 2 ), 5 );
   EXPECT_TRUE( entry( 0, Acl19_, 0, 1 ) );

   countedIs( {} );
   koraStatus->supportedFapRevMajorDelAll();
   countedIs( { AclIngress_ } );
   chipIs( 0, FapRevision::fapRevJericho2B0() ); // a kind that is new here
   sm.updateCounters( AclIngress_, 0, 0, 1, 5, 640 );
   // 5 and not 10: what was counted before the feature went is not carried over.
   EXPECT_EQ( cell( 0, 2 ), 5 );
}

// The agent before was killed when features had been switched off, but their counts were still there.
TEST_F( AclCounters, ofSwitchedOffFeaturesAreNotLeftToTheNextAgent ) {
   chipIs( 0, FapRevision::fapRevJericho2B0() );
   status->featuresValidIs( true );
   for( FeatureId const feature : { AclIngress_, Acl15_, Acl19_, Acl50_ } ) {
      SCOPED_TRACE( feature );
      countedIs( { feature } );
      // The machine lives for this statement only. None is there when the feature goes, so the
      // next one has to drop the counts as it is constructed.
      Vek::make<AclCountersControlSm>( status, common )->updateCounters( feature, 0, 0, 10, 5, 640 );
      EXPECT_TRUE( cell( 0, 20 ) || entry( 0, feature, 0, 10 ) );
      countedIs( {} );
      AclCountersControlSm const next( status, common );
      EXPECT_EQ( cell( 0, 20 ), 0 );
      EXPECT_FALSE( entry( 0, feature, 0, 10 ) );
   }
}

} // namespace
