#pragma once
// How the debug registers are written down: one line a register or register array, beginning with its address on
// every revision, so that a block can be held against the chip's register manual by eye. expand() makes the rows.
//
//    constexpr Reg cdu[] = {
//       { { { J2, 0x3a8 }, { J2C, 0x3a9 } }, 64, drop, "RX_PKT_OVF_DROP_COUNTER[0-15]" },
//       { { { J2C, 0x583 } }, 32, count, "SCH_CNT_DEC_TH", { .mask = 0x7fff } },
//       { { { J, 0x519 }, { QAX, 0x517, 12, 0x7ff } }, 14, level, "HRF_RX_LEVEL[0-3]", "RxFifoLevel#" },
//    };
//    constexpr Block blocks[] = { { "cdu0-3", J2 | J2C, cdu }, { "cdu4-9", J2, cdu } };
//
// Reg { { { revisions, address, [bits, mask] }, ... }, bits, kind, chip's name, [counter's name,] [{ more }] }
//  - Revisions joined by | share a row. Bits and mask of an address win over the register's. Whatever else
//    differs between revisions or elements takes lines of its own.
//  - kind: count, drop (counts errors), level (last value), peak, low, dropPeak.
//  - The chip's name goes without the block's ("CDU_"). A range in it, "0-15", makes an array: a row an element,
//    at rising addresses from the one given.
//  - more, in this order:
//       .display   where it isn't the derived one
//       .mask      low bits that count
//       .fields    a constexpr list of Field
//       .elements  names for the elements, "P0 P1" or "24-83", where their numbers don't do. Without a range in
//                  the chip's name it makes an array whose rows share that name.
//       .step      from one element's address to the next, 1
//       .numbered  the rows carry their element's number, from 0
//       .external  the value comes from the external counters
//
// Field { chip's name, first bit, last bit, [name,] [{ .step, .fetch, .type }] }
//  - A range in the chip's name repeats the field every .step bits, or end to end. A leading * stands for the
//    register's name. .fetch = low or peak, .type = 0 or 1 where they aren't the register's.
//
// Block { instances, revisions, registers, [counters' prefix, [chip names' prefix, [displays' prefix]]] }
//  - Rows of other revisions are left out: that makes a twin with fewer registers.
//  - An instance may take several lines, say to name one revision's rows otherwise, "Fcr" for "Fcr0"; its rows
//    are sorted together. Instances stand in the order of their first line.
//  - Twins that differ in a few texts come from a constexpr function of those texts, returning an array of Reg.
//
// In names, displays and fields' names # is the element, @ the block ("Cdu"), $ its number ("0").
// unstated( ... ) marks an address or a chip's name that is not known yet; a test counts them. A register moves when its
// address is filled in, and with it where its counts stand: host/DropReader.h reads a few by their places.
//
// What is derived from RX_PLL_0_CNT[1]
//  - counter's name     RxPll0Cnt1, after "Cdu0" except on Arad
//  - display            "Rx Pll0 Cnt[1]"; on Arad without a last word for counter, on Jericho from the counter's name
//  - field's name       RxPll0Cnt
//  - order in a block   by address, then by the order of the revisions below

#include "descriptors/DebugDescriptors.h"

#include <initializer_list>
#include <span>

namespace KoraCounters::RegisterLines {

// Revisions. Rows at one address stand in this order.
enum : U16 {
   AP = 1 << 0, // Arad Plus
   A = 1 << 1,
   J = 1 << 2, // Jericho, all steppings
   JA0 = 1 << 3,
   JA1 = 1 << 4,
   JB0 = 1 << 5,
   JP = 1 << 6, // Jericho Plus
   QAX = 1 << 7,
   J2 = 1 << 8, // Jericho2, all steppings
   J2B1 = 1 << 9,
   J2C = 1 << 10,
   Q2A = 1 << 11,
   J2CP = 1 << 12,
};

// Fetch type in the low two bits, counter type above.
enum Kind : U8 { count = 0, level = 1, peak = 2, low = 3, drop = 4, dropPeak = 6 };

struct Address {
   constexpr Address( U32 address = 0, bool isKnown = true ) : value( address ), known( isKnown ) {}

   U32 value;
   bool known;
};

struct ChipName {
   constexpr ChipName( char const * name, bool isKnown = true ) : text( name ), known( isKnown ) {}

   char const * text;
   bool known;
};

constexpr Address unstated( U32 address ) { return { address, false }; }

constexpr ChipName unstated( char const * name ) { return { name, false }; }

struct At {
   U16 revisions = 0;
   Address address;
   U16 bits = 0;
   U64 mask = 0;
};

struct FieldMore {
   U16 step = 0;
   U8 fetch = 5;
   U8 type = 2;
};

struct Field {
   constexpr Field( char const * chipName, U16 firstBit, U16 lastBit, FieldMore others = {} )
      : Field( chipName, firstBit, lastBit, nullptr, others ) {}

   constexpr Field( char const * chipName, U16 firstBit, U16 lastBit, char const * fieldName, FieldMore others = {} )
      : chip( chipName ),
        name( fieldName ),
        first( firstBit ),
        last( lastBit ),
        more( others ) {}

   char const * chip;
   char const * name;
   U16 first;
   U16 last;
   FieldMore more;
};

struct More {
   char const * display = nullptr;
   U64 mask = 0;
   std::span<Field const> fields = {};
   char const * elements = nullptr;
   U8 step = 1;
   bool numbered = false;
   bool external = false;
};

struct Reg {
   constexpr Reg( std::initializer_list<At> places, U16 width, Kind how, ChipName chipName, More others = {} )
      : Reg( places, width, how, chipName, nullptr, others ) {}

   constexpr Reg( std::initializer_list<At> places, U16 width, Kind how, ChipName chipName, char const * counterName,
      More others = {} )
      : bits( width ),
        kind( how ),
        chip( chipName ),
        name( counterName ),
        more( others ) {
      for( At * next = at; At const & place : places )
         *next++ = place;
   }

   At at[ 4 ]; // unused ones have no revisions
   U16 bits;
   Kind kind;
   ChipName chip;
   char const * name;
   More more;
};

struct Block {
   char const * instances;
   U16 revisions;
   std::span<Reg const> registers;
   char const * prefix = nullptr;
   char const * chipPrefix = nullptr;
   char const * displayPrefix = "";
};

using Blocks = std::vector<std::span<Block const>>;

enum class Style { arad, jericho, jericho2 };

std::vector<DescriptorStruct> expand( Style style, Blocks const & blocks );

Blocks aradBlocks();
Blocks jerichoBlocks();
Blocks jericho2Blocks();

} // namespace KoraCounters::RegisterLines
