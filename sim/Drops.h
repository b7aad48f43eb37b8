#pragma once
// Packets that the chips of a simulated switch drop for want of multicast buffers: as a debug register of each chip
// counts them, and in the sum that everybody sees.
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
   void handleStart() override;

 private:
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
   void handleFetchCount();
   void drop( Register & its, U64 packets );
   void countedInc( FapId fap, Register & its, U64 packets );
   static U64 left( Register const & its );

   std::map<FapId, Register> registers_;
   std::map<FapId, U64> sums_; // of all chips that have been there
   Vek::Watch<Hardware::Kora::Status const> const status_;
   Vek::Watch<Uxo::Counters::Status const> const polls_;
};

} // namespace Sim
