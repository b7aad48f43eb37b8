/*
 * Checks which FAPs the counter agent holds to be usable, and when it takes a chip for another one
 * than before. The fixture has a switch with one card of two chips. Tests change the entities that
 * the agent watches, such as coprocessor masks, FAP revisions, slots, the port map and chip
 * generations, and look into the agent's directory right afterwards, without letting time run.
 * start() has to come before usable() or a Listener, as there is no directory until then.
 */
#include "agent/ValidFapSm.h"

#include "agent/AgentFactory.h"
#include "agent/CounterAgent.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

using Hardware::Kora::FapRevision;
using CounterAgent = KoraCounters::Agent;

namespace {

struct ValidFapTest : testing::Test {
   ValidFapTest() { sw.card( 3, Sim::Jericho2B0, 2 ); } // FAPs 6 and 7

   // What a test changes before this call checks how the agent begins, what it changes afterwards
   // checks how the agent follows. The cast throws if the factory has made another kind of agent.
   void start() { dir = dynamic_cast<CounterAgent &>( *sw.start( KoraCounters::agentFactory ) ).fapInfoDir(); }

   std::vector<U32> usable() const {
      std::vector<U32> faps;
      for( auto const & [ fap, info ] : dir->fapInfo() )
         faps.push_back( fap );
      return faps;
   }

   // Replaces the whole mask of one coprocessor, so a FAP that is left out is no longer served by
   // it. The masks of several coprocessors add up.
   void serve( U32 cop, std::initializer_list<U32> faps ) {
      SchanAccel::Fapmask mask;
      for( U32 const fap : faps )
         mask.set( fap );
      cops->coprocessorIs( cop, mask );
   }

   using Faps = std::vector<U32>;

   // Stays the first member, because the entities below are fetched from it while the fixture is
   // being built.
   Sim::Switch sw;
   Vek::Ptr<Hardware::Kora::Status> const status = sw.status();
   Vek::Ptr<SchanAccel::CoprocessorStatusAttrLog> const cops = sw.entity<SchanAccel::CoprocessorStatusAttrLog>(
      Vek::String( Sim::Switch::cellPath ) + "/hardware/schanAccel/lindel/coprocessor/chipaccel" );
   Vek::Ptr<Hardware::Kora::CoprocessorAssociatedInfo> const chips =
      sw.entity<Hardware::Kora::CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
   Vek::Ptr<Uxo::Counters::FapInfoDir const> dir;
};

TEST_F( ValidFapTest, needsCoprocessorRevisionAndSlot ) {
   // Hands back the removed revision, which is put back below to make FAP 6 usable.
   FapRevision const revision = status->fapRevisionDel( 6 );
   start();
   EXPECT_EQ( usable(), Faps{ 7 } );
   status->fapRevisionIs( 6, revision );
   EXPECT_EQ( usable(), ( Faps{ 6, 7 } ) );
   EXPECT_EQ( dir->fapInfo( 6 ).cardGenIdTime, status->slotInfo( "Linecard3" ).cardGenIdTime );

   cops->coprocessorDel( 3 );
   EXPECT_EQ( usable(), Faps{} );
   serve( 5, { 6, 20 } );
   EXPECT_EQ( usable(), Faps{ 6 } ) << "20 is in no slot";
}

TEST_F( ValidFapTest, followsAMaskThatChanges ) {
   start();
   serve( 3, { 6 } );
   EXPECT_EQ( usable(), Faps{ 6 } );
   serve( 3, { 7 } );
   EXPECT_EQ( usable(), Faps{ 7 } );
   serve( 4, { 6 } );
   EXPECT_EQ( usable(), ( Faps{ 6, 7 } ) );
}

struct Listener : Vek::Entity {
   explicit Listener( Vek::Ptr<Uxo::Counters::FapInfoDir const> const & dir )
      : dir( dir, this, { { Uxo::Counters::FapInfoDir::fapInfoAttr, &Listener::handleFapInfo } } ) {}

   void handleFapInfo( U32 fap ) { told.insert( fap ); }

   // Declared before the watch, so that it exists whenever the watch can call the handler.
   std::set<U32> told;
   Vek::Watch<Uxo::Counters::FapInfoDir const> const dir;
};

TEST_F( ValidFapTest, leavesAloneWhoStays ) {
   start();
   Listener const listener( dir );
   // FAP 6 goes and is told. FAP 7 stays in the mask, and its generation is removed and put back
   // unchanged, so nobody may hear of it.
   serve( 3, { 7 } );                          // without its neighbour
   chips->fapInfoIs( chips->fapInfoDel( 7 ) ); // the same as before
   EXPECT_EQ( listener.told, std::set<U32>{ 6 } );
}

// Whoever tells the generations comes a little later, or begins anew.
TEST_F( ValidFapTest, anUnknownGenerationIsNoReset ) {
   auto info = chips->fapInfoDel( 6 );
   start();
   Listener listener( dir );
   chips->fapInfoIs( info );
   auto const before = dir->fapInfo( 6 );
   serve( 3, { 7 } );
   // FAP 6 comes back to the mask while its generation is missing. Its entry must equal the
   // earlier one, and the old generation, told again, must not be announced either. A genId that
   // is one higher is a reset.
   chips->fapInfoDel( 6 );
   serve( 3, { 6, 7 } );
   EXPECT_EQ( dir->fapInfo( 6 ), before );
   listener.told.clear();
   chips->fapInfoIs( info );
   EXPECT_EQ( listener.told, std::set<U32>{} );
   chips->fapInfoDel( 6 );
   ++info.genId;
   chips->fapInfoIs( info );
   EXPECT_EQ( listener.told, std::set<U32>{ 6 } );
}

// Somebody tells the slots anew, in two steps. Only a chip that is reset in between isn't the one that it was.
TEST_F( ValidFapTest, aSlotThatComesBackHasTheSameChips ) {
   start();
   // This reset is over before the first round notes the entry, so it must not make that round see
   // another chip.
   sw.reset( 6 );
   for( bool const reset : { false, true } ) {
      auto const before = dir->fapInfo( 6 );
      auto const slot = status->slotInfoDel( "Linecard3" );
      // The version is raised once while the slot is missing and once when it is back, so the port
      // map is told anew in both states.
      status->portMapVersionNumberInc( 1 );
      if( reset )
         sw.reset( 6 );
      status->slotInfoIs( "Linecard3", slot );
      status->portMapVersionNumberInc( 1 );
      EXPECT_EQ( dir->fapInfo( 6 ) != before, reset );
      EXPECT_EQ( usable(), ( Faps{ 6, 7 } ) );
   }
}

// In whatever order it is told, and also if only some of the chips of the next card are there.
TEST_F( ValidFapTest, followsTheCard ) {
   start();
   auto const before = dir->fapInfo( 6 );
   auto slot = status->slotInfoDel( "Linecard3" );
   status->portMapVersionNumberInc( 1 );
   serve( 3, { 7 } );
   serve( 3, { 6, 7 } );
   EXPECT_EQ( dir->fapInfo( 6 ), before ) << "its slot is only told anew";
   // With one chip the slot covers FAP 6 but no longer FAP 7, though the coprocessor still serves
   // both.
   slot.numChips = 1;
   status->slotInfoIs( "Linecard3", slot );
   status->portMapVersionNumberInc( 1 );
   EXPECT_EQ( usable(), Faps{ 6 } );
   slot.slotState = Hardware::Kora::slotStateAbsent_;
   slot.cardGenIdTime = Vek::never;
   status->slotInfoIs( "Linecard3", slot );
   status->portMapVersionNumberInc( 1 );
   EXPECT_EQ( usable(), Faps{} );
   slot.slotState = Hardware::Kora::slotStateInitialized_;
   slot.cardGenIdTime = Vek::System::currentTime();
   status->slotInfoIs( "Linecard3", slot );
   // This time the version of the port map isn't raised, and the FAP must be usable all the same.
   EXPECT_EQ( usable(), Faps{ 6 } ) << "its ports have been mapped before";
}

TEST_F( ValidFapTest, waitsForAPortMapThatIsBeingRebuilt ) {
   status->portMapValidIs( false );
   start();
   EXPECT_EQ( usable(), Faps{} );
   // A new version doesn't help as long as the map is marked invalid.
   status->portMapVersionNumberInc( 1 );
   EXPECT_EQ( usable(), Faps{} );
   status->portMapValidIs( true );
   status->portMapVersionNumberInc( 1 );
   EXPECT_EQ( usable(), ( Faps{ 6, 7 } ) );
}

TEST_F( ValidFapTest, aNewCardIsANewGeneration ) {
   start();
   auto const former = dir->fapInfo( 6 );
   sw.pull( 3 );
   EXPECT_EQ( usable(), Faps{} );
   // Has one chip where the former card had two, hence FAP 6 alone.
   sw.card( 3, Sim::Jericho2B0 );
   EXPECT_EQ( usable(), Faps{ 6 } );
   EXPECT_GT( dir->fapInfo( 6 ).cardGenIdTime, former.cardGenIdTime );
}

} // namespace
