#pragma once
// The root of the debug counters: keeps an array of counts for every usable chip, and makes who fills them and who
// takes their snapshots.
//
// The counts of a card stay while it is the same card, whatever becomes of the agent or the chip meanwhile; another card
// starts at 0. The status tells for which card an array was made.

#include "debug/CounterFetchSm.h"
#include "debug/CounterSnapshotSm.h"

namespace KoraCounters {

class CounterDebugSm : public Vek::Entity {
 public:
   using CliConfig = Uxo::Counters::CliConfig;
   using Config = Uxo::Counters::Config;
   using Status = Uxo::Counters::Status;

   CounterDebugSm( Vek::Ptr<Config> const & config, Vek::Ptr<CliConfig const> const & cliConfig,
      Vek::Ptr<Uxo::Counters::CliConfigSnapshot const> const & snapshotCliConfig, Vek::Ptr<Status> const & status,
      Vek::Ptr<FapDescriptorDir const> const & descriptorDir,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> const & liteRingManagerSm,
      Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir,
      Vek::Ptr<ExternalDebugCounterAccessor const> const & externalCounterAccessor,
      Vek::Ptr<SpecialDebugCounters const> const & specialDebugCounters );

 private:
   void handleFapInfo( U32 fapId );
   void countsAre( U32 fapId, Vek::Ptr<Uxo::Counters::CounterDescriptorDir const> const & descDir,
      Uxo::Counters::ShmemFileMode mode );

   Vek::Ptr<Status> const status_;
   Vek::Ptr<FapDescriptorDir const> const descriptorDir_;
   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Uxo::Counters::ShmemManagerDir> const shmemManagerDir_ = Vek::make<Uxo::Counters::ShmemManagerDir>();
   Uxo::Counters::FapFollower fapInfoDir_; // before the others, who need the arrays
   Vek::Ptr<CounterFetchSm> fetchSm_;
   std::vector<Vek::Ptr<CounterSnapshotSm>> snapshotSms_;
};

} // namespace KoraCounters
