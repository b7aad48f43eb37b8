#pragma once
// The DMA channel that writes the records of one counter FIFO into its ring in host memory.
//
// The chip's registers are all the state there is, so an object may be made for each use. Every operation throws
// ChipGone when the chip vanishes under it. What had been written by then stays, and start() copes with it.

#include "fru/Fru.h"
#include "hardware/Registers.h"
#include "kora/CrpsCounters.h"

namespace KoraCounters {

class FifoDmaChannel {
 public:
   FifoDmaChannel( Fru::HamImpl & chip, Hardware::Kora::FapRevision revision, U16 fifo );

   // From the first record of the ring at that physical address, whatever the channel did before.
   void start( U64 ring );

   // Waits until the chip has let go of the ring. One that never does holds the agent for 30 seconds; its channel is
   // off then all the same.
   void stop();

   bool isEnabled() const;
   bool isRunning() const; // and doesn't pause
   bool isSet(
      U64 ring ) const; // and runs, just as start() leaves it: false also when the chip has missed a part of that
   bool goesOn( U64 ring ) const; // is set, and at work without an error: it has read records

   // No further records come into its ring until it starts anew. True: it holds some that would be lost then. The counter
   // engine takes them as ever.
   bool pause( U64 ring );

   U32 status() const; // the word as read, for CmicFifoRdDmaStat
   void clearErrors();
   void dumpRegisters() const; // into the trace

 private:
   using Map = Hardware::CmicRegisterMap;
   using Register = U32 ( Map::* )( U32 cmic, U32 channel ) const;

   struct Source { // what the channel reads, word by word
      U32 address, command, width;
   };

   Source source() const;
   void writeSource();
   bool isAt( U64 ring ) const;
   bool hasRead( U64 ring ) const;
   void set( Hardware::CmicFifoRdDmaCfg & config ) const; // what it leaves alone stays as the chip has it
   void set( Hardware::CmicFifoRdDmaCfg1 & config ) const;
   U32 read( Register place ) const;
   void read( Register place, AsicUtils::ChipAsicBase & image ) const;
   void write( Register place, U32 value );
   void write( Register place, AsicUtils::ChipAsicBase & image ) { write( place, *image.data() ); }
   bool doAbort( AsicUtils::ChipAsicBase & config );

   Fru::HamImpl & chip_;
   Hardware::ChipType const type_;
   Hardware::Kora::CrpsCounters const & crpsCounters_;
   Map const & map_;
   U16 const fifo_;
   U32 const channel_;
   U32 cmic_;
};

} // namespace KoraCounters
