/*
 * Follows the usable chips and keeps the accessor supplied with each one's table of external debug
 * counters, which it mounts for reading when the chip comes and unmounts when it goes.
 * CounterFetchSm reads its external totals through such an accessor.
 */
#include "debug/ExternalDebugCounterSm.h"

#include "plinx/Mount.h"
#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::FapDebugCountersTable;

namespace {
Vek::Trace trace( "ExternalDebugCounterSm" );
}

ExternalDebugCounterSm::ExternalDebugCounterSm( Vek::Ptr<Uxo::Counters::FapInfoDir const> const & fapInfoDir,
   Vek::Ptr<ExternalDebugCounterAccessor> const & accessor,
   Vek::Ptr<Keldo::EntityManager const> const & entityManager )
   : accessor_( accessor ),
     entityManager_( entityManager ),
     fapInfoDir_( fapInfoDir, this, &ExternalDebugCounterSm::handleFapChange ) {
   VEK_TRACE( trace, 8, "ExternalDebugCounterSm::handleInitialized" );
}

void ExternalDebugCounterSm::handleFapChange( U32 fapId ) {
   bool const there = fapInfoDir_.has( fapId );
   VEK_TRACE( trace, 8, "ExternalDebugCounterSm::handleFapChange" );
   VEK_TRACE( trace, 8, "ExternalDebugCounterSm::", there ? "mountAccessor" : "unmountAccessor" );
   VekPlinx::Mount tables( entityManager_ );
   Vek::String const path = "hardware/kora/fap/debugCounters/" + std::to_string( fapId );
   if( there ) {
      VekPlinx::MountInfo info( VekPlinx::reader );
      info.collectionInfoIs( { "counter", 192 } );
      // The table has to be mounted before getEntity can hand it to the accessor.
      tables.doMount( path, Vek::type<FapDebugCountersTable>(), info );
      accessor_->fapExternalCollectionIs( fapId, tables.getEntity<FapDebugCountersTable>( path ) );
   } else {
      // The reverse order of mounting: the accessor lets go of the table first, so that it holds
      // none whose mount is already gone.
      accessor_->fapExternalCollectionDel( fapId );
      tables.doUnmount( path );
   }
}

} // namespace KoraCounters
