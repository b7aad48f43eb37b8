#pragma once
// The one table in which all features that count by VLAN add up: VLANs and their traffic classes, VLAN interfaces,
// L3 sub-interfaces by their internal VLAN, IP by VSI. Clears never touch it; only the VLAN feature empties it.

#include "features/Bridging.h"
#include "flex/CountTable.h"

namespace KoraCounters {

struct VlanCommonCounterKey {
   Bridging::VlanId vlanId;
   bool egressPkt = false;

   VEK_VALUE( VlanCommonCounterKey, vlanId, egressPkt );
};

class VlanCommonCountersHelper : public CountTable<VlanCommonCounterKey> {
 public:
   VlanCommonCountersHelper() : CountTable( "KoraCounters/vlanCommonCounters", 2 * 4094 ) {} // in and out

   void updateCounterEntry( Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets );
   void deleteAllCounterEntries();
};

} // namespace KoraCounters
