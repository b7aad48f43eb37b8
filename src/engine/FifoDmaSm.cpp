/*
 * Makes a FifoDmaFapSm for a requested chip once its slot is ready, and takes it away when the
 * request goes. The watch on the configuration and the constructor's loop both lead to
 * handleFapConfig, which has makeFapSm gather what the platform knows about the chip and then
 * publishes the status. A request that can't be met yet is marked by nothing but its missing
 * status: handleTimer looks for those and tries them again.
 */
#include "engine/FifoDmaSm.h"

#include "engine/ChipAccess.h"
#include "flitlogger/Flitlogger.h"
#include "vek/Env.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::FapId;

namespace {
Vek::Trace trace( "FifoDmaSm" );
}

FifoDmaSm::FifoDmaSm( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig, Vek::Ptr<FifoDmaConfig const> const & config,
   Vek::Ptr<FifoDmaStatus> const & status, Vek::Ptr<Hardware::Kora::BypassHardware const> const & bypassHardware )
   : koraStatus_( koraStatus ),
     sliceConfig_( sliceConfig ),
     fifoDmaStatus_( status ),
     bypassHardware_( bypassHardware ),
     timer_( Vek::activityManager().clock(), this, &FifoDmaSm::handleTimer ),
     fifoDmaConfig_( config, this, { { FifoDmaConfig::fifoDmaFapConfigAttr, &FifoDmaSm::handleFapConfig } } ) {
   VEK_TRACE( trace, 5, "FifoDmaSm::handleInitialized" );
   // Requests that are there already are dealt with at once. This stands in the body because
   // handleFapConfig needs all the members set.
   for( auto const & [ fap, fapConfig ] : config->fifoDmaFapConfig() )
      handleFapConfig( fap );
}

void FifoDmaSm::handleFapConfig( FapId fap ) {
   VEK_TRACE( trace, 5, "FifoDmaSm::handleFapConfig fapId: ", fap );
   if( !fifoDmaConfig_->fifoDmaFapConfigHas( fap ) ) {
      // The answer goes first, so that no status is left without a machine behind it.
      fifoDmaStatus_->fifoDmaFapStatusDel( fap );
      fifoDmaFapSmDel( fap );
      return;
   }
   auto const status = Vek::make<FifoDmaFapStatus>( fap );
   if( auto const fapSm = makeFapSm( fap, status ) ) {
      fifoDmaFapSmIs( fap, fapSm );
      // Published last: by now the machine that was given this status in its constructor exists
      // and is stored.
      fifoDmaStatus_->fifoDmaFapStatusIs( status );
   } else
      timer_.timeMinIs( Vek::System::currentTime() + retryPeriod );
}

void FifoDmaSm::handleTimer() {
   // Whatever fails again sets the timer anew in handleFapConfig. Once each request has its
   // status, nothing sets it any more.
   for( auto const & [ fap, config ] : fifoDmaConfig_->fifoDmaFapConfig() )
      if( !fifoDmaStatus_->fifoDmaFapStatusHas( fap ) )
         handleFapConfig( fap );
}

// Null: the platform hasn't all in place that this takes.
Vek::Ptr<FifoDmaFapSm> FifoDmaSm::makeFapSm( FapId fap, Vek::Ptr<FifoDmaFapStatus> const & status ) const {
   Vek::String const slotName = slotNameForFap( fap );
   auto const slotInfo = koraStatus_->slotInfo( slotName );
   Vek::String const fapName = koraStatus_->fapName( fap );
   auto const fapRev = koraStatus_->fapRevision( fap );
   auto const fapConfig = sliceConfig_->fapConfig( slotName, fapName );
   if( slotInfo.slotState != Hardware::Kora::slotStateInitialized_ || !fapConfig || fapRev.isFapRevUnknown() ) {
      VEK_TRACE( trace, 1, "FifoDmaSm::handleFapConfig fapId: ", fap, " slotName: ", slotName, " not active" );
      return nullptr;
   }
   // The last argument is the chip's number within its slot: chip 6 in a slot that begins with 4
   // gets 2.
   return Vek::make<FifoDmaFapSm>( fap, fapName, fapRev, fifoDmaConfig_->fifoDmaFapConfig( fap ), status,
      bypassHardware_, setupChipHamImpl( *fapConfig ), sliceConfig_, koraStatus_->maxFapsPerSlot(), slotName,
      fap - slotInfo.firstFapId );
}

Vek::String FifoDmaSm::slotNameForFap( FapId fap ) const {
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      for( FapId const its : fapsOfSlot( *koraStatus_, slot ) )
         if( its == fap ) {
            VEK_TRACE( trace, 9, "slotNameForFap slotName, ", name, ", found for for fapId: ", fap );
            return name;
         }
   return {};
}

Vek::Ptr<Fru::HamImpl> FifoDmaSm::setupChipHamImpl( Hardware::Kora::FapConfig const & fapConfig ) const {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "setupChipHamImpl" );
   auto const chip = chipHamImpl( *fapConfig.pciHam() );
   // Only a simulation may go on without access to the chip.
   VEK_ASSERT( chip || inSimulation(), "Invalid hamImpl" );
   return chip;
}

} // namespace KoraCounters
