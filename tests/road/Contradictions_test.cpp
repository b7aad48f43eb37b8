// What others say of the chips contradicts itself. It costs the object that it is about, never the agent: all else is
// counted, also after a restart, and so is the object once it is told right.

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "host/Readers.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"

#include <gtest/gtest.h>

using namespace Hardware::Kora;

namespace {

struct Contradiction {
   char const * name;
   // The wrong statement is made before this returns. The function handed back may hold a
   // reference to the switch, so call it only while that switch exists.
   std::function<void()> ( *tell )( Sim::Switch & sw, Sim::Card const & card ); // returns what tells it right
};

// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of
// Contradiction. Failures then show the name.
void PrintTo( Contradiction const & its, std::ostream * out ) { *out << its.name; }

template<class Value, class Collection>
std::function<void()> told( Collection const & collection, Value const & wrong, Value const & right ) {
   // The wrong value is stored at once, the right one only when the result is called. That happens
   // long after the caller's locals are gone, so the closure copies both the setter and the value.
   collection( wrong );
   return [ = ] { collection( right ); };
}

Contradiction const contradictions[] = {
   { "a slot with 5000 chips",
      []( auto & sw, auto & card ) {
         auto info = sw.status()->slotInfo( card.slotName() );
         auto const right = info;
         info.numChips = 5000;
         return told( [ its = sw.status(), name = card.slotName() ]( auto const & v ) { its->slotInfoIs( name, v ); },
            info, right );
      } },
   { "a stepping without a family",
      []( auto & sw, auto & card ) {
         auto const right = sw.status()->fapRevision( card.fap() );
         return told( [ its = sw.status(), fap = card.fap() ]( auto const & v ) { its->fapRevisionIs( fap, v ); },
            FapRevision{ majorUnknown_, minorB0_ }, right );
      } },
   { "another family",
      []( auto & sw, auto & card ) {
         auto const right = sw.status()->fapRevision( card.fap() );
         return told( [ its = sw.status(), fap = card.fap() ]( auto const & v ) { its->fapRevisionIs( fap, v ); },
            Sim::JerichoB0, right );
      } },
   { "80 cores",
      []( auto & sw, auto & card ) {
         // The type of sw is deduced here, so "template" is needed for the "<" to open an argument
         // list.
         auto const its =
            sw.template entity<CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
         auto info = its->fapInfo( card.fap() );
         auto const right = info;
         info.numCores = 80;
         return told( [ its ]( auto const & v ) { its->fapInfoIs( v ); }, info, right );
      } },
   { "a port on a chip that no slot has room for",
      []( auto & sw, auto & ) {
         auto const its = sw.template entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
         SystemPhyPortId const port = sw.status()->systemPhyPortId( "Ethernet3/1" );
         // A copy of the map of Ethernet3/1 goes under an id 8 higher, with chip 1000 and another
         // name, so the entry of Ethernet3/1 itself stays right. An empty map at the same id takes
         // it back.
         KoraTm::PortTmMap wrong = its->portTmMap( port );
         wrong.intfId = "Ethernet3/9";
         wrong.fapId = 1000;
         its->fapTmMapIs( wrong.fapId, { Sim::Jericho2B0 } );
         return told( [ =, &sw ]( auto const & v ) { sw.change( [ & ] { its->portTmMapIs( port + 8, v ); } ); },
            wrong, KoraTm::PortTmMap() );
      } },
   { "a slot that begins with the last port",
      []( auto & sw, auto & ) {
         // Slot 3 is the sound card's in the test, whichever card is passed. Its VLAN packets must
         // be counted even while its port numbers are wrong.
         return told( [ =, &sw ]( U32 v ) { sw.change( [ & ] { sw.status()->firstSystemPhyPortIdIs( "3", v ); } ); },
            U32{ SystemPhyPortId::bounds.max - 1 }, 3 * SystemPhyPortId::portsPerSlot );
      } },
   { "something else among the engines' status",
      []( auto & sw, auto & ) {
         for( char const * const path : { "hardware/kora/crps/KoraCounters", "hardware/kora/crps/KoraFap" } )
            sw.template entity<Vek::Dir>( path )->entityIs( "Linecard1", Vek::make<CounterHwConfig>( "Linecard1" ) );
         // Nothing is taken back, so the odd entries stay to the end. The test calls the result
         // regardless, and an empty std::function would throw.
         return std::function<void()>( [] {} );
      } },
};

struct Contradicts : testing::TestWithParam<Contradiction> {};

TEST_P( Contradicts, andCostsNobodyElse ) {
   for( bool const beforeTheStart : { false, true } ) {
      SCOPED_TRACE( Vek::joined( GetParam().name, beforeTheStart ? ", before the start" : "" ) );
      Sim::Switch sw{ 4 };
      sw.supports( Sim::JerichoB0 );
      Sim::Everything all( sw, 1 );
      Readers readers;
      Sim::Card const &wrong = sw.card( 2, Sim::Jericho2B0 ), &sound = sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
      all.vlans.add( "100" );
      all.vlans.countingIs( true );
      U64 sent = 0;
      // The sum runs on over both cards and the restart, as the reader shows one total for VLAN
      // 100: 5 and 10 from the sound card, 15 with the wrong one, then 20. A packet lost or shown
      // twice therefore fails this check or a later one.
      auto const check = [ & ]( Sim::Card const & card ) {
         EXPECT_TRUE( sw.count( FlexCounters::VlanIngress_, card.fap(), 0, 100, { 5, 500 } ) );
         sent += 5;
         sw.run( Sim::Traffic::quiet );
         EXPECT_EQ( readers.read( "VLAN" )[ "100" ].at( 0 ), sent );
      };
      std::function<void()> right;
      if( beforeTheStart )
         right = GetParam().tell( sw, wrong );
      sw.start( KoraCounters::agentFactory );
      sw.run( 10 );
      if( !beforeTheStart )
         right = GetParam().tell( sw, wrong );
      check( sound );
      // The contradiction still stands, so this second agent meets it at its start in both passes
      // of the loop.
      sw.stop();
      sw.start( KoraCounters::agentFactory );
      sw.run( 10 );
      check( sound );
      right();
      sw.run( 10 );
      // No restart comes between the correction and this, so the running agent has to take up the
      // chip that it had left out.
      check( wrong );
      check( sound );
   }
}

INSTANTIATE_TEST_SUITE_P( Each, Contradicts, testing::ValuesIn( contradictions ) );

} // namespace
