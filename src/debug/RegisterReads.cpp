/*
 * Turns the descriptors of a chip revision into flat lists: a prepared command and the expected
 * answer for each register, and the slots that its data fills. The constructor parts external
 * counters from registers with a known address, and add() lays out the latter. Registers and slots
 * run in step, so both must be filled in the same order.
 */
#include "debug/RegisterReads.h"

#include "schan/Command.h"
#include "vek/Trace.h"

namespace KoraCounters {

using namespace Hardware::Kora;
using namespace SchanAccel;
using Uxo::Counters::CounterDescriptor;
using Uxo::Counters::CounterDescriptorDir;

namespace {

U32 commandFor( CounterDescriptor const & its, FapRevision const & revision, U32 format ) {
   U32 const opcode = its.isTable() ? readMemory : readRegister;
   U32 const block = its.blockAddr();
   // Families after Qumran AX take the block address in two parts: 0x123 goes in as 0x12 and, from
   // its low 4 bits, 3 << 1 = 6.
   return revision.majorRev > majorQumranAx_ ? commandHeader( format, opcode, block >> 4, ( block & 0xf ) << 1 )
                                             : commandHeader( format, opcode, block, 0 );
}

} // namespace

RegisterReads::RegisterReads( FapRevision const & revision, CounterDescriptorDir const & descriptors )
   : headerFormat( schanHeaderVersion( revision.chipType() ) ),
     headerMask( ~0u << 26 | errorMask( headerFormat ) ),
     names( descriptors.descriptorCount() ) {
   for( auto const & [ index, its ] : descriptors.descriptor() ) {
      names[ index ] = its->name();
      for( auto const & [ fieldIndex, field ] : its->field() )
         names[ fieldIndex ] = field->vendorFieldName();
      if( its->isExternal() ) {
         Vek::String name = its->name();
         // The key's names begin with a small letter, so CpuPktCtr is looked up as cpuPktCtr.
         name[ 0 ] = static_cast<char>( std::tolower( name[ 0 ] ) );
         externals.push_back( { index, { DebugCounterEnumInstance( name ) } } );
      } else if( !its->isUnstated() )
         add( *its, revision );
   }
}

void RegisterReads::add( CounterDescriptor const & its, FapRevision const & revision ) {
   U32 const command = commandFor( its, revision, headerFormat );
   // Must come before the push below, while registers.size() is still this register's own
   // position.
   if( its.widthInWords() == 3 && !its.fields() && its.mask() == ~0ull )
      wide.push_back( { static_cast<U32>( registers.size() ), its.width() } );
   registers.push_back( { .command = { command, its.regAddr() },
      .answer = ( opcodeOf( command ) + 1 ) << 26,
      .index = its.index(),
      .words = its.widthInWords(),
      .slots = static_cast<U16>( std::max( its.fields(), 1u ) ) } );
   // Without fields the register fills one slot itself; otherwise only its fields have slots.
   if( !its.fields() )
      slots.push_back( { its.mask(), its.index(), its.fetchType(), 0, 0 } );
   for( auto const & [ index, field ] : its.field() ) {
      // A field from bit 40 begins in word 1 with shift 8, and must end within the 64 bits that
      // start at that word.
      U32 const shift = field->firstBit() % 32;
      VEK_ASSERT( shift + field->widthInBits() <= 64, its.name(), '.', field->vendorFieldName() );
      slots.push_back(
         { ~0ull >> ( 64 - field->widthInBits() ), index, field->fetchType(), field->firstBit() / 32, shift } );
   }
}

} // namespace KoraCounters
