// Debug registers of simulated chips, from the chip to whoever reads the counts in shared memory.

#include "agent/AgentFactory.h"
#include "descriptors/DebugDescriptors.h"
#include "features/Qos.h"
#include "kora/Config.h"
#include "kora/Tables.h"
#include "koracounters/DebugDescriptors.h"
#include "koracounters/IpsecEngineDebugCounter.h"
#include "plinx/Catalogue.h"
#include "plinx/Mem.h"
#include "sampling/IreEventorCounterTable.h"
#include "sim/DebugRegisters.h"
#include "uxo/DebugCounters.h"
#include "uxo/DropMonitors.h"
#include "uxo/ShmemManager.h"
#include "vek/Trace.h"

#include <gtest/gtest.h>

namespace {

using namespace Uxo::Counters;
using Hardware::Kora::FapRevision;

// A simulated switch with the agent on it. The entities below belong to the switch, so they can be
// read while the agent is stopped or after it has been replaced.
struct DebugCounters : testing::Test {
   // The sinks refer to locals of the test, which are gone by now. They must be taken away before
   // sw is destroyed after this body, as that may still log.
   ~DebugCounters() override {
      Vek::LogHandle::sinkIs( nullptr );
      Vek::Trace::sinkIs( nullptr );
      Vek::Trace::maskIs( "CounterFetchSm", 0 );
   }

   void start( FapRevision revision ) {
      // A card is put in only if there is none. Later calls start the agent on the card that is
      // already there, whatever revision they pass, and so some tests pass none.
      if( !sw.chip( 0 ) )
         sw.card( 0, revision );
      sw.start( KoraCounters::agentFactory );
      sw.run( 0.1 ); // polls are 0.1 s old whenever somebody looks
   }

   // One poll every five seconds, so the number of times is the number of polls.
   void poll( U32 times = 1 ) { sw.run( 5.0 * times ); }

   // The words stay in the register, so every later poll finds them again: a 1 adds one with each
   // poll. countInc() on the chip is for packets that are to be counted once.
   void registerIs( Vek::String const & name, std::vector<U32> const & words ) {
      sw.chip( 0 )->wordsIs( debugRegister( sw, 0, name ), words );
   }

   // Goes the way of any reader: the name gives an index for the chip's present revision, and the
   // index a place in the shared array. A snapshot is a second set of values in the same array,
   // starting at the offset found under its name, and is subtracted. Without a name, or with one
   // that isn't in the table, the whole count is returned.
   U64 count( Vek::String const & name, char const * snapshot = "", U32 fap = 0 ) const {
      U32 const index =
         KoraCounters::shmemIndexForCounter( descDirForFapRevision( descriptors, sw.status(), fap ), name );
      Vek::String const path = "KoraDebugCounters/" + std::to_string( fap );
      Plinx::ArrayReader<U64> counts( Mem::root(), path + "/count" );
      Plinx::TableReader<Plinx::Text<64>, ShmemSnapshot> snapshots( Mem::root(), path + "/snapshot" );
      auto const then = *snapshot ? snapshots.lookup( snapshot ) : std::nullopt;
      return counts[ index ] - ( then ? counts[ then->first + index ] : 0 );
   }

   // Creating the request asks for nothing yet; the timestamp does.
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
   // The register's own count comes first and then its four fields. The register's stays 0, as
   // only its fields are counted.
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
   // One byte for each field, the lowest first, so the fields read 1, 2, 3 and 4.
   registerIs( "Ddp0DdpMlmCounters", { 0x04030201 } );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 32 } );
   poll();
   EXPECT_EQ( fields(), Counts( 5 ) ); // what the chip held when it came isn't ours
   poll();
   EXPECT_EQ( fields(), ( Counts{ 0, 1, 2, 3, 4 } ) );
   // The marks follow CGM_CNI_SET_CNT, which adds 3 with each poll.
   EXPECT_EQ( ecnCount(), 3u );
   poll();
   EXPECT_EQ( fields(), ( Counts{ 0, 2, 4, 6, 8 } ) );
   EXPECT_EQ( ecnCount(), 6u );
   EXPECT_EQ( status->pollCount(), 3u );
   EXPECT_EQ( status->fetchCount(), 3u );
   EXPECT_EQ( status->fapPollCount( 0 ), 6u );

   auto const lem = sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" );
   // The table counts as full at 32 entries, and no longer at 31.
   EXPECT_TRUE( lem->lemOverflow() );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 31 } );
   request( "clear" );
   poll();
   // The marks begin anew with a clear, while the count in shared memory goes on from 6 to 9. Only
   // the difference to the snapshot is 3.
   EXPECT_EQ( ecnCount(), 3u );
   EXPECT_EQ( count( "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT" ), 9u );
   EXPECT_EQ( count( "Ddp0DdpMlmCounters.CGM_CNI_SET_CNT", "clear" ), 3u );
   EXPECT_FALSE( lem->lemOverflow() );
   // One message for each change of state and not one for each poll that finds the table full.
   EXPECT_EQ(
      logs, ( std::vector<Vek::String>{ "KORA_ROUTING_LEM_RESOURCE_FULL", "KORA_ROUTING_LEM_RESOURCE_NORMAL" } ) );
}

// One bad answer costs one register.
TEST_F( DebugCounters, takeEveryAnswerThatIsGood ) {
   std::vector<Vek::String> traces;
   Vek::Trace::maskIs( "CounterFetchSm", 1 );
   Vek::Trace::sinkIs( [ & ]( auto const &, U32, Vek::String const & text ) { traces.push_back( text ); } );
   start( FapRevision::fapRevJerichoB0() );
   poll();
   // The lowest word comes first. The lower two make 0x2'0000'0001, the value that is counted. The
   // register has 68 - 64 = 4 bits more, so 0x15 is cut to 5, the dropped bits in the trace.
   registerIs( "Ilkn_pmh0InterlakenRxBytesCntP0", { 1, 2, 0x15 } ); // 68 bits
   registerIs( "Irr0McFifoDropFifo1", { 5, 6, 7 } );                // 352, with fields
   registerIs( "Irr0McFifoDropFifo0", { 1, 1, 1 } );
   registerIs( "Cgm0CgmUnicastPacketDescriptorDropCnt", { 8, 9 } ); // 32 of them count
   registerIs( "Iqm1EnqueuePktCnt", { 10 } );                       // wherever that is
   // This register answers with an error while its neighbour is fine, so the neighbour's 7 must
   // still arrive.
   sw.chip( 0 )->errorIs( debugRegister( sw, 0, "Irr0McFifoDropFifo0" ), 1 );
   poll();
   EXPECT_EQ( count( "Ilkn_pmh0InterlakenRxBytesCntP0" ), 0x2'0000'0001u );
   EXPECT_EQ( count( "Irr0McFifoDropFifo1.McFifoMirrorDrop" ), 7u );
   EXPECT_EQ( count( "Irr0McFifoDropFifo0.McFifoFullDrop" ), 0u );
   EXPECT_EQ( count( "Cgm0CgmUnicastPacketDescriptorDropCnt" ), 8u );
   // Its address isn't known, so it isn't read and stays at 0 rather than showing what some other
   // register holds.
   EXPECT_EQ( count( "Iqm1EnqueuePktCnt" ), 0u );
   Catalogue::TableReader sums( Catalogue::drops );
   EXPECT_EQ( sums.lookup( { "IngrReplFifoMirrorDrop", 0 } )->count, 7u );
   EXPECT_EQ( sums.lookup( { "IngrReplFifoSflowDrop", 0 } )->count, 0u ); // which the chip doesn't count
   EXPECT_EQ( traces,
      ( std::vector<Vek::String>{ "Counter >64 bits overflowed in dropped bits: Ilkn_pmh0InterlakenRxBytesCntP0, "
                                  "width: 68, value: 8589934593, dropped bits: 5" } ) );
}

// What a register held when its chip was taken up isn't ours, whenever its first answer comes.
TEST_F( DebugCounters, beginWithTheFirstAnswerOfEachRegister ) {
   Vek::String const name = "Ecgm0CgmMulticastDataBuffersDrop";
   // The second round starts another agent on the same shared memory, where the 300 of the first
   // are still to be found.
   for( U64 const before : { 0, 300 } ) { // also after a restart
      start( FapRevision::fapRevQumranAxB0() );
      auto const late = debugRegister( sw, 0, name );
      sw.chip( 0 )->countInc( late, 8000 );
      // The register fails in the first two of the three polls. The third gives its first answer,
      // with the 8000 in it, and that is only where counting begins, although the other registers
      // began two polls earlier.
      sw.chip( 0 )->errorIs( late, 1, 2 );
      poll( 3 );
      EXPECT_EQ( count( name ), before );
      sw.chip( 0 )->countInc( late, 300 );
      poll();
      EXPECT_EQ( count( name ), before + 300 );
      sw.stop();
   }
}

// A chip goes on counting while its coprocessor is away. One that has been reset meanwhile begins anew.
TEST_F( DebugCounters, bridgeTheAbsenceOfACoprocessor ) {
   // In each round the 20 have been read from the chip before the coprocessor goes, and must not
   // be lost with it. The 300 are counted while it is away, and the 1 after it has come back.
   Vek::String const name = "Ecgm0CgmMulticastDataBuffersDrop";
   start( FapRevision::fapRevQumranAxB0() );
   poll();
   auto const drop = [ & ]( U64 packets ) { sw.chip( 0 )->countInc( debugRegister( sw, 0, name ), packets ); };
   U64 drops = 0;
   for( bool const reset : { false, true, false } ) {
      drop( 20 );
      // An extra poll, which takes the 20 out of the chip but whose answer hasn't been looked at
      // when the coprocessor goes.
      config->enqueueRequestInc( 1 );
      sw.run( 0 ); // the registers are cleared by now
      sw.coprocessorIs( 0, false );
      poll();
      if( reset )
         sw.reset( 0 );
      drop( 300 );
      poll( 2 );
      sw.coprocessorIs( 0, true );
      poll();
      drop( 1 );
      poll();
      // 20 + 300 + 1 = 321 without a reset. After a reset the first answer, which holds the 300,
      // is only a new beginning, and 20 + 1 = 21 are left.
      EXPECT_EQ( count( name ), drops += reset ? 21 : 321 );
   }
}

// What belongs to a card stays while the card does.
TEST_F( DebugCounters, belongToACard ) {
   auto const drop = [ & ]( U64 packets ) {
      sw.chip( 0 )->countInc( debugRegister( sw, 0, "Ecgm0MulticastDataBuffersDropCounter" ), packets );
   };
   auto const drops = [ & ] { return count( "Ecgm0MulticastDataBuffersDropCounter" ); };
   start( FapRevision::fapRevJericho2B0() );
   drop( 1 ); // before anybody looked
   poll();
   drop( 20 );
   poll();
   EXPECT_EQ( drops(), 20u );

   sw.stop();
   sw.start( KoraCounters::agentFactory );
   sw.run( 0.1 );
   // The snapshot of that name is taken when an agent starts, so the 20 from before it don't show.
   EXPECT_EQ( count( "Ecgm0MulticastDataBuffersDropCounter", "agent" ), 0u );
   // This one is the new agent's beginning. The 300 come after it and are added to the 20 that the
   // last agent left.
   poll();
   drop( 300 );
   poll();
   EXPECT_EQ( drops(), 320u );
   EXPECT_EQ( count( "Ecgm0MulticastDataBuffersDropCounter", "agent" ), 300u );

   // Another stepping comes in one step, while a poll is on its way. Neither that one nor its first own poll count.
   cliConfig->pollIntervalIs( 0 );
   // With the interval at 0 nothing is polled by the clock. A poll is asked for here, but its
   // answer is only taken up with processRequestInc(), so the test decides what happens in
   // between.
   auto const ask = [ & ] {
      config->enqueueRequestInc( 1 );
      sw.run( 0 );
   };
   ask();
   // The revision, the card's time and the version of the port map change without the agent
   // running in between, so it sees one new card and not several half-finished ones.
   sw.status()->fapRevisionIs( 0, FapRevision::fapRevJericho2B1() );
   auto card = sw.status()->slotInfo( "Linecard0" );
   card.cardGenIdTime = sw.moment();
   sw.status()->slotInfoIs( "Linecard0", card );
   sw.status()->portMapVersionNumberInc( 1 );
   // The first answer belongs to the old stepping and is thrown away. The second holds 7, but is
   // the beginning of the new one. The third adds the next 7.
   for( U64 const expected : { 0, 0, 7 } ) {
      config->processRequestInc( 1 );
      EXPECT_EQ( drops(), expected );
      drop( 7 );
      ask();
   }
}

// The card is the same while nobody can tell the chip's name, and so are its counts.
TEST_F( DebugCounters, outliveTheNameOfTheirChip ) {
   constexpr char const * its = "Ecgm0MulticastDataBuffersDropCounter";
   start( FapRevision::fapRevJericho2B0() );
   poll();
   sw.chip( 0 )->countInc( debugRegister( sw, 0, its ), 20 );
   poll();
   Vek::String const name = sw.status()->fapName( 0 );
   // The name goes and comes back, first under a running agent and then between two agents.
   // Neither may take that for a new card and start again from 0.
   for( bool const isAgentNew : { false, true } ) {
      if( isAgentNew )
         sw.stop();
      sw.coprocessorIs( 0, false );
      sw.status()->fapNameDel( 0 );
      sw.coprocessorIs( 0, true );
      if( isAgentNew )
         sw.start( KoraCounters::agentFactory );
      sw.status()->fapNameIs( 0, name );
      poll();
      EXPECT_EQ( count( its ), 20u );
   }
}

// While others tell of a chip anew, or nobody can ask it, its sums stay. They go with the card.
TEST_F( DebugCounters, showTheirSumsAsLongAsTheCardIsThere ) {
   auto const chips = sw.status();
   sw.card( 3, FapRevision::fapRevJericho2B0() );
   sw.card( 4, FapRevision::fapRevJericho2B0() );
   start( FapRevision::fapRevQumranAxA0() );
   registerIs( "Ddp0DdpMlmCounters", { 0x04030201 } );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 32 } );
   sw.chip( 6 )->wordsIs( debugRegister( sw, 6, "Ire1EventorPacketCounter" ), { 3 } );
   poll( 3 );
   // Tells a missing entity, which gives nothing, from one whose count is 0.
   auto const marks = [ & ]() -> std::optional<U64> {
      auto const slice = sw.entity<Qos::HwCounter>( "qos/hardware/counter" )->sliceHwCounter( "Linecard0" );
      auto const its = slice ? slice->perChipCount( "Fap0/0" ) : nullptr;
      return its ? std::optional( its->ecnCount() ) : std::nullopt;
   };
   auto const sampled = [ & ] { return Catalogue::TableReader( Catalogue::samples ).lookup( 6 ); };
   auto const isFull = [ & ] {
      return sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" )->lemOverflow();
   };
   // From here on the polls add nothing, so the sums can be compared exactly however many polls
   // there are.
   registerIs( "Ddp0DdpMlmCounters", { 0 } );
   sw.chip( 6 )->wordsIs( debugRegister( sw, 6, "Ire1EventorPacketCounter" ), { 0 } );
   poll();
   auto const marksBefore = marks();
   auto const sampledBefore = sampled();
   // Sums of 0 would look the same after being lost, so the checks below would mean nothing.
   ASSERT_TRUE( marksBefore && *marksBefore && sampledBefore && sampledBefore->packets );

   // Each way takes one thing from a slot and returns a function that gives it back. In the first
   // three the deletion stands in the capture, so it happens as soon as the way is called and not
   // when the returned function runs.
   std::function<std::function<void()>( U32 slot )> const ways[] = {
      [ & ]( U32 slot ) {
         Hardware::Kora::FapId const fap = sw.card( slot ).fap();
         return [ &, fap, name = chips->fapNameDel( fap ) ] { chips->fapNameIs( fap, name ); };
      },
      [ & ]( U32 slot ) {
         Hardware::Kora::FapId const fap = sw.card( slot ).fap();
         return [ &, fap, revision = chips->fapRevisionDel( fap ) ] { chips->fapRevisionIs( fap, revision ); };
      },
      [ & ]( U32 slot ) {
         Vek::String const name = sw.card( slot ).slotName();
         return [ &, name, its = chips->slotInfoDel( name ) ] { chips->slotInfoIs( name, its ); };
      },
      [ & ]( U32 slot ) {
         sw.coprocessorIs( slot, false );
         return [ &, slot ] { sw.coprocessorIs( slot, true ); };
      },
   };
   auto const check = [ & ] {
      EXPECT_EQ( marks(), marksBefore );
      EXPECT_EQ( sampled(), sampledBefore );
      EXPECT_TRUE( isFull() );
   };
   for( auto const & take : ways )
      for( bool const restarts : { false, true } ) {
         SCOPED_TRACE( Vek::format( "way %u, restarts %d", static_cast<U32>( &take - ways ), restarts ) );
         std::vector<std::function<void()>> give;
         // Both slots change within one step, so the agent doesn't see one without the other.
         sw.change( [ & ] {
            for( U32 const slot : { 0, 3 } )
               give.push_back( take( slot ) );
         } );
         if( restarts )
            sw.stop();
         // Another card really goes meanwhile. Cleaning up after it must not take along what
         // belongs to the two that are only told of incompletely.
         sw.pull( 4 );
         if( restarts )
            sw.start( KoraCounters::agentFactory );
         check();
         sw.change( [ & ] {
            for( auto const & its : give )
               its();
         } );
         check();
         // Puts back the card for the next round, which also shows that a new arrival leaves the
         // others' sums alone.
         sw.card( 4, FapRevision::fapRevJericho2B0() );
         sw.run( 0.1 );
         check();
      }
   // This time the card itself goes, and its marks and its full table with it.
   sw.pull( 0 );
   EXPECT_FALSE( marks() || isFull() );
   sw.pull( 3 );
   EXPECT_FALSE( sampled() );
   auto slot = chips->slotInfo( "Linecard4" );
   slot.slotState = Hardware::Kora::slotStateAbsent_;
   chips->slotInfoIs( "Linecard4", slot ); // after its ports
   EXPECT_FALSE( sw.entity<Qos::HwCounter>( "qos/hardware/counter" )->sliceHwCounterHas( "Linecard4" ) );
}

// Another card comes while there is no agent, and its chip is named last. It doesn't count any marks.
TEST_F( DebugCounters, ofMarksGoWithTheirCardBeforeTheNextOneHasAName ) {
   sw.supports( FapRevision::fapRevJericho2B0() );
   start( FapRevision::fapRevQumranAxA0() );
   registerIs( "Ddp0DdpMlmCounters", { 0x04030201 } );
   poll( 3 );
   auto const slice = sw.entity<Qos::HwCounter>( "qos/hardware/counter" )->sliceHwCounter( "Linecard0" );
   auto const marks = [ & ] { return slice->perChipCount( "Fap0/0" )->ecnCount(); };
   EXPECT_GT( marks(), 0 );
   sw.stop();
   sw.pull( 0 );
   sw.card( 0, FapRevision::fapRevJericho2B0() );
   // An entry under a name that no chip has. The next agent has to remove it, so one entry is left
   // at the end.
   slice->perChipCountIs( "Chip0/0" ); // which nobody is called any more
   // The agent starts without knowing the chip's name, and so can't rely on it to find the marks
   // of the former card.
   Vek::String const name = sw.status()->fapNameDel( 0 );
   sw.start( KoraCounters::agentFactory );
   sw.status()->fapNameIs( 0, name );
   poll( 3 );
   // Without the removal the marks of the old card would be shown as the new one's, as both chips
   // have the same name and the new one never writes over them.
   EXPECT_EQ( marks(), 0 );
   EXPECT_EQ( slice->perChipCounts(), 1 );
}

// Nobody can ask the chip whose table is full, neither before the next agent starts nor after.
TEST_F( DebugCounters, tellOfAFullTableWhileItsChipIsAway ) {
   constexpr char const * entries = "Ppdb_b0LemCamEntriesCnt";
   sw.card( 1, FapRevision::fapRevQumranAxA0() );
   start( FapRevision::fapRevQumranAxA0() );
   // Both chips report a full table, so the state doesn't depend on one of them alone.
   for( U32 const fap : { 0, 2 } )
      sw.chip( fap )->wordsIs( debugRegister( sw, fap, entries ), { 32 } );
   poll( 3 );
   sw.stop();
   sw.coprocessorIs( 0, false );
   sw.start( KoraCounters::agentFactory );
   // The chip that can still be asked has room again. Only what was known of chip 0 keeps the
   // state, and the new agent has never had an answer from that one.
   sw.chip( 2 )->wordsIs( debugRegister( sw, 2, entries ), { 10 } );
   poll( 3 );
   auto const lem = sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" );
   EXPECT_TRUE( lem->lemOverflow() );
   // With the card gone there is no full table any more, and the state must follow without an
   // answer from the chip.
   sw.pull( 0 );
   EXPECT_FALSE( lem->lemOverflow() );
}

// Whoever clears them means all of them, also those of a chip that can't be asked just then.
TEST_F( DebugCounters, areClearedAlsoOfAChipThatIsAway ) {
   constexpr char const * its = "Ecgm0MulticastDataBuffersDropCounter";
   start( FapRevision::fapRevJericho2B0() );
   poll();
   // The second round replaces the agent while the chip is away, so the clear reaches one that has
   // only what it found in shared memory.
   for( bool const isAgentNew : { false, true } ) {
      sw.chip( 0 )->countInc( debugRegister( sw, 0, its ), 20 );
      poll();
      sw.coprocessorIs( 0, false );
      if( isAgentNew ) {
         sw.stop();
         sw.start( KoraCounters::agentFactory );
      }
      EXPECT_EQ( count( its, "clear" ), 20u );
      request( "clear" );
      EXPECT_EQ( count( its, "clear" ), 0u );
      sw.coprocessorIs( 0, true );
      poll( 2 );
      // Still 0 after the chip is back: what was cleared must not come in again with the first
      // answers.
      EXPECT_EQ( count( its, "clear" ), 0u );
   }
}

// An agent that dies while it takes up another card leaves nothing of the old one to the next agent.
TEST( DebugCountersOfACard, goWithItWheneverTheAgentDies ) {
   // Lets the agent die after 0, 1, 2 and more writes, until it survives the whole change of card.
   // So each point at which it could be interrupted is tried once.
   for( U32 step = 0, done = false; !done; ++step ) {
      Sim::Switch sw;
      sw.card( 0, FapRevision::fapRevQumran2aB1() );
      sw.start( KoraCounters::agentFactory );
      // Opens the array anew for each use, so the test sees what is in shared memory and keeps no
      // hold on it while agents come and go.
      auto const counts = [] {
         Plinx::Array<U64> its;
         its.writerIs( "KoraDebugCounters/0/count" );
         return its;
      };
      // Stands for what the old card has counted.
      counts().inc( 1, 100 );
      // Only the card's time differs. The chip and its revision are the same, so this alone must
      // be enough to start from 0.
      auto card = sw.status()->slotInfo( "Linecard0" );
      card.cardGenIdTime = sw.moment();
      sw.killAfter( step, sw.writes );
      sw.live( [ & ] { sw.status()->slotInfoIs( "Linecard0", card ); } );
      sw.killAfter( sw.never );
      // Still alive means that the change took no more than step writes, and there is nothing
      // further to try.
      done = bool( sw.agent() );
      if( !done )
         sw.start( KoraCounters::agentFactory );
      sw.stop();
      // Whether the first agent finished or a second one had to, the old card's 100 must be gone.
      ASSERT_EQ( counts()[ 1 ], 0u ) << step;
   }
}

// Somebody has found out the addresses of two registers: those behind them stand elsewhere in the next agent's array.
TEST_F( DebugCounters, stayTheirOwnWhenAddressesAreFilledIn ) {
   start( FapRevision::fapRevJerichoB0() );
   poll( 2 );
   // The second register has a much larger count, so reading a wrong place after the numbers have
   // moved would be plain to see.
   Vek::String const its = "Iqm0DeqDeletePktCnt", before = "Iqm0DiscardedPktCnt";
   auto const drop = [ & ]( Vek::String const & name, U64 packets ) {
      sw.chip( 0 )->countInc( debugRegister( sw, 0, name ), packets );
      poll( 2 );
   };
   auto const shown = [] {
      return Catalogue::TableReader( Catalogue::drops, Mem::root() ).lookup( { "DeqDeletePktCnt", 0 } )->count;
   };
   drop( its, 7 );
   drop( before, 1'000'000 );
   EXPECT_EQ( shown(), 7u );
   sw.stop();

   auto & list =
      const_cast<std::vector<KoraCounters::DescriptorStruct> &>( KoraCounters::jerichoDebugDescriptorList );
   // The list is shared by the whole test program, so it is kept here to be put back at the end.
   auto const former = list;
   for( U32 address = 0x1f0; char const * const name : { "Iqm0FreeBdCnt", "Iqm0OccupiedMnmcDbuffsCnt" } ) {
      auto const row = std::ranges::find( list, name, &KoraCounters::DescriptorStruct::name );
      row->regAddr = address++;
      row->isUnstated = false;
      // Moves the row behind the others of its block. Those after it each go up by one place, and
      // their counts get other indexes than the last agent used.
      std::rotate( row, row + 1,
         std::find_if( row, list.end(), [ & ]( auto const & next ) { return next.blockName != row->blockName; } ) );
   }
   sw.start( KoraCounters::agentFactory );
   poll( 12 );
   list = former;
   // The agent has to find the old counts by what they belong to and not by their index. Otherwise
   // this would show another register's drops, or add them.
   EXPECT_EQ( shown(), 7u ) << "nothing was dropped since";
}

// Whoever asks for a poll while there are none, or few, must not stop them for ever.
TEST_F( DebugCounters, arePolledAgainWhenPollingIsSwitchedOn ) {
   start( FapRevision::fapRevQumran2aB1() );
   // With each of these intervals no regular poll is due during the test. The expected count is
   // carried from one to the next.
   for( U64 before = 0; Vek::Seconds const interval : { 0.0, Vek::never, 3600.0 } ) {
      cliConfig->pollIntervalIs( interval );
      poll( 10 );
      EXPECT_EQ( status->pollCount(), before );
      config->enqueueRequestInc( 1 );
      config->enqueueRequestInc( 1 ); // one is on its way
      poll( 10 );
      // The second request adds no poll, as the first one hasn't been fetched yet.
      EXPECT_EQ( status->pollCount(), before + 1 );
      EXPECT_EQ( status->fetchCount(), before );
      cliConfig->pollIntervalIs( 10 );
      // Switching polling on must fetch the waiting answer at once and not after a full interval.
      sw.run( 0.02 );
      EXPECT_EQ( status->fetchCount(), before + 1 );
      sw.run( 101 );
      // One poll on request and ten in 101 s at intervals of 10 s.
      before += 11;
      EXPECT_EQ( status->fetchCount(), before ) << interval;
   }
   cliConfig->pollIntervalIs( 0.01 ); // the next one 0.03 s after each, and each takes 0.04 s
   sw.run( 7 );
   // 33 from the three rounds above, and one every 0.07 s for 7 s, which makes 100.
   EXPECT_NEAR( status->fetchCount(), 133u, 1 );
   cliConfig->pollIntervalIs( -1 ); // which isn't as often as possible
   sw.run( 7 );
   // A negative interval stops the polls, so the number stays where it was, but for one that was
   // still on its way.
   EXPECT_NEAR( status->fetchCount(), 133u, 2 );
}

TEST_F( DebugCounters, haveASnapshotOfEachName ) {
   // Configured before the agent starts, so that it finds the name there.
   config->snapshotIs( Vek::String( "mine" ) );
   start( FapRevision::fapRevAradB1() );
   registerIs( "IngrReplFifoDrop", { 1 } );
   registerIs( "MaxActiveQueueCount", { 9 } ); // a maximum
   poll( 60 );                                 // 59 of them count, and all but the last are in "recent"
   U64 const since[] = { count( "IngrReplFifoDrop", "clear" ), count( "IngrReplFifoDrop", "agent" ),
      count( "IngrReplFifoDrop", "recent" ) };
   EXPECT_EQ( since[ 0 ], 59u );
   EXPECT_EQ( since[ 1 ], 59u );
   EXPECT_LE( since[ 2 ], 1u );
   // Nobody has configured this name. The request must not disturb the ones that follow.
   request( "nobody's" );
   for( char const * const name : { "mine", "clear" } ) {
      EXPECT_EQ( status->snapshot( name )->timestampSnapshot(), 0 );
      requests->requestIs( Vek::String( name ) );
      EXPECT_EQ( status->snapshot( name )->timestampSnapshot(), 0 ); // nothing is asked for yet
      // Also holds in the second round, after "mine" has been taken: only "clear" begins a maximum
      // anew.
      EXPECT_EQ( count( "MaxActiveQueueCount" ), 9u );
      request( name );
      EXPECT_EQ( status->snapshot( name )->timestampSnapshot(), Vek::System::currentTime() );
      EXPECT_EQ( count( "IngrReplFifoDrop", name ), 0u );
   }
   // A maximum can't be had by subtracting a snapshot, so clearing sets it to 0, while the sum
   // keeps its 59 and only its snapshot moves.
   EXPECT_EQ( count( "MaxActiveQueueCount" ), 0u );
   EXPECT_EQ( count( "IngrReplFifoDrop" ), 59u );
}

// The most discards that there were between two clears, and when that was reached.
TEST_F( DebugCounters, tellOfMoreDiscardsThanEver ) {
   start( FapRevision::fapRevAradB1() );
   poll();
   struct {
      U32 discards;
      bool cleared; // before
      U64 count;
   } const cases[] = { { 5, false, 5 }, { 4, false, 9 }, { 0, false, 9 }, { 7, true, 9 }, { 5, false, 12 } };
   // The discards add up between two clears, and the highest such sum is kept: 5, then 5 + 4 = 9.
   // After the clear 7 is less than 9 and changes nothing, but 7 + 5 = 12 is more.
   U64 before = 0;
   Vek::Seconds last = 0;
   for( auto const & c : cases ) {
      if( c.cleared )
         request( "clear" );
      sw.chip( 0 )->countInc( debugRegister( sw, 0, "RqpDiscardPacketCtr" ), c.discards );
      poll();
      EXPECT_EQ( status->rqpDiscardsCount( 0 ), c.count );
      Vek::Seconds const time = std::exchange( last, status->rqpDiscardsLastOccurred( 0 ) );
      // The time must move on exactly when the highest sum rises, and stand still otherwise.
      EXPECT_EQ( last > time, c.count > std::exchange( before, c.count ) );
   }
   sw.pull( 0 );
   // Stays readable after the card has gone, until the next one arrives and starts from 0.
   EXPECT_EQ( status->rqpDiscardsCount( 0 ), 12 );
   sw.card( 0, FapRevision::fapRevAradB1() ); // the next one has its own
   sw.run( 0.1 );
   EXPECT_EQ( status->rqpDiscardsLastOccurred( 0 ), 0 );
   // Lets the new chip have its first poll, which isn't counted, before the 3 are dropped.
   poll();
   sw.chip( 0 )->countInc( debugRegister( sw, 0, "RqpDiscardPacketCtr" ), 3 );
   poll();
   EXPECT_EQ( status->rqpDiscardsCount( 0 ), 3 );
}

// What others read of the sums, beside drops.
TEST_F( DebugCounters, showWhatTheyMeanToOthers ) {
   using namespace Hardware::Kora;
   sw.card( 3, FapRevision::fapRevJerichoB0() );
   auto const external = sw.table<FapDebugCountersTable>( "hardware/kora/fap/debugCounters/6" );
   // This chip has counters that are read from a table that others write and not from its
   // registers.
   external->counterIs( { { iqm1EnqueueByteCnt_ }, 1000 } );
   start( FapRevision::fapRevJericho2B0() );
   sw.chip( 0 )->wordsIs( debugRegister( sw, 0, "Ire1EventorPacketCounter" ), { 3 } );
   poll( 3 );
   Catalogue::TableReader bandwidth( Catalogue::cores );
   // Chip 6 has cores 12 and 13, and the counter is that of its second core.
   EXPECT_EQ( bandwidth.lookup( 13 )->enqueuedBytes, 1000u ); // a total, however often it is read
   EXPECT_EQ( bandwidth.lookup( 13 )->discardedBytes, 0u );
   auto const sampled = mountTable<KoraCounters::IreEventorCounterTable>(
      sw.state(), "hardware/kora/counter/ireEventorCounter/current", VekPlinx::writer ); // the agent's own
   // Three polls of 3, of which the first isn't counted.
   EXPECT_EQ( sampled->ireEventorCounter( { 0 } ).packetCount, 6u );
   EXPECT_TRUE( sampled->ireEventorCounterHas( { 6 } ) );
   auto const ecn = sw.entity<Qos::HwCounter>( "qos/hardware/counter" );
   EXPECT_TRUE( ecn->sliceHwCounter( "Linecard3" ) );
   sw.pull( 3 );
   EXPECT_FALSE( ecn->sliceHwCounter( "Linecard3" ) );
   EXPECT_TRUE( ecn->sliceHwCounter( "Linecard0" ) );
   // The row has to go with the card, or the chip would go on looking as if it were sampled.
   EXPECT_FALSE( sampled->ireEventorCounterHas( { 6 } ) );
   poll();
   sw.card( 3, FapRevision::fapRevJerichoB0() );
   poll();
   EXPECT_TRUE( ecn->sliceHwCounter( "Linecard3" ) );
   sw.stop();
   // No agent sees the card go, so the next one has to compare what is there with the cards and
   // clean up as it starts.
   sw.pull( 3 ); // while there is no agent
   start( FapRevision::fapRevJericho2B0() );
   EXPECT_FALSE( ecn->sliceHwCounter( "Linecard3" ) );
   EXPECT_TRUE( ecn->sliceHwCounter( "Linecard0" ) );
   EXPECT_FALSE( sampled->ireEventorCounterHas( { 6 } ) );
}

// How full it is, is known once the chip has said so. What the next card doesn't count goes with the former one.
TEST_F( DebugCounters, tellWhetherTheMacTableIsFull ) {
   std::vector<Vek::String> logs;
   Vek::LogHandle::sinkIs( [ & ]( Vek::String const & id, auto, auto const & ) { logs.push_back( id ); } );
   auto const isFull = [ & ] {
      return sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" )->lemOverflow();
   };
   sw.supports( FapRevision::fapRevJericho2B0() );
   sw.status()->ipsecSupportedIs( true );
   start( FapRevision::fapRevQumranAxA0() );
   Catalogue::TableReader encrypted( Catalogue::ipsec );
   registerIs( "Ppdb_b0LemCamEntriesCnt", { 32 } );
   poll( 2 );
   EXPECT_TRUE( isFull() );
   EXPECT_TRUE( encrypted.lookup( 0 ) );
   // Fails once, in the first poll after the clear. Until the register has answered again, the
   // state must stay as it was and nothing may be logged.
   sw.chip( 0 )->errorIs( debugRegister( sw, 0, "Ppdb_b0LemCamEntriesCnt" ), 1, 1 );
   request( "clear" );
   poll( 2 ); // the first one misses that register
   EXPECT_TRUE( isFull() );
   EXPECT_EQ( logs.size(), 1u );
   // The card is replaced by one that doesn't report this table, first under a running agent and
   // then between two. No answer will ever say that the table has room, so the change of card has
   // to do it.
   for( bool const agentIsAway : { false, true } ) {
      if( agentIsAway ) {
         sw.pull( 0 );
         sw.card( 0, FapRevision::fapRevQumranAxA0() );
         // Fills the table again for the second round, as the first one has ended with room in it.
         registerIs( "Ppdb_b0LemCamEntriesCnt", { 32 } );
         poll( 3 );
         EXPECT_TRUE( isFull() );
         sw.stop();
      }
      sw.pull( 0 );
      // A running agent removes the row at once. Without one it stays until the next agent starts.
      EXPECT_EQ( encrypted.lookup( 0 ).has_value(), agentIsAway ) << "goes with its card";
      sw.card( 0, FapRevision::fapRevJericho2B0() ); // whose table has room for all
      if( agentIsAway )
         sw.start( KoraCounters::agentFactory );
      poll();
      EXPECT_FALSE( isFull() );
      EXPECT_FALSE( encrypted.lookup( 0 ) );
   }
   sw.stop();
   sw.entity<Hardware::Kora::L3Counters::LemCounter>( "hardware/kora/l3/counter/lem" )
      ->lemOverflowIs( true ); // the agent has died before it took that back
   logs.clear();
   start( {} );
   EXPECT_FALSE( isFull() );
   // The new agent finds a state that no chip stands for, takes it back and says so.
   EXPECT_EQ( logs, std::vector<Vek::String>{ "KORA_ROUTING_LEM_RESOURCE_NORMAL" } );
}

// What the next card drops is new, also if nobody can ask it for a while after its first poll.
TEST_F( DebugCounters, addTheDropsOfTheNextCard ) {
   start( FapRevision::fapRevQumranAxB0() );
   auto const drop = [ & ]( U64 packets ) {
      sw.chip( 0 )->countInc( debugRegister( sw, 0, "Ecgm0CgmMulticastDataBuffersDrop" ), packets );
      poll( 2 );
   };
   poll();
   drop( 200 );
   sw.pull( 0 );
   poll();
   sw.card( 0, FapRevision::fapRevQumranAxB0() );
   // Stops just after the new card's first poll has been sent.
   for( U64 const last = status->pollCount(); status->pollCount() == last; )
      sw.run( 0.01 );
   sw.run( 0.01 ); // it is answered, and nobody has looked yet
   // The answer is there but can't be fetched yet. It must still serve as the beginning, or the
   // 300 dropped during the absence would be taken for what the chip came with.
   sw.coprocessorIs( 0, false );
   poll( 2 );
   drop( 300 );
   sw.coprocessorIs( 0, true );
   poll( 2 );
   Catalogue::TableReader sums( Catalogue::drops );
   // 200 of the former card and 300 of this one: the sum of drops goes on when a card is replaced.
   EXPECT_EQ( sums.lookup( { "McastDataBuffersDropCtr", 0 } )->count, 500u );
}

// There is no other poll for long, and the coprocessors answer a moment after somebody has looked for it.
TEST_F( DebugCounters, comeOnRequestAlsoWhenTheirAnswerIsLate ) {
   start( FapRevision::fapRevJerichoB0() );
   for( Vek::Seconds const interval : { 0.0, Vek::never, 3600.0 } ) {
      cliConfig->pollIntervalIs( interval );
      sw.run( 3 );
      U64 const before = status->fetchCount();
      // For a moment there is no coprocessor to be found, just while the answer is asked for. It
      // comes back after the agent has looked in vain.
      auto * const coprocessors = SchanAccel::CopPort::copPort();
      SchanAccel::CopPort::copPortIs( nullptr );
      config->enqueueRequestInc( 1 );
      sw.run( 0.05 );
      config->processRequestInc( 1 );
      SchanAccel::CopPort::copPortIs( coprocessors );
      sw.run( 3 );
      // The agent must look again by itself. Waiting for the next regular poll would take an hour,
      // or for ever.
      EXPECT_EQ( status->fetchCount(), before + 1 ) << interval;
   }
}

// What a slot counts is up to the card that has counted there, whatever is told of the next one.
TEST_F( DebugCounters, areClearedAsWhatTheyAreWhileTheNextCardStarts ) {
   sw.supports( FapRevision::fapRevQumranAxB0() );
   sw.card( 3, FapRevision::fapRevJerichoB0() ); // or there would be no polls
   start( FapRevision::fapRevJerichoB0() );
   registerIs( "Iqm0DeqDeletePktCnt", { 100 } );
   registerIs( "Iqm1DeqDeletePktCnt", { 100 } ); // in whose slot the next chip has a level
   poll( 3 );
   auto const drops = [] {
      std::map<Catalogue::Drop, U64> counts;
      Catalogue::TableReader( Catalogue::drops ).for_each( [ & ]( Catalogue::Drops const & its ) {
         counts[ its.key ] = its.count;
      } );
      return counts;
   };
   auto const before = drops();
   // 100 from each of two registers in each of two polls that count.
   EXPECT_EQ( before.at( { "DeqDeletePktCnt", 0 } ), 400u );
   sw.pull( 0 );
   // The slot already has the next chip's revision, but its counts are still the old card's. A
   // clear that went by the new descriptors would take one of them for a level and set it to 0.
   sw.status()->fapRevisionIs( 0, FapRevision::fapRevQumranAxB0() );
   request( "clear" );
   poll( 2 );
   EXPECT_EQ( drops(), before );
}

TEST_F( DebugCounters, areClearedWhileTheirChipIsToldAnew ) {
   start( FapRevision::fapRevQumranAxB0() );
   registerIs( "Ecgm0CgmMulticastDataBuffersDrop", { 100 } );
   poll( 3 );
   for( bool const restarts : { false, true } ) {
      SCOPED_TRACE( restarts );
      if( restarts )
         sw.stop();
      sw.status()->fapRevisionDel( 0 );
      // The card is there already, so this starts the agent on a chip whose revision it can't
      // know.
      if( restarts )
         start( {} );
      request( "clear" );
      // Given back before the counts are read, as count() needs the revision to find the index.
      sw.status()->fapRevisionIs( 0, FapRevision::fapRevQumranAxB0() );
      EXPECT_GE( count( "Ecgm0CgmMulticastDataBuffersDrop" ), 200u );
      EXPECT_EQ( count( "Ecgm0CgmMulticastDataBuffersDrop", "clear" ), 0u );
      poll( 3 );
      // At most one of the three polls is a new beginning, so at least two add their 100.
      EXPECT_GE( count( "Ecgm0CgmMulticastDataBuffersDrop", "clear" ), 200u );
   }
}

// Nobody knows what registers the next card's chip has.
TEST_F( DebugCounters, areClearedBesideAnUnknownStepping ) {
   constexpr char const * its = "Ecgm0MulticastDataBuffersDropCounter";
   auto const known = FapRevision::fapRevJericho2B0();
   start( known );
   registerIs( its, { 100 } );
   poll( 3 );
   sw.pull( 0 );
   // A stepping of Jericho2 for which there are no descriptors.
   sw.card( 0, { known.majorRev, Hardware::Kora::minorA0_ } );
   poll( 2 );
   request( "clear" );
   poll( 2 );
   sw.stop();
   // The agent is stopped, so it doesn't see this. It only lets count() find the old card's
   // indexes again.
   sw.status()->fapRevisionIs( 0, known );
   EXPECT_EQ( count( its ), 200u );
   EXPECT_EQ( count( its, "clear" ), 0u );
}

TEST_F( DebugCounters, areSnapshottedByTheClockForPeriodsThatEnd ) {
   // Periods that are over before they begin. Taken literally they would always be due, and the
   // agent would do nothing but take snapshots.
   for( F64 const period : { -1.0, -Vek::never } )
      config->snapshotIs( Vek::text( period ) )->snapshotPeriodIs( period );
   start( FapRevision::fapRevQumran2aB1() );
   poll();
   for( auto const & [ name, its ] : status->snapshot() )
      EXPECT_EQ( its->timestampSnapshot(), 0 ) << name;
}

} // namespace
