/*
 * Programs and judges the DMA channel of one FIFO through registers that are picked by pointers to
 * members of the chip's register map. start() stops what ran before, writes the source and the
 * ring's address, and enables the channel last. The set() functions define the configuration once,
 * both for start() and for isSet(), which compares the chip with it. goesOn() and pause() serve a
 * caller that finds a channel already running: the first tells whether it can be left alone, the
 * second halts it while its old records are taken.
 */
#include "engine/FifoDmaChannel.h"

#include "engine/ChipAccess.h"
#include "flitlogger/Pairedlog.h"
#include "schan/Command.h"
#include "vek/Env.h"

namespace KoraCounters {

using Hardware::CmicFifoRdDmaCfg;
using Hardware::CmicFifoRdDmaCfg1;
using Hardware::CmicFifoRdDmaStat;
using Hardware::CmicFifoRdDmaStatClr;
using Hardware::CrpsPrefetchHead;
using Hardware::Kora::CrpsCounters;

namespace {

Vek::Trace trace( "FifoDmaSm" );

// At one look per 100 microseconds, stop() gives up waiting after at most 300000 looks.
constexpr Vek::Seconds abortTimeout = 30;
constexpr Vek::Seconds abortPollPeriod = 100e-6;
constexpr U32 ringOf16384Records = 8; // as hostNumEntriesSel puts it

} // namespace

// The map, the channel and the CMIC are taken from crpsCounters_, so that member has to stay
// declared before them.
FifoDmaChannel::FifoDmaChannel( Fru::HamImpl & chip, Hardware::Kora::FapRevision revision, U16 fifo )
   : chip_( chip ),
     type_( revision.chipType() ),
     crpsCounters_( *CrpsCounters::crpsCountersFactory( revision.majorRev ) ),
     map_( *crpsCounters_.cmicRegisterMap() ),
     fifo_( fifo ),
     channel_( crpsCounters_.fifoChannel( fifo ) ),
     cmic_( crpsCounters_.cmicId() ) {}

U32 FifoDmaChannel::read( Register place ) const { return readRegister( chip_, ( map_.*place )( cmic_, channel_ ) ); }

void FifoDmaChannel::read( Register place, AsicUtils::ChipAsicBase & image ) const {
   *image.data() = readPresentRegister( chip_, ( map_.*place )( cmic_, channel_ ) );
}

void FifoDmaChannel::write( Register place, U32 value ) {
   writeRegister( chip_, ( map_.*place )( cmic_, channel_ ), value );
}

FifoDmaChannel::Source FifoDmaChannel::source() const {
   auto const head = crpsCounters_.prefetchHead( fifo_ );
   U32 const width = CrpsPrefetchHead::width( type_, head.selector );
   U32 address = 0;
   U8 accessType = 0;
   U8 block = 0;
   bool const success = CrpsPrefetchHead::getSchanAddress(
      type_, head.selector, address, accessType, block, head.instance, head.index, head.arrayIndex );
   VEK_ASSERT( success );
   return { address,
      SchanAccel::commandHeader(
         Hardware::Kora::schanHeaderVersion( type_ ), SchanAccel::fifoRead, block, accessType, width ),
      width };
}

// Nobody knows whether these can be read back.
void FifoDmaChannel::writeSource() {
   Source const from = source();
   write( &Map::schanAddr, from.address );
   write( &Map::schanCommand, from.command );
   write( &Map::auxConfig, crpsCounters_.auxiliaryConfig() );
}

void FifoDmaChannel::start( U64 ring ) {
   // The FIFO may have been served through CMIC 0 before. A copy is pointed there, so that this
   // object keeps its own CMIC; if that is 0 as well, the second stop() finds the channel off and
   // returns.
   if( !map_.singleCmic() ) {
      FifoDmaChannel former( *this );
      former.cmic_ = 0;
      former.stop();
   }
   stop();

   writeSource();
   // The ring's address goes in as two halves: for 0x123456000 the low register gets 0x23456000
   // and the high one 1, combined with the map's own bits.
   write( &Map::startAddrLo, static_cast<U32>( ring ) );
   if( map_.hasStartAddrHi() )
      write( &Map::startAddrHi, map_.startAddrHiBits() | static_cast<U32>( ring >> 32 ) );

   CmicFifoRdDmaCfg::WithStorage config( type_ );
   read( &Map::config, config );
   set( config );
   // set() turns the enable bit on, which isSet() relies on. It is taken back here so that config1
   // is in place before the channel runs.
   config.enableIs( 0 );
   write( &Map::config, config );
   writeSource(); // once more: the chip, which was there in between, may have missed the first time
   if( map_.hasConfig1() ) {
      CmicFifoRdDmaCfg1::WithStorage config1( type_ );
      read( &Map::config1, config1 );
      set( config1 );
      write( &Map::config1, config1 );
   }
   config.enableIs( 1 );
   write( &Map::config, config );
   dumpRegisters();
}

// A field that is added here is checked by isSet() too, so a channel that runs with another value
// of it then counts as not set.
void FifoDmaChannel::set( CmicFifoRdDmaCfg & config ) const {
   config.nackFatalIs( 1 );
   config.beatCountIs( source().width );
   config.hostNumEntriesSelIs( ringOf16384Records );
   config.endianessIs( 0 );
   config.timeoutCountIs( map_.timeoutCount( crpsCounters_.fifoDmaTimeout() ) );
   config.abortIs( 0 );
   config.enableIs( 1 );
}

void FifoDmaChannel::set( CmicFifoRdDmaCfg1 & config ) const {
   config.timeoutCountMsbBitsIs( map_.timeoutCountMsbBits( crpsCounters_.fifoDmaTimeout() ) );
}

// Asks for an abort, waits for it, and only then disables the channel. One that is off already is
// left untouched.
void FifoDmaChannel::stop() {
   VEK_TRACE( trace, 7, "stopFifoDma fifoId: ", fifo_, ", cmicId: ", cmic_ );
   CmicFifoRdDmaCfg::WithStorage config( type_ );
   read( &Map::config, config );
   if( !config.enable() ) {
      VEK_TRACE( trace, 2, "stopFifoDma - FIFO DMA not enabled" );
      return;
   }
   config.abortIs( 1 );
   // Kept for later instead of returning at once, because the channel is to be disabled even when
   // the abort isn't confirmed. In that case the abort bit stays set until start() writes a
   // configuration without it.
   bool const aborted = doAbort( config );
   config.enableIs( 0 );
   write( &Map::config, config );
   if( isEnabled() )
      throw ChipGone( map_.config( cmic_, channel_ ) ); // it has missed that
   if( !aborted ) {
      VEK_TRACE( trace, 1, "stopFifoDma - FIFO DMA abort failed!!\n" );
      return;
   }
   clearErrors();
   config.abortIs( 0 );
   write( &Map::config, config );
}

bool FifoDmaChannel::doAbort( AsicUtils::ChipAsicBase & config ) {
   Vek::Seconds const deadline = Vek::System::currentTime() + abortTimeout;
   CmicFifoRdDmaStat::WithStorage status( type_ );
   // An error ends the wait as well, but counts as failure unless the abort is confirmed too.
   // Simulation succeeds after one round, whatever the status says.
   do {
      if( isRunning() ) // still: a chip may miss a write, and would never confirm it
         write( &Map::config, config );
      Vek::System::sleep( abortPollPeriod );
      read( &Map::stat, status );
   } while( !status.aborted() && !status.error() && Vek::System::currentTime() < deadline && !inSimulation() );
   return status.aborted() || inSimulation();
}

bool FifoDmaChannel::isEnabled() const {
   CmicFifoRdDmaCfg::WithStorage config( type_ );
   read( &Map::config, config );
   return config.enable();
}

bool FifoDmaChannel::isRunning() const {
   CmicFifoRdDmaCfg::WithStorage config( type_ );
   read( &Map::config, config );
   return config.enable() && !config.abort();
}

bool FifoDmaChannel::isAt( U64 ring ) const {
   auto const holds = [ this ]( Register place, U32 value ) {
      return readPresentRegister( chip_, ( map_.*place )( cmic_, channel_ ) ) == value;
   };
   return holds( &Map::startAddrLo, static_cast<U32>( ring ) )
      && ( !map_.hasStartAddrHi()
         || holds( &Map::startAddrHi, map_.startAddrHiBits() | static_cast<U32>( ring >> 32 ) ) );
}

// A look that misses the chip mustn't end a channel that is in order.
bool FifoDmaChannel::isSet( U64 ring ) const {
   // Applies set() to what the chip holds: if the word doesn't change, the fields that set()
   // writes were right. A cleared enable bit or a set abort bit changes it, so a paused channel
   // doesn't pass.
   auto const isAsSet = [ this ]( Register place, auto && config ) {
      read( place, config );
      U32 const its = *config.data();
      set( config );
      return *config.data() == its;
   };
   return isAsSet( &Map::config, CmicFifoRdDmaCfg::WithStorage( type_ ) )
      && ( !map_.hasConfig1() || isAsSet( &Map::config1, CmicFifoRdDmaCfg1::WithStorage( type_ ) ) ) && isAt( ring );
}

// Where it hasn't, it may have been set for a chip of another family: nobody could tell, and to begin anew costs nothing.
bool FifoDmaChannel::hasRead( U64 ring ) const {
   // A write pointer that is back at the ring's start would look unused, hence the second test.
   return read( &Map::writePtrLo ) != static_cast<U32>( ring ) || read( &Map::validEntries );
}

bool FifoDmaChannel::goesOn( U64 ring ) const {
   CmicFifoRdDmaStat::WithStorage status( type_ );
   read( &Map::stat, status );
   return status.active() && !status.error() && !status.aborted() && hasRead( ring ) && isSet( ring );
}

bool FifoDmaChannel::pause( U64 ring ) {
   CmicFifoRdDmaCfg::WithStorage config( type_ );
   read( &Map::config, config );
   if( !config.enable() )
      return false;
   // The enable bit stays on, so isEnabled() is still true while isRunning() is false. Old records
   // are worth waiting for only if width, ring size, byte order and address are as start() would
   // set them; otherwise the result is false and the caller can start anew at once.
   config.abortIs( 1 );
   write( &Map::config, config );
   return config.beatCount() == source().width && config.hostNumEntriesSel() == ringOf16384Records
      && !config.endianess() && isAt( ring ) && readPresentRegister( chip_, map_.validEntries( cmic_, channel_ ) );
}

U32 FifoDmaChannel::status() const { return read( &Map::stat ); }

void FifoDmaChannel::clearErrors() {
   CmicFifoRdDmaStatClr::WithStorage errors( type_ );
   errors.hostmemOverflowIs( 1 );
   errors.hostmemTimeoutIs( 1 );
   errors.ecc2BitCheckFailIs( 1 );
   write( &Map::statClr, errors );
}

void FifoDmaChannel::dumpRegisters() const {
   // Registers that this chip's map lacks aren't read and show as 0.
   auto const readIf = [ this ]( U64 exists, Register place ) { return exists ? read( place ) : 0; };
   U32 const config = read( &Map::config );
   U32 const config1 = readIf( map_.hasConfig1(), &Map::config1 );
   U32 const stat = status();
   U32 const startAddrLo = read( &Map::startAddrLo );
   U32 const startAddrHi = readIf( map_.hasStartAddrHi(), &Map::startAddrHi );
   U32 const writePtrLo = read( &Map::writePtrLo );
   U32 const writePtrHi = readIf( map_.hasWritePtrHi(), &Map::writePtrHi );
   U32 const validEntries = read( &Map::validEntries );
   U32 const entriesRead = read( &Map::entriesRead );
   PAIRED( trace,
      "dumpFifoDmaRegisters - fifoId: %s, cmicId: %s, fifoChannel: %s, config: 0x%x, config1: 0x%x, stat: 0x%x, "
      "startAddrHi: 0x%x, startAddrLo: 0x%x, writePtrHi: 0x%x, writePtrLo: 0x%x, validEntries: 0x%x, "
      "entriesRead: 0x%x",
      fifo_, cmic_, channel_, config, config1, stat, startAddrHi, startAddrLo, writePtrHi, writePtrLo, validEntries,
      entriesRead );
}

} // namespace KoraCounters
