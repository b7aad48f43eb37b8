/*
 * Takes one named snapshot of the counter arrays when its timer runs out, when the request of that
 * name gets a new time, or when a chip turns up that needs it. The first two go through all arrays
 * and then stamp the status; a single chip's snapshot leaves that stamp alone. The stamp in turn
 * decides whether a chip that turns up has missed the last snapshot.
 */
#include "debug/CounterSnapshotSm.h"

#include "flitlogger/Flitlogger.h"
#include "vek/Trace.h"

namespace KoraCounters {

using namespace Uxo::Counters;
using Flitlogger::defaultFlitloggerHandle;
using Vek::System;

namespace {
Vek::Trace trace( "CounterSnapshotSm" );
}

CounterSnapshotSm::CounterSnapshotSm( Vek::String const & name, Vek::Ptr<ConfigSnapshot const> const & snapshotConfig,
   Vek::Ptr<CliConfigSnapshot const> const & snapshotCliConfig, Vek::Ptr<StatusSnapshot> const & snapshotStatus,
   Vek::Ptr<ShmemManagerDir> const & shmemManagerDir, Vek::Ptr<FapInfoDir const> const & fapInfoDir )
   : Entity( name ),
     snapshotStatus_( snapshotStatus ),
     shmemManagerDir_( shmemManagerDir ),
     timer_( Vek::activityManager().clock(), this, &CounterSnapshotSm::handleTimer ),
     request_( snapshotCliConfig->request( name ), this,
        { { Request::timestampSnapshotRequestAttr, &CounterSnapshotSm::handleTimestampSnapshotRequest } } ),
     snapshotCliConfig_(
        snapshotCliConfig, this, { { CliConfigSnapshot::requestAttr, &CounterSnapshotSm::handleRequest } } ),
     snapshotConfig_( snapshotConfig, this,
        { { ConfigSnapshot::snapshotPeriodAttr, &CounterSnapshotSm::handleSnapshotPeriod, true } } ),
     fapInfoDir_( fapInfoDir, this, &CounterSnapshotSm::handleFapInfo ) {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::handleInitialized ", name );
}

void CounterSnapshotSm::handleSnapshotPeriod() {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::handleSnapshotPeriod ", name() );
   Vek::Seconds const period = snapshotConfig_->snapshotPeriod();
   // A period of 0 or less switches the timer off. Otherwise the wait starts anew from now, also
   // when the period is changed halfway through.
   timer_.timeMinIs( period > 0 ? System::currentTime() + period : Vek::never );
}

void CounterSnapshotSm::handleTimer() {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::handleTimer ", name() );
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "handleTimer" );
   doTakeSnapshot();
   // The timer is set for one time only, so it must be set again here. The new period runs from
   // the end of this snapshot.
   handleSnapshotPeriod();
}

// A new request asks for nothing yet: its time does, once it changes.
void CounterSnapshotSm::handleRequest( Vek::String const & itsName ) {
   if( itsName == name() )
      request_.notifierIs( snapshotCliConfig_->request( itsName ) );
}

void CounterSnapshotSm::handleTimestampSnapshotRequest() {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::handleTimestampSnapshotRequest ", name() );
   doTakeSnapshot();
}

void CounterSnapshotSm::handleFapInfo( U32 fapId ) {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::handleFapInfo fapId:", fapId );
   auto const & counts = shmemManagerDir_->manager( fapId );
   if( !counts || !fapInfoDir_.has( fapId ) )
      return;
   // With the last snapshot at 100, an array stamped 90 gets its own now, and one stamped 105 does
   // not.
   bool const missedTheLast =
      counts->timestamp() < snapshotStatus_->timestampSnapshot(); // or has counted nothing since
   if( name() == "agent" || missedTheLast )
      doTakeSnapshot( fapId );
}

void CounterSnapshotSm::doTakeSnapshot() {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::doTakeSnapshot ", name() );
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "doTakeSnapshot" );
   // Goes by the arrays, not by the usable chips, so chips that are away are included.
   for( auto const & [ fapId, counts ] : shmemManagerDir_->manager() )
      doTakeSnapshot( fapId );
   snapshotStatus_->timestampSnapshotIs( System::currentTime() );
}

void CounterSnapshotSm::doTakeSnapshot( U32 fapId ) {
   VEK_TRACE( trace, 8, "CounterSnapshotSm::doTakeSnapshot ", name(), " fapId:", fapId );
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "doTakeSnapshot" );
   auto const & counts = shmemManagerDir_->manager( fapId );
   if( !counts )
      return;
   std::vector<U32> counted;
   // Sorts the slots by the fetch type of the register, which goes for its fields as well. Slots
   // of increment_ registers are gathered for the snapshot; the others are left alone unless this
   // is "clear", which resets them at once.
   auto const take = [ & ]( CounterFetchType ofRegister, U32 index ) {
      if( ofRegister == increment_ )
         counted.push_back( index );
      else if( name() == "clear" )
         counts->doClear( index );
   };
   for( auto const & [ index, its ] : counts->descriptors()->descriptor() ) {
      take( its->fetchType(), index );
      for( auto const & [ fieldIndex, field ] : its->field() )
         take( its->fetchType(), fieldIndex );
   }
   // All gathered slots go over in one call, under this snapshot's name.
   counts->doSnapshotValue( name(), counted );
}

} // namespace KoraCounters
