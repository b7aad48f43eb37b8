/*
 * Plays the chip's side of register accesses and of counting. PCI accesses and S-channel commands
 * both go through access(), which numbers them and tells whether the card is there. PCI reaches
 * the DMA channels in fifos_ or plain registers, while the S-channel reaches cells_. What software
 * writes to the engine tables there decides which engines count() finds. Their counts wait in
 * counters_ until flush() sends them as records to the channels that read them.
 */
#include "sim/Chip.h"

#include "kora/CrpsFeatures.h"
#include "koracounters/CrpsProgram.h"
#include "schan/CmdRing.h"
#include "vek/Trace.h"

#include <algorithm>
#include <sys/mman.h>
#include <unistd.h>

namespace Sim {

using namespace Hardware;
using Map = CmicRegisterMap;
using Tables = KoraCounters::CrpsTables;

namespace {

// A mapped page whose file has been cut off behind it.
U32 volatile * vanishedPage() {
   // One page serves all chips and stays mapped for good. The mapping outlives the closed
   // descriptor, and since its file is empty by then, touching the page raises SIGBUS.
   static U32 volatile * const page = [] {
      auto const size = sysconf( _SC_PAGESIZE );
      int const file = memfd_create( "vanished", MFD_CLOEXEC );
      VEK_ASSERT( file >= 0 && ftruncate( file, size ) == 0 );
      void * const data =
         mmap( nullptr, static_cast<std::size_t>( size ), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0 );
      VEK_ASSERT( data != MAP_FAILED && ftruncate( file, 0 ) == 0 );
      close( file );
      return static_cast<U32 *>( data );
   }();
   return page;
}

// The port counters among the interface registers, and the SerDes that count in a mode of their own.
constexpr U32 firstPortCounter = 0x46;
constexpr U32 lastPortCounter = 0x94;
constexpr U32 firstFalconSerdes = 48;

constexpr Vek::Seconds longestRound = 0.9; // an engine is drained for two polls, which are a second apart

} // namespace

Chip::Chip( Kora::FapRevision revision, U32 seed )
   : revision_( revision ),
     format_( Kora::schanHeaderVersion( revision.chipType() ) ),
     vanished_( vanishedPage() ),
     counters_( revision.majorRev ),
     early_( seed ),
     random_( seed ) {
   fifos_.fill( CounterFifo( revision.chipType() ) );
   U32 const engines = Kora::CrpsCounters::crpsCountersFactory( revision.majorRev )->numCrps();
   // Notes where each engine's table entry lies, so that execute() can tell from the place of a
   // write which engine it programs.
   for( U32 core = 0; core != Kora::numCoresForFapRevMajor( revision.majorRev ); ++core )
      for( U32 crps = 0; crps != engines; ++crps )
         engines_[ place( KoraCounters::CrpsTables::Engines(), core, crps ) ] = { core, crps };
}

// ---- Absence ----

void Chip::goneIs( U64 firstAccess, U64 count, Absence absence ) {
   // gone() subtracts goneFrom_ rather than adding the two, so that `forever` can't overflow. With
   // goneIs( 107, 1 ) access 107 misses the card and 108 finds it again.
   goneFrom_ = firstAccess;
   goneFor_ = count;
   absence_ = absence;
}

bool Chip::access() {
   // The handler comes first, so that a goneIs() in it can still hit this very access. The number
   // is raised only after gone() has been asked, as accesses_ is the number of the access under
   // way.
   if( accessHandler )
      accessHandler();
   bool const there = !gone();
   ++accesses_;
   return there;
}

bool Chip::pciAccess() {
   bool const there = access();
   if( !there && terminateOnHardwareRemoval() )
      VEK_FATAL( "the chip has vanished, and terminateOnHardwareRemoval is set" );
   return there;
}

// Neither the count of accesses nor a planned absence is reset. engines_ stays too, since it
// depends on the revision alone.
void Chip::reset() {
   fifos_.fill( CounterFifo( revision_.chipType() ) );
   counters_.reset();
   registers_.clear();
   cells_.clear();
}

// ---- PCI ----

CounterFifo * Chip::fifoAt( U32 address, U32 & offset ) {
   // An address below the start wraps around here, hence the separate test before the channel is
   // used. The offset means something only if a channel is returned.
   U32 const channel = ( address - Map::start ) / Map::channelBytes;
   offset = ( address - Map::start ) % Map::channelBytes;
   return address >= Map::start && channel < fifos_.size() ? &fifos_[ channel ] : nullptr;
}

void Chip::read32( U32 address, U32 * value ) {
   Busy const busy;
   if( !pciAccess() ) {
      *value = absence_ == busError ? *vanished_ : ~0u;
      return;
   }
   U32 offset;
   if( CounterFifo const * const fifo = fifoAt( address, offset ) ) {
      *value = fifo->read( offset );
      return;
   }
   // Looked up without inserting, so reading leaves no trace in registers_.
   auto const it = registers_.find( address );
   *value = it == registers_.end() ? 0 : it->second;
}

void Chip::write32( U32 address, U32 value ) {
   Busy const busy;
   if( !pciAccess() ) {
      if( absence_ == busError )
         *vanished_ = value;
      return;
   }
   U32 offset;
   if( CounterFifo * const fifo = fifoAt( address, offset ) )
      fifo->write( offset, value );
   else
      registers_[ address ] = value;
}

// ---- Counting ----

void Chip::count( CountedAt const & at, U64 bytes, U64 packets ) {
   // What is counted while the card is away is lost, not made up for later.
   if( gone() )
      return;
   counters_.count( at, bytes, packets );
   // With a seed, about one count in 64 is followed by a round, so records split the counts at
   // places that vary with the seed but repeat for the same one.
   if( early_ && random_() % 64 == 0 )
      flush();
}

// Every enabled engine of the core that covers the address and has the feature on counts the
// packets. The result names the last of them, so with several the others are counted but not told.
std::optional<CountedAt> Chip::count(
   FlexCounters::FeatureId feature, U32 core, U32 address, U64 bytes, U64 packets ) {
   if( gone() || !entry( Tables::Counting(), core, 0 ) )
      return std::nullopt;
   auto const & geometry = *Kora::CrpsCounters::crpsCountersFactory( revision_.majorRev );
   std::optional<CountedAt> counted;
   for( U32 crps = 0; crps != geometry.numCrps(); ++crps ) {
      U32 const engine = entry( Tables::Engines(), core, crps );
      // An address below the engine's first wraps to a large offset and fails the range test like
      // one above its last. An entry never written reads 0, which stands for an engine that isn't
      // programmed.
      U32 const offset = address - Tables::firstAddressOf( engine );
      if( !engine || offset >= geometry.crpsEntries() || !entry( Tables::Enabled(), core, crps ) )
         continue;
      auto const source = Tables::sourceOf( engine );
      if( !entry( Tables::Features(), core, Tables::featureEntry( source, feature ) ) )
         continue;
      counted = { source, { core, crps }, offset };
      count( *counted, bytes, packets );
   }
   return counted;
}

// All cores are programmed alike.
bool Chip::countsAsOne( FlexCounters::FeatureId one, FlexCounters::FeatureId other ) const {
   // Core 0 stands for all. Only the sources of `one` are searched, as a shared engine must have
   // one of them.
   auto const counts = [ this ]( auto const & source, FlexCounters::FeatureId feature ) {
      return entry( Tables::Features(), 0, Tables::featureEntry( source, feature ) ) != 0;
   };
   auto const & sources = Kora::crpsFeature( one ).sources;
   return std::any_of( std::begin( sources ), std::end( sources ),
      [ & ]( auto const & source ) { return counts( source, one ) && counts( source, other ); } );
}

void Chip::holdsIs( bool holds ) {
   // The old hold has to go first, or flush() would return without writing. So both starting and
   // ending a hold write what is pending, and a new hold lasts 0.9 seconds unless ended earlier.
   heldUntil_ = 0;
   flush();
   if( holds )
      heldUntil_ = Vek::System::currentTime() + longestRound;
}

// A channel takes part only if it is set up to read that FIFO. Its send() refuses a record when
// the ring is full or has no memory behind it.
void Chip::flush() {
   if( gone() || Vek::System::currentTime() < heldUntil_ )
      return;
   for( U32 fifo = 0; fifo != fifos_.size(); ++fifo )
      for( CounterFifo & channel : fifos_ )
         if( channel.reads( fifo ) )
            counters_.flush( fifo, [ & ]( CounterRecord const & record ) { return channel.send( record ); } );
}

// Goes through the records that a channel still has as valid and compares each with the ring. One
// that no longer matches has been written over by the host, so it is taken. With 3 valid entries
// and only the oldest written over, that one goes to inHand() and the other two to untaken().
std::map<CountedAt, Counts> Chip::announced( bool taken ) const {
   std::map<CountedAt, Counts> all;
   for( U32 fifo = 0; fifo != fifos_.size(); ++fifo )
      for( CounterFifo const & channel : fifos_ ) {
         U32 records = channel.announced( fifo );
         U32 age = 0;
         for( auto const & [ record, counts ] : counters_.written( fifo ) ) {
            if( !records-- )
               break;
            // The age has to go up for each record, wanted or not, since it tells holds() the
            // position in the ring.
            if( channel.holds( fifo, age++, record ) != taken )
               for( auto const & [ at, its ] : counts )
                  if( its != Counts() )
                     all[ at ] += its;
         }
      }
   return all;
}

// Adds what hasn't become a record yet to the records that lie untaken in the rings.
std::map<CountedAt, Counts> Chip::untaken() const {
   std::map<CountedAt, Counts> all = announced( false );
   for( auto const & [ at, counts ] : counters_.pending() )
      all[ at ] += counts;
   return all;
}

// ---- S-channel ----

Chip::Place Chip::place( AsicUtils::ChipAsicBase const & description, U32 instance, U32 index, U32 arrayIndex ) {
   Place place{ .isTable = description.isTable() };
   VEK_ASSERT(
      description.getSchanAddress( instance, index, arrayIndex, place.address, place.accessType, place.block ) );
   return place;
}

Chip::Cell const & Chip::cell( Place const & place ) const {
   // Stands in for each place not yet written, so that a lookup creates no cell.
   static Cell const untouched;
   auto const it = cells_.find( place );
   return it == cells_.end() ? untouched : it->second;
}

U32 Chip::entry( AsicUtils::ChipAsicBase const & table, U32 core, U32 index ) const {
   std::vector<U32> const & words = cell( place( table, core, index ) ).words;
   return words.empty() ? 0 : words[ 0 ];
}

std::vector<U32> Chip::words( Place const & place ) const { return cell( place ).words; }

void Chip::wordsIs( Place const & place, std::vector<U32> const & words ) { cells_[ place ].words = words; }

// Keeps a 64-bit count in two words, the low one first: 0xffffffff and 0 become 0 and 1 when 1 is
// added. Marking the cell as counting makes reads clear it, unless it is a port counter, whose
// mode decides.
void Chip::countInc( Place const & place, U64 amount ) {
   if( gone() )
      return;
   Cell & cell = cells_[ place ];
   cell.counts = true;
   cell.words.resize( std::max<std::size_t>( cell.words.size(), 2 ) );
   U64 const sum = ( static_cast<U64>( cell.words[ 1 ] ) << 32 | cell.words[ 0 ] ) + amount;
   cell.words[ 0 ] = static_cast<U32>( sum );
   cell.words[ 1 ] = static_cast<U32>( sum >> 32 );
}

void Chip::errorIs( Place const & place, U32 code, U32 commands ) {
   Cell & cell = cells_[ place ];
   cell.error = code;
   // Code 0 also takes back errors still to come.
   cell.errors = code ? commands : 0;
}

bool Chip::isClearedByReading( Place const & counter, Cell const & its ) const {
   // The address holds the register number above bit 20 and the port in bits 12 to 19: 0x04605000
   // is register 0x46 of port 5. Only numbers from firstPortCounter to lastPortCounter obey the
   // port's mode.
   U32 const number = counter.address >> 20;
   U32 const port = counter.address >> 12 & 0xff;
   bool const ofPort = counter.block == place( InterfaceRegister( number ), 0 ).block && counter.accessType == 0
      && number >= firstPortCounter && number <= lastPortCounter;
   if( !ofPort )
      return its.counts;

   auto const isSet = [ & ]( auto & mode ) { // fills it with what software has written
      std::vector<U32> const written = words( place( mode, port ) );
      if( !written.empty() )
         *mode.data() = written[ 0 ];
      return !written.empty();
   };
   Kora::FapRevMajor const major = revision_.majorRev;
   // On these two chips, ports from 48 on have a mode register of their own, which clears on
   // reading while its cntMode is 0.
   if( ( major == Kora::majorJericho2c_ || major == Kora::majorQumran2a_ ) && port >= firstFalconSerdes ) {
      XgxsCounterMode::WithStorage mode( revision_.chipType() );
      isSet( mode );
      return !mode.cntMode();
   }
   MibCounterMode::WithStorage mode( revision_.chipType() );
   return isSet( mode ) ? mode.clearOnReadEnable() : major < Kora::majorJericho2_; // older ports come up clearing
}

// A command is a header, an address and, for writes, the data. False means that no answer came,
// while a failed command is answered with the error flag and returns true. The response needs room
// for at least its header.
bool Chip::execute( SchanAccel::FapId, U32 const * command, U32 words, U32 * response, U32 responseWords ) {
   using namespace SchanAccel;
   Busy const busy;
   if( !access() )
      return false;
   U32 const opcode = opcodeOf( command[ 0 ] );
   bool const isTable = opcode == readMemory || opcode == writeMemory;
   Place const at{ blockOf( format_, command[ 0 ] ), accessTypeOf( format_, command[ 0 ] ), command[ 1 ], isTable };

   std::fill_n( response, responseWords, 0 );
   response[ 0 ] = ( opcode + 1 ) << 26;
   bool const isWrite = opcode == writeMemory || opcode == writeRegister;
   auto const it = cells_.find( at );
   U32 error = !isWrite && opcode != readMemory && opcode != readRegister ? ~0u : 0;
   // A count of ~0u never runs down, so such errors last until errorIs() ends them. Any other
   // count falls by one with each command for the place, reads and writes alike.
   if( it != cells_.end() && it->second.errors ) {
      it->second.errors -= it->second.errors != ~0u;
      error = it->second.error;
   }
   if( error == AccelErrorState::noAnswer )
      return false;
   // A failed write changes no cell and programs no engine, and a failed read clears nothing.
   if( error ) {
      response[ 0 ] |= errorFlag;
      if( responseWords > 1 )
         response[ 1 ] = error;
      return true;
   }
   if( isWrite ) {
      std::vector<U32> const written( command + 2, command + words );
      auto const engine = engines_.find( at );
      // Compared before the new words are stored, as afterwards they would always be equal.
      // Writing the same words again doesn't count as programming.
      if( engine != engines_.end() && written != this->words( at ) )
         counters_.engineIsProgrammed( engine->second );
      wordsIs( at, written );
      return true;
   }
   if( it != cells_.end() ) {
      std::vector<U32> & data = it->second.words;
      std::copy_n( data.begin(), std::min<std::size_t>( data.size(), responseWords - 1 ), response + 1 );
      // Cleared only after the copy. The whole cell is zeroed, even words that a short response
      // had no room for.
      if( isClearedByReading( at, it->second ) )
         std::fill( data.begin(), data.end(), 0 );
   }
   // Needs a header and two data words to make up a 64-bit count. Places never written are
   // reported too, with 0.
   if( readHandler && responseWords > 2 )
      readHandler( at, static_cast<U64>( response[ 2 ] ) << 32 | response[ 1 ] );
   return true;
}

void Chip::interrupt( U32 id ) {
   // An interrupt raised while the card is away is dropped, not kept for its return.
   if( !gone() && interruptHandler )
      interruptHandler( id );
}

} // namespace Sim
