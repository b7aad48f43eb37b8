// Other agents tell interfaces and chips piece by piece, in any order, and now and then anew. What one is or lacks for a moment costs
// it no counts, neither those on their way nor those that people see.

#include "agent/AgentFactory.h"
#include "features/Ports.h"
#include "flexcounters/FlexCounters.h"
#include "host/Readers.h"
#include "interface/Interfaces.h"
#include "kora/CrpsCounters.h"
#include "koracounters/CrpsProgram.h"
#include "plinx/Mem.h"
#include "sim/Everything.h"
#include "tests/road/Road.h"

namespace {

using Hardware::Kora::FapId;

// Lets an agent count simulated traffic, takes away or changes a piece of what others tell about
// an interface or a chip, tells it again, and compares what is read with what was sent. The tests
// of interfaces share the fixture below: they write the status entities in place of their owners
// and read through its readers. Most tests of chips drive a Road instead, which forwards packets
// and checks, or they put counts straight into the chip. Several stop the agent during the gap, so
// that its successor starts from incomplete facts.
struct Told : testing::Test {
   template<class T>
   Vek::Ptr<T> entity( char const * path ) const {
      return sw.entity<T>( path );
   }

   // Stays the first member: the traffic and the entities below are made from it, and members are
   // initialised in the order of their declaration.
   Sim::Switch sw{ 4 };
   Sim::Everything all{ sw, 1 };
   Readers readers;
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

// Goes through the pieces one after the other under a single agent. Packets are sent before a
// piece is taken, while it is missing, and the table is read again once it is back.
TEST_F( Told, anewInterfacesKeepTheirCounts ) {
   sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   // One round each: the traffic that counts, the interface it is added for, and how to take the
   // piece away and give it back. Where take does nothing, give tells a new value over the one in
   // place.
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
            // Mode and service type both go, so that neither still says what the sub-interface is
            // for. Only the service type is told again by give.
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
      { "the status of a port", all.ipPackets, "Ethernet3/1",
         [ & ]( auto const & intf ) { ethIntfs->intfStatusDel( intf ); },
         [ & ]( auto const & intf ) { ethIntfs->intfStatusIs( intf, Vek::make<Interface::EthPhyIntfStatus>() ); } },
      { "the VLAN of IP packets", all.subIntfPackets, "Ethernet9/1.1",
         [ & ]( auto const & intf ) { vlans->internalVlanDel( intf ); },
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3601 ); } },
      { "the VLAN of traffic classes", all.vlanClasses, "Port-Channel1",
         [ & ]( auto const & intf ) { vlans->internalVlanDel( intf ); },
         [ & ]( auto const & intf ) { vlans->internalVlanIs( intf, 3301 ); } },
   };
   sw.start( KoraCounters::agentFactory );
   for( auto const & [ what, its, intf, take, give ] : pieces ) {
      SCOPED_TRACE( what );
      its.add( intf );
      its.countingIs( true );
      // Matches the bridged sub-interfaces and the one of the pseudowire, Port-Channel2.1 to 2.3.
      // Their routed features are switched off again right after countingIs( true ) has switched
      // on what belongs to this traffic.
      if( std::string_view( intf ).starts_with( "Port-Channel2" ) ) // nobody counts routed ones
         for( auto const feature : { FlexCounters::SubIntfL3Ingress_, FlexCounters::SubIntfL3Egress_ } )
            its.countingIs( feature, false );
      sw.run( 30 );
      its.send( 30 );
      sw.run( Sim::Traffic::quiet );
      // Without packets the comparisons could hold between two empty tables and prove nothing.
      ASSERT_GT( its.sent().packets, 0 );
      EXPECT_EQ( readers.read( its.kind() ), its.shown() );
      // No run between this and take: these packets are still on their way to the agent when the
      // piece disappears.
      its.send( 30 );
      take( intf );
      sw.run( 7 );
      // Sent in the middle of the gap. What is expected of them is up to shown(), as for the
      // others.
      its.send( 30 );
      give( intf );
      sw.run( Sim::Traffic::quiet );
      EXPECT_EQ( readers.read( its.kind() ), its.shown() );
      // Several pieces use the same traffic, six of them all.subIntfs. Each has to leave it
      // without interfaces and switched off, or the next one would compare the rows of two.
      its.remove( intf );
      its.countingIs( false );
      sw.run( 30 );
   }
}

// Their configuration and their internal VLAN wait for the next card.
TEST_F( Told, subInterfacesLeaveWithTheirCard ) {
   Nelto::IntfId const intf = "Ethernet3/1.1";
   // A card that stays, so that the agent still has a chip to look after once the other is pulled.
   sw.card( 2, Sim::Jericho2B0 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 1 );
   all.subIntfs.add( intf.stringValue() );
   all.subIntfs.countingIs( true );
   sw.start( KoraCounters::agentFactory );
   sw.run( 30 );
   all.subIntfs.send( 30 );
   sw.run( Sim::Traffic::quiet );
   EXPECT_EQ( readers.read( all.subIntfs.kind() ), all.subIntfs.shown() );
   // Only the status is deleted. The configuration and the VLAN from add() stay, and the row has
   // to go in spite of them.
   subIntfs->intfStatusDel( intf );
   sw.pull( 3 );
   sw.run( Sim::Traffic::quiet );
   // An empty table is expected: a row that stays with its old counts, or with zeros, would fail.
   EXPECT_EQ( readers.read( all.subIntfs.kind() ), Sim::Shown() );
}

// Its card stays, whoever comes and goes beside it, and packets go on.
struct ChipToldAnew : testing::TestWithParam<std::tuple<bool, Hardware::Kora::FapRevision>>, Road {
   // gtest makes a fixture without arguments, so the one for Road is given here.
   ChipToldAnew() : Road( 1 ) {}
};

// Takes one piece of what is told about the chip, forwards packets, gives it back and checks, for
// each piece in turn on the same road. Counts add up over the rounds, so a loss in one shows in
// its check.
TEST_P( ChipToldAnew, keepsItsCounts ) {
   auto const [ restarts, revisionOfAll ] = GetParam();
   // Copied out of the structured binding, which lambdas may capture only since C++20.
   Hardware::Kora::FapRevision const chip = revisionOfAll;
   Sim::Card const & card = sw.card( 3, chip ).ports( 2 );
   auto const chips = sw.status();
   // Like the others below, tells the piece if there is true and deletes it otherwise. The name is
   // captured by value here, as it can't be looked up any more once it is deleted. void() drops
   // what the deletion returns, so that both branches have the same type.
   auto const name = [ &, its = card.fapName() ]( bool there ) {
      there ? chips->fapNameIs( card.fap(), its ) : void( chips->fapNameDel( card.fap() ) );
   };
   auto const revision = [ & ]( bool there ) {
      there ? chips->fapRevisionIs( card.fap(), chip ) : void( chips->fapRevisionDel( card.fap() ) );
   };
   // The number of cores is looked up once, while it is still told. The revision comes and goes
   // along with it, and before it both times.
   auto const cores = [ &, its = chips->fapNumCores( card.fap() ) ]( bool there ) {
      revision( there );
      there ? chips->fapNumCoresIs( card.fap(), its ) : void( chips->fapNumCoresDel( card.fap() ) );
   };
   // The map of the queues is made anew from the revision rather than saved, and the revision
   // again goes first.
   auto const queues = [ &, its = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ) ]( bool there ) {
      revision( there );
      there ? its->fapTmMapIs( card.fap(), { chip } ) : void( its->fapTmMapDel( card.fap() ) );
   };
   auto const type = [ & ]( bool there ) {
      there ? chips->fapTypeIs( card.fap(), Hardware::Kora::fapRevToFapType( chip ) )
            : void( chips->fapTypeDel( card.fap() ) );
   };
   // A full copy from before the first change. Both slot and partOfSlot tell from it, so that a
   // round leaves nothing of its gap behind.
   Hardware::Kora::SlotInfo const itsSlot = chips->slotInfo( card.slotName() );
   auto const slot = [ & ]( bool there ) {
      there ? chips->slotInfoIs( card.slotName(), itsSlot ) : void( chips->slotInfoDel( card.slotName() ) );
   };
   // Makes a teller for a single member of the slot. With numChips, false tells the saved slot
   // with 0 chips, and true the saved slot as it was. The pointer is captured by value because the
   // parameter is gone when the teller is called.
   auto const partOfSlot = [ & ]( auto Hardware::Kora::SlotInfo::*part ) {
      return [ &, part ]( bool there ) {
         auto its = itsSlot;
         if( !there )
            its.*part = {};
         chips->slotInfoIs( card.slotName(), its );
      };
   };
   struct {
      char const * what;
      std::function<void( bool there )> tell;
   } const pieces[] = {
      { "name", name },
      { "revision", revision },
      { "stepping",
         [ & ]( bool there ) { chips->fapRevisionIs( card.fap(), there ? chip : chip.fapRevMajorOnly() ); } },
      { "revision, and its cores", cores },
      { "revision, and where its queues are", queues },
      { "slot", slot },
      { "family of its slot", partOfSlot( &Hardware::Kora::SlotInfo::fapType ) },
      { "number of chips in its slot", partOfSlot( &Hardware::Kora::SlotInfo::numChips ) },
      { "type", type },
      { "all of it",
         [ & ]( bool there ) {
            // The revision is told or deleted three times here, as cores and queues do it as well.
            // The type stays.
            name( there );
            revision( there );
            slot( there );
            cores( there );
            queues( there );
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
      // A neighbour comes at the start of each round and is pulled in the middle of the gap, so
      // the agent has to deal with another card while it knows this one only in part.
      sw.card( 2, chip ).ports( 2 );
      forward( 5 );
      if( restarts )
         sw.stop();
      // With restarts, no agent runs at this point: the one started next has not known the piece.
      // Otherwise the running agent sees it go.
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

// First as of another kind, or without its stepping. One of those who tell puts it right before the other.
struct ChipToldWrongly : testing::TestWithParam<std::tuple<Hardware::Kora::FapRevision, bool>> {};

// Starts the agent with two sources that both tell the wrong revision, then corrects one, waits,
// and corrects the other. infoFirst chooses which of them is right first. In the gap they
// contradict each other, except where wrong is the right one.
TEST_P( ChipToldWrongly, countsOnceAllTellItRight ) {
   using Hardware::Kora::FapRevision;
   auto const [ right, infoFirst ] = GetParam();
   // The right revision is in this list too, so one round of the five has nothing to correct and
   // must come out the same.
   for( FapRevision const & wrong :
      { right.fapRevMajorOnly(), Sim::AradB1, Sim::QumranAxB0, Sim::JerichoB0, Sim::Jericho2B0 } ) {
      SCOPED_TRACE( wrong );
      Road road( 1 );
      auto & sw = road.sw;
      sw.supports( wrong );
      FapId const chip = sw.card( 3, right ).ports( 2 ).fap();
      auto const chips =
         sw.entity<Hardware::Kora::CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
      // Changes a copy of what is told and writes it back, so the rest of the info stays. The
      // number of cores follows the revision, as a wrong revision alone would contradict itself.
      auto const infoIs = [ & ]( FapRevision const & revision ) {
         auto info = chips->fapInfo( chip );
         info.fapRevision = revision;
         info.numCores = static_cast<U16>( numCoresForFapRevMajor( revision.majorRev ) );
         chips->fapInfoIs( info );
      };
      auto const revisionIs = [ & ]( FapRevision const & revision ) {
         sw.change( [ & ] { sw.status()->fapRevisionIs( chip, revision ); } );
      };
      // Sets errors in two tables for the engines from the chip's own number up to 31, on two
      // cores. With 16 engines that would be 16 to 31. Whoever takes the chip for one with more
      // engines runs into them. The number must not exceed 32, or the loop would miss its end.
      for( U32 crps = Hardware::Kora::CrpsCounters::crpsCountersFactory( right.majorRev )->numCrps(); crps != 32;
           ++crps )
         for( U32 core = 0; core != 2; ++core ) { // engines that it doesn't have
            sw.chip( chip )->errorIs( Sim::Chip::place( KoraCounters::CrpsTables::Engines(), core, crps ), 1 );
            sw.chip( chip )->errorIs( Sim::Chip::place( KoraCounters::CrpsTables::Enabled(), core, crps ), 1 );
         }
      if( right.majorRev == Hardware::Kora::majorArad_ )
         road.unread = { "ingress core" }; // what was shown of one stays, if only 0
      // Both are wrong before the agent starts, so it has no right revision to fall back on.
      infoIs( wrong );
      revisionIs( wrong );
      for( Sim::Traffic * const its : sw.traffic() ) {
         its->addSome();
         its->countingIs( true );
      }
      road.start();
      sw.run( 20 );
      infoFirst ? infoIs( right ) : revisionIs( right );
      // Long enough for the agent to act on one corrected source while the other is still wrong.
      sw.run( 3 );
      infoFirst ? revisionIs( right ) : infoIs( right );
      sw.run( 30 );
      road.forward( 10 );
      road.check();
      // Makes sure that the check had packets of access lists to compare.
      EXPECT_GT( road.everything.accessLists.sent().packets, 0 );
   }
}

INSTANTIATE_TEST_SUITE_P( Revisions, ChipToldWrongly,
   testing::Combine( testing::Values( Sim::AradB1, Sim::JerichoB0, Sim::Jericho2B0 ), testing::Bool() ) );

// What a chip drops on its way out is counted by its own layout, and once, whatever its neighbour is.
TEST( OneChipToldAnew, countsItsDropsOnce ) {
   using Hardware::Kora::CrpsCounters;
   for( auto const & [ revision, neighbour ] :
      { std::pair( Sim::JerichoB0, Sim::AradB1 ), std::pair( Sim::Jericho2B0, Sim::JerichoB0 ) } ) {
      SCOPED_TRACE( revision );
      Sim::Switch sw{ 4 };
      auto const & chips = sw.status();
      FapId const chip = sw.card( 1, revision ).fap();
      sw.card( 2, neighbour );
      sw.start( KoraCounters::agentFactory );
      sw.run( 8 );
      // Puts packets of 100 bytes each, 7 as 700 bytes, on core 0 at the start of the range for
      // dropped ones. The base is taken for the chip's own revision, so an agent that reads by the
      // neighbour's layout finds nothing there.
      auto const drop = [ & ]( U64 packets ) {
         ASSERT_TRUE( sw.count( FlexCounters::EgressAclDrop_, chip, 0,
            CrpsCounters::egressEntryRangeBase( CrpsCounters::aclDrop_, revision.majorRev ),
            { packets, 100 * packets } ) );
      };
      drop( 7 );
      // Runs first, so that the agent has time to read and show. The table holds other drops as
      // well, hence the sum over one name only. The 7 from above stay the expected sum until more
      // are dropped: 14 would mean that they were counted twice.
      auto const check = [ & ]( U64 dropped = 7 ) {
         sw.run( 12 );
         U64 packets = 0;
         Catalogue::TableReader( Catalogue::drops ).for_each( [ & ]( Catalogue::Drops const & its ) {
            if( its.key.name == "EgressAclDropCounter" )
               packets += its.count;
         } );
         EXPECT_EQ( packets, dropped );
      };
      check();
      sw.live( [ & ] { // all at once, as by an agent that begins anew
         auto const name = chips->fapNameDel( chip );
         chips->fapRevisionDel( chip );
         chips->fapNameIs( chip, name );
         chips->fapRevisionIs( chip, revision );
      } );
      check();
      sw.live( [ & ] { // the drops are told with the name
         auto const cores = chips->fapNumCoresDel( chip );
         auto const name = chips->fapNameDel( chip );
         chips->fapNameIs( chip, name );
         chips->fapNumCoresIs( chip, cores );
      } );
      check();
      // The next agent starts without the revision: it must show the 7 that are already known, and
      // not add them again when the revision is told.
      sw.stop();
      chips->fapRevisionDel( chip );
      sw.start( KoraCounters::agentFactory );
      check();
      chips->fapRevisionIs( chip, revision );
      check();
      sw.run( 2 ); // past the latest look at them
      // 7 + 4 = 11 must be left in the end. The later ones have only the short run below before
      // the revision and then the card are gone, and check() runs on without them.
      drop( 4 );
      sw.run( 2 );
      chips->fapRevisionDel( chip ); // its card and its name go after it
      sw.pull( 1 );
      check( 11 );
   }
}

// Only the type of the chip is missing, and packets leave both during the gap and after it.
TEST( OneChipToldAnew, countsIpPacketsThatLeave ) {
   Road road( 1 );
   FapId const chip = road.sw.card( 3, Sim::JerichoB0 ).ports( 2 ).fap();
   auto & packets = road.everything.routedPackets;
   packets.addSome();
   packets.countingIs( true );
   road.start();
   road.sw.run( 60 );
   // The deletion returns the type, which is kept to tell it again.
   auto const type = road.sw.status()->fapTypeDel( chip );
   road.forward( 10 );
   road.sw.status()->fapTypeIs( chip, type );
   road.forward( 10 );
   // An empty table would make the check below worthless.
   EXPECT_GT( packets.shown().size(), 0u );
   road.check();
}

// A feature is switched off meanwhile.
TEST( OneChipToldAnew, countsTheLastPacketsOfAFeature ) {
   Road road( 1 );
   auto & rules = road.everything.accessLists;
   FapId const chip = road.sw.card( 3, Sim::Jericho2B0 ).fap();
   rules.addSome();
   rules.countingIs( true );
   road.start();
   road.sw.run( 20 );
   auto const name = road.sw.status()->fapName( chip );
   road.sw.change( [ & ] { road.sw.status()->fapNameDel( chip ); } );
   // Sent while the chip has no name but before the feature is switched off, so they belong to the
   // feature. The name returns only after that, and they have to be counted all the same.
   rules.send( 50 );
   rules.countingIs( FlexCounters::AclIngress_, false );
   road.sw.run( 2 );
   road.sw.change( [ & ] { road.sw.status()->fapNameIs( chip, name ); } );
   road.check();
}

// Two classes change their queues meanwhile, or while others are at work on the maps.
TEST( OneChipToldAnew, classesKeepWhatTheyHaveCounted ) {
   // First the revision is missing while the classes change. Then it stays, and the change and its
   // packets happen inside sw.change instead.
   for( bool const ofMaps : { false, true } ) {
      SCOPED_TRACE( ofMaps );
      Road road( 1 );
      FapId const chip = road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 ).fap();
      road.start();
      road.sw.run( 10 );
      road.forward( 3 );
      auto const revision = road.sw.status()->fapRevision( chip );
      auto const change = [ & ] {
         if( !ofMaps )
            road.sw.status()->fapRevisionDel( chip );
         road.everything.queues.changeClasses();
         // These packets go through the new queues before the revision is told again.
         road.forward( 3 );
         road.sw.status()->fapRevisionIs( chip, revision );
      };
      if( ofMaps )
         road.sw.change( change );
      else
         change();
      road.check();
   }
}

// The first read of its ports is under way then. The next agent knows that it was the first.
TEST( OneChipToldAnew, itsPortsAreReadOn ) {
   Road road( 1 );
   FapId const chip = road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 ).fap();
   road.start();
   // The time is chosen to fall into the first read. If that read moves, this has to move with it,
   // or the test still passes without reaching its case.
   road.sw.run( 2.02 );
   auto const revision = road.sw.status()->fapRevision( chip );
   road.sw.change( [ & ] { road.sw.status()->fapRevisionDel( chip ); } );
   road.sw.run( 1 );
   road.sw.stop();
   // Nobody counts at this moment. The packets wait in the chip for the next agent, which has to
   // add them to what the first has read.
   road.everything.ports.send( 5 );
   // Told before the start, so the new agent finds the chip complete and can learn of the broken
   // read only from what the last one left.
   road.sw.change( [ & ] { road.sw.status()->fapRevisionIs( chip, revision ); } );
   road.start();
   road.check();
}

// The agent that clears has never known it, alone or beside others.
TEST( OneChipToldAnew, isClearedWhileItsRevisionIsMissing ) {
   for( bool const isAlone : { true, false } ) {
      SCOPED_TRACE( isAlone );
      Road road( 1 );
      FapId const chip = road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 ).fap();
      if( !isAlone )
         road.sw.card( 2, Sim::JerichoB0 ).ports( 1 );
      for( Sim::Traffic * const its : road.sw.traffic() ) {
         its->addSome();
         its->countingIs( true );
      }
      road.start();
      road.sw.run( 20 );
      road.forward( 10 );
      road.check();
      road.sw.stop();
      auto const revision = road.sw.status()->fapRevision( chip );
      auto const cores = road.sw.status()->fapNumCores( chip );
      // Deleted while no agent runs, so that the one that starts next and is asked to clear has
      // not seen what this chip is.
      road.sw.change( [ & ] {
         road.sw.status()->fapRevisionDel( chip );
         road.sw.status()->fapNumCoresDel( chip );
      } );
      road.start();
      road.sw.run( 3 );
      road.sw.clear( "all" );
      road.sw.run( 3 );
      // The chip becomes known only after the clear, with its old counts still behind it. The
      // check shows whether the clear holds for them too.
      road.sw.change( [ & ] {
         road.sw.status()->fapNumCoresIs( chip, cores );
         road.sw.status()->fapRevisionIs( chip, revision );
      } );
      road.check();
   }
}

// The first chip of a card doesn't come up, and is still told as that of the last card.
TEST_F( Told, stillAsTheLastCardAChipCostsItsNeighbourNothing ) {
   sw.supports( Sim::Jericho2B0 );
   FapId const first = sw.card( 3, Sim::JerichoB0, 2 ).fap();
   all.vlans.add( "100" );
   all.vlans.countingIs( true );
   sw.start( KoraCounters::agentFactory );
   sw.run( 10 );
   sw.pull( 3 );
   // Plays whoever keeps telling the revision of the former card: as soon as another is told for
   // this chip, it puts JerichoB0 back.
   struct Stale : Vek::Entity {
      Stale( Vek::Ptr<Hardware::Kora::Status> const & its, FapId fap )
         : fap( fap ),
           status( its, this, { { Hardware::Kora::Status::fapRevisionAttr, &Stale::handleRevision, true } } ) {}

      void handleRevision() { status->fapRevisionIs( fap, Sim::JerichoB0 ); }

      // Declared before the watch, so it is there before the watch is made and goes after it. The
      // handler needs it.
      FapId const fap;
      Vek::Watch<Hardware::Kora::Status> const status;
   };
   for( bool const restarts : { false, true } ) {
      SCOPED_TRACE( restarts );
      sw.stop();
      // Made before the new card comes, so that the revision told with that card is overwritten at
      // once. It lasts until the end of the round.
      auto const stale = Vek::make<Stale>( sw.status(), first );
      if( !restarts )
         sw.start( KoraCounters::agentFactory );
      sw.card( 3, Sim::Jericho2B0, 2 );
      // The first chip has no info, as one that doesn't come up, though its outdated revision is
      // still told.
      entity<Hardware::Kora::CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" )
         ->fapInfoDel( first );
      if( restarts )
         sw.start( KoraCounters::agentFactory );
      sw.run( 20 );
      // Counts on the second chip of the card, in the entry of VLAN 100: 5 packets of 100 bytes.
      EXPECT_TRUE( sw.count( FlexCounters::VlanIngress_, first + 1, 0, 100, { 5, 500 } ) );
      sw.run( Sim::Traffic::quiet );
      // The table outlives the stop and the pulled card: 5 after the first round, and 5 + 5 = 10
      // after the second, which is the one that restarts.
      EXPECT_EQ( readers.read( "VLAN" )[ "100" ].at( 0 ), restarts ? 10 : 5 );
      sw.pull( 3 );
   }
}

// The slot of a card is told after all else has been, a part of it or all, and the port map doesn't change any more.
struct SlotToldLast : Vek::Entity {
   using Status = Hardware::Kora::Status;
   using SlotInfo = Hardware::Kora::SlotInfo;
   using Part = void ( * )( SlotInfo & its, SlotInfo const & former ); // stays as it was, or isn't told yet

   SlotToldLast( Vek::Ptr<Status> const & status, Vek::String slot, Part part )
      : slot( std::move( slot ) ),
        part( part ),
        status( status, this, { { Status::slotInfoAttr, &SlotToldLast::handleSlotInfo } } ) {}

   // Holds back a change of the slot while during() is at work: it keeps the full info in now and
   // writes an altered one over it. That write calls the handler again. Because former is set
   // before the write, the info then equals it and the handler returns, otherwise it would answer
   // itself without end. Outside during() former is empty and changes pass.
   void handleSlotInfo() {
      SlotInfo const info = status->slotInfo( slot );
      if( !former || info == *former )
         return;
      now = info;
      SlotInfo const before = *former;
      former = info;
      // Works on former in place, with the info from before to copy from. If the part is numChips,
      // the new info is written with 0 chips and the rest as told.
      part( *former, before );
      status->slotInfoIs( slot, *former );
   }

   // Runs the change with the slot held back and tells the true slot last. former must be reset
   // before that write, or the handler would alter it again. If the change doesn't touch the slot,
   // now still holds what is told, and the write says nothing new.
   void during( std::function<void()> const & change ) {
      former = now = status->slotInfo( slot );
      change();
      former.reset();
      status->slotInfoIs( slot, now );
   }

   Vek::String const slot;
   Part const part;
   // What the status shows at the moment, altered or not. It has a value only within during().
   std::optional<SlotInfo> former;
   // The latest info as others told it, before part has changed it.
   SlotInfo now;
   Vek::Watch<Status> const status;
};

struct CardOfASlotToldLast : testing::TestWithParam<SlotToldLast::Part> {};

TEST_P( CardOfASlotToldLast, costsNoCountsAndKeepsNone ) {
   Road road( 1 );
   // Watches the slot of the card that comes and goes. The card in slot 3 is its neighbour, and
   // its slot is told as usual.
   auto const slot = Vek::make<SlotToldLast>( road.sw.status(), "Linecard2", GetParam() );
   road.sw.supports( Sim::QumranAxB0 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( Sim::Traffic * const its : road.sw.traffic() ) {
      its->addSome();
      its->countingIs( true );
   }
   road.start();
   // The same family comes twice with another between, so whatever is left of the card before last
   // would meet a card that looks the same.
   for( auto const revision : { Sim::Jericho2B0, Sim::QumranAxB0, Sim::Jericho2B0 } ) {
      SCOPED_TRACE( revision.majorRev );
      slot->during( [ & ] {
         road.sw.card( 2, revision ).ports( 2 );
         // The agent works for a while with a card whose slot is still told in part or as before.
         road.sw.run( 3 );
      } );
      road.forward( 10 );
      road.check();
      road.sw.change( [] {} ); // another card's ports
      road.check();
      // The other way round: the card is gone while its slot may still be told as taken. The
      // counts have to be right without any new packets.
      slot->during( [ & ] { road.sw.pull( 2 ); } );
      road.check();
   }
}

// The whole slot as before, only its state as before, no family, and no chips. The lambdas capture
// nothing, which lets them turn into the plain function pointers that Part stands for.
INSTANTIATE_TEST_SUITE_P( Part, CardOfASlotToldLast,
   testing::Values( []( auto & its, auto const & former ) { its = former; },
      []( auto & its, auto const & former ) { its.slotState = former.slotState; },
      []( auto & its, auto const & ) { its.fapType = {}; }, []( auto & its, auto const & ) { its.numChips = 0; } ) );

// Its card is replaced by one of another family meanwhile, and one more comes. None writes into the other's rings, and what
// they have sent by then stays.
TEST( CardReplacedBeforeItsSlotIsTold, countsAsAnyOther ) {
   for( auto const & [ first, second ] :
      { std::pair( Sim::JerichoB0, Sim::Qumran2aB1 ), std::pair( Sim::QumranAxB0, Sim::Jericho2B0 ) } ) {
      SCOPED_TRACE( first );
      Road road( 1 );
      road.unread = { "interface", "drop" }; // registers are read only once their card is told
      auto & sw = road.sw;
      // Holds back the whole slot: as long as during() runs, it is told as that of the first card,
      // which had two chips.
      auto const slot =
         Vek::make<SlotToldLast>( sw.status(), "Linecard3", []( auto & its, auto const & former ) { its = former; } );
      sw.supports( second );
      sw.card( 3, first, 2 ).ports( 2 );
      road.start();
      sw.run( 12 );
      slot->during( [ & ] {
         sw.pull( 3 );
         sw.run( 5 );
         sw.card( 3, second ).ports( 2 );
         sw.run( 2 );
         // Comes while the slot of card 3 is still outdated, so the agent has to find room for a
         // new card next to one that it knows wrongly.
         sw.card( 1, second ).ports( 2 );
         road.forward( 10 );
      } );
      // Time for the agent to catch up after the slot has been told, before more packets are sent.
      sw.run( 60 );
      road.forward( 10 );
      road.check();
   }
}

// Also when its slot is told before anything else.
TEST( PulledCard, leavesWhatItHasDroppedAndDenied ) {
   for( bool const isSlotToldFirst : { false, true } ) {
      SCOPED_TRACE( isSlotToldFirst );
      Sim::Switch sw( 4 );
      sw.card( 3, Sim::JerichoB0 ).ports( 2 );
      sw.start( KoraCounters::agentFactory );
      sw.run( 30 );
      auto const port = sw.port( "Ethernet3/1" );
      // The queue for denied packets of this port: its id modulo 64, added to the base. With id 70
      // it would be the base + 6.
      U32 const denying = sw.port( "AclDropPerPort" ).baseVoq + port.fapPortId % 64;
      // Each queue has a pair of entries, and the odd one is used: queue 10 would count in entry
      // 21. Both queues get 100 packets of 64 bytes, 6400 in all.
      for( U32 const voq : { Hardware::Kora::VoqId::dropVoqMinVal(), denying } )
         EXPECT_TRUE( sw.count( FlexCounters::IngressVoq_, port.fapId, port.coreId, 2 * voq + 1, { 100, 6400 } ) );
      sw.run( 2.8 );
      if( isSlotToldFirst ) {
         // Only the state and the time of the slot change. The short run lets the agent hear of
         // the empty slot while name, revision and the rest of the card are still told.
         auto empty = sw.status()->slotInfo( "Linecard3" );
         empty.slotState = Hardware::Kora::slotStateAbsent_;
         empty.cardGenIdTime = Vek::never;
         sw.status()->slotInfoIs( "Linecard3", empty );
         sw.run( 0.05 );
      }
      sw.pull( 3 );
      sw.run( 12 );
      U64 drops = 0;
      Catalogue::TableReader( Catalogue::drops ).for_each( [ & ]( auto const & its ) { drops += its.count; } );
      // 100 and not 200: the packets of the denying queue belong to the other table, under their
      // port, and must not be shown as drops too.
      EXPECT_EQ( drops, 100 );
      EXPECT_EQ( Catalogue::TableReader( Catalogue::denied ).lookup( "Ethernet3/1" )->packets, 100 );
   }
}

// Who maps ports begins anew, too, and comes to the same number.
TEST( CardReplacedWhileNoAgentRuns, costsNoCountsAndKeepsNone ) {
   Road road( 1 );
   auto & sw = road.sw;
   sw.card( 2, Sim::Jericho2B0 ).ports( 2 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   road.start();
   road.forward( 6 );
   sw.stop();
   // Read before the swap and written back after it, so that the new agent sees the same version
   // of the port map as the last one did and can't tell from it that the card was replaced.
   U32 const number = sw.status()->portMapVersionNumber();
   sw.pull( 3 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   sw.status()->portMapVersionNumberIs( number );
   road.start();
   road.forward( 5 );
   sw.change( [] {} );
   road.check();
}

} // namespace
