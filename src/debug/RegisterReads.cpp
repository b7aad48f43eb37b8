#include "debug/RegisterReads.h"

#include "schan/Command.h"

namespace KoraCounters {

using namespace Hardware::Kora;
using namespace SchanAccel;
using Uxo::Counters::CounterDescriptor;

namespace {

U32 commandFor( CounterDescriptor const & its, FapRevision const & revision, U32 format ) {
   U32 const opcode = its.isTable() ? readMemory : readRegister;
   U32 const block = its.blockAddr();
   return revision.majorRev > majorQumranAx_ ? commandHeader( format, opcode, block >> 4, ( block & 0xf ) << 1 )
                                             : commandHeader( format, opcode, block, 0 );
}

} // namespace

RegisterReads::RegisterReads( FapRevision const & revision, Uxo::Counters::CounterDescriptorDir const & descriptors )
   : headerFormat( schanHeaderVersion( revision.chipType() ) ) {
   for( auto const & [ index, its ] : descriptors.descriptor() ) {
      if( its->isExternal() ) {
         auto name = its->name();
         name[ 0 ] = static_cast<char>( std::tolower( name[ 0 ] ) );
         externals.push_back( { { DebugCounterEnumInstance( name ) }, index, its->fetchType() } );
      } else if( !its->isUnstated() ) {
         U32 const command = commandFor( *its, revision, headerFormat );
         registers.push_back( { .mask = its->mask(),
            .index = index,
            .fetchType = its->fetchType(),
            .words = its->widthInWords(),
            .fields = static_cast<U16>( its->fields() ),
            .command = { command, its->regAddr() },
            .descriptor = its } );
         for( auto const & [ fieldIndex, field ] : its->field() )
            fields.push_back( field );
      }
   }
}

} // namespace KoraCounters
