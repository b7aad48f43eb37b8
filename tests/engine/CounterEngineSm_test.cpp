/*
 * Runs the counter engine against a simulated switch and checks what reaches a recorder registered
 * as a feature's table. A typical test puts in a card, allocates a source to engines, starts the
 * agent, lets the chip count and polls, then holds the recorder's sums against what the chip sent.
 * In between, tests change what is published for the switch in status, what one chip runs in
 * statusOf, or the poll period in voqConfig. The recorder adds up over polls, so a test that wants
 * the counts of one step clears it first.
 */
#include "flexcounters/FlexCounters.h"
#include "plinx/Mem.h"
#include "tests/engine/EngineTest.h"

#include <filesystem>
#include <unistd.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

struct CounterEngine : EngineTest {
   static std::set<Vek::String> indexMaps() {
      std::set<Vek::String> names;
      for( auto const & file :
         std::filesystem::directory_iterator( VekSharedMem::RootPath( "KoraQueueCounters", false ) ) )
         names.insert( file.path().filename() );
      return names;
   }

   // Asking again for the same card has to give the same entity, for tests change step by step
   // what an earlier call put there, even before the agent starts.
   Vek::Ptr<CounterEngineFapStatus> statusOf( Sim::Card const & card ) const { // what the chip says
      return running->createEntity( card.slotName(), Vek::type<CounterEngineStatusDir>() )
         .cast<CounterEngineStatusDir>()
         ->counterEngineStatusIs( card.fapName() );
   }

   // The counter is fixed at core 1 and address 7, with 64 bytes. Two calls for one engine
   // therefore end as a single sum of 2 packets and 128 bytes.
   void count( Sim::Card const & card, U32 engine, U32 chip = 0 ) {
      card.chip( chip )->count( { flex, { 1, engine }, 7 }, 64 );
   }
};

TEST_F( CounterEngine, cardsComeAndGo ) {
   Sim::Card & first = sw.card( 3, Sim::Jericho2B0, 2 );
   allocate( first, flex, VlanIngress_, { 3 }, 4096 );
   start();
   EXPECT_EQ( indexMaps(),
      ( std::set<Vek::String>{
         "indexMap-fap06-fifo00", "indexMap-fap06-fifo01", "indexMap-fap07-fifo00", "indexMap-fap07-fifo01" } ) );
   count( first, 3, 1 );
   poll();
   EXPECT_EQ( recorder->counts, sent( first, 2 ) );

   sw.pull( 3 );
   poll();
   EXPECT_EQ( indexMaps(), std::set<Vek::String>{} );
   EXPECT_FALSE( sm->counterProcFapInfo( 6 ) );

   // The counts are cleared but the calls run on, which is why the totals below are 2 and then 3.
   recorder->counts.clear();
   dmaConfig->fifoDmaFapConfigDelAll();
   Sim::Card & second = sw.card( 3, Sim::Jericho2B0 );
   // The source's allocation is still published from the first card, so just the DMA requests
   // deleted above are made again, for engine 3 on both cores.
   for( U32 const core : { 0, 1 } )
      dmaConfig->fifoDmaFapConfigIs( second.fap() )->crpsEnableIs( { core, 3 } );
   count( second, 3 );
   poll();
   EXPECT_EQ( recorder->counts, sent( second ) );
   EXPECT_EQ( recorder->calls, 2 );
   EXPECT_EQ( indexMaps().size(), 2 );

   // Another card since the last poll.
   sw.pull( 3 );
   // No poll falls between these two cards. The new one is of another family, and allocations are
   // kept by family, so it needs its own.
   dmaConfig->fifoDmaFapConfigDelAll();
   Sim::Card & third = sw.card( 3, Sim::JerichoB0 );
   allocate( third, flex, VlanIngress_, { 3 }, 4096 );
   recorder->counts.clear();
   third.chip()->count( { flex, { 0, 3 }, 9 }, 64 );
   poll();
   EXPECT_EQ( recorder->counts, sent( third ) );
   EXPECT_EQ( recorder->calls, 3 );
}

TEST_F( CounterEngine, anAbsentChipIsSkipped ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0, 2 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   card.chip( 0 )->hardwarePresentIs( false );
   U64 const accesses = card.chip( 0 )->accesses();
   count( card, 3, 0 );
   count( card, 3, 1 );
   poll();
   // This one is the second chip's. The first keeps its record, and the poll after its return adds
   // it, as the recorder wasn't cleared.
   EXPECT_EQ( recorder->counts.size(), 1 );
   EXPECT_EQ( card.chip( 0 )->accesses(), accesses );
   card.chip( 0 )->hardwarePresentIs( true );
   poll();
   EXPECT_EQ( recorder->counts, sent( card, 2 ) );
}

TEST_F( CounterEngine, aChipComesAndGoesAlone ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0, 2 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   // The deletion hands back the revision, and putting that back is how the chip comes up below.
   auto const revision = sw.status()->fapRevisionDel( card.fap( 0 ) ); // not up yet
   start();
   count( card, 3, 1 );
   poll();
   EXPECT_EQ( recorder->calls, 1 );
   sw.status()->fapRevisionIs( card.fap( 0 ), revision );
   count( card, 3, 0 );
   count( card, 3, 1 );
   poll();
   EXPECT_EQ( recorder->counts, sent( card, 2 ) );
   sw.status()->fapRevisionDel( card.fap( 0 ) );
   count( card, 3, 1 );
   poll();
   EXPECT_EQ( recorder->counts, sent( card, 2 ) );

   sw.status()->fapRevisionIs( card.fap( 0 ), revision );
   // The first chip is set to vanish two accesses on. The second has one new record, whose call
   // has to come in the same poll all the same.
   card.chip( 0 )->goneIs( card.chip( 0 )->accesses() + 2 ); // in the midst of the poll
   U32 const calls = recorder->calls;
   count( card, 3, 1 );
   poll();
   EXPECT_EQ( recorder->calls, calls + 1 );
}

// What one feature alone can take, it gets, whoever shares its source.
TEST_F( CounterEngine, sharedSourcesBelongToWhoeverTakesTheirCounts ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   status->sourceAllocationInfoIs( allocation(
      { flex, fapTypeJericho2_ }, { SubIntfL3Ingress_, VlanIngress_ }, { 3 }, 4096, geometryOf( card ) ) );
   count( card, 3 );
   poll();
   EXPECT_EQ( recorder->counts.begin()->first.feature, VlanIngress_ );
   // Once it has a table, this feature goes before VlanIngress_. The recorder isn't cleared, so
   // the check below relies on the new entry sorting ahead of the old one.
   smDir->flexCounterSmTableIs( SubIntfL3Ingress_, recorder );
   count( card, 3 );
   poll();
   EXPECT_EQ( recorder->counts.begin()->first.feature, SubIntfL3Ingress_ );
}

// Chips change their engines one after the other, and nobody is told before the last of them.
TEST_F( CounterEngine, eachChipIsReadByTheAllocationThatItHas ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   CrpsSource const other{ Counters::ingressFlex_, 9 };
   // This is what is published for the switch, 32768 counters on each of two engines. It stays so
   // through the test, while runs changes what the chip itself has started.
   allocate( card, flex, VlanIngress_, { 3, 5 }, 2 * 32768 );
   auto const runs = [ & ]( CrpsSource const & source, std::initializer_list<U32> engines,
                        FeatureId feature = VlanIngress_ ) {
      statusOf( card )->startedSourceAllocationInfoIs(
         allocation( { source, fapTypeJericho2_ }, { feature }, engines, 2 * 32768, geometryOf( card ) ) );
   };
   auto const vlan = [ & ]( U32 address ) { return Counted{ VlanIngress_, card.fap(), 1, address }; };
   runs( flex, { 3, 5 } );
   start();
   count( card, 5 );
   poll();
   // Engine 5 is the second of its source, so its address 7 lies behind the 32768 counters of
   // engine 3.
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { vlan( 32768 + 7 ), { 1, 64 } } } ) );

   // Now engine 5 is the first of another source and its base is 0. Both records come to address 7
   // of one feature and are added, 1 + 1 packets and 64 + 64 bytes. By the published allocation
   // there would be a second sum at 32775.
   runs( flex, { 3 } );
   runs( other, { 5 } );
   recorder->counts.clear();
   count( card, 3 );
   count( card, 5 );
   poll();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { vlan( 7 ), { 2, 128 } } } ) );

   statusOf( card )->startedSourceAllocationInfoDel( { other, fapTypeJericho2_ } );
   runs( flex, { 5 }, MplsLfib_ ); // which isn't enabled, and won't be
   U32 const calls = recorder->calls;
   count( card, 5 );
   // Records can be held back for some polls while their feature is awaited, so ten polls leave
   // time for a late hand-over to show.
   for( U32 polls = 10; polls--; )
      poll();
   EXPECT_EQ( recorder->calls, calls );
}

// The chip was taken for one of another family, and still has some of that. It is read, or the next source would get it.
TEST_F( CounterEngine, whatOtherFamiliesCountIsNobodys ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 5 }, 32768 );
   statusOf( card )->sourceAllocationInfoIs( allocation( { flex, fapTypeJericho_ }, { VlanIngress_ }, { 5, 31 },
      32768, geometryOf( card ) ) ); // this one has no engine 31
   start();
   count( card, 5 );
   poll();
   EXPECT_EQ( recorder->calls, 0 );
   // No calls would also be seen if the record were still in the chip. This tells the two apart:
   // it was read and dropped.
   EXPECT_TRUE( card.chip()->untaken().empty() );
}

// Other chips are later, so nobody takes its counts yet.
TEST_F( CounterEngine, recordsOfAFeatureThatAwaitsItsPublicationWait ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   SourceAndFapType const key{ { Counters::ingressFlex_, 9 }, fapTypeJericho2_ };
   // allocate publishes at once, so this allocation is taken back and kept in next, while that of
   // VlanIngress_ stays published.
   allocate( card, key.crpsSource, SviIngress_, { 5 }, 32768 );
   auto const next = status->sourceAllocationInfoDel( key );
   allocate( card, flex, VlanIngress_, { 3 }, 32768 );
   for( auto const & its : { next, status->sourceAllocationInfo( { flex, fapTypeJericho2_ } ) } ) {
      statusOf( card )->startedSourceAllocationInfoIs( its );
      statusOf( card )->sourceAllocationInfoIs( its );
   }
   start();
   count( card, 5 );
   count( card, 3 );
   for( U32 polls = 8; polls--; ) // some other chip may be missing for a while
      poll();
   // The record of VlanIngress_ waits too, although its allocation is published: both are of core
   // 1, and it came second.
   EXPECT_EQ( recorder->calls, 0 );
   // The chip is there, yet polls that leave its records waiting are marked like those that miss a
   // chip in pollsThatAChipMissesAreNoneForTheDrain.
   EXPECT_TRUE( pollStatus->chipPolls( card.fap() ).isUntouched() );
   status->sourceAllocationInfoIs( next );
   poll();
   EXPECT_EQ( recorder->counts,
      ( std::map<Counted, Counts>{
         { { SviIngress_, card.fap(), 1, 7 }, { 1, 64 } }, { { VlanIngress_, card.fap(), 1, 7 }, { 1, 64 } } } ) );
}

TEST_F( CounterEngine, mapsThatTurnInvalidBringNoPoll ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   count( card, 3 );
   sw.run( 0.15 );
   U32 const polls = pollStatus->pollCount();
   sw.change( [] {} );
   EXPECT_EQ( recorder->counts, sent( card ) );
   // Taken after the first change, so that the second is measured alone: it may not touch the
   // chip.
   U64 const accesses = card.chip()->accesses();
   sw.change( [] {} );
   EXPECT_EQ( card.chip()->accesses(), accesses ) << "they flap";
   EXPECT_EQ( pollStatus->pollCount(), polls );

   U32 const calls = recorder->calls;
   // A period of 0 turns the regular polls off. The record then has to stay unread, through five
   // seconds and one more change.
   voqConfig->pollPeriodIs( 0 );
   count( card, 3 );
   sw.run( 5 );
   sw.change( [] {} );
   EXPECT_EQ( recorder->calls, calls ) << "nobody wants polls";
}

TEST_F( CounterEngine, sourcesChangeTheirEngines ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   SourceAndFapType const key{ flex, fapTypeJericho2_ };
   start();
   EXPECT_EQ( indexMaps().size(), 0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   EXPECT_EQ( indexMaps().size(), 2 );
   EXPECT_EQ( pollStatus->crpsDrainStatus( key )->nextDrainPollCount(), pollStatus->pollCount() + 7 );
   count( card, 3 );
   poll();
   allocate( card, flex, VlanIngress_, { 5 }, 4096 );
   // The poll in between has moved pollCount() on by one, so being seven ahead again means that
   // new engines begin the window afresh.
   EXPECT_EQ( pollStatus->crpsDrainStatus( key )->nextDrainPollCount(), pollStatus->pollCount() + 7 );
   count( card, 3 ); // nobody's any more
   poll();
   EXPECT_EQ( recorder->calls, 1 );
   count( card, 5 );
   poll();
   EXPECT_EQ( recorder->calls, 2 );
   EXPECT_EQ( sm->statTrackers()->perSourceEntryHandlerStatTracker( key )->numEvents(), 1 );

   // Files, drain window and tracker go with the allocation. The same key is then used anew, and
   // the third call shows that nothing stale is in its way.
   status->sourceAllocationInfoDel( key );
   EXPECT_EQ( indexMaps().size(), 0 );
   EXPECT_FALSE( pollStatus->crpsDrainStatusHas( key ) );
   EXPECT_FALSE( sm->statTrackers()->perSourceEntryHandlerStatTracker( key ) );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   count( card, 3 );
   poll();
   EXPECT_EQ( recorder->calls, 3 );
}

TEST_F( CounterEngine, windowsOfTheDrain ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   auto const window = pollStatus->crpsDrainStatus( { flex, fapTypeJericho2_ } );
   struct {
      Vek::Seconds period;
      U32 polls;
   } const cases[] = { { 1, 7 }, { 0.5, 3 }, { 2, 5 }, { 2.9, 5 }, { 3, 4 }, { 4.99, 4 }, { 5, 3 }, { 60, 3 },
      { Vek::never, 3 } };
   // The numbers fit 5 divided by the period's whole seconds, rounded up, plus 2: a period of 2.9
   // counts as 2 and gives 3 + 2 = 5, while 4.99 counts as 4 and gives 2 + 2 = 4. Half a second
   // gets the least, 3.
   for( auto const & c : cases ) {
      voqConfig->pollPeriodIs( c.period );
      EXPECT_EQ( window->minPollsForDrain(), c.polls ) << c.period;
   }

   U32 const polls = pollStatus->pollCount();
   sw.run( 1000 );
   EXPECT_EQ( pollStatus->pollCount(), polls ) << "no polls";
   voqConfig->pollPeriodIs( 2 );
   sw.run( 0.15 );
   EXPECT_EQ( pollStatus->pollCount(), polls + 1 );
   // The first window began under other periods. Waiting for its end gives one that is known to be
   // five polls long.
   while( window->version() == 0 )
      sw.run( 2 );
   U32 const next = window->nextDrainPollCount();
   EXPECT_EQ( next, pollStatus->pollCount() + 5 );
   // Four polls leave the window open. The fifth, two seconds later, closes it at the count that
   // was announced.
   sw.run( 2 * 4 );
   EXPECT_EQ( window->version(), 1 );
   sw.run( 2 );
   EXPECT_EQ( window->version(), 2 );
   EXPECT_EQ( pollStatus->pollCount(), next );
}

TEST_F( CounterEngine, withoutAPeriodItReadsOnceAsItStarts ) {
   sw.card( 3, Sim::Jericho2B0 );
   voqConfig->pollPeriodIs( 0 );
   start();
   sw.run( 1000 );
   EXPECT_EQ( pollStatus->pollCount(), 1 );
}

// Others wait until all that was counted before has been read, but not for ever.
TEST_F( CounterEngine, pollsThatAChipMissesAreNoneForTheDrain ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   auto const window = pollStatus->crpsDrainStatus( { flex, fapTypeJericho2_ } );
   std::function<void( bool there )> const ways[] = {
      [ & ]( bool there ) { card.chip()->hardwarePresentIs( there ); },
      [ & ]( bool there ) { sw.configuredIs( card.fap(), there ); },
      [ & ]( bool there ) { // others tell of it anew
         if( there )
            sw.status()->fapNameIs( card.fap(), card.fapName() );
         else
            sw.status()->fapNameDel( card.fap() );
      },
      [ &, slot = sw.status()->slotInfo( card.slotName() ) ]( bool there ) {
         if( there )
            sw.status()->slotInfoIs( card.slotName(), slot );
         else
            sw.status()->slotInfoDel( card.slotName() );
      },
   };
   for( auto const & chipIs : ways ) {
      // The two polls that the chip misses push the end of the window back by two, as it may still
      // hold older records.
      U32 const end = window->nextDrainPollCount();
      chipIs( false );
      poll();
      poll();
      EXPECT_TRUE( pollStatus->chipPolls( card.fap() ).isUntouched() );
      EXPECT_FALSE( pollStatus->chipPolls( card.fap() ).isAbsent() );
      chipIs( true );
      poll();
      EXPECT_EQ( window->nextDrainPollCount(), end + 2 );
      chipIs( false );
      U32 const version = window->version();
      // After a minute the chip counts as absent and the windows go on without it, or those who
      // wait for the drain would be stuck.
      sw.run( 60 );
      EXPECT_GT( window->version(), version + 3 );
      EXPECT_TRUE( pollStatus->chipPolls( card.fap() ).isAbsent() );
      chipIs( true );
      poll();
      EXPECT_FALSE( pollStatus->chipPollsHas( card.fap() ) );
   }
}

// Who takes the counts of a source, given the features that it serves.
TEST_F( CounterEngine, dispatch ) {
   sw.card( 3, Sim::Jericho2B0 );
   start();
   using namespace Counters;
   // Invalid_ means that nobody takes the counts. The number within a source matters: IngressVoq_
   // gets those of ingressVoq_ 1 but not of 0. Where two features share a source, one of them
   // takes them whole.
   struct {
      CrpsSource source;
      std::initializer_list<FeatureId> features;
      FeatureId taker;
   } const cases[] = {
      { { ingressVoq_, 0 }, { MaxQueueSize_ }, MaxQueueSize_ }, { { ingressVoq_, 1 }, { IngressVoq_ }, IngressVoq_ },
      { { ingressVoq_, 0 }, { IngressVoq_ }, Invalid_ }, { { egressQueue_, 0 }, { EgressQueue_ }, EgressQueue_ },
      { { egressQueue_, 0 }, { EgressAclDrop_, EgressEcn_ }, EgressEcn_ },
      { { egressQueue_, 0 }, { EgressAclDrop_ }, Invalid_ }, { { egressTm_, 0 }, { EgressQueue_ }, EgressQueue_ },
      { { egressTm_, 0 }, { EgressEcn_ }, Invalid_ },
      { { ingressFlex_, 8 }, { SubIntfL3Ingress_, VlanIngress_ }, SubIntfL3Ingress_ },
      { { ingressFlex_, 8 }, { MplsLfib_, VlanIngress_ }, VlanIngress_ },
      { { ingressFlex_, 8 }, { MplsLfib_, SviIngress_ }, Invalid_ },
      { { egressFlex_, 8 }, { EgressAclDrop_ }, Invalid_ }, { { egressFlex_, 8 }, {}, Invalid_ },
      { { sample_, 0 }, { SflowAccel_ }, SflowAccel_ },
      { { ingressFlex_, 0 }, { AclIngress_ }, Invalid_ }, // has no machine here
   };
   // Features that are expected to take nothing have a table too, so that their Invalid_ comes
   // from the choice and not from a table that is missing.
   for( FeatureId const feature : { MaxQueueSize_, IngressVoq_, EgressQueue_, EgressEcn_, EgressAclDrop_,
           SubIntfL3Ingress_, VlanIngress_, MplsLfib_, SviIngress_, SflowAccel_ } )
      smDir->flexCounterSmTableIs( feature, recorder );
   auto const engines = Vek::make<Hardware::Kora::CounterEngineStatus>();
   auto const handler = Vek::make<CrpsEntryHandler>( engines, smDir );
   CrpsSums sums;
   sums.sizeIs( 10 );
   for( auto const & c : cases ) {
      SCOPED_TRACE( Vek::joined( c.source, " ", c.features ) );
      auto const its = Vek::make<CrpsSourceAllocationInfo>( SourceAndFapType{ c.source, fapTypeJericho2_ } );
      for( FeatureId const feature : c.features )
         its->featureIdIs( feature );
      engines->sourceAllocationInfoIs( its );
      recorder->counts.clear();
      sums[ 9 ] = { 5, 320 };
      handler->handleCrpsEntries( *its, 6, 1, sums );
      std::map<Counted, Counts> expected;
      if( c.taker )
         expected[ { c.taker, 6, 1, 9 } ] = { 5, c.taker == MaxQueueSize_ ? 0u : 320u };
      EXPECT_EQ( recorder->counts, expected );
      // The sums are emptied even if nobody takes them, or they would be left over for the next
      // source.
      EXPECT_TRUE( sums.empty() );
   }
   recorder->counts.clear();
   sums[ 9 ] = { 5, 320 };
   auto const former = engines->sourceAllocationInfo( { { ingressVoq_, 1 }, fapTypeJericho2_ } );
   // The allocation passed in still names IngressVoq_, which has a table. As engines no longer has
   // the source, the counts are dropped.
   engines->sourceAllocationInfoDelAll();
   handler->handleCrpsEntries( *former, 6, 1, sums ); // a chip still counts what is disabled by now
   EXPECT_TRUE( recorder->counts.empty() && sums.empty() );
}

TEST_F( CounterEngine, debugCommands ) {
   sw.card( 3, Sim::Jericho2B0 );
   start();
   char const * const error = "error: measureonce, measureall or show, and a FAP number \n";
   // The cases run in this order on one agent and build on one another: measureall flips its
   // switch, to 1 and back to 0, while measureonce gives 1 both times. A word is known by its
   // beginning, so measureoncextra passes for measureonce and showall for show. An unknown word or
   // FAP gets an empty answer, a number that is missing or too large gets the error.
   struct {
      Vek::String command, answer;
   } const cases[] = {
      { "show 6", "fap: 6 \n measureOneDma: 0 \n measureAllDma: 0 \n" },
      { "measureall 6", "fap: 6 measureall set to: 1 \n" },
      { "measureall 6", "fap: 6 measureall set to: 0 \n" },
      { "measureoncextra 6", "fap: 6 measureoncextra set to: 1 \n" },
      { "measureonce 6", "fap: 6 measureonce set to: 1 \n" },
      { "showall 6", "fap: 6 \n measureOneDma: 1 \n measureAllDma: 0 \n" },
      { "status 6", "" },
      { "show 7", "" },
      { "show 4000000", "" },
      { "show -1", "" },
      { "show", error },
      { "", error },
      { "show 99999999999999999999", error },
      { "show" + Vek::String( 10000, 'x' ) + " 6", error },
   };
   auto const debug = sm->agentsocketSm()->agentSocketCallback( "debug" );
   for( auto const & c : cases ) {
      int ends[ 2 ];
      ASSERT_EQ( pipe( ends ), 0 );
      debug->handleCommand( static_cast<U32>( ends[ 1 ] ), c.command );
      // The write end has to be closed before the read: an empty answer then reads as the end of
      // the pipe, where read would otherwise block.
      close( ends[ 1 ] );
      char answer[ 200 ];
      auto const length = read( ends[ 0 ], answer, sizeof answer );
      close( ends[ 0 ] );
      EXPECT_EQ( Vek::String( answer, static_cast<std::size_t>( length ) ), c.answer ) << c.command;
   }
}

TEST_F( CounterEngine, dump ) {
   Sim::Card & card = sw.card( 3, Sim::Jericho2B0 );
   allocate( card, flex, VlanIngress_, { 3 }, 4096 );
   start();
   count( card, 3 );
   poll();
   std::vector<Vek::String> lines;
   Vek::Trace::sinkIs( [ & ]( auto const &, U32, Vek::String const & text ) { lines.push_back( text ); } );
   Vek::Trace::maskIs( "CounterEngineSm", 1 );
   sm->dumpCounterInfo();
   // Level and sink are reset before the check, as the sink refers to lines, which ends with this
   // test.
   Vek::Trace::maskIs( "CounterEngineSm", 0 );
   Vek::Trace::sinkIs( nullptr );
   // There is one line, for FIFO 1: the count was on core 1, and the FIFO of core 0, which had no
   // records, is left out.
   EXPECT_EQ(
      lines, std::vector<Vek::String>{ "Fap 6 fifo 1 genCh 1 inv 0 invWV 0 bufAl 0 nearOflow 0 buffIdx 1 (0, 1) " } );
}

} // namespace
} // namespace KoraCounters
