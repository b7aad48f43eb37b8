#pragma once
// What a feature has counted, by object, in the agent's own memory: the sums over all chips and cores since counting
// began. Polling machines publish them. Nobody is told of changes, which come with every counter of every poll.

#include "flexcounters/Tables.h"

#include <unordered_map>

namespace KoraCounters {

template<class Key>
class CountTable : public Vek::Entity {
 public:
   using Counts = FlexCounters::PacketsAndOctets;

   Counts counter( Key const & key ) const { // zeros for what was never counted
      auto const it = counter_.find( key );
      return it == counter_.end() ? Counts() : it->second;
   }

   void counterInc( Key const & key, Counts const & counts ) { counter_[ key ] += counts; }

   void counterDel( Key const & key ) { counter_.erase( key ); }

   void counterDelAll() { counter_.clear(); }

 private:
   std::unordered_map<Key, Counts> counter_;
};

} // namespace KoraCounters
