/*
 * Follows which counter index each hardware address stands for and which indexes are in use, and
 * reports through gone_ when an index is no longer needed. Both tables feed this: a removed
 * address is judged by handleCounterKeyMapUpdate, a removed active key by
 * handleActiveCounterKeyUpdate. shadow_ repeats the address table because a removal brings only
 * the address, not the index it had.
 */
#include "tunnel/TunnelCounterKeys.h"

namespace KoraCounters {

TunnelCounterKeys::TunnelCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Vek::Trace const & trace,
   std::function<void( CounterIndex )> const & gone )
   : trace_( trace ),
     gone_( gone ),
     counterKeyMapTable_(
        mountTable<KeyMapTable>( entities, "hardware/kora/tunnel/counterkeyinfo", VekPlinx::notified ), this,
        { { KeyMapTable::entryAttr, &TunnelCounterKeys::handleCounterKeyMapUpdate } } ),
     activeCounterKeyTable_(
        mountTable<CounterKeyTable>( entities, "hardware/counter/tunnel/activecounterkeys", VekPlinx::notified ),
        this, { { CounterKeyTable::counterKeyAttr, &TunnelCounterKeys::handleActiveCounterKeyUpdate } } ) {
   VEK_TRACE( trace_, 1, "handleCounterKeyMapInit" );
   // Entries that are there from the start go into the shadow by hand, otherwise their removal
   // would find no node and report nothing.
   if( counterKeyMapTable_ )
      for( auto const & entry : counterKeyMapTable_->entry() )
         shadow_[ entry.key ] = entry.object;
}

TunnelCounterKeys::CounterIndex const * TunnelCounterKeys::counterIndex(
   CounterHwKey const & key, Plinx::Hint const & hint ) const {
   // The result points into entry_, which a later lookup may overwrite, so copy the index before
   // asking again.
   return counterKeyMapTable_ && counterKeyMapTable_->entry().lookup( key, entry_, hint ) ? &entry_.object : nullptr;
}

std::optional<std::set<TunnelCounterKeys::CounterIndex>> TunnelCounterKeys::inUse() const {
   std::set<CounterIndex> indexes;
   bool complete = counterKeyMapTable_ && activeCounterKeyTable_;
   if( complete ) {
      for( auto const & entry : counterKeyMapTable_->entry() )
         indexes.insert( entry.object );
      for( auto const & active : activeCounterKeyTable_->counterKey() )
         indexes.insert( active.key );
      // If either table is missing or incomplete the answer is none, so an index that is absent
      // from a returned set is in neither table.
      complete = counterKeyMapTable_->entry().complete() && activeCounterKeyTable_->counterKey().complete();
   }
   return complete ? std::optional( indexes ) : std::nullopt;
}

// A key that moves on to another tunnel leaves the former one's counts as they are.
void TunnelCounterKeys::handleCounterKeyMapUpdate( CounterHwKey const & key ) {
   VEK_TRACE( trace_, 1, "handleCounterKeyMapUpdate counterHwKey: ", key );
   if( auto const index = counterIndex( key ) ) {
      shadow_[ key ] = *index;
      return;
   }
   auto const & entries = counterKeyMapTable_->entry();
   if( mayHold( entries, key ) )
      return;
   // Taking the node out yields the former index and forgets the address in one step. With
   // addresses A and B both on index 7, losing A reports nothing, as the walk below finds B.
   auto const node = shadow_.extract( key );
   if( !node || tunnelCounterKeyIsActive( node.mapped() ) )
      return;
   for( auto const & entry : entries ) // a new key of its may not have been told yet
      if( entry.object == node.mapped() )
         return;
   if( entries.complete() )
      gone_( node.mapped() );
}

void TunnelCounterKeys::handleActiveCounterKeyUpdate( CounterIndex const & index ) {
   VEK_TRACE( trace_, 1, "handleActiveCounterKeyUpdate counterKey: ", index );
   if( !tunnelCounterKeyIsActive( index ) )
      gone_( index );
}

bool TunnelCounterKeys::tunnelCounterKeyIsActive( CounterIndex index ) const {
   return activeCounterKeyTable_ && mayHold( activeCounterKeyTable_->counterKey(), index );
}

} // namespace KoraCounters
