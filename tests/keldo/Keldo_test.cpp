/*
 * Checks the tree of entities that agents share: how paths lead to entities, how directories take
 * in what lies below them, and how an agent learns that its mounts are there. An agent asks for
 * its mounts in doInit() and gets the answer in doMountsComplete(), which comes from the activity
 * loop, so the tests call runLoop() before they look. The entity manager is held by the test and
 * not by an agent, so its state can pass from one agent to the next. The last test is about flush
 * requests, which complete at once or when they are no longer held.
 */
#include "agent/Agent.h"
#include "vek/Loop.h"

#include <gtest/gtest.h>

using Vek::make;
using Vek::Ptr;
using Vek::String;

namespace {

struct Config : Vek::Entity {
   VEK_ATTR( U32, value );
};

struct Status : Vek::Entity {
   using Entity::Entity;
};

TEST( Keldo, keepsOneEntityForEachPath ) {
   auto const state = make<Keldo::EntityManager>();
   EXPECT_EQ( state->getEntity( "a/b" ), nullptr );
   EXPECT_EQ( state->getEntity( "" ), nullptr );
   // A leading slash makes no difference: the same entity is found as "a/b" below.
   auto const b = state->entityIs<Config>( "/a/b" );
   EXPECT_EQ( b->name(), "b" );
   EXPECT_EQ( state->getEntity<Config const>( "a/b" ), b );
   // A lookup with the wrong type gives null, while entityIs() on a taken path gives back what is
   // there, even if another type is asked for.
   EXPECT_EQ( state->getEntity<Status>( "a/b" ), nullptr );
   EXPECT_EQ( state->entityIs( "a/b", Vek::type<Status>() ), b );
   // Only the full path has an entity; the step on the way to it has none.
   EXPECT_EQ( state->getEntity( "a" ), nullptr );
}

TEST( Keldo, directoriesHoldWhatIsMountedBelow ) {
   auto const state = make<Keldo::EntityManager>();
   auto const before = state->entityIs<Config>( "dir/before" );
   auto const deeper = state->entityIs<Config>( "dir/x/deeper" );
   // This path begins with the letters "dir" too, but lies outside the directory. Comparing paths
   // without the slash would take it in.
   auto const neighbour = state->entityIs<Config>( "dirty/y" );
   auto const dir = state->entityIs<Vek::Dir>( "dir" );
   auto const after = state->entityIs<Config>( "/dir/after" );
   auto const created = dir->createEntity( "created", Vek::type<Status>() );
   EXPECT_EQ( dir->entity( "before" ), before );
   EXPECT_EQ( dir->entity( "after" ), after );
   // These are before, after and created. The deeper entity isn't among them, as it lies below
   // "dir/x", which has no entity yet.
   EXPECT_EQ( dir->entitys(), 3u );
   EXPECT_EQ( state->getEntity( "dir/before" ), before );
   EXPECT_EQ( state->getEntity( "dir/created" ), created );
   EXPECT_EQ( state->getEntity( "dir/x/deeper" ), deeper );
   EXPECT_EQ( state->getEntity( "dirty/y" ), neighbour );

   // A directory made late is entered in its parent and takes in what was already below it.
   auto const x = state->entityIs<Vek::Dir>( "dir/x" );
   EXPECT_EQ( dir->entity( "x" ), x );
   EXPECT_EQ( x->entity( "deeper" ), deeper );
   // Deleting the directory also takes away the paths below it.
   dir->deleteEntity( "x" );
   EXPECT_EQ( state->getEntity( "dir/x/deeper" ), nullptr );
}

// Mounts two entities, one of them twice, and counts its own lives in the second.
struct Agent : AgentBase::CAgent {
   using CAgent::CAgent;

   void doInit() override {
      auto const group = entityManager()->getMountGroup( this );
      group->doMount( { cellPath() + "/config", Vek::type<Config>(), "r" } );
      group->doMount( { "lives", Vek::type<Config>(), "w" } );
      // The path is already there as a Config and stays one, yet this mount is still listed as the
      // third, with its own type and mode.
      group->doMount( { cellPath() + "/config", Vek::type<Status>(), "wc" } );
      local = createLocalEntity( "Local", Vek::type<Vek::Dir>(), "interface/all" );
      localEntitiesCreatedIs( true );
      group->doClose( false, "", 0.0 );
      // Closing twice must not lead to a second answer, which would show as another entry in
      // status.
      group->doClose( false, "", 0.0 );
   }

   void doMountsComplete( Keldo::MountStatus mountStatus, Ptr<Keldo::EntityManager> const & state ) override {
      status.push_back( mountStatus );
      // The entity is touched only after success; otherwise lives stays 0.
      if( mountStatus == Keldo::mountSuccess_ )
         lives = state->getEntity<Config>( "lives" )->valueInc( 1 );
   }

   Ptr<Vek::Entity> local;
   std::vector<Keldo::MountStatus> status;
   U32 lives = 0;
};

// Runs until there is no more work, so whatever was put off is done on return.
void runLoop() {
   while( Vek::activityManager().runOnce() )
      ;
}

TEST( Keldo, agentsComeToLifeOnceTheirMountsAreThere ) {
   auto const state = make<Keldo::EntityManager>();
   // Each round drops its agent at the end. The second one finds the count the first has left and
   // raises it to 2.
   for( U32 const life : { 1, 2 } ) {
      auto const agent = make<Agent>( "Tester" );
      AgentBase::start( agent, state, "cell/1" );
      // Starting alone must not call back; the answer has to wait for the loop.
      EXPECT_TRUE( agent->status.empty() );
      runLoop();
      EXPECT_EQ( agent->status, std::vector{ Keldo::mountSuccess_ } );
      EXPECT_EQ( agent->lives, life ) << "the state outlives its agents";
      EXPECT_EQ( state->getEntity( "interface/all" ), agent->local );
      EXPECT_TRUE( state->getEntity<Config>( "cell/1/config" ) );
      auto const & mounts = state->getMountGroup( agent.get() )->mounts();
      ASSERT_EQ( mounts.size(), 3u );
      EXPECT_EQ( mounts[ 2 ].path + " " + mounts[ 2 ].type.name + " " + mounts[ 2 ].mode,
         "cell/1/config {anonymous}::Status wc" );
   }
}

TEST( Keldo, agentsHearOfMountsThatFail ) {
   auto const state = make<Keldo::EntityManager>();
   state->mountStatusIs( Keldo::mountFailed_ );
   auto const agent = make<Agent>( "Tester" );
   AgentBase::start( agent, state );
   runLoop();
   EXPECT_EQ( agent->status, std::vector{ Keldo::mountFailed_ } );
}

TEST( Keldo, agentsDroppedBeforeTheirMountsAreLeftAlone ) {
   auto const state = make<Keldo::EntityManager>();
   // The test keeps no reference, so the agent is gone before the loop runs. Its mount has already
   // made "lives", which stays at 0 because nobody is called back.
   AgentBase::start( make<Agent>( "Tester" ), state );
   runLoop();
   EXPECT_EQ( state->getEntity<Config>( "lives" )->value(), 0u );
}

TEST( FlushEntityLog, answersAtOnceUnlessHeldBack ) {
   auto const config = make<::Agent::FlushEntityLogConfig>();
   auto const first = config->addRequest();
   EXPECT_TRUE( first->completed() );
   config->heldIs( true );
   auto const second = config->addRequest();
   EXPECT_NE( first, second );
   EXPECT_FALSE( second->completed() );
   // Ending the hold completes the request that was waiting, without a new one.
   config->heldIs( false );
   EXPECT_TRUE( second->completed() );
}

} // namespace
