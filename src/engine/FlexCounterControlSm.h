#pragma once
// Base of the state machines that turn the chips' counts into a feature's counters. The counter engine calls
// updateCounters() with one summed counter at a time, for every feature under which the machine stands in the
// FlexCounterSmDir. Counter memory exists while any of the machine's features has counter engines.
//
// What a new feature needs; flex/VlanCounterControlSm shows all of it:
//  - The constructor adds the feature ids to allowedFeatures(), makes what updateCounters() adds to, and calls
//    handleInitialized() last, since a feature that already counts is enabled in there.
//  - updateCounters() finds the object that is counted at the address, and adds. The address comes from a chip: for
//    one that stands for nothing it may throw, which costs that count and a trace line.
//  - setupCounterMemory() mounts the shared tables and makes who publishes in them; cleanupCounterMemory() drops the
//    publisher, empties the tables and unmounts them. When the agent ends, readers keep the last counts.
//  - Clears move the snapshots, never what has been counted. That only grows.
//  - doEnableOrDisableFeature() is overridden by who tells others which counters there are, or needs its memory by
//    another rule.
//  - agent/CreateSms.cpp makes the machine and files it under each id that it counts.

#include "engine/FlexCounterCommonSmInfo.h"
#include "kora/CounterEngineUtils.h"
#include "plinx/Mount.h"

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

   bool anyEnabled() const { return enabledFeatures_->featureIds(); }

   bool counterMemoryInitialized() const { return counterMemoryInitialized_; }

   void counterMemoryInitializedIs( bool wanted ); // sets it up or cleans it up, unless that is done

   // A shared table, of which `collection` tells writers the first capacity.
   template<class Table>
   Vek::Ptr<Table> mountTable( Vek::String const & path, VekPlinx::VekPlinxType type,
      VekPlinx::CollectionInfo const & collection = { "", 0 } ) const {
      VekPlinx::Mount tables( commonSmInfo_->entityManager() );
      VekPlinx::MountInfo info( type );
      info.collectionInfoIs( collection );
      tables.doMount( path, Vek::type<Table>(), info );
      return tables.getEntity<Table>( path );
   }

   void unmountTable( Vek::String const & path ) const {
      VekPlinx::Mount( commonSmInfo_->entityManager() ).doUnmount( path );
   }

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
