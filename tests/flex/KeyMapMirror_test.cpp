/*
 * Checks when an object, here a tunnel interface, is reported gone as the keys that stand for it
 * come, move and go. KeyMapMirror copies one map to another and reports through a callback;
 * KeyMapFollower does so for a map alone and can also ask a list whether an object is to be kept.
 * The first tests write the map within the process, the later ones through a shared table as
 * another process would. Each changes keys, lets time pass with hear() and compares what was
 * reported. After a restart an object is not given up until the others have had time to tell their
 * keys again.
 */
#include "feature/KeyMapMirror.h"

#include "tests/flex/FeatureTest.h"

namespace {

using namespace KoraCounters;
using Table = Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable;

Vek::Trace trace( "KeyMapMirrorTest" );

using Gone = std::multiset<Nelto::IntfId>;

struct Follower {
   explicit Follower( Vek::Ptr<Keldo::EntityManager> const & entities )
      : mirror( entities, "gre", trace, "handleKey", "Test",
         " intfId: ", [ this ]( Nelto::IntfId const & intfId ) { handleGone( intfId ); } ) {}

   // Throws before it notes anything, so a report that failed doesn't look like one that arrived.
   void handleGone( Nelto::IntfId const & intfId ) {
      if( dies )
         throw std::exception();
      gone.insert( intfId );
   }

   bool dies = false;

   // A multiset, so that an object reported twice shows up twice.
   Gone gone;
   // Declared last, so it goes first and its callback can't reach members that are already gone.
   KeyMapMirror<Table> mirror;
};

// Changes are compared only after this has run, since reports may come from the activities and not
// from the write itself. With 0 it does only what is already due.
void hear( Vek::Seconds time = 0.1 ) { // what others have written
   Vek::activityManager().runUntil( Vek::System::currentTime() + time );
}

constexpr Vek::Seconds telling = 61; // those who begin anew have told all by then

using KeyMapMirrors = FeatureTest;

TEST_F( KeyMapMirrors, tellWhatHasReallyGone ) {
   auto const map = mountTable<Table>( entities, "gre/config", VekPlinx::writer );
   auto const mirrored = mountTable<Table>( entities, "gre/status", VekPlinx::writer );
   auto const is = [ & ]( U32 address, char const * intf ) {
      map->greTunnelIntfCounterHwKeyMapEntryIs( { { address, 0 }, intf } );
   };
   auto const del = [ & ]( U32 address ) { map->greTunnelIntfCounterHwKeyMapEntryDel( { address, 0 } ); };

   auto its = std::make_unique<Follower>( entities );
   is( 1, "Tunnel1" );
   is( 2, "Tunnel2" );
   EXPECT_EQ( mirrored->entry().size(), 0 );
   // Copies the keys that are already there before it returns; no hear() is needed for the two.
   its->mirror.start();
   EXPECT_EQ( mirrored->entry().size(), 2 );
   is( 3, "Tunnel1" ); // moves there
   del( 1 );
   hear();
   EXPECT_EQ( its->gone, Gone() );
   // Tunnel2 loses its only key by being overwritten and not by a delete. That alone is no proof
   // that it has gone, so nothing is reported.
   is( 2, "Tunnel4" );
   hear();
   EXPECT_EQ( its->gone, Gone() ); // Tunnel2 may come back
   // Key 3 was Tunnel1's last one after the move, so this delete is what reports it. Key 9 never
   // existed and must do no harm.
   del( 3 );
   del( 9 );
   hear();
   EXPECT_EQ( its->gone, Gone{ "Tunnel1" } );
   EXPECT_EQ( mirrored->entry().size(), 1 );

   is( 5, "Tunnel5" );
   is( 6, "Tunnel6" );
   hear();
   its.reset(); // nobody follows
   is( 2, "Tunnel5" );
   del( 5 );
   del( 6 );
   is( 7, "" ); // an odd one
   its = std::make_unique<Follower>( entities );
   // The list names what was counted before. Tunnel5 has moved to key 2 meanwhile and is kept,
   // while Tunnel4 was overwritten and Tunnel6 deleted, and neither has a key any more.
   its->mirror.start( { "Tunnel4", "Tunnel5", "Tunnel6" } );
   hear( telling );
   EXPECT_EQ( its->gone, ( Gone{ "Tunnel4", "Tunnel6" } ) );
   EXPECT_EQ( *its->mirror.object( { 2, 0 } ), Nelto::IntfId( "Tunnel5" ) );
   EXPECT_FALSE( its->mirror.object( { 7, 0 } ) );
   its->mirror.stop();
   EXPECT_EQ( mirrored->entry().size(), 0 );
   // After stop() the map is no longer followed, so this delete adds nothing to the two reports
   // above.
   del( 2 );
   hear();
   EXPECT_EQ( its->gone.size(), 2 );

   is( 8, "Tunnel8" );
   its->mirror.start();
   // A report that throws must not be lost. The first attempt fails on the delete and the second
   // at the end of the wait; as the list still names Tunnel8, the third start reports it again.
   its->dies = true;
   del( 8 );
   EXPECT_ANY_THROW( hear() );
   its = std::make_unique<Follower>( entities );
   its->dies = true;
   its->mirror.start( { "Tunnel8" } );
   EXPECT_ANY_THROW( hear( telling ) );
   its = std::make_unique<Follower>( entities );
   its->mirror.start( { "Tunnel8" } );
   hear( telling );
   EXPECT_EQ( its->gone, Gone{ "Tunnel8" } );
}

// Whatever the keys do between two looks, each look tells what is there then.
TEST_F( KeyMapMirrors, bringNothingBackThatHasLeftItsList ) {
   std::set<Nelto::IntfId> listed{ "Tunnel1" };
   Gone gone;
   auto const map = mountTable<Table>( entities, "gre", VekPlinx::writer );
   auto const is = [ & ]( U32 address, char const * intf ) {
      map->greTunnelIntfCounterHwKeyMapEntryIs( { { address, 0 }, intf } );
   };
   auto const del = [ & ]( U32 address ) { map->greTunnelIntfCounterHwKeyMapEntryDel( { address, 0 } ); };
   KeyMapFollower<Table> follower(
      entities, "gre", [ & ]( Nelto::IntfId const & intfId ) { gone.insert( intfId ); },
      [ & ]( Nelto::IntfId const & intfId ) { return listed.contains( intfId ); } );
   EXPECT_FALSE( follower.admit( "Tunnel1" ) ); // nothing is counted yet
   is( 1, "Tunnel1" );
   follower.start();
   listed.clear();
   // Leaving the list is enough to be reported, at once and with the key still there.
   follower.handleListed( "Tunnel1" );
   EXPECT_EQ( gone, Gone{ "Tunnel1" } );
   hear();
   EXPECT_FALSE( follower.admit( "Tunnel1" ) ); // its key is still there
   del( 1 );
   hear();
   is( 2, "Tunnel1" );
   // The old key has been seen to go, so key 2 stands for a new object that may be counted, even
   // before the next look.
   EXPECT_TRUE( follower.admit( "Tunnel1" ) );
   listed.insert( "Tunnel1" );
   follower.handleListed( "Tunnel1" );
   gone.clear();
   // The list still names Tunnel1, so losing its last key doesn't report it. That waits until it
   // leaves the list as well.
   del( 2 );
   hear();
   EXPECT_EQ( gone, Gone() );
   listed.clear();
   follower.handleListed( "Tunnel1" );
   EXPECT_EQ( gone, Gone{ "Tunnel1" } );

   // It leaves the list, and is back under another key before the next look.
   hear();
   is( 4, "Tunnel4" );
   hear();
   follower.handleListed( "Tunnel4" );
   del( 4 );
   is( 5, "Tunnel4" );
   hear();
   // The new key makes it a new object, although no look ever saw it without a key.
   EXPECT_TRUE( follower.admit( "Tunnel4" ) );

   // Its key comes, counts and goes between two looks.
   gone.clear();
   is( 3, "Tunnel3" );
   // Admitting it is what makes it known. Without that, no look would have seen key 3, and its
   // counts would stay for good.
   EXPECT_TRUE( follower.admit( "Tunnel3" ) );
   del( 3 );
   hear();
   EXPECT_EQ( gone, Gone{ "Tunnel3" } );
}

// A tunnel has a key on each chip. One of them is given to another tunnel, and the others go: only if that was the last one
// it may come back elsewhere.
TEST_F( KeyMapMirrors, knowObjectsByAllTheirKeys ) {
   std::set<Nelto::IntfId> listed;
   Gone gone;
   auto const map = mountTable<Table>( entities, "gre", VekPlinx::writer );
   auto const is = [ & ]( U32 chip, char const * intf ) {
      map->greTunnelIntfCounterHwKeyMapEntryIs( { { 1, chip }, intf } );
   };
   auto const del = [ & ]( U32 chip ) { map->greTunnelIntfCounterHwKeyMapEntryDel( { 1, chip } ); };
   KeyMapFollower<Table> follower(
      entities, "gre", [ & ]( Nelto::IntfId const & intfId ) { gone.insert( intfId ); },
      [ & ]( Nelto::IntfId const & intfId ) { return listed.contains( intfId ); } );
   follower.start();
   // Runs six cases: each of the three chips is the one whose key goes to Tunnel2, once before the
   // other keys are deleted and once after.
   for( bool const isLast : { false, true } )
      for( U32 const given : { 0, 1, 2 } ) {
         SCOPED_TRACE( testing::Message() << isLast << given );
         gone.clear();
         for( U32 const chip : { 0, 1, 2 } )
            is( chip, "Tunnel1" );
         hear();
         if( !isLast )
            is( given, "Tunnel2" );
         for( U32 const chip : { 0, 1, 2 } )
            if( chip != given )
               del( chip );
         is( given, "Tunnel2" );
         hear();
         // If the others go last, a delete takes Tunnel1's final key and it is reported now. If
         // the final key is overwritten instead, the report waits until that key is deleted,
         // together with Tunnel2's.
         EXPECT_EQ( gone, isLast ? Gone() : Gone{ "Tunnel1" } );
         del( given );
         hear();
         EXPECT_EQ( gone, ( Gone{ "Tunnel1", "Tunnel2" } ) );

         // It leaves the list, and then one of its keys is told once more.
         for( U32 const chip : { 0, 1, 2 } )
            is( chip, "Tunnel1" );
         hear();
         follower.handleListed( "Tunnel1" );
         // Writing the same name under the same key is not a new key, so Tunnel1 stays shut out.
         is( given, "Tunnel1" );
         hear();
         EXPECT_FALSE( follower.admit( "Tunnel1" ) );
         // Leaves the map without keys, as the next case expects it.
         for( U32 const chip : { 0, 1, 2 } )
            del( chip );
         hear();
      }
}

// Another agent finds its table damaged, and tells all once more.
TEST_F( KeyMapMirrors, loseNothingToATableThatBeginsAfresh ) {
   using Entry = Table::Entry;
   Vek::String const path = "gre/greTunnelIntfCounterHwKeyMapEntry", file = Plinx::tablePath( Mem::root(), path );
   Plinx::Map<CounterHwKey, Entry> others;
   others.writerIs( path, 1 );
   others.is( { { 1, 0 }, "Tunnel1" } );
   others.is( { { 2, 0 }, "Tunnel2" } );
   Gone gone;
   KeyMapFollower<Table> follower(
      entities, "gre", [ & ]( Nelto::IntfId const & intfId ) { gone.insert( intfId ); } );
   follower.start();
   hear();
   for( bool const removed : { false, true } ) {
      SCOPED_TRACE( removed );
      gone.clear();
      // Either the file is gone or its header is spoilt in place. Both times the writer has to
      // begin with an empty table.
      if( removed )
         std::filesystem::remove( file );
      else
         reinterpret_cast<Plinx::TableHeader *>( Mem::mapFile( file, 0 ).data() )->capacity = 7;
      others.writerIs( path, 1 );
      // Much shorter than `telling`, so the empty table must not yet cost any object its counts.
      hear( 5 );
      others.is( { { 1, 0 }, "Tunnel1" } );
      hear( telling );
      // Only Tunnel1 is told again. Tunnel2 is given up in the first round, so the second has
      // nothing left to report.
      EXPECT_EQ( gone, removed ? Gone() : Gone{ "Tunnel2" } );
   }
   gone.clear();
   others.del( { 1, 0 } );
   hear();
   EXPECT_EQ( gone, Gone{ "Tunnel1" } );
}

// Another process writes the map, so it is heard of by looks, and what comes and goes in between may not be.
struct KeyMapsOfOthers : FeatureTest {
   KeyMapsOfOthers() { others.writerIs( path, 1 ); }

   void is( U32 address, char const * intf ) { others.is( { { address, 0 }, intf } ); }

   void del( U32 address ) { others.del( { address, 0 } ); }

   Vek::String const path = "gre/greTunnelIntfCounterHwKeyMapEntry";
   Plinx::Map<CounterHwKey, Table::Entry> others;
   std::set<Nelto::IntfId> listed;
   Gone gone;
   // Declared after `listed` and `gone`, which its callbacks use, so it is destroyed before them.
   // It is built before the table has a writer, but doesn't follow until a test starts it.
   KeyMapFollower<Table> follower{ entities, "gre",
      [ this ]( Nelto::IntfId const & intfId ) { gone.insert( intfId ); },
      [ this ]( Nelto::IntfId const & intfId ) { return listed.contains( intfId ); } };
};

TEST_F( KeyMapsOfOthers, loseAnObjectWhoseKeyWentUnheard ) {
   follower.start();
   hear();
   is( 1, "Tunnel1" );
   // Both answer right after the write, with no hear() in between. From here on Tunnel1 is known
   // and has to be reported, though its delete and the next key fall between two looks.
   EXPECT_TRUE( follower.object( { 1, 0 } ) && follower.admit( "Tunnel1" ) );
   hear( 0 );
   del( 1 );
   is( 2, "Tunnel2" ); // in its place
   hear( 2 );
   EXPECT_EQ( gone, Gone{ "Tunnel1" } );
}

// Whatever their former keys stand for by now.
TEST_F( KeyMapsOfOthers, loseObjectsThatHaveExchangedTheirKeys ) {
   is( 1, "Tunnel1" );
   is( 2, "Tunnel2" );
   follower.start();
   hear();
   // Between these two writes Tunnel1 has no key at all, yet it must not be reported.
   is( 1, "Tunnel2" );
   is( 2, "Tunnel1" );
   hear( telling );
   EXPECT_EQ( gone, Gone() );
   // Key 1 stands for Tunnel2 by now, so Tunnel2 is the one that goes, and not its first owner.
   del( 1 );
   hear();
   EXPECT_EQ( gone, Gone{ "Tunnel2" } );
   del( 2 );
   hear();
   EXPECT_EQ( gone, ( Gone{ "Tunnel1", "Tunnel2" } ) );
}

TEST_F( KeyMapsOfOthers, loseWhoIsntToldAgainThoughItsKeyIs ) {
   follower.start();
   for( bool const isList : { false, true } ) { // that begins afresh, or the map
      SCOPED_TRACE( isList );
      gone.clear();
      is( 1, "Tunnel1" );
      hear();
      if( isList )
         follower.handleToldAnew( "Tunnel1" );
      else {
         std::filesystem::remove( Plinx::tablePath( Mem::root(), path ) );
         others.writerIs( path, 1 );
      }
      // The key is back, but under another name. That must not count as a sign of Tunnel1, which
      // is given up once the wait is over.
      is( 1, "Tunnel2" );
      hear();
      EXPECT_EQ( gone, Gone() );
      hear( telling );
      EXPECT_EQ( gone, Gone{ "Tunnel1" } );
      // Waits the full time, so that nothing still pending from this round is reported in the next
      // one.
      del( 1 );
      hear( telling );
   }
}

TEST_F( KeyMapsOfOthers, forgetWhoHasLeftTheListWhenItsKeyIsGivenToAnother ) {
   listed = { "Tunnel1" };
   is( 1, "Tunnel1" );
   follower.start();
   hear();
   listed.clear();
   follower.handleListed( "Tunnel1" );
   // Tunnel1 was reported when it left the list. It must be forgotten by then, or the delete of
   // the key that replaced it would report it a second time.
   is( 1, "Tunnel2" );
   hear();
   del( 1 );
   hear();
   EXPECT_EQ( gone, ( Gone{ "Tunnel1", "Tunnel2" } ) ); // once each
}

// The list decides over what an earlier agent has counted, and over nothing else.
TEST_F( KeyMapsOfOthers, keepWhatNoListNamesWhenTheyBeginAfresh ) {
   for( std::vector<Nelto::IntfId> const & counted : { { "Tunnel3" }, std::vector<Nelto::IntfId>() } ) {
      gone.clear();
      // Tunnel3 was counted before and the list doesn't name it, so it is reported although its
      // key is there. Tunnel1 isn't named either, but nothing was counted for it earlier, so it is
      // left alone.
      follower.start( counted, [ this ]( Nelto::IntfId const & intfId ) { gone.insert( intfId ); } );
      is( 1, "Tunnel1" );
      is( 3, "Tunnel3" );
      hear( telling );
      EXPECT_EQ( gone, Gone( counted.begin(), counted.end() ) );
      std::filesystem::remove( Plinx::tablePath( Mem::root(), path ) );
      others.writerIs( path, 1 );
      hear( 5 );
      is( 1, "Tunnel1" );
      is( 3, "Tunnel3" );
      hear( telling );
      // The map has begun afresh and told both keys again, which must add no further report.
      EXPECT_EQ( gone, Gone( counted.begin(), counted.end() ) );
      // Ends this round's following, so that the next can start with another set of earlier
      // counts. The two keys stay in the map.
      follower.stop();
   }
}

} // namespace
