#pragma once
// Keeps the counter engine's memory (CounterEngineAccessor.h) meaningful while the switch changes, and tells how many
// packets the chips have dropped.
//
//  - A clear takes what has been counted by then as the new start.
//  - What a card has counted goes with the card. FAPs of cards that stay keep their counts, and so does the sum of all.
//  - A sub-interface that comes to a port begins anew, once for each time that it does.
//  - What a chip has dropped is told from time to time, and when the chip goes.
//
// What was handled stands in the state database, so a new agent does only what is left.

#include "base/ChangedIntfs.h"
#include "feature/WholeClear.h"
#include "interface/Interfaces.h"
#include "kora/Config.h"
#include "koracounters/ClearCounters.h"
#include "queue/CounterEngineAccessor.h"
#include "uxo/DebugCounters.h"
#include "uxo/DropMonitors.h"

namespace KoraCounters {

class CounterQueueSm : public Vek::Entity {
 public:
   using ClearEgressMlagCountersRequest = Hardware::Kora::ClearEgressMlagCountersRequest;
   using InternalDropSm = Uxo::Counters::InternalDrop::InternalDropSm;
   using Status = Hardware::Kora::Status;

   CounterQueueSm( Vek::Ptr<Status const> const & koraStatus, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
      Vek::Ptr<ClearCountersRequest const> const & clearCountersRequest,
      Vek::Ptr<ClearEgressMlagCountersRequest const> const & clearEgressMlagCountersRequest,
      Vek::Ptr<VoqCounters::Status> const & voqStatus, Vek::Ptr<CounterEngineAccessor> const & counterAccessor,
      Vek::Ptr<Uxo::Counters::CliConfig const> const & cliConfig, Vek::Ptr<InternalDropSm> const & internalDropSm );

 private:
   using FapId = Hardware::Kora::FapId;
   using SlotInfo = Hardware::Kora::SlotInfo;
   using SystemPhyPortId = Hardware::Kora::SystemPhyPortId;

   void handleInitialized();

   // Clears.
   void handleClearCountersRequest();
   void clearCounters( Vek::String const & name ); // "all", or an interface
   void clearAll();
   void clearIntf( Nelto::IntfId const & intfId );
   void handleClearEgressMlagCountersRequest() { egressMlag_.run(); }
   void clearEgressMlag();
   void clearEgressMlag( FapId fap, Hardware::Kora::FapRevMajor major );

   // Cards and ports.
   void handleSlots();
   std::vector<SlotInfo> changedCards() const;
   std::vector<U32> fapsWithoutCard() const; // or with another one than before
   void forgetFaps( std::vector<U32> const & faps );
   void handleSubIntfTmMappings();
   void handleSubIntfTmMapping( SystemPhyPortId port );
   void clearNewSubIntfs( std::vector<SystemPhyPortId> const & ports );

   // Drops.
   void handleTimer();
   void handlePollInterval();
   void updateDropCounters();
   void tellDrops( FapId fap );
   void handleFapRevision( FapId fap );
   std::map<Vek::String, U64> dropsOf( FapId fap ) const; // totals by name

   Vek::Ptr<VoqCounters::Status> const voqStatus_;
   Vek::Ptr<CounterEngineAccessor> const counterAccessor_;
   Vek::Ptr<InternalDropSm> const internalDropSm_;
   Vek::Seconds lastDropPass_ = 0;
   WholeClear<> egressMlag_{ "KoraCounters/clearingEgressMlag", [ this ]( auto ) { clearEgressMlag(); } };
   ChangedIntfs changedIntfs_;
   Vek::Watch<Status const> const koraStatus_;
   Vek::Watch<KoraTm::TmMapping const> const tmMapping_;
   Vek::Watch<ClearCountersRequest const> const clearCountersRequest_;
   Vek::Watch<ClearEgressMlagCountersRequest const> const clearEgressMlagCountersRequest_;
   Vek::Watch<Uxo::Counters::CliConfig const> const cliConfig_;
   Vek::Timer timer_;
};

} // namespace KoraCounters
