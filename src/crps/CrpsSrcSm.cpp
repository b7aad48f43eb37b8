/*
 * Takes one source through its states in rising order. proceed() enters the next state and starts
 * its work, and the handlers call it again when the flush, the engines, the helpers or the polls
 * have delivered. disableRequest_ diverts that path to the disabling half. The usedCrpsDir_ is
 * shared with the other sources of the chip and serves as the lock on engines, while crpsLocked_
 * tells whether this source is the holder.
 */
#include "crps/CrpsSrcSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using ::Agent::FlushEntityLogResponse;
using Hardware::Kora::CounterEnginePollStatus;
using Hardware::Kora::Counters::CoreCrpsInfo;

namespace {
Vek::Trace trace( "CrpsSrcSm" );
}

// __VA_OPT__ adds the comma only when further arguments follow, so a bare operation name works
// too.
#define TRACE( level, operation, ... )                                                                               \
   VEK_TRACE( trace, level, "CrpsSrcSm::", operation, " fapId: ", fapId_,                                            \
      " crpsSource: ", srcAllocInfo_->srcAndFapType().crpsSource __VA_OPT__(, ) __VA_ARGS__ )

CrpsSrcSm::CrpsSrcSm( Hardware::Kora::FapId fapId, SourceAllocation const & srcAllocInfo,
   Vek::Ptr<CounterEnginePollStatus const> const & pollStatus, Vek::Ptr<UsedCrpsDir> const & usedCrpsDir,
   Vek::Ptr<CrpsProgramHelperFactory> const & helpers )
   : fapId_( fapId ),
     srcAllocInfo_( srcAllocInfo ),
     flushResponse_(
        this, { { FlushEntityLogResponse::completedAttr, &CrpsSrcSm::handleFlushEntityLogComplete, true } } ),
     counterEnginePollStatus_(
        pollStatus, this, { { CounterEnginePollStatus::pollCountAttr, &CrpsSrcSm::handlePollCount } } ),
     usedCrpsDir_( usedCrpsDir, this, { { UsedCrpsDir::usedCrpsAttr, &CrpsSrcSm::handleUsedCrps } } ) {
   TRACE( 0, "handleInitialized" );
   // An engine named by several chunks is kept once, else lockCrps() would find it in use by its
   // own doing.
   for( auto const & [ index, chunk ] : srcAllocInfo_->chunkInfo() )
      for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
         requiredCrps_.insert( engine );

   auto & [ features, configuration, engines ] = steps_;
   for( auto const feature : srcAllocInfo_->featureId() )
      features.helpers.push_back( helpers->featureHelper( fapId_, feature, srcAllocInfo_ ) );
   configuration.helpers.push_back( helpers->counterEngineConfigHelper( fapId_, srcAllocInfo_ ) );
   engines.helpers.push_back( helpers->counterEngineEnableHelper( fapId_, srcAllocInfo_ ) );
   for( Step const & step : steps_ )
      for( auto const & helper : step.helpers )
         helperWatches_.emplace_back( helper, this,
            Vek::Watch<CrpsProgramHelperBase>::Rows<CrpsSrcSm>{
               { CrpsProgramHelperBase::versionAttr, &CrpsSrcSm::handleHelperVersion } } );
}

void CrpsSrcSm::enable( FlushResponse const & response ) {
   TRACE( 0, "enable" );
   // Also ignores a source that takeOver() has already put into enabled_.
   if( state() != unknown_ )
      return;
   flushResponse_.notifierIs( response );
   proceed();
}

void CrpsSrcSm::takeEngines() {
   // Engines that this source holds itself count as in use as well, so a second call changes
   // nothing.
   if( !anyRequiredCrpsInUse() )
      lockCrps();
}

void CrpsSrcSm::takeOver() {
   TRACE( 0, "takeOver" );
   // Engines come first, so whoever hears of enabled_ finds crpsLocked() settled.
   takeEngines();
   stateIs( enabled_ );
}

void CrpsSrcSm::disable( FlushResponse const & response ) {
   TRACE( 0, "disable" );
   VEK_ASSERT(
      state() != unknown_, "Unexpected state: ", state(), ". This should not be called just after creating the SM." );
   if( disableRequest_ )
      return;
   disableRequest_ = true;
   flushResponse_.notifierIs( response ); // one that replaces the enabling flush serves both waits
   // In these two states nothing else would call proceed(). In the others a flush, a helper or a
   // poll is still to come, and its handler finds disableRequest_ set.
   if( state() == waitCrps_ || state() == enabled_ )
      proceed();
}

// Enters the next state. One call may pass many of them.
void CrpsSrcSm::proceed() {
   State next = static_cast<State>( state() + 1 );
   // A disable during configCrps_ (4) lets that step end; then 5 becomes 7, enableCrps_ is
   // skipped, and 8 to 10 undo all three steps. From 7 on the states follow each other as usual.
   if( disableRequest_ && next <= waitFlushForDisabling_ ) {
      next = waitFlushForDisabling_;
      takeEngines();
   }
   if( next == enableFeatures_ )
      lockCrps();
   TRACE( 7, "handleState", " state: ", next );
   stateIs( next );
   // Someone who calls disable() on hearing of waitCrps_ has moved the state on in a nested call,
   // and the work for the old state must not start now.
   if( state() != next ) // whoever watches has asked for more
      return;

   switch( next ) {
   case waitFlushForEnabling_:
   case waitFlushForDisabling_:
      // A flush that has completed already won't be announced again, so it is looked at right
      // away.
      handleFlushEntityLogComplete();
      break;
   case waitCrps_:
      handleUsedCrps();
      break;
   case enableFeatures_:
   case configCrps_:
   case enableCrps_:
      // States 3, 4 and 5 give steps 0, 1 and 2. Below, 8, 9 and 10 give 2, 1 and 0, so undoing
      // runs in reverse.
      program( steps_[ next - enableFeatures_ ], true );
      break;
   case disableCrps_:
   case deconfigCrps_:
   case disableFeatures_:
      if( crpsLocked_ )
         program( steps_[ disableFeatures_ - next ], false );
      else
         proceed();
      break;
   case drainFifos_:
      if( !crpsLocked_ )
         proceed();
      break;
   case disabled_:
      unlockCrps(); // others may begin at once, so who watches has heard that this one has ended
      break;
   default:
      break;
   }
}

void CrpsSrcSm::handleFlushEntityLogComplete() {
   TRACE( 7, "handleFlushEntityLogComplete" );
   if( ( state() == waitFlushForEnabling_ || state() == waitFlushForDisabling_ ) && flushResponse_->completed() )
      proceed();
}

// ---- Programming ----

void CrpsSrcSm::program( Step & step, bool enable ) {
   TRACE( 7, step.name, " enable: ", enable );
   // Both are set before the helpers are called, since a helper may answer from within program().
   running_ = &step;
   ++step.calls;
   for( auto const & helper : step.helpers )
      helper->program( enable );
}

void CrpsSrcSm::handleHelperVersion() {
   VEK_ASSERT( running_, "Unexpected state: ", state() );
   TRACE( 7, running_->answerName );
   // With two helpers on their second call, versions 2 and 1 keep waiting, 2 and 2 go on.
   for( auto const & helper : running_->helpers )
      if( helper->version() != running_->calls )
         return;
   // Cleared first, because proceed() may start the next step and set it again.
   running_ = nullptr;
   proceed();
}

void CrpsSrcSm::handlePollCount() {
   auto const & chip = counterEnginePollStatus_->chipPolls( fapId_ );
   // A chip that is behind by 3 needs 5 polls. The figure is taken anew at each poll and may
   // shrink, hence the min() in the trace and the >= below.
   U32 const needed = minPollsForDrain + chip.behind;
   TRACE( 6, "handlePollCount", " pollCount: ", counterEnginePollStatus_->pollCount(),
      " remainingPollsForDrain: ", needed - std::min( needed, pollsOfDrain_ ) );
   if( state() != drainFifos_ || chip.isUntouched() )
      return; // what the engines had counted is still there
   if( ++pollsOfDrain_ >= needed )
      proceed();
}

// ---- Engines ----

void CrpsSrcSm::handleUsedCrps() {
   TRACE( 7, "handleUsedCrps" );
   // The directory doesn't tell who holds an engine, so crpsLocked_ has to let a source pass that
   // took its own early.
   if( state() == waitCrps_ && ( crpsLocked_ || !anyRequiredCrpsInUse() ) )
      proceed();
}

bool CrpsSrcSm::anyRequiredCrpsInUse() const {
   TRACE( 7, "anyRequiredCrpsInUse" );
   for( CoreCrpsInfo const & crps : requiredCrps_ )
      if( usedCrpsDir_->usedCrpsHas( crps ) )
         return true;
   return false;
}

// Whoever watches the directory acts inside these loops: DMA starts and stops, and a waiting source may begin as soon
// as the last engine that it needs is free.
void CrpsSrcSm::lockCrps() {
   TRACE( 7, "lockCrps" );
   if( crpsLocked_ )
      return;
   for( CoreCrpsInfo const & crps : requiredCrps_ ) {
      VEK_ASSERT(
         !usedCrpsDir_->usedCrpsHas( crps ), "CRPS already in use: ", crps.crpsId, " on core: ", crps.localCoreId );
      usedCrpsDir_->usedCrpsIs( crps );
   }
   // Rises last: the loop can call handleUsedCrps() while the state is still waitCrps_, and with
   // the flag up that would proceed a second time.
   crpsLocked_ = true;
}

void CrpsSrcSm::unlockCrps() {
   TRACE( 7, "unlockCrps" );
   // A source that never got its engines must leave the entries of their holders alone.
   if( !crpsLocked_ )
      return;
   for( CoreCrpsInfo const & crps : requiredCrps_ ) {
      VEK_ASSERT(
         usedCrpsDir_->usedCrpsHas( crps ), "CRPS not in use: ", crps.crpsId, " on core: ", crps.localCoreId );
      usedCrpsDir_->usedCrpsDel( crps );
   }
   crpsLocked_ = false;
}

} // namespace KoraCounters
