#pragma once
// Counts what the Ethernet ports have received and sent. Each poll reads the registers of all ports in one batch, which
// the coprocessors run meanwhile, and publishes one record an interface.
//
//  - A port is placed on its chip as soon as the platform has said where it is, and placed anew whenever that changes.
//    LocalIntfCounterSm sets it up then.
//  - A chip that can't be reached for a while goes on counting, and so does a port that is nowhere for a moment. If they
//    come back as they were, nothing is lost.
//  - While no agent runs, an interface may come to another card: it begins at 0, as if somebody had seen that. A port that
//    was mapped anew begins with its next read, since nobody knows who has counted there meanwhile.
//  - The registers are cleared by reading them. So what a batch has brought is counted before its port is set up anew,
//    and no batch begins before the one before has been counted.

#include "base/ChangedIntfs.h"
#include "base/RegisterPollSm.h"
#include "flitlogger/Flitlogger.h"
#include "intf/InterfaceCountersStatTrackers.h"
#include "intf/LocalIntfCounterSm.h"
#include "intf/MacsecCounters.h"
#include "intf/PfcWatchdog.h"
#include "koratm/TmMapping.h"
#include "queue/IntfDiscardCountersAccessor.h"
#include "uxo/DebugCounters.h"
#include "uxo/DropMonitors.h"
#include "uxo/FapFollower.h"

namespace KoraCounters {

struct CounterInterfaceInputs {
   Vek::Ptr<Uxo::Counters::CliConfig const> config;
   Vek::Ptr<Hardware::Kora::Counters::Status> status;
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> intfConfigDir;
   Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> intfStatusDir;
   Vek::Ptr<Interface::AllEthIntfCounterPlinx> allEthIntfCounters;
   Vek::Ptr<Interface::EthIntfCounterWriterStatus> ethIntfCounterWriterStatus;
   Vek::Ptr<Interface::GlobalIntfConfig const> globalIntfConfig;
   Vek::Ptr<Hardware::Kora::Status const> koraStatus;
   Vek::Ptr<KoraTm::TmMapping const> tmMapping;
   Vek::Ptr<SchanAccel::CmdRingConfig> intfCmdRingConfig;
   Vek::Ptr<SchanAccel::CmdRingStatus> intfCmdRingStatus;
   Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> liteRingManagerSm;
   Vek::Ptr<Uxo::Counters::FapInfoDir const> fapInfoDir;
   Vek::Ptr<TrafficClassMapping const> trafficClassMapping;
   Vek::Ptr<Bridging::HwCapabilities const> hwCapabilities;
   Vek::Ptr<Uxo::HwConfig const> uxoHwConfig;
   Vek::Ptr<IntfDiscardCountersAccessor const> intfDiscardCounters;
   Vek::Ptr<Uxo::Counters::FlowTrendMonitor::FlowTrendMonitorSm> flowTrendMonitorSm;
   Vek::Ptr<Pfc::Config const> pfcConfig;
   Vek::Ptr<Hardware::Kora::PfcWatchdogConfig> pfcWatchdogConfig;
   Vek::Ptr<Keldo::EntityManager const> entityManager;
   Vek::Ptr<Macsec::Status const> macsecStatus;
   Vek::Ptr<Hardware::Kora::IntfCounterRegDir const> intfCounterRegDir;

   bool operator==( CounterInterfaceInputs const & ) const = default;
};

template<std::size_t size>
struct HandlerName { // tells in traces what has changed
   consteval HandlerName( char const ( &name )[ size ] ) { std::copy_n( name, size, text ); }

   char text[ size ];
};

class CounterInterfaceSm : public RegisterPollSm {
 public:
   static constexpr Vek::Seconds minPollPeriod = 0.1;

   explicit CounterInterfaceSm( CounterInterfaceInputs const & inputs );
   ~CounterInterfaceSm() override;

   Vek::Seconds pollPeriod() const override;
   bool doEnqueueCmds() override;
   bool doProcessResults() override;

   Vek::Ptr<LocalIntfCounterSm> counterDirSm( Nelto::IntfId const & intfId ) const { // null: no such interface
      auto const it = counterDirSm_.find( intfId );
      return it == counterDirSm_.end() ? nullptr : it->second;
   }

   Vek::Ptr<InterfaceCountersStatTrackers> const & statTrackers() const { return statTrackers_; }

   // For the machines of single ports.
   Vek::Ptr<Hardware::Kora::Counters::Status> const & status() const { return in_.status; }
   Vek::Ptr<CountedPorts> const & countedPorts() const { return countedPorts_; }
   Vek::Ptr<MacsecCounters> const & macsecCounters() const { return macsecCounters_; }
   Vek::Ptr<Hardware::Kora::FapIntfCounterRegInfo> const & fapRegInfo(
      Hardware::Kora::FapRevision const & revision ) const {
      return in_.intfCounterRegDir->fapRegInfo( revision );
   }
   void doEnqueueIntfCmds( Vek::Ptr<MibCounterCmds> const & cmds );
   void restart( Nelto::IntfId const & intfId ); // sets the port up once more

 private:
   using CounterDirSm = std::map<Nelto::IntfId, Vek::Ptr<LocalIntfCounterSm>>;

   // Interfaces and their placement.
   void handleIntfStatus( Nelto::IntfId const & intfId );
   void reconcileConfiguredIntfs();
   template<HandlerName name>
   void handleIntfPlaced( Nelto::IntfId const & intfId );
   template<HandlerName name>
   void handlePortPlaced( Hardware::Kora::SystemPhyPortId port );
   void handlePortTmMap( Hardware::Kora::SystemPhyPortId port );
   void handleTmMapVersionNumber();
   void handleOperationalMode();
   U32 frameSize() const; // of all ports
   void doAttemptSetFapAndSerdes( Nelto::IntfId const & intfId );
   void doAttemptAll();
   void doAttemptChanged();
   void handleFapInfo( U32 fapId );
   U32 nextCounterDirGenId( U32 currentGenId );
   void doProcessCompletedCmds();

   // Polls.
   void handleEnqueueRequest();
   void handlePeriodPoll();
   void doProcessPort( LocalIntfCounterSm & sm, Vek::Seconds readTime );
   void doSkipPort( LocalIntfCounterDir & port, Vek::Seconds now ); // a poll doesn't read it
   void doMissRates( LocalIntfCounterDir & port, Vek::Seconds now );
   void doCountIntf( LocalIntfCounterDir & port, Vek::Seconds readTime );

   CounterInterfaceInputs const in_;
   Vek::Ptr<PfcWatchdog> const pfcWatchdog_;
   Vek::Ptr<MacsecCounters> const macsecCounters_;
   Vek::Ptr<CountedPorts> const countedPorts_;
   CounterDirSm counterDirSm_;
   std::map<U32, Uxo::Counters::FapInfo> faps_; // as they were last seen
   U32 lastCounterDirGenId_ = 0;
   ChangedIntfs changedIntfs_{ in_.koraStatus, in_.tmMapping };
   Uxo::Counters::FlowTrendMonitor::FlowTrendEntry ucastPkts_; // of the poll under way
   Vek::Ptr<InterfaceCountersStatTrackers> statTrackers_;
   Vek::Watch<Uxo::Counters::CliConfig const> const config_;
   Vek::Watch<Interface::AllEthPhyIntfStatusDir const> const intfStatusDir_;
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   Vek::Watch<KoraTm::TmMapping const> const tmMapping_;
   Vek::Watch<SchanAccel::CmdRingStatus> const intfCmdRingStatus_;
   Uxo::Counters::FapFollower const fapInfoDir_;
   Vek::Watch<Uxo::HwConfig const> const uxoHwConfig_;
   Vek::Watch<Bridging::HwCapabilities const> const hwCapabilities_;
   Vek::Watch<Pfc::Config const> const pfcConfig_;
};

} // namespace KoraCounters
