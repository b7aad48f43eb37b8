/*
 * Reads and writes chip registers under a temporary SIGBUS handler and turns a bus error into
 * ChipGone. guarded() installs the handler, sets the jump target, runs the access and puts the
 * former action back; handleFault() jumps into it. The jump buffer and the fault record are shared
 * by all accesses, so one must end before the next begins.
 */
#include "engine/ChipAccess.h"

#include "engine/CounterEngineTrace.h"

#include <cerrno>
#include <csetjmp>
#include <cstdio>

namespace KoraCounters {

namespace {

sigjmp_buf afterFault;
siginfo_t fault;

void handleFault( int, siginfo_t * info, void * ) {
   // Copied before the jump, which abandons the handler's frame and what info points to.
   fault = *info;
   siglongjmp( afterFault, 1 );
}

// Without the guard the access is made all the same.
bool sigbusActionIs( struct sigaction const & action, struct sigaction * former ) {
   if( sigaction( SIGBUS, &action, former ) == 0 )
      return true;
   // Taken first, since perror may change errno.
   int const error = errno;
   std::perror( former ? "sigaction for SIGBUS " : "restoring sigaction for SIGBUS " );
   VEK_TRACE( engineTrace, 0,
      former ? "sigbus_catch Fail to install SIGBUS handler!" : "sigbus_restore Fail to uninstall SIGBUS handler!",
      "errno=", error );
   return false;
}

// Runs one access. A fault jumps out of it, so neither it nor this function may own anything.
template<class Access>
void guarded( U32 address, Access const & access ) {
   struct sigaction guard = {};
   struct sigaction former;
   guard.sa_sigaction = handleFault;
   guard.sa_flags = SA_SIGINFO | SA_NODEFER; // so that the jump has no signal mask to restore
   bool const isGuarded = sigbusActionIs( guard, &former );
   // Yields 0 when set and 1 after a jump from handleFault(), so a fault resumes here with alive
   // false and skips the access. Either way the former action is restored before anything is
   // thrown.
   bool const alive = sigsetjmp( afterFault, 0 ) == 0;
   if( alive )
      access();
   if( isGuarded )
      sigbusActionIs( former, nullptr );
   if( !alive )
      throw ChipGone( address, fault );
}

} // namespace

Vek::Ptr<Fru::HamImpl> chipHamImpl( Fru::PciHam const & pciHam ) {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "chipHamImpl" );
   auto const pci = pciHam.hamImpl().cast<Fru::PciHamImpl>();
   if( pci )
      pci->terminateOnHardwareRemovalIs( false );
   return pci;
}

U32 readRegister( Fru::HamImpl & chip, U32 address ) {
   U32 value = 0;
   guarded( address, [ & ] { chip.read32( address, &value ); } );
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
   // Nothing is read back: a normal return means only that no fault was caught.
   guarded( address, [ & ] { chip.write32( address, value ); } );
}

} // namespace KoraCounters
