#pragma once

#include "features/Sampling.h"
#include "sflowaccel/SflowAccel.h"
#include "sim/Published.h"

namespace Sim {

// Packets that the newer chips sample. The sampling accelerator's sum is all that people see of them. Each port has a
// counter that runs on: a record tells of everything since its engine was programmed.
class Accelerator : public PublishedTraffic {
 public:
   Accelerator( Switch & itsSwitch, U32 seed );

   Vek::String kind() const override { return "sampling accelerator"; }
   std::vector<Vek::String> columns() const override { return { "packets sampled" }; }
   void send( U32 bursts, U32 packets = 1000 ) override;
   void clear( Vek::String const & ) override;
   void handleClear() override {} // it has a request of its own
   Vek::String change() override { return below( 2 ) ? toggle() : ( clear( "all" ), kind() + " clear" ); }
   Shown shown() const override;
   void handleSeen( Shown const & seen ) override;

 private:
   bool runsOn() const override { return true; }
   U64 samples() const; // with what agents had in hand when they were killed
   void handlePortMap();
   Vek::String someObject() override { return ""; }
   void configure( Vek::String const &, bool ) override {}
   std::optional<U32> address( Vek::String const & port, U32, FapId fap, U32 core ) const override;

   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const engines_;
   Vek::Ptr<Hardware::Kora::SflowAccelPPMapping> const mapping_;
   U64 missing_ = 0;                                         // of that: until the port's next record tells of it
   std::map<Vek::String, Hardware::Kora::PortMap> counters_; // by object, that of a port on its chip
   Vek::Watch<Hardware::Kora::Status const> const status_;
};

} // namespace Sim
