#pragma once
// The first word of a command to a chip and of its answer. A command goes on with the address and, for a write, the
// data; the answer to a read goes on with the data.
//
//                 opcode   block    access type   data words
//    format 3     26-31    20-25    14-16         7-13
//    format 4     26-31    19-25    14-18         7-13
//
// An answer has the request's opcode plus 1. With its error flag set, the data is an error code.

#include "vek/Types.h"

namespace SchanAccel {

enum Opcode : U32 {
   readMemory = 7,
   writeMemory = 9,
   readRegister = 11,
   writeRegister = 13,
   fifoRead = 0x2a, // what a DMA channel repeats
};

constexpr U32 maxDataWords = 32;
constexpr U32 maxCommandWords = 2 + maxDataWords;
constexpr U32 errorFlag = 1u << 6; // format 3 knows a second one, bit 7

constexpr U32 commandHeader( U32 format, U32 opcode, U32 block, U32 accessType, U32 dataWords = 0 ) {
   U32 const place = format == 3 ? ( block & 0x3f ) << 20 | ( accessType & 0x7 ) << 14
                                 : ( block & 0x7f ) << 19 | ( accessType & 0x1f ) << 14;
   return opcode << 26 | place | ( dataWords & 0x7f ) << 7;
}

constexpr U32 opcodeOf( U32 header ) { return header >> 26; }

constexpr U8 blockOf( U32 format, U32 header ) {
   return static_cast<U8>( format == 3 ? header >> 20 & 0x3f : header >> 19 & 0x7f );
}

constexpr U8 accessTypeOf( U32 format, U32 header ) {
   return static_cast<U8>( header >> 14 & ( format == 3 ? 0x7 : 0x1f ) );
}

constexpr U32 errorMask( U32 format ) { return format == 3 ? 3 * errorFlag : errorFlag; }

constexpr bool isError( U32 format, U32 header ) { return header & errorMask( format ); }

} // namespace SchanAccel
