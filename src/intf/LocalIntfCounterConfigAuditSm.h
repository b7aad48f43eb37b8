#pragma once
// Reads back, from time to time, how a counting port is told to count. A port that is told something else is set up
// again after a while. An audit lives as long as its port goes on counting.

#include "intf/MibRegisters.h"

namespace KoraCounters {

class CounterInterfaceSm;

class LocalIntfCounterConfigAuditSm : public Vek::Entity {
 public:
   static constexpr Vek::Seconds firstAuditPeriod = 5;
   static constexpr Vek::Seconds auditPeriod = 60;
   static constexpr Vek::Seconds gracePeriod = 30;

   LocalIntfCounterConfigAuditSm( LocalIntfCounterDir const & licd, CounterInterfaceSm * counterInterfaceSm );

   void processAuditResult( MibAuditCmds const & cmds );

 private:
   VEK_MEMBER_ENUM( State, auditStateInit = 0, auditStateWait = 1, auditStateMibConfigAudit = 3,
      auditStateMibConfigGracePeriodWait = 6, auditStateMibConfigGracePeriodWaitDone = 7 );

   void stateIs( State state, Vek::Seconds delay = Vek::never );
   void handleTimer();
   void doMibConfigAudit();
   void doRepair();

   LocalIntfCounterDir const & licd_;
   CounterInterfaceSm * const counterInterfaceSm_;
   State state_ = auditStateInit;
   Vek::Timer timer_;
};

} // namespace KoraCounters
