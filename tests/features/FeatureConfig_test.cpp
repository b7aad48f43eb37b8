/*
 * Checks how FeatureConfigAggregatorSm merges the requests of several askers, each a
 * FeatureConfigDir in one directory, into a single FeatureConfigDir. Among the states asked for
 * one feature the strongest wins, in the order disabled_, default_, enabled_, and among the
 * attributes the largest. The result follows a change at once, with no run of a scheduler in
 * between.
 */
#include "flexcounters/FeatureConfig.h"

#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

namespace Uxo::FlexCounter {
namespace {

using FlexCounters::VlanEgress_;
using FlexCounters::VlanIngress_;

struct FeatureConfigAggregator : testing::Test {
   Vek::Ptr<FeatureConfigDir> asker( Vek::String const & name ) {
      return dir->createEntity( name, Vek::type<FeatureConfigDir>() ).cast<FeatureConfigDir>();
   }

   Vek::Ptr<Vek::Dir> const dir = Vek::make<Vek::Dir>();
   // Built after dir, which it needs, and before any aggregator, so its requests must be found
   // when one is made.
   Vek::Ptr<FeatureConfigDir> const early = asker( "early" );
};

TEST_F( FeatureConfigAggregator, mergesAllAskersAndFollowsThem ) {
   early->featureIs( VlanIngress_, disabled_ );
   early->featureAttributeIs( VlanIngress_, 3 );
   // An entity of another type in the directory must not upset the merge.
   dir->createEntity( "no asker", Vek::type<Vek::Entity>() );
   auto const sm = Vek::make<FeatureConfigAggregatorSm>( dir );
   auto const & merged = *sm->featureConfigDir();
   EXPECT_TRUE( merged.featureHas( VlanIngress_ ) );
   EXPECT_EQ( merged.feature( VlanIngress_ ), disabled_ );

   auto const late = asker( "late" );
   late->featureIs( VlanIngress_, default_ );
   late->featureAttributeIs( VlanIngress_, 2 );
   EXPECT_EQ( merged.feature( VlanIngress_ ), default_ );
   // State and attribute are merged apart: the state comes from late, the attribute is still the 3
   // of early.
   EXPECT_EQ( merged.featureAttribute( VlanIngress_ ), 3u );
   early->featureIs( VlanIngress_, enabled_ );
   EXPECT_EQ( merged.feature( VlanIngress_ ), enabled_ );

   early->featureDelAll(); // tells no key
   EXPECT_EQ( merged.feature( VlanIngress_ ), default_ );
   dir->deleteEntity( "early" );
   EXPECT_EQ( merged.featureAttribute( VlanIngress_ ), 2u );
   dir->deleteEntity( "late" );
   EXPECT_TRUE( merged.feature().empty() );
   EXPECT_TRUE( merged.featureAttribute().empty() );
   early->featureIs( VlanIngress_, enabled_ ); // nobody asks here any more
   EXPECT_TRUE( merged.feature().empty() );
}

TEST_F( FeatureConfigAggregator, staysRightWhenAReactionChangesTheRequests ) {
   auto const sm = Vek::make<FeatureConfigAggregatorSm>( dir );
   struct Resolver {
      void handleFeature( FeatureId const & featureId ) {
         if( featureId == VlanIngress_ )
            requests->featureIs( VlanEgress_, enabled_ );
      }

      Vek::Ptr<FeatureConfigDir> requests;
   } resolver{ asker( "resolver" ) };
   resolver.requests->featureIs( VlanEgress_, default_ );
   Vek::Watch<FeatureConfigDir const> const watch(
      sm->featureConfigDir(), &resolver, { { FeatureConfigDir::featureAttr, &Resolver::handleFeature } } );
   // The aggregator publishes VlanIngress_, the resolver reacts by raising its own request, and
   // the aggregator is entered again before this call returns. The nested change from default_ to
   // enabled_ must not be overwritten.
   early->featureIs( VlanIngress_, enabled_ );
   EXPECT_EQ( sm->featureConfigDir()->feature( VlanEgress_ ), enabled_ );
}

} // namespace
} // namespace Uxo::FlexCounter
