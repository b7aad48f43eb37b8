// Other agents tell interfaces and chips piece by piece, in any order, and now and then anew. What one is or lacks for a moment costs
// it no counts, neither those on their way nor those that people see.

#include "agent/AgentFactory.h"
#include "features/Ports.h"
#include "flexcounters/FlexCounters.h"
#include "host/Readers.h"
#include "interface/Interfaces.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"
#include "tests/road/Road.h"

namespace {

struct Told : testing::Test {
   template<class T>
   Vek::Ptr<T> entity( char const * path ) const {
      return sw.entity<T>( path );
   }

   Sim::Switch sw{ 4 };
   Sim::Everything all{ sw, 1 };
   Readers readers{ Mem::root() };
   Vek::Ptr<Bridging::Config> const vlans = entity<Bridging::Config>( "bridging/config" );
   Vek::Ptr<Interface::SubIntfStatusDir> const subIntfs =
      entity<Interface::SubIntfStatusDir>( "interface/status/subintf" );
   Vek::Ptr<Interface::EthIntfStatusDir> const ethIntfs =
      entity<Interface::EthIntfStatusDir>( "interface/status/eth/intf" );
   Vek::Ptr<Interface::VlanIntfStatusDir> const vlanIntfs =
      entity<Interface::VlanIntfStatusDir>( "interface/status/eth/vlan" );
   Vek::Ptr<Interface::TunnelIntfStatusDir> const tunnels =
      entity<Interface::TunnelIntfStatusDir>( "interface/status/tunnel/intf" );
   Vek::Ptr<YaloExt::ServiceIntfTypeWinner> const services =
      entity<YaloExt::ServiceIntfTypeWinner>( "interface/external/serviceType/winner" );
};

TEST_F( Told, anewInterfacesKeepTheirCounts ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   struct {
      char const * what;
      Sim::FlexTraffic & its;
      char const * intf;
      std::function<void( Nelto::IntfId const & )> take, give;
   } const pieces[] = {
      { "the VLAN of a sub-interface", all.subIntfs, "Port-Channel1.1",
         [ & ]( auto const & intf ) { vlans->internalVlanDel( intf ); },
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3901 ); } },
      { "another VLAN", all.subIntfs, "Port-Channel1.1", []( auto const & ) {},
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3950 ); } },
      { "its status", all.subIntfs, "Port-Channel1.2",
         [ & ]( auto const & intf ) { subIntfs->intfStatusDel( intf ); },
         [ & ]( auto const & intf ) { subIntfs->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() ); } },
      { "that it is bridged", all.subIntfs, "Port-Channel2.1",
         [ & ]( auto const & intf ) { subIntfs->intfStatus( intf )->modeIs( 0 ); },
         [ & ]( auto const & intf ) { subIntfs->intfStatus( intf )->modeIs( 4 ); } },
      { "that it belongs to a pseudowire", all.subIntfs, "Port-Channel2.2",
         [ & ]( auto const & intf ) {
            subIntfs->intfStatus( intf )->modeIs( 0 );
            services->serviceTypeDel( intf );
         },
         [ & ]( auto const & intf ) { services->serviceTypeIs( intf, 1 ); } },
      { "the status of a bridged one", all.subIntfs, "Port-Channel2.3",
         [ & ]( auto const & intf ) { subIntfs->intfStatusDel( intf ); },
         [ & ]( auto const & intf ) { subIntfs->intfStatusIs( intf, Vek::make<Interface::SubIntfStatus>() ); } },
      { "the status of a VLAN interface", all.vlanIntfs, "Vlan902",
         [ & ]( auto const & intf ) { vlanIntfs->intfStatusDel( intf ); },
         [ & ]( auto const & intf ) { vlanIntfs->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() ); } },
      { "the status of a tunnel", all.greTunnels, "Tunnel2",
         [ & ]( auto const & intf ) { tunnels->intfStatusDel( intf ); },
         [ & ]( auto const & intf ) { tunnels->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() ); } },
      { "the VLAN of IP packets", all.subIntfPackets, "Ethernet9/1.1",
         [ & ]( auto const & intf ) {
            ethIntfs->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
            vlans->internalVlanDel( intf );
         },
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3601 ); } },
      { "the VLAN of traffic classes", all.vlanClasses, "Port-Channel1",
         [ & ]( auto const & intf ) {
            ethIntfs->intfStatusIs( intf, Vek::make<Interface::IntfStatus>() );
            vlans->internalVlanDel( intf );
         },
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3301 ); } },
   };
   sw.start( KoraCounters::agentFactory );
   for( auto const & [ what, its, intf, take, give ] : pieces ) {
      SCOPED_TRACE( what );
      its.add( intf );
      its.countingIs( true );
      if( std::string_view( intf ).starts_with( "Port-Channel2" ) ) // nobody counts routed ones
         for( auto const feature : { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ } )
            its.countingIs( feature, false );
      sw.run( 30 );
      its.send( 30 );
      sw.run( Sim::Traffic::quiet );
      ASSERT_GT( its.sent().packets, 0 );
      EXPECT_EQ( readers.read( its.kind() ), its.shown() );
      its.send( 30 );
      take( intf );
      sw.run( 7 );
      its.send( 30 );
      give( intf );
      sw.run( Sim::Traffic::quiet );
      EXPECT_EQ( readers.read( its.kind() ), its.shown() );
      its.remove( intf );
      its.countingIs( false );
      sw.run( 30 );
   }
}

// Their configuration and their internal VLAN wait for the next card.
TEST_F( Told, subInterfacesLeaveWithTheirCard ) {
   Nelto::IntfId const intf = "Ethernet3/1.1";
   sw.card( 2, Sim::Jericho2B0 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   all.subIntfs.add( intf.stringValue() );
   all.subIntfs.countingIs( true );
   sw.start( KoraCounters::agentFactory );
   sw.run( 30 );
   all.subIntfs.send( 30 );
   sw.run( Sim::Traffic::quiet );
   EXPECT_EQ( readers.read( all.subIntfs.kind() ), all.subIntfs.shown() );
   subIntfs->intfStatusDel( intf );
   sw.pull( 3 );
   sw.run( Sim::Traffic::quiet );
   EXPECT_EQ( readers.read( all.subIntfs.kind() ), Sim::Shown() );
}

// Its card stays, whoever comes and goes beside it, and packets go on.
struct ChipToldAnew : testing::TestWithParam<std::tuple<bool, Hardware::Kora::FapRevision>>, Road {
   ChipToldAnew() : Road( 1 ) {}
};

TEST_P( ChipToldAnew, keepsItsCounts ) {
   auto const [ restarts, revisionOfAll ] = GetParam();
   Hardware::Kora::FapRevision const chip = revisionOfAll;
   Sim::Card const & card = sw.card( 3, chip ).ports( 2 );
   auto const chips = sw.status();
   auto const name = [ &, its = card.fapName() ]( bool there ) {
      there ? chips->fapNameIs( card.fap(), its ) : void( chips->fapNameDel( card.fap() ) );
   };
   auto const revision = [ & ]( bool there ) {
      there ? chips->fapRevisionIs( card.fap(), chip ) : void( chips->fapRevisionDel( card.fap() ) );
   };
   auto const type = [ & ]( bool there ) {
      there ? chips->fapTypeIs( card.fap(), Hardware::Kora::fapRevToFapType( chip ) )
            : void( chips->fapTypeDel( card.fap() ) );
   };
   auto const slot = [ &, its = chips->slotInfo( card.slotName() ) ]( bool there ) {
      there ? chips->slotInfoIs( card.slotName(), its ) : void( chips->slotInfoDel( card.slotName() ) );
   };
   struct {
      char const * what;
      std::function<void( bool there )> tell;
   } const pieces[] = {
      { "name", name },
      { "revision", revision },
      { "slot", slot },
      { "type", type },
      { "all of it",
         [ & ]( bool there ) {
            name( there );
            revision( there );
            slot( there );
         } },
   };
   for( Sim::Traffic * const its : sw.traffic() ) {
      its->addSome();
      its->countingIs( true );
   }
   start();
   forward( 10 );
   for( auto const & [ what, tell ] : pieces ) {
      SCOPED_TRACE( what );
      sw.card( 2, chip ).ports( 2 );
      forward( 5 );
      if( restarts )
         sw.stop();
      sw.change( [ & ] { tell( false ); } );
      if( restarts )
         start();
      forward( 2 );
      sw.pull( 2 );
      forward( 2 );
      sw.change( [ & ] { tell( true ); } );
      forward( 2 );
      check();
   }
}

INSTANTIATE_TEST_SUITE_P(
   Restart, ChipToldAnew, testing::Combine( testing::Bool(), testing::Values( Sim::Jericho2B0, Sim::JerichoB0 ) ) );

// Whether there is a card in its slot is told after all else has been, and the port map doesn't change any more.
struct SlotStateToldLast : Vek::Entity {
   using Status = Hardware::Kora::Status;

   SlotStateToldLast( Vek::Ptr<Status> const & status, Vek::String slot )
      : slot( std::move( slot ) ),
        status( status, this, { { Status::slotInfoAttr, &SlotStateToldLast::handleSlotInfo } } ) {}

   void handleSlotInfo() {
      auto info = status->slotInfo( slot );
      if( !former || info.slotState == *former )
         return;
      now = std::exchange( info.slotState, *former );
      status->slotInfoIs( slot, info );
   }

   void during( std::function<void()> const & change ) {
      former = now = status->slotInfo( slot ).slotState;
      change();
      former.reset();
      auto info = status->slotInfo( slot );
      info.slotState = now;
      status->slotInfoIs( slot, info );
   }

   Vek::String const slot;
   std::optional<Hardware::Kora::SlotState> former;
   Hardware::Kora::SlotState now;
   Vek::Watch<Status> const status;
};

TEST( SlotStateToldLast, costsNoCountsAndKeepsNone ) {
   Road road( 1 );
   auto const slot = Vek::make<SlotStateToldLast>( road.sw.status(), "Linecard2" );
   road.sw.supports( Sim::QumranAxB0 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( Sim::Traffic * const its : road.sw.traffic() ) {
      its->addSome();
      its->countingIs( true );
   }
   road.start();
   for( auto const revision : { Sim::Jericho2B0, Sim::QumranAxB0, Sim::Jericho2B0 } ) {
      SCOPED_TRACE( revision.majorRev );
      slot->during( [ & ] { road.sw.card( 2, revision ).ports( 2 ); } );
      road.forward( 10 );
      road.check();
      road.sw.change( [] {} ); // another card's ports
      road.check();
      slot->during( [ & ] { road.sw.pull( 2 ); } );
      road.check();
   }
}

} // namespace
