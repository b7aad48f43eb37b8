// Debug registers of simulated chips, from the chip to whoever reads the counts in shared memory.

#include "agent/AgentFactory.h"
#include "features/Qos.h"
#include "kora/Config.h"
#include "koracounters/DebugDescriptors.h"
#include "mem/Mem.h"
#include "sim/DebugRegisters.h"
#include "uxo/DebugCounters.h"
#include "uxo/ShmemManager.h"
#include "vek/Trace.h"

#include <gtest/gtest.h>

namespace {

using namespace Uxo::Counters;
using Hardware::Kora::FapRevision;

struct DebugCounters : testing::Test {
   ~DebugCounters() override { Vek::LogHandle::sinkIs( nullptr ); }

   void start( FapRevision revision ) {
      sw.card( 0, revision );
      sw.start( KoraCounters::agentFactory );
      sw.run( 0.1 ); // polls are 0.1 s old whenever somebody looks
   }

   void poll( U32 times = 1 ) { sw.run( 5.0 * times ); }

   void registerIs( Vek::String const & name, std::vector<U32> const & words ) {
      sw.chip( 0 )->wordsIs( debugRegister( sw, 0, name ), words );
   }

   U64 count( Vek::String const & name, char const * snapshot = "", U32 fap = 0 ) const {
      U32 const index =
         KoraCounters::shmemIndexForCounter( descDirForFapRevision( descriptors, sw.status(), fap ), name );
      Vek::String const path = "KoraDebugCounters/" + std::to_string( fap );
      Plinx::ArrayReader<U64> counts( Mem::root(), path + "/count" );
      Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshots( Mem::root(), path + "/snapshot" );
      return counts[ index ] - ( *snapshot ? counts[ snapshots.lookup( snapshot )->first + index ] : 0 );
   }

   void request( char const * snapshot ) {
      auto const its = requests->requestIs( Vek::String( snapshot ) );
      its->timestampSnapshotRequestIs( sw.moment() );
   }

   Sim::Switch sw;
   Vek::Ptr<KoraCounters::FapDescriptorDir> const descriptors =
      sw.entity<KoraCounters::FapDescriptorDir>( "hardware/kora/counter/debug/descriptor" );
   Vek::Ptr<Config> const config = sw.entity<Config>( "hardware/kora/counter/debug/config" );
   Vek::Ptr<CliConfig> const cliConfig = sw.entity<CliConfig>( "hardware/kora/counter/debug/cli/config" );
   Vek::Ptr<CliConfigSnapshot> const requests =
      sw.entity<CliConfigSnapshot>( "hardware/kora/counter/debug/cli/snapshot" );
   Vek::Ptr<Status> const status = sw.entity<Status>( "hardware/kora/counter/debug/status" );
};

TEST_F( DebugCounters, comeFromTheChipToAllWhoReadThem ) {
   std::vector<Vek::String> logs;
   Vek::LogHandle::sinkIs( [ & ]( Vek::String const & id, auto, auto const & ) { logs.push_back( id ); } );
   auto const fields = [ & ] {
      std::vector<U64> counts{ count( "Ddp0DdpMlmCounters" ) };
      for( char const * const field :
         { "MLM_DISCARD_PACKET_CNT", "MLM_CNI_SET_CNT", "CGM_CNI_SET_CNT", "FTMH_CNI_SET_CNT" } )
         counts.push_back( count( Vek::String( "Ddp0DdpMlmCounters." ) + field ) );
      return counts;
   };
   auto const ecnCount = [ & ] {
      return sw.entity<Qos::HwCounter>( "qos/hardware/counter" )
         ->sliceHwCounter( "Linecard0" )
         ->perChipCount( "Fap0/0" )
         ->ecnCount();
   };
   using Counts = std::vector<U64>;
   start( FapRevision::fapRevQumranAxA0() );
   registerIs( "Ddp0DdpMlmCounters", { 0x04030201 } );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 32 } );
   poll();
   EXPECT_EQ( fields(), Counts( 5 ) ); // what the chip held when it came isn't ours
   poll();
   EXPECT_EQ( fields(), ( Counts{ 0, 1, 2, 3, 4 } ) );
   EXPECT_EQ( ecnCount(), 3u );
   poll();
   EXPECT_EQ( fields(), ( Counts{ 0, 2, 4, 6, 8 } ) );
   EXPECT_EQ( ecnCount(), 6u );
   EXPECT_EQ( status->pollCount(), 3u );
   EXPECT_EQ( status->fetchCount(), 3u );
   EXPECT_EQ( status->fapPollCount( 0 ), 6u );

   auto const lem = sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" );
   EXPECT_TRUE( lem->lemOverflow() );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 31 } );
   request( "clear" );
   poll();
   EXPECT_EQ( ecnCount(), 3u );
   EXPECT_EQ( count( "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT" ), 9u );
   EXPECT_EQ( count( "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT", "clear" ), 3u );
   EXPECT_FALSE( lem->lemOverflow() );
   EXPECT_EQ(
      logs, ( std::vector<Vek::String>{ "KORA_ROUTING_LEM_RESOURCE_FULL", "KORA_ROUTING_LEM_RESOURCE_NORMAL" } ) );
}

} // namespace
