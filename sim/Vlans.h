#pragma once
// The VLANs of a simulated switch: how they are configured, the packets that cross them, and what people must be shown
// of these at any quiet moment.
//
//    Sim::Vlans vlans( sw, seed );
//    vlans.add( 100 );
//    vlans.send( 50 );             // some packets, in and out, through any chip that is there
//    vlans.pull( 3 );
//    sw.run( Sim::Vlans::quiet );  // all is counted and published
//    vlans.shown();                // exactly this
//
// Nothing of it comes from the agent's counts: packets are shown if a chip counted them since the VLAN's last clear,
// unless they went with its card. What a chip had counted and nobody had read by then is known exactly.

#include "features/Bridging.h"
#include "sim/Switch.h"

#include <unordered_set>

namespace Sim {

enum Direction : U32 { in, out };

using VlanCounts = std::array<Counts, 2>; // by direction

class Vlans {
 public:
   static constexpr Vek::Seconds quiet = 7; // a poll of the counter engines, and one of the VLANs after it

   Vlans( Switch & itsSwitch, U32 seed );

   // Configuration, commands and accidents, while an agent runs.
   void add( U32 vlan );
   void remove( U32 vlan );
   void clear( Vek::String const & what ); // "all", or the number of a VLAN
   void pull( U32 slot );

   // Bursts of packets, each on a VLAN, a direction, a chip and a core by chance.
   void send( U32 bursts, U32 packets = 1000 );

   std::set<U32> const & vlans() const { return vlans_; }

   std::map<U32, VlanCounts> shown() const; // by VLAN; none while nobody counts them

   Counts const & sent() const { return sent_; } // on all VLANs, ever
   Counts const & lost() const { return lost_; } // with the cards

 private:
   using Ledger = std::map<std::pair<U32, Direction>, Counts>; // by VLAN

   void handleEnabled();
   static Ledger untaken( Chip const & chip );
   Ledger untaken() const; // by all that are there
   void handleGone();
   Counts shown( U32 vlan, Direction direction ) const;
   void beginWith( U32 vlan, Direction direction, Counts const & shown, Ledger const & untaken );
   U32 below( U32 limit ) { return static_cast<U32>( random_() % limit ); }

   Switch & switch_;
   std::minstd_rand random_;
   std::set<U32> vlans_;
   std::array<bool, 2> enabled_ = {}; // as everybody is told
   Ledger counted_;                   // by the chips, without what went with their cards
   Ledger before_;                    // what counted_ held when counting began
   Ledger last_;                      // shown while the direction isn't enabled
   Counts sent_;
   Counts lost_;
   std::unordered_set<Vek::Ptr<Chip>> gone_; // counted_ is without what they held
   Vek::Ptr<Bridging::Config> const config_;
   Vek::Ptr<Bridging::VlanCountersCliReq> const requests_;
   Vek::Watch<Bridging::HwEnabled const> const hwEnabled_;
};

} // namespace Sim
