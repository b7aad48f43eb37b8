#pragma once
// A clear of many counts that nobody asks for again. If the agent dies over it, the next one does it as a whole. Several
// machines may do a part of it each, in any order.

#include "plinx/Storage.h"

#include <atomic>
#include <functional>
#include <variant>

namespace KoraCounters {

template<class What = std::monostate> // is to be cleared, where there is a choice
class WholeClear {
 public:
   WholeClear( Vek::String const & path, std::function<void( What const & )> clear, U32 part = 0, U32 parts = 1 )
      : clear_( std::move( clear ) ),
        part_( 1u << part ),
        all_( ( 1u << parts ) - 1 ) {
      request_.writerIs( path );
      request_.resize( 1 );
   }

   void run( What const & what = {} ) {
      U32 const left = request_[ 0 ].left, now = left & part_ ? left : all_;
      if( request_.size() ) // there was room for it
         request_.data()->what = what;
      std::atomic_signal_fence( std::memory_order_release ); // it is under way once all of that is there
      request_.is( 0, { now, what } );
      clear_( what );
      request_.is( 0, { now & ~part_, what } );
   }

   void finish() { // what the last agent has begun
      if( Request const its = request_[ 0 ]; its.left & part_ )
         run( its.what );
   }

 private:
   struct Request {
      U32 left = 0; // a bit for each part that isn't done yet
      [[no_unique_address]] What what{};
   };

   std::function<void( What const & )> const clear_;
   U32 const part_;
   U32 const all_;
   Plinx::Array<Request> request_;
};

} // namespace KoraCounters
