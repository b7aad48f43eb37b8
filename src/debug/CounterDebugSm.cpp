/*
 * Gives chips a manager for their counts and decides whether earlier counts survive. The status
 * tells which card a chip's counts belong to, even after a restart of the agent; handleFapInfo
 * compares it with the card now in the slot, keeps the counts if they match and starts afresh
 * otherwise. One machine that fetches and one for each snapshot share the directory of managers,
 * and the constructor makes them after it has set up the chips that are away.
 */
#include "debug/CounterDebugSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using namespace Uxo::Counters;

namespace {

Vek::Trace trace( "CounterDebugSm" );

constexpr Vek::Seconds recentPeriod = 300;

// Which registers they are, in which order: somebody may fill in an address that wasn't known.
U64 numberOf( CounterDescriptorDir const & registers ) {
   U64 number = 0;
   for( auto const & [ index, its ] : registers.descriptor() ) {
      number = Vek::mixed( number, index );
      for( char const letter : its->name() )
         number = Vek::mixed( number, static_cast<U64>( letter ) );
   }
   return number;
}

} // namespace

CounterDebugSm::CounterDebugSm( Vek::Ptr<Config> const & config, Vek::Ptr<CliConfig const> const & cliConfig,
   Vek::Ptr<CliConfigSnapshot const> const & snapshotCliConfig, Vek::Ptr<Status> const & status,
   Vek::Ptr<FapDescriptorDir const> const & descriptorDir, Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<SchanAccel::SchanLiteRingManagerSm> const & liteRingManagerSm,
   Vek::Ptr<FapInfoDir const> const & fapInfoDir,
   Vek::Ptr<ExternalDebugCounterAccessor const> const & externalCounterAccessor,
   Vek::Ptr<SpecialDebugCounters const> const & specialDebugCounters )
   : status_( status ),
     descriptorDir_( descriptorDir ),
     koraStatus_( koraStatus ),
     fapInfoDir_( fapInfoDir, this, &CounterDebugSm::handleFapInfo ) {
   VEK_TRACE( trace, 0, "CounterDebugSm::handleInitialized" );
   // With no card to compare, existing counts are kept. A chip that has a manager already is
   // passed over, or this would set it up a second time.
   for( auto const & [ fapId, card ] : status->fapInfo() ) // a chip that is away has counts, too, which people clear
      if( auto const descDir = descDirForFapRevision( descriptorDir, koraStatus, fapId );
          descDir && !shmemManagerDir_->manager( fapId ) )
         countsAre( fapId, descDir, ShmemFileMode::keep_ );
   // These must exist before the loop below, which makes a machine for each snapshot that is in
   // the configuration at that moment.
   for( char const * const name : { "clear", "agent", "recent" } )
      config->snapshotIs( Vek::String( name ) );
   config->snapshot( "recent" )->snapshotPeriodIs( recentPeriod );
   fetchSm_ = Vek::make<CounterFetchSm>( config, cliConfig, status, descriptorDir, koraStatus, shmemManagerDir_,
      liteRingManagerSm, fapInfoDir, externalCounterAccessor, specialDebugCounters );
   for( auto const & [ name, its ] : config->snapshot() )
      snapshotSms_.push_back( Vek::make<CounterSnapshotSm>(
         name, its, snapshotCliConfig, status->snapshotIs( name ), shmemManagerDir_, fapInfoDir ) );
   VEK_TRACE( trace, 0, "CounterDebugSm::handleInitialized done" );
}

void CounterDebugSm::handleFapInfo( U32 fapId ) {
   VEK_TRACE( trace, 8, "CounterDebugSm::handleFapInfo fapId:", fapId );
   if( !fapInfoDir_.has( fapId ) )
      return; // it may come back
   auto const descDir = descDirForFapRevision( descriptorDir_, koraStatus_, fapId );
   // Leaves before anything is touched: a chip without debug registers keeps whatever manager and
   // status entry it had.
   if( !descDir ) {
      VEK_TRACE( trace, 0, "CounterDebugSm::handleFapInfo fapId:", fapId, " has no debug registers: revision ",
         koraStatus_->fapRevision( fapId ) );
      return;
   }
   // The slot's, which is known even while nobody can tell the chip's name.
   FapInfo const card{ fapId, fapInfoDir_->fapInfo( fapId ).cardGenIdTime };
   // If the status has cardGenIdTime 100 for this chip and the slot says 100 too, the counts are
   // kept; if the slot says 250, it is another card and starts with fresh ones.
   bool const isNew = status_->fapInfo( fapId ) != card;
   if( isNew )
      VEK_TRACE( trace, 0, "CounterDebugSm::handleFapInfo fapId:", fapId,
         " NEW CARD cardGenIdTime:", card.cardGenIdTime,
         " linecardName:", Hardware::Kora::fapNameToLinecardName( koraStatus_->fapName( fapId ) ) );
   shmemManagerDir_->managerDel( fapId );
   countsAre( fapId, descDir, isNew ? ShmemFileMode::fresh_ : ShmemFileMode::keep_ );
   status_->fapInfoIs( card ); // last: who dies before it starts afresh once more
}

void CounterDebugSm::countsAre(
   U32 fapId, Vek::Ptr<CounterDescriptorDir const> const & descDir, ShmemFileMode mode ) {
   // Count and number come from the same list that is attached next, so that what the manager is
   // set up for and its descriptors agree. Callers must have checked descDir for null, as both do.
   shmemManagerDir_->managerIs( fapId, descDir->descriptorCount(), mode, numberOf( *descDir ) );
   shmemManagerDir_->manager( fapId )->descriptorsIs( descDir );
}

} // namespace KoraCounters
