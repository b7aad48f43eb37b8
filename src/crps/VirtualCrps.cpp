/*
 * Picks blocks greedily by size without trying all combinations, so the choice covers the need but
 * isn't always the tightest. allocateCrps narrows the pool to what the source can use, has
 * allocateCrpsForSize choose and takes the choice out of the pool; reshuffle repeats this for one
 * source after another on a shared pool.
 */
#include "crps/VirtualCrps.h"

#include "vek/Trace.h"

#include <algorithm>

namespace KoraCounters {
namespace {

Vek::Trace trace( "CrpsAllocationSm" );

// The end iterator means that no block is small enough.
VirtualCrpsList::iterator largestUpTo( std::int64_t size, VirtualCrpsList & blocks ) {
   auto largest = blocks.end();
   for( auto it = blocks.begin(); it != blocks.end(); ++it )
      if( it->size <= size && ( largest == blocks.end() || it->size > largest->size ) )
         largest = it;
   return largest;
}

} // namespace

VirtualCrpsList intersection( VirtualCrpsList blocks, VirtualCrpsList const & usable ) {
   std::erase_if( blocks, [ & ]( VirtualCrps const & block ) {
      return std::find( usable.begin(), usable.end(), block ) == usable.end();
   } );
   return blocks;
}

VirtualCrpsList difference( VirtualCrpsList blocks, VirtualCrpsList const & taken ) {
   for( VirtualCrps const & block : taken )
      if( auto const it = std::find( blocks.begin(), blocks.end(), block ); it != blocks.end() )
         blocks.erase( it );
   return blocks;
}

std::optional<VirtualCrpsList> allocateCrpsForSize( U32 size, VirtualCrpsList available ) {
   VEK_TRACE( trace, 6, "CrpsAllocationHelper::allocateCrpsForSize size: ", size );
   VirtualCrpsList chosen;
   // Signed and wider than size, since the last block may push it below zero; -toAllocate is then
   // the surplus. A size of 0 gives an empty list, not a failure.
   std::int64_t toAllocate = size;
   while( toAllocate > 0 ) {
      if( available.empty() )
         return std::nullopt;
      auto next = largestUpTo( toAllocate, available );
      if( next == available.end() )
         next = std::min_element( available.begin(), available.end(),
            []( VirtualCrps const & a, VirtualCrps const & b ) { return a.size < b.size; } );
      toAllocate -= next->size;
      chosen.push_back( *next );
      available.erase( next );
   }
   // For size 7 out of blocks of 4, 2 and 8, the loop above takes all three and ends at -7. Here
   // the 4 goes back, then the 2, and the 8 remains with a surplus of 1.
   for( auto spare = largestUpTo( -toAllocate, chosen ); spare != chosen.end();
        spare = largestUpTo( -toAllocate, chosen ) ) {
      toAllocate += spare->size;
      chosen.erase( spare );
   }
   return chosen;
}

bool allocateCrps( SrcVirtualAlloc & source, VirtualCrpsList & available ) {
   auto const blocks = allocateCrpsForSize( source.numEntries, intersection( available, source.usableCrpsList ) );
   if( !blocks )
      return false;
   source.virtualCrpsAlloc = *blocks;
   available = difference( std::move( available ), *blocks );
   return true;
}

// Sorts the caller's list itself. It stops at the first source that can't be served, so after
// false the earlier ones hold new blocks and the later ones still their old.
bool reshuffle( VirtualCrpsList all, VirtualAllocResult & sources ) {
   std::stable_sort( sources.begin(), sources.end(), []( SrcVirtualAlloc const & a, SrcVirtualAlloc const & b ) {
      return a.usableCrpsList.size() < b.usableCrpsList.size();
   } );
   return std::all_of(
      sources.begin(), sources.end(), [ & ]( SrcVirtualAlloc & source ) { return allocateCrps( source, all ); } );
}

} // namespace KoraCounters
