/*
 * Mounts tables by their catalogue entries and checks that a reader finds what was written through
 * the mounted object, that unmounting takes the entity away, and that port statistics can be
 * summed.
 */
#include "interface/EthCounters.h"
#include "kora/Tables.h"
#include "plinx/Mount.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

TEST( CatalogueMount, isFoundByOthersUntilItIsUnmounted ) {
   using Hardware::Kora::MaxQueueSizeCounterTable;
   SharedRoot const root;
   auto const entities = Vek::make<Keldo::EntityManager>();
   // Looked up afresh at each call, so it also tells the state after unmounting.
   auto const mounted = [ & ] {
      return VekSharedMem::getEntityManager( entities )->getEntity( Catalogue::longestQueues.folder() );
   };
   auto const table =
      mountTable<MaxQueueSizeCounterTable>( entities, Catalogue::longestQueues, VekPlinx::writer, 256 );
   ASSERT_TRUE( table );
   EXPECT_EQ( mounted(), table );
   table->entryIs( { { 1, 0, 96 }, 500, 7 } );
   auto const length = Catalogue::TableReader( Catalogue::longestQueues ).lookup( { 1, 0, 96 } );
   ASSERT_TRUE( length );
   EXPECT_EQ( length->length, 500u );
   EXPECT_EQ( length->microseconds, 7u );

   VekPlinx::unmountTable( entities, Catalogue::longestQueues );
   EXPECT_FALSE( mounted() );
}

TEST( CatalogueMount, givesPortsWhoseCountsAddUp ) {
   SharedRoot const root;
   auto const table = mountTable<Interface::AllEthIntfCounterPlinx>(
      Vek::make<Keldo::EntityManager>(), Catalogue::ports, VekPlinx::writer, 16 );
   ASSERT_TRUE( table );
   Interface::EthIntfCounterPlinx counter{ "Ethernet1" };
   counter.ethStatistics.perPrio0.countIs( 3, 5 );
   // Added to itself, so the 5 at priority 3 becomes 10, which must survive the way into the table
   // and back.
   counter.ethStatistics += counter.ethStatistics;
   table->counterIs( counter );
   EXPECT_EQ( table->counter( "Ethernet1" ).ethStatistics.perPrio0.count[ 3 ], Ozy::MaybeU63( 10 ) );
}

} // namespace
