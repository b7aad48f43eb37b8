/*
 * Takes a port through its set-up: MIB configuration where the chip needs it, resolving the
 * registers, a first read where their content may be old, then counting. placed() starts the run,
 * and stateIs() does the work of a state, which often calls stateIs() again, so one call can pass
 * through several states. The run stops where it needs something from outside: mibConfigStateIs()
 * for the configuration, readResponses() for the first poll. The status and countedPorts() of
 * counterInterfaceSm_ record who counted where, which decides whether a register's content is new.
 */
#include "intf/LocalIntfCounterSm.h"

#include "intf/CounterInterfaceSm.h"
#include "intf/IntfTrace.h"

namespace KoraCounters {

void LocalIntfCounterSm::stateIs( IntfCounterState state ) {
   // Set before the work, which reads licd_.state and may call stateIs() again. After the switch,
   // licd_.state can already be several states further on.
   licd_.state = state;
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::handleState intfId: ", licd_.intfId, " state: ", state );
   FLIT( intfFlitlog, "LocalIntfCounterSm::handleState intfId: ", licd_.intfId, " state: ", state );
   configAuditSm_ = nullptr;
   switch( state ) {
   case intfCounterInit_:
      break;
   case intfCounterMibConfigure_:
      doMibConfigure();
      break;
   case intfCounterWaitForMibConfigure_:
      waitForMibConfigure();
      break;
   case intfCounterPopulateCounterAndSchanReadCmds_:
      doPopulateCounterAndSchanReadCmds();
      break;
   case intfCounterScrubRead_:
      stateIs( intfCounterWaitForScrubRead_ ); // the next poll reads it
      break;
   case intfCounterWaitForScrubRead_:
      waitForScrubRead();
      break;
   case intfCounterQualify_:
      doQualifyIntf();
      break;
   case intfCounterCounting_:
      if( licd_.placement.hasMibConfig() )
         configAuditSm_ = Vek::make<LocalIntfCounterConfigAuditSm>( licd_, counterInterfaceSm_ );
      break;
   }
}

// Answers to commands of the set-up before carry the old genId and can be told apart by it. The
// port then waits in intfCounterInit_ for placed().
void LocalIntfCounterSm::genIdIs( U32 genId ) {
   licd_.genId = genId;
   stateIs( intfCounterInit_ );
}

CountedPort LocalIntfCounterSm::countedPort() const {
   PortPlacement const & its = licd_.placement;
   return { its.place(), licd_.intfId, its.chip.cardGenIdTime, its.serdesId, its.nifIsQsgmii };
}

// Another port may have been entered at this place since, and then the registers there are no
// longer this one's.
bool LocalIntfCounterSm::isAtItsPlace() const {
   return counterInterfaceSm_->countedPorts()->port( licd_.placement.place() ) == countedPort();
}

// What its registers hold is new if the port has counted there before, also for the agent before this one, or nobody has:
// older chips begin at 0. A port that was mapped anew while no agent ran may have come back from elsewhere, and others have
// counted there meanwhile. Nothing tells: the maps say when a port came, not who was there before it, and a new number of
// theirs may stand for several changes.
void LocalIntfCounterSm::comesToItsPlace( bool isFollowed ) {
   auto & status = *counterInterfaceSm_->status();
   PortPlacement const & its = licd_.placement;
   CountedPort const port = countedPort();
   CountedPort const before = counterInterfaceSm_->countedPorts()->port( port.place );
   // Nobody is on record at this place since the card came: there is no entry, or it belongs to
   // another card.
   bool const isFirst = before == CountedPort() || before.cardGenIdTime != port.cardGenIdTime;
   // An old entry holds if its portGenTime is unchanged or, on chips without MIB configuration, if
   // this agent followed the port itself.
   bool const qualified = status.qualifiedIntfHas( port.intfId )
      && ( ( isFollowed && !its.hasMibConfig() )
         || status.qualifiedIntf( port.intfId ).portGenTime == its.portGenTime );
   bool const stayed = qualified && ( isFirst || before == port );
   bool const isNew = stayed || ( isFirst && !its.hasMibConfig() );
   // A QSGMII port's counters don't clear when read, and counterDelAll() below forgets their
   // prevCounterVal. Taken as new, a register at 5000 would count 5000 at once, so such a port has
   // to make a first read.
   if( isNew && !its.nifIsQsgmii )
      status.qualifiedIntfIs( port.intfId, its.portGenTime );
   else
      status.qualifiedIntfDel( port.intfId );
   // Its engine went on while the port was elsewhere, unless it came with the card.
   auto & macsecCounters = *counterInterfaceSm_->macsecCounters();
   if( !stayed && !isFollowed && ( !isFirst || macsecCounters.hasCounted( port.intfId ) ) )
      macsecCounters.beginsAnew( port.intfId );
   auto & countedPorts = *counterInterfaceSm_->countedPorts();
   // The places it left keep an entry with the card's time but no port. So the next port there
   // isn't taken for the first one, and a first read throws away what this one left.
   if( before != port )
      for( CountedPort const & its :
         countedPorts.port() ) // where it has been; what is left there may be another one's
         if( its.intfId == port.intfId && its.place != port.place )
            countedPorts.portIs( { its.place, {}, its.cardGenIdTime } );
   countedPorts.portIs( port );
   // doPopulateCounterAndSchanReadCmds() resolves registers only when there are none, so the old
   // ones have to go.
   licd_.counterDelAll();
}

void LocalIntfCounterSm::placed( PortPlacement const & placement ) {
   // The new placement is stored first, as isAtItsPlace() and comesToItsPlace() read it. A default
   // one before it means that this agent hasn't followed the port.
   PortPlacement const before = std::exchange( licd_.placement, placement );
   // If only frameSize or operationalMode changed and the port still holds its place, the
   // registers and their prevCounterVal stay, and just the configuration is done again.
   if( !placement.isSamePort( before ) || !isAtItsPlace() )
      comesToItsPlace( before != PortPlacement() );
   bool const mibConfigRequired = placement.hasMibConfig();
   bool const scrubReadRequired = !counterInterfaceSm_->status()->qualifiedIntfHas( licd_.intfId );
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doAttemptSetFapAndSerdes intfId: ", licd_.intfId,
      " mibConfigRequired: ", mibConfigRequired, " mibConfigState: ", licd_.mibConfigState,
      " scrubReadRequired: ", scrubReadRequired, " scrubReadState: ", licd_.scrubReadState() );
   FLIT( intfFlitlog, "CounterInterfaceSm::doAttemptSetFapAndSerdes scrubRequired: ", scrubReadRequired,
      " SR state:", licd_.scrubReadState(), " intfId: ", licd_.intfId );
   licd_.mibConfigState = mibConfigRequired ? intfCounterConfigRequested_ : intfCounterConfigCompleted_;
   stateIs( intfCounterMibConfigure_ );
}

void LocalIntfCounterSm::mibConfigStateIs( IntfCounterConfigState state ) {
   licd_.mibConfigState = state;
   waitForMibConfigure();
}

void LocalIntfCounterSm::doMibConfigure() {
   PortPlacement const & placement = licd_.placement;
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::doMibConfigure fapId: ", placement.fapId,
      " fapRevMajor: ", placement.majorRev(), " intfId: ", licd_.intfId, " genId: ", licd_.genId );
   if( licd_.mibConfigState == intfCounterConfigRequested_ ) {
      VEK_TRACE( intfTrace, 8, "doMibConfigure - configuring counter's mode and ctrl for intfId( ", licd_.intfId,
         " ) fapId( ", placement.fapId, " ) fapRevMajor( ", placement.majorRev(), " ) frameSize( ",
         placement.frameSize, " )" );
      // Set before the commands go out, so that an outcome reported at once isn't overwritten.
      licd_.mibConfigState = intfCounterConfigInProgress_;
      counterInterfaceSm_->doEnqueueIntfCmds( mibCounterCmdsFactory( licd_ ) );
   }
   stateIs( intfCounterWaitForMibConfigure_ );
}

void LocalIntfCounterSm::waitForMibConfigure() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::waitForMibConfigure intfId: ", licd_.intfId, " state: ", licd_.state,
      " mibConfigState: ", licd_.mibConfigState );
   // Checked on entering the state and whenever mibConfigState is reported; the later of the two
   // moves the port on. An outcome that comes in another state is only noted.
   if( licd_.state == intfCounterWaitForMibConfigure_ && licd_.mibConfigState == intfCounterConfigCompleted_ )
      stateIs( intfCounterPopulateCounterAndSchanReadCmds_ );
}

void LocalIntfCounterSm::doPopulateCounterAndSchanReadCmds() {
   PortPlacement const & placement = licd_.placement;
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::doPopulateCounterAndSchanReadCmds intfId: ", licd_.intfId );
   auto const & fapRegInfo = counterInterfaceSm_->fapRegInfo( placement.fapRevision );
   if( !fapRegInfo ) { // the port waits here until it is elsewhere
      VEK_TRACE( intfTrace, 0, "populateCounter no fapRegInfo for fapRevision: majorRev ",
         placement.fapRevision.majorRev, ", minorRev ", placement.fapRevision.minorRev );
      return;
   }
   if( licd_.descCounter().empty() )
      licd_.populateCounter( *fapRegInfo, counterInterfaceSm_->status()->qualifiedIntfHas( licd_.intfId ) );
   VEK_TRACE( intfTrace, 0, "doPopulateCounterAndSchanReadCmds - set fap, serdes, and nif port mapping: intfId( ",
      licd_.intfId, " ) fapId( ", placement.fapId, " ) serdesId( ", placement.serdesId, " ) nifPortId( ",
      placement.nifPortId, " ) nifIsQsgmii( ", placement.nifIsQsgmii, " ) operationalMode( ",
      placement.operationalMode, " )" );
   stateIs( intfCounterScrubRead_ );
}

void LocalIntfCounterSm::waitForScrubRead() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::waitForScrubRead intfId: ", licd_.intfId, " state: ", licd_.state,
      " scrubReadState: ", licd_.scrubReadState() );
   // Already true without a poll if the registers were taken as new.
   if( licd_.begun() )
      stateIs( intfCounterQualify_ );
}

void LocalIntfCounterSm::doQualifyIntf() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::doQualifyIntf intfId: ", licd_.intfId );
   stateIs( intfCounterCounting_ );
}

LocalIntfCounterDir::Told LocalIntfCounterSm::readResponses() {
   auto const told = licd_.readResponses();
   // The entry is written in the poll that brings the last of the first reads: if 1 of 10
   // registers was lost, it waits until that one has answered. Written earlier, it could make a
   // later set-up take old content for new.
   if( licd_.begins() && licd_.begun() && isAtItsPlace() )
      counterInterfaceSm_->status()->qualifiedIntfIs( licd_.intfId, licd_.placement.portGenTime );
   // One poll is enough to go on, even if answers were lost: the first answer of a register that
   // hasn't begun is still dropped when it comes.
   if( licd_.state == intfCounterWaitForScrubRead_ ) // what it has missed, the next one brings
      stateIs( intfCounterQualify_ );
   return told;
}

} // namespace KoraCounters
