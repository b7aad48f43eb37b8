/*
 * Holds one packet total for each chip in a table that one agent writes and others follow, and
 * counts the traffic on it from both ends. The base type is the reader's view and counts
 * notifications; the derived type is the writer's and counts writes and removals before it passes
 * them on.
 */
#pragma once
// Packets that each chip's ingress receive editor sent for sampling, as other agents read them.

#include "kora/Ids.h"
#include "plinx/Table.h"
#include "vimba/Vimba.h"

namespace KoraCounters {

struct IreEventorCounterKey {
   Hardware::Kora::FapId fapId;

   VEK_VALUE( IreEventorCounterKey, fapId );
};

struct IreEventorCounter {
   IreEventorCounterKey key;
   U64 packetCount = 0;

   VEK_VALUE( IreEventorCounter, key, packetCount );
};

// The writer's methods below hide those of this type and aren't virtual there, so a write made
// through a reference to this type isn't counted.
struct IreEventorCounters : Vek::Entity {
   PLINX_MAP( IreEventorCounterKey, IreEventorCounter, ireEventorCounter );

 private:
   void tell( Vek::Attr<IreEventorCounterKey> attribute, IreEventorCounterKey const & key ) const {
      ++notified_;
      Entity::tell( attribute, key );
   }

   U64 & notified_ = Vimba::writer( "ireEventorCounterNotify" );
};

class IreEventorCounterTable : public IreEventorCounters { // counts what its writer does
 public:
   void ireEventorCounterIs( IreEventorCounter const & counter ) {
      ++written_;
      IreEventorCounters::ireEventorCounterIs( counter );
   }

   void ireEventorCounterCommit( IreEventorCounter const * counter ) {
      // Shares its count with ireEventorCounterIs, so written_ is the sum of both ways to write.
      ++written_;
      IreEventorCounters::ireEventorCounterCommit( counter );
   }

   IreEventorCounter ireEventorCounterDel( IreEventorCounterKey const & key ) {
      // Calls are counted, not effects: removing a key that isn't there counts, too.
      ++removed_;
      return IreEventorCounters::ireEventorCounterDel( key );
   }

   void ireEventorCounterDelAll() {
      for( IreEventorCounter const & its : ireEventorCounter() )
         ireEventorCounterDel( its.key );
   }

 private:
   U64 & written_ = Vimba::writer( "ireEventorCounterIs" );
   U64 & removed_ = Vimba::writer( "ireEventorCounterDel" );
};

} // namespace KoraCounters
