/*
 * Checks how counter memory is given to sources, kept, cleared and shared between accessors, and
 * how the queue-counter tables are mounted. The fixture publishes allocations in engines_, and an
 * accessor takes them up either when it is made or when setupCrpsMem() is called. Two accessors
 * made by one test stand for two agents, as they meet only in the shared memory and the fixture's
 * entities. Most tests write marks through current() or snapshot(), do one operation and read the
 * marks again.
 */
#include "queue/CounterEngineAccessor.h"

#include "flexcounters/FlexCounters.h"
#include "plinx/Mount.h"
#include "queue/QueueCountersTables.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

using namespace Hardware::Kora;
using Counters::CrpsSource;
using KoraCounters::CounterEngineAccessor;
using KoraCounters::doTakeSnapshot;

namespace {

// Runs during static initialisation, before the first test. The last argument 0 keeps a value that
// the environment already has, and setenv returns 0 then too, so the constant is false only if the
// call fails.
bool const simulated = setenv( "SIMULATION_VMID", "1", 0 ) == 0; // before anybody asks

// Indexes 0 to 3 are used below, one more than this number says, so loops and tables that cover
// everything take faps + 1 = 4 of them.
constexpr U32 faps = 3; // FAP 1 has one core, FAP 2 is not there
constexpr CrpsSource egressQueue{ Counters::egressQueue_, 0 };
constexpr CrpsSource ingressVoq{ Counters::ingressVoq_, 1 };

class CounterEngineAccessorTest : public testing::Test {
 protected:
   CounterEngineAccessorTest() {
      for( FapRevMajor const major : { majorJericho_, majorJericho2_, majorJericho2c_ } )
         status_->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
      status_->maxFapsInSystemIs( faps );
      status_->maxNumCoresPerFapIs( 2 );
      status_->maxPortChannelsIs( 2 );
      status_->fapRevisionIs( 0, FapRevision::fapRevJericho2B0() );
      status_->fapRevisionIs( 1, FapRevision::fapRevJericho2cA0() );
      status_->fapNumCoresIs( 0, 2 );
      status_->fapNumCoresIs( 1, 1 );
   }

   // Makes a new accessor each time, over the same status, engines and entities. Tests use a
   // second call as an agent that starts later.
   Vek::Ptr<CounterEngineAccessor> accessor() const {
      return Vek::make<CounterEngineAccessor>( status_, nullptr, nullptr, engines_, entities_, true );
   }

   // Only publishes the allocation. An accessor that exists already learns of it through
   // setupCrpsMem(), while one made afterwards finds it by itself.
   void allocate( SourceAndFapType const & key, std::initializer_list<FlexCounters::FeatureId> features ) const {
      auto const allocation = Vek::make<CrpsSourceAllocationInfo>( key );
      for( FlexCounters::FeatureId const feature : features )
         allocation->featureIdIs( feature );
      engines_->sourceAllocationInfoIs( allocation );
   }

   // The n-th word of a core.
   static U64 & current(
      Vek::Ptr<CounterEngineAccessor> const & accessor, CrpsSource const & source, U32 fap, U32 core, U32 word ) {
      return word_( accessor->currentShmemPtr( { fap, source } ), source, core, word );
   }

   static U64 & snapshot(
      Vek::Ptr<CounterEngineAccessor> const & accessor, CrpsSource const & source, U32 fap, U32 core, U32 word ) {
      return word_( accessor->snapshotShmemPtr( { fap, source } ), source, core, word );
   }

   // Taken from Jericho2 for every FAP, whatever its own family, because the cores lie at the same
   // distance in each buffer.
   static U32 words( CrpsSource const & source ) {
      return CrpsCounters::crpsCountersFactory( majorJericho2_ )->numCounters( source );
   }

   // Members are built in the order of their declaration and destroyed in reverse, so the root is
   // there before the entities and outlives them.
   SharedRoot const root_;
   Vek::Ptr<Status> const status_ = Vek::make<Status>( "kora" );
   Vek::Ptr<CounterEngineStatus> const engines_ = Vek::make<CounterEngineStatus>( "status" );
   Vek::Ptr<Keldo::EntityManager> const entities_ = Vek::make<Keldo::EntityManager>();

 private:
   static U64 & word_( void * buffer, CrpsSource const & source, U32 core, U32 word ) {
      // The cores lie one after the other: word 8 of core 1 is at words( source ) + 8. The buffer
      // must not be null, so ask only for sources that have memory.
      return static_cast<U64 *>( buffer )[ core * words( source ) + word ];
   }
};

} // namespace

TEST_F( CounterEngineAccessorTest, givesMemoryToSourcesThatNeedIt ) {
   using namespace FlexCounters;
   // The order matters, as memory belongs to a source and not to a family. { 5, 0 } is tried on
   // Jericho first, where it needs none; after the Jericho2 case the same question would find
   // memory.
   struct {
      SourceAndFapType key;
      std::initializer_list<FeatureId> features;
      bool memory;
   } const cases[] = {
      { { ingressVoq, fapTypeJericho2_ }, { IngressVoq_ }, true },
      { { { 4, 8 }, fapTypeJericho2_ }, { SubIntfL3Ingress_, VlanIngress_ }, false },
      { { { 5, 0 }, fapTypeJericho_ }, { Acl15_ }, false },
      { { { 5, 0 }, fapTypeJericho2_ }, { Acl15_ }, true },
      { { egressQueue, fapTypeJericho2_ }, { EgressAclDrop_, EgressEcn_ }, true },
   };
   auto const accessor = this->accessor();
   for( auto const & [ key, features, memory ] : cases ) {
      allocate( key, features );
      accessor->setupCrpsMem( key );
      EXPECT_EQ( accessor->shmemAccessorHas( key.crpsSource ), memory ) << key;
      EXPECT_EQ( accessor->sourceAllocationInfoPtr( key ), engines_->sourceAllocationInfo( key ) ) << key;
   }
   // Source, family and feature must all match: the second query has the wrong feature, the third
   // the wrong family.
   EXPECT_TRUE( accessor->counterEngineConfigured( egressQueue, fapTypeJericho2_, EgressEcn_ ) );
   EXPECT_FALSE( accessor->counterEngineConfigured( egressQueue, fapTypeJericho2_, IngressVoq_ ) );
   EXPECT_FALSE( accessor->counterEngineConfigured( egressQueue, fapTypeJericho_, EgressEcn_ ) );
   // Three of the five cases need memory, and a fresh accessor must arrive at them from the
   // published allocations alone.
   EXPECT_EQ( this->accessor()->shmemAccessors(), 3u ) << "an agent that starts later finds the same";
}

TEST_F( CounterEngineAccessorTest, aSecondSetUpKeepsTheAddressesThatOthersHold ) {
   allocate( { egressQueue, fapTypeJericho2_ }, { FlexCounters::EgressQueue_ } );
   auto const its = accessor();
   // A reference straight into the shared memory. If the second set-up mapped it elsewhere, the 7
   // written through this one wouldn't be seen by the new lookup.
   U64 & held = current( its, egressQueue, 0, 0, 5 );
   auto const memory = its->shmemAccessor( egressQueue );
   EXPECT_EQ( its->setupShmemAccessor( egressQueue ), memory );
   held = 7;
   EXPECT_EQ( current( its, egressQueue, 0, 0, 5 ), 7 );
}

TEST_F( CounterEngineAccessorTest, keepsCountsWhileAnyFamilyCounts ) {
   SourceAndFapType const newer{ egressQueue, fapTypeJericho2_ }, older{ egressQueue, fapTypeJericho_ };
   allocate( newer, { FlexCounters::EgressAclDrop_ } );
   allocate( older, { FlexCounters::EgressAclDrop_ } );
   auto const accessor = this->accessor();
   auto const memory = accessor->shmemAccessor( egressQueue );
   // Marks the memory, so that a later check can tell the same memory from one that was cleared or
   // made anew.
   current( accessor, egressQueue, 0, 1, 8 ) = 70;

   // Both families share one memory for the source. Jericho lets go of it here while Jericho2
   // still counts, so it has to stay.
   engines_->sourceAllocationInfoDel( older );
   accessor->cleanupCrpsMem( older );
   EXPECT_EQ( accessor->shmemAccessor( egressQueue ), memory );

   // A publication takes a changed allocation out before the new one comes in.
   engines_->featuresValidIs( false );
   // The source has no allocation at all for a moment, but featuresValid is false, so the clean-up
   // may not give the memory away yet. Setting the source up again before it turns true keeps both
   // the address and the 70.
   engines_->sourceAllocationInfoDel( newer );
   accessor->cleanupCrpsMem( newer );
   allocate( newer, { FlexCounters::EgressAclDrop_, FlexCounters::EgressEcn_ } );
   accessor->setupCrpsMem( newer );
   engines_->featuresValidIs( true );
   EXPECT_EQ( accessor->shmemAccessor( egressQueue ), memory );
   EXPECT_EQ( current( accessor, egressQueue, 0, 1, 8 ), 70u );

   // The same removal, but nothing comes in before the features are valid again, so now the memory
   // has to go. A later set-up starts from 0.
   engines_->featuresValidIs( false );
   engines_->sourceAllocationInfoDel( newer );
   accessor->cleanupCrpsMem( newer );
   engines_->featuresValidIs( true );
   EXPECT_FALSE( accessor->shmemAccessorHas( egressQueue ) );
   EXPECT_EQ( accessor->currentShmemPtr( { 0, egressQueue } ), nullptr );
   allocate( newer, { FlexCounters::EgressAclDrop_ } );
   accessor->setupCrpsMem( newer );
   EXPECT_EQ( current( accessor, egressQueue, 0, 1, 8 ), 0u ) << "counts of an earlier life";
}

// The agent has died, and others have done without the source since.
TEST_F( CounterEngineAccessorTest, sourcesBeginAtZeroWhoeverHadThemBefore ) {
   SourceAndFapType const its{ egressQueue, fapTypeJericho2_ }, other{ ingressVoq, fapTypeJericho2_ };
   for( auto const & key : { its, other } )
      allocate( key, { FlexCounters::EgressAclDrop_ } );
   engines_->featuresValidIs( true );
   {
      // Lives only in this block. Its counts of 70 stay behind in the shared memory for the next
      // accessor to find.
      auto const dead = accessor();
      current( dead, egressQueue, 0, 1, 8 ) = current( dead, ingressVoq, 0, 1, 8 ) = 70;
   }
   // Taken out while there is no accessor, so nobody cleans up. The next one must notice that the
   // source has no allocation and drop its old counts.
   engines_->sourceAllocationInfoDel( its );
   std::filesystem::path const notes = VekSharedMem::RootPath( "crpsCounters", false ) + "/egressQueue0-notes";
   // The temporary stream is closed at the end of the statement, so the file is complete before
   // the accessor is made. Its name begins like the source's, and it must survive the clean-up all
   // the same.
   std::ofstream( notes ) << "mine";
   auto const accessor = this->accessor();
   EXPECT_TRUE( std::filesystem::exists( notes ) );
   allocate( its, { FlexCounters::EgressAclDrop_ } );
   accessor->setupCrpsMem( its );
   EXPECT_EQ( current( accessor, egressQueue, 0, 1, 8 ), 0u );
   EXPECT_EQ( current( accessor, ingressVoq, 0, 1, 8 ), 70u );
}

// Clearing means copying the current value to the snapshot. Each mark is 5 in the current memory
// and 1 in the snapshot, so a cleared word reads 5 afterwards and an untouched one still 1.
TEST_F( CounterEngineAccessorTest, clearsWhatWasAskedForAndNoMore ) {
   allocate( { ingressVoq, fapTypeJericho2_ }, { FlexCounters::IngressVoq_ } );
   U32 const last = words( ingressVoq ) - 1;
   // A core of 3 stands for all cores, and words and FAPs that don't exist are passed over. In the
   // case that wraps, 10 + 4294967290 gives 4 in 32 bits; an end computed that way would lie
   // before the first word and clear nothing, but word 10 must be cleared.
   struct {
      char const * what;
      U32 fap, first, count, numFaps;
      LocalCoreId core;
      std::set<std::array<U32, 3>> cleared; // of the words { FAP, core, word } that have counted
   } const cases[] = {
      { "everything", 0, 0, ~0u, faps + 1, 3,
         { { 0, 0, 9 }, { 0, 0, 10 }, { 0, 1, 10 }, { 0, 1, last }, { 1, 0, 10 }, { 3, 1, 10 } } },
      { "one word", 0, 10, 1, 1, 3, { { 0, 0, 10 }, { 0, 1, 10 } } },
      { "one core", 0, 10, 1, 4, 1, { { 0, 1, 10 }, { 3, 1, 10 } } },
      { "a core that is not there", 1, 0, 100, 1, 1, {} },
      { "an end that wraps", 0, 10, ~0u - 5, 1, 0, { { 0, 0, 10 } } },
      { "beyond the end", 0, last + 1, 1, 4, 3, {} },
      { "no FAP", 0, 0, 100, 0, 3, {} },
   };
   auto const accessor = this->accessor();
   // Two of these are never cleared: core 1 of FAP 1, which has one core, and FAP 2, which is
   // absent. FAP 3 is cleared although it has no revision.
   std::array<U32, 3> const counted[] = { { 0, 0, 9 }, { 0, 0, 10 }, { 0, 1, 10 }, { 0, 1, last }, { 1, 0, 10 },
      { 1, 1, 10 }, { 2, 0, 10 }, { 3, 1, 10 } };
   for( auto const & its : cases ) {
      // Sets all marks again before each case, so that no case sees what the former one cleared.
      for( auto const & [ fap, core, word ] : counted ) {
         current( accessor, ingressVoq, fap, core, word ) = 5;
         snapshot( accessor, ingressVoq, fap, core, word ) = 1;
      }
      doTakeSnapshot( accessor, ingressVoq, its.fap, its.first, its.count, its.numFaps, its.core );
      for( auto const & word : counted )
         EXPECT_EQ( snapshot( accessor, ingressVoq, word[ 0 ], word[ 1 ], word[ 2 ] ),
            its.cleared.contains( word ) ? 5u : 1u )
            << its.what << ": FAP " << word[ 0 ] << " core " << word[ 1 ] << " word " << word[ 2 ];
   }
   doTakeSnapshot( accessor, egressQueue, 0, 0, 1, 1, 3 ); // has no memory
   // The range of FAPs is checked even for a source without memory: starting at 0, four of them
   // end at 4, which is above 3.
   EXPECT_DEATH( doTakeSnapshot( accessor, egressQueue, 0, 0, 1, faps + 1, 3 ), "maxFapInSys: 3, endFap: 4" );
}

TEST_F( CounterEngineAccessorTest, aCardThatGoesTakesItsCountsAlone ) {
   allocate( { ingressVoq, fapTypeJericho2_ }, { FlexCounters::IngressVoq_ } );
   auto const accessor = this->accessor();
   U32 const last = words( ingressVoq ) - 1;
   // Marks the first word of core 0 and the last of core 1, the two ends of each buffer. Clearing
   // FAP 1 one word too far would hit the marks of FAP 0 or FAP 2.
   for( U32 fap = 0; fap <= 2; ++fap )
      for( auto const & [ core, word ] : { std::pair( 0u, 0u ), std::pair( 1u, last ) } )
         current( accessor, ingressVoq, fap, core, word ) = snapshot( accessor, ingressVoq, fap, core, word ) = 5;
   accessor->zeroCounters( { 1, ingressVoq } );
   accessor->zeroCounters( { 1, egressQueue } ); // has no memory
   for( U32 fap = 0; fap <= 2; ++fap )
      for( auto const & [ core, word ] : { std::pair( 0u, 0u ), std::pair( 1u, last ) } ) {
         EXPECT_EQ( current( accessor, ingressVoq, fap, core, word ), fap == 1 ? 0u : 5u ) << fap;
         EXPECT_EQ( snapshot( accessor, ingressVoq, fap, core, word ), fap == 1 ? 0u : 5u ) << fap;
      }
}

TEST_F( CounterEngineAccessorTest, simulationsStartOver ) {
   ASSERT_TRUE( simulated );
   allocate( { ingressVoq, fapTypeJericho2_ }, { FlexCounters::IngressVoq_ } );
   auto const accessor = this->accessor();
   // The highest index and the second core, so that clearing only the chips that are present would
   // be noticed.
   current( accessor, ingressVoq, faps, 1, 7 ) = 5;
   auto const queues = accessor->queueCountersTables()->egressSnapshotMem( faps );
   queues->queueCounterIs( 100, 5 );
   accessor->clearMem();
   EXPECT_EQ( current( accessor, ingressVoq, faps, 1, 7 ), 0u );
   EXPECT_EQ( queues->queueCounter( 100 ), 0u );
   // The table was fetched before clearMem() and must still be usable after it, not just empty.
   queues->queueCounterIs( 100, 6 );
   EXPECT_EQ( queues->queueCounter( 100 ), 6u );
}

// The queue-counter feature mounts the tables when it is switched on, and unmounts them when it is switched off.
TEST_F( CounterEngineAccessorTest, readsQueueCountersWhetherTheirFeatureIsOnOrOff ) {
   // Fetched before the feature has mounted anything, and used unchanged to the end. It has to see
   // all that is written later through other mounts.
   auto const read = accessor()->queueCountersTables();
   auto written = KoraCounters::mountQueueCountersTables( status_, entities_, true );
   EXPECT_EQ( written->ingressCurrentMems(), faps + 1 );
   KoraCounters::IngressVoqKey const voq{ 0, "Ethernet1", 3 };
   written->ingressVoqCountersCurrentTable()->ingressVoqCountersMapIs( { voq, 12, 2 } );
   written->ingressLagVoqCountersSnapshotTable()->ingressVoqCountersEntryIs( { { "Port-Channel1", 1 }, 4, 3, 2, 1 } );
   written->egressCurrentMem( faps )->queueCounterIs( 12, 70 );

   // The writer goes away altogether, but what it wrote must stay readable through the tables
   // fetched earlier.
   KoraCounters::unmountQueueCountersTables( status_, entities_ );
   written = nullptr;
   EXPECT_EQ( read->ingressVoqCountersCurrentTable()->ingressVoqCountersMap( voq ).index, 12u );
   EXPECT_EQ(
      read->ingressLagVoqCountersSnapshotTable()->ingressVoqCountersEntry( { "Port-Channel1", 1 } ).byteEnq, 3u );
   EXPECT_EQ( read->egressCurrentMem( faps )->queueCounter( 12 ), 70u );

   written = KoraCounters::mountQueueCountersTables( status_, entities_, true );
   // Gives 71 only if the new mount has found the 70 written before the unmount; fresh memory
   // would give 1.
   written->egressCurrentMem( faps )->queueCounterInc( 12, 1 );
   written->egressQueueCountersCurrentTable()->egressQueueCountersMapIs( { { 0, 1, "Ethernet1", 1, 15 }, 16, 2 } );
   EXPECT_EQ( read->egressCurrentMem( faps )->queueCounter( 12 ), 71u );
   EXPECT_EQ( read->egressQueueCountersCurrentTable()->egressQueueCountersMap().size(), 1u );

   // Its own entity manager shares no entities with the mounts above, so the 71 can reach it only
   // through the shared memory.
   auto const other = KoraCounters::mountQueueCountersTables( status_, Vek::make<Keldo::EntityManager>(), false );
   EXPECT_EQ( other->egressCurrentMem( faps )->queueCounter( 12 ), 71u ) << "as another process reads it";
}

TEST_F( CounterEngineAccessorTest, doesNotTakeAnotherTableForAnArray ) {
   // Puts a table of another type under the name of a counter array first. The mount must then end
   // the process rather than read that table's memory as counters.
   VekPlinx::Mount( entities_ )
      .doMount( CrpsCounters::counterTableName( CrpsCounters::current_, 0, FlexCounters::IngressVoq_ ),
         Vek::type<KoraCounters::IngressVoqCountersTable>(), VekPlinx::MountInfo( VekPlinx::writer ) );
   EXPECT_DEATH( KoraCounters::mountQueueCountersTables( status_, entities_, true ), "queueCountersMem" );
}
