/*
 * Checks that a directory makes entities by name and type, keeps the first one under a name, and
 * tells its watchers of additions and removals. The follower asks the directory back during each
 * notice, so its log also shows that the entry is already there, or already gone, when the news
 * arrives.
 */
#include "vek/Dir.h"

#include <gtest/gtest.h>

using Vek::make;
using Vek::Ptr;

namespace {

struct Nameless : Vek::Entity {
   VEK_ATTR( U32, value );
};

struct Other : Vek::Entity {
   using Entity::Entity;
};

struct Follower : Vek::Entity {
   explicit Follower( Ptr<Vek::Dir> const & dir )
      : dir( dir, this, { { Vek::Dir::entityAttr, &Follower::entity } } ) {}

   void entity( Vek::String const & name ) { heard += name + ( dir->entityHas( name ) ? "+ " : "- " ); }

   Vek::String heard;
   Vek::Watch<Vek::Dir> dir;
};

TEST( Dir, holdsEntitiesOfAnyTypeUnderTheirNames ) {
   auto const dir = make<Vek::Dir>( "dir" );
   auto const follower = make<Follower>( dir );
   auto const a = dir->createEntity( "a", Vek::type<Nameless>() ).cast<Nameless>();
   ASSERT_TRUE( a );
   EXPECT_EQ( a->name(), "a" );
   a->valueIs( 5 );
   EXPECT_EQ( dir->createEntity( "a", Vek::type<Other>() ), a ) << "what is there stays";
   EXPECT_EQ( dir->entity<Nameless const>( "a" ), a );
   EXPECT_EQ( dir->entity<Other>( "a" ), nullptr );
   EXPECT_EQ( dir->entity<Other>( "b" ), nullptr );

   EXPECT_EQ( dir->createEntity( "b", Vek::type<Other>() )->name(), "b" );
   for( auto const & [ name, entity ] : dir->entity() )
      dir->deleteEntity( name );
   // Gone since the loop, so this must add no second "b- " to the log.
   dir->deleteEntity( "b" );
   // a still holds the removed entity, so its address cannot be reused and the inequality proves a
   // fresh one.
   EXPECT_NE( dir->createEntity( "a", Vek::type<Nameless>() ), a );
   EXPECT_EQ( follower->heard, "a+ b+ a- b- a+ " );
}

} // namespace
