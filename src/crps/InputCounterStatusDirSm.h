#pragma once
// Tells the aggregation of every version that a card's chips report, those included that are there already. It looks
// at none of them.

#include "kora/Allocation.h"

#include <map>

namespace KoraCounters {

class CrpsStatusAggregationSm;

class InputCounterStatusDirSm : public Vek::Entity {
 public:
   // The parent owns this machine.
   InputCounterStatusDirSm(
      Vek::Ptr<Hardware::Kora::CounterEngineStatusDir const> const & sliceDir, CrpsStatusAggregationSm * parent );

 private:
   struct Input {
      Input( Vek::Ptr<Hardware::Kora::CounterEngineFapStatus const> const & status, InputCounterStatusDirSm * owner );

      Vek::Watch<Hardware::Kora::CounterEngineFapStatus const> const status;
   };

   void handleCounterEngineStatus( Vek::String const & fapName );
   void handleVersion();

   CrpsStatusAggregationSm * const parentSm_;
   std::map<Vek::String, Input> inputCounterStatus_; // by FAP name
   Vek::Watch<Hardware::Kora::CounterEngineStatusDir const> const counterEngineStatusSliceDir_;
};

} // namespace KoraCounters
