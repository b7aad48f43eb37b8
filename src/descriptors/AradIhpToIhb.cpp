#include "descriptors/AradExactMatch.h"
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {

constexpr Reg ihp[] = {
   { "RCVD_PACKET_COUNTER", "RcvdPC", { { A | AP, 0x132 } }, 32, count },
};

constexpr auto isa =
   aradExactMatch( { .table = "Isa", .first = 0x155, .entriesBits = 16, .lookups = { A | AP, 0x140 } } );
constexpr auto isb =
   aradExactMatch( { .table = "Isb", .first = 0x175, .entriesBits = 16, .lookups = { A | AP, 0x160 } } );

// The chip calls this table MACT, and so do its exact-match counters below.
constexpr Reg largeEm[] = {
   { "FLU_MACHINE_HIT_COUNTER", "FluMachineHitCtr", { { A | AP, 0x200 } }, 17, count,
      { .display = "Large Em Flu Machine Hit" } },
   { "LOOKUP_ARBITER_LINK_LAYER_LOOKUP_COUNTER", "LookupArbiterLinkLayerLookupCtr", { { A | AP, 0x202 } }, 32, count,
      { .display = "Large Em Lookup Arbiter Link Layer Lookup" } },
   { "LOOKUP_ARBITER_SOURCE_LOOKUP_COUNTER", "LookupArbiterSourceLookupCtr", { { A | AP, 0x203 } }, 32, count,
      { .display = "Large Em Lookup Arbiter Source Lookup" } },
   { "LOOKUP_ARBITER_DESTINATION_LOOKUP_COUNTER", "LookupArbiterDestinationLookupCtr", { { A | AP, 0x204 } }, 32,
      count, { .display = "Large Em Lookup Arbiter Destination Lookup" } },
   { "LOOKUP_ARBITER_LEARN_LOOKUP_COUNTER", "LookupArbiterLearnLookupCtr", { { A | AP, 0x205 } }, 32, count,
      { .display = "Large Em Lookup Arbiter Learn Lookup" } },
   { "LEARN_LOOKUP_INGRESS_LOOKUP_COUNTER", "LearnLookupIngressLookupCtr", { { A | AP, 0x20b } }, 32, count,
      { .display = "Large Em Learn Lookup Ingress Lookup" } },
   { "LEARN_LOOKUP_EGRESS_LOOKUP_COUNTER", "LearnLookupEgressLookupCtr", { { A | AP, 0x20c } }, 32, count,
      { .display = "Large Em Learn Lookup Egress Lookup" } },
   { "LEARN_NOT_NEEDED_DROP_COUNTER", "LearnNotNeededDropCtr", { { A | AP, 0x20e } }, 32, drop,
      { .display = "Large Em Learn Not Needed Drop" } },
   { "COUNTER_LIMIT_MACT_DB_ENTRIES_COUNT", "CtrLimitLargeEmDbEntriesCount", { { A | AP, 0x211 } }, 18, level,
      { .display = "Large Em Counter Limit Large Em Db Entries" } },
   { "MNGMNT_REQ_COUNTERS_C", "MngmntReqReplyDropReplyNotNeededCtr", { { A | AP, 0x214 } }, 8, drop,
      { .display = "Large Em Mngmnt Req Reply Drop Reply Not Needed" } },
   { "MNGMNT_REQ_REQUEST_FIFO_ENTRY_COUNT", "MngmntReqRequestFifoEntryCount", { { A | AP, 0x215 } }, 8, level,
      { .display = "Large Em Mngmnt Req Request Fifo Entry" } },
   { "MNGMNT_REQ_REQUEST_COUNTER", "MngmntReqRequestCtr", { { A | AP, 0x216 } }, 32, count,
      { .display = "Large Em Mngmnt Req Request" } },
   { "MNGMNT_REQ_REQUEST_FIFO_WATERMARK", "MngmntReqRequestFifoWatermark", { { A | AP, 0x217 } }, 8, peak,
      { .display = "Large Em Mngmnt Req Request Fifo Watermark" } },
   { "EVENT_FIFO_EVENT_FIFO_ENTRY_COUNT", "EventFifoEventFifoEntryCount", { { A | AP, 0x23f } }, 8, level,
      { .display = "Large Em Event Fifo Event Fifo Entry" } },
   { "EVENT_FIFO_WATERMARK", "EventFifoWatermark", { { A | AP, 0x240 } }, 8, peak,
      { .display = "Large Em Event Fifo Watermark" } },
   { "EVENT_FIFO_EVENT_COUNTER", "EventFifoEventCtr", { { A | AP, 0x241 } }, 32, count,
      { .display = "Large Em Event Fifo Event" } },
   { "REPLY_FIFO_REPLY_FIFO_ENTRY_COUNT", "ReplyFifoReplyFifoEntryCount", { { A | AP, 0x24a } }, 8, level,
      { .display = "Large Em Reply Fifo Reply Fifo Entry" } },
   { "REPLY_FIFO_WATERMARK", "ReplyFifoWatermark", { { A | AP, 0x24b } }, 8, peak,
      { .display = "Large Em Reply Fifo Watermark" } },
   { "REPLY_FIFO_REPLY_COUNTER", "ReplyFifoReplyCtr", { { A | AP, 0x24c } }, 32, count,
      { .display = "Large Em Reply Fifo Reply" } },
   { "ERROR_LEARN_REQUEST_OVER_STATIC_COUNTER", "ErrorLearnRequestOverStaticCtr", { { A | AP, 0x24d } }, 8, drop,
      { .display = "Large Em Error Learn Request Over Static" } },
   { "ERROR_CHANGE_FAIL_NON_EXIST_COUNTER", "ErrorChangeFailNonExistCtr", { { A | AP, 0x24f } }, 8, drop,
      { .display = "Large Em Error Change Fail Non Exist" } },
   { "ERROR_CHANGE_REQUEST_OVER_STATIC_COUNTER", "ErrorChangeRequestOverStaticCtr", { { A | AP, 0x250 } }, 8, drop,
      { .display = "Large Em Error Change Request Over Static" } },
   { "WARNING_CHANGE_NON_EXIST_FROM_OTHER_COUNTER", "WarningChangeNonExistFromOtherCtr", { { A | AP, 0x251 } }, 8,
      drop, { .display = "Large Em Warning Change Non Exist From Other" } },
   { "WARNING_CHANGE_NON_EXIST_FROM_SELF_COUNTER", "WarningChangeNonExistFromSelfCtr", { { A | AP, 0x252 } }, 8, drop,
      { .display = "Large Em Warning Change Non Exist From Self" } },
   { "PB_TO_AR_TRANSLATION_ERR_REQUEST_COUNTER", "PbToArTranslationErrRequestCtr", { { A | AP, 0x253 } }, 8, drop,
      { .display = "Large Em Pb To Ar Translation Err Request" } },
   { "PB_TO_AR_TRANSLATION_ERR_LEARN_COUNTER", "PbToArTranslationErrLearnCtr", { { A | AP, 0x254 } }, 8, drop,
      { .display = "Large Em Pb To Ar Translation Err Learn" } },
   { "AR_TO_PB_TRANSLATION_ERR_EVENT_COUNTER", "ArToPbTranslationErrEventCtr", { { A | AP, 0x255 } }, 8, drop,
      { .display = "Large Em Ar To Pb Translation Err Event" } },
};

constexpr auto mact = aradExactMatch( { .table = "Mact", .first = 0x274, .entriesBits = 19, .requests = drop } );
constexpr auto mactPlus =
   aradExactMatch( { .table = "Mact", .first = 0x2b4, .entriesBits = 19, .insertedExisting = count } );

constexpr Reg ihb[] = {
   { "GOOD_REPLIES_COUNTER", "GoodRepliesCtr", { { A | AP, 0x203 } }, 32, count },
   { "BAD_REPLIES_COUNTER", "BadRepliesCtr", { { A | AP, 0x204 } }, 32, count },
   { "LOOKUPS_COUNTER", "LookupsCtr", { { A | AP, 0x205 } }, 32, count },
   { "NIF_PHYSICAL_ERR_COUNTER", "NifPhysicalErrCtr", { { A | AP, 0x206 } }, 32, drop },
   { "LEARNS_COUNTER", "LearnsCtr", { { A | AP, 0x207 } }, 32, count },
   { "TCAM_ACCESS_COUNTER", "TcamAccessCtr", { { A | AP, 0x30e } }, 32, count },
   { "LPM_QUERY_CNT", "LpmQueryCnt", { { A | AP, 0x324 } }, 32, count },
};

constexpr auto oema =
   aradExactMatch( { .table = "Oema", .first = 0x28e, .entriesBits = 15, .lookups = { A | AP, 0x2a0 } } );
constexpr auto oemb =
   aradExactMatch( { .table = "Oemb", .first = 0x2ce, .entriesBits = 14, .lookups = { A | AP, 0x2f0 } } );

constexpr Block blocks[] = {
   { "ihp", A | AP, ihp },
   { "ihp", A | AP, isa, "Isa", "IHP_ISA_" },
   { "ihp", A | AP, isb, "Isb", "IHP_ISB_" },
   { "ihp", A | AP, largeEm, "LargeEm", "IHP_MACT_" },
   { "ihp", A, mact, "Mact", "IHP_MACT_" },
   { "ihp", AP, mactPlus, "Mact", "IHP_MACT_" },
   { "ihb", A | AP, ihb },
   { "ihb", A | AP, oema, "Oema", "IHB_OEMA_" },
   { "ihb", A | AP, oemb, "Oemb", "IHB_OEMB_" },
};

} // namespace

constexpr std::span<Block const> aradIhpToIhb = blocks;

} // namespace KoraCounters::RegisterLines
