#include "tunnel/GreTunnelIntfCounterControlSm.h"

namespace KoraCounters {

using namespace FlexCounters;
using Nelto::IntfId;

namespace {
Vek::Trace trace( "GreTunnelIntfCounterControlSm" );
}

GreTunnelIntfCounterControlSm::GreTunnelIntfCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : PolledFeatureSm( status, common, trace ),
     greTunnelIntfAllFapsCounterInfo_( "KoraCounters/greTunnelIntfAllFapsCounterInfo", 256 ),
     ingressCounterKeyMap_( common->entityManager(), "hardware/kora/counter/gretunnelintf/ingress/counterkeymap",
        trace, "handleIngressCounterKeyMapConfig", "GreTunnelInterface", " intfId: ", this,
        &GreTunnelIntfCounterControlSm::handleIntfGone ),
     egressCounterKeys_( common->entityManager(), trace, this, &GreTunnelIntfCounterControlSm::handleTunnelGone ) {
   handleInitialized( { GreTunnelIntfIngress_, GreTunnelIntfEgress_ } );
}

IntfId const & GreTunnelIntfCounterControlSm::tunnelIntfId( CounterIndex index ) {
   Name & its = tunnelIntfIds_[ index % tunnelIntfIds_.size() ];
   if( its.index != index ) {
      auto const tunnelId = TunnelCounterKeys::tunnelId( index );
      its = { index, tunnelId ? Tunnel::TunnelTable::L3IntfTunnelTableBase::tunnelIntfId( *tunnelId ) : IntfId() };
   }
   return its.intfId;
}

void GreTunnelIntfCounterControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   traceCounts( 9, feature, fap, core, counterHwAddr, packets, octets );
   auto const & its = hints( fap, counterHwAddr );
   GreTunnelIntfCounterKey key{ {}, feature == GreTunnelIntfEgress_ };
   if( feature == GreTunnelIntfIngress_ ) {
      if( auto const intfId = ingressCounterKeyMap_.object( { counterHwAddr, FapId::anyFap() }, its.object ) )
         key.intfId = *intfId;
   } else {
      VEK_ASSERT( feature == GreTunnelIntfEgress_, "unrecognized featureID in CRPS entry: ", feature );
      if( auto const index = egressCounterKeys_.counterIndex( { counterHwAddr, fap }, its.object ) )
         key.intfId = tunnelIntfId( *index );
   }
   if( key.intfId == IntfId() )
      return;
   VEK_TRACE( trace, 9, "updateGreTunnelIntfCounterEntry intfId:", key.intfId, " egressPkt:", key.egressPkt,
      " packets:", packets, " octets:", octets );
   greTunnelIntfAllFapsCounterInfo_.counterInc( key, { packets, octets }, its.counts );
}

// ---- What is published ----

Vek::Ptr<UxoCounters::GreTunnelIntfCountersSm> GreTunnelIntfCounterControlSm::pollerFactory() {
   auto const routing = entity<Routing::Hardware::Status const>( "routing/hardware/status" );
   return Vek::make<UxoCounters::GreTunnelIntfCountersSm>( commonSmInfo()->entityManager(),
      Uxo::IntfPaths{
         "interface/config/tunnel/intf", "interface/status/tunnel/intf", "interface/counter/tunnel/fastpath" },
      routing ? routing->numTunnelIntfs() : 0, [ this ]( IntfId const & intfId ) { return intfStats( intfId ); } );
}

void GreTunnelIntfCounterControlSm::handlePollerMade() {
   ingressCounterKeyMap_.start();
   removeStaleCounters();
}

std::optional<UxoCounters::GreTunnelIntfCountersSm::Polled> GreTunnelIntfCounterControlSm::intfStats(
   IntfId const & intfId ) const {
   VEK_TRACE( trace, 8, "intfStats intfId: ", intfId );
   if( !Nelto::TunnelIntfId::isTunnelIntfId( intfId ) )
      return std::nullopt;
   return { { intfStatistics( greTunnelIntfAllFapsCounterInfo_, intfId ),
      uncounted( isEnabled( GreTunnelIntfIngress_ ), isEnabled( GreTunnelIntfEgress_ ) ) } };
}

// ---- Interfaces that go ----

void GreTunnelIntfCounterControlSm::removeStaleCounters() { // that went while nothing was counted
   auto const inUse = egressCounterKeys_.inUse();
   if( !inUse )
      return;
   std::set<IntfId> intfIds;
   for( CounterIndex const index : *inUse )
      intfIds.insert( tunnelIntfId( index ) );
   greTunnelIntfAllFapsCounterInfo_.forEachKey( [ & ]( GreTunnelIntfCounterKey const & key ) {
      if( key.egressPkt && !intfIds.contains( key.intfId ) )
         removeCounter( key );
   } );
}

void GreTunnelIntfCounterControlSm::handleIntfGone( IntfId const & intfId ) { removeCounter( { intfId, false } ); }

void GreTunnelIntfCounterControlSm::handleTunnelGone( CounterIndex index ) {
   removeCounter( { tunnelIntfId( index ), true } );
}

// The interface may still be there, and be counted under another key.
void GreTunnelIntfCounterControlSm::removeCounter( GreTunnelIntfCounterKey const & key ) {
   pollObject( key.intfId );
   greTunnelIntfAllFapsCounterInfo_.counterDel( key );
   pollObject( key.intfId );
}

} // namespace KoraCounters
