/*
 * Allocates a named piece of DMA memory, and if that fails frees the name and tries once more.
 */
#include "base/DmaChunk.h"

#include "mem/Dmamem.h"
#include "vek/Env.h"
#include "vek/Trace.h"

#include <cstdio>

namespace KoraCounters {

U32 allocateDma( Vek::String const & name, U32 size, char const * sourceFile ) {
   Vek::String const owner = Env::dmaOwner( sourceFile );
   // Zero means that there was no memory.
   if( U32 const pa = dmamem_alloc_func( name.c_str(), size, owner.c_str(), 0 ) )
      return pa;
   if( inSimulation() )
      std::fputs( "dmamem_alloc failed. Try 'sudo rm /tmp/dmamem'.\n", stderr );
   // A name that can't be freed ends it here, before the second try.
   int const rc = dmamem_free( name.c_str() );
   VEK_ASSERT( rc == 0, "name:", name, " failed to dmamem_free." );
   U32 const pa = dmamem_alloc_func( name.c_str(), size, owner.c_str(), 0 );
   VEK_ASSERT( pa, " name:", name, " dmaSize:", size );
   return pa;
}

} // namespace KoraCounters
