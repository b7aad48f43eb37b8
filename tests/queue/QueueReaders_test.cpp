// What the agent's readers tell of queues, and how these are cleared and told to others, with numbers worked out by hand.

#include "agent/ClearCountersSm.h"
#include "flexcounters/FlexCounters.h"
#include "plinx/Catalogue.h"
#include "queue/CounterQueueSm.h"
#include "queue/QueueCountersControlSm.h"
#include "queue/QueueIndex.h"
#include "queue/TrafficClassMappingSm.h"
#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

using namespace Hardware::Kora;
using namespace KoraCounters;
using Nelto::IntfId;
using Vek::make;

namespace {

using Raw = std::pair<IngressCounter, IngressCounter>; // since the last clear, and in all

// One card with one chip, and one port on its core 0.
struct OnePort : testing::Test {
   // The set-up follows what depends on what: first the chip, its card and its port, then the
   // queue maps, then the classes, and only then the accessor and the state machine that work on
   // all of them. Maps are marked valid after their entries are in. The chip's type is derived
   // from the revision, so a derived fixture gets a port of another chip by passing another
   // revision.
   explicit OnePort( FapRevision revision = FapRevision::fapRevJerichoB0() ) {
      FapType const type = fapRevToFapType( revision );
      SystemLimits::instance()->totalVoqsIs( 1024 );
      status->supportedFapRevMajorIs( revision.majorRev, type );
      status->maxFapsInSystemIs( 4 );
      status->maxFapsPerSlotIs( 1 );
      status->maxNumCoresPerFapIs( 2 );
      status->maxPortChannelsIs( 2 );
      status->fapRevisionIs( 0, revision );
      status->fapTypeIs( 0, type );
      status->fapNameIs( 0, "Fap0" );
      status->fapNumCoresIs( 0, 2 );
      SlotInfo slot;
      slot.slotId = "Linecard3";
      slot.slotType = linecardSlot;
      slot.slotState = slotStateInitialized_;
      slot.firstFapId = 0;
      slot.numChips = 1;
      slot.cardGenIdTime = 5;
      status->slotInfoIs( "Linecard3", slot );
      // The port goes by number 40 in the maps and by name elsewhere, so both directions are
      // filled. Chip 0, core 0 and port 3 below have to agree with what portIs() writes.
      status->systemPhyPortIdIs( intf, 40 );
      status->intfIdIs( 40, intf );
      status->portMapIs( 40, { 0, 3 } );
      status->coreMapIs( 40, { 0, 0 } );
      status->portMapValidIs( true );
      status->portMapVersionNumberIs( 1 );

      tmMapping->fapTmMapIs( 0, { revision } );
      portIs( 8 );
      tmMapping->tmMapValidIs( true );
      tmMapping->tmMapVersionNumberIs( 1 );
      // Each class has a queue and a cos of its own, so no two classes share counters while the
      // port has eight queue pairs. Tests that want sharing move a class to another queue or call
      // portIs() with a single pair.
      for( U32 tc = 0; tc != 8; ++tc ) {
         qos->tcToTxQueueIs( tc, tc );
         qos->tcToCosIs( tc, tc );
      }
      tcMappingSm = make<TrafficClassMappingSm>( tcMapping, qos, make<Qos::HwStatus>() );

      common->entityManagerIs( entities );
      common->koraStatusIs( status );
      common->clearCountersRequestIs( request );
      // Allocations are keyed by source and chip type together, which is why the type of the
      // fixture's own revision is used and not a fixed one.
      for( Counters::CrpsSource const & source : { ingressVoqSource, egressQueueSource, egressTmSource } ) {
         auto const allocation = make<CrpsSourceAllocationInfo>( SourceAndFapType{ source, type } );
         allocation->featureIdIs(
            source == ingressVoqSource ? FlexCounters::IngressVoq_ : FlexCounters::EgressQueue_ );
         if( source == egressQueueSource )
            allocation->featureIdIs( FlexCounters::EgressAclDrop_ );
         engines->sourceAllocationInfoIs( allocation );
      }
      // The last argument is true for this accessor, through which the tests write, and false for
      // those that only read, as another process would.
      accessor = make<CounterEngineAccessor>( status, tmMapping, tcMapping, engines, entities, true );
      sm = make<QueueCountersControlSm>( engines, common, tmMapping, tcMapping, make<Lag::Config>(), lags,
         make<KoraCounters::VoqCounters::Status>(), make<IntfDiscardCountersAccessor>(),
         make<IntfQueueCountersAccessor>( make<Interface::QueueCounter::AllIntfQueueCounters>(), nullptr ) );
   }

   // Replaces the port's whole queue map, then raises the version number, so that whoever goes by
   // that number finds the new map already there. VOQs 10 to 17 stay the port's own, while its
   // pairs run from 100 to 100 + numQPairs - 1.
   void portIs( U16 numQPairs ) {
      KoraTm::PortTmMap port;
      port.intfId = intf;
      port.fapId = 0;
      port.coreId = 0;
      port.fapPortId = 3;
      port.active = port.tcLimited = true;
      port.baseVoq = 10;
      port.numVoqs = 8;
      port.numTcs = 4;
      port.baseQPair = 100;
      port.numQPairs = numQPairs;
      tmMapping->portTmMapIs( 40, port );
      tmMapping->tmMapVersionNumberInc( 1 );
   }

   // The counts of the port's first queue on one FAP.
   void count( U32 fap, IngressCounter const & current, IngressCounter const & snapshot ) const {
      auto const & tables = *accessor->queueCountersTables();
      // The index comes from the current table and serves the snapshot memory as well, so a queue
      // has the same place in both. Four neighbouring slots from there on hold its counts. Writing
      // straight to the memories keeps the accessor's own writing out of the tests of its reading.
      U32 const index = tables.ingressVoqCountersCurrentTable()->ingressVoqCountersMap( { 0, intf, 0 } ).index;
      for( auto const & [ mem, its ] :
         { std::pair( tables.ingressCurrentMem( fap ), current ), { tables.ingressSnapshotMem( fap ), snapshot } } ) {
         mem->queueCounterIs( index, its.pktEnq );
         mem->queueCounterIs( index + 1, its.byteEnq );
         mem->queueCounterIs( index + 2, its.pktDrop );
         mem->queueCounterIs( index + 3, its.byteDrop );
      }
   }

   Raw read( IngressCounterKey const & key ) const {
      return { accessor->ingressCounter( key ), accessor->rawIngressCounter( key ) };
   }

   // Members are built in this order and destroyed in reverse, so the root is there before
   // anything else and outlives it all, and the state machine at the end goes before the accessor
   // and the maps it was given.
   SharedRoot const root;
   IntfId const intf = "Ethernet3/1";
   IngressCounterKey const allOfIt{ FapId::myFap(), LocalCoreId::all(), intf, VoqOffset::all() };
   Vek::Ptr<Status> const status = make<Status>( "kora" );
   Vek::Ptr<KoraTm::TmMapping> const tmMapping = make<KoraTm::TmMapping>();
   Vek::Ptr<Qos::Status> const qos = make<Qos::Status>();
   Vek::Ptr<TrafficClassMapping> const tcMapping = make<TrafficClassMapping>();
   Vek::Ptr<TrafficClassMappingSm> tcMappingSm;
   Vek::Ptr<CounterEngineStatus> const engines = make<CounterEngineStatus>();
   Vek::Ptr<Keldo::EntityManager> const entities = make<Keldo::EntityManager>();
   Vek::Ptr<ClearCountersRequest> const request = make<ClearCountersRequest>();
   Vek::Ptr<FlexCounterCommonSmInfo> const common = make<FlexCounterCommonSmInfo>();
   Vek::Ptr<Interface::EthLagIntfConfigDir> const lags = make<Interface::EthLagIntfConfigDir>();
   Vek::Ptr<CounterEngineAccessor> accessor;
   Vek::Ptr<QueueCountersControlSm> sm;
};

// Records each value the request takes, including the return to the empty string, so that a test
// can tell how often a clear was asked for and not just what stands there in the end.
struct RequestWatcher : Vek::Entity {
   explicit RequestWatcher( Vek::Ptr<ClearCountersRequest const> const & request )
      : request_( request, this, { { ClearCountersRequest::requestAttr, &RequestWatcher::handle } } ) {}

   void handle() { seen.push_back( request_->request() ); }

   // Declared before the watch, so that it is there as long as handle() can be called.
   std::vector<Vek::String> seen;

 private:
   Vek::Watch<ClearCountersRequest const> const request_;
};

} // namespace

TEST_F( OnePort, hasItsClassesInOrder ) {
   EXPECT_EQ( tcMapping->txQTcLsbToTcs(), 8u );
   EXPECT_EQ( tcMapping->isAmbiguousTcs(), 0u );
   EXPECT_EQ( tcMapping->mappingVersionNumber(), 2u );
   // Now class 1 and class 5 both show as queue 0 with low bits 1, and so on for each pair of
   // classes that are 4 apart. That makes all eight ambiguous, and the lookup answers with the
   // lower of the two.
   for( U32 tc = 0; tc != 8; ++tc )
      qos->tcToTxQueueIs( tc, 0 );
   EXPECT_EQ( tcMapping->isAmbiguousTcs(), 8u );
   for( U8 tc = 0; tc != 4; ++tc )
      EXPECT_EQ( tcMapping->txQTcLsbToTc( { 0, tc } ), tc );
}

TEST_F( OnePort, isFoundInTheMemoryOfEachSource ) {
   // A queue takes four slots, so offset 3 from VOQ 10 starts at (10 + 3) * 4 = 52. The port has
   // eight VOQs but only four classes, and the number of classes is the limit here.
   EXPECT_EQ( getIngressIndex( status, tmMapping, intf, 3 ), 52u );
   EXPECT_FALSE( getIngressIndex( status, tmMapping, intf, 4 ) ) << "of four classes";
   auto const egress = [ & ]( TrafficClass tc, EgressIndexType type ) {
      return getEgressIndex( status, tmMapping, intf, tc, type, tcMapping );
   };
   U32 const base = CrpsCounters::egressEntryRangeBase( CrpsCounters::queues_, majorJericho_ );
   // The first number agrees with sixteen entries for a class and eight classes for a port: (3 * 8
   // + 5) * 16 = 464 for class 5 on port 3. The TM source goes by queue pair instead, so all
   // classes together begin at the port's first pair, 100 * 16 = 1600.
   EXPECT_EQ( egress( 5, egressQueueIndex_ ), ( EgressIndex{ 0, 0, 3, 8, ( 464 + base ) * 2 } ) );
   EXPECT_EQ( egress( TrafficClass::all, egressTmIndex_ ), ( EgressIndex{ 0, 0, 3, 8, 1600 * 2 } ) );
   // Class 6 is on queue 6 and pairs are counted down from the last, which gives pair 100 + 7 - 6
   // = 101. Its low two bits, 2, choose a group of four entries within the pair: 1616 + 8 = 1624,
   // doubled to 3248.
   EXPECT_EQ( egress( 6, egressTmIndex_ )->index, ( 101 * 16 + 2 * 4 ) * 2u ) << "the last pair serves class 0";

   // From here on each step takes away something a lookup needs and nothing is put back, so checks
   // that need the whole port belong above.
   tcMapping->tcToTxQueueDel( 5 );
   EXPECT_FALSE( egress( 5, egressTmIndex_ ) ) << "a class without a queue has none of another port";
   status->coreMapDel( 40 );
   EXPECT_FALSE( egress( 0, egressPortOnly_ ) );
   status->systemPhyPortIdDel( intf );
   EXPECT_FALSE( getIngressIndex( status, tmMapping, intf, 0 ) );
}

TEST_F( OnePort, countsFromTheLastClear ) {
   // Counts since the clear are current less snapshot, slot by slot: 10 - 4 = 6 packets, 1500 -
   // 600 = 900 bytes. The raw count leaves the snapshot aside.
   IngressCounter const current{ 10, 1500, 2, 128 }, snapshot{ 4, 600, 1, 64 }, since{ 6, 900, 1, 64 };
   count( 0, current, snapshot );
   EXPECT_EQ( read( allOfIt ), Raw( since, current ) );
   EXPECT_EQ( read( { 0, 0, intf, 0 } ), Raw( since, current ) );
   EXPECT_EQ( read( { 0, 1, intf, 0 } ), Raw() );
   EXPECT_EQ( read( { 0, 0, intf, 1 } ), Raw() );
   EXPECT_EQ( accessor->rawVoqCounter( { 0, LocalCoreId::null(), intf, 5 } ), current );
   EXPECT_EQ( accessor->ingressTcCounter( 0, LocalCoreId::all(), intf ).tcCounter[ 1 ], 900u );

   // Chips are numbered 0 to 3 here, and the memory after the last of them, number 4, holds this
   // sum. It is added on both sides: 6 + 10 = 16 packets since the clear and 10 + 10 = 20 in all.
   count( 4, current, {} ); // what is left of cards that have gone
   EXPECT_EQ( read( allOfIt ), Raw( { 16, 2400, 3, 192 }, { 20, 3000, 4, 256 } ) );
   auto const other =
      make<CounterEngineAccessor>( status, tmMapping, tcMapping, engines, make<Keldo::EntityManager>(), false );
   EXPECT_EQ( other->ingressCounter( allOfIt ).byteEnq, 2400u ) << "as another process reads it";

   auto const & table = accessor->queueCountersTables()->ingressVoqCountersCurrentTable();
   auto queue = table->ingressVoqCountersMap( { 0, intf, 0 } );
   // An odd version means that a change is under way. As nobody will ever complete this one, the
   // read has to give up and return zeros instead of counts that may be half changed.
   queue.version = 3; // its writer has died
   table->ingressVoqCountersMapIs( queue );
   EXPECT_EQ( read( allOfIt ), Raw() );
}

// Others in the system count their queues in another way.
TEST_F( OnePort, isReadAlsoWhileItsChipIsToldAnew ) {
   EgressCounterKey const out{ intf, {} };
   EgressTmCounter counts;
   counts.qCounter.fill( 5 );
   accessor->egressTmCounterIs( out, counts );
   auto const before = accessor->egressTmCounter( out );
   ASSERT_GT( before.pktEnqTc, 0 );
   // With Arad supported as well, and the chip's revision gone from the status, the status alone
   // no longer settles how this chip counts. The revision still stands in the chip's entry of
   // tmMapping, and the TM counts must stay readable.
   status->supportedFapRevMajorIs( majorArad_, fapTypeArad_ );
   status->fapRevisionDel( 0 );
   EXPECT_EQ( accessor->egressTmCounter( out ).pktEnqTc, before.pktEnqTc );
   EXPECT_EQ( accessor->egressCounter( out ).pktEnqTc, 0 );
}

TEST_F( OnePort, isReadToItsEndWhateverOthersHaveMapped ) {
   KoraTm::PortTmMap port = tmMapping->portTmMap( 40 );
   // An offset that wraps before it reaches 300 would keep a loop over the port's queues going for
   // ever. The point is that the read below returns at all; nothing has been counted, so it
   // returns zeros.
   port.numVoqs = 300; // more than a key can tell apart
   tmMapping->portTmMapIs( 40, port );
   tmMapping->tmMapVersionNumberInc( 1 );
   EXPECT_EQ( read( allOfIt ), Raw() );
}

// A card has gone, and what it has counted goes to the sum of all such cards, while another process reads both.
TEST_F( OnePort, losesNothingWhileCountsMove ) {
   // Far more than single increments can reach in half a second, so the reader can't stop before
   // the writer adds this number as the last step.
   constexpr U64 end = 1ull << 40;
   auto const & tables = *accessor->queueCountersTables();
   ChildProcess reader( [ & ] {
      auto const its =
         make<CounterEngineAccessor>( status, tmMapping, tcMapping, engines, make<Keldo::EntityManager>(), false );
      for( U64 last = 0, now = 0; last < end; last = now ) {
         now = its->rawIngressCounter( allOfIt ).pktEnq;
         // The total only ever grows. If a count were seen after it had left the card and before
         // it reached the sum, the total would fall; if it were seen in both places, it would fall
         // at the next read.
         if( now < last )
            return false;
      }
      return true;
   } );
   QueueTable<IngressVoqKey, IngressVoqCountersMap> queues( "Test",
      { tables.ingressVoqCountersCurrentTable()->ingressVoqCountersMap(), tables.ingressCurrentMem() },
      { tables.ingressVoqCountersSnapshotTable()->ingressVoqCountersMap(), tables.ingressSnapshotMem() } );
   auto const queue = *queues[ { 0, intf, 0 } ];
   auto const begin = std::chrono::steady_clock::now();
   while( std::chrono::steady_clock::now() - begin < std::chrono::milliseconds( 500 ) ) {
      // One packet is counted on chip 0 and at once moved to the sum, over and over, so that the
      // reader has many chances to look in the middle of a move.
      tables.ingressCurrentMem( 0 )->queueCounterInc( queue.index, 1 );
      queues.forget( queue, { 0 }, true );
   }
   tables.ingressCurrentMem( 0 )->queueCounterInc( queue.index, end );
   EXPECT_TRUE( reader.succeeded() );
}

// A change may take long, if its writer doesn't get to run, or for ever, if that has died. Others wait for it, but not for each
// queue anew.
TEST_F( OnePort, isReadOnceItsChangeIsComplete ) {
   auto const & tables = *accessor->queueCountersTables();
   // Raises the version of every queue in both tables by one. The first call leaves all of them in
   // the middle of a change, the next completes it, so calls have to come in pairs for the counts
   // to be readable.
   auto const versionsGoOn = [ & ] {
      for( auto const & table :
         { tables.ingressVoqCountersCurrentTable(), tables.ingressVoqCountersSnapshotTable() } )
         for( IngressVoqCountersMap queue : table->ingressVoqCountersMap() ) {
            ++queue.version;
            table->ingressVoqCountersMapIs( queue );
         }
   };
   auto const shown = [ & ] {
      U64 packets = 0;
      Catalogue::QueueReader( Catalogue::queuesIn ).for_each( [ & ]( auto const & key, auto const & its ) {
         packets += key.intf.view() == intf.view() ? its.packets : 0;
      } );
      return packets;
   };
   count( 0, { 10, 1500, 2, 128 }, {} );
   versionsGoOn();
   // The child begins to read while all versions are odd and has to wait. It may return only when
   // the change is completed 50 milliseconds later, and then with the 10 packets, not with 0.
   ChildProcess reader( [ & ] { return shown() == 10; } );
   usleep( 50'000 );
   versionsGoOn();
   EXPECT_TRUE( reader.succeeded() );

   versionsGoOn(); // and no further
   auto const other =
      make<CounterEngineAccessor>( status, tmMapping, tcMapping, engines, make<Keldo::EntityManager>(), false );
   // Both readers meet nothing but unfinished changes. A full wait for each queue would add up
   // beyond the limit, so having waited once must count for the queues that follow.
   auto const begin = std::chrono::steady_clock::now();
   EXPECT_EQ( shown(), 0u );
   EXPECT_EQ( other->ingressCounter( allOfIt ), IngressCounter() );
   EXPECT_LT( std::chrono::steady_clock::now() - begin, std::chrono::seconds( 8 ) ) << "of sixteen queues";
   // Giving up isn't final: the same accessor that has just returned zeros finds the counts again
   // once the versions are even.
   versionsGoOn();
   EXPECT_EQ( shown(), 10u );
   EXPECT_EQ( other->ingressCounter( allOfIt ).pktEnq, 10u );
}

// Whoever looks after any write sees what was counted since the last clear, or less.
TEST_F( OnePort, neverShowsWhatWasCleared ) {
   EgressCounterKey const out{ intf, {} };
   struct {
      char const * what;
      std::function<void()> change;
   } const cases[] = {
      { "another clear", [ & ] { request->requestIs( "all" ); } },
      { "a class joins the queue of another", [ & ] { qos->tcToTxQueueIs( 5, 1 ); } },
      { "the port's queues move",
         [ & ] {
            KoraTm::PortTmMap port = tmMapping->portTmMap( 40 );
            port.baseVoq += 8;
            port.baseQPair += 8;
            tmMapping->portTmMapIs( 40, port );
            tmMapping->tmMapVersionNumberInc( 1 );
         } },
      { "its card is replaced",
         [ & ] {
            SlotInfo slot = status->slotInfo( "Linecard3" );
            slot.cardGenIdTime = 6;
            status->slotInfoIs( "Linecard3", slot );
            status->portMapVersionNumberInc( 1 );
         } },
   };
   for( auto const & [ what, change ] : cases ) {
      EgressTmCounter counts;
      // The million is counted and cleared, then 5 are counted and kept. Any read above 5
      // therefore shows packets that belong before the clear, and by a wide margin.
      for( auto const & [ packets, cleared ] : { std::pair( 1'000'000u, true ), { 5u, false } } ) {
         accessor->ingressCounterIs( { 0, 0, intf, 0 }, { packets } );
         counts.qCounter.fill( packets );
         accessor->egressTmCounterIs( out, counts );
         if( cleared ) {
            // The first case leaves "all" standing, so the request is emptied first to make the
            // next "all" a change again.
            request->requestIs( "" );
            request->requestIs( "all" );
            request->requestIs( "" );
         }
      }
      auto const most = accessor->egressTmCounter( out ).pktEnqTc;
      // Every fourth of the 64 slots counts enqueued packets, which makes 16 slots with 5 each.
      // Once class 5 has joined the queue of class 1, their two slots are counted once, and 14
      // remain. This also shows that the bound below isn't trivially zero.
      EXPECT_GE( most, 5 * 14u ) << what;
      // Reads after every single write within the change, not just at its end. After the first
      // failure it stays quiet, or one mistake would be reported for each later write.
      Vek::afterWrite = [ & ] {
         if( !HasFailure() ) {
            EXPECT_LE( accessor->ingressCounter( allOfIt ).pktEnq, 5u ) << what;
            EXPECT_LE( accessor->egressTmCounter( out ).pktEnqTc, most ) << what;
         }
      };
      change();
      // The hook refers to variables of this round, so it must be gone before they are.
      Vek::afterWrite = {};
   }
}

TEST_F( OnePort, isClearedOnceForEachRequest ) {
   auto const config = make<CliReqConfig>();
   auto const cleared = make<ClearCountersStatus>();
   auto clears = make<ClearCountersSm>( config, request, cleared );
   RequestWatcher watcher( request );
   count( 0, { 10, 1500, 2, 128 }, {} );
   // The request is raised and taken back at once, and the time 123 is kept in the status as the
   // mark of the last clear done. Clearing moves the snapshot only, so the raw counts stay at 10
   // packets.
   config->clearCountersRequestIs( "all", 123 );
   EXPECT_EQ( watcher.seen, ( std::vector<Vek::String>{ "all", "" } ) );
   EXPECT_EQ( cleared->timestampLastClear( "all" ), 123 );
   EXPECT_EQ( read( allOfIt ), Raw( {}, { 10, 1500, 2, 128 } ) );

   // The old state machine is gone before the next one starts, as when an agent restarts. Time 123
   // is already marked as done, so nothing is cleared twice; 124 arrives while none is running and
   // is made up for at the next start.
   clears = nullptr;
   clears = make<ClearCountersSm>( config, request, cleared );
   EXPECT_EQ( watcher.seen.size(), 2u );
   clears = nullptr;
   config->clearCountersRequestIs( "all", 124 );
   clears = make<ClearCountersSm>( config, request, cleared );
   EXPECT_EQ( watcher.seen.size(), 4u );
}

TEST_F( OnePort, tellsWhatItsChipDrops ) {
   Vek::Seconds const begin = Vek::System::currentTime();
   // The clock is set by hand, so that the polls below fall on known seconds.
   Vek::System::timeIs( begin );
   auto const cliConfig = make<Uxo::Counters::CliConfig>();
   cliConfig->pollIntervalIs( 1 );
   auto const drops = make<Uxo::Counters::InternalDrop::Status>();
   auto const reactor = make<CounterQueueSm>( status, tmMapping, request, make<ClearEgressMlagCountersRequest>(),
      make<KoraCounters::VoqCounters::Status>(), accessor, cliConfig,
      make<Uxo::Counters::InternalDrop::InternalDropSm>( drops ) );
   Vek::activityManager().runUntil( begin );
   EXPECT_EQ( drops->internalDrop().size(), 2u + 8 ) << "those that drop nothing, too";

   accessor->shmemAccessor( egressQueueSource )
      ->writeCounter(
         0, 0, CrpsCounters::egressEntryRangeBase( CrpsCounters::aclDrop_, majorJericho_ ), { 7 }, false );
   accessor->egressMcastRoutedTtl1DropCounterIs( 0, 1, 5 );
   // The drops reported for this queue are its enqueued and its dropped packets together, 2 + 3 =
   // 5. The bytes, 128 and 192, play no part.
   accessor->rawVoqCounterIs( { 0, 1, "Queue9", 9 }, { 2, 128, 3, 192 } );
   Vek::activityManager().runUntil( begin + 1 );
   auto const dropped = [ & ]( char const * name ) { return drops->internalDrop( { name, 0 } ).drops.total; };
   EXPECT_EQ( dropped( "EgressAclDropCounter" ), 7u );
   EXPECT_EQ( dropped( "EgrMroutedTtlDrop" ), 5u );
   EXPECT_EQ( dropped( "DropVoq9" ), 5u );
   EXPECT_EQ( dropped( "DropVoq8" ), 0u );

   // An interval of zero would have the poll due again at the same moment for ever, and runUntil()
   // would not return.
   cliConfig->pollIntervalIs( 0 );
   Vek::activityManager().runUntil( begin + 2 ); // comes to an end all the same

   cliConfig->pollIntervalIs( Vek::never );
   Vek::activityManager().runUntil( begin + 10 );
   accessor->rawVoqCounterIs( { 0, 1, "Queue9", 9 }, { 10, 0, 0, 0 } );
   cliConfig->pollIntervalIs( 2 );
   Vek::activityManager().runUntil( begin + 12 );
   EXPECT_EQ( dropped( "DropVoq9" ), 10u ) << "a shorter interval counts at once";

   // No activity runs after this write, so the 17 can only be reported by a last reading made
   // while the chip goes. Afterwards a write of 99 must leave the 17 untouched.
   accessor->rawVoqCounterIs( { 0, 1, "Queue9", 9 }, { 17, 0, 0, 0 } );
   SlotInfo slot = status->slotInfo( "Linecard3" );
   slot.slotState = slotStateAbsent_;
   status->slotInfoIs( "Linecard3", slot );
   status->fapNameDel( 0 );
   EXPECT_EQ( dropped( "DropVoq9" ), 17u ) << "the chip goes, and nobody asks again";
   accessor->rawVoqCounterIs( { 0, 1, "Queue9", 9 }, { 99, 0, 0, 0 } );
   EXPECT_EQ( accessor->rawVoqCounter( { 0, 1, "Queue9", 9 } ).pktEnq, 17u ) << "nor does a simulation write there";
}

// Another process may be there before the agent has shared the engines out.
TEST_F( OnePort, isReadFromTheFirstAllocationOn ) {
   // This reader starts with an empty engine status of its own, while the counts are written
   // through the fixture's. The allocations are copied over first and declared valid last, and the
   // reader must pick them up without being built again.
   auto const published = make<CounterEngineStatus>();
   auto const other =
      make<CounterEngineAccessor>( status, tmMapping, tcMapping, published, make<Keldo::EntityManager>(), false );
   accessor->egressAclCounterIs( { intf, {} }, { 6 } );
   accessor->egressMtuCounterIs( 0, 1, { 10, 20, 40 } );
   for( auto const & [ key, allocation ] : engines->sourceAllocationInfo() )
      published->sourceAllocationInfoIs( allocation );
   published->featuresValidIs( true );
   EXPECT_EQ( other->egressAclCounter( { intf, {} } ).mlagCounter, 6u );
   EXPECT_EQ( other->egressMtuCounter( 0 ), ( EgressMtuCounter{ 10, 20, 40 } ) );
}

// What dead agents and failing disks have left: no chip, place or queue of it is taken as it stands.
TEST_F( OnePort, survivesADamagedJournal ) {
   using Queues = QueueTable<IngressVoqKey, IngressVoqCountersMap>;
   auto const & tables = *accessor->queueCountersTables();
   count( 0, { 10, 1500, 2, 128 }, {} );
   Plinx::Array<Queues::Place> journal;
   // The name ends in that of the table built below, which is how the table comes upon this
   // journal. Building it is all that is done with it.
   journal.writerIs( "KoraCounters/changeOfTest" );
   journal.resize( 3 );
   journal.is( 1, { { 0, intf, 0 }, 70'000, 40 } );
   // A place near the top of 32 bits defeats a check that adds before it compares: 4294967294 + 4
   // wraps to 2. Chip 1000 in the next entry is far above the four that the fixture allows.
   journal.is( 2, { { 0, intf, 0 }, 0, ~0u - 1 } );
   journal.is( 0, { .fap = 1000 } );
   Queues( "Test", { tables.ingressVoqCountersCurrentTable()->ingressVoqCountersMap(), tables.ingressCurrentMem() },
      { tables.ingressVoqCountersSnapshotTable()->ingressVoqCountersMap(), tables.ingressSnapshotMem() } );
   EXPECT_EQ( read( allOfIt ).second.byteDrop, 128u );
}

namespace {

// Every bit set stands for no value, as opposed to 0, which is a counter that is there and has
// counted nothing.
constexpr Ozy::MaybeU63 absent = ~0ull;

struct AradPort : OnePort {
   AradPort() : OnePort( FapRevision::fapRevAradPlusA0() ) {}
};

struct Jericho2Port : OnePort {
   Jericho2Port() : OnePort( FapRevision::fapRevJericho2B0() ) {}
};

// Another count in each slot up to the last.
template<class Counter>
Counter filled( U32 end ) {
   // Slot 40 gets 1040, for example, and adds it to the enqueued packets, since 40 % 4 is 0. As no
   // two slots are alike, a count that lands in the wrong slot is noticed even where the sums
   // would agree.
   Counter counter;
   for( U32 slot = 0; slot != end; ++slot ) {
      counter.qCounter[ slot ] = 1000 + slot;
      ( slot % 4 == 0       ? counter.pktEnqTc
            : slot % 4 == 1 ? counter.byteEnqTc
            : slot % 4 == 2 ? counter.pktDropTc
                            : counter.byteDropTc ) += 1000 + slot;
   }
   return counter;
}

} // namespace

TEST_F( AradPort, countsByClassDropPrecedenceAndDestination ) {
   EgressCounterKey const all{ intf, {} };
   auto const counts = filled<EgressCounter>( 256 );
   accessor->egressCounterIs( all, counts );
   EXPECT_EQ( accessor->egressCounter( all ), counts );
   EXPECT_FALSE( accessor->egressTmCounter( all ) );
   EgressCounter sum;
   // The 256 slots fall into 32 for each class. Adding up the classes must give the whole again,
   // so no slot is lost or read twice.
   for( U32 tc = 0; tc != 8; ++tc )
      sum = sum + accessor->rawEgressCounter( { intf, tc } );
   EXPECT_EQ( sum, counts );

   request->requestIs( intf.stringValue() );
   EXPECT_FALSE( accessor->egressCounter( all ) );
   EXPECT_EQ( accessor->rawEgressCounter( all ), counts );
   // Writing sets the count since the last clear: the reader sees the same numbers again and not
   // twice as many.
   accessor->egressCounterIs( all, counts );
   EXPECT_EQ( accessor->egressCounter( all ), counts );
}

// With one pair of queues, class 5 shares its counters with class 1.
TEST_F( OnePort, countsSharedQueuesOnce ) {
   EgressCounterKey const all{ intf, {} };
   for( auto const & [ pairs, slots ] : { std::pair<U16, U32>( 1, 32 ), { 2, 64 }, { 8, 64 } } ) {
      portIs( pairs );
      request->requestIs( "all" );
      request->requestIs( "" );
      auto const counts = filled<EgressTmCounter>( slots );
      // The raw counts go on from round to round, whereas a clear starts the others anew. So the
      // raw sum is checked by its growth.
      EgressTmCounter const before = accessor->rawEgressTmCounter( all );
      accessor->egressTmCounterIs( all, counts );
      EgressTmCounter const after = accessor->egressTmCounter( all );
      EXPECT_EQ( after.qCounter, counts.qCounter ) << pairs;
      EXPECT_EQ( after.pktDropTc, counts.pktDropTc ) << pairs;
      EXPECT_EQ( after.tcLsbOfAmbiguousTcs.size(), pairs == 1 ? 4u : 0u );
      EXPECT_EQ( accessor->rawEgressTmCounter( all ).byteEnqTc, before.byteEnqTc + counts.byteEnqTc );
      // Each class has eight slots, so class 5 begins at slot 40. With one pair it shows the
      // counts of class 1 from slot 8, which are 1008 there.
      EXPECT_EQ( accessor->egressTmCounter( { intf, 5 } ).qCounter[ 40 ], pairs == 1 ? 1008u : 1040u );
      EXPECT_FALSE( accessor->egressCounter( all ) );
   }
}

TEST_F( OnePort, countsItsPortChannels ) {
   IntfId const lag = "Port-Channel1";
   lags->intfConfigIs( lag, make<Interface::EthPhyIntfConfig>() );
   EgressCounterKey const all{ lag, {} };
   // The 96 slots make twelve groups of eight: classes 0 to 7, then four for classes that can't be
   // told apart by their low bits. Group 9 is 8 + 1, so it stands for classes 1 and 5 and begins
   // at slot 72.
   auto const counts = filled<EgressLagCounter>( 96 );
   accessor->rawEgressLagCounterIs( all, counts );
   EXPECT_EQ( accessor->egressLagCounter( all ), counts );
   request->requestIs( lag.stringValue() );
   EXPECT_FALSE( accessor->egressLagCounter( all ) );
   EXPECT_EQ( accessor->rawEgressLagCounter( { lag, 9 } ).qCounter[ 72 ], 1072u ) << "classes 1 and 5";

   // Groups end at 11. Neither number may touch a counter, which the unchanged total below
   // confirms.
   for( U32 const none : { 12, 55 } ) {
      accessor->egressLagCounterDel( { lag, none } );
      accessor->rawEgressLagCounterIs( { lag, none }, {} );
      EXPECT_FALSE( accessor->rawEgressLagCounter( { lag, none } ) );
   }
   EXPECT_EQ( accessor->rawEgressLagCounter( all ), counts );
   accessor->egressLagCounterDel( { lag, 3 } );
   EXPECT_EQ( accessor->rawEgressLagCounter( all ).qCounter[ 24 ], 0u );

   IngressCounterKey const in{ FapId::myFap(), LocalCoreId::all(), lag, 2 };
   accessor->ingressCounterIs( in, { 1, 2, 3, 4 } );
   EXPECT_EQ( accessor->ingressCounter( in ), ( IngressCounter{ 1, 2, 3, 4 } ) );
   EXPECT_EQ( accessor->rawIngressCounter( { in.fapId, in.coreId, lag, VoqOffset::all() } ).byteDrop, 4u );
}

// ---- Entries beside the queues ----

namespace {

// Writes the same numbers for every chip and expects back what that chip can count. The
// allocations are deleted last, because after that the entries have no place and read as absent
// instead of 0.
void expectSpecialCounters(
   OnePort const & port, Ozy::MaybeU63 ttl1, Ozy::MaybeU63 mlag, EgressMtuCounter const & mtu ) {
   auto const & accessor = port.accessor;
   accessor->egressMcastRoutedTtl1DropCounterIs( 0, 1, 5 );
   accessor->egressAclCounterIs( { port.intf, {} }, { 6 } );
   accessor->egressMtuCounterIs( 0, 1, { 10, 20, 40 } );
   EXPECT_EQ( accessor->egressMcastRoutedTtl1DropCounter( 0 ), ttl1 );
   EXPECT_EQ( accessor->egressAclCounter( { port.intf, {} } ).mlagCounter, mlag );
   EXPECT_EQ( accessor->egressMtuCounter( 0 ), mtu );
   EXPECT_EQ( accessor->egressAclDropCounter( 0 ), 0u );
   port.engines->sourceAllocationInfoDelAll();
   EXPECT_EQ( accessor->egressAclDropCounter( 0 ), absent );
   EXPECT_EQ( accessor->egressAclCounter( { port.intf, {} } ).mlagCounter, absent );
   EXPECT_EQ( accessor->egressMtuCounter( 0 ), ( EgressMtuCounter{ absent, absent, absent } ) );
}

} // namespace

// Arad returns 30 as the third number, the sum of the other two, and not the 40 that was written.
TEST_F( AradPort, hasAllSpecialCounters ) { expectSpecialCounters( *this, 5, 6, { 10, 20, 30 } ); }
TEST_F( OnePort, hasAllSpecialCounters ) { expectSpecialCounters( *this, 5, 6, { 10, 20, 40 } ); }
TEST_F( Jericho2Port, hasNoSpecialCounters ) {
   expectSpecialCounters( *this, 0, absent, { absent, absent, absent } );
}
