#pragma once
// Shares the counter engines of one chip family out among the sources that count its features.
//
// Where a feature goes, of the sources that can count it:
//   1. where it is, unless it now conflicts with its neighbours there;
//   2. else to the source with the most features that it gets on with;
//   3. else to a source of its own.
// A source counts all its features in one range of addresses, as large as the largest of them needs it. It gets free
// blocks, then its former ones; only when these don't do are all sources of the family packed anew.
//
// Deciding changes nothing: what comes out is published in one go, or dropped. An engine is free when no published
// source holds it, so none can get lost. Those given back last are handed out last, as the chip may still be busy
// with them. Nobody else may write the family's part of the configuration.

#include "crps/VirtualCrps.h"
#include "flexcounters/FeatureId.h"

#include <bitset>

namespace KoraCounters {

VEK_ENUM( VirtualAllocOutcome, success_ = 0, exhausted_ = 1, conflict_ = 2 ); // the worst of all families decides

struct VirtualAllocContainer {
   VirtualAllocOutcome outcome = success_;
   VirtualAllocResult result; // the sources that change
   FlexCounters::FeatureId conflictingFeature{};
};

class CrpsAllocator {
 public:
   using CounterHwConfig = Hardware::Kora::CounterHwConfig;
   using CrpsSource = Hardware::Kora::Counters::CrpsSource;
   using FeatureAttributes = Hardware::Kora::Counters::FeatureAttributes;
   using FeatureId = FlexCounters::FeatureId;

   // Takes over what an earlier run has published, and withdraws what can't be so on these chips.
   CrpsAllocator( Vek::Ptr<SmAllocationInfo const> const & chip, Vek::Ptr<CounterHwConfig> const & config );

   // Whether the feature can be counted here, but isn't, or not in the way asked for.
   bool shouldReallocateFeature( FeatureId feature, FeatureAttributes const & attributes ) const;

   VirtualAllocContainer doAllocateFeature( FeatureId feature, FeatureAttributes const & attributes ) const;
   VirtualAllocResult doDeallocateFeature( FeatureId feature ) const; // empty where it isn't counted

   // Publishes the sources that differ from what is published. True: engines were given back on the way, so what
   // didn't fit before may fit now.
   bool updateHwConfigAllocation( VirtualAllocResult sources );

   // Takes a source off the configuration, whatever its family.
   static void withdraw( CounterHwConfig & config, Hardware::Kora::SourceAndFapType const & key );

 private:
   using CrpsSourceAllocationInfo = Hardware::Kora::CrpsSourceAllocationInfo;
   using CrpsSet = std::bitset<Hardware::Kora::Counters::CrpsId::invalid>; // blocks, by their first core's engine
   using Features = std::map<FeatureId, FeatureAttributes>;

   struct Selection {
      CrpsSource source;    // none: all conflict
      CrpsSource oldSource; // where the feature is now
      FeatureId conflictingFeature{};
   };

   bool isPossible( CrpsSourceAllocationInfo const & allocation ) const;
   bool isPublished( SrcVirtualAlloc const & source ) const;
   bool featureAttrListMatches( SrcVirtualAlloc const & source ) const;
   CrpsSource sourceOf( FeatureId feature ) const; // none: it isn't counted
   Features publishedFeatures( CrpsSource const & source ) const;
   VirtualCrpsList publishedCrpsList( CrpsSource const & source ) const;
   static CrpsSet crpssOf( CrpsSourceAllocationInfo const & allocation );
   CrpsSet usedCrpss() const;
   VirtualCrpsList freeVirtualCrpsList() const;

   FeatureId globallyConflictingFeature( FeatureId feature ) const;
   Selection selectCounterSource( FeatureId feature, FeatureAttributes const & attributes ) const;
   SrcVirtualAlloc without( FeatureId feature, CrpsSource const & source ) const; // what that source needs then
   SrcVirtualAlloc needsOf( CrpsSource const & source, Features const & features ) const;
   bool doAllocateVirtualCrps( VirtualAllocResult & changed ) const;
   void publish( SrcVirtualAlloc const & source, CrpsSet & used );

   Vek::Ptr<SmAllocationInfo const> chip_;
   Vek::Ptr<CounterHwConfig> config_;
   std::map<CrpsSource, Hardware::Kora::CrpsSourceAllocationInfoPtr> published_;
   std::vector<U32> crpss_; // all blocks, by their first core's engine; the longest unused first
};

} // namespace KoraCounters
