// What the configuration asks for, and which features come of it.

#include "crps/FeatureDefaultResolutionSm.h"
#include "crps/SpecialCounterFeaturesResolutionSm.h"
#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

using namespace FlexCounters;
using namespace Hardware::Kora;

namespace KoraCounters {
namespace {

using Attributes = Counters::FeatureAttributes;
using Enabled = std::map<FeatureId, Attributes>;

// Copies the whole directory into a map, so that a feature too many fails a comparison just as a
// missing one does.
Enabled enabled( FeatureConfigDir const & dir ) {
   Enabled its;
   for( auto const & [ feature, attributes ] : dir.featureEnabled() )
      its[ feature ] = attributes;
   return its;
}

// The directories exist from the beginning, but the state machine is made by start(). A test can
// therefore set its input before, to see what the machine finds when it begins, or afterwards, to
// see how it follows changes.
struct SpecialFeatures : testing::Test {
   void start( std::vector<FapRevMajor> const & majors ) {
      for( FapRevMajor const major : majors )
         status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
      sm = Vek::make<SpecialCounterFeaturesResolutionSm>( in, cli, status, groups, mirror, out );
   }

   Vek::Ptr<FeatureConfigDir> const in = Vek::make<FeatureConfigDir>();
   Vek::Ptr<FeatureConfigDir> const out = Vek::make<FeatureConfigDir>();
   Vek::Ptr<CliConfig> const cli = Vek::make<CliConfig>();
   Vek::Ptr<Status> const status = Vek::make<Status>();
   Vek::Ptr<GroupSizeInfo> const groups = Vek::make<GroupSizeInfo>();
   Vek::Ptr<MirrorRateLimitStatus> const mirror = Vek::make<MirrorRateLimitStatus>();
   Vek::Ptr<SpecialCounterFeaturesResolutionSm> sm;
};

} // namespace

TEST( FeatureDefaults, TheDefaultStateIsThePlatforms ) {
   using namespace Uxo::FlexCounter;
   auto const configured = Vek::make<Uxo::FlexCounter::FeatureConfigDir>();
   auto const resolved = Vek::make<KoraCounters::FeatureConfigDir>();
   configured->featureIs( IngressVoq_, default_ );
   configured->featureIs( AclIngress_, default_ );
   configured->featureIs( MplsLfib_, enabled_ );
   auto const sm = Vek::make<FeatureDefaultResolutionSm>( configured, resolved );
   // With default_ the voq feature is on and the ACL feature is off. The second half turns both
   // round by explicit states, which win over the default.
   EXPECT_EQ( enabled( *resolved ), ( Enabled{ { IngressVoq_, {} }, { MplsLfib_, {} } } ) );

   configured->featureIs( AclIngress_, enabled_ );
   configured->featureIs( IngressVoq_, disabled_ );
   configured->featureDel( MplsLfib_ );
   configured->featureAttributeIs( VlanIngress_, 1 );                 // attributes alone ask for nothing
   configured->featureIs( MplsLfib_, static_cast<ConfigState>( 7 ) ); // nor does what nobody knows
   EXPECT_EQ( enabled( *resolved ), ( Enabled{ { AclIngress_, {} } } ) );
}

TEST_F( SpecialFeatures, OnJerichoOneAclRequestStandsForThree ) {
   constexpr Attributes pbr{ .pbrShareable = 1 }, tapAgg{ .tapAggShareable = 1 };
   // Selection 0 turns a lone AclIngress_ into all three features, 1 keeps it alone, 2 replaces it
   // by PbrIngress_, and 3 leaves nothing. A feature that was requested itself has plain
   // attributes, while one that merely follows from AclIngress_ is marked as shareable. The fifth
   // row shows that selection 3 no longer empties the result once PbrIngress_ is requested too.
   struct {
      std::vector<FeatureId> requested;
      U32 selection;
      Enabled expected;
   } const cases[] = {
      { { AclIngress_ }, 0, { { AclIngress_, {} }, { PbrIngress_, pbr }, { TapAggIngress_, tapAgg } } },
      { { AclIngress_ }, 1, { { AclIngress_, {} } } },
      { { AclIngress_ }, 2, { { PbrIngress_, pbr } } },
      { { AclIngress_ }, 3, {} },
      { { AclIngress_, PbrIngress_ }, 3, { { AclIngress_, {} }, { PbrIngress_, {} }, { TapAggIngress_, tapAgg } } },
      { { AclIngress_, TapAggIngress_ }, 1, { { AclIngress_, {} }, { TapAggIngress_, {} } } },
      { { PbrIngress_ }, 0, { { PbrIngress_, {} } } },
      { {}, 0, {} },
   };
   start( { majorJericho_, majorJerichoPlus_ } );
   // All cases run on one machine, so each starts from what the one before has left. That is why
   // features that aren't requested are removed explicitly.
   for( auto const & [ requested, selection, expected ] : cases ) {
      SCOPED_TRACE( Vek::joined( requested, " selection ", selection ) );
      for( FeatureId const feature : { AclIngress_, PbrIngress_, TapAggIngress_ } )
         if( std::count( requested.begin(), requested.end(), feature ) )
            in->featureEnabledIs( feature, {} );
         else
            in->featureEnabledDel( feature );
      cli->tcamCounterSelectionIs( selection );
      EXPECT_EQ( enabled( *out ), expected );
   }
}

// One Jericho2 beside a Jericho is enough. Selection 3 would leave nothing on Jericho alone, but
// here AclIngress_ stays, and no other feature is added to it.
TEST_F( SpecialFeatures, ElsewhereTheSelectionMeansNothing ) {
   in->featureEnabledIs( AclIngress_, {} );
   start( { majorJericho_, majorJericho2_ } );
   cli->tcamCounterSelectionIs( 3 );
   EXPECT_EQ( enabled( *out ), ( Enabled{ { AclIngress_, {} } } ) );
}

TEST_F( SpecialFeatures, GroupSizesAndMirrorRateLimitingFollowTheirSources ) {
   in->featureEnabledIs( IngressVoq_, {} );
   start( { majorJericho2_ } );
   groups->groupSizeIs( IngressVoq_, 4 );
   mirror->mirrorRateLimitingEnabledIs( true );
   EXPECT_EQ( enabled( *out ), ( Enabled{ { IngressVoq_, { .groupSize = 4, .mirrorRateLimit = 1 } } } ) );
   // Without its source the group size falls back to the default, and the mirror bit, which has
   // another source, stays.
   groups->groupSizeDel( IngressVoq_ );
   EXPECT_EQ( enabled( *out ), ( Enabled{ { IngressVoq_, { .mirrorRateLimit = 1 } } } ) );
   // A group size for a feature that isn't enabled must not bring the feature back.
   in->featureEnabledDel( IngressVoq_ );
   groups->groupSizeIs( IngressVoq_, 2 );
   EXPECT_EQ( enabled( *out ), Enabled{} );
}

} // namespace KoraCounters
