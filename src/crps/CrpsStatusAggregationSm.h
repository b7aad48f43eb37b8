#pragma once
// Publishes the allocation of the counter engines once every chip has applied it, so that no record is taken for
// another source's.
//
//  - All or nothing: one source that one chip hasn't applied in exactly the version asked for holds back all of them,
//    and readers keep the last allocation.
//  - Cards that aren't ready, and chips that nobody has programmed yet or that are out of reach, hold back nothing as long
//    as one chip is there. Those of a slot that nobody has told of yet are waited for like others.
//  - Changes are reviewed from the loop, many at a time. What isn't ready is looked at again each second.
//  - Only before the very first publication nobody else's records can be on their way. So the first review publishes what is
//    always on, though chips or port maps aren't ready yet: its records have an owner whenever they are read.
//  - featuresValid is false while the published records change, and version rises at the end.

#include "crps/InputCounterStatusDirSm.h"
#include "flexcounters/FeatureConfig.h"
#include "kora/CrpsCounters.h"
#include "vek/Dir.h"
#include "vek/Loop.h"

namespace KoraCounters {

class CrpsStatusAggregationSm : public Vek::Entity {
 public:
   CrpsStatusAggregationSm( Vek::Ptr<Vek::Dir> const & fcFeatureStatusDir,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Hardware::Kora::CounterHwConfig const> const & counterEngineHwConfig,
      Vek::Ptr<Vek::Dir const> const & counterEngineStatusDirKoraCounters,
      Vek::Ptr<Vek::Dir const> const & counterEngineStatusDirKoraFap,
      Vek::Ptr<Hardware::Kora::CounterEngineStatus> const & counterEngineStatus,
      Vek::Ptr<Hardware::Kora::CrpsCounters::CrpsAllocationInfo const> const & crpsAllocationInfo );

   // For an agent that starts, before anybody reads the status or asks for another allocation: the last agent may have
   // been killed while it published what all chips had applied.
   static void finishPublication(
      Hardware::Kora::CounterHwConfig const & config, Hardware::Kora::CounterEngineStatus & status );

   void handleVersion(); // a version has changed, as asked for or as applied

 private:
   void initializeFeatureStatus();
   void handleKoraCountersSlice( Vek::String const & slice );
   void handleKoraFapSlice( Vek::String const & slice );
   void handleSlice( Vek::Dir const & dir, Vek::String const & slice );

   void kickReview();
   void kickReviewAgain();
   Vek::Dir const & counterEngineStatusDirAgent( Hardware::Kora::FapType fapType ) const;
   static bool isProgrammed( Hardware::Kora::CounterEngineStatusDir const & sliceDir ); // one of its chips
   bool isReady( Hardware::Kora::CounterEngineStatusDir const & sliceDir ) const;
   static void copyAllocations(
      Hardware::Kora::CounterHwConfig const & config, Hardware::Kora::CounterEngineStatus & status );
   static void complete( Hardware::Kora::CounterEngineStatus & status );
   void publish();
   void publishAlwaysOn();

   Vek::Ptr<Vek::Dir> const fcFeatureStatusDir_;
   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const counterEngineStatus_;
   Vek::Ptr<Hardware::Kora::CrpsCounters::CrpsAllocationInfo const> const crpsAllocationInfo_;
   Vek::Timer crpsStatusClock_;
   Vek::Watch<Hardware::Kora::CounterHwConfig const> const counterEngineHwConfig_;
   Vek::Watch<Vek::Dir const> const counterEngineStatusDirKoraCounters_;
   Vek::Watch<Vek::Dir const> const counterEngineStatusDirKoraFap_;
   std::map<std::pair<Vek::Dir const *, Vek::String>, Vek::Ptr<InputCounterStatusDirSm>> inputCounterStatusDirSm_;
};

} // namespace KoraCounters
