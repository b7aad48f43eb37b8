// A key map, the list of its objects and their counts change at random. What its follower tells is compared with what
// there is.

#include "feature/KeyMapFollower.h"
#include "tests/flex/FeatureTest.h"

#include <random>

namespace {

using namespace KoraCounters;
using Table = Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable;
using Nelto::IntfId;

// A change goes to the real map or list and also to plain sets and maps beside it. The follower
// calls back into handleGone and listed_, so what it reports is checked while a step is still
// running.
class KeyMapModel : public FeatureTest {
 protected:
   KeyMapModel() { map_.writerIs( path_, 1 ); }

   // Of ten draws three set a key, two delete one, three count, one lists and one unlists. With 6
   // keys for 12 names, keys are often overwritten, and several may name the same interface.
   void change() {
      U32 const key = random_() % 6;
      IntfId const intfId = "Tunnel" + std::to_string( random_() % 12 );
      switch( random_() % 10 ) {
      case 0:
      case 1:
      case 2:
         keys_[ key ] = intfId;
         map_.is( { { key, 0 }, intfId } );
         break;
      case 3:
      case 4:
         keys_.erase( key );
         map_.del( { key, 0 } );
         break;
      case 5:
      case 6:
      case 7:
         count( key );
         break;
      case 8:
         listed_.insert( intfId );
         // Being listed again ends the state of having left, so the interface may be counted once
         // more.
         left_.erase( intfId );
         follower_.handleListed( intfId );
         break;
      default:
         if( !listed_.erase( intfId ) )
            break;
         left_.insert( intfId );
         // While leaving_ is set, handleGone accepts this interface even if a key still names it.
         leaving_ = intfId;
         follower_.handleListed( intfId );
         leaving_ = {};
         EXPECT_FALSE( counted_.contains( intfId ) ) << intfId;
      }
   }

   void look() { // and everything has been heard of
      hear( 1.1 );
      for( auto const & [ key, intfId ] : keys_ )
         hear( key, intfId );
      std::erase_if( heard_, [ this ]( auto const & its ) { return !keys_.contains( its.first ); } );
      for( auto & [ intfId, keys ] : movedOn_ )
         std::erase_if( keys, [ & ]( U32 key ) { return isNamed( intfId ) || !keys_.contains( key ); } );
      // A counted interface needs a reason to be there: it is listed, a key names it, or a key
      // that once stood for it still exists under another name.
      for( IntfId const & intfId : counted_ )
         EXPECT_TRUE( listed_.contains( intfId ) || isNamed( intfId ) || !movedOn_[ intfId ].empty() ) << intfId;
      for( auto const & [ key, intfId ] : keys_ ) {
         count( key );
         // count has just tried to admit it, so exactly one of the two holds: it is counted, or it
         // was unlisted and no key has newly named it since.
         EXPECT_NE( counted_.contains( intfId ), left_.contains( intfId ) ) << intfId;
      }
   }

   void beginAfresh() { // its writer finds it damaged or gone, and tells all once more
      look();
      std::filesystem::remove( Plinx::tablePath( Mem::root(), path_ ) );
      map_.writerIs( path_, 1 );
      hear( 1 + random_() % 30 );
      for( auto const & [ key, intfId ] : keys_ )
         map_.is( { { key, 0 }, intfId } );
      // With heard_ empty, look takes each key as newly named, which removes its interface from
      // left_ and expects it to be counted again.
      heard_.clear();
      movedOn_.clear();
      hear( 61 );
      look();
   }

   bool isEmpty() const { return keys_.empty(); }

   void start() { follower_.start(); }

 private:
   static void hear( Vek::Seconds time ) { Vek::activityManager().runUntil( Vek::System::currentTime() + time ); }

   void hear( U32 key, IntfId const & intfId ) {
      IntfId const former = std::exchange( heard_[ key ], intfId );
      if( former == intfId )
         return;
      left_.erase( intfId );
      if( former != IntfId() )
         movedOn_[ former ].insert( key );
   }

   void count( U32 key ) {
      IntfId const * const found = follower_.object( { key, 0 } );
      ASSERT_EQ( found ? *found : IntfId(), keys_.contains( key ) ? keys_[ key ] : IntfId() );
      if( !found || counted_.contains( *found ) )
         return;
      IntfId const intfId = *found;
      hear( key, intfId );
      if( follower_.admit( intfId ) )
         counted_.insert( intfId );
   }

   void handleGone( IntfId const & intfId ) {
      EXPECT_TRUE( intfId == leaving_ || ( !listed_.contains( intfId ) && !isNamed( intfId ) ) ) << intfId;
      counted_.erase( intfId );
   }

   bool isNamed( IntfId const & intfId ) const {
      return std::ranges::any_of( keys_, [ & ]( auto const & its ) { return its.second == intfId; } );
   }

   Vek::String const path_ = "gre/greTunnelIntfCounterHwKeyMapEntry";
   std::mt19937 random_;
   Plinx::Map<CounterHwKey, Table::Entry> map_;
   std::map<U32, IntfId> keys_, heard_;
   std::map<IntfId, std::set<U32>> movedOn_; // who has no key left: those that stood for it last, and are still there
   std::set<IntfId> listed_, left_, counted_;
   IntfId leaving_;
   // Declared last, so it is made after the sets that its callbacks read and destroyed before
   // them.
   KeyMapFollower<Table> follower_{ entities, "gre", [ this ]( IntfId const & intfId ) { handleGone( intfId ); },
      [ this ]( IntfId const & intfId ) { return listed_.contains( intfId ); } };
};

TEST_F( KeyMapModel, holds ) {
   start();
   for( int round = 0; round != 5000 && !HasFailure(); ++round ) {
      SCOPED_TRACE( round );
      // 7 and 12 share no factor, so twelve rounds in a row bring each number of changes from 0 to
      // 11 once, beginning with 0, 7, 2, 9.
      for( U32 changes = static_cast<U32>( round * 7 % 12 ); changes; --changes )
         change();
      look();
      if( round % 50 == 49 && !isEmpty() )
         beginAfresh();
   }
}

} // namespace
