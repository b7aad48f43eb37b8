#pragma once
// Writes tables that steer counting to the chips again: those that an interrupt reports as corrupted, and every five
// minutes those that may become so without anybody telling.

#include "interrupts/Interrupts.h"
#include "kora/SchanAccess.h"

namespace KoraCounters {

class CrpsInterruptSm : public Vek::Entity {
 public:
   using AgentInterruptData = Kora::Interrupts::AgentInterruptData;
   using FapInfo = Hardware::Kora::FapInfo;

   static constexpr Vek::Seconds timerPeriod = 300;

   // With the interrupts that this machine is to hear of. Whoever handles interrupts reports them there.
   static Vek::Ptr<AgentInterruptData> agentInterruptDataFactory();

   CrpsInterruptSm( Vek::Ptr<Hardware::Kora::KoraCmdletRequiredStatus const> const & koraCmdletRequiredStatus,
      Vek::Ptr<AgentInterruptData const> const & agentInterruptData,
      Vek::Ptr<Hardware::Kora::SchanAccelShadow::DownloadRequest> const & downloadRequest );

 private:
   using TableMaker = std::shared_ptr<AsicUtils::ChipAsicBase> ( * )( Hardware::ChipType type, U8 variant );

   void handleInterrupt( Kora::Interrupts::KoraInterruptData const & key );
   void handleTimer();
   void request( FapInfo const & fap, TableMaker table );
   void download( char const * reaction );

   Vek::Ptr<Hardware::Kora::KoraCmdletRequiredStatus const> const koraCmdletRequiredStatus_;
   Vek::Ptr<Hardware::Kora::SchanAccelShadow::DownloadRequest> const downloadRequest_;
   Vek::Watch<AgentInterruptData const> const agentInterruptData_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
