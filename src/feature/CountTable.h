#pragma once
// What a feature has counted, by object: the sums over all chips and cores since counting began. Polling machines
// publish them. They lie in a shared file, so an agent that is killed leaves to the next one what it had counted and
// not published yet. Nobody is told of changes, which come with every counter of every poll.

#include "flexcounters/Tables.h"
#include "nelto/IntfId.h"
#include "plinx/Storage.h"

namespace KoraCounters {

template<class Key, class Counts = FlexCounters::PacketsAndOctets>
class CountTable : public Vek::Entity {
 public:
   CountTable( Vek::String const & path, U32 objects ) { counter_.writerIs( path, objects ); }

   Counts counter( Key const & key ) const { // zeros for what was never counted
      auto const entry = counter_.lookup( key );
      return entry ? entry->counts : Counts();
   }

   void counterInc( Key const & key, Counts const & counts, Plinx::Hint const & hint = {} ) {
      if( !knownCounterInc( key, counts, hint ) )
         counter_.is( { key, counts } );
   }

   // False: it has counted nothing before, and doesn't begin by this.
   bool knownCounterInc( Key const & key, Counts const & counts, Plinx::Hint const & hint = {} ) {
      Entry * const entry = counter_.ownEntry( key, hint );
      if( entry )
         entry->counts += counts;
      return entry;
   }

   void counterDel( Key const & key ) { counter_.del( key ); }

   template<class F>
   void forEachKey( F const & f ) const { // f( key ) may delete it
      for( Entry const & entry : counter_ )
         f( entry.key );
   }

   void counterDelAll() {
      for( Entry const & entry : counter_ )
         counter_.del( entry.key );
   }

 private:
   using Entry = FlexCounters::CounterEntry<Key, Counts>;

   Plinx::Map<Key, Entry> counter_;
};

struct IntfCountKey {
   Nelto::IntfId intfId;
   bool egressPkt = false;

   VEK_VALUE( IntfCountKey, intfId, egressPkt );
};

using IntfCountTable = CountTable<IntfCountKey>;

} // namespace KoraCounters
