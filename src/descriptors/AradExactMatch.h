#pragma once
// The counters that Arad's exact-match tables have. They are the same for all tables: a block's line adds the table to
// the names' and the chip names' prefixes.

#include "descriptors/RegisterLines.h"

#include <array>

namespace KoraCounters::RegisterLines {

struct AradExactMatch {
   char const * table; // in displays
   U32 first;          // of eight registers in a row
   U16 entriesBits;
   At lookups = {};
   Kind requests = count;
   Kind insertedExisting = drop;
};

constexpr auto aradExactMatch( AradExactMatch const & match ) {
   auto const at = [ & ]( U32 i ) { return At{ A | AP, match.first + i }; };
   return std::to_array<Reg>( {
      { "REQUESTS_COUNTER", "RequestsCtr", { at( 0 ) }, 32, match.requests,
         { .display = "# Requests", .elements = match.table } },
      { "ERROR_TABLE_COHERENCY_COUNTER", "ErrorTableCoherencyCtr", { at( 1 ) }, 8, drop,
         { .display = "# Error Table Coherency", .elements = match.table } },
      { "ERROR_DELETE_UNKNOWN_KEY_COUNTER", "ErrorDeleteUnknownKeyCtr", { at( 2 ) }, 8, drop,
         { .display = "# Error Delete Unknown Key", .elements = match.table } },
      { "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER", "ErrorReachedMaxEntryLimitCtr", { at( 3 ) }, 8, drop,
         { .display = "# Error Reached Max Entry Limit", .elements = match.table } },
      { "ERROR_CAM_TABLE_FULL_COUNTER", "ErrorCamTableFullCtr", { at( 4 ) }, 8, drop,
         { .display = "# Error Cam Table Full", .elements = match.table } },
      { "WARNING_INSERTED_EXISTING_COUNTER", "WarningInsertedExistingCtr", { at( 5 ) }, 8, match.insertedExisting,
         { .display = "# Warning Inserted Existing", .elements = match.table } },
      { "ENTRIES_COUNTER", "EntriesCtr", { at( 6 ) }, match.entriesBits, level,
         { .display = "# Entries", .elements = match.table } },
      { "CAM_ENTRIES_COUNTER", "CamEntriesCtr", { at( 7 ) }, 6, level,
         { .display = "# Cam Entries", .elements = match.table } },
      { "LOOKUP_ARBITER_LOOKUP_COUNTER", "LookupArbiterLookupCtr", { match.lookups }, 32, count,
         { .display = "# Lookup Arbiter Lookup", .elements = match.table } },
   } );
}

} // namespace KoraCounters::RegisterLines
