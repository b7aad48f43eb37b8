/*
 * Turns counter records and changes of cards, port map and traffic classes into tables that show
 * each queue's counts at the right place. Everything hangs on memory_: setupCounterMemory builds
 * it and then runs the handlers itself, since they change no table while it is empty. A new port
 * map goes through takeChanges, which renews intfSppidCache_ and narrows down what to look at, and
 * then through reconcile, once per direction, which keeps, moves, deletes and adds queues. While
 * settled_ is false, that pass covers every queue. What has been handled is noted in voqStatus_,
 * after the work itself.
 */
#include "queue/QueueCountersControlSm.h"

#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"
#include "kora/Presence.h"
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

// One key type covers two kinds of egress queue, so the text for creating one depends on the key,
// while that for deleting is shared.
Texts textsOf( EgressQueueKey const & key ) {
   return { "deleteInvalidEgressQueueCounterEntries",
      isEgressTmEntry( key ) ? "createValidEgressTmQueueCounterEntriesPerIntf"
                             : "createValidEgressLsbQueueCounterEntriesPerIntf",
      " egressQueueKey " };
}

// What both directions know of an interface: whether it has queues, if that can be told yet, and when it came.
struct IngressIntfs {
   static bool isTold( auto const &... ) { return true; }

   static constexpr auto isValid = isIngressIntfValid;
   static constexpr auto isChanged = isIngressIntfChanged;

   // Plain auto returns a value even where the getter hands out a reference. The loop over it in
   // reconcile calls handle, which may delete entries from the status.
   static auto handled( VoqCounters::Status const & status ) { return status.ingressIntfHandledGenIdTime(); }

   static F64 handledTime( VoqCounters::Status const & status, IntfId const & intfId ) { // 0: not yet
      return status.ingressIntfHandledGenIdTime( intfId );
   }

   static void handledIs( VoqCounters::Status & status, IntfId const & intfId, F64 time ) {
      status.ingressIntfHandledGenIdTimeIs( intfId, time );
   }

   static void handledDel( VoqCounters::Status & status, IntfId const & intfId ) {
      status.ingressIntfHandledGenIdTimeDel( intfId );
   }
};

struct EgressIntfs {
   // Goes from the interface to its port and on to the FAP. One that has left counts as told, too;
   // otherwise reconcile could leave the queues of a removed card untouched for good.
   static bool isTold( IntfId const & intfId, Status const & status, KoraTm::TmMapping const & tmMapping,
      IntfSppidCache const & intfs ) { // what its chip is
      FapId const fap = intfs.portTmMap( intfs.systemPhyPortId( intfId ) ).fapId;
      return tmMapping.fapTmMapHas( fap ) || hasLeft( status, fap );
   }

   static constexpr auto isValid = isEgressIntfValid;
   static constexpr auto isChanged = isEgressIntfChanged;

   static auto handled( VoqCounters::Status const & status ) { return status.egressIntfHandledGenIdTime(); }

   static F64 handledTime( VoqCounters::Status const & status, IntfId const & intfId ) { // 0: not yet
      return status.egressIntfHandledGenIdTime( intfId );
   }

   static void handledIs( VoqCounters::Status & status, IntfId const & intfId, F64 time ) {
      status.egressIntfHandledGenIdTimeIs( intfId, time );
   }

   static void handledDel( VoqCounters::Status & status, IntfId const & intfId ) {
      status.egressIntfHandledGenIdTimeDel( intfId );
   }
};

} // namespace

// faps_ asks common for the status, as koraStatus_ is declared later and isn't constructed yet.
// Changes of port ids or fapTmMap only reset settled_; queues are looked at when a version number
// changes.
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
     faps_( common->koraStatus()->maxFapsInSystem() + 1 ),
     mappedPorts_( tmMapping, KoraTm::TmMapping::portTmMapAttr ),
     namedPorts_( common->koraStatus(), Status::intfIdAttr ),
     koraStatus_( common->koraStatus(), this,
        { { Status::slotInfoAttr, &QueueCountersControlSm::handleSlots },
           { Status::firstSystemPhyPortIdAttr, &QueueCountersControlSm::handleCards },
           { Status::numSystemPhyPortIdsAttr, &QueueCountersControlSm::handleCards },
           { Status::portMapVersionNumberAttr, &QueueCountersControlSm::handlePortMapVersion } } ),
     tmMapping_( tmMapping, this,
        { { KoraTm::TmMapping::fapTmMapAttr, &QueueCountersControlSm::handleCards },
           { KoraTm::TmMapping::tmMapVersionNumberAttr, &QueueCountersControlSm::handlePortMapVersion } } ),
     trafficClassMapping_( trafficClassMapping, this,
        { { TrafficClassMapping::mappingVersionNumberAttr, &QueueCountersControlSm::handleTcToTxQueueMap } } ),
     ethLagIntfConfigDir_( ethLagIntfConfigDir, this,
        { { Interface::EthLagIntfConfigDir::intfConfigAttr, &QueueCountersControlSm::handleLag } } ) {
   VEK_TRACE( trace, 8, "handleInitialized" );
   // With maxFapsInSystem 12 this gives 0 to 12: the FAPs are 0 to 11, and 12 is the sum of those
   // gone. It is filled before handleInitialized, since ingress queues are read and cleared over
   // this list.
   std::iota( faps_.begin(), faps_.end(), 0 );
   handleInitialized( features );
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
     lag( tables, sm.lagConfig_, sm.ethLagIntfConfigDir_, chassisSupportsEgqTmQueueCounters( sm.koraStatus_ ) ),
     records( sm.koraStatus_, sm.tmMapping_, sm.trafficClassMapping_, sm.intfDiscardCounters_, sm.intfQueueCounters_,
        tables, lag ) {}

void QueueCountersControlSm::setupCounterMemory() {
   VEK_TRACE( trace, 8, "setupCounterMemory" );
   // The handlers below need memory_, and make up for changes that came while there was none.
   // handleSlots also resets settled_, so that a valid port map is then checked against every
   // queue in the tables.
   memory_.emplace( *this, mountQueueCountersTables( koraStatus_, commonSmInfo()->entityManager(), true ) );
   handleSlots();
   handlePortMapVersion();
   handleTcToTxQueueMap();
}

void QueueCountersControlSm::cleanupCounterMemory() {
   VEK_TRACE( trace, 8, "cleanupCounterMemory" );
   // Memory was built from these tables, so it goes before they are unmounted.
   memory_.reset();
   unmountQueueCountersTables( koraStatus_, commonSmInfo()->entityManager() );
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
      // A bad address costs only this record, as the exception ends here. The revision is looked
      // up just to name the kind of entry in the log; it has no effect on the counts.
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

// Not with the next port map: others may be at work on that for long, and the chips of a new card count at once.
void QueueCountersControlSm::handleSlots() {
   // Comes before the check of memory_, so the change is remembered even without tables: settled_
   // stays false until a port map has been worked through.
   handleCards();
   if( !memory_ )
      return;
   auto const cards = changedCards();
   forgetFaps( cards );
   // changedCards hands this time to shouldHandleCardRemoval on the next change. It is stored only
   // once the counts of the card's FAPs have been dealt with.
   for( SlotInfo const & card : cards )
      voqStatus_->slotHandledGenIdTimeIs( card.slotId, card.cardGenIdTime );
}

void QueueCountersControlSm::handlePortMapVersion() {
   Flitlogger::BlockTimer const timer( defaultFlitloggerHandle, "handlePortMapVersion" );
   VEK_TRACE( trace, 8, "handlePortMapVersion" );
   // This must precede takeChanges, which takes the collected port changes. On an early return
   // they stay collected for the next version change of either mapping.
   if( !memory_ || !koraStatus_->portMapValid() || !tmMapping_->tmMapValid() )
      return;
   Changes const changes = takeChanges();
   memory_->records.handlePortMap();
   VEK_TRACE( trace, 8, "reconcileQueueCounterEntries" );
   reconcile<IngressIntfs>( memory_->ingress,
      ingressQueuePlaces( koraStatus_, tmMapping_, intfSppidCache_, changes.ports ), true, changes );
   reconcileEgressQueues( changes );
   // Without a valid traffic class mapping, egress queues that had no place were kept for the time
   // being. The next port map must then look at each one again.
   settled_ = trafficClassMapping_->mappingValid();
   voqStatus_->lastHandledPortMapVersionNumberIs( koraStatus_->portMapVersionNumber() );
}

// And takes them over.
QueueCountersControlSm::Changes QueueCountersControlSm::takeChanges() {
   SomePorts ports = mappedPorts_.take();
   SomePorts named = namedPorts_.take();
   if( settled_ && ports && named && trafficClassMapping_->mappingValid() ) {
      ports->merge( *named );
      intfSppidCache_->addSharing( tmMapping_, *ports );
      // These are the places the ports had, by which reconcile finds the queues to check. They are
      // worked out before portsAre brings the cache up to the new ports.
      auto queues = std::tuple( ingressQueuePlaces( koraStatus_, tmMapping_, intfSppidCache_, ports ),
         egressQueuePlaces( koraStatus_, tmMapping_, trafficClassMapping_, intfSppidCache_, ports ) );
      if( auto const intfs = intfSppidCache_->portsAre( koraStatus_, tmMapping_, *ports ) )
         return { ports, *intfs, std::move( queues ) };
   }
   // Used when the last state wasn't settled, when the changed ports can't be listed or when
   // portsAre gives no interfaces. The Changes returned has no ports, which makes reconcile check
   // every queue.
   intfSppidCache_ = Vek::make<IntfSppidCache>( koraStatus_, tmMapping_ );
   return {};
}

// Slots whose card has gone or was replaced.
std::vector<SlotInfo> QueueCountersControlSm::changedCards() const {
   std::vector<SlotInfo> cards;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() )
      if( shouldHandleCardRemoval( slot, voqStatus_->slotHandledGenIdTime( slot.slotId ) ) ) {
         VEK_TRACE( trace, 8, "handlePortMapVersion", " iterSlotId: ", slot.slotId,
            " localTime: ", voqStatus_->slotHandledGenIdTime( slot.slotId ),
            " slotInfo cardGenIdTime: ", slot.cardGenIdTime, " slotInfo slotState: ", slot.slotState );
         cards.push_back( slot );
      }
   return cards;
}

void QueueCountersControlSm::forgetFaps( std::vector<SlotInfo> const & cards ) {
   Faps gone;
   // A card owns maxFapsPerSlot ids from firstFapId on. With 12, 6 and maxFapsInSystem 16 that is
   // 12 to 17, cut to 12 to 15. Without the cut, 16 would be emptied, the sum of the FAPs that are
   // gone.
   for( SlotInfo const & card : cards )
      for( U32 fap = card.firstFapId; fap < card.firstFapId + koraStatus_->maxFapsPerSlot(); ++fap )
         if( fap < koraStatus_->maxFapsInSystem() ) {
            VEK_TRACE(
               trace, 8, "handlePortMapVersion", " Adding VOQ counters from FAP ", fap, " to the accumulator FAP" );
            VEK_TRACE( trace, 8, "handlePortMapVersion", " Zeroing out counters for FAP ", fap );
            gone.push_back( fap );
         }
   if( gone.empty() )
      return;
   // Here the counts move to the sum: a queue with 70 on the FAP that is gone and 30 elsewhere
   // still reads 100 afterwards.
   for( auto const & queue : memory_->ingress )
      memory_->ingress.forget( queue, gone, true );
   for( auto const & queue : memory_->egress ) // those of its own ports begin anew with these
      if( queue.egressQueueKey.fapId == FapId::myFap() )
         memory_->egress.forget( queue, gone, false );
}

QueueCountersControlSm::Faps QueueCountersControlSm::fapsOf( EgressQueueKey const & key ) const {
   if( key.fapId != FapId::myFap() )
      return { key.fapId };
   Faps faps;
   for( U32 const fap : faps_ ) {
      // A FAP with major revision 0 is kept for either kind, as nothing rules it out. The others
      // must count the way the key's kind does.
      auto const major = tmMapping_->fapTmMap( fap ).fapRevision.majorRev;
      if( !major || useEgqTm( major ) == isEgressTmEntry( key ) )
         faps.push_back( fap );
   }
   return faps;
}

// ---- Queues ----

// Those at their places stay as they are, and so do those whose chip nobody tells yet. Others go on where they belong
// now, or go, unless that isn't known yet.
template<class Intfs, class Queues, class Key>
void QueueCountersControlSm::reconcile(
   Queues & queues, QueuePlaces<Key> const & places, bool complete, Changes const & changes ) {
   auto const & intfs = intfSppidCache_;
   auto const isValid = [ & ]( IntfId const & intfId ) { return Intfs::isValid( intfId, tmMapping_, intfs ); };
   auto const isTold = [ & ]( IntfId const & intfId ) {
      return Intfs::isTold( intfId, *koraStatus_.get(), *tmMapping_.get(), *intfs );
   };
   struct Known {
      bool told, begins;
   };
   std::unordered_map<IntfId, Known> known; // asked for each of its queues
   auto const of = [ & ]( IntfId const & intfId ) {
      auto const [ its, first ] = known.try_emplace( intfId );
      if( first ) {
         bool const isNew = Intfs::isChanged( intfId, voqStatus_, intfs ); // whoever tells what its chip is
         its->second = { isNew || isTold( intfId ), isNew || !isValid( intfId ) };
      }
      return its->second;
   };
   std::unordered_map<Key, std::vector<typename Queues::Record>> moved; // with those whose counts are its own now
   std::size_t inPlace = 0;
   auto const check = [ & ]( typename Queues::Record const & queue ) {
      Key const & key = Queues::keyOf( queue );
      auto const [ told, begins ] = of( key.intfId );
      if( !told )
         return;
      auto const place = places.find( key );
      // A queue at index 40 stays if its place is 40 and goes on below if it is 48. One without a
      // place stays only while the places are incomplete, and then isn't counted in inPlace.
      if( !begins && ( place == places.end() ? !complete : place->second == queue.index ) ) {
         inPlace += place != places.end();
         return;
      }
      VEK_TRACE( trace, 8, textsOf( key ).deleted, textsOf( key ).key, key );
      // The heir may be the same key at another index or a different key. A queue that begins anew
      // under its own key adds nothing to the list, so its old counts are left out of the sums.
      // Without either, it is deleted.
      auto const heir = heirOf( key, places );
      if( heir && !begins )
         moved[ *heir ].push_back( queue );
      else if( heir == key )
         moved[ key ]; // it begins anew
      else
         queues.del( key );
   };
   if( !changes.ports )
      for( auto const & queue : queues )
         check( queue );
   else
      for( auto const & [ key, index ] : std::get<QueuePlaces<Key>>( changes.queues ) )
         if( auto const queue = queues[ key ] )
            check( *queue );
   // Moves are collected first and applied together, since one queue's new index may be another's
   // old one. If A goes from 8 to 16 and B from 16 to 24, B must be read before A is written.
   std::vector<typename Queues::Place> moves;
   for( auto const & [ key, from ] : moved ) {
      typename Queues::Record const its{ key, places.at( key ), 0 };
      bool told = false;
      // Sums stay within a FAP: two queues with 100 and 40 on FAP 3 give their heir 140 on FAP 3.
      for( U32 const fap : fapsOf( key ) ) {
         typename Queues::Place counts{ key, fap, its.index };
         for( auto const & queue : from ) {
            auto const before = queues.place( queue, fap );
            counts.current += before.current;
            counts.snapshot += before.snapshot;
         }
         // The first FAP yields a move in any case, so a new index gets through even if all counts
         // agree. Further ones are needed only where the counts at the new place differ.
         if( !std::exchange( told, true ) || counts != queues.place( its, fap ) )
            moves.push_back( counts );
      }
      for( auto const & queue : from )
         if( Queues::keyOf( queue ) != key )
            moves.push_back( { Queues::keyOf( queue ) } );
   }
   queues.change( moves );
   // If inPlace equals the number of places, each has its queue and no lookup is needed. Otherwise
   // moved queues and missing ones are still to be told apart.
   for( auto const & [ key, index ] : places )
      if( inPlace != places.size() && !queues[ key ] ) {
         queues.add( key, index, fapsOf( key ) );
         VEK_TRACE( trace, 8, textsOf( key ).created, " coreId: ", key.coreId, " intfId: ", key.intfId,
            " index: ", index, textsOf( key ).key, key );
      }
   auto const handle = [ & ]( IntfId const & intfId ) {
      if( !isTold( intfId ) )
         return;
      // Times change only after all queues were checked, as isChanged is given the status that
      // holds them. A card from 100 whose interface is first handled at 130 gives 130; a later
      // card from 200 gives 200 if isAnotherCard agrees.
      F64 const before = Intfs::handledTime( *voqStatus_, intfId ), card = intfs->genIdTime( intfId );
      if( !isValid( intfId ) )
         Intfs::handledDel( *voqStatus_, intfId );
      else if( !before ) // it has come, whenever its card did, and whenever that is told
         Intfs::handledIs( *voqStatus_, intfId, std::max( card, Vek::System::currentTime() ) );
      else if( isAnotherCard( card, before ) )
         Intfs::handledIs( *voqStatus_, intfId, card );
   };
   for( IntfId const & intfId : changes.intfs )
      handle( intfId );
   if( changes.ports )
      return;
   // These interfaces have a time but perhaps no port any more; the loop after this takes those
   // with a port but perhaps no time.
   for( auto const & [ intfId, time ] : Intfs::handled( *voqStatus_ ) )
      handle( intfId );
   for( auto const & [ intfId, port ] : intfs->systemPhyPortId() )
      handle( intfId );
}

void QueueCountersControlSm::reconcileEgressQueues( Changes const & changes ) {
   reconcile<EgressIntfs>( memory_->egress,
      egressQueuePlaces( koraStatus_, tmMapping_, trafficClassMapping_, intfSppidCache_, changes.ports ),
      trafficClassMapping_->mappingValid(), changes );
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
   // Traffic classes decide where egress queues lie, so the empty Changes has all of them checked.
   // Before the first valid port map there is no cache to derive places from.
   if( intfSppidCache_ )
      reconcileEgressQueues( {} );
   U32 const version = trafficClassMapping_->mappingVersionNumber();
   if( anyTcRemapped() ) { // whatever the version: who raises it may have died before
      clear( memory_->egress, "all" );
      intfQueueCounters_->clearAllQueueCounterRates();
   } else if( version == voqStatus_->trafficClassMappingVersionNumberHandled() )
      VEK_TRACE( trace, 8, "QueueCountersControlSm::", "handleTcToTxQueueMap",
         "() trafficClassMapping version number already handled.", " current version number: ", version );
   // anyTcRemapped compares with these next time, so they are stored only after it was asked. This
   // also happens when the version was already handled.
   for( U32 tc = 0; tc != CrpsCounters::trafficClasses(); ++tc )
      voqStatus_->tcToTxQueueIs( tc, trafficClassMapping_->tcToTxQueue( tc ) );
   voqStatus_->trafficClassMappingVersionNumberHandledIs( version );
}

// Only where the traffic manager counts does it matter.
bool QueueCountersControlSm::anyTcRemapped() const {
   // If class 3 was last stored with queue 3 and now has 5, the answer is true. When no FAP counts
   // on the traffic manager, no class is compared and it is false.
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
   // Queues with the same FAPs are cleared in one call. Ingress queues form a single group, as
   // they share faps_; egress queues may form several, by FAP or, under myFap, by kind.
   std::map<Faps, std::vector<typename Queues::Record>> cleared;
   for( auto const & queue : queues )
      if( name == "all" || Queues::keyOf( queue ).intfId == intfId )
         cleared[ fapsOf( Queues::keyOf( queue ) ) ].push_back( queue );
   for( auto & [ faps, its ] : cleared )
      queues.clear( std::move( its ), faps );
   if( name == "all" )
      queues.allAreCleared();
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
