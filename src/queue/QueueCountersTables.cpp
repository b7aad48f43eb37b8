#include "queue/QueueCountersTables.h"

#include "flexcounters/CounterTableMounter.h"
#include "flexcounters/FlexCounters.h"
#include "queue/CounterQueueUtil.h"
#include "vek/Trace.h"

namespace KoraCounters {

using FlexCounters::FeatureId;
using Hardware::Kora::CrpsCounters;
using Hardware::Kora::Status;

namespace {

Vek::Trace trace( "CounterQueueUtil" );

// Collections of a feature's two tables: that of interfaces, which tells where their counts are, and that of
// port-channels, which holds theirs.
struct Collections {
   char const * table; // as traces call it
   char const * map;
   char const * lagEntry;
   U32 entriesPerLag;
};

constexpr Collections ingress{ "IngressVoqCountersTable", "ingressVoqCountersMap", "ingressVoqCountersEntry", 8 };
constexpr Collections egress{ "EgressQueueCountersTable", "egressQueueCountersMap", "egressQueueCountersEntry", 24 };

// All there is, one row a feature and kind: where the arrays of the FAPs go, and the two tables.
template<class Visit>
void forEachRow( Visit const & visit ) {
   using T = QueueCountersTables;
   using namespace FlexCounters;
   // clang-format off
   visit( IngressVoq_,  CrpsCounters::current_,  ingress, &T::ingressCurrentMemIs,  &T::ingressVoqCountersCurrentTableIs,   &T::ingressLagVoqCountersCurrentTableIs );
   visit( IngressVoq_,  CrpsCounters::snapshot_, ingress, &T::ingressSnapshotMemIs, &T::ingressVoqCountersSnapshotTableIs,  &T::ingressLagVoqCountersSnapshotTableIs );
   visit( EgressQueue_, CrpsCounters::current_,  egress,  &T::egressCurrentMemIs,   &T::egressQueueCountersCurrentTableIs,  &T::egressLagQueueCountersCurrentTableIs );
   visit( EgressQueue_, CrpsCounters::snapshot_, egress,  &T::egressSnapshotMemIs,  &T::egressQueueCountersSnapshotTableIs, &T::egressLagQueueCountersSnapshotTableIs );
   // clang-format on
}

template<class Table>
using TableIs = void ( QueueCountersTables::* )( Vek::Ptr<Table> const & );

template<class Table>
Uxo::FlexCounter::CounterTableMounter<Table> mounter( Vek::Ptr<Keldo::EntityManager> const & entityManager,
   FeatureId featureId, CrpsCounters::CountersTableType type, char const * collection ) {
   return { entityManager, featureId, Uxo::FlexCounter::allFaps, type == CrpsCounters::snapshot_,
      { collection, 256 } };
}

Vek::String lagQueueCountersTableMountPath( CrpsCounters::CountersTableType type, FeatureId featureId ) {
   return Vek::format( "Lag/QueueCounter/%sTable/%s", type == CrpsCounters::snapshot_ ? "snapshot" : "current",
      stringValue( featureId ) );
}

} // namespace

Vek::Ptr<QueueCountersTables> mountQueueCountersTables( Vek::Ptr<Status const> const & status,
   Vek::Ptr<Keldo::EntityManager> const & entityManager, bool plinxMountMode ) {
   VEK_ASSERT( entityManager );
   auto const tables = Vek::make<QueueCountersTables>( "queueCountersTables" );
   VekPlinx::VekPlinxType const mode = plinxMountMode ? VekPlinx::writer : VekPlinx::reader;
   forEachRow(
      [ & ]<class Table, class LagTable>( FeatureId featureId, CrpsCounters::CountersTableType type,
         Collections const & collections, auto memIs, TableIs<Table> tableIs, TableIs<LagTable> lagTableIs ) {
         auto table = mounter<Table>( entityManager, featureId, type, collections.map );
         Vek::String const lagPath = lagQueueCountersTableMountPath( type, featureId );
         VEK_TRACE( trace, 0, "mount", collections.table, " featureId:", featureId,
            " fap:", Uxo::FlexCounter::allFaps, " mountPath:", table.tableMountPath() );
         VEK_TRACE( trace, 0, "mountLag", collections.table, "s for Lag, mountPath:", lagPath );
         table.doMount( plinxMountMode );
         ( *tables.*tableIs )( table.table() );
         ( *tables.*lagTableIs )( mountTable<LagTable>( entityManager, lagPath, mode,
            { collections.lagEntry, collections.entriesPerLag * status->maxPortChannels() } ) );

         U32 const counts = plinxMountMode ? maxTableEntriesForFeatureId( status, featureId ) : 0; // readers take any
         for( U32 fap = 0; fap <= status->maxFapsInSystem(); ++fap ) {
            auto const queueCountersMem = mountTable<QueueCountersMem>( entityManager,
               CrpsCounters::counterTableName( type, fap, featureId ), mode, { "queueCounter", counts } );
            VEK_ASSERT( queueCountersMem );
            ( *tables.*memIs )( fap, queueCountersMem );
         }
      } );
   return tables;
}

void unmountQueueCountersTables(
   Vek::Ptr<Status const> const & status, Vek::Ptr<Keldo::EntityManager> const & entityManager ) {
   VekPlinx::Mount mount( entityManager );
   forEachRow( [ & ]<class Table>( FeatureId featureId, CrpsCounters::CountersTableType type,
                  Collections const & collections, auto, TableIs<Table>, auto ) {
      auto table = mounter<Table>( entityManager, featureId, type, collections.map );
      VEK_TRACE( trace, 0, "unmount", collections.table, " featureId:", featureId, " fap:", Uxo::FlexCounter::allFaps,
         " mountPath:", table.tableMountPath() );
      for( U32 fap = 0; fap <= status->maxFapsInSystem(); ++fap )
         mount.doUnmount( CrpsCounters::counterTableName( type, fap, featureId ) );
      table.doUnmount();
      mount.doUnmount( lagQueueCountersTableMountPath( type, featureId ) );
   } );
}

} // namespace KoraCounters
