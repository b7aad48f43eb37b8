/*
 * Tries the functions that choose blocks of entries for a size, compare lists of blocks and share
 * blocks out among sources. blocks() and source() build their input.
 */
#include "crps/VirtualCrps.h"

#include <gtest/gtest.h>

namespace KoraCounters {
namespace {

VirtualCrpsList blocks( std::vector<U32> const & sizes ) {
   VirtualCrpsList list;
   for( U32 const size : sizes )
      list.push_back( { size } );
   return list;
}

SrcVirtualAlloc source( U32 size, VirtualCrpsList const & usable ) {
   SrcVirtualAlloc its;
   its.numEntries = size;
   its.usableCrpsList = usable;
   return its;
}

} // namespace

// In the table, {} as the outcome means that the blocks don't suffice, and { {} } that size 0 is
// met without any block.
TEST( AllocationBlocks, ChoosesAsFewEntriesAsItCan ) {
   struct {
      std::vector<U32> available;
      U32 size;
      std::optional<std::vector<U32>> chosen;
   } const cases[] = {
      { { 4, 2, 2, 1 }, 5, { { 4, 1 } } },
      { { 1, 4, 2 }, 3, { { 2, 1 } } },
      { { 4, 4, 2 }, 4, { { 4 } } },
      { { 2, 2, 8 }, 5, { { 8 } } }, // the small ones go back
      { { 4, 16 }, 12, { { 16 } } },
      { { 8, 8 }, 3, { { 8 } } },
      { { 4, 4 }, 10, {} },
      { {}, 1, {} },
      { {}, 0, { {} } },
      { { 4 }, 0, { {} } },
      { { 4 }, 0xffffffff, {} },
   };
   for( auto const & [ available, size, chosen ] : cases )
      EXPECT_EQ( allocateCrpsForSize( size, blocks( available ) ),
         chosen ? std::optional( blocks( *chosen ) ) : std::nullopt )
         << size << " of " << Vek::text( available );
   EXPECT_EQ(
      allocateCrpsForSize( 3, { { 8, 2 }, { 8, 1 } } ), ( VirtualCrpsList{ { 8, 2 } } ) ); // the first of equals
}

TEST( AllocationBlocks, EqualBlocksAreTakenOneByOne ) {
   // One 4 of the second list removes one 4 of the first, and 8 matches nothing. The intersection
   // keeps both fours for a single match.
   EXPECT_EQ( difference( blocks( { 4, 4, 2, 4 } ), blocks( { 4, 8 } ) ), blocks( { 4, 2, 4 } ) );
   EXPECT_EQ( intersection( blocks( { 4, 4, 2 } ), blocks( { 4 } ) ), blocks( { 4, 4 } ) );
   // Each source needs one block of four entries, so four blocks suffice and three don't.
   std::vector<SrcVirtualAlloc> sources( 4, source( 4, blocks( { 4 } ) ) );
   EXPECT_TRUE( reshuffle( blocks( { 4, 4, 4, 4 } ), sources ) );
   EXPECT_FALSE( reshuffle( blocks( { 4, 4, 4 } ), sources ) );
}

} // namespace KoraCounters
