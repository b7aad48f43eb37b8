#pragma once
// What chip a counter address comes from, which tells what it stands for. While others tell the type anew, the revision
// knows it.

#include "kora/Status.h"

namespace KoraCounters {

inline Hardware::Kora::FapType knownFapType( Hardware::Kora::Status const & status, Hardware::Kora::FapId fap ) {
   Hardware::Kora::FapType const type = status.fapType( fap );
   if( type != Hardware::Kora::fapTypeUnknown_ )
      return type; // every record asks
   auto const revision = status.fapRevision( fap );
   return revision.isFapRevUnknown() ? type : fapRevToFapType( revision );
}

} // namespace KoraCounters
