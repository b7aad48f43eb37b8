#pragma once
// Routes, tunnels and policies whose packets are counted, and the requests to clear those counters.

#include "interface/Rates.h"
#include "nelto/Address.h"
#include "nelto/IntfId.h"
#include "plinx/Table.h"

#include <set>

namespace Routing::Hardware {

struct Status : Vek::Entity {
   VEK_ATTR( U32, numTunnelIntfs );
};

} // namespace Routing::Hardware

namespace Routing::Multicast::Fib {

struct VrfConfig : Vek::Entity {
   VEK_ATTR( Interface::LoadInterval, loadInterval );
};

} // namespace Routing::Multicast::Fib

namespace Mpls {

struct RouteKey {
   Nelto::BoundedMplsLabelStack labelStack;

   VEK_VALUE( RouteKey, labelStack );
};

} // namespace Mpls

namespace Tunnel::TunnelTable {

enum TunnelType : U8 { greTunnelIntf_ = 9, vtep_ = 15 };

// The type stands above the tunnel's index among those of its type.
struct TunnelId : Vek::BoundedId<TunnelId, U64> {
   using BoundedId::BoundedId;
   static constexpr Bounds bounds{ 0, 0x1'ffff'ffff'ffff,
      "TunnelId::value < TunnelId::minValue or > TunnelId::maxValue not allowed" };

   static constexpr U32 typeShift = 44;

   TunnelType tunnelType() const { return static_cast<TunnelType>( value() >> typeShift ); }

   U64 index() const { return value() & ( ( U64( 1 ) << typeShift ) - 1 ); }

   static U64 convertToTunnelValue( TunnelType type, U64 index ) { return U64( type ) << typeShift | index; }
};

struct L3IntfTunnelTableBase {
   static Nelto::IntfId tunnelIntfId( TunnelId tunnelId ); // empty for tunnels that are no interfaces
};

} // namespace Tunnel::TunnelTable

namespace Vxlan {

struct VxlanHwCounter : Vek::Entity {
   VEK_COLL( Nelto::IpGenAddr, F64, vtepClearRequest ); // any notice asks for a clear, a removal too
};

struct VxlanHwStatus : Vek::Entity {
   VEK_ATTR( Nelto::IntfId, intfId );
   VEK_SET( Nelto::IpGenAddr, vtepToVlanList ); // the remote tunnel ends
};

struct VxlanHwStatusDir : Vek::Entity {
   VEK_COLL( Nelto::IntfId, Vek::Ptr<VxlanHwStatus>, vxlanHwStatus );
};

} // namespace Vxlan

namespace SrTePolicy {

using Tunnel::TunnelTable::TunnelId;

struct PolicyKey {
   Nelto::IpGenAddr endpoint;
   U32 color = 0;

   VEK_VALUE( PolicyKey, endpoint, color );
};

struct PolicyKeyToIdMap : Vek::Entity {
   VEK_COLL( PolicyKey, U32, policyId );
};

struct PolicySelectionInput : Vek::Entity {
   VEK_COLL( TunnelId, U32, policyIdForTunnel );
};

struct TunnelPolicy {
   TunnelId key;
   PolicyKey object; // that it carries

   VEK_VALUE( TunnelPolicy, key, object );
};

struct TunnelIdToPolicyKey : Vek::Entity { // a key map like those of kora/KeyMaps.h
   using Entry = TunnelPolicy;
   PLINX_MAP( TunnelId, TunnelPolicy, policyKey );

   static constexpr auto entryAttr = policyKeyAttr;
   auto const & entry() const { return policyKey(); }
};

// The tunnels that carry a policy now.
std::set<TunnelId> tunnelIdsForPolicy( PolicyKey const & policyKey,
   Vek::Ptr<PolicyKeyToIdMap const> const & policyKeyToIdMap, Vek::Ptr<PolicySelectionInput const> const & input );

namespace Counters {

struct PolicyCliClearConfig : Vek::Entity {
   VEK_COLL( PolicyKey, bool, policyClearRequest ); // its presence asks for a clear
   VEK_ATTR( bool, clearAll );
};

} // namespace Counters

} // namespace SrTePolicy
