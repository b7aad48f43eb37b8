#include "queue/QueueCountersControlSm.h"

#include "flitlogger/Flitlogger.h"
#include "queue/CounterQueueUtil.h"
#include "queue/QueueCountersTables.h"

#include <numeric>

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::SlotInfo;
using Hardware::Kora::Status;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "QueueCountersControlSm" );

struct Texts { // of traces
   char const * deleted;
   char const * created;
   char const * key;
};

Texts textsOf( IngressVoqKey const & ) {
   return { "deleteInvalidIngressVoqCounterEntries", "createValidIngressVoqEntryPerIntfVoq", " ingressVoqKey " };
}

Texts textsOf( EgressQueueKey const & key ) {
   return { "deleteInvalidEgressQueueCounterEntries",
      isEgressTmEntry( key ) ? "createValidEgressTmQueueCounterEntriesPerIntf"
                             : "createValidEgressLsbQueueCounterEntriesPerIntf",
      " egressQueueKey " };
}

} // namespace

QueueCountersControlSm::QueueCountersControlSm( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping, Vek::Ptr<Lag::Config const> const & lagConfig,
   Vek::Ptr<Interface::EthLagIntfConfigDir const> const & ethLagIntfConfigDir,
   Vek::Ptr<VoqCounters::Status> const & voqStatus, Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
   Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCounters )
   : FlexCounterControlSm( status, common ),
     voqStatus_( voqStatus ),
     lagConfig_( lagConfig ),
     intfDiscardCounters_( intfDiscardCounters ),
     intfQueueCounters_( intfQueueCounters ),
     koraStatus_( common->koraStatus(), this,
        { { Status::portMapVersionNumberAttr, &QueueCountersControlSm::handlePortMapVersion } } ),
     tmMapping_( tmMapping, this,
        { { KoraTm::TmMapping::tmMapVersionNumberAttr, &QueueCountersControlSm::handlePortMapVersion } } ),
     trafficClassMapping_( trafficClassMapping, this,
        { { TrafficClassMapping::mappingVersionNumberAttr, &QueueCountersControlSm::handleTcToTxQueueMap } } ),
     ethLagIntfConfigDir_( ethLagIntfConfigDir, this,
        { { Interface::EthLagIntfConfigDir::intfConfigAttr, &QueueCountersControlSm::handleLag } } ) {
   VEK_TRACE( trace, 8, "handleInitialized" );
   handleInitialized( { FlexCounters::IngressVoq_, FlexCounters::EgressQueue_ } );
}

// ---- Memory ----

QueueCountersControlSm::Memory::Memory(
   QueueCountersControlSm const & sm, Vek::Ptr<QueueCountersTables> const & tables )
   : ingress( "IngressVoq",
      { tables->ingressVoqCountersCurrentTable()->ingressVoqCountersMap(), tables->ingressCurrentMem() },
      { tables->ingressVoqCountersSnapshotTable()->ingressVoqCountersMap(), tables->ingressSnapshotMem() } ),
     egress( "EgressQueue",
        { tables->egressQueueCountersCurrentTable()->egressQueueCountersMap(), tables->egressCurrentMem() },
        { tables->egressQueueCountersSnapshotTable()->egressQueueCountersMap(), tables->egressSnapshotMem() } ),
     lag( tables, sm.lagConfig_, sm.ethLagIntfConfigDir_.get(),
        chassisSupportsEgqTmQueueCounters( sm.koraStatus_.get() ) ),
     records( sm.koraStatus_.get(), sm.tmMapping_.get(), sm.trafficClassMapping_.get(), sm.intfDiscardCounters_,
        sm.intfQueueCounters_, tables, lag ) {}

void QueueCountersControlSm::setupCounterMemory() {
   VEK_TRACE( trace, 8, "setupCounterMemory" );
   memory_.emplace( *this, mountQueueCountersTables( koraStatus_.get(), commonSmInfo()->entityManager(), true ) );
   faps_.resize( koraStatus_->maxFapsInSystem() + 1 );
   std::iota( faps_.begin(), faps_.end(), 0 );
   handlePortMapVersion();
   handleTcToTxQueueMap();
}

void QueueCountersControlSm::cleanupCounterMemory() {
   VEK_TRACE( trace, 8, "cleanupCounterMemory" );
   memory_.reset();
   unmountQueueCountersTables( koraStatus_.get(), commonSmInfo()->entityManager() );
}

// ---- Records ----

void QueueCountersControlSm::updateCounters(
   FeatureId feature, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 octets ) {
   if( !memory_ ) {
      FLIT( defaultFlitloggerHandle,
         "QueueCountersControlSm::updateCounters: counter table does not exist, featureId: ", U32{ feature } );
      VEK_TRACE( trace, 8, "updateCounters: counter table does not exist, featureId: ", feature );
      return;
   }
   QueueRecords::Record const record{ fap, core, counterHwAddr, packets, octets };
   bool const ingress = feature == FlexCounters::IngressVoq_;
   try {
      if( ingress )
         memory_->records.handleIngressEntry( record );
      else
         memory_->records.handleEgressEntry( record );
   } catch( Vek::RangeException const & ) {
      auto const revision = tmMapping_->fapTmMap( fap ).fapRevision;
      FLIT( defaultFlitloggerHandle, "Entry address ", counterHwAddr, " is not a valid ",
         ingress                            ? "ingress VOQ"
            : useEgqTm( revision.majorRev ) ? "egress TM"
                                            : "egress queue",
         " CRPS entry for fapRevision ", U32{ revision.majorRev }, " ", U32{ revision.minorRev }, " on fapId ", fap );
   }
}

void QueueCountersControlSm::countersDone() {
   if( memory_ )
      memory_->records.done();
}

// ---- Cards and ports ----

void QueueCountersControlSm::handlePortMapVersion() {
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "handlePortMapVersion" );
   VEK_TRACE( trace, 8, "handlePortMapVersion" );
   if( !memory_ || !koraStatus_->portMapValid() || !tmMapping_->tmMapValid() )
      return;
   auto const cards = changedCards();
   for( SlotInfo const & card : cards )
      forEachFap( card, [ this ]( U32 fap ) { forgetFap( fap ); } );
   intfSppidCache_ = Vek::make<IntfSppidCache>( koraStatus_.get(), tmMapping_.get() );
   memory_->records.handlePortMap();
   VEK_TRACE( trace, 8, "reconcileQueueCounterEntries" );
   reconcileIngressQueues();
   reconcileEgressQueues();
   updateFaps();
   for( SlotInfo const & card : cards )
      voqStatus_->slotHandledGenIdTimeIs( card.slotId, card.cardGenIdTime );
   voqStatus_->lastHandledPortMapVersionNumberIs( koraStatus_->portMapVersionNumber() );
}

// Slots whose card has gone or was replaced.
std::vector<SlotInfo> QueueCountersControlSm::changedCards() const {
   std::vector<SlotInfo> cards;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      if( slot.slotType == Hardware::Kora::linecardSlot
         && shouldHandleCardRemoval( koraStatus_.get(), voqStatus_, slot ) ) {
         VEK_TRACE( trace, 8, "handlePortMapVersion", " iterSlotId: ", slot.slotId,
            " localTime: ", voqStatus_->slotHandledGenIdTime( slot.slotId ),
            " slotInfo cardGenIdTime: ", slot.cardGenIdTime, " slotInfo slotState: ", slot.slotState );
         cards.push_back( slot );
      }
   return cards;
}

template<class F>
void QueueCountersControlSm::forEachFap( SlotInfo const & slot, F const & f ) const {
   U32 const end = std::min( slot.firstFapId + koraStatus_->maxFapsPerSlot(), koraStatus_->maxFapsInSystem() );
   for( U32 fap = slot.firstFapId; fap < end; ++fap )
      f( fap );
}

void QueueCountersControlSm::forgetFap( U32 fap ) {
   VEK_TRACE( trace, 8, "handlePortMapVersion", " Adding VOQ counters from FAP ", fap, " to the accumulator FAP" );
   for( auto const & queue : memory_->ingress )
      memory_->ingress.moveToSum( queue, fap );
   VEK_TRACE( trace, 8, "handlePortMapVersion", " Zeroing out counters for FAP ", fap );
   for( auto const & queue : memory_->egress )
      if( queue.egressQueueKey.fapId == FapId::myFap() )
         memory_->egress.zero( queue, fap );
   memory_->ingress.wipe( fap );
   memory_->egress.wipe( fap );
   std::erase( faps_, fap ); // new queues need not look there, which would take memory
}

// A slot without a card has counted nothing since its last one was forgotten.
void QueueCountersControlSm::updateFaps() {
   std::vector<bool> empty( koraStatus_->maxFapsInSystem() + 1 );
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      if( slot.slotType == Hardware::Kora::linecardSlot )
         forEachFap( slot, [ & ]( U32 fap ) { empty[ fap ] = !koraStatus_->fapNameHas( fap ); } );
   faps_.clear();
   for( U32 fap = 0; fap != empty.size(); ++fap )
      if( !empty[ fap ] )
         faps_.push_back( fap );
}

QueueCountersControlSm::Faps QueueCountersControlSm::fapsOf( EgressQueueKey const & key ) const {
   if( key.fapId != FapId::myFap() )
      return { key.fapId };
   Faps faps;
   for( U32 const fap : faps_ ) {
      auto const major = tmMapping_->fapTmMap( fap ).fapRevision.majorRev;
      if( !major || useEgqTm( major ) == isEgressTmEntry( key ) )
         faps.push_back( fap );
   }
   return faps;
}

// ---- Queues ----

// Those at their places stay as they are. The others go, unless it isn't known yet where they belong.
template<class Queues, class Key, class IsGone>
void QueueCountersControlSm::reconcile(
   Queues & queues, QueuePlaces<Key> const & places, bool complete, IsGone const & isGone ) {
   for( auto const & queue : queues ) {
      Key const & key = Queues::keyOf( queue );
      auto const place = places.find( key );
      bool const stays = place == places.end() ? !complete : place->second == queue.index;
      if( stays && !isGone( key.intfId ) )
         continue;
      VEK_TRACE( trace, 8, textsOf( key ).deleted, textsOf( key ).key, key );
      queues.del( key );
   }
   for( auto const & [ key, index ] : places )
      if( !queues[ key ] ) {
         queues.add( key, index, fapsOf( key ) );
         VEK_TRACE( trace, 8, textsOf( key ).created, " coreId: ", key.coreId, " intfId: ", key.intfId,
            " index: ", index, textsOf( key ).key, key );
      }
}

void QueueCountersControlSm::reconcileIngressQueues() {
   auto const & intfs = intfSppidCache_;
   auto const isValid = [ & ](
                           IntfId const & intfId ) { return isIngressIntfValid( intfId, tmMapping_.get(), intfs ); };
   reconcile( memory_->ingress, ingressQueuePlaces( koraStatus_.get(), tmMapping_.get(), intfs ), true,
      [ & ]( IntfId const & intfId ) {
         return isIngressIntfChanged( intfId, voqStatus_, intfs ) || !isValid( intfId );
      } );
   for( auto const & [ intfId, time ] : voqStatus_->ingressIntfHandledGenIdTime() )
      if( !isValid( intfId ) )
         voqStatus_->ingressIntfHandledGenIdTimeDel( intfId );
   for( auto const & [ intfId, time ] : intfs->genIdTime() )
      if( isValid( intfId ) )
         voqStatus_->ingressIntfHandledGenIdTimeIs( intfId, time );
}

void QueueCountersControlSm::reconcileEgressQueues() {
   auto const & intfs = intfSppidCache_;
   auto const isValid = [ & ](
                           IntfId const & intfId ) { return isEgressIntfValid( intfId, tmMapping_.get(), intfs ); };
   reconcile( memory_->egress,
      egressQueuePlaces( koraStatus_.get(), tmMapping_.get(), trafficClassMapping_.get(), intfs ),
      trafficClassMapping_->mappingValid(), [ & ]( IntfId const & intfId ) {
         return isEgressIntfChanged( intfId, voqStatus_, intfs ) || !isValid( intfId );
      } );
   for( auto const & [ intfId, time ] : voqStatus_->egressIntfHandledGenIdTime() )
      if( !isValid( intfId ) )
         voqStatus_->egressIntfHandledGenIdTimeDel( intfId );
   for( auto const & [ intfId, time ] : intfs->genIdTime() )
      if( isValid( intfId ) )
         voqStatus_->egressIntfHandledGenIdTimeIs( intfId, time );
}

// ---- Traffic classes ----

void QueueCountersControlSm::handleTcToTxQueueMap() {
   VEK_TRACE( trace, 8, "handleTcToTxQueueMap" );
   if( !memory_ )
      return;
   if( !trafficClassMapping_->mappingValid() ) {
      VEK_TRACE( trace, 8, "handleTcToTxQueueMap", " trafficClassMapping not valid" );
      return;
   }
   if( intfSppidCache_ && koraStatus_->portMapValid() && tmMapping_->tmMapValid() ) // else with the next port map
      reconcileEgressQueues();
   U32 const version = trafficClassMapping_->mappingVersionNumber();
   if( version == voqStatus_->trafficClassMappingVersionNumberHandled() ) {
      VEK_TRACE( trace, 8, "QueueCountersControlSm::", "handleTcToTxQueueMap",
         "() trafficClassMapping version number already handled.", " current version number: ", version );
      return;
   }
   if( anyTcRemapped() ) {
      clear( memory_->egress, "all" );
      intfQueueCounters_->clearAllQueueCounterRates();
   }
   for( U32 tc = 0; tc != CrpsCounters::trafficClasses(); ++tc )
      voqStatus_->tcToTxQueueIs( tc, trafficClassMapping_->tcToTxQueue( tc ) );
   voqStatus_->trafficClassMappingVersionNumberHandledIs( version );
}

// Only where the traffic manager counts does it matter.
bool QueueCountersControlSm::anyTcRemapped() const {
   bool countsOnEgqTm = false;
   for( auto const & [ fap, revision ] : koraStatus_->fapRevision() )
      countsOnEgqTm |= useEgqTm( revision.majorRev );
   for( U32 tc = 0; countsOnEgqTm && tc != CrpsCounters::trafficClasses(); ++tc )
      if( voqStatus_->tcToTxQueue( tc ) != trafficClassMapping_->tcToTxQueue( tc ) )
         return true;
   return false;
}

// ---- Port-channels, clears ----

void QueueCountersControlSm::handleLag( IntfId lagIntfId ) {
   if( memory_ )
      memory_->lag.handleLag( lagIntfId );
}

template<class Queues>
void QueueCountersControlSm::clear( Queues & queues, Vek::String const & name ) {
   IntfId const intfId = name;
   for( auto const & queue : queues )
      if( name == "all" || Queues::keyOf( queue ).intfId == intfId )
         queues.clear( queue, fapsOf( Queues::keyOf( queue ) ) );
}

void QueueCountersControlSm::clearCounters( Vek::String const & intfName ) {
   VEK_TRACE( trace, 8, "handleClearCountersRequest", " key: ", intfName );
   if( !memory_ )
      return;
   clear( memory_->ingress, intfName );
   clear( memory_->egress, intfName );
   memory_->lag.clear( intfName );
}

} // namespace KoraCounters
