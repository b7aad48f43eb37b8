#include "crps/CrpsProgramFapSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CounterHwConfig;
using Hardware::Kora::Counters::CoreCrpsInfo;

namespace {
Vek::Trace trace( "CrpsProgramSm" );
}

CrpsProgramFapSm::CrpsProgramFapSm( Hardware::Kora::FapId fap, Vek::String name, Hardware::Kora::FapRevision fapRev,
   Vek::Ptr<CounterHwConfig const> const & counterEngineHwConfig,
   Vek::Ptr<Hardware::Kora::CounterEngineFapStatus> const & counterEngineFapStatus,
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & counterEnginePollStatus,
   Vek::Ptr<FifoDmaFapConfig> const & dmaConfig, Vek::Ptr<FifoDmaFapStatus const> const & dmaStatus,
   Vek::Ptr<RestartStatus const> const & restartStatus,
   Vek::Ptr<::Agent::FlushEntityLogConfig> const & flushEntityLogConfig,
   Vek::Ptr<CrpsProgramHelperFactory> const & crpsProgramHelperFactory )
   : fapId( fap ),
     fapName( std::move( name ) ),
     fifoDmaFapConfig( dmaConfig ),
     fifoDmaFapStatus( dmaStatus ),
     fapRev_( fapRev ),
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

void CrpsProgramFapSm::handleRestartPhase() {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::handleRestartPhase fapId: ", fapId,
      " restartPhase: ", restartStatus_->restartPhase() );
   auto const & status = *counterEngineFapStatus_;
   switch( restartStatus_->restartPhase() ) {
   case RestartStatus::rebuildShadowFromPublishedState_:
      for( auto const & [ source, allocation ] : status.sourceAllocationInfo() )
         doEnableCounterSource( source, allocation );
      break;
   case RestartStatus::finishPreviouslyStartedProgramming_:
      for( auto const & [ source, allocation ] : status.sourceAllocationInfo() )
         if( !status.startedSourceAllocationInfoHas( source ) )
            doDisableCounterSource( source );
      for( auto const & [ source, allocation ] : status.startedSourceAllocationInfo() )
         if( !status.sourceAllocationInfoHas( source ) )
            doEnableCounterSource( source, allocation );
      break;
   case RestartStatus::restartDone_:
      handleCounterSources();
      break;
   }
   handleRestartProgress();
}

void CrpsProgramFapSm::handleRestartProgress() {
   auto const phase = restartStatus_->restartPhase();
   if( phase == RestartStatus::restartDone_ )
      return;
   bool const rebuilds = phase == RestartStatus::rebuildShadowFromPublishedState_;
   auto const & status = *counterEngineFapStatus_;
   for( auto const & [ source, allocation ] : status.sourceAllocationInfo() )
      if( rebuilds ? !isSettled( source ) : !status.startedSourceAllocationInfoHas( source ) )
         return;
   if( !rebuilds )
      for( auto const & [ source, allocation ] : status.startedSourceAllocationInfo() )
         if( !isSettled( source ) )
            return;
   if( rebuilds )
      rebuildShadowFromPublishedStateDoneIs( true );
   else
      finishPreviouslyStartedProgrammingDoneIs( true );
}

// One that waits for engines may do so until the configuration is followed: the last run may have died when two
// sources were about to swap them.
bool CrpsProgramFapSm::isSettled( Source const & source ) const {
   auto const its = crpsSrcSm_.find( source );
   return its != crpsSrcSm_.end() && ( its->second->state() == CrpsSrcSm::enabled_ || its->second->waitsForCrps() );
}

// ---- Sources ----

void CrpsProgramFapSm::handleCounterSources() {
   for( auto const & [ source, allocation ] : counterEngineHwConfig_->sourceAllocationInfoPtr() )
      handleCounterSource( source );
   for( auto const & [ source, version ] : counterEngineHwConfig_->version() ) // also those that have gone
      handleCounterSource( source );
}

void CrpsProgramFapSm::handleCounterSource( Source const & source ) {
   if( restartStatus_->restartPhase() != RestartStatus::restartDone_ )
      return; // it will be looked at when the restart is over
   if( source.fapType != fapRevToFapType( fapRev_ ) ) {
      VEK_TRACE( trace, 9, "handleCounterSource ignoring ", source, " as fapType doesn't match FAP", fapId,
         "'s fapType (", fapRevToFapType( fapRev_ ), ")" );
      return;
   }
   Allocation const wanted = counterEngineHwConfig_->sourceAllocationInfoPtr( source );
   auto const its = crpsSrcSm_.find( source );
   bool const exists = its != crpsSrcSm_.end();
   if( exists ? its->second->srcAllocInfo()->isEqual( wanted ) : !wanted )
      counterEngineFapStatus_->versionIs( source, counterEngineHwConfig_->version( source ) );
   else if( exists )
      doDisableCounterSource( source );
   else
      doEnableCounterSource( source, wanted );
}

void CrpsProgramFapSm::doEnableCounterSource( Source const & source, Allocation const & allocation ) {
   VEK_TRACE( trace, 7, "CrpsProgramFapSm::doEnableCounterSource fapId: ", fapId, " srcAndFap: ", source );
   VEK_ASSERT( !crpsSrcSm_.contains( source ), "Trying to enable a source that has been enabled already." );
   auto const srcSm = Vek::make<CrpsSrcSm>(
      fapId, allocation, counterEnginePollStatus_, usedCrpsDir_.get(), crpsProgramHelperFactory_ );
   crpsSrcSm_.try_emplace( source, srcSm, this,
      std::initializer_list<Vek::Reaction<CrpsProgramFapSm>>{
         { CrpsSrcSm::stateAttr, &CrpsProgramFapSm::handleSrcSmState } } );
   if( restartStatus_->restartPhase() != RestartStatus::rebuildShadowFromPublishedState_ )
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
   counterEngineFapStatus_->startedSourceAllocationInfoDel( source );
   srcSm->disable( flushEntityLogConfig_->addRequest() );
}

void CrpsProgramFapSm::handleSrcSmState() {
   for( auto const & [ source, srcSm ] : crpsSrcSm_ )
      if( srcSm->state() == CrpsSrcSm::disabled_ )
         gcTimer_.timeMinIs( 0 );
      else if( srcSm->state() == CrpsSrcSm::enabled_
         && counterEngineFapStatus_->sourceAllocationInfo( source ) != srcSm->srcAllocInfo() ) {
         counterEngineFapStatus_->sourceAllocationInfoIs( srcSm->srcAllocInfo() );
         handleCounterSource( source ); // which tells the version that the chip has
      }
   handleRestartProgress();
}

void CrpsProgramFapSm::handleGcTimer() {
   for( auto its = crpsSrcSm_.begin(); its != crpsSrcSm_.end(); )
      if( its->second->state() == CrpsSrcSm::disabled_ ) {
         Source const source = its->first;
         its = crpsSrcSm_.erase( its );
         counterEngineFapStatus_->sourceAllocationInfoDel( source );
         handleCounterSource( source );
      } else
         ++its;
   handleRestartProgress();
}

void CrpsProgramFapSm::handleUsedCrps( CoreCrpsInfo const & engine ) {
   if( engine.localCoreId >= Hardware::Kora::CrpsCounters::crpsCountersFactory( fapRev_.majorRev )->maxNumCores() )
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
