/*
 * Builds an agent from the counter state machines and runs it against a simulated chip, so that
 * tests can compare the configuration with the chip's tables and the packets sent with the counts.
 * ProgramSwitch owns the configuration and the switch; start() makes a Programmer, whose doInit()
 * connects the machines through status objects they share. The switch has to run after start()
 * before check() can find published state. A timer sends packets from forward() until
 * checkCounts() stops it and compares the totals.
 */
#pragma once
// The way of the features down to the chips, and of the counts back, on a simulated switch.

#include "crps/CrpsAllocationSm.h"
#include "crps/CrpsInterruptSm.h"
#include "crps/CrpsProgramSm.h"
#include "crps/CrpsStatusAggregationSm.h"
#include "engine/CounterEngineSm.h"
#include "engine/FifoDmaSm.h"
#include "flexcounters/FlexCounters.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

namespace ProgramTest {

using namespace FlexCounters;
using namespace Hardware::Kora;
using namespace KoraCounters;
using Counters::CoreCrpsInfo;

struct Wanted { // the configuration, which outlives the agents
   Vek::Ptr<FeatureConfigDir> features = Vek::make<FeatureConfigDir>();
   // Both flags are read in doInit(), so a change reaches only an agent that is started
   // afterwards. The features are shared by pointer instead, and a running agent's allocation
   // machine holds the same directory.
   bool helpersAnswerAtOnce = false;
   bool flushesHeld = false; // nothing is programmed until they complete
};

class Programmer : public AgentBase::CAgent {
 public:
   Programmer( Vek::String const & name, Wanted const & wanted ) : CAgent( name ), wanted_( wanted ) {}

   void doInit() override {
      // Set before CrpsProgramSm is built below from the same flush configuration, so that its
      // first flush is already held if the test wants that.
      flushEntityLogConfig()->heldIs( wanted_.flushesHeld );
      auto const & state = entityManager();
      status = state->entityIs<Status>( "hardware/kora/system/status/kora" );
      config = state->entityIs<CounterHwConfig>( "hardware/kora/system/counter/config" );
      published = state->entityIs<Vek::Dir>( "hardware/kora/crps/KoraCounters" );
      polls = state->entityIs<CounterEnginePollStatus>( "hardware/kora/system/counter/pollStatus" );

      // The adapter, the readiness machine and the command ring all get this one object, which is
      // how the coprocessor's state reaches them. The other CoprocessorStatus objects made below
      // are fresh and linked to nothing else here.
      auto const cops = Vek::make<SchanAccel::CoprocessorStatus>();
      made( cops,
         Vek::make<SchanAccel::CoprocessorStatusAttrLogAdapterSm>(
            state->entityIs<SchanAccel::CoprocessorStatusAttrLog>(
               cellPath() + "/hardware/schanAccel/lindel/coprocessor/chipaccel" ),
            cops ) );
      made( Vek::make<CoprocessorReadinessSm>( cops,
         state->entityIs<CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" ),
         Vek::make<SchanAccel::CoprocessorStatus>(), required ) );

      // The same ring configuration and status go into the pairs that the ring machine is given
      // and to the shadow machine further down. That joins the two; separate objects would leave
      // the shadow's commands without a ring to serve them.
      auto const pairs = SchanAccel::cmdRingConfigStatusPairsFactory( "pairs" );
      auto const ringConfig = Vek::make<SchanAccel::CmdRingConfig>();
      auto const ringStatus = Vek::make<SchanAccel::CmdRingStatus>();
      pairs->configEnq( ringConfig );
      pairs->statusIs( ringConfig, ringStatus );
      auto const & clock = Vek::activityManager().clock();
      made( Vek::make<SchanAccel::CmdRingSm>( "ring", pairs, cops, Vek::make<SchanAccel::CoprocessorStatus>(),
         Vek::make<SchanAccel::SchanAccelCmdRing>( "ring", 6664u, U64{ 0 }, 0u ), clock, clock, 17u ) );
      made( Vek::make<SchanAccelShadow::SchanAccelShadowSm>(
         shadow, shadowStatus, U64{ 4096 }, ringConfig, ringStatus, required, download, bypass ) );

      made( Vek::make<FifoDmaSm>( status, state->entityIs<SliceConfig>( "hardware/kora/system/config/slice" ),
         dmaConfig, dmaStatus, bypass ) );
      auto const helpers =
         crpsProgramHelperFactoryImplFactory( status, required, shadow, shadowStatus, nullptr, nullptr );
      // Set before the program machine receives the helpers, so that its first step is answered in
      // the way the test chose.
      helpers->answersAtOnceIs( wanted_.helpersAnswerAtOnce );
      program = Vek::make<CrpsProgramSm>( required, status, config, published, polls, dmaConfig, dmaStatus,
         shadowStatus, download, bypass, flushEntityLogConfig(), helpers );
      // Reports that tests put into interrupts can lead to a repair because this machine shares
      // the download request with the shadow machine.
      made( Vek::make<CrpsInterruptSm>( required, interrupts, download ) );
      made( Vek::make<CrpsAllocationSm>( wanted_.features, status, config ) );

      auto const engineStatus = state->entityIs<CounterEngineStatus>( "hardware/kora/system/counter/status" );
      made( Vek::make<CrpsStatusAggregationSm>( state->entityIs<Vek::Dir>( "flexCounter/featureStatusDir" ), status,
         config, published, state->entityIs<Vek::Dir>( "hardware/kora/crps/KoraFap" ), engineStatus,
         CrpsCounters::crpsAllocationInfoFactory() ) );
      counts =
         Vek::make<CounterEngineAccessor>( status, state->entityIs<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ),
            state->entityIs<TrafficClassMapping>( "hardware/kora/counter/trafficClassMapping" ), engineStatus, state,
            true );
      made( Vek::make<CounterEngineSm>( status, state->entityIs<SliceConfig>( "hardware/kora/system/config/slice" ),
         state->entityIs<VoqCounters::Config>( "hardware/kora/counter/voq/config" ),
         state->entityIs<VoqCounters::Status>( "hardware/kora/counter/voq/status" ), engineStatus, polls, counts,
         Vek::make<CrpsEntryHandler>( engineStatus, Vek::make<FlexCounterSmDir>() ), published ) );
   }

   // These first four, like program and counts, are null until doInit() has run. The const members
   // between them exist from construction, so doInit() can hand them to several machines in any
   // order.
   Vek::Ptr<Status> status;
   Vek::Ptr<CounterHwConfig> config;
   Vek::Ptr<Vek::Dir> published;
   Vek::Ptr<CounterEnginePollStatus> polls;
   Vek::Ptr<KoraCmdletRequiredStatus> const required = Vek::make<KoraCmdletRequiredStatus>();
   Vek::Ptr<SchanAccelShadow::ShadowConfig> const shadow = Vek::make<SchanAccelShadow::ShadowConfig>();
   Vek::Ptr<SchanAccelShadow::ShadowStatus> const shadowStatus = Vek::make<SchanAccelShadow::ShadowStatus>();
   Vek::Ptr<SchanAccelShadow::DownloadRequest> const download = SchanAccelShadow::downloadRequestFactory();
   Vek::Ptr<BypassHardware> const bypass = bypassHardwareFactory();
   Vek::Ptr<FifoDmaConfig> const dmaConfig = Vek::make<FifoDmaConfig>();
   Vek::Ptr<FifoDmaStatus> const dmaStatus = Vek::make<FifoDmaStatus>();
   Vek::Ptr<CrpsInterruptSm::AgentInterruptData> const interrupts = CrpsInterruptSm::agentInterruptDataFactory();
   Vek::Ptr<CrpsProgramSm> program;
   Vek::Ptr<CounterEngineAccessor> counts;

 private:
   // Keeps the machines alive as long as the agent. Most are held by nothing else here, so one
   // that is not passed through this would be gone at the end of its statement.
   template<class... Machine>
   void made( Vek::Ptr<Machine> const &... machine ) {
      ( machines_.push_back( machine ), ... );
   }

   Wanted const & wanted_;
   std::vector<Vek::Ptr<Vek::Entity>> machines_;
};

// One card with one chip of two cores, which forwards packets of two features all the time.
class ProgramSwitch {
 public:
   explicit ProgramSwitch( FapRevision revision = Sim::Jericho2B0 )
      : geometry_( *CrpsCounters::crpsCountersFactory( revision.majorRev ) ),
        cores_( numCoresForFapRevMajor( revision.majorRev ) ) {
      timer_.timeMinIs( Vek::never );
      sw.card( 3, revision );
      for( FeatureId const feature : { EgressAclDrop_, IngressVoq_, EgressQueue_ } )
         wanted.features->featureEnabledIs( feature, {} );
   }

   ~ProgramSwitch() { sw.stop(); }

   Programmer & start() {
      // The lambda captures nothing, so the address of the configuration travels through a static.
      // Each start() points it at its own switch before any agent is made.
      static Wanted const * its;
      its = &wanted;
      sw.start(
         []( Vek::String name ) -> Vek::Ptr<AgentBase::CAgent> { return Vek::make<Programmer>( name, *its ); } );
      return agent();
   }

   Programmer & agent() const { return dynamic_cast<Programmer &>( *sw.agent() ); }

   Vek::Ptr<Sim::Chip> chip() { return sw.card( 3 ).chip(); }

   // Null as long as the slice has not been published. check() uses the result without testing it,
   // so it needs a switch that has run far enough.
   Vek::Ptr<CounterEngineFapStatus> fap() const {
      auto const slice = sw.state()->getEntity<CounterEngineStatusDir>( "hardware/kora/crps/KoraCounters/Linecard3" );
      return slice ? slice->counterEngineStatus( "Fap3/0" ) : nullptr;
   }

   // From here on, packets of two features are on their way through each core.
   void forward() { timer_.timeMinIs( 0 ); }

   // The agent has counted them all, each once.
   void checkCounts() {
      // Stopped first, so that forwarded_ stands still while the run lets the polls bring in the
      // last packets. With two cores and 10 timer rounds, each total must be 20.
      timer_.timeMinIs( Vek::never );
      sw.run( 3 );
      EXPECT_EQ( counted( { 1, 1 }, voq ), cores_ * forwarded_ );
      EXPECT_EQ( counted( geometry_.egressQueueSource(), queue ), cores_ * forwarded_ );
   }

   // The chip is programmed as the configuration asks for, and so it is on record.
   void check() {
      Programmer const & its = agent();
      EXPECT_FALSE( its.bypass->enabled() );
      EXPECT_EQ( its.program->restartStatus()->restartPhase(), RestartStatus::restartDone_ );
      std::set<CoreCrpsInfo> engines;
      std::map<std::pair<U32, U32>, U32> tables;
      for( auto const & [ source, allocation ] : its.config->sourceAllocationInfoPtr() ) {
         EXPECT_TRUE( allocation->isEqual( fap()->sourceAllocationInfo( source ) ) ) << source;
         EXPECT_TRUE( allocation->isEqual( fap()->startedSourceAllocationInfo( source ) ) ) << source;
         // Where the chunk starts within the source, as the sum of the sizes before it: two chunks
         // of 32768 start at 0 and 32768. The expected table word is built from this, so the
         // chunks must come in index order.
         U32 first = 0;
         for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
            for( auto const & [ core, engine ] : chunk->coreCrpsInfo() ) {
               engines.insert( engine );
               tables[ { core, engine.crpsId.value() } ] = CrpsTables::engine( source.crpsSource, first );
            }
            first += chunk->size();
         }
      }
      // The loop above looks up configured sources only; equal numbers also rule out records left
      // over from sources that are no longer configured.
      EXPECT_EQ( fap()->sourceAllocationInfos(), its.config->sourceAllocationInfoPtrs() );
      EXPECT_EQ( fap()->startedSourceAllocationInfos(), its.config->sourceAllocationInfoPtrs() );
      for( auto const & [ source, version ] : its.config->version() )
         EXPECT_EQ( fap()->version( source ), version ) << source;

      // Compared as whole sets, so an engine with DMA but no allocation fails just as one with an
      // allocation but no DMA.
      std::set<CoreCrpsInfo> withDma;
      for( CoreCrpsInfo const & engine : its.dmaStatus->fifoDmaFapStatus( 3 )->crpsEnabled() )
         withDma.insert( engine );
      EXPECT_EQ( withDma, engines );

      for( U32 core = 0; core != cores_; ++core )
         for( U32 crps = 0; crps != geometry_.numCrps(); ++crps ) {
            // An engine that no chunk uses is missing from the map, and the lookup then yields 0.
            // It must therefore have an empty Engines word and be off, while a used engine must
            // read exactly 1 in Enabled.
            U32 const expected = tables[ { core, crps } ];
            EXPECT_EQ( word( CrpsTables::Engines(), core, crps ), expected ) << core << " " << crps;
            EXPECT_EQ( word( CrpsTables::Enabled(), core, crps ), expected != 0 ) << core << " " << crps;
         }
   }

   U32 word( AsicUtils::ChipAsicBase const & table, U32 core, U32 index ) {
      auto const words = chip()->words( Sim::Chip::place( table, core, index ) );
      // An entry without stored words reads as 0, so check() treats it like one that was cleared.
      return words.empty() ? 0 : words[ 0 ];
   }

   // Declared before the switch and so destroyed after it, because each agent keeps a plain
   // reference to this object.
   Wanted wanted;
   Sim::Switch sw{ 5, 1 };

 private:
   static constexpr U32 voq = 40000; // counted by a source's second engine
   static constexpr U32 queue = 7;

   void handleTimer() {
      for( U32 core = 0; core != cores_; ++core ) {
         // The result is ignored here: forwarded_ goes up in any case, so a packet that the chip
         // could not count shows up as a difference in checkCounts().
         chip()->count( IngressVoq_, core, voq, 64, 1 );
         chip()->count( EgressQueue_, core, queue, 64, 1 );
      }
      ++forwarded_;
      timer_.timeMinIs( Vek::System::currentTime() + 0.03 );
   }

   U64 counted( Counters::CrpsSource const & source, U32 address ) const {
      auto const words = static_cast<U64 const *>( agent().counts->currentShmemPtr( { 3, source } ) );
      // The second core's words follow the first's at this distance. Each address takes two words,
      // of which the first holds packets: queue 7 is read at word 14 and at wordsPerCore + 14.
      // Exactly two cores are added, so the comparison in checkCounts() holds only for chips with
      // two.
      U32 const wordsPerCore = geometry_.numCounters( source );
      return words[ 2 * address ] + words[ wordsPerCore + 2 * address ];
   }

   CrpsCounters const & geometry_;
   U32 const cores_;
   U64 forwarded_ = 0;
   Vek::Timer timer_{ Vek::activityManager().clock(), this, &ProgramSwitch::handleTimer };
};

} // namespace ProgramTest
