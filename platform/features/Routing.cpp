/*
 * Turns tunnel ids into interface names, and finds a policy's tunnels by way of its numeric id.
 */
#include "features/Routing.h"

#include <charconv>

namespace Tunnel::TunnelTable {

Nelto::IntfId L3IntfTunnelTableBase::tunnelIntfId( TunnelId tunnelId ) {
   if( tunnelId.tunnelType() != greTunnelIntf_ )
      return {};
   // Just enough room: the prefix takes 6 characters, and an index below 2^44 has at most 14
   // digits.
   std::array<char, 20> text{ 'T', 'u', 'n', 'n', 'e', 'l' };
   auto const end = std::to_chars( text.data() + 6, text.data() + text.size(), tunnelId.index() ).ptr;
   return std::string_view( text.data(), static_cast<std::size_t>( end - text.data() ) );
}

} // namespace Tunnel::TunnelTable

namespace SrTePolicy {

std::set<TunnelId> tunnelIdsForPolicy( PolicyKey const & policyKey,
   Vek::Ptr<PolicyKeyToIdMap const> const & policyKeyToIdMap, Vek::Ptr<PolicySelectionInput const> const & input ) {
   std::set<TunnelId> tunnelIds;
   // Without either input, or for a policy that has no id, the result is empty.
   if( !policyKeyToIdMap || !policyKeyToIdMap->policyIdHas( policyKey ) || !input )
      return tunnelIds;
   U32 const policyId = policyKeyToIdMap->policyId( policyKey );
   for( auto const & [ tunnelId, itsPolicyId ] : input->policyIdForTunnel() )
      if( itsPolicyId == policyId )
         tunnelIds.insert( tunnelId );
   return tunnelIds;
}

} // namespace SrTePolicy
