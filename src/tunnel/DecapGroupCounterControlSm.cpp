/*
 * Adds up decapsulated packets and octets under the address at which the tunnel ends. A counter
 * record carries only a chip and a hardware address; the mirrored key map turns these into a decap
 * IP, and the counts go to that IP's entry in the published table. Records that come while the
 * counter memory is not set up are dropped. Clears arrive either by interface name, through the
 * base class, or for one decap IP through the watched clear config.
 */
#include "tunnel/DecapGroupCounterControlSm.h"

#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using FlexCounters::DecapGroup_;
using FlexCounters::PacketsAndOctets;
using Nelto::IpGenAddr;

namespace {

Vek::Trace trace( "DecapGroupCounterControlSm" );

// An address of neither family passes for zero too, whatever its bytes hold.
bool isZero( IpGenAddr const & address ) {
   return ( address.af != IpGenAddr::ipv4 && address.af != IpGenAddr::ipv6 )
      || address.bytes == decltype( address.bytes )();
}

} // namespace

std::vector<Keldo::Mount> DecapGroupCounterControlSm::mounts() {
   return {
      { "hardware/counter/decapGroup/clear/config", Vek::type<Uxo::FlexCounter::DecapGroupCliClearConfig>(), "r" },
   };
}

DecapGroupCounterControlSm::DecapGroupCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : FlexCounterControlSm( status, common, trace ),
     counterKeyMap_( common->entityManager(), "hardware/kora/counter/decapGroup/counterkeymap", trace,
        "handleCounterKeyMapConfig", "DecapGroup",
        " decapIp: ", [ this ]( IpGenAddr const & decapIp ) { decapGroupCounters_.deleteCounterEntry( decapIp ); } ),
     countersClearConfig_( entity<ClearConfig const>( "hardware/counter/decapGroup/clear/config" ), this,
        { { ClearConfig::clearCountersRequestAttr, &DecapGroupCounterControlSm::handleClearCountersRequest } } ) {
   isPublished( decapGroupCounters_ );
   // Called from this body and not from the base constructor, as only here do virtual calls reach
   // this class's overrides and find its members built.
   handleInitialized( features );
}

void DecapGroupCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   // The mirror is told which addresses are already published, so that it can delete those that
   // have lost their key.
   counterKeyMap_.start( keysOf( decapGroupCounters_ ) );
}

void DecapGroupCounterControlSm::cleanupCounterMemory() {
   // Stopped before the base class cleans up, the reverse of the order in setupCounterMemory.
   counterKeyMap_.stop();
   FlexCounterControlSm::cleanupCounterMemory();
}

void DecapGroupCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 9, feature, fap, core, counterHwAddr, packets, octets );
   VEK_ASSERT( feature == DecapGroup_ );
   if( !counterMemoryInitialized() ) {
      VEK_TRACE( trace, 2, "updateCounters ignoring CRPS entry DecapGroup feature not initialized" );
      return;
   }
   // The pointer type is part of the key: hardware address 100 is looked up as { 100, 1 } on a
   // chip that generates in-LIF index pointers and as { 100, 2 } on the others.
   U8 const ptrType = fapGeneratesInLifIndexCounterPtrs( commonSmInfo()->koraStatus()->fapType( fap ) ) ? 1 : 2;
   auto const & its = hints( fap, counterHwAddr );
   if( auto const decapIp = counterKeyMap_.object( { counterHwAddr, ptrType }, its.object ) )
      counterKeyMap_.count( decapGroupCounters_, *decapIp, PacketsAndOctets{ packets, octets }, its.counts );
   else
      VEK_TRACE( trace, 2, "updateCounters DecapIp not found for counterAddress: ", counterHwAddr );
}

void DecapGroupCounterControlSm::clearCounters( Vek::String const & intfName ) {
   if( counterMemoryInitialized() && intfName == "all" )
      VEK_TRACE( trace, 3, "handleClearCountersOnIntfRequest Clearing all DecapGroup counters" );
   FlexCounterControlSm::clearCounters( intfName );
}

void DecapGroupCounterControlSm::handleClearCountersRequest( IpGenAddr const & decapIp ) {
   VEK_TRACE( trace, 1, "handleClearCountersRequest key: ", decapIp );
   // Being notified is not enough to clear: the counter memory must be set up, the request's value
   // must be true and the address must not be zero.
   if( !counterMemoryInitialized() )
      VEK_TRACE( trace, 3, "handleClearCountersRequest DecapGroup counter feature is not initialzed!" );
   else if( !countersClearConfig_->clearCountersRequest( decapIp ) )
      VEK_TRACE( trace, 3, "handleClearCountersRequest Skip clear request for CounterClearKey: ", decapIp,
         " Request value is not True." );
   else if( isZero( decapIp ) )
      VEK_TRACE( trace, 3, "handleClearCountersRequest Decap IP address is zero, skip it." );
   else
      decapGroupCounters_.clearCounterEntry( decapIp );
}

} // namespace KoraCounters
