#pragma once
// How the chips write a counter record. The ring holds 3 or 4 words for each; all fields lie in the first three.
//
// The count field begins with the packets. The rest depends on how the engine stores its counts: bytes, the packets
// of the next counter, or nothing.

#include "kora/CrpsCounters.h"

#include <cstring>

namespace KoraCounters {

using Record = unsigned __int128;

inline Record recordAt( U32 const * words ) {
   U64 low;
   std::memcpy( &low, words, sizeof low );
   return static_cast<Record>( words[ 2 ] ) << 64 | low;
}

struct Bits {
   U8 lowest = 0;
   U8 width = 0; // at most 64; 0: the field doesn't exist, and reads 0
};

constexpr U64 field( Record record, Bits bits ) {
   return bits.width ? static_cast<U64>( record >> bits.lowest ) & ~0ull >> ( 64 - bits.width ) : 0;
}

struct RecordLayout {
   Bits valid;
   U8 validValue;
   Bits eccError;
   Bits core;
   Bits engine;
   Bits address;
   U8 countLowest, countWidth;
   U8 packetsWidth[ 5 ]; // by storage type; 0: that chip can't store so

   // Each engine that can write into a FIFO has a number of its own below this.
   constexpr U32 engines() const { return 1u << ( core.width + engine.width ); }

   constexpr U32 engineNumber( Record record ) const {
      return static_cast<U32>( field( record, core ) << engine.width | field( record, engine ) );
   }

   constexpr U32 engineNumber( Hardware::Kora::Counters::CoreCrpsInfo const & its ) const {
      U32 const ofCore = core.width ? its.localCoreId.value() : 0;
      U32 const ofEngine = engine.width ? its.crpsId.value() : 0;
      return ofCore << engine.width | ofEngine;
   }

   constexpr bool isValid( Record record ) const { return field( record, valid ) == validValue; }

   constexpr Bits packets( U32 storage ) const { return { countLowest, packetsWidth[ storage ] }; }

   constexpr Bits rest( U32 storage ) const { // of those that have one
      using Storage = Hardware::Kora::CrpsCounters;
      if( storage != Storage::packetsAndBytes_ && storage != Storage::packets_ )
         return {};
      U8 const first = packetsWidth[ storage ];
      return { static_cast<U8>( countLowest + first ), static_cast<U8>( countWidth - first ) };
   }

   constexpr bool counts( Record record ) const { return record >> countLowest << ( 128 - countWidth ); }
};

// clang-format off
// Packets' widths are those of: no type, single, packets, both, maximum.
//                                             valid    ecc      core     engine   address      count    packets
inline constexpr RecordLayout aradRecord{     { 0,1 },  1, {},       {},       {},       { 4,15 },  20, 59, { 0, 59,  0, 26, 59 } };
inline constexpr RecordLayout jerichoRecord{  { 0,1 },  1, { 84,1 }, {},       { 79,5 }, { 1,14 },  15, 64, { 0, 64, 32, 28, 64 } };
inline constexpr RecordLayout qumranAxRecord{ { 0,1 },  1, { 82,1 }, {},       { 77,5 }, { 1,12 },  13, 64, { 0, 64, 32, 28, 64 } };
inline constexpr RecordLayout jericho2Record{ { 94,2 }, 0, { 93,1 }, { 89,1 }, { 83,6 }, { 68,15 },  0, 68, { 0,  0, 34, 30, 64 } };
// clang-format on

} // namespace KoraCounters
