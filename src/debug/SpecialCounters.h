#pragma once
// Sums of debug counters that everybody sees: drops, bandwidth, congestion marks. After each poll they are added up for
// each chip and handed to whoever publishes them.

#include "hardware/Revision.h"
#include "vek/Entity.h"

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace KoraCounters {

enum SpecialSink : U32 { // where a sum goes
   internalDrop_,
   rqpDiscards_,
   mactCamEntries_,
   ecnMarks_,
   ipsecInput_,
   ireEventor_,
   enqueuedBytesOfCore0_,
   discardedBytesOfCore0_,
   enqueuedBytesOfCore1_,
   discardedBytesOfCore1_,
   specialSinks_,
};

enum SpecialSumTold : U32 { // after each poll
   present_,  // while its chip is there
   onceRead_, // a level, which has no value until then
   alsoAway_, // it may have been read before the chip left
};

constexpr char const * asJericho2 = "=";

struct SpecialCounter {
   Vek::String name;
   Vek::String snapshot; // since when it counts; empty: ever
   SpecialSink sink;
   SpecialSumTold told;

   // What is added up on each chip family. Null: there is no such sum. Nothing: it is 0.
   char const * arad;
   char const * jericho;
   char const * qumranAx;
   char const * jericho2;
   char const * jericho2c = asJericho2;

   char const * listOf( Hardware::Kora::FapRevMajor major ) const;

   // The debug counters to add up on a chip of that revision.
   std::optional<std::vector<Vek::String>> counterList( Hardware::Kora::FapRevision const & revision ) const;
};

std::span<SpecialCounter const> specialCounters();

bool isTold( SpecialSink sink, Hardware::Kora::FapRevMajor major ); // whether chips of that family have such a sum

struct SpecialDebugCounters : Vek::Entity { // who takes the sums; all of a sink's go to one
   using Callback = std::function<void( Vek::String const & name, U32 fapId, U64 sum, Vek::Seconds time )>;

   std::array<Callback, specialSinks_> callback;
};

} // namespace KoraCounters
