/*
 * Keeps a Plinx table of the longest size last reported for a queue, by FAP, core and queue
 * number, with the time of the report. While the table is mounted, updateCounters() writes the
 * reports, and a change of slots or port map runs handlePortMapVersion(), which deletes entries of
 * chips that are gone or replaced. Setup runs the same handler for entries the table may already
 * hold.
 */
#include "queue/MaxQueueSizeCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"
#include "kora/CrpsIndex.h"
#include "kora/Presence.h"
#include "plinx/Mount.h"
#include "vek/Loop.h"

namespace KoraCounters {

using Hardware::Kora::MaxQueueSizeCounterTable;

namespace {
Vek::Trace trace( "MaxQueueSizeCounterControlSm" );
}

MaxQueueSizeCounterControlSm::MaxQueueSizeCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common ),
     koraStatus_( common->koraStatus(), this,
        { { Hardware::Kora::Status::slotInfoAttr, &MaxQueueSizeCounterControlSm::handlePortMapVersion },
           { Hardware::Kora::Status::portMapVersionNumberAttr,
              &MaxQueueSizeCounterControlSm::handlePortMapVersion } } ) {
   VEK_TRACE( trace, 1, "MaxQueueSizeCounterControlSm::", "handleInitialized" );
   handleInitialized( features );
}

void MaxQueueSizeCounterControlSm::setupCounterMemory() {
   VEK_TRACE( trace, 1, "MaxQueueSizeCounterControlSm::", "setupCounterMemory",
      " mounting Plinx table on path: ", Catalogue::longestQueues.folder() );
   plinxTable_ = mountTable<MaxQueueSizeCounterTable>(
      commonSmInfo()->entityManager(), Catalogue::longestQueues, VekPlinx::writer, 256 );
   cards_.writerIs( "KoraCounters/cardsOfLongestQueues" );
   cards_.resize( koraStatus_->maxFapsInSystem() );
   // Comes last: the handler returns if there is no table, and it indexes cards_ by FAP, so that
   // must have its size.
   handlePortMapVersion();
}

void MaxQueueSizeCounterControlSm::cleanupCounterMemory() {
   VEK_TRACE( trace, 1, "cleanupCounterMemory" );
   // Goes before the unmount, so that a later report or port map finds null and stays away from
   // the table. cards_ keeps its times for the next setup.
   plinxTable_ = nullptr;
   VekPlinx::unmountTable( commonSmInfo()->entityManager(), Catalogue::longestQueues );
}

void MaxQueueSizeCounterControlSm::updateCounters(
   FeatureId, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   if( !plinxTable_ ) {
      FLIT( Flitlogger::defaultFlitloggerHandle,
         "MaxQueueSizeCounterControlSm::updateCounters() Counter table does not exist for featureId ",
         U32{ FlexCounters::MaxQueueSize_ } );
      return;
   }
   U32 const voq = Hardware::Kora::IngressMaxQueueSizeCrpsIndex( counterHwAddr );
   VEK_TRACE( trace, 8, "MaxQueueSizeCounterControlSm::", "updateCounters", ", got fapId ", fap, ", coreId ", core,
      ", hwAddr ", counterHwAddr, ", packets ", packets, ", octets ", octets );
   U64 const microseconds = static_cast<U64>( Vek::System::currentTimeUtc() * 1e6 );
   plinxTable_->entryIs( { { fap, core, voq }, static_cast<U32>( packets ), microseconds } );
}

void MaxQueueSizeCounterControlSm::handlePortMapVersion() {
   VEK_TRACE( trace, 1, "MaxQueueSizeCounterControlSm::", "handlePortMapVersion",
      " portMapVersionNumber: ", koraStatus_->portMapVersionNumber() );
   if( !plinxTable_ )
      return;
   std::map<U32, F64> cards;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      for( FapId const fap : fapsOfSlot( *koraStatus_, slot ) )
         cards[ fap ] = slot.cardGenIdTime;
   // Zero means that no time was recorded, which is no replacement. With 100 recorded, a card that
   // now says 250 is another one; a FAP that isn't mapped is left to hasLeft().
   auto const isReplaced = [ & ]( U32 fap ) {
      auto const now = cards.find( fap );
      return now != cards.end() && cards_[ fap ] && cards_[ fap ] != now->second;
   };
   // The bound is checked first, so that a key with a FAP number beyond it is deleted without
   // being looked up in cards_.
   for( auto const & entry : plinxTable_->entry() )
      if( U32 const fap = entry.key.fapId;
          fap > FapId::bounds.max || hasLeft( *koraStatus_, fap ) || isReplaced( fap ) ) {
         VEK_TRACE( trace, 8, "handlePortMapVersion", " deleting counter entry, fapId ", fap, ", coreId ",
            entry.key.coreId, ", voqId ", entry.key.voqId );
         plinxTable_->entryDel( entry.key );
      }
   // Only now, as the loop above compares with the old times. A FAP without a card keeps its time,
   // so a different card that comes later is still noticed.
   for( auto const & [ fap, time ] : cards )
      cards_.is( fap, time );
}

} // namespace KoraCounters
