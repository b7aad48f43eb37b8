#pragma once
// Keeps the DMA of one chip's counter FIFOs in step with the engines that are asked for. Several engines may feed one
// FIFO, which runs while one of them is wanted.
//
//  - A chip that has gone is left alone, and its requests are answered all the same. Once it is back, another register
//    access may lead to it.
//  - While hardware is bypassed, no register is touched. When that ends, the channels are brought in line with what
//    is wanted by then.
//  - A channel that is at work already, without an error and set as it would be set here, goes on where it was, with the
//    records that lie there. Only what a stop that the chip has missed left behind is thrown away.
//  - One that has to begin anew pauses until the counter engine has taken what lies in its ring, where it can be read.
//  - The channels are looked at every few seconds: what a chip has missed is done then. One in error is reported, not
//    started again.

#include "engine/FifoDmaChannel.h"
#include "engine/FifoDmaTypes.h"
#include "kora/SchanAccess.h"
#include "kora/SliceConfig.h"
#include "vek/Loop.h"

#include <set>

namespace KoraCounters {

class FifoDmaFapSm : public Vek::Entity {
 public:
   using FapId = Hardware::Kora::FapId;

   static constexpr Vek::Seconds healthCheckPollPeriod = 5;
   static constexpr Vek::Seconds pausePollPeriod = 1;
   static constexpr Vek::Seconds longestPause = 90; // an agent that begins may take no records for a minute

   FifoDmaFapSm( FapId fapId, Vek::String fapName, Hardware::Kora::FapRevision fapRev,
      Vek::Ptr<FifoDmaFapConfig const> const & config, Vek::Ptr<FifoDmaFapStatus> const & status,
      Vek::Ptr<Hardware::Kora::BypassHardware const> const & bypassHardware, Vek::Ptr<Fru::HamImpl> const & hamImpl,
      Vek::Ptr<Hardware::Kora::SliceConfig const> const & sliceConfig, U32 maxFapsPerSlot, Vek::String slotName,
      U32 localFapId );

   // For whoever looks into the agent.
   VEK_ATTR( U32, fifoDmaHealthCheckPollCount );
   VEK_ATTR( U32, dmaStatErrors );
   VEK_ATTR( U32, dmaStatSoftErrors );
   VEK_ATTR( Vek::Seconds, timestampLastPoll );
   VEK_ATTR( Vek::Seconds, timestampLastDmaStatError );
   VEK_ATTR( Vek::Seconds, timestampLastDmaStatSoftError );
   void dumpRegisters(); // of all channels, into the trace

 private:
   using CoreCrpsInfo = Hardware::Kora::Counters::CoreCrpsInfo;

   struct Fifo {
      std::set<CoreCrpsInfo> crpsInUse;
      bool missedStop = false;   // the chip has missed one
      Vek::Seconds pauseEnd = 0; // at the latest; 0: it doesn't pause
   };

   void handleCrpsEnable( CoreCrpsInfo const & engine );
   void maybeStartFifoForCrps( CoreCrpsInfo const & engine );
   void maybeStopFifoForCrps( CoreCrpsInfo const & engine );
   void handleBypassHardware();
   void handleTimer();
   void doFifoDmaHealthCheck( U16 fifo );
   void logDmaError( U32 dmaStat, U16 fifo );

   U64 allocateDma( Vek::String const & slotName, U32 maxFapsPerSlot ) const;
   FifoDmaChannel channel( U16 fifo ) const { return { *hamImpl_, fapRev_, fifo }; }
   U64 ring( U16 fifo ) const { return dmaAddress_ + crpsCounters_->hostmemOffset( localFapId_, fifo ); }
   void doStartCrpsFifoDma( U16 fifo );
   bool mayPause( U16 fifo ); // still
   void doStopCrpsFifoDma( U16 fifo );
   void updateHamImpl();
   template<class Work>
   bool onChip( char const * operation, Work const & work );

   FapId const fapId_;
   Vek::String const fapName_;
   Hardware::Kora::FapRevision const fapRev_;
   Vek::Ptr<FifoDmaFapStatus> const fifoDmaFapStatus_;
   Vek::Ptr<Fru::HamImpl> hamImpl_; // the last one that was told; null on simulated switches without PCI
   Vek::Ptr<Hardware::Kora::SliceConfig const> const sliceConfig_;
   Vek::String const slotName_;
   U32 const localFapId_;
   Vek::Ptr<Hardware::Kora::CrpsCounters const> const crpsCounters_;
   U64 const dmaAddress_;
   std::vector<Fifo> fifos_;
   Vek::Watch<FifoDmaFapConfig const> const fifoDmaFapConfig_;
   Vek::Watch<Hardware::Kora::BypassHardware const> const bypassHardware_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
