#include "features/Routing.h"

namespace Tunnel::TunnelTable {

Nelto::IntfId L3IntfTunnelTableBase::tunnelIntfId( TunnelId tunnelId ) {
   if( tunnelId.tunnelType() != greTunnelIntf_ )
      return {};
   return "Tunnel" + std::to_string( tunnelId.index() );
}

} // namespace Tunnel::TunnelTable

namespace SrTePolicy {

std::set<TunnelId> tunnelIdsForPolicy( PolicyKey const & policyKey,
   Vek::Ptr<PolicyKeyToIdMap const> const & policyKeyToIdMap, Vek::Ptr<PolicySelectionInput const> const & input ) {
   std::set<TunnelId> tunnelIds;
   if( !policyKeyToIdMap || !policyKeyToIdMap->policyIdHas( policyKey ) || !input )
      return tunnelIds;
   U32 const policyId = policyKeyToIdMap->policyId( policyKey );
   for( auto const & [ tunnelId, itsPolicyId ] : input->policyIdForTunnel() )
      if( itsPolicyId == policyId )
         tunnelIds.insert( tunnelId );
   return tunnelIds;
}

} // namespace SrTePolicy
