/*
 * Checks a counter that is kept in two shared tables, a total and a snapshot, and shown as the
 * difference of the two. The writers run in child processes, where they can be killed, slowed down
 * or denied file space without harm to the test itself. Vek::afterWrite is the hook that places a
 * kill or a pause after a single write. In each case a reader has to get a whole object, from
 * before or after a change, and not a mixture.
 */
#include "flexcounters/CounterPair.h"

#include "flexcounters/Tables.h"
#include "tests/flex/Published.h"
#include "tests/plinx/ChildProcess.h"
#include "tests/plinx/SharedRoot.h"
#include "vek/Written.h"

#include <csignal>
#include <sys/resource.h>

namespace {

using Entry = FlexCounters::CounterEntry<U64, U64>;
using Pair = Uxo::FlexCounter::CounterPair<U64, Entry>;
using Shown = std::map<U64, U64>;

// The writer dies after each of its writes in turn. The next one finds the change done or not begun, key by key, and
// goes on in order.
TEST( CounterPair, changesAsAWholeEvenIfItsWriterDies ) {
   struct {
      char const * name;
      std::function<void( Pair & )> change;
      // What is shown by key: a missing key means no object, 0 one that has been cleared.
      Shown after;
   } const changes[] = {
      { "count", []( Pair & pair ) { pair.count( 1, []( Entry & entry ) { entry.counts += 5; } ); },
         { { 1, 12 }, { 2, 70 } } },
      { "a new key", []( Pair & pair ) { pair.count( 3, []( Entry & entry ) { entry.counts += 5; } ); },
         { { 1, 7 }, { 2, 70 }, { 3, 5 } } },
      { "clear", []( Pair & pair ) { pair.clear( 1 ); }, { { 1, 0 }, { 2, 70 } } },
      { "clear all", []( Pair & pair ) { pair.clearAll(); }, { { 1, 0 }, { 2, 0 } } },
      { "totals that began again",
         []( Pair & pair ) {
            // The total falls from 10 to 3 while the shown value goes from 7 to 10. The snapshot 3
            // - 10 wraps around, and 3 minus that gives 10 again in U64 arithmetic.
            pair.is( { 1, 3 }, { 1, U64( 3 ) - 10 } );
         },
         { { 1, 10 }, { 2, 70 } } },
      { "a new key with a past",
         []( Pair & pair ) {
            // Total and snapshot agree, so the key begins at 0 with 1000 already behind it.
            pair.is( { 3, 1000 }, { 3, 1000 } );
         },
         { { 1, 7 }, { 2, 70 }, { 3, 0 } } },
      { "erase", []( Pair & pair ) { pair.erase( 1 ); }, { { 2, 70 } } },
      { "erase all", []( Pair & pair ) { pair.eraseAll(); }, {} },
   };
   Shown const before{ { 1, 7 }, { 2, 70 } };
   for( auto const & [ name, change, after ] : changes )
      for( U32 writes = 0, done = false; !done; ++writes ) {
         SCOPED_TRACE( Vek::format( "%s, write %u", name, writes ) );
         SharedRoot const root;
         {
            Pair pair( "totals", "snapshots" );
            pair.is( { 1, 10 }, { 1, 3 } );
            pair.is( { 2, 100 }, { 2, 30 } );
         }
         done = ChildProcess( [ & ] {
            // Lets the given number of writes pass and exits after the next: 0 stops at the first,
            // 3 at the fourth. It is set before the pair is opened, so writes made on opening
            // count as well. _exit runs no destructors, so nothing is tidied up.
            Vek::afterWrite = [ left = writes ]() mutable {
               if( !left-- )
                  _exit( 1 );
            };
            Pair pair( "totals", "snapshots" );
            change( pair );
            return true;
         } ).succeeded();

         // Opened before anything is read, as the next writer would be; what was left half done
         // has to be settled by then.
         Pair const pair( "totals", "snapshots" );
         Published<U64, Entry, std::array<U64, 1>> published( "totals", "snapshots" );
         for( U64 key = 1; key <= 3; ++key ) {
            auto const in = [ & ]( Shown const & shown ) {
               auto const it = shown.find( key );
               return it == shown.end() ? std::nullopt : std::optional( std::array{ it->second } );
            };
            auto const its = published( key );
            // A change that ran to its end must show; one cut short may show either state, but no
            // third.
            EXPECT_TRUE( its == in( after ) || ( !done && its == in( before ) ) ) << key;
         }
         // Ends the loop should the child never succeed.
         ASSERT_LT( writes, 200 );
      }
}

// Whoever reads meanwhile finds each object, however long its writer stands still between two writes.
TEST( CounterPair, isThereWhileBothTablesChange ) {
   SharedRoot const root;
   Pair( "totals", "snapshots" ).is( { 1, 10 }, { 1, 3 } );
   ChildProcess writer( [] {
      Pair pair( "totals", "snapshots" );
      // Set after the pair is opened, so that just the change is slowed, by 20 ms a write.
      Vek::afterWrite = [] { usleep( 20'000 ); };
      pair.is( { 1, 3 }, { 1, U64( 3 ) - 10 } );
      return true;
   } );
   Catalogue::PairReader reader( Catalogue::Pair<U64, Catalogue::Entry<U64, U64>>( "totals", "snapshots" ) );
   for( U64 shown = 0; shown != 10; ) {
      // Starting from 0 each time turns a missing object into a failure, as 0 is neither 7 nor 10.
      shown = 0;
      reader.for_each( [ & ]( U64, auto const & now, auto const & then ) { shown = now.counts - then.counts; } );
      ASSERT_TRUE( shown == 7 || shown == 10 ) << shown;
   }
   EXPECT_TRUE( writer.succeeded() );
}

// There is room for some of the tables that want to grow, but not for others. New objects may have to wait for room, but
// none is counted where nobody sees it.
TEST( CounterPair, showsAllThatItCountsOnceThereIsRoom ) {
   SharedRoot const root;
   EXPECT_TRUE( ChildProcess( [] {
      // A write beyond the limit then fails with an error instead of killing the process.
      signal( SIGXFSZ, SIG_IGN );
      auto const roomFor = []( U64 records ) {
         // Just the soft limit is lowered, so that it can be raised again.
         rlimit const limit{ Plinx::Table<U64, Entry>::bytes( records ), RLIM_INFINITY };
         setrlimit( RLIMIT_FSIZE, &limit );
      };
      Pair pair( "totals", "snapshots" );
      U64 key = 0;
      for( ; key != 16; ++key )
         pair.count( key, []( Entry & entry ) { ++entry.counts; } );
      // What grows before the callback has room for 32 records, what grows after it for 16, so the
      // two tables can end up with different sizes.
      for( ; key != 32; ++key ) {
         roomFor( 32 );
         pair.count( key, [ & ]( Entry & entry ) {
            ++entry.counts;
            roomFor( 16 );
         } );
      }
      roomFor( 32 );
      pair.count( key, []( Entry & entry ) { ++entry.counts; } );
      roomFor( 1000 );
      // With room for 1000 records each key is counted once more. After that each has to be shown,
      // including those that had to wait.
      for( key = 0; key != 40; ++key )
         pair.count( key, []( Entry & entry ) { ++entry.counts; } );
      Published<U64, Entry, std::array<U64, 1>> published( "totals", "snapshots" );
      for( key = 0; key != 40; ++key )
         if( !published( key ) )
            return false;
      return true;
   } ).succeeded() );
}

} // namespace
