#include "uxo/DropMonitors.h"

namespace Uxo::Counters {

namespace {
constexpr Vek::Seconds aclDropPeriod = 5;
}

void InternalDrop::InternalDropSm::updateCounterWithName( Vek::String const & name, U32 fapId, U64 total ) {
   InternalDropKey const key{ name, fapId };
   auto const before = status_->internalDrop().lookup( key );
   if( before && before->drops.total == total )
      return;
   InternalDropEntry entry = before.value_or( InternalDropEntry() );
   entry.key = key;
   U64 const drops = entry.drops.count;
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
   Plinx::Interface::DropCounter const before = counters_->counter( intfId_ );
   U64 const drops = place == before.place ? rise( before.total, total ) : 0;
   Plinx::Interface::DropCounter const counter{ intfId_, before.count + drops, total, place };
   if( counter != before )
      counters_->counterIs( counter );
}

} // namespace Uxo::Counters
