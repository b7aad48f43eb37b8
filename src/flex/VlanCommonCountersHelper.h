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
   struct Vlan {
      Nelto::IntfId subIntf; // it may have left since
      struct Hints {
         Plinx::Hint vlan, subIntf;
      } hints[ 2 ]; // in, out
   };

   void handleL3Index( Nelto::IntfId const & intfId );

   Vek::Watch<UxoL3Intf::Table const> const uxoL3IntfTable_;
   std::vector<Vlan> vlans_ = std::vector<Vlan>( 4096 );
   Vek::Ptr<IntfCountTable> const subIntfCounters_;
};

} // namespace KoraCounters
