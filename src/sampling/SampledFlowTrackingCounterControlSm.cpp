/*
 * Adds the packets and octets that the chips report for hardware counters to the flows they belong
 * to, and stamps each flow with its interface and the time of the round. counterKeyMap_ leads from
 * address and chip to the flow, and has flows deleted that are no longer held. The offload status
 * is followed beside it, because it lists the flows that may still keep their counts.
 */
#include "sampling/SampledFlowTrackingCounterControlSm.h"

#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using FlexCounters::SampledFlowTracking_;
using FlowTracking::IpFlowKey;

namespace {
Vek::Trace trace( "SampledFlowTrackingCounterControlSm" );
}

// The callbacks given to counterKeyMap_ use hoFlowStatus_, which is constructed after it, so they
// must not run before start is called. hoFlowBirth_ tests the pointer because it is set before the
// assertion below.
SampledFlowTrackingCounterControlSm::SampledFlowTrackingCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     counterKeyMap_(
        common->entityManager(), "hardware/kora/counter/sampledFlowTracking/counterkeymap",
        [ this ]( IpFlowKey const & flowKey ) { flowCounters_.deleteCounterEntry( flowKey ); },
        [ this ]( IpFlowKey const & flowKey ) { return mayHold( hoFlowStatus_->hoFlow(), flowKey ); } ),
     hoFlowStatus_( mountTable<HoFlowStatus>(
                       common->entityManager(), "flowtracking/sampled/hwOffload/status", VekPlinx::notified ),
        this, { { HoFlowStatus::hoFlowAttr, &SampledFlowTrackingCounterControlSm::handleHoFlow } } ),
     hoFlowBirth_( hoFlowStatus_ ? hoFlowStatus_->hoFlow().birth() : 0 ) {
   VEK_ASSERT( hoFlowStatus_ );
   isPublished( flowCounters_ );
   handleInitialized( features );
}

void SampledFlowTrackingCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 7, feature, fap, core, counterHwAddr, packets, octets );
   VEK_ASSERT( feature == SampledFlowTracking_, "unsupported feature ", feature );
   // The clock is read once a round: now_ stays until countersDone sets it to 0, so flows counted
   // in the same round get the same time.
   if( !now_ )
      now_ = Vek::System::currentTimeUtc();
   // The chip is part of the key, so the same address on two chips can belong to two flows.
   CounterHwKey const hwKey{ counterHwAddr, fap };
   auto const & its = hints( fap, counterHwAddr );
   if( auto const flow = counterKeyMap_.object( hwKey, its.object ) )
      counterKeyMap_.count(
         flowCounters_, flow->flowKey, FlowCounts{ packets, octets, flow->intfId, now_ }, its.counts );
   else
      VEK_TRACE( trace, 6, "updateCounters No Sampled flow trackimg keymap entry for hwKey: ", hwKey );
}

void SampledFlowTrackingCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   // Flows that are already in the table are handed over at the start, so that those which nobody
   // holds any longer can be found.
   counterKeyMap_.start( keysOf( flowCounters_ ) );
}

void SampledFlowTrackingCounterControlSm::cleanupCounterMemory() {
   // Undoes the setup in reverse: the follower stops before the base class cleans up the counters
   // it works on.
   counterKeyMap_.stop();
   FlexCounterControlSm::cleanupCounterMemory();
}

} // namespace KoraCounters
