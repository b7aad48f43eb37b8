#pragma once
// The counters that Arad's exact-match tables have. They are the same for all tables, whose names the blocks' lines add.

#include "descriptors/RegisterLines.h"

#include <array>

namespace KoraCounters::RegisterLines {

struct AradExactMatch {
   U32 first; // of eight registers in a row
   U16 entriesBits;
   At lookups = {};
   Kind requests = count;
   Kind insertedExisting = drop;
   char const * maxEntryLimit = nullptr; // its display, where it isn't the derived one
};

constexpr auto aradExactMatch( AradExactMatch const & match ) {
   auto const at = [ & ]( U32 i ) { return At{ A | AP, match.first + i }; };
   return std::to_array<Reg>( {
      { { at( 0 ) }, 32, match.requests, "REQUESTS_COUNTER", "RequestsCtr" },
      { { at( 1 ) }, 8, drop, "ERROR_TABLE_COHERENCY_COUNTER", "ErrorTableCoherencyCtr" },
      { { at( 2 ) }, 8, drop, "ERROR_DELETE_UNKNOWN_KEY_COUNTER", "ErrorDeleteUnknownKeyCtr" },
      { { at( 3 ) }, 8, drop, "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER", "ErrorReachedMaxEntryLimitCtr",
         { .display = match.maxEntryLimit } },
      { { at( 4 ) }, 8, drop, "ERROR_CAM_TABLE_FULL_COUNTER", "ErrorCamTableFullCtr" },
      { { at( 5 ) }, 8, match.insertedExisting, "WARNING_INSERTED_EXISTING_COUNTER", "WarningInsertedExistingCtr" },
      { { at( 6 ) }, match.entriesBits, level, "ENTRIES_COUNTER", "EntriesCtr" },
      { { at( 7 ) }, 6, level, "CAM_ENTRIES_COUNTER", "CamEntriesCtr" },
      { { match.lookups }, 32, count, "LOOKUP_ARBITER_LOOKUP_COUNTER", "LookupArbiterLookupCtr" },
   } );
}

} // namespace KoraCounters::RegisterLines
