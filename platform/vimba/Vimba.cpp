#include "vimba/Vimba.h"

#include <map>

namespace Vimba {

U64 & writer( Vek::String const & name ) {
   static std::map<Vek::String, U64> counters;
   return counters[ name ];
}

} // namespace Vimba
