#include "plinx/Storage.h"

#include "vek/Loop.h"

#include <cstdio>
#include <random>

namespace Plinx {

namespace {

Vek::Trace trace( "Plinx" );

} // namespace

void Storage::doCorruptionDetected( Vek::String const & message ) const { VEK_TRACE( trace, 0, message ); }

void Storage::replace( Vek::String const & path ) {
   // Marked first: were it the other way round, a death in between would leave readers with the old file for good.
   if( Mapping const old = Mem::mapFile( path, headerSize ) )
      ++reinterpret_cast<FileHeader *>( old.data() )->replaced;
   if( std::rename( ( path + ".new" ).c_str(), path.c_str() ) != 0 )
      tell( "Cannot be replaced: ", path );
}

void Storage::tell( char const * problem, Vek::String const & path ) { VEK_TRACE( trace, 0, problem, path ); }

U64 Storage::newBirth() {
   std::random_device random;
   return U64{ random() } << 32 | random();
}

bool Storage::isTimeToTry() {
   Vek::Seconds const now = Vek::System::currentTime();
   bool const isTime = now < tried_ || now >= tried_ + 1;
   if( isTime )
      tried_ = now;
   return isTime;
}

bool Storage::room( U64 bytes ) {
   Mapping mapping = path_.empty() ? Mapping( -1, bytes, PROT_READ | PROT_WRITE ) : Mem::mapFile( path_, bytes );
   if( !mapping ) {
      tell( "Cannot grow: ", path_ );
      return false;
   }
   if( path_.empty() && mapping_ )
      std::memcpy( mapping.data(), mapping_.data(), mapping_.size() );
   mapping_ = std::move( mapping );
   return true;
}

} // namespace Plinx
