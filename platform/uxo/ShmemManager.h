#pragma once
// The debug counters of each FAP, in shared memory: a count a slot, and what it was at each snapshot.
//
//  - A slot beyond the size reads 0 and takes nothing.
//  - Counts and snapshots outlive the agent and the ShmemManager, for the next one that keeps them.
//  - Another process finds them by plinx/Catalogue.h: all counts are in one array, and a table tells where the slots of
//    each snapshot begin. The empty name stands for the counts as they are now.
//    Who subtracts reads the snapshot's slot first, as the count may rise meanwhile, and looks at the table again: where
//    the snapshot has gone, another card has come.
//  - A level or a watermark has no value until it is read, and none again from its clear on.

#include "kora/Ids.h"
#include "plinx/Storage.h"
#include "uxo/CounterDescriptors.h"
#include "vek/Entity.h"

namespace Uxo::Counters {

VEK_ENUM( ShmemFileMode, fresh_ = 0, keep_ = 1 );

struct ShmemSnapshot {
   Plinx::Text<64> name;
   U32 first = 0; // its slot 0 in the array
   U32 size = 0;
   F64 timestamp = 0; // of the last collection; under the empty name only

   VEK_VALUE( ShmemSnapshot, name, first, size, timestamp );
};

class ShmemManager : public Vek::Entity { // of one FAP
 public:
   // Keeps what a manager of the same FAP, size and registers has left, or starts with zeros and without snapshots. A number
   // stands for the registers: another agent's may be others, or in another order.
   ShmemManager( Hardware::Kora::FapId fapId, U32 size, ShmemFileMode mode, U64 registers );

   // What its slots count. The chip's revision may be that of the next card by now, or unknown for a moment.
   VEK_ATTR( Vek::Ptr<CounterDescriptorDir const>, descriptors );

   F64 timestamp() const { return now().timestamp; }

   void timestampIs( F64 timestamp );

   U64 counter( Vek::String const & snapshot, U32 index ) const { // counted since then; in all under the empty name
      return index >= size_ ? 0 : counts_[ index ] - ( snapshot.empty() ? 0 : valueAt( snapshot, index ) );
   }

   bool hasValue( U32 index ) const { return index < size_ && counts_[ size_ + index ]; } // not for increments

   void doIncrement( U32 index, U64 value ) {
      if( index < size_ )
         counts_.data()[ index ] += value;
   }

   void doSet( U32 index, U64 value ) {
      if( index >= size_ )
         return;
      counts_.data()[ index ] = value;
      counts_.data()[ size_ + index ] = 1;
   }

   void doWatermark( U32 index, U64 value, bool minimum ) { // the first value stands as it is
      if( index >= size_ )
         return;
      U64 & mark = counts_.data()[ index ];
      U64 & hasValue = counts_.data()[ size_ + index ];
      if( !hasValue || ( minimum ? value < mark : value > mark ) )
         mark = value;
      hasValue = 1;
   }

   void doTotal( U32 index, U64 total ); // that somebody else counts; when he begins anew, so does each snapshot
   void doClear( U32 index );
   void doSnapshotValue( Vek::String const & snapshot, std::vector<U32> const & indexes );

 private:
   U64 valueAt( Vek::String const & snapshot, U32 index ) const;

   ShmemSnapshot now() const { return snapshots_.lookup( "" ).value_or( ShmemSnapshot() ); }

   U32 size_; // 0 where there is no memory for them
   Plinx::Map<Plinx::Text<64>, ShmemSnapshot> snapshots_;
   Plinx::Array<U64> counts_; // now; then 1 for each level and watermark that has a value; then the snapshots
};

struct ShmemManagerDir : Vek::Entity {
   VEK_COLL( Hardware::Kora::FapId, Vek::Ptr<ShmemManager>, manager );

   void managerIs( Hardware::Kora::FapId fapId, U32 size, ShmemFileMode mode, U64 registers ) {
      managerIs( fapId, Vek::make<ShmemManager>( fapId, size, mode, registers ) );
   }
};

} // namespace Uxo::Counters
