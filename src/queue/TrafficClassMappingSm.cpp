/*
 * Keeps the TrafficClassMapping in step with QoS. A change of a class in Qos::Status, or of either
 * attribute in Qos::HwStatus, reaches a handler that compares what QoS tells now with what is
 * stored. If they differ, the whole table is rebuilt, with mappingValid false meanwhile and the
 * version raised at the end. The constructor sends the classes through the same handlers once, so
 * a valid mapping that already agrees keeps its version.
 */
#include "queue/TrafficClassMappingSm.h"

#include "queue/CounterQueueUtil.h"
#include "vek/Trace.h"

namespace KoraCounters {

namespace {

Vek::Trace trace( "TrafficClassMappingSm" );

} // namespace

TrafficClassMappingSm::TrafficClassMappingSm( Vek::Ptr<TrafficClassMapping> const & mapping,
   Vek::Ptr<Qos::Status const> const & qosStatus, Vek::Ptr<Qos::HwStatus const> const & qosHwStatus )
   : trafficClassMapping_( mapping ),
     qosStatus_( qosStatus ),
     tcToCos_( qosStatus, VEK_KEYS( Qos::Status, tcToCos ), this, &TrafficClassMappingSm::handleTcToCosMap ),
     tcToTxQueue_(
        qosStatus, VEK_KEYS( Qos::Status, tcToTxQueue ), this, &TrafficClassMappingSm::handleTcToTxQueueMap ),
     qosHwStatus_( qosHwStatus, this,
        { { Qos::HwStatus::tcToCosAttr, &TrafficClassMappingSm::handleTcToCosMap },
           { Qos::HwStatus::tcToTxQueueAttr, &TrafficClassMappingSm::handleTcToTxQueueMap } } ) {
   handleInitialized();
}

void TrafficClassMappingSm::handleInitialized() {
   VEK_TRACE( trace, 0, "TrafficClassMappingSm::", "handleInitialized" );
   if( !trafficClassMapping_->mappingValid() ) { // the last agent died in the midst of a rebuild, or there was none
      // The entries have to go, since cosOf and txQueueOf fall back to what is stored and would
      // carry a half-made mapping on.
      trafficClassMapping_->tcToCosDelAll();
      trafficClassMapping_->tcToTxQueueDelAll();
   }
   // The first class that differs rebuilds the table for all, so the classes after it find nothing
   // changed.
   for( U32 tc = 0; tc <= Qos::TrafficClass::bounds.first; ++tc )
      handleTcToCosMap( tc );
   for( U32 tc = 0; tc <= Qos::TrafficClass::bounds.first; ++tc )
      handleTcToTxQueueMap( tc );
}

void TrafficClassMappingSm::handleTcToCosMap( Qos::TrafficClass tc ) {
   VEK_TRACE( trace, 0, "TrafficClassMappingSm::", "handleTcToCosMap", "( ", tc, " )" );
   if( tc >= trafficClasses ) {
      VEK_TRACE( trace, 8, "TrafficClassMappingSm::", "handleTcToCosMap", "( ", tc, " ) ",
         " greater than or equal to trafficClasses" );
      return;
   }
   // Where QoS tells nothing, cosOf gives back the stored value, so silence does not look like a
   // change.
   Qos::Cos const cos = cosOf( tc.value() );
   if( trafficClassMapping_->tcToCos( tc.value() ) == cos ) {
      VEK_TRACE(
         trace, 8, "TrafficClassMappingSm::", "handleTcToCosMap", "( ", tc, " ) ", " unchanged cos of ", cos );
      return;
   }
   updateTcToCosMapping();
}

void TrafficClassMappingSm::handleTcToTxQueueMap( Qos::TrafficClass tc ) {
   VEK_TRACE( trace, 0, "TrafficClassMappingSm::", "handleTcToTxQueueMap", "( ", tc, " )" );
   if( tc >= trafficClasses ) {
      VEK_TRACE( trace, 8, "TrafficClassMappingSm::", "handleTcToTxQueueMap", "( ", tc, " ) ",
         " greater than or equal to trafficClasses" );
      return;
   }
   Qos::TxQueueId const queue = txQueueOf( tc.value() );
   if( trafficClassMapping_->tcToTxQueue( tc.value() ) == queue ) {
      VEK_TRACE(
         trace, 8, "TrafficClassMappingSm::", "handleTcToTxQueueMap", "( ", tc, " ) ", " unchanged txQ of ", queue );
      return;
   }
   updateTcToTxQueueMapping();
}

Qos::Cos TrafficClassMappingSm::cosOf( TrafficClass tc ) const {
   Qos::Cos const told = qosCosFromTc( qosStatus_, qosHwStatus_, tc );
   return told.isNull() ? trafficClassMapping_->tcToCos( tc ) : told;
}

Qos::TxQueueId TrafficClassMappingSm::txQueueOf( TrafficClass tc ) const {
   Qos::TxQueueId const told = qosTxQueueFromTc( qosStatus_, qosHwStatus_, tc );
   return told.isNull() ? trafficClassMapping_->tcToTxQueue( tc ) : told;
}

void TrafficClassMappingSm::updateTcToCosMapping() {
   VEK_TRACE( trace, 7, "updateTcToCosMapping" );
   TrafficClassMapping & its = *trafficClassMapping_;
   // Stays false until the loop is through: an agent that dies in between leaves a mark by which
   // handleInitialized knows to empty the mapping.
   its.mappingValidIs( false );
   for( U32 tc = 0; tc != trafficClasses; ++tc )
      its.tcToCosIs( tc, cosOf( tc ) );
   its.mappingValidIs( true );
   its.mappingVersionNumberInc( 1 );
}

void TrafficClassMappingSm::updateTcToTxQueueMapping() {
   VEK_TRACE( trace, 7, "updateTcToTxQueueMapping" );
   TrafficClassMapping & its = *trafficClassMapping_;
   its.mappingValidIs( false );
   // Left from the last build, these would make a class collide with its own former entry.
   // tcToTxQueue is not emptied, as txQueueOf may need its old values.
   its.txQTcLsbToTcDelAll();
   its.isAmbiguousTcDelAll();
   for( U32 tc = 0; tc != trafficClasses; ++tc ) {
      Qos::TxQueueId const queue = txQueueOf( tc );
      // The reverse look-up has just the queue and the two low bits of the class. If classes 1 and
      // 5 both use queue 3, both have the key { 3, 1 }: class 1 keeps the entry, and at 5 both are
      // marked ambiguous.
      TxQTcLsb const key{ queue, static_cast<U8>( tc & 3 ) };
      if( its.txQTcLsbToTcHas( key ) ) {
         its.isAmbiguousTcIs( its.txQTcLsbToTc( key ), true );
         its.isAmbiguousTcIs( tc, true );
      } else
         its.txQTcLsbToTcIs( key, tc );
      its.tcToTxQueueIs( tc, queue );
   }
   its.mappingValidIs( true );
   its.mappingVersionNumberInc( 1 );
}

} // namespace KoraCounters
