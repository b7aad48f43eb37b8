/*
 * Counts land in two places at once: the shared table keeps running totals for readers, and a
 * delta counter per interface gathers what has come since its rates were last worked out.
 * updateCounters feeds both, updateQueueCounterRates turns the deltas into moving averages in the
 * same table entry and empties them, and clearAllQueueCounterRates resets rates and deltas but not
 * totals. An interface that can't be rated now is passed over with its deltas intact, so its
 * traffic enters a later rate.
 */
#include "queue/IntfQueueCountersAccessor.h"

#include "queue/CounterQueueUtil.h"
#include "vek/Loop.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::SystemPhyPortId;
using Interface::QueueCounter::IntfQueueCounter;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "CounterIntfAccessors" );

// The bounds are inclusive, so a maximum of 15 gives 16 slots: the traffic class, plus 8 for
// multicast.
constexpr U32 queues = QueueRateStatIndex::bounds.max + 1;

// The tests go from the port to its mapping, so the trace names the first thing that is absent.
// The intfId test catches two maps that disagree: one gives this port to the interface, the other
// has somebody else on it.
bool hasQueues( IntfId const & intfId, SystemPhyPortId port, KoraTm::PortTmMap const & portTmMap ) {
   if( port.isNull() )
      VEK_TRACE( trace, 0, "Invalid sysPortId for interface ", intfId );
   else if( portTmMap == KoraTm::PortTmMap() )
      VEK_TRACE( trace, 0, "portTmMap not found for interface ", intfId );
   else if( portTmMap.intfId != intfId )
      VEK_TRACE( trace, 0, "portTmMap intfId ", portTmMap.intfId, ", does not match expected intfId ", intfId );
   else if( !portTmMap.numQPairs )
      VEK_TRACE( trace, 0, "numQPairs is 0 for sysPhyPortId ", port, ", interface ", intfId );
   else
      return true;
   return false;
}

} // namespace

void IntfQueueCountersAccessor::updateCounters( IntfId const & intfId, IntfQueueStats const & counts, bool egress ) {
   auto & table = allIntfQueueCounters_->intfQueueCounter();
   auto const & deltas = deltaCounters( intfId );
   // The entry is asked for only once the delta counter exists, so nothing is counted in one place
   // and not in the other. In the trace, a lookup that succeeds means that the delta counter is
   // what was absent.
   IntfQueueCounter * const entry = deltas ? table.entry( intfId ) : nullptr;
   if( !entry ) {
      VEK_TRACE( trace, 0, table.lookup( intfId ) ? "delta" : "Plinx queue", " counters not ready yet for interface ",
         intfId, ", ignoring ", egress ? "egress" : "ingress", " counter update" );
      return;
   }
   for( U32 queue = 0; queue != queues; ++queue ) {
      IntfQueueRateStat const & its = counts[ queue ];
      if( its == IntfQueueRateStat() )
         continue;
      deltas->intfQueueStat[ queue ] += its;
      auto & total = entry->intfQueueStat[ queue ];
      total.bytes += its.bytes;
      total.pkts += its.pkts;
      total.bytesDropped += its.bytesDropped;
      total.pktsDropped += its.pktsDropped;
      entry->totalBytesDropped += its.bytesDropped;
      entry->totalPktsDropped += its.pktsDropped;
   }
   allIntfQueueCounters_->intfQueueCounterCommit( entry );
}

void IntfQueueCountersAccessor::updateQueueCounterRates( Uxo::FlexCounter::RateClock const & clock,
   Vek::Ptr<Interface::AllEthPhyIntfConfigDir const> const & intfConfigDir,
   Vek::Ptr<Interface::GlobalIntfConfig const> const & globalIntfConfig,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<TrafficClassMapping const> const & tcMapping ) {
   // Without all three maps, an interface could be taken for one without queues, or a traffic
   // class be misjudged. Returning before the loop leaves the deltas and updateTime as they are
   // for the next call.
   if( !koraStatus->portMapValid() || !tmMapping->tmMapValid() || !tcMapping->mappingValid() ) {
      VEK_TRACE( trace, 0, "Skip queue rate update: portMap valid ", koraStatus->portMapValid(), ", tmMap valid ",
         tmMapping->tmMapValid(), ", tcMapping valid ", tcMapping->mappingValid() );
      return;
   }
   for( auto const & [ intfId, counter ] : deltaCounters() ) {
      auto const published = allIntfQueueCounters_->intfQueueCounter().lookup( intfId );
      if( !published ) {
         VEK_TRACE( trace, 0, "Plinx queue counters not ready yet for interface ", intfId,
            ", ignoring queue counter rate update" );
         continue;
      }
      // updateTime is set below in the same pass that empties the deltas, so after skipped rounds
      // elapsed still covers the time over which they gathered.
      F64 const elapsed = clock.time() - published->updateTime;
      SystemPhyPortId const port = koraStatus->systemPhyPortId( intfId );
      KoraTm::PortTmMap const & portTmMap = tmMapping->portTmMap( port );
      if( !hasQueues( intfId, port, portTmMap ) && elapsed <= Interface::patience )
         continue; // they may only be told anew. Later, it sends nothing
      auto const config = intfConfigDir->intfConfig( intfId );
      if( !config ) {
         VEK_TRACE( trace, 0, "No load interval for interface ", intfId );
         continue;
      }
      IntfQueueStats & deltas = counter->intfQueueStat;
      // With since() set, the period reaches back at least that far. At time 100 with since 70, an
      // updateTime of 90 gives an elapsed of 10 and a period of 30; an updateTime of 60 gives 40
      // for both.
      F64 const period = clock.since() ? std::max( elapsed, clock.time() - clock.since() ) : elapsed;
      // What a chip tells late concerns nobody else. Who waits for a chip of his own isn't silent.
      bool const waits = clock.since() ? deltas == IntfQueueStats() : clock.isAwaited( portTmMap.fapId );
      // A negative elapsed means that the entry was rated at a later time than this clock's, and a
      // period of zero leaves no span to spread the counts over.
      if( elapsed < 0 || period <= 0 || waits )
         continue;
      bool const countsOnEgqTm = useEgqTm( tmMapping->fapTmMap( portTmMap.fapId ).fapRevision.majorRev );
      IntfQueueCounter & entry = *allIntfQueueCounters_->intfQueueCounter().entry( intfId );
      for( U32 queue = 0; queue != queues; ++queue ) {
         IntfQueueRateStat stat = deltas[ queue ];
         // Classes n and n + 4 are rated as one here, and the lower one shows the drops of both.
         // Queue 9 is class 1, so its partner is queue 13. An ambiguous class from 4 up just gets
         // blank rates.
         if( countsOnEgqTm && isAmbiguousTc( queue % 8, portTmMap.numQPairs, tcMapping ) ) {
            if( queue % 8 >= 4 ) {
               VEK_TRACE( trace, 2, "Skip ambiguous traffic class for intfId ", intfId, " queueId ", queue );
               entry.intfQueueRates[ queue ] = {};
               continue;
            }
            U32 const otherQueue = queue + 4;
            VEK_TRACE( trace, 2, "Add delta drop counters for ambiguous traffic class", " IntfId ", intfId,
               " queueId ", queue, " otherQueueId ", otherQueue );
            // Taking the upper queue's delta empties it in the same step. Its own turn ends in a
            // continue and doesn't reach the reset at the bottom of the loop.
            IntfQueueRateStat const other = std::exchange( deltas[ otherQueue ], {} );
            stat.pktsDropped += other.pktsDropped;
            stat.bytesDropped += other.bytesDropped;
         }
         updateIntfQueueMovingAverages( entry.intfQueueRates[ queue ], elapsed, period,
            static_cast<F64>( stat.bytes ), static_cast<F64>( stat.pkts ), static_cast<F64>( stat.bytesDropped ),
            static_cast<F64>( stat.pktsDropped ), config->loadInterval(), globalIntfConfig->loadInterval() );
         // The averages have these counts now. Left in place, they would be counted again in the
         // next round.
         deltas[ queue ] = {};
      }
      entry.updateTime = clock.time();
      allIntfQueueCounters_->intfQueueCounterCommit( &entry );
   }
}

// Interfaces are found through their delta counters, so a table entry without one isn't touched.
// Where the entry is missing, the deltas stay too.
void IntfQueueCountersAccessor::clearAllQueueCounterRates() {
   for( auto const & [ intfId, deltas ] : deltaCounters() ) {
      IntfQueueCounter * const entry = allIntfQueueCounters_->intfQueueCounter().entry( intfId );
      if( !entry ) {
         VEK_TRACE(
            trace, 0, "Plinx queue counters not ready yet for interface ", intfId, ", ignoring clear request." );
         continue;
      }
      for( U32 queue = 0; queue != queues; ++queue )
         entry->intfQueueRates[ queue ] = {};
      allIntfQueueCounters_->intfQueueCounterCommit( entry );
      deltas->intfQueueStat = {};
   }
}

} // namespace KoraCounters
