#pragma once
// Rare events that belong in both traces: the fast one always, the source file's own at level 2.
//
//    PAIRED( trace, "doStopCrpsFifoDma - FIFO DMA stopped fifoId: %s", fifoId ); // %s decimal, %x hexadecimal

#include "flitlogger/Flitlogger.h"
#include "vek/Trace.h"

namespace Pairedlog {

template<class... Values>
void write( Vek::Trace const & trace, char const * format, Values const &... values ) {
   if( !Flitlogger::defaultFlitloggerHandle && !trace.on( 2 ) )
      return;
   Vek::String const text = Vek::format( format, values... );
   FLIT( Flitlogger::defaultFlitloggerHandle, text );
   VEK_TRACE( trace, 2, text );
}

} // namespace Pairedlog

#define PAIRED( trace, ... ) Pairedlog::write( trace, __VA_ARGS__ )
