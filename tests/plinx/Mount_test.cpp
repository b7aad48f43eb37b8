/*
 * Mounts one entity with a map and an array under one path and checks who keeps what when it is
 * unmounted, detached, or mounted again with another type. The fixture's root is declared before
 * its mount, so the folder outlives the mount. The tests go through mounted(), which asks for the
 * same path again and again; as long as somebody holds the entity, that must give the same one.
 */
#include "plinx/Mount.h"

#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

#include <malloc.h>

namespace {

struct Entry {
   U32 key = 0;
   U64 count = 0;

   VEK_VALUE( Entry, key, count );
};

struct Counts : Vek::Entity {
   PLINX_MAP( U32, Entry, entry );
   PLINX_ARRAY( U64, count );
};

class MountTest : public testing::Test {
 protected:
   Vek::Ptr<Counts> mounted( VekPlinx::VekPlinxType type ) {
      VekPlinx::MountInfo info( type );
      info.collectionInfoIs( { "count", 8 } );
      mount_.doMount( "a/counts", Vek::type<Counts>(), info );
      return mount_.getEntity<Counts>( "a/counts" );
   }

   SharedRoot const root_;
   VekPlinx::Mount mount_{ Vek::make<Keldo::EntityManager>() };
};

} // namespace

TEST_F( MountTest, unmountingTakesNothingFromOtherHolders ) {
   auto const one = mounted( VekPlinx::writer );
   one->countIs( 3, 7 );
   one->entryIs( { 5, 50 } );
   EXPECT_EQ( mounted( VekPlinx::writer ), one );
   mount_.doUnmount( "a/counts" );
   EXPECT_FALSE( mount_.getEntity( "a/counts" ) );
   EXPECT_EQ( one->count( 3 ), 7u );
   one->entryIs( { 5, 51 } );

   // One is still held, so mounting finds it, with the 51 written while nothing was mounted.
   EXPECT_EQ( mounted( VekPlinx::writer ), one );
   EXPECT_EQ( one->count( 3 ), 7u );
   EXPECT_EQ( one->entry( 5 ).count, 51u );
}

TEST_F( MountTest, aDetachedArrayReads0UntilItIsMountedAgain ) {
   auto const one = mounted( VekPlinx::writer );
   one->countIs( 3, 7 );
   // Only this object lets go of the counts; the file keeps the 7 for the next mount.
   one->count().cleanupAndDetach();
   EXPECT_EQ( one->count( 3 ), 0u );
   mount_.doUnmount( "a/counts" );
   EXPECT_EQ( mounted( VekPlinx::writer ), one );
   EXPECT_EQ( one->count( 3 ), 7u );
}

TEST_F( MountTest, aReaderBecomesTheWriter ) {
   auto const one = mounted( VekPlinx::reader );
   EXPECT_EQ( one->count( 3 ), 0u );
   EXPECT_EQ( mounted( VekPlinx::writer ), one );
   one->countIs( 3, 7 );
   // Asking for less takes nothing away: it can still write afterwards.
   EXPECT_EQ( mounted( VekPlinx::reader ), one );
   one->countIs( 3, 8 );
   EXPECT_EQ( one->count( 3 ), 8u );
}

// A full switch has hundreds of thousands of keys, in many tables.
TEST_F( MountTest, onlyWhoIsToldOfChangesKeepsTheKeys ) {
   struct Listener {
      void handleEntry( U32 const & key ) { keys.push_back( key ); }
      std::vector<U32> keys;
   } listener;
   constexpr U32 entries = 100000;
   Plinx::Map<U32, Entry> others;
   others.writerIs( "a/counts/entry", entries );
   for( U32 key = 0; key != entries; ++key )
      others.is( { key, 1 } );
   // Bytes in use on the heap, with the large blocks that malloc maps on their own.
   auto const heap = [] {
      auto const its = mallinfo2();
      return its.uordblks + its.hblkhd;
   };
   auto const before = heap();
   Vek::Watch<Counts const> const read(
      mounted( VekPlinx::reader ), &listener, { { Counts::entryAttr, &Listener::handleEntry } } );
   EXPECT_EQ( read->entry( 5 ).count, 1 );
   // Fewer bytes than keys: 100000 keys of 4 bytes would already take 400000.
   EXPECT_LT( heap() - before, entries );

   EXPECT_EQ( mounted( VekPlinx::notified ), read );
   others.is( { 5, 2 } );
   usleep( 100000 );
   while( Vek::activityManager().runOnce() )
      ;
   // Only the change after the switch to notified is told, not the 100000 keys that were there.
   EXPECT_EQ( listener.keys, std::vector<U32>{ 5 } );
}
