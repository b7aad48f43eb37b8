// The whole way of a packet on a simulated switch: from the chip that counts it to somebody who reads the VLAN's counts.
// Whatever happens, each packet is shown exactly once.

#include "flexcounters/FlexCounters.h"
#include "koracounters/VoqCounters.h"
#include "tests/road/Road.h"
#include "tests/road/Seeds.h"

namespace {

using Sim::Chip;

// Each agent dies one register access later in its life than the one before, while packets go on.
TEST( Restart, atAnyStepLosesNoPacket ) {
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 );
   road.everything.vlans.add( "100" );
   road.everything.vlans.countingIs( true );
   road.start();
   road.sw.run( 5 );
   road.sw.stop();
   U32 agents = 0;
   for( ; !road.sw.agent(); ++agents ) {
      road.everything.vlans.send( 5 );
      road.sw.killAfter( agents );
      road.start();
      road.forward( 2 );
   }
   road.sw.killAfter( road.sw.never );
   EXPECT_GT( agents, 30 );
   road.check();
}

// Each agent dies one write later than the one before, until one has lived through some polls. Who dies while it hands
// over what it took from a chip takes that along. Otherwise nothing is lost, and never is a packet made up.
TEST( Restart, afterAnyWriteLosesNoPacket ) {
   Road road( 1 );
   Sim::Vlans & vlans = road.everything.vlans;
   road.sw.card( 3, Sim::Qumran2aB1 );
   vlans.add( "100" );
   vlans.countingIs( true );
   U32 write = 0;
   auto const start = [ & ] {
      road.sw.killAfter( write++, road.sw.writes );
      road.start();
      return bool( road.sw.agent() );
   };
   while( !start() )
      ;
   EXPECT_GT( write, 50 );
   road.sw.killAfter( road.sw.never );
   vlans.send( 5 );
   road.check();

   Sim::Numbers lost( 4 );
   for( bool lived = false; !lived; ) {
      SCOPED_TRACE( write );
      road.sw.stop();
      U64 const before = vlans.sent().packets;
      vlans.send( 5 );
      if( start() )
         road.forward( 12 );
      lived = bool( road.sw.agent() );
      road.sw.killAfter( road.sw.never );
      if( !lived )
         road.start();
      road.sw.run( Sim::Traffic::quiet );
      Sim::Numbers const read = road.readers.read( "VLAN" )[ "100" ];
      Sim::Numbers const sent = vlans.shown()[ "100" ];
      ASSERT_EQ( read.size(), lost.size() );
      for( U32 column : { 0, 2 } ) { // packets
         U64 const missing = sent[ column ] - read[ column ];
         ASSERT_LE( missing - lost[ column ], vlans.sent().packets - before );
         lost[ column ] = missing;
      }
   }
}

// Ends the agent so many writes after it has begun to publish other features.
class KilledInPublication : public Vek::Entity {
 public:
   KilledInPublication( Sim::Switch & sw, U32 writes )
      : switch_( sw ),
        writes_( writes ),
        status_( sw.entity<Status>( "hardware/kora/system/counter/status" ), this,
           { { Status::featuresValidAttr, &KilledInPublication::handlePublication } } ) {}

 private:
   using Status = Hardware::Kora::CounterEngineStatus;

   void handlePublication() {
      if( !status_->featuresValid() )
         switch_.killAfter( writes_, Sim::Switch::writes );
   }

   Sim::Switch & switch_;
   U32 const writes_;
   Vek::Watch<Status> const status_;
};

// The next agent knows from its first poll on what is counted, and shows nothing of what is not.
TEST( Restart, inAPublicationLosesNoPacket ) {
   for( U32 const writes : { 0, 5, 15, 30, 60 } ) {
      SCOPED_TRACE( writes );
      Road road( 1 );
      road.sw.card( 3, Sim::Jericho2B0 );
      Sim::FlexTraffic & stays = road.everything.mplsRoutes;
      std::initializer_list<Sim::FlexTraffic *> const go{ &road.everything.multicastRoutes,
         &road.everything.accessLists, &road.everything.accessTables };
      stays.addSome();
      stays.countingIs( true );
      for( Sim::FlexTraffic * const its : go ) {
         its->addSome();
         its->countingIs( true );
      }
      road.start();
      road.sw.run( 10 );
      stays.send( 5 );
      for( Sim::FlexTraffic * const its : go )
         its->send( 5 );
      road.check();
      {
         auto const killed = Vek::make<KilledInPublication>( road.sw, writes );
         for( Sim::FlexTraffic * const its : go )
            its->countingIs( false );
         road.sw.run( 60 );
      }
      ASSERT_FALSE( road.sw.agent() );
      road.sw.killAfter( road.sw.never );
      stays.send( 5 );
      road.start();
      road.check();
   }
}

// A DMA channel that has an error, or is set otherwise, begins its ring anew. What lies there is read before, and an engine
// that counts no more is kept until the rest has come.
TEST( Restart, readsTheRingOfAChannelThatBeginsAnew ) {
   using Map = Hardware::CmicRegisterMap;
   struct {
      char const * what;
      Map::Offset place;
      U32 value;
   } const cases[] = {
      { "an error", Map::entriesReadOffset, 1 }, // more than there were
      { "another timeout", Map::config1Offset, 7 },
   };
   for( auto const & [ what, place, value ] : cases ) {
      SCOPED_TRACE( what );
      Road road( 1 );
      auto const & chip = road.sw.card( 3, Sim::Jericho2B0 ).chip();
      road.everything.vlans.add( "100" );
      road.everything.vlans.countingIs( true );
      road.start();
      road.sw.run( 10 );
      road.sw.stop();
      for( U32 const fifo : { 0, 1 } )
         chip->fifo( fifo ).write( place, value );
      road.forward( 5 );
      road.sw.change( [ & ] { // nobody reads rings meanwhile
         for( U32 agents : { 0, 1 } ) {
            if( agents )
               road.sw.stop();
            road.start();
            road.forward( 5 );
         }
         road.everything.vlans.countingIs( FlexCounters::VlanIngress_, false );
      } );
      road.forward( 20 );
      road.check();
      EXPECT_GT( road.everything.vlans.sent().packets, 0 );
      for( U32 const fifo : { 0, 1 } )
         EXPECT_EQ( chip->fifo( fifo ).read( Map::statOffset ), 1 ) << "active, and nothing else";
   }
}

// Agents die right after some write while a feature is switched off. When it is wanted again, it begins at 0.
TEST( Restart, whileAFeatureIsSwitchedOffLeavesNoCounts ) {
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   for( Sim::FlexTraffic * const its :
      std::initializer_list<Sim::FlexTraffic *>{ &road.everything.vlans, &road.everything.accelerator } ) {
      its->addSome();
      its->countingIs( true );
   }
   road.start();
   for( U32 kill = 0; kill != 40 && !testing::Test::HasFailure(); ++kill ) {
      SCOPED_TRACE( kill );
      road.forward( 8 );
      road.check();
      auto & its = kill % 2 ? static_cast<Sim::FlexTraffic &>( road.everything.vlans ) : road.everything.accelerator;
      its.countingIs( false );
      road.sw.killAfter( 10 + kill / 2, road.sw.writes );
      road.sw.run( 20 );
      road.sw.killAfter( road.sw.never );
      if( !road.sw.agent() )
         road.start();
      road.sw.run( 10 );
      its.countingIs( true );
   }
}

// What one direction has counted since it was published last stays when the other one comes or goes.
TEST( Directions, comeAndGoAlone ) {
   using namespace FlexCounters;
   struct {
      Sim::FlexTraffic & ( *its )( Sim::Everything & );
      FeatureId first, second;
   } const kinds[] = {
      { []( auto & all ) -> Sim::FlexTraffic & { return all.vlans; }, VlanIngress_, VlanEgress_ },
      { []( auto & all ) -> Sim::FlexTraffic & { return all.vlanIntfs; }, SviEgress_, SviIngress_ },
      { []( auto & all ) -> Sim::FlexTraffic & { return all.subIntfs; }, SubIntfL3Ingress_, SubIntfL3Egress_ },
      { []( auto & all ) -> Sim::FlexTraffic & { return all.greTunnels; }, GreTunnelIntfEgress_,
         GreTunnelIntfIngress_ },
   };
   for( auto const & [ kind, first, second ] : kinds )
      for( bool const swapped : { false, true } ) {
         Road road( 1 );
         road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
         Sim::FlexTraffic & its = kind( road.everything );
         SCOPED_TRACE( its.kind() );
         its.addSome();
         its.countingIs( swapped ? second : first, true );
         road.start();
         road.forward( 8 );
         for( bool const wanted : { true, false, true } ) {
            its.countingIs( swapped ? first : second, wanted );
            road.forward( 7 );
            road.check();
         }
         EXPECT_GT( its.sent().packets, 0 );
      }
}

// Both come and go in one change. The tables show the internal VLANs, too.
TEST( Exchange, ofVlansForSubInterfacesLeavesTheirTables ) {
   using namespace FlexCounters;
   Road road( 1 );
   road.sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   Sim::Vlans & vlans = road.everything.vlans;
   Sim::SubIntfs & subs = road.everything.subIntfs;
   vlans.add( "100" );
   subs.add( "Port-Channel1.1" );
   vlans.countingIs( VlanIngress_, true );
   road.start();
   road.forward( 8 );
   road.check();
   vlans.countingIs( VlanIngress_, false );
   subs.countingIs( SubIntfL3Ingress_, true );
   road.forward( 20 );
   road.check();
   vlans.countingIs( VlanIngress_, true );
   subs.countingIs( SubIntfL3Ingress_, false );
   road.forward( 20 );
   road.check();
}

// A chip that is out of reach goes on counting what is switched off meanwhile. That doesn't hold up what else it counts.
TEST( Absence, costsNoFeatureItsLastPackets ) {
   Road road( 1 );
   for( U32 const slot : { 2, 3 } )
      road.sw.card( slot, Sim::JerichoB0 );
   Sim::Vlans & vlans = road.everything.vlans;
   Sim::AccessLists & lists = road.everything.accessLists;
   vlans.add( "100" );
   vlans.countingIs( true );
   lists.countingIs( true );
   road.start();
   road.sw.run( 10 );
   road.sw.coprocessorIs( 2, false );
   vlans.countingIs( FlexCounters::VlanIngress_, false );
   road.forward( 2 );
   lists.countingIs( FlexCounters::AclIngress_, false );
   road.forward( 10 );
   road.sw.coprocessorIs( 2, true );
   road.check();
}

// The next agent can't take up a chip at once. What is switched off meanwhile waits for the last that it has counted.
TEST( Absence, outlivesAnAgentWithoutLoss ) {
   Road road( 1 );
   for( U32 const slot : { 2, 3 } )
      road.sw.card( slot, Sim::JerichoB0 );
   road.everything.accessLists.countingIs( true );
   road.start();
   road.forward( 10 );
   road.everything.accessLists.send( 20 );
   road.sw.configuredIs( road.sw.card( 2 ).fap(), false );
   road.everything.accessLists.countingIs( FlexCounters::AclIngress_, false );
   road.sw.stop();
   road.start();
   road.sw.run( 2 );
   road.sw.configuredIs( road.sw.card( 2 ).fap(), true );
   road.check();
}

// VLANs and sub-interfaces are counted by the same engines, and no record tells which of them it is about. So while
// either is on, people see all that a chip counts there, also when nobody can tell it that the other one is off.
TEST( Absence, showsWhatSharesEnginesUntilTheChipIsTold ) {
   Road road( 1 );
   for( U32 const slot : { 2, 3 } )
      road.sw.card( slot, Sim::JerichoB0 );
   Sim::Vlans & vlans = road.everything.vlans;
   vlans.add( "100" );
   vlans.countingIs( true );
   road.everything.subIntfs.countingIs( true );
   road.start();
   road.forward( 10 );
   road.sw.coprocessorIs( 2, false );
   vlans.countingIs( FlexCounters::VlanEgress_, false );
   road.sw.run( 20 );
   auto const grows = [ & ] { // by what comes out
      U64 const before = road.readers.read( "VLAN" )[ "100" ][ 2 ];
      road.forward( 5 );
      road.sw.run( Sim::Traffic::quiet );
      EXPECT_EQ( road.readers.read( "VLAN" ), vlans.shown() );
      return road.readers.read( "VLAN" )[ "100" ][ 2 ] > before;
   };
   EXPECT_TRUE( grows() );
   road.sw.coprocessorIs( 2, true );
   road.sw.run( 20 );
   EXPECT_FALSE( grows() );
}

// Cores' bytes are totals that another process keeps. An agent can't look at them once the coprocessor has left during a
// poll, so the next agent first shows those of the poll before, and then all.
TEST( Absence, duringAPollDelaysTheBytesOfCores ) {
   Road road( 1 );
   road.sw.card( 3, Sim::JerichoB0 );
   road.start();
   road.everything.ingressBytes.send( 5 );
   road.sw.run( 12 );
   road.everything.ingressBytes.send( 5 );
   road.sw.run( 3.02 ); // the third poll is under way
   road.sw.coprocessorIs( 3, false );
   road.sw.run( 1 );
   road.sw.stop();
   road.sw.coprocessorIs( 3, true );
   road.start();
   road.sw.run( 7 );
   Sim::Shown const before = road.readers.read( "ingress core" );
   road.check();
   EXPECT_NE( road.readers.read( "ingress core" ), before );
}

// Nobody can program a chip, or read it, while its samples are switched off and on. Others begin anew meanwhile.
TEST( Absence, whileSamplesAreSwitchedMakesUpNone ) {
   for( U32 const way : { 0, 1, 2 } )
      for( U32 const seconds : { 1, 10 } ) {
         SCOPED_TRACE( Vek::format( "way %u, %u s", way, seconds ) );
         Road road( 1 );
         for( U32 const slot : { 2, 3 } )
            road.sw.card( slot, Sim::Jericho2B0 ).ports( 2 );
         auto const chips = road.sw.entity<Hardware::Kora::CoprocessorAssociatedInfo>(
            "hardware/kora/system/status/coprocessorInfo" );
         auto const there = [ &, info = chips->fapInfo( road.sw.card( 3 ).fap() ) ]( bool its ) {
            switch( way ) {
            case 0:
               road.sw.coprocessorIs( 3, its );
               break;
            case 1:
               road.sw.card( 3 ).chip()->hardwarePresentIs( its );
               break;
            default: // it is told anew
               its ? chips->fapInfoIs( info ) : void( chips->fapInfoDel( info.fapId ) );
            }
         };
         road.everything.accelerator.countingIs( true );
         road.start();
         road.forward( 20 );
         there( false );
         for( bool const counted : { false, true } ) {
            road.everything.accelerator.countingIs( counted );
            road.forward( seconds );
         }
         there( true );
         road.check();
      }
}

// What has been read of a chip before it leaves is shown, although it never comes back.
TEST( Absence, duringAPollCostsNoDrops ) {
   Road road( 1 );
   road.sw.card( 3, Sim::JerichoB0 );
   road.start();
   road.sw.run( 12 );
   road.everything.drops.send( 5 );
   road.sw.run( 3.02 ); // the third poll is under way
   road.sw.coprocessorIs( 3, false );
   road.sw.run( 1 );
   road.sw.pull( 3 );
   road.check();
}

// What a seed makes of a switch with a few cards, on which everything is counted. An event tells what it did.
struct RandomLife : testing::TestWithParam<U32>, Road {
   explicit RandomLife( U32 slots = 4 ) : Road( GetParam(), slots ), slots( std::max( slots, 1u ) ) {
      for( Sim::FapRevision const revision : revisions )
         sw.supports( revision );
   }

   Vek::String card() { // comes, or is pulled in the midst of a poll, sometimes with others
      U32 const slot = below( slots );
      if( cards.insert( slot ).second ) {
         sw.card( slot, revisions[ below( 2 ) ], 1 + below( 2 ) ).ports( 2 );
         return Vek::format( "+card %u", slot );
      }
      std::set<U32> const pulled = below( 4 ) ? std::set{ slot } : cards;
      Chip::Absence const absence = below( 2 ) ? Chip::busError : Chip::allOnes;
      for( U32 const its : pulled )
         for( U32 number : { 0, 1 } )
            if( auto const chip = sw.chip( sw.card( its ).fap( number ) ) )
               chip->goneIs( chip->accesses() + ( number ? 0 : below( 15 ) ), Chip::forever, absence );
      forward( 1 );
      for( U32 const its : pulled ) {
         sw.pull( its );
         cards.erase( its );
      }
      return Vek::format( "-%u cards", static_cast<U32>( pulled.size() ) );
   }

   U32 someSlot() { return *std::next( cards.begin(), below( static_cast<U32>( cards.size() ) ) ); }

   Vek::String reset() { // a chip fails alone
      if( cards.empty() )
         return "";
      U32 const slot = someSlot();
      sw.reset( sw.card( slot ).fap() );
      return Vek::format( "reset %u", slot );
   }

   Vek::String away() { // a chip misses some accesses, and comes back as it was
      for( auto const & [ fap, name ] : sw.status()->fapName() )
         if( below( 2 ) ) {
            auto const chip = sw.chip( fap );
            chip->goneIs(
               chip->accesses() + below( 30 ), 1 + below( 5 ), below( 2 ) ? Chip::busError : Chip::allOnes );
         }
      forward( 5 );
      return "away";
   }

   Vek::String wait() { // while others are at work, operators want no polls, or the whole machine stands still
      switch( below( 4 ) ) {
      case 0:
         sw.change( [ this ] {
            if( below( 2 ) )
               restart();
            forward( below( 10 ) );
         } );
         return "maps";
      case 1: {
         auto const config = sw.entity<KoraCounters::VoqCounters::Config>( "hardware/kora/counter/voq/config" );
         Vek::Seconds const period = config->pollPeriod();
         config->pollPeriodIs( 0 );
         forward( below( 10 ) );
         config->pollPeriodIs( period );
         return "no polls";
      }
      case 2: { // of the ports, for minutes
         auto const config = sw.entity<Uxo::Counters::CliConfig>( "counter/global/intfconfig" );
         Vek::Seconds const period = config->pollInterval();
         config->pollIntervalIs( 0 );
         forward( below( 10 ) );
         sw.run( 60 * below( 4 ) );
         config->pollIntervalIs( period );
         return "no polls of ports";
      }
      default:
         Vek::System::timeIs( Vek::System::currentTime() + below( 1000 ) );
         return "standstill";
      }
   }

   Vek::String coprocessor() { // one that serves a card is away for a while, and not all stays as it is
      if( cards.empty() )
         return "";
      U32 const slot = someSlot();
      sw.coprocessorIs( slot, false );
      // Not both: who hasn't seen that a chip was reset doesn't begin anew with its ports.
      auto const accident = below( 2 ) ? &RandomLife::reset : &RandomLife::restart;
      Vek::String life = Vek::format( "(-cop %u", slot );
      for( U32 changes = below( 3 ); changes; --changes ) {
         forward( below( 10 ) );
         life += " " + ( below( 5 ) ? traffic() : ( this->*accident )() );
      }
      forward( below( 10 ) );
      auto const chips =
         sw.entity<Hardware::Kora::CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" );
      auto const info = chips->fapInfo( sw.card( slot ).fap() );
      bool const toldLate = below( 2 ); // which generation the chip is
      if( toldLate )
         chips->fapInfoDel( info.fapId );
      sw.coprocessorIs( slot, true );
      if( toldLate ) {
         forward( below( 10 ) );
         chips->fapInfoIs( info );
      }
      return life + ( toldLate ? " late)" : ")" );
   }

   Vek::String unread() { // a chip can't be read over PCI for a while, though its coprocessor serves it
      if( cards.empty() )
         return "";
      Sim::Card const & card = sw.card( someSlot() );
      Sim::FapId const fap = card.fap();
      U32 const way = below( 3 );
      auto const readableIs = [ &, slot = sw.status()->slotInfo( card.slotName() ) ]( bool there ) {
         switch( way ) {
         case 0:
            sw.chip( fap )->hardwarePresentIs( there );
            break;
         case 1:
            sw.configuredIs( fap, there );
            break;
         default: // nobody tells of its slot
            sw.change( [ & ] {
               if( there )
                  sw.status()->slotInfoIs( card.slotName(), slot );
               else
                  sw.status()->slotInfoDel( card.slotName() );
            } );
         }
      };
      readableIs( false );
      Vek::String life = Vek::format( "(-%s %u", std::array{ "PCI", "configuration", "slot" }[ way ], fap );
      for( U32 changes = below( 4 ); changes; --changes ) {
         forward( below( 10 ) );
         life += " " + ( below( 5 ) ? traffic() : restart() );
      }
      forward( below( 20 ) );
      readableIs( true );
      return life + ")";
   }

   Vek::String anew() { // others tell of a chip once more, and some of it is missing meanwhile
      if( cards.empty() )
         return "";
      Sim::Card const & its = sw.card( someSlot() );
      auto const chips = sw.status();
      auto const slot = chips->slotInfo( its.slotName() );
      auto const revision = chips->fapRevision( its.fap() );
      U32 const pieces = 1 + below( 7 );
      sw.change( [ & ] {
         if( pieces & 1 )
            chips->slotInfoDel( its.slotName() );
         if( pieces & 2 )
            chips->fapRevisionDel( its.fap() );
         if( pieces & 4 )
            chips->fapNameDel( its.fap() );
      } );
      Vek::String life = Vek::format( "(-told %u %u", its.fap(), pieces );
      for( U32 changes = below( 3 ); changes; --changes ) {
         forward( below( 10 ) );
         life +=
            " " + ( pieces & 1 || below( 5 ) ? traffic() : restart() ); // who starts must know the card to read it
      }
      forward( below( 20 ) );
      sw.change( [ & ] {
         chips->fapNameIs( its.fap(), its.fapName() );
         chips->fapRevisionIs( its.fap(), revision );
         chips->slotInfoIs( its.slotName(), slot );
      } );
      return life + ")";
   }

   Vek::String slow() { // a chip writes its records late, or others hear late of what the agent does
      bool const ofChip = !cards.empty() && below( 2 );
      Sim::FapId const fap = ofChip ? sw.card( someSlot() ).fap() : Sim::FapId();
      auto const holds = [ & ]( bool its ) {
         if( ofChip )
            sw.chip( fap )->holdsIs( its );
         else
            sw.flushesAreHeld( its );
      };
      Vek::String life = ofChip ? Vek::format( "(slow %u", fap ) : "(held";
      for( U32 changes = below( 4 ); changes; --changes ) {
         holds( true );
         for( Sim::Traffic * const its : sw.traffic() )
            its->send( below( 10 ) );
         life += " " + ( ofChip || below( 5 ) ? traffic() : restart() );
         sw.run( 0.1 * below( ofChip ? 10 : 100 ) );
         holds( false );
         forward( 0.1 * below( 20 ) );
      }
      return life + ")";
   }

   Vek::String traffic() { return someTraffic().change(); }

   Vek::String port() { return everything.ports.change(); } // to which more happens than to all else

   Vek::String restart() { // after a kill or an end in order, and the next one may be killed, too
      bool askAgain = false;
      forward( 1 );
      switch( below( 4 ) ) {
      case 0:
         sw.stop();
         break;
      case 1: { // the next one ends the clear
         Sim::Traffic & its = someTraffic();
         sw.killAfter( 1 + below( 300 ), sw.writes );
         its.clear( "all" );
         sw.killAfter( sw.never );
         askAgain = &its == &everything.policies; // whose request waits for nobody
         break;
      }
      default:
         sw.kill( below( 50 ), 5 );
      }
      if( below( 2 ) )
         forward( 2 );
      if( !sw.agent() && below( 2 ) ) // the next one makes up for it
         someTraffic().clear( "all" );
      while( !sw.agent() ) {
         sw.killAfter( below( 3 ) ? sw.never : below( 50 ) );
         start();
      }
      sw.killAfter( sw.never );
      if( askAgain )
         everything.policies.clear( "all" );
      return "restart";
   }

   Vek::String absent() { // cards and objects come and go while no agent runs
      forward( 1 );
      if( below( 2 ) ) // only a port whose counts have all been read is split
         sw.settle();
      if( below( 2 ) || !sw.kill( below( 50 ), 5 ) )
         sw.stop();
      Vek::String life = "(-agent";
      if( below( 2 ) ) // once: nobody can tell that something has gone and is back
         life += " " + ( below( 2 ) ? traffic() : port() );
      for( U32 changes = below( 4 ); changes; --changes ) {
         forward( below( 3 ) );
         if( below( 4 ) )
            life += " " + card();
         else {
            life += " " + reset();
            Road::unread.insert( everything.ports.kind() ); // they begin anew only if somebody has seen it
         }
      }
      while( !sw.agent() ) { // some die before they have taken over
         sw.killAfter( below( 3 ) ? sw.never : below( 50 ) );
         start();
      }
      sw.killAfter( sw.never );
      sw.run( 60 ); // so long it waits for who has gone
      return life + ")";
   }

   Vek::String others() { // what they write once more goes on
      sw.restartOthers();
      return "others";
   }

   void play( std::vector<Vek::String ( RandomLife::* )()> const & events ) {
      card();
      start();
      auto kinds = sw.traffic();
      std::shuffle( kinds.begin(), kinds.end(), random ); // some exclude each other: the first one is counted
      for( Sim::Traffic * const its : kinds ) {
         its->addSome();
         its->countingIs( below( 3 ) );
      }
      Vek::String life;
      for( U32 step = 0; step != 15 && !HasFailure(); ++step ) {
         life += " " + ( this->*events[ below( static_cast<U32>( events.size() ) ) ] )();
         forward( below( 3 ) );
         if( below( 2 ) ) {
            SCOPED_TRACE( life );
            check();
            life += ".";
         }
      }
   }

   Sim::FapRevision const revisions[ 2 ] = { std::array{ Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0 }[ below( 3 ) ],
      std::array{ Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Qumran2aB1 }[ below( 3 ) ] };
   U32 const slots;
   std::set<U32> cards;
};

TEST_P( RandomLife, showsEachPacketOnce ) {
   play( { &RandomLife::card, &RandomLife::away, &RandomLife::wait, &RandomLife::reset, &RandomLife::traffic,
      &RandomLife::traffic, &RandomLife::port, &RandomLife::port, &RandomLife::restart, &RandomLife::others } );
}

// Who can't be read for a while holds up nobody, and keeps what it has counted.
TEST_P( RandomLife, waitsForChipsThatCannotBeRead ) {
   play( { &RandomLife::card, &RandomLife::unread, &RandomLife::unread, &RandomLife::traffic } );
}

// Chips go on counting without them.
TEST_P( RandomLife, bridgesTheAbsenceOfCoprocessors ) {
   play( { &RandomLife::card, &RandomLife::coprocessor, &RandomLife::coprocessor, &RandomLife::restart } );
}

TEST_P( RandomLife, goesOnWhileChipsAreToldAnew ) {
   play( { &RandomLife::card, &RandomLife::anew, &RandomLife::anew, &RandomLife::traffic } );
}

// The next agent shows what one that had seen it all would show.
TEST_P( RandomLife, goesOnWithOtherCardsAfterAnAbsence ) {
   play( { &RandomLife::card, &RandomLife::absent, &RandomLife::absent, &RandomLife::traffic } );
}

// Engines that change hands take with them what they had counted, however long that takes.
TEST_P( RandomLife, waitsForFlushes ) {
   play( { &RandomLife::card, &RandomLife::slow, &RandomLife::slow, &RandomLife::traffic } );
}

INSTANTIATE_TEST_SUITE_P( Seeds, RandomLife, seeds( 25 ) );

struct FixedSystem : RandomLife {
   FixedSystem() : RandomLife( Sim::Switch::fixed ) {
      Road::unread.insert( everything.subIntfPackets.kind() ); // elsewhere, the port that they come on is on no card
   }
};

TEST_P( FixedSystem, livesLikeAnyOther ) {
   play( { &RandomLife::card, &RandomLife::absent, &RandomLife::reset, &RandomLife::traffic, &RandomLife::port,
      &RandomLife::restart } );
}

INSTANTIATE_TEST_SUITE_P( Seeds, FixedSystem, seeds( 11 ) );

// Agents die right after any write, often of a publication, while features, what they count and its counts come and go, and
// while their card has accidents. Who dies while it hands over what it took from a chip takes that along. Otherwise nothing
// is lost, and never is a packet made up.
struct Killed : testing::TestWithParam<U32>, Road {
   Killed() : Road( GetParam() ) {}

   U32 someWrites() { return below( std::array{ 100, 500, 2000, 5000 }[ below( 4 ) ] ); }

   void send() { // few, since each counter that is handed over takes writes
      for( Sim::Traffic * const its : sw.traffic() )
         its->send( below( 4 ) );
   }

   Vek::String accident() { // of the card
      switch( below( 3 ) ) {
      case 0:
         sw.pull( 3 );
         sw.run( below( 3 ) );
         sw.card( 3, revision, 1 + below( 2 ) ).ports( 2 );
         return "reseat";
      case 1:
         sw.reset( sw.card( 3 ).fap() );
         return "reset";
      default:
         sw.coprocessorIs( 3, false );
         sw.run( below( 8 ) );
         sw.coprocessorIs( 3, true );
         return "coprocessor";
      }
   }

   Vek::String live() { // until it dies
      U32 const writes = someWrites();
      bool const isAimed = below( 2 );
      auto const aimed = isAimed ? Vek::make<KilledInPublication>( sw, writes ) : nullptr;
      if( !isAimed )
         sw.killAfter( writes, sw.writes );
      Vek::String life = Vek::format( "%u writes%s:", writes, isAimed ? " into a publication" : "" );
      for( U32 second = 0; second != 15 && sw.agent(); ++second ) {
         if( !below( 5 ) )
            life += " " + ( below( 3 ) ? someTraffic().change() : accident() );
         diedOverChange = !sw.agent();
         send();
         sw.run( 1 );
      }
      return life;
   }

   Sim::FapRevision const revision = std::array{ Sim::JerichoB0, Sim::Jericho2B0, Sim::Qumran2aB1 }[ below( 3 ) ];
   bool diedOverChange = false;
};

TEST_P( Killed, afterAnyWriteLoseWhatTheyHaveInHand ) {
   sw.card( 3, revision ).ports( 2 );
   for( Sim::Traffic * const its : sw.traffic() ) {
      its->addSome();
      its->countingIs( below( 2 ) ); // some want the same engines
   }
   unread.insert( everything.ports.kind() ); // their rates depend on when an agent has published them last
   start();
   forward( 10 );
   check();
   for( U32 agent = 0; agent != 20 && !HasFailure(); ++agent ) {
      Vek::String life = live();
      send();
      for( ; !sw.agent(); life += " +" ) {
         sw.killAfter( below( 2 ) ? sw.never : someWrites(), sw.writes );
         start();
      }
      sw.killAfter( sw.never );
      if( diedOverChange ) // what went then might only be told late: the next agent gives it a minute
         sw.run( 60 );
      SCOPED_TRACE( life );
      check( true );
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, Killed, seeds( 7 ) );

} // namespace
