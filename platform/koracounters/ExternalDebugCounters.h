#pragma once
// Debug registers that another process reads: a table of running totals for each FAP.

#include "kora/Tables.h"

namespace KoraCounters {

struct ExternalDebugCounterAccessor : Vek::Entity {
   VEK_COLL( Hardware::Kora::FapId, Vek::Ptr<Hardware::Kora::FapDebugCountersTable const>, fapExternalCollection );

   // None while the FAP has no table, or its table no such counter.
   std::optional<U64> counter( Hardware::Kora::FapId fapId, Hardware::Kora::DebugCounterKey const & key ) const {
      auto const & table = fapExternalCollection( fapId );
      auto const record = table ? table->counter().lookup( key ) : std::nullopt;
      return record ? std::optional( record->count ) : std::nullopt;
   }
};

} // namespace KoraCounters
