#include "queue/LagQueueCounters.h"

#include "flitlogger/Flitlogger.h"
#include "queue/CounterQueueUtil.h"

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

template<class Key, class Entry>
void LagQueueCounters::Totals<Key, Entry>::add( Key const & key ) {
   bool const known = current.lookup( key ).has_value();
   if( !known || !snapshot.lookup( key ) )
      snapshot.is( { key } );
   if( !known )
      current.is( { key } );
}

template<class Key, class Entry>
void LagQueueCounters::Totals<Key, Entry>::del( Key const & key ) {
   current.del( key );
   snapshot.del( key );
}

template<class Key, class Entry>
void LagQueueCounters::Totals<Key, Entry>::clear( Key const & key ) {
   if( auto const total = current.lookup( key ) )
      snapshot.is( *total );
}

template<class Key, class Entry>
bool LagQueueCounters::Totals<Key, Entry>::count( Key const & key, IntfQueueRateStat const & counts ) {
   Entry * const entry = current.entry( key );
   if( !entry )
      return false;
   entry->pktEnq += counts.pkts;
   entry->byteEnq += counts.bytes;
   entry->pktDrop += counts.pktsDropped;
   entry->byteDrop += counts.bytesDropped;
   current.commit( entry );
   return true;
}

template<class F>
void LagQueueCounters::forEachIngressKey( IntfId const & lagIntfId, F const & f ) const {
   for( U32 tc = 0; tc != CrpsCounters::trafficClasses(); ++tc )
      f( IngressKey{ lagIntfId, static_cast<U8>( tc ) } );
}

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
     ingress_{ tables->ingressLagVoqCountersCurrentTable()->ingressVoqCountersEntry(),
        tables->ingressLagVoqCountersSnapshotTable()->ingressVoqCountersEntry() },
     egress_{ tables->egressLagQueueCountersCurrentTable()->egressQueueCountersEntry(),
        tables->egressLagQueueCountersSnapshotTable()->egressQueueCountersEntry() } {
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

void LagQueueCounters::handleLag( IntfId const & lagIntfId ) {
   VEK_TRACE( trace, 8, "handleLag", " intfId: ", lagIntfId );
   bool const configured = lags_->intfConfigHas( lagIntfId );
   auto const update = [ & ]( auto & totals, auto const & key ) {
      VEK_TRACE( trace, 8, configured ? "createValid" : "deleteInvalid", "Lag counter entry: ", key );
      if( configured )
         totals.add( key );
      else
         totals.del( key );
   };
   forEachIngressKey( lagIntfId, [ & ]( IngressKey const & key ) { update( ingress_, key ); } );
   forEachEgressKey( lagIntfId, [ & ]( EgressKey const & key ) { update( egress_, key ); } );
}

void LagQueueCounters::clear( Vek::String const & name ) {
   VEK_TRACE( trace, 8, "clearLagQueueCounters", " key: ", name, " supportsEggTm: ", chassisSupportsEgqTm_ );
   for( auto const & [ lagIntfId, config ] : lags_->intfConfig() )
      if( name == "all" || lagIntfId == IntfId( name ) ) {
         forEachIngressKey( lagIntfId, [ this ]( IngressKey const & key ) { ingress_.clear( key ); } );
         forEachEgressKey( lagIntfId, [ this ]( EgressKey const & key ) { egress_.clear( key ); } );
      }
}

// ---- Counts ----

void LagQueueCounters::updateCounters( IntfId const & phyIntfId, IntfQueueStats const & queues, bool egress,
   std::function<bool( TrafficClass )> const & isAmbiguousTc ) {
   IntfId const & lagIntfId = lagConfig_->phyIntf( phyIntfId ).lagIntfId;
   for( U32 queue = 0; queue != queues.size(); ++queue ) {
      if( queues[ queue ] == IntfQueueRateStat() )
         continue;
      U32 const tc = queue % CrpsCounters::trafficClasses();
      auto const destClass = static_cast<DestinationClass>( queue / CrpsCounters::trafficClasses() );
      bool known;
      if( egress )
         known = egress_.count( { lagIntfId, tcBitmap( tc, isAmbiguousTc( tc ) ), destClass }, queues[ queue ] );
      else
         known = ingress_.count( { lagIntfId, static_cast<U8>( tc ) }, queues[ queue ] );
      if( !known )
         FLIT( defaultFlitloggerHandle,
            egress ? "Cannot find egress queue counter for LAG " : "Cannot find ingress VOQ counter for LAG ",
            lagIntfId, "  with phyIntfId: ", phyIntfId, " and TC: ", tc );
   }
}

} // namespace KoraCounters
