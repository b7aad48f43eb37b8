/*
 * Turns running totals into counts in published tables. A row of drops holds its count beside the
 * total last seen, so that a call adds only the rise between the two; flow trends are stored as
 * they come. ACL drops are polled by a timer, the others handed in by callers.
 */
#include "uxo/DropMonitors.h"

namespace Uxo::Counters {

namespace {
constexpr Vek::Seconds aclDropPeriod = 5;
}

using Plinx::Interface::DropCounter;

void InternalDrop::InternalDropSm::updateCounterWithName( Vek::String const & name, U32 fapId, U64 total ) {
   InternalDropKey const key{ name, fapId };
   auto const before = status_->internalDrop().lookup( key );
   if( before && before->drops.total == total )
      return;
   InternalDropEntry entry = before.value_or( InternalDropEntry() );
   entry.key = key;
   U64 const drops = entry.drops.count;
   // A fall from 50 to 0 adds nothing and leaves lastChange alone, but the 0 is stored: a later 60
   // then adds 60, not 10.
   if( entry.drops.add( total ) != drops )
      entry.lastChange = Vek::System::currentTimeUtc();
   status_->internalDropIs( entry );
}

void FlowTrendMonitor::FlowTrendMonitorSm::updateQueueWithName(
   Vek::String const & name, U32 index, ChipType chipType, FlowTrendEntry const & packets ) {
   status_->flowTrendIs( { name, index, chipType, packets } );
}

void IntfAclDropCountersSm::handleTimer() {
   timer_.timeMinIs( Vek::System::currentTime() + aclDropPeriod );
   update();
}

void IntfAclDropCountersSm::update() {
   U32 const place = helper_->getIntfPlace( intfId_ );
   if( !place )
      return;
   U64 const total = helper_->getIntfAclDropCounters( intfId_ );
   DropCounter const before = counters_->counter( intfId_ );
   // At the same place, count 10 and total 100 become 40 at 130. Where nobody has counted, the
   // total is its own base and adds 0.
   U64 const counted = place == before.place ? before.total : countedByOthers( place ).value_or( total );
   DropCounter const counter{ intfId_, before.count + rise( counted, total ), total, place };
   if( counter != before )
      counters_->counterIs( counter );
}

std::optional<U64> IntfAclDropCountersSm::countedByOthers( U32 place ) {
   for( DropCounter its : counters_->counter() )
      if( its.place == place ) {
         // With place 0 the former holder, if it returns, can't count on from its old total.
         its.place = 0;
         counters_->counterIs( its );
         return its.total;
      }
   return std::nullopt;
}

} // namespace Uxo::Counters
