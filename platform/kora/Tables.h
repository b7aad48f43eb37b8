#pragma once
// Counts of the FAPs that lie in shared memory, beside those of the features.

#include "kora/Ids.h"
#include "plinx/Table.h"

namespace Hardware::Kora {

struct MaxQueueSizeCounterKey {
   U16 fapId = 0;
   U16 coreId = 0;
   U32 voqId = 0;

   VEK_VALUE( MaxQueueSizeCounterKey, fapId, coreId, voqId );
};

struct MaxQueueSizeCounterEntry { // the last maximum reported
   MaxQueueSizeCounterKey key;
   U32 value = 0;
   U64 timestamp = 0; // microseconds

   VEK_VALUE( MaxQueueSizeCounterEntry, key, value, timestamp );
};

struct MaxQueueSizeCounterTable : Vek::Entity {
   PLINX_MAP( MaxQueueSizeCounterKey, MaxQueueSizeCounterEntry, entry );
};

struct IngressBwCounter {
   SystemCoreId systemCoreId;
   U64 enqueuedBytes = 0;
   U64 discardedBytes = 0;

   VEK_VALUE( IngressBwCounter, systemCoreId, enqueuedBytes, discardedBytes );
};

struct FapIngressBwCounter : Vek::Entity {
   PLINX_MAP( SystemCoreId, IngressBwCounter, ingressBwCounter );
};

VEK_ENUM( DebugCounterEnum, noDebugCounter_ = 0, iqm0EnqueueByteCnt_ = 1, iqm0DiscardedByteCnt_ = 2,
   iqm1EnqueueByteCnt_ = 3, iqm1DiscardedByteCnt_ = 4 );

inline DebugCounterEnum DebugCounterEnumInstance( Vek::String const & name ) {
   try {
      return Vek::fromText<DebugCounterEnum>( name );
   } catch( Vek::ParseError const & ) {
      return noDebugCounter_; // this process counts it itself
   }
}

struct DebugCounterKey {
   DebugCounterEnum counter = noDebugCounter_;

   VEK_VALUE( DebugCounterKey, counter );
};

struct DebugCounter { // a running total
   DebugCounterKey key;
   U64 count = 0;

   VEK_VALUE( DebugCounter, key, count );
};

struct FapDebugCountersTable : Vek::Entity { // written by another process, one a FAP
   PLINX_MAP( DebugCounterKey, DebugCounter, counter );
};

} // namespace Hardware::Kora
