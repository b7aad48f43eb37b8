#pragma once
// The one table in which all features that count by VLAN add up: VLANs and their traffic classes, VLAN interfaces,
// L3 sub-interfaces by their internal VLAN, IP by VSI. Clears never touch it; only the VLAN feature empties it.
//
// What comes for a sub-interface's VLAN adds up by interface, too, so that its counts survive a change of the VLAN.

#include "features/Bridging.h"
#include "flex/CountTable.h"
#include "uxo/L3Intf.h"

namespace KoraCounters {

struct VlanCommonCounterKey {
   Bridging::VlanId vlanId;
   bool egressPkt = false;

   VEK_VALUE( VlanCommonCounterKey, vlanId, egressPkt );
};

class VlanCommonCountersHelper : public CountTable<VlanCommonCounterKey> {
 public:
   explicit VlanCommonCountersHelper( Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable );

   void updateCounterEntry( Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets );
   void deleteAllCounterEntries(); // not those of sub-interfaces

   // Where the sub-interface feature adds what it counts otherwise.
   Vek::Ptr<IntfCountTable> const & subIntfCounters() const { return subIntfCounters_; }

 private:
   void handleL3Index( Nelto::IntfId const & intfId );

   Vek::Watch<UxoL3Intf::Table const> const uxoL3IntfTable_;
   std::vector<Nelto::IntfId> subIntf_ = std::vector<Nelto::IntfId>( 4096 ); // by VLAN; it may have left since
   std::array<std::array<std::pair<Plinx::Hint, Plinx::Hint>, 2>, 4096> const hints_{}; // into both tables
   Vek::Ptr<IntfCountTable> const subIntfCounters_;
};

} // namespace KoraCounters
