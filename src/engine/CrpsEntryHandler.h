#pragma once
// Hands the counts of a source to the state machine of the feature that owns it, by the allocation that the chip counted
// by. Counts that nobody takes are dropped, with a line in the fast trace: also those of a feature that isn't enabled
// any more, or not yet. Samples are totals, which their machine follows all the same. A count at which the machine throws is
// dropped alone.

#include "engine/CrpsSums.h"
#include "feature/FlexCounterControlSm.h"

namespace KoraCounters {

class CrpsEntryHandler : public Vek::Entity {
 public:
   using Allocation = Hardware::Kora::CrpsSourceAllocationInfo;

   CrpsEntryHandler( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & counterEngineStatus,
      Vek::Ptr<FlexCounterSmDir> const & flexCounterSmDir );

   // Empties the sums: those of one source on one core.
   void handleCrpsEntries( Allocation const & allocation, FapId fap, LocalCoreId core, CrpsSums & sums ) const;

 private:
   // Invalid_ where none can be told.
   FeatureId crpsEntryFeature( Allocation const & allocation ) const;

   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const counterEngineStatus_;
   Vek::Ptr<FlexCounterSmDir> const flexCounterSmDir_;
};

} // namespace KoraCounters
