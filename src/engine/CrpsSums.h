#pragma once
// What one drain of a FIFO adds up for a counter source on one core: the packets and bytes of each counter, however
// many records tell of it. Made once and used for every drain of every chip, since no two drains overlap.

#include "vek/Types.h"

#include <bit>
#include <utility>
#include <vector>

namespace KoraCounters {

struct CrpsEntry {
   U64 pktCount = 0;
   U64 byteCount = 0;
};

class CrpsSums {
 public:
   void sizeIs( U32 counters ) { // while it is empty
      entries_.resize( counters );
      told_.resize( counters / 64 + 1 );
   }

   bool empty() const { return empty_; }

   U32 size() const { // counters that a record has told of
      U32 counters = 0;
      for( U64 const word : told_ )
         counters += static_cast<U32>( std::popcount( word ) );
      return counters;
   }

   CrpsEntry & operator[]( U32 counter ) {
      told_[ counter / 64 ] |= 1ull << counter % 64;
      empty_ = false;
      return entries_[ counter ];
   }

   // Hands out each counter that a record has told of, in order, and forgets it.
   template<class Take>
   void takeAll( Take const & take ) {
      for( U32 word = 0; word != told_.size(); ++word )
         while( U64 & bits = told_[ word ] ) {
            U32 const counter = 64 * word + static_cast<U32>( std::countr_zero( bits ) );
            bits &= bits - 1;
            take( counter, std::exchange( entries_[ counter ], {} ) );
         }
      empty_ = true;
   }

 private:
   std::vector<CrpsEntry> entries_;
   std::vector<U64> told_; // a bit for each counter
   bool empty_ = true;
};

} // namespace KoraCounters
