// Other processes read the agent's tables by the layouts of plinx/Catalogue.h, which stands alone. Sizes are compared where
// the tables are mounted, and tests read most members by the catalogue. Here are the others: each lies where it says.

#include "features/CounterTables.h"
#include "interface/QueueCounter.h"
#include "plinx/Catalogue.h"
#include "sampling/SampledFlowTrackingCounterControlSm.h"
#include "uxo/DropMonitors.h"
#include "uxo/ShmemManager.h"

#define SAME( Ours, ours, Theirs, theirs )                                                                           \
   static_assert( Catalogue::isAlike<Ours,                                                                           \
                     Catalogue::Theirs> && offsetof( Ours, ours ) == offsetof( Catalogue::Theirs, theirs ) )

SAME( Interface::EthIntfCounterPlinx, ethStatistics.perPrio0, Port, pauses );
SAME( Interface::QueueCounter::IntfQueueCounter, intfQueueRates, TransmitQueues, hasRates );
SAME( KoraCounters::FlowCounts, lastTime, FlowCounts, time );
SAME( Uxo::Counters::InternalDrop::InternalDropEntry, lastChange, Drops, lastChange );
SAME( Uxo::Counters::FlowTrendMonitor::FlowTrend, packets, Trend, inPackets );
SAME( Uxo::Counters::ShmemSnapshot, timestamp, DebugCounts, timestamp );
