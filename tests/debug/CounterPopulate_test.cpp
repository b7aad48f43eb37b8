#include "debug/CounterPopulate.h"
#include "descriptors/DebugDescriptors.h"

#include <gtest/gtest.h>

namespace {

using namespace KoraCounters;
using Hardware::Kora::FapRevision;
using Hardware::Kora::FapRevMajor;

struct Population : testing::Test {
   void populate( std::initializer_list<FapRevMajor> present ) {
      auto const majors = Vek::make<Hardware::Kora::FapRevMajorList>();
      for( FapRevMajor const major : present )
         majors->fapRevMajorIs( major );
      CounterPopulateHelper( dir, majors );
   }

   Vek::Ptr<FapDescriptorDir> const dir = Vek::make<FapDescriptorDir>();
};

TEST_F( Population, NumbersTheCountersOfThePresentRevisions ) {
   struct {
      FapRevision revision;
      U32 counters;
   } const rows[] = {
      { FapRevision::fapRevAradA0(), 789 },
      { FapRevision::fapRevAradB1(), 789 },
      { FapRevision::fapRevAradPlusA0(), 798 },
      { FapRevision::fapRevJerichoA1(), 1675 },
      { FapRevision::fapRevJerichoPlus84A1(), 1680 },
      { FapRevision::fapRevQumranAxB0(), 1171 },
      { FapRevision::fapRevJericho2B0(), 4797 },
      { FapRevision::fapRevJericho2B1(), 5437 },
      { FapRevision::fapRevJericho2cA0(), 4361 },
      { FapRevision::fapRevJericho2cPlusA0(), 4 },
      { FapRevision::fapRevQumran2aB1(), 2 },
   };
   using namespace Hardware::Kora;
   populate( { majorArad_, majorAradPlus_, majorJericho_, majorJerichoPlus_, majorQumranAx_, majorJericho2_,
      majorJericho2c_, majorJericho2cPlus_, majorQumran2a_ } );
   EXPECT_EQ( dir->descs(), 25u );
   for( auto const & [ revision, counters ] : rows ) {
      auto const descriptors = dir->desc( revision )->descDir();
      EXPECT_EQ( descriptors->descriptorCount(), counters ) << revision;
      EXPECT_TRUE( descriptors->valid() ) << revision;
   }

   // Alone, and once more: the same numbers.
   for( int i = 0; i != 2; ++i ) {
      populate( { majorJericho2_ } );
      EXPECT_EQ( dir->descs(), 2u );
      EXPECT_EQ( dir->desc( FapRevision::fapRevJericho2B1() )->descDir()->descriptorCount(), 5437u );
   }
}

TEST_F( Population, PublishesARegisterWithItsFields ) {
   populate( { Hardware::Kora::majorJericho2_ } );
   auto const descriptors = dir->desc( FapRevision::fapRevJericho2B0() )->descDir();
   EXPECT_EQ( descriptors->name(), "Jericho2B0Dir" );
   auto const occupancy = descriptors->nameToDescriptor( "Cdu0TxMlfMaxOccupancy" );
   ASSERT_TRUE( occupancy );
   EXPECT_EQ( occupancy->mask(), ~0ull );
   EXPECT_EQ( occupancy->fields(), 8u );
   EXPECT_EQ( descriptors->descriptor( occupancy->index() ), occupancy );
   EXPECT_FALSE( descriptors->descriptorHas( occupancy->index() + 1 ) );
   auto const field = occupancy->field( occupancy->index() + 1 );
   ASSERT_TRUE( field );
   EXPECT_EQ( field->vendorFieldName(), "TX_MLF_MAX_OCCUPANCY_MLF0" );
   EXPECT_EQ( field->fetchType(), Uxo::Counters::maxWatermark_ ); // the register's
   EXPECT_EQ( field->widthInBits(), 14u );
   EXPECT_EQ( descriptors->nameToDescriptor( "Cdu0TxTotalPktWithErrCounter" )->mask(), 0xffffu );

   auto const status = Vek::make<Hardware::Kora::Status>();
   status->fapRevisionIs( 2, FapRevision::fapRevJericho2B0() );
   EXPECT_EQ( descDirForFapRevision( dir, status, 2 ), descriptors );
   EXPECT_FALSE( descDirForFapRevision( dir, status, 3 ) );
   EXPECT_EQ( shmemIndexForCounter( descriptors, "Cdu0TxMlfMaxOccupancy" ), occupancy->index() );
   EXPECT_EQ(
      shmemIndexForCounter( descriptors, "Cdu0TxMlfMaxOccupancy.TX_MLF_MAX_OCCUPANCY_MLF0" ), field->index() );
   for( char const * const unknown : { "Cdu0", "Cdu0TxMlfMaxOccupancy.", "Cdu0.TX_MLF_MAX_OCCUPANCY_MLF0", "" } )
      EXPECT_EQ( shmemIndexForCounter( descriptors, unknown ), ~0u ) << unknown;
}

// What is read at a guessed address would show up as drops.
TEST_F( Population, TellsWhichAddressesAreUnknown ) {
   populate( { Hardware::Kora::majorJericho_ } );
   auto const descriptors = dir->desc( FapRevision::fapRevJerichoB0() )->descDir();
   EXPECT_TRUE( descriptors->nameToDescriptor( "Iqm1EnqueuePktCnt" )->isUnstated() );
   EXPECT_FALSE( descriptors->nameToDescriptor( "Iqm1DequeuePktCnt" )->isUnstated() );
}

// A block without an address would have its registers read from another block.
TEST( BlockNames, AreKnownOnEveryRevisionThatUsesThem ) {
   auto const blocks = Vek::make<Hardware::Kora::FapRevBlockNameToAddr>();
   for( auto const * const list :
      { &aradDebugDescriptorList, &jerichoDebugDescriptorList, &jericho2DebugDescriptorList } )
      for( DescriptorStruct const & row : *list )
         for( FapRevision const & revision : row.fapRevs )
            ASSERT_NE( blocks->blockNameToAddr( revision )->addr( row.blockName ), 0u )
               << row.blockName << " on " << revision;
}

} // namespace
