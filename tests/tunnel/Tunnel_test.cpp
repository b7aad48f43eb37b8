// What another process reads of tunnels, policies, decap groups and VXLAN endpoints after the chips have counted.

#include "flexcounters/FlexCounters.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"
#include "tunnel/DecapGroupCounterControlSm.h"
#include "tunnel/EgressTunnelCounterControlSm.h"
#include "tunnel/GreTunnelIntfCounterControlSm.h"
#include "tunnel/VtepDecapCounterControlSm.h"

#include <cstdlib>
#include <ctime>

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevision;
using Nelto::IpGenAddr;
using Tunnel::TunnelTable::TunnelId;

using Counts = PacketsAndOctets;

// Set while static objects are initialized, so before a test body runs. The 0 leaves a value alone
// that the environment already has, which also counts as success. The result is kept for
// isBuiltAndPrinted to check.
bool const simulated = setenv( "SIMULATION_VMID", "1", 0 ) == 0; // before anybody asks

// Lets pending activities run for the given time. The default is for changes that the agent has
// only to notice, longer waits are for what it puts off.
void hear( Vek::Seconds time = 0.1 ) { // what others have written
   Vek::activityManager().runUntil( Vek::System::currentTime() + time );
}

constexpr Vek::Seconds telling = 61; // those who begin anew have told all by then

// The common scene: two chips of different kinds, with one policy tunnel at address 5 on both and
// one GRE tunnel at address 6 on chip 1 only. Address 7 has a key whose value is no tunnel. The
// members are initialized before the constructor body, so the tables exist by the time it fills
// them.
struct Tunnels : FeatureTest {
   Tunnels() {
      chipIs( 0, FapRevision::fapRevJerichoB0() );
      chipIs( 1, FapRevision::fapRevJericho2B0() );
      for( U32 const fap : { 0, 1 } )
         keys->entryIs( { { 5, fap }, policyTunnel } );
      keys->entryIs( { { 6, 1 }, greTunnel } );
      keys->entryIs( { { 7, 1 }, 0x20000ull << 32 } ); // no tunnel
      for( CounterIndex const index : { policyTunnel, greTunnel } )
         active->counterKeyIs( { index } );
      // The policy is tied to its tunnel twice: directly by this table, and through the id 1,
      // which the next two tables give to the policy and to the tunnel. The tests take these ties
      // away one at a time.
      policies->policyKeyIs( { policyTunnel, policy } );
      entities->entityIs<SrTePolicy::PolicyKeyToIdMap>( "te/segmentrouting/srtepolicy/policykeyidmap" )
         ->policyIdIs( policy, 1 );
      entities->entityIs<SrTePolicy::PolicySelectionInput>( "te/segmentrouting/srtepolicy/allpolicy" )
         ->policyIdForTunnelIs( policyTunnel, 1 );
      countedIs( { EgressTunnel_, GreTunnelIntfEgress_, GreTunnelIntfIngress_ } );
   }

   static constexpr CounterIndex policyTunnel = 3;
   // The low part is the number of the interface, so this tunnel is "Tunnel8" to everything that
   // goes by interface names.
   static constexpr CounterIndex greTunnel = 9ull << TunnelId::typeShift | 8;
   SrTePolicy::PolicyKey const policy{ IpGenAddr::parse( "10.0.0.1" ), 100 };

   Vek::Ptr<Hardware::Kora::CounterHwKeyMapTable> const keys =
      table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/tunnel/counterkeyinfo" );
   Vek::Ptr<CounterKeyTable> const active = table<CounterKeyTable>( "hardware/counter/tunnel/activecounterkeys" );
   Vek::Ptr<SrTePolicy::TunnelIdToPolicyKey> const policies =
      table<SrTePolicy::TunnelIdToPolicyKey>( "srTePolicy/tunnelIdToPolicyKey" );
   PublishedCounts<CounterIndex> tunnels{ "counter/tunnel" };
   Published<SrTePolicy::PolicyKey, CounterEntry<SrTePolicy::PolicyKey>, Counts> policyCounts{
      "srTePolicy/policyCounterTable/policyCounter", "srTePolicy/policyCounterTable/policySnapshot"
   };
};

TEST_F( Tunnels, countWithTheirPolicies ) {
   auto const clears = entities->entityIs<SrTePolicy::Counters::PolicyCliClearConfig>(
      "te/segmentrouting/srtepolicy/policycounterclear" );
   SrTePolicy::PolicyKey const unlisted{ IpGenAddr::parse( "10.0.0.1" ), 200 };
   // This policy gets a tunnel but no id, so that its life hangs on the tunnel table alone.
   policies->policyKeyIs( { greTunnel, unlisted } );
   EgressTunnelCounterControlSm sm( status, common );
   auto const count = [ & ](
                         U32 address, U32 fap ) { sm.updateCounters( EgressTunnel_, fap, 0, address, 10, 1000 ); };
   count( 5, 0 );
   count( 5, 1 );
   count( 6, 1 );
   count( 6, 0 ); // nobody's
   count( 7, 1 );
   // Address 5 was counted on both chips: 20 packets and 2000 octets, less 4 * 20, make 1920.
   EXPECT_EQ( tunnels( policyTunnel ), ( Counts{ 20, 1920 } ) ); // chips count four bytes more a packet
   EXPECT_EQ( policyCounts( policy ), ( Counts{ 20, 1920 } ) );
   EXPECT_EQ( tunnels( greTunnel ), ( Counts{ 10, 960 } ) );

   // Clearing by interface name reaches the GRE tunnel and leaves the policy tunnel as it was.
   clear( "Tunnel8" );
   EXPECT_EQ( tunnels( greTunnel ), Counts() );
   EXPECT_EQ( tunnels( policyTunnel ), ( Counts{ 20, 1920 } ) );
   // Clearing a policy clears its tunnel with it, so that the two go on from the same zero.
   clears->policyClearRequestIs( policy, true );
   EXPECT_EQ( tunnels( policyTunnel ), Counts() );
   EXPECT_EQ( policyCounts( policy ), Counts() );
   auto const ids = entities->entityIs<SrTePolicy::PolicyKeyToIdMap>( "te/segmentrouting/srtepolicy/policykeyidmap" );
   // Without its id the policy vanishes at once, although the tunnel table still names it.
   ids->policyIdDel( policy );
   EXPECT_FALSE( policyCounts( policy ) );
   count( 5, 0 ); // was on its way
   EXPECT_FALSE( policyCounts( policy ) );
   // The late count is refused to the policy but not to the tunnel, which is still active and has
   // counted from zero since the clear.
   EXPECT_EQ( tunnels( policyTunnel ), ( Counts{ 10, 960 } ) );
   ids->policyIdIs( policy, 1 );
   count( 5, 0 );
   // The policy begins anew: it shows the 10 packets since its return, without the 10 that came
   // while it was gone.
   EXPECT_EQ( policyCounts( policy ), ( Counts{ 10, 960 } ) );
   ids->policyIdDelAll();
   EXPECT_FALSE( policyCounts( policy ) );
   // These are the 10 packets counted at address 6 in the beginning. Clearing "Tunnel8" cleared
   // the tunnel but not the policy, and the loss of all ids does not touch a policy that had none.
   EXPECT_EQ( policyCounts( unlisted ), ( Counts{ 10, 960 } ) ); // only its tunnel names it
}

TEST_F( Tunnels, countWithThePolicyOfTheMoment ) {
   SrTePolicy::PolicyKey const other{ IpGenAddr::parse( "10.0.0.1" ), 200 };
   entities->entityIs<SrTePolicy::PolicyKeyToIdMap>( "te/segmentrouting/srtepolicy/policykeyidmap" )
      ->policyIdIs( other, 2 );
   // The tunnel starts without a policy, so that the first poll has nobody to give its packets to.
   policies->policyKeyDel( policyTunnel );
   EgressTunnelCounterControlSm sm( status, common );
   auto const poll = [ & ] {
      // Address 5 comes twice in each poll, after another tunnel, so each poll is worth 20 packets
      // and 2 * 960 octets to the policy of that moment.
      for( U32 const address : { 6, 5, 5 } )
         sm.updateCounters( EgressTunnel_, 1, 0, address, 10, 1000 );
      // Ends the poll. The policy changes between polls, and one remembered from the last poll
      // would receive the wrong packets.
      sm.countersDone();
   };
   poll();
   EXPECT_FALSE( policyCounts( policy ) );
   policies->policyKeyIs( { policyTunnel, policy } );
   poll();
   policies->policyKeyIs( { policyTunnel, other } );
   poll();
   // Each policy has the 20 packets of its own poll. The first poll went to neither, and the
   // change took nothing from the former policy.
   EXPECT_EQ( policyCounts( policy ), ( Counts{ 20, 1920 } ) );
   EXPECT_EQ( policyCounts( other ), ( Counts{ 20, 1920 } ) );
}

TEST_F( Tunnels, keepTheirCountsAsLongAsSomebodyNamesThem ) {
   EgressTunnelCounterControlSm sm( status, common );
   sm.updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
   sm.updateCounters( EgressTunnel_, 1, 0, 6, 10, 1000 );
   keys->entryDel( { 5, 0 } );
   keys->entryDel( { 5, 1 } );
   EXPECT_TRUE( tunnels( policyTunnel ) ); // still active
   // The last name goes, and the counts with it, without any wait.
   active->counterKeyDel( policyTunnel );
   EXPECT_FALSE( tunnels( policyTunnel ) );
   EXPECT_TRUE( tunnels( greTunnel ) );
   // The key { 6, 1 } still names this tunnel, yet leaving the active list ends it. The count that
   // follows finds that key and must not bring the tunnel back.
   active->counterKeyDel( greTunnel );
   sm.updateCounters( EgressTunnel_, 1, 0, 6, 10, 1000 ); // was on its way
   EXPECT_FALSE( tunnels( greTunnel ) );
}

// Others write of them one by one. The agent takes no longer over it than for a few looks at all of them.
TEST_F( FeatureTest, manyTunnelsGoAtOnce ) {
   // That makes 192000 keys, of which the last ten tunnels lose 960. An agent that looked through
   // the whole table for each lost key would need 960 looks.
   constexpr U32 objects = 2000, chips = 96;
   auto const keys = table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/tunnel/counterkeyinfo" );
   for( U32 tunnel = 0; tunnel != objects; ++tunnel )
      for( U32 chip = 0; chip != chips; ++chip )
         keys->entryIs( { { tunnel, chip }, tunnel } );
   chipIs( 0, FapRevision::fapRevJerichoB0() );
   countedIs( { EgressTunnel_, GreTunnelIntfEgress_ } );
   EgressTunnelCounterControlSm sm( status, common );
   // It follows the same key table, so its share of the work falls within the measured time.
   GreTunnelIntfCounterControlSm const gre( status, common );
   sm.updateCounters( EgressTunnel_, 0, 0, 7, 10, 1000 );
   sm.updateCounters( EgressTunnel_, 0, 0, objects - 1, 10, 1000 );
   // std::clock gives processor time, so waiting costs nothing here.
   std::clock_t const before = std::clock();
   U32 seen = 0;
   // One pass over all keys is the unit of the limit, which therefore grows with a slow machine.
   // The sum is checked below so that the compiler cannot drop the loop. It reaches 191904000 and
   // fits into 32 bits.
   for( auto const & entry : keys->entry() )
      seen += entry.key.address;
   std::clock_t const look = std::clock() - before;
   EXPECT_NE( seen, 0 );
   for( U32 tunnel = objects - 10; tunnel != objects; ++tunnel )
      for( U32 chip = 0; chip != chips; ++chip )
         keys->entryDel( { tunnel, chip } );
   hear();
   // The time includes the measuring pass, the 960 deletions and all that the agents do about
   // them. The fixed twentieth of a second keeps a very short pass from making the limit too
   // tight.
   EXPECT_LT( std::clock() - before, 50 * look + CLOCKS_PER_SEC / 20 );
   PublishedCounts<CounterIndex> tunnels( "counter/tunnel" );
   EXPECT_TRUE( tunnels( 7 ) );
   // This tunnel had counts and has lost all of its 96 keys, while tunnel 7 has kept its own.
   EXPECT_FALSE( tunnels( objects - 1 ) );
}

TEST_F( Tunnels, areClearedWithManyPolicies ) {
   constexpr U32 objects = 10000;
   auto const ids = entities->entityIs<SrTePolicy::PolicyKeyToIdMap>( "te/segmentrouting/srtepolicy/policykeyidmap" );
   auto const input =
      entities->entityIs<SrTePolicy::PolicySelectionInput>( "te/segmentrouting/srtepolicy/allpolicy" );
   auto const clears = entities->entityIs<SrTePolicy::Counters::PolicyCliClearConfig>(
      "te/segmentrouting/srtepolicy/policycounterclear" );
   // Begins at 2 because the id 1 belongs to the policy of the fixture. The added tunnels and
   // policies are numbered from 1002 on and meet neither tunnel 3 nor policy 100.
   for( U32 i = 2; i != objects; ++i ) {
      ids->policyIdIs( { policy.endpoint, 1000 + i }, i );
      input->policyIdForTunnelIs( 1000 + i, i );
   }
   EgressTunnelCounterControlSm sm( status, common );
   sm.updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
   std::clock_t const before = std::clock();
   clears->clearAllIs( true );
   // One request has to clear all policies. The limit is on processor time and is broken if the
   // work for each policy grows with the number of policies.
   EXPECT_LT( std::clock() - before, CLOCKS_PER_SEC );
   EXPECT_EQ( tunnels( policyTunnel ), Counts() );
}

// The agent dies after any of its own writes, and the command line has taken the request back before the next one is there.
TEST_F( Tunnels, areClearedWithTheirPoliciesEvenIfTheAgentDies ) {
   auto const clears = entities->entityIs<SrTePolicy::Counters::PolicyCliClearConfig>(
      "te/segmentrouting/srtepolicy/policycounterclear" );
   // Both ways to ask, each with its way to take the request back, so that the same loop can try
   // them.
   std::function<void( bool )> const requests[] = {
      [ & ]( bool there ) { clears->clearAllIs( there ); },
      [ & ]( bool there ) {
         if( there )
            clears->policyClearRequestIs( policy, true );
         else
            clears->policyClearRequestDel( policy );
      },
   };
   for( auto const & requestIs : requests ) {
      SCOPED_TRACE( &requestIs - requests ? "one policy" : "all policies" );
      std::optional<EgressTunnelCounterControlSm> sm;
      sm.emplace( status, common );
      // Each round lets the agent die one write later than the round before. The loop ends when a
      // request is carried out before the hook has thrown, as there are no later writes left to
      // die after.
      for( U32 writes = 2, isOver = 0; !isOver; ++writes ) {
         SCOPED_TRACE( writes );
         sm->updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
         // With writes at 2 it throws on the second call. After that, left wraps around from 0 and
         // the hook stays quiet for the rest of the round.
         Vek::afterWrite = [ left = writes ]() mutable {
            if( !--left )
               throw std::exception();
         };
         try {
            requestIs( true );
            isOver = 1;
         } catch( std::exception const & ) {
         }
         // The hook goes first, or the writes of the cleanup and of the next agent would be
         // counted too.
         Vek::afterWrite = nullptr;
         sm.reset();
         // Taken back while no agent is there. The next one cannot find the request any more and
         // has to finish the clear from what its predecessor left behind.
         requestIs( false );
         sm.emplace( status, common );
         EXPECT_EQ( tunnels( policyTunnel ), Counts() );
         EXPECT_EQ( policyCounts( policy ), Counts() );
         // A finished clear must not be repeated: if the third agent took it up again, these 10
         // packets would be gone.
         sm->updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
         sm.reset();
         sm.emplace( status, common );
         EXPECT_EQ( tunnels( policyTunnel )->packets, 10 ) << "once";
         // Brings the counts back to zero with a living agent, so that the next round starts
         // clean.
         requestIs( true );
         requestIs( false );
      }
   }
}

// What goes to an endpoint and what comes from it is cleared by one machine each. The agent dies after any write of theirs.
TEST_F( Tunnels, ofAnEndpointAreClearedBothWaysEvenIfTheAgentDies ) {
   IpGenAddr const vtep = IpGenAddr::parse( "10.1.0.1" );
   // The tunnel towards an endpoint has a value made from the address of the endpoint, which ties
   // the counts that leave to those that arrive.
   CounterIndex const tunnel = TunnelId::convertToTunnelValue( Tunnel::TunnelTable::vtep_, vtep.v4Addr().hash() );
   keys->entryIs( { { 8, 1 }, tunnel } );
   table<Hardware::Kora::VtepDecapCounterHwKeyMapTable>( "hardware/kora/counter/vtepDecap/counterkeymap/config" )
      ->entryIs( { { 2, 2 }, vtep } );
   entities->entityIs<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>( "hardware/kora/tunnel/vxlan/herVtepStatus" )
      ->herVtepStatusIs( vtep );
   auto const clears = entities->entityIs<Vxlan::VxlanHwCounter>( "vxlan/hardware/counter" );
   Published<IpGenAddr, CounterEntry<IpGenAddr, VtepDecapCounts>, VtepDecapCounts> decaps(
      "counter/vtepDecap/current", "counter/vtepDecap/snapshot" );
   countedIs( { EgressTunnel_, VtepDecap_ } );
   // Both machines live and die together, as parts of one process would. Each has its own share of
   // the clear, and a death may fall between the two.
   struct Agent {
      explicit Agent( FeatureTest const & test ) : out( test.status, test.common ), in( test.status, test.common ) {}

      void count() {
         out.updateCounters( EgressTunnel_, 1, 0, 8, 10, 1000 );
         // Address 6 is 3 * 2 + 0 on this chip: the endpoint with key 2, and known_.
         in.updateCounters( VtepDecap_, 1, 0, 6, 10, 1000 );
      }

      EgressTunnelCounterControlSm out;
      VtepDecapCounterControlSm in;
   };
   // Grows with each request, so that no two carry the same time.
   F64 time = 0;
   // The second address stands for all endpoints. Both requests have to clear the same counts.
   for( IpGenAddr const & cleared : { vtep, IpGenAddr::parse( "255.255.255.255" ) } )
      for( U32 writes = 2, isOver = 0; !isOver && !HasFailure(); ++writes ) {
         SCOPED_TRACE( Vek::text( cleared ) + ", " + std::to_string( writes ) );
         std::optional<Agent> agent( *this );
         agent->count();
         Vek::afterWrite = [ left = writes ]() mutable {
            if( !--left )
               throw std::exception();
         };
         try {
            // Unlike the request for policies, this one is not taken back and still stands when
            // the next agents start.
            clears->vtepClearRequestIs( cleared, ++time );
            isOver = 1;
         } catch( std::exception const & ) {
         }
         Vek::afterWrite = nullptr;
         agent.reset();
         agent.emplace( *this );
         EXPECT_EQ( tunnels( tunnel ), Counts() );
         EXPECT_EQ( decaps( vtep ), VtepDecapCounts() );
         // The request is still there with its old time when the third agent begins. It has been
         // fulfilled, so the 10 packets counted since must survive.
         agent->count();
         agent.reset();
         agent.emplace( *this );
         EXPECT_EQ( tunnels( tunnel )->packets, 10 ) << "once";
         EXPECT_EQ( decaps( vtep )->byType[ known_ ].packets, 10 ) << "once";
      }
}

TEST_F( Tunnels, thatWentWithoutAnAgentAreForgotten ) {
   {
      EgressTunnelCounterControlSm sm( status, common );
      sm.updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
      sm.updateCounters( EgressTunnel_, 1, 0, 6, 10, 1000 );
   }
   // Nobody watches while both names of the GRE tunnel go. The new agent finds its counts without
   // a name, waits until all could have told of it, and then forgets it. The policy tunnel is
   // still named and stays.
   keys->entryDel( { 6, 1 } );
   active->counterKeyDel( greTunnel );
   EgressTunnelCounterControlSm sm( status, common );
   hear( telling );
   EXPECT_TRUE( tunnels( policyTunnel ) );
   EXPECT_FALSE( tunnels( greTunnel ) );
}

// Another process tells of them, many changes at once. In the end it has died in the midst of one.
TEST_F( FeatureTest, tunnelsKeepTheirCountsWhenTheirKeysChange ) {
   using Entry = Hardware::Kora::CounterHwKeyMapTable::Entry;
   // The table is reached by its file, because the test plays the other process and has to damage
   // the file later on.
   Vek::String const path = "hardware/kora/tunnel/counterkeyinfo/entry", file = Plinx::tablePath( Mem::root(), path );
   Plinx::Map<CounterHwKey, Entry> others;
   others.writerIs( path, 1 );
   others.is( { { 5, 0 }, 3 } );
   chipIs( 0, FapRevision::fapRevJerichoB0() );
   countedIs( { EgressTunnel_ } );
   PublishedCounts<CounterIndex> tunnels( "counter/tunnel" );
   EgressTunnelCounterControlSm sm( status, common );
   sm.updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
   // Both changes are made before the agent looks. Taken one by one, the first would leave the
   // tunnel without a key, but the agent has to judge by what is there in the end.
   others.del( { 5, 0 } );
   others.is( { { 6, 0 }, 3 } ); // it moves there
   hear();
   EXPECT_TRUE( tunnels( 3 ) );

   others.is( { { 6, 0 }, 3 } );
   Plinx::Mapping const mapping = Mem::mapFile( file, 0 );
   // Leaves the table as a writer would that died in the midst of a change. That the key cannot be
   // found now does not mean that the tunnel has gone, so its counts must stay.
   Plinx::Table<CounterHwKey, Entry>( mapping, file ).head( { 6, 0 } ) = 1000;
   hear();
   EXPECT_TRUE( tunnels( 3 ) );
   // A writer takes the table over again. From here on a missing key counts, and the deletion ends
   // the tunnel.
   others.writerIs( path, 1 );
   others.del( { 6, 0 } );
   hear();
   EXPECT_FALSE( tunnels( 3 ) );
}

// Whoever lists them finds the list damaged, and begins with an empty one.
TEST_F( FeatureTest, tunnelsKeepTheirCountsWhenTheirListBeginsAfresh ) {
   using Active = decltype( std::declval<CounterKeyTable>().counterKey( 0 ) );
   Vek::String const path = "hardware/counter/tunnel/activecounterkeys/counterKey";
   Plinx::Map<CounterIndex, Active> others;
   others.writerIs( path, 1 );
   others.is( { 3 } );
   table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/tunnel/counterkeyinfo" )->entryIs( { { 5, 0 }, 3 } );
   chipIs( 0, FapRevision::fapRevJerichoB0() );
   countedIs( { EgressTunnel_ } );
   PublishedCounts<CounterIndex> tunnels( "counter/tunnel" );
   EgressTunnelCounterControlSm sm( status, common );
   sm.updateCounters( EgressTunnel_, 0, 0, 5, 10, 1000 );
   hear();
   // Damages the header in the shared file, so that the next writer cannot use the list and starts
   // with an empty one.
   reinterpret_cast<Plinx::TableHeader *>( Mem::mapFile( Plinx::tablePath( Mem::root(), path ), 0 ).data() )
      ->capacity = 7;
   others.writerIs( path, 1 );
   hear();
   // The list is empty now, but nobody has taken the tunnel off it. The agent has to tell this
   // from a deletion.
   EXPECT_TRUE( tunnels( 3 ) );
   others.is( { 3 } );
   // The tunnel has been listed again in time, so it outlives the wait as well.
   hear( telling );
   EXPECT_TRUE( tunnels( 3 ) );
   others.del( 3 );
   hear();
   // A real deletion works at once, although the key { 5, 0 } still names the tunnel.
   EXPECT_FALSE( tunnels( 3 ) );
}

TEST_F( Tunnels, ofGreAreInterfaces ) {
   using Interface::IntfStatistics;
   auto const intfs = entities->entityIs<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" );
   intfs->intfStatusIs( "Tunnel8", Vek::make<Interface::IntfStatus>() );
   auto const ingress = table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
      "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/config" );
   // A key for any chip: packets at 0x30 count for "Tunnel8" whether they come from chip 0 or chip
   // 1.
   ingress->greTunnelIntfCounterHwKeyMapEntryIs( { { 0x30, FapId::anyFap() }, "Tunnel8" } );
   Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> shown(
      "interface/counter/tunnel/fastpath/current/counter",
      "interface/counter/tunnel/fastpath/snapshot/counterSnapshot" );
   GreTunnelIntfCounterControlSm sm( status, common );
   auto const count = [ & ]( FeatureId feature, U32 fap, U32 address ) {
      sm.updateCounters( feature, fap, 0, address, 10, 1000 );
   };
   count( GreTunnelIntfIngress_, 0, 0x30 );
   count( GreTunnelIntfIngress_, 1, 0x30 );
   count( GreTunnelIntfIngress_, 1, 0x31 );            // nobody's
   // The number is 8 + 0x10000, or 0x10008. Cut to 16 bits it would be 8 again, and its packets
   // would go to "Tunnel8".
   keys->entryIs( { { 8, 1 }, greTunnel + 0x10000 } ); // another interface, whose number ends in the same digits
   count( GreTunnelIntfEgress_, 1, 8 );
   // The only egress count that belongs to "Tunnel8". It stands between two of the other
   // interface, so a tunnel remembered from the count before would show.
   count( GreTunnelIntfEgress_, 1, 6 );
   count( GreTunnelIntfEgress_, 1, 8 );
   count( GreTunnelIntfEgress_, 1, 5 ); // no such tunnel
   count( GreTunnelIntfEgress_, 1, 7 );
   // The counts of interfaces are read after a few seconds, not right after the count as with the
   // other tables.
   Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
   auto const tunnel = shown( "Tunnel8" );
   ASSERT_TRUE( tunnel );
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::inUcastPkts ], 20 );
   // Interfaces show the octets as they were handed in, without the four bytes a packet that the
   // tunnel table takes off.
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::inOctets ], 2000 );
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::outUcastPkts ], 10 );
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::outOctets ], 1000 );

   auto const mirror = table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
      "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/status" );
   // The status table repeats the configured keys as long as the feature is counted, and is
   // emptied when no feature is.
   EXPECT_EQ( mirror->entry().size(), 1 );
   countedIs( {} );
   EXPECT_EQ( mirror->entry().size(), 0 );
}

// Whoever reprograms a tunnel takes its keys out of the maps for a while, at any moment between two polls.
TEST_F( Tunnels, ofGreCountOnWhenTheirKeysChange ) {
   using Interface::IntfStatistics;
   entities->entityIs<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" )
      ->intfStatusIs( "Tunnel8", Vek::make<Interface::IntfStatus>() );
   auto const ingress = table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
      "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/config" );
   Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> shown(
      "interface/counter/tunnel/fastpath/current/counter",
      "interface/counter/tunnel/fastpath/snapshot/counterSnapshot" );
   std::optional<GreTunnelIntfCounterControlSm> sm;
   U64 counted = 0;
   // Tells whether an agent lives while the keys are away. Two rounds with one and a last round
   // without make 3 * 30 = 90 packets for each direction.
   for( bool const hasAgent : { true, true, false } ) {
      sm.emplace( status, common );
      ingress->greTunnelIntfCounterHwKeyMapEntryIs( { { 0x30, FapId::anyFap() }, "Tunnel8" } );
      keys->entryIs( { { 6, 1 }, greTunnel } );
      for( U64 const packets : { 10, 20 } ) {
         sm->updateCounters( GreTunnelIntfIngress_, 1, 0, 0x30, packets, 1000 );
         sm->updateCounters( GreTunnelIntfEgress_, 1, 0, 6, packets, 1000 );
         counted += packets;
         // Time passes after the first 10 packets only. The following 20 are still fresh when the
         // keys go, and must not be lost with them.
         if( packets == 10 )
            Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
      }
      // The last round ends with the death of the agent right after its counts, so the next one
      // has to find them without any key.
      if( !hasAgent )
         sm.reset();
      ingress->greTunnelIntfCounterHwKeyMapEntryDel( { 0x30, FapId::anyFap() } );
      keys->entryDel( { 6, 1 } );
      active->counterKeyDel( greTunnel );
   }
   sm.emplace( status, common );
   Vek::activityManager().runUntil( Vek::System::currentTime() + 5 );
   auto const tunnel = shown( "Tunnel8" );
   ASSERT_TRUE( tunnel );
   // Anything lost when a key went, or counted twice by a new agent, would differ from the 90.
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::inUcastPkts ], counted );
   EXPECT_EQ( ( *tunnel )[ IntfStatistics::outUcastPkts ], counted );
}

// Its status goes first or last, and what counts it is left alone, taken over by another one, or goes.
TEST_F( Tunnels, ofGreGo ) {
   auto const intfs = entities->entityIs<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" );
   auto const ingress = table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
      "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/config" );
   Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> shown(
      "interface/counter/tunnel/fastpath/current/counter",
      "interface/counter/tunnel/fastpath/snapshot/counterSnapshot" );
   // One key serves all rounds, and is either given to another interface or deleted.
   CounterHwKey const in{ 0x30, FapId::anyFap() };
   // Otherwise the active list would go on naming the tunnel, whatever happened to its key and its
   // status.
   active->counterKeyDelAll();
   for( bool const isCounted : { false, true } )
      for( bool const isTakenOver : { false, true } )
         for( bool const isStatusFirst : { false, true } )
            for( bool const hasAgent : { false, true } ) {
               // Sixteen cases. The four digits in the trace follow the order of the loops.
               SCOPED_TRACE( testing::Message() << isCounted << isTakenOver << isStatusFirst << hasAgent );
               intfs->intfStatusIs( "Tunnel8", Vek::make<Interface::IntfStatus>() );
               ingress->greTunnelIntfCounterHwKeyMapEntryIs( { in, "Tunnel8" } );
               keys->entryIs( { { 6, 1 }, greTunnel } );
               std::optional<GreTunnelIntfCounterControlSm> sm;
               sm.emplace( status, common );
               // An interface that has counted nothing is shown all the same, and has to go in the
               // same way.
               if( isCounted ) {
                  sm->updateCounters( GreTunnelIntfIngress_, 1, 0, 0x30, 10, 1000 );
                  sm->updateCounters( GreTunnelIntfEgress_, 1, 0, 6, 10, 1000 );
               }
               hear( 5 );
               EXPECT_TRUE( shown( "Tunnel8" ) );
               // Without an agent all of the changes below go unseen, and the one that starts
               // afterwards finds only their result.
               if( !hasAgent )
                  sm.reset();
               if( isStatusFirst )
                  intfs->intfStatusDel( "Tunnel8" );
               hear();
               if( isTakenOver ) {
                  // The addresses stay in use but count for "Tunnel9" from now on, so the agent
                  // sees changed keys and no missing ones.
                  ingress->greTunnelIntfCounterHwKeyMapEntryIs( { in, "Tunnel9" } );
                  keys->entryIs( { { 6, 1 }, greTunnel + 1 } );
               } else {
                  ingress->greTunnelIntfCounterHwKeyMapEntryDel( in );
                  keys->entryDel( { 6, 1 } );
               }
               // Time between the two changes lets a living agent see the state where one has gone
               // and the other is still there.
               hear();
               if( !isStatusFirst )
                  intfs->intfStatusDel( "Tunnel8" );
               if( !hasAgent )
                  sm.emplace( status, common );
               // The wait for all who may still tell of it, and five seconds more for the
               // interfaces to be written.
               hear( telling + 5 );
               EXPECT_FALSE( shown( "Tunnel8" ) );
            }
}

TEST_F( Tunnels, endInDecapGroups ) {
   IpGenAddr const a = IpGenAddr::parse( "10.0.0.1" ), b = IpGenAddr::parse( "2001:db8::1" );
   auto const map = table<Hardware::Kora::DecapGroupCounterHwKeyMapTable>(
      "hardware/kora/counter/decapGroup/counterkeymap/config" );
   // The second part of the key is the kind of chip. Chip 0 counts under 1 and chip 1 under 2, so
   // address 1 is group a on the one and group b on the other.
   map->decapGroupCounterHwKeyMapEntryIs( { { 1, 1 }, a } ); // on chips that count by interface
   map->decapGroupCounterHwKeyMapEntryIs( { { 1, 2 }, b } );
   map->decapGroupCounterHwKeyMapEntryIs( { { 2, 2 }, b } );
   PublishedCounts<IpGenAddr> groups( "counter/decapGroup" );
   countedIs( { DecapGroup_ } );
   {
      DecapGroupCounterControlSm sm( status, common );
      for( U32 const fap : { 0, 1 } )
         for( U32 const address : { 1, 2, 3 } )
            sm.updateCounters( DecapGroup_, fap, 0, address, 10, 1000 );
      sm.updateCounters( DecapGroup_, 5, 0, 3, 10, 1000 ); // of a chip that nobody knows
      // Of the six counts, a gets address 1 of chip 0, and b gets addresses 1 and 2 of chip 1.
      // Address 3 has no key. The octets are shown in full.
      EXPECT_EQ( groups( a ), ( Counts{ 10, 1000 } ) );
      EXPECT_EQ( groups( b ), ( Counts{ 20, 2000 } ) );
      map->decapGroupCounterHwKeyMapEntryDel( { 1, 2 } );
      hear();
      // The group still has the address 2 and therefore its counts.
      EXPECT_TRUE( groups( b ) );
   }
   // While there is no agent, a key moves from one group to another: that one keeps its counts.
   map->decapGroupCounterHwKeyMapEntryIs( { { 1, 1 }, b } );
   DecapGroupCounterControlSm sm( status, common );
   hear( telling );
   // Nobody names this group any more, while b has an address on both kinds of chip and shows what
   // it had before the restart.
   EXPECT_FALSE( groups( a ) );
   EXPECT_EQ( groups( b ), ( Counts{ 20, 2000 } ) );
   map->decapGroupCounterHwKeyMapEntryDel( { 2, 2 } );
   hear();
   EXPECT_TRUE( groups( b ) );
   // This was the last address of the group, and with it the counts go soon, without the long
   // wait.
   map->decapGroupCounterHwKeyMapEntryDel( { 1, 1 } );
   hear();
   EXPECT_FALSE( groups( b ) );

   // One group takes the only address of another one, which may come back under a new one.
   map->decapGroupCounterHwKeyMapEntryIs( { { 1, 1 }, a } );
   sm.updateCounters( DecapGroup_, 0, 0, 1, 10, 1000 );
   map->decapGroupCounterHwKeyMapEntryIs( { { 1, 1 }, b } );
   hear();
   // Its address has been taken over and not deleted, so the group gets time to appear under
   // another one before it is forgotten.
   EXPECT_EQ( groups( a ), ( Counts{ 10, 1000 } ) );
   hear( telling );
   EXPECT_FALSE( groups( a ) );
}

TEST( VtepDecapCounterAddr, holdsTheEndAndTheKind ) {
   using namespace Hardware::Kora;
   // On the older chips the endpoint is the address divided by four, and the two low bits are the
   // type: 6 is 4 * 1 + 2, known_. The fourth value, as in 7, is drop_ again, and 0x8004 reads
   // like 4. Jericho2 divides by three instead: 8 is 3 * 2 + 2, endpoint 2 and drop_.
   struct {
      U32 address;
      FapType fapType;
      U32 vtep;
      VtepDecapCounterType type;
   } const cases[] = { { 4, fapTypeArad_, 1, unknown_ }, { 5, fapTypeArad_, 1, drop_ },
      { 7, fapTypeJericho_, 1, drop_ }, { 6, fapTypeArad_, 1, known_ }, { 0x8004, fapTypeArad_, 1, unknown_ },
      { 6, fapTypeJericho2_, 2, known_ }, { 7, fapTypeJericho2_, 2, unknown_ }, { 8, fapTypeJericho2_, 2, drop_ } };
   for( auto const & c : cases ) {
      VtepDecapCounterAddr const addr{ c.address, c.fapType };
      EXPECT_EQ( addr.vtepId(), c.vtep ) << c.address;
      EXPECT_EQ( addr.decapType(), c.type ) << c.address;
   }
}

TEST( VtepDecapCounterAddr, isBuiltAndPrinted ) {
   ASSERT_TRUE( simulated );
   // Of 0x2001 the 13 bits leave 1, which moves up by two bits to 4, and the type adds 2. The
   // largest index, 0x1fff, becomes 0x7ffc and gets 1 added below.
   EXPECT_EQ( VtepDecapCounterAddr::buildCounterAddr( 0x2001, 1, 0 ), 6 ); // an index has 13 bits
   EXPECT_EQ( VtepDecapCounterAddr::buildCounterAddr( 0x1fff, 2, 3 ), 0x7ffd );
   VtepDecapCounterAddr const addr{ 6, Hardware::Kora::fapTypeJericho2_ };
   Vek::String const text =
      "Value('KoraCounters::VtepDecapCounterAddr', ** {'value': 6, 'fapType': fapTypeJericho2})";
   EXPECT_EQ( Vek::text( addr ), text );
   // The text holds the plain address and the chip type, which together are enough to get an equal
   // value back.
   EXPECT_EQ( VtepDecapCounterAddr::parse( text ), addr );
}

// An end that several VXLAN interfaces or the replication list name lives as long as one of them does.
TEST_F( Tunnels, endAtVteps ) {
   IpGenAddr const vtep = IpGenAddr::parse( "10.1.0.1" );
   auto const intfs = entities->entityIs<Vxlan::VxlanHwStatusDir>( "vxlan/hardware/status" );
   auto const her =
      entities->entityIs<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>( "hardware/kora/tunnel/vxlan/herVtepStatus" );
   auto const clears = entities->entityIs<Vxlan::VxlanHwCounter>( "vxlan/hardware/counter" );
   // Three names for one endpoint, two interfaces and the replication list, are taken away one
   // after the other below.
   for( char const * intf : { "Vxlan1", "Vxlan2" } ) {
      intfs->vxlanHwStatusIs( intf, Vek::make<Vxlan::VxlanHwStatus>() );
      intfs->vxlanHwStatus( intf )->vtepToVlanListIs( vtep );
   }
   her->herVtepStatusIs( vtep );
   auto const keyMap =
      table<Hardware::Kora::VtepDecapCounterHwKeyMapTable>( "hardware/kora/counter/vtepDecap/counterkeymap/config" );
   keyMap->entryIs( { { 2, 2 }, vtep } );
   Published<IpGenAddr, CounterEntry<IpGenAddr, VtepDecapCounts>, VtepDecapCounts> shown(
      "counter/vtepDecap/current", "counter/vtepDecap/snapshot" );
   countedIs( { VtepDecap_ } );
   VtepDecapCounterControlSm sm( status, common );
   auto const count = [ & ]( U32 address ) { sm.updateCounters( VtepDecap_, 1, 0, address, 10, 1000 ); };
   count( 6 );
   count( 8 );
   // Address 6 is 3 * 2 + 0 and thus known_, address 8 is 3 * 2 + 2 and thus drop_. In the array
   // drop_ comes first, known_ second and unknown_ last.
   EXPECT_EQ( shown( vtep ), ( VtepDecapCounts{ { Counts{ 10, 1000 }, Counts{ 10, 1000 }, Counts() } } ) );
   clears->vtepClearRequestIs( IpGenAddr::parse( "255.255.255.255" ), 1 );
   EXPECT_EQ( shown( vtep ), VtepDecapCounts() );

   intfs->vxlanHwStatus( "Vxlan1" )->vtepToVlanListDel( vtep );
   her->herVtepStatusDel( vtep );
   // Two of the three names are gone, and "Vxlan2" alone keeps the endpoint.
   EXPECT_TRUE( shown( vtep ) );
   intfs->vxlanHwStatusDel( "Vxlan2" );
   EXPECT_FALSE( shown( vtep ) );
   count( 6 ); // was on its way
   // The key still leads from address 6 to the endpoint, but a count does not bring back what is
   // no longer listed.
   EXPECT_FALSE( shown( vtep ) );
   her->herVtepStatusIs( vtep );
   count( 6 );
   // A fresh start: only the packets since the endpoint was listed again, without the late ones
   // before.
   EXPECT_EQ( shown( vtep ), ( VtepDecapCounts{ { Counts(), Counts{ 10, 1000 }, Counts() } } ) );

   // Who tells of an interface begins anew, and tells its ends one by one.
   IpGenAddr const other = IpGenAddr::parse( "10.1.0.2" );
   keyMap->entryIs( { { 3, 2 }, other } );
   for( IpGenAddr const & its : { vtep, other } )
      intfs->vxlanHwStatus( "Vxlan1" )->vtepToVlanListIs( its );
   // From now on "Vxlan1" alone names the endpoint, so the replacement of its status puts the
   // counts at risk.
   her->herVtepStatusDel( vtep );
   // Address 9 is 3 * 3 + 0, so the other endpoint has counts of its own to lose.
   count( 9 );
   // The new status is empty, which looks as if both endpoints had gone. The agent has to wait for
   // them to be told again: one is, after five seconds, and keeps its 10 packets, while the other
   // is not and goes.
   intfs->vxlanHwStatusIs( "Vxlan1", Vek::make<Vxlan::VxlanHwStatus>() );
   hear( 5 );
   intfs->vxlanHwStatus( "Vxlan1" )->vtepToVlanListIs( vtep );
   hear( telling );
   EXPECT_EQ( shown( vtep ), ( VtepDecapCounts{ { Counts(), Counts{ 10, 1000 }, Counts() } } ) );
   EXPECT_FALSE( shown( other ) );

   auto const vxlan = intfs->vxlanHwStatus( "Vxlan1" ); // it flaps, and comes back with its ends
   // Here the interface itself is deleted and not replaced, so its endpoint goes at once. The
   // reference above keeps the status and its list for the return.
   intfs->vxlanHwStatusDel( "Vxlan1" );
   EXPECT_FALSE( shown( vtep ) );
   intfs->vxlanHwStatusIs( "Vxlan1", vxlan );
   // The list came back whole with the status, and the endpoint counts again without being added
   // anew.
   count( 6 );
   EXPECT_TRUE( shown( vtep ) );
}

} // namespace
