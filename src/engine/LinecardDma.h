#pragma once
// The memory into which the chips of a card write their counter records.
//
//  - A slot has one chunk for each size that its cards have needed, the same for all who ask and for every card of one
//    kind. It is there after a restart, with the records that the chips have written meanwhile.
//  - It has room for as many chips as fit on any card. The ring of a chip's FIFO begins hostmemOffset( the chip's
//    number on its card, FIFO ) bytes into it, both as the chip and as the agent addresses it.
//  - Nobody frees it: a chip may write there while others still take its card for the last one, or already for the next.
//    Chips with other rings have another chunk, so that none writes into another one's.
//  - Who reads records maps it by its name, with dmamem_map().

#include "base/DmaChunk.h"
#include "kora/CrpsCounters.h"
#include "mem/Dmamem.h"
#include "vek/Env.h"
#include "vek/Trace.h"

namespace KoraCounters {

struct LinecardDma {
   Vek::String name;
   U32 size = 0;     // in bytes
   U32 physical = 0; // where the chips find it
};

// The source file names the owner where the process has no name.
inline LinecardDma linecardDma( Vek::String const & slotName, Hardware::Kora::CrpsCounters const & crpsCounters,
   U32 maxFapsPerSlot, char const * sourceFile ) {
   VEK_ASSERT( maxFapsPerSlot > 0 );
   constexpr U32 bytesPerWord = sizeof( U32 ) * Hardware::Kora::CrpsCounters::hostmemEntries(); // of a ring's records
   LinecardDma chunk{ .name = Hardware::Kora::CrpsCounters::slotFifoDmaName( slotName ),
      .size = crpsCounters.hostmemEntryWidthWords() * maxFapsPerSlot * crpsCounters.numFifos() * bytesPerWord };
   chunk.physical = dmamem_alloc_func( chunk.name.c_str(), chunk.size, Env::dmaOwner( sourceFile ).c_str(), 0 );
   if( !chunk.physical ) { // the first card's has another size
      chunk.name += Vek::joined( "-", chunk.size );
      chunk.physical = allocateDma( chunk.name, chunk.size, sourceFile );
   }
   return chunk;
}

} // namespace KoraCounters
