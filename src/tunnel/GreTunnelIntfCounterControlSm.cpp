/*
 * Counts packets and octets of GRE tunnel interfaces, each direction under a key of its own,
 * summed over the chips. Ingress records are mapped straight to an interface name, egress ones to
 * a tunnel index that is then turned into a name. The sums stay in
 * greTunnelIntfAllFapsCounterInfo_, from which the poller fetches them through intfStats. The two
 * key maps run only as long as there is a poller, and drop the entries of interfaces that go.
 */
#include "tunnel/GreTunnelIntfCounterControlSm.h"

#include "flexcounters/FlexCounters.h"

namespace KoraCounters {

using namespace FlexCounters;
using Nelto::IntfId;
using Tunnel::TunnelTable::TunnelId;

namespace {
Vek::Trace trace( "GreTunnelIntfCounterControlSm" );
}

std::vector<Keldo::Mount> GreTunnelIntfCounterControlSm::mounts() {
   return {
      { "interface/config/tunnel/intf", Vek::type<Interface::TunnelIntfConfigDir>(), "r" },
      { "interface/status/tunnel/intf", Vek::type<Interface::TunnelIntfStatusDir>(), "r" },
      { "routing/hardware/status", Vek::type<Routing::Hardware::Status>(), "r" },
   };
}

GreTunnelIntfCounterControlSm::GreTunnelIntfCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common )
   : PolledFeatureSm( status, common, trace ),
     greTunnelIntfAllFapsCounterInfo_( "KoraCounters/greTunnelIntfAllFapsCounterInfo", 256 ),
     ingressCounterKeyMap_( common->entityManager(), "hardware/kora/counter/gretunnelintf/ingress/counterkeymap",
        trace, "handleIngressCounterKeyMapConfig", "GreTunnelInterface", " intfId: ",
        [ this ]( IntfId const & intfId ) {
           // False marks the ingress entry; the egress entry of the same interface is left to the
           // other map.
           removeCounter( { intfId, false } );
        } ),
     egressCounterKeys_(
        common->entityManager(), trace, 3, "handleEgressCounterKeyMapConfig",
        [ this ]( CounterIndex index ) {
           // An index that leads to no interface has no entry to remove.
           if( IntfId const & intfId = tunnelIntfId( index ); intfId != IntfId() )
              removeCounter( { intfId, true } );
        },
        "GreTunnelInterface" ) {
   handleInitialized( features );
}

// Keeps names in a small table, so that not every record has to build one. Two indexes that differ
// by a multiple of its size share a slot and push each other out. The returned reference is
// therefore good only until the next call, and callers copy the name into a key.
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
   CounterIndex const * index = nullptr;
   if( feature == GreTunnelIntfIngress_ ) {
      // Ingress addresses are mapped for any chip, whereas the egress lookup below needs the chip
      // that sent the record.
      if( auto const intfId = ingressCounterKeyMap_.object( { counterHwAddr, FapId::anyFap() }, its.object ) )
         key.intfId = *intfId;
   } else {
      VEK_ASSERT( feature == GreTunnelIntfEgress_, "unrecognized featureID in CRPS entry: ", feature );
      index = egressCounterKeys_.object( { counterHwAddr, fap }, its.object );
      if( index )
         key.intfId = tunnelIntfId( *index );
   }
   // The name is still empty if the lookup found nothing or the index is no tunnel interface; such
   // a record is dropped.
   if( key.intfId == IntfId() )
      return;
   VEK_TRACE( trace, 9, "updateGreTunnelIntfCounterEntry intfId:", key.intfId, " egressPkt:", key.egressPkt,
      " packets:", packets, " octets:", octets );
   PacketsAndOctets const counts{ packets, octets };
   // An entry that is already counted is increased without asking the key map. Only if that fails
   // must the map admit the object, by index for egress and by name for ingress, before counterInc
   // may add it.
   if( !greTunnelIntfAllFapsCounterInfo_.knownCounterInc( key, counts, its.counts )
      && ( index ? egressCounterKeys_.admit( *index ) : ingressCounterKeyMap_.admit( key.intfId ) ) )
      greTunnelIntfAllFapsCounterInfo_.counterInc( key, counts );
}

// ---- What is published ----

Vek::Ptr<UxoCounters::GreTunnelIntfCountersSm> GreTunnelIntfCounterControlSm::pollerFactory() {
   return Vek::make<UxoCounters::GreTunnelIntfCountersSm>(
      commonSmInfo()->entityManager(),
      Uxo::IntfPaths{ "interface/config/tunnel/intf", "interface/status/tunnel/intf", Catalogue::greTunnels },
      entity<Routing::Hardware::Status const>( "routing/hardware/status" )->numTunnelIntfs(),
      [ this ]( IntfId const & intfId ) { return intfStats( intfId ); },
      [ this ]( IntfId const & intfId ) {
         // One direction is enough for the interface to count as there.
         return ingressCounterKeyMap_.isThere( intfId ) || egressCounterKeys_.isThere( tunnelIndex( intfId ) );
      } );
}

// The way back from tunnelIntfId: "Tunnel12" gives 12, which is then combined with the GRE tunnel
// type.
CounterIndex GreTunnelIntfCounterControlSm::tunnelIndex( IntfId const & intfId ) {
   return TunnelId::convertToTunnelValue(
      Tunnel::TunnelTable::greTunnelIntf_, Nelto::numberAfter( "Tunnel", intfId ) );
}

// Sorts the keys that are already counted by direction, as each map wants its own kind. They are
// copied out first because start may end in removeCounter, which deletes from the very table being
// walked.
void GreTunnelIntfCounterControlSm::handlePollerMade() {
   std::vector<IntfId> in;
   std::vector<CounterIndex> out;
   greTunnelIntfAllFapsCounterInfo_.forEachKey( [ & ]( GreTunnelIntfCounterKey const & key ) {
      if( key.egressPkt )
         out.push_back( tunnelIndex( key.intfId ) );
      else
         in.push_back( key.intfId );
   } );
   ingressCounterKeyMap_.start( in );
   egressCounterKeys_.start( out );
}

void GreTunnelIntfCounterControlSm::handlePollerGone() {
   ingressCounterKeyMap_.stop();
   egressCounterKeys_.stop();
}

std::optional<UxoCounters::GreTunnelIntfCountersSm::Polled> GreTunnelIntfCounterControlSm::intfStats(
   IntfId const & intfId ) const {
   VEK_TRACE( trace, 8, "intfStats intfId: ", intfId );
   // Other interfaces get no answer at all, which differs from a tunnel whose counts are zero.
   if( !Nelto::TunnelIntfId::isTunnelIntfId( intfId ) )
      return std::nullopt;
   // Passes on with the sums which directions are not enabled, so that their zeros can be told
   // from real ones.
   return { { intfStatistics( greTunnelIntfAllFapsCounterInfo_, intfId ),
      uncounted( isEnabled( GreTunnelIntfIngress_ ), isEnabled( GreTunnelIntfEgress_ ) ) } };
}

// ---- Interfaces that go ----

// The interface may still be there, and be counted under another key.
void GreTunnelIntfCounterControlSm::removeCounter( GreTunnelIntfCounterKey const & key ) {
   // Polled once while the entry still counts, so that its last sums are seen, and once after it
   // has gone, so that only the other direction's remain.
   pollObject( key.intfId );
   greTunnelIntfAllFapsCounterInfo_.counterDel( key );
   pollObject( key.intfId );
}

} // namespace KoraCounters
