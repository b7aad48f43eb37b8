#pragma once
// Turns each clear that the command line asks for into one clear of the agent. Whoever keeps counters watches
// ClearCountersRequest::request: it shows the name ("all" or one interface) for the length of one reaction and is
// empty otherwise, so two clears of one name are two changes. Requests that came while no agent ran are made up for
// at start, which is why this machine is created last.

#include "kora/Config.h"
#include "koracounters/ClearCounters.h"

namespace KoraCounters {

class ClearCountersSm : public Vek::Entity {
 public:
   ClearCountersSm( Vek::Ptr<Hardware::Kora::CliReqConfig const> const & config,
      Vek::Ptr<ClearCountersRequest> const & request, Vek::Ptr<ClearCountersStatus> const & status );

 private:
   void handleInitialized();
   void handleClearCountersRequest( Vek::String name );

   Vek::Ptr<ClearCountersRequest> const clearCountersRequest_;
   Vek::Ptr<ClearCountersStatus> const clearCountersStatus_;
   Vek::Watch<Hardware::Kora::CliReqConfig const> const koraCliReqConfig_;
};

} // namespace KoraCounters
