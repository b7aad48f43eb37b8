// What tunnels show, beside what they have really counted, while others tell of them at random: one by one or many at once,
// late, anew, and with agents that begin or die at any moment.

#include "flexcounters/FlexCounters.h"
#include "tests/flex/FeatureTest.h"
#include "tests/flex/Published.h"
#include "tests/road/Seeds.h"
#include "tunnel/DecapGroupCounterControlSm.h"
#include "tunnel/GreTunnelIntfCounterControlSm.h"
#include "tunnel/VtepDecapCounterControlSm.h"

#include <random>

namespace {

using namespace FlexCounters;
using namespace KoraCounters;
using Hardware::Kora::FapId;
using Hardware::Kora::FapRevision;
using Nelto::IpGenAddr;

// Few of each, so that random steps soon meet: with six addresses for four objects, an object
// often has several addresses, and a new key often takes an address away from another object.
constexpr U32 objects = 4, addresses = 6;

// What live needs of one sort of counter. The calls change the shared tables or the agent and
// leave the expectations to live, which compares them with shown. An agent must be there before
// count is called, because the implementations hand the packets straight to it.
struct Kind {
   virtual ~Kind() = default;
   virtual void agentIs( bool there ) = 0;
   virtual void keyIs( U32 address, std::optional<U32> object ) = 0; // none: goes
   virtual void listedIs( U32 /*object*/, bool ) {}
   // Without a list there is nothing to tell, and meanwhile is not called.
   virtual void listToldAnew( std::function<void()> const & /*meanwhile*/ ) {}
   virtual bool hasList() const { return false; }
   // True makes live expect the full count at every check, whether or not a key names the object,
   // instead of a range or nothing.
   virtual bool stays() const { return false; }
   virtual void count( U32 address, U64 packets ) = 0;
   virtual std::optional<U64> shown( U32 object ) = 0;
};

IpGenAddr ip( U32 object ) { return IpGenAddr::parse( "10.0.0." + std::to_string( object + 1 ) ); }

// A group is named by its keys alone, so it has to go once its last address has gone. The order of
// the members matters: its comes first because the initializer of map uses it, and sm comes last
// so that the agent is destroyed before the tables it was given.
struct DecapGroups : Kind {
   explicit DecapGroups( FeatureTest & test ) : its( test ) { its.countedIs( { DecapGroup_ } ); }
   void agentIs( bool there ) override { there ? void( sm.emplace( its.status, its.common ) ) : sm.reset(); }
   void keyIs( U32 address, std::optional<U32> object ) override {
      // The 2 is not the number of the chip. The counts come from chip 1, which live sets up as a
      // Jericho2, and keys with a 2 apply to such chips.
      if( object )
         map->decapGroupCounterHwKeyMapEntryIs( { { address, 2 }, ip( *object ) } );
      else
         map->decapGroupCounterHwKeyMapEntryDel( { address, 2 } );
   }
   void count( U32 address, U64 packets ) override { sm->updateCounters( DecapGroup_, 1, 0, address, packets, 0 ); }
   std::optional<U64> shown( U32 object ) override {
      auto const counts = groups( ip( object ) );
      return counts ? std::optional( counts->packets ) : std::nullopt;
   }
   FeatureTest & its;
   Vek::Ptr<Hardware::Kora::DecapGroupCounterHwKeyMapTable> const map =
      its.table<Hardware::Kora::DecapGroupCounterHwKeyMapTable>(
         "hardware/kora/counter/decapGroup/counterkeymap/config" );
   PublishedCounts<IpGenAddr> groups{ "counter/decapGroup" };
   std::optional<DecapGroupCounterControlSm> sm;
};

struct Vteps : Kind {
   explicit Vteps( FeatureTest & test ) : its( test ) {
      intfs->vxlanHwStatusIs( "Vxlan1", Vek::make<Vxlan::VxlanHwStatus>() );
      its.countedIs( { VtepDecap_ } );
   }
   void agentIs( bool there ) override { there ? void( sm.emplace( its.status, its.common ) ) : sm.reset(); }
   void keyIs( U32 address, std::optional<U32> object ) override {
      if( object )
         map->entryIs( { { address, 2 }, ip( *object ) } );
      else
         map->entryDel( { address, 2 } );
   }
   bool hasList() const override { return true; }
   void listedIs( U32 object, bool there ) override {
      // Both sources that can name an endpoint are in play: objects 1 and 3 are listed for
      // replication, 0 and 2 by the interface Vxlan1.
      if( object % 2 )
         there ? void( her->herVtepStatusIs( ip( object ) ) ) : void( her->herVtepStatusDel( ip( object ) ) );
      else {
         auto const vxlan = intfs->vxlanHwStatus( "Vxlan1" );
         there ? void( vxlan->vtepToVlanListIs( ip( object ) ) ) : void( vxlan->vtepToVlanListDel( ip( object ) ) );
      }
   }
   void listToldAnew( std::function<void()> const & meanwhile ) override {
      // This reference keeps the old status alive after its replacement, so that its endpoints can
      // still be read below. The agent meets an empty list first and then one that grows.
      auto const former = intfs->vxlanHwStatus( "Vxlan1" );
      auto const next = Vek::make<Vxlan::VxlanHwStatus>();
      intfs->vxlanHwStatusIs( "Vxlan1", next );
      for( auto const & vtep : former->vtepToVlanList() ) {
         meanwhile();
         next->vtepToVlanListIs( vtep );
      }
   }
   // On this chip an endpoint has three addresses in a row, one for each type. The multiple of
   // three is the one for known_: key address 2 counts at 6.
   void count( U32 address, U64 packets ) override {
      sm->updateCounters( VtepDecap_, 1, 0, 3 * address, packets, 0 );
   }
   std::optional<U64> shown( U32 object ) override {
      auto const counts = vteps( ip( object ) );
      // Since count uses known_ alone, the other types are left out of the comparison.
      return counts ? std::optional( counts->byType[ known_ ].packets ) : std::nullopt;
   }
   FeatureTest & its;
   Vek::Ptr<Vxlan::VxlanHwStatusDir> const intfs =
      its.entities->entityIs<Vxlan::VxlanHwStatusDir>( "vxlan/hardware/status" );
   Vek::Ptr<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir> const her =
      its.entities->entityIs<Uxo::VXLAN::UxoVxlanHwHerVtepStatusDir>( "hardware/kora/tunnel/vxlan/herVtepStatus" );
   Vek::Ptr<Vxlan::VxlanHwCounter> const clears =
      its.entities->entityIs<Vxlan::VxlanHwCounter>( "vxlan/hardware/counter" );
   Vek::Ptr<Hardware::Kora::VtepDecapCounterHwKeyMapTable> const map =
      its.table<Hardware::Kora::VtepDecapCounterHwKeyMapTable>(
         "hardware/kora/counter/vtepDecap/counterkeymap/config" );
   Published<IpGenAddr, CounterEntry<IpGenAddr, VtepDecapCounts>, VtepDecapCounts> vteps{ "counter/vtepDecap/current",
      "counter/vtepDecap/snapshot" };
   std::optional<VtepDecapCounterControlSm> sm;
};

// Their interfaces stay, and so does what these show, whatever the keys do.
struct GreTunnels : Kind {
   explicit GreTunnels( FeatureTest & test ) : its( test ) {
      for( U32 object = 0; object != objects; ++object )
         intfs->intfStatusIs( intf( object ), Vek::make<Interface::IntfStatus>() );
      its.countedIs( { GreTunnelIntfIngress_, GreTunnelIntfEgress_ } );
   }
   static Nelto::IntfId intf( U32 object ) { return "Tunnel" + std::to_string( object + 1 ); }
   void agentIs( bool there ) override { there ? void( sm.emplace( its.status, its.common ) ) : sm.reset(); }
   void keyIs( U32 address, std::optional<U32> object ) override { // every other one is of packets that leave
      using Tunnel::TunnelTable::TunnelId;
      // The parity of the address picks the direction, here and in count. An egress key holds a
      // tunnel value whose low part is the interface number: object 0 is number 1 and so
      // "Tunnel1", the same name that the ingress key carries.
      if( address % 2 )
         object ? void( out->entryIs( { { address, 1 }, 9ull << TunnelId::typeShift | ( *object + 1 ) } ) )
                : void( out->entryDel( { address, 1 } ) );
      else
         object ? void( in->greTunnelIntfCounterHwKeyMapEntryIs( { { address, FapId::anyFap() }, intf( *object ) } ) )
                : void( in->greTunnelIntfCounterHwKeyMapEntryDel( { address, FapId::anyFap() } ) );
   }
   bool stays() const override { return true; }
   void count( U32 address, U64 packets ) override {
      sm->updateCounters( address % 2 ? GreTunnelIntfEgress_ : GreTunnelIntfIngress_, 1, 0, address, packets, 0 );
   }
   std::optional<U64> shown( U32 object ) override {
      using Interface::IntfStatistics;
      auto const counts = tunnels( intf( object ) );
      // An object may have addresses of both directions, while live keeps one total for it, so
      // both are added up.
      return counts
         ? std::optional( ( *counts )[ IntfStatistics::inUcastPkts ] + ( *counts )[ IntfStatistics::outUcastPkts ] )
         : std::nullopt;
   }
   FeatureTest & its;
   Vek::Ptr<Interface::TunnelIntfStatusDir> const intfs =
      its.entities->entityIs<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" );
   Vek::Ptr<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable> const in =
      its.table<Hardware::Kora::GreTunnelIntfCounterHwKeyMapTable>(
         "hardware/kora/counter/gretunnelintf/ingress/counterkeymap/config" );
   Vek::Ptr<Hardware::Kora::CounterHwKeyMapTable> const out =
      its.table<Hardware::Kora::CounterHwKeyMapTable>( "hardware/kora/tunnel/counterkeyinfo" );
   Published<Nelto::IntfId, Plinx::Interface::IntfCounter, std::array<U64, 13>> tunnels{
      "interface/counter/tunnel/fastpath/current/counter",
      "interface/counter/tunnel/fastpath/snapshot/counterSnapshot"
   };
   std::optional<GreTunnelIntfCounterControlSm> sm;
};

// Plays 200 random steps against one kind and keeps a model beside it: which address names which
// object, which objects are listed, and the bounds of what each may show. Exact counts are
// demanded only where nothing can have interrupted an object. Elsewhere the model allows a range,
// and demands absence once everybody has had time to tell.
void live( FeatureTest & test, Kind & kind, U32 seed ) {
   constexpr Vek::Seconds telling = 61;
   // The seed fixes the sequence of random numbers, so a failing run can be repeated from its
   // parameter.
   std::mt19937 random( seed );
   auto const any = [ & ]( U32 end ) { return static_cast<U32>( random() % end ); };
   // What one object may show. While it is firm, least and most grow together. After a loss least
   // stays 0 and most goes on growing, because the agent may have kept the old counts or begun
   // again.
   struct Object {
      explicit Object( bool isListed = false ) : listed( isListed ) {}
      bool listed;
      U64 most = 0, least = 0; // packets
      bool firm = true;        // it has been there ever since it was new: it shows the most
      std::set<U32> former;    // addresses
   } all[ objects ];
   std::map<U32, U32> keys;
   // The steps so far, appended to each failure message.
   std::ostringstream log;
   Vek::Seconds settled = 0; // nobody is waited for any more
   test.chipIs( 1, FapRevision::fapRevJericho2B0() );
   kind.agentIs( true );
   auto const hear = [ & ](
                        Vek::Seconds time ) { Vek::activityManager().runUntil( Vek::System::currentTime() + time ); };
   auto const named = [ & ]( U32 object ) {
      return std::ranges::any_of( keys, [ & ]( auto const & key ) { return key.second == object; } );
   };
   auto const check = [ & ] {
      bool const isSettled = Vek::System::currentTime() >= settled;
      if( kind.stays() )
         hear( 5 );
      for( U32 object = 0; object != objects; ++object ) {
         Object & its = all[ object ];
         auto const shown = kind.shown( object );
         bool const isThere = named( object ) || its.listed;
         // Another object may have taken over an address that once named this one. The agent may
         // then still wait for it to come back under a new address, so being shown is not yet an
         // error.
         bool const mayBe =
            std::ranges::any_of( its.former, [ & ]( U32 address ) { return keys.contains( address ); } );
         if( kind.stays() || ( isThere && its.firm ) )
            ASSERT_EQ( shown.value_or( 0 ), its.most ) << "object " << object << log.str();
         else if( !isThere && !mayBe && isSettled )
            ASSERT_FALSE( shown ) << "object " << object << log.str();
         else
            ASSERT_TRUE( shown.value_or( its.least ) >= its.least && shown.value_or( 0 ) <= its.most )
               << "object " << object << ": " << *shown << log.str();
         // It has been seen to be gone, so whatever names it next begins at zero and is firm
         // again.
         if( !isThere && !mayBe && isSettled && !kind.stays() )
            its = Object( its.listed );
      }
   };
   auto const lose = [ & ]( U32 object ) { // for a moment at least
      // This runs after the model has changed. An object that still has another address, or is
      // listed, has lost nothing.
      if( !named( object ) && !all[ object ].listed ) {
         all[ object ].firm = false;
         all[ object ].least = 0;
      }
   };
   auto const keyIs = [ & ]( U32 address, std::optional<U32> object ) {
      log << "\n key " << address << " " << ( object ? int( *object ) : -1 );
      // The old key is taken out first and judged last. If address 2 named object 1 and is told
      // for object 1 again, named finds it once more and the object stays firm.
      auto const former = keys.extract( address );
      if( object ) {
         keys[ address ] = *object;
         all[ *object ].former.insert( address );
      }
      kind.keyIs( address, object );
      if( former )
         lose( former.mapped() );
   };
   auto const listedIs = [ & ]( U32 object, bool there ) {
      log << "\n list " << object << " " << there;
      if( all[ object ].listed == there )
         return;
      all[ object ].listed = there;
      kind.listedIs( object, there );
      if( !there ) {
         // Leaving the list takes effect at once, without any time for the agent, even if a key
         // still names the object.
         EXPECT_FALSE( kind.shown( object ) ) << object << log.str();
         // The old addresses outlive the reset, since check needs them to know whether the object
         // may still be shown.
         auto const former = all[ object ].former;
         all[ object ] = Object();
         all[ object ].firm = false; // until it is new
         all[ object ].former = former;
      }
   };
   auto const count = [ & ] {
      for( U32 i = 0; i != 3; ++i ) {
         U32 const address = any( addresses ), packets = 1 + any( 9 );
         log << "\n count " << address << " " << packets;
         kind.count( address, packets );
         // Packets at an address without a key belong to nobody and must not turn up anywhere.
         if( auto const its = keys.find( address ); its != keys.end() ) {
            all[ its->second ].most += packets;
            if( all[ its->second ].firm )
               all[ its->second ].least += packets;
         }
      }
   };
   // A failed ASSERT only leaves the lambda it stands in, so the loop has to ask for fatal
   // failures itself.
   for( U32 step = 0; step != 200 && !testing::Test::HasFatalFailure(); ++step )
      switch( any( 12 ) ) {
      case 0:
      case 1:
      case 2:
         // One to three changes without a pause, so that the agent may find several at once. Two
         // out of three set a key, the third removes one.
         for( U32 changes = 1 + any( 3 ); changes; --changes )
            keyIs( any( addresses ), any( 3 ) ? std::optional( any( objects ) ) : std::nullopt );
         if( any( 2 ) )
            hear( 0.1 );
         break;
      case 3:
      case 4:
         if( kind.hasList() )
            listedIs( any( objects ), any( 3 ) );
         if( any( 2 ) )
            hear( 0.1 );
         break;
      case 5:
         log << "\n list anew";
         // The ten seconds cover the telling itself: at most objects 0 and 2 are in that list,
         // with a pause of up to four seconds each, eight in all.
         settled = Vek::System::currentTime() + telling + 10;
         kind.listToldAnew( [ & ] { hear( any( 5 ) ); } );
         break;
      case 6: { // others begin anew, too
         log << "\n restart";
         // The agent hears of the last changes before it dies.
         hear( 0.1 );
         kind.agentIs( false );
         // The keys leave the shared tables but not the model. The new agent starts without them
         // and gets them back with pauses, six at most and up to four seconds each, well within
         // the time it waits.
         auto const told = keys;
         bool const late = any( 2 );
         if( late )
            for( auto const & [ address, object ] : told )
               kind.keyIs( address, std::nullopt );
         kind.agentIs( true );
         if( late )
            for( auto const & [ address, object ] : told ) {
               hear( any( 5 ) );
               kind.keyIs( address, object );
            }
         for( Object & its : all )
            if( kind.hasList() && !its.listed ) { // the list alone tells in the end
               its.firm = false;
               its.least = 0;
            }
         // Counted from the last key told. Until then an object without a name may still be shown.
         settled = Vek::System::currentTime() + telling;
         break;
      }
      case 7:
         log << "\n wait";
         // Long enough for a restarted agent to give up on whatever nobody has named again.
         hear( telling );
         check();
         break;
      default:
         count();
         hear( 0.1 );
         check();
      }
}

struct Lives : FeatureTest, testing::WithParamInterface<U32> {};

TEST_P( Lives, ofDecapGroups ) {
   DecapGroups kind( *this );
   live( *this, kind, GetParam() );
}

TEST_P( Lives, ofVteps ) {
   Vteps kind( *this );
   live( *this, kind, GetParam() );
}

TEST_P( Lives, ofGreTunnels ) {
   GreTunnels kind( *this );
   live( *this, kind, GetParam() );
}

// Each seed runs once for each of the three kinds.
INSTANTIATE_TEST_SUITE_P( Seeds, Lives, seeds( 90, 80 ) );

} // namespace
