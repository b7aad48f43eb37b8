#include "crps/VirtualCrps.h"

#include <gtest/gtest.h>

#include <random>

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

// Tries every way to give each source enough blocks, all of one size.
bool canBePlaced( VirtualCrpsList const & free, std::vector<SrcVirtualAlloc> const & sources, U32 from = 0 ) {
   while( from < sources.size() && sources[ from ].numEntries == 0 )
      ++from;
   if( from == sources.size() )
      return true;
   for( VirtualCrps const & block : intersection( free, sources[ from ].usableCrpsList ) ) {
      auto rest = sources;
      rest[ from ].numEntries -= std::min( block.size, rest[ from ].numEntries );
      if( canBePlaced( difference( free, { block } ), rest, from ) )
         return true;
   }
   return false;
}

} // namespace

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
   EXPECT_EQ( difference( blocks( { 4, 4, 2, 4 } ), blocks( { 4, 8 } ) ), blocks( { 4, 2, 4 } ) );
   EXPECT_EQ( intersection( blocks( { 4, 4, 2 } ), blocks( { 4 } ) ), blocks( { 4, 4 } ) );
   std::vector<SrcVirtualAlloc> sources( 4, source( 4, blocks( { 4 } ) ) );
   EXPECT_TRUE( reshuffle( blocks( { 4, 4, 4, 4 } ), sources ) );
   EXPECT_FALSE( reshuffle( blocks( { 4, 4, 4 } ), sources ) );
}

TEST( AllocationBlocks, ReshufflingFindsRoomWhereverThereIsSome ) {
   std::mt19937 random( 1 );
   U32 placed = 0;
   for( U32 round = 0; round < 3000; ++round ) {
      VirtualCrpsList all;
      for( U32 i = random() % 7; i--; )
         all.push_back( { 4, static_cast<U16>( random() % 3 ) } );
      std::vector<SrcVirtualAlloc> sources;
      for( U32 i = random() % 5; i--; ) {
         U32 const kinds = random() % 3; // each list holds the shorter ones
         VirtualCrpsList usable = all;
         std::erase_if( usable, [ & ]( VirtualCrps const & block ) { return block.kind > kinds; } );
         sources.push_back( source( random() % 10, usable ) );
      }
      bool const possible = canBePlaced( all, sources );
      ASSERT_EQ( reshuffle( all, sources ), possible ) << "round " << round;
      placed += possible;
   }
   EXPECT_GT( placed, 500 );
   EXPECT_LT( placed, 2500 );
}

} // namespace KoraCounters
