#pragma once
// Which features are to be counted, and the counter engines that can do it.

#include "kora/CrpsCounters.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <vector>

namespace KoraCounters {

struct FeatureConfigDir : Vek::Entity { // what has no entry isn't counted
   VEK_COLL( FlexCounters::FeatureId, Hardware::Kora::Counters::FeatureAttributes, featureEnabled );
};

struct GroupSizeInfo : Vek::Entity {
   VEK_COLL( FlexCounters::FeatureId, U32, groupSize ); // absent: 1
};

struct GroupFeatureStatus : Vek::Entity {};

// A block is one engine on each core of a chip; together they count one range of addresses. Blocks that are as good
// as each other are equal.
struct VirtualCrps {
   U32 size = 0; // counters
   U16 kind = 0; // tells blocks of one size apart

   VEK_VALUE( VirtualCrps, size, kind );
};

using VirtualCrpsList = std::vector<VirtualCrps>; // may hold a value several times

// The blocks of one chip family, and what the features need of them. A feature's usable blocks must hold those of
// every feature with fewer, so that the shortest list of a source serves all its features.
class SmAllocationInfo : public Vek::Entity {
 public:
   using CrpsId = Hardware::Kora::Counters::CrpsId;
   using CrpsCounters = Hardware::Kora::CrpsCounters;
   using FeatureAttributes = Hardware::Kora::Counters::FeatureAttributes;
   using FeatureId = FlexCounters::FeatureId;
   using Blocks = std::array<VirtualCrps, CrpsId::invalid>; // by the engine on their first core; size 0: none there

   SmAllocationInfo( Hardware::Kora::FapType type, Vek::Ptr<CrpsCounters const> const & counters )
      : SmAllocationInfo( type, counters, blocksOf( *counters ) ) {}

   bool isAllocatableFeature( FeatureId feature ) const { return featureSize( feature, {} ) > 0; }

   virtual U32 featureSize( FeatureId feature, FeatureAttributes const & ) const { // in counters
      return crpsCounters->featureSize( feature );
   }

   virtual VirtualCrpsList const & featureUsableCrpsList( FeatureId ) const { return allVirtualCrpsList; }

   CrpsId crpsOnCore( CrpsId first, U8 core ) const {
      return crpsCounters->sameCrpsIdOnAllCores() ? first : CrpsId( first.value() + core );
   }

   Hardware::Kora::FapType const fapType;
   Vek::Ptr<CrpsCounters const> const crpsCounters;
   Blocks const blocks;
   VirtualCrpsList const allVirtualCrpsList; // in the same order

 protected:
   SmAllocationInfo( Hardware::Kora::FapType type, Vek::Ptr<CrpsCounters const> const & counters, Blocks const & its )
      : fapType( type ),
        crpsCounters( counters ),
        blocks( its ),
        allVirtualCrpsList( listOf( its ) ) {}

 private:
   static Blocks blocksOf( CrpsCounters const & counters ) {
      Blocks blocks{};
      U32 const ids = counters.sameCrpsIdOnAllCores() ? 1 : counters.maxNumCores(); // of a block
      for( U32 crps = 0; crps < counters.numCrps(); crps += ids )
         if( !counters.isReservedCrps( crps ) )
            blocks[ crps ] = { counters.crpsEntries() };
      return blocks;
   }

   static VirtualCrpsList listOf( Blocks const & blocks ) {
      VirtualCrpsList list;
      std::copy_if( blocks.begin(), blocks.end(), std::back_inserter( list ),
         []( VirtualCrps const & block ) { return block.size > 0; } );
      return list;
   }
};

} // namespace KoraCounters
