// The allocator of one family on a chip small enough to follow by hand: engines 1 to 7 on both cores, 16,384 counters
// each.

#include "crps/CrpsAllocator.h"

#include <gtest/gtest.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

using Engines = std::vector<U32>;

struct SmallChip : SmAllocationInfo {
   explicit SmallChip( Blocks blocks )
      : SmAllocationInfo(
         fapTypeJericho2_, CrpsCounters::crpsCountersFactory( majorJericho2_ ), std::move( blocks ) ) {}

   U32 featureSize( FeatureId feature, FeatureAttributes const & ) const override {
      return sizes.contains( feature ) ? sizes.at( feature ) : 16384;
   }

   VirtualCrpsList featureUsableCrpsList( FeatureId feature ) const override {
      return usable.contains( feature ) ? usable.at( feature ) : allVirtualCrpsList();
   }

   std::map<FeatureId, U32> sizes{ { IngressVoq_, 32768 }, { VtepDecap_, 65536 } };
   std::map<FeatureId, VirtualCrpsList> usable;
};

struct Allocator : testing::Test {
   static SmAllocationInfo::Blocks sevenBlocks() {
      SmAllocationInfo::Blocks blocks;
      for( U8 crps = 1; crps <= 7; ++crps )
         blocks[ crps ] = { 16384 };
      return blocks;
   }

   VirtualAllocOutcome add( FeatureId feature, Counters::FeatureAttributes const & attributes = {} ) {
      auto const container = allocator.doAllocateFeature( feature, attributes );
      if( container.outcome == success_ )
         allocator.updateHwConfigAllocation( container.result );
      return container.outcome;
   }

   bool remove( FeatureId feature ) {
      return allocator.updateHwConfigAllocation( allocator.doDeallocateFeature( feature ) );
   }

   Engines engines( Counters::CrpsSource const & source ) const {
      Engines its;
      if( auto const allocation = config->sourceAllocationInfoPtr( { source, fapTypeJericho2_ } ) )
         for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
            EXPECT_EQ( chunk->coreCrpsInfos(), 2 );
            EXPECT_EQ( chunk->coreCrpsInfo( 0 ).crpsId, chunk->coreCrpsInfo( 1 ).crpsId );
            its.push_back( chunk->coreCrpsInfo( 0 ).crpsId.value() );
         }
      return its;
   }

   U32 version( Counters::CrpsSource const & source ) const {
      return config->version( { source, fapTypeJericho2_ } );
   }

   static constexpr Counters::CrpsSource voq{ 1, 1 }, queue{ 3, 0 }, acl{ 4, 0 }, vtep{ 4, 16 }, mpls{ 4, 13 };

   Vek::Ptr<SmallChip> const chip = Vek::make<SmallChip>( sevenBlocks() );
   Vek::Ptr<CounterHwConfig> const config = Vek::make<CounterHwConfig>();
   CrpsAllocator allocator{ chip, config };
};

} // namespace

TEST_F( Allocator, HandsOutEnginesUntilTheyAreGone ) {
   EXPECT_EQ( add( IngressVoq_ ), success_ );
   EXPECT_EQ( add( EgressQueue_ ), success_ );
   EXPECT_EQ( engines( voq ), ( Engines{ 1, 2 } ) );
   EXPECT_EQ( engines( queue ), ( Engines{ 3 } ) );
   EXPECT_EQ( config->sourceAllocationInfoPtr( { voq, fapTypeJericho2_ } )->numEntries(), 32768 );

   EXPECT_EQ( add( AclIngress_ ), success_ );
   EXPECT_EQ( engines( acl ), ( Engines{ 4 } ) );
   EXPECT_EQ( version( acl ), 1 );
   EXPECT_TRUE( remove( AclIngress_ ) );
   EXPECT_EQ( engines( acl ), Engines{} );
   EXPECT_EQ( version( acl ), 2 );
   EXPECT_FALSE( config->sourceAllocationInfoHas( { acl, fapTypeJericho2_ } ) );
   EXPECT_FALSE( remove( AclIngress_ ) );

   EXPECT_EQ( add( VtepDecap_ ), success_ );
   EXPECT_EQ( engines( vtep ), ( Engines{ 5, 6, 7, 4 } ) ); // the one given back comes last
   EXPECT_EQ( add( MplsLfib_ ), exhausted_ );
   EXPECT_EQ( version( voq ), 1 );
   EXPECT_EQ( version( queue ), 1 );
}

TEST_F( Allocator, MovesAFeatureThatNoLongerGetsOnWithItsNeighbours ) {
   Counters::FeatureAttributes const shareable{ .pbrShareable = 1 };
   EXPECT_EQ( add( AclIngress_ ), success_ );
   EXPECT_EQ( add( PbrIngress_, shareable ), success_ ); // its own first choice would be free
   EXPECT_EQ( config->sourceAllocationInfoPtrs(), 1 );
   EXPECT_EQ( add( PbrIngress_, {} ), success_ );
   EXPECT_EQ( config->sourceAllocationInfoPtrs(), 2 );
   EXPECT_FALSE( config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } )->featureIdHas( PbrIngress_ ) );
   EXPECT_EQ( add( PbrIngress_, shareable ), success_ ); // stays, though the other would now share
   EXPECT_EQ( config->sourceAllocationInfoPtrs(), 2 );
   EXPECT_NE( engines( acl ), engines( { 4, 1 } ) );
}

TEST_F( Allocator, PublishesOnlyWhatChanges ) {
   EXPECT_EQ( add( AclIngress_ ), success_ );
   auto const published = config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } );
   EXPECT_EQ( add( AclIngress_ ), success_ );
   EXPECT_EQ( config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } ), published );
   EXPECT_EQ( add( AclIngress_, { .groupSize = 4 } ), success_ );
   EXPECT_NE( config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } ), published );
   EXPECT_EQ( version( acl ), 2 );
   EXPECT_EQ( published->inputFeatureAttr( AclIngress_ ).groupSize, 1 ); // readers may still hold it
}

TEST( AllocatorWithSpecialBlocks, OthersMakeRoomForAFeatureThatNeedsThem ) {
   auto const chip = Vek::make<SmallChip>( SmAllocationInfo::Blocks{ { 0, { 16384, 1 } }, { 1, { 16384, 2 } } } );
   chip->usable[ MplsLfib_ ] = { { 16384, 1 } };
   auto const config = Vek::make<CounterHwConfig>();
   CrpsAllocator allocator( chip, config );
   allocator.updateHwConfigAllocation( allocator.doAllocateFeature( AclIngress_, {} ).result );
   allocator.updateHwConfigAllocation( allocator.doAllocateFeature( MplsLfib_, {} ).result );
   auto const engine = [ & ]( Counters::CrpsSource const & source ) {
      return config->sourceAllocationInfoPtr( { source, fapTypeJericho2_ } )
         ->chunkInfo( 0 )
         ->coreCrpsInfo( 0 )
         .crpsId;
   };
   EXPECT_EQ( engine( { 4, 13 } ), 0 );
   EXPECT_EQ( engine( { 4, 0 } ), 1 );
   EXPECT_EQ( allocator.doAllocateFeature( DecapGroup_, {} ).outcome, exhausted_ );
}

} // namespace KoraCounters
