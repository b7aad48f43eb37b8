/*
 * Opens the binary log for interface counters once and traces the names behind the numbers of its
 * enums and registers, so that logged numbers can be matched to names.
 */
#include "intf/IntfTrace.h"

#include "intf/LocalIntfCounterDir.h"
#include "kora/IntfRegisters.h"
#include "vek/Env.h"

namespace KoraCounters {

namespace {

// The last value is included, so callers pass the highest enumerator, not a count.
template<class Enum>
void traceEnumValues( U32 last ) {
   VEK_TRACE( intfTrace, 0, "Enum values for ", Vek::typeName<Enum>(), ":" );
   for( U32 value = 0; value <= last; ++value )
      VEK_TRACE( intfTrace, 0, "   ", stringValue( static_cast<Enum>( value ) ), ": ", value );
}

} // namespace

// Does nothing once a handle exists. With a log directory set the file is
// KoraCountersInterface.fl, otherwise KoraCountersInterface-%d.fl.
void intfCtrFlInit() {
   if( intfFlitlog || Env::flitloggerDisabled() )
      return;
   Vek::String const file = Vek::String( "KoraCountersInterface" ) + ( Env::flitloggerDir() ? "" : "-%d" ) + ".fl";
   VEK_TRACE( intfTrace, 8, "intfCtrFlInit flPrefix: ", file );
   intfFlitlog = Flitlogger::initialize_handle( file, { 8, 16, 16, 8, 256, 8, 8, 8, 32, 32 }, nullptr, 0, 0 );
   traceEnumValues<IntfCounterState>( intfCounterCounting_ );
   traceEnumValues<IntfCounterConfigState>( intfCounterConfigCompleted_ );
   VEK_TRACE( intfTrace, 0, "Enum values for counter registers:" );
   for( auto const & [ name, counter ] : Hardware::Kora::regNameToEnumMap )
      VEK_TRACE( intfTrace, 0, "   ", name, ": ", counter );
}

} // namespace KoraCounters
