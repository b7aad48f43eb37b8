// How long it takes to process the answers of 48 Jericho2 chips to a poll of their debug registers, beside a bare loop
// that reads the same answers and adds them to the same slots. "ratio" says how many times as long; more than 8 is an
// error. All that a poll does is in it: the fast trace of every value, the sums and their publication.

#include "bench/Seconds.h"
#include "debug/CounterDebugSm.h"
#include "debug/CounterPopulate.h"
#include "debug/InternalDropPopulateSm.h"
#include "debug/SpecialStatusPopulateSm.h"
#include "flitlogger/Flitlogger.h"
#include "sim/Root.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

using namespace KoraCounters;
using namespace Uxo::Counters;

constexpr U32 chips = 48;
constexpr auto revision = Hardware::Kora::FapRevision::fapRevJericho2B0();

struct Answer {
   U32 const * words;
   U32 count;
   U32 slot;
};

struct Chips : SchanAccel::CopPort { // one register in eight has something to tell, the same ones on all chips
   Chips() { copPortIs( this ); }

   ~Chips() override { copPortIs( nullptr ); }

   bool execute( SchanAccel::FapId, U32 const * command, U32, U32 * response, U32 responseWords ) override {
      std::fill_n( response, responseWords, 0 );
      response[ 0 ] = ( SchanAccel::opcodeOf( command[ 0 ] ) + 1 ) << 26;
      if( Vek::mixed( command[ 0 ], command[ 1 ] ) % 8 == 0 )
         response[ 1 ] = static_cast<U32>( random() % 128 );
      answers.push_back( { response, responseWords, 0 } );
      return true;
   }

   std::minstd_rand random;
   std::vector<Answer> answers;
};

struct Agent { // as much of it as a poll needs
   Agent() {
      auto const majors = Vek::make<Hardware::Kora::FapRevMajorList>();
      majors->fapRevMajorIs( revision.majorRev );
      CounterPopulateHelper( descriptors, majors );
      auto const cops = Vek::make<SchanAccel::CoprocessorStatus>();
      for( U32 fap = 0; fap != chips; ++fap ) {
         SchanAccel::Fapmask mask;
         mask.set( fap );
         cops->coprocessorIs( fap, mask );
         koraStatus->fapRevisionIs( fap, revision );
         koraStatus->fapNameIs( fap, Vek::format( "Fap%u/0", fap ) );
         koraStatus->fapIdToBaseSystemCoreIdIs( fap, 2 * fap );
         fapInfoDir->fapInfoIs( { fap, 100 } );
      }
      internalDrops = Vek::make<InternalDropPopulateSm>(
         Vek::make<InternalDrop::InternalDropSm>( Vek::make<InternalDrop::Status>() ), specials );
      specialStatus = Vek::make<SpecialStatusPopulateSm>( fapInfoDir, status, koraStatus, specials,
         Vek::make<Hardware::Kora::L3Counters::LemCounter>(), Vek::make<Qos::HwCounter>(),
         Vek::make<KoraLibCounters::IpsecEngineDebugCounter>(), Vek::make<IreEventorCounterTable>(),
         Vek::make<Hardware::Kora::FapIngressBwCounter>() );
      ring = Vek::make<SchanAccel::SchanLiteRingManagerSm>(
         "ring", 8u, 200000u, chips, cops, SchanAccel::validCopFactory() );
      debug = Vek::make<CounterDebugSm>( config, Vek::make<CliConfig>(), Vek::make<CliConfigSnapshot>(), status,
         descriptors, koraStatus, ring, fapInfoDir, Vek::make<ExternalDebugCounterAccessor>(), specials );
   }

   void ask() {
      config->enqueueRequestInc( 1 );
      while( Vek::activityManager().runOnce() )
         ;
   }

   Vek::Ptr<FapDescriptorDir> const descriptors = Vek::make<FapDescriptorDir>();
   Vek::Ptr<Hardware::Kora::Status> const koraStatus = Vek::make<Hardware::Kora::Status>();
   Vek::Ptr<FapInfoDir> const fapInfoDir = Vek::make<FapInfoDir>();
   Vek::Ptr<Config> const config = Vek::make<Config>();
   Vek::Ptr<Status> const status = Vek::make<Status>();
   Vek::Ptr<SpecialDebugCounters> const specials = Vek::make<SpecialDebugCounters>();
   Vek::Ptr<InternalDropPopulateSm> internalDrops;
   Vek::Ptr<SpecialStatusPopulateSm> specialStatus;
   Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> ring;
   Vek::Ptr<CounterDebugSm> debug;
};

void processDebugPoll( benchmark::State & state ) {
   Sim::Root const root;
   Chips port;
   Flitlogger::initialize( "bench.fl", { 32, 32, 32, 32, 32, 32, 32, 32, 32, 32 }, nullptr, 0, 24,
      Flitlogger::MultiThreading( 0 ), true, 512 ); // as agents do
   VEK_ASSERT( Flitlogger::defaultFlitloggerHandle );
   Agent agent;
   auto const descDir = agent.descriptors->desc( revision )->descDir();
   RegisterReads const reads( revision, *descDir );
   U32 const slotsPerChip = descDir->descriptorCount();
   std::vector<U64> slots( chips * slotsPerChip );

   bool bareFirst = false;
   auto const poll = [ & ] { // seconds that the agent takes for it, and the bare loop
      port.answers.clear();
      agent.ask();
      for( std::size_t i = 0; i != port.answers.size(); ++i )
         port.answers[ i ].slot = static_cast<U32>( i / reads.registers.size() ) * slotsPerChip
            + reads.registers[ i % reads.registers.size() ].index;
      auto const bareLoop = [ & ] {
         return secondsOf( [ & ] {
            for( Answer const & answer : port.answers )
               slots[ answer.slot ] +=
                  answer.count > 2 ? U64{ answer.words[ 2 ] } << 32 | answer.words[ 1 ] : answer.words[ 1 ];
         } );
      };
      auto const process = [ & ] { return secondsOf( [ & ] { agent.config->processRequestInc( 1 ); } ); };
      bareFirst = !bareFirst; // who comes second finds the answers in the cache, where they stay until the next poll
      if( bareFirst ) {
         F64 const loop = bareLoop();
         return std::pair( process(), loop );
      }
      F64 const processing = process();
      return std::pair( processing, bareLoop() );
   };

   agent.ask();
   agent.config->processRequestInc( 1 ); // thrown away
   poll();                               // makes all entries
   F64 fastest = 1, fastestLoop = 1;     // others may use the machine
   for( auto _ : state ) {
      auto const [ processing, loop ] = poll();
      fastest = std::min( fastest, processing );
      fastestLoop = std::min( fastestLoop, loop );
      state.SetIterationTime( processing );
   }
   std::set<U32> plain; // without fields
   for( SchanDebugDescriptor const & read : reads.registers )
      plain.insert( read.index );
   state.counters[ "reads" ] = static_cast<F64>( port.answers.size() );
   state.counters[ "ratio" ] = fastest / fastestLoop;
   for( U32 fap = 0; fap != chips; ++fap ) {
      Plinx::ArrayReader<U64> counts( Mem::root(), Vek::format( "KoraDebugCounters/%u/count", fap ) );
      for( SlotRead const & slot : reads.slots )
         if( plain.contains( slot.index ) && slot.fetchType == increment_ && slot.mask >= 127
            && counts[ slot.index ] != slots[ fap * slotsPerChip + slot.index ] )
            state.SkipWithError( "the poll has lost or invented counts" );
   }
   if( fastest > 8 * fastestLoop )
      state.SkipWithError( "processing a poll takes too long" );
}

BENCHMARK( processDebugPoll )->UseManualTime()->Iterations( 300 );

} // namespace
