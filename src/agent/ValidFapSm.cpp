/*
 * Joins what is known of a FAP from several sources into one decision. slotFaps_ remembers its
 * card and generation, validCopForFap_ its coprocessor, and the revision is looked up when needed.
 * The handlers update these records and then call doSetValidFap, which decides anew from all of
 * them, so the sources may speak in any order.
 */
#include "agent/ValidFapSm.h"

#include "base/AgentTrace.h"
#include "kora/Presence.h"

namespace KoraCounters {

using Hardware::Kora::CoprocessorAssociatedInfo;
using Hardware::Kora::FapId;
using Hardware::Kora::Status;
using SchanAccel::ValidCop;
using Uxo::Counters::FapInfo;

// The two maps are declared before the watches, so they exist before a handler can be called and
// outlive the watches.
ValidFapSm::ValidFapSm( Vek::Ptr<Uxo::Counters::FapInfoDir> const & dir, Vek::Ptr<Status const> const & status,
   Vek::Ptr<ValidCop const> const & cops, Vek::Ptr<CoprocessorAssociatedInfo const> const & chips )
   : fapInfoDir_( dir ),
     koraStatus_( status, this,
        { { Status::fapRevisionAttr, &ValidFapSm::handleFapRevision },
           { Status::slotInfoAttr, &ValidFapSm::handlePortMapVersion },
           { Status::portMapVersionNumberAttr, &ValidFapSm::handlePortMapVersion } } ),
     validCop_( cops, this, { { ValidCop::fapmaskAttr, &ValidFapSm::handleValidCop } } ),
     chips_( chips, this, { { CoprocessorAssociatedInfo::fapInfoAttr, &ValidFapSm::doSetValidFap } } ) {
   handleInitialized();
}

// Takes in what was told before the watches were there. While the port map is invalid the cards
// are left for handlePortMapVersion.
void ValidFapSm::handleInitialized() {
   VEK_TRACE( agentTrace, 8, "ValidFapSm::handleInitialized" );
   for( auto const & [ cop, mask ] : validCop_->fapmask() )
      handleValidCop( cop );
   if( koraStatus_->portMapValid() )
      handlePortMapVersion();
}

void ValidFapSm::handleFapRevision( FapId fap ) {
   VEK_TRACE( agentTrace, 8, "ValidFapSm::handleFapRevision" );
   doSetValidFap( fap );
}

// Records the FAPs of the cards, then decides again on the recorded ones. Records aren't erased
// here, so a FAP that has left keeps its reset count should the same card return.
void ValidFapSm::handlePortMapVersion() {
   VEK_TRACE( agentTrace, 8, "ValidFapSm::handlePortMapVersion" );
   if( !koraStatus_->portMapValid() ) {
      VEK_TRACE( agentTrace, 0, "ValidFapSm::handlePortMapVersion: the port map is being rebuilt" );
      return;
   }
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() ) {
      if( slot.numChips > koraStatus_->maxFapsPerSlot() )
         VEK_TRACE(
            agentTrace, 0, "ValidFapSm::handlePortMapVersion: ", name, " tells of ", slot.numChips, " chips" );
      for( FapId const fap : fapsOfSlot( *koraStatus_, slot ) ) {
         if( hasLeft( *koraStatus_, fap ) )
            continue;
         FapInfo const fromCard{ .fapId = fap, .cardGenIdTime = slot.cardGenIdTime };
         // try_emplace leaves an existing record alone, and with it resets and generation. Only
         // another cardGenIdTime replaces it and starts both afresh.
         SlotFap & its = slotFaps_.try_emplace( fap, SlotFap{ fromCard } ).first->second;
         if( its.info.cardGenIdTime != slot.cardGenIdTime )
            its = { fromCard };
      }
   }
   for( auto const & [ fap, its ] : slotFaps_ )
      doSetValidFap( fap );
}

// Compares the new mask with what is recorded for this coprocessor: with FAPs 0 and 1 recorded and
// a mask of 1 and 2, 0 is released, 2 joins and 1 isn't touched.
void ValidFapSm::handleValidCop( U32 cop ) {
   VEK_TRACE( agentTrace, 8, "ValidFapSm::handleValidCop copId:", cop );
   auto const mask = validCop_->fapmask( cop ); // empty once the coprocessor has gone
   for( auto const & [ fap, its ] : Vek::Walk( validCopForFap_ ) )
      if( its == cop && !mask.has( fap ) ) {
         validCopForFap_.erase( fap );
         doSetValidFap( fap );
      }
   for( FapId const fap : mask ) {
      auto const [ recorded, joined ] = validCopForFap_.try_emplace( fap, cop );
      // A FAP must be gone from the mask of one coprocessor before another one claims it;
      // otherwise the recorded number differs and this fails.
      VEK_ASSERT( recorded->second == cop, "assume a FAP can have at most 1 coprocessor" );
      if( joined )
         doSetValidFap( fap );
   }
}

void ValidFapSm::doSetValidFap( FapId fap ) {
   VEK_TRACE( agentTrace, 8, "ValidFapSm::doSetValidFap fapId:", fap );
   auto const inSlot = slotFaps_.find( fap );
   if( inSlot != slotFaps_.end() && chips_->fapInfoHas( fap ) ) {
      auto & [ info, known ] = inSlot->second;
      U64 const genId = chips_->fapInfo( fap ).genId;
      // The first generation told counts as no change: none, 5, 5, 6 adds 0, 0 and 1. A higher
      // count makes the directory entry a different one.
      info.resets += known.value_or( genId ) != genId;
      known = genId;
   }
   // The test against end() must stand before the use of inSlot->second, which relies on the short
   // circuit.
   bool const valid = validCopForFap_.contains( fap ) && !koraStatus_->fapRevision( fap ).isFapRevUnknown()
      && inSlot != slotFaps_.end() && !hasLeft( *koraStatus_, fap ) && inSlot->second.info != FapInfo{};
   VEK_TRACE( agentTrace, 0, "ValidFapSm::doSetValidFap( ", fap, " ) - ", valid ? "true" : "false" );
   if( valid )
      fapInfoDir_->fapInfoIs( inSlot->second.info );
   else
      fapInfoDir_->fapInfoDel( fap );
}

} // namespace KoraCounters
