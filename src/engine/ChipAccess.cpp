#include "engine/ChipAccess.h"

#include "engine/CounterEngineTrace.h"

#include <csetjmp>
#include <csignal>

namespace KoraCounters {

namespace {

sigjmp_buf afterFault;

void handleFault( int, siginfo_t *, void * ) { siglongjmp( afterFault, 1 ); }

// Runs one access. A fault jumps out of it, so neither it nor this function may own anything.
template<class Access>
bool survived( Access const & access ) {
   struct sigaction guard = {};
   struct sigaction former;
   guard.sa_sigaction = handleFault;
   guard.sa_flags = SA_SIGINFO;
   bool const guarded = sigaction( SIGBUS, &guard, &former ) == 0;
   bool const alive = sigsetjmp( afterFault, 1 ) == 0;
   if( alive )
      access();
   if( guarded )
      sigaction( SIGBUS, &former, nullptr );
   return alive;
}

} // namespace

U32 readRegister( Fru::HamImpl & chip, U32 address ) {
   U32 value = 0;
   if( !survived( [ & ] { chip.read32( address, &value ); } ) )
      throw ChipGone( address );
   return value;
}

U32 readPresentRegister( Fru::HamImpl & chip, U32 address ) {
   U32 const value = readRegister( chip, address );
   if( value == ~0u ) {
      VEK_TRACE( engineTrace, 0, "Got 0xffffffff while reading Register 0x", Vek::hex( address ) );
      throw ChipGone( address );
   }
   return value;
}

void writeRegister( Fru::HamImpl & chip, U32 address, U32 value ) {
   if( !survived( [ & ] { chip.write32( address, value ); } ) )
      throw ChipGone( address );
}

} // namespace KoraCounters
