// Queue counters on a simulated switch, from the chips to whoever reads the shared tables. Whatever happens in between,
// each queue shows what it has let through and dropped since it came or was cleared. And each interface shows what its
// queues have counted and its access lists have denied, whatever is cleared.

#include "agent/AgentFactory.h"
#include "flexcounters/FlexCounters.h"
#include "host/Readers.h"
#include "kora/CrpsIndex.h"
#include "plinx/Catalogue.h"
#include "plinx/Mem.h"
#include "queue/CounterEngineAccessor.h"
#include "sim/Queues.h"
#include "tests/road/Seeds.h"

#include <gtest/gtest.h>

namespace {

using Nelto::IntfId;
using Sim::Queues;

// Serves both for what is read and for what is expected, so that one comparison covers an
// interface as a whole.
struct IntfCounts { // as one reads them by interface
   std::array<Queues::Block, 16> queues{};
   U64 discards = 0;
   U64 denied = 0; // by access lists

   VEK_VALUE( IntfCounts, queues, discards, denied );
};

using ShownIntfs = std::map<IntfId, IntfCounts>;

class IntfReader {
 public:
   // Besides collecting the counts, this checks that each entry agrees with itself: its totals
   // must be the sums over its queues.
   ShownIntfs read( std::vector<IntfId> const & intfs ) {
      ShownIntfs shown;
      for( IntfId const & intf : intfs ) {
         // Makes an entry for each interface asked for, so one without any counts is compared as
         // well.
         IntfCounts & its = shown[ intf ];
         auto const entry = queues_.lookup( intf.view() ).value_or( Catalogue::TransmitQueues() );
         U64 packetsDropped = 0, bytesDropped = 0;
         for( U32 queue = 0; queue != its.queues.size(); ++queue ) {
            Catalogue::TransmitQueues::Queue const & counts = entry.queue[ queue ];
            // Queues 0 to 7 are for unicast and 8 to 15 for multicast: 7 / 8 is 0 and 8 / 8 is 1.
            EXPECT_EQ( counts.isMulticast, queue / 8 );
            its.queues[ queue ] = { counts.packets, counts.bytes, counts.droppedPackets, counts.droppedBytes };
            packetsDropped += counts.droppedPackets;
            bytesDropped += counts.droppedBytes;
         }
         EXPECT_EQ( entry.droppedPackets, packetsDropped );
         EXPECT_EQ( entry.droppedBytes, bytesDropped );
         // Without an entry for the port, discards stay 0.
         if( auto const port = ports_.lookup( intf.view() ) )
            its.discards = port->queueDiscards;
         its.denied = denied_.lookup( intf.view() ).value_or( Catalogue::Denied() ).packets;
      }
      return shown;
   }

 private:
   Catalogue::TableReader<Catalogue::Intf, Catalogue::TransmitQueues> queues_{ Catalogue::transmitQueues };
   Catalogue::TableReader<Catalogue::Intf, Catalogue::Denied> denied_{ Catalogue::denied };
   Catalogue::TableReader<Catalogue::Intf, Catalogue::Port> ports_{ Catalogue::ports };
};

// The agent's own readers, in a process that only reads.
class Accessor {
 public:
   explicit Accessor( Sim::Switch const & sw )
      : its_( sw.status(), sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" ),
         sw.entity<KoraCounters::TrafficClassMapping>( "hardware/kora/counter/trafficClassMapping" ),
         Vek::make<Hardware::Kora::CounterEngineStatus>(), Vek::make<Keldo::EntityManager>(), false ) {}

   // Gives eight numbers for each queue: packets and bytes let in, packets and bytes dropped on
   // the way in, and the same four for the way out. The keys and the order match Queues::shown(),
   // with which check() compares them.
   Shown read( std::vector<IntfId> const & intfs ) const {
      using namespace Hardware::Kora;
      Shown shown;
      for( IntfId const & intf : intfs ) {
         std::array<Numbers, 8> queues;
         for( U32 tc = 0; tc != queues.size(); ++tc ) {
            auto const in = its_.ingressCounter( { FapId::myFap(), LocalCoreId::all(), intf, tc } );
            queues[ tc ] = { in.pktEnq, in.byteEnq, in.pktDrop, in.byteDrop, 0, 0, 0, 0 };
         }
         // What goes out may be counted in any of three places, depending on the chip and on
         // whether the interface is a port channel. Adding all three spares the caller from
         // knowing which.
         add( queues, its_.egressCounter( { intf, {} } ).qCounter );
         add( queues, its_.egressTmCounter( { intf, {} } ).qCounter );
         add( queues, its_.egressLagCounter( { intf, {} } ).qCounter );
         // Queues that have counted nothing are left out, as they would otherwise be entries that
         // the expected map doesn't have.
         for( U32 tc = 0; tc != queues.size(); ++tc )
            if( queues[ tc ] != Numbers( 8 ) )
               shown[ Vek::format( "%s queue %u", intf, tc ) ] = queues[ tc ];
      }
      return shown;
   }

 private:
   template<class Index>
   static void add( std::array<Numbers, 8> & queues, KoraCounters::Slots<U64, Index> const & slots ) {
      // The lowest two bits of a slot say which of the four numbers it holds, and Index tells the
      // traffic class. Slot 5 gives 5 % 4 = 1, so it is added at place 5, the bytes that went out.
      // Several slots may belong to one class, hence the sum.
      for( U32 slot = 0; slot != slots.size(); ++slot )
         queues[ Index( slot ).tc() ][ 4 + slot % 4 ] += slots[ slot ];
   }

   KoraCounters::CounterEngineAccessor const its_;
};

// Keeps a model next to the simulated switch: queues knows what each queue should show, and denied
// what each interface should. check() starts an agent if there is none, waits, and compares the
// model with three readers: the table by queue, the table by interface and the agent's own
// accessor.
struct QueueRoad : testing::TestWithParam<U32> {
   QueueRoad() : random( GetParam() ) {
      for( Sim::FapRevision const revision : revisions )
         sw.supports( revision );
      for( U32 const slot : { 1, 2 } )
         sw.card( slot, revisions[ slot - 1 ], 2 ).ports( 6 );
   }

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   void start() { sw.start( KoraCounters::agentFactory ); }

   // An access list denies some packets that come in at some port.
   void deny() {
      auto const all = queues.ports();
      if( all.empty() )
         return;
      KoraTm::PortTmMap const port = sw.port( all[ below( static_cast<U32>( all.size() ) ) ] );
      bool const logged = below( 2 );
      U64 const packets = 1 + below( 100 );
      // Logged packets have a queue below CoppSystemAclLog and are counted at its even entry,
      // others below AclDropPerPort at the odd one. For voq 1003 that is 2006 or 2007.
      U32 const voq = sw.port( logged ? "CoppSystemAclLog" : "AclDropPerPort" ).baseVoq + port.fapPortId % 64;
      // Packets are expected only if the switch has counted them. The place is kept for
      // handleKilled().
      if( auto const at = sw.count(
             FlexCounters::IngressVoq_, port.fapId, port.coreId, 2 * voq + !logged, { packets, 64 * packets } ) ) {
         denied[ port.intfId ] += packets;
         deniedAt[ { port.fapId, *at } ] = port.intfId;
      }
   }

   // An agent that was killed may have taken along some of them, as Queues::handleSeen() knows of its own.
   void handleKilled() {
      // Adds up, for each interface, what was in hand at the places where its denied packets were
      // counted. That is the most that can be missing later. A chip that has gone since is passed
      // over.
      for( auto const & [ place, intf ] : deniedAt )
         if( auto const chip = sw.chip( place.first ) )
            if( auto const inHand = sw.inHand( *chip ); inHand.contains( place.second ) )
               deniedInHand[ intf ] += inHand.at( place.second ).packets;
   }

   // Accepts a loss no greater than what was in hand. With 100 denied, 40 in hand and 70 shown, 30
   // are missing, and the model goes down to 70. With 50 shown it stays at 100 and the comparison
   // fails. If more is shown than was denied, the unsigned difference becomes huge, so that fails
   // too. The allowance is emptied here and serves only once.
   void handleSeen( ShownIntfs const & seen ) {
      for( auto const & [ intf, inHand ] : std::exchange( deniedInHand, {} ) )
         if( auto const its = seen.find( intf ); its != seen.end() && denied[ intf ] - its->second.denied <= inHand )
            denied[ intf ] = its->second.denied;
   }

   ShownIntfs expectedIntfs() {
      ShownIntfs all;
      for( IntfId const & intf : queues.ports() ) {
         IntfCounts & its = all[ intf ];
         // In each block the third number is the dropped packets, and discards are their sum over
         // the port's 16 queues.
         its.queues = queues.ofPort( intf );
         if( sw.status()->fapRevision( sw.port( intf ).fapId ) != Sim::Jericho2cPlusA0 ) // whose ports aren't read
            for( Queues::Block const & queue : its.queues )
               its.discards += queue[ 2 ];
         its.denied = denied[ intf ];
      }
      return all;
   }

   // Agents that start after something has happened die in the midst of what they make of it.
   void check( Vek::String const & event ) {
      // Two starts out of three are given a limit of writes, and an agent that reaches it during
      // its start is replaced by the next one. The limit is below 100 half of the time, so that
      // early deaths aren't rare. It is lifted after each start, before time goes on.
      while( !sw.agent() ) {
         if( below( 3 ) )
            sw.killAfter( below( below( 2 ) ? 100 : 5000 ), sw.writes );
         start();
         if( !sw.agent() )
            handleKilled();
         sw.killAfter( sw.never );
      }
      // What was sent last needs this time to reach the tables.
      sw.run( Sim::Traffic::quiet );
      // The model must take in what dead agents may have lost before anything is compared.
      queues.handleSeen( readers.read( "queue" ) ); // without what dead agents have taken along
      handleSeen( intfReader.read( queues.ports() ) );
      EXPECT_EQ( intfReader.read( queues.ports() ), expectedIntfs() ) << event;
      EXPECT_EQ( readers.read( "queue" ), queues.shown() ) << event;
      // Port channels show the queues of their own too, so the accessor is asked for them as well
      // as for the ports.
      std::vector<IntfId> intfs = queues.intfs();
      for( auto const & [ portChannel, config ] :
         sw.entity<Interface::EthLagIntfConfigDir>( "interface/config/eth/lag" )->intfConfig() )
         intfs.push_back( portChannel );
      EXPECT_EQ( accessor.read( intfs ), queues.shown() ) << event;
   }

   // As 5 and 4 have no common divisor, twenty seeds in a row go through all twenty pairs. Seed 7
   // gives JerichoB0 and Qumran2aB1.
   Sim::FapRevision const revisions[ 2 ] = { std::array{ Sim::AradB1, Sim::AradPlusA0, Sim::JerichoB0,
                                                Sim::JerichoPlusA1, Sim::QumranAxB0 }[ GetParam() % 5 ],
      std::array{ Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Jericho2cPlusA0, Sim::Qumran2aB1 }[ GetParam() % 4 ] };
   // The order matters: queues and accessor are built from sw, so it has to come before them and
   // outlives them.
   Sim::Switch sw{ 4 };
   Queues queues{ sw, GetParam() };
   Readers readers;
   IntfReader intfReader;
   Accessor const accessor{ sw };
   std::map<IntfId, U64> denied, deniedInHand;
   std::map<std::pair<Hardware::Kora::FapId, Sim::CountedAt>, IntfId> deniedAt;
   std::minstd_rand random;
};

// Each step sends traffic, checks it, and then lets one event happen and checks again. The first
// failure ends the loop, since the model and the switch would differ from there on.
TEST_P( QueueRoad, eachPacketIsShownOnce ) {
   start();
   sw.run( Sim::Traffic::quiet );
   std::size_t counted = 0;
   for( U32 step = 0; step != 30 && !HasFailure(); ++step ) {
      queues.send( below( 100 ) );
      for( U32 times = below( 10 ); times; --times )
         deny();
      check( "traffic" );
      counted += queues.shown().size();
      // Half of the events happen while no agent runs. check() then starts one that has to make
      // sense of what it finds.
      if( below( 2 ) )
         sw.stop();
      U32 const slot = 1 + below( 2 );
      switch( below( 11 ) ) {
      case 0: // what it has dropped on the way in to others' ports stays
         if( sw.status()->fapNameHas( 2 * slot ) )
            sw.pull( slot );
         else
            sw.card( slot, revisions[ slot - 1 ], 2 ).ports( 6 );
         check( "a card comes or goes" );
         break;
      case 1:
         sw.kill( below( 30 ) );
         check( "restart" );
         break;
      case 2: // after the request, which is the first write. The next agent ends what this one has begun
         sw.killAfter( 1 + below( below( 2 ) ? 100 : 5000 ), sw.writes );
         queues.clear( "all" );
         sw.killAfter( sw.never );
         check( "restart in the midst of a clear" );
         break;
      case 3:
         if( sw.status()->fapNameHas( 2 * slot ) ) {
            // A card has two chips, 2 * slot and the next one, and either may be reset.
            sw.reset( 2 * slot + below( 2 ) );
            check( "a chip begins anew" );
         }
         break;
      case 4:
         if( sw.status()->fapNameHas( 2 * slot ) ) {
            IntfId const port = Vek::format( "Ethernet%u/%u", slot, 1 + below( 6 ) );
            // A port that has been split is no longer known by its own name, so a missing name
            // means that it can be merged again.
            bool const isWhole = sw.status()->systemPhyPortIdHas( port );
            if( isWhole && below( 2 ) ) {
               sw.move( port );
               check( "another speed for " + port.stringValue() );
            } else {
               isWhole ? sw.split( port ) : sw.merge( port );
               check( ( isWhole ? "split " : "merge " ) + port.stringValue() );
            }
         }
         break;
      case 5:
         sw.change( [ this ] {
            // An agent that starts here finds maps that aren't valid yet, and traffic comes before
            // they are.
            if( !sw.agent() )
               start();
            queues.send( 20 );
            sw.run( below( 5 ) );
            if( below( 2 ) ) { // that of the ports is ready before that of the queues
               sw.status()->portMapValidIs( true );
               sw.status()->portMapVersionNumberInc( 1 );
               queues.send( 20 );
               sw.run( below( 5 ) );
            }
         } );
         check( "the maps take their time" );
         break;
      case 6:
         // The limit may be 0 writes here, unlike for the clear above, which needs its request to
         // be written.
         sw.killAfter( below( below( 2 ) ? 100 : 5000 ), sw.writes );
         queues.changeClasses();
         sw.killAfter( sw.never );
         check( "restart while classes move" );
         break;
      case 7:
      case 8:
         // A port may be missing because its card is out or because it is split. Then nothing
         // happens in this step.
         if( IntfId const port = Vek::format( "Ethernet%u/%u", slot, 1 + below( 6 ) ); sw.hasPort( port ) ) {
            IntfId const subIntf = port.stringValue() + ".10";
            sw.status()->systemPhyPortIdHas( subIntf ) ? sw.removeSubIntf( subIntf ) : sw.subIntf( subIntf );
            check( "a sub-interface of " + port.stringValue() + " comes or goes" );
         }
         break;
      default:
         // The event takes place while the argument is worked out, so before check() starts an
         // agent or waits.
         check( queues.change() );
      }
   }
   // A run in which no queue has ever shown anything would prove nothing.
   EXPECT_GT( counted, 0u );
}

INSTANTIATE_TEST_SUITE_P( Seeds, QueueRoad, seeds( 21 ) ); // a pair of chip families each

// A port that is on every chip has a place for each way in which chips count. At the other one, a chip counts other queues:
// the port's own, or those of others.
struct PortOnAnyChip {
   // Puts AclDropPerPort at a known place, in the port map, the core map and the queues' map
   // alike, and starts the agent only then. The cards must be in by now, and send() can use port
   // only afterwards.
   void map( U16 baseQPair ) {
      port = sw.port( "AclDropPerPort" );
      port.fapPortId = 20;
      port.baseQPair = baseQPair;
      port.numQPairs = 8;
      sw.change( [ & ] {
         auto const id = sw.status()->systemPhyPortId( port.intfId );
         sw.status()->portMapIs( id, { port.fapId, port.fapPortId } );
         sw.status()->coreMapIs( id, { port.fapId, port.coreId } );
         sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" )->portTmMapIs( id, port );
      } );
      sw.start( KoraCounters::agentFactory );
      sw.run( Sim::Traffic::quiet );
   }

   // Counts the packets on chip fap, which need not be the chip that the port is mapped to. Where
   // the chip counts by its traffic manager, the address comes from the last of eight pairs, 160 +
   // 7 = 167 for a base of 160; elsewhere it comes from the port's number. Both are shown as queue
   // 0.
   void send( KoraTm::PortTmMap const & from, Hardware::Kora::FapId fap, U64 packets ) {
      Hardware::Kora::EgressQueueCrpsIndex onItsWay( Hardware::Kora::majorArad_ );
      onItsWay.fapPortIs( from.fapPortId );
      Hardware::Kora::EgressTmCrpsIndex byTm( Hardware::Kora::majorJericho2_ );
      byTm.qPairIs( from.baseQPair + 7u );
      bool const isByTm = Hardware::Kora::useEgqTm( sw.chip( fap )->revision().majorRev );
      EXPECT_TRUE( sw.count( FlexCounters::EgressQueue_, fap, 0, isByTm ? U32{ byTm } : onItsWay.entryAddr(),
         { packets, 64 * packets } ) );
   }

   // Sums up the queues of each interface and leaves out those without packets, so that tests can
   // compare with an exact map.
   std::map<IntfId, U64> shown() const {
      std::map<IntfId, U64> packets;
      Catalogue::QueueReader( Catalogue::queuesOut ).for_each( [ & ]( auto const & key, auto const & its ) {
         if( its.packets )
            packets[ key.intf.view() ] += its.packets;
      } );
      return packets;
   }

   Sim::Switch sw{ 4 };
   KoraTm::PortTmMap port;
};

TEST( LocalPort, showsWhatItHasSentOnAnyChip ) {
   for( auto const & [ baseQPair, ports ] : { std::pair<U16, U32>( 160, 40 ), { 176, 42 } } ) {
      PortOnAnyChip its;
      Sim::Switch & sw = its.sw;
      sw.card( 1, Sim::AradB1 ).ports( 4 );
      sw.card( 2, Sim::Jericho2B0 ).ports( ports );
      sw.card( 3, Sim::Jericho2B0 ); // none of its ports is mapped
      its.map( baseQPair );
      // The last port but one, 39 or 41. Its 5 packets must not be mixed up with those of the port
      // under test.
      KoraTm::PortTmMap const other = sw.port( Vek::format( "Ethernet2/%u", ports - 1 ) );
      its.send( other, other.fapId, 5 );
      for( auto const & [ fap, chip ] : sw.chips() )
         its.send( its.port, fap, 10 );
      sw.run( Sim::Traffic::quiet );
      // There are three chips with 10 packets each, which makes 30, and 30 * 64 = 1920 bytes
      // below.
      EXPECT_EQ( its.shown(), ( std::map<IntfId, U64>{ { its.port.intfId, 30 }, { other.intfId, 5 } } ) );
      for( auto const & [ fap, chip ] : sw.chips() ) { // others tell them anew
         sw.status()->fapRevisionDel( fap );
         sw.status()->fapNumCoresDel( fap );
      }
      // This accessor is made after the chips' revisions and cores have been taken away, and it
      // still has to find the packets of all three.
      EXPECT_EQ( Accessor( sw ).read( { its.port.intfId } ),
         ( Shown{ { its.port.intfId.stringValue() + " queue 0", { 0, 0, 0, 0, 30, 1920, 0, 0 } } } ) );
   }
}

// While this lives, each attempt to make the port map valid is undone at once. Its end doesn't
// make the map valid, so tests go through another change after that.
struct MappedForLong { // whatever others say, the port map isn't valid yet
   explicit MappedForLong( Vek::Ptr<Hardware::Kora::Status> const & status )
      : status( status, this, { { Hardware::Kora::Status::portMapValidAttr, &MappedForLong::handleValid } } ) {
      status->portMapValidIs( false );
   }

   void handleValid() {
      // Writing false may bring the handler back here, and this condition ends that.
      if( status->portMapValid() )
         status->portMapValidIs( false );
   }

   Vek::Watch<Hardware::Kora::Status> const status;
};

// Also what a card has sent that comes while others are at work on the port map, wherever the last one had that port's
// queues.
TEST( LocalPort, showsWhatANewCardHasSentBeforeThePortMapIsValid ) {
   // Goes both ways between the two families, as they count the port's packets at different
   // addresses.
   for( auto const & [ former, now ] :
      { std::pair( Sim::AradB1, Sim::Jericho2B0 ), { Sim::Jericho2B0, Sim::AradB1 } } ) {
      PortOnAnyChip its;
      Sim::Switch & sw = its.sw;
      sw.card( 1, now );
      Hardware::Kora::FapId const fap = sw.card( 2, former ).fap();
      its.map( 160 );
      its.send( its.port, fap, 1000 );
      sw.run( Sim::Traffic::quiet );
      std::optional<MappedForLong> others( sw.status() );
      sw.pull( 2 );
      sw.card( 2, now );
      sw.run( Sim::Traffic::quiet );
      // The new card has the same chip number as the former one, so fap still holds. Only these 10
      // may be shown, not 1010.
      its.send( its.port, fap, 10 );
      sw.run( Sim::Traffic::quiet );
      std::map<IntfId, U64> const sent{ { its.port.intfId, 10 } };
      EXPECT_EQ( its.shown(), sent );
      others.reset();
      // Now the port map becomes valid. The 10 packets must neither be lost nor counted a second
      // time.
      sw.change( [] {} );
      EXPECT_EQ( its.shown(), sent );
   }
}

// A port is new when an agent begins, and its card's family is told only later.
TEST( QueuesIn, stayWhenTheCardOfTheirPortIsTold ) {
   Sim::Switch sw( 4 );
   Queues queues( sw, 1 );
   sw.card( 1, Sim::Jericho2cA1 ).ports( 2 );
   sw.card( 3, Sim::Jericho2cA1 ).ports( 2 );
   sw.start( KoraCounters::agentFactory );
   sw.run( 1 );
   sw.stop();
   // Adds Ethernet3/3 while no agent runs, so the next one meets it for the first time.
   sw.card( 3 ).ports( 1 );
   auto const slot = sw.status()->slotInfo( "Linecard3" );
   auto untold = slot;
   // The card's family is unknown when the agent starts, and is told only after the packets have
   // been counted.
   untold.fapType = Hardware::Kora::fapTypeUnknown_;
   sw.status()->slotInfoIs( "Linecard3", untold );
   sw.start( KoraCounters::agentFactory );
   sw.run( Sim::Traffic::quiet );
   U32 const address = 2 * sw.port( "Ethernet3/3" ).baseVoq;
   // The packets come in at the chip of card 1, though the port they are meant for is on card 3.
   // The even address is for packets that were let in, here those of queue 0.
   EXPECT_TRUE( sw.count( FlexCounters::IngressVoq_, sw.card( 1 ).fap(), 0, address, { 10, 640 } ) );
   sw.run( Sim::Traffic::quiet );
   sw.status()->slotInfoIs( "Linecard3", slot );
   EXPECT_EQ( Accessor( sw ).read( { "Ethernet3/3" } ),
      ( Shown{ { "Ethernet3/3 queue 0", { 10, 640, 0, 0, 0, 0, 0, 0 } } } ) );
}

// Others are at work on the port map when it is told. What the former card had denied stays counted.
TEST( ReplacedCard, addsToWhatTheFormerOneHasDenied ) {
   Sim::Switch sw( 4 );
   sw.card( 3, Sim::Jericho2B0 ).ports( 2 );
   sw.start( KoraCounters::agentFactory );
   sw.run( 30 );
   auto const deny = [ & ]( U64 packets ) {
      auto const port = sw.port( "Ethernet3/1" );
      U32 const voq = sw.port( "AclDropPerPort" ).baseVoq + port.fapPortId % 64;
      EXPECT_TRUE(
         sw.count( FlexCounters::IngressVoq_, port.fapId, port.coreId, 2 * voq + 1, { packets, 64 * packets } ) );
   };
   deny( 1000 );
   sw.run( 12 );
   std::optional<MappedForLong> others( sw.status() );
   auto next = sw.status()->slotInfo( "Linecard3" );
   // Only the time of the card changes, which makes it another card in the same slot. The chip and
   // its port stay as they are.
   next.cardGenIdTime = sw.moment();
   sw.status()->slotInfoIs( "Linecard3", next );
   sw.run( 1 );
   deny( 1500 );
   sw.run( 15 );
   others.reset();
   sw.change( [] {} );
   sw.run( 12 );
   // 1000 denied before the change and 1500 after it.
   EXPECT_EQ( Catalogue::TableReader( Catalogue::denied ).lookup( "Ethernet3/1" )->packets, 2500 );
}

// Its chip doesn't come up.
TEST( ReplacedCard, showsNothingThatTheFormerOneHasSent ) {
   PortOnAnyChip its;
   Sim::Switch & sw = its.sw;
   sw.card( 1, Sim::Jericho2cA1 ).ports( 1 );
   Hardware::Kora::FapId const fap = sw.card( 2, Sim::Jericho2cA1 ).ports( 1 ).fap();
   its.map( 160 );
   its.send( sw.port( "Ethernet2/1" ), fap, 1000 );
   sw.run( Sim::Traffic::quiet );
   EXPECT_EQ( its.shown(), ( std::map<IntfId, U64>{ { "Ethernet2/1", 1000 } } ) );
   // Takes away whatever tells of the chip in a single change, together with the new time of the
   // card. The port itself stays mapped, and yet its 1000 packets must no longer be shown.
   sw.change( [ & ] {
      sw.coprocessorIs( 2, false );
      sw.chip( fap )->hardwarePresentIs( false );
      sw.entity<Hardware::Kora::CoprocessorAssociatedInfo>( "hardware/kora/system/status/coprocessorInfo" )
         ->fapInfoDel( fap );
      sw.status()->fapNameDel( fap );
      sw.status()->fapRevisionDel( fap );
      sw.status()->fapTypeDel( fap );
      sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" )->fapTmMapDel( fap );
      auto next = sw.status()->slotInfo( "Linecard2" );
      next.cardGenIdTime = sw.moment();
      sw.status()->slotInfoIs( "Linecard2", next );
   } );
   sw.run( Sim::Traffic::quiet );
   EXPECT_EQ( its.shown(), ( std::map<IntfId, U64>() ) );
}

} // namespace
