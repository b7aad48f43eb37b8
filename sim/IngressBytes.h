#pragma once
// Bytes that each core of a simulated switch lets into its ingress queues, and those that it turns away there. On Jericho
// another process than the agent reads them from the chips: it is played here. Jericho2 shows 0, as long as nobody knows
// where its chips count them; other families show nothing.
//
// An agent takes them from its second complete poll of a chip on, unless the chip's coprocessor has left during the poll.
// What is shown of a core outlives its card.

#include "sim/Traffic.h"
#include "uxo/DebugCounters.h"

namespace Sim {

class IngressBytes : public Traffic {
 public:
   IngressBytes( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "ingress core"; }
   std::vector<Vek::String> columns() const override { return { "bytes taken", "bytes refused" }; }

   void countingIs( bool ) override {} // chips always count
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & ) override {} // is left to those who read
   Vek::String change() override { return ""; }
   Shown shown() const override { return shown_; }
   void handleReset( FapId fap ) override { begin( faps_.at( fap ) ); }
   void handleStart() override;

 private:
   using Bytes = std::array<Numbers, 2>; // by core

   struct Fap {
      Vek::Ptr<Chip> chip;
      bool asked = false; // by the poll under way
      bool begun = false; // the agent has polled it before
      Bytes bytes{ { { 0, 0 }, { 0, 0 } } };
      Bytes taken = bytes; // as of the last poll
   };

   static void begin( Fap & its ) { its.asked = its.begun = false; }
   void tell( FapId fap, Fap const & its );
   void handlePortMap();
   void handlePollCount();
   void handleFetchCount();

   std::map<FapId, Fap> faps_;
   Shown shown_;
   Vek::Watch<Uxo::Counters::Status const> const polls_;
   Vek::Watch<Hardware::Kora::Status const> const status_;
};

} // namespace Sim
