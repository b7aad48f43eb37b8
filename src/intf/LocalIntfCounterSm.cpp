#include "intf/LocalIntfCounterSm.h"

#include "intf/CounterInterfaceSm.h"
#include "intf/IntfTrace.h"

namespace KoraCounters {

void LocalIntfCounterSm::stateIs( IntfCounterState state ) {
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

void LocalIntfCounterSm::genIdIs( U32 genId ) {
   licd_.genId = genId;
   stateIs( intfCounterInit_ );
}

// What the registers hold is new if the port has counted for the agent before this one. Older chips begin at 0, but a port
// that moves finds there what another one has left.
bool LocalIntfCounterSm::scrubReadRequired( PortPlacement const & before ) const {
   PortPlacement const & placement = licd_.placement;
   auto const & status = *counterInterfaceSm_->status();
   bool const qualified = status.qualifiedIntfHas( licd_.intfId )
      && status.qualifiedIntf( licd_.intfId ).portGenTime == placement.portGenTime;
   if( placement.nifIsQsgmii )
      return true;
   if( placement.hasMibConfig() )
      return !qualified;
   bool const stillUnread = scrubReadRequired_ && !licd_.begun() && placement.chip == before.chip;
   return stillUnread || ( !before.fapId.isNull() && !placement.hasRegistersOf( before ) );
}

void LocalIntfCounterSm::placed( PortPlacement const & placement ) {
   PortPlacement const before = std::exchange( licd_.placement, placement );
   if( !placement.isSamePort( before ) ) {
      scrubReadRequired_ = scrubReadRequired( before );
      licd_.counterDelAll();
   }
   bool const mibConfigRequired = licd_.placement.hasMibConfig();
   VEK_TRACE( intfTrace, 8, "CounterInterfaceSm::doAttemptSetFapAndSerdes intfId: ", licd_.intfId,
      " mibConfigRequired: ", mibConfigRequired, " mibConfigState: ", licd_.mibConfigState,
      " scrubReadRequired: ", scrubReadRequired_, " scrubReadState: ", licd_.scrubReadState() );
   FLIT( intfFlitlog, "CounterInterfaceSm::doAttemptSetFapAndSerdes scrubRequired: ", scrubReadRequired_,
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
      U32 const frameSize = counterInterfaceSm_->frameSize( placement );
      VEK_TRACE( intfTrace, 8, "doMibConfigure - configuring counter's mode and ctrl for intfId( ", licd_.intfId,
         " ) fapId( ", placement.fapId, " ) fapRevMajor( ", placement.majorRev(), " ) frameSize( ", frameSize, " )" );
      licd_.mibConfigState = intfCounterConfigInProgress_;
      counterInterfaceSm_->doEnqueueIntfCmds( mibCounterCmdsFactory( licd_, frameSize ) );
   }
   stateIs( intfCounterWaitForMibConfigure_ );
}

void LocalIntfCounterSm::waitForMibConfigure() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::waitForMibConfigure intfId: ", licd_.intfId, " state: ", licd_.state,
      " mibConfigState: ", licd_.mibConfigState );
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
      licd_.populateCounter( *fapRegInfo, scrubReadRequired_ );
   VEK_TRACE( intfTrace, 0, "doPopulateCounterAndSchanReadCmds - set fap, serdes, and nif port mapping: intfId( ",
      licd_.intfId, " ) fapId( ", placement.fapId, " ) serdesId( ", placement.serdesId, " ) nifPortId( ",
      placement.nifPortId, " ) nifIsQsgmii( ", placement.nifIsQsgmii, " ) operationalMode( ",
      placement.operationalMode, " )" );
   stateIs( intfCounterScrubRead_ );
}

void LocalIntfCounterSm::waitForScrubRead() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::waitForScrubRead intfId: ", licd_.intfId, " state: ", licd_.state,
      " scrubReadState: ", licd_.scrubReadState() );
   if( licd_.begun() )
      stateIs( intfCounterQualify_ );
}

void LocalIntfCounterSm::doQualifyIntf() {
   VEK_TRACE( intfTrace, 8, "LocalIntfCounterSm::doQualifyIntf intfId: ", licd_.intfId );
   qualifiedIs();
   stateIs( intfCounterCounting_ );
}

void LocalIntfCounterSm::qualifiedIs() {
   if( licd_.begun() )
      counterInterfaceSm_->status()->qualifiedIntfIs( licd_.intfId, licd_.placement.portGenTime );
}

LocalIntfCounterDir::Told LocalIntfCounterSm::readResponses() {
   bool const begun = licd_.begun();
   auto const told = licd_.readResponses();
   if( licd_.state == intfCounterWaitForScrubRead_ ) // what it has missed, the next one brings
      stateIs( intfCounterQualify_ );
   else if( !begun && licd_.readyToCount() )
      qualifiedIs();
   return told;
}

} // namespace KoraCounters
