/*
 * Turns the running totals that MACsec engines keep per port into what was counted since the last
 * poll. A protected port is tied to the engine table of its linecard, and a local copy gets a
 * starting total; counted() then subtracts that copy from the engine's total and moves the copy
 * on. The copy lives in a mounted table that a later agent reads again, so the constructor clears
 * ports that are no longer protected before it goes on with the others. An empty copy means that
 * no starting total is known.
 */
#include "intf/MacsecCounters.h"

#include "intf/IntfTrace.h"
#include "plinx/Mount.h"

namespace KoraCounters {

using Hardware::Kora::SystemPhyPortId;
using Nelto::IntfId;
using UxoMacSec::Counters::AllIntfStatus;
using UxoMacSec::Counters::Counter;
using UxoMacSec::Counters::MacSecIntfCounters;

namespace {

constexpr char const * folder = "hardware/counter/macsec/";
constexpr char const * localCopyPath = "hardware/counter/macsec/KoraCountersLocalCopy";

// Divides old totals from new: one that is stamped earlier doesn't belong to the port's present
// card.
Vek::Seconds cardGenIdTime( Hardware::Kora::Status const & status, IntfId const & intfId ) {
   return status.slotInfo( Hardware::Kora::intfIdToLinecardName( status, intfId ) ).cardGenIdTime;
}

} // namespace

MacsecCounters::MacsecCounters( Vek::Ptr<Macsec::Status const> const & macsecStatus,
   Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<Keldo::EntityManager const> const & entityManager )
   : koraStatus_( koraStatus ),
     entityManager_( entityManager ),
     macsecStatus_( macsecStatus, this, { { Macsec::Status::intfAttr, &MacsecCounters::handleMacsecStatus } } ) {
   if( !macsecStatus )
      return;
   // Gathered first and cleared after the walk, since clearLocalCopy() writes to the table that is
   // being read here.
   std::vector<IntfId> unprotected; // since a former agent has seen them
   if( auto const former = mountTable<AllIntfStatus>( entityManager, localCopyPath, VekPlinx::reader ) )
      for( Counter const & its : former->current() )
         if( its.counters != MacSecIntfCounters() && !macsecStatus->intfHas( its.intfId ) )
            unprotected.push_back( its.intfId );
   for( IntfId const & intfId : unprotected )
      clearLocalCopy( intfId );
   // A total left by a former agent is kept, so the first poll also reports what was counted in
   // between.
   for( IntfId const & intfId : macsecStatus->intf() )
      doInitMacSecCounterStatus( intfId );
}

// What its engine has counted until now is no matter, unless the port was protected in the last poll: others only tell of
// it once more.
void MacsecCounters::handleMacsecStatus( IntfId const & intfId ) {
   if( !macsecStatus_->intfHas( intfId ) || macSecCounterStatus_.contains( intfId ) )
      return;
   clearLocalCopy( intfId );
   doInitMacSecCounterStatus( intfId );
}

bool MacsecCounters::hasCounted( IntfId const & intfId ) {
   // Asks the copy, not the engine, so this becomes true only after a total from the present card
   // has been stored.
   return macsecStatus_ && macsecStatus_->intfHas( intfId )
      && localCopy().current( intfId ).counters.timestamp >= cardGenIdTime( *koraStatus_, intfId );
}

void MacsecCounters::beginsAnew( IntfId const & intfId ) {
   // The engine must be forgotten first: handleMacsecStatus() returns at once for a port whose
   // engine it knows, and no new starting total would be taken.
   if( macSecCounterStatus_.erase( intfId ) )
      clearLocalCopy( intfId );
   if( macsecStatus_ )
      handleMacsecStatus( intfId );
}

void MacsecCounters::clearLocalCopy( IntfId const & intfId ) {
   VEK_TRACE( intfTrace, 4, "doInitMacSecCounterStatus clear localcopy for: ", intfId );
   localCopy().currentIs( { intfId } );
}

void MacsecCounters::doInitMacSecCounterStatus( IntfId const & intfId ) {
   SystemPhyPortId const port = koraStatus_->systemPhyPortId( intfId );
   // Nothing is stored when this or the mount below fails, so getMacSecCounterStatus() tries again
   // at the next poll.
   if( port.isNull() )
      return;
   VEK_TRACE( intfTrace, 4, "doInitMacSecCounterStatus Config added for: ", intfId );
   VekPlinx::Mount mount( entityManager_ );
   mount.handleInitialized();
   // Slot 3 gives hardware/counter/macsec/Linecard3; on a fixed system all ports share one path.
   Vek::String const path =
      folder + ( koraStatus_->fixedSystem() ? "FixedSystem" : Vek::format( "Linecard%d", port.slotId() ) );
   mount.doMount( path, Vek::type<Engine>(), VekPlinx::MountInfo( VekPlinx::reader ) );
   auto const engine = mount.getEntity<Engine>( path );
   if( !engine )
      return;
   macSecCounterStatus_[ intfId ] = engine;
   // With an empty copy and an engine at 1000, the copy becomes 1000, and a next total of 1040
   // reports 40. A copy of 900 from a former agent stays, and the same poll reports 140.
   if( localCopy().current( intfId ).counters == MacSecIntfCounters() ) {
      VEK_TRACE( intfTrace, 4, "doInitMacSecCounterStatus initialize localcopy for: ", intfId );
      localCopy().currentIs( { intfId, engine->counter( intfId ).counters } );
   }
}

AllIntfStatus & MacsecCounters::localCopy() {
   if( !macSecLocalCopyStatus_ )
      macSecLocalCopyStatus_ =
         mountTable<AllIntfStatus>( entityManager_, localCopyPath, VekPlinx::writer, { "current", 128 } );
   return *macSecLocalCopyStatus_;
}

Vek::Ptr<MacsecCounters::Engine> MacsecCounters::getMacSecCounterStatus( IntfId const & intfId ) {
   VEK_TRACE( intfTrace, 4, "CounterInterfaceSm::getMacSecCounterStatus ", intfId );
   auto its = macSecCounterStatus_.find( intfId );
   if( its == macSecCounterStatus_.end() ) {
      doInitMacSecCounterStatus( intfId );
      its = macSecCounterStatus_.find( intfId );
   }
   return its == macSecCounterStatus_.end() ? nullptr : its->second;
}

std::optional<MacsecCounters::Counted> MacsecCounters::counted( IntfId const & intfId ) {
   if( !macsecStatus_ || !macsecStatus_->intfHas( intfId ) ) {
      // Engine and copy go together, so that a port protected again later starts from a fresh
      // total.
      if( !macSecCounterStatus_.empty() && macSecCounterStatus_.erase( intfId ) ) {
         VEK_TRACE( intfTrace, 4, "doInitMacSecCounterStatus Status removed for: ", intfId );
         clearLocalCopy( intfId );
      }
      return std::nullopt;
   }
   auto const engine = getMacSecCounterStatus( intfId );
   if( !engine )
      return std::nullopt;
   // Taken by value, because the table's entry is overwritten below before the subtraction needs
   // the old total.
   MacSecIntfCounters last = localCopy().current( intfId ).counters;
   bool const begun = last != MacSecIntfCounters();
   MacSecIntfCounters const current = engine->counter( intfId ).counters;
   Vek::Seconds const card = cardGenIdTime( *koraStatus_, intfId );
   if( engine->counterHas( intfId ) && current.timestamp >= card )
      localCopy().currentIs( { intfId, current } );
   else if( begun ) { // for now; it may come back with its totals, and its port counts errors on this card
      // No usable total in this poll: the counts are zero, and the copy stays for later. If the
      // last total is from 500 and the card from 620, the time given is 620; Vek::never is kept
      // out, as it would win the maximum.
      Vek::Seconds const since = card == Vek::never ? last.timestamp : std::max( last.timestamp, card );
      return Counted{ { since }, since };
   }
   // A total stored just now is only a starting point; the next poll is the first with a
   // difference to report.
   if( !begun )
      return std::nullopt;
   // The new card counts from zero. With an old total of 900 and a new one of 30, subtracting
   // nothing reports 30 instead of a difference below zero.
   if( last.timestamp < card )
      last = {};
   return Counted{ current - last, last.timestamp };
}

} // namespace KoraCounters
