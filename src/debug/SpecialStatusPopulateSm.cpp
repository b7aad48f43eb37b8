/*
 * Turns sums of debug counters into what other parts of the system read. The constructor hangs a
 * callback on each sink it serves, and each sum then goes through it to an ...Is method or a
 * counter table. Beside that, watches on chip names, slots and card data run handleFapInfo and
 * forgetGoneChips, which give chips their first entries and clear old ones. A full LEM takes a
 * longer way: mactCamEntriesIs writes status_, the watch there calls handleMactCamEntries, and
 * lemFull_ gathers the full chips, so that only a change for the whole switch is told.
 */
#include "debug/SpecialStatusPopulateSm.h"

#include "debug/SpecialTrace.h"
#include "flitlogger/Flitlogger.h"
#include "kora/Presence.h"

namespace KoraCounters {

using namespace Hardware::Kora;
using Flitlogger::defaultFlitloggerHandle;
using Uxo::Counters::FapInfoDir;

namespace {

constexpr U64 lemCamSize = 32;

// tellLemFull logs this or the next one for the switch as a whole, so neither text names a chip;
// the FLIT lines do.
Vek::LogHandle const lemFull( "KORA_ROUTING_LEM_RESOURCE_FULL", Vek::logError,
   "Hardware resources are insufficient to program all mac and host route entries",
   "The switch is unable to program all mac and host route entries due to insufficient hardware resources.",
   "Reconfigure your network to reduce the number of mac and host route entries in the switch.", 0.0, 1.0, 0 );

Vek::LogHandle const lemNormal( "KORA_ROUTING_LEM_RESOURCE_NORMAL", Vek::logError,
   "All mac and host route entries are programmed in hardware",
   "The switch was able to program all the mac and host route entries in hardware.", Vek::NoActionRequired, 0.0, 1.0,
   0 );

} // namespace

// Members are made in the order of their declaration: the counters and lemFull_ come before the
// watches, and so exist before a handler can use them.
SpecialStatusPopulateSm::SpecialStatusPopulateSm( Vek::Ptr<FapInfoDir const> const & fapInfoDir,
   Vek::Ptr<Uxo::Counters::Status> const & status, Vek::Ptr<Status const> const & koraStatus,
   Vek::Ptr<SpecialDebugCounters> const & specialDebugCounters, Vek::Ptr<L3Counters::LemCounter> const & lemCounter,
   Vek::Ptr<Qos::HwCounter> const & qosHwCounter,
   Vek::Ptr<KoraLibCounters::IpsecEngineDebugCounter> const & ipsecEngineDebugCounter,
   Vek::Ptr<IreEventorCounterTable> const & ireEventorCounterTable,
   Vek::Ptr<FapIngressBwCounter> const & fapIngressBwCounters )
   : lemCounter_( lemCounter ),
     qosHwCounter_( qosHwCounter ),
     ipsecEngineDebugCounter_( ipsecEngineDebugCounter ),
     ireEventorCounterTable_( ireEventorCounterTable ),
     fapIngressBwCounters_( fapIngressBwCounters ),
     koraStatus_( koraStatus, this,
        { { Status::fapNameAttr, &SpecialStatusPopulateSm::handleFapInfo },
           { Status::fapNameAttr, &SpecialStatusPopulateSm::forgetGoneChips },
           { Status::slotInfoAttr, &SpecialStatusPopulateSm::forgetGoneChips } } ),
     status_( status, this,
        { { Uxo::Counters::Status::mactCamEntriesCountAttr, &SpecialStatusPopulateSm::handleMactCamEntries } } ),
     fapInfoDir_( fapInfoDir, this, &SpecialStatusPopulateSm::handleFapInfo ) {
   VEK_TRACE( specialTrace, 8, "SpecialStatusPopulateSm::handleInitialized" );
   for( auto const & [ fapId, count ] : status->mactCamEntriesCount() )
      handleMactCamEntries( fapId ); // the last agent may have found its table full
   forgetGoneChips();                // they went while there was no agent
   // If the loop found a full chip, handleMactCamEntries has told it already. With none full it
   // saw no change, so an old lemOverflow would stay set.
   if( lemFull_.empty() && lemCounter_->lemOverflow() )
      tellLemFull(); // it died before it took that back
   // The name is dropped, as no family has more than one entry for any of these sinks. The inner
   // lambda keeps its own copy of callback, which is gone after this call.
   auto const take = [ & ]( SpecialSink sink, auto const & callback ) {
      specialDebugCounters->callback[ sink ] = [ callback ]( Vek::String const &, U32 fapId, U64 sum,
                                                  Vek::Seconds time ) { callback( fapId, sum, time ); };
   };
   take( rqpDiscards_, [ this ]( U32 fapId, U64 sum, Vek::Seconds time ) { rqpDiscardsIs( fapId, sum, time ); } );
   take(
      mactCamEntries_, [ this ]( U32 fapId, U64 sum, Vek::Seconds time ) { mactCamEntriesIs( fapId, sum, time ); } );
   take( ecnMarks_, [ this ]( U32 fapId, U64 sum, Vek::Seconds time ) { ecnCounterIs( fapId, sum, time ); } );
   // Support is asked anew with each sum, before the pointer, which may be null, is used.
   take( ipsecInput_, [ koraStatus, ipsecEngineDebugCounter ]( U32 fapId, U64 sum, Vek::Seconds ) {
      if( koraStatus->ipsecSupported() )
         ipsecEngineDebugCounter->ipsecEngineCounterIs( { fapId, sum } );
   } );
   take( ireEventor_, [ ireEventorCounterTable ]( U32 fapId, U64 sum, Vek::Seconds ) {
      ireEventorCounterTable->ireEventorCounterIs( { { fapId }, sum } );
   } );
   // core is captured by value, so each of the four callbacks keeps its own.
   for( U32 const core : { 0, 1 } ) {
      take( core ? enqueuedBytesOfCore1_ : enqueuedBytesOfCore0_, [ this, core ]( U32 fapId, U64 sum, Vek::Seconds ) {
         ingressBytesIs( fapId, core, &IngressBwCounter::enqueuedBytes, sum );
      } );
      take(
         core ? discardedBytesOfCore1_ : discardedBytesOfCore0_, [ this, core ]( U32 fapId, U64 sum, Vek::Seconds ) {
            ingressBytesIs( fapId, core, &IngressBwCounter::discardedBytes, sum );
         } );
   }
}

// ---- Sums ----

void SpecialStatusPopulateSm::rqpDiscardsIs( U32 fapId, U64 sum, Vek::Seconds time ) {
   // With 100 stored, a sum of 40 after a clear changes neither count nor time; the next one to be
   // stored is 101 or more.
   if( sum <= status_->rqpDiscardsCount( fapId ) ) // it only grows, also when somebody clears the counters
      return;
   status_->rqpDiscardsCountIs( fapId, sum );
   status_->rqpDiscardsLastOccurredIs( fapId, time );
}

// A level may fall as well as rise, so any difference is stored, and the time is that of the last
// change.
void SpecialStatusPopulateSm::mactCamEntriesIs( U32 fapId, U64 sum, Vek::Seconds time ) {
   if( sum == status_->mactCamEntriesCount( fapId ) )
      return;
   status_->mactCamEntriesCountIs( fapId, sum );
   status_->mactCamEntriesLastOccurredIs( fapId, time );
}

void SpecialStatusPopulateSm::ecnCounterIs( U32 fapId, U64 sum, Vek::Seconds time ) {
   Vek::String const & fapName = koraStatus_->fapName( fapId );
   // The slice and the key both come from the name, so this sum is dropped. When the name arrives,
   // koraStatus_ calls handleFapInfo.
   if( fapName.empty() ) {
      VEK_TRACE( specialTrace, 8, "setEcnCounter fapName is empty for fapId ", fapId );
      return;
   }
   auto const slice = qosHwCounter_->sliceHwCounterIs( fapNameToLinecardName( fapName ) );
   slice->perChipCountIs( fapName )->ecnCountIs( sum );
   // Set with each sum, even an unchanged one, unlike the times of discards and MACT entries.
   slice->counterUpdateTimeIs( time );
}

// Enqueued and discarded bytes come in separate calls but share a core's entry, so it is read,
// changed in one field and written back whole. With base 8, core 1 is written under 9.
void SpecialStatusPopulateSm::ingressBytesIs( U32 fapId, U32 core, U64 IngressBwCounter::*bytes, U64 sum ) {
   SystemCoreId const base = koraStatus_->fapIdToBaseSystemCoreId( fapId );
   if( base.isNull() )
      return;
   SystemCoreId const id = base + core;
   IngressBwCounter counter = fapIngressBwCounters_->ingressBwCounter( id );
   counter.systemCoreId = id;
   counter.*bytes = sum;
   fapIngressBwCounters_->ingressBwCounterIs( counter );
}

// ---- Chips ----

void SpecialStatusPopulateSm::handleFapInfo( U32 fapId ) {
   // Runs for a new name as well as for new card data, so it may come again for the same card and
   // must then leave live counts alone.
   VEK_TRACE( specialTrace, 8, "SpecialStatusPopulateSm::handleFapInfo fapId: ", fapId );
   handleMactCamEntries( fapId );
   if( !fapInfoDir_.has( fapId ) )
      return; // it may come back
   // Who reads the registers takes note of a new card after this. All that it tells begins anew.
   bool const isNew = status_->fapInfo( fapId ).cardGenIdTime != fapInfoDir_->fapInfo( fapId ).cardGenIdTime;
   // With majorUnknown_ isTold is false for each sink, so a new card loses all that forget can
   // drop and its congestion marks go to 0. The same card keeps what its family tells.
   FapRevMajor const family = isNew ? majorUnknown_ : koraStatus_->fapRevision( fapId ).majorRev;
   forget( fapId, family );
   VEK_TRACE( specialTrace, 8, "SpecialStatusPopulateSm::handleFapEcnCounter fapId: ", fapId );
   // A chip that counts no marks, such as Jericho2, still gets its entry, with 0.
   if( !isTold( ecnMarks_, family ) )
      ecnCounterIs( fapId, 0, Vek::System::currentTime() );
   // rqpDiscardsIs refuses a sum that is not above the stored one: after 100 on the old card, the
   // new one would stay unheard up to 100.
   if( isNew ) {
      status_->rqpDiscardsCountDel( fapId );
      status_->rqpDiscardsLastOccurredDel( fapId );
   }
   VEK_TRACE( specialTrace, 8, "SpecialStatusPopulateSm::handleIreEventorCounter fapId: ", fapId );
   // forget has just deleted the entry of a new card or of a family without this sum, so that one
   // begins at 0. A Jericho2 whose card is the same keeps its count.
   if( !ireEventorCounterTable_->ireEventorCounterHas( { fapId } ) )
      ireEventorCounterTable_->ireEventorCounterIs( { { fapId }, 0 } );
}

void SpecialStatusPopulateSm::forgetGoneChips() {
   // These entries go by chip name and not by FAP number, so they need a loop of their own.
   for( auto const & [ sliceName, slice ] : qosHwCounter_->sliceHwCounter() ) {
      for( auto const & [ fapName, counter ] : slice->perChipCount() )
         if( hasLeft( *koraStatus_, fapName ) ) {
            slice->perChipCountDel( fapName );
            slice->counterUpdateTimeIs( Vek::System::currentTime() );
         }
      if( !slice->perChipCounts() )
         qosHwCounter_->sliceHwCounterDel( sliceName );
   }
   // This table serves as the list of known chips, since handleFapInfo leaves an entry here for
   // chips of every family.
   for( IreEventorCounter const & its : ireEventorCounterTable_->ireEventorCounter() )
      if( hasLeft( *koraStatus_, its.key.fapId ) )
         forget( its.key.fapId, majorUnknown_ );
}

// All but what chips of that family tell. Nobody would ever replace the rest.
void SpecialStatusPopulateSm::forget( U32 fapId, FapRevMajor family ) {
   // Discards are not dropped here: handleFapInfo deletes them, and only for a new card.
   if( !isTold( mactCamEntries_, family ) )
      status_->mactCamEntriesCountDel( fapId );
   if( !isTold( ipsecInput_, family ) && ipsecEngineDebugCounter_ )
      ipsecEngineDebugCounter_->ipsecEngineCounterDel( fapId );
   if( !isTold( ireEventor_, family ) )
      ireEventorCounterTable_->ireEventorCounterDel( { fapId } );
}

// Called at the start and for changed chips as well as for changed counts, so the FLIT lines can
// repeat while nothing has changed.
void SpecialStatusPopulateSm::handleMactCamEntries( U32 fapId ) {
   VEK_TRACE( specialTrace, 8, "SpecialStatusPopulateSm::handleMactCamEntries fapId: ", fapId );
   // Taken before the set changes, to catch the first chip that fills up and the last that
   // recovers. If chips 1 and 2 reach 32 and then both fall to 31, only the first filling and the
   // second recovery are told.
   bool const wasEmpty = lemFull_.empty();
   if( status_->mactCamEntriesCount( fapId ) == lemCamSize ) {
      FLIT( defaultFlitloggerHandle, "KORA_ROUTING_LEM_RESOURCE_FULL - fapId:", fapId );
      lemFull_.insert( fapId );
   } else {
      FLIT( defaultFlitloggerHandle, "KORA_ROUTING_LEM_RESOURCE_NORMAL - fapId:", fapId );
      lemFull_.erase( fapId );
   }
   if( lemFull_.empty() != wasEmpty )
      tellLemFull();
}

// The flag outlasts the agent and the constructor compares against it, so log and flag must change
// together.
void SpecialStatusPopulateSm::tellLemFull() {
   bool const isFull = !lemFull_.empty();
   Vek::log( isFull ? lemFull : lemNormal );
   lemCounter_->lemOverflowIs( isFull );
}

} // namespace KoraCounters
