/*
 * Watches the version of each FAP's counter engine status in one directory and passes every change
 * on to the parent, without saying which FAP it came from.
 */
#include "engine/InputCounterStatusDirSm.h"

#include "engine/CrpsStatusAggregationSm.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineFapStatus;
using Hardware::Kora::CounterEngineStatusDir;

InputCounterStatusDirSm::Input::Input(
   Vek::Ptr<CounterEngineFapStatus const> const & fapStatus, InputCounterStatusDirSm * owner )
   : status(
      fapStatus, owner, { { CounterEngineFapStatus::versionAttr, &InputCounterStatusDirSm::handleVersion } } ) {}

InputCounterStatusDirSm::InputCounterStatusDirSm(
   Vek::Ptr<CounterEngineStatusDir const> const & sliceDir, CrpsStatusAggregationSm * parent )
   : parentSm_( parent ),
     counterEngineStatusSliceDir_( sliceDir, this,
        { { CounterEngineStatusDir::counterEngineStatusAttr,
           &InputCounterStatusDirSm::handleCounterEngineStatus } } ) {
   // Entries that are there already are taken in by hand, so the parent gets handleVersion() calls
   // while this object is still being constructed.
   for( auto const & [ fapName, status ] : sliceDir->counterEngineStatus() )
      handleCounterEngineStatus( fapName );
}

void InputCounterStatusDirSm::handleCounterEngineStatus( Vek::String const & fapName ) {
   // try_emplace() leaves an existing key alone, so without this a replaced status would keep the
   // watch on the old one.
   inputCounterStatus_.erase( fapName );
   if( auto const status = counterEngineStatusSliceDir_->counterEngineStatus( fapName ) ) {
      inputCounterStatus_.try_emplace( fapName, status, this );
      handleVersion();
   }
}

void InputCounterStatusDirSm::handleVersion() { parentSm_->handleVersion(); }

} // namespace KoraCounters
