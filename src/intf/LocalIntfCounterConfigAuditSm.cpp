/*
 * Reads a port's counter mode and control registers back on a timer and restarts the port if they
 * don't hold what its placement calls for. The timer starts a read, the answers come in through
 * processAuditResult(), and their outcome sets the timer again: 60 s after a match or a failed
 * read, 30 s before a repair. The audit holds only a reference to the port's licd_, so it compares
 * with the port's present genId and placement.
 */
#include "intf/LocalIntfCounterConfigAuditSm.h"

#include "intf/CounterInterfaceSm.h"
#include "intf/IntfLogs.h"
#include "intf/IntfTrace.h"

namespace KoraCounters {

LocalIntfCounterConfigAuditSm::LocalIntfCounterConfigAuditSm(
   LocalIntfCounterDir const & licd, CounterInterfaceSm * counterInterfaceSm )
   : licd_( licd ),
     counterInterfaceSm_( counterInterfaceSm ),
     timer_( Vek::activityManager().clock(), this, &LocalIntfCounterConfigAuditSm::handleTimer ) {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterConfigAuditSm::handleInitialized intfId: ", licd_.intfId );
   // A wrong set-up found by the first audit is repaired about 35 s after counting began (5 + 30),
   // plus the time the read takes.
   stateIs( auditStateWait, firstAuditPeriod );
}

void LocalIntfCounterConfigAuditSm::stateIs( State state, Vek::Seconds delay ) {
   state_ = state;
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterConfigAuditSm::handleState intfId: ", licd_.intfId, " state: ", state );
   timer_.timeMinIs( Vek::System::currentTime() + delay );
}

void LocalIntfCounterConfigAuditSm::handleTimer() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterConfigAuditSm::handleTimer intfId: ", licd_.intfId );
   if( state_ == auditStateWait )
      doMibConfigAudit();
   else if( state_ == auditStateMibConfigGracePeriodWait )
      doRepair();
}

void LocalIntfCounterConfigAuditSm::doMibConfigAudit() {
   // The state changes before the commands go out, because processAuditResult() takes answers in
   // this state only.
   stateIs( auditStateMibConfigAudit );
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterConfigAuditSm::doMibConfigAudit fapId: ", licd_.placement.fapId,
      " fapRevMajor: ", licd_.placement.majorRev(), " intfId: ", licd_.intfId, " genId: ", licd_.genId );
   VEK_TRACE( intfTrace, 8, "doMibConfigAudit - reading counter's mode and ctrl for intfId( ", licd_.intfId,
      " ) fapId( ", licd_.placement.fapId, " ) fapRevMajor( ", licd_.placement.majorRev(), " )" );
   counterInterfaceSm_->doEnqueueIntfCmds( Vek::make<MibAuditCmds>( licd_ ) );
}

void LocalIntfCounterConfigAuditSm::processAuditResult( MibAuditCmds const & cmds ) {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterConfigAuditSm::processAuditResult intfId: ", licd_.intfId );
   // An answer counts only for the set-up that asked for it. An audit made anew under the same
   // genId is still in auditStateWait and drops it too.
   if( cmds.schanCmdGenId != licd_.genId || state_ != auditStateMibConfigAudit ) {
      VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::processAuditResult intfId( ", licd_.intfId, " ) genId( ",
         cmds.schanCmdGenId, " ) currentGenId( ", licd_.genId, " ) portGenTime( ", licd_.placement.portGenTime,
         " ) skipped - something changed during batch processing" );
      return;
   }
   auto const & mode = cmds.counterModeReadCmd();
   auto const & ctrl = cmds.counterCtrlReadCmd();
   VEK_TRACE( intfTrace, 2, "processAuditResult", licd_.intfId, " ctrlReadCmd->success(): ", ctrl->success(),
      ", modeReadCmd->success(): ", mode->success() );
   // A failed read is no discrepancy: it leads to the usual wait, not to the grace period, so it
   // can't cause a restart.
   if( !mode->success() || !ctrl->success() ) { // the next audit will tell
      FLIT( intfFlitlog, "processAuditResult audit failed for ", licd_.intfId );
      stateIs( auditStateWait, auditPeriod );
      return;
   }

   VEK_TRACE( intfTrace, 8, "processAuditResult - auditing counter's mode and ctrl for intfId( ", licd_.intfId,
      " ) frameSize( ", licd_.placement.frameSize, " )" );
   MibRegisters const expected = mibRegisters( licd_.placement );
   bool const modeOk = expected.mode.matches( mode->asicUtilsObj() );
   bool const ctrlOk = expected.ctrl.matches( ctrl->asicUtilsObj() );
   VEK_TRACE( intfTrace, 9, "Audit result for ", licd_.intfId, expected.mode.text( mode->asicUtilsObj() ),
      expected.ctrl.text( ctrl->asicUtilsObj() ), ", mibCounterModeOk: ", modeOk, ", mibCounterCtrlOk: ", ctrlOk );
   if( modeOk && ctrlOk ) {
      stateIs( auditStateWait, auditPeriod );
      return;
   }
   FLIT( intfFlitlog, "processAuditResult misconfiguration detected for intfId: ", licd_.intfId );
   VEK_TRACE( intfTrace, 0, "processAuditResult Mib config audit for ", licd_.intfId, " found discrepancies" );
   // Nothing is read again during these 30 s: when they are over, handleTimer() goes straight to
   // doRepair().
   stateIs( auditStateMibConfigGracePeriodWait, gracePeriod );
}

void LocalIntfCounterConfigAuditSm::doRepair() {
   stateIs( auditStateMibConfigGracePeriodWaitDone );
   FLIT( intfFlitlog,
      "LocalIntfCounterConfigAuditSm::handleState misconfiguration detected and grace period exceeded for intfId: ",
      licd_.intfId );
   VEK_TRACE( intfTrace, 0,
      "LocalIntfCounterConfigAuditSm::handleState misconfiguration detected and grace period exceeded for intfId: ",
      licd_.intfId );
   Vek::log( mibMisprogrammed, licd_.intfId );
   // Stays the last step, since the audit and its members may be gone when restart() returns.
   counterInterfaceSm_->restart( licd_.intfId ); // which ends this audit
}

} // namespace KoraCounters
