#pragma once
// Where the agent has come to in the ring of one counter FIFO. It lies in a small shared file, so that the agent
// after one that was killed goes on at the right record; who ends in order removes the file.

#include "kora/Ids.h"
#include "plinx/Mem.h"

namespace KoraCounters {

struct IndexMapRecord { // 12 bytes in the file
   F64 genIdTime;       // of the card for which the index is good; 0 in a new file
   U32 readIndex;
};

class IndexMap {
 public:
   IndexMap( Hardware::Kora::FapId fap, U16 fifo );
   ~IndexMap();

   IndexMap( IndexMap const & ) = delete;

   IndexMapRecord & operator*() const { return *record_; }

   IndexMapRecord * operator->() const { return record_; }

 private:
   Mem::Shared file_;
   IndexMapRecord * const record_;
};

} // namespace KoraCounters
