/*
 * Keeps the counts of congestion-marked packets by interface and transmit queue. For a slice whose
 * card is initialized, an object follows the QoS status and makes or deletes entries as QoS wants
 * them; updateCounters turns a hardware address into such a key and adds the packets. Both wait
 * for the counter memory, and setupCounterMemory then catches up on slices, cards and interfaces.
 * When a card has been replaced, its entries go and its slice is built anew. With the toggle off
 * there are no slices, and updateCounters makes the entries itself.
 */
#include "sampling/EgressEcnCounterControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "queue/CounterQueueUtil.h"
#include "vek/Env.h"
#include "vek/Loop.h"

namespace KoraCounters {

using Hardware::Kora::Status;
using Nelto::IntfId;
using Qos::SliceHwStatus;
using Qos::TxQueueId;

namespace {

Vek::Trace trace( "EgressEcnCounterControlSm" );

constexpr char const * slicePrefix = "KoraFapNi-";

// Off: all queues are counted, nobody clears them, and they go only with their card.
bool toggleEcnCountersPlinxEnabled() {
   // Read once per process: a later change of the toggle shows only after a restart.
   static bool const enabled = getToggleState( "EcnCountersPlinx", "Qos.json", true );
   return enabled;
}

} // namespace

// ---- Slices ----

EgressEcnCounterControlSliceSm::EgressEcnCounterControlSliceSm(
   Vek::Ptr<SliceHwStatus const> const & status, EcnCountersHelper & counters )
   : counters_( counters ),
     sliceHwStatus_( this,
        { { SliceHwStatus::ecnIntfCounterHwStatusAttr,
           &EgressEcnCounterControlSliceSm::handleEcnIntfCounterStatus } } ) {
   VEK_TRACE( trace, 0, "handleInitialized" );
   // The watch was made without a status, so this gets past the test for equality and takes up
   // what the status holds already.
   sliceHwStatusIs( status );
}

EgressEcnCounterControlSliceSm::~EgressEcnCounterControlSliceSm() { VEK_TRACE( trace, 0, "handleDestroy" ); }

// The QoS agent has begun anew: interfaces that it has not told again yet keep their counters.
void EgressEcnCounterControlSliceSm::sliceHwStatusIs( Vek::Ptr<SliceHwStatus const> const & status ) {
   if( status == sliceHwStatus_ )
      return;
   // The new status must be in place before the loop, because handleEcnIntfCounterStatus reads
   // through sliceHwStatus_. Clearing intfs_ then drops the objects made for the former status,
   // but touches no counter.
   sliceHwStatus_.notifierIs( status );
   intfs_.clear();
   for( auto const & [ intfId, its ] : status->ecnIntfCounterHwStatus() )
      handleEcnIntfCounterStatus( intfId );
}

bool EgressEcnCounterControlSliceSm::isWanted( Qos::EcnCounterKey const & key ) const {
   auto const & status = sliceHwStatus_->ecnIntfCounterHwStatus( key.intfId );
   return status && status->counterEnabled( key.txQueueId );
}

void EgressEcnCounterControlSliceSm::handleEcnIntfCounterStatus( IntfId const & intfId ) {
   VEK_TRACE( trace, 4, "handleEcnIntfCounterStatus intfId: ", intfId );
   // Must go first: try_emplace would keep the old object, which still refers to the former status
   // of this interface.
   intfs_.erase( intfId );
   auto const & status = sliceHwStatus_->ecnIntfCounterHwStatus( intfId );
   if( !status ) {
      // The list of enabled queues went with the status, so each possible queue is tried.
      for( U32 queue = 0; queue <= TxQueueId::bounds.max; ++queue )
         counters_.deleteCounterEntry( { intfId, queue } );
      return;
   }
   intfs_.try_emplace( intfId, *this, intfId, status );
   for( auto const & [ txQueueId, enabled ] : status->counterEnabled() ) // others may be about to follow
      updateCounter( "handleEcnIntfCounterStatus", { intfId, txQueueId }, enabled );
}

std::map<TxQueueId, bool> EgressEcnCounterControlSliceSm::Intf::allQueues() {
   std::map<TxQueueId, bool> all;
   // Indexing alone makes the entry, with the value false.
   for( U32 queue = 0; queue <= TxQueueId::bounds.max; ++queue )
      all[ queue ];
   return all;
}

void EgressEcnCounterControlSliceSm::Intf::handleCounterEnabled( TxQueueId const & txQueueId ) {
   VEK_TRACE( trace, 4, "handleCounterEnabled intfId: ", intfId_, " txQueueId: ", txQueueId );
   slice_.updateCounter( "handleCounterEnabled", { intfId_, txQueueId }, status_->counterEnabled( txQueueId ) );
}

void EgressEcnCounterControlSliceSm::updateCounter(
   char const * operation, Qos::EcnCounterKey const & key, bool wanted ) {
   // An entry that is there already keeps its counts when QoS tells the same again, as it does
   // after beginning anew. A new one is made by adding 0 packets.
   if( wanted == counters_.counterEntryHas( key ) )
      return;
   if( wanted )
      counters_.updateCounterEntry( key, 0 );
   else
      counters_.deleteCounterEntry( key );
   VEK_TRACE( trace, 4, operation, wanted ? " Inserted" : " Deleted", " Counter intfId: ", key.intfId,
      " txQueueId: ", key.txQueueId );
}

// ---- The feature ----

EgressEcnCounterControlSm::EgressEcnCounterControlSm(
   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & status,
   Vek::Ptr<FlexCounterCommonSmInfo> const & common, Vek::Ptr<VoqCounters::Status> const & ecnCounterStatus,
   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
   Vek::Ptr<Vek::Dir const> const & qosSliceHwStatusDir )
   : FlexCounterControlSm( status, common, trace ),
     ecnCounterStatus_( ecnCounterStatus ),
     trafficClassMapping_( trafficClassMapping ),
     qosSliceHwStatusDir_( qosSliceHwStatusDir, this,
        { { Vek::Dir::entityAttr, &EgressEcnCounterControlSm::handleQosSliceHwStatusDir } } ),
     ethIntfStatusDir_( common->ethIntfStatusDir(), this,
        { { Interface::EthIntfStatusDir::intfStatusAttr, &EgressEcnCounterControlSm::handleIntfStatus } } ),
     koraStatus_( common->koraStatus(), this,
        { { Status::slotInfoAttr, &EgressEcnCounterControlSm::handleSlotInfo },
           { Status::portMapVersionNumberAttr, &EgressEcnCounterControlSm::handlePortMapVersion } } ) {
   VEK_ASSERT( koraStatus_ );
   // Worked out once for each supported major, so that updateCounters, which runs for each count,
   // has just a look-up to do.
   for( auto const & [ major, fapType ] : koraStatus_->supportedFapRevMajor() )
      fapRevEcnCounterData_.emplace( major, FapRevEcnCounterData( major ) );
   isPublished( ecnCounters_ );
   handleInitialized( features );
}

// Of the two amounts only the packets are used; the last argument is ignored.
void EgressEcnCounterControlSm::updateCounters(
   FeatureId, FapId fap, LocalCoreId core, U32 counterHwAddr, U64 packets, U64 ) {
   if( !counterMemoryInitialized() ) {
      VEK_TRACE( trace, 7, "updateCounters counterMemoryInitialized is not set" );
      return;
   }
   // An address outside the block must not get any further: fapPortId and tc subtract the start
   // without a test and would give a port and a class for it all the same.
   auto const data = fapRevEcnCounterData_.find( koraStatus_->fapRevision( fap ).majorRev );
   if( data == fapRevEcnCounterData_.end() || !data->second.contains( counterHwAddr ) ) {
      VEK_TRACE( trace, 5, "updateCounters Skipping the CRPS update at ", counterHwAddr, "  FapId: ", fap,
         "  CoreId: ", core );
      return;
   }
   // On majorJericho2_ the address 773 is port 5, as 773 & 255, and class 3, as 773 >> 8. The key
   // then has the interface of port 5 on this FAP and the queue that class 3 is mapped to now.
   IntfId const & intfId = koraStatus_->portMapToIntfId( { fap, data->second.fapPortId( counterHwAddr ) } );
   TxQueueId const txQueueId = trafficClassMapping_->tcToTxQueue( data->second.tc( counterHwAddr ) );
   Qos::EcnCounterKey const key{ intfId, txQueueId };
   bool const isEth = Nelto::EthIntfId::isEthIntfId( intfId );
   // With the toggle off, the count makes its own entry. With it on, entries come from the slices,
   // and a count that updateKnownEntry refuses is dropped with a trace. Ports that aren't Ethernet
   // are left out either way.
   if( isEth && !toggleEcnCountersPlinxEnabled() )
      ecnCounters_.updateCounterEntry( key, packets );
   else if( !isEth || !ecnCounters_.updateKnownEntry( key, packets, hints( fap, counterHwAddr ).counts ) )
      VEK_TRACE( trace, 5, "updateCounters Skipping the CRPS update at ", counterHwAddr, "  FapId: ", fap,
         "  CoreId: ", core, " IntfId:", intfId, " TxQueueId: ", txQueueId );
}

void EgressEcnCounterControlSm::setupCounterMemory() {
   FlexCounterControlSm::setupCounterMemory();
   // Notices that came before the counters were mounted had no effect, so the slices and the port
   // map are gone through again here.
   for( auto const & [ name, entity ] : qosSliceHwStatusDir_->entity() )
      handleQosSliceHwStatusDir( name );
   handlePortMapVersion();
   // Entries may belong to interfaces that no longer exist. This has to follow the loop over the
   // slices, because handleIntfStatus spares what a slice wants and would otherwise find none that
   // wants anything.
   if( ethIntfStatusDir_ )
      ecnCounters_.forEachKey( [ this ]( Qos::EcnCounterKey const & key ) { handleIntfStatus( key.intfId ); } );
}

// The QoS agent may not have told its ports yet, or begin anew just then. What it wants stays: the port may come back.
void EgressEcnCounterControlSm::handleIntfStatus( IntfId const & intfId ) {
   if( ethIntfStatusDir_->intfStatusHas( intfId ) || !toggleEcnCountersPlinxEnabled() )
      return;
   for( U32 queue = 0; queue <= TxQueueId::bounds.max; ++queue )
      if( Qos::EcnCounterKey const key{ intfId, queue }; std::none_of(
             slices_.begin(), slices_.end(), [ & ]( auto const & its ) { return its.second.isWanted( key ); } ) )
         ecnCounters_.deleteCounterEntry( key );
}

void EgressEcnCounterControlSm::cleanupCounterMemory() {
   // The slices go first, since each holds a reference to ecnCounters_ and changes it whenever QoS
   // tells something. Dropping them deletes no entries.
   slices_.clear();
   FlexCounterControlSm::cleanupCounterMemory();
}

void EgressEcnCounterControlSm::clearCounters( Vek::String const & intfName ) {
   if( !toggleEcnCountersPlinxEnabled() )
      return;
   if( intfName == "all" ) {
      VEK_TRACE( trace, 3, "handleClearCountersOnIntfRequest Clearing all ECN counters" );
      ecnCounters_.clearAllCounters();
   } else {
      VEK_TRACE( trace, 3, "handleClearCountersOnIntfRequest Clearing all ECN counters for interface: ", intfName );
      ecnCounters_.clearCountersOnIntf( intfName );
   }
}

// ---- Slices that come and go ----

Vek::String EgressEcnCounterControlSm::sliceHwStatusName( Vek::String const & sliceId ) const {
   return koraStatus_->sliceNameMode() == 2 ? sliceId : slicePrefix + sliceId;
}

// The reverse of sliceHwStatusName: "KoraFapNi-3" gives "3", and in mode 2 the name is the id. A
// name without the prefix gives an empty id, which handleQosSliceHwStatusDir takes as not meant
// for it.
Vek::String EgressEcnCounterControlSm::sliceId( Vek::String const & sliceHwStatusName ) const {
   if( koraStatus_->sliceNameMode() == 2 )
      return sliceHwStatusName;
   return sliceHwStatusName.starts_with( slicePrefix ) ? sliceHwStatusName.substr( std::strlen( slicePrefix ) ) : "";
}

void EgressEcnCounterControlSm::handleQosSliceHwStatusDir( Vek::String const & name ) {
   VEK_TRACE( trace, 4, "handleQosSliceHwStatusDir ", name );
   if( !toggleEcnCountersPlinxEnabled() ) {
      VEK_TRACE( trace, 7, "handleQosSliceHwStatusDir EcnCountersPlinx Toggle is not enabled" );
      return;
   }
   Vek::String const id = sliceId( name );
   if( id.empty() ) {
      VEK_TRACE( trace, 4, "handleQosSliceHwStatusDir Should not react to ", name );
      return;
   }
   auto const status = qosSliceHwStatusDir_->entity<SliceHwStatus const>( name );
   // All three are needed for a slice: mounted counters to write to, a status to follow and an
   // initialized card. If one is lacking, a slice that exists goes, and its entries with it.
   bool const up = koraStatus_->slotInfo( id ).slotState == Hardware::Kora::slotStateInitialized_;
   if( ecnCounters_.isMounted() && status && up ) {
      auto const [ slice, created ] = slices_.try_emplace( id, status, ecnCounters_ );
      // Matters for a slice that existed before and now gets another status; for one just created
      // it returns at once.
      slice->second.sliceHwStatusIs( status );
      if( created )
         VEK_TRACE( trace, 4, "EgressEcnCounterControlSliceSm has been created for ", id );
   } else
      sliceSmDel( id );
}

void EgressEcnCounterControlSm::sliceSmDel( Vek::String const & sliceId ) {
   // Without a slice the entries are left alone, so a notice that comes before the slice could be
   // made costs no counts.
   if( !slices_.erase( sliceId ) )
      return;
   doCleanEcnCounters( sliceId );
   VEK_TRACE( trace, 4, "EgressEcnCounterControlSliceSm has been deleted for ", sliceId );
}

// What a former card has counted goes at once: the new one counts, whatever others do to the port map. It may be at work
// only after the QoS agent has told its queues.
void EgressEcnCounterControlSm::handleSlotInfo( Vek::String const & sliceId ) {
   // Comes first, so that the entries of a former card are gone before the slice is looked at.
   handlePortMapVersion();
   // A slot in another state is passed over, so leaving the initialized state does not by itself
   // delete counters here.
   if( koraStatus_->slotInfo( sliceId ).slotState == Hardware::Kora::slotStateInitialized_ )
      handleQosSliceHwStatusDir( sliceHwStatusName( sliceId ) );
}

void EgressEcnCounterControlSm::handlePortMapVersion() {
   // Nothing may be marked as handled while the entries can't be deleted; setupCounterMemory calls
   // this again.
   if( !ecnCounters_.isMounted() )
      return;
   VEK_TRACE( trace, 4, "handlePortMapVersion" );
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() ) {
      if( !shouldHandleCardRemoval( slot, ecnCounterStatus_->slotHandledGenIdTime( slot.slotId ) ) )
         continue;
      // Not sliceSmDel, which would leave the entries alone if there is no slice. The slice has to
      // go even if its status is the same: sliceHwStatusIs would return early for that, and the
      // entries deleted next would not be made again.
      slices_.erase( name );
      doCleanEcnCounters( name );
      if( toggleEcnCountersPlinxEnabled() )
         handleQosSliceHwStatusDir( sliceHwStatusName( name ) );
      // Noted only after the entries are gone, so a slot isn't taken as handled while it still has
      // counts of the former card. The next call compares the slot with this time.
      ecnCounterStatus_->slotHandledGenIdTimeIs( slot.slotId, slot.cardGenIdTime );
      VEK_TRACE( trace, 8, "handlePortMapVersion iterSlotId: ", slot.slotId,
         " slotHandledGenIdTime: ", slot.cardGenIdTime, " slotIter->cardGenIdTime(): ", slot.cardGenIdTime,
         " now: ", Vek::System::currentTime() );
   }
   ecnCounterStatus_->lastHandledPortMapVersionNumberIs( koraStatus_->portMapVersionNumber() );
}

void EgressEcnCounterControlSm::doCleanEcnCounters( Vek::String const & sliceId ) {
   VEK_TRACE( trace, 3, "doCleanEcnCounters sliceId: ", sliceId );
   ecnCounters_.forEachKey( [ & ]( Qos::EcnCounterKey const & key ) {
      // The key names no slice, so the port's place is looked up in koraStatus_ for each entry.
      if( Hardware::Kora::intfIdToLinecardName( *koraStatus_, key.intfId ) == sliceId )
         ecnCounters_.deleteCounterEntry( key );
   } );
}

} // namespace KoraCounters
