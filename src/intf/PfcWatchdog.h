#pragma once
// A queue whose priority a port's neighbour pauses for too long holds up the traffic behind it. The watchdog declares
// such queues stuck, and free again once the pauses are over. It looks at the pause frames of each poll.
//
//  - A queue is stuck when it was paused, and never released, in every poll of the timeout; free when there were no
//    pauses in any poll of the recovery time.
//  - What was begun ends with the watchdog, with the port's configuration, and in a poll that leaves the port out.
//  - It has to see every poll. While there are none, it is off, and nothing is stuck.

#include "features/Ports.h"
#include "intf/LocalIntfCounterDir.h"
#include "kora/Config.h"
#include "koracounters/VoqCounters.h"
#include "uxo/DebugCounters.h"

#include <unordered_map>

namespace KoraCounters {

bool pfcEnabledForTc( Pfc::PortConfig const & port, TrafficClassMapping const & mapping, U32 tc );

class PfcWatchdog : public Vek::Entity {
 public:
   PfcWatchdog( Vek::Ptr<Pfc::Config const> const & pfcConfig,
      Vek::Ptr<Hardware::Kora::PfcWatchdogConfig> const & pfcWatchdogConfig,
      Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
      Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const & intfStatusDir,
      Vek::Ptr<Uxo::Counters::CliConfig const> const & polls ); // of the ports

   Vek::Seconds pollPeriod() const { // 0: it is off
      return polls_->pollInterval() ? pfcConfig_->watchdogPollPeriod() : 0;
   }

   // After each poll, for each port: those that were counted, and those that were not.
   void doProcessPfcCounters( LocalIntfCounterDir const & port, Vek::Seconds counterAccessTime );
   void portSkipped( Nelto::IntfId const & intfId );

   void pfcWatchdogRecoveryIntf( Nelto::IntfId const & intfId );

 private:
   static constexpr U32 trafficClasses = 8;

   struct Condition { // that must hold in each poll for a while
      Vek::Seconds start = Vek::never;

      bool holdsFor( Vek::Seconds timeout, bool now, Vek::Seconds time ) {
         start = now ? std::min( start, time ) : Vek::never;
         return now && time - start >= timeout;
      }

      bool operator==( Condition const & ) const = default;
   };

   struct Queue {
      Condition stuck;
      Condition free;

      bool operator==( Queue const & ) const = default;
   };

   using Queues = std::array<Queue, trafficClasses>;

   class Port : public Vek::Entity { // follows the configuration of one
    public:
      Port( Nelto::IntfId const & intfId, Vek::Ptr<Pfc::PortConfig const> const & config, PfcWatchdog * watchdog );

      Vek::Ptr<Pfc::PortConfig const> const & config() const { return config_; }
      void configIs( Vek::Ptr<Pfc::PortConfig const> const & config ); // another one: what is stuck stays so

    private:
      void initializePfcPort();
      void handlePfcEnabled();
      void handlePfcPriorities();

      Nelto::IntfId const intfId_;
      PfcWatchdog * const watchdog_;
      Vek::Watch<Pfc::PortConfig const> config_;
   };

   void handlePfcWatchdogPeriodPoll();
   void handlePortConfig( Vek::String const & name );
   void reconcileCongestedPort();
   bool hasQueue( Nelto::IntfId const & intfId ) const; // that something has begun for, or that is stuck
   void checkAndProcess( LocalIntfCounterDir const & port, U32 tc, U32 cos, Vek::Seconds time );
   void pfcWatchdogFireIntfTc( Nelto::IntfId const & intfId, U32 tc );
   void pfcWatchdogRecoveryIntfTc( Nelto::IntfId const & intfId, U32 tc );

   Vek::Ptr<Hardware::Kora::PfcWatchdogConfig> const pfcWatchdogConfig_;
   Vek::Ptr<TrafficClassMapping const> const trafficClassMapping_;
   Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const intfStatusDir_;
   std::unordered_map<Nelto::IntfId, Queues> queues_; // where something has begun
   std::unordered_map<Nelto::IntfId, Vek::Ptr<Port>> ports_;
   Vek::Watch<Pfc::Config const> const pfcConfig_;
   Vek::Watch<Uxo::Counters::CliConfig const> const polls_;
};

} // namespace KoraCounters
