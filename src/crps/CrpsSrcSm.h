#pragma once
// Enables one counter source on one chip, and later disables it. Each programming step waits until all its helpers
// have answered:
//
//    enable:   flush, get the engines, features, configuration, engines on
//    disable:  flush, engines off, configuration, features, two polls that drain the chip, give the engines back
//
//  - A source holds all its engines or none. It waits for those that another source of the chip still holds.
//  - Engines that are held have their DMA. They are given back only when the counter engine has read what they had
//    counted, so no count is lost, and none is taken for the next source's.
//  - A disable in the midst of a step lets that step end, then undoes everything, also what was never done. While
//    others hold its engines, the source leaves the chip alone.

#include "koracounters/CrpsProgram.h"

#include "agent/FlushEntityLog.h"

#include <set>

namespace KoraCounters {

class UsedCrpsDir : public Vek::Entity { // the engines of a chip that its sources hold
 public:
   VEK_SET( Hardware::Kora::Counters::CoreCrpsInfo, usedCrps );
};

class CrpsSrcSm : public Vek::Entity {
 public:
   using FlushResponse = Vek::Ptr<::Agent::FlushEntityLogResponse const>;
   using SourceAllocation = Hardware::Kora::CrpsSourceAllocationInfoPtr;

   static constexpr U32 minPollsForDrain = 2; // more for a chip that has more to tell than fits between two polls

   VEK_MEMBER_ENUM( State, unknown_ = 0, waitFlushForEnabling_ = 1, waitCrps_ = 2, enableFeatures_ = 3,
      configCrps_ = 4, enableCrps_ = 5, enabled_ = 6, waitFlushForDisabling_ = 7, disableCrps_ = 8, deconfigCrps_ = 9,
      disableFeatures_ = 10, drainFifos_ = 11, disabled_ = 12 );

   CrpsSrcSm( Hardware::Kora::FapId fapId, SourceAllocation const & srcAllocInfo,
      Vek::Ptr<Hardware::Kora::CounterEnginePollStatus const> const & pollStatus,
      Vek::Ptr<UsedCrpsDir> const & usedCrpsDir, Vek::Ptr<CrpsProgramHelperFactory> const & helpers );

   // Each acts once. The response is that of a flush of what led to the call.
   void enable( FlushResponse const & response );
   void disable( FlushResponse const & response );

   // Before enable(), for a source of which an earlier run may have left something on the chip: it gets its engines at
   // once, unless others hold them.
   void takeEngines();

   // In place of enable(), for one that is only to be disabled: it does the same, and the chip goes on as it is.
   void takeOver();

   VEK_ATTR( State, state ); // only rises

   SourceAllocation const & srcAllocInfo() const { return srcAllocInfo_; }

   bool crpsLocked() const { return crpsLocked_; } // the source holds its engines

   bool waitsForCrps() const { return state() == waitCrps_ && anyRequiredCrpsInUse(); } // another one does

 private:
   struct Step {
      char const * const name;
      char const * const answerName;
      std::vector<Vek::Ptr<CrpsProgramHelperBase>> helpers{};
      U32 calls = 0; // of each helper, which answers each with a version
   };

   void proceed();
   void program( Step & step, bool enable );
   void handleFlushEntityLogComplete();
   void handleUsedCrps();
   void handleHelperVersion();
   void handlePollCount();
   bool anyRequiredCrpsInUse() const;
   void lockCrps();
   void unlockCrps();

   Hardware::Kora::FapId const fapId_;
   SourceAllocation const srcAllocInfo_;
   std::set<Hardware::Kora::Counters::CoreCrpsInfo> requiredCrps_;
   bool crpsLocked_ = false;
   bool disableRequest_ = false;
   U32 pollsOfDrain_ = 0;        // that have read the chip since it was told to count no more
   std::array<Step, 3> steps_{ { // in the order of enabling
      { "doSetupFeatures", "VekFeatureHelper::handleVersion" },
      { "doSetupCrps", "handleCounterEngineConfigHelperVersion" },
      { "doEnableCrps", "handleCounterEngineEnableHelperVersion" } } };
   Step * running_ = nullptr;
   std::deque<Vek::Watch<CrpsProgramHelperBase>> helperWatches_;
   Vek::Watch<::Agent::FlushEntityLogResponse const> flushResponse_;
   Vek::Watch<Hardware::Kora::CounterEnginePollStatus const> const counterEnginePollStatus_;
   Vek::Watch<UsedCrpsDir> const usedCrpsDir_;
};

} // namespace KoraCounters
