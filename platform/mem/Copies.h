#pragma once
// Copies that are gathered first and then made by the kernel. That spares the process a fault for each page that it
// hasn't touched yet, so where there are many of them it takes a fraction of the time. Otherwise they are like any write.

#include "vek/Types.h"

#include <cstddef>
#include <sys/uio.h>
#include <vector>

namespace Mem {

class Copies {
 public:
   void add( void * to, void const * from, U64 size ) { // takes what is there now
      auto const * const first = static_cast<std::byte const *>( from );
      bytes_.insert( bytes_.end(), first, first + size );
      if( !places_.empty() && static_cast<std::byte *>( places_.back().iov_base ) + places_.back().iov_len == to )
         places_.back().iov_len += size;
      else
         places_.push_back( { to, size } );
   }

   bool empty() const { return places_.empty(); }

   bool isFull() const { return places_.size() >= most || bytes_.size() >= 1 << 20; } // more of them save little

   void make(); // and begin anew

 private:
   static constexpr std::size_t most = 1024; // places in one call

   std::vector<std::byte> bytes_; // for all places, one behind the other
   std::vector<iovec> places_;
};

} // namespace Mem
