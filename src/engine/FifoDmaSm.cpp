#include "engine/FifoDmaSm.h"

#include "env/Env.h"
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
     fifoDmaConfig_( config, this, { { FifoDmaConfig::fifoDmaFapConfigAttr, &FifoDmaSm::handleFapConfig } } ) {
   VEK_TRACE( trace, 5, "FifoDmaSm::handleInitialized" );
   for( auto const & [ fap, fapConfig ] : config->fifoDmaFapConfig() )
      handleFapConfig( fap );
}

void FifoDmaSm::handleFapConfig( FapId fap ) {
   VEK_TRACE( trace, 5, "FifoDmaSm::handleFapConfig fapId: ", fap );
   auto const config = fifoDmaConfig_->fifoDmaFapConfig( fap );
   if( !config ) {
      fifoDmaStatus_->fifoDmaFapStatusDel( fap );
      fifoDmaFapSmDel( fap );
      return;
   }

   Vek::String const slotName = slotNameForFap( fap );
   auto const slotInfo = koraStatus_->slotInfo( slotName );
   Vek::String const fapName = koraStatus_->fapName( fap );
   VEK_ASSERT( !fapName.empty(), "fapName not found for ", fap );
   VEK_ASSERT( slotInfo.slotState == Hardware::Kora::slotStateInitialized_, "linecard ", slotName, " not active" );
   auto const cellConfig = sliceConfig_->cellConfig( slotName );
   VEK_ASSERT( cellConfig, "cellConfig for ", slotName, " not found" );
   auto const fapConfig = cellConfig->fapConfig( fapName );
   VEK_ASSERT( fapConfig, "fapConfig not found for ", fapName );
   auto const fapRev = koraStatus_->fapRevision( fap );
   VEK_ASSERT( !fapRev.isFapRevUnknown(), "fap: ", fap );

   auto const status = Vek::make<FifoDmaFapStatus>( fap );
   fifoDmaFapSmIs( fap,
      Vek::make<FifoDmaFapSm>( fap, fapName, fapRev, config, status, bypassHardware_, setupChipHamImpl( *fapConfig ),
         koraStatus_->maxFapsPerSlot(), slotName, fap - slotInfo.firstFapId ) );
   fifoDmaStatus_->fifoDmaFapStatusIs( status );
}

Vek::String FifoDmaSm::slotNameForFap( FapId fap ) const {
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      if( slot.slotType == Hardware::Kora::linecardSlot && fap >= slot.firstFapId
         && fap < slot.firstFapId + slot.numChips )
         return name;
   VEK_FATAL( "Unknown slotName for fapId: ", fap );
}

Vek::Ptr<Fru::HamImpl> FifoDmaSm::setupChipHamImpl( Hardware::Kora::FapConfig const & fapConfig ) const {
   auto const pci = fapConfig.pciHam()->hamImpl().cast<Fru::PciHamImpl>();
   VEK_ASSERT( pci || inSimulation(), "Invalid hamImpl" );
   if( pci )
      pci->terminateOnHardwareRemovalIs( false );
   return pci;
}

} // namespace KoraCounters
