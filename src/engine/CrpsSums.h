#pragma once
// What one drain of a FIFO adds up for a counter source on one core: the packets and bytes of each counter, however
// many records tell of it. Made once and used for every drain of every chip, since no two drains overlap.

#include "vek/Types.h"

#include <utility>
#include <vector>

namespace KoraCounters {

struct CrpsEntry {
   U64 pktCount = 0; // 0: no record told of it
   U64 byteCount = 0;
};

class CrpsSums {
 public:
   void sizeIs( U32 size ) { // while it is empty
      entries_.resize( size );
      touched_.resize( size + 1 );
   }

   bool empty() const { return !touchedCount_; }

   // To be given packets before the next call.
   CrpsEntry & operator[]( U32 index ) {
      CrpsEntry & entry = entries_[ index ];
      touched_[ touchedCount_ ] = index; // no branch: there's no telling which counter is new
      touchedCount_ += !entry.pktCount;
      return entry;
   }

   // Hands out each counter that has been touched, and empties it.
   template<class Take>
   void takeAll( Take const & take ) {
      while( touchedCount_ ) {
         U32 const index = touched_[ --touchedCount_ ];
         take( index, std::exchange( entries_[ index ], {} ) );
      }
   }

 private:
   std::vector<CrpsEntry> entries_;
   std::vector<U32> touched_;
   U32 touchedCount_ = 0;
};

} // namespace KoraCounters
