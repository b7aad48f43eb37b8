#pragma once
// Which interfaces there are, and whose packets a VLAN's are, for all who keep counts by interface. Other agents tell it
// piece by piece, in any order, and sometimes anew. What they don't tell for a moment stays as it was:
//  - An interface goes when neither a status, nor a number in hardware, nor its configuration is left of it. Ports keep
//    these without their card, and some their place in the map of ports, too. So they go with their status and this place,
//    or their card, and take along who has no status of its own on them. Port-channels come with their status or number,
//    and stay as long as they are configured: an agent begins with all that are.
//  - A VLAN is that interface's who had it last, also if an agent has ended since: chips tell late what they have counted.
//    It is nobody's once that interface goes, or the VLAN is configured as an ordinary one. VLAN interfaces have theirs
//    by name.
//  - The interfaces of a card that came while no agent ran are others than the last agent has known by these names. They go,
//    and come again, once everybody is there to hear it.

#include "feature/FlexCounterCommonSmInfo.h"
#include "features/Bridging.h"
#include "plinx/Storage.h"
#include "uxo/L3Intf.h"

#include <bitset>
#include <functional>
#include <set>
#include <vector>

namespace KoraCounters {

class KnownIntfs : public Vek::Entity {
 public:
   KnownIntfs( Vek::Ptr<FlexCounterCommonSmInfo const> const & common,
      Vek::Ptr<UxoL3Intf::Table const> const & uxoL3IntfTable );

   // With the last number that the hardware knew it by, 0 before the first one. Tells who comes, moves and goes.
   VEK_COLL( Nelto::IntfId, UxoL3Intf::L3Id, intf );

   void cardsAreNew(); // who came since the last agent

   Nelto::IntfId const & ofVlan( Bridging::VlanId vlanId ) const { // empty: nobody's
      return vlanIntfs_.own( vlanId ).intfId;
   }

   bool isSubIntfVlan( Bridging::VlanId vlanId ) const { return subIntfVlans_[ vlanId ]; } // asked for each record

 private:
   // What is told of an interface. Ports need the first or the second of these, others the first or the third.
   enum : U32 { status_ = 1, place_ = 2, more_ = 4, lag_ = 8 }; // the last keeps those that have come

   struct VlanIntf {
      Nelto::IntfId intfId;
      bool hasLeft = false; // for another VLAN
   };

   void vlanIntfIs( U32 vlan, VlanIntf const & its );
   void handleIntf( Nelto::IntfId const & intfId );
   void handleIntfAlone( Nelto::IntfId const & intfId ); // without those on it
   void handleVlan( Bridging::VlanId const & vlanId );
   void handleCard( Vek::String const & slotName );
   U32 told( Nelto::IntfId const & intfId ) const;
   bool isThere( Nelto::IntfId const & intfId ) const;
   Hardware::Kora::SlotInfo slotOf( Nelto::IntfId const & intfId ) const;

   std::vector<std::function<U32( Nelto::IntfId const & )>> sources_; // who tells, and what
   std::set<Nelto::IntfId> subIntfs_; // that have more than a status. Those of a port stand side by side
   Plinx::Array<VlanIntf> vlanIntfs_;
   std::bitset<Bridging::VlanId::bounds.max + 1> subIntfVlans_;
   Plinx::Array<F64> newestCard_; // that any agent has known: when it came
   Vek::Watch<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<UxoL3Intf::Table const> const uxoL3IntfTable_;
   Vek::Watch<Bridging::Config const> const bridgingConfig_;
};

} // namespace KoraCounters
