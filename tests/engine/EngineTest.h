/*
 * Runs the counter engine against a simulated switch and gives tests both sides of a comparison.
 * allocate() publishes a source, registers the recorder for its feature and enables its engines in
 * the DMA configuration; start() builds the accessor and the engine machine on that same status.
 * poll() moves the switch on, and what the engine reads reaches the recorder through
 * updateCounters(). sent() translates the chips' own record into the same keys, so that the two
 * maps can be compared entry by entry. Cards have to be in the switch before allocate(), which
 * looks up their chips.
 */
#pragma once
// The counter engine on a simulated switch: sources are allocated and channels started by hand, and a feature machine
// notes what it is given, to be held against what the chips have sent.

#include "engine/CounterEngineSm.h"
#include "engine/FifoDmaSm.h"
#include "flexcounters/FlexCounters.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

#include <random>

namespace KoraCounters {

using Hardware::Kora::CrpsCounters;
using Hardware::Kora::CrpsSourceAllocationInfo;
using Hardware::Kora::SourceAndFapType;
using Hardware::Kora::Counters::CoreCrpsInfo;
using Hardware::Kora::Counters::CrpsSource;
using Sim::Counts;

// Key of the maps on both sides, so it needs the ordering that std::map asks for.
struct Counted { // a counter, as features are told of it
   FeatureId feature = {};
   FapId fap;
   LocalCoreId core;
   U32 address = 0;

   VEK_VALUE( Counted, feature, fap, core, address );
};

struct Recorder : FlexCounterControlSm {
   Recorder() : FlexCounterControlSm( nullptr, nullptr ) {}

   // Reports for MaxQueueSize_ are merged by maximum and leave bytes at 0, those for other
   // features are summed: 5 packets and then 3 give 5 for the former and 8 for the latter. The
   // call is counted and the handler run before anything is recorded, so a handler that throws
   // leaves counts as it was.
   void updateCounters(
      FeatureId feature, FapId fap, LocalCoreId core, U32 address, U64 packets, U64 bytes ) override {
      ++calls;
      if( handler )
         handler( address );
      Counts & its = counts[ { feature, fap, core, address } ];
      if( feature == FlexCounters::MaxQueueSize_ )
         its.packets = std::max( its.packets, packets );
      else
         its = { its.packets + packets, its.bytes + bytes };
   }

   void setupCounterMemory() override {}
   void cleanupCounterMemory() override {}

   std::map<Counted, Counts> counts;
   U32 calls = 0;
   std::function<void( U32 address )> handler; // runs in each call
};

struct EngineTest : testing::Test {
   // The record of a source on some engines, named by those on their first core.
   static Vek::Ptr<CrpsSourceAllocationInfo const> allocation( SourceAndFapType const & key,
      std::initializer_list<FeatureId> features, std::initializer_list<U32> engines, U32 entries,
      CrpsCounters const & geometry ) {
      auto const its = Vek::make<CrpsSourceAllocationInfo>( key );
      for( FeatureId const feature : features )
         its->featureIdIs( feature );
      U8 index = 0;
      // Each engine in the list gets a chunk of its own, indexed in list order. Where cores have
      // engine numbers of their own, engine 4 stands for 4 on core 0 and 5 on core 1; otherwise
      // both cores get 4.
      for( U32 const engine : engines ) {
         auto const chunk = its->chunkInfoIs( index++, geometry.crpsEntries() );
         for( U32 core = 0; core != geometry.maxNumCores(); ++core )
            chunk->coreCrpsInfoIs( { core, geometry.sameCrpsIdOnAllCores() ? engine : engine + core } );
      }
      its->numEntriesIs( entries );
      return its;
   }

   static CrpsCounters const & geometryOf( Sim::Card const & card ) {
      return *CrpsCounters::crpsCountersFactory( card.chip()->revision().majorRev );
   }

   void allocate( Sim::Card const & card, CrpsSource const & source, FeatureId feature,
      std::initializer_list<U32> engines, U32 entries ) {
      SourceAndFapType const key{ source, fapRevToFapType( card.chip()->revision() ) };
      auto const its = allocation( key, { feature }, engines, entries, geometryOf( card ) );
      status->sourceAllocationInfoIs( its );
      smDir->flexCounterSmTableIs( feature, recorder );
      // Ends after two chips or at the first one the switch doesn't name, so a card added later
      // gets no engine enabled here.
      for( U32 chip = 0; chip != 2 && sw.status()->fapNameHas( card.fap( chip ) ); ++chip )
         for( auto const & [ index, chunk ] : its->chunkInfo() )
            for( auto const & [ core, engine ] : chunk->coreCrpsInfo() )
               dmaConfig->fifoDmaFapConfigIs( card.fap( chip ) )->crpsEnableIs( engine );
   }

   void start() { // once the first cards are there
      // The old machine goes before its accessor is replaced and before another one works on the
      // same status. A second call thus acts as a restart that keeps the allocation.
      sm = nullptr;
      accessor = Vek::make<CounterEngineAccessor>(
         sw.status(), sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ), nullptr, status, sw.state(), true );
      sm = Vek::make<CounterEngineSm>( sw.status(), sliceConfig, voqConfig, Vek::make<VoqCounters::Status>(), status,
         pollStatus, accessor, Vek::make<CrpsEntryHandler>( status, smDir ), running );
      sw.run( 0 ); // the first poll is due at once
   }

   void poll() { sw.run( 1 ); }

   // What the chips of a card have sent, in the features' terms.
   std::map<Counted, Counts> sent( Sim::Card const & card, U32 chips = 1 ) const {
      std::map<Counted, Counts> all;
      for( U32 chip = 0; chip != chips; ++chip )
         for( auto const & [ at, counts ] : card.chip( chip )->counters().sent() ) {
            // Looked up now and not when the counts were sent, so the source must still be
            // allocated.
            auto const its =
               status->sourceAllocationInfo( { at.source, fapRevToFapType( card.chip()->revision() ) } );
            FeatureId const feature = its->primaryFeatureId();
            // Addresses on a chip begin anew in each chunk, while a feature's run on through its
            // chunks. With a chunk size of 1000 and 2 entries per counter, address 5 in the second
            // chunk becomes 2005.
            U32 before = 0;
            for( auto const & [ index, chunk ] : its->chunkInfo() ) {
               if( chunk->coreCrpsInfo( at.engine.localCoreId ) == at.engine )
                  all[ { feature, card.fap( chip ), at.engine.localCoreId, before + at.address } ] = counts;
               before += chunk->size()
                  * geometryOf( card ).entriesPerCounter( CrpsCounters::memoryStorageTypeForFeature( feature ) );
            }
         }
      return all;
   }

   // Needs start() to have run, as sm is null until then.
   FifoEngine & fifo( Sim::Card const & card, U32 number = 0 ) const {
      return sm->counterProcFapInfo( card.fap() )->fifoEngine()[ number ];
   }

   // From 0 to limit - 1; limit must not be 0. The generator has its default seed, so a test draws
   // the same numbers in every run.
   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   static constexpr CrpsSource flex{ Hardware::Kora::Counters::ingressFlex_, 8 };

   std::minstd_rand random;
   // Later members are initialised from this one and from each other, so the order of declaration
   // matters.
   Sim::Switch sw;
   Vek::Ptr<Hardware::Kora::SliceConfig> const sliceConfig =
      sw.entity<Hardware::Kora::SliceConfig>( "hardware/kora/system/config/slice" );
   Vek::Ptr<VoqCounters::Config> const voqConfig =
      sw.entity<VoqCounters::Config>( "hardware/kora/counter/voq/config" );
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const status = Vek::make<Hardware::Kora::CounterEngineStatus>();
   Vek::Ptr<Hardware::Kora::CounterEnginePollStatus> const pollStatus =
      Vek::make<Hardware::Kora::CounterEnginePollStatus>();
   Vek::Ptr<Vek::Dir> const running = Vek::make<Vek::Dir>( "running" ); // what each chip says
   Vek::Ptr<Recorder> const recorder = Vek::make<Recorder>();
   Vek::Ptr<FlexCounterSmDir> const smDir = Vek::make<FlexCounterSmDir>();
   Vek::Ptr<FifoDmaConfig> const dmaConfig = Vek::make<FifoDmaConfig>();
   Vek::Ptr<FifoDmaSm> const dma = Vek::make<FifoDmaSm>(
      sw.status(), sliceConfig, dmaConfig, Vek::make<FifoDmaStatus>(), Hardware::Kora::bypassHardwareFactory() );
   Vek::Ptr<CounterEngineAccessor> accessor;
   // Declared last, so that the machine is destroyed before what it works on.
   Vek::Ptr<CounterEngineSm> sm;
};

} // namespace KoraCounters
