/*
 * Plays one DMA channel that copies counter records into a ring in host memory. Software sets it
 * up through write(), and configIs() starts it with an empty ring. reads() tells whether the
 * channel serves a FIFO, and is to be asked before send() puts a record there. The count of valid
 * entries rises with each record sent and falls as software reports entries read. announced() and
 * holds() look back into the ring to tell what the host has done with it.
 */
#include "sim/CounterFifo.h"

#include "mem/Dmamem.h"
#include "schan/Command.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace Sim {

using Hardware::CmicFifoRdDmaCfg;
using Hardware::CmicFifoRdDmaStat;
using Map = Hardware::CmicRegisterMap;

namespace {

// A register image over a word that is only read.
template<class Image>
Image image( U32 const & word ) {
   return Image( Hardware::chipTypeUnknown_, const_cast<U32 *>( &word ), sizeof( word ), false, 0 );
}

} // namespace

U32 CounterFifo::read( U32 offset ) const {
   switch( offset ) {
   case Map::statOffset:
      // Bits in never_ read 0 even if they are in set_ too.
      return ( word( offset ) | set_ ) & ~never_;
   case Map::writePtrLoOffset:
      // Derived from next_, never stored: with 5-word records and next_ at 3, it is 60 bytes past
      // the start.
      return word( Map::startAddrLoOffset ) + next_ * recordWords() * 4;
   case Map::schanAddrOffset:
   case Map::schanCommandOffset:
   case Map::auxConfigOffset:
      return 0; // write only
   default:
      return word( offset );
   }
}

void CounterFifo::write( U32 offset, U32 value ) {
   U32 & valid = word( Map::validEntriesOffset );
   switch( offset ) {
   case Map::configOffset:
      configIs( value );
      return;
   case Map::statClrOffset: {
      // Collects the bits that may be cleared, so that ones written elsewhere leave the other
      // status bits alone.
      U32 sticky = 0;
      auto bits = image<CmicFifoRdDmaStat>( sticky );
      bits.hostmemOverflowIs( 1 );
      bits.hostmemTimeoutIs( 1 );
      word( Map::statOffset ) &= ~( value & sticky );
      return;
   }
   case Map::entriesReadOffset:
      // Tested before the subtraction, which stops at 0. Of 10 valid entries, reporting 4 leaves
      // 6, while reporting 12 leaves none and sets the error bit.
      if( value > valid )
         statusBitIs( &CmicFifoRdDmaStat::errorIs, true );
      valid -= std::min( valid, value );
      break;
   case Map::statOffset:
   case Map::writePtrLoOffset:
   case Map::writePtrHiOffset:
      return; // read only
   }
   word( offset ) = value;
}

void CounterFifo::configIs( U32 value ) {
   auto const before = image<CmicFifoRdDmaCfg>( word( Map::configOffset ) );
   // Read out now, because `before` looks at the register itself, which the next line overwrites.
   bool const ran = before.enable();
   word( Map::configOffset ) = value;
   auto const now = image<CmicFifoRdDmaCfg>( word( Map::configOffset ) );
   // Only going from disabled to enabled starts the ring over. Writing the configuration of a
   // running channel keeps its position and entries.
   if( now.enable() && !ran ) {
      next_ = 0;
      word( Map::validEntriesOffset ) = 0;
      word( Map::statOffset ) = 0;
   }
   statusBitIs( &CmicFifoRdDmaStat::activeIs, now.enable() );
   // The aborted bit comes on only if the channel was enabled before this write, and goes off once
   // abort is withdrawn.
   if( !now.abort() )
      statusBitIs( &CmicFifoRdDmaStat::abortedIs, false );
   else if( ran )
      statusBitIs( &CmicFifoRdDmaStat::abortedIs, true );
}

void CounterFifo::statusBitIs( void ( CmicFifoRdDmaStat::*bit )( U32 ), bool value ) {
   auto status = image<CmicFifoRdDmaStat>( word( Map::statOffset ) );
   ( status.*bit )( value );
}

U32 CounterFifo::entries() const {
   // Selector 0 gives 64 entries, 4 gives 1024.
   return 64u << image<CmicFifoRdDmaCfg>( word( Map::configOffset ) ).hostNumEntriesSel();
}

U32 CounterFifo::recordWords() const { return image<CmicFifoRdDmaCfg>( word( Map::configOffset ) ).beatCount(); }

// Compares the address alone, and fills in the access type and block for reads() to check the
// command with.
bool CounterFifo::isFor( U32 fifo, U8 & accessType, U8 & block ) const {
   U32 address = 0;
   Hardware::CrpsPrefetchHead::getSchanAddress( type_, static_cast<U8>( fifo ), address, accessType, block, 0, 0, 0 );
   return word( Map::schanAddrOffset ) == address;
}

bool CounterFifo::reads( U32 fifo ) {
   if( !word( Map::configOffset ) ) // most are never used
      return false;
   auto const config = image<CmicFifoRdDmaCfg>( word( Map::configOffset ) );
   U8 accessType = 0;
   U8 block = 0;
   if( !config.enable() || config.abort() || !isFor( fifo, accessType, block ) )
      return false;
   U32 const words = Hardware::CrpsPrefetchHead::width( type_, static_cast<U8>( fifo ) );
   U32 const format = Hardware::Kora::schanHeaderVersion( type_ );
   // A channel aimed at this FIFO with the wrong record size or command reads nothing and shows a
   // timeout in its status.
   if( config.beatCount() == words
      && word( Map::schanCommandOffset )
         == SchanAccel::commandHeader( format, SchanAccel::fifoRead, block, accessType, words ) )
      return true;
   statusBitIs( &CmicFifoRdDmaStat::sbusackTimeoutIs, true );
   return false;
}

bool CounterFifo::send( CounterRecord const & record ) {
   U32 & valid = word( Map::validEntriesOffset );
   // A full ring refuses the record instead of overwriting one that the host hasn't reported as
   // read.
   if( valid >= entries() ) {
      statusBitIs( &CmicFifoRdDmaStat::hostmemOverflowIs, true );
      return false;
   }
   void * const memory = word( Map::startAddrHiOffset ) ? nullptr : dmamem_ptr( read( Map::writePtrLoOffset ) );
   if( !memory ) {
      statusBitIs( &CmicFifoRdDmaStat::hostmemTimeoutIs, true );
      return false;
   }
   std::memcpy( memory, record.data(), recordWords() * sizeof( U32 ) );
   // The record has to be in memory before the count that announces it goes up, or the host could
   // read a stale entry.
   std::atomic_thread_fence( std::memory_order_release );
   next_ = ( next_ + 1 ) % entries();
   ++valid;
   return true;
}

U32 CounterFifo::announced( U32 fifo ) const {
   U8 accessType = 0;
   U8 block = 0;
   return isFor( fifo, accessType, block ) ? word( Map::validEntriesOffset ) : 0;
}

bool CounterFifo::holds( U32 fifo, U32 age, CounterRecord const & record ) const {
   if( age >= announced( fifo ) )
      return false;
   U32 const bytes = recordWords() * sizeof( U32 );
   // Age 0 is the newest record, just before next_. Adding entries() keeps the difference from
   // going below 0: with 64 entries, next_ at 2 and age 3, the place is 62.
   U32 const place = ( next_ + entries() - 1 - age ) % entries();
   return std::memcmp( dmamem_ptr( word( Map::startAddrLoOffset ) + place * bytes ), record.data(), bytes ) == 0;
}

} // namespace Sim
