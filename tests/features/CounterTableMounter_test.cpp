/*
 * Checks that a counter table mounted under a shared root can be found, read and released by
 * whoever needs it. One test writes a queue size entry through one entity manager and reads it
 * through a second; the other keeps a table after the helper that mounted it has gone. Both create
 * a SharedRoot before they mount anything.
 */
#include "flexcounters/CounterTableMounter.h"
#include "interface/EthIntfCounterMountHelper.h"
#include "kora/Tables.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

TEST( CounterTableMounter, findsTheTableByFeatureFapAndKind ) {
   using Hardware::Kora::MaxQueueSizeCounterTable;
   SharedRoot const root;
   auto const entities = Vek::make<Keldo::EntityManager>();
   MaxQueueSizeCounterTable::tableMounter( entities ).doMount( true );
   auto const table = MaxQueueSizeCounterTable::tableMounter( entities ).table();
   ASSERT_TRUE( table );
   table->entryIs( { { 1, 0, 96 }, 500, 7 } );

   auto const other = Vek::make<Keldo::EntityManager>(); // as another process has it
   auto reader = MaxQueueSizeCounterTable::tableMounter( other );
   reader.doMount( false );
   EXPECT_EQ( reader.table()->entry( { 1, 0, 96 } ).value, 500u );

   MaxQueueSizeCounterTable::tableMounter( entities ).doUnmount();
   EXPECT_FALSE( MaxQueueSizeCounterTable::tableMounter( entities ).table() );
}

TEST( EthIntfCounterMountHelper, givesATableThatOutlivesIt ) {
   SharedRoot const root;
   auto const entities = Vek::make<Keldo::EntityManager>();
   // The helper is a temporary that dies at the end of this statement, so the table must not
   // depend on it.
   auto const table = Interface::EthIntfCounterMountHelper( VekSharedMem::getEntityManager( entities ) )
                         .doMountWrite( "test", "current", 16 );
   ASSERT_TRUE( table );
   Interface::EthIntfCounterPlinx counter{ "Ethernet1" };
   counter.ethStatistics.perPrio0.countIs( 3, 5 );
   // Adding the statistics to themselves doubles the 5 to the 10 expected below.
   counter.ethStatistics += counter.ethStatistics;
   table->counterIs( counter );
   EXPECT_EQ( table->counter( "Ethernet1" ).ethStatistics.perPrio0.count[ 3 ], Ozy::MaybeU63( 10 ) );
}

} // namespace
