#pragma once
// The one table in which all features that count by VLAN add up: VLANs and their traffic classes, VLAN interfaces,
// L3 sub-interfaces by their internal VLAN, IP by VSI. Clears never touch it; only the VLAN feature empties it.
//
// What comes for a sub-interface's VLAN adds up by interface, too, so that its counts survive a change of the VLAN.

#include "feature/CountTable.h"
#include "feature/KnownIntfs.h"

namespace KoraCounters {

struct VlanCommonCounterKey {
   Bridging::VlanId vlanId;
   bool egressPkt = false;

   VEK_VALUE( VlanCommonCounterKey, vlanId, egressPkt );
};

struct SubIntfCounts {
   U64 packets = 0;
   U64 octets = 0;
   bool bridged = false; // were the last ones

   SubIntfCounts & operator+=( SubIntfCounts const & other ) {
      packets += other.packets;
      octets += other.octets;
      bridged = other.bridged;
      return *this;
   }

   VEK_VALUE( SubIntfCounts, packets, octets, bridged );
};

using SubIntfCountTable = CountTable<IntfCountKey, SubIntfCounts>;

class VlanCommonCountersHelper : public CountTable<VlanCommonCounterKey> {
 public:
   explicit VlanCommonCountersHelper( Vek::Ptr<KnownIntfs const> const & knownIntfs );

   void updateCounterEntry( Bridging::VlanId vlanId, bool egressPkt, U64 packets, U64 octets );
   void deleteAllCounterEntries(); // not those of sub-interfaces

   // Where the sub-interface feature adds what it counts otherwise. It also takes out who has gone.
   Vek::Ptr<SubIntfCountTable> const & subIntfCounters() const { return subIntfCounters_; }

 private:
   struct Hints {
      Plinx::Hint vlan, subIntf;
   };

   Vek::Ptr<KnownIntfs const> const knownIntfs_;
   std::vector<std::array<Hints, 2>> const hints_{ 4096 }; // by VLAN, in and out
   Vek::Ptr<SubIntfCountTable> const subIntfCounters_ =
      Vek::make<SubIntfCountTable>( "KoraCounters/subIntfCounters", 256 );
};

} // namespace KoraCounters
