/*
 * Writes an interface's discard count when it is told and deletes it when its status goes. Both
 * the status watch and the list of waiting interfaces call handleIntf(), which decides afresh each
 * time from the current status. The constructor passes the interfaces that exist already through
 * the same path.
 */
#include "intf/IntfDiscardCountersSm.h"

namespace KoraCounters {

using Interface::AllEthPhyIntfStatusDir;
using Nelto::IntfId;

namespace {

Vek::Trace trace( "IntfDiscardCountersSm" );

} // namespace

IntfDiscardCountersSm::IntfDiscardCountersSm( Vek::Ptr<AllEthPhyIntfStatusDir const> const & intfStatusDir,
   Vek::Ptr<IntfDiscardCountersAccessor> const & intfDiscardCounters,
   Vek::Ptr<CounterEngineAccessor const> const & counterAccessor )
   : intfDiscardCounters_( intfDiscardCounters ),
     counterAccessor_( counterAccessor ),
     waiting_( counterAccessor->koraStatus(), [ this ]( IntfId const & intfId ) { handleIntf( intfId ); } ),
     intfStatusDir_(
        intfStatusDir, this, { { AllEthPhyIntfStatusDir::intfStatusAttr, &IntfDiscardCountersSm::handleIntf } } ) {
   VEK_TRACE( trace, 0, "IntfDiscardCountersSm::handleInitialized" );
   for( auto const & [ intfId, status ] : intfStatusDir->intfStatus() )
      handleIntf( intfId );
}

// A missing status is checked before waiting, so an interface that went while it waited is deleted
// and not counted. As long as wait() says true, nothing is published.
void IntfDiscardCountersSm::handleIntf( IntfId const & intfId ) {
   VEK_TRACE( trace, 8, "IntfDiscardCountersSm::handleIntf intfId( ", intfId, " )" );
   if( !Nelto::EthIntfId::isEthIntfId( intfId ) )
      VEK_TRACE( trace, 8, "handleIntf not ethernet, skipping intf ", intfId );
   else if( !intfStatusDir_->intfStatus( intfId ) )
      intfDiscardCounters_->discardCounterDel( intfId );
   else if( !waiting_.wait( intfId ) )
      intfDiscardCounters_->discardCounterIs( intfId, currentDiscardCounter( intfId ) );
}

U64 IntfDiscardCountersSm::currentDiscardCounter( IntfId const & intfId ) const {
   VEK_TRACE( trace, 8, "IntfDiscardCountersSm::currentDiscardCounter" );
   if( fapRevisionOf( *counterAccessor_, intfId ).isFapRevUnknown() )
      VEK_TRACE( trace, 9, "currentDiscardCounter fapRevision could not be determined for ", intfId );
   // Sums drops on both ways through the chip: 3 on the way in and 5 on the way out give 8. An
   // unknown chip revision is only traced and doesn't stop the sum.
   return droppedPackets( droppedOnTheWayIn( *counterAccessor_, intfId ) )
      + droppedPackets( countedOnTheWayOut( *counterAccessor_, intfId ) );
}

} // namespace KoraCounters
