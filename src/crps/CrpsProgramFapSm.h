#pragma once
// Keeps the counter engines of one chip in step with the published allocation, with a CrpsSrcSm for each source. One
// whose allocation changes is disabled first, then enabled anew.
//
// What the chip may have is on record until it has it no more, so that another run of the agent can go on from any point:
//
//    started  published
//       x                 being enabled
//       x         x       enabled
//                 x       being disabled; also one that had not been enabled completely
//
// A chip that an earlier run has programmed, or this one before the chip was out of reach, is taken on as it was left:
//   0. Enabled sources that are still wanted are programmed again, which fills the register shadow. After a restart,
//      hardware is bypassed meanwhile. The others are taken over as they are.
//   1. Those are disabled, and what was being enabled is begun again.
//   2. The configuration is followed. It may find a source at any point of its way.
// One that was taken for a chip of another family is programmed like that. Before phase 2 all of it is disabled.

#include "crps/CrpsSrcSm.h"
#include "engine/FifoDmaTypes.h"

namespace KoraCounters {

class RestartStatus : public Vek::Entity { // one for all chips
 public:
   VEK_MEMBER_ENUM(
      Phase, rebuildShadowFromPublishedState_ = 0, finishPreviouslyStartedProgramming_ = 1, restartDone_ = 2 );

   VEK_ATTR( Phase, restartPhase );
};

class CrpsProgramFapSm : public Vek::Entity {
 public:
   CrpsProgramFapSm( Hardware::Kora::FapId fapId, Vek::String fapName, Hardware::Kora::FapRevision fapRev,
      Vek::Ptr<Hardware::Kora::CounterHwConfig const> const & counterEngineHwConfig,
      Vek::Ptr<Hardware::Kora::CounterEngineFapStatus> const & counterEngineFapStatus,
      Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & counterEnginePollStatus,
      Vek::Ptr<FifoDmaFapConfig> const & fifoDmaFapConfig, Vek::Ptr<FifoDmaFapStatus const> const & fifoDmaFapStatus,
      Vek::Ptr<RestartStatus const> const & restartStatus,
      Vek::Ptr<::Agent::FlushEntityLogConfig> const & flushEntityLogConfig,
      Vek::Ptr<CrpsProgramHelperFactory> const & crpsProgramHelperFactory );

   Hardware::Kora::FapId const fapId;
   Vek::String const fapName;
   Hardware::Kora::FapRevision const fapRev;
   Vek::Ptr<FifoDmaFapConfig> const fifoDmaFapConfig;
   Vek::Ptr<FifoDmaFapStatus const> const fifoDmaFapStatus;

   VEK_ATTR( bool, rebuildShadowFromPublishedStateDone );
   VEK_ATTR( bool, finishPreviouslyStartedProgrammingDone );

 private:
   using Source = Hardware::Kora::SourceAndFapType;
   using Allocation = Hardware::Kora::CrpsSourceAllocationInfoPtr;

   bool isOfItsFamily( Source const & source ) const { return source.fapType == fapRevToFapType( fapRev ); }
   void handleRestartPhase();
   void doRebuildShadowFromPublishedState();
   void doFinishPreviouslyStartedProgramming();
   void handleMaybeRebuildShadowFromPublishedStateDone();
   void handleCounterSources();
   void handleCounterSource( Source const & source );
   Vek::Ptr<CrpsSrcSm> crpsSrcSmIs( Allocation const & allocation );
   void doEnableCounterSource( Allocation const & allocation, bool isBegun = false ); // by an earlier run
   void doDisableCounterSource( Source const & source );
   void handleSrcSmState();
   void handleGcTimer();
   void handleUsedCrps( Hardware::Kora::Counters::CoreCrpsInfo const & engine );

   Vek::Ptr<Hardware::Kora::CounterEngineFapStatus> const counterEngineFapStatus_;
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const counterEnginePollStatus_;
   Vek::Ptr<::Agent::FlushEntityLogConfig> const flushEntityLogConfig_;
   Vek::Ptr<CrpsProgramHelperFactory> const crpsProgramHelperFactory_;
   Vek::Ptr<CrpsProgramHelperBase> const hardwareInitHelper_;
   U32 phases_ = 0;     // begun here; others may be needed by other chips
   Vek::Timer gcTimer_; // a source that is done can't go in the midst of its own reaction
   Vek::Watch<Hardware::Kora::CounterHwConfig const> const counterEngineHwConfig_;
   Vek::Watch<RestartStatus const> const restartStatus_;
   Vek::Watch<UsedCrpsDir> const usedCrpsDir_;
   std::map<Source, Vek::Watch<CrpsSrcSm>> crpsSrcSm_;
};

} // namespace KoraCounters
