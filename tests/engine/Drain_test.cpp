/*
 * Follows counter records from the chip's FIFOs through a ring in host memory to the recorder, and
 * checks which of them are counted when something goes wrong on the way. The tests count on the
 * chip, flush so that records are written, poll, and compare the recorder's sums with what was
 * sent. Between these steps they make accesses fail, restart the channel, exchange the card, or
 * end the agent and start another. An index map file carries the agent's place in the ring over to
 * a successor if the agent is killed.
 */
#include "flexcounters/FlexCounters.h"
#include "plinx/Mem.h"
#include "tests/engine/EngineTest.h"

#include <csignal>
#include <filesystem>
#include <sys/wait.h>

using namespace FlexCounters;
using namespace Hardware::Kora;
using Sim::Chip;
using Sim::CounterProcessor;
using Map = Hardware::CmicRegisterMap;

namespace KoraCounters {
namespace {

struct Drain : EngineTest {
   // Hides the base's start() and puts in the card first, with engine 3 counting for VlanIngress_
   // in 4096 counters. Tests that need another set-up fill in card, if they use it, and call
   // EngineTest::start(). After a pull it can be called again, and card then points to the
   // successor.
   void start( FapRevision revision = Sim::Jericho2B0 ) {
      card = &sw.card( 3, revision );
      allocate( *card, flex, VlanIngress_, { 3 }, 4096 );
      EngineTest::start();
   }

   // Needs card, which is null until start() or the test itself has set it.
   Chip & chip() const { return *card->chip(); }

   // The flush ends the record, so two calls for one address leave two records in the ring, both
   // in the FIFO of core 0.
   void count( U32 address, U64 packets, U64 bytes ) {
      chip().count( { flex, { 0, 3 }, address }, bytes, packets );
      chip().flush();
   }

   std::filesystem::path indexMap() const {
      return std::filesystem::path( VekSharedMem::RootPath( "KoraQueueCounters", false ) )
         / Vek::format( "indexMap-fap%02d-fifo00", card->fap() );
   }

   Sim::Card * card = nullptr;
};

TEST_F( Drain, recordsOfOneCounterAreOneCall ) {
   start();
   count( 7, 100, 6400 );
   count( 7, 23, 1472 );
   U32 const polls = pollStatus->pollCount();
   poll();
   // The two records are summed before the hand-over: 100 + 23 packets and 6400 + 1472 bytes go
   // out in one call.
   EXPECT_EQ( recorder->calls, 1 );
   EXPECT_EQ(
      recorder->counts, ( std::map<Counted, Counts>{ { { VlanIngress_, card->fap(), 0, 7 }, { 123, 7872 } } } ) );
   EXPECT_EQ( chip().fifo( 0 ).read( Map::validEntriesOffset ), 0 );
   EXPECT_EQ( fifo( *card ).buffIndex(), 2 );
   EXPECT_EQ( std::filesystem::file_size( indexMap() ), 12 );
   EXPECT_EQ( pollStatus->pollCount(), polls + 1 );
   auto const & statistics = fifo( *card ).statistics();
   EXPECT_EQ( statistics.totalEntriesRead, 2 );
   EXPECT_EQ( statistics.countersToReadLog[ 1 ], 1 );
   EXPECT_EQ( statistics.buffIndexAlign, 0 );
}

// Each way to store, on each family, at the largest addresses and counts. Sources have two blocks of engines.
TEST_F( Drain, allFamiliesAndStorageTypes ) {
   struct {
      CrpsSource source;
      FeatureId feature;
      CounterProcessor::Storage storage;
   } const ways[] = {
      { flex, VlanIngress_, CounterProcessor::packetsAndBytes },
      { { Counters::ingressVoq_, 0 }, MaxQueueSize_, CounterProcessor::maximum },
      { { Counters::ingressFlex_, 9 }, SflowAccel_, CounterProcessor::packetsOnly }, // there it adds up
   };
   U32 slot = 0;
   std::vector<Sim::Card *> cards;
   for( FapRevision const revision :
      { Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0, Sim::Jericho2B0, Sim::Jericho2cPlusA0 } )
      cards.push_back( &sw.card( slot++, revision ) );
   EngineTest::start();
   for( Sim::Card * const card : cards ) {
      SCOPED_TRACE( card->chip()->revision() );
      CrpsCounters const & geometry = geometryOf( *card );
      bool const isArad = card->chip()->revision().majorRev == majorArad_;
      U32 engine = 0;
      for( auto const & way : ways ) {
         if( isArad && way.storage == CounterProcessor::packetsOnly )
            continue;
         U32 const perCounter =
            geometry.entriesPerCounter( CrpsCounters::memoryStorageTypeForFeature( way.feature ) );
         allocate( *card, way.source, way.feature, { engine, engine + 4 }, 2 * geometry.crpsEntries() );
         card->chip()->counters().storageIs( way.source, way.storage );
         for( U32 i = 0; i != 500; ++i ) {
            U32 const core = below( geometry.maxNumCores() );
            // Picks one of the source's two blocks, which are four engines apart. Where cores have
            // engines of their own the core is added: the second way then uses 8 or 12 on core 0
            // and 9 or 13 on core 1.
            U32 const its = engine + 4 * below( 2 ) + ( geometry.sameCrpsIdOnAllCores() ? 0 : core );
            U32 const last = perCounter * geometry.crpsEntries() - 1;
            // The random shift spreads the sizes, from a single packet to 2 to the power of 31, so
            // that small counts mix with some that need several records.
            U64 const packets = 1 + ( below( 1u << 31 ) >> below( 30 ) );
            card->chip()->count( { way.source, { core, its }, last - below( 50 ) }, 64 * packets, packets );
         }
         engine += 8;
      }
      recorder->counts.clear();
      poll();
      // Counts that are wider than their record take several, and not all can carry a neighbour.
      EXPECT_EQ( recorder->counts, sent( *card ) );
   }
}

// The card vanishes at each access of the poll, for one access or for the rest of it, while its chips go on counting
// between the accesses.
TEST_F( Drain, nothingIsLostOrCountedTwiceWhenTheCardVanishes ) {
   card = &sw.card( 3, Sim::Jericho2B0, 2 );
   Sim::Card & other = sw.card( 5, Sim::Jericho2B0 );
   allocate( *card, flex, VlanIngress_, { 3 }, 4096 );
   allocate( other, flex, VlanIngress_, { 3 }, 4096 );
   EngineTest::start();
   poll();
   auto const traffic = [ & ]( Chip & its ) {
      for( U32 packets = below( 200 ); packets; --packets )
         its.count( { flex, { below( 2 ), 3 }, below( 4096 ) }, 64 );
      its.flush();
   };
   chip().accessHandler = [ & ] { traffic( chip() ); };

   struct sigaction own = {}, former, after;
   // The engine has to catch bus errors itself. One that gets through to this handler ends the
   // process, and with it the test. Afterwards the same handler must be in place, so the engine
   // has to restore what it found.
   own.sa_handler = []( int ) { _exit( 1 ); };
   sigaction( SIGBUS, &own, &former );
   U64 mostAccesses = 0;
   for( U32 round = 0; round != 2 * FifoEngine::hwsyncPollPeriod; ++round )
      for( Chip::Absence const absence : { Chip::busError, Chip::allOnes } )
         for( U64 const length : { U64( 1 ), Chip::forever } ) {
            U64 accesses = 0;
            // The bound comes from the poll just made, so the sweep goes on until it has passed
            // the last access of a poll.
            for( U64 pulled = 0; pulled <= accesses; ++pulled ) {
               SCOPED_TRACE( Vek::format( "access %d, absence %d, length %d", pulled, U32( absence ), length ) );
               traffic( *card->chip( 0 ) );
               traffic( *card->chip( 1 ) );
               traffic( *other.chip() );
               U32 const polls = pollStatus->pollCount();
               U64 const first = chip().accesses();
               chip().goneIs( first + pulled, length, absence );
               poll();
               accesses = chip().accesses() - first;
               mostAccesses = std::max( mostAccesses, accesses );
               chip().goneIs( 0, 0 );
               ASSERT_EQ( pollStatus->pollCount(), polls + 1 );
            }
         }
   // Guards the sweep itself: if polls made just a few accesses, the loop above would end early
   // and prove little.
   EXPECT_GE( mostAccesses, 10 ) << "two FIFOs with an alignment each";
   sigaction( SIGBUS, &former, &after );
   EXPECT_EQ( after.sa_handler, own.sa_handler );

   chip().accessHandler = nullptr;
   poll();
   poll();
   auto expected = sent( *card, 2 );
   // The cards have different FAP numbers, so merge finds no equal keys and leaves nothing behind.
   expected.merge( sent( other ) );
   EXPECT_EQ( recorder->counts, expected );
}

// An agent dies while it hands over, so that the chip never hears of what it has consumed; the next one dies later.
// Nothing of theirs is counted again, and the third goes on behind it.
TEST_F( Drain, anAgentGoesOnWhereTheOneBeforeWasKilled ) {
   card = &sw.card( 3, Sim::Jericho2B0 );
   allocate( *card, flex, VlanIngress_, { 3 }, 4096 );
   // Counted before the fork, so parent and child each have a chip with these two records. The
   // index map is a file, and the parent finds there what the child has written.
   count( 1, 1, 64 );
   count( 2, 1, 64 );
   pid_t const agent = fork(); // with a chip of its own
   if( !agent ) {
      // The child ends inside its first hand-over, with 0 if that is address 1. A 1 tells the
      // parent that it went differently.
      recorder->handler = []( U32 address ) { _exit( address == 1 ? 0 : 1 ); };
      EngineTest::start();
      _exit( 1 );
   }
   int exit = -1;
   waitpid( agent, &exit, 0 );
   ASSERT_EQ( exit, 0 );

   // The parent's chip still offers records 1 and 2. That both stay out, though the child didn't
   // get to hand over the second, shows that the place is saved before the hand-over.
   count( 3, 1, 64 );
   EngineTest::start();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { { VlanIngress_, card->fap(), 0, 3 }, { 1, 64 } } } ) );

   // An end in order deletes the file, so a copy is made while the agent runs and is put back once
   // it has ended.
   std::filesystem::path const saved = indexMap().string() + ".saved"; // as a kill leaves it
   std::filesystem::copy_file( indexMap(), saved );
   sm = nullptr;
   EXPECT_FALSE( std::filesystem::exists( indexMap() ) ) << "after an end in order";
   std::filesystem::rename( saved, indexMap() );
   recorder->counts.clear();
   count( 4, 1, 64 );
   EngineTest::start();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { { VlanIngress_, card->fap(), 0, 4 }, { 1, 64 } } } ) );
   EXPECT_EQ( fifo( *card ).buffIndex(), 4 );
   EXPECT_EQ( fifo( *card ).statistics().buffIndexAlign, 0 );
   EXPECT_EQ( fifo( *card ).statistics().genIdChanged, 0 );
}

TEST_F( Drain, fullRingsAndRestartedOnes ) {
   start();
   U32 const entries = CrpsCounters::hostmemEntries();
   allocate( *card, { Counters::ingressFlex_, 9 }, SviIngress_, { 4 }, 32768 );
   auto const countMany = [ & ]( U32 records ) {
      for( U32 address = 0; address != records; ++address )
         chip().count( { { Counters::ingressFlex_, 9 }, { 0, 4 }, address }, 64 );
      chip().flush();
   };
   // With N entries the read index goes from 0 to N - 10, is there again after a full round,
   // passes the end to 10, and comes to 17. The last step has 7 records more than the ring holds,
   // which is why a second poll follows.
   for( U32 const records : { entries - 10, entries, 20u, entries + 7 } ) {
      countMany( records );
      poll();
      poll();
      EXPECT_EQ( recorder->counts, sent( *card ) ) << records;
   }
   EXPECT_EQ( fifo( *card ).statistics().countersToReadLog[ 14 ], 2 );
   EXPECT_EQ( fifo( *card ).statistics().buffIndexAlign, 0 );

   for( U32 const records : { 5u, entries / 2 + 5, entries - 5 } ) { // the chip begins at the ring's start again
      auto const request = dmaConfig->fifoDmaFapConfig( card->fap() );
      // Both engines are disabled before one is enabled again, so that the channel has none in
      // between and starts anew. The agent's index is still where the former round ended, 17 at
      // first.
      for( U32 const engine : { 3, 4 } )
         request->crpsEnableDel( { 0, engine } );
      request->crpsEnableIs( { 0, 4 } );
      countMany( records );
      poll();
      EXPECT_EQ( recorder->counts, sent( *card ) ) << records;
   }
}

// The channel stops with records that nobody has read, and starts at the ring's first record again. Those behind the
// read index are of another time.
TEST_F( Drain, recordsFromBeforeARestartAreNotTakenForNewOnes ) {
   // In { 10, 5, 3 } the old records lie at 10 to 14 and the new ones at 0 to 2. In { 10, 5, 5 }
   // both are equally many, so their number gives no hint. In { 2, 5, 3 } old and new share
   // position 2, and in the last case the old ones run over the ring's end.
   struct {
      U32 readIndex, unread, written;
   } const cases[] = { { 10, 5, 3 }, { 10, 5, 5 }, { 10, 3, 5 }, { 2, 5, 3 },
      { CrpsCounters::hostmemEntries() - 2, 9, 5 } };
   start();
   // Unread old records have addresses from 0 and new ones from 100, so the recorder shows which
   // were taken. The modulo keeps within the 4096 counters when almost a whole ring is written.
   auto const countMany = [ & ]( U32 records, U32 first ) {
      for( U32 address = first; address != first + records; ++address )
         count( address % 4096, 1, 64 );
   };
   auto const request = dmaConfig->fifoDmaFapConfig( card->fap() );
   auto const restart = [ & ] {
      request->crpsEnableDel( { 0, 3 } );
      request->crpsEnableIs( { 0, 3 } );
   };
   for( auto const & c : cases ) {
      SCOPED_TRACE( c.readIndex );
      restart();
      countMany( c.readIndex, 0 );
      poll();
      ASSERT_EQ( fifo( *card ).buffIndex(), c.readIndex );
      countMany( c.unread, 0 );
      restart();
      countMany( c.written, 100 );
      recorder->counts.clear();
      // Runs a whole period, so that what is done once in hwsyncPollPeriod polls is included.
      for( U32 polls = FifoEngine::hwsyncPollPeriod; polls--; )
         poll();
      std::map<Counted, Counts> expected;
      for( U32 address = 100; address != 100 + c.written; ++address )
         expected[ { VlanIngress_, card->fap(), 0, address } ] = { 1, 64 };
      EXPECT_EQ( recorder->counts, expected );
   }
}

// One that was pulled has left records which nobody read. Its successor counts none of them, whatever access is lost.
TEST_F( Drain, unreadRecordsOfAPulledCardAreNobodys ) {
   // The number covers two things: its half is how many accesses go by before one is lost, 0 to
   // 23, and its last bit says whether the chip writes during the polls. For 7 that is 3 accesses
   // and a busy chip.
   for( U32 lost = 0; lost != 48; ++lost ) {
      SCOPED_TRACE( lost );
      bool const busy = lost % 2; // the successor writes whenever we look
      start();
      sm = nullptr;
      for( U32 record = 0; record != 50; ++record )
         count( record, 1, 64 );
      sw.pull( 3 );
      dmaConfig->fifoDmaFapConfigDelAll();
      start();
      recorder->counts.clear();
      for( U32 round = 0; round != 8; ++round ) {
         for( U32 address = 0; address != 3; ++address )
            count( address, 1, 64 );
         if( round == 1 )
            chip().goneIs( chip().accesses() + lost / 2, 1, Chip::allOnes );
         if( busy )
            chip().accessHandler = [ & ] { count( 3, 1, 64 ); };
         poll();
         chip().accessHandler = nullptr;
      }
      poll();
      poll();
      EXPECT_EQ( recorder->counts, sent( *card ) );
      sw.pull( 3 );
      dmaConfig->fifoDmaFapConfigDelAll();
      poll();
   }
}

// It writes whenever we look.
TEST_F( Drain, aBusyChipIsDrainedAllTheSame ) {
   start();
   U32 address = 0;
   // There is a new record at each access, so a reader that waited for the chip to stand still
   // would not finish.
   chip().accessHandler = [ & ] {
      chip().counters().count( { flex, { 0, 3 }, ++address % 4096 }, 64, 1 );
      chip().flush();
   };
   for( U32 round = 0; round != 50; ++round )
      poll();
   chip().accessHandler = nullptr;
   EXPECT_GT( recorder->calls, 100 );
   poll();
   poll();
   EXPECT_EQ( recorder->counts, sent( *card ) );
}

TEST_F( Drain, moreRecordsThanTheRingHoldsAreLeftAlone ) {
   start();
   count( 1, 1, 64 );
   // The ring can't hold that many, so nothing is handed over. Record 1 isn't made up for later,
   // and the next poll goes on with record 2.
   chip().fifo( 0 ).write( Map::validEntriesOffset, CrpsCounters::hostmemEntries() + 1 );
   poll();
   EXPECT_EQ( recorder->calls, 0 );
   count( 2, 1, 64 );
   poll();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { { VlanIngress_, card->fap(), 0, 2 }, { 1, 64 } } } ) );
}

// What no chip in order writes. The record behind it counts.
TEST_F( Drain, oddRecordsCostThemselves ) {
   // withValidBit is the part of the invalid records that lack the mark of invalidity, hence 1 and
   // 0 in the first row and 1 and 1 in the next four. Records without a count or of foreign
   // engines are passed over without being counted as invalid. One near overflow is noted and
   // still handed over.
   struct {
      char const * what;
      Sim::CounterRecord record;
      U32 invalid, withValidBit, nearOverflow, calls;
   } const cases[] = {
      { "marked as invalid", { 0x64, 0x640, 0x80180070 }, 1, 0, 0, 0 },
      { "with an error", { 0x64, 0x640, 0x20180070 }, 1, 1, 0, 0 },
      { "without packets", { 0, 0x640, 0x00180070 }, 1, 1, 0, 0 },
      { "without bytes", { 0x64, 0, 0x00180070 }, 1, 1, 0, 0 },
      { "behind the last counter", { 0x64, 0x640, 0x00190000 }, 1, 1, 0, 0 },
      { "without a count", { 0, 0, 0x00180070 }, 0, 0, 0, 0 },
      { "of an engine that counts for nobody", { 0x64, 0x640, 0x00200070 }, 0, 0, 0, 0 },
      { "of an engine that doesn't exist", { 0x64, 0x640, 0x01f80070 }, 0, 0, 0, 0 },
      { "near overflow", { 0x30000001, 0x640, 0x00180070 }, 0, 0, 1, 1 },
   };
   start();
   for( auto const & c : cases ) {
      SCOPED_TRACE( c.what );
      // This has to be a copy, as the statistics go on changing and after refers to the same
      // object.
      auto const before = fifo( *card ).statistics();
      recorder->calls = 0;
      ASSERT_TRUE( chip().fifo( 0 ).send( c.record ) );
      count( 9, 1, 64 );
      poll();
      auto const & after = fifo( *card ).statistics();
      EXPECT_EQ( after.invalidEntries - before.invalidEntries, c.invalid );
      EXPECT_EQ( after.invalidEntriesWithValidBit - before.invalidEntriesWithValidBit, c.withValidBit );
      EXPECT_EQ( after.nearOverflowCounters - before.nearOverflowCounters, c.nearOverflow );
      EXPECT_EQ( recorder->calls, c.calls + 1 );
   }
}

TEST_F( Drain, aCountThatItsFeatureCannotPlaceCostsItself ) {
   start();
   // The handler throws for 7, when the recorder has counted the call but not yet the sum. Hence
   // calls is 2 with one entry in counts, and the poll must go on to 8.
   recorder->handler = []( U32 address ) {
      if( address == 7 )
         throw Vek::RangeException( "there's no such object" );
   };
   count( 7, 1, 64 );
   count( 8, 1, 64 );
   poll();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { { VlanIngress_, card->fap(), 0, 8 }, { 1, 64 } } } ) );
   EXPECT_EQ( recorder->calls, 2 );
}

// Sources whose features have no tables of their own are counted in their memory too, core by core.
TEST_F( Drain, sourceMemory ) {
   start();
   CrpsSource const source{ Counters::egressTm_, 0 };
   allocate( *card, source, EgressQueue_, { 4 }, 8192 );
   // The poll sits in the loop's step, so it follows each of the two rounds. A round has 1 packet
   // at 8190 on core 0 and 2 at 8191 on core 1, which makes 2 and 4 in the end, with 200 bytes
   // each.
   for( U32 times = 2; times--; poll() )
      for( U32 const core : { 0, 1 } )
         chip().count( { source, { core, 4 }, 8190 + core }, 100, 1 + core );
   auto const * const memory =
      static_cast<Hardware::Kora::CounterEntry *>( accessor->currentShmemPtr( { card->fap(), source } ) );
   // Core 1 has its part behind the whole of core 0's, so its index is that part's size in entries
   // plus the address.
   U32 const perCore = geometryOf( *card ).countersMemSizePerCore( source ) / sizeof( Hardware::Kora::CounterEntry );
   EXPECT_EQ( memory[ 8190 ].count, 2 );
   EXPECT_EQ( memory[ 8190 ].second, 200 );
   EXPECT_EQ( memory[ perCore + 8191 ].count, 4 );
   EXPECT_EQ( memory[ perCore + 8191 ].second, 200 );
   EXPECT_EQ( recorder->counts, sent( *card ) );
}

// The records of a sampling engine run on: the newest says it all.
TEST_F( Drain, samplesReplaceOneAnother ) {
   start();
   CrpsSource const source{ Counters::sample_, 0 };
   allocate( *card, source, SflowAccel_, { 4 }, 256 );
   // The engine keeps a running total, so the three records say 5, 11 and 18. The newest alone
   // gives 18, where adding them up would give 34.
   for( U32 const packets : { 5, 6, 7 } ) {
      chip().count( { source, { 0, 4 }, 50 }, 0, packets );
      chip().flush();
   }
   poll();
   EXPECT_EQ( recorder->counts, ( std::map<Counted, Counts>{ { { SflowAccel_, card->fap(), 0, 50 }, { 18, 0 } } } ) );
}

} // namespace
} // namespace KoraCounters
