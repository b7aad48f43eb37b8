#include "vimba/Vimba.h"

#include <map>

namespace Vimba {

U64 & writer( Vek::String const & name ) {
   static auto & counters = *new std::map<Vek::String, U64>; // some writers end after everything else
   return counters[ name ];
}

} // namespace Vimba
