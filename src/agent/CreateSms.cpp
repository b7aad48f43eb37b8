// The one order in which the agent makes its helpers and state machines. A machine may act as soon as it exists, so
// each comes after what it reads; who clears counters comes last, when everybody who keeps some is there.

#include "agent/AgentTrace.h"
#include "agent/CounterAgent.h"
#include "env/Env.h"
#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

void Agent::doCreateSms() {
   VEK_TRACE( agentTrace, 8, "Agent::doCreateSms" );
   startFastTrace();
   fapInfoDirIs( Vek::make<Uxo::Counters::FapInfoDir>() );
   validCopIs( SchanAccel::validCopFactory() );
   validFapSmIs( fapInfoDir(), koraStatus(), validCop() );
   createLiteRingManager();
   createCommandRings();
   flushEntityLogSmIs( flushEntityLogConfig(), static_cast<CAgent *>( this ) );
   readyCopStatusIs( "readyCopStatus" );
   koraCmdletRequiredStatusIs();
   copReadinessSmIs( coprocessorStatus(), coprocessorAssociatedInfo(), readyCopStatus(), koraCmdletRequiredStatus() );

   auto const downloadRequest = Hardware::Kora::SchanAccelShadow::downloadRequestFactory();
   auto const bypassHardware = Hardware::Kora::bypassHardwareFactory();
   shadowConfigIs();
   shadowStatusIs();
   schanAccelShadowSmIs( shadowConfig(), shadowStatus(), U64{ 4096 }, crpsCmdRingConfig(), crpsCmdRingStatus(),
      koraCmdletRequiredStatus(), downloadRequest, bypassHardware );

   clearCountersSmIs( koraCliReqConfig(), clearCountersRequest(), clearCountersStatus() );
}

void Agent::startFastTrace() {
   if( Env::flitloggerDisabled() )
      return;
   Vek::String const file = name() + ( Env::flitloggerDir() ? "" : "-%d" ) + ".fl";
   VEK_TRACE( agentTrace, 8, "Agent::doCreateSms flPrefix: ", file );
   Flitlogger::SizeSpec sizes;
   sizes.fill( 32 );
   Flitlogger::initialize( file, sizes, nullptr, 0, 24, Flitlogger::MultiThreading( 0 ), true, 512 );
}

} // namespace KoraCounters
