#pragma once

#include "flexcounters/FlexCounters.h"
#include "sim/PortTraffic.h"
#include "vek/Dir.h"

namespace Sim {

// Packets that leave with a mark of congestion, by queue. The QoS agent chooses the queues, and a port that comes, or
// comes back on another card, begins anew.
class CongestionMarks : public PortTraffic {
 public:
   CongestionMarks( Switch & itsSwitch, U32 seed )
      : PortTraffic( itsSwitch, seed, { "queue 3", "queue 5" }, FlexCounters::EgressEcn_ ) {}

   Vek::String kind() const override { return "congestion marks"; }
   std::vector<Vek::String> columns() const override { return { "packets queue 3", "packets queue 5" }; }
   Vek::String change() override;
   Shown shown() const override;
   void handleStart() override;

 private:
   void configure( Vek::String const & port, bool there ) override;
   void tellAnew( Vek::String const & port ) override;
   Vek::Ptr<Vek::Dir> slices() const;
   Vek::String sliceOf( Vek::String const & port ) const;
   std::optional<U32> address( Vek::String const & port, U32 column, FapId fap, U32 core ) const override;

   std::map<Vek::String, Vek::Seconds> cardTimes_; // when the port's card came
};

} // namespace Sim
