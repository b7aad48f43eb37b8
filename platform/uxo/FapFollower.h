#pragma once
// Follows the FAPs whose counters are polled. The owner's handler runs for each that is there at first, then for each
// that comes, gets another card or goes; has() tells which. Handlers run in the order in which their followers began,
// so who makes something for others to use follows first.
//
//    faps_( fapInfoDir, this, &CounterFetchSm::handleFapInfo )

#include "uxo/FapInfo.h"

namespace Uxo::Counters {

class FapFollower : public Vek::Watch<FapInfoDir const> {
 public:
   template<class Owner>
   FapFollower( Vek::Ptr<FapInfoDir const> const & dir, Owner * owner, void ( Owner::*handler )( U32 fapId ) )
      : Watch( dir, owner, { { FapInfoDir::fapInfoAttr, handler } } ) {
      for( auto const & [ fapId, info ] : dir->fapInfo() )
         ( owner->*handler )( fapId );
   }

   bool has( U32 fapId ) const { return get()->fapInfo( fapId ) != FapInfo(); }
};

} // namespace Uxo::Counters
