#pragma once
// A clear of many counts that nobody asks for again. If the agent dies over it, the next one does it as a whole.

#include "plinx/Storage.h"

#include <atomic>
#include <functional>
#include <variant>

namespace KoraCounters {

template<class What = std::monostate> // is to be cleared, where there is a choice
class WholeClear {
 public:
   WholeClear( Vek::String const & path, std::function<void( What const & )> clear ) : clear_( std::move( clear ) ) {
      request_.writerIs( path );
      request_.resize( 1 );
   }

   void run( What const & what = {} ) {
      if( request_.size() ) // there was room for it
         request_.data()->what = what;
      std::atomic_signal_fence( std::memory_order_release ); // it is under way once all of that is there
      request_.is( 0, { 1, what } );
      clear_( what );
      request_.is( 0, { 0, what } );
   }

   void finish() { // what the last agent has begun
      if( Request const its = request_[ 0 ]; its.isUnderWay )
         run( its.what );
   }

 private:
   struct Request {
      U32 isUnderWay = 0;
      [[no_unique_address]] What what{};
   };

   std::function<void( What const & )> const clear_;
   Plinx::Array<Request> request_;
};

} // namespace KoraCounters
