#pragma once
// The counters that every exact-match table has. They are the same for all tables: a block's line adds the table to
// the names' and the chip names' prefixes.

#include "descriptors/RegisterLines.h"

#include <array>

namespace KoraCounters::RegisterLines {

struct ExactMatch {
   char const * table; // in displays
   Address first;      // of eight registers in a row; if unstated, only the one with the entries is certain
   U16 entriesBits;
   U16 entriesBitsQumranAx = 0; // where it differs
   At master = {};
   At slave = {};
   bool areNamesKnown = true;
};

constexpr auto exactMatch( ExactMatch const & match ) {
   constexpr U16 all = J | JP | QAX;
   auto const chip = [ & ]( char const * name ) { return ChipName( name, match.areNamesKnown ); };
   auto const at = [ & ]( U32 i ) { return At{ all, { match.first.value + i, match.first.known } }; };
   U32 const entries = match.first.value + 6;
   bool const differs = match.entriesBitsQumranAx != 0;
   return std::to_array<Reg>( {
      { chip( "REQUESTS_COUNTER" ), "RequestCnt", { at( 0 ) }, 32, count,
         { .display = "# Request Cnt", .elements = match.table } },
      { chip( "ERROR_TABLE_COHERENCY_COUNTER" ), "TableCoherencyErrorCnt", { at( 1 ) }, 8, drop,
         { .display = "# Table Coherency Error Cnt", .elements = match.table } },
      { chip( "ERROR_DELETE_UNKNOWN_KEY_COUNTER" ), "DeleteUnknownKeyErrorCnt", { at( 2 ) }, 8, drop,
         { .display = "# Delete Unknown Key Error Cnt", .elements = match.table } },
      { chip( "ERROR_REACHED_MAX_ENTRY_LIMIT_COUNTER" ), "ReachedMaxEntryLimitCnt", { at( 3 ) }, 8, count,
         { .display = "# Reached Max Entry Limit Cnt", .elements = match.table } },
      { chip( "ERROR_CAM_TABLE_FULL_COUNTER" ), "CamFullErrorCnt", { at( 4 ) }, 8, drop,
         { .display = "# Cam Full Error Cnt", .elements = match.table } },
      { chip( "WARNING_INSERTED_EXISTING_COUNTER" ), "WarningInsertedExistingCnt", { at( 5 ) }, 8, drop,
         { .display = "# Warning Inserted Existing Cnt", .elements = match.table } },
      { "ENTRIES_COUNTER", "EntriesCnt",
         { { U16( differs ? J | JP : all ), entries },
            { U16( differs ? QAX : 0 ), entries, match.entriesBitsQumranAx } },
         match.entriesBits, level, { .display = "# Entries Cnt", .elements = match.table } },
      { chip( "CAM_ENTRIES_COUNTER" ), "CamEntriesCnt", { at( 7 ) }, 6, level,
         { .display = "# Cam Entries Cnt", .elements = match.table } },
      { chip( "LOOKUP_ARBITER_LOOKUP_COUNTER_MASTER" ), "LookupArbiterMasterCnt", { match.master }, 32, count,
         { .display = "# Lookup Arbiter Master Cnt", .elements = match.table } },
      { chip( "LOOKUP_ARBITER_LOOKUP_COUNTER_SLAVE" ), "LookupArbiterSlaveCnt", { match.slave }, 32, count,
         { .display = "# Lookup Arbiter Slave Cnt", .elements = match.table } },
   } );
}

} // namespace KoraCounters::RegisterLines
