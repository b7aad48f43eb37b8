// Queue counters on a simulated switch, from the chips to whoever reads the shared tables. Whatever happens in between,
// each queue shows what it has let in and dropped since it came or was cleared. And each interface shows what its queues
// have counted and its access lists have denied, whatever is cleared.

#include "agent/AgentFactory.h"
#include "features/CounterTables.h"
#include "features/Ports.h"
#include "features/Qos.h"
#include "flexcounters/CounterTableMounter.h"
#include "host/PortReader.h"
#include "interface/Interfaces.h"
#include "interface/QueueCounter.h"
#include "kora/CrpsIndex.h"
#include "koracounters/QueueCounters.h"
#include "mem/Mem.h"
#include "sim/Switch.h"

#include <gtest/gtest.h>

#include <random>

namespace {

using namespace Hardware::Kora;
using KoraCounters::EgressQueueCountersMap;
using KoraCounters::EgressQueueKey;
using KoraCounters::IngressVoqCountersMap;
using KoraCounters::IngressVoqKey;
using Nelto::IntfId;

using Block = std::array<U64, 4>; // packets and bytes let in, packets and bytes dropped

Block operator+( Block sum, Block const & other ) {
   std::transform( sum.begin(), sum.end(), other.begin(), sum.begin(), std::plus<U64>() );
   return sum;
}

struct Queue {
   FlexCounters::FeatureId direction = FlexCounters::IngressVoq_;
   IntfId intf;
   U32 tc = 0;

   VEK_VALUE( Queue, direction, intf, tc );
};

using Shown = std::map<Queue, Block>; // those that have counted something

struct IntfCounts { // as one reads them by interface
   std::array<Block, 16> queues{};
   U64 discards = 0;
   U64 denied = 0; // by access lists

   VEK_VALUE( IntfCounts, queues, discards, denied );
};

using ShownIntfs = std::map<IntfId, IntfCounts>;

class IntfReader {
 public:
   ShownIntfs read( std::vector<IntfId> const & intfs ) {
      ShownIntfs shown;
      for( IntfId const & intf : intfs ) {
         IntfCounts & its = shown[ intf ];
         auto const entry = queues_.lookup( intf ).value_or( IntfQueueCounter() );
         U64 packetsDropped = 0, bytesDropped = 0;
         for( U32 queue = 0; queue != its.queues.size(); ++queue ) {
            auto const & counts = std::as_const( entry.intfQueueStat )[ queue ];
            EXPECT_EQ( counts.kind, queue / 8 );
            its.queues[ queue ] = { counts.pkts, counts.bytes, counts.pktsDropped, counts.bytesDropped };
            packetsDropped += counts.pktsDropped;
            bytesDropped += counts.bytesDropped;
         }
         EXPECT_EQ( entry.totalPktsDropped, packetsDropped );
         EXPECT_EQ( entry.totalBytesDropped, bytesDropped );
         if( auto const port = ports_.read( intf.stringValue() ) )
            its.discards = port->queueDiscards;
         its.denied = denied_.lookup( intf ).value_or( Plinx::Interface::DropCounter() ).count;
      }
      return shown;
   }

 private:
   using IntfQueueCounter = Interface::QueueCounter::IntfQueueCounter;

   Plinx::TableReader<IntfId, IntfQueueCounter> queues_{ Mem::root(),
      "counters/queue/KoraCounters/current/intfQueueCounter" };
   Plinx::TableReader<IntfId, Plinx::Interface::DropCounter> denied_{ Mem::root(),
      "interface/status/counter/acldrop/KoraCounters/counter" };
   PortReader ports_{ Mem::root() };
};

// Reads as another process does.
class Reader {
 public:
   explicit Reader( U32 faps ) {
      for( auto const direction : { FlexCounters::IngressVoq_, FlexCounters::EgressQueue_ } )
         for( auto const type : { CrpsCounters::current_, CrpsCounters::snapshot_ } )
            for( U32 fap = 0; fap <= faps; ++fap )
               mem_[ direction ][ type ].emplace_back(
                  Mem::root(), CrpsCounters::counterTableName( type, fap, direction ) + "/queueCounter" );
   }

   Shown read() {
      Shown shown;
      ingress_.for_each( [ & ]( IngressVoqCountersMap const & its ) {
         add( shown, FlexCounters::IngressVoq_, its.ingressVoqKey.intfId, its.ingressVoqKey.tc, FapId::myFap(), its );
      } );
      egress_.for_each( [ & ]( EgressQueueCountersMap const & its ) {
         EgressQueueKey const & key = its.egressQueueKey;
         add( shown, FlexCounters::EgressQueue_, key.intfId, std::countr_zero( key.tcBitmap ), key.fapId, its );
      } );
      return shown;
   }

   Block sumOfGone( IngressVoqKey const & key ) {
      return block( FlexCounters::IngressVoq_, CrpsCounters::current_,
         mem_[ FlexCounters::IngressVoq_ ][ 0 ].size() - 1, ingress_.lookup( key )->index );
   }

 private:
   template<class Record>
   void add(
      Shown & shown, FlexCounters::FeatureId direction, IntfId const & intf, U32 tc, FapId fap, Record const & its ) {
      EXPECT_EQ( its.version % 2, 0u );
      for( U32 from = 0; from != mem_[ direction ][ 0 ].size(); ++from )
         if( fap == FapId::myFap() || fap == from ) {
            Block const current = block( direction, CrpsCounters::current_, from, its.index );
            Block const snapshot = block( direction, CrpsCounters::snapshot_, from, its.index );
            Block since;
            std::transform( current.begin(), current.end(), snapshot.begin(), since.begin(), std::minus<U64>() );
            if( since != Block() ) {
               Block & queue = shown[ { direction, intf, tc } ];
               queue = queue + since;
            }
         }
   }

   Block block( FlexCounters::FeatureId direction, U32 type, U64 fap, U32 index ) {
      auto & mem = mem_[ direction ][ type ][ fap ];
      return { mem[ index ], mem[ index + 1 ], mem[ index + 2 ], mem[ index + 3 ] };
   }

   template<class Table>
   static Vek::String path( FlexCounters::FeatureId direction ) {
      return Uxo::FlexCounter::CounterTableMounter<Table>(
         Vek::make<Keldo::EntityManager>(), direction, Uxo::FlexCounter::allFaps, false )
         .tableMountPath();
   }

   std::map<FlexCounters::FeatureId, std::array<std::vector<Plinx::ArrayReader<U64>>, 2>> mem_;
   Plinx::TableReader<IngressVoqKey, IngressVoqCountersMap> ingress_{ Mem::root(),
      path<KoraCounters::IngressVoqCountersTable>( FlexCounters::IngressVoq_ ) + "/ingressVoqCountersMap" };
   Plinx::TableReader<EgressQueueKey, EgressQueueCountersMap> egress_{ Mem::root(),
      path<KoraCounters::EgressQueueCountersTable>( FlexCounters::EgressQueue_ ) + "/egressQueueCountersMap" };
};

struct QueueRoad : testing::TestWithParam<U32> {
   static constexpr Vek::Seconds quiet = 7; // the slowest polls are 5 s apart

   QueueRoad() : random( GetParam() ) {
      for( Sim::FapRevision const revision : revisions )
         sw.supports( revision );
      for( U32 const slot : { 1, 2 } )
         sw.card( slot, revisions[ slot - 1 ], 2 ).ports( 6 );
   }

   U32 below( U32 limit ) { return static_cast<U32>( random() % limit ); }

   void start() { sw.start( KoraCounters::agentFactory ); }

   std::vector<IntfId> ports() const {
      std::vector<IntfId> all;
      for( auto const & [ intf, id ] : sw.status()->systemPhyPortId() )
         if( !id.isLocal() )
            all.push_back( intf );
      return all;
   }

   // Some packets through some queue. They come in through any chip, and go out where the port is.
   void send() {
      auto const all = ports();
      if( all.empty() )
         return;
      IntfId const intf = all[ below( static_cast<U32>( all.size() ) ) ];
      KoraTm::PortTmMap const port = sw.port( intf );
      U32 const tc = below( 8 ), dropped = below( 2 ), destClass = below( 2 );
      bool const in = below( 2 );
      U64 const packets = 1 + below( 1000 );
      Sim::Counts const frames{ packets, 64 * packets + below( 100 ) };
      FapId fap = port.fapId;
      U32 core = port.coreId, address = 2 * ( port.baseVoq + tc ) + dropped;
      if( in ) {
         std::vector<FapId> faps;
         for( auto const & [ its, name ] : sw.status()->fapName() )
            faps.push_back( its );
         fap = faps[ below( static_cast<U32>( faps.size() ) ) ];
         core = below( sw.status()->fapNumCores( fap ) );
      } else
         address = egressAddress( port, tc, destClass, dropped );
      auto const direction = in ? FlexCounters::IngressVoq_ : FlexCounters::EgressQueue_;
      if( !sw.count( direction, fap, core, address, frames ) )
         return;
      Block & queue = truth[ { direction, intf, tc } ];
      queue[ 2 * dropped ] += frames.packets;
      queue[ 2 * dropped + 1 ] += frames.bytes;
      if( in && !dropped )
         return; // counts on its way out
      U32 const own = tc + 8 * ( in ? 0 : destClass );
      for( Block * const its : { &stored[ { direction, intf, own } ], &intfs[ intf ].queues[ own ] } ) {
         ( *its )[ 2 * dropped ] += frames.packets;
         ( *its )[ 2 * dropped + 1 ] += frames.bytes;
      }
   }

   // An access list denies some packets that come in at some port.
   void deny() {
      auto const all = ports();
      if( all.empty() )
         return;
      KoraTm::PortTmMap const port = sw.port( all[ below( static_cast<U32>( all.size() ) ) ] );
      bool const logged = below( 2 );
      U64 const packets = 1 + below( 100 );
      U32 const voq = sw.port( logged ? "CoppSystemAclLog" : "AclDropPerPort" ).baseVoq + port.fapPortId % 64;
      if( sw.count(
             FlexCounters::IngressVoq_, port.fapId, port.coreId, 2 * voq + !logged, { packets, 64 * packets } ) )
         denied[ port.intfId ] += packets;
   }

   U32 egressAddress( KoraTm::PortTmMap const & port, U32 tc, U32 destClass, U32 dropped ) {
      FapRevMajor const major = sw.status()->fapRevision( port.fapId ).majorRev;
      auto const address = [ & ]( auto index ) {
         index.admissionResultIs( dropped );
         index.destinationClassIs( destClass );
         return index;
      };
      if( useEgqTm( major ) ) {
         EgressTmCrpsIndex index( major );
         U32 const txQueue = sw.entity<Qos::Status>( "qos/status" )->tcToTxQueue( tc );
         index.qPairIs( port.baseQPair + 7 - txQueue );
         index.tcLsbIs( tc & 3 );
         return address( index );
      }
      EgressQueueCrpsIndex index( major );
      index.fapPortIs( port.fapPortId );
      index.tcIs( tc );
      index.dpIs( below( 4 ) );
      return address( index ).entryAddr();
   }

   ShownIntfs expectedIntfs() {
      ShownIntfs all;
      for( IntfId const & intf : ports() ) {
         IntfCounts & its = all[ intf ] = intfs[ intf ];
         if( sw.status()->fapRevision( sw.port( intf ).fapId ) != Sim::Jericho2cPlusA0 ) // whose ports aren't read
            for( Block const & queue : its.queues )
               its.discards += queue[ 2 ];
         its.denied = denied[ intf ];
      }
      return all;
   }

   // Agents that start after something has happened die in the midst of what they make of it.
   void check( char const * event ) {
      if( !sw.agent() ) { // the next one takes up what the queues have kept
         intfs.clear();
         for( auto const & [ queue, counts ] : stored )
            intfs[ queue.intf ].queues[ queue.tc ] = intfs[ queue.intf ].queues[ queue.tc ] + counts;
      }
      while( !sw.agent() ) {
         if( below( 3 ) )
            sw.killAfter( below( below( 2 ) ? 100 : 5000 ), sw.writes );
         start();
         sw.killAfter( sw.never );
      }
      sw.run( quiet );
      EXPECT_EQ( intfReader.read( ports() ), expectedIntfs() ) << event;
      Shown read = reader.read();
      std::erase_if(
         read, []( auto const & its ) { return !Nelto::EthIntfId::isEthIntfId( its.first.intf ); } ); // denied ones
      if( read == truth )
         return;
      Shown wrong; // as read, where anything is
      for( auto const & its : { truth, read } )
         for( auto const & [ queue, counts ] : its )
            if( wrong.size() < 5
               && ( !read.contains( queue ) || !truth.contains( queue ) || read.at( queue ) != truth.at( queue ) ) )
               wrong[ queue ] = read.contains( queue ) ? read.at( queue ) : Block();
      Shown right;
      for( auto const & [ queue, counts ] : wrong )
         right[ queue ] = truth[ queue ];
      EXPECT_EQ( wrong, right ) << event;
   }

   // Another port of its core gets its queues, and it those of that one. All of them begin anew.
   void moveQueues( IntfId const & intf ) {
      auto const mapping = sw.entity<KoraTm::TmMapping>( "hardware/kora/tm/mapping" );
      KoraTm::PortTmMap one = sw.port( intf );
      auto const all = ports();
      auto const other = std::find_if( all.begin(), all.end(), [ & ]( IntfId const & its ) {
         return its != intf && sw.port( its ).fapId == one.fapId && sw.port( its ).coreId == one.coreId;
      } );
      if( other == all.end() )
         return;
      KoraTm::PortTmMap two = sw.port( *other );
      std::swap( one.baseVoq, two.baseVoq );
      std::swap( one.baseQPair, two.baseQPair );
      mapping->tmMapValidIs( false );
      for( KoraTm::PortTmMap const & port : { one, two } ) {
         mapping->portTmMapIs( sw.status()->systemPhyPortId( port.intfId ), port );
         for( U32 tc = 0; tc != 8; ++tc )
            mapping->voqMapIs( port.baseVoq + tc, { port.intfId, static_cast<U8>( tc ), true } );
      }
      mapping->tmMapValidIs( true );
      mapping->tmMapVersionNumberInc( 1 );
      beginAnew( [ & ]( Queue const & its ) {
         return ( its.intf == one.intfId || its.intf == two.intfId )
            && ( countsOnEgqTm( its.intf ) || its.direction == FlexCounters::IngressVoq_ );
      } );
   }

   bool countsOnEgqTm( IntfId const & intf ) const {
      return useEgqTm( sw.status()->fapRevision( sw.port( intf ).fapId ).majorRev );
   }

   using Queues = std::function<bool( Queue const & )>;

   void forget( Queues const & queues ) {
      std::erase_if( truth, [ & ]( auto const & its ) { return queues( its.first ); } );
   }

   void beginAnew( Queues const & queues ) { // also for who asks for all that there ever was
      forget( queues );
      std::erase_if( stored, [ & ]( auto const & its ) { return queues( its.first ); } );
   }

   Sim::FapRevision const revisions[ 2 ] = { std::array{ Sim::AradB1, Sim::AradPlusA0, Sim::JerichoB0,
                                                Sim::JerichoPlusA1, Sim::QumranAxB0 }[ GetParam() % 5 ],
      std::array{ Sim::Jericho2B0, Sim::Jericho2cA1, Sim::Jericho2cPlusA0, Sim::Qumran2aB1 }[ GetParam() % 4 ] };
   Sim::Switch sw{ 4 };
   Reader reader{ sw.status()->maxFapsInSystem() };
   IntfReader intfReader;
   Shown truth;
   Shown stored; // whatever was cleared; by queue of the interface, 0 to 15
   ShownIntfs intfs;
   std::map<IntfId, U64> denied;
   std::minstd_rand random;
};

TEST_P( QueueRoad, eachPacketIsShownOnce ) {
   start();
   sw.run( quiet );
   U32 counted = 0;
   for( U32 step = 0; step != 30 && !HasFailure(); ++step ) {
      for( U32 bursts = below( 100 ); bursts; --bursts )
         below( 10 ) ? send() : deny();
      check( "traffic" );
      counted += static_cast<U32>( truth.size() );
      auto const all = ports();
      IntfId const some = all.empty() ? IntfId() : all[ below( static_cast<U32>( all.size() ) ) ];
      U32 const slot = 1 + below( 2 );
      if( below( 2 ) )
         sw.stop();
      switch( below( 7 ) ) {
      case 0:
         sw.clear( "all" );
         truth.clear();
         check( "clear all" );
         break;
      case 1:
         sw.clear( some.stringValue() );
         forget( [ & ]( Queue const & queue ) { return queue.intf == some; } );
         check( "clear an interface" );
         break;
      case 2: { // what it has dropped on the way in to others' ports stays
         if( sw.status()->fapNameHas( 2 * slot ) )
            sw.pull( slot );
         else
            sw.card( slot, revisions[ slot - 1 ], 2 ).ports( 6 );
         auto const isOnCard = [ & ]( IntfId const & intf ) {
            return intf.view().starts_with( Vek::format( "Ethernet%u/", slot ) );
         };
         beginAnew( [ & ]( Queue const & queue ) { return isOnCard( queue.intf ); } );
         std::erase_if( intfs, [ & ]( auto const & its ) { return isOnCard( its.first ); } );
         check( "a card comes or goes" );
         break;
      }
      case 3: { // two classes change places, and all egress queues begin anew
         auto const qos = sw.entity<Qos::Status>( "qos/status" );
         U32 const tc = below( 7 );
         auto const queue = qos->tcToTxQueue( tc );
         qos->tcToTxQueueIs( tc, qos->tcToTxQueue( tc + 1 ) );
         qos->tcToTxQueueIs( tc + 1, queue );
         for( auto const & [ fap, revision ] : sw.status()->fapRevision() )
            if( useEgqTm( revision.majorRev ) ) // else classes have counters of their own
               forget( []( Queue const & its ) { return its.direction == FlexCounters::EgressQueue_; } );
         std::erase_if( stored, [ & ]( auto const & its ) {
            return its.first.direction == FlexCounters::EgressQueue_ && ( its.first.tc - tc ) % 8 < 2
               && countsOnEgqTm( its.first.intf );
         } );
         check( "classes move" );
         break;
      }
      case 4:
         if( !some.view().empty() )
            moveQueues( some );
         check( "ports change places" );
         break;
      default:
         sw.kill( below( 30 ) );
         check( "restart" );
      }
   }
   EXPECT_GT( counted, 100u );
}

INSTANTIATE_TEST_SUITE_P( Families, QueueRoad, testing::Range( 0u, 20u ) );

} // namespace
