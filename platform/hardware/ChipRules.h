#pragma once
// How the counters of ports are numbered, and how a counter is cut out of the data of a register.

#include "vek/Types.h"

#include <algorithm>
#include <cstring>

namespace Hardware::Kora {

constexpr U32 queuesPerPort = 8;

// Where a counter exists for each queue or priority, the others follow the first.
enum PortCounter : U32 {
   egqDcm_ = 1,
   cduIndiscardPort_ = 15,
   nbiIndiscardPort_ = 66,
   nbiIndiscardPriorityPort_ = 67,
   nbiNumThrownBurstsRxHrf_ = 68,
   nbiNumThrownBurstsRxPort_ = 69,
   firstPortMib_ = 0x46,
   pfcPauseFrames_ = 0x5b,
   pfcPauseOffFrames_ = 0x63,
   lastPortMib_ = 0x94,
};

} // namespace Hardware::Kora

namespace KoraCounters {

// Bits `lowest` to `highest` of the data, right-aligned in a 64-bit result. Bits beyond the data are 0.
inline void extractBits( U32 const * data, U32 dataBytes, U32 lowest, U32 highest, void * result, U32 resultBytes ) {
   unsigned __int128 words = 0; // 64 bits at any offset touch three words
   for( U32 i = 0, word = lowest / 32; i < 3 && word < dataBytes / 4; ++i, ++word )
      words |= static_cast<unsigned __int128>( data[ word ] ) << 32 * i;
   U64 value = static_cast<U64>( words >> lowest % 32 );
   if( U32 const width = highest - lowest + 1; width < 64 )
      value &= ( U64( 1 ) << width ) - 1;
   std::memcpy( result, &value, std::min<std::size_t>( resultBytes, sizeof value ) );
}

} // namespace KoraCounters
