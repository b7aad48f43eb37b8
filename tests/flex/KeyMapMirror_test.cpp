#include "flex/KeyMapMirror.h"

#include "tests/flex/FeatureTest.h"

namespace {

using namespace KoraCounters;
using Table = Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable;

Vek::Trace trace( "KeyMapMirrorTest" );

struct Follower {
   explicit Follower( Vek::Ptr<Keldo::EntityManager> const & entities )
      : mirror(
         entities, "gre", trace, "handleKey", "GreTunnelInterface", " intfId: ", this, &Follower::handleGone ) {}

   void handleGone( Nelto::IntfId const & intfId ) {
      if( dies )
         throw std::exception();
      gone.insert( intfId );
   }

   bool dies = false;

   std::multiset<Nelto::IntfId> gone;
   KeyMapMirror<Table> mirror;
};

using KeyMapMirrors = FeatureTest;

TEST_F( KeyMapMirrors, tellWhatHasReallyGone ) {
   using Gone = std::multiset<Nelto::IntfId>;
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
   its->mirror.start();
   EXPECT_EQ( mirrored->entry().size(), 2 );
   is( 3, "Tunnel1" ); // moves there
   del( 1 );
   EXPECT_EQ( its->gone, Gone() );
   is( 2, "Tunnel4" );
   EXPECT_EQ( its->gone, Gone() ); // Tunnel2 may come back
   del( 3 );
   del( 9 );
   EXPECT_EQ( its->gone, Gone{ "Tunnel1" } );
   EXPECT_EQ( mirrored->entry().size(), 1 );

   is( 5, "Tunnel5" );
   is( 6, "Tunnel6" );
   its.reset(); // nobody follows
   is( 2, "Tunnel5" );
   del( 5 );
   del( 6 );
   is( 7, "" ); // an odd one
   its = std::make_unique<Follower>( entities );
   its->mirror.start();
   EXPECT_EQ( its->gone, ( Gone{ "Tunnel4", "Tunnel6" } ) );
   EXPECT_EQ( *its->mirror.object( { 2, 0 } ), Nelto::IntfId( "Tunnel5" ) );
   EXPECT_FALSE( its->mirror.object( { 7, 0 } ) );
   its->mirror.stop();
   EXPECT_EQ( mirrored->entry().size(), 0 );
   del( 2 );
   EXPECT_EQ( its->gone.size(), 2 );

   is( 8, "Tunnel8" );
   its->mirror.start();
   its->dies = true;
   EXPECT_ANY_THROW( del( 8 ) );
   its = std::make_unique<Follower>( entities );
   its->dies = true;
   EXPECT_ANY_THROW( its->mirror.start() );
   its = std::make_unique<Follower>( entities );
   its->mirror.start();
   EXPECT_EQ( its->gone, Gone{ "Tunnel8" } );
}

} // namespace
