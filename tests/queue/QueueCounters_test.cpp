/*
 * Feeds records of a chip's counters to QueueCountersControlSm and checks where they turn up: in
 * the shared tables of each FAP, the port's queue statistics, the discard counters and the totals
 * of the port-channel. The current tables go on counting, while a clear copies them into
 * snapshots, and what people see is the difference. Ports, maps, cards and chips change between
 * the records, or while others are at work on them, and a restarted control object has to arrive
 * at the same tables as one that followed the changes.
 */
#include "queue/QueueCountersControlSm.h"

#include "agent/SettledStatus.h"
#include "flexcounters/FlexCounters.h"
#include "queue/QueueCountersTables.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <sys/stat.h>

namespace {

using namespace KoraCounters;
using FlexCounters::EgressQueue_;
using FlexCounters::IngressVoq_;
using Nelto::IntfId;
using Vek::make;

// The feature on the state of a simulated switch, without its engines. Slot 0 has ports, slot 1 a card with FAPs 2 and 3.
struct QueueCounters : testing::Test {
   // Runs in the order of dependence: ports before the limits and the settled status, mappings and
   // port-channel before the start, so that the control object finds a complete state.
   QueueCounters() {
      sw.card( 0, Sim::Jericho2cA1 ).ports( 2 );
      sw.card( 1, Sim::JerichoB0, 2 );
      Hardware::Kora::SystemLimits::instance()->totalVoqsIs( sw.status()->totalVoqs() );
      common->entityManagerIs( sw.state() );
      settled = make<SettledStatus>( sw.status(), sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ),
         sw.entity<SettledStatus::Chips>( "hardware/kora/system/status/coprocessorInfo" ) );
      common->koraStatusIs( settled->status );
      common->clearCountersRequestIs( requests );
      for( U32 tc = 0; tc != 8; ++tc ) {
         tcMapping->tcToTxQueueIs( tc, tc );
         // A class is found again by its queue and its two low bits: class 6 has queue 6 and bits
         // 2.
         tcMapping->txQTcLsbToTcIs( { static_cast<U8>( tc ), static_cast<U8>( tc & 3 ) }, tc );
      }
      tcMapping->mappingValidIs( true );
      tcMapping->mappingVersionNumberInc( 1 );
      lagConfig->phyIntfIs( intf, { lag } );
      lagsIs( true );
      discards->discardCounterIs( intf, 0 );
      table->intfQueueCounterIs( { intf } );
      queues->deltaCountersIs( intf, Vek::make<IntfQueueRateCounter>() );
      Hardware::Kora::SourceAndFapType const key{ { Hardware::Kora::Counters::ingressVoq_, 1 } };
      auto const allocation = make<Hardware::Kora::CrpsSourceAllocationInfo>( key );
      allocation->featureIdIs( IngressVoq_ );
      engines->sourceAllocationInfoIs( allocation );
      start();
   }

   void start() {
      // The old object has to be gone before the new one is built, or two would work on the same
      // tables.
      sm = nullptr;
      sm = make<QueueCountersControlSm>(
         engines, common, settled->tmMapping, tcMapping, lagConfig, lags, handled, discards, queues );
   }

   void lagsIs( bool there ) {
      if( there )
         lags->intfConfigIs( lag, make<Interface::EthPhyIntfConfig>() );
      else
         lags->intfConfigDel( lag );
   }

   void count( FeatureId feature, FapId fap, U32 core, U32 address, U64 packets, U64 bytes ) {
      sm->updateCounters( feature, fap, core, address, packets, bytes );
      sm->countersDone();
   }

   // Mounts the tables anew at each call, so the tests see what is in the shared memory and not
   // what the control object remembers.
   Vek::Ptr<QueueCountersTables> tables() const { return mountQueueCountersTables( sw.status(), sw.state(), true ); }

   // Ordered as current and snapshot on the way in, then current and snapshot on the way out: 10,
   // 0, 5, 0 means 15 drops and no clear so far.
   std::vector<U64>
   lagTotals() const { // packets dropped by class 4 on the way in, and by class 2, multicast, on the way out
      std::vector<U64> totals;
      for( auto const & table :
         { tables()->ingressLagVoqCountersCurrentTable(), tables()->ingressLagVoqCountersSnapshotTable() } )
         totals.push_back( table->ingressVoqCountersEntry( { lag, 4 } ).pktDrop );
      for( auto const & table :
         { tables()->egressLagQueueCountersCurrentTable(), tables()->egressLagQueueCountersSnapshotTable() } )
         totals.push_back( table->egressQueueCountersEntry( { lag, 1 << 2, Plinx::Lag::multicast_ } ).pktDrop );
      return totals;
   }

   Sim::Switch sw;
   IntfId const intf = "Ethernet0/1";
   // A VOQ has two addresses, even for packets let in and odd for drops: VOQ 228 gives 456 and
   // 457.
   U32 const voqDrops = 2 * ( 224 + 4 ) + 1; // of its class 4, behind the VOQs of the local ports
   IntfId const lag = "Port-Channel1";
   Vek::Ptr<ClearCountersRequest> const requests = make<ClearCountersRequest>();
   Vek::Ptr<SettledStatus> settled;
   Vek::Ptr<FlexCounterCommonSmInfo> const common = make<FlexCounterCommonSmInfo>();
   Vek::Ptr<Hardware::Kora::CounterEngineStatus> const engines = make<Hardware::Kora::CounterEngineStatus>();
   Vek::Ptr<TrafficClassMapping> const tcMapping = make<TrafficClassMapping>();
   Vek::Ptr<Lag::Config> const lagConfig = make<Lag::Config>();
   Vek::Ptr<Interface::EthLagIntfConfigDir> const lags = make<Interface::EthLagIntfConfigDir>();
   Vek::Ptr<VoqCounters::Status> const handled = make<VoqCounters::Status>();
   Vek::Ptr<IntfDiscardCountersAccessor> const discards = make<IntfDiscardCountersAccessor>();
   Vek::Ptr<Interface::QueueCounter::AllIntfQueueCounters> const table =
      make<Interface::QueueCounter::AllIntfQueueCounters>();
   Vek::Ptr<IntfQueueCountersAccessor> const queues = make<IntfQueueCountersAccessor>( table, nullptr );
   Vek::Ptr<QueueCountersControlSm> sm;
};

TEST_F( QueueCounters, aRecordReachesAllWhoShowIt ) {
   // The counters of core 1 follow those of core 0, so its words begin at this number.
   U32 const perCore = countersPerCore( sw.status(), { Hardware::Kora::Counters::ingressVoq_, 1 } );
   count( IngressVoq_, 3, 1, voqDrops, 10, 1280 );
   auto const ingress = [ & ]( U32 fap, U32 word ) {
      return tables()->ingressCurrentMem( fap )->queueCounter( perCore + word );
   };
   // An address takes two words, packets and then bytes: 457 gives 914 and 915.
   EXPECT_EQ( ingress( 3, 2 * voqDrops ), 10u );
   EXPECT_EQ( ingress( 3, 2 * voqDrops + 1 ), 1280u );
   IngressVoqKey const key{ 1, intf, 4 };
   // The map points to the first of the VOQ's four words, 912, and the drops begin two words
   // later.
   EXPECT_EQ(
      tables()->ingressVoqCountersCurrentTable()->ingressVoqCountersMap( key ).index, perCore + 2 * voqDrops - 2 );

   // The address is 0x2000 for multicast plus 5 << 3 | 2 << 1 | 1, that is queue pair 5, class
   // bits 2, dropped.
   count( EgressQueue_, 0, 0, 0x202d, 5, 340 ); // multicast, dropped at queue pair 5
   auto const egress = [ & ]( U32 word ) { return tables()->egressCurrentMem( 0 )->queueCounter( word ); };
   EXPECT_EQ( egress( 182 ), 5u );
   EXPECT_EQ( egress( 183 ), 320u ) << "the chip counts 4 bytes more of each packet";
   EgressQueueKey const out{ 0, 0, intf, 1 << 2, 0x0f, CrpsCounters::multicast_ };
   // Again four words to a queue: 180 is the first, and 182 and 183 are its drops.
   EXPECT_EQ( tables()->egressQueueCountersCurrentTable()->egressQueueCountersMap( out ).index, 180u );

   auto const shown = table->intfQueueCounter( intf );
   EXPECT_EQ( shown.intfQueueStat[ 4 ].pktsDropped, 10u );
   // Multicast classes follow the eight unicast ones, so class 2 is at 10.
   EXPECT_EQ( shown.intfQueueStat[ 8 + 2 ].pktsDropped, 5u );
   EXPECT_EQ( shown.totalBytesDropped, 1280u + 320u );
   // The port gets the drops of both directions, 10 + 5, while a FAP gets those it has counted
   // itself.
   EXPECT_EQ( discards->discardCounter( intf ), 15u );
   EXPECT_EQ( discards->ingressDiscardCounter( 3 ), 10u );
   EXPECT_EQ( discards->egressDiscardCounter( 0 ), 5u );
   EXPECT_EQ( lagTotals(), ( std::vector<U64>{ 10, 0, 5, 0 } ) );

   count( IngressVoq_, 3, 1, voqDrops - 1, 7, 448 ); // what was let in is shown on its way out
   EXPECT_EQ( table->intfQueueCounter( intf ), shown );

   requests->requestIs( "all" ); // people see 0 from here on
   EXPECT_EQ( ingress( 3, 2 * voqDrops ), 10u );
   // The clear copies the count instead of zeroing it, so 10 - 10 is shown.
   EXPECT_EQ( tables()->ingressSnapshotMem( 3 )->queueCounter( perCore + 2 * voqDrops ), 10u );
   EXPECT_EQ( egress( 182 ), 5u );
   EXPECT_EQ( tables()->egressSnapshotMem( 0 )->queueCounter( 182 ), 5u );

   sw.pull( 1 );
   U32 const sumOfGone = sw.status()->maxFapsInSystem();
   EXPECT_EQ( ingress( 3, 2 * voqDrops ), 0u );
   // What FAP 3 had counted moves to the row behind the last FAP, so the totals survive the card.
   EXPECT_EQ( ingress( sumOfGone, 2 * voqDrops ), 10u );
   EXPECT_EQ( ingress( sumOfGone, 2 * voqDrops - 2 ), 7u );
}

// A chip has left, and its card stays: what it has counted is still there when it comes back.
TEST_F( QueueCounters, areClearedForChipsThatAreAway ) {
   count( IngressVoq_, 3, 1, voqDrops, 10, 1280 );
   Vek::String const name = sw.status()->fapNameDel( 3 );
   sw.status()->portMapVersionNumberInc( 1 );
   // FAP 3 has no name now, and its snapshot must be taken all the same. Otherwise its old 10
   // drops would look new once it is back.
   requests->requestIs( "all" );
   sw.status()->fapNameIs( 3, name );
   sw.status()->portMapVersionNumberInc( 1 );
   U32 const index = tables()->ingressVoqCountersCurrentTable()->ingressVoqCountersMap( { 1, intf, 4 } ).index + 2;
   EXPECT_EQ( tables()->ingressCurrentMem( 3 )->queueCounter( index ), 10u );
   EXPECT_EQ( tables()->ingressSnapshotMem( 3 )->queueCounter( index ), 10u );
}

// Whoever looks at an untouched page of a shared file makes it take memory: hundreds of megabytes on a full switch.
TEST_F( QueueCounters, takeNoMemoryWhereNothingWasCounted ) {
   auto const used = [] {
      // Counts blocks really taken, not file sizes, as the files have holes where nothing was
      // written.
      std::uintmax_t blocks = 0;
      for( auto const & file : std::filesystem::recursive_directory_iterator( Mem::root() ) )
         if( struct stat its;
             file.path().string().find( "-fap" ) != Vek::String::npos && stat( file.path().c_str(), &its ) == 0 )
            blocks += static_cast<std::uintmax_t>( its.st_blocks );
      return blocks;
   };
   count( IngressVoq_, 3, 1, voqDrops, 10, 1280 );
   auto const before = used();
   sw.card( 2, Sim::AradB1 ).ports( 4 );
   // Pulling a card adds its counters to the sum, which must not make it touch pages where nothing
   // was counted.
   sw.pull( 2 );
   start();
   EXPECT_EQ( used(), before );
   requests->requestIs( "all" );
   // A block is 512 bytes, so 8 of them are a page of 4096: the snapshot of the one page that
   // holds counts.
   EXPECT_LE( used(), before + 8 ) << "one page more";
}

// A new port map costs only what has changed in it. The next agent looks at all queues, and finds them where they belong.
TEST_F( QueueCounters, followEachPortMap ) {
   auto const mapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   // Writes the rows of both tables and the handled times as text, sorted, so that two states can
   // be compared whatever order they were built in.
   auto const rows = [ & ] {
      std::vector<Vek::String> all;
      for( auto const & its : tables()->ingressVoqCountersCurrentTable()->ingressVoqCountersMap() )
         all.push_back( Vek::text( its ) );
      for( auto const & its : tables()->egressQueueCountersCurrentTable()->egressQueueCountersMap() )
         all.push_back( Vek::text( its ) );
      for( auto const & its : { handled->ingressIntfHandledGenIdTime(), handled->egressIntfHandledGenIdTime() } )
         for( auto const & [ intfId, time ] : its )
            all.push_back( Vek::format( "%s %g", intfId, time ) );
      std::ranges::sort( all );
      return all;
   };
   IntfId const other = "Ethernet0/2", subIntf = "Ethernet0/1.7";
   auto const port = sw.status()->systemPhyPortId( intf ), otherPort = sw.status()->systemPhyPortId( other );
   auto const map = [ & ]( auto id, auto const & change ) {
      KoraTm::PortTmMap its = mapping->portTmMap( id );
      change( its );
      mapping->portTmMapIs( id, its );
   };
   // Filled when the port goes, to be put back by the step after it.
   KoraTm::PortTmMap gone;
   // The steps build on one another, so their order matters: the renaming needs the sub-interface,
   // and the last card needs the empty slot.
   struct {
      char const * name;
      std::function<void()> happens;
   } const changes[] = {
      { "a port comes", [ & ] { sw.card( 0 ).ports( 1 ); } },
      { "a sub-interface comes", [ & ] { sw.subIntf( subIntf ); } },
      { "it has another name",
         [ & ] {
            sw.change( [ & ] { sw.status()->intfIdIs( sw.status()->systemPhyPortId( subIntf ), "Ethernet0/1.8" ); } );
         } },
      { "two ports swap their queues",
         [ & ] {
            sw.change( [ & ] {
               map( port, [ & ]( auto & its ) { its.intfId = other; } );
               map( otherPort, [ & ]( auto & its ) { its.intfId = intf; } );
            } );
         } },
      { "one port is another interface's, too",
         [ & ] { sw.change( [ & ] { map( port, [ & ]( auto & its ) { its.intfId = intf; } ); } ); } },
      { "and no longer",
         [ & ] { sw.change( [ & ] { map( otherPort, [ & ]( auto & its ) { its.intfId = other; } ); } ); } },
      { "a port has fewer queues",
         [ & ] {
            sw.change( [ & ] {
               map( port, []( auto & its ) {
                  its.numVoqs = 4;
                  its.numQPairs = 2;
               } );
            } );
         } },
      { "a port goes", [ & ] { sw.change( [ & ] { gone = mapping->portTmMapDel( port ); } ); } },
      { "all are told anew, and it is there again",
         [ & ] {
            sw.change( [ & ] {
               // The copy is taken first, since the mapping is emptied before it is filled again.
               // The removed port joins it, so one port alone differs in the end.
               std::map<Hardware::Kora::SystemPhyPortId, KoraTm::PortTmMap> all{ { port, gone } };
               for( auto const & [ id, its ] : mapping->portTmMap() )
                  all[ id ] = its;
               mapping->portTmMapDelAll();
               for( auto const & [ id, its ] : all )
                  mapping->portTmMapIs( id, its );
            } );
         } },
      { "a class gets another queue meanwhile",
         [ & ] {
            sw.change( [ & ] {
               // 3 and 7 have the same two low bits, by which classes on one queue are told apart.
               tcMapping->isAmbiguousTcIs( 3, true );
               tcMapping->isAmbiguousTcIs( 7, true );
               tcMapping->mappingVersionNumberInc( 1 );
            } );
         } },
      { "the card is pulled",
         [ & ] {
            sw.pull( 0 );
            sw.change( [] {} ); // what its chips were was told until after the map
         } },
      { "another one comes", [ & ] { sw.card( 0, Sim::JerichoB0 ).ports( 3 ); } },
   };
   for( auto const & [ name, happens ] : changes ) {
      SCOPED_TRACE( name );
      auto const before = rows();
      happens();
      auto const followed = rows();
      EXPECT_NE( followed, before );
      start();
      // The restarted object builds its rows from the whole map, the former one from the
      // differences, and both have to agree.
      EXPECT_EQ( rows(), followed );
   }
}

TEST_F( QueueCounters, countWhileOthersAreAtWorkOnTheMaps ) {
   sw.change( [ & ] {
      // The maps are unfinished here, so the records may have to wait, but after the change they
      // have to be there in full.
      count( IngressVoq_, 3, 1, voqDrops, 10, 1280 );
      count( EgressQueue_, 0, 0, 0x202d, 5, 340 );
   } );
   EXPECT_EQ( discards->discardCounter( intf ), 15u );
   EXPECT_EQ( table->intfQueueCounter( intf ).intfQueueStat[ 4 ].pktsDropped, 10u );
   EXPECT_EQ( lagTotals(), ( std::vector<U64>{ 10, 0, 5, 0 } ) );
}

// Half-changed maps lack some ports.
TEST_F( QueueCounters, countForPortsThatAreMissingMeanwhile ) {
   using namespace Hardware::Kora;
   sw.card( 2, Sim::AradB1 ).ports( 1 ); // whose queues are counted by port, others' by queue pair
   IntfId const byPort = "Ethernet2/1";
   discards->discardCounterIs( byPort, 0 );
   KoraTm::PortTmMap const port = sw.port( byPort );
   PortMap const place{ port.fapId, port.fapPortId };
   EgressQueueCrpsIndex index( majorArad_ );
   index.fapPortIs( port.fapPortId );
   index.admissionResultIs( CrpsCounters::AdmissionResult( 1 ) );
   auto const mapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   // The entries go, records arrive, and the entries are back before the change ends. So a record
   // must not be given up because its port is missing at that moment.
   sw.change( [ & ] {
      auto const id = sw.status()->systemPhyPortId( intf );
      auto const its = mapping->portTmMapDel( id );
      auto const chip = mapping->fapTmMapDel( 0 );
      sw.status()->portMapToIntfIdDel( place );
      count( EgressQueue_, 0, 0, 0x202d, 5, 340 );
      count( EgressQueue_, port.fapId, port.coreId, index.entryAddr(), 7, 640 );
      mapping->portTmMapIs( id, its );
      mapping->fapTmMapIs( 0, chip );
      sw.status()->portMapToIntfIdIs( place, byPort );
   } );
   EXPECT_EQ( discards->discardCounter( intf ), 5u );
   EXPECT_EQ( discards->discardCounter( byPort ), 7u );
}

// Whatever a chip tells and other agents have mapped costs no more than the record.
TEST_F( QueueCounters, recordsOfNothingKnownAreDropped ) {
   auto const mapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   U32 const voqs = sw.status()->totalVoqs();
   // With two addresses to a VOQ this is the first one past the last VOQ.
   count( IngressVoq_, 0, 0, 2 * voqs, 1, 64 );
   count( EgressQueue_, 0, 0, 1 << 14, 1, 64 );
   count( EgressQueue_, 2, 0, 1 << 20, 1, 64 );
   count( IngressVoq_, 0, 0, voqDrops - 1, 1, 64 );
   for( auto const & odd : { KoraTm::VoqMap{ "", 4, true }, KoraTm::VoqMap{ intf, 9, true } } ) {
      // 457 / 2 is VOQ 228, so the drops below meet this odd entry; the second has class 9, above
      // the highest, 7.
      mapping->voqMapIs( voqDrops / 2, odd );
      mapping->tmMapVersionNumberInc( 1 );
      count( IngressVoq_, 0, 0, voqDrops, 1, 64 );
   }
   count( EgressQueue_, 7, 0, 1, 1, 64 ); // no such FAP
   count( EgressQueue_, 0, 0, 500 << 3 | 1, 1, 64 );

   auto const port = sw.status()->systemPhyPortId( intf );
   auto portTmMap = sw.port( intf );
   count( EgressQueue_, 0, 0, 5 << 3 | 2 << 1 | 1, 1, 64 );
   // Queue pair 5 now lies outside the port, so the second of two equal records is dropped and the
   // count stays at 1.
   portTmMap.numQPairs = 1; // it is known under queue pair 5
   mapping->portTmMapIs( port, portTmMap );
   mapping->tmMapVersionNumberInc( 1 );
   count( EgressQueue_, 0, 0, 5 << 3 | 2 << 1 | 1, 1, 64 );
   EXPECT_EQ( discards->discardCounter( intf ), 1u );
}

TEST_F( QueueCounters, portChannelsComeAndGo ) {
   IntfId const other = "Port-Channel2";
   auto const keys = [ & ] {
      return std::array{ tables()->ingressLagVoqCountersCurrentTable()->ingressVoqCountersEntry().size(),
         tables()->ingressLagVoqCountersSnapshotTable()->ingressVoqCountersEntry().size(),
         tables()->egressLagQueueCountersCurrentTable()->egressQueueCountersEntry().size(),
         tables()->egressLagQueueCountersSnapshotTable()->egressQueueCountersEntry().size() };
   };
   // One port-channel takes 8 keys on the way in and 24 on the way out, alike in current and
   // snapshot tables. A second one doubles them.
   EXPECT_EQ( keys(), ( std::array{ 8u, 8u, 24u, 24u } ) );
   count( IngressVoq_, 3, 1, voqDrops, 10, 1280 );
   requests->requestIs( "Ethernet0/1" ); // its own queues
   EXPECT_EQ( lagTotals(), ( std::vector<U64>{ 10, 0, 0, 0 } ) );
   requests->requestIs( lag.stringValue() );
   requests->requestIs( "" );
   count( IngressVoq_, 3, 1, voqDrops, 3, 192 );
   start();
   // 13 in all and 10 at the clear leave 3 to show, and the restart keeps both.
   EXPECT_EQ( lagTotals(), ( std::vector<U64>{ 13, 10, 0, 0 } ) );

   lags->intfConfigIs( other, make<Interface::EthPhyIntfConfig>() );
   EXPECT_EQ( keys(), ( std::array{ 16u, 16u, 48u, 48u } ) );
   sm = nullptr;
   // Removed while nobody watches, so the new object has to find the keys without a port-channel
   // by itself.
   lagsIs( false );
   start();
   EXPECT_EQ( keys(), ( std::array{ 8u, 8u, 24u, 24u } ) );
   lagsIs( true );
   // It comes back from 0 and doesn't inherit the 13 and 10.
   EXPECT_EQ( lagTotals(), ( std::vector<U64>( 4 ) ) );
}

// A class without a queue is none of another port's.
TEST_F( QueueCounters, classesGetTheirQueuesLater ) {
   auto const entries = [ & ] {
      return tables()->egressQueueCountersCurrentTable()->egressQueueCountersMap().size();
   };
   U32 const all = entries();
   tcMapping->tcToTxQueueDel( 7 );
   tcMapping->mappingVersionNumberInc( 1 );
   EXPECT_EQ( entries(), all - 4 ) << "two ports, unicast and multicast";
   tcMapping->tcToTxQueueIs( 7, 7 );
   tcMapping->mappingVersionNumberInc( 1 );
   EXPECT_EQ( entries(), all );
   auto const tmMapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
   // An invalid map says nothing about the queues, so the rows have to stay as they are until it
   // is valid again.
   tmMapping->tmMapValidIs( false ); // others are at work on it
   tcMapping->mappingVersionNumberInc( 1 );
   EXPECT_EQ( entries(), all );
}

} // namespace
