#pragma once
// Packets that the chips of a simulated switch drop inside themselves, for a few reasons: as the debug registers of each
// chip count them, and in the sums that everybody sees, which go by the same names on all chips.
//
// An agent throws away what a register holds when it first reads it: there always is something, if only since the chip
// was powered on. What an agent has read and not yet counted dies with it.

#include "sim/Traffic.h"
#include "uxo/DebugCounters.h"

namespace Sim {

class Drops : public Traffic {
 public:
   Drops( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "drop"; }
   std::vector<Vek::String> columns() const override { return { "packets" }; }

   void countingIs( bool ) override {} // chips always count
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & ) override {} // is left to those who read
   Vek::String change() override { return ""; }
   Shown shown() const override;
   void handleGone() override;
   void handleReset( FapId fap ) override;
   void handleStart() override;
   void handleKilled() override;
   void handleSeen( Shown const & seen ) override;

 private:
   using Key = std::pair<FapId, Vek::String>; // and the reason

   struct Register {
      Vek::Ptr<Chip> chip; // null once it is gone
      char const * name;
      Chip::Place place;
      U64 held = 0;       // and not yet counted by an agent
      U64 counted = 0;    // or to be counted by the next poll
      bool begun = false; // the agent has read it before
   };

   void handlePortMap();
   void takeNewChips();
   void begin( Key const & key, Register & its );
   void handlePollCount();
   void handleFetchCount();
   void drop( Register & its, U64 packets );
   void countedInc( Key const & key, Register & its, U64 packets );
   static U64 left( Register const & its );
   static Vek::String rowOf( Key const & key ) { return Vek::format( "chip %u %s", key.first, key.second ); }
   static Vek::String rowOf( Key const & key, Register const & its ) {
      return Vek::format( "chip %u register %s", key.first, its.name );
   }

   std::map<Key, Register> registers_;
   std::map<Key, U64> sums_;     // of all chips that have been there
   std::set<FapId> asked_;       // in the last poll
   std::map<Key, U64> underWay_; // read from chips that have left before the end of their poll
   std::map<Key, U64> inHand_;   // of agents that were killed: they may have counted them
   Vek::Watch<Hardware::Kora::Status const> const status_;
   Vek::Watch<Uxo::Counters::Status const> const polls_;
};

} // namespace Sim
