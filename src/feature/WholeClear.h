#pragma once
// A clear of many counts that nobody asks for again. If the agent dies over it, the next one does it as a whole.

#include "plinx/Storage.h"

#include <functional>

namespace KoraCounters {

class WholeClear {
 public:
   WholeClear( Vek::String const & path, std::function<void()> clear ) : clear_( std::move( clear ) ) {
      isUnderWay_.writerIs( path );
      isUnderWay_.resize( 1 );
   }

   void run() {
      isUnderWay_.is( 0, 1 );
      clear_();
      isUnderWay_.is( 0, 0 );
   }

   void finish() { // what the last agent has begun
      if( isUnderWay_[ 0 ] )
         run();
   }

 private:
   std::function<void()> const clear_;
   Plinx::Array<U32> isUnderWay_;
};

} // namespace KoraCounters
