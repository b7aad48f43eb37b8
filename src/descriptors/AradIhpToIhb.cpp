/*
 * Describes the counters of the ihp and ihb blocks, among them those of six exact-match tables.
 * aradExactMatch builds the same rows for each such table from a first address and a few
 * differences, and the lines in blocks add the table's names. Plain arrays hold the registers that
 * don't follow this pattern. The finished span goes to aradBlocks, where its position affects the
 * counters' slots.
 */
#include "descriptors/AradExactMatch.h"
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace AradIhpToIhb {

constexpr Reg ihp[] = {
   { { { A | AP, 0x132 } }, 32, count, "RCVD_PACKET_COUNTER", "RcvdPC" },
};

// first stands for 0x155 to 0x15c, which puts the 16-bit entry level at 0x15b. The lookup counter
// lies outside that run, at 0x140, and has to be given separately.
constexpr auto isa = aradExactMatch( { .first = 0x155, .entriesBits = 16, .lookups = { A | AP, 0x140 } } );
// Both addresses are 0x20 above isa's.
constexpr auto isb = aradExactMatch( { .first = 0x175, .entriesBits = 16, .lookups = { A | AP, 0x160 } } );

// The chip calls this table MACT, and so do its exact-match counters below.
constexpr Reg largeEm[] = {
   { { { A | AP, 0x200 } }, 17, count, "FLU_MACHINE_HIT_COUNTER", "FluMachineHitCtr" },
   { { { A | AP, 0x202 } }, 32, count, "LOOKUP_ARBITER_LINK_LAYER_LOOKUP_COUNTER",
      "LookupArbiterLinkLayerLookupCtr" },
   { { { A | AP, 0x203 } }, 32, count, "LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER", "LookupArbiterSourceLookupCtr" },
   { { { A | AP, 0x204 } }, 32, count, "LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER",
      "LookupArbiterDestinationLookupCtr" },
   { { { A | AP, 0x205 } }, 32, count, "LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LookupArbiterLearnLookupCtr" },
   { { { A | AP, 0x20b } }, 32, count, "LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "LearnLookupIngressLookupCtr" },
   { { { A | AP, 0x20c } }, 32, count, "LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "LearnLookupEgressLookupCtr" },
   { { { A | AP, 0x20e } }, 32, drop, "LEARN_NOT_NEEDED_DROP_COUNTER", "LearnNotNeededDropCtr" },
   { { { A | AP, 0x211 } }, 18, level, "COUNTER_LIMIT_MACT_DB_ENTRIES_COUNT", "CtrLimitLargeEmDbEntriesCount",
      { .display = "Counter Limit Large Em Db Entries" } },
   { { { A | AP, 0x214 } }, 8, drop, "MNGMNT_REQ_COUNTERS_C", "MngmntReqReplyDropReplyNotNeededCtr",
      { .display = "Mngmnt Req Reply Drop Reply Not Needed" } },
   { { { A | AP, 0x215 } }, 8, level, "MNGMNT_REQ_REQUEST_FIFO_ENTRY_COUNT",
      { .display = "Mngmnt Req Request Fifo Entry" } },
   { { { A | AP, 0x216 } }, 32, count, "MNGMNT_REQ_REQUEST_COUNTER", "MngmntReqRequestCtr" },
   { { { A | AP, 0x217 } }, 8, peak, "MNGMNT_REQ_REQUEST_FIFO_WATERMARK" },
   { { { A | AP, 0x23f } }, 8, level, "EVENT_FIFO_EVENT_FIFO_ENTRY_COUNT",
      { .display = "Event Fifo Event Fifo Entry" } },
   { { { A | AP, 0x240 } }, 8, peak, "EVENT_FIFO_WATERMARK" },
   { { { A | AP, 0x241 } }, 32, count, "EVENT_FIFO_EVENT_COUNTER", "EventFifoEventCtr" },
   { { { A | AP, 0x24a } }, 8, level, "REPLY_FIFO_REPLY_FIFO_ENTRY_COUNT",
      { .display = "Reply Fifo Reply Fifo Entry" } },
   { { { A | AP, 0x24b } }, 8, peak, "REPLY_FIFO_WATERMARK" },
   { { { A | AP, 0x24c } }, 32, count, "REPLY_FIFO_REPLY_COUNTER", "ReplyFifoReplyCtr" },
   { { { A | AP, 0x24d } }, 8, drop, "ERROR_LEARN_REQUEST_OVER_STATIC_COUNTER", "ErrorLearnRequestOverStaticCtr" },
   { { { A | AP, 0x24f } }, 8, drop, "ERROR_CHANGE_FAIL_NON_EXIST_COUNTER", "ErrorChangeFailNonExistCtr" },
   { { { A | AP, 0x250 } }, 8, drop, "ERROR_CHANGE_REQUEST_OVER_STATIC_COUNTER", "ErrorChangeRequestOverStaticCtr" },
   { { { A | AP, 0x251 } }, 8, drop, "WARNING_CHANGE_NON_EXIST_FROM_OTHER_COUNTER",
      "WarningChangeNonExistFromOtherCtr" },
   { { { A | AP, 0x252 } }, 8, drop, "WARNING_CHANGE_NON_EXIST_FROM_SELF_COUNTER",
      "WarningChangeNonExistFromSelfCtr" },
   { { { A | AP, 0x253 } }, 8, drop, "PB_TO_AR_TRANSLATION_ERR_REQUEST_COUNTER", "PbToArTranslationErrRequestCtr" },
   { { { A | AP, 0x254 } }, 8, drop, "PB_TO_AR_TRANSLATION_ERR_LEARN_COUNTER", "PbToArTranslationErrLearnCtr" },
   { { { A | AP, 0x255 } }, 8, drop, "AR_TO_PB_TRANSLATION_ERR_EVENT_COUNTER", "ArToPbTranslationErrEventCtr" },
};

// Used for A alone. The eight registers start at 0x274, so the entry level is at 0x27a; its 19
// bits reach 524287. Requests are of kind drop here, and insertedExisting keeps its default, which
// is drop as well.
constexpr auto mact = aradExactMatch( { .first = 0x274, .entriesBits = 19, .requests = drop } );
// Used for AP alone, 0x40 further on, from 0x2b4 to 0x2bb. Requests keep the default count, and
// insertedExisting is count instead of drop, so the two tables can't share one definition.
constexpr auto mactPlus = aradExactMatch( { .first = 0x2b4, .entriesBits = 19, .insertedExisting = count } );

// Addresses are local to the block: 0x203 is GOOD_REPLIES_COUNTER here and
// LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER in ihp.
constexpr Reg ihb[] = {
   { { { A | AP, 0x203 } }, 32, count, "GOOD_REPLIES_COUNTER", "GoodRepliesCtr" },
   { { { A | AP, 0x204 } }, 32, count, "BAD_REPLIES_COUNTER", "BadRepliesCtr" },
   { { { A | AP, 0x205 } }, 32, count, "LOOKUPS_COUNTER", "LookupsCtr" },
   { { { A | AP, 0x206 } }, 32, drop, "NIF_PHYSICAL_ERR_COUNTER", "NifPhysicalErrCtr" },
   { { { A | AP, 0x207 } }, 32, count, "LEARNS_COUNTER", "LearnsCtr" },
   { { { A | AP, 0x30e } }, 32, count, "TCAM_ACCESS_COUNTER", "TcamAccessCtr" },
   { { { A | AP, 0x324 } }, 32, count, "LPM_QUERY_CNT" },
};

constexpr auto oema = aradExactMatch( { .first = 0x28e, .entriesBits = 15, .lookups = { A | AP, 0x2a0 } } );
// The entry level is one bit narrower than oema's: 14 bits reach 16383, 15 bits 32767.
constexpr auto oemb = aradExactMatch( { .first = 0x2ce, .entriesBits = 14, .lookups = { A | AP, 0x2f0 } } );

// mact and mactPlus carry the same prefixes and so the same names. That works because one line is
// for A and the other for AP; a name may occur just once a revision. largeEm shares the vendor
// prefix IHP_MACT_ but keeps its names apart with LargeEm.
constexpr Block blocks[] = {
   { "ihp", A | AP, ihp },
   { "ihp", A | AP, isa, "Isa", "IHP_ISA_", "Isa " },
   { "ihp", A | AP, isb, "Isb", "IHP_ISB_", "Isb " },
   { "ihp", A | AP, largeEm, "LargeEm", "IHP_MACT_", "Large Em " },
   { "ihp", A, mact, "Mact", "IHP_MACT_", "Mact " },
   { "ihp", AP, mactPlus, "Mact", "IHP_MACT_", "Mact " },
   { "ihb", A | AP, ihb },
   { "ihb", A | AP, oema, "Oema", "IHB_OEMA_", "Oema " },
   { "ihb", A | AP, oemb, "Oemb", "IHB_OEMB_", "Oemb " },
};

} // namespace AradIhpToIhb

// Constant-initialized, so it is filled before the descriptor list is built from it.
constexpr std::span<Block const> aradIhpToIhb = AradIhpToIhb::blocks;

} // namespace KoraCounters::RegisterLines
