/*
 * Traces trouble with the storage, draws random 64-bit births, and enlarges the memory under a
 * table or array, be it private or backed by a file.
 */
#include "plinx/Storage.h"

#include <random>

namespace Plinx {

namespace {

Vek::Trace trace( "Plinx" );

} // namespace

void Storage::doCorruptionDetected( Vek::String const & message ) const { VEK_TRACE( trace, 0, message ); }

void Storage::tell( char const * problem, Vek::String const & path ) { VEK_TRACE( trace, 0, problem, path ); }

U64 Storage::newBirth() {
   std::random_device random;
   return U64{ random() } << 32 | random();
}

bool Storage::room( U64 bytes ) {
   Mapping mapping =
      path_.empty() ? Mapping( -1, bytes, PROT_READ | PROT_WRITE ) : Mem::mapLonger( mapping_, path_, bytes );
   if( !mapping ) {
      tell( "Cannot grow: ", path_ );
      return false;
   }
   // Private memory has no file to carry its contents over, so they are copied; bytes must not be
   // below the old size.
   if( path_.empty() && mapping_ )
      std::memcpy( mapping.data(), mapping_.data(), mapping_.size() );
   mapping_ = std::move( mapping );
   return true;
}

} // namespace Plinx
