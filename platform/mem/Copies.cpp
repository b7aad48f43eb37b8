#include "mem/Copies.h"

#include "vek/Written.h"

#include <algorithm>
#include <cstring>
#include <unistd.h>

namespace Mem {

void Copies::make() {
   std::byte * from = bytes_.data();
   for( std::size_t first = 0; first != places_.size(); ) {
      std::size_t const end = std::min( places_.size(), first + most );
      iovec const rest{ from, static_cast<std::size_t>( bytes_.data() + bytes_.size() - from ) };
      ssize_t const made = process_vm_writev( getpid(), &rest, 1, &places_[ first ], end - first, 0 );
      std::byte const * const done = from + std::max<ssize_t>( made, 0 );
      for( ; first != end; from += places_[ first++ ].iov_len )
         if( from + places_[ first ].iov_len > done ) // there is no room for a page, or the kernel won't do it at all
            std::memcpy( places_[ first ].iov_base, from, places_[ first ].iov_len );
      Vek::written();
   }
   bytes_.clear();
   places_.clear();
}

} // namespace Mem
