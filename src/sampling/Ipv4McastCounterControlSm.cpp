/*
 * Adds what the chips report by counter address to totals by counter key, and derives moving rates
 * from those totals. updateCounters finds the key through counterKeys_ and counts into
 * mrouteCounters_. updateRates, called by the rate clock and by a timer, compares these totals
 * with the ones kept in rated_ and writes the result to rateCounterTable_. When a key goes,
 * deleteCounterEntry takes it out of all three, so that a later key of the same value starts from
 * nothing.
 */
#include "sampling/Ipv4McastCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"

namespace KoraCounters {

using namespace FlexCounters;
using Flitlogger::defaultFlitloggerHandle;

namespace {
Vek::Trace trace( "Ipv4McastCounterControlSm" );
}

// The constructor looks up these same two paths with entity, so a path that changes here has to
// change there, too.
std::vector<Keldo::Mount> Ipv4McastCounterControlSm::mounts() {
   return {
      { "hardware/counter/ipv4Mcast/clear/config", Vek::type<Uxo::FlexCounter::Ipv4McastCliClearConfig>(), "r" },
      { "routing/multicast/vrf/config", Vek::type<Routing::Multicast::Fib::VrfConfig>(), "r" },
   };
}

Ipv4McastCounterControlSm::Ipv4McastCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     rateCounterTable_(
        mountTable<RateCounterTable>( common->entityManager(), Catalogue::multicastRates, VekPlinx::writer ) ),
     counterKeys_( common->entityManager(),
        { "hardware/kora/ipv4Mcast/counterkeyinfo", "hardware/kora/ipv4Mcast/activecounterkeys" }, trace, 3,
        [ this ]( CounterIndex counterKey ) { deleteCounterEntry( counterKey ); } ),
     mcastVrfConfig_( entity<Routing::Multicast::Fib::VrfConfig const>( "routing/multicast/vrf/config" ) ),
     clearConfig_( entity<ClearConfig const>( "hardware/counter/ipv4Mcast/clear/config" ), this,
        { { ClearConfig::clearCountersRequestAttr,
           &Ipv4McastCounterControlSm::handleClearCountersOnMrouteRequest } } ),
     rateClock_( common->entityManager(), [ this ] { updateRates(); } ),
     updateRatesTimer_( Vek::activityManager().clock(), this, &Ipv4McastCounterControlSm::updateRates ) {
   // updateRates uses both without a further test, so their absence has to show before any timer
   // or clock calls it.
   VEK_ASSERT( rateCounterTable_ && mcastVrfConfig_ );
   isPublished( mrouteCounters_ );
   handleInitialized( features );
}

void Ipv4McastCounterControlSm::updateCounters(
   FeatureId, FapId fap, LocalCoreId, U32 counterHwAddr, U64 packets, U64 octets ) {
   // The hints are kept by the real chip, but the key is looked up with anyFap: an address stands
   // for the same counter key on whichever chip reports it.
   auto const & its = hints( fap, counterHwAddr );
   if( !counterMemoryInitialized() )
      FLIT( defaultFlitloggerHandle, "Ipv4McastCounterControlSm:: Counter table does not exist for featureId ",
         U32{ Ipv4Mcast_ } );
   else if( auto const counterKey = counterKeys_.object( { counterHwAddr, FapId::anyFap() }, its.object ) )
      counterKeys_.count( mrouteCounters_, *counterKey, PacketsAndOctets{ packets, octets }, its.counts );
   else
      VEK_TRACE( trace, 7, "updateCounters PD->PI mapping not found for counterHwAddr ", counterHwAddr );
}

// ---- Memory ----

void Ipv4McastCounterControlSm::setupCounterMemory() {
   FLIT( defaultFlitloggerHandle, "Ipv4McastCounterControlSm:: setting up counter memory for featureId ",
      U32{ Ipv4Mcast_ } );
   FlexCounterControlSm::setupCounterMemory();
   // Comes after the base class's setup, because it starts from the keys that mrouteCounters_
   // already holds.
   removeStaleCounters();
   // Makes the next updateRates an opening pass, which takes the totals it finds as its starting
   // point instead of as new traffic.
   ratesTime_ = 0;
}

void Ipv4McastCounterControlSm::cleanupCounterMemory() {
   FLIT( defaultFlitloggerHandle, "Ipv4McastCounterControlSm:: cleaning up counter memory for featureId ",
      U32{ Ipv4Mcast_ } );
   // The key follower stops before the tables are emptied, and the base class ends its own part
   // last.
   counterKeys_.stop();
   rateCounterTable_->rateDelAll();
   rated_.clear();
   FlexCounterControlSm::cleanupCounterMemory();
}

// Of routes that went while there was no agent.
void Ipv4McastCounterControlSm::removeStaleCounters() {
   VEK_TRACE( trace, 3, "removeStaleCounters" );
   FLIT( defaultFlitloggerHandle, "Ipv4McastCounterControlSm:: removing stale counters for featureId ",
      U32{ Ipv4Mcast_ } );
   counterKeys_.start( keysOf( mrouteCounters_ ), [ this ]( CounterIndex counterKey ) {
      VEK_TRACE( trace, 6, "removeStaleCounters deleting stale counter with key ", counterKey );
      deleteCounterEntry( counterKey );
   } );
}

// The counter goes last: by it the next agent knows what is left.
void Ipv4McastCounterControlSm::deleteCounterEntry( CounterIndex counterKey ) {
   VEK_TRACE( trace, 6, "handleActiveCounterKeyUpdate deleting counter with key ", counterKey );
   rateCounterTable_->rateDel( counterKey );
   // A key that came back would otherwise meet its old totals: 10 new packets less 1000 old ones
   // would wrap around in U64 and give a huge rate.
   rated_.erase( counterKey );
   mrouteCounters_.deleteCounterEntry( counterKey );
}

// ---- Rates and clears ----

void Ipv4McastCounterControlSm::updateRates() {
   // Set again before anything can return, so that a pass that is skipped doesn't end the polling.
   updateRatesTimer_.timeMinIs( Vek::System::currentTime() + pollingPeriod );
   if( !counterMemoryInitialized() ) {
      VEK_TRACE( trace, 2, "updateRates ipv4McastCounterSm not initialized" );
      return;
   }
   VEK_TRACE( trace, 6, "updateRates" );
   Vek::Seconds const now = rateClock_.time();
   // With the last pass at 100 and the clock at 110, elapsed is 10, and so is period, unless
   // since() gives another start: with 95 it is 15. On the opening pass both are 0.
   Vek::Seconds const elapsed = ratesTime_ ? now - ratesTime_ : 0;
   Vek::Seconds const period = ratesTime_ && rateClock_.since() ? now - rateClock_.since() : elapsed;
   // The opening pass goes on although its period is 0, because it has to record the totals from
   // which the next one measures.
   if( ratesTime_ && !period )
      return; // nobody has read the chips since
   ratesTime_ = now;
   mrouteCounters_.forEach( [ & ]( CounterIndex counterKey, PacketsAndOctets const & counts ) {
      // A key met on the opening pass starts from its present total, one that appears later from
      // 0. If each holds 500 packets, the first adds 0 and the second 500.
      auto const [ rated, isNew ] = rated_.try_emplace( counterKey, period ? PacketsAndOctets() : counts );
      RateEntry const before = rateCounterTable_->rate( counterKey );
      auto const rate = [ & ]( F64 its, U64 added ) {
         return Interface::movingAverage(
            its, static_cast<F64>( added ), elapsed, period, mcastVrfConfig_->loadInterval(), {} );
      };
      RateEntry const after{ counterKey, rate( before.packetRate, counts.packets - rated->second.packets ),
         rate( before.octetRate, counts.octets - rated->second.octets ) };
      // A new key gets its row even when its rate is 0; for the others an unchanged rate isn't
      // written again.
      if( isNew || after != before )
         rateCounterTable_->rateIs( after );
      rated->second = counts;
   } );
}

void Ipv4McastCounterControlSm::handleClearCountersOnMrouteRequest( CounterIndex const & counterKey ) {
   VEK_TRACE( trace, 6, "handleClearCountersOnMrouteRequest counterKey: ", counterKey );
   // The request is read from the configuration, not taken from the call, so one that reads as
   // false clears nothing.
   if( clearConfig_->clearCountersRequest( counterKey ) )
      mrouteCounters_.clearCounterEntry( counterKey );
}

} // namespace KoraCounters
