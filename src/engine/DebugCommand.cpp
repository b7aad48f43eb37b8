/*
 * Reads a word and a FAP number from the command's text, looks that FAP up in the engine, and sets
 * or prints its two measuring flags, writing the answer to the given descriptor.
 */
#include "engine/DebugCommand.h"

#include "engine/CounterEngineSm.h"
#include "engine/CounterEngineTrace.h"

#include <cstdio>
#include <sstream>

namespace KoraCounters {

void DebugCommandCallback::handleCommand( U32 fd, Vek::String text ) {
   VEK_TRACE( engineTrace, 0, "debug handleCommand" );
   constexpr std::size_t longestWord = 255;
   std::istringstream words( text );
   Vek::String word;
   int fap = 0;
   int const out = static_cast<int>( fd );
   // Fails also when the second word isn't a number; no flag has been changed by then.
   if( !( words >> word >> fap ) || word.size() > longestWord ) {
      dprintf( out, "error: measureonce, measureall or show, and a FAP number \n" );
      return;
   }
   CounterProcessorFapInfo * const info = counterEngineSm_.counterProcFapInfo( fap );
   if( !info )
      return;
   if( word.starts_with( "measureonce" ) ) {
      info->measureOneDma = true;
      dprintf( out, "fap: %d %s set to: %d \n", fap, word.c_str(), info->measureOneDma );
   } else if( word.starts_with( "measureall" ) ) {
      // Toggles, so the same command sent twice leaves the flag as it was.
      info->measureAllDma = !info->measureAllDma;
      dprintf( out, "fap: %d %s set to: %d \n", fap, word.c_str(), info->measureAllDma );
   } else if( word.starts_with( "show" ) )
      dprintf(
         out, "fap: %d \n measureOneDma: %d \n measureAllDma: %d \n", fap, info->measureOneDma, info->measureAllDma );
}

} // namespace KoraCounters
