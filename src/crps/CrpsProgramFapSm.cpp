/*
 * Moves each source of one chip step by step towards the configuration. handleCounterSource
 * compares what is wanted with what the source's machine in crpsSrcSm_ has, and starts at most one
 * step. Its end comes back through handleSrcSmState, which updates the records, and for a disabled
 * source through gcTimer_, which erases the machine and looks at the source again. Until phases_
 * has passed restartDone_, handleCounterSource does nothing, and the restart phases alone start
 * and stop sources. Changes in usedCrpsDir_, which all these machines share, switch the FIFOs of
 * the engines.
 */
#include "crps/CrpsProgramFapSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CounterHwConfig;
using Hardware::Kora::Counters::CoreCrpsInfo;

namespace {
Vek::Trace trace( "CrpsProgramSm" );
}

// The restart is entered from the body, when all members exist, since the phases already reached
// may create source machines at once.
CrpsProgramFapSm::CrpsProgramFapSm( Hardware::Kora::FapId fap, Vek::String name, Hardware::Kora::FapRevision revision,
   Vek::Ptr<CounterHwConfig const> const & counterEngineHwConfig,
   Vek::Ptr<Hardware::Kora::CounterEngineFapStatus> const & counterEngineFapStatus,
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & counterEnginePollStatus,
   Vek::Ptr<FifoDmaFapConfig> const & dmaConfig, Vek::Ptr<FifoDmaFapStatus const> const & dmaStatus,
   Vek::Ptr<RestartStatus const> const & restartStatus,
   Vek::Ptr<::Agent::FlushEntityLogConfig> const & flushEntityLogConfig,
   Vek::Ptr<CrpsProgramHelperFactory> const & crpsProgramHelperFactory )
   : fapId( fap ),
     fapName( std::move( name ) ),
     fapRev( revision ),
     fifoDmaFapConfig( dmaConfig ),
     fifoDmaFapStatus( dmaStatus ),
     counterEngineFapStatus_( counterEngineFapStatus ),
     counterEnginePollStatus_( counterEnginePollStatus ),
     flushEntityLogConfig_( flushEntityLogConfig ),
     crpsProgramHelperFactory_( crpsProgramHelperFactory ),
     hardwareInitHelper_( crpsProgramHelperFactory->hardwareInitHelper( fap ) ),
     gcTimer_( Vek::activityManager().clock(), this, &CrpsProgramFapSm::handleGcTimer ),
     counterEngineHwConfig_( counterEngineHwConfig, this,
        { { CounterHwConfig::sourceAllocationInfoPtrAttr, &CrpsProgramFapSm::handleCounterSource } } ),
     restartStatus_(
        restartStatus, this, { { RestartStatus::restartPhaseAttr, &CrpsProgramFapSm::handleRestartPhase } } ),
     usedCrpsDir_(
        Vek::make<UsedCrpsDir>(), this, { { UsedCrpsDir::usedCrpsAttr, &CrpsProgramFapSm::handleUsedCrps } } ) {
   VEK_TRACE( trace, 0, "CrpsProgramFapSm::handleInitialized fapId: ", fapId );
   hardwareInitHelper_->program( true );
   handleRestartPhase();
}

// ---- Restart ----

// A chip that comes later than the others goes through all phases that are over. The last one waits until nothing is left
// of what the chip was taken for.
void CrpsProgramFapSm::handleRestartPhase() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleRestartPhase fapId: ", fapId,
      " restartPhase: ", restartStatus_->restartPhase() );
   // phases_ is the next phase to begin. If restartDone_ (2) is reached when the chip comes,
   // phases 0, 1 and 2 run in this one call. If a source of another family is left, phases_ stays
   // 2, and handleGcTimer tries again.
   while( phases_ <= restartStatus_->restartPhase() ) {
      if( phases_ == RestartStatus::restartDone_
         && !std::ranges::all_of( crpsSrcSm_, [ this ]( auto const & its ) { return isOfItsFamily( its.first ); } ) )
         return;
      // Counted up before the phase runs: handleCounterSources needs phases_ to be 3 already, or
      // handleCounterSource would turn every source away.
      switch( phases_++ ) {
      case RestartStatus::rebuildShadowFromPublishedState_:
         doRebuildShadowFromPublishedState();
         break;
      case RestartStatus::finishPreviouslyStartedProgramming_:
         doFinishPreviouslyStartedProgramming();
         break;
      case RestartStatus::restartDone_:
         handleCounterSources();
         break;
      }
   }
}

// Only what is still wanted as it is: to complete another one would count its features twice if they have moved on.
void CrpsProgramFapSm::doRebuildShadowFromPublishedState() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::doRebuildShadowFromPublishedState fapId: ", fapId );
   auto & status = *counterEngineFapStatus_;
   for( auto const & [ source, allocation ] : status.sourceAllocationInfo() )
      if( isOfItsFamily( source ) && status.startedSourceAllocationInfoHas( source )
         && allocation->isEqual( counterEngineHwConfig_->sourceAllocationInfoPtr( source ) ) )
         doEnableCounterSource( allocation );
      else {
         // Without this record the source is published but not started, which is how the next
         // phase knows that it must disable it.
         status.startedSourceAllocationInfoDel( source );
         crpsSrcSmIs( allocation )->takeOver();
      }
   handleMaybeRebuildShadowFromPublishedStateDone();
}

void CrpsProgramFapSm::doFinishPreviouslyStartedProgramming() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::doFinishPreviouslyStartedProgramming fapId: ", fapId );
   auto const & status = *counterEngineFapStatus_;
   // The previous phase gave every published source a machine, which doDisableCounterSource
   // insists on.
   for( auto const & [ source, allocation ] : status.sourceAllocationInfo() )
      if( !status.startedSourceAllocationInfoHas( source ) )
         doDisableCounterSource( source );
   // What has a machine by now was enabled in the previous phase. The rest was started but never
   // published, so it is begun again, or, if of another family, taken over just to be disabled.
   for( auto const & [ source, allocation ] : status.startedSourceAllocationInfo() )
      if( crpsSrcSm_.contains( source ) )
         continue;
      else if( isOfItsFamily( source ) )
         doEnableCounterSource( allocation, true );
      else {
         crpsSrcSmIs( allocation )->takeOver();
         doDisableCounterSource( source );
      }
   finishPreviouslyStartedProgrammingDoneIs( true );
}

// With nothing published it is done at once. A source that waits for engines doesn't hold it up.
void CrpsProgramFapSm::handleMaybeRebuildShadowFromPublishedStateDone() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleMaybeRebuildShadowFromPublishedStateDone fapId: ", fapId );
   for( auto const & [ source, allocation ] : counterEngineFapStatus_->sourceAllocationInfo() ) {
      auto const its = crpsSrcSm_.find( source );
      if( its == crpsSrcSm_.end() || ( its->second->state() != CrpsSrcSm::enabled_ && !its->second->waitsForCrps() ) )
         return;
   }
   rebuildShadowFromPublishedStateDoneIs( true );
}

// ---- Sources ----

void CrpsProgramFapSm::handleCounterSources() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleCounterSources fapId: ", fapId );
   for( auto const & [ source, version ] : counterEngineHwConfig_->version() ) // also those that have gone
      handleCounterSource( source );
}

// The version tells that the chip has what is wanted, so it waits until a source is enabled.
void CrpsProgramFapSm::handleCounterSource( Source const & source ) {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleCounterSource fapId: ", fapId, " srcAndFap: ", source );
   if( phases_ <= RestartStatus::restartDone_ )
      return; // it will be looked at when the restart is over
   if( !isOfItsFamily( source ) ) {
      VEK_TRACE( trace, 9, "handleCounterSource ignoring ", source, " as fapType doesn't match FAP", fapId,
         "'s fapType (", fapRevToFapType( fapRev ), ")" );
      return;
   }
   // Null if the source is no longer wanted. When an allocation changes from A to B, the first
   // call disables A, the one after the erasure enables B, and the one after B is enabled reports
   // the version. If A comes back while it is being disabled, nothing happens here until its
   // machine is erased, then it is enabled anew.
   Allocation const wanted = counterEngineHwConfig_->sourceAllocationInfoPtr( source );
   auto const its = crpsSrcSm_.find( source );
   bool const exists = its != crpsSrcSm_.end();
   if( exists && !its->second->srcAllocInfo()->isEqual( wanted ) )
      doDisableCounterSource( source );
   else if( !exists && wanted )
      doEnableCounterSource( wanted );
   else if( !exists || its->second->state() == CrpsSrcSm::enabled_ )
      counterEngineFapStatus_->versionIs( source, counterEngineHwConfig_->version( source ) );
}

// Only creates and watches the machine. The caller must then enable it or take it over.
Vek::Ptr<CrpsSrcSm> CrpsProgramFapSm::crpsSrcSmIs( Allocation const & allocation ) {
   Source const & source = allocation->srcAndFapType();
   VEK_ASSERT( !crpsSrcSm_.contains( source ), "Trying to enable a source that has been enabled already." );
   auto const srcSm =
      Vek::make<CrpsSrcSm>( fapId, allocation, counterEnginePollStatus_, usedCrpsDir_, crpsProgramHelperFactory_ );
   crpsSrcSm_.try_emplace( source, srcSm, this,
      Vek::Watch<CrpsSrcSm>::Rows<CrpsProgramFapSm>{
         { CrpsSrcSm::stateAttr, &CrpsProgramFapSm::handleSrcSmState } } );
   return srcSm;
}

void CrpsProgramFapSm::doEnableCounterSource( Allocation const & allocation, bool isBegun ) {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::doEnableCounterSource fapId: ", fapId,
      " srcAndFap: ", allocation->srcAndFapType() );
   auto const srcSm = crpsSrcSmIs( allocation );
   if( isBegun )
      srcSm->takeEngines();
   // Recorded before the machine starts, so that a restart in the midst of it finds the source.
   counterEngineFapStatus_->startedSourceAllocationInfoIs( allocation );
   srcSm->enable( flushEntityLogConfig_->addRequest() );
}

void CrpsProgramFapSm::doDisableCounterSource( Source const & source ) {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::doDisableCounterSource fapId: ", fapId, " srcAndFap: ", source );
   auto const its = crpsSrcSm_.find( source );
   VEK_ASSERT( its != crpsSrcSm_.end(), "Trying to disable a source that isn't enabled." );
   auto const srcSm = its->second.get();
   if( srcSm->crpsLocked() ) // the chip may have some of it: who restarts now must know
      counterEngineFapStatus_->sourceAllocationInfoIs( srcSm->srcAllocInfo() );
   // Dropped only after the published record is written, so a source with locked engines is on
   // record at every moment.
   counterEngineFapStatus_->startedSourceAllocationInfoDel( source );
   srcSm->disable( flushEntityLogConfig_->addRequest() );
}

// The reaction isn't told which machine has changed, so it looks at all. handleCounterSource can't
// insert or erase in this loop: for a source that has a machine it only disables or reports the
// version.
void CrpsProgramFapSm::handleSrcSmState() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleSrcSmState fapId: ", fapId );
   for( auto const & [ source, srcSm ] : crpsSrcSm_ )
      if( srcSm->state() == CrpsSrcSm::disabled_ ) {
         counterEngineFapStatus_->sourceAllocationInfoDel( source ); // before its engines are another one's
         gcTimer_.timeMinIs( 0 );
      } else if( srcSm->state() >= CrpsSrcSm::enabled_ ) {
         if( srcSm->crpsLocked() ) // also what is undone and was never done: polls must go on until it is drained
            counterEngineFapStatus_->sourceAllocationInfoIs( srcSm->srcAllocInfo() );
         if( srcSm->state() == CrpsSrcSm::enabled_ )
            handleCounterSource( source );
      }
   handleMaybeRebuildShadowFromPublishedStateDone();
}

void CrpsProgramFapSm::handleGcTimer() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleGcTimer fapId: ", fapId );
   for( auto its = crpsSrcSm_.begin(); its != crpsSrcSm_.end(); )
      if( its->second->state() == CrpsSrcSm::disabled_ ) {
         // Copied, as erasing destroys the key. A new machine for the same source goes in before
         // the iterator, so this loop doesn't visit it.
         Source const source = its->first;
         its = crpsSrcSm_.erase( its );
         handleCounterSource( source );
      } else
         ++its;
   // The last phase may have waited for the sources just erased.
   handleRestartPhase();
}

// Follows the directory in both directions. The FIFO status must have changed by the time the
// configuration call returns, or the assertion fails. Engines that this revision doesn't have are
// passed over.
void CrpsProgramFapSm::handleUsedCrps( CoreCrpsInfo const & engine ) {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleUsedCrps fapId: ", fapId, " coreCrpsInfo: ", engine );
   if( !Hardware::Kora::CrpsCounters::crpsCountersFactory( fapRev.majorRev )->hasCrps( engine ) )
      return;
   if( usedCrpsDir_->usedCrpsHas( engine ) ) {
      fifoDmaFapConfig->crpsEnableIs( engine );
      VEK_ASSERT( fifoDmaFapStatus->crpsEnabledHas( engine ), "Couldn't enable FIFO for ", engine );
   } else {
      fifoDmaFapConfig->crpsEnableDel( engine );
      VEK_ASSERT( !fifoDmaFapStatus->crpsEnabledHas( engine ), "Couldn't disable FIFO for ", engine );
   }
}

} // namespace KoraCounters
