/*
 * Checks the lookups that turn chip revisions, port numbers, interface names and bit positions
 * into families, slots, addresses and values. Two tests build their Status through a common
 * helper; the others start from default or factory-made objects and share no state. Most walk a
 * table of inputs and expected results, which includes the edges: the null port, a slot without a
 * FAP, an empty name and a block that does not exist.
 */
#include "hardware/ChipRules.h"
#include "kora/IntfRegisters.h"
#include "kora/Status.h"

#include <gtest/gtest.h>

using namespace Hardware::Kora;

namespace {

// The family of each major is derived from the major itself, so a Status made here cannot pair a
// major with the wrong family.
Vek::Ptr<Status> statusWithMajors( std::initializer_list<FapRevMajor> majors ) {
   auto const status = Vek::make<Status>();
   for( FapRevMajor const major : majors )
      status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
   return status;
}

} // namespace

TEST( Ids, LocalPortsFillTheLastSlot ) {
   // The last slot owns 512 numbers, first to first + 511. The number right behind them is null,
   // which is valid but not local, and one further is out of range and throws.
   SystemPhyPortId const first = SystemPhyPortId::localSlot * SystemPhyPortId::portsPerSlot;
   EXPECT_FALSE( SystemPhyPortId( first - 1 ).isLocal() );
   EXPECT_TRUE( first.isLocal() );
   EXPECT_TRUE( ( first + 511 ).isLocal() );
   EXPECT_TRUE( ( first + 512 ).isNull() );
   EXPECT_FALSE( SystemPhyPortId::null().isLocal() );
   EXPECT_THROW( first + 513, Vek::RangeException );
}

// Everything that sizes or decodes counter memory asks for the sum of all FAPs and for empty slots, too.
TEST( Status, EveryFapHasAMajorForItsCounters ) {
   auto const status = statusWithMajors( { majorJericho2_, majorJericho2c_ } );
   status->maxFapsInSystemIs( 8 );
   status->fapRevisionIs( 3, FapRevision::fapRevJericho2cA0() );
   // FAP 3 has a revision of its own. FAP 4 has none, and 8, the number of FAPs, stands for the
   // sum; both get a supported major instead of an unknown one.
   EXPECT_EQ( fapRevMajorFromFapIdForCounters( status, 3 ), majorJericho2c_ );
   EXPECT_EQ( fapRevMajorFromFapIdForCounters( status, 4 ), majorJericho2_ );
   EXPECT_EQ( fapRevMajorFromFapIdForCounters( status, status->maxFapsInSystem() ), majorJericho2_ );
   EXPECT_EQ( fapTypeFromFapIdForCounters( status, 4 ), fapTypeJericho2_ );
}

TEST( Status, MajorsOfAFamily ) {
   auto const status = statusWithMajors( { majorArad_, majorJericho2_, majorJericho2c_ } );
   // The unknown family selects the majors of all families, here 3. A null status gives an empty
   // list, not a null pointer, so callers can ask it for its size.
   EXPECT_EQ( supportedFapRevMajors( status, fapTypeUnknown_ )->fapRevMajors(), 3 );
   EXPECT_EQ( supportedFapRevMajors( status, fapTypeJericho2_ )->fapRevMajors(), 2 );
   EXPECT_EQ( supportedFapRevMajors( nullptr, fapTypeUnknown_ )->fapRevMajors(), 0 );
   EXPECT_EQ( supportedFapRevMajors( status, fapTypeArad_ ), supportedFapRevMajors( status, fapTypeArad_ ) )
      << "whoever compares lists by identity would load its tables again";
}

TEST( Status, NamesLeadToTheirSlot ) {
   struct {
      char const * name;
      // The digits before the first slash name the slot, whatever follows them. A name without a
      // slash belongs to a fixed system, even if it has a number.
      char const * slot;
   } const cases[] = {
      { "Fap3/0", "Linecard3" },
      { "Fap12/1", "Linecard12" },
      { "Ethernet12/1/4.100", "Linecard12" },
      { "Ethernet5", "FixedSystem" },
      { "Fap0", "FixedSystem" },
      { "", "" },
   };
   Status status;
   for( auto const & [ name, slot ] : cases ) {
      EXPECT_EQ( fapNameToLinecardName( name ), slot ) << name;
      EXPECT_EQ( intfIdToLinecardName( status, name ), slot ) << name;
   }
   // From here on the slash no longer counts: on a fixed system, 49 is a port and not a slot.
   status.fixedSystemIs( true );
   EXPECT_EQ( intfIdToLinecardName( status, "Ethernet49/1" ), "FixedSystem" );
}

TEST( FapLists, BlocksOfAllRevisionsHaveAddresses ) {
   auto const blocks = Vek::make<FapRevBlockNameToAddr>();
   struct {
      FapRevision revision;
      char const * block;
      U32 addr;
      U32 count;
   } const cases[] = {
      { FapRevision::fapRevArad(), "cfc", 1, 25 },
      { FapRevision::fapRevAradB1(), "oamp", 25, 25 },
      { FapRevision::fapRevQumranAxB0(), "ipsec0", 62, 62 },
      { FapRevision::fapRevJericho2B0(), "cdum1", 27, 160 },
      { FapRevision::fapRevQumran2aB1(), "tdu1", 175, 160 },
      { FapRevision::fapRevQumran2a(), "none", 0, 160 },
   };
   for( auto const & [ revision, block, addr, count ] : cases ) {
      auto const map = blocks->blockNameToAddr( revision );
      ASSERT_TRUE( map ) << block;
      EXPECT_EQ( map->addr( block ), addr ) << block;
      EXPECT_EQ( map->addrs(), count ) << block;
   }
}

TEST( IntfRegisters, EveryCounterHasItsOwnPlace ) {
   auto const info = fapIntfCounterRegInfoFactory( FapRevision::fapRevJericho2B0() );
   EXPECT_EQ( info->portCounterDescs(), 76 );
   EXPECT_EQ( info->egqDcmCounterRegs(), queuesPerPort );
   EXPECT_EQ( info->maxTotalDescWidthPerIntf( 8, 2 ), 860 );

   // Each register is asked with the same arguments, so two equal addresses mean that two counters
   // would read the same place.
   std::set<U32> addresses;
   auto const add = [ & ]( RegisterPtr const & reg ) {
      U32 address;
      U8 accessType;
      U8 block;
      ASSERT_TRUE( reg->getSchanAddress( 3, 0, 0, address, accessType, block ) );
      EXPECT_TRUE( addresses.insert( address ).second ) << std::hex << address;
   };
   for( auto const & [ counter, desc ] : info->portCounterDesc() )
      add( desc->asicReg() );
   for( auto const & [ counter, desc ] : info->egqDcmCounterReg() )
      add( desc->asicReg() );
   for( U32 const counter : { 15, 66, 67, 68, 69 } )
      add( info->nifInfo( counter )->nifRegInfo( 0 )->asicReg() );
}

TEST( ChipRules, FieldsMayCrossWords ) {
   // The 32 words form 1024 bits, bit 0 being the lowest of the first word, and both bounds are
   // inclusive. Bits 28 to 35 take the top digit of the first word, 1, and the lowest of the
   // second, 2, which gives 0x21.
   U32 data[ 32 ] = { 0x11111111, 0x22222222, 0x33333333 };
   data[ 31 ] = 0x80000000;
   struct {
      U32 lowest;
      U32 highest;
      U64 value;
   } const cases[] = {
      { 0, 31, 0x11111111 },
      { 4, 7, 1 },
      { 28, 35, 0x21 },
      { 32, 95, 0x3333333322222222 },
      { 4, 67, 0x3222222221111111 },
      { 1023, 1023, 1 },
   };
   for( auto const & [ lowest, highest, value ] : cases ) {
      // Starts with all bits set, so that upper bits which the call leaves alone would show.
      U64 result = ~0ull;
      KoraCounters::extractBits( data, sizeof data, lowest, highest, &result, sizeof result );
      EXPECT_EQ( result, value ) << lowest << " to " << highest;
   }
}
