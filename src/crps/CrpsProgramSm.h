#pragma once
// Decides which chips this agent programs, asks for their DMA, and gives each a CrpsProgramFapSm, with a status entry
// by which a later run of the agent can go on.
//
// A restart disturbs nothing that counts. Chips that still run as an earlier run has programmed them go through these
// phases together, and the configuration is followed after the last one:
//   0. with hardware bypassed, what is published is programmed again, which fills the register shadow;
//   1. hardware is no longer bypassed, and the shadow is written to the chips once: they have it all already;
//   2. what the earlier run had begun is begun again or undone.
// A chip that leaves meanwhile isn't waited for.
//
// A chip may be out of reach while its card stays, and then goes on counting as it is programmed: no coprocessor serves
// it, the platform hasn't configured it, or the counter engine has given up waiting for it. Its status entry stays for
// that time, so that it can be taken on as it was left, and says that nobody is to wait for it. The entry goes with the
// card, or when the chip comes back as a new one. Those that others have published are dropped.

#include "crps/CrpsProgramFapSm.h"

namespace KoraCounters {

class CrpsProgramSm : public Vek::Entity {
 public:
   CrpsProgramSm( Vek::Ptr<Hardware::Kora::KoraCmdletRequiredStatus const> const & koraCmdletRequiredStatus,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Hardware::Kora::CounterHwConfig const> const & counterEngineHwConfig,
      Vek::Ptr<Vek::Dir> const & counterEngineStatusDir,
      Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & counterEnginePollStatus,
      Vek::Ptr<FifoDmaConfig> const & fifoDmaConfig, Vek::Ptr<FifoDmaStatus const> const & fifoDmaStatus,
      Vek::Ptr<Hardware::Kora::SchanAccelShadow::ShadowStatus const> const & shadowStatus,
      Vek::Ptr<Hardware::Kora::SchanAccelShadow::DownloadRequest> const & downloadRequest,
      Vek::Ptr<Hardware::Kora::BypassHardware> const & bypassHardware,
      Vek::Ptr<::Agent::FlushEntityLogConfig> const & flushEntityLogConfig,
      Vek::Ptr<CrpsProgramHelperFactory> const & crpsProgramHelperFactory );

   Vek::Ptr<RestartStatus const> restartStatus() const { return restartStatus_; }

 private:
   using FapId = Hardware::Kora::FapId;

   void handleInitialized();
   void reconcileSlice( Vek::String const & slot, Hardware::Kora::CounterEngineStatusDir & slice );
   void dropStatusOfAbsentCards();
   void handleFapInfo( FapId fap );
   void handleFifoDmaStatus( FapId fap );
   void doCreateFapSm( FapId fap );
   void doDeleteFapSm( FapId fap );
   void handleReach( FapId fap );
   void outOfReachIs( Vek::String const & fapName, bool outOfReach );
   void handleRestartProgress();
   void handleFullDownloadComplete();

   Vek::Ptr<Hardware::Kora::CounterHwConfig const> const counterEngineHwConfig_;
   Vek::Ptr<Vek::Dir> const counterEngineStatusDir_; // a CounterEngineStatusDir for each slot
   Vek::Ptr<FifoDmaConfig> const fifoDmaConfig_;
   Vek::Ptr<Hardware::Kora::SchanAccelShadow::DownloadRequest> const downloadRequest_;
   Vek::Ptr<Hardware::Kora::BypassHardware> const bypassHardware_;
   Vek::Ptr<::Agent::FlushEntityLogConfig> const flushEntityLogConfig_;
   Vek::Ptr<CrpsProgramHelperFactory> const crpsProgramHelperFactory_;
   Vek::Ptr<RestartStatus> const restartStatus_ = Vek::make<RestartStatus>();
   std::set<FapId> restartFap_; // still as an earlier run has programmed them
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   Vek::Watch<Hardware::Kora::CounterEnginePollStatus const> const counterEnginePollStatus_;
   Vek::Watch<Hardware::Kora::KoraCmdletRequiredStatus const> const koraCmdletRequiredStatus_;
   Vek::Watch<FifoDmaStatus const> const fifoDmaStatus_;
   Vek::Watch<Hardware::Kora::SchanAccelShadow::ShadowStatus const> const shadowStatus_;
   std::map<FapId, Vek::Watch<CrpsProgramFapSm>> crpsProgramFapSm_;
};

} // namespace KoraCounters
