/*
 * Keeps the DMA channels of one FAP's counter FIFOs in step with the engines that the
 * configuration enables. Engines can share a FIFO: the first one starts its channel and the last
 * one to go stops it. Register access runs through onChip(), which does nothing during bypass and
 * reports a chip that has gone away. What was missed is made up for later, by the timer's health
 * check or when bypass ends. A channel that still holds old records is paused before it starts
 * anew, and the timer comes back sooner until that is over.
 */
#include "engine/FifoDmaFapSm.h"

#include "engine/ChipAccess.h"
#include "engine/LinecardDma.h"
#include "flitlogger/Pairedlog.h"
#include "vek/Env.h"

#include <unistd.h>

namespace KoraCounters {

using Hardware::CmicFifoRdDmaStat;
using Hardware::Kora::BypassHardware;
using Hardware::Kora::CrpsCounters;

namespace {

Vek::Trace trace( "FifoDmaSm" );

Vek::LogHandle const KORA_COUNTER_DMA_ERROR( "KORA_COUNTER_DMA_ERROR", Vek::logError,
   "Counter DMA error (%d) on FIFO %d occurred for %s",
   "An error has happened while reading queue counters. This may result in lost queue counter updates.",
   Vek::ContactSupport, 28800.0, 1.0, 0 );

} // namespace

// allocateDma() uses fapId_, slotName_ and crpsCounters_, so these have to be declared before
// dmaAddress_.
FifoDmaFapSm::FifoDmaFapSm( FapId fapId, Vek::String fapName, Hardware::Kora::FapRevision fapRev,
   Vek::Ptr<FifoDmaFapConfig const> const & config, Vek::Ptr<FifoDmaFapStatus> const & status,
   Vek::Ptr<BypassHardware const> const & bypassHardware, Vek::Ptr<Fru::HamImpl> const & hamImpl,
   Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig, U32 maxFapsPerSlot, Vek::String slotName,
   U32 localFapId )
   : fapId_( fapId ),
     fapName_( std::move( fapName ) ),
     fapRev_( fapRev ),
     fifoDmaFapStatus_( status ),
     hamImpl_( hamImpl ),
     sliceConfig_( sliceConfig ),
     slotName_( std::move( slotName ) ),
     localFapId_( localFapId ),
     crpsCounters_( CrpsCounters::crpsCountersFactory( fapRev.majorRev ) ),
     dmaAddress_( allocateDma( slotName_, maxFapsPerSlot ) ),
     fifos_( crpsCounters_->numFifos() ),
     fifoDmaFapConfig_( config, this, { { FifoDmaFapConfig::crpsEnableAttr, &FifoDmaFapSm::handleCrpsEnable } } ),
     bypassHardware_(
        bypassHardware, this, { { BypassHardware::enabledAttr, &FifoDmaFapSm::handleBypassHardware } } ),
     timer_( Vek::activityManager().clock(), this, &FifoDmaFapSm::handleTimer ) {
   VEK_TRACE( trace, 0, "FifoDmaFapSm::handleInitialized fapId: ", fapId_ );
   handleTimer();
   for( CoreCrpsInfo const & engine : config->crpsEnable() )
      handleCrpsEnable( engine );
   VEK_TRACE( trace, 9, "handleInitialized CounterFifoDmaFapSm initialized for fapId: ", fapId_,
      ", localFapId: ", localFapId_, ", fapRev: ", fapRev_, ", dmaAddress: ", dmaAddress_ );
}

U64 FifoDmaFapSm::allocateDma( Vek::String const & slotName, U32 maxFapsPerSlot ) const {
   // In simulation six consecutive FAPs share an address: 12 to 17 give 2 + 69 = 71, shifted to
   // 0x4700000.
   if( inSimulation() )
      return ( fapId_.value() / 6u + 69 ) << 20; // no chip writes there
   LinecardDma const chunk = linecardDma( slotName, *crpsCounters_, maxFapsPerSlot, __FILE__ );
   VEK_TRACE( trace, 0, "allocateDma - Dma chunk name: ", chunk.name, ", fapId: ", fapId_, ", slotName: ", slotName,
      ", size per FAP: 0x", Vek::hex( chunk.size / maxFapsPerSlot ), ", total size: 0x", Vek::hex( chunk.size ),
      ", dmaAddress: 0x", Vek::hex( chunk.physical ) );
   return chunk.physical;
}

// ---- Requests ----

void FifoDmaFapSm::handleCrpsEnable( CoreCrpsInfo const & engine ) {
   VEK_TRACE( trace, 6, "FifoDmaFapSm::handleCrpsEnable fapId: ", fapId_, " crpsId: ", engine.crpsId,
      " coreId: ", engine.localCoreId );
   if( engine.localCoreId >= crpsCounters_->maxNumCores() )
      return;
   // The same call announces an engine that came and one that went; only the configuration tells
   // which.
   if( fifoDmaFapConfig_->crpsEnableHas( engine ) )
      maybeStartFifoForCrps( engine );
   else
      maybeStopFifoForCrps( engine );
}

void FifoDmaFapSm::maybeStartFifoForCrps( CoreCrpsInfo const & engine ) {
   VEK_TRACE(
      trace, 6, "FifoDmaFapSm::maybeStartFifoForCrps crpsId: ", engine.crpsId, " coreId: ", engine.localCoreId );
   U16 const fifo = crpsCounters_->fifoIdForCrps( engine.localCoreId, engine.crpsId );
   VEK_TRACE( trace, 9, "maybeStartFifoForCrps - verifying fifoId: ", fifo );
   FLIT( Flitlogger::defaultFlitloggerHandle, "MaybeStartFifoDma ", fifo );
   auto & inUse = fifos_.at( fifo ).crpsInUse;
   // Tested before the insertion, since only the first engine of a FIFO starts its channel. With
   // two on one FIFO, the second finds the set filled and just joins.
   if( inUse.empty() )
      doStartCrpsFifoDma( fifo );
   else
      VEK_TRACE( trace, 2, "maybeStartFifoForCrps - fifo: ", fifo, " already started." );
   // Goes in even if the chip has missed the start: that makes the health check look at the FIFO
   // and start it later.
   inUse.insert( engine );
   fifoDmaFapStatus_->crpsEnabledIs( engine );
}

void FifoDmaFapSm::maybeStopFifoForCrps( CoreCrpsInfo const & engine ) {
   VEK_TRACE(
      trace, 6, "FifoDmaFapSm::maybeStopFifoForCrps crpsId: ", engine.crpsId, " coreId: ", engine.localCoreId );
   U16 const fifo = crpsCounters_->fifoIdForCrps( engine.localCoreId, engine.crpsId );
   VEK_TRACE( trace, 9, "maybeStopFifoForCrps - verifying fifoId: ", fifo );
   FLIT( Flitlogger::defaultFlitloggerHandle, "MaybeStopFifoDma ", fifo );
   auto & inUse = fifos_.at( fifo ).crpsInUse;
   // With two engines on the FIFO, removing the first leaves the channel on and removing the
   // second stops it. The erase has to come before the second look at the set.
   if( inUse.empty() )
      VEK_TRACE( trace, 2, "maybeStopFifoForCrps - fifoId: ", fifo, ", crpsId: ", engine.crpsId,
         " coreId: ", engine.localCoreId, " already stopped" );
   else if( inUse.erase( engine ); inUse.empty() )
      doStopCrpsFifoDma( fifo );
   else
      VEK_TRACE( trace, 9, "maybeStopFifoForCrps - fifoId: ", fifo, " crpsId: ", engine.crpsId,
         " coreId: ", engine.localCoreId, ", other CRPSs enabled, not stopping" );
   fifoDmaFapStatus_->crpsEnabledDel( engine );
}

// ---- Hardware ----

void FifoDmaFapSm::updateHamImpl() {
   auto const config = sliceConfig_->fapConfig( slotName_, fapName_ );
   if( !config || config->fapType() != fapRevToFapType( fapRev_ ) )
      return; // another card may be told here first
   if( auto const its = chipHamImpl( *config->pciHam() ) )
      hamImpl_ = its;
}

// False: the chip has missed it, or some of it.
template<class Work>
bool FifoDmaFapSm::onChip( char const * operation, Work const & work ) {
   if( bypassHardware_->enabled() )
      return true; // all of it is looked at when that ends
   updateHamImpl();
   if( !hamImpl_ || !hamImpl_->hardwarePresent() ) {
      VEK_TRACE( trace, 2, operation, " - skipping on fapId: ", fapId_, " hardware is not present" );
      return false;
   }
   // Calls can be nested, as when the health check starts a FIFO. The inner one then catches the
   // exception itself, so the outer loop goes on to the next FIFO and still returns true.
   try {
      work();
      return true;
   } catch( ChipGone const & gone ) {
      if( gone.cause.si_signo )
         VEK_TRACE( trace, 1, "Caught SIGBUS ", gone.cause.si_signo, " Process PID: ", getpid(),
            " Sending PID: ", gone.cause.si_pid, " UID: ", gone.cause.si_uid );
      VEK_TRACE( trace, 2, operation, " - Caught SIGBUS, probably due to HW hot removal of ", fapId_ );
      return false;
   }
}

void FifoDmaFapSm::doStartCrpsFifoDma( U16 fifo ) {
   VEK_TRACE( trace, 5, "FifoDmaFapSm::doStartCrpsFifoDma fapId: ", fapId_, ", fifoId: ", fifo );
   onChip( "doStartCrpsFifoDma", [ & ] {
      // Three ways out, in this order: a channel at work on its ring goes on, one with usable
      // records left pauses for a limited time, and anything else starts anew. After a missed stop
      // the first two are ruled out.
      bool const isKnown = !fifos_[ fifo ].missedStop; // whose records lie there
      if( isKnown && channel( fifo ).goesOn( ring( fifo ) ) )
         VEK_TRACE( trace, 2, "doStartCrpsFifoDma - FIFO DMA goes on, fapId: ", fapId_, ", fifoId: ", fifo );
      else if( isKnown && channel( fifo ).pause( ring( fifo ) ) && mayPause( fifo ) ) {
         VEK_TRACE( trace, 2, "doStartCrpsFifoDma - FIFO DMA pauses, fapId: ", fapId_, ", fifoId: ", fifo );
         timer_.timeMinIs( Vek::System::currentTime() + pausePollPeriod );
         // pauseEnd stays set, which makes the health check call this function again until the
         // ring is empty or the time is up.
         return;
      } else {
         VEK_TRACE( trace, 7, "startFifoDma localFapId: ", localFapId_, ", fifoId: ", fifo,
            ", dmaAddress: ", dmaAddress_, ", bypassHardware: ", bypassHardware_->enabled() );
         channel( fifo ).start( ring( fifo ) );
         // Reached only if start() hasn't thrown, so a missed stop stays noted until the channel
         // has been set up afresh.
         fifos_[ fifo ].missedStop = false;
         PAIRED( trace, "doStartCrpsFifoDma - FIFO DMA started, fapId: %s, fifoId: %s", fapId_, fifo );
      }
      fifos_[ fifo ].pauseEnd = 0;
   } );
}

bool FifoDmaFapSm::mayPause( U16 fifo ) {
   Vek::Seconds const now = Vek::System::currentTime();
   Vek::Seconds & end = fifos_[ fifo ].pauseEnd;
   // Zero means that no pause has begun. The end is fixed at the first call, so later polls can't
   // extend it: begun at 1000 seconds, it is over at 1000 + longestPause however often this is
   // asked.
   if( !end )
      end = now + longestPause;
   return now < end;
}

void FifoDmaFapSm::doStopCrpsFifoDma( U16 fifo ) {
   VEK_TRACE( trace, 5, "FifoDmaFapSm::doStopCrpsFifoDma fapId: ", fapId_, ", fifoId: ", fifo );
   // Ends a pause too, else the timer would keep its short period for a FIFO that no engine uses.
   fifos_[ fifo ].pauseEnd = 0;
   fifos_[ fifo ].missedStop = !onChip( "doStopCrpsFifoDma", [ & ] {
      channel( fifo ).stop();
      PAIRED( trace, "doStopCrpsFifoDma - FIFO DMA stopped fifoId: %s", fifo );
   } );
}

void FifoDmaFapSm::handleBypassHardware() {
   VEK_TRACE( trace, 6, "FifoDmaFapSm::handleBypassHardware fapId: ", fapId_,
      " bypassHardware: ", bypassHardware_->enabled() );
   if( bypassHardware_->enabled() )
      return;
   for( U16 fifo = 0; fifo != fifos_.size(); ++fifo ) {
      bool const wanted = !fifos_[ fifo ].crpsInUse.empty();
      bool const seen = onChip( "handleBypassHardware", [ & ] {
         // A wanted channel must be at work on its ring, while for an unwanted one the enable bit
         // alone matters, so that a paused one is stopped as well.
         bool const actual = wanted ? channel( fifo ).goesOn( ring( fifo ) ) : channel( fifo ).isEnabled();
         if( actual == wanted ) {
            VEK_TRACE( trace, 9, "handleBypassHardware - actual state: ", actual, " desired state: ", wanted,
               ", software state and hardware state are matching; skip." );
            return;
         }
         VEK_TRACE( trace, 9, "handleBypassHardware - actual state: ", actual, " desired state: ", wanted,
            ", software state and hardware state mismatch; ", wanted ? "starting" : "stopping", " FIFO with ID ",
            fifo );
         if( wanted )
            doStartCrpsFifoDma( fifo );
         else
            doStopCrpsFifoDma( fifo );
      } );
      // A wanted FIFO needs no such mark, since the health check starts it once it finds the
      // channel not set.
      if( !seen && !wanted )
         fifos_[ fifo ].missedStop = true; // for all that is known
   }
   timer_.timeMinIs( Vek::System::currentTime() );
}

// ---- Health check ----

void FifoDmaFapSm::handleTimer() {
   VEK_TRACE( trace, 7, "FifoDmaFapSm::handleTimer" );
   VEK_TRACE( trace, 7, "FifoDmaFapSm::doFifoDmaHealthCheck fapId: ", fapId_ );
   onChip( "doFifoDmaHealthCheck", [ this ] {
      fifoDmaHealthCheckPollCountInc( 1 );
      timestampLastPollIs( Vek::System::currentTime() );
      for( U16 fifo = 0; fifo != fifos_.size(); ++fifo )
         if( !fifos_[ fifo ].crpsInUse.empty() )
            doFifoDmaHealthCheck( fifo );
         else if( fifos_[ fifo ].missedStop )
            doStopCrpsFifoDma( fifo );
         else
            VEK_TRACE( trace, 9, "doFifoDmaHealthCheck - skipping fifoDmaHealthCheck on fapId: ", fapId_,
               " fifoId: ", fifo, " (disabled)" );
   } );
   // A pauseEnd other than zero counts as true, so one paused FIFO is enough for the short period.
   // This stands outside onChip() to keep the timer going while the chip is absent.
   bool const pauses = std::ranges::any_of( fifos_, &Fifo::pauseEnd );
   timer_.timeMinIs( Vek::System::currentTime() + ( pauses ? pausePollPeriod : healthCheckPollPeriod ) );
}

void FifoDmaFapSm::dumpRegisters() {
   VEK_TRACE( trace, 7, "FifoDmaFapSm::dumpRegisters fapId: ", fapId_ );
   onChip( "dumpRegisters", [ this ] {
      for( U16 fifo = 0; fifo != fifos_.size(); ++fifo )
         channel( fifo ).dumpRegisters();
   } );
}

// The arguments have to follow the order in the log's format: status word, FIFO, FAP name.
void FifoDmaFapSm::logDmaError( U32 dmaStat, U16 fifo ) {
   Vek::log( KORA_COUNTER_DMA_ERROR, dmaStat, fifo, fapName_ );
   dmaStatErrorsInc( 1 );
   timestampLastDmaStatErrorIs( Vek::System::currentTime() );
}

void FifoDmaFapSm::doFifoDmaHealthCheck( U16 fifo ) {
   // A paused channel has its abort bit set on purpose and would fail the tests below, so it is
   // only asked whether it can start now.
   if( fifos_[ fifo ].pauseEnd ) {
      doStartCrpsFifoDma( fifo );
      return;
   }
   FifoDmaChannel dma = channel( fifo );
   CmicFifoRdDmaStat::WithStorage status( fapRev_.chipType() );
   U32 const dmaStat = *status.data() = dma.status();
   if( !dma.isSet( ring( fifo ) ) ) { // it has missed its start, or a part of it
      logDmaError( dmaStat, fifo );
      doStartCrpsFifoDma( fifo );
      return;
   }
   if( ( dmaStat == 0 || dmaStat == ~0u ) && !inSimulation() )
      return; // that is no chip speaking
   VEK_TRACE( trace, 9, "dmaStatError dmaStat: ", dmaStat, ", active: ", status.active(), ", error: ", status.error(),
      ", aborted: ", status.aborted() );
   VEK_TRACE( trace, 9, "dmaStatSoftError dmaStat: ", dmaStat, ", hostmemOverflow: ", status.hostmemOverflow(),
      ", hostmemTimeout: ", status.hostmemTimeout(), ", sbusackTimeout: ", status.sbusackTimeout() );
   // Hard errors come first: a status with both kinds is counted as one hard error. In simulation
   // this branch is taken whatever the status says.
   if( !status.active() || status.error() || status.aborted() || inSimulation() ) {
      dma.dumpRegisters();
      logDmaError( dmaStat, fifo );
   } else if( status.hostmemOverflow() || status.hostmemTimeout() || status.sbusackTimeout() ) {
      VEK_TRACE( trace, 2, "doFifoDmaHealthCheck soft error detected in fapId: ", fapId_, ", fifoId: ", fifo,
         ", dmaStat: ", dmaStat );
      dmaStatSoftErrorsInc( 1 );
      timestampLastDmaStatSoftErrorIs( Vek::System::currentTime() );
   }
   // Clears the host memory bits, so that the next check counts only a new overflow or timeout.
   dma.clearErrors();
}

} // namespace KoraCounters
