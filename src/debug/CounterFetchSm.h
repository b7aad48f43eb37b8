#pragma once
// Polls the debug registers of all usable chips: one batch of reads for all of them, whose answers are folded into the
// chips' counter arrays a little later. Then the sums that everybody sees are published.
//
//  - Reading clears most registers. What each of them held when its chip was taken up is thrown away: the first good
//    answer, whenever it comes.
//  - A register without a good answer keeps its count; all others are taken.
//  - A chip that can't be reached for a while keeps its counts, too, and goes on from there if it comes back as it was.

#include "base/RegisterPollSm.h"
#include "debug/RegisterReads.h"
#include "debug/SpecialCounters.h"
#include "koracounters/DebugDescriptors.h"
#include "koracounters/ExternalDebugCounters.h"
#include "uxo/DebugCounters.h"
#include "uxo/FapFollower.h"
#include "uxo/ShmemManager.h"

namespace KoraCounters {

class CounterFetchSm : public RegisterPollSm {
 public:
   CounterFetchSm( Vek::Ptr<Uxo::Counters::Config const> const & config,
      Vek::Ptr<Uxo::Counters::CliConfig const> const & cliConfig, Vek::Ptr<Uxo::Counters::Status> const & status,
      Vek::Ptr<FapDescriptorDir const> const & descriptorDir,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<Uxo::Counters::ShmemManagerDir> const & shmemManagerDir,
      Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> const & liteRingManagerSm,
      Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir,
      Vek::Ptr<ExternalDebugCounterAccessor const> const & externalCounterAccessor,
      Vek::Ptr<SpecialDebugCounters const> const & specialDebugCounters );
   ~CounterFetchSm() override { finish(); }

 private:
   struct Sum { // a special counter on a chip revision
      SpecialCounter const & counter;
      std::vector<U32> indexes;
   };

   struct Revision {
      RegisterReads reads;
      std::vector<Sum> sums;
   };

   struct Fap { // usable, or away
      Uxo::Counters::FapInfo info;
      Revision const * revision;
      std::vector<U32 const *> answers{}; // to each register's read; none while the FAP is in no batch
      std::vector<U8> scrubbed{}; // whether each register has been read before; none until the first poll is complete
   };

   void handleFapInfo( U32 fapId );
   Revision const * revisionOf( U32 fapId ); // null: it has no debug registers
   void handleEnqueueRequest();
   Vek::Seconds pollPeriod() const override { return cliConfig_->pollInterval(); }
   bool doEnqueueCmds() override;
   bool doProcessResults() override;
   void takeAnswers( U32 fapId, Fap & fap, Uxo::Counters::ShmemManager & counts ) const;
   static void tellValue( U32 fapId, Vek::String const & name, SlotRead const & slot, U64 value );
   static void tellBadAnswer( U32 fapId, Vek::String const & name, bool missing );
   static void tellDroppedBits( RegisterReads const & reads, WideRead const & read, U32 const * answer );
   void takeExternals( U32 fapId, RegisterReads const & reads, Uxo::Counters::ShmemManager & counts ) const;
   void doPublishCounts() const;

   Vek::Ptr<Uxo::Counters::Status> const status_;
   Vek::Ptr<FapDescriptorDir const> const descriptorDir_;
   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<Uxo::Counters::ShmemManagerDir> const shmemManagerDir_;
   Vek::Ptr<ExternalDebugCounterAccessor const> const externalCounterAccessor_;
   Vek::Ptr<SpecialDebugCounters const> const specialDebugCounters_;
   std::map<Hardware::Kora::FapRevision, Revision> revisions_;
   std::map<U32, Fap> faps_;
   Vek::Watch<Uxo::Counters::Config const> const config_;
   Vek::Watch<Uxo::Counters::CliConfig const> const cliConfig_;
   Uxo::Counters::FapFollower fapInfoDir_;
};

} // namespace KoraCounters
