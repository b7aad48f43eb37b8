// How the agent reaches the chips through their coprocessors: made before any machine that reads or writes registers.

#include "agent/CounterAgent.h"
#include "base/AgentTrace.h"
#include "base/DmaChunk.h"
#include "flitlogger/Flitlogger.h"
#include "mem/Dmamem.h"

#include <cstring>

namespace KoraCounters {

namespace {

// Errors of the chips that the agent may live with.
constexpr U32 alwaysExpected = 213;
constexpr U32 expectedOfJericho2 = 112;

// Judges the failed commands of CmdRingSm: codes 213 and 112 are tolerated whatever the chip type,
// and another code fails the batch. The error is traced before the choice, so tolerated ones show
// up too.
class SchanErrorHelper : public SchanAccel::SchanErrorHelper {
 public:
   U32 handleError( SchanAccel::AccelErrorState const & error, Vek::Ptr<SchanAccel::SchanCmds> const & batch,
      Vek::Ptr<SchanAccel::SchanCmd> const & cmd ) override {
      FLIT( Flitlogger::defaultFlitloggerHandle, "SchanErrorHelper::handleError errorState ", error.code );
      VEK_TRACE( agentTrace, 1, "SchanErrorHelper::handleError errorState ", error, " errorCmdBatch ", batch,
         " errorCmd ", cmd );
      return error.code == alwaysExpected || error.code == expectedOfJericho2 ? tolerated : failsBatch;
   }
};

} // namespace

void Agent::createLiteRingManager() {
   liteRingManagerSmIs( "CounterCmdRingManager", 8u, dmaSizePerCop(), koraStatus()->maxFapsInSystem(),
      coprocessorStatus(), validCop() );
   liteRingManagerSm()->agentNonFatalErrorCodeIs( alwaysExpected, true );
   // The lite rings accept code 112 only if a Jericho2 is among the supported chip types. A second
   // Jericho2 revision just sets the same entry again.
   for( auto const & [ major, type ] : koraStatus()->supportedFapRevMajor() )
      if( type == Hardware::Kora::FapType::fapTypeJericho2_ )
         liteRingManagerSm()->agentNonFatalErrorCodeIs( expectedOfJericho2, true );
}

void Agent::createCommandRings() {
   auto const pairs = SchanAccel::cmdRingConfigStatusPairsFactory( "KoraCounters" );
   // CmdRingSm is given pairs, so each config is queued and tied to its status before that machine
   // is made below.
   auto const pair = [ & ]( auto const & config, auto const & status ) {
      pairs->configEnq( config );
      pairs->statusIs( config, status );
   };
   pair( intfCmdRingConfigIs( "intfCmdRingConfig" ), intfCmdRingStatusIs( "intfCmdRingStatus" ) );
   pair( crpsCmdRingConfigIs( "crpsCmdRingConfig" ), crpsCmdRingStatusIs( "crpsCmdRingStatus" ) );
   attachedCoprocessorIs( "attachedCoprocessor" );

   U32 const pa = allocateDma( cmdRingName, cmdRingSize, __FILE__ );
   void * const ptr = dmamem_map( cmdRingName, 1, 0, 0 );
   VEK_ASSERT( ptr );
   // Must follow the assert: a shared_ptr with its own deleter runs it even for a null pointer,
   // and would then unmap what was never mapped.
   cmdRingMemory_.reset( ptr, []( void * memory ) { dmamem_unmap( cmdRingName, memory, cmdRingSize ); } );
   // Zeroed before cmdRingIs passes on both addresses of this memory, the mapped one and the one
   // that allocateDma returned.
   std::memset( ptr, 0, cmdRingSize );
   cmdRingIs( cmdRingName, cmdRingSize, reinterpret_cast<U64>( ptr ), pa );

   auto const & clock = Vek::activityManager().clock();
   cmdRingSmIs( "CmdRingSm", pairs, coprocessorStatus(), attachedCoprocessor(), cmdRing(), clock, clock, 17u );
   cmdRingSm()->errorHelperIs( Vek::make<SchanErrorHelper>() );
}

} // namespace KoraCounters
