/*
 * Asks for DMA for the supported chips and gives a chip its CrpsProgramFapSm once the answer is
 * there: handleFapInfo() writes the FifoDmaFapConfig, and handleFifoDmaStatus() makes or deletes
 * the machine as the status comes and goes. What is known of a chip outlives its machine, in the
 * status directory of its slot. The constructor sorts what it finds there and puts the chips to
 * resume into restartFap_. handleRestartProgress() moves the restart phases on, so it has to run
 * whenever one of those chips finishes or leaves.
 */
#include "crps/CrpsProgramSm.h"

#include "crps/ProgrammedChips.h"
#include "kora/Presence.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CounterEngineStatusDir;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevision;
using Hardware::Kora::KoraCmdletRequiredStatus;
using Hardware::Kora::SchanAccelShadow::ShadowStatus;

namespace {

Vek::Trace trace( "CrpsProgramSm" );

bool isSupported( FapRevision const & revision ) {
   // An unknown revision is turned away first, so fapRevToFapType() is asked only about known
   // ones.
   return !revision.isFapRevUnknown() && programsChipsOf( fapRevToFapType( revision ) );
}

// Whether the record is about that chip as it runs, whatever it was taken for by then.
bool isAbout( Hardware::Kora::FapInfo const & chip, Hardware::Kora::CounterEngineFapStatus const & record ) {
   // The genId tells one life of a chip from the next: a record with genId 4 says nothing about a
   // chip that now runs with genId 5.
   return record.genId() == chip.genId && isSupported( chip.fapRevision );
}

} // namespace

CrpsProgramSm::CrpsProgramSm( Vek::Ptr<KoraCmdletRequiredStatus const> const & koraCmdletRequiredStatus,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<Hardware::Kora::CounterHwConfig const> const & counterEngineHwConfig,
   Vek::Ptr<Vek::Dir> const & counterEngineStatusDir,
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & counterEnginePollStatus,
   Vek::Ptr<FifoDmaConfig> const & fifoDmaConfig, Vek::Ptr<FifoDmaStatus const> const & fifoDmaStatus,
   Vek::Ptr<ShadowStatus const> const & shadowStatus,
   Vek::Ptr<Hardware::Kora::SchanAccelShadow::DownloadRequest> const & downloadRequest,
   Vek::Ptr<Hardware::Kora::BypassHardware> const & bypassHardware,
   Vek::Ptr<::Agent::FlushEntityLogConfig> const & flushEntityLogConfig,
   Vek::Ptr<CrpsProgramHelperFactory> const & crpsProgramHelperFactory )
   : counterEngineHwConfig_( counterEngineHwConfig ),
     counterEngineStatusDir_( counterEngineStatusDir ),
     fifoDmaConfig_( fifoDmaConfig ),
     downloadRequest_( downloadRequest ),
     bypassHardware_( bypassHardware ),
     flushEntityLogConfig_( flushEntityLogConfig ),
     crpsProgramHelperFactory_( crpsProgramHelperFactory ),
     koraStatus_(
        koraStatus, this, { { Hardware::Kora::Status::slotInfoAttr, &CrpsProgramSm::dropStatusOfAbsentCards } } ),
     counterEnginePollStatus_( counterEnginePollStatus, this,
        { { Hardware::Kora::CounterEnginePollStatus::chipPollsAttr, &CrpsProgramSm::handleReach } } ),
     koraCmdletRequiredStatus_( koraCmdletRequiredStatus, this,
        { { KoraCmdletRequiredStatus::fapInfoAttr, &CrpsProgramSm::handleFapInfo } } ),
     fifoDmaStatus_(
        fifoDmaStatus, this, { { FifoDmaStatus::fifoDmaFapStatusAttr, &CrpsProgramSm::handleFifoDmaStatus } } ),
     shadowStatus_( shadowStatus, this,
        { { ShadowStatus::fullDownloadCompletedVersionAttr, &CrpsProgramSm::handleFullDownloadComplete } } ) {
   // Works through the watches and fills crpsProgramFapSm_, the last member to be constructed, so
   // it can't run any earlier.
   handleInitialized();
}

// ---- Restart ----

void CrpsProgramSm::handleInitialized() {
   VEK_TRACE( trace, 0, "CrpsProgramSm::handleInitialized" );
   // Has to come before the first CrpsProgramFapSm is made, or the rebuilding would reach the
   // chips and not just the shadow.
   bypassHardware_->enabledIs( true );
   for( auto const & [ slot, entity ] : counterEngineStatusDir_->entity() ) {
      auto const slice = entity.cast<CounterEngineStatusDir>();
      if( slice )
         reconcileSlice( slot, *slice );
      else {
         // It would be in the way of doCreateFapSm(), which asserts that the slot holds a
         // CounterEngineStatusDir.
         VEK_TRACE( trace, 0, "handleInitialized ", slot, " is no CounterEngineStatusDir" );
         counterEngineStatusDir_->deleteEntity( slot );
      }
   }
   dropStatusOfAbsentCards();
   // Iterates over a copy, because handleFapInfo() can lead to doDeleteFapSm(), which erases from
   // restartFap_.
   for( FapId const fap : std::set( restartFap_ ) )
      handleFapInfo( fap );
   // A chip that got no machine can never report that it is done, and the first phase would wait
   // for it forever.
   std::erase_if( restartFap_, [ this ]( FapId fap ) { return !crpsProgramFapSm_.contains( fap ); } );
   // With nothing to resume no chip will report, so the phases have to be set going from here.
   handleRestartProgress();
}

void CrpsProgramSm::reconcileSlice( Vek::String const & slot, CounterEngineStatusDir & slice ) {
   // A slot that nobody has described yet counts as served: its family can't be told, so its
   // entries are kept for now.
   bool const served = !koraStatus_->slotInfoHas( slot ) || programsChipsOf( koraStatus_->slotInfo( slot ).fapType );
   for( auto const & [ fapName, status ] : slice.counterEngineStatus() ) {
      FapId const fap = koraCmdletRequiredStatus_->fapIdForFapName( fapName );
      bool const reachable = !fap.isNull();
      if( !served || ( reachable && !isAbout( koraCmdletRequiredStatus_->fapInfo( fap ), *status ) ) )
         slice.counterEngineStatusDel( fapName );
      else {
         // A name without an id keeps its entry but isn't resumed. A chip that has an id and is
         // absent from the polls is marked too, yet it still joins restartFap_, as it can get its
         // machine.
         status->outOfReachIs( !reachable || counterEnginePollStatus_->chipPolls( fap ).isAbsent() );
         if( reachable )
            restartFap_.insert( fap );
      }
   }
}

// Ends the phase when all chips are done with it.
void CrpsProgramSm::handleRestartProgress() {
   auto const phase = restartStatus_->restartPhase();
   bool const rebuilds = phase == RestartStatus::rebuildShadowFromPublishedState_;
   VEK_TRACE( trace, 7, "CrpsProgramSm::",
      rebuilds ? "handleRebuildShadowFromPublishedStateDoneForFap"
               : "handleFinishPreviouslyStartedProgrammingDoneForFap" );
   // While hardware is bypassed the chips are still rebuilding; once it isn't, the download has
   // been asked for. Without this check a chip that leaves during the download would raise the
   // requested version from 1 to 2, and the assertion in handleFullDownloadComplete() would fail
   // when version 1 completes.
   if( phase == RestartStatus::restartDone_ || ( rebuilds && !bypassHardware_->enabled() ) )
      return; // the phase is over, though its download may still be under way
   // A chip without a machine holds the phase too: handleInitialized() creates them one by one,
   // and the first ones may be done before the last exists.
   for( FapId const fap : restartFap_ ) {
      auto const its = crpsProgramFapSm_.find( fap );
      if( its == crpsProgramFapSm_.end()
         || !( rebuilds ? its->second->rebuildShadowFromPublishedStateDone()
                        : its->second->finishPreviouslyStartedProgrammingDone() ) )
         return;
   }
   if( rebuilds ) {
      // Bypass ends before the download is requested, so that the download gets to the chips. The
      // next phase starts only in handleFullDownloadComplete().
      bypassHardware_->enabledIs( false );
      downloadRequest_->fullDownloadVersionInc( 1 );
      return;
   }
   // Set before the loop, so that machines made in it find the restart over and nested calls of
   // this method return at once. The loop takes on chips that were there from the start without a
   // usable record, which handleInitialized() has passed over.
   restartStatus_->restartPhaseIs( RestartStatus::restartDone_ );
   for( auto const & [ fap, info ] : koraCmdletRequiredStatus_->fapInfo() )
      handleFapInfo( fap );
}

void CrpsProgramSm::handleFullDownloadComplete() {
   VEK_TRACE( trace, 0, "CrpsProgramSm::handleFullDownloadComplete" );
   VEK_ASSERT( shadowStatus_->fullDownloadCompletedVersion() == downloadRequest_->fullDownloadVersion() );
   VEK_ASSERT( restartStatus_->restartPhase() == RestartStatus::rebuildShadowFromPublishedState_ );
   restartStatus_->restartPhaseIs( RestartStatus::finishPreviouslyStartedProgramming_ );
   // If restartFap_ is empty no chip will answer the new phase. If the chips have answered
   // already, the phase is restartDone_ by now and the call does nothing.
   handleRestartProgress();
}

// ---- Chips ----

void CrpsProgramSm::dropStatusOfAbsentCards() {
   for( auto const & [ slot, entity ] : counterEngineStatusDir_->entity() ) {
      auto const slice = entity.cast<CounterEngineStatusDir>();
      if( !slice )
         continue;
      // Both conditions are needed: a chip that still has an id may have a machine that writes to
      // this entry. doDeleteFapSm() looks again when that machine goes.
      for( auto const & [ fapName, status ] : slice->counterEngineStatus() )
         if( hasLeft( *koraStatus_, fapName ) && koraCmdletRequiredStatus_->fapIdForFapName( fapName ).isNull() )
            slice->counterEngineStatusDel( fapName );
      if( !slice->counterEngineStatuss() )
         counterEngineStatusDir_->deleteEntity( slot );
   }
}

void CrpsProgramSm::handleFapInfo( FapId fap ) {
   VEK_TRACE( trace, 7, "CrpsProgramSm::handleFapInfo fapId: ", fap );
   if( !koraCmdletRequiredStatus_->fapInfoHas( fap ) ) {
      VEK_TRACE( trace, 5, "handleFapInfo delete the FifoDmaFapConfig for fapId: ", fap );
      // The machine isn't touched here. It goes in handleFifoDmaStatus(), when the DMA status is
      // withdrawn in answer.
      fifoDmaConfig_->fifoDmaFapConfigDel( fap );
      return;
   }
   FapRevision const revision = koraCmdletRequiredStatus_->fapInfo( fap ).fapRevision;
   if( fifoDmaConfig_->fifoDmaFapConfigHas( fap ) )
      VEK_TRACE( trace, 5, "handleFapInfo FifoDmaFapConfig already created for: ", fap );
   else if( isSupported( revision ) ) {
      VEK_TRACE( trace, 5, "handleFapInfo create the FifoDmaFapConfig for fapId: ", fap );
      fifoDmaConfig_->fifoDmaFapConfigIs( fap );
   } else
      VEK_TRACE( trace, 5, "handleFapInfo ignoring non-supported FAP ", fap );
}

// The answer to the request comes and goes inside handleFapInfo.
void CrpsProgramSm::handleFifoDmaStatus( FapId fap ) {
   VEK_TRACE( trace, 7, "CrpsProgramSm::handleFifoDmaStatus fapId: ", fap );
   auto const & status = fifoDmaStatus_->fifoDmaFapStatus( fap );
   auto const & config = fifoDmaConfig_->fifoDmaFapConfig( fap );
   VEK_ASSERT( !status || config, "The FifoDmaFapConfig doesn't exist for fapId: ", fap );
   auto const its = crpsProgramFapSm_.find( fap );
   // A machine is bound to the status and config objects it was made with. If either has been
   // replaced, it is deleted and a new one made, even though the chip has kept its id.
   if( its != crpsProgramFapSm_.end() ) {
      if( its->second->fifoDmaFapStatus == status && its->second->fifoDmaFapConfig == config )
         return;
      doDeleteFapSm( fap );
   }
   if( status )
      doCreateFapSm( fap );
   // The chip may have been the last one waited for: with 3 and 7 in restartFap_ and 3 done, the
   // departure of 7 ends the phase.
   handleRestartProgress();
}

void CrpsProgramSm::doCreateFapSm( FapId fap ) {
   VEK_TRACE( trace, 5, "handleFifoDmaStatus create the CrpsProgramSm for fapId: ", fap );
   VEK_ASSERT( koraCmdletRequiredStatus_->fapInfoHas( fap ) );
   auto const info = koraCmdletRequiredStatus_->fapInfo( fap );
   Vek::String const slot = Hardware::Kora::fapNameToLinecardName( info.fapName );
   auto const slice = counterEngineStatusDir_->createEntity( slot, Vek::type<CounterEngineStatusDir>() )
                         .cast<CounterEngineStatusDir>();
   VEK_ASSERT( slice, slot, " is no CounterEngineStatusDir" );
   // An entry from another life of the chip goes first, so the new machine can't resume from it.
   // One with the same genId stays and is what the machine goes on from.
   if( auto const former = slice->counterEngineStatus( info.fapName ); former && !isAbout( info, *former ) )
      slice->counterEngineStatusDel( info.fapName );
   auto const status = slice->counterEngineStatusIs( info.fapName );
   // Lets isAbout() recognize the entry in a later run.
   status->genIdIs( info.genId );
   auto const fapSm = Vek::make<CrpsProgramFapSm>( fap, info.fapName, info.fapRevision, counterEngineHwConfig_,
      status, counterEnginePollStatus_, fifoDmaConfig_->fifoDmaFapConfig( fap ),
      fifoDmaStatus_->fifoDmaFapStatus( fap ), restartStatus_, flushEntityLogConfig_, crpsProgramHelperFactory_ );
   crpsProgramFapSm_.try_emplace( fap, fapSm, this,
      Vek::Watch<CrpsProgramFapSm>::Rows<CrpsProgramSm>{
         { CrpsProgramFapSm::rebuildShadowFromPublishedStateDoneAttr, &CrpsProgramSm::handleRestartProgress },
         { CrpsProgramFapSm::finishPreviouslyStartedProgrammingDoneAttr, &CrpsProgramSm::handleRestartProgress } } );
   // The entry may still be marked out of reach, by doDeleteFapSm() or by reconcileSlice().
   handleReach( fap );
}

void CrpsProgramSm::doDeleteFapSm( FapId fap ) {
   VEK_TRACE( trace, 5, "handleFifoDmaStatus delete the CrpsProgramSm for fapId: ", fap );
   // Comes before the erase, which takes the name along. The entry itself stays unless
   // dropStatusOfAbsentCards() finds that the card has left.
   outOfReachIs( crpsProgramFapSm_.at( fap )->fapName, true );
   crpsProgramFapSm_.erase( fap );
   restartFap_.erase( fap );
   dropStatusOfAbsentCards();
}

// Also of a chip that can take commands and that this agent can't take up yet: what it still holds is waited for.
void CrpsProgramSm::handleReach( FapId fap ) {
   if( koraCmdletRequiredStatus_->fapInfoHas( fap ) )
      outOfReachIs(
         koraCmdletRequiredStatus_->fapInfo( fap ).fapName, counterEnginePollStatus_->chipPolls( fap ).isAbsent() );
}

void CrpsProgramSm::outOfReachIs( Vek::String const & fapName, bool outOfReach ) {
   // Changes only an entry that exists and never creates one, so a chip that hasn't been taken on
   // stays without.
   auto const slice =
      counterEngineStatusDir_->entity<CounterEngineStatusDir>( Hardware::Kora::fapNameToLinecardName( fapName ) );
   if( auto const status = slice ? slice->counterEngineStatus( fapName ) : nullptr )
      status->outOfReachIs( outOfReach );
}

} // namespace KoraCounters
