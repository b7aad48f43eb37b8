/*
 * Reports queue sizes to a MaxQueueSizeCounterControlSm and reads the table of maxima back from
 * shared memory. Between the reports it moves cards in and out, sometimes while the control object
 * is gone, so the next one has to work out from the chip state which entries to drop.
 */
#include "queue/MaxQueueSizeCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "plinx/Mount.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

namespace {

using namespace KoraCounters;
using Hardware::Kora::MaxQueueSizeCounterTable;
using Vek::make;

} // namespace

// The last maximum of each queue is there until its chip has gone, also if the agent wasn't there then.
TEST( MaxQueueSize, isShownAsLongAsTheChipIsThere ) {
   SharedRoot const root;
   Hardware::Kora::SystemLimits::instance()->totalVoqsIs( 8192 );
   auto const common = make<FlexCounterCommonSmInfo>();
   common->entityManagerIs( make<Keldo::EntityManager>() );
   auto const chips = make<Hardware::Kora::Status>();
   common->koraStatusIs( chips );
   auto const portMapChanges = [ & ] { chips->portMapVersionNumberInc( 1 ); };
   chips->portMapValidIs( true );
   chips->maxFapsInSystemIs( 6 );
   // One FAP to a slot, so a card's FAP number is also the number of its slot.
   chips->maxFapsPerSlotIs( 1 );
   auto cardIs = [ &, time = 0.0 ]( U32 fap, bool there ) mutable {
      Hardware::Kora::SlotInfo slot;
      slot.slotType = Hardware::Kora::linecardSlot;
      slot.numChips = 1;
      // The clock belongs to the lambda and goes up with each card put in, so two cards in one
      // slot differ in time even if nobody saw the slot empty.
      slot.cardGenIdTime = there ? ++time : Vek::never;
      slot.firstFapId = fap;
      slot.slotState = there ? Hardware::Kora::slotStateInitialized_ : Hardware::Kora::slotStateAbsent_;
      chips->slotInfoIs( Vek::format( "Linecard%u", fap ), slot );
      if( there )
         chips->fapNameIs( fap, Vek::format( "Fap%u/0", fap ) );
      else
         chips->fapNameDel( fap );
   };
   for( U32 const fap : { 3, 4, 5 } )
      cardIs( fap, true );
   auto const engines = make<Hardware::Kora::CounterEngineStatus>();
   Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressVoq_, 0 } };
   auto const allocation = make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
   allocation->featureIdIs( FlexCounters::MaxQueueSize_ );

   auto sm = make<MaxQueueSizeCounterControlSm>( engines, common );
   auto const report = [ & ]( U32 fap, U32 voq, U64 size ) {
      sm->updateCounters( FlexCounters::MaxQueueSize_, fap, 1, voq, size, 0 );
   };
   report( 3, 100, 1 ); // too early
   engines->sourceAllocationInfoIs( allocation );
   for( U32 const fap : { 3, 4, 5 } ) {
      report( fap, 8191, 7 );
      // Replaces the 7. The map below holds U32, so 2^32 + 3 is shown as 3.
      report( fap, 8191, ( 1ull << 32 ) + fap );
   }
   // With 8192 VOQs the last is 8191.
   EXPECT_THROW( report( 3, 8192, 1 ), Vek::RangeException );

   auto const shown = [ & ] {
      // Keyed by FAP alone, which is enough while a FAP has one queue with an entry.
      std::map<U32, U32> sizes;
      for( auto const & entry : VekSharedMem::getEntityManager( common->entityManager() )
                                   ->getEntity<MaxQueueSizeCounterTable>( Catalogue::longestQueues.folder() )
                                   ->entry() )
         sizes[ entry.key.fapId ] = entry.value;
      return sizes;
   };
   EXPECT_EQ( shown(), ( std::map<U32, U32>{ { 3, 3 }, { 4, 4 }, { 5, 5 } } ) );
   cardIs( 3, false );
   chips->fapNameDel( 4 ); // it is told anew, and so is the slot of another one
   chips->slotInfoDel( "Linecard5" );
   portMapChanges();
   // A missing name or a missing slot by itself doesn't mean that the chip has gone.
   EXPECT_EQ( shown(), ( std::map<U32, U32>{ { 4, 4 }, { 5, 5 } } ) );
   sm = nullptr;
   cardIs( 4, false );
   sm = make<MaxQueueSizeCounterControlSm>( engines, common );
   EXPECT_EQ( shown(), ( std::map<U32, U32>{ { 5, 5 } } ) );
   cardIs( 5, false ); // after its ports
   EXPECT_EQ( shown(), ( std::map<U32, U32>() ) );

   for( U32 const fap : { 3, 4 } ) {
      cardIs( fap, true );
      report( fap, 100, fap );
   }
   sm = nullptr;
   // Card 3 had time 4 and now has 6. That is all by which the new control object can tell that
   // the size is the former card's.
   cardIs( 3, true ); // another one
   sm = make<MaxQueueSizeCounterControlSm>( engines, common );
   EXPECT_EQ( shown(), ( std::map<U32, U32>{ { 4, 4 } } ) );
}
