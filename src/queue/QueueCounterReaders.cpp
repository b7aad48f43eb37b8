// CounterEngineAccessor's readers and writers of queues, from the tables that the queue-counter feature fills. These
// tell which queues there are, also while ports are being mapped anew.

#include "base/AgentTrace.h"
#include "flitlogger/Flitlogger.h"
#include "kora/Presence.h"
#include "queue/CounterEngineAccessor.h"
#include "queue/LagQueueTable.h"
#include "queue/QueueIndex.h"
#include "vek/Env.h"

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::FapId;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::VoqOffset;
using Nelto::IntfId;

namespace {

// The counts of one queue, which begin at that slot.
template<class Counter, class Slots>
void add( Counter & counter, Slots & slots, U32 first, QueueBlock const & counts ) {
   // Adds rather than sets, to the totals and to the queue's own four slots, since the same queue
   // may be told once for each core. The totals thus stay the sums over the slots.
   counter.pktEnqTc += counts[ 0 ];
   counter.byteEnqTc += counts[ 1 ];
   counter.pktDropTc += counts[ 2 ];
   counter.byteDropTc += counts[ 3 ];
   for( U32 word = 0; word != counts.size(); ++word )
      slots[ first + word ] += counts[ word ];
}

template<class Slots>
QueueBlock blockAt( Slots const & slots, U32 first ) {
   // The same order as in add(): with first = 8, slots 8 and 9 are the packets and bytes let in,
   // 10 and 11 those dropped.
   return { slots[ first ], slots[ first + 1 ], slots[ first + 2 ], slots[ first + 3 ] };
}

void traceMissing( char const * writer, auto const & key ) {
   // A write to a queue that isn't there ends here: the caller isn't told, and only the trace
   // shows it.
   VEK_TRACE( agentTrace, 8, writer, " there is no queue ", key );
}

} // namespace

// FAPs that have it, and those that had it: what they have counted may not have gone to the sum of all that are gone. One
// whose cores nobody tells may have any, once the agent has known it. Others' memory isn't looked at, which would take memory.
CounterEngineAccessor::Faps CounterEngineAccessor::fapsWithCore( FapId fapId, U32 core ) const {
   // With two cores known, the FAP has cores 0 and 1. With none known, it passes for whatever core
   // is asked, provided that egressWays_ has an entry other than 0 for it.
   auto const has = [ & ]( U32 fap ) {
      U32 const cores = numCoresForFap( koraStatus_, fap );
      return cores ? core < cores : egressWays_[ fap ] != 0;
   };
   Faps faps;
   // myFap() in the key stands for all FAPs, another number for just that one. The list is in
   // ascending order, and writeEgress() relies on its front being the same FAP for the queues of a
   // core.
   for( U32 fap = 0; fap != numFapsForCounters_; ++fap )
      if( ( fapId == fap || fapId == FapId::myFap() ) && has( fap ) )
         faps.push_back( fap );
   return faps;
}

CounterEngineAccessor::Faps CounterEngineAccessor::presentFaps( Faps faps ) const {
   // For the writers only. Readers keep the FAPs that have left, or their counts could be missing
   // from the sum.
   std::erase_if( faps, [ this ]( U32 fap ) { return hasLeft( *koraStatus_, fap ); } );
   return faps;
}

// ---- On the way in ----

// Tells the counts of each queue, which are numbered on each core.
template<class Use>
void CounterEngineAccessor::forEachVoq( IngressCounterKey const & key, bool sinceClear, Use const & use ) const {
   VEK_TRACE( agentTrace, 1, "getIngressCounter fapId: ", key.fapId, " intfId: ", key.intfId,
      " voqOffset: ", key.voqOffset, " subtractSnapshot: ", sinceClear );
   FLIT( defaultFlitloggerHandle, "getIngressCounter", " fapId ", key.fapId, " intfId ", key.intfId, " voqOffset ",
      key.voqOffset, " subtractSnapshot ", sinceClear );
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "getIngressCounter" );
   // A core number from all() on means all cores. A single queue is told to the callback as number
   // 0, whatever its offset, because the callback gets the distance from first.
   bool const allCores = key.coreId >= LocalCoreId::all(), allQueues = key.voqOffset == VoqOffset::all();
   U32 const first = allQueues ? 0 : key.voqOffset.value();
   if( isNonSubIntfPortChannelIntfId( key.intfId ) ) {
      VEK_TRACE( agentTrace, 3, "getIngressLagCounter intfId: ", key.intfId );
      // The counts of port-channels are kept by interface and class alone, so a key that names one
      // FAP or one core can't be answered. The caller must ask for all of both.
      VEK_ASSERT( key.fapId == FapId::myFap() );
      VEK_ASSERT( allCores );
      // Offset 3 runs for class 3 only, all() runs through the traffic classes. A class without an
      // entry is told with zeros, unlike below, where a missing queue ends the loop.
      for( U32 tc = first; tc != ( allQueues ? trafficClasses : first + 1 ); ++tc )
         use( tc - first,
            ingressLagQueues( *queueCountersTables_ ).read( { key.intfId, static_cast<U8>( tc ) }, sinceClear ) );
      return;
   }
   for( U32 core = 0; core != koraStatus_->maxNumCoresPerFap(); ++core ) {
      if( !allCores && key.coreId != core )
         continue;
      // Looked up anew for each core, because FAPs may differ in how many cores they have.
      Faps const faps = fapsWithCore( key.fapId, core );
      // How many queues an interface has isn't known here, so with all queues the loop goes on
      // until the first one that can't be read. Queues must therefore be numbered without gaps.
      // The break ends this core only, and the next one starts from the first queue again.
      for( U32 voq = first; allQueues ? voq != VoqOffset::all() : voq == first; ++voq ) {
         auto const counts = ingressQueues_.read( { core, key.intfId, static_cast<U8>( voq ) }, faps, sinceClear );
         if( !counts )
            break;
         VEK_TRACE( agentTrace, 9, "getIngressCounter", " intfId: ", key.intfId, " coreId: ", core,
            " voqOffset: ", voq, " countEnq: ", ( *counts )[ 0 ], " countEnqBytes: ", ( *counts )[ 1 ],
            " countDrop: ", ( *counts )[ 2 ], " countDropBytes: ", ( *counts )[ 3 ] );
         use( voq - first, *counts );
      }
   }
}

IngressCounter CounterEngineAccessor::readIngress( IngressCounterKey const & key, bool sinceClear ) const {
   VEK_TRACE( agentTrace, 1, sinceClear ? "ingressCounter" : "rawIngressCounter", " called with fapId ", key.fapId,
      " core ", key.coreId, sinceClear ? " intfId " : " ", key.intfId, " voqOffset ", key.voqOffset );
   QueueBlock sum{};
   // The queue number is ignored: all cores and queues that the key covers go into one sum, which
   // stays zero if there are none.
   forEachVoq( key, sinceClear, [ & ]( U32, QueueBlock const & counts ) { sum += counts; } );
   return { sum[ 0 ], sum[ 1 ], sum[ 2 ], sum[ 3 ] };
}

IngressCounter CounterEngineAccessor::ingressCounter( IngressCounterKey const & key ) const {
   // True subtracts what was there at the last clear; the raw reader passes false and gets the
   // full totals.
   return readIngress( key, true );
}

IngressCounter CounterEngineAccessor::rawIngressCounter( IngressCounterKey const & key ) const {
   return readIngress( key, false );
}

IngressCounter CounterEngineAccessor::voqCounter( IngressCounterKey const & key ) const {
   // Whatever voqOffset the key has is replaced by 0, so this reads the first queue alone, or
   // class 0 of a port-channel.
   return readIngress( { key.fapId, key.coreId, key.intfId, 0 }, true );
}

IngressCounter CounterEngineAccessor::rawVoqCounter( IngressCounterKey const & key ) const {
   return readIngress( { key.fapId, key.coreId, key.intfId, 0 }, false );
}

IngressTcCounter CounterEngineAccessor::ingressTcCounter(
   FapId fapId, LocalCoreId coreId, IntfId const & intfId ) const {
   IngressTcCounter counter;
   // Queue 3 fills slots 12 to 15. The 320 slots hold 80 queues, and the index raises
   // RangeException for one beyond them. Cores add up, since each tells its queues from 0 on.
   forEachVoq( { fapId, coreId, intfId, VoqOffset::all() }, true,
      [ & ]( U32 queue, QueueBlock const & counts ) { add( counter, counter.tcCounter, 4 * queue, counts ); } );
   return counter;
}

void CounterEngineAccessor::writeIngress(
   IngressCounterKey const & key, IngressCounter const & value, bool sinceClear ) {
   // Counts are set from outside only in simulation; elsewhere they come from the hardware.
   VEK_ASSERT( inSimulation() );
   QueueBlock const counts{ value.pktEnq, value.byteEnq, value.pktDrop, value.byteDrop };
   bool const allQueues = key.voqOffset == VoqOffset::all();
   U32 const first = allQueues ? 0 : key.voqOffset.value();
   if( isNonSubIntfPortChannelIntfId( key.intfId ) ) {
      // With sinceClear, the snapshot is added to the value before it is stored as the total: at a
      // snapshot of 100, writing 5 stores 105, and ingressCounter() reads 5 again. Without it, the
      // total becomes 5.
      if( !ingressLagQueues( *queueCountersTables_ )
              .countsAre( { key.intfId, static_cast<U8>( first ) }, counts, sinceClear ) )
         traceMissing( "ingressLagCounterIs", key );
      return;
   }
   // Each core, FAP and queue that the key covers gets the whole value, not a share of it. FAPs
   // that have left are passed over.
   for( U32 core = 0; core != koraStatus_->maxNumCoresPerFap(); ++core )
      if( key.coreId == core || key.coreId >= LocalCoreId::all() )
         for( U32 const fap : presentFaps( fapsWithCore( key.fapId, core ) ) )
            for( U32 voq = first; voq != ( allQueues ? trafficClasses : first + 1 ); ++voq )
               if( !ingressQueues_.countsAre(
                      { core, key.intfId, static_cast<U8>( voq ) }, fap, counts, sinceClear ) )
                  traceMissing( "ingressCounterByVoqIndexIs", key );
}

void CounterEngineAccessor::ingressCounterIs( IngressCounterKey const & key, IngressCounter const & value ) {
   writeIngress( key, value, true );
}

void CounterEngineAccessor::rawIngressCounterIs( IngressCounterKey const & key, IngressCounter const & value ) {
   writeIngress( key, value, false );
}

void CounterEngineAccessor::voqCounterIs( IngressCounterKey const & key, IngressCounter const & value ) {
   // Queue 0 as in voqCounter(), so that both mean the same queue.
   writeIngress( { key.fapId, key.coreId, key.intfId, 0 }, value, true );
}

void CounterEngineAccessor::rawVoqCounterIs( IngressCounterKey const & key, IngressCounter const & value ) {
   writeIngress( { key.fapId, key.coreId, key.intfId, 0 }, value, false );
}

// ---- On the way out ----

// Tells each queue's key, the slot where its counts begin, and the FAPs that count it.
template<class Counter, class Use>
void CounterEngineAccessor::forEachEgressQueue( EgressCounterKey const & key, Use const & use ) const {
   // The type of the counter decides which FAPs are asked and how a slot is laid out: without a
   // traffic manager it has two bits for the drop precedence, with one it has none.
   constexpr bool byTm = std::same_as<Counter, EgressTmCounter>;
   using Slot = std::conditional_t<byTm, EgressTmCounterIndex, EgressCounterIndex>;
   char const * const reader = byTm ? "getEgressTmCounter" : "getEgressCounter";
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, reader );
   // An interface without an egress index has no queues to tell, so readers return a new counter
   // and writers change nothing.
   auto const port = getEgressIndex( koraStatus_, tmMapping_, key.intfId, 0, egressPortOnly_ );
   if( !port )
      return;
   for( U32 core = 0; core != koraStatus_->maxNumCoresPerFap(); ++core ) {
      if( port->coreId != core && port->coreId != LocalCoreId::all() )
         continue;
      Faps faps = fapsWithCore( port->fapId, core );
      // A FAP counts in one of two ways, and only those that count in the way asked for stay. A
      // known way decides: 2 fits EgressTmCounter, 1 fits EgressCounter. With 0, the chip's
      // revision decides, and a FAP whose major revision is 0 stays in both cases.
      std::erase_if( faps, [ & ]( U32 fap ) {
         U64 const way = egressWays_[ fap ]; // as the agent has it, whatever others tell just now
         auto const major = koraStatus_->fapRevision( fap ).majorRev;
         if( way ? way == ( byTm ? 2 : 1 ) : !major || useEgqTm( major ) == byTm )
            return false;
         VEK_TRACE(
            agentTrace, 3, reader, " skipping fap ", fap, byTm ? " since doesn't use egqTm" : " since uses egqTm" );
         return true;
      } );
      // Steps by four, as a queue has four slots in a row: 16 queues with a traffic manager, 64
      // without. If no FAP is left, this core tells nothing.
      for( U32 first = 0; !faps.empty() && first <= Slot::bounds.max; first += 4 ) {
         // The bits of the first slot name the queue. With a traffic manager, 44 is class 5 and
         // destination class 1; without one, it is class 1, drop precedence 1 and destination
         // class 1.
         Slot const slot = first;
         TrafficClass const tc = slot.tc();
         bool const ambiguous = byTm && isAmbiguousTc( tc, port->numQPairs, trafficClassMapping_ );
         // Classes that share a counter, such as 1 and 5, lead to the same queue. When all are
         // asked for, only the lower one is told, or the shared counts would be added twice. When
         // class 5 alone is asked for, it is told, at its own slots.
         if( key.tc == TrafficClass::all ? ambiguous && tc >= 4 : key.tc != tc )
            continue;
         // With a traffic manager, one queue covers all four drop precedences. Otherwise each has
         // its own, and the bitmap a single bit: precedence 2 gives 4.
         U8 dpBitmap = 0x0f;
         if constexpr( !byTm )
            dpBitmap = static_cast<U8>( 1 << slot.dropPrecedence() );
         use( EgressQueueKey{ port->fapId, core, key.intfId, tcBitmap( tc, ambiguous ), dpBitmap,
                 slot.destinationClass() },
            slot, faps );
      }
   }
}

template<class Counter>
Counter CounterEngineAccessor::readEgress( EgressCounterKey const & key, bool sinceClear ) const {
   char const * const reader = std::same_as<Counter, EgressTmCounter> ? "getEgressTmCounter" : "getEgressCounter";
   VEK_TRACE( agentTrace, 1, reader, " called with ", key.intfId, " subtractSnapshot: ", sinceClear );
   FLIT( defaultFlitloggerHandle, reader, " intfId ", key.intfId, " subtractSnapshot ", sinceClear );
   Counter counter;
   // More than one bit in tcBitmap means shared classes. Their two low bits are noted before the
   // counts are read, so also for a queue that turns out to be missing, which then adds zeros.
   forEachEgressQueue<Counter>( key, [ & ]( EgressQueueKey const & queue, auto slot, Faps const & faps ) {
      if constexpr( std::same_as<Counter, EgressTmCounter> )
         if( !std::has_single_bit( queue.tcBitmap ) )
            counter.tcLsbOfAmbiguousTcs.insert( static_cast<U8>( slot.tc() & 3 ) );
      QueueBlock const counts = egressQueues_.read( queue, faps, sinceClear ).value_or( QueueBlock() );
      VEK_TRACE( agentTrace, 9, reader, " egressQueueKey: ", queue, " countEnq: ", counts[ 0 ],
         " countEnqBytes: ", counts[ 1 ], " countDrop: ", counts[ 2 ], " countDropBytes: ", counts[ 3 ] );
      add( counter, counter.qCounter, slot, counts );
   } );
   return counter;
}

// Of a local port, the first FAP and core get it all.
template<class Counter>
void CounterEngineAccessor::writeEgress( EgressCounterKey const & key, Counter const & value, bool sinceClear ) {
   VEK_ASSERT( inSimulation() );
   // Null until the first queue is told, then that queue's core. Queues on other cores are left
   // out, because a read adds up the cores and would give the value once for each.
   LocalCoreId core;
   forEachEgressQueue<Counter>( key, [ & ]( EgressQueueKey const & queue, auto slot, Faps const & all ) {
      Faps const faps = presentFaps( all );
      if( core.isNull() )
         core = queue.coreId;
      if( queue.coreId != core || faps.empty() )
         return;
      // Only the slots of the value are used; its four totals are ignored, as reading makes them
      // anew from the slots.
      QueueBlock counts = blockAt( value.qCounter, slot );
      // Here the value is added to what the FAP has counted so far: 7 written on top of 100 makes
      // 107. That total is read without subtracting the snapshot.
      if constexpr( std::same_as<Counter, EgressTmCounter> )
         counts += egressQueues_.read( queue, { faps.front() }, false ).value_or( QueueBlock() );
      if( !egressQueues_.countsAre( queue, faps.front(), counts, sinceClear ) )
         traceMissing( "egressCounterByIndexIs", queue );
   } );
}

EgressCounter CounterEngineAccessor::egressCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "egressCounter", " called with ", key.intfId, " ", key.tc );
   return readEgress<EgressCounter>( key, true );
}

EgressCounter CounterEngineAccessor::rawEgressCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "rawEgressCounter", " called with ", key.intfId, " ", key.tc );
   return readEgress<EgressCounter>( key, false );
}

void CounterEngineAccessor::egressCounterIs( EgressCounterKey const & key, EgressCounter const & value ) {
   writeEgress( key, value, true );
}

void CounterEngineAccessor::rawEgressCounterIs( EgressCounterKey const & key, EgressCounter const & value ) {
   writeEgress( key, value, false );
}

EgressTmCounter CounterEngineAccessor::egressTmCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "egressTmCounter", " called with ", key.intfId, " ", key.tc );
   return readEgress<EgressTmCounter>( key, true );
}

EgressTmCounter CounterEngineAccessor::rawEgressTmCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "rawEgressTmCounter", " called with ", key.intfId, " ", key.tc );
   return readEgress<EgressTmCounter>( key, false );
}

void CounterEngineAccessor::egressTmCounterIs( EgressCounterKey const & key, EgressTmCounter const & value ) {
   // False here as well: writeEgress() already starts from the full total, which includes the
   // counts up to the last clear.
   writeEgress( key, value, false );
}

void CounterEngineAccessor::rawEgressTmCounterIs( EgressCounterKey const & key, EgressTmCounter const & value ) {
   writeEgress( key, value, false );
}

// ---- Port-channels, on the way out ----

// Classes from 8 on stand for two that share a counter, which only a traffic manager makes. There are four of them.
template<class Use>
void CounterEngineAccessor::forEachLagQueue( EgressCounterKey const & key, Use const & use ) const {
   bool const byTm = chassisSupportsEgqTmQueueCounters( koraStatus_ );
   // The upper half of the slots, from 64 on, is for the shared classes.
   for( U32 first = 0; first <= EgressLagCounterIndex::bounds.max; first += 4 ) {
      EgressLagCounterIndex const slot = first;
      bool const ambiguous = slot.ambiguousTc();
      // A pair goes by its lower class, so 0 to 3 are enough. The first slot with a higher one is
      // 96, and all after it are of that kind too, so the loop can end.
      if( ambiguous && slot.tc() >= 4 )
         break;
      // Asking for all brings the pairs only if the chassis can have them. A pair can also be
      // asked for by itself: class 10 is the pair of 2 and 6, told at slots 80 and 84 for the two
      // destination classes.
      if( key.tc == TrafficClass::all ? !ambiguous || byTm : key.tc == slot.tc() + trafficClasses * ambiguous )
         use( Plinx::Lag::EgressQueueKey{ key.intfId, tcBitmap( slot.tc(), ambiguous ),
                 static_cast<Plinx::Lag::DestinationClass>( slot.destinationClass() ) },
            slot );
   }
}

EgressLagCounter CounterEngineAccessor::readEgressLag( EgressCounterKey const & key, bool sinceClear ) const {
   VEK_TRACE( agentTrace, 1, "getEgressLagCounter", " called with ", key.intfId, " subtractSnapshot: ", sinceClear );
   FLIT( defaultFlitloggerHandle, "getEgressLagCounter", " intfId ", key.intfId, " subtractSnapshot ", sinceClear );
   EgressLagCounter counter;
   forEachLagQueue( key, [ & ]( Plinx::Lag::EgressQueueKey const & queue, U32 slot ) {
      // A queue without an entry reads as zeros, so the sum needs no check.
      add( counter, counter.qCounter, slot, egressLagQueues( *queueCountersTables_ ).read( queue, sinceClear ) );
   } );
   return counter;
}

void CounterEngineAccessor::writeEgressLag(
   EgressCounterKey const & key, EgressLagCounter const & value, bool sinceClear ) {
   VEK_ASSERT( inSimulation() );
   // As in writeEgress(), the slots are written and the value's totals ignored. A key for all
   // classes sets each queue from its own four slots, to zero where these are zero.
   forEachLagQueue( key, [ & ]( Plinx::Lag::EgressQueueKey const & queue, U32 slot ) {
      if( !egressLagQueues( *queueCountersTables_ ).countsAre( queue, blockAt( value.qCounter, slot ), sinceClear ) )
         traceMissing( "egressLagCounterByTcIs", queue );
   } );
}

EgressLagCounter CounterEngineAccessor::egressLagCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "egressLagCounter called with ", key.intfId, " ", key.tc );
   return readEgressLag( key, true );
}

EgressLagCounter CounterEngineAccessor::rawEgressLagCounter( EgressCounterKey const & key ) const {
   VEK_TRACE( agentTrace, 1, "rawEgressLagCounter called with ", key.intfId, " ", key.tc );
   return readEgressLag( key, false );
}

void CounterEngineAccessor::egressLagCounterIs( EgressCounterKey const & key, EgressLagCounter const & value ) {
   writeEgressLag( key, value, true );
}

void CounterEngineAccessor::rawEgressLagCounterIs( EgressCounterKey const & key, EgressLagCounter const & value ) {
   writeEgressLag( key, value, false );
}

EgressLagCounter CounterEngineAccessor::egressLagCounterDel( EgressCounterKey const & key ) {
   forEachLagQueue( key, [ this ]( Plinx::Lag::EgressQueueKey const & queue, U32 ) {
      // Only the total goes, which is enough for read() to give zeros and for count() to refuse
      // the key. The snapshot stays, and countsAre() looks at nothing else, so a later write
      // brings the queue back.
      egressLagQueues( *queueCountersTables_ ).current.del( queue );
   } );
   // Always a new counter, not the counts that were deleted.
   return {};
}

} // namespace KoraCounters
