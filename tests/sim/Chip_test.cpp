/*
 * Checks that what a simulated chip counts arrives in host memory as records of the right layout,
 * and how the chip behaves when it is programmed wrongly or vanishes. A test calls make, then
 * start for one FIFO, then count; flush moves the counts into the ring, where validEntries and
 * record show them. make has to come before start, because it sets the chip and the record width
 * that start works with. The totals in sent() cover what has left as records, so comparing them
 * with the counts put in shows whether anything was lost. The last tests leave the ring aside and
 * use single accesses or execute.
 */
#include "sim/Chip.h"

#include "mem/Dmamem.h"
#include "plinx/Mem.h"
#include "schan/Command.h"

#include <gtest/gtest.h>

#include <csetjmp>
#include <csignal>
#include <cstring>
#include <filesystem>

using namespace Hardware;
using namespace Hardware::Kora;
using Sim::Chip;
using Sim::CountedAt;
using Sim::CounterRecord;
using Sim::Counts;
using Map = CmicRegisterMap;

namespace {

// Has to match the hostNumEntriesSelIs( 8 ) in start: the channel stops when it has filled this
// many entries.
constexpr U32 entries = 16384;

// A chip whose channels write into rings of our own, programmed as software does.
struct ChipTest : testing::Test {
   static void SetUpTestSuite() {
      // The process id keeps test runs that go on at the same time out of each other's files.
      folder = std::filesystem::temp_directory_path() / ( "chip-test-" + std::to_string( getpid() ) );
      Mem::rootIs( folder );
   }

   static void TearDownTestSuite() { std::filesystem::remove_all( folder ); }

   void make( FapRevision revision, U32 seed = 0 ) {
      chip = Vek::make<Chip>( revision, seed );
      chip->terminateOnHardwareRemovalIs( false );
      words = CrpsPrefetchHead::width( revision.chipType(), 0 );
   }

   // Also runs after tests that never called start, so freeing a name that was not allocated has
   // to be harmless here. start relies on the same when it frees before its first allocation.
   void TearDown() override { dmamem_free( "ring" ); }

   U32 read( U32 address ) {
      U32 value = 0;
      chip->read32( address, &value );
      return value;
   }

   // Gives the channel a new ring and sets up everything it needs before enabling it: the address
   // and command for reading the FIFO, the start of the ring and the size of a record. It can be
   // called again on a running channel.
   void start( U32 fifo ) {
      dmamem_free( "ring" );
      physical = dmamem_alloc_func( "ring", entries * words * 4, "", 0 );
      ring = static_cast<U32 *>( dmamem_ptr( physical ) );
      U32 address;
      U8 access, block;
      ChipType const type = chip->revision().chipType();
      CrpsPrefetchHead::getSchanAddress( type, static_cast<U8>( fifo ), address, access, block, 0, 0, 0 );
      chip->write32( map.schanAddr( 0, fifo ), address );
      chip->write32( map.schanCommand( 0, fifo ),
         SchanAccel::commandHeader( schanHeaderVersion( type ), SchanAccel::fifoRead, block, access, words ) );
      chip->write32( map.startAddrLo( 0, fifo ), physical );
      // The configuration is written once disabled and once enabled, since it is the change to
      // enabled that starts a channel afresh, with no valid entries. A channel that was already
      // running would otherwise see no change.
      config.enableIs( 0 );
      config.abortIs( 0 );
      config.beatCountIs( words );
      config.hostNumEntriesSelIs( 8 );
      chip->write32( map.config( 0, fifo ), *config.data() );
      config.enableIs( 1 );
      chip->write32( map.config( 0, fifo ), *config.data() );
   }

   CounterRecord record( U32 index ) const {
      // Zeroed first, because a family with narrower records fills just part of it and the
      // expected records have zeros in the rest.
      CounterRecord record{};
      std::memcpy( record.data(), ring + index * words, words * 4 );
      return record;
   }

   static inline std::filesystem::path folder;

   Vek::Ptr<Chip> chip;
   U32 words = 0;
   U32 physical = 0;
   U32 * ring = nullptr;
   Map const map;
   CmicFifoRdDmaCfg::WithStorage config{ chipTypeUnknown_ };
};

constexpr Counters::CrpsSource flex{ Counters::ingressFlex_, 8 };
constexpr Counters::CrpsSource queueSizes{ Counters::ingressVoq_, 0 };
constexpr Counters::CrpsSource samples{ Counters::sample_, 0 };

TEST_F( ChipTest, recordsOfEachFamily ) {
   // The same 0xab bytes and 5 packets are packed differently by each family. On Arad the packets
   // take 26 bits from bit 20 of the record, so the first word ends in 0x43211 with a 5 above it,
   // and the bytes follow as 0xab << 14 in the second word. On Jericho2 the packets take the low
   // 30 bits and the bytes come next: 0xab << 30 | 5 gives 0xc0000005 and 0x2a. Queue sizes fill
   // both words with the bytes alone, and samples carry just the packets.
   struct {
      FapRevision revision;
      Counters::CrpsSource source;
      U32 core, engine, address, fifo;
      U64 bytes, packets;
      CounterRecord record;
   } const cases[] = {
      { FapRevision::fapRevAradB1(), flex, 0, 7, 0x4321, 7, 0xab, 5, { 0x00543211, 0x002ac000, 0, 0 } },
      { FapRevision::fapRevJerichoA0(), flex, 1, 29, 0x2abc, 1, 0xab, 5, { 0x0002d579, 0x00055800, 0x000e8000, 0 } },
      { FapRevision::fapRevQumranAxB0(), flex, 0, 29, 0xabc, 0, 0xab, 5, { 0x0000b579, 0x00015600, 0x0003a000, 0 } },
      { FapRevision::fapRevJericho2B1(), flex, 1, 9, 0x5432, 1, 0xab, 5, { 0xc0000005, 0x2a, 0x024d4320, 0 } },
      { FapRevision::fapRevQumran2aB0(), queueSizes, 1, 9, 0x5432, 1, 0x123456789abcdef, 1,
         { 0x89abcdef, 0x01234567, 0x024d4320, 0 } },
      { FapRevision::fapRevJericho2cA1(), samples, 1, 9, 0x32, 1, 0, 5, { 5, 0, 0x02480320, 0 } },
   };
   for( auto const & c : cases ) {
      SCOPED_TRACE( Vek::text( c.revision ) );
      make( c.revision );
      start( c.fifo );
      chip->count( { c.source, { c.core, c.engine }, c.address }, c.bytes, c.packets );
      chip->flush();
      ASSERT_EQ( read( map.validEntries( 0, c.fifo ) ), 1 );
      EXPECT_EQ( record( 0 ), c.record );
   }
}

TEST_F( ChipTest, neighboursShareADoubleEntry ) {
   make( FapRevision::fapRevJerichoB0() );
   start( 0 );
   chip->counters().storageIs( flex, Sim::CounterProcessor::packetsOnly );
   // With packetsOnly one entry holds two counters, so addresses 0x5578 and 0x5579 share entry
   // 0x2abc. The even one goes into the lower half although it is counted second: 9 << 15 in the
   // first word, then 7 << 15 in the second.
   CountedAt const odd{ flex, { 0, 29 }, 2 * 0x2abc + 1 };
   CountedAt const even{ flex, { 0, 29 }, 2 * 0x2abc };
   chip->count( odd, 0, 7 );
   chip->count( even, 0, 9 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 0 ) ), 1 );
   EXPECT_EQ( record( 0 ), ( CounterRecord{ 0x0004d579, 0x00038000, 0x000e8000, 0 } ) );
   EXPECT_EQ( chip->counters().sent(), ( std::map<CountedAt, Counts>{ { even, { 9, 0 } }, { odd, { 7, 0 } } } ) );
}

TEST_F( ChipTest, runningSamplesWrapAtTheRecordsWidth ) {
   make( FapRevision::fapRevJericho2B0() );
   start( 0 );
   CountedAt const at{ samples, { 0, 0 }, 0 };
   // Fills the 34 bits that a sample has in its record. Samples run on after they are sent, so 3
   // more make 2^34 + 2, of which the record keeps 2.
   chip->count( at, 0, ( 1ull << 34 ) - 1 );
   chip->flush();
   chip->count( at, 0, 3 );
   chip->flush();
   EXPECT_EQ( record( 0 )[ 0 ], 0xffffffff );
   EXPECT_EQ( record( 0 )[ 1 ], 3 );
   EXPECT_EQ( record( 1 )[ 0 ], 2 );
   EXPECT_EQ( record( 1 )[ 1 ], 0 );
}

TEST_F( ChipTest, aFullRingLosesNothing ) {
   make( FapRevision::fapRevJericho2B0() );
   start( 1 );
   U32 const stat = map.stat( 0, 1 );
   // Each address gives one record, so there are 16394 for a ring of 16384 entries. The last 10
   // have to wait in the chip and must not count as sent.
   for( U32 address = 0; address != entries + 10; ++address )
      chip->count( { flex, { 1, address / 32768 }, address % 32768 }, 64 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 1 ) ), entries );
   EXPECT_EQ( read( map.writePtrLo( 0, 1 ) ), physical ) << "wraps to the ring's start";
   EXPECT_EQ( read( stat ), 1u << 0 | 1u << 3 ) << "active, overflow";
   EXPECT_EQ( chip->counters().sent().size(), entries );

   // Tells the channel that all entries are consumed. With room in the ring and the overflow bit
   // cleared, the next flush delivers the 10 records held back, from the start of the ring.
   chip->write32( map.entriesRead( 0, 1 ), entries );
   chip->write32( map.statClr( 0, 1 ), 1u << 3 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 1 ) ), 10 );
   EXPECT_EQ( read( map.writePtrLo( 0, 1 ) ), physical + 10 * words * 4 );
   EXPECT_EQ( read( stat ), 1 );
   EXPECT_EQ( chip->counters().sent().size(), entries + 10 );
}

TEST_F( ChipTest, countsTooLargeForARecordTakeSeveral ) {
   make( FapRevision::fapRevAradB0() );
   start( 3 );
   CountedAt const at{ flex, { 0, 3 }, 1 };
   // A record has 26 bits for packets, at most 67108863, so 3 << 26 packets need at least four
   // records. The bytes have to be spread over them too, so that none goes out with a zero count.
   Counts const counts{ 3ull << 26, 64 * 3ull << 26 };
   chip->count( at, counts.bytes, counts.packets );
   chip->flush();
   Counts sum;
   for( U32 i = 0; i != read( map.validEntries( 0, 3 ) ); ++i ) {
      CounterRecord const r = record( i );
      // The count lies across three words: 12 bits from the first, 32 from the second and the rest
      // from the third. The packets are its low 26 bits and the bytes are above them.
      U64 const count = r[ 0 ] >> 20 | static_cast<U64>( r[ 1 ] ) << 12 | static_cast<U64>( r[ 2 ] ) << 44;
      EXPECT_TRUE( count & 0x3ffffff && count >> 26 ) << "software drops records without packets or bytes";
      sum.packets += count & 0x3ffffff;
      sum.bytes += count >> 26;
   }
   EXPECT_EQ( sum, counts );
   EXPECT_EQ( chip->counters().sent().at( at ), counts );
}

TEST_F( ChipTest, stopAndStartOfAChannel ) {
   make( FapRevision::fapRevJericho2B0() );
   CountedAt const at{ flex, { 0, 0 }, 1 };
   chip->count( at, 64 );
   chip->flush(); // no channel yet: the engine keeps it
   start( 0 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 0 ) ), 1 );

   config.abortIs( 1 );
   chip->write32( map.config( 0, 0 ), *config.data() );
   EXPECT_EQ( read( map.stat( 0, 0 ) ), 1u << 0 | 1u << 2 ) << "active, aborted";
   // Counted while the channel is aborted, so it stays in the engine. It comes out after the next
   // start, which clears the aborted bit and begins again at 0 entries; the total is then 2
   // packets and 128 bytes.
   chip->count( at, 64 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 0 ) ), 1 );
   config.enableIs( 0 );
   chip->write32( map.config( 0, 0 ), *config.data() );
   EXPECT_EQ( read( map.stat( 0, 0 ) ), 1u << 2 );

   start( 0 );
   EXPECT_EQ( read( map.stat( 0, 0 ) ), 1 );
   EXPECT_EQ( read( map.validEntries( 0, 0 ) ), 0 );
   chip->flush();
   EXPECT_EQ( read( map.validEntries( 0, 0 ) ), 1 );
   EXPECT_EQ( chip->counters().sent().at( at ), ( Counts{ 2, 128 } ) );
}

TEST_F( ChipTest, wrongProgrammingShowsInTheStatus ) {
   make( FapRevision::fapRevJericho2B0() );
   start( 0 );
   // Overwrites the command after the channel is enabled, so the fault shows at the next flush.
   // Nothing is counted again further down, so the later flushes work with this one count, and
   // reporting 2 entries as read is more than there can be.
   chip->write32( map.schanCommand( 0, 0 ), 0 );
   chip->count( { flex, { 0, 0 }, 1 }, 64 );
   chip->flush();
   EXPECT_EQ( read( map.stat( 0, 0 ) ), 1u << 0 | 1u << 5 ) << "the S-channel doesn't answer";
   start( 0 );
   chip->write32( map.startAddrLo( 0, 0 ), 0 );
   chip->flush();
   EXPECT_EQ( read( map.stat( 0, 0 ) ) & 1u << 4, 1u << 4 ) << "no host memory there";
   start( 0 );
   chip->flush();
   chip->write32( map.entriesRead( 0, 0 ), 2 );
   EXPECT_EQ( read( map.stat( 0, 0 ) ) & 1u << 1, 1u << 1 ) << "consumed more than there was";
}

TEST_F( ChipTest, theSameSeedWritesTheSameRing ) {
   auto const run = [ this ]( U32 seed ) {
      make( FapRevision::fapRevJericho2B0(), seed );
      start( 0 );
      for( U32 i = 0; i != 1000; ++i )
         chip->count( { flex, { 0, 1 }, i % 7 }, 64 + i );
      chip->flush();
      U32 const valid = read( map.validEntries( 0, 0 ) );
      // Copied, because the next run frees this ring.
      return std::vector<U32>( ring, ring + valid * words );
   };
   // Seed 0 merges the 1000 counts into one record for each of the 7 addresses. Another seed sends
   // some of them earlier, which gives more records but must give the same sums, and the same
   // records when it is repeated.
   auto const calm = run( 0 );
   EXPECT_EQ( calm.size(), 7 * words );
   auto const sums = chip->counters().sent();
   auto const lively = run( 5 );
   EXPECT_GT( lively.size(), calm.size() );
   EXPECT_EQ( chip->counters().sent(), sums );
   EXPECT_EQ( run( 5 ), lively );
}

// At namespace scope because the signal handler captures nothing and has no other way to reach it.
sigjmp_buf back;

TEST_F( ChipTest, vanishesForChosenAccesses ) {
   make( FapRevision::fapRevJericho2B0() );
   start( 0 );
   U32 const address = map.config( 0, 0 );
   U32 const before = read( address );

   // Skips one access and fails the two after it: a read that returns all ones and a write that is
   // dropped. The access after those works again and shows the old value.
   chip->goneIs( chip->accesses() + 1, 2, Chip::allOnes );
   EXPECT_EQ( read( address ), before );
   EXPECT_EQ( read( address ), 0xffffffff );
   EXPECT_TRUE( chip->gone() );
   EXPECT_TRUE( chip->hardwarePresent() );
   chip->write32( address, 0 ); // lost
   EXPECT_EQ( read( address ), before );

   struct sigaction catching = {}, former;
   catching.sa_handler = []( int ) { siglongjmp( back, 1 ); };
   ASSERT_EQ( sigaction( SIGBUS, &catching, &former ), 0 );
   // Volatile, because it changes between sigsetjmp and siglongjmp and its value would otherwise
   // be undefined after the jump.
   U32 volatile raised = 0;
   chip->goneIs( chip->accesses(), 2 );
   // The 1 saves the signal mask. SIGBUS is blocked while its handler runs, and leaving by a jump
   // wouldn't unblock it for the second access without the saved mask.
   if( sigsetjmp( back, 1 ) )
      raised = raised + 1;
   else
      read( address );
   if( sigsetjmp( back, 1 ) )
      raised = raised + 1;
   else
      chip->write32( address, 0 );
   sigaction( SIGBUS, &former, nullptr );
   EXPECT_EQ( raised, 2 );
   EXPECT_EQ( read( address ), before );

   chip->reset();
   EXPECT_EQ( read( address ), 0 );
}

TEST_F( ChipTest, endsTheProcessUnlessToldOtherwise ) {
   make( FapRevision::fapRevJericho2B0() );
   // make turned this off. EXPECT_DEATH does the read in a child process, so the test itself goes
   // on.
   chip->terminateOnHardwareRemovalIs( true );
   chip->goneIs( 0 );
   EXPECT_DEATH( read( 0 ), "vanished" );
}

TEST_F( ChipTest, portCountersClearAsThePortsModeSays ) {
   constexpr U32 frames = 0x46;
   // A register that was never set need not act like one set to 0: JerichoA0 clears when unset and
   // keeps when 0. On Jericho2c port 48 follows another register than port 47, and there 0 clears
   // and 1 keeps.
   struct {
      FapRevision revision;
      U32 port;
      U32 modeNumber, mode; // 0: nobody sets it
      bool cleared;
   } const cases[] = {
      { FapRevision::fapRevJerichoA0(), 3, 0, 0, true },
      { FapRevision::fapRevJerichoA0(), 3, 0xa0, 0, false },
      { FapRevision::fapRevJericho2B0(), 60, 0, 0, false },
      { FapRevision::fapRevJericho2B0(), 60, 0xa0, 2, true },
      { FapRevision::fapRevJericho2cA0(), 47, 0xa0, 0, false },
      { FapRevision::fapRevJericho2cA0(), 48, 0xa2, 0, true },
      { FapRevision::fapRevJericho2cA0(), 48, 0xa2, 1, false },
   };
   for( auto const & c : cases ) {
      SCOPED_TRACE( Vek::text( c.revision ) + " port " + std::to_string( c.port ) );
      make( c.revision );
      if( c.modeNumber )
         chip->wordsIs( Chip::place( InterfaceRegister( c.modeNumber, 1 ), c.port ), { c.mode } );
      Chip::Place const counter = Chip::place( InterfaceRegister( frames ), c.port );
      chip->countInc( counter, 0xffffffff );
      // Carries into the upper word: 0xffffffff + 6 is 2^32 + 5, so the answer holds 5 and then 1.
      // Reading it a second time shows whether the first read cleared it.
      chip->countInc( counter, 6 );

      U32 const command[] = { SchanAccel::commandHeader( 4, SchanAccel::readRegister, 63, 0 ), counter.address };
      U32 response[ 3 ];
      ASSERT_TRUE( chip->execute( 0, command, 2, response, 3 ) );
      EXPECT_EQ( response[ 0 ], 12u << 26 );
      EXPECT_EQ( response[ 1 ], 5 );
      EXPECT_EQ( response[ 2 ], 1 );
      ASSERT_TRUE( chip->execute( 0, command, 2, response, 3 ) );
      EXPECT_EQ( response[ 1 ], c.cleared ? 0 : 5 );
   }
}

} // namespace
