// The allocator of one family on a chip small enough to follow by hand: engines 1 to 7 on both cores, 16,384 counters
// each.

#include "crps/CrpsAllocator.h"

#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

using Engines = std::vector<U32>;

// Replaces the two answers that the tests vary, a feature's size and the blocks it may use, while
// the counter definitions come from the real Jericho2 factory.
struct SmallChip : SmAllocationInfo {
   explicit SmallChip( Blocks const & blocks )
      : SmAllocationInfo( fapTypeJericho2_, CrpsCounters::crpsCountersFactory( majorJericho2_ ), blocks ) {}

   // A feature without an entry in sizes needs 16,384 counters, exactly one engine of
   // sevenBlocks(). The attributes don't matter here, so a test that changes them never changes
   // the size.
   U32 featureSize( FeatureId feature, FeatureAttributes const & ) const override {
      return sizes.contains( feature ) ? sizes.at( feature ) : 16384;
   }

   // The result is a reference into usable or to the shared list, so an entry must not be erased
   // while a caller still holds what it got.
   VirtualCrpsList const & featureUsableCrpsList( FeatureId feature ) const override {
      return usable.contains( feature ) ? usable.at( feature ) : allVirtualCrpsList;
   }

   // Two blocks and four blocks of 16,384, to see features that span several engines.
   std::map<FeatureId, U32> sizes{ { IngressVoq_, 32768 }, { VtepDecap_, 65536 } };
   std::map<FeatureId, VirtualCrpsList> usable;
};

struct Allocator : testing::Test {
   // Blocks that aren't filled in keep size 0, so engine 0 exists as an index but has nothing to
   // hand out. The kind is left at 0 too.
   static SmAllocationInfo::Blocks sevenBlocks() {
      SmAllocationInfo::Blocks blocks{};
      for( U8 crps = 1; crps <= 7; ++crps )
         blocks[ crps ] = { 16384 };
      return blocks;
   }

   // An allocation takes two steps: the allocator works out a result, and only
   // updateHwConfigAllocation() publishes it. A refused one is not published, so config stays as
   // it was.
   VirtualAllocOutcome add( FeatureId feature, Counters::FeatureAttributes const & attributes = {} ) {
      auto const container = allocator.doAllocateFeature( feature, attributes );
      if( container.outcome == success_ )
         allocator.updateHwConfigAllocation( container.result );
      return container.outcome;
   }

   // True if publishing changed anything. Removing a feature a second time therefore gives false.
   bool remove( FeatureId feature ) {
      return allocator.updateHwConfigAllocation( allocator.doDeallocateFeature( feature ) );
   }

   // Lists the engines in the order of the chunks, which is the order in which the counters are
   // numbered, not that of the engine numbers. A source without an allocation gives an empty list.
   Engines engines( Counters::CrpsSource const & source ) const {
      Engines its;
      if( auto const allocation = config->sourceAllocationInfoPtr( { source, fapTypeJericho2_ } ) )
         for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
            // Both cores must use the same engine for a chunk; otherwise reporting core 0 alone
            // would hide a difference.
            EXPECT_EQ( chunk->coreCrpsInfos(), 2 );
            EXPECT_EQ( chunk->coreCrpsInfo( 0 ).crpsId, chunk->coreCrpsInfo( 1 ).crpsId );
            its.push_back( chunk->coreCrpsInfo( 0 ).crpsId.value() );
         }
      return its;
   }

   U32 version( Counters::CrpsSource const & source ) const {
      return config->version( { source, fapTypeJericho2_ } );
   }

   // These must be the sources that the factory gives the features, such as { 4, 0 } for
   // AclIngress_. Under another key the lookups in config would find nothing.
   static constexpr Counters::CrpsSource voq{ 1, 1 }, queue{ 3, 0 }, acl{ 4, 0 }, vtep{ 4, 16 }, mpls{ 4, 13 };

   // The allocator is built from chip and config, so both have to be declared before it.
   Vek::Ptr<SmallChip> const chip = Vek::make<SmallChip>( sevenBlocks() );
   Vek::Ptr<CounterHwConfig> const config = Vek::make<CounterHwConfig>();
   CrpsAllocator allocator{ chip, config };
};

// What one feature, or all features of one source together, ask of the blocks. The size is in
// counters.
struct Needs {
   U32 size;
   U32 lastKind; // of the blocks that will do
};

// Tells by exhaustive search whether all sources fit. It gives the first unsatisfied source one
// block, lowers its need and calls itself with the rest. A need of 6 with blocks of 4 becomes 2
// and then 0, so it takes two blocks. Bit n of used stands for engine n.
bool canBePlaced(
   SmAllocationInfo::Blocks const & blocks, U32 used, std::map<Counters::CrpsSource, Needs> const & sources ) {
   for( auto const & [ source, needs ] : sources ) {
      if( needs.size == 0 )
         continue;
      for( U32 crps = 0; crps < blocks.size(); ++crps )
         if( blocks[ crps ].size && !( used >> crps & 1 ) && blocks[ crps ].kind <= needs.lastKind ) {
            auto rest = sources;
            // The minimum keeps the unsigned size from wrapping: a remaining need of 2 met by a
            // block of 4 must become 0.
            rest[ source ].size -= std::min( blocks[ crps ].size, needs.size );
            if( canBePlaced( blocks, used | 1 << crps, rest ) )
               return true;
         }
      // No need to go on to the next source: this one must get some block in any solution, and
      // each candidate has been tried.
      return false;
   }
   // Reached when no source needs anything more, so an empty map fits as well.
   return true;
}

} // namespace

TEST_F( Allocator, HandsOutEnginesUntilTheyAreGone ) {
   EXPECT_EQ( add( IngressVoq_ ), success_ );
   EXPECT_EQ( add( EgressQueue_ ), success_ );
   // 32,768 counters take two engines of 16,384, and the queue gets the next free one.
   EXPECT_EQ( engines( voq ), ( Engines{ 1, 2 } ) );
   EXPECT_EQ( engines( queue ), ( Engines{ 3 } ) );
   EXPECT_EQ( config->sourceAllocationInfoPtr( { voq, fapTypeJericho2_ } )->numEntries(), 32768 );

   EXPECT_EQ( add( AclIngress_ ), success_ );
   EXPECT_EQ( engines( acl ), ( Engines{ 4 } ) );
   EXPECT_EQ( version( acl ), 1 );
   EXPECT_TRUE( remove( AclIngress_ ) );
   EXPECT_EQ( engines( acl ), Engines{} );
   // The version goes on counting when the allocation disappears, so that a reader can tell
   // removal from never having been there.
   EXPECT_EQ( version( acl ), 2 );
   EXPECT_FALSE( config->sourceAllocationInfoHas( { acl, fapTypeJericho2_ } ) );
   EXPECT_FALSE( remove( AclIngress_ ) );

   // Needs 65,536 / 16,384 = 4 engines, which is all that are left after voq and queue have taken
   // three.
   EXPECT_EQ( add( VtepDecap_ ), success_ );
   EXPECT_EQ( engines( vtep ), ( Engines{ 5, 6, 7, 4 } ) ); // the one given back comes last
   EXPECT_EQ( add( MplsLfib_ ), exhausted_ );
   // Nothing that happened to the others has published these two again.
   EXPECT_EQ( version( voq ), 1 );
   EXPECT_EQ( version( queue ), 1 );
}

// Two features share one allocation as long as their attributes allow it. Adding a feature that is
// already there with other attributes moves it if it has to, but sharing that becomes possible
// later doesn't move it back.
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

// The allocation is compared by pointer: the same pointer means that nothing was published, a
// different one that a new object took its place.
TEST_F( Allocator, PublishesOnlyWhatChanges ) {
   EXPECT_EQ( add( AclIngress_ ), success_ );
   auto const published = config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } );
   EXPECT_EQ( add( AclIngress_ ), success_ );
   EXPECT_EQ( config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } ), published );
   EXPECT_EQ( add( AclIngress_, { .groupSize = 4 } ), success_ );
   EXPECT_NE( config->sourceAllocationInfoPtr( { acl, fapTypeJericho2_ } ), published );
   // Three calls, but only version 2, because the second one changed nothing.
   EXPECT_EQ( version( acl ), 2 );
   EXPECT_EQ( published->inputFeatureAttr( AclIngress_ ).groupSize, 1 ); // readers may still hold it
}

// The first feature may use either block, the second only the block of kind 1. Whatever the first
// one took, it has to end up on engine 1 once the second arrives.
TEST( AllocatorWithSpecialBlocks, OthersMakeRoomForAFeatureThatNeedsThem ) {
   auto const chip = Vek::make<SmallChip>( SmAllocationInfo::Blocks{ { { 16384, 1 }, { 16384, 2 } } } );
   chip->usable[ MplsLfib_ ] = { { 16384, 1 } };
   auto const config = Vek::make<CounterHwConfig>();
   CrpsAllocator allocator( chip, config );
   allocator.updateHwConfigAllocation( allocator.doAllocateFeature( AclIngress_, {} ).result );
   allocator.updateHwConfigAllocation( allocator.doAllocateFeature( MplsLfib_, {} ).result );
   // Looks at the first chunk alone, which is enough as each feature here fits into one block.
   auto const engine = [ & ]( Counters::CrpsSource const & source ) {
      return config->sourceAllocationInfoPtr( { source, fapTypeJericho2_ } )
         ->chunkInfo( 0 )
         ->coreCrpsInfo( 0 )
         .crpsId;
   };
   EXPECT_EQ( engine( { 4, 13 } ), 0 );
   EXPECT_EQ( engine( { 4, 0 } ), 1 );
   // Both blocks are taken by now, and moving their owners about wouldn't free one.
   EXPECT_EQ( allocator.doAllocateFeature( DecapGroup_, {} ).outcome, exhausted_ );
}

// Features come and go on chips of six blocks, few enough to try every way of sharing them out.
TEST( AllocatorWithSpecialBlocks, RefusesOnlyWhatCannotFit ) {
   constexpr FeatureId features[] = { AclIngress_, MplsLfib_, VtepDecap_, DecapGroup_, EgressTunnel_, EgressTunnel28_,
      EgressTunnel32_ }; // the tunnels share a source
   // A fixed seed makes each run the same, so the round and step shown with a failure can be
   // followed again.
   std::mt19937 random( 1 );
   U32 placed = 0, refused = 0;
   for( U32 round = 0; round < 200; ++round ) {
      SmAllocationInfo::Blocks blocks{};
      for( U32 crps = 0; crps < 6; ++crps )
         blocks[ crps ] = { 4, static_cast<U16>( random() % 3 ) };
      auto const chip = Vek::make<SmallChip>( blocks );
      std::map<FeatureId, Needs> needs;
      for( FeatureId const feature : features ) {
         // Sizes of 1 to 12 take one to three blocks of 4, so a few features fill the six blocks.
         // Braces evaluate from left to right, which keeps the sequence of random numbers defined.
         Needs const & its = needs[ feature ] = { 1 + U32( random() % 12 ), U32( random() % 3 ) };
         chip->sizes[ feature ] = its.size;
         chip->usable[ feature ] = chip->allVirtualCrpsList;
         // Leaves the allocator the same blocks that canBePlaced() accepts, those up to lastKind.
         // If the two differed, the expected outcomes would be wrong.
         std::erase_if( chip->usable[ feature ], [ & ]( VirtualCrps const & b ) { return b.kind > its.lastKind; } );
      }

      auto const config = Vek::make<CounterHwConfig>();
      CrpsAllocator allocator( chip, config );
      std::set<FeatureId> counted;
      for( U32 step = 0; step < 40; ++step ) {
         SCOPED_TRACE( Vek::format( "round %u, step %u", round, step ) );
         FeatureId const feature = features[ random() % std::size( features ) ];
         // A feature that was counted goes, any other one comes: each step turns one feature
         // round.
         if( counted.erase( feature ) )
            allocator.updateHwConfigAllocation( allocator.doDeallocateFeature( feature ) );
         else {
            // Entered before it is known to fit, because the search must cover it together with
            // all the others. It is taken out again if it is refused.
            counted.insert( feature );
            std::map<Counters::CrpsSource, Needs> sources;
            for( FeatureId const its : counted ) {
               auto const source = chip->crpsCounters->crpsSourceListForFeature( its )->crpsSource()[ 0 ];
               // Features of one source share its blocks, so the source needs the largest size and
               // the strictest kind among them. Needs of { 5, 2 } and { 9, 1 } become { 9, 1 },
               // three blocks of kind 1 at most.
               auto & [ size, lastKind ] = sources.try_emplace( source, needs[ its ] ).first->second;
               size = std::max( size, needs[ its ].size );
               lastKind = std::min( lastKind, needs[ its ].lastKind );
            }
            // The search starts from empty blocks, so the allocator has to succeed also where that
            // means moving what it placed before.
            bool const fits = canBePlaced( blocks, 0, sources );
            auto const container = allocator.doAllocateFeature( feature, {} );
            ASSERT_EQ( container.outcome, fits ? success_ : exhausted_ );
            ++( fits ? placed : refused );
            if( fits )
               allocator.updateHwConfigAllocation( container.result );
            else
               counted.erase( feature );
         }

         std::set<U32> used;
         std::set<FeatureId> published;
         for( auto const & [ key, allocation ] : config->sourceAllocationInfoPtr() )
            for( FeatureId const its : allocation->featureId() ) {
               U32 size = 0;
               for( auto const & [ index, chunk ] : allocation->chunkInfo() ) {
                  U32 const crps = chunk->coreCrpsInfo( 0 ).crpsId.value();
                  // The first feature of an allocation must find each engine unused, and those
                  // that share the allocation must find it entered already. An engine in two
                  // allocations fails at the first feature of the second.
                  ASSERT_EQ( used.insert( crps ).second, its == *allocation->featureId().begin() );
                  ASSERT_LE( blocks[ crps ].kind, needs[ its ].lastKind );
                  size += blocks[ crps ].size;
               }
               // Blocks are handed out whole, so there may be more than was asked for: a need of 5
               // gets 8.
               ASSERT_GE( size, needs[ its ].size );
               published.insert( its );
            }
         ASSERT_EQ( published, counted );
      }
   }
   // Makes sure that the random mix has really tried both outcomes often.
   EXPECT_GT( placed, 500 );
   EXPECT_GT( refused, 500 );
}

} // namespace KoraCounters
