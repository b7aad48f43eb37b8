/*
 * Checks how the debug counter descriptors of each chip revision are built and then used.
 * CounterPopulateHelper fills a directory with one set of descriptors per revision, in which
 * registers and their fields are numbered, and these numbers are the places of the counts in
 * shared memory. RegisterReads turns such a set into the commands that are sent to a chip, and the
 * sums of specialCounters() find their parts in it by name. The tables of expected numbers have to
 * be changed along with the descriptor lists.
 */
#include "debug/CounterPopulate.h"
#include "debug/RegisterReads.h"
#include "debug/SpecialCounters.h"
#include "descriptors/DebugDescriptors.h"

#include <gtest/gtest.h>

namespace {

using namespace KoraCounters;
using Hardware::Kora::FapRevision;
using Hardware::Kora::FapRevMajor;

struct Population : testing::Test {
   // The helper does its work in the constructor, so nothing of it is kept. It may be called again
   // on the same directory, which then holds the revisions of the last call only.
   void populate( std::initializer_list<FapRevMajor> present ) {
      auto const majors = Vek::make<Hardware::Kora::FapRevMajorList>();
      for( FapRevMajor const major : present )
         majors->fapRevMajorIs( major );
      CounterPopulateHelper( dir, majors );
   }

   Vek::Ptr<FapDescriptorDir> const dir = Vek::make<FapDescriptorDir>();
};

// The count includes fields as well as registers. It is kept per revision and not per family: B0
// and B1 of Jericho2 have 4797 and 5437.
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
   // Nine families make 25 revisions, each with a set of its own.
   EXPECT_EQ( dir->descs(), 25u );
   for( auto const & [ revision, counters ] : rows ) {
      auto const descriptors = dir->desc( revision )->descDir();
      EXPECT_EQ( descriptors->descriptorCount(), counters ) << revision;
      EXPECT_TRUE( descriptors->valid() ) << revision;
   }

   // Alone, and once more: the same numbers.
   for( int i = 0; i != 2; ++i ) {
      // Populating with one family must remove the other revisions and must not number on from
      // where the last call ended.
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
   // A register can be found by its name and by its index, and both give the same object.
   EXPECT_EQ( descriptors->descriptor( occupancy->index() ), occupancy );
   // The index after the register belongs to its first field. Fields have numbers in the same
   // sequence but aren't registers, so descriptor() doesn't know them and field() does.
   EXPECT_FALSE( descriptors->descriptorHas( occupancy->index() + 1 ) );
   auto const field = occupancy->field( occupancy->index() + 1 );
   ASSERT_TRUE( field );
   EXPECT_EQ( field->vendorFieldName(), "TX_MLF_MAX_OCCUPANCY_MLF0" );
   EXPECT_EQ( field->fetchType(), Uxo::Counters::maxWatermark_ ); // the register's
   EXPECT_EQ( field->widthInBits(), 14u );
   // A narrower register has a mask of its own width, here the low 16 bits.
   EXPECT_EQ( descriptors->nameToDescriptor( "Cdu0TxTotalPktWithErrCounter" )->mask(), 0xffffu );

   auto const status = Vek::make<Hardware::Kora::Status>();
   status->fapRevisionIs( 2, FapRevision::fapRevJericho2B0() );
   EXPECT_EQ( descDirForFapRevision( dir, status, 2 ), descriptors );
   // Nothing has been told of chip 3, so it has no revision to look up, and the result is null.
   EXPECT_FALSE( descDirForFapRevision( dir, status, 3 ) );
   // A register is asked for by its name, a field by the register's name, a dot and the field's
   // own name.
   EXPECT_EQ( shmemIndexForCounter( descriptors, "Cdu0TxMlfMaxOccupancy" ), occupancy->index() );
   EXPECT_EQ(
      shmemIndexForCounter( descriptors, "Cdu0TxMlfMaxOccupancy.TX_MLF_MAX_OCCUPANCY_MLF0" ), field->index() );
   // An unknown name gives ~0, which callers must check before they use it as an index. A
   // beginning of a name doesn't match, nor does a field without its full register name.
   for( char const * const unknown : { "Cdu0", "Cdu0TxMlfMaxOccupancy.", "Cdu0.TX_MLF_MAX_OCCUPANCY_MLF0", "" } )
      EXPECT_EQ( shmemIndexForCounter( descriptors, unknown ), ~0u ) << unknown;
}

// What is read at a guessed address would show up as drops.
TEST_F( Population, TellsWhichAddressesAreUnknown ) {
   populate( { Hardware::Kora::majorJericho_ } );
   auto const descriptors = dir->desc( FapRevision::fapRevJerichoB0() )->descDir();
   // Such a register keeps its descriptor and its number, though its address isn't known.
   EXPECT_TRUE( descriptors->nameToDescriptor( "Iqm1EnqueuePktCnt" )->isUnstated() );
   EXPECT_FALSE( descriptors->nameToDescriptor( "Iqm1DequeuePktCnt" )->isUnstated() );
}

// Each descriptor must be in one of three groups: read from the chip, taken from elsewhere, or
// without a known address. For Jericho A0 that is 1227 + 4 + 165 = 1396.
TEST_F( Population, GivesTheReadsOfEachRevision ) {
   struct {
      FapRevision revision;
      U32 registers; // with a known address
      U32 externals;
      U32 unstated;
   } const rows[] = {
      { FapRevision::fapRevAradA0(), 765, 0, 0 },
      { FapRevision::fapRevJerichoA0(), 1227, 4, 165 },
      { FapRevision::fapRevQumranAxA0(), 879, 0, 44 },
      { FapRevision::fapRevJericho2B0(), 3772, 0, 238 },
      { FapRevision::fapRevJericho2cA0(), 3008, 0, 615 },
   };
   for( auto const & [ revision, registers, externals, unstated ] : rows ) {
      populate( { revision.majorRev } );
      auto const descriptors = dir->desc( revision )->descDir();
      RegisterReads const reads( revision, *descriptors );
      EXPECT_EQ( reads.registers.size(), registers ) << revision;
      EXPECT_EQ( reads.externals.size(), externals ) << revision;
      // descriptors() counts registers only, which is why it is less than descriptorCount(): 765
      // against 789 on Arad A0.
      EXPECT_EQ( registers + externals + unstated, descriptors->descriptors() ) << revision;
   }
}

// The block is encoded differently in each family. For 0x2b5, Jericho2 has the whole number
// shifted by 15, which is 0x2b << 19 | 5 << 15, and 5 << 15 is the 10 << 14 below. Jericho has
// only the low seven bits, 0x35, shifted by 19. The Arad row is a table, with 7 instead of 11 on
// top and the block shifted by 20.
TEST( RegisterReads, AskTheRightBlock ) {
   struct {
      FapRevision revision;
      U32 block;
      bool isTable;
      U32 command;
   } const rows[] = {
      { FapRevision::fapRevJericho2B0(), 0x2b5, false, 11u << 26 | 0x2b << 19 | 10 << 14 },
      { FapRevision::fapRevJerichoB0(), 0x2b5, false, 11u << 26 | 0x35 << 19 },
      { FapRevision::fapRevAradB1(), 0x25, true, 7u << 26 | 0x25 << 20 },
   };
   for( auto const & [ revision, block, isTable, command ] : rows ) {
      Uxo::Counters::CounterDescriptorDir descriptors;
      descriptors
         .descriptorIs( 0, Vek::String( "Some" ), 32u, block, 0x165u, Uxo::Counters::increment_,
            Uxo::Counters::plain_, Vek::String( "Some" ) )
         ->isTableIs( isTable );
      descriptors.descriptorCountIs( 1 );
      // The first word is the command and the second the register's address, which is the same in
      // all rows.
      EXPECT_EQ( RegisterReads( revision, descriptors ).registers.at( 0 ).command, ( std::array{ command, 0x165u } ) )
         << revision;
   }
}

// A name that isn't there would add nothing, and nobody would notice.
TEST_F( Population, HoldsAllThatIsAddedUp ) {
   using namespace Hardware::Kora;
   populate( { majorArad_, majorAradPlus_, majorJericho_, majorJerichoPlus_, majorQumranAx_, majorJericho2_,
      majorJericho2c_, majorJericho2cPlus_, majorQumran2a_ } );
   std::map<FapRevMajor, std::array<std::size_t, 2>> found; // sums, and what they add up
   for( auto const & [ revision, descriptor ] : dir->desc() ) {
      // Starts from zero for each revision, so the numbers of a family are those of its last
      // stepping and not the sum of all. It also enters families that have no sums at all.
      auto & [ sums, counters ] = found[ revision.majorRev ] = {};
      for( SpecialCounter const & counter : specialCounters() )
         if( auto const names = counter.counterList( revision ) ) {
            // A set shows two kinds of mistake: two names with the same index make it smaller than
            // the list, and an unknown name leaves ~0 in it.
            std::set<U32> indexes;
            for( Vek::String const & name : *names )
               indexes.insert( shmemIndexForCounter( descriptor->descDir(), name ) );
            EXPECT_EQ( indexes.size(), names->size() ) << counter.name << " on " << revision;
            EXPECT_FALSE( indexes.contains( ~0u ) ) << counter.name << " on " << revision;
            ++sums;
            counters += names->size();
         }
   }
   EXPECT_EQ( found,
      ( std::map<FapRevMajor, std::array<std::size_t, 2>>{ { majorArad_, { 20, 9 } }, { majorAradPlus_, { 20, 9 } },
         { majorJericho_, { 24, 49 } }, { majorJerichoPlus_, { 24, 49 } }, { majorQumranAx_, { 21, 31 } },
         { majorJericho2_, { 23, 84 } }, { majorJericho2c_, { 19, 36 } }, { majorJericho2cPlus_, {} },
         { majorQumran2a_, {} } } ) );
}

// A block without an address would have its registers read from another block.
TEST( BlockNames, AreKnownOnEveryRevisionThatUsesThem ) {
   // An address of 0 stands for a name that the revision doesn't know, so no block in the lists
   // may have it.
   auto const blocks = Vek::make<Hardware::Kora::FapRevBlockNameToAddr>();
   for( auto const * const list :
      { &aradDebugDescriptorList, &jerichoDebugDescriptorList, &jericho2DebugDescriptorList } )
      for( DescriptorStruct const & row : *list )
         for( FapRevision const & revision : row.fapRevs )
            ASSERT_NE( blocks->blockNameToAddr( revision )->addr( row.blockName ), 0u )
               << row.blockName << " on " << revision;
}

// Asks for a family one past the last known one. A list that is given for everything from some
// family on would show up here.
TEST( SpecialCounters, haveNoListOfFamiliesToCome ) {
   for( SpecialCounter const & counter : specialCounters() )
      EXPECT_FALSE( counter.counterList( { FapRevMajor( Hardware::Kora::majorQumran2a_ + 1 ) } ) ) << counter.name;
}

} // namespace
