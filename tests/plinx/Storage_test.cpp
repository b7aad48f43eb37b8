/*
 * Puts the shared maps and arrays through random work, sudden ends of the writer, damaged files
 * and file systems without room, and compares what comes out with plain containers or known
 * numbers. Table both writes and reads; where a file is damaged it reports that and goes on, while
 * Reader, which stands for other programs, throws. Tests that need a second process, or a file
 * system of their own, run that part in a ChildProcess, whose exit status carries the verdict
 * back.
 */
#include "mem/Copies.h"
#include "plinx/Storage.h"

#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"
#include "vek/Loop.h"

#include <gtest/gtest.h>

#include <csignal>
#include <map>
#include <random>
#include <sched.h>
#include <set>
#include <sys/resource.h>
#include <sys/statvfs.h>

namespace {

// The U8 leaves three bytes in front of id that belong to no member, so equal keys may differ
// there in memory.
struct Key {
   U8 kind = 0; // padding follows
   U32 id = 0;
   VEK_VALUE( Key, kind, id );
};

// Its words all hold one number, so a record put together from two shows.
struct Record {
   Key key;
   std::array<U64, 40> words{};
   VEK_VALUE( Record, key, words );
};

// The kind is the low byte of the id, 300 giving 44, so that isWhole() can check one against the
// other.
Record record( U32 id, U64 value ) {
   Record made{ { static_cast<U8>( id ), id }, {} };
   made.words.fill( value );
   return made;
}

Key key( U32 id ) { return record( id, 0 ).key; }

bool isWhole( Record const & record ) {
   return record.key == key( record.key.id )
      && std::all_of(
         record.words.begin(), record.words.end(), [ & ]( U64 word ) { return word == record.words[ 0 ]; } );
}

using Table = Plinx::Map<Key, Record>;
using Reader = Plinx::TableReader<Key, Record>;

Vek::String const path = "hardware/counter/current";

// Reads a table by walking it. A key met twice makes emplace() fail, and a count that differs from
// the records met fails the size check.
std::map<U32, U64> contents( Table const & table ) {
   std::map<U32, U64> found;
   for( Record const & record : table ) {
      EXPECT_TRUE( isWhole( record ) );
      EXPECT_TRUE( found.emplace( record.key.id, record.words[ 0 ] ).second );
   }
   EXPECT_EQ( found.size(), table.size() );
   return found;
}

struct Storage : testing::Test {
   SharedRoot root;
};

// True puts the table into a shared file; false leaves it in private memory, as writerIs() is then
// not called.
struct TableKinds : Storage, testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P( PrivateAndShared, TableKinds, testing::Bool() );

// Against a std::map, through growth and reuse of slots.
TEST_P( TableKinds, keepsWhatItIsTold ) {
   Table table;
   // A shared table asks for room for 1 record, so it has to grow on its way to the several
   // hundred it ends with.
   EXPECT_TRUE( !GetParam() || table.writerIs( path, 1 ) );
   std::map<U32, U64> expected;
   std::minstd_rand random;
   for( U32 step = 0; step < 20000; ++step ) {
      U32 const id = random() % 1000;
      if( random() % 3 ) {
         table.is( record( id, step ) );
         expected[ id ] = step;
      } else {
         std::optional<Record> const removed = table.del( key( id ) );
         EXPECT_EQ( removed.has_value(), expected.erase( id ) == 1 );
      }
   }
   EXPECT_EQ( contents( table ), expected );
   for( U32 id = 0; id < 1000; ++id ) {
      std::optional<Record> const found = table.lookup( key( id ) );
      ASSERT_EQ( found.has_value(), expected.contains( id ) );
      EXPECT_TRUE( !found || found->words[ 0 ] == expected[ id ] );
   }
}

// Keys that share hints, while records go, their slots are taken by others, and the table moves.
TEST_F( Storage, wrongHintsDoNoHarm ) {
   Table table, reader;
   table.writerIs( path, 1 );
   reader.readerIs( path );
   // Seven hints serve 100 ids: 3, 10 and 17 share hint 3, so a hint often points to the record of
   // another key. Writer and reader keep their own.
   std::array<Plinx::Hint, 7> hints, readersHints;
   std::map<U32, U64> expected;
   std::minstd_rand random;
   for( U32 step = 1; step < 20000; ++step ) {
      U32 const id = random() % 100, hint = id % 7;
      // Gives the record itself to be changed in place, or null without the key; commit() ends the
      // change.
      Record * const entry = table.entry( key( id ), hints[ hint ] );
      ASSERT_EQ( entry != nullptr, expected.contains( id ) );
      if( entry ) {
         ASSERT_EQ( entry->words[ 0 ], expected[ id ] );
         entry->words.fill( expected[ id ] = step );
         table.commit( entry );
      }
      U32 const other = random() % 100;
      for( Table const * const its : { &table, &reader } ) {
         Record found;
         bool const there = its->lookup( key( other ), found, ( its == &table ? hints : readersHints )[ other % 7 ] );
         ASSERT_EQ( there, expected.contains( other ) );
         ASSERT_TRUE( !there || ( found.key == key( other ) && found.words[ 0 ] == expected[ other ] ) );
      }
      // Deletes the key just looked up, so that its hint is left pointing to a slot that another
      // record may take.
      if( random() % 2 ) {
         table.del( key( other ) );
         expected.erase( other );
      } else {
         table.is( record( id, step ) );
         expected[ id ] = step;
      }
   }
}

TEST_P( TableKinds, walksSurviveEveryChange ) {
   Table table;
   if( GetParam() )
      table.writerIs( path, 1 );
   for( U32 id = 0; id < 100; ++id )
      table.is( record( id, 1 ) );
   std::multiset<U32> met;
   for( Record const & current : table ) {
      // Copied, since the record that it comes from is deleted below.
      U32 const id = current.key.id;
      if( id >= 100 )
         continue;
      met.insert( id );
      table.del( key( id ) );
      // For 4 this is 5, deleted before the walk comes to it; for an odd id it would be the id
      // itself.
      table.del( key( id | 1 ) ); // odd ones go unmet
      for( U32 more = 0; more < 10; ++more )
         table.is( record( 1000 + 10 * id + more, 2 ) ); // forces it to move
   }
   // The 50 even ids, once each; a multiset also counts a second meeting. Each brought 10 new
   // records, hence the 500.
   EXPECT_EQ( met.size(), 50 );
   EXPECT_EQ( table.size(), 500 );
}

TEST_F( Storage, outlivesItsWriterAndIsFollowedByReaders ) {
   Table reader;
   reader.readerIs( path ); // before there is a writer
   EXPECT_FALSE( reader.lookup( key( 1 ) ) );
   {
      Table writer;
      ASSERT_TRUE( writer.writerIs( path, 4 ) );
      for( U32 id = 0; id < 50; ++id )
         writer.is( record( id, id ) );
   }
   EXPECT_EQ( contents( reader ).size(), 50 );

   Table writer;
   writer.writerIs( path, 4 );
   EXPECT_EQ( contents( writer ), contents( reader ) );
   writer.is( record( 7, 77 ) );
   EXPECT_EQ( reader.lookup( key( 7 ) )->words[ 0 ], 77 );

   Reader other( Mem::root(), path ); // as another program would
   EXPECT_EQ( other.lookup( key( 7 ) )->words[ 0 ], 77 );

   // Other has been reading the file since before this change of writers and must follow it
   // without being opened again.
   reader.writerIs( path, 4 ); // takes over
   reader.is( record( 8, 88 ) );
   EXPECT_EQ( other.lookup( key( 8 ) )->words[ 0 ], 88 );
}

TEST_F( Storage, tellsWhichKeysChanged ) {
   Table reader;
   reader.readerIs( path );
   // changes() gives the keys written or deleted since the last call, so each call here begins a
   // new count.
   auto const changes = [ &reader ] {
      std::set<U32> ids;
      for( Key const & key : reader.changes() )
         ids.insert( key.id );
      return ids;
   };
   using Ids = std::set<U32>;

   auto writer = std::make_unique<Table>();
   writer->writerIs( path, 4 );
   writer->is( record( 0, 0 ) );
   writer->is( record( 1, 0 ) );
   EXPECT_EQ( changes(), ( Ids{ 0, 1 } ) );
   EXPECT_EQ( changes(), Ids() );

   writer->is( record( 1, 0 ) ); // equal, but written
   EXPECT_EQ( changes(), Ids{ 1 } );

   writer->del( key( 0 ) );
   writer->is( record( 2, 0 ) ); // takes its slot
   // One slot, two changes: the key that left it is told as well as the one that came.
   EXPECT_EQ( changes(), ( Ids{ 0, 2 } ) );

   writer->is( record( 3, 0 ) ); // comes and goes
   writer->del( key( 3 ) );
   EXPECT_EQ( changes(), Ids{ 3 } );

   for( U32 id = 3; id < 100; ++id )
      writer->is( record( id, 0 ) );
   // Ids 3 to 99. The table moves as it grows, but 1 and 2, which only moved along, aren't told
   // again.
   EXPECT_EQ( changes().size(), 97 );

   writer = std::make_unique<Table>(); // a restart alone changes nothing
   writer->writerIs( path, 4 );
   EXPECT_EQ( changes(), Ids() );

   Record * const entry = writer->entry( key( 5 ) );
   EXPECT_EQ( changes(), Ids() );
   entry->words.fill( 5 );
   writer->commit( entry );
   EXPECT_EQ( changes(), Ids{ 5 } );

   Plinx::Map<U32, std::array<U32, 2>> another; // of another layout
   another.writerIs( path, 4 );
   // Ids 1 to 99 are gone with the old layout; 0 was deleted long before.
   EXPECT_EQ( changes().size(), 99 );
   EXPECT_EQ( reader.size(), 0 );
   // Back in its old layout the table begins empty, so the one new record is all there is to tell.
   writer->writerIs( path, 4 );
   writer->is( record( 1, 1 ) );
   EXPECT_EQ( changes(), Ids{ 1 } );
}

TEST_F( Storage, readersInAnotherProcessNeverSeeHalfARecord ) {
   constexpr U32 lasting = 64; // ids that are there from the first to the last moment
   constexpr U32 last = 1'000'000;
   Table table;
   table.writerIs( path, lasting );
   for( U32 id = 0; id < lasting; ++id )
      table.is( record( id, 0 ) );

   ChildProcess reader( [] {
      Reader table( Mem::root(), path );
      std::minstd_rand random;
      // The writer puts in the last key when its time is up. At least ten walks are made even if
      // this process starts late.
      for( U64 walks = 0; !table.lookup( key( last ) ) || walks < 10; ++walks ) {
         U32 met = 0;
         bool whole = true;
         table.for_each( [ & ]( Record const & record ) {
            whole = whole && isWhole( record );
            // Counts the lasting ids met. Each walk must meet all 64, even if the table moves
            // meanwhile.
            met += record.key.id < lasting;
         } );
         for( U32 tries = 0; tries < 1000; ++tries ) {
            U32 const id = random() % 3000;
            std::optional<Record> const found = table.lookup( key( id ) );
            // Not finding a key is right only for the ids from 64 on, which come and go.
            whole = whole && ( found ? found->key.id == id && isWhole( *found ) : id >= lasting );
         }
         if( !whole || met != lasting )
            return false;
      }
      return true;
   } );

   std::minstd_rand random;
   Vek::Seconds const end = Vek::System::currentTime() + 1;
   for( U64 step = 1; Vek::System::currentTime() < end; ++step ) {
      table.is( record( static_cast<U32>( random() % lasting ), step ) );
      // From 64 to 3063, so neither a lasting id nor the last one is ever deleted.
      U32 const id = lasting + static_cast<U32>( random() % 3000 );
      if( random() % 2 )
         table.is( record( id, step ) );
      else
         table.del( key( id ) );
      if( step % 50'000 == 0 ) { // moves, then begins to grow again
         Table next;
         next.writerIs( path, 1 );
         table = std::move( next );
      }
   }
   table.is( record( last, 0 ) );
   EXPECT_TRUE( reader.succeeded() );
}

TEST_F( Storage, undoesWhatADeadWriterLeftHalfWritten ) {
   ChildProcess writer( [] {
      Table table;
      table.writerIs( path, 4 );
      for( U32 id = 0; id < 10; ++id )
         table.is( record( id, id ) );
      // Word 0 becomes 1 while the others stay 5, and no commit() follows: the record is torn when
      // the process dies.
      table.entry( key( 5 ) )->words[ 0 ] = 1;
      return raise( SIGKILL ) == 0;
   } );
   EXPECT_TRUE( WIFSIGNALED( writer.wait() ) );

   Reader reader( Mem::root(), path );
   EXPECT_EQ( reader.lookup( key( 5 ) )->words[ 0 ], 5 ); // as it was
   EXPECT_EQ( reader.lookup( key( 6 ) )->words[ 0 ], 6 );
   Table guarded;
   guarded.readerIs( path );
   EXPECT_EQ( contents( guarded ).size(), 10 );
   // The writer's death doesn't make the table incomplete: the one open record is shown as it was
   // before.
   EXPECT_TRUE( guarded.complete() );

   Table table;
   table.writerIs( path, 4 );
   EXPECT_EQ( contents( table ).size(), 10 );
   EXPECT_EQ( reader.lookup( key( 5 ) )->words[ 0 ], 5 );
   EXPECT_EQ( contents( guarded ), contents( table ) );
   EXPECT_TRUE( guarded.complete() );
}

// Else whoever looks for a key that he is told of takes one that the damage hides for gone.
TEST_F( Storage, tellsNoChangesUntilTheNextWriterHasRepairedTheTable ) {
   // One round leaves a record opened without commit(), the other raises links in the file; either
   // way the table needs repair before its changes can be told.
   for( bool const index : { false, true } ) {
      auto writer = std::make_unique<Table>();
      writer->writerIs( path, 4 );
      for( U32 id = 0; id < 10; ++id )
         writer->is( record( id, id ) );
      Table reader;
      reader.readerIs( path );
      writer->is( record( 1, 11 ) );
      writer->del( key( 2 ) );
      if( index ) {
         Vek::String const file = Plinx::tablePath( Mem::root(), path );
         Plinx::Mapping const mapping = Mem::mapFile( file, 0 );
         ++Plinx::Table<Key, Record>( mapping, file )->links;
      } else
         writer->entry( key( 5 ) );
      // The loop may well run over nothing. A key that is told must agree with lookup(): 1 is
      // there, 2 is deleted.
      for( Key const & changed : reader.changes() )
         EXPECT_EQ( reader.lookup( changed ).has_value(), changed.id != 2 ) << changed.id;
      // A walk in between must not use up the changes still owed, which the last check looks for.
      for( [[maybe_unused]] Record const & record : reader )
         ;
      writer = std::make_unique<Table>();
      writer->writerIs( path, 4 );
      std::set<U32> ids;
      for( Key const & changed : reader.changes() )
         ids.insert( changed.id );
      EXPECT_TRUE( ids.contains( 1 ) && ids.contains( 2 ) );
   }
}

TEST_F( Storage, survivesWritersKilledAnywhere ) {
   for( U32 round = 0; round < 40; ++round ) {
      ChildProcess writer( [ round ] {
         Table table;
         table.writerIs( path, 4 );
         std::minstd_rand random( round + 1 );
         for( U64 step = 0;; ++step )
            if( U32 const id = random() % 500; random() % 3 )
               table.is( record( id, step ) );
            else
               table.del( key( id ) );
         return true;
      } );
      // From 0 to 4.5 ms, so that the kill falls at different points, perhaps even before the
      // writer has begun.
      usleep( 500 * ( round % 10 ) );
      // Waits too, so the old writer is gone before the next one opens the file.
      writer.killed();
      Table table;
      table.writerIs( path, 4 );
      // The walk goes from record to record, the lookup through the index; both must agree after
      // the repair.
      for( auto const & [ id, value ] : contents( table ) )
         EXPECT_EQ( table.lookup( key( id ) )->words[ 0 ], value );
   }
}

using View = Plinx::Table<Key, Record>;

// Changes the file beneath the tables that have it open. Size 0 asks for no more room than there
// is.
void damage( void ( *change )( View const & ) ) {
   Vek::String const file = Plinx::tablePath( Mem::root(), path );
   Plinx::Mapping const mapping = Mem::mapFile( file, 0 );
   change( View( mapping, file ) );
}

struct Damage {
   char const * name;
   void ( *change )( View const & ); // to a table of 3 records
   U32 saved;                        // records that the next writer finds
};

class DamagedTable : public Storage, public testing::WithParamInterface<Damage> {};

// With wrong numbers about the table as a whole the next writer begins afresh and saves 0 records.
// Wrong chains cost none of the 3, as they can be built again from the records.
INSTANTIATE_TEST_SUITE_P( Each, DamagedTable,
   testing::Values( Damage{ "capacityTooLarge", []( View const & table ) { table->capacity = 1 << 20; }, 0 },
      Damage{ "capacityOdd", []( View const & table ) { table->capacity = 17; }, 0 },
      Damage{ "usedTooLarge", []( View const & table ) { table->used = 17; }, 0 },
      Damage{ "countTooLarge", []( View const & table ) { table->count = 17; }, 0 },
      Damage{ "chainLeavesTheTable", []( View const & table ) { table.next( 0 ) = 1000; }, 3 },
      Damage{ "chainWithoutEnd", []( View const & table ) { table.next( 0 ) = 1; }, 3 } ),
   []( auto const & info ) { return info.param.name; } );

TEST_P( DamagedTable, isReportedAndRepaired ) {
   Table writer;
   writer.writerIs( path, 1 );
   for( U32 id = 0; id < 3; ++id )
      writer.is( record( id, id ) );
   damage( GetParam().change );
   auto const look = []( auto & table ) { // far enough to come along slot 0
      // These keys aren't in the table, so each lookup follows its chain to the end instead of
      // stopping at a match.
      for( U32 id = 3; id < 100; ++id )
         table.lookup( key( id ) );
   };
   Reader reader( Mem::root(), path );
   EXPECT_THROW( look( reader ), Ilvon::CorruptionDetectedException );

   std::vector<Vek::String> traces;
   Vek::Trace::maskIs( "Plinx", 1 );
   Vek::Trace::sinkIs( [ & ]( auto &, U32, Vek::String const & text ) { traces.push_back( text ); } );
   Table guarded;
   guarded.readerIs( path );
   look( guarded );
   Vek::Trace::sinkIs( nullptr );
   EXPECT_FALSE( traces.empty() );

   Table next;
   next.writerIs( path, 1 );
   EXPECT_EQ( contents( next ).size(), GetParam().saved );
   next.is( record( 50, 50 ) );
   EXPECT_EQ( reader.lookup( key( 50 ) )->words[ 0 ], 50 );
   EXPECT_NO_THROW( look( reader ) );
}

TEST_F( Storage, writerMendsItsOwnIndex ) {
   Table table;
   table.writerIs( path, 1 );
   table.is( record( 0, 0 ) );
   damage( []( View const & table ) {
      // Sends the chains of these keys to 1000, far outside the table.
      for( U32 id = 0; id < 100; ++id )
         table.head( key( id ) ) = 1000;
   } );
   // The key is missed, but nothing is thrown; the next is() mends the index and brings 0 back.
   EXPECT_FALSE( table.lookup( key( 0 ) ) );
   table.is( record( 1, 1 ) );
   EXPECT_EQ( contents( table ), ( std::map<U32, U64>{ { 0, 0 }, { 1, 1 } } ) );
   EXPECT_TRUE( table.lookup( key( 0 ) ) );
}

TEST_F( Storage, aKeyThatStandsTwiceIsCountedAndShownOnce ) {
   {
      Table table;
      table.writerIs( path, 1 );
      for( U32 id = 0; id != 3; ++id )
         table.is( record( id, id ) );
   }
   // The three records now have the keys 0, 1 and 0, so two remain once the next writer has come.
   damage( []( View const & table ) { table.record( 2 )->key = table.record( 0 )->key; } );
   Table table;
   table.writerIs( path, 1 );
   EXPECT_EQ( contents( table ).size(), 2 );
   table.is( record( 0, 9 ) );
   EXPECT_EQ( contents( table )[ 0 ], 9 );
}

TEST_F( Storage, worksOnWithoutFiles ) {
   // No file can be made in /proc. The map goes on in private memory, while the array, which has
   // no size yet, reads 0.
   Mem::rootIs( "/proc/none" );
   Table table;
   EXPECT_FALSE( table.writerIs( path, 4 ) );
   table.is( record( 1, 1 ) );
   EXPECT_TRUE( table.lookup( key( 1 ) ) );
   Plinx::Array<U64> array;
   EXPECT_FALSE( array.writerIs( path ) );
   EXPECT_EQ( array[ 0 ], 0 );
}

TEST_F( Storage, arraysKeepTheirCounts ) {
   Plinx::Array<U64> reader;
   reader.readerIs( path );
   EXPECT_EQ( reader[ 1 ], 0 );

   Plinx::Array<U64> array;
   ASSERT_TRUE( array.writerIs( path ) );
   EXPECT_TRUE( array.resize( 10 ) );
   EXPECT_TRUE( array.inc( 1, 5 ) );
   EXPECT_TRUE( array.inc( 9, 7U ) );
   EXPECT_FALSE( array.inc( 10, 1 ) );
   // The largest index, at which index + 1 would wrap to 0 and pass for a small one.
   EXPECT_FALSE( array.is( ~0U, 1 ) );
   EXPECT_EQ( array[ 10 ], 0 );
   EXPECT_EQ( reader[ 9 ], 7 );

   array.resize( 10 );
   EXPECT_EQ( array[ 9 ], 7 );
   // Shrinking must clear what it cuts off, or growing again would show the 7.
   array.resize( 5 );
   EXPECT_EQ( array[ 9 ], 0 );
   array.resize( 100'000 );
   EXPECT_EQ( array[ 1 ], 5 );
   EXPECT_EQ( array[ 9 ], 0 ); // nothing comes back
   array.is( 99'999, 3 );
   EXPECT_EQ( reader[ 99'999 ], 3 );
   EXPECT_EQ( reader.size(), 100'000 );

   // The array lets go of the file, reads 0 and refuses writes; the counts stay in the file for
   // the reader and for the next writerIs().
   array.cleanupAndDetach();
   EXPECT_EQ( array[ 1 ], 0 );
   EXPECT_FALSE( array.inc( 1, 1 ) );
   EXPECT_EQ( reader[ 1 ], 5 );
   array.writerIs( path );
   EXPECT_EQ( array[ 99'999 ], 3 );
}

TEST_F( Storage, largeArraysTakeMemoryOnlyWhereTheyHoldSomething ) {
   Plinx::Array<U64> array;
   array.writerIs( path );
   // 800 MB by size, but only pages that are written take memory.
   array.resize( 100'000'000 );
   array.inc( 99'999'999, 1 );
   struct stat status;
   ASSERT_EQ( stat( Plinx::arrayPath( Mem::root(), path ).c_str(), &status ), 0 );
   EXPECT_LT( status.st_blocks * 512, 1 << 20 );
   // The cut must also reach the one page in use at the end, or the 1 would return.
   array.resize( 10 );
   array.resize( 100'000'000 );
   EXPECT_EQ( array[ 99'999'999 ], 0 );
}

TEST_F( Storage, arraysOfAnotherLayoutStartAfresh ) {
   Plinx::Array<U32> old;
   old.writerIs( path );
   old.resize( 10 );
   old.is( 3, 3 );
   Plinx::ArrayReader<U64> reader( Mem::root(), path );
   EXPECT_EQ( reader[ 3 ], 0 );
   Plinx::ArrayReader<U32> oldReader( Mem::root(), path );
   EXPECT_EQ( oldReader[ 3 ], 3 );
   Plinx::Array<U64> array;
   array.writerIs( path );
   EXPECT_EQ( array.size(), 0 );
   array.resize( 10 );
   array.is( 3, 4 );
   // The reader that was opened before the new layout came follows it; the old one reads 0 in its
   // turn.
   EXPECT_EQ( reader[ 3 ], 4 );
   EXPECT_EQ( oldReader[ 3 ], 0 );
}

TEST_F( Storage, filesNeverShrinkWhoeverOpensThem ) {
   constexpr U32 files = 100;
   Plinx::Mapping const common = Mem::mapFile( Mem::root() + "/common", sizeof( U32 ) );
   // Mapped before the fork, so both processes count in the same memory.
   auto & arrived = *reinterpret_cast<std::atomic<U32> *>( common.data() );
   auto const together = [ & ]( U32 number ) { // both processes come to each file at the same moment
      // Each process adds 1 per file: at file 0 both wait for 2, at file 1 for 4.
      for( ++arrived; arrived < 2 * ( number + 1 ); )
         sched_yield();
      return Mem::root() + '/' + std::to_string( number );
   };
   ChildProcess other( [ & ] {
      for( U32 number = 0; number != files; ++number )
         Mem::mapFile( together( number ), 64 );
      return true;
   } );
   for( U32 number = 0; number != files; ++number ) {
      // If the other's 64 bytes won, byte 49'999 would lie beyond the end of the file.
      Plinx::Mapping const mapping = Mem::mapFile( together( number ), 50'000 );
      ASSERT_GE( mapping.size(), 50'000 );
      mapping.data()[ 49'999 ] = std::byte( 1 );
   }
   EXPECT_TRUE( other.succeeded() );
   for( U32 number = 0; number != files; ++number ) {
      Plinx::Mapping const mapping( Mem::root() + '/' + std::to_string( number ) );
      ASSERT_GE( mapping.size(), 50'000 );
      ASSERT_EQ( mapping.data()[ 49'999 ], std::byte( 1 ) );
   }
}

// A memory file system of 1 MiB of its own. All shared files lie there, behind a symbolic link.
struct FullFileSystem : testing::Test {
   // Tries in a child, since the root and the mount of smallRoot() belong to the process that
   // calls it. Each test calls it again in its own.
   void SetUp() override {
      if( !ChildProcess( [] { return smallRoot(); } ).succeeded() )
         GTEST_SKIP() << "may not mount a file system";
   }
};

TEST_F( FullFileSystem, costsWhatNoLongerFits ) {
   EXPECT_TRUE( ChildProcess( [] {
      smallRoot();
      U32 messages = 0;
      Vek::LogHandle::sinkIs( [ & ]( auto &, auto, auto & ) { ++messages; } );
      Table table;
      table.writerIs( path, 16 );
      U32 fitting = 0;
      // A record has 328 bytes, 8 of key and 320 of words; 5000 of them are 1.6 MB and can't fit
      // into 1 MiB.
      for( U32 id = 0; id != 5000; ++id ) {
         table.is( record( id, id ) );
         fitting += table.lookup( key( id ) ).has_value();
      }
      Plinx::Array<U64> array;
      array.writerIs( path );
      array.resize( 1'000'000 );
      for( U32 index = 0; index != array.size(); ++index )
         array.is( index, index );
      // The array keeps all its 8 MB for its owner; other programs see the right number or 0,
      // nothing else.
      bool right = fitting > 500 && fitting < 5000 && messages == 1 && array[ 999'999 ] == 999'999;
      Plinx::ArrayReader<U64> others( Mem::root(), path );
      for( U32 index = 0; index != others.size(); ++index )
         right = right && ( others[ index ] == index || others[ index ] == 0 );

      table.is( record( 1, 7 ) );
      Reader reader( Mem::root(), path );
      right = right && reader.lookup( key( 1 ) )->words[ 0 ] == 7 && reader.size() == fitting;
      // It takes over the full file in place, so the records that fitted must still be there and
      // be writable.
      Table next; // of another agent, with no room for a file of its own
      next.writerIs( path, 16 );
      next.is( record( 1, 8 ) );
      return right && reader.lookup( key( 1 ) )->words[ 0 ] == 8 && contents( next ).size() == fitting;
   } ).succeeded() );
}

TEST_F( FullFileSystem, showsEverythingOnceThereIsRoom ) {
   // One round uses up the space, the other the inodes, so that no new file can be made.
   for( bool const ofFiles : { false, true } )
      EXPECT_TRUE( ChildProcess( [ & ] {
         smallRoot( ofFiles ? "size=1m,nr_inodes=20" : "size=1m" );
         // The clock starts at 1, so runUntil( 3 ) below lets two seconds pass.
         Vek::System::timeIs( 1 );
         Plinx::Array<U64> early, late;
         early.writerIs( "early" );
         early.resize( 1'000 );
         early.is( 1, 1 );
         struct statvfs memory;
         statvfs( Mem::root().c_str(), &memory );
         Vek::String const filler = Mem::root() + "/filler";
         std::filesystem::create_directory( filler );
         // The inodes were counted before the filler folder took one, so free - 1 more folders use
         // up the rest.
         if( ofFiles )
            for( U64 free = memory.f_ffree; free > 1; --free )
               std::filesystem::create_directory( filler + '/' + std::to_string( free ) );
         else
            EXPECT_TRUE( Mem::mapNewFile( filler + "/1", memory.f_bavail * memory.f_frsize ) );

         // Index 999 lies nearly 8000 bytes behind index 0, on a page that index 1 hasn't brought
         // in.
         early.is( 999, 2 );
         early.resize( 100'000 );
         late.writerIs( "a/late" );
         late.resize( 1'000 );
         late.is( 1, 3 );
         Table table;
         EXPECT_FALSE( table.writerIs( path, 16 ) );
         for( U32 id = 0; id != 100; ++id )
            table.is( record( id, 4 ) );
         EXPECT_EQ( early[ 1 ] + early[ 999 ] + late[ 1 ], 6 );
         Plinx::ArrayReader<U64> earlyReader( Mem::root(), "early" ), lateReader( Mem::root(), "a/late" );
         Reader reader( Mem::root(), path );
         // Others see only the 1 written while there was room: 1 + 0 + 0. The owner's sum above
         // has everything.
         EXPECT_EQ( earlyReader[ 1 ] + lateReader[ 1 ] + reader.size(), 1 );

         std::filesystem::remove_all( filler );
         Vek::activityManager().runUntil( 3 );
         EXPECT_EQ( earlyReader[ 1 ] + earlyReader[ 999 ] + lateReader[ 1 ], 6 );
         EXPECT_EQ( reader.size(), 100 );
         early.is( 999, 5 );
         late.is( 1, 6 );
         table.is( record( 7, 7 ) );
         EXPECT_EQ( earlyReader[ 999 ], 5 );
         EXPECT_EQ( lateReader[ 1 ], 6 );
         EXPECT_EQ( reader.lookup( key( 7 ) )->words[ 0 ], 7 );
         // A failed EXPECT in the child is known only there, so the exit status has to carry it.
         return !testing::Test::HasFailure();
      } ).succeeded() );
}

// Some are there already, with a few counts or with none. The first agent may end before they may grow.
TEST( FilesThatMayNotGrow, areLikeAFullFileSystem ) {
   for( bool const isFirstOneKilled : { false, true } ) {
      SharedRoot const root;
      // One agent's life in a child. Without mayGrow, files can't grow past 4096 bytes until the
      // limit is lifted again.
      auto const wasShown = [ & ]( bool mayGrow, U64 value ) {
         return ChildProcess( [ & ] {
            Vek::System::timeIs( 1 );
            rlimit limit;
            getrlimit( RLIMIT_FSIZE, &limit );
            // Only the soft limit is lowered; the hard one stays, so that the old limit can be set
            // again.
            rlimit const small{ 4096, limit.rlim_max };
            Plinx::Array<U64> counts, header, cleared;
            counts.writerIs( "counts" );
            // Never less than is there, as the second agent finds the counts of the first.
            counts.resize( std::max( counts.size(), 10U ) );
            header.writerIs( "header" );
            cleared.writerIs( "cleared" );
            cleared.resize( 1'000 );
            cleared.is( 900, 7 );
            if( !mayGrow )
               setrlimit( RLIMIT_FSIZE, &small );
            for( auto * const array : { &counts, &header } ) {
               EXPECT_TRUE( array->resize( 10'000 ) );
               array->is( 2, value );
               array->is( 9'000, value );
            }
            Plinx::ArrayReader<U64> countsReader( Mem::root(), "counts" ), headerReader( Mem::root(), "header" );
            EXPECT_EQ( countsReader[ 2 ], value ); // what has room is shown at once
            // 2000 counts need 16000 bytes, more than a file may now grow to. The 7 is cleared all
            // the same and must not come back later.
            EXPECT_TRUE( cleared.resize( 2'000 ) );
            cleared.zero();
            Mem::Shared plain( Mem::root(), "plain", false, Mem::Shared::SHARED_DEFAULT_FLAGS, false, false );
            static_cast<U64 *>( plain.attach( 80'000, 0, "" ) )[ 9'000 ] = value;
            Table table;
            table.writerIs( path, 16 );
            table.is( record( 1, value ) );
            // Ends with the limit still in force, so the second agent meets files that stopped
            // short.
            if( !mayGrow && isFirstOneKilled )
               return !testing::Test::HasFailure();
            setrlimit( RLIMIT_FSIZE, &limit );
            Vek::activityManager().runUntil( 3 );
            EXPECT_EQ( countsReader[ 9'000 ], value );
            EXPECT_EQ( headerReader[ 2 ] + headerReader[ 9'000 ], 2 * value );
            EXPECT_EQ( cleared[ 900 ] + Plinx::ArrayReader<U64>( Mem::root(), "cleared" )[ 900 ], 0 );
            EXPECT_EQ( reinterpret_cast<U64 *>( Plinx::Mapping( Mem::root() + "/plain" ).data() )[ 9'000 ], value );
            EXPECT_EQ( Reader( Mem::root(), path ).lookup( key( 1 ) ).value_or( Record() ).words[ 0 ], value );
            return !testing::Test::HasFailure();
         } ).succeeded();
      };
      EXPECT_TRUE( wasShown( false, 5 ) );
      EXPECT_TRUE( wasShown( true, 6 ) );
   }
}

TEST_F( FullFileSystem, letsLargeArraysBeEmptied ) {
   for( bool const isFull : { false, true } ) // from the start
      EXPECT_TRUE( ChildProcess( [ & ] {
         smallRoot();
         Plinx::Array<U64> array;
         array.writerIs( path );
         struct statvfs memory;
         statvfs( Mem::root().c_str(), &memory );
         if( isFull && !Mem::mapNewFile( Mem::root() + "/filler", memory.f_bavail * memory.f_frsize ) )
            return false;
         array.resize( 100'000'000 );
         for( U32 index = 0; index != 1'000'000; ++index )
            array.is( index, 1 );
         array.zero();
         rusage used;
         getrusage( RUSAGE_SELF, &used );
         // ru_maxrss is in KiB: about 100 MB, where touching the whole array would take 800.
         return used.ru_maxrss < 100'000 && array[ 0 ] + array[ 999'999 ] == 0;
      } ).succeeded() )
         << isFull;
}

TEST_F( FullFileSystem, isNoneWithoutASize ) {
   // tmpfs takes 0 for no limit and then reports 0 blocks in all, which mustn't be taken for a
   // full one.
   EXPECT_TRUE( ChildProcess( [] { return smallRoot( "size=0" ) && Table().writerIs( path, 16 ); } ).succeeded() );
}

// The kernel makes those that have room, in several goes, and the writer the rest.
TEST_F( FullFileSystem, losesNoCopy ) {
   EXPECT_TRUE( ChildProcess( [] {
      smallRoot();
      constexpr U64 pages = 1500, page = 4096;
      Plinx::Mapping const mapping = Mem::mapFile( Mem::root() + "/copies", pages * page );
      std::vector<std::byte> expected( pages * page );
      Mem::Copies copies;
      for( U64 at = 8; at < expected.size(); at += page )
         for( U64 const place : { at, at + 32, at + 1000 } ) { // two side by side, one apart
            // From 1 to 251, never 0, so a copy that wasn't made shows against empty memory.
            std::memset( &expected[ place ], static_cast<int>( 1 + place % 251 ), 32 );
            copies.add( mapping.data() + place, &expected[ place ], 32 );
         }
      copies.make();
      return copies.empty() && std::memcmp( mapping.data(), expected.data(), expected.size() ) == 0;
   } ).succeeded() );
}

// What was given back may be taken by others, under the eyes of who has read there. Nor does that end who reads meanwhile,
// without our guard.
TEST_F( FullFileSystem, spoilsNoArrayThatWasEmptiedAndEndsNoReader ) {
   void ( *const events[] )( Plinx::Array<U64> & ) = {
      []( auto & array ) {
         // Gives the memory back, and greedy then takes what it can get for its 8 MB.
         array.resize( 0 );
         array.resize( 10'000 );
         Plinx::Array<U64> greedy;
         greedy.writerIs( Vek::String( path ) + "2" );
         greedy.resize( 1'000'000 );
         for( U32 index = 0; index != greedy.size(); ++index )
            greedy.is( index, index );
      },
      []( auto & array ) {
         // 10'000 counts of 8 bytes. The memory they give back goes to the filler.
         Mem::zero( reinterpret_cast<std::byte *>( array.data() ), 80'000 );
         struct statvfs memory;
         statvfs( Mem::root().c_str(), &memory );
         Mem::mapNewFile( Mem::root() + "/filler", memory.f_bavail * memory.f_frsize );
         // With the default action a SIGBUS would end the process, so the read that follows shows
         // that none comes.
         std::signal( SIGBUS, SIG_DFL );
      },
   };
   for( auto const event : events )
      EXPECT_TRUE( ChildProcess( [ event ] {
         smallRoot();
         Plinx::Array<U64> array;
         array.writerIs( path );
         array.resize( 10'000 );
         array.is( 9'000, 5 );
         Plinx::ArrayReader<U64> reader( Mem::root(), path );
         // Read beforehand, so the reader has already had the page when its memory goes to others.
         bool const before = reader[ 9'000 ] == 5;
         event( array );
         return before && reader[ 9'000 ] == 0;
      } ).succeeded() );
}

TEST( Text, isCutAndFilledUp ) {
   // Of the 9 characters 7 stay, as the eighth byte ends the text.
   Plinx::Text<8> const text = "Ethernet1";
   EXPECT_EQ( text.view(), "Etherne" );
   EXPECT_EQ( text, Plinx::Text<8>( "Etherne" ) );
   EXPECT_EQ( Plinx::hashOf( text ), Plinx::hashOf( Plinx::Text<8>( "Etherne" ) ) );
   EXPECT_LT( Plinx::Text<8>( "a" ), Plinx::Text<8>( "b" ) );
   // Bytes from elsewhere may fill all 8 without an end; view() must stop there by itself.
   EXPECT_EQ(
      std::bit_cast<Plinx::Text<8>>( std::array{ 'E', 't', 'h', 'e', 'r', 'n', 'e', 't' } ).view(), "Ethernet" );
}

} // namespace
