/*
 * Gathers register blocks in one download request and has them written together. An interrupt is
 * matched with a table by its number and the chip's revision, while the timer goes through all
 * chips with a fixed list of tables. Both hand table makers to request(), which adds the blocks,
 * and end with download(), which issues the request and empties it. So each reaction starts from
 * an empty request, and handleInterrupt can tell by one that is still empty that nothing matched.
 */
#include "crps/CrpsInterruptSm.h"

#include "flitlogger/Flitlogger.h"
#include "vek/Trace.h"

#include <algorithm>

namespace KoraCounters {

using namespace Hardware::Kora;
using Hardware::CrpsExpansionMapMem;
using Hardware::EtppcLatencyProfileTable;
using ::Kora::Interrupts::KoraInterruptData;
using ::Kora::Interrupts::KoraInterruptId;
using SchanAccelShadow::RegId;

namespace {

Vek::Trace trace( "CrpsInterruptSm" );

// A row applies only if both the revision and one of its two interrupts match. The factory below
// also subscribes from these rows, so a new row needs no further registration to be heard of.
constexpr struct {
   FapRevMajor major;
   KoraInterruptId interrupts[ 2 ];
   std::shared_ptr<AsicUtils::ChipAsicBase> ( *table )( Hardware::ChipType type, U8 variant );
} tablesForInterrupt[] = {
   { majorJericho2_, { 80905, 80906 }, EtppcLatencyProfileTable::makeAsicUtilsObjFunc },
   { majorJericho2_, { 81316, 81317 }, CrpsExpansionMapMem::makeAsicUtilsObjFunc },
   { majorJericho2c_, { 90863, 90864 }, EtppcLatencyProfileTable::makeAsicUtilsObjFunc },
   { majorJericho2c_, { 91274, 91275 }, CrpsExpansionMapMem::makeAsicUtilsObjFunc },
   { majorQumran2a_, { 110528, 110529 }, EtppcLatencyProfileTable::makeAsicUtilsObjFunc },
   { majorQumran2a_, { 111163, 111164 }, CrpsExpansionMapMem::makeAsicUtilsObjFunc },
};

// Used twice: the timer refreshes only chips of these revisions, and handleInterrupt takes a
// revision that isn't here for one without rows in tablesForInterrupt. So both must name the same
// revisions.
constexpr FapRevMajor refreshedMajors[] = { majorJericho2_, majorJericho2c_, majorQumran2a_ };

// None of these tables has a row in tablesForInterrupt, so the timer is the only one here to
// request them.
constexpr decltype( tablesForInterrupt[ 0 ].table ) refreshedTables[] = {
   Hardware::CrpsTypeMapMem::makeAsicUtilsObjFunc,
   Hardware::ErppCounterTypeTable::makeAsicUtilsObjFunc,
   Hardware::ErppOutlifProfileToCounterProfileTable::makeAsicUtilsObjFunc,
   Hardware::IppcMapStatisticObject::makeAsicUtilsObjFunc,
};

} // namespace

// Subscribes to the interrupts of all revisions, whatever chips are present. Which of them mean
// something on a given chip is decided in handleInterrupt.
Vek::Ptr<CrpsInterruptSm::AgentInterruptData> CrpsInterruptSm::agentInterruptDataFactory() {
   auto const data = Vek::make<AgentInterruptData>( "CrpsInterruptData" );
   for( auto const & row : tablesForInterrupt )
      for( KoraInterruptId const interrupt : row.interrupts )
         data->interruptIs( interrupt, true );
   return data;
}

CrpsInterruptSm::CrpsInterruptSm( Vek::Ptr<KoraCmdletRequiredStatus const> const & koraCmdletRequiredStatus,
   Vek::Ptr<AgentInterruptData const> const & agentInterruptData,
   Vek::Ptr<SchanAccelShadow::DownloadRequest> const & downloadRequest )
   : koraCmdletRequiredStatus_( koraCmdletRequiredStatus ),
     downloadRequest_( downloadRequest ),
     agentInterruptData_( agentInterruptData, this,
        { { AgentInterruptData::interruptLastReportedTimeAttr, &CrpsInterruptSm::handleInterrupt } } ),
     timer_( Vek::activityManager().clock(), this, &CrpsInterruptSm::handleTimer ) {
   VEK_TRACE( trace, 0, "CrpsInterruptSm::handleInitialized" );
   // The first refresh comes a whole period after the start.
   timer_.timeMinIs( Vek::System::currentTime() + timerPeriod );
}

void CrpsInterruptSm::handleInterrupt( KoraInterruptData const & key ) {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleInterrupt" );
   VEK_TRACE( trace, 0, "CrpsInterruptSm::handleInterrupt fapName: ", key.fapName, " intrId: ", key.interruptId );
   if( agentInterruptData_->interruptLastReportedTime( key ) == 0 ) {
      VEK_TRACE( trace, 2, "handleInterrupt interruptData is being removed from the collection, ignore this" );
      return;
   }
   FapId const fap = koraCmdletRequiredStatus_->fapIdForFapName( key.fapName );
   if( fap.isNull() ) {
      VEK_TRACE( trace, 1, "handleInterrupt Received interrupt with invalid fapName: ", key.fapName );
      return;
   }
   auto const info = koraCmdletRequiredStatus_->fapInfo( fap );
   // For example, 81317 on a majorJericho2_ chip selects CrpsExpansionMapMem, but on a
   // majorQumran2a_ chip no row matches, and the request stays empty. The checks after the loop
   // only trace why.
   for( auto const & row : tablesForInterrupt )
      if( row.major == info.fapRevision.majorRev
         && ( row.interrupts[ 0 ] == key.interruptId || row.interrupts[ 1 ] == key.interruptId ) )
         request( info, row.table );
   if( std::ranges::find( refreshedMajors, info.fapRevision.majorRev ) == std::end( refreshedMajors ) )
      VEK_TRACE( trace, 1, "CrpsInterruptSm::handleInterrupt no list of interrupts found for fapRevMajor: ",
         info.fapRevision.majorRev );
   else if( !downloadRequest_->regBlockIds() )
      VEK_TRACE( trace, 1, "CrpsInterruptSm::handleInterrupt no tables found for interrupt: ", key.interruptId,
         ", for fapRevMajor: ", info.fapRevision.majorRev );
   download( "handleInterrupt" );
}

void CrpsInterruptSm::handleTimer() {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleTimer" );
   VEK_TRACE( trace, 2, "CrpsInterruptSm::handleTimer" );
   for( auto const & [ fap, info ] : koraCmdletRequiredStatus_->fapInfo() ) {
      VEK_TRACE(
         trace, 2, "CrpsInterruptSm::handleTimer fapId: ", fap, ", fapRevMajor: ", info.fapRevision.majorRev );
      for( FapRevMajor const major : refreshedMajors )
         if( major == info.fapRevision.majorRev )
            for( auto const table : refreshedTables )
               request( info, table );
   }
   download( "handleTimer" );
   // Each run sets the time of the next one, counted from its own end.
   timer_.timeMinIs( Vek::System::currentTime() + timerPeriod );
}

// Adds a block for each variant of the table on each core: 2 variants on a chip with 2 cores make
// 4 calls of regBlockIdIs. The number of variants is asked of variant 0, as a table object is
// needed to ask at all. Nothing is written before download().
void CrpsInterruptSm::request( FapInfo const & fap, TableMaker maker ) {
   VEK_TRACE( trace, 2, "generateRegBlockIds fapId: ", fap.fapId );
   Hardware::ChipType const type = fap.fapRevision.chipType();
   U32 const variants = maker( type, 0 )->tableVariantCount( type, 0 );
   for( U32 variant = 0; variant < variants; ++variant ) {
      auto const table = maker( type, static_cast<U8>( variant ) );
      for( U32 core = 0; core < fap.numCores; ++core ) {
         RegId block{ .fapId = fap.fapId, .isTable = table->isTable() };
         bool const success = table->getSchanAddress( core, 0, 0, block.address, block.accessType, block.dstBlock );
         VEK_ASSERT(
            success, "Failed to getSchanAddress for identifier: ", core, " chipType: ", fap.fapRevision.chipType() );
         // The lookup serves to find the access type and the destination block. Its address is
         // replaced, so that the request covers the whole block and not a single place in it.
         block.address = RegId::wholeBlock;
         VEK_TRACE( trace, 5, "generateRegBlockIds adding regBlockId with accType: 0x", Vek::hex( block.accessType ),
            " dstBlk: 0x", Vek::hex( block.dstBlock ) );
         downloadRequest_->regBlockIdIs( block );
      }
   }
}

void CrpsInterruptSm::download( char const * reaction ) {
   for( RegId const & block : downloadRequest_->regBlockId() )
      VEK_TRACE( trace, 5, reaction, " Issuing SchanAccelShadow download request for fapId: ", block.fapId,
         " accType: 0x", Vek::hex( block.accessType ), " dstBlk: 0x", Vek::hex( block.dstBlock ) );
   if( downloadRequest_->regBlockIds() )
      downloadRequest_->blockDownloadVersionInc( 1 ); // the shadow takes the blocks inside this call
   // Blocks left here would be written again by the next reaction, and would hide from
   // handleInterrupt that it found no table.
   downloadRequest_->regBlockIdDelAll();
}

} // namespace KoraCounters
