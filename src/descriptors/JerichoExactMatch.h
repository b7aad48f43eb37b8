#pragma once
// The counters that every exact-match table has. They are the same for all tables, whose names the blocks' lines add.

#include "descriptors/RegisterLines.h"

#include <array>

namespace KoraCounters::RegisterLines {

// Eight registers in a row. Where the entries take as many bits on Qumran AX, they share a row.
constexpr auto exactMatch( U32 first, U16 entriesBits, U16 entriesBitsQumranAx ) {
   constexpr U16 all = J | JP | QAX;
   U16 const apart = entriesBitsQumranAx == entriesBits ? 0 : QAX;
   auto const at = [ & ]( U32 i ) { return At{ all, first + i }; };
   return std::to_array<Reg>( {
      { { at( 0 ) }, 32, count, "REQUESTS_COUNTER", "RequestCnt" },
      { { at( 1 ) }, 8, drop, "ERROR_TABLE_COHERENCY_COUNTER", "TableCoherencyErrorCnt" },
      { { at( 2 ) }, 8, drop, "ERROR_DELETE_UNKNOWN_KEY_COUNTER", "DeleteUnknownKeyErrorCnt" },
      { { at( 3 ) }, 8, count, "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER", "ReachedMaxEntryLimitCnt" },
      { { at( 4 ) }, 8, drop, "ERROR_CAM_TABLE_FULL_COUNTER", "CamFullErrorCnt" },
      { { at( 5 ) }, 8, drop, "WARNING_INSERTED_EXISTING_COUNTER", "WarningInsertedExistingCnt" },
      { { { U16( all & ~apart ), first + 6 }, { apart, first + 6, entriesBitsQumranAx } }, entriesBits, level,
         "ENTRIES_COUNTER", "EntriesCnt" },
      { { at( 7 ) }, 6, level, "CAM_ENTRIES_COUNTER", "CamEntriesCnt" },
   } );
}

} // namespace KoraCounters::RegisterLines
