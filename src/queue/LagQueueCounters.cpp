/*
 * Keeps queue counts for each LAG by adding up what its member interfaces report.
 * forEachIngressKey and forEachEgressKey define the keys of a LAG, and handleLag and clear both go
 * through them, so entries are made, removed and cleared over the same set. handleLag has to have
 * run for a LAG before updateCounters can count for it: a count whose entry isn't found is only
 * logged.
 */
#include "queue/LagQueueCounters.h"

#include "flitlogger/Flitlogger.h"
#include "queue/CounterQueueUtil.h"

#include <bit>

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::CrpsCounters;
using Nelto::IntfId;
using Plinx::Lag::DestinationClass;

namespace {

Vek::Trace trace( "QueueCountersControlSm" );

using IngressKey = Plinx::Lag::IngressVoqKey;
using EgressKey = Plinx::Lag::EgressQueueKey;

} // namespace

// ---- Entries ----

template<class F>
void LagQueueCounters::forEachIngressKey( IntfId const & lagIntfId, F const & f ) const {
   // One key per class, as ingress entries don't tell unicast from multicast.
   for( U32 tc = 0; tc != CrpsCounters::trafficClasses(); ++tc )
      f( IngressKey{ lagIntfId, static_cast<U8>( tc ) } );
}

// Egress keys hold their classes as a bitmap, so class 2 is 0x04. With chassisSupportsEgqTm_,
// classes 0 to 3 also get a key shared with the class 4 above: for class 2, 0x11 << 2 is 0x44,
// which has bits 2 and 6. Eight classes and two destination classes make 16 keys, or 24 with the
// shared ones.
template<class F>
void LagQueueCounters::forEachEgressKey( IntfId const & lagIntfId, F const & f ) const {
   for( U32 tc = 0; tc != CrpsCounters::trafficClasses(); ++tc )
      for( DestinationClass const destClass : { Plinx::Lag::unicast_, Plinx::Lag::multicast_ } ) {
         f( EgressKey{ lagIntfId, static_cast<U8>( 1 << tc ), destClass } );
         if( tc < 4 && chassisSupportsEgqTm_ )
            f( EgressKey{ lagIntfId, static_cast<U8>( 0x11 << tc ), destClass } );
      }
}

LagQueueCounters::LagQueueCounters( Vek::Ptr<QueueCountersTables> const & tables,
   Vek::Ptr<Lag::Config const> const & lagConfig, Vek::Ptr<Interface::EthLagIntfConfigDir const> const & lags,
   bool chassisSupportsEgqTm )
   : tables_( tables ),
     lagConfig_( lagConfig ),
     lags_( lags ),
     chassisSupportsEgqTm_( chassisSupportsEgqTm ),
     ingress_( ingressLagQueues( *tables ) ),
     egress_( egressLagQueues( *tables ) ) {
   // LAGs that only the tables still know are gathered along with the configured ones, because
   // handleLag removes the entries of a LAG without configuration. Current and snapshot are both
   // searched, as a LAG may be left in just one of them. Collecting the ids first also means that
   // no map is changed while it is walked.
   std::set<IntfId> known;
   for( auto const & [ lagIntfId, config ] : lags_->intfConfig() )
      known.insert( lagIntfId );
   for( auto const * const map : { &ingress_.current, &ingress_.snapshot } )
      for( auto const & entry : *map )
         known.insert( entry.ingressVoqKey.intfId );
   for( auto const * const map : { &egress_.current, &egress_.snapshot } )
      for( auto const & entry : *map )
         known.insert( entry.egressQueueKey.intfId );
   for( IntfId const & lagIntfId : known )
      handleLag( lagIntfId );
}

// The configuration alone decides: a configured LAG has its keys added, any other has them
// deleted. The same call therefore serves a LAG that comes and one that goes.
void LagQueueCounters::handleLag( IntfId const & lagIntfId ) {
   VEK_TRACE( trace, 8, "handleLag", " intfId: ", lagIntfId );
   bool const configured = lags_->intfConfigHas( lagIntfId );
   VEK_TRACE( trace, 8, "handleLagIngress", " intfId: ", lagIntfId );
   forEachIngressKey( lagIntfId, [ & ]( IngressKey const & key ) {
      if( !configured ) {
         ingress_.del( key );
         VEK_TRACE( trace, 8, "deleteInvalidLagIngressVoqCounterEntriesPerIntf", " ingressVoqKey ", key );
      } else if( ingress_.add( key ) )
         VEK_TRACE( trace, 8, "createValidLagIngressVoqCounterEntriesPerIntf", " intfId: ", lagIntfId,
            " tc: ", U32{ key.tc }, " ingressVoqKey: ", key );
   } );
   VEK_TRACE( trace, 8, "handleLagEgress", " intfId: ", lagIntfId );
   forEachEgressKey( lagIntfId, [ & ]( EgressKey const & key ) {
      // More than one bit means a shared key. The trace then shows the lower of its classes, since
      // countr_zero of 0x44 is 2.
      bool const ambiguousTc = !std::has_single_bit( key.tcBitmap );
      if( !configured ) {
         egress_.del( key );
         VEK_TRACE( trace, 8, "deleteInvalidLagEgressQueueCounterEntriesPerIntf",
            ambiguousTc ? " for ambiguousTc, egressQueueKey: " : " egressQueueKey: ", key );
      } else if( egress_.add( key ) )
         VEK_TRACE( trace, 8, "createValidLagEgressQueueCounterEntriesPerIntf", " intfId: ", lagIntfId,
            ambiguousTc ? " [ambiguous] tc: " : " tc: ", std::countr_zero( key.tcBitmap ),
            " tcBitmap: ", Vek::format( "0x%x", key.tcBitmap ), " destType: ", U32{ key.destinationClass } );
   } );
}

void LagQueueCounters::clear( Vek::String const & name ) {
   VEK_TRACE( trace, 8, "clearLagQueueCounters", " key: ", name, " supportsEggTm: ", chassisSupportsEgqTm_ );
   auto const clear = []( char const * helper, auto & totals, auto const & key ) {
      VEK_TRACE( trace, 8, helper, " key: ", key );
      if( !totals.clear( key ) )
         VEK_TRACE( trace, 8, helper, " key does not exist in the current table or snapshot table" );
   };
   // The word all is tested first, so it isn't turned into an IntfId. Only configured LAGs are
   // walked, and a name that matches none of them clears nothing.
   for( auto const & [ lagIntfId, config ] : lags_->intfConfig() )
      if( name == "all" || lagIntfId == IntfId( name ) ) {
         forEachIngressKey( lagIntfId,
            [ & ]( IngressKey const & key ) { clear( "clearLagIngressVoqCounterHelper", ingress_, key ); } );
         forEachEgressKey(
            lagIntfId, [ & ]( EgressKey const & key ) { clear( "clearLagEgressVoqCounterHelper", egress_, key ); } );
      }
}

// ---- Counts ----

void LagQueueCounters::updateCounters( IntfId const & phyIntfId, IntfQueueStats const & queues, bool egress,
   std::function<bool( TrafficClass )> const & isAmbiguousTc ) {
   // The LAG is looked up at each call, so counts go to the one that the member belongs to now.
   IntfId const & lagIntfId = lagConfig_->phyIntf( phyIntfId ).lagIntfId;
   for( U32 queue = 0; queue != queues.size(); ++queue ) {
      IntfQueueRateStat const & its = queues[ queue ];
      if( its == IntfQueueRateStat() )
         continue;
      // Packets come before bytes here, the other way round than in IntfQueueRateStat, so the
      // values can't be passed on in that type's order.
      QueueBlock const counts{ its.pkts, its.bytes, its.pktsDropped, its.bytesDropped };
      // This undoes queueOf: queue 13 is class 5 with a quotient of 1, which is multicast. The
      // cast relies on DestinationClass having the same numbering.
      U32 const tc = queue % CrpsCounters::trafficClasses();
      auto const destClass = static_cast<DestinationClass>( queue / CrpsCounters::trafficClasses() );
      VEK_TRACE( trace, 2, egress ? "updateLagEgressQueueCounters" : "updateLagIngressVoqCounters",
         " phyIntfId: ", phyIntfId, " lagIntfId: ", lagIntfId, " tc: ", tc, " DestinationClass: ", U32{ destClass },
         " counts: ", its );
      // Ingress entries are keyed by class alone, so queues 5 and 13 both add to the entry of
      // class 5.
      if( !egress ) {
         if( !ingress_.count( { lagIntfId, static_cast<U8>( tc ) }, counts ) )
            FLIT( defaultFlitloggerHandle, "Cannot find ingress VOQ counter for LAG ", lagIntfId,
               "  with phyIntfId: ", phyIntfId, " and TC: ", tc );
         continue;
      }
      // The bitmap has to equal one that forEachEgressKey made, or no entry is found. One with two
      // classes has an entry only where chassisSupportsEgqTm_ is set.
      U8 const bitmap = tcBitmap( tc, isAmbiguousTc( tc ) );
      if( !egress_.count( { lagIntfId, bitmap, destClass }, counts ) )
         FLIT( defaultFlitloggerHandle, "Cannot find egress queue counter for LAG ", lagIntfId,
            "  with phyIntfId: ", phyIntfId, ", tcBitmap: 0x", Vek::format( "%x", bitmap ),
            ", and destinationClass: ", U32{ destClass } );
   }
}

} // namespace KoraCounters
