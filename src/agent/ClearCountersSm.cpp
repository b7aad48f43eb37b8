/*
 * Compares the time of each configured request with the one last recorded for that name and sends
 * the newer ones through the handler that the watch also calls.
 */
#include "agent/ClearCountersSm.h"

#include "vek/Trace.h"

namespace KoraCounters {

using Hardware::Kora::CliReqConfig;

namespace {
Vek::Trace trace( "ClearCountersSm" );
}

ClearCountersSm::ClearCountersSm( Vek::Ptr<CliReqConfig const> const & config,
   Vek::Ptr<ClearCountersRequest> const & request, Vek::Ptr<ClearCountersStatus> const & status )
   : clearCountersRequest_( request ),
     clearCountersStatus_( status ),
     koraCliReqConfig_(
        config, this, { { CliReqConfig::clearCountersRequestAttr, &ClearCountersSm::handleClearCountersRequest } } ) {
   handleInitialized();
}

void ClearCountersSm::handleInitialized() {
   VEK_TRACE( trace, 0, "handleInitialized" );
   for( auto const & [ name, time ] : koraCliReqConfig_->clearCountersRequest() )
      if( time > clearCountersStatus_->timestampLastClear( name ) )
         handleClearCountersRequest( name );
}

void ClearCountersSm::handleClearCountersRequest( Vek::String name ) {
   VEK_TRACE( trace, 0, "handleClearCountersRequest for ", name );
   clearCountersRequest_->requestIs( name );
   // Stores the request's own time rather than the present one. A request made at 50 is stored as
   // 50, so when handleInitialized compares again, 50 > 50 is false and the clear is not repeated.
   clearCountersStatus_->timestampLastClearIs( name, koraCliReqConfig_->clearCountersRequest( name ) );
   clearCountersRequest_->requestIs( "" );
}

} // namespace KoraCounters
