/*
 * Mounts the tables and counter memories of both directions into one QueueCountersTables, as
 * writer or as reader, and unmounts them again. Both ways run over the same rows in forEachRow, so
 * whatever is mounted is also found for unmounting. A row stands for one direction and one kind,
 * current or snapshot, and carries the setters through which the mounting visitor stores what it
 * got.
 */
#include "queue/QueueCountersTables.h"

#include "flexcounters/FlexCounters.h"
#include "plinx/Mount.h"
#include "queue/CounterQueueUtil.h"
#include "vek/Trace.h"

namespace KoraCounters {

using FlexCounters::FeatureId;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::Status;

namespace {

Vek::Trace trace( "CounterQueueUtil" );

// One row a feature and kind: the arrays of the FAPs, the table that tells where interfaces have their counts there, and
// that which holds those of port-channels.
template<class Visit>
void forEachRow( Visit const & visit ) {
   using T = QueueCountersTables;
   using namespace Catalogue;
   using namespace FlexCounters;
   auto const & in = queuesIn.places;
   auto const & out = queuesOut.places;
   auto const & lagIn = portChannelQueuesIn;
   auto const & lagOut = portChannelQueuesOut;
   // clang-format off
   visit( IngressVoq_,  CrpsCounters::current_,  &T::ingressCurrentMemIs,  in.totals,     &T::ingressVoqCountersCurrentTableIs,   lagIn.totals,     &T::ingressLagVoqCountersCurrentTableIs );
   visit( IngressVoq_,  CrpsCounters::snapshot_, &T::ingressSnapshotMemIs, in.snapshots,  &T::ingressVoqCountersSnapshotTableIs,  lagIn.snapshots,  &T::ingressLagVoqCountersSnapshotTableIs );
   visit( EgressQueue_, CrpsCounters::current_,  &T::egressCurrentMemIs,   out.totals,    &T::egressQueueCountersCurrentTableIs,  lagOut.totals,    &T::egressLagQueueCountersCurrentTableIs );
   visit( EgressQueue_, CrpsCounters::snapshot_, &T::egressSnapshotMemIs,  out.snapshots, &T::egressQueueCountersSnapshotTableIs, lagOut.snapshots, &T::egressLagQueueCountersSnapshotTableIs );
   // clang-format on
}

// The type of a setter tells the visitor which table to mount: Table is deduced from the setter's
// parameter and handed to mountTable, so a row needs no separate mention of it.
template<class Table>
using TableIs = void ( QueueCountersTables::* )( Vek::Ptr<Table> const & );

// Serves the trace alone: these tables cover all FAPs, while the memories are mounted one by one
// for each.
constexpr U32 allFaps = 0xffffffff;

void traceTable( char const * what, FeatureId featureId, Catalogue::Place const & its ) {
   VEK_TRACE( trace, 0, what, stringValue( featureId ), "CountersTable featureId:", featureId, " fap:", allFaps,
      " mountPath:", its.folder() );
}

} // namespace

Vek::Ptr<QueueCountersTables> mountQueueCountersTables( Vek::Ptr<Status const> const & status,
   Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode ) {
   VEK_ASSERT( entityManager );
   auto const tables = Vek::make<QueueCountersTables>( "queueCountersTables" );
   VekPlinx::VekPlinxType const mode = plinxMountMode ? VekPlinx::writer : VekPlinx::reader;
   forEachRow( [ & ]<class Table, class LagTable>( FeatureId featureId, CrpsCounters::CountersTableType type,
                  auto memIs, auto const & its, TableIs<Table> tableIs, auto const & lag,
                  TableIs<LagTable> lagTableIs ) {
      // Port-channel tables are sized by this: with 100 port-channels, 800 entries on the way in
      // and 2400 on the way out.
      U32 const entriesPerLag = featureId == FlexCounters::IngressVoq_ ? 8 : 24;
      traceTable( "mount", featureId, its );
      VEK_TRACE( trace, 0, "mountLag", stringValue( featureId ), "CountersTables for Lag, mountPath:", lag.folder() );
      ( *tables.*tableIs )( mountTable<Table>( entityManager, its, mode, 256 ) );
      ( *tables.*lagTableIs )(
         mountTable<LagTable>( entityManager, lag, mode, entriesPerLag * status->maxPortChannels() ) );

      U32 const counts = plinxMountMode ? maxTableEntriesForFeatureId( status, featureId ) : 0; // readers take any
      // The bound is inclusive: with maxFapsInSystem 12 there are 13 memories for each row, the
      // last being the sum of FAPs that are gone.
      for( U32 fap = 0; fap <= status->maxFapsInSystem(); ++fap ) {
         auto const queueCountersMem = mountTable<QueueCountersMem>(
            entityManager, CrpsCounters::counterTableName( type, fap, featureId ), mode, { "queueCounter", counts } );
         VEK_ASSERT( queueCountersMem );
         ( *tables.*memIs )( fap, queueCountersMem );
      }
   } );
   return tables;
}

void unmountQueueCountersTables(
   Vek::Ptr<Status const> const & status, Vek::Ptr<Keldo::EntityManager> const & entityManager ) {
   VekPlinx::Mount mount( entityManager );
   // The setters are ignored here, as names and places suffice. The status must give the same
   // maxFapsInSystem as when mounting, or the names gone through would not match those mounted.
   forEachRow( [ & ]( FeatureId featureId, CrpsCounters::CountersTableType type, auto, auto const & its, auto,
                  auto const & lag, auto ) {
      traceTable( "unmount", featureId, its );
      for( U32 fap = 0; fap <= status->maxFapsInSystem(); ++fap )
         mount.doUnmount( CrpsCounters::counterTableName( type, fap, featureId ) );
      VekPlinx::unmountTable( entityManager, its );
      VekPlinx::unmountTable( entityManager, lag );
   } );
}

} // namespace KoraCounters
