/*
 * Runs agents inside a simulated switch and checks both the simulation and what it lets an agent
 * do. A test puts cards into slots, starts an agent through a factory, lets simulated time run,
 * and then reads the entities that switch and agent share. checkPorts() holds the rules of the
 * port maps and is called after each change of cards. Asking and Poller are small agents made for
 * single tests, one to probe the mounts, the other to be killed while it reads a register.
 */
#include "sim/Switch.h"

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "kora/Config.h"
#include "plinx/Mem.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace Hardware::Kora;
using Sim::Switch;

namespace {

// What every reader of the port maps takes for granted.
void checkPorts( Switch const & sw ) {
   Status const & status = *sw.status();
   EXPECT_TRUE( status.portMapValid() );
   EXPECT_EQ( status.systemPhyPortIds(), status.intfIds() );
   std::set<U32> voqs;
   // The keys show how far each number must be unique: a VOQ in the whole system, a queue pair
   // within one core of a FAP, a FAP port within its FAP.
   std::set<std::array<U32, 3>> qPairs;
   std::set<std::array<U32, 2>> fapPorts;
   for( auto const & [ intf, id ] : status.systemPhyPortId() ) {
      SCOPED_TRACE( Vek::text( intf ) );
      EXPECT_EQ( status.intfId( id ), intf );
      auto const port = sw.port( intf );
      for( U32 voq = 0; voq != port.numVoqs; ++voq )
         EXPECT_TRUE( voqs.insert( port.baseVoq + voq ).second );
      for( U32 qPair = 0; qPair != port.numQPairs; ++qPair )
         EXPECT_TRUE( qPairs.insert( { port.fapId, port.coreId, port.baseQPair + qPair } ).second );
      // An interface can still be listed in the status after its card has gone, as Ethernet4/1.10
      // is below. Its VOQs and queue pairs must be unique even then, but the checks that follow
      // are for ports that are there.
      if( id.isLocal() || port.subIntf || !sw.hasPort( intf ) )
         continue;
      EXPECT_TRUE( fapPorts.insert( { port.fapId, port.fapPortId } ).second );
      EXPECT_LT( port.fapPortId, 256 );
      EXPECT_EQ( status.portMapToIntfId( status.portMap( id ) ), intf );
      EXPECT_LE( status.primarySerdes( intf ),
         AradNifSerdesId::maxForFapRevMajor( status.fapRevision( port.fapId ).majorRev ) );
   }
   // The sets are ordered, so the first and last VOQ bound all the others. This needs at least one
   // VOQ in the system, because an empty set has no first element to read.
   EXPECT_GE( *voqs.begin(), 96 );
   EXPECT_LT( *voqs.rbegin(), status.totalVoqs() );
}

TEST( Switch, staysConsistentWhileCardsComeAndGo ) {
   Sim::FapRevision const revisions[] = { Sim::AradB1, Sim::AradPlusA0, Sim::JerichoB0, Sim::JerichoPlusA1,
      Sim::QumranAxB0, Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Jericho2cPlusA0, Sim::Qumran2aB1 };
   Switch sw( std::size( revisions ) );
   for( U32 slot = 0; slot != std::size( revisions ); ++slot )
      sw.card( slot, revisions[ slot ], 2 ).ports( 60 );
   checkPorts( sw );
   sw.start( KoraCounters::agentFactory );
   sw.run( 5 );
   for( U32 round = 0; round != 3; ++round ) {
      // Made anew in each round, because its entry goes when slot 4 gets its next card.
      sw.subIntf( "Ethernet4/1.10" );
      sw.pull( 4 );
      sw.pull( 7 );
      EXPECT_FALSE( sw.status()->systemPhyPortIdHas( "Ethernet7/1" ) );
      EXPECT_TRUE( sw.status()->systemPhyPortIdHas( "Ethernet4/1.10" ) ) << "until the next card comes";
      EXPECT_FALSE( sw.hasPort( "Ethernet4/1.10" ) );
      checkPorts( sw );
      sw.card( 7, Sim::JerichoB0 ).ports( 72 );
      sw.card( 4, Sim::Jericho2B0 ).ports( 96 );
      EXPECT_FALSE( sw.status()->systemPhyPortIdHas( "Ethernet4/1.10" ) );
      checkPorts( sw );
      sw.run( 5 );
   }
}

TEST( Switch, countsOnceTheAgentHasProgrammedEngines ) {
   Switch sw;
   auto const & card = sw.card( 3, Sim::Jericho2B0 );
   auto const send = [ & ] { return sw.count( FlexCounters::SubIntfL2Egress_, card.fap(), 1, 7, { 10, 1000 } ); };
   sw.start( KoraCounters::agentFactory );
   // The switch counts nothing for a feature until it is enabled and the agent has had time to act
   // on it.
   EXPECT_FALSE( send() );
   sw.enable( FlexCounters::SubIntfL2Egress_ );
   sw.run( 10 );
   EXPECT_TRUE( send() );

   auto const waiting = card.chip()->counters().pending();
   // Stops the test if nothing is waiting, since the first element is read next. The ten frames
   // have 1000 octets together, so 1000 + 10 * 4 = 1040 are expected.
   ASSERT_EQ( waiting.size(), 1 );
   // This feature's engines see four octets more of each frame than there are on the wire.
   EXPECT_EQ( waiting.begin()->second, ( Sim::Counts{ 10, 1040 } ) );
}

TEST( Switch, leavesNoFiles ) {
   Vek::String root;
   {
      Switch sw;
      sw.card( 0, Sim::Jericho2B0 );
      sw.start( KoraCounters::agentFactory );
      // Has to be read while the switch lives, because the root is another one afterwards.
      root = Mem::root();
      EXPECT_TRUE( std::filesystem::exists( root ) );
   }
   EXPECT_NE( Mem::root(), root );
   EXPECT_FALSE( std::filesystem::exists( root ) );
}

// Looks up one path, and may want to write there.
struct Asking : AgentBase::CAgent {
   Asking( Vek::String path, bool writes ) : CAgent( "Asking" ), path( std::move( path ) ), writes( writes ) {}

   void doInit() override {
      auto const mounts = entityManager()->getMountGroup( this );
      mounts->doMount( { "read", Vek::type<Vek::Dir>(), "r" } );
      // The two modes differ in what the test below expects of them: this one lets the agent write
      // and covers paths beneath the mounted one, while "r" covers the path itself and reading.
      mounts->doMount( { "written", Vek::type<Vek::Dir>(), "wi" } );
      mounts->doClose( false, "", 0 );
   }

   void doMountsComplete( Keldo::MountStatus, Vek::Ptr<Keldo::EntityManager> const & entities ) override {
      // The type alone tells what is wanted: a const Dir is a request to read, a plain one a
      // request to write.
      if( writes )
         entities->mounted<Vek::Dir>( path );
      else
         entities->mounted<Vek::Dir const>( path );
   }

   Vek::String const path;
   bool const writes;
};

TEST( Switch, givesAnAgentOnlyWhatItHasMounted ) {
   Switch sw;
   sw.card( 0, Sim::Jericho2B0 );
   auto const ask = [ & ]( Vek::String const & path, bool writes ) {
      // Each question gets an agent of its own, which is stopped again so that the next one can
      // start on the same switch.
      sw.start( [ & ]( auto const & ) { return Vek::make<Asking>( path, writes ); } );
      sw.stop();
   };
   ask( "read", false );
   ask( "/written", true );
   ask( "written/below", true );
   // A death test runs its statement in a child process, so the agent that dies there leaves this
   // switch as it was for the next question.
   EXPECT_DEATH( ask( "forgotten", false ), "hasn't mounted forgotten" );
   EXPECT_DEATH( ask( "read/below", false ), "hasn't mounted read/below" );
   EXPECT_DEATH( ask( "read", true ), "hasn't mounted read for writing" );
}

// To the last digit of each time, so that a seed that has failed among others fails alone.
TEST( Switch, livesTheSameLifeAgain ) {
   auto const lastPoll = [] {
      Switch sw;
      sw.card( 0, Sim::Jericho2B0 ).ports( 2 );
      sw.start( KoraCounters::agentFactory );
      sw.run( 10.3 );
      return sw.entity<Hardware::Kora::Counters::Status>( "hardware/kora/counter/intf/status" )->timestampLastPoll();
   };
   Vek::Seconds const first = lastPoll();
   EXPECT_EQ( lastPoll(), first );
}

// Reads a register of the chip in every tenth of a second, and notes what it is about to do and what it has done.
struct Poller : AgentBase::CAgent {
   using CAgent::CAgent;

   void handleTimer() {
      auto const status = entityManager()->entityIs<Hardware::Kora::Counters::Status>( "polls" );
      auto const config = entityManager()
                             ->entityIs<SliceConfig>( "hardware/kora/system/config/slice" )
                             ->cellConfig( "Linecard0" )
                             ->fapConfig( "Fap0/0" );
      // Counted before the read, while fetchCount follows after it. An agent that dies within
      // read32() therefore leaves pollCount one ahead.
      status->pollCountInc( 1 );
      U32 value;
      config->pciHam()->hamImpl()->read32( 0, &value );
      status->fetchCountInc( 1 );
      timer.timeMinIs( Vek::System::currentTime() + 0.1 );
   }

   Vek::Timer timer{ Vek::activityManager().clock(), this, &Poller::handleTimer };
};

TEST( Switch, killsTheAgentInTheMidstOfItsWork ) {
   Switch sw;
   sw.card( 0, Sim::Jericho2B0 );
   auto const make = []( Vek::String name ) -> Vek::Ptr<AgentBase::CAgent> { return Vek::make<Poller>( name ); };
   // The entity belongs to the switch and not to the agent, so its counts can be read after the
   // agent's death and go on with the next one.
   auto const polls = sw.entity<Hardware::Kora::Counters::Status>( "polls" );
   sw.start( make );
   EXPECT_TRUE( sw.kill( 5 ) );
   EXPECT_FALSE( sw.agent() );
   // Seven polls have begun and six have ended.
   EXPECT_EQ( polls->pollCount(), polls->fetchCount() + 1 );
   EXPECT_EQ( polls->fetchCount(), 6 ) << "one at the start, five more";

   sw.run( 1 );
   EXPECT_EQ( polls->fetchCount(), 6 ) << "it is dead";
   sw.start( make );
   EXPECT_FALSE( sw.kill( 100, 1 ) );
   // The poll that was cut short is not made up for. Later polls add one to both counts, so the
   // difference of one stays.
   EXPECT_EQ( polls->pollCount(), polls->fetchCount() + 1 ) << "it goes on";
   EXPECT_GT( polls->fetchCount(), 12 );
}

} // namespace
