/*
 * Turns the counts reported for a hardware address into counts per MPLS route. Each report is
 * matched to a route through a key map and added to a published table. Two watched entities steer
 * that table: one asks for it to be rebuilt, the other for a single label stack to be cleared. A
 * rebuild asked for while the table is not mounted waits until the memory is set up.
 */
#include "flex/MplsLfibCounterControlSm.h"

#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

namespace {
Vek::Trace trace( "MplsLfibCounterControlSm" );
}

std::vector<Keldo::Mount> MplsLfibCounterControlSm::mounts() {
   return {
      { "hardware/counter/mplsLfib/clear/config", Vek::type<Uxo::FlexCounter::MplsLfibCliClearConfig>(), "r" },
      { "hardware/counter/mplsLfib/counterTableReset/status",
         Vek::type<Uxo::FlexCounter::MplsLfibCounterTableReset>(), "w" },
      { "hardware/counter/mplsLfib/counterTableReset/config",
         Vek::type<Uxo::FlexCounter::MplsLfibCounterTableReset>(), "r" },
   };
}

MplsLfibCounterControlSm::MplsLfibCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     counterKeyMap_( common->entityManager(), "hardware/kora/mplsLfib/counterkeyinfo" ),
     counterTableResetStatus_( entity<CounterTableReset>( "hardware/counter/mplsLfib/counterTableReset/status" ) ),
     counterTableResetConfig_(
        entity<CounterTableReset const>( "hardware/counter/mplsLfib/counterTableReset/config" ), this,
        { { CounterTableReset::versionAttr, &MplsLfibCounterControlSm::handleCounterTableReset } } ),
     clearConfig_( entity<ClearConfig const>( "hardware/counter/mplsLfib/clear/config" ), this,
        { { ClearConfig::clearCountersRequestAttr,
           &MplsLfibCounterControlSm::handleClearCountersOnLabelStackRequest } } ) {
   isPublished( helper_ );
   handleInitialized( features );
}

void MplsLfibCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId, U32 counterHwAddr, U64 packets, U64 octets ) {
   // Counts that come before the table exists are logged and dropped; they are not made up for
   // later.
   if( !counterMemoryInitialized() ) {
      FLIT( Flitlogger::defaultFlitloggerHandle,
         "MplsLfibCounterControlSm::updateCounters: counter table does not exist, featureId:", U32{ feature } );
      VEK_TRACE( trace, 2, "updateCounters: counter table does not exist, featureId:", feature );
      return;
   }
   auto const & its = hints( fap, counterHwAddr );
   // Address 0 skips the key map and goes straight to the unknown route, as does an address
   // without an entry. The lookup uses anyFap(), so one address means the same route on whichever
   // chip reports it.
   auto const * const routeKey =
      counterHwAddr ? counterKeyMap_.object( { counterHwAddr, FapId::anyFap() }, its.object ) : nullptr;
   static Mpls::RouteKey const unknown;
   helper_.updateCounterEntry( routeKey ? *routeKey : unknown, { packets, octets }, its.counts );
}

void MplsLfibCounterControlSm::setupCounterMemory() {
   // The base must go first, because the reset below returns early while helper_ is not mounted.
   FlexCounterControlSm::setupCounterMemory();
   handleCounterTableReset(); // one may have been asked for meanwhile
}

void MplsLfibCounterControlSm::handleCounterTableReset() {
   VEK_TRACE( trace, 2, "handleCounterTableReset" );
   // Versions are compared for inequality, so a lower one also triggers a reset. With config at 5
   // and status at 4 the table is rebuilt and status becomes 5; a repeated call then finds 5 == 5
   // and returns.
   if( !helper_.isMounted() || !counterTableResetConfig_ || !counterTableResetStatus_
      || counterTableResetConfig_->version() == counterTableResetStatus_->version() )
      return;
   // These go to helper_ directly. This class's own setupCounterMemory() would call back here
   // while the versions still differ, and so recurse.
   helper_.cleanupCounterMemory();
   helper_.setupCounterMemory();
   // Written last, so that the new version is reported after the table has been rebuilt.
   counterTableResetStatus_->versionIs( counterTableResetConfig_->version() );
}

void MplsLfibCounterControlSm::handleClearCountersOnLabelStackRequest(
   Nelto::BoundedMplsLabelStack const & labelStack ) {
   VEK_TRACE( trace, 2, "handleClearCountersOnLabelStackRequest labelStack: ", labelStack );
   // A notification for a stack that has no request set clears nothing.
   if( clearConfig_->clearCountersRequest( labelStack ) )
      helper_.clearCounterEntry( { labelStack } );
}

} // namespace KoraCounters
