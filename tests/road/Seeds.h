#pragma once

#include "vek/Types.h"

#include <gtest/gtest.h>

// From the first to before the end. SEEDS="1000 2000" plays others by hand.
inline auto seeds( U32 end, U32 first = 1 ) {
   if( char const * const range = std::getenv( "SEEDS" ) )
      std::sscanf( range, "%u %u", &first, &end );
   return testing::Range( first, end );
}
