#pragma once
// Hands the counts of a source to the state machine of the feature that owns it. Counts that nobody takes are
// dropped, with a line in the fast trace; so is a count at which the machine throws, alone.

#include "engine/CrpsSums.h"
#include "engine/FlexCounterControlSm.h"

namespace KoraCounters {

class CrpsEntryHandler : public Vek::Entity {
 public:
   using CrpsSource = Hardware::Kora::Counters::CrpsSource;

   CrpsEntryHandler( Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const & counterEngineStatus,
      Vek::Ptr<Hardware::Kora::Status const> const & koraStatus,
      Vek::Ptr<FlexCounterSmDir> const & flexCounterSmDir );

   // Empties the sums: those of one source on one core.
   void handleCrpsEntries( CrpsSource const & source, FapId fap, LocalCoreId core, CrpsSums & sums ) const;

 private:
   // Invalid_ where none can be told.
   FeatureId crpsEntryFeature( CrpsSource const & source, FapId fap ) const;

   Vek::Ptr<Hardware::Kora::CounterEngineStatus const> const counterEngineStatus_;
   Vek::Ptr<Hardware::Kora::Status const> const koraStatus_;
   Vek::Ptr<FlexCounterSmDir> const flexCounterSmDir_;
};

} // namespace KoraCounters
