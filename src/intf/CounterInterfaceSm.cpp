// The interfaces, their placement and the commands that set up their ports. The polls stand in CounterInterfacePoll.cpp.

#include "intf/CounterInterfaceSm.h"

#include "intf/IntfTrace.h"

namespace KoraCounters {

using Hardware::Kora::Status;
using Hardware::Kora::SystemPhyPortId;
using KoraTm::TmMapping;
using Nelto::IntfId;

// Ties each input to its handlers, then handles what was there before. Changes of placement all
// lead to doAttemptSetFapAndSerdes: for one interface where the change names one, for those
// waiting when a map version moves, and for all when the operational mode or the frame size
// changes. Changes of period and the requests go to the poll instead.
CounterInterfaceSm::CounterInterfaceSm( CounterInterfaceInputs const & inputs )
   : RegisterPollSm( "CounterInterfaceSm", intfTrace,
      SchanAccel::SchanLiteRing::SchanLiteRingIs(
         "InterfaceLiteRingSm", inputs.liteRingManagerSm, inputs.liteRingManagerSm->validCop() ) ),
     in_( inputs ),
     pfcWatchdog_( Vek::make<PfcWatchdog>(
        in_.pfcConfig, in_.pfcWatchdogConfig, in_.trafficClassMapping, in_.intfStatusDir, in_.config ) ),
     macsecCounters_( Vek::make<MacsecCounters>( in_.macsecStatus, in_.koraStatus, in_.entityManager ) ),
     countedPorts_( CountedPorts::mounted( in_.entityManager ) ),
     config_( in_.config, this,
        { { Uxo::Counters::CliConfig::pollIntervalAttr, &CounterInterfaceSm::handlePeriodPoll },
           { Uxo::Counters::CliConfig::enqueueRequestAttr, &CounterInterfaceSm::handleEnqueueRequest },
           { Uxo::Counters::CliConfig::processRequestAttr, &CounterInterfaceSm::handleProcessRequest } } ),
     intfStatusDir_( in_.intfStatusDir, this,
        { { Interface::AllEthPhyIntfStatusDir::intfStatusAttr, &CounterInterfaceSm::handleIntfStatus } } ),
     koraStatus_( in_.koraStatus, this,
        { { Status::primarySerdesAttr, &CounterInterfaceSm::handleIntfPlaced<"handlePrimarySerdes"> },
           { Status::nifPortIdAttr, &CounterInterfaceSm::handleIntfPlaced<"handleNifPortId"> },
           { Status::qsgmiiIdAttr, &CounterInterfaceSm::handleIntfPlaced<"handleQsgmiiId"> },
           { Status::coreMapAttr, &CounterInterfaceSm::handlePortPlaced<"handleCoreMap"> },
           { Status::outTmPortAttr, &CounterInterfaceSm::handlePortPlaced<"handleOutTmPort"> },
           { Status::numQPairsAttr, &CounterInterfaceSm::handlePortPlaced<"handleNumQPairs"> },
           { Status::portMapVersionNumberAttr, &CounterInterfaceSm::doAttemptChanged } } ),
     tmMapping_( in_.tmMapping, this,
        { { TmMapping::portTmMapAttr, &CounterInterfaceSm::handlePortTmMap },
           { TmMapping::tmMapVersionNumberAttr, &CounterInterfaceSm::handleTmMapVersionNumber } } ),
     intfCmdRingStatus_( in_.intfCmdRingStatus, this,
        { { SchanAccel::CmdRingStatus::cmdsCompletedAttr, &CounterInterfaceSm::doProcessCompletedCmds } } ),
     fapInfoDir_( in_.fapInfoDir, this, &CounterInterfaceSm::handleFapInfo ),
     uxoHwConfig_( in_.uxoHwConfig, this,
        { { Uxo::HwConfig::operationalModeAttr, &CounterInterfaceSm::handleOperationalMode } } ),
     hwCapabilities_( in_.hwCapabilities, this,
        { { Bridging::HwCapabilities::frameSizeAttr, &CounterInterfaceSm::doAttemptAll } } ),
     pfcConfig_(
        in_.pfcConfig, this, { { Pfc::Config::watchdogPollPeriodAttr, &CounterInterfaceSm::handlePeriodPoll } } ) {
   VEK_TRACE( intfTrace, 0, "CounterInterfaceSm::handleInitialized" );
   intfCtrFlInit();
   reconcileConfiguredIntfs();
   for( auto const & [ intfId, status ] : in_.intfStatusDir->intfStatus() )
      handleIntfStatus( intfId );
   // Comes after the interfaces have been set up, since a poll that finds counterDirSm_ empty is
   // skipped.
   handlePeriodPoll();
   VEK_TRACE( intfTrace, 0, "CounterInterfaceSm::handleInitialized done" );
}

// ---- Interfaces ----

void CounterInterfaceSm::handleIntfStatus( IntfId const & intfId ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handleIntfStatus( intfId: ", intfId, " )" );
   if( !Nelto::EthIntfId::isEthIntfId( intfId ) ) {
      VEK_TRACE( intfTrace, 8, "handleIntfStatus not ethernet, skipping intf ", intfId );
      return;
   }
   // The same handler serves arrival and removal; which of them it is shows only in whether the
   // status is there now.
   if( in_.intfStatusDir->intfStatusHas( intfId ) ) {
      VEK_TRACE( intfTrace, 8, "handleIntfStatus IntfStatus inserted, setting up intf ", intfId );
      FLIT( intfFlitlog, "CounterInterfaceSm::handleIntfStatus add intfId: ", intfId );
      // A repeated call keeps the state machine and its rates. Only a new one takes over the rates
      // already published, so that the averages go on after a restart of the agent.
      if( auto & sm = counterDirSm_[ intfId ]; !sm ) {
         sm = Vek::make<LocalIntfCounterSm>( intfId, this );
         sm->licd().rates = PortRates( in_.allEthIntfCounters->counter( intfId ).intfRates );
      }
      doAttemptSetFapAndSerdes( intfId );
      // An entry that is there keeps its totals. doAttemptSetFapAndSerdes may just have replaced
      // it, which is why this is asked only now.
      if( !in_.allEthIntfCounters->counterHas( intfId ) )
         in_.allEthIntfCounters->counterIs( { intfId } );
      // Set once the counter entry exists and withdrawn below before the entry goes, so whoever
      // finds the interface here finds its counters too.
      in_.ethIntfCounterWriterStatus->intfIs( intfId, true );
      return;
   }
   VEK_TRACE(
      intfTrace, 8, "handleIntfStatus IntfStatus doesn't exist yet or has been removed, cleaning up intf ", intfId );
   FLIT( intfFlitlog, "CounterInterfaceSm::handleIntfStatus del intfId: ", intfId );
   in_.ethIntfCounterWriterStatus->intfDel( intfId );
   in_.allEthIntfCounters->counterDel( intfId );
   // Batches still under way for this interface find no state machine when they complete, and are
   // skipped in doProcessCompletedCmds.
   counterDirSm_.erase( intfId );
   in_.status->qualifiedIntfDel( intfId );
   pfcWatchdog_->pfcWatchdogRecoveryIntf( intfId );
}

// Interfaces that have gone while no agent was there.
void CounterInterfaceSm::reconcileConfiguredIntfs() {
   // Collected first, because handleIntfStatus deletes from both tables walked here. The set also
   // sees to it that an interface in both is handled once.
   std::set<IntfId> gone;
   for( auto const & [ intfId, its ] : in_.status->qualifiedIntf() )
      gone.insert( intfId );
   for( auto const & its : in_.allEthIntfCounters->counter() )
      gone.insert( its.intfId );
   for( IntfId const & intfId : gone )
      if( !in_.intfStatusDir->intfStatusHas( intfId ) )
         handleIntfStatus( intfId );
}

void CounterInterfaceSm::handleFapInfo( U32 fapId ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handleFapInfo fapId:", fapId );
   // A chip that goes keeps its last info in faps_, which is what its return is compared with.
   if( !fapInfoDir_.has( fapId ) )
      return;
   Uxo::Counters::FapInfo const info = in_.fapInfoDir->fapInfo( fapId );
   // try_emplace leaves an existing info alone, so known still holds the old one for the
   // comparison below.
   auto const [ known, isFirst ] = faps_.try_emplace( fapId, info );
   if( !isFirst ) {
      // The new info is stored in either case; if it equals the old one, the same card has come
      // back and its ports stay as they are.
      if( std::exchange( known->second, info ) == info )
         return;
      // With another card in place, its registers hold nothing of the ports that counted there, so
      // those records have to go before the ports are set up anew.
      for( CountedPort const & its : countedPorts_->port() )
         if( its.place.fapId == fapId )
            countedPorts_->portDel( its.place );
   }
   for( auto const & [ intfId, sm ] : Vek::Walk( counterDirSm_ ) )
      if( in_.koraStatus->portMap( in_.koraStatus->systemPhyPortId( intfId ) ).fapId == fapId ) {
         // The first info this agent gets of a chip says nothing against a qualification left by
         // the agent before. A changed one does, so the interface has to qualify again.
         if( !isFirst )
            in_.status->qualifiedIntfDel( intfId );
         doAttemptSetFapAndSerdes( intfId );
      }
}

// ---- Setting up the ports ----

U32 CounterInterfaceSm::frameSize() const {
   // The largest size stands in while none has been told, and in large frame mode whatever is
   // told. So 9216 gives 9216 in another mode, while 0 gives 10240.
   constexpr U32 largest = 10240;
   U32 const told = in_.hwCapabilities->frameSize(); // 0: not yet
   return told && in_.uxoHwConfig->operationalMode() != Uxo::largeFrame_ ? told : largest;
}

// One count serves all interfaces. It steps over the id in use: with 6 given out last and 7
// current, the result is 8. Were the id to stay the same, a batch for the old set-up would pass
// for the current one in doProcessCompletedCmds.
U32 CounterInterfaceSm::nextCounterDirGenId( U32 currentGenId ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::nextCounterDirGenId currentGenId: ", currentGenId );
   if( ++lastCounterDirGenId_ == currentGenId )
      ++lastCounterDirGenId_;
   return lastCounterDirGenId_;
}

// Sets a port up again though its placement is the same. The new genId comes first, as it puts the
// port back to initializing; otherwise doAttemptSetFapAndSerdes would stop at an unchanged
// placement. The interface must be in counterDirSm_.
void CounterInterfaceSm::restart( IntfId const & intfId ) {
   auto const sm = counterDirSm( intfId );
   sm->genIdIs( nextCounterDirGenId( sm->licd().genId ) );
   doAttemptSetFapAndSerdes( intfId );
}

void CounterInterfaceSm::doEnqueueIntfCmds( Vek::Ptr<MibCounterCmds> const & cmds ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doEnqueueIntfCmds intfId: ", cmds->intfId );
   // The batch goes in before the version moves, so whoever reacts to the version finds it in the
   // queue.
   in_.intfCmdRingConfig->cmdBatchEnq( cmds );
   in_.intfCmdRingConfig->enqueueVersionInc( 1 );
}

void CounterInterfaceSm::doProcessCompletedCmds() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doProcessCompletedCmds" );
   // Takes everything that has completed, since one notification may stand for several entries,
   // each with several batches.
   while( in_.intfCmdRingStatus->cmdsCompleteds() ) {
      SchanAccel::CmdsStatus completed = in_.intfCmdRingStatus->cmdsCompletedDeq();
      while( auto const batch = completed.cmdBatchDeq() ) {
         auto const cmds = batch.cast<MibCounterCmds>();
         VEK_ASSERT( cmds, "Invalid schan command batch" );
         IntfId const & intfId = cmds->intfId;
         VEK_TRACE( intfTrace, 8, " - completed counter's commands for intfId( ", intfId, " schanCmdGenId( ",
            cmds->schanCmdGenId );
         VEK_TRACE( intfTrace, 8,
            "CounterInterfaceSm::", cmds->isAudit ? "doProcessMibConfigAuditCmdBatch" : "doProcessMibCounterCmdBatch",
            " intf: ", intfId, " genId: ", cmds->schanCmdGenId );
         auto const sm = counterDirSm( intfId );
         // The interface may have been removed while its commands were under way.
         if( !sm ) {
            VEK_TRACE( intfTrace, 8, " intfId( ", intfId, " skipped - no licd" );
            continue;
         }
         LocalIntfCounterDir const & licd = sm->licd();
         // Audits go by their own state machine, and the genId isn't compared for them here. One
         // that has ended meanwhile gets no result.
         if( cmds->isAudit ) {
            if( auto const audit = sm->configAuditSm() )
               audit->processAuditResult( *cmds.cast<MibAuditCmds>() );
         } else if( cmds->schanCmdGenId != licd.genId )
            VEK_TRACE( intfTrace, 8, " intfId( ", intfId, " ) genId( ", cmds->schanCmdGenId, " ) currentGenId( ",
               licd.genId, " ) portGenTime( ", licd.placement.portGenTime, " ) skipped." );
         else if( !cmds->failed() )
            sm->mibConfigStateIs( intfCounterConfigCompleted_ );
         else { // its counters mustn't be trusted; the next poll tries again
            VEK_TRACE( intfTrace, 0, "doProcessCompletedCmds - cannot configure the counters of ", intfId );
            sm->genIdIs( nextCounterDirGenId( licd.genId ) );
         }
      }
   }
   // Told only when the queue is empty, so the version covers no batch that is still to be
   // handled.
   in_.intfCmdRingConfig->dequeueVersionIs( in_.intfCmdRingStatus->version() );
}

// ---- Placement ----

template<HandlerName name>
void CounterInterfaceSm::handleIntfPlaced( IntfId const & intfId ) {
   // One body for several attributes; the name only goes into the traces.
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::", name.text, " intfId( ", intfId, " )" );
   FLIT( intfFlitlog, name.text, " intfId: ", intfId );
   doAttemptSetFapAndSerdes( intfId );
}

template<HandlerName name>
void CounterInterfaceSm::handlePortPlaced( SystemPhyPortId port ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::", name.text, " systemPhyPortId( ", port, " )" );
   FLIT( intfFlitlog, name.text, " systemPhyPortId: ", port );
   // These attributes are kept by port, the counters by interface, so the port is translated
   // first. An interface that isn't counted drops out in doAttemptSetFapAndSerdes.
   doAttemptSetFapAndSerdes( in_.koraStatus->intfId( port ) );
}

void CounterInterfaceSm::handlePortTmMap( SystemPhyPortId port ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handlePortTmMap systemPhyPortId( ", port, " )" );
   FLIT( intfFlitlog, "handlePortTmMap systemPhyPortId: ", port );
   doAttemptSetFapAndSerdes( in_.tmMapping->portTmMap( port ).intfId );
}

void CounterInterfaceSm::handleTmMapVersionNumber() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handleTmMapVersionNumber  tmMapVersionNumber( ",
      in_.tmMapping->tmMapVersionNumber(), " )" );
   FLIT( intfFlitlog, "handleTmMapVersionNumber tmMapVersionNumber: ", in_.tmMapping->tmMapVersionNumber() );
   doAttemptChanged();
}

void CounterInterfaceSm::handleOperationalMode() {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::handleOperationalMode  operationalMode( ",
      in_.uxoHwConfig->operationalMode(), " )" );
   FLIT( intfFlitlog, "handleOperationalMode operationalMode: ", in_.uxoHwConfig->operationalMode() );
   doAttemptAll();
}

// Those that had to wait until the maps are valid.
void CounterInterfaceSm::doAttemptChanged() {
   // Where there is no list to take, every interface is tried. If the maps are still not valid,
   // doAttemptSetFapAndSerdes notes the interfaces again for the next time.
   if( auto const changed = changedIntfs_.take() )
      for( IntfId const & intfId : *changed )
         doAttemptSetFapAndSerdes( intfId );
   else
      doAttemptAll();
}

void CounterInterfaceSm::doAttemptAll() {
   // Ports that are set up and whose placement is unchanged drop out there, so trying all of them
   // disturbs none of those.
   for( auto const & [ intfId, sm ] : Vek::Walk( counterDirSm_ ) )
      doAttemptSetFapAndSerdes( intfId );
}

namespace {

struct Resolved {
   PortPlacement placement;
   // Null means that the placement can be used. Otherwise it is filled only as far as the inputs
   // go.
   char const * reason = nullptr; // why it isn't complete
};

// Gathers from several tables all that the set-up of a port depends on. It doesn't stop at the
// first gap, and a later reason replaces an earlier one: with serdes and numQPairs both absent,
// the reason is the one for numQPairs.
Resolved resolved( IntfId const & intfId, Status const & status, TmMapping const & tmMapping,
   std::map<U32, Uxo::Counters::FapInfo> const & faps ) {
   Resolved its;
   auto const need = [ & ]( bool there, char const * reason ) {
      if( !there )
         its.reason = reason;
   };
   PortPlacement & to = its.placement;
   SystemPhyPortId const port = status.systemPhyPortId( intfId );
   need( !port.isNull(), "invalid sysPortId" );
   to.fapId = status.portMap( port ).fapId;
   need( !to.fapId.isNull(), "invalid portMap" );
   // faps keeps a chip that has left fapInfoDir, so being found here doesn't mean that it can be
   // read now; doEnqueueCmds asks the directory for that.
   auto const chip = faps.find( to.fapId );
   need( chip != faps.end(), "no usable FAP" );
   if( chip != faps.end() )
      to.chip = chip->second;
   to.fapRevision = status.fapRevision( to.fapId );
   need( !to.fapRevision.isFapRevUnknown(), "invalid fapRevision" );
   to.serdesId = status.primarySerdes( intfId );
   need( !to.serdesId.isNull(), "invalid primarySerdes" );
   to.nifPortId = status.nifPortId( intfId );
   need( !to.nifPortId.isNull(), "invalid nifPortId" );
   to.nifIsQsgmii = !status.qsgmiiId( intfId ).isNull();
   // A null id is a valid answer, namely that the port isn't QSGMII. Only the presence of the
   // entry tells that answer from none at all, and the same goes for the three values with a Has
   // check below.
   need( status.qsgmiiIdHas( intfId ), "missing qsgmiiId" );
   to.localCoreId = status.coreMap( port ).core;
   need( !to.localCoreId.isNull(), "invalid localCoreId" );
   to.outTmPort = status.outTmPort( port );
   need( status.outTmPortHas( port ), "missing outTmPort" );
   to.numQPairs = status.numQPairs( port );
   need( status.numQPairsHas( port ), "missing numQPairs" );
   // As a part of the placement, a new genTime alone is enough to have the port set up anew, even
   // when it has come back with the same numbers.
   to.portGenTime = tmMapping.portTmMap( port ).genTime;
   need( tmMapping.portTmMapHas( port ), "missing sysPortId in tmMapping" );
   return its;
}

void traceChanges( PortPlacement const & from, PortPlacement const & to, IntfId const & intfId ) {
   auto const trace = [ & ]( char const * change, auto const & before, auto const & now ) {
      if( before != now )
         FLIT( intfFlitlog, "doAttemptSetFapAndSerdes", change, before, " to ", now, " for ", intfId );
   };
   trace( " fapId changed from ", from.fapId, to.fapId );
   trace( " fapRev changed from ", Vek::text( from.fapRevision ), Vek::text( to.fapRevision ) );
   // hver() is asked only of a known revision. Where the port had none before, the log shows 0 as
   // the old value.
   if( !to.fapRevision.isFapRevUnknown() )
      trace( " hver changed from ", from.fapRevision.isFapRevUnknown() ? 0 : from.hver(), to.hver() );
   trace( " serdesId changed from ", from.serdesId, to.serdesId );
   trace( " nifPortId changed from ", from.nifPortId, to.nifPortId );
   trace( " nifIsQsgmii changed from ", from.nifIsQsgmii, to.nifIsQsgmii );
   trace( " localCoreId changed from ", from.localCoreId, to.localCoreId );
   trace( " outTmPort changed from ", from.outTmPort, to.outTmPort );
   trace( " numQPairs changed from ", from.numQPairs, to.numQPairs );
   trace( " portGenTime changed from ", from.portGenTime, to.portGenTime );
   trace( " operationalMode changed from ", from.operationalMode, to.operationalMode );
}

} // namespace

// The one way by which a port gets its placement; it may be called at any time and as often as one
// likes. It ends early while the maps aren't valid, while inputs are incomplete, when nothing has
// changed, or while reads are out. In each of these cases a later event or poll calls it again if
// there is more to do. Otherwise the port gets a new genId and the new placement.
void CounterInterfaceSm::doAttemptSetFapAndSerdes( IntfId const & intfId ) {
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doAttemptSetFapAndSerdes intfId( ", intfId, " ) tmMapValid( ",
      in_.tmMapping->tmMapValid(), " )" );
   auto const sm = counterDirSm( intfId );
   if( !in_.tmMapping->tmMapValid() || !in_.koraStatus->portMapValid() ) {
      // Noted before sm is looked at, so an interface that is added in the meantime is tried as
      // well.
      changedIntfs_.add( intfId ); // once they are
      return;
   }
   if( !sm )
      return;
   LocalIntfCounterDir & licd = sm->licd();
   auto [ placement, reason ] = resolved( intfId, *in_.koraStatus, *in_.tmMapping, faps_ );
   placement.operationalMode = in_.uxoHwConfig->operationalMode();
   placement.frameSize = frameSize();
   if( reason ) {
      VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doAttemptSetFapAndSerdes intfId( ", intfId,
         " ) parameters not yet valid, reason: ", reason );
      if( licd.initializing() )
         return;
      FLIT( intfFlitlog, "CounterInterfaceSm::doAttemptSetFapAndSerdes input params invalid intfId: ", intfId );
      // The port was set up, but its inputs no longer hold together. The new genId takes it out of
      // counting until they do; one that is initializing already has nothing to lose.
      sm->genIdIs( nextCounterDirGenId( licd.genId ) );
      return;
   }
   // An equal placement isn't enough: after failed commands it is the same, but the port is
   // initializing and has to be set up again.
   if( placement == licd.placement && !licd.initializing() ) {
      VEK_TRACE(
         intfTrace, 8, "CounterInterfaceSm::doAttemptSetFapAndSerdes intfId( ", intfId, " ) nothing has changed." );
      return;
   }
   // Given before the check for reads, so that doProcessPort finds the port initializing when the
   // answers are in and calls here again.
   sm->genIdIs( nextCounterDirGenId( licd.genId ) );
   if( licd.readsAsked() ) // what comes of it belongs to the port as it was
      return;
   FLIT( intfFlitlog, "CounterInterfaceSm::doAttemptSetFapAndSerdes input params valid intfId: ", intfId );
   // Has to come before placed(), which replaces the placement that is compared here.
   traceChanges( licd.placement, placement, intfId );
   // Totals last dated 500 can't be from a card that came at 800, so they start from nothing.
   // Dated 900 they are of this card and go on, as after a restart of the agent alone.
   if( in_.allEthIntfCounters->counter( intfId ).intfStatistics.timestamp < placement.chip.cardGenIdTime ) {
      in_.allEthIntfCounters->counterIs( { intfId } ); // that was on another card, which went while no agent ran
      licd.rates = PortRates();
      // Called for its effect: it takes the discards still held for the old card, so that they
      // aren't added to the new totals.
      licd.lastInDiscards(); // aren't the next card's
      pfcWatchdog_->pfcWatchdogRecoveryIntf( intfId );
   }
   // Last, so the port starts on its new placement with totals, rates and watchdog already reset
   // where they had to be.
   sm->placed( placement );
}

} // namespace KoraCounters
