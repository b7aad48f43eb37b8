/*
 * Judges the pause frames of each poll per traffic class, and records in pfcWatchdogConfig_ which
 * classes of which ports are stuck. doProcessPfcCounters() filters out quiet ports and hands each
 * enabled class to checkAndProcess(), which times either the way into congestion or the way out of
 * it. The running times are in queues_, and are lost with this object; the stuck classes are in
 * the shared configuration, so the constructor has to sort out what it finds there. Changes of
 * configuration only ever end conditions; they begin in polls.
 */
#include "intf/PfcWatchdog.h"

#include "hardware/ChipRules.h"
#include "intf/IntfLogs.h"
#include "intf/IntfTrace.h"
#include "queue/CounterQueueUtil.h"

namespace KoraCounters {

using Hardware::Kora::pfcPauseFrames_;
using Hardware::Kora::pfcPauseOffFrames_;
using Hardware::Kora::PfcWatchdogConfig;
using Nelto::IntfId;

// The null check must come before the shift. With priorities 0x18, a class mapped to cos 3 gives
// 0x18 >> 3 = 3, whose lowest bit is set, so it is enabled; cos 5 gives 0, so it isn't.
bool pfcEnabledForTc( Pfc::PortConfig const & port, TrafficClassMapping const & mapping, U32 tc ) {
   Qos::Cos const cos = mapping.tcToCos( tc );
   return !cos.isNull() && port.priorities() >> cos & 1;
}

// pfcConfig_ and polls_ are declared last in the class, so queues_ and ports_ exist before these
// watches are made and are destroyed after them.
PfcWatchdog::PfcWatchdog( Vek::Ptr<Pfc::Config const> const & pfcConfig,
   Vek::Ptr<PfcWatchdogConfig> const & pfcWatchdogConfig,
   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
   Vek::Ptr<Interface::AllEthPhyIntfStatusDir const> const & intfStatusDir,
   Vek::Ptr<Uxo::Counters::CliConfig const> const & polls )
   : pfcWatchdogConfig_( pfcWatchdogConfig ),
     trafficClassMapping_( trafficClassMapping ),
     intfStatusDir_( intfStatusDir ),
     pfcConfig_( pfcConfig, this,
        { { Pfc::Config::portConfigAttr, &PfcWatchdog::handlePortConfig },
           { Pfc::Config::watchdogPollPeriodAttr, &PfcWatchdog::handlePfcWatchdogPeriodPoll } } ),
     polls_(
        polls, this, { { Uxo::Counters::CliConfig::pollIntervalAttr, &PfcWatchdog::handlePfcWatchdogPeriodPoll } } ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::initializePfcWatchdog" );
   VEK_ASSERT( pfcConfig_ && pfcWatchdogConfig_ );
   // Ports configured before this object came are taken up here; only then are leftovers compared
   // with the configuration, and at last everything is freed if the watchdog is off.
   for( auto const & [ name, config ] : pfcConfig_->portConfig() )
      handlePortConfig( name );
   reconcileCongestedPort();
   handlePfcWatchdogPeriodPoll();
}

// ---- Configuration ----

void PfcWatchdog::handlePfcWatchdogPeriodPoll() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handlePfcWatchdogPeriodPoll" );
   // Serves both the watchdog's own period and the ports' poll interval, as either being 0 turns
   // it off. A change between two periods that aren't 0 needs nothing, since conditions are
   // measured by time and not by number of polls.
   if( pollPeriod() )
      return;
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::pfcWatchdogRecovery" );
   // Otherwise a wait begun before the pause in polling would count on when the watchdog is turned
   // on again.
   queues_.clear();
   for( auto const & [ intfId, port ] : pfcWatchdogConfig_->congestedPort() )
      pfcWatchdogRecoveryIntf( intfId );
}

void PfcWatchdog::handlePortConfig( Vek::String const & name ) {
   Vek::Ptr<Pfc::PortConfig const> const config = pfcConfig_->portConfig( name );
   if( !config ) {
      // A name that was never taken up is ignored. For a known one the Port goes first, and with
      // it its watch, before its classes are freed.
      if( ports_.erase( name ) ) {
         VEK_TRACE( intfTrace, 8, "VekPfcPortConfig::destroyPfcPort intfId: ", name );
         pfcWatchdogRecoveryIntf( name );
      }
   } else if( Vek::Ptr<Port> & port = ports_[ name ]; !port )
      port = Vek::make<Port>( name, config, this );
   else
      port->configIs( config );
}

PfcWatchdog::Port::Port(
   IntfId const & intfId, Vek::Ptr<Pfc::PortConfig const> const & config, PfcWatchdog * watchdog )
   : intfId_( intfId ),
     watchdog_( watchdog ),
     config_( config, this,
        { { Pfc::PortConfig::enabledAttr, &Port::handlePfcEnabled },
           { Pfc::PortConfig::prioritiesAttr, &Port::handlePfcPriorities } } ) {
   // During this call ports_ still holds null for a new port. That does no harm, because the
   // recovery methods look only at queues_ and the congested ports.
   initializePfcPort();
}

void PfcWatchdog::Port::configIs( Vek::Ptr<Pfc::PortConfig const> const & config ) {
   if( config == config_ )
      return;
   config_.notifierIs( config );
   // The new object may already differ from the old one, so its settings are checked at once
   // rather than at its next change.
   initializePfcPort();
}

void PfcWatchdog::Port::initializePfcPort() {
   VEK_TRACE( intfTrace, 8, "VekPfcPortConfig::initializePfcPort intfId: ", intfId_ );
   handlePfcEnabled();
   handlePfcPriorities();
}

void PfcWatchdog::Port::handlePfcEnabled() {
   VEK_TRACE( intfTrace, 8, "VekPfcPortConfig::handlePfcEnabled intfId: ", intfId_ );
   if( !config_->enabled() )
      watchdog_->pfcWatchdogRecoveryIntf( intfId_ );
}

void PfcWatchdog::Port::handlePfcPriorities() {
   VEK_TRACE( intfTrace, 8, "VekPfcPortConfig::handlePfcPriorities intfId: ", intfId_ );
   TrafficClassMapping const & mapping = *watchdog_->trafficClassMapping_;
   // Without a valid mapping nobody can tell which class a priority belongs to, so the loop ends
   // before its first round and nothing is freed.
   for( U32 tc = 0; tc != trafficClasses && mapping.mappingValid(); ++tc )
      if( !pfcEnabledForTc( *config_, mapping, tc ) )
         watchdog_->pfcWatchdogRecoveryIntfTc( intfId_, tc );
}

// What an agent before this one has left, perhaps in the midst of a change.
void PfcWatchdog::reconcileCongestedPort() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::reconcileCongestedPort" );
   // An entry without classes can remain if the former agent ended between making it and filling
   // it, or between removing its last class and deleting it.
   for( auto const & [ intfId, port ] : pfcWatchdogConfig_->congestedPort() )
      if( !port->tcs() || !intfStatusDir_->intfStatusHas( intfId )
         || !pfcConfig_->portConfigHas( intfId.stringValue() ) )
         pfcWatchdogRecoveryIntf( intfId );
}

// ---- Polls ----

void PfcWatchdog::portSkipped( IntfId const & intfId ) {
   // Only the running times are dropped; a class already declared stuck stays so, and its wait for
   // recovery begins again.
   if( !queues_.empty() )
      queues_.erase( intfId );
}

bool PfcWatchdog::hasQueue( IntfId const & intfId ) const {
   return ( !queues_.empty() && queues_.contains( intfId ) )
      || ( pfcWatchdogConfig_->congestedPorts() && pfcWatchdogConfig_->congestedPortHas( intfId ) );
}

void PfcWatchdog::doProcessPfcCounters( LocalIntfCounterDir const & port, Vek::Seconds counterAccessTime ) {
   U64 paused = 0;
   // Only whether the result is zero matters, so the counts are joined by OR instead of being
   // added.
   for( U32 cos = 0; cos != 8; ++cos )
      paused |= port.val( pfcPauseFrames_ + cos );
   // A port without pauses must still go on if something has begun for it: a wait may have to end,
   // and a stuck class gets free only through polls without pauses.
   if( !paused && !hasQueue( port.intfId ) ) [[likely]]
      return;
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doProcessPfcCounters counterAccessTime( ", counterAccessTime, " )" );
   if( !trafficClassMapping_->mappingValid() ) {
      VEK_TRACE(
         intfTrace, 8, "CounterInterfaceSm::doProcessPfcCounters trafficClassMapping not yet valid; returning" );
      // A poll that can't be assigned to classes counts as a gap, as if the port had been left
      // out.
      portSkipped( port.intfId );
      return;
   }
   // No return here: the loop still has to report pauses of priorities that aren't configured.
   if( !pollPeriod() )
      VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doProcessPfcCounters PFC watchdog not enabled" );
   auto const its = ports_.find( port.intfId );
   Pfc::PortConfig const * const config = its == ports_.end() ? nullptr : its->second->config().get();
   for( U32 tc = 0; tc != trafficClasses; ++tc ) {
      Qos::Cos const cos = trafficClassMapping_->tcToCos( tc ); // null: it has none
      if( config && config->enabled() && pfcEnabledForTc( *config, *trafficClassMapping_, tc ) ) {
         if( pollPeriod() )
            checkAndProcess( port, tc, cos, counterAccessTime );
         continue;
      }
      if( hasQueue( port.intfId ) ) // the class had pauses of its own before it was mapped anew
         pfcWatchdogRecoveryIntfTc( port.intfId, tc );
      // A class without a cos has no counter to read, hence the zero.
      if( U64 const pfcCount = cos.isNull() ? 0 : port.val( pfcPauseFrames_ + cos ) )
         Vek::log( pfcUnconfiguredPriority, cos, port.intfId, pfcCount );
   }
   // checkAndProcess() makes an entry for each class it looks at. Unless an entry without any
   // running time is removed, hasQueue() stays true and the port takes the long way in every poll.
   if( auto const queues = queues_.find( port.intfId ); queues != queues_.end() && queues->second == Queues() )
      queues_.erase( queues );
}

void PfcWatchdog::checkAndProcess( LocalIntfCounterDir const & port, U32 tc, U32 cos, Vek::Seconds time ) {
   U64 const pfcCount = port.val( pfcPauseFrames_ + cos );
   U64 const pfcOffCount = port.val( pfcPauseOffFrames_ + cos );
   auto const congested = pfcWatchdogConfig_->congestedPort( port.intfId );
   Queue & queue = queues_[ port.intfId ][ tc ];
   if( !congested || !congested->tc( tc ) ) {
      VEK_TRACE( intfTrace, 5, "CounterInterfaceSm::checkAndProcessWatchdogCondition intfId( ", port.intfId,
         " ) tc( ", tc, " ) counterAccessTime( ", time, " ) watchdogTimeout( ", pfcConfig_->watchdogTimeout(), " )" );
      VEK_TRACE( intfTrace, 6, "CounterInterfaceSm::checkAndProcessWatchdogCondition intfId( ", port.intfId,
         " ) tc( ", tc, " ) cos( ", cos, " ) queueOffset( ",
         queueOffsetFromTc( port.placement.numQPairs, tc, trafficClassMapping_ ).value_or( ~0u ), " ) pfcCount( ",
         pfcCount, " ) pfcOffCount( ", pfcOffCount, " ) watchdogCondStartTime( ", queue.stuck.start, " )" );
      // With a timeout of 0.5 and pauses in the polls at 100.0, 100.25 and 100.5, the start stays
      // 100.0 and the third poll fires. Had the second seen a release, the start would go back to
      // never, and the third would only begin a new wait.
      if( queue.stuck.holdsFor( pfcConfig_->watchdogTimeout(), pfcCount && !pfcOffCount, time ) )
         pfcWatchdogFireIntfTc( port.intfId, tc );
   } else {
      auto const & recovery = pfcConfig_->recoveryConfig();
      VEK_TRACE( intfTrace, 5, "CounterInterfaceSm::checkAndProcessRecoveryCondition intfId( ", port.intfId,
         " ) tc( ", tc, " ) counterAccessTime( ", time, " ) recoveryTimeout( ", recovery.recoveryTimeout,
         " ) forcedRecovery( ", recovery.forcedRecovery, " )" );
      VEK_TRACE( intfTrace, 6, "CounterInterfaceSm::checkAndProcessRecoveryCondition intfId( ", port.intfId,
         " ) tc( ", tc, " ) cos( ", cos, " ) pfcCount( ", pfcCount, " ) watchdogRecoveryCondStartTime( ",
         queue.free.start, " )" );
      // Forced recovery frees the class in the first poll that finds it stuck, whatever its
      // pauses. Otherwise, with a timeout of 2, polls without pauses from 101 to 103 free it, and
      // a pause at 102 makes the wait start over.
      if( recovery.forcedRecovery || queue.free.holdsFor( recovery.recoveryTimeout, !pfcCount, time ) )
         pfcWatchdogRecoveryIntfTc( port.intfId, tc );
   }
}

void PfcWatchdog::pfcWatchdogFireIntfTc( IntfId const & intfId, U32 tc ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::pfcWatchdogFireIntfTc intfId( ", intfId, " ) tc( ", tc, " )" );
   // Both conditions start empty, so that time spent getting stuck never counts for recovery.
   queues_[ intfId ][ tc ] = {};
   pfcWatchdogConfig_->congestedPortIs( intfId )->tcIs( static_cast<U8>( tc ), true );
}

void PfcWatchdog::pfcWatchdogRecoveryIntfTc( IntfId const & intfId, U32 tc ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::pfcWatchdogRecoveryIntfTc intfId( ", intfId, " ) tc( ", tc, " )" );
   // The entry is emptied but not erased, as checkAndProcess() may hold a reference into it. The
   // port's next poll removes it, counted or skipped.
   if( auto const its = queues_.find( intfId ); its != queues_.end() )
      its->second[ tc ] = {};
   auto const port = pfcWatchdogConfig_->congestedPort( intfId );
   if( !port )
      return;
   port->tcDel( static_cast<U8>( tc ) );
   // A port left without classes would still count as congested in hasQueue().
   if( !port->tcs() )
      pfcWatchdogConfig_->congestedPortDel( intfId );
}

void PfcWatchdog::pfcWatchdogRecoveryIntf( IntfId const & intfId ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::pfcWatchdogRecoveryIntf intfId( ", intfId, " )" );
   // The port's entry may vanish midway, with its last stuck class; the remaining rounds still
   // reset their running times.
   for( U32 tc = 0; tc != trafficClasses; ++tc )
      pfcWatchdogRecoveryIntfTc( intfId, tc );
}

} // namespace KoraCounters
