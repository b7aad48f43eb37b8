#pragma once
// The key map of objects that have a number, beside the list of those that are to be counted, whatever the chips do at the
// moment.

#include "feature/KeyMapFollower.h"
#include "flexcounters/Tables.h"

namespace KoraCounters {

class ActiveCounterKeys : public KeyMapFollower<Hardware::Kora::CounterHwKeyMapTable> {
 public:
   using CounterIndex = FlexCounters::CounterIndex;

   struct Tables { // by path
      char const * keyMap;
      char const * active;
   };

   ActiveCounterKeys( Vek::Ptr<Keldo::EntityManager const> const & entities, Tables const & tables,
      Vek::Trace const & trace, U32 level, std::function<void( CounterIndex const & )> const & gone )
      : KeyMapFollower( entities, tables.keyMap, gone,
         [ this ]( CounterIndex index ) { return active_ && mayHold( active_->counterKey(), index ); } ),
        trace_( trace ),
        level_( level ),
        active_( mountTable<CounterKeyTable>( entities, tables.active, VekPlinx::notified ), this,
           { { CounterKeyTable::counterKeyAttr, &ActiveCounterKeys::handleActiveCounterKeyUpdate } } ),
        activeBirth_( active_ ? active_->counterKey().birth() : 0 ) {}

 protected:
   Vek::Trace const & trace_;

 private:
   using CounterKeyTable = FlexCounters::CounterKeyTable;

   void handleActiveCounterKeyUpdate( CounterIndex const & index ) {
      VEK_TRACE( trace_, level_, "handleActiveCounterKeyUpdate counterKey: ", index );
      handleListed( index, activeBirth_, active_->counterKey().birth() );
   }

   U32 const level_;
   Vek::Watch<CounterKeyTable const> const active_;
   TableBirth activeBirth_;
};

} // namespace KoraCounters
