#pragma once
// The memory of one counter source: for every FAP slot a buffer of current counts, which only ever grow, and a
// snapshot of them from the last clear. Both are laid out as CrpsCounters.h says.
//
//  - Every slot has room for the largest chip that may come, so a buffer's address holds until cleanupCounterMem().
//  - The buffers are shared files that begin at 0 and outlive the agent. Pages that nobody writes take no memory.

#include "kora/CrpsCounters.h"
#include "ozy/MaybeU63.h"
#include "plinx/Mem.h"

#include <set>

namespace Hardware::Kora {

struct CounterEntry {
   U64 count = 0;
   U64 second = 0;
};

class ShmemAccessor : public Vek::Entity {
 public:
   using FapAndCrpsSource = CrpsCounters::FapAndCrpsSource;

   ShmemAccessor( Vek::Ptr<Status const> const & status, Counters::CrpsSource const & source, U32 fapSlots );

   // Null for another source, a FAP without a slot, and after cleanupCounterMem().
   void * currentShmemPtr( FapAndCrpsSource const & key ) const;
   void * snapshotShmemPtr( FapAndCrpsSource const & key ) const;

   // The first count of an entry, absent where there is no such entry; core 3 stands for all cores. Since the last
   // clear, or in all. What is written reads back with the same arguments.
   Ozy::MaybeU63 readCounter( FapId fap, LocalCoreId core, U32 entry, bool sinceClear ) const;
   void writeCounter( FapId fap, LocalCoreId core, U32 entry, CounterEntry const & value, bool sinceClear );

   void clearCounters( FapId fap, LocalCoreId core, U32 first, U32 count );

   struct Part { // of a FAP's buffer
      FapId fap;
      U64 first; // byte
      U64 bytes;
   };

   // Copies current counts to the snapshot. Where nothing has ever been counted, neither takes memory for it. To find
   // out where that is takes the time, so it's best to ask for many parts at once.
   void takeSnapshot( std::vector<Part> const & parts );

   void cleanupCounterMem();

   // Removes what agents that died have left of all other sources.
   static void cleanupOthers( std::set<Counters::CrpsSource> const & used );

 private:
   struct Buffers {
      Mem::Shared file;
      std::byte * data = nullptr;
   };

   Buffers mapped( char const * table ) const;
   void * at( Buffers const & buffers, FapAndCrpsSource const & key ) const;

   // The entries of a FAP from `first` on, at most `count`, core by core: their place in the buffers and number.
   template<class Visit>
   void forEachCore( FapId fap, LocalCoreId core, U32 first, U32 count, Visit const & visit ) const;

   Counters::CrpsSource const source_;
   U32 const fapSlots_;
   U64 const coreBytes_;
   U64 const fapBytes_;
   Buffers current_;
   Buffers snapshot_;
};

// The counter engine's status has no say in the memory, and the only process that asks is the one that writes.
inline Vek::Ptr<ShmemAccessor> shmemAccessorFactory( Vek::Ptr<CounterEngineStatus const> const &,
   Vek::Ptr<Status const> const & status, Counters::CrpsSource const & source, U32 fapSlots, bool ) {
   return Vek::make<ShmemAccessor>( status, source, fapSlots );
}

} // namespace Hardware::Kora
