// Whoever follows the maps of ports looks only at those that have changed, or at all of them if a slot is told, too. So two
// switches live the same life, and one tells of a slot each time. They end alike, whatever happens to ports, names, queues
// and classes.

#include "agent/AgentFactory.h"
#include "features/CounterTables.h"
#include "flexcounters/FlexCounters.h"
#include "interface/Interfaces.h"
#include "interface/QueueCounter.h"
#include "kora/Config.h"
#include "koracounters/VoqCounters.h"
#include "plinx/Mem.h"
#include "queue/QueueCountersTables.h"
#include "queue/QueueStore.h"
#include "sim/Queues.h"
#include "tests/road/Seeds.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

using Hardware::Kora::FapId;
using Hardware::Kora::Status;
using Hardware::Kora::SystemPhyPortId;
using KoraTm::TmMapping;
using Nelto::IntfId;

// The course of a life hangs on its seed alone. Both the events and the traffic are drawn from
// random_, and tellSlot() draws nothing, so two lives with the same seed go through the same steps
// whether they tell of a slot or not. step() changes something and then sends traffic, run() lets
// time pass, and seen() turns what is shown into text that can be compared across processes.
class Life {
 public:
   using Seen = std::set<Vek::String>;

   Life( U32 seed, bool tellsSlot ) : seed_( seed ), tellsSlot_( tellsSlot ), random_( seed ) {
      for( Sim::FapRevision const revision : revisions_ )
         sw_.supports( revision );
      for( U32 const slot : { 1, 2 } )
         sw_.card( slot, revisions_[ slot - 1 ], 2 ).ports( 4 );
      start();
   }

   // Traffic follows the event, so it meets the ports as the event has left them. The returned
   // text only names the step in the output.
   Vek::String step() {
      Vek::String const event = change();
      queues_.send( 40 );
      deny();
      return event;
   }

   void run( Vek::Seconds duration ) { sw_.run( duration ); }

   // The lines go into a set, so the order in which the tables list their entries doesn't matter
   // when two lives are compared.
   Seen seen() {
      Seen all;
      auto const tables =
         KoraCounters::mountQueueCountersTables( sw_.status(), Vek::make<Keldo::EntityManager>(), false );
      auto const add = [ & ]( char const * what, auto const & its ) {
         all.insert( Vek::format( "%s %s", what, Vek::text( its ) ) );
      };
      // A queue's counts are the sum over the memories of its table. The version is set to 0 on a
      // copy, since it may differ between two lives that show the same counts.
      auto const addQueues = [ & ]( char const * what, auto const & map, auto const & mems ) {
         for( auto its : map ) {
            KoraCounters::QueueBlock counts{};
            for( auto const & [ fap, mem ] : mems )
               KoraCounters::operator+=( counts, mem->queueCounter().ofQueue( its.index ) );
            its.version = 0;
            all.insert( Vek::format( "%s %s %s", what, Vek::text( its ), Vek::text( counts ) ) );
         }
      };
      addQueues(
         "in", tables->ingressVoqCountersCurrentTable()->ingressVoqCountersMap(), tables->ingressCurrentMem() );
      addQueues( "in before", tables->ingressVoqCountersSnapshotTable()->ingressVoqCountersMap(),
         tables->ingressSnapshotMem() );
      addQueues(
         "out", tables->egressQueueCountersCurrentTable()->egressQueueCountersMap(), tables->egressCurrentMem() );
      addQueues( "out before", tables->egressQueueCountersSnapshotTable()->egressQueueCountersMap(),
         tables->egressSnapshotMem() );
      auto const handled = sw_.entity<KoraCounters::VoqCounters::Status>( "hardware/kora/counter/voq/status" );
      auto const addTimes = [ & ]( char const * what, auto const & times ) {
         for( auto const & [ intf, time ] : times )
            all.insert( Vek::format( "%s %s since %.3f", what, intf, time ) );
      };
      addTimes( "sub-interface", handled->subIntfHandledGenIdTime() );
      addTimes( "in", handled->ingressIntfHandledGenIdTime() );
      addTimes( "out", handled->egressIntfHandledGenIdTime() );
      for( auto const & its :
         sw_.entity<Hardware::Kora::Counters::Status>( "hardware/kora/counter/intf/status" )->qualifiedIntf() )
         add( "cleared port", its.second );
      // Denied packets and queue counters are looked up only for interfaces that have a port id
      // now. An interface without an entry in a table adds no line, rather than a line of zeros.
      for( auto const & [ intf, id ] : sw_.status()->systemPhyPortId() ) {
         if( auto const its = denied_.lookup( intf ) )
            add( "denied", *its );
         if( auto const its = ofIntfs_.lookup( intf ) )
            for( U32 queue = 0; queue != 16; ++queue ) {
               auto const & counts = std::as_const( its->intfQueueStat )[ queue ];
               all.insert( Vek::format( "queue %u of %s: %llu %llu", queue, intf, counts.pkts, counts.pktsDropped ) );
            }
      }
      return all;
   }

 private:
   using Ports = std::vector<std::pair<IntfId, SystemPhyPortId>>;

   // The limit must not be 0. Each call moves random_ on, so a call that depended on tellsSlot_
   // would make the two lives part ways.
   U32 below( U32 limit ) { return static_cast<U32>( random_() % limit ); }

   void start() { sw_.start( KoraCounters::agentFactory ); }

   // Returns copies, so that callers can rename or delete the ports while they hold the list.
   // Sub-interfaces are left out, as are names that the switch has no port for.
   Ports ports() const {
      Ports all;
      for( auto const & [ intf, id ] : status_->systemPhyPortId() )
         if( sw_.hasPort( intf ) && !Nelto::SubIntfId::isSubIntfId( intf ) )
            all.push_back( { intf, id } );
      return all;
   }

   // About half of the ports get 1 to 9 denied packets. Each port has its own queue below
   // AclDropPerPort, by its number modulo 64: port 70 has the queue baseVoq + 6. Each queue has
   // two entries, and the odd one, 2 * voq + 1, is for what is dropped.
   void deny() {
      for( auto const & [ intf, id ] : ports() ) {
         KoraTm::PortTmMap const port = tm_->portTmMap( id );
         U32 const voq = sw_.port( "AclDropPerPort" ).baseVoq + port.fapPortId % 64;
         if( below( 2 ) )
            sw_.count( FlexCounters::IngressVoq_, port.fapId, port.coreId, 2 * voq + 1, { 1 + below( 9 ), 64 } );
      }
   }

   // Called when either map becomes valid or invalid, or gets a new version. It must not draw from
   // random_.
   void tellSlot() {
      if( !tellsSlot_ )
         return;
      Hardware::Kora::SlotInfo spare;
      spare.slotId = "spare";
      // A new number each time, so that the entry differs from the one before and counts as a
      // change.
      spare.numChips = ++touches_;
      status_->slotInfoIs( "Spare", spare );
   }

   // Some maps are ready before others, and for a while.
   void change( std::function<void()> const & body ) {
      // Two times out of three only the body is run. Otherwise one of the two maps is made valid
      // ahead of the other while the change is still going on, and half of those times both are
      // taken back and the body is run again. So each body must bear being run twice.
      sw_.change( [ & ] {
         body();
         if( below( 3 ) )
            return;
         queues_.send( 10 );
         run( below( 7 ) );
         if( below( 2 ) ) {
            status_->portMapValidIs( true );
            status_->portMapVersionNumberInc( 1 );
         } else {
            tm_->tmMapValidIs( true );
            tm_->tmMapVersionNumberInc( 1 );
         }
         run( below( 7 ) );
         if( below( 2 ) ) {
            status_->portMapValidIs( false );
            tm_->tmMapValidIs( false );
            body();
         }
      } );
   }

   // A name is kept in several places: the queues' map of the port, both directions between name
   // and id, the port map and each of the port's queues. They have to agree in the end. The time
   // of the mapping is renewed only half of the time, so that a new name comes with and without
   // it.
   void nameIs( SystemPhyPortId id, IntfId const & intf ) {
      KoraTm::PortTmMap port = tm_->portTmMap( id );
      port.intfId = intf;
      if( below( 2 ) )
         port.genTime = sw_.moment();
      tm_->portTmMapIs( id, port );
      status_->intfIdIs( id, intf );
      status_->systemPhyPortIdIs( intf, id );
      status_->portMapToIntfIdIs( status_->portMap( id ), intf );
      for( U32 voq = 0; voq != port.numVoqs; ++voq )
         tm_->voqMapIs( port.baseVoq + voq, { intf, static_cast<U8>( voq ), true } );
   }

   // The id and the port's map are copied first, as the deletions below take away what leads to
   // the queues.
   void removeSubIntf( IntfId const & intf ) {
      SystemPhyPortId const id = status_->systemPhyPortId( intf );
      KoraTm::PortTmMap const port = tm_->portTmMap( id );
      status_->systemPhyPortIdDel( intf );
      status_->intfIdDel( id );
      tm_->portTmMapDel( id );
      for( U32 voq = 0; voq != port.numVoqs; ++voq )
         tm_->voqMapDel( port.baseVoq + voq );
   }

   // Up to 7 seconds, and one time in four the agent is restarted too, so that it finds the state
   // halfway through an event.
   void rest() {
      run( below( 8 ) );
      if( !below( 4 ) ) {
         sw_.stop();
         start();
      }
   }

   // Slot and kind are drawn before anything else. The result describes the event, and is empty if
   // there was nothing to do.
   Vek::String change() {
      U32 const slot = 1 + below( 2 );
      U32 const kind = below( 16 );
      Ports const all = ports();
      // The chip 2 * slot tells whether the card is there. A missing card comes back as soon as
      // its slot is drawn, whatever the kind. One that is there is pulled half of the times that
      // kind is 0, and the other half goes on to the restart below.
      if( !status_->fapNameHas( 2 * slot ) || ( kind == 0 && below( 2 ) ) ) {
         if( status_->fapNameHas( 2 * slot ) )
            sw_.pull( slot );
         else
            sw_.card( slot, revisions_[ slot - 1 ], 2 ).ports( 4 );
         return Vek::format( "card %u comes or goes", slot );
      }
      if( all.empty() )
         return "";
      // Both may be the same port. Then the exchange of names below leaves the names as they were.
      auto const & [ intf, id ] = all[ below( static_cast<U32>( all.size() ) ) ];
      auto const & [ other, otherId ] = all[ below( static_cast<U32>( all.size() ) ) ];
      switch( kind ) {
      case 0:
      case 1:
         sw_.stop();
         start();
         return "restart";
      case 2:
         sw_.card( slot ).ports( 1 );
         return "another port";
      case 3:
      case 4: {
         IntfId const sub = Vek::format( "%s.%u", intf, 1 + below( 3 ) );
         if( !status_->systemPhyPortIdHas( sub ) )
            sw_.subIntf( sub );
         else
            change( [ & ] {
               // The body may run a second time, when the sub-interface is already gone.
               if( status_->systemPhyPortIdHas( sub ) )
                  removeSubIntf( sub );
            } );
         return "sub-interface " + sub.stringValue();
      }
      case 5:
         sw_.move( intf );
         return "moves " + intf.stringValue();
      case 6:
         change( [ & ] {
            nameIs( id, other );
            nameIs( otherId, intf );
         } );
         return Vek::format( "%s and %s change names", intf, other );
      case 7:
         return queues_.changeClasses();
      case 8:
         return queues_.change();
      case 9: { // the classes' queues are worked out anew, and a port map comes meanwhile
         auto const classes =
            sw_.entity<KoraCounters::TrafficClassMapping>( "hardware/kora/counter/trafficClassMapping" );
         classes->mappingValidIs( false );
         sw_.move( intf );
         // These numbers begin at 11 and only grow, so they don't meet .1 to .3, which the other
         // events use.
         if( below( 2 ) )
            sw_.subIntf( Vek::format( "%s.%u", intf, 10 + ++subs_ ) );
         classes->mappingValidIs( true );
         classes->mappingVersionNumberInc( 1 );
         return "classes take their time, and moves " + intf.stringValue();
      }
      case 10: // newly mapped where it was
         change( [ & ] {
            KoraTm::PortTmMap port = tm_->portTmMap( id );
            port.genTime = sw_.moment();
            // The number of pairs goes into both maps, which have to tell the same.
            port.numQPairs = below( 2 ) ? 8 : 2;
            tm_->portTmMapIs( id, port );
            status_->numQPairsIs( id, port.numQPairs );
         } );
         return "anew " + intf.stringValue();
      case 11: { // the queues' map alone
         // No change() here: the port map stays valid throughout, and only the queues' map is
         // withdrawn and gets a new version.
         tm_->tmMapValidIs( false );
         KoraTm::PortTmMap port = tm_->portTmMap( id );
         port.genTime = sw_.moment();
         tm_->portTmMapIs( id, port );
         tm_->tmMapValidIs( true );
         tm_->tmMapVersionNumberInc( 1 );
         return "queues anew " + intf.stringValue();
      }
      // The port returns with the same id and the same time of mapping. Meanwhile its id may or
      // may not still lead to its name, and the agent may be restarted.
      case 12: { // gone for a while
         KoraTm::PortTmMap const port = tm_->portTmMap( id );
         sw_.change( [ & ] {
            tm_->portTmMapDel( id );
            status_->systemPhyPortIdDel( intf );
            if( below( 2 ) )
               status_->intfIdDel( id );
         } );
         rest();
         sw_.change( [ & ] {
            tm_->portTmMapIs( id, port );
            status_->intfIdIs( id, intf );
            status_->systemPhyPortIdIs( intf, id );
         } );
         return "gone for a while: " + intf.stringValue();
      }
      case 13: {
         FapId const fap = tm_->portTmMap( id ).fapId;
         auto const its = tm_->fapTmMap( fap );
         tm_->fapTmMapDel( fap );
         // The chip's entry is deleted outside of a change, and an empty change follows. The same
         // is done when the entry is back.
         sw_.change( [] {} );
         rest();
         tm_->fapTmMapIs( fap, its );
         sw_.change( [] {} );
         return Vek::format( "chip %u told anew", fap );
      }
      case 14: { // a sub-interface changes its port
         IntfId const sub = Vek::format( "%s.%u", intf, 1 + below( 3 ) );
         if( !status_->systemPhyPortIdHas( sub ) )
            sw_.subIntf( sub );
         rest();
         SystemPhyPortId const from = status_->systemPhyPortId( sub );
         KoraTm::PortTmMap const its = tm_->portTmMap( from );
         // Only the id changes, while the queues in its go along. An id of 1234 becomes 1134, and
         // the next time 1034. If the new id is taken, nothing is moved.
         SystemPhyPortId const to = from - 100;
         if( tm_->portTmMapHas( to ) )
            return "";
         change( [ & ] {
            tm_->portTmMapDel( from );
            status_->intfIdDel( from );
            tm_->portTmMapIs( to, its );
            status_->intfIdIs( to, sub );
            status_->systemPhyPortIdIs( sub, to );
         } );
         return "another port for " + sub.stringValue();
      }
      // Kind 15. The same slot information returns after 0 to 2 seconds, so the card is not a new
      // one.
      default: {
         auto const info = status_->slotInfo( Vek::format( "Linecard%u", slot ) );
         status_->slotInfoDel( Vek::format( "Linecard%u", slot ) );
         sw_.change( [] {} );
         run( below( 3 ) );
         status_->slotInfoIs( Vek::format( "Linecard%u", slot ), info );
         sw_.change( [] {} );
         return "slot told anew";
      }
      }
   }

   U32 const seed_;
   bool const tellsSlot_;
   U32 touches_ = 0, subs_ = 0;
   std::minstd_rand random_;
   // Relies on seed_, which must therefore be declared earlier. As 3 and 2 have no common divisor,
   // six seeds in a row give all six pairs; seed 4 gives JerichoB0 and Jericho2B0.
   Sim::FapRevision const revisions_[ 2 ] = { std::array{ Sim::AradB1, Sim::JerichoB0, Sim::QumranAxB0 }[ seed_ % 3 ],
      std::array{ Sim::Jericho2B0, Sim::Jericho2cA1 }[ seed_ % 2 ] };
   Sim::Switch sw_{ 4 };
   Sim::Queues queues_{ sw_, seed_ };
   Plinx::TableReader<IntfId, Plinx::Interface::DropCounter> denied_{ Mem::root(),
      "interface/status/counter/acldrop/KoraCounters/counter" };
   Plinx::TableReader<IntfId, Interface::QueueCounter::IntfQueueCounter> ofIntfs_{ Mem::root(),
      "counters/queue/KoraCounters/current/intfQueueCounter" };
   // The watches come after sw_, so they are gone before the switch is. And tm_ comes after
   // status_, because tellSlot() writes through status_.
   Vek::Watch<Hardware::Kora::Status> const status_{ sw_.status(), this,
      { { Hardware::Kora::Status::portMapValidAttr, &Life::tellSlot },
         { Hardware::Kora::Status::portMapVersionNumberAttr, &Life::tellSlot } } };
   Vek::Watch<TmMapping> const tm_{ sw_.entity<TmMapping>( "hardware/kora/tm/mapping" ), this,
      { { TmMapping::tmMapValidAttr, &Life::tellSlot }, { TmMapping::tmMapVersionNumberAttr, &Life::tellSlot } } };
};

using Lives = std::vector<Vek::String>; // what was seen after each step

// Looks twice after each step: after one second, when much may be on its way, and again after a
// quiet time. Each look begins with a line that starts with "step", which no line from seen()
// does. The test relies on that to find its place.
Lives live( U32 seed, bool tellsSlot ) {
   Life life( seed, tellsSlot );
   Lives all;
   for( U32 step = 0; step != 25; ++step ) {
      Vek::String const event = life.step();
      for( Vek::Seconds const duration : { 1.0, Sim::Traffic::quiet } ) {
         life.run( duration );
         all.push_back( Vek::format( "step %u, %s, after %us", step, event, static_cast<U32>( duration ) ) );
         for( Vek::String const & its : life.seen() )
            all.push_back( its );
      }
   }
   return all;
}

// In a process of its own, whose clock begins where this one's does.
Lives liveElsewhere( U32 seed, bool tellsSlot ) {
   int ends[ 2 ];
   VEK_ASSERT( !pipe( ends ) );
   // The child gathers all its lines before it writes the first. If live() throws, the parent gets
   // none, and the test fails by the number of lines.
   if( !fork() ) {
      FILE * const out = fdopen( ends[ 1 ], "w" );
      try {
         for( Vek::String const & line : live( seed, tellsSlot ) )
            fprintf( out, "%s\n", line.c_str() );
      } catch( std::exception const & e ) {
         fprintf( stderr, "%s\n", e.what() );
      }
      // Flushes the lines, which _exit() doesn't do. _exit() in turn keeps the child from running
      // the exit handlers that it has inherited from the test process.
      fclose( out );
      _exit( 0 );
   }
   // As long as this process held the writing end too, reading would not come to an end.
   close( ends[ 1 ] );
   Lives all;
   std::ifstream in( Vek::format( "/proc/self/fd/%d", ends[ 0 ] ) );
   for( std::string line; std::getline( in, line ); )
      all.push_back( line );
   close( ends[ 0 ] );
   // Only after reading to the end. A child with more lines than the pipe holds would otherwise
   // wait for its reader, and the reader for the child.
   wait( nullptr );
   return all;
}

struct MapsRoad : testing::TestWithParam<U32> {};

TEST_P( MapsRoad, whatHasChangedIsAllThatMatters ) {
   Lives const all = liveElsewhere( GetParam(), true ), some = liveElsewhere( GetParam(), false );
   // The headings alone are 25 * 2 = 50 lines, so more than that means that something was seen.
   ASSERT_GT( all.size(), 50u );
   Vek::String step;
   for( std::size_t line = 0; line != all.size(); ++line ) {
      if( all[ line ].starts_with( "step" ) )
         step = all[ line ];
      // Guards the index below, in case the life that tells no slot has shown fewer lines.
      ASSERT_LT( line, some.size() );
      ASSERT_EQ( some[ line ], all[ line ] ) << step;
   }
}

INSTANTIATE_TEST_SUITE_P( Seeds, MapsRoad, seeds( 4 ) );

} // namespace
