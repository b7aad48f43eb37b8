#pragma once
// One DMA channel of a simulated chip. It reads records off one of the chip's counter FIFOs and writes them into the
// ring in host memory that software has given it, and it does so exactly as programmed: record width, ring size and
// the FIFO's address all come from its registers.
//
//  - enable going to 1 starts it at the ring's first record, with no valid entries; `active` reads 1 until it ends.
//  - What it reads its records with can be written, but not read back.
//  - A full ring sets hostmemOverflow, and takes records again once software has consumed some.
//  - abort stops the records and is confirmed by `aborted`, until it is written 0.
//  - A wrong command for the FIFO sets sbusackTimeout, a ring outside the DMA memory hostmemTimeout, more records
//    consumed than there were `error`.

#include "hardware/Registers.h"

#include <array>

namespace Sim {

using CounterRecord = std::array<U32, 4>;

class CounterFifo {
 public:
   explicit CounterFifo( Hardware::ChipType type = Hardware::chipTypeUnknown_ ) : type_( type ) {}

   U32 read( U32 offset ) const; // offsets as in the register map
   void write( U32 offset, U32 value );

   // Whether the channel reads that FIFO and runs.
   bool reads( U32 fifo );
   bool send( CounterRecord const & record ); // false: nothing was written, and the record waits

   U32 announced( U32 fifo ) const; // records of the FIFO that the host hasn't consumed, as far as the chip has heard

   // Whether that one of them lies in host memory as it was written: the newest is of age 0.
   bool holds( U32 fifo, U32 age, CounterRecord const & record ) const;

   // What the status shows whatever the channel does: bits that are always set, and bits that never are.
   void statusFaultIs( U32 set, U32 never ) {
      set_ = set;
      never_ = never;
   }

 private:
   using Offset = Hardware::CmicRegisterMap::Offset;

   U32 & word( U32 offset ) { return words_[ offset / 4 ]; }

   U32 word( U32 offset ) const { return words_[ offset / 4 ]; }

   bool isFor( U32 fifo, U8 & accessType, U8 & block ) const;
   void configIs( U32 value );
   void statusBitIs( void ( Hardware::CmicFifoRdDmaStat::*bit )( U32 ), bool value );
   U32 entries() const;
   U32 recordWords() const;

   Hardware::ChipType type_;
   std::array<U32, Hardware::CmicRegisterMap::channelBytes / 4> words_ = {};
   U32 next_ = 0; // place of the next record in the ring
   U32 set_ = 0;
   U32 never_ = 0;
};

} // namespace Sim
