/*
 * Reacts to changes of cards, chips and sub-interfaces, to requests to clear and to a timer, by
 * taking snapshots of counter memory or zeroing it through counterAccessor_, and by passing drop
 * totals to internalDropSm_. How far cards and sub-interfaces have been handled is kept as times
 * in voqStatus_: a handler compares the present time with the handled one, does the work and then
 * records the new time. Recording has to come last, so that an agent which stops halfway finds the
 * work still open and repeats it. Clears of queues go through doTakeSnapshot, while the egress
 * MLAG entries are cleared in their memory directly.
 */
#include "queue/CounterQueueSm.h"

#include "base/AgentTrace.h"
#include "flexcounters/FlexCounters.h"
#include "flitlogger/Flitlogger.h"
#include "queue/QueueIndex.h"
#include "queue/QueuePlaces.h"

namespace KoraCounters {

using Hardware::Kora::FapRevMajor;
using Hardware::Kora::LocalCoreId;
using Hardware::Kora::VoqId;
using Hardware::Kora::Counters::CrpsSource;
using Nelto::IntfId;

namespace {

constexpr Vek::Seconds minDropPeriod = 1; // whatever is configured, others want to run, too

} // namespace

// Members are built in the order of the header: the plain pointers, egressMlag_ and changedIntfs_
// stand before the watches whose handlers use them. The version numbers of both maps lead to the
// same handler, since either map may be the last to become valid.
CounterQueueSm::CounterQueueSm( Vek::Ptr<Status const> const & koraStatus,
   Vek::Ptr<KoraTm::TmMapping const> const & tmMapping,
   Vek::Ptr<ClearCountersRequest const> const & clearCountersRequest,
   Vek::Ptr<ClearEgressMlagCountersRequest const> const & clearEgressMlagCountersRequest,
   Vek::Ptr<VoqCounters::Status> const & voqStatus, Vek::Ptr<CounterEngineAccessor> const & counterAccessor,
   Vek::Ptr<Uxo::Counters::CliConfig const> const & cliConfig, Vek::Ptr<InternalDropSm> const & internalDropSm )
   : voqStatus_( voqStatus ),
     counterAccessor_( counterAccessor ),
     internalDropSm_( internalDropSm ),
     changedIntfs_( koraStatus, tmMapping ),
     koraStatus_( koraStatus, this,
        { { Status::fapNameAttr, &CounterQueueSm::tellDrops },
           { Status::fapRevisionAttr, &CounterQueueSm::handleFapRevision },
           { Status::slotInfoAttr, &CounterQueueSm::handleSlots },
           { Status::portMapVersionNumberAttr, &CounterQueueSm::handleSubIntfTmMappings } } ),
     tmMapping_( tmMapping, this,
        { { KoraTm::TmMapping::portTmMapAttr, &CounterQueueSm::handleSubIntfTmMapping },
           { KoraTm::TmMapping::tmMapVersionNumberAttr, &CounterQueueSm::handleSubIntfTmMappings } } ),
     clearCountersRequest_( clearCountersRequest, this,
        { { ClearCountersRequest::requestAttr, &CounterQueueSm::handleClearCountersRequest } } ),
     clearEgressMlagCountersRequest_( clearEgressMlagCountersRequest, this,
        { { ClearEgressMlagCountersRequest::versionAttr, &CounterQueueSm::handleClearEgressMlagCountersRequest } } ),
     cliConfig_(
        cliConfig, this, { { Uxo::Counters::CliConfig::pollIntervalAttr, &CounterQueueSm::handlePollInterval } } ),
     timer_( Vek::activityManager().clock(), this, &CounterQueueSm::handleTimer ) {
   handleInitialized();
}

// Runs once, at the end of construction, and catches up with what changed before this agent began.
// Cards come before sub-interfaces, so that the snapshots for new sub-interfaces are taken after
// the counts of gone cards were removed. Where the handled times are up to date, both handlers
// leave the counts alone.
void CounterQueueSm::handleInitialized() {
   VEK_TRACE( agentTrace, 0, "CounterQueueSm::", "handleInitialized" );
   egressMlag_.finish();
   handleSlots();
   handleSubIntfTmMappings();
}

// ---- Clears ----

void CounterQueueSm::handleClearCountersRequest() {
   Vek::String const name = clearCountersRequest_->request();
   VEK_TRACE( agentTrace, 2, "handleClearCountersRequest", " key: ", name );
   // An empty name means that the request went away, and clears nothing. Clearing everything takes
   // the word "all".
   if( name.empty() )
      VEK_TRACE( agentTrace, 4, "handleClearCountersRequest", " delete key" );
   else
      clearCounters( name );
}

void CounterQueueSm::clearCounters( Vek::String const & name ) {
   VEK_TRACE( agentTrace, 2, "clearCounters", " key: ", name );
   if( name == "all" )
      clearAll();
   else
      clearIntf( name );
}

void CounterQueueSm::clearAll() {
   U32 const faps = koraStatus_->maxFapsInSystem();
   auto const clear = [ & ]( CrpsSource const & source, U32 numFaps ) {
      // The size is in bytes and a count takes 8 of them, so 8192 bytes per core make 1024
      // entries. The snapshot starts at FAP 0 and entry 0 and repeats for numFaps FAPs.
      U32 const entries = CrpsCounters::maxCountersMemSizePerCore( koraStatus_, source ) / sizeof( U64 );
      doTakeSnapshot( counterAccessor_, source, 0, 0, entries, numFaps, LocalCoreId::all() );
   };
   // With 8 FAPs the ingress memory is taken for ids 0 to 8, where 8 is the sum. The egress
   // sources are taken for 0 to 7.
   clear( ingressVoqSource, faps + 1 ); // the sum of all FAPs, too
   clear( egressQueueSource, faps );
   clear( egressTmSource, faps );
}

// Ingress counts of an interface stand at the same offset for each FAP, so one index serves them
// all. Egress counts stand at one FAP and core, in the memory of whichever source that FAP's major
// uses. A sub-interface has just its ingress counts cleared.
void CounterQueueSm::clearIntf( IntfId const & intfId ) {
   VEK_TRACE( agentTrace, 7, "getQueueIndices", " intfId ", intfId );
   auto const & status = koraStatus_;
   FapRevMajor const major =
      fapRevMajorFromFapIdForCounters( status, status->portMap( status->systemPhyPortId( intfId ) ).fapId );
   bool const subIntf = Nelto::SubIntfId::isSubIntfId( intfId ), byTm = useEgqTm( major );
   auto const in = getIngressIndex( status, tmMapping_, intfId, 0 );
   auto const out =
      getEgressIndex( status, tmMapping_, intfId, TrafficClass::all, byTm ? egressTmIndex_ : egressQueueIndex_ );
   // Both indices are checked before the first snapshot, so a port whose egress queues can't be
   // found keeps its ingress counts as well. A sub-interface needs no egress index and passes
   // without one.
   if( !in || ( !subIntf && ( !out || out->fapId == FapId::myFap() ) ) ) {
      VEK_TRACE( agentTrace, 4, "clearCounters", " indices not found for key: ", intfId );
      return;
   }
   U32 const voqs = subIntf ? status->numVoqsPerSubIntf() : CrpsCounters::trafficClasses();
   // Two groups of countersPerEntry words for each VOQ. If countersPerEntry were 2, a port with 8
   // classes would take 2 * 8 * 2 = 32 words. The additional FAP is the sum, which has to start
   // anew together with its parts.
   U32 const ingressWords = 2 * voqs * countersPerEntry, faps = status->maxFapsInSystem() + 1;
   VEK_TRACE( agentTrace, 4, "clearCounters", " ingressFapId ", 0, " ingressOffset ", *in, " numIngressCounters ",
      ingressWords, " numIngressStrides ", faps );
   doTakeSnapshot( counterAccessor_, ingressVoqSource, 0, *in, ingressWords, faps, LocalCoreId::all() );
   // Has to return before `out` is used below, which may be empty for a sub-interface.
   if( subIntf )
      return;
   VEK_TRACE( agentTrace, 8, "getQueueIndices", " ingressIndex :", *in, " egressIndex : ", out->index,
      " egressFapId : ", out->fapId, " egressCoreId: ", out->coreId );
   // The traffic manager's room grows with the queue pairs of the port: 2 pairs have 32 entries, 8
   // have 128. The other source has a fixed number for each port, given by the major.
   U32 const entries = byTm ? 16 * out->numQPairs : CrpsCounters::EgressQueueCountersBase::entriesPerPort( major );
   U32 const egressWords = entries * countersPerEntry;
   VEK_TRACE( agentTrace, 4, "clearCounters", " egressFapId ", out->fapId, " egressCoreId ", out->coreId,
      byTm ? " egressTmOffset " : " egressOffset ", out->index,
      byTm ? " numEgressTmCounters " : " numEgressCounters ", egressWords );
   doTakeSnapshot( counterAccessor_, byTm ? egressTmSource : egressQueueSource, out->fapId, out->index, egressWords,
      1, out->coreId );
}

void CounterQueueSm::clearEgressMlag() {
   VEK_TRACE( agentTrace, 2, "handleClearEgressMlagCountersRequest",
      " clear request version:  ", clearEgressMlagCountersRequest_->version() );
   // Where the entries stand depends on the major. For a FAP whose major is still 0 the range of
   // each supported major is cleared, so its counts are gone whichever of them it turns out to be.
   for( U32 fap = 0; fap < koraStatus_->maxFapsInSystem(); ++fap )
      if( FapRevMajor const its = koraStatus_->fapRevision( fap ).majorRev )
         clearEgressMlag( fap, its );
      else // it isn't known yet, and may be any
         for( auto const & [ major, fapType ] : koraStatus_->supportedFapRevMajor() )
            clearEgressMlag( fap, major );
}

void CounterQueueSm::clearEgressMlag( FapId fap, FapRevMajor major ) {
   // The type comes from the major that was passed and not from the FAP, because the caller also
   // tries majors for a FAP that has told none.
   auto const fapType = Hardware::Kora::fapRevToFapType( { major } );
   auto const & memory = counterAccessor_->shmemAccessor( egressQueueSource );
   if( !counterAccessor_->counterEngineConfigured( egressQueueSource, fapType, FlexCounters::EgressAclDrop_ ) )
      VEK_TRACE( agentTrace, 8, "handleClearEgressMlagCountersRequest", " Source ", egressQueueSource,
         " is not configured on ", fapType );
   else if( !memory )
      VEK_TRACE( agentTrace, 8, "handleClearEgressMlagCountersRequest", " Cannot find shmemAccessor for ",
         egressQueueSource );
   else
      memory->clearCounters( fap, LocalCoreId::all(),
         CrpsCounters::egressEntryRangeBase( CrpsCounters::mlagAcl_, major ),
         CrpsCounters::EgressAclMlagCounters::numEntries( major ) );
}

// ---- Cards ----

// Not with the next port map: others may be at work on that for long, and the chips of a new card count at once.
void CounterQueueSm::handleSlots() {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handlePortMapVersion" );
   VEK_TRACE( agentTrace, 2, "handlePortMapVersion" );
   // Copies, so that the times recorded at the end are the ones that were compared here.
   std::vector<SlotInfo> const cards = changedCards();
   if( cards.empty() ) {
      VEK_TRACE( agentTrace, 8, "handlePortMapVersion", " no removed slots" );
      return;
   }
   // Has to run before the times are recorded: fapsWithoutCard compares with the same handled
   // times, and would find no FAP once they are up to date.
   forgetFaps( fapsWithoutCard() );
   updateDropCounters(); // what a new card drops counts from here on
   for( SlotInfo const & card : cards ) {
      // The infinite time of an empty slot is recorded like that of a card. The slot then counts
      // as handled until a card with a finite time comes.
      voqStatus_->slotInfoCardGenIdTimeIs( card.slotId, card.cardGenIdTime );
      VEK_TRACE( agentTrace, 4, "handlePortMapVersion", " iterSlotId: ", card.slotId,
         " slotInfoCardGenIdTime: ", voqStatus_->slotInfoCardGenIdTime( card.slotId ),
         " slotIter->cardGenIdTime(): ", card.cardGenIdTime, " now: ", Vek::System::currentTime() );
   }
}

std::vector<CounterQueueSm::SlotInfo> CounterQueueSm::changedCards() const {
   std::vector<SlotInfo> cards;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() ) {
      VEK_TRACE( agentTrace, 4, "handlePortMapVersion", " iterSlotId: ", slot.slotId,
         " localTime: ", voqStatus_->slotInfoCardGenIdTime( slot.slotId ),
         " slotInfo cardGenIdTime: ", slot.cardGenIdTime, " slotInfo slotState: ", slot.slotState );
      if( shouldHandleCardRemoval( slot, voqStatus_->slotInfoCardGenIdTime( slot.slotId ) ) ) {
         VEK_TRACE( agentTrace, 4, " slot ", slot.slotId, " has a card removal to be handled" );
         cards.push_back( slot );
      }
   }
   return cards;
}

std::vector<U32> CounterQueueSm::fapsWithoutCard() const {
   std::vector<U32> faps;
   for( auto const & [ name, slot ] : koraStatus_->slotInfo() ) {
      bool const isRemoved = shouldHandleCardRemoval( slot, voqStatus_->slotInfoCardGenIdTime( slot.slotId ) );
      // One past the last FAP of the slot. It is cut off at maxFapsInSystem, because the id there
      // stands for the sum, which has to keep what a gone card has counted. With 16 FAPs in the
      // system and 6 per slot, a slot that begins at 12 gives 12 to 15.
      U32 const end = slot.firstFapId + koraStatus_->maxFapsPerSlot();
      VEK_TRACE( agentTrace, 4, " firstFapId: ", slot.firstFapId, " maxFapId: ", end );
      for( U32 fap = slot.firstFapId; fap < std::min( end, koraStatus_->maxFapsInSystem() ); ++fap )
         if( isRemoved )
            faps.push_back( fap );
         else
            VEK_TRACE( agentTrace, 4, " FAP ", fap, " is on non-removed slot ", slot.slotId );
   }
   return faps;
}

// In all memory, whichever chip was there and whichever comes: both may be counted by one source.
void CounterQueueSm::forgetFaps( std::vector<U32> const & faps ) {
   for( auto const & [ source, memory ] : counterAccessor_->shmemAccessor() ) {
      VEK_TRACE( agentTrace, 4, " ", source, ": check if need to zero out", " entries on removed linecard FAPs" );
      for( U32 const fap : faps ) {
         VEK_TRACE( agentTrace, 5, " ", source, ": FAP ", fap, " - zero out current and snapshot" );
         // Count and snapshot go together. A snapshot left from the former card could be larger
         // than the new card's count, and the difference would make no sense.
         counterAccessor_->zeroCounters( { fap, source } );
      }
   }
}

// ---- Sub-interfaces ----

void CounterQueueSm::handleSubIntfTmMappings() {
   VEK_TRACE( agentTrace, 2, "handleSubIntfTmMapping" );
   if( !koraStatus_->portMapValid() ) {
      VEK_TRACE( agentTrace, 4, " portMapValid: ", false );
      return;
   }
   if( !tmMapping_->tmMapValid() ) {
      VEK_TRACE( agentTrace, 4, " tmMapValid: ", false );
      return;
   }
   // Asked for after both maps were found valid, so that an early return uses up no changes.
   auto changed = changedIntfs_.take();
   // Without a set of changes everything is looked at: interfaces with a handled time, which may
   // have gone since, and sub-interfaces that are mapped now, which may be new.
   if( !changed ) {
      changed.emplace();
      for( auto const & [ intfId, time ] : voqStatus_->subIntfHandledGenIdTime() )
         changed->insert( intfId );
      for( auto const & [ port, its ] : tmMapping_->portTmMap() )
         if( its.subIntf )
            changed->insert( its.intfId );
   }
   std::vector<SystemPhyPortId> ports;
   for( IntfId const & intfId : *changed ) {
      SystemPhyPortId const port = koraStatus_->systemPhyPortId( intfId );
      // The port now belongs to another interface or to none, so this one has gone. Without its
      // handled time it counts as new when it comes back. The loop runs over the collected names,
      // so deleting here doesn't disturb it.
      if( KoraTm::PortTmMap const & its = tmMapping_->portTmMap( port ); its.intfId != intfId )
         voqStatus_->subIntfHandledGenIdTimeDel( intfId );
      else if( its.subIntf )
         ports.push_back( port );
   }
   clearNewSubIntfs( ports );
}

// Being told twice of the same mapping does no more than once, since clearNewSubIntfs compares
// genTime with the handled time.
void CounterQueueSm::handleSubIntfTmMapping( SystemPhyPortId port ) {
   if( tmMapping_->tmMapValid() )
      clearNewSubIntfs( { port } );
}

// Together: there may be thousands.
void CounterQueueSm::clearNewSubIntfs( std::vector<SystemPhyPortId> const & ports ) {
   U32 const words = 2 * countersPerEntry * koraStatus_->numVoqsPerSubIntf();
   std::vector<KoraTm::PortTmMap> cleared;
   std::vector<SnapshotEntries> entries;
   for( SystemPhyPortId const port : ports ) {
      VEK_TRACE( agentTrace, 2, "handleSubIntfTmMapping", ": sppid:", port );
      KoraTm::PortTmMap const its = tmMapping_->portTmMap( port );
      // Handled at 100 and still of 100: nothing to do. Mapped again at 140: cleared once, and 140
      // is recorded.
      if( !its.subIntf || its.genTime <= voqStatus_->subIntfHandledGenIdTime( its.intfId ) )
         continue;
      VEK_TRACE( agentTrace, 2, "clearCounters", " key: ", its.intfId );
      cleared.push_back( its );
      if( auto const in = getIngressIndex( koraStatus_, tmMapping_, its.intfId, 0 ) )
         entries.push_back( { *in, words } );
      else
         VEK_TRACE( agentTrace, 4, "clearCounters", " indices not found for key: ", its.intfId );
   }
   // One call for the whole batch, over the FAPs and their sum. Without entries there is nothing
   // to take.
   if( !entries.empty() )
      doTakeSnapshot(
         counterAccessor_, ingressVoqSource, 0, entries, koraStatus_->maxFapsInSystem() + 1, LocalCoreId::all() );
   // After the snapshot: if the agent stops in between, the next one clears again instead of
   // leaving old counts to a new sub-interface.
   for( KoraTm::PortTmMap const & its : cleared )
      voqStatus_->subIntfHandledGenIdTimeIs( its.intfId, its.genTime );
}

// ---- Drops ----

void CounterQueueSm::handleTimer() {
   VEK_TRACE( agentTrace, 8, "CounterQueueSm::", "handleTimer" );
   updateDropCounters();
   // Set when the pass is over, so that a long pass is still followed by a full period for others.
   lastDropPass_ = Vek::System::currentTime();
   handlePollInterval();
}

// Also runs when the configured interval changes. It counts from the last pass and not from now,
// so changing the interval again and again can't put off the next pass. After a pass at 1000, an
// interval of 30 gives 1030, and one of 0 gives 1001.
void CounterQueueSm::handlePollInterval() {
   timer_.timeMinIs( lastDropPass_ + std::max( cliConfig_->pollInterval(), minDropPeriod ) );
}

void CounterQueueSm::updateDropCounters() {
   Flitlogger::BlockTimer const timer( Flitlogger::defaultFlitloggerHandle, "handleTimer" );
   for( auto const & [ fap, name ] : koraStatus_->fapName() )
      tellDrops( fap );
}

// These are totals and not increments, so telling them twice in a row changes nothing. For a FAP
// of unknown revision there are none, and what was told last stands.
void CounterQueueSm::tellDrops( FapId fap ) {
   for( auto const & [ name, total ] : dropsOf( fap ) )
      internalDropSm_->updateCounterWithName( name, fap, total );
}

// A card may be told before what its chips are: these begin at 0. Anything else is the former card's.
void CounterQueueSm::handleFapRevision( FapId fap ) {
   // Totals other than 0 are left to updateDropCounters, which handleSlots calls once the former
   // card's counts are zeroed.
   for( auto const & [ name, total ] : dropsOf( fap ) )
      if( !total )
         internalDropSm_->updateCounterWithName( name, fap, total );
}

std::map<Vek::String, U64> CounterQueueSm::dropsOf( FapId fap ) const {
   // Empty and not a list of zeros, which would be told as real totals.
   if( koraStatus_->fapRevision( fap ).isFapRevUnknown() )
      return {}; // nobody knows where they stand
   std::map<Vek::String, U64> totals;
   totals[ "EgressAclDropCounter" ] = counterAccessor_->egressAclDropCounter( fap ).value();
   totals[ "EgrMroutedTtlDrop" ] = counterAccessor_->egressMcastRoutedTtl1DropCounter( fap ).value();
   for( U32 voq = VoqId::dropVoqMinVal(); voq <= VoqId::dropVoqMaxVal(); ++voq ) {
      Vek::String const queue = stringValue( VoqId::DropVoqIdInstance( voq ) );
      IngressCounter const its =
         counterAccessor_->rawVoqCounter( { fap, LocalCoreId::all(), Vek::format( "Queue%u", voq ), voq } );
      // A packet that reaches a drop VOQ is lost whether it was enqueued there or refused: 40
      // enqueued and 2 dropped are 42.
      U64 const packets = its.pktEnq + its.pktDrop;
      if( packets )
         VEK_TRACE( agentTrace, 9, "handleTimer", " VOQ ID: ", voq, " drop VOQ name: ", queue,
            " pktEnq: ", its.pktEnq, " pktDrop: ", its.pktDrop, " totalPktCount: ", packets );
      // Kept even at 0, since handleFapRevision tells just the zeros.
      totals[ queue ] = packets;
   }
   return totals;
}

} // namespace KoraCounters
