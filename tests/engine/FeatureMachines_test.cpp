/*
 * Checks when a feature machine sets up and cleans up its counter memory as sources come and go in
 * the shared status. Machine notes a + or - for each set-up and clean-up, so a test compares the
 * whole history as one string. allocate() and release() change the status, and the machines are
 * expected to have reacted when the call returns. What was counted outlives a machine, so making
 * another one stands for an agent's restart. The last test covers the flex counter agent's
 * machine.
 */
#include "feature/FlexCounterAgentSm.h"
#include "feature/FlexCounterControlSm.h"
#include "flexcounters/FlexCounters.h"
#include "tests/plinx/SharedRoot.h"

#include <gtest/gtest.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

struct Machine : FlexCounterControlSm {
   Machine( Vek::Ptr<CounterEngineStatus const> const & status, std::initializer_list<FeatureId> features )
      : FlexCounterControlSm( status, Vek::make<FlexCounterCommonSmInfo>() ) {
      // Called from this constructor's body, when memory and fails are initialised and virtual
      // calls already reach the overrides below.
      handleInitialized( features );
   }

   void updateCounters( FeatureId, FapId, LocalCoreId, U32, U64, U64 ) override {}

   // A failed set-up leaves no mark, since the throw comes before the +.
   void setupCounterMemory() override {
      if( fails )
         throw std::runtime_error( "there's no room" );
      memory += '+';
   }

   void cleanupCounterMemory() override { memory += '-'; }

   using FlexCounterControlSm::anySubIntfL3CounterFeatureEnabled;

   Vek::String memory;
   bool fails = false;
};

struct FeatureMachines : testing::Test {
   // A source for each feature, under its number.
   void allocate( FeatureId feature ) {
      auto const its = Vek::make<CrpsSourceAllocationInfo>( keyOf( feature ) );
      its->featureIdIs( feature );
      status->sourceAllocationInfoIs( its );
   }

   void release( FeatureId feature ) { status->sourceAllocationInfoDel( keyOf( feature ) ); }

   // The feature's number doubles as the source's, so release() finds what allocate() has added.
   static SourceAndFapType keyOf( FeatureId feature ) {
      return { { Counters::ingressFlex_, static_cast<U16>( feature ) }, fapTypeJericho2_ };
   }

   SharedRoot root;
   Vek::Ptr<CounterEngineStatus> const status = Vek::make<CounterEngineStatus>();
};

TEST_F( FeatureMachines, counterMemoryIsThereWhileAnyFeatureCounts ) {
   allocate( SviIngress_ );
   auto const machine = Vek::make<Machine>( status, std::initializer_list<FeatureId>{ SviIngress_, SviEgress_ } );
   EXPECT_EQ( machine->memory, "+" ) << "counted already";
   allocate( SviEgress_ );
   allocate( VlanIngress_ ); // another machine's
   // SviEgress_ still counts, so the memory has to stay. It goes with the last of the machine's
   // own features, although VlanIngress_ remains allocated.
   release( SviIngress_ );
   EXPECT_EQ( machine->memory, "+" );
   release( SviEgress_ );
   EXPECT_EQ( machine->memory, "+-" );
   allocate( SviEgress_ );
   EXPECT_EQ( machine->memory, "+-+" );
}

TEST_F( FeatureMachines, aSetUpThatFailsCostsItsFeatureAlone ) {
   std::initializer_list<FeatureId> const features{ SviIngress_, SviEgress_ };
   auto const machine = Vek::make<Machine>( status, features );
   auto const next = Vek::make<Machine>( status, features );
   machine->fails = true;
   allocate( SviIngress_ );
   // Both machines hear of the same allocation. The exception in the first must neither leave
   // allocate() nor keep the second from its set-up.
   EXPECT_EQ( next->memory, "+" );
   machine->fails = false;
   // The first machine has no memory yet, so its next feature makes it try again.
   allocate( SviEgress_ );
   EXPECT_EQ( machine->memory, "+" );
}

// An agent that starts while the allocation changes can't tell yet what stays. It learns so with what its predecessor missed.
TEST_F( FeatureMachines, whatWasCountedGoesOnUntilItIsKnownToHaveGone ) {
   auto const start = [ this ] {
      return Vek::make<Machine>( status, std::initializer_list<FeatureId>{ SviIngress_, SviEgress_ } );
   };
   allocate( SviIngress_ );
   // This machine is gone at once, but leaves behind that SviIngress_ was counted.
   start();
   status->featuresValidIs( false );
   release( SviIngress_ );
   // The source is gone, yet while the features aren't valid the machine still sets up for what
   // was counted before. It is dropped as well, and must not forget this for the next one.
   EXPECT_EQ( start()->memory, "+" );
   auto const machine = start();
   status->featuresValidIs( true );
   // Now the missing source counts as released, so the clean-up follows. It is also forgotten,
   // which leaves the next machine nothing to do.
   EXPECT_EQ( machine->memory, "+-" );
   EXPECT_EQ( start()->memory, "" );
}

TEST_F( FeatureMachines, whatTheLastAgentCountedIsKnownInAnyOrder ) {
   {
      Plinx::Array<U64> told; // by an earlier version, which kept a word for each machine
      told.writerIs( "KoraCounters/toldFeatures" );
      told.resize( 64 );
      // The word at SviIngress_ has the bit of SviEgress_ set. 1ull makes the shift 64 bits wide,
      // for feature numbers above 31.
      told.is( SviIngress_, 1ull << SviEgress_ );
   }
   using Features = std::initializer_list<FeatureId>;
   EXPECT_EQ( Vek::make<Machine>( status, Features{ VlanIngress_ } )->memory, "" );
   // Finds SviEgress_ although its own list begins with another feature than the one that indexes
   // the word. With no source there, it sets up and cleans up at once.
   EXPECT_EQ( Vek::make<Machine>( status, Features{ SviEgress_, SviIngress_ } )->memory, "+-" );
   allocate( SviEgress_ );
   EXPECT_EQ( Vek::make<Machine>( status, Features{ SviEgress_, SviIngress_ } )->memory, "+" );
   release( SviEgress_ );
   // The machine before counted SviEgress_ and was gone at its release, so this one makes up for
   // the clean-up.
   EXPECT_EQ( Vek::make<Machine>( status, Features{ SviIngress_, SviEgress_ } )->memory, "+-" );
}

TEST_F( FeatureMachines, whatCountsL3SubInterfaces ) {
   auto const machine = Vek::make<Machine>( status, std::initializer_list<FeatureId>{ SviIngress_ } );
   allocate( VlanIngress_ );
   allocate( IpIngress_ );
   EXPECT_FALSE( machine->anySubIntfL3CounterFeatureEnabled() );
   // One at a time, so that each has to suffice by itself. None is in the machine's own list, so
   // the answer has to come from the whole allocation.
   for( FeatureId const feature : { SubIntfL3Ingress_, SubIntfL3Egress_, IpVsiIngress_, IpEgress_ } ) {
      allocate( feature );
      EXPECT_TRUE( machine->anySubIntfL3CounterFeatureEnabled() ) << feature;
      release( feature );
   }
}

TEST_F( FeatureMachines, theFlexCounterAgentStartsWhenItIsMade ) {
   auto const config = Vek::make<Vek::Dir const>();
   auto const agentStatus = Vek::make<Uxo::FlexCounterAgent::StatusDir>();
   auto const faps = Vek::make<Uxo::Counters::FapInfoDir const>();
   auto const tables = Vek::make<Uxo::FlexCounter::CounterTableDir>();
   auto const entities = Vek::make<Keldo::EntityManager>( "state" );
   auto const sm = Vek::make<FlexCounterAgentSm>( config, agentStatus, faps, tables, entities );
   // Nothing has run since the machine was made, so making it has to be enough.
   EXPECT_TRUE( sm->initialized() );
   EXPECT_EQ( sm->agentConfigDir(), config );
   EXPECT_EQ( sm->agentStatusDir(), agentStatus );
   EXPECT_EQ( sm->copInfoDir(), faps );
   EXPECT_EQ( sm->counterTableDir(), tables );
   EXPECT_EQ( sm->entityManager(), entities );
}

} // namespace
} // namespace KoraCounters
