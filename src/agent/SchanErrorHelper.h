#pragma once
// Tells the command ring which errors of the chips it may live with.

#include "schan/Schan.h"

namespace KoraCounters {

class SchanErrorHelper : public SchanAccel::SchanErrorHelper {
 public:
   static constexpr U32 alwaysExpected = 213;
   static constexpr U32 expectedOfJericho2 = 112;

   static bool isExpected( U32 code ) { return code == alwaysExpected || code == expectedOfJericho2; }

   U32 handleError( SchanAccel::AccelErrorState const & error, Vek::Ptr<SchanAccel::SchanCmds> const & batch,
      Vek::Ptr<SchanAccel::SchanCmd> const & cmd ) override;
};

} // namespace KoraCounters
