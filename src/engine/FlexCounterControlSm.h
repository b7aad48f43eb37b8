#pragma once
// Base of the state machines that turn the chips' counts into a feature's counters. The counter engine calls
// updateCounters() with one summed counter at a time, for every feature under which the machine stands in the
// FlexCounterSmDir. Counter memory exists while any of the machine's features has counter engines.
//
// A feature machine, in its constructor: passes both inputs to the base, adds its feature ids to allowedFeatures(),
// makes its helpers, and calls handleInitialized() last, since a feature that already counts is enabled in there.

#include "engine/FlexCounterCommonSmInfo.h"
#include "kora/CounterEngineUtils.h"

namespace KoraCounters {

using FlexCounters::FeatureId;
using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;

class FlexCounterControlSm : public Vek::Entity {
 public:
   FlexCounterControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
      Vek::Ptr<FlexCounterCommonSmInfo> const & common );

   // One counter of a poll: what the chip counted at that address since the poll before.
   virtual void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) = 0;

 protected:
   void handleInitialized(); // begins to follow the counter engines

   virtual void setupCounterMemory() = 0;
   virtual void cleanupCounterMemory() = 0;

   // A feature of this machine got counter engines, or lost them.
   virtual void doEnableOrDisableFeature( FeatureId feature );

   Vek::Ptr<Hardware::Kora::Counters::FeatureIdList> const & allowedFeatures() const { return allowedFeatures_; }

   bool isEnabled( FeatureId feature ) const { return enabledFeatures_->featureIdHas( feature ); }

   bool counterMemoryInitialized() const { return counterMemoryInitialized_; }

   bool anySubIntfL3CounterFeatureEnabled() const;

   Vek::Ptr<FlexCounterCommonSmInfo> const & commonSmInfo() const { return commonSmInfo_; }

 private:
   using FeatureIdList = Hardware::Kora::Counters::FeatureIdList;

   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const counterEngineStatus_;
   Vek::Ptr<FlexCounterCommonSmInfo> const commonSmInfo_;
   Vek::Ptr<FeatureIdList> const allowedFeatures_ = Vek::make<FeatureIdList>();
   bool counterMemoryInitialized_ = false;
   Vek::Watch<FeatureIdList> const enabledFeatures_;
   Vek::Ptr<Hardware::Kora::CounterEngineStatusHandlerSm> handlerSm_; // keeps the list of enabled features
};

class FlexCounterSmDir : public Vek::Entity { // holds the feature machines
 public:
   VEK_HASH( FeatureId, Vek::Ptr<FlexCounterControlSm>, flexCounterSmTable );
};

} // namespace KoraCounters
