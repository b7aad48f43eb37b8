/*
 * Drives a ProgramSwitch through configuration changes, restarts, pulled cards, failing writes and
 * chips that can't be reached, and then lets check() and checkCounts() judge the end state.
 * Nothing moves by itself: the agent and the clock go on only inside sw.run() or pass(), so a test
 * decides exactly where the agent stands when something happens. A restart is sw.stop() followed
 * by start() on the same ProgramSwitch, whose wanted settings, cards and published records live on
 * in between. Entities of a former agent that a test wants to edit after the stop are therefore
 * fetched before it.
 */
#include "ProgramSwitch.h"
#include "flexcounters/FlexCounters.h"
#include "kora/CounterEngineUtils.h"

namespace ProgramTest {
namespace {

// The source whose version several tests compare. Enabling AclIngress_ and disabling it each count
// as one programming, so the version goes to 1 and then to 2.
SourceAndFapType const acl{ { 4, 0 }, fapTypeJericho2_ };

// One thing that the loop has to do, or a little time.
void pass() {
   // Time moves only when the loop has nothing left to do, so work that is due isn't overtaken by
   // the clock. It has to move then, or a loop that waits with pass() for a timer would turn for
   // ever.
   if( !Vek::activityManager().runOnce() )
      Vek::System::timeIs( Vek::System::currentTime() + 0.2 );
}

} // namespace

TEST( Program, FirstStart ) {
   for( FapRevision const revision :
      { Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0, Sim::Jericho2B0, Sim::Jericho2cA1 } )
      for( bool const atOnce : { false, true } ) {
         SCOPED_TRACE( Vek::text( revision ) );
         ProgramSwitch s( revision );
         s.wanted.helpersAnswerAtOnce = atOnce;
         Programmer & agent = s.start();
         s.sw.run( 1 );
         s.check();
         EXPECT_EQ( agent.download->fullDownloadVersion(), 1 );
         // The test itself asks for no feature, so these sources must come from what a
         // ProgramSwitch starts with.
         EXPECT_GE( s.fap()->sourceAllocationInfos(), 2 );
         s.forward();
         s.sw.run( 1 );
         s.checkCounts();
      }
}

TEST( Program, AFeatureComesAndGoes ) {
   ProgramSwitch s;
   Programmer & agent = s.start();
   s.sw.run( 1 );
   s.forward();
   // The same query is made before, during and after the feature's life: it has to give nothing,
   // then a count, then nothing again.
   EXPECT_FALSE( s.chip()->count( AclIngress_, 1, 5, 64, 1 ) );
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.sw.run( 0 );
   s.check();
   EXPECT_EQ( s.fap()->version( acl ), 1 );
   EXPECT_TRUE( s.chip()->count( AclIngress_, 1, 5, 64, 1 ) );

   s.wanted.features->featureEnabledDel( AclIngress_ );
   // A disabled feature's engines have to stay on for two more polls. With 7 polls so far, each
   // pass until the ninth must still find engine 4 of core 0 enabled, and it must be off as soon
   // as the ninth is seen. The flag is checked before each pass, so switching it off early fails
   // at that very pass.
   U32 const polls = agent.polls->pollCount();
   while( agent.polls->pollCount() != polls + 2 ) {
      EXPECT_TRUE( agent.dmaStatus->fifoDmaFapStatus( 3 )->crpsEnabledHas( { 0, 4 } ) );
      pass();
   }
   EXPECT_FALSE( agent.dmaStatus->fifoDmaFapStatus( 3 )->crpsEnabledHas( { 0, 4 } ) );
   EXPECT_FALSE( s.chip()->count( AclIngress_, 1, 5, 64, 1 ) );
   s.sw.run( 0 );
   s.check();
   EXPECT_EQ( s.fap()->version( acl ), 2 );
   s.checkCounts();
}

// What they had counted last is still to be read.
TEST( Program, EnginesAreKeptWhileTheirChipMissesThePolls ) {
   ProgramSwitch s;
   Programmer & agent = s.start();
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.sw.run( 1 );
   // The chip goes before the feature does, so the two polls that would release the engines can't
   // take place. However long that lasts, the engines stay enabled; the runs after its return let
   // the removal end.
   s.chip()->hardwarePresentIs( false );
   s.wanted.features->featureEnabledDel( AclIngress_ );
   s.sw.run( 10 );
   EXPECT_TRUE( agent.dmaStatus->fifoDmaFapStatus( 3 )->crpsEnabledHas( { 0, 4 } ) );
   s.chip()->hardwarePresentIs( true );
   s.sw.run( 5 );
   s.check();
}

TEST( Program, ARestartDisturbsNothing ) {
   ProgramSwitch s;
   s.start();
   s.sw.run( 1 );
   s.forward();
   // Kept to compare the entity itself later on: an agent that takes over must go on with the same
   // record of the chip and not publish another one.
   auto const fap = s.fap();
   s.sw.stop();
   // Has to be set before start(), so that the new agent begins with its flushes held. They are
   // let go right after, and the loop then stops at the first pass that finds the bypass off.
   s.wanted.flushesHeld = true;
   Programmer & agent = s.start();
   agent.flushEntityLogConfig()->heldIs( false );
   while( agent.bypass->enabled() )
      pass();
   // The number of registers in the shadow as the bypass ends. If it grew during the next run,
   // something would have been missing from the shadow and programmed only after the chip was in
   // use.
   U32 const registers = agent.shadow->regs();
   s.sw.run( 1 );
   s.check();
   EXPECT_EQ( s.fap(), fap );
   EXPECT_EQ( agent.shadow->regs(), registers ) << "programmed after the download";
   EXPECT_EQ( agent.download->fullDownloadVersion(), 1 );
   s.checkCounts();
}

TEST( Program, ANewCardIsProgrammedAfresh ) {
   ProgramSwitch s;
   s.start();
   s.sw.run( 1 );
   auto const former = s.fap();
   s.sw.stop();
   // The cards are exchanged while no agent runs, so the next one can't see the removal happen and
   // has to find out by itself that the published record belongs to another card.
   s.sw.pull( 3 );
   s.sw.card( 3, Sim::Jericho2B0 );
   s.start();
   s.sw.run( 1 );
   s.check();
   EXPECT_NE( s.fap(), former );

   // Now the same with an agent running: its published entities must be gone before the new card
   // comes.
   s.sw.pull( 3 );
   s.sw.run( 1 );
   EXPECT_EQ( s.agent().published->entitys(), 0 );
   s.sw.card( 3, Sim::Jericho2B0 );
   s.sw.run( 1 );
   s.check();
}

// The agent dies once after each pass of the loop and once at each access to the chip.
TEST( Program, ARestartAtAnyStepEndsAsConfigured ) {
   using Change = void ( * )( FeatureConfigDir & features );
   // before is settled by a run, change is what the agent dies in, and meanwhile is made after its
   // death. The lambdas capture nothing, which lets them convert to plain function pointers.
   struct {
      char const * name;
      Change before;
      Change change;
      Change meanwhile = []( auto & ) {}; // while no agent runs
   } const cases[] = {
      { "enable", []( auto & ) {}, []( auto & f ) { f.featureEnabledIs( AclIngress_, {} ); } },
      { "enable, and disable once it is dead", []( auto & ) {},
         []( auto & f ) { f.featureEnabledIs( AclIngress_, {} ); },
         []( auto & f ) { f.featureEnabledDel( AclIngress_ ); } },
      { "disable", []( auto & f ) { f.featureEnabledIs( AclIngress_, {} ); },
         []( auto & f ) { f.featureEnabledDel( AclIngress_ ); } },
      { "change", []( auto & f ) { f.featureEnabledIs( AclIngress_, {} ); },
         []( auto & f ) { f.featureEnabledIs( AclIngress_, { .groupSize = 4 } ); } },
      { "enable and disable", []( auto & ) {},
         []( auto & f ) {
            // Two passes let the enabling begin but not end, so the removal meets a source that is
            // half done. These passes come before the counted steps.
            f.featureEnabledIs( AclIngress_, {} );
            pass();
            pass();
            f.featureEnabledDel( AclIngress_ );
         } },
   };
   // Each step starts from a new switch, so no step inherits the damage of another. The loop goes
   // on until the agent outlives the step, and that last round is still checked like the others.
   for( auto const & c : cases )
      for( bool const atAccess : { false, true } )
         for( U32 step = 0, ended = false; !ended; ++step ) {
            SCOPED_TRACE( Vek::format( "%s, %s %u", c.name, atAccess ? "access" : "pass", step ) );
            ProgramSwitch s;
            s.start();
            c.before( *s.wanted.features );
            s.sw.run( 1 );
            s.forward();
            c.change( *s.wanted.features );
            if( atAccess )
               ended = !s.sw.kill( step, 4 );
            else {
               // Taken before the passes, as they move the clock. An idle pass adds 0.2, so about
               // twenty of them, besides those that do work, bring the steps of a case to an end.
               Vek::Seconds const end = Vek::System::currentTime() + 4;
               for( U32 i = 0; i != step; ++i )
                  pass();
               ended = Vek::System::currentTime() > end;
            }
            s.sw.stop();
            c.meanwhile( *s.wanted.features );
            if( step % 3 ) { // the next one dies too, before anything is programmed again or before that is finished
               s.wanted.flushesHeld = true;
               auto const & flushes = s.start().flushEntityLogConfig();
               // Steps 1, 4, 7 have remainder 1 and keep the flushes held throughout. Steps 2, 5,
               // 8 let them go for a moment and hold them again, so this agent gets further before
               // it dies. Steps 0, 3, 6 have no such agent in between.
               flushes->heldIs( step % 3 == 1 );
               flushes->heldIs( true );
               s.sw.run( 0 );
               s.sw.stop();
               // Put back before the last agent starts, which would otherwise be held too and
               // couldn't finish.
               s.wanted.flushesHeld = false;
            }
            s.start();
            s.sw.run( 6 );
            s.check();
            s.checkCounts();
            // Compared with the configuration and not with the case's name, since change and
            // meanwhile together decide whether the feature is on at the end.
            ASSERT_EQ( s.chip()->count( AclIngress_, 0, 5, 64, 1 ).has_value(),
               s.wanted.features->featureEnabledHas( AclIngress_ ) );
            // check() and checkCounts() may fail without ending the test. This stops at the first
            // bad step, whose trace names the case and the step, instead of repeating the failure
            // for all later ones.
            ASSERT_FALSE( HasFailure() );
         }
}

// The configuration had given an engine to the next source, but the one that had it wasn't told any more.
TEST( Program, ARestartInTheMidstOfASwap ) {
   ProgramSwitch s;
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.start();
   s.sw.run( 1 );
   // A second source that claims engine 4 on both cores, the one AclIngress_ is using.
   SourceAndFapType const key{ { 4, 3 }, fapTypeJericho2_ };
   auto const next = Vek::make<CrpsSourceAllocationInfo>( key );
   next->featureIdIs( Acl18_ );
   auto const chunk = next->chunkInfoIs( 0, 32768u );
   for( U16 core = 0; core != 2; ++core )
      chunk->coreCrpsInfoIs( { core, 4 } );
   // Both are fetched while the agent lives and changed only after the stop, so that no agent
   // reacts to the edits and they look like what the dead one left.
   auto const config = s.agent().config;
   auto const fap = s.fap();
   s.sw.stop();
   config->versionInc( key, 1 );
   config->sourceAllocationInfoPtrIs( next );
   fap->startedSourceAllocationInfoIs( next );
   s.start();
   s.sw.run( 6 );
   s.check();
}

// Another source was to be enabled after the one that waits for its engine.
TEST( Program, ARestartInTheMidstOfASwapWithAnotherSourceToCome ) {
   ProgramSwitch s;
   s.start();
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.sw.run( 1 );
   auto const config = s.agent().config;
   auto const fap = s.fap();
   // The sources that had an allocation before EgressTunnel_ was asked for; those that are new
   // afterwards are told apart by it.
   std::vector<SourceAndFapType> before;
   for( auto const & [ source, allocation ] : config->sourceAllocationInfoPtr() )
      before.push_back( source );
   s.wanted.features->featureEnabledIs( EgressTunnel_, {} );
   s.sw.stop();
   // Without their started record, the sources that came with EgressTunnel_ look as if their turn
   // hadn't come yet. The one added below is then the only one caught in the middle.
   for( auto const & [ source, allocation ] : config->sourceAllocationInfoPtr() )
      if( std::find( before.begin(), before.end(), source ) == before.end() )
         fap->startedSourceAllocationInfoDel( source );
   auto const next = Vek::make<CrpsSourceAllocationInfo>( SourceAndFapType{ { 4, 3 }, fapTypeJericho2_ } );
   next->featureIdIs( Acl18_ );
   auto const chunk = next->chunkInfoIs( 0, 32768u );
   for( U16 core = 0; core != 2; ++core )
      chunk->coreCrpsInfoIs( { core, 4 } );
   config->versionInc( next->srcAndFapType(), 1 );
   fap->startedSourceAllocationInfoIs( next );
   s.start();
   s.sw.run( 6 );
   s.check();
}

// The coprocessor that serves a chip goes and comes back, or is late after a restart. Its card stays, and goes on counting,
// also when others tell of the chip anew.
TEST( Program, AChipThatWasOutOfReachIsTakenOnAsItWasLeft ) {
   for( bool const restarts : { false, true } )
      for( bool const changes : { false, true } ) {
         SCOPED_TRACE( Vek::format( "restarts %d, changes %d", restarts, changes ) );
         ProgramSwitch s;
         s.start();
         s.wanted.features->featureEnabledIs( AclIngress_, {} );
         s.sw.run( 1 );
         s.forward();
         s.sw.run( 0.5 );
         // From here on the chip is out of reach. Its name is taken out and put back unchanged,
         // and its slot is missing across the restart, so neither may be taken for a new card.
         s.sw.coprocessorIs( 3, false );
         Vek::String const name = s.sw.status()->fapName( 3 );
         s.sw.status()->fapNameDel( 3 );
         s.sw.status()->fapNameIs( 3, name );
         SlotInfo const slot = s.sw.status()->slotInfo( "Linecard3" );
         s.sw.status()->slotInfoDel( "Linecard3" );
         if( restarts ) {
            s.sw.stop();
            s.start();
         }
         s.sw.status()->slotInfoIs( "Linecard3", slot );
         if( changes ) {
            // Made while the chip can't be reached, so it can be programmed only after the
            // coprocessor is back.
            s.wanted.features->featureEnabledDel( AclIngress_ );
            s.wanted.features->featureEnabledIs( MplsLfib_, {} );
            s.sw.run( 0.5 );
         }
         s.sw.coprocessorIs( 3, true );
         s.sw.run( 6 );
         s.check();
         // Traffic was forwarded only before the outage, so the counts looked at here must have
         // outlasted it.
         EXPECT_EQ( s.chip()->count( AclIngress_, 0, 5, 64, 1 ).has_value(), !changes );
         s.checkCounts();
      }
}

// It has forgotten all, though nothing else about it has changed.
TEST( Program, AChipThatIsResetInItsPlaceIsProgrammedAnew ) {
   ProgramSwitch s;
   s.start();
   s.sw.run( 3 );
   s.sw.reset( 3 );
   s.sw.run( 6 );
   s.check();
   s.forward();
   s.sw.run( 1 );
   s.checkCounts();
}

// The other chips' features come and go as if it weren't there, whoever can't reach it.
TEST( Program, AChipOutOfReachHoldsUpNobody ) {
   struct {
      char const * name;
      // Takes the chip in slot 4 away with false and brings it back with true, always in that
      // order.
      void ( *reachableIs )( Sim::Switch & sw, bool there );
   } const cases[] = {
      { "coprocessor", []( auto & sw, bool there ) { sw.coprocessorIs( 4, there ); } },
      { "PCI", []( auto & sw, bool there ) { sw.card( 4 ).chip()->hardwarePresentIs( there ); } },
      { "configuration", []( auto & sw, bool there ) { sw.configuredIs( sw.card( 4 ).fap(), there ); } },
      { "slot",
         []( auto & sw, bool there ) {
            // Static because the two calls share no other state and the lambda may capture
            // nothing. The first call, with false, fills it; the second puts the same slot back.
            static SlotInfo its;
            if( there )
               sw.status()->slotInfoIs( "Linecard4", its );
            else
               its = sw.status()->slotInfoDel( "Linecard4" );
         } },
   };
   for( auto const & c : cases )
      for( bool const restarts : { false, true } ) {
         SCOPED_TRACE( Vek::joined( c.name, " restarts ", restarts ) );
         ProgramSwitch s;
         // Held from the start, because the chip itself is asked at the end, whatever has happened
         // to its slot or configuration.
         auto const chip = s.sw.card( 4, Sim::Jericho2B0 ).chip();
         s.start();
         s.wanted.features->featureEnabledIs( MplsLfib_, {} );
         s.sw.run( 3 );
         s.forward();
         c.reachableIs( s.sw, false );
         if( restarts ) {
            s.sw.stop();
            s.start();
         }
         s.wanted.features->featureEnabledDel( MplsLfib_ );
         s.wanted.features->featureEnabledIs( AclIngress_, {} );
         s.sw.run( 12 );
         // Asked while chip 4 is still away: the switch as a whole must report the change as done
         // without it.
         auto const engines = s.sw.entity<CounterEngineStatus>( "hardware/kora/system/counter/status" );
         auto const isEnabled = [ & ]( FeatureId feature ) {
            return Counters::CounterEngineUtils::isFeatureEnabled( *engines, feature );
         };
         EXPECT_TRUE( isEnabled( AclIngress_ ) );
         EXPECT_FALSE( isEnabled( MplsLfib_ ) );
         s.check();
         c.reachableIs( s.sw, true );
         s.sw.run( 8 );
         EXPECT_TRUE( chip->count( AclIngress_, 0, 5, 64, 1 ) );
         EXPECT_FALSE( chip->count( MplsLfib_, 0, 5, 64, 1 ) );
         s.check();
         s.checkCounts();
      }
}

// One that is given up before anything of it was programmed delays the next one by no more than its drain.
TEST( Program, AFeatureThatIsGivenUpAtOnceHoldsUpNobody ) {
   ProgramSwitch s;
   auto const flushes = s.start().flushEntityLogConfig();
   s.sw.run( 3 );
   // Holding the flushes keeps AclIngress_ from being programmed before it is given up again, so
   // MplsLfib_ has only the drain to wait for.
   flushes->heldIs( true );
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.wanted.features->featureEnabledIs( MplsLfib_, {} );
   s.wanted.features->featureEnabledDel( AclIngress_ );
   flushes->heldIs( false );
   s.sw.run( 4 );
   auto const engines = s.sw.entity<CounterEngineStatus>( "hardware/kora/system/counter/status" );
   EXPECT_TRUE( Counters::CounterEngineUtils::isFeatureEnabled( *engines, MplsLfib_ ) );
   s.check();
}

// What the chip refuses or doesn't answer is written again, and until then the source doesn't count as programmed.
TEST( Program, AWriteThatFailsIsTriedAgain ) {
   for( U32 const error : { SchanAccel::AccelErrorState::noAnswer, 7u } )
      for( bool const enable : { true, false } ) {
         SCOPED_TRACE( Vek::format( "error %u, enable %d", error, enable ) );
         ProgramSwitch s;
         s.start();
         if( !enable )
            s.wanted.features->featureEnabledIs( AclIngress_, {} );
         s.sw.run( 1 );
         // The version must stay here while the write fails and rise by exactly one once it
         // succeeds, whichever way the feature goes and however often the write was tried.
         U32 const before = s.fap()->version( acl );
         auto const place = Sim::Chip::place( CrpsTables::Engines(), 1, 4 );
         // Set before the feature changes, so that already the first write to this place fails.
         s.chip()->errorIs( place, error );
         if( enable )
            s.wanted.features->featureEnabledIs( AclIngress_, {} );
         else
            s.wanted.features->featureEnabledDel( AclIngress_ );
         s.sw.run( 10 );
         EXPECT_EQ( s.fap()->version( acl ), before );
         s.chip()->errorIs( place, 0 );
         s.sw.run( 5 );
         EXPECT_EQ( s.fap()->version( acl ), before + 1 );
         s.check();
      }
}

// A source was given up while it was being enabled, and its features count elsewhere by now. The record says that it is
// enabled, as the agent died before it could correct that.
TEST( Program, AHalfEnabledSourceIsNotCompletedByARestart ) {
   ProgramSwitch s;
   s.start();
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.sw.run( 1 );
   // Engine 9 on core 0 appears only in this record, both as started and as enabled, so only a
   // restart that trusts the record would switch it on.
   auto const half = Vek::make<CrpsSourceAllocationInfo>( SourceAndFapType{ { 4, 3 }, fapTypeJericho2_ } );
   half->featureIdIs( AclIngress_ );
   half->chunkInfoIs( 0, 32768u )->coreCrpsInfoIs( { 0, 9 } );
   s.fap()->startedSourceAllocationInfoIs( half );
   s.fap()->sourceAllocationInfoIs( half );
   s.sw.stop();
   s.start();
   // Looks at every pass and not just at the end, as even a brief enabling would count the feature
   // twice.
   for( Vek::Seconds const end = Vek::System::currentTime() + 6; Vek::System::currentTime() < end; pass() )
      ASSERT_EQ( s.word( CrpsTables::Enabled(), 0, 9 ), 0 );
   s.check();
}

// A chip that an earlier run has programmed goes before it is done.
TEST( Program, ARestartDoesNotWaitForAChipThatLeaves ) {
   ProgramSwitch s;
   s.sw.card( 4, Sim::Jericho2B0 );
   s.start();
   s.sw.run( 1 );
   s.wanted.features->featureEnabledIs( AclIngress_, {} );
   s.sw.stop();

   // With its flushes held the agent can't finish rebuilding, so the asserts below find it waiting
   // for both chips. Once they are pulled it has to reach restartDone_ while the flushes are still
   // held.
   s.wanted.flushesHeld = true;
   Programmer & agent = s.start();
   ASSERT_EQ( agent.program->restartStatus()->restartPhase(), RestartStatus::rebuildShadowFromPublishedState_ );
   ASSERT_TRUE( agent.bypass->enabled() );
   s.sw.pull( 3 );
   s.sw.pull( 4 );
   s.sw.run( 1 );
   ASSERT_EQ( agent.program->restartStatus()->restartPhase(), RestartStatus::restartDone_ );
   agent.flushEntityLogConfig()->heldIs( false );
   s.sw.card( 3, Sim::Jericho2B0 );
   s.sw.run( 6 );
   s.check();
}

// The shadow is still being written to the chips when a card comes.
TEST( Program, ACardThatComesDuringTheDownload ) {
   ProgramSwitch s;
   s.start();
   s.sw.run( 1 );
   s.sw.stop();
   s.wanted.flushesHeld = true;
   Programmer & agent = s.start();
   agent.flushEntityLogConfig()->heldIs( false );
   while( agent.bypass->enabled() )
      pass();
   // The bypass is off but the restart isn't done, which is the moment the card has to come in.
   ASSERT_EQ( agent.program->restartStatus()->restartPhase(), RestartStatus::rebuildShadowFromPublishedState_ );
   s.sw.card( 4, Sim::Jericho2B0 );
   s.sw.run( 1 );
   s.check();
   // The new card must not cause a second full download, yet has to get its own status beside that
   // of chip 3.
   EXPECT_EQ( agent.download->fullDownloadVersion(), 1 );
   EXPECT_EQ( agent.dmaStatus->fifoDmaFapStatuss(), 2 );
}

} // namespace ProgramTest
