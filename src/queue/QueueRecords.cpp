/*
 * Adds counter records to the shared memory at once and collects them in sum_ for the interface
 * they belong to. The egress path first settles the FAP's revision in place_, which decides how
 * the address is read, and then looks for the port and class. add() passes a finished sum to
 * handOver(), which serves the port-channel, the queue rates and the discards. done() ends a
 * batch: it hands over the last sum, forgets place_ and stops the timer. The port tables behind
 * the traffic manager path are kept by handlePortMap().
 */
#include "queue/QueueRecords.h"

#include "flexcounters/FlexCounters.h"
#include "plinx/Catalogue.h"
#include "queue/CountedQueues.h"
#include "queue/CounterQueueUtil.h"

namespace KoraCounters {

using Flitlogger::defaultFlitloggerHandle;
using Hardware::Kora::EgressQueueCrpsIndex;
using Hardware::Kora::EgressTmCrpsIndex;
using Hardware::Kora::SystemPhyPortId;
using KoraTm::PortTmMap;
using Nelto::EthIntfId;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "QueueCountersControlSm" );

// Records of lower VOQs stop at the memory and reach no interface.
constexpr U32 firstPortVoq = 96;

// The handler also identifies what is being timed: timerIs() compares the pointer, not the text.
struct Source { // as traces call it
   char const * handler;
   char const * countersPerCore;
   FlexCounters::FeatureId featureId;
};

constexpr Source ingressVoq{ "handleIngressCrpsEntry", " ingressVoqCountersPerCore: ", FlexCounters::IngressVoq_ };
constexpr Source egressQueue{ "handleEgressCrpsEntry", " egressLsbCountersPerCore: ", FlexCounters::EgressQueue_ };
constexpr Source egressTm{ "handleEgressTmCrpsEntry", " egressTmCountersPerCore: ", FlexCounters::EgressQueue_ };

void updateQueueCountersMem( Source const & source, QueueCounterArray & mem, U32 countersPerCore, U32 storageAddr,
   QueueRecords::Record const & record ) {
   VEK_TRACE( trace, 2, source.handler, source.countersPerCore, countersPerCore, " featureId: ", source.featureId,
      " fapId: ", record.fap, " coreId: ", record.core, " entryAddr: ", record.address,
      " packetCount: ", record.packets, " byteCount: ", record.bytes );
   // This has to agree with the indexes in QueuePlaces.cpp, or counts would land in another queue.
   // Core 1, 4096 counts per core and address 201 give 4096 + 402 = 4498 for the packets and 4499
   // for the bytes.
   U32 const index = record.core * countersPerCore + storageAddr * countersPerEntry;
   VEK_TRACE( trace, 2, "updateQueueCountersMem", " featureId: ", source.featureId, " fapId: ", record.fap,
      " coreId: ", record.core, " storageAddr: ", storageAddr, " countersPerCore: ", countersPerCore,
      " index: ", index, " packetCount: ", record.packets, " octetCount: ", record.bytes );
   mem.inc( index, record.packets );
   mem.inc( index + 1, record.bytes );
}

} // namespace

// What does not change from record to record is worked out here once. The watch koraStatus_ is
// declared last, so it is made after the members its handler uses and destroyed before them.
QueueRecords::QueueRecords( Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<TrafficClassMapping const> const & trafficClassMapping,
   Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
   Vek::Ptr<IntfQueueCountersAccessor> const & intfQueueCounters, Vek::Ptr<QueueCountersTables> const & tables,
   LagQueueCounters & lagCounters )
   : tmMapping_( tmMapping ),
     trafficClassMapping_( trafficClassMapping ),
     intfDiscardCounters_( intfDiscardCounters ),
     intfQueueCounters_( intfQueueCounters ),
     tables_( tables ),
     lagCounters_( lagCounters ),
     ingressVoqCountersPerCore_( countersPerCore( koraStatus, ingressVoqSource ) ),
     egressLsbCountersPerCore_( countersPerCore( koraStatus, egressQueueSource ) ),
     egressTmCountersPerCore_( countersPerCore( koraStatus, egressTmSource ) ),
     koraStatus_(
        koraStatus, this, { { Hardware::Kora::Status::fapRevisionAttr, &QueueRecords::handleFapRevision } } ) {
   VEK_TRACE( trace, 8, "setupCoreOffsets", " ingressVoqCountersPerCore: ", ingressVoqCountersPerCore_,
      " egressTmCountersPerCore: ", egressTmCountersPerCore_,
      " egressLsbCountersPerCore: ", egressLsbCountersPerCore_ );
   // One entry per FAP in rising order makes the FAP's number its position in both vectors.
   for( U32 fap = 0; fap <= koraStatus->maxFapsInSystem(); ++fap ) {
      ingressMem_.push_back( &tables->ingressCurrentMem( fap )->queueCounter() );
      egressMem_.push_back( &tables->egressCurrentMem( fap )->queueCounter() );
   }
   egressWays_.writerIs( Catalogue::queueOutWays.file() );
   egressWays_.resize( koraStatus->maxFapsInSystem() );
   // Revisions that are known already are entered here, without waiting for a change.
   for( auto const & [ fap, revision ] : koraStatus->fapRevision() )
      handleFapRevision( fap );
   for( U32 major = 0; major != egressPacketBytes_.size(); ++major )
      egressPacketBytes_[ major ] = CrpsCounters::crpsCountersFactory( static_cast<FapRevMajor>( major ) )
                                       ->packetByteCorrection( FlexCounters::EgressQueue_ );
   handlePortMap(); // as far as ports are told: the next valid maps may take a while
}

// ---- On the way in ----

void QueueRecords::handleIngressEntry( Record const & record ) {
   timerIs( ingressVoq.handler );
   U32 const address = Hardware::Kora::IngressVoqCrpsIndex( record.address );
   // The memory comes before the checks below, so a VOQ without a valid map still has its counts
   // there.
   updateQueueCountersMem( ingressVoq, *ingressMem_.at( record.fap ), ingressVoqCountersPerCore_, address, record );
   // The lowest bit tells dropped packets from those let in, and the rest is the VOQ: address 201
   // means VOQ 100, dropped.
   U32 const voq = address >> 1;
   if( voq < firstPortVoq )
      return;
   if( !tmMapping_->voqMaps() ) {
      VEK_TRACE( trace, 0, "handleIngressCrpsEntry", " Skipping because tmMap not valid" );
      return;
   }
   KoraTm::VoqMap const & its = tmMapping_->voqMap( voq );
   // add() uses the class as an index into the sum's queues, so one beyond the last has to stop
   // here.
   if( !its.valid || its.tc >= CrpsCounters::trafficClasses() ) {
      VEK_TRACE( trace, 0, "handleIngressCrpsEntry", " Skipping because voqMap not valid for intfId ", its.intfId,
         " tc ", its.tc );
      return;
   }
   add( its.intfId, its.tc, address & 1, record, false, 0 );
}

// ---- On the way out ----

void QueueRecords::handleEgressEntry( Record record ) {
   // Another FAP or core replaces the whole place and so empties its port too, since the same
   // queue pair may belong to another port there.
   if( place_.fap != record.fap || place_.core != record.core )
      place_ = { record.fap, record.core, koraStatus_->fapRevision( record.fap ).majorRev };
   // Without a revision the address cannot be read, so the record ends before it reaches the
   // memory.
   if( place_.major == Hardware::Kora::majorUnknown_ ) {
      FLIT( defaultFlitloggerHandle, "Cannot update QueueEgress counters for fapId ", record.fap, ", as fapRevision ",
         U32{ place_.major }, " ", U32{ koraStatus_->fapRevision( record.fap ).minorRev }, " is unknown" );
      return;
   }
   // The correction is signed. As U64 a negative one wraps, and the sum wraps back: 10 packets at
   // -4 each turn 1000 bytes into 960. Memory and interface both get the corrected bytes.
   record.bytes += record.packets * static_cast<U64>( egressPacketBytes_[ place_.major ] );
   if( useEgqTm( place_.major ) )
      handleEgressTmCrpsEntry( record );
   else
      handleEgressCrpsEntry( record );
}

void QueueRecords::handleEgressCrpsEntry( Record const & record ) {
   timerIs( egressQueue.handler );
   FapRevMajor const major = place_.major;
   U32 const base = CrpsCounters::egressEntryRangeBase( CrpsCounters::queues_, major );
   // The index is built before the memory is touched, so an address that it refuses is not counted
   // in part.
   EgressQueueCrpsIndex const index( major, record.address - base ); // beyond the last, too, if it is below the base
   updateQueueCountersMem(
      egressQueue, *egressMem_.at( record.fap ), egressLsbCountersPerCore_, record.address, record );
   // Entries outside the two queue ranges stay in the memory and belong to no interface's queue.
   auto const type = CrpsCounters::egressEntryFinder( record.address, major );
   if( type == CrpsCounters::queues_ || type == CrpsCounters::moreQueues_ )
      add( koraStatus_->portMapToIntfId( { record.fap, index.fapPort() } ),
         queueOf( index.tc(), index.destinationClass() ), index.admissionResult(), record, true, 0 );
}

void QueueRecords::handleEgressTmCrpsEntry( Record const & record ) {
   timerIs( egressTm.handler );
   EgressTmCrpsIndex const index( place_.major, record.address );
   // The record's address has the layout of its family. It is read by major and stored by
   // storageAddress(), which is where egressQueuePlaces() has its places.
   updateQueueCountersMem(
      egressTm, *egressMem_.at( record.fap ), egressTmCountersPerCore_, storageAddress( index ), record );
   U32 const qPair = index.qPair();
   PortTmMap const * const port = portOf( record, qPair );
   if( !port ) {
      FLIT( defaultFlitloggerHandle, "Cannot find SystemPhyPortId for fapId ", record.fap, ", coreId ", record.core,
         ", and queue pair ", qPair, "." );
      return;
   }
   // The port that portOf() gives holds this queue pair, so the difference cannot wrap: base 40
   // and pair 43 give 3.
   U32 const qOffset = qPair - port->baseQPair;
   TrafficClass const tc = tcOf( *port, qOffset, index.tcLsb() );
   // Here the value says that no single class fits the queue pair and the low bits. The memory has
   // the record by now, and the interface goes without.
   if( tc == TrafficClass::all ) {
      VEK_TRACE( trace, 0, "handleEgressTmCrpsEntry", " Mismatched qPairOffset ", qOffset, " and tc ", tc,
         " with intfId ", port->intfId, ", numQPairs ", port->numQPairs, ", tcLsb ", index.tcLsb() );
      return;
   }
   add(
      port->intfId, queueOf( tc, index.destinationClass() ), index.admissionResult(), record, true, port->numQPairs );
}

void QueueRecords::handleFapRevision( FapId fap ) {
   if( auto const major = koraStatus_->fapRevision( fap ).majorRev ) // else it counts as it did
      egressWays_.is( fap, useEgqTm( major ) ? 2 : 1 );
}

// Call this between batches, after done(): it erases entries of ports_, and place_.port may point
// to one of them until then.
void QueueRecords::handlePortMap() {
   if( auto const changed = changedPorts_.take() )
      for( SystemPhyPortId const port : *changed )
         handlePort( port );
   else {
      // Without a list of changes the tables are built from nothing, so ports that are gone leave
      // no entries.
      portOfQPair_.clear();
      ports_.clear();
      for( auto const & [ port, its ] : tmMapping_->portTmMap() )
         handlePort( port );
   }
}

void QueueRecords::handlePort( SystemPhyPortId port ) {
   // The old map kept in ports_ says which queue pairs to take out, because the new one may name
   // others.
   if( auto const before = ports_.find( port ); before != ports_.end() ) {
      forEachQPair( before->second, [ & ]( FapCoreAndQpair const & pair ) {
         auto const [ first, end ] = portOfQPair_.equal_range( pair );
         // Two ports can hold a pair for a while, as when it moves from one to the other and the
         // new owner is handled first. So the entry is picked by its pointer, and the old map has
         // to stay in ports_ until its pairs are out.
         portOfQPair_.erase(
            std::find_if( first, end, [ & ]( auto const & its ) { return its.second == &before->second; } ) );
      } );
      ports_.erase( before );
   }
   PortTmMap const its = tmMapping_->portTmMap( port );
   if( !its.active || its.subIntf )
      return;
   // Elements of an unordered_map stay where they are when it grows, so the pointer holds until
   // this port is erased.
   PortTmMap const * const now = &( ports_[ port ] = its );
   forEachQPair( its, [ & ]( FapCoreAndQpair const & pair ) { portOfQPair_.emplace( pair, now ); } );
}

template<class Use>
void QueueRecords::forEachQPair( PortTmMap const & port, Use const & use ) const {
   // A local port is entered for FAP 0 to before maxFapsInSystem(), a port of FAP 3 for 3 alone.
   bool const local = port.fapId == FapId::myFap();
   U32 const end = local ? koraStatus_->maxFapsInSystem() : port.fapId + 1u;
   for( U32 fap = local ? 0 : port.fapId.value(); fap != end; ++fap )
      for( U32 core = 0; core != koraStatus_->maxNumCoresPerFap(); ++core )
         for( U32 pair = 0; pair != port.numQPairs && ( port.coreId == core || port.coreId == 2 ); ++pair )
            use( { fap, core, static_cast<U16>( port.baseQPair + pair ) } );
}

PortTmMap const * QueueRecords::portOf( Record const & record, U32 qPair ) {
   // One unsigned comparison tests both ends. With base 40 and eight pairs, 47 gives 7 and passes;
   // 48 gives 8 and fails, and 39 wraps to a huge number and fails too.
   if( place_.port && qPair - place_.port->baseQPair < place_.port->numQPairs )
      return place_.port;
   auto const its = portOfQPair_.find( { record.fap, record.core, static_cast<U16>( qPair ) } );
   return its == portOfQPair_.end() ? nullptr : place_.port = its->second;
}

TrafficClass QueueRecords::tcOf( PortTmMap const & port, U32 qOffset, U32 tcLsb ) {
   // Ports with eight queue pairs share one table, since the class follows from offset, low bits
   // and mapping, not from the port itself. For other ports it is worked out per record.
   if( port.numQPairs != classes_.size() )
      return tcFromQueueOffsetAndTcLsb( port.numQPairs, qOffset, tcLsb, trafficClassMapping_ );
   // An empty classesVersion_ differs from any number, so the first call fills the table, and
   // later a new mapping version does.
   if( U32 const version = trafficClassMapping_->mappingVersionNumber(); classesVersion_ != version ) {
      for( U32 pair = 0; pair != classes_.size(); ++pair )
         for( U32 lsb = 0; lsb != classes_[ pair ].size(); ++lsb )
            classes_[ pair ][ lsb ] = tcFromQueueOffsetAndTcLsb( port.numQPairs, pair, lsb, trafficClassMapping_ );
      classesVersion_ = version;
   }
   return classes_[ qOffset ][ tcLsb ];
}

// ---- To people ----

void QueueRecords::add(
   IntfId const & intfId, U32 queue, bool dropped, Record const & record, bool egress, U32 numQPairs ) {
   // The core is not compared, so the counts of a FAP's cores add up in one sum.
   if( !sum_ || sum_->intfId != intfId || sum_->fap != record.fap || sum_->egress != egress ) {
      handOver();
      // The sum before has been handed over and sum_ is empty here, so what is skipped cannot slip
      // into another interface's counts.
      if( !EthIntfId::isEthIntfId( intfId ) ) {
         VEK_TRACE( trace, 0, egress ? "handleEgressCrpsEntry" : "handleIngressCrpsEntry",
            " Skipping non-front panel intfId ", intfId );
         return;
      }
      sum_ = Sum{ intfId, record.fap, egress, numQPairs };
   }
   IntfQueueRateStat & counts = sum_->queues[ queue ];
   if( dropped ) {
      counts.pktsDropped += record.packets;
      counts.bytesDropped += record.bytes;
   } else {
      counts.pkts += record.packets;
      counts.bytes += record.bytes;
   }
}

void QueueRecords::done() {
   handOver();
   // The next batch thus reads the revision afresh and looks its port up again.
   place_ = {};
   timerIs( nullptr );
}

void QueueRecords::timerIs( char const * handler ) {
   if( handler == timed_ )
      return;
   // The running timer ends before the next one starts. With null it just ends.
   timer_.reset();
   timed_ = handler;
   if( handler )
      timer_.emplace( defaultFlitloggerHandle, handler );
}

void QueueRecords::handOver() {
   if( !sum_ )
      return;
   Sum its = *std::exchange( sum_, std::nullopt );
   U64 const packetsDropped = droppedPackets( its.queues );
   // The port-channel has to come before the zeroing below, or it would miss the packets let in on
   // the way in.
   if( lagCounters_.isMember( its.intfId ) )
      lagCounters_.updateCounters( its.intfId, its.queues, its.egress,
         [ & ]( TrafficClass tc ) { return isAmbiguousTc( tc, its.numQPairs, trafficClassMapping_ ); } );
   if( !its.egress ) // the rest is counted on its way out
      for( IntfQueueRateStat & queue : its.queues )
         queue.pkts = queue.bytes = 0;
   // On the way in, a sum without drops holds no packets any more and is not passed on.
   if( its.egress || packetsDropped )
      intfQueueCounters_->updateCounters( its.intfId, its.queues, its.egress );
   if( packetsDropped && its.egress )
      intfDiscardCounters_->updateEgressDiscardCounter( its.fap, its.intfId, packetsDropped );
   else if( packetsDropped )
      intfDiscardCounters_->updateIngressDiscardCounter( its.fap, its.intfId, packetsDropped );
}

} // namespace KoraCounters
