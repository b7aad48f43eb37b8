/*
 * Tests a watch that reports the keys that changed, even when the whole collection is emptied at
 * once. The listener collects the reported keys, while the keeper, an ordinary watcher, puts key 3
 * back when it hears of the emptying. The second test ends the watch from within its own handler.
 */
#include "vek/KeyWatch.h"

#include <gtest/gtest.h>

#include <optional>
#include <set>

namespace {

struct Numbers : Vek::Entity {
   VEK_COLL( U32, U32, square );
};

struct NumberListener {
   explicit NumberListener( Vek::Ptr<Numbers> const & numbers )
      : watch( std::in_place, numbers, VEK_KEYS( Numbers, square ), this, &NumberListener::handleSquare ) {}

   void handleSquare( U32 number ) {
      heard.insert( number );
      // Destroys the watch while it is still calling this handler, which it has to cope with.
      if( number == last )
         watch.reset();
   }

   std::multiset<U32> heard;
   U32 last = 0;
   std::optional<Vek::KeyWatch<Numbers, U32>> watch;
};

// Fills in again what others need, before they hear that it was emptied.
struct NumberKeeper {
   explicit NumberKeeper( Vek::Ptr<Numbers> const & numbers )
      : watch( numbers, this, { { Numbers::squareAttr, &NumberKeeper::handleSquares } } ) {}

   void handleSquares() {
      if( !watch->squares() )
         watch->squareIs( 3, 9 );
   }

   Vek::Watch<Numbers> const watch;
};

TEST( KeyWatch, tellsEachKeyThatHasChangedAndNoOther ) {
   using Heard = std::multiset<U32>;
   auto const numbers = Vek::make<Numbers>();
   numbers->squareIs( 1, 1 ); // is there already
   // Made before the listener, because watchers are told in the order in which they began.
   NumberKeeper const keeper( numbers );
   NumberListener listener( numbers );
   auto const heard = [ & ] { return std::exchange( listener.heard, {} ); };
   EXPECT_EQ( heard(), Heard() );
   for( U32 const number : { 2, 3, 4, 5 } )
      numbers->squareIs( number, number * number );
   EXPECT_EQ( heard(), ( Heard{ 2, 3, 4, 5 } ) );
   numbers->squareIs( 4, 17 );
   numbers->squareDel( 5 );
   EXPECT_EQ( heard(), ( Heard{ 4, 5 } ) );
   numbers->squareDelAll();
   // Key 3 is told although the keeper has already restored it with the same value, 9.
   EXPECT_EQ( heard(), ( Heard{ 1, 2, 3, 4 } ) );
   numbers->squareDelAll();
   EXPECT_EQ( heard(), Heard{ 3 } );
}

TEST( KeyWatch, endsWithAnyOfItsReactions ) {
   auto const numbers = Vek::make<Numbers>();
   NumberListener listener( numbers );
   for( U32 number = 0; number != 100; ++number )
      numbers->squareIs( 1000 + number, number );
   listener.heard.clear();
   listener.last = 1050;
   numbers->squareDelAll();
   EXPECT_TRUE( listener.heard.contains( 1050 ) );
   // The test leaves the order of the keys open, so it asks only that some were not told.
   EXPECT_LT( listener.heard.size(), 100u );
}

} // namespace
