/*
 * Holds one watch for each chip of a card and turns a new status, or a new version in a known one,
 * into a call to the parent, without passing on which chip it was.
 */
#include "crps/InputCounterStatusDirSm.h"

#include "crps/CrpsStatusAggregationSm.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineFapStatus;
using Hardware::Kora::CounterEngineStatusDir;

namespace {
Vek::Trace trace( "CounterEngineDynamicSm" );
}

InputCounterStatusDirSm::Input::Input(
   Vek::Ptr<CounterEngineFapStatus const> const & fapStatus, InputCounterStatusDirSm * owner )
   : status(
      fapStatus, owner, { { CounterEngineFapStatus::versionAttr, &InputCounterStatusDirSm::handleVersion } } ) {}

// Chips that are there already reach the parent's handleVersion from inside this constructor, so
// the parent must be ready for that call before it holds this machine.
InputCounterStatusDirSm::InputCounterStatusDirSm(
   Vek::Ptr<CounterEngineStatusDir const> const & sliceDir, CrpsStatusAggregationSm * parent )
   : parentSm_( parent ),
     counterEngineStatusSliceDir_( sliceDir, this,
        { { CounterEngineStatusDir::counterEngineStatusAttr,
           &InputCounterStatusDirSm::handleCounterEngineStatus } } ) {
   VEK_TRACE( trace, 0, "InputCounterStatusDirSm::handleInitialized" );
   for( auto const & [ fapName, status ] : sliceDir->counterEngineStatus() )
      handleCounterEngineStatus( fapName );
}

void InputCounterStatusDirSm::handleCounterEngineStatus( Vek::String const & fapName ) {
   // try_emplace leaves an existing entry alone. Without the erase, a status that replaces another
   // under the same name would not be watched.
   inputCounterStatus_.erase( fapName );
   if( auto const status = counterEngineStatusSliceDir_->counterEngineStatus( fapName ) ) {
      inputCounterStatus_.try_emplace( fapName, status, this );
      handleVersion();
   }
}

void InputCounterStatusDirSm::handleVersion() {
   VEK_TRACE( trace, 0, "CrpsEngine::CounterStatus handleVersion" );
   parentSm_->handleVersion();
}

} // namespace KoraCounters
