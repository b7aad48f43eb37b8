/*
 * Checks the bookkeeping of which features count on which source: the text form of sources, the
 * comparison and primary feature of allocation records, the support and lookup queries, and the
 * handler that keeps a list of enabled features. The helper allocation builds a record for
 * fapTypeJericho2_, which a test examines by itself or puts into a config or status. In the
 * handler's test, allowed features and status records go through the handler into the enabled
 * list, where the Listener notes what it is told.
 */
#include "kora/CounterEngineUtils.h"

#include "flexcounters/FlexCounters.h"

#include <gtest/gtest.h>

using namespace Hardware::Kora;
using namespace FlexCounters;
using Counters::CounterEngineUtils;
using Counters::CrpsSource;
using Counters::FeatureAttributes;
using Counters::FeatureIdList;

namespace {

Vek::Ptr<CrpsSourceAllocationInfo> allocation( CrpsSource const & source, std::vector<FeatureId> const & features ) {
   auto const made = Vek::make<CrpsSourceAllocationInfo>( SourceAndFapType{ source, fapTypeJericho2_ } );
   for( FeatureId const feature : features )
      made->featureIdIs( feature );
   return made;
}

// Copies the list in the order it is walked, so a comparison with a literal vector checks order as
// well as content.
std::vector<FeatureId> ids( Vek::Ptr<FeatureIdList> const & list ) {
   std::vector<FeatureId> features;
   for( FeatureId const feature : list->featureId() )
      features.push_back( feature );
   return features;
}

struct Listener : Vek::Entity { // what a feature's machine hears
   explicit Listener( Vek::Ptr<FeatureIdList> const & list )
      : watch( list, this, { { FeatureIdList::featureIdAttr, &Listener::handle } } ) {}

   void handle( FeatureId const & feature ) { heard.push_back( feature ); }

   // Declared before the watch, so it is built before handle can run and destroyed only after the
   // watch has gone.
   std::vector<FeatureId> heard;
   Vek::Watch<FeatureIdList> watch;
};

} // namespace

TEST( Allocation, ASourceReadsBackFromItsText ) {
   CrpsSource const source{ 4, 17 };
   EXPECT_EQ( source.pretty(), "ingressFlex17" );
   EXPECT_EQ( CrpsSource::parse( "ingressFlex17" ), source );
   EXPECT_EQ( SourceAndFapType::parse( SourceAndFapType{ source, fapTypeJericho_ }.pretty() ).crpsSource, source );
   // A type name without its number has to be refused, not read as number 0.
   EXPECT_THROW( CrpsSource::parse( "ingressFlex" ), Vek::ParseError );
}

TEST( Allocation, EgressAclDropsLeaveTheSourceToOthers ) {
   // EgressAclDrop_ gives way although it comes first in the list; alone on its source, as in the
   // next line, it is primary itself.
   EXPECT_EQ( allocation( { 2, 0 }, { EgressAclDrop_, EgressQueue_ } )->primaryFeatureId(), EgressQueue_ );
   EXPECT_EQ( allocation( { 2, 0 }, { EgressAclDrop_ } )->primaryFeatureId(), EgressAclDrop_ );
   EXPECT_EQ( allocation( { 4, 8 }, { VlanIngress_, SubIntfL3Ingress_ } )->primaryFeatureId(), SubIntfL3Ingress_ );
   EXPECT_EQ( allocation( { 4, 8 }, {} )->primaryFeatureId(), Invalid_ );
}

TEST( Allocation, RecordsCompareByTheirContents ) {
   auto const made = [] {
      auto const its = allocation( { 4, 8 }, { VlanIngress_ } );
      its->numEntriesIs( 4096 );
      its->featureAttrIs( VlanIngress_, {} );
      its->inputFeatureAttrIs( VlanIngress_, {} );
      its->chunkInfoIs( 0, 32768 )->coreCrpsInfoIs( { 0, 3 } );
      return its;
   };
   auto const one = made();
   EXPECT_TRUE( one->isEqual( made() ) );
   EXPECT_FALSE( one->isEqual( nullptr ) );
   using Record = CrpsSourceAllocationInfo;
   // Each function changes one thing in a fresh record, so a field that isEqual forgets can't be
   // hidden by an earlier change.
   for( auto const change : std::initializer_list<void ( * )( Record & )>{
           []( Record & its ) { its.numEntriesIs( 1 ); },
           []( Record & its ) { its.featureIdIs( SubIntfL3Ingress_ ); },
           []( Record & its ) { its.featureAttrIs( VlanIngress_, { .groupSize = 2 } ); },
           []( Record & its ) { its.inputFeatureAttrIs( VlanIngress_, { .groupSize = 2 } ); },
           []( Record & its ) {
              // The chunk keeps its number and size and only the nested { 0, 3 } becomes { 0, 4 },
              // so the comparison has to go down into the chunks.
              its.chunkInfo( 0 )->coreCrpsInfoIs( { 0, 4 } );
           },
           []( Record & its ) { its.chunkInfoIs( 1, 32768 ); },
        } ) {
      auto const other = made();
      change( *other );
      EXPECT_FALSE( one->isEqual( other ) );
   }
}

TEST( CounterEngineUtils, SupportsWhatSomeChipCanCount ) {
   auto const info = koraCounterFeatureInfoFactory();
   using Majors = std::vector<FapRevMajor>;
   // A plain feature needs one capable chip among the majors: SflowAccel_ fails with majorJericho_
   // alone and passes once majorJericho2_ joins it. mirrorRateLimit is stricter, for there
   // majorJericho_ beside majorJericho2_ spoils the answer. An attribute also has to suit its
   // feature, so pbrShareable passes with PbrIngress_ and fails with AclIngress_.
   struct {
      FeatureId feature;
      FeatureAttributes attributes;
      Majors majors;
      bool supported;
   } const cases[] = {
      { VlanIngress_, {}, { majorArad_ }, true },
      { static_cast<FeatureId>( 99 ), {}, { majorArad_ }, false },
      { EgressEcn_, {}, { majorQumranAx_ }, false }, // its family could
      { EgressEcn_, {}, { majorArad_, majorJericho_ }, true },
      { SflowAccel_, {}, { majorJericho_ }, false },
      { SflowAccel_, {}, { majorJericho_, majorJericho2_ }, true },
      { IngressVoq_, { .mirrorRateLimit = 1 }, { majorJericho2_, majorQumran2a_ }, true },
      { IngressVoq_, { .mirrorRateLimit = 1 }, { majorJericho_, majorJericho2_ }, false },
      { EgressQueue_, { .mirrorRateLimit = 1 }, { majorJericho2_ }, false },
      { PbrIngress_, { .pbrShareable = 1 }, { majorJericho_ }, true },
      { AclIngress_, { .pbrShareable = 1 }, { majorJericho_ }, false },
      { TapAggIngress_, { .tapAggShareable = 1 }, { majorJericho_ }, true },
      { PbrIngress_, { .tapAggShareable = 1 }, { majorJericho_ }, false },
   };
   for( auto const & expected : cases ) {
      // Supported majors add up in a status, so each case needs its own.
      auto const status = Vek::make<Status>( "kora" );
      for( FapRevMajor const major : expected.majors )
         status->supportedFapRevMajorIs( major, fapRevToFapType( { major } ) );
      EXPECT_EQ( CounterEngineUtils::isFeatureSupported( expected.feature, expected.attributes, info, status ),
         expected.supported )
         << expected.feature << " " << expected.attributes;
   }
}

TEST( CounterEngineUtils, FindsPublishedAllocations ) {
   auto const config = Vek::make<CounterHwConfig>( "config" );
   config->sourceAllocationInfoPtrIs( allocation( { 4, 8 }, { VlanIngress_ } ) );
   config->sourceAllocationInfoIs( { { 4, 9 }, fapTypeJericho2_ } )->featureIdIs( SviIngress_ ); // not yet published
   EXPECT_TRUE( CounterEngineUtils::isFeatureAllocated( config, VlanIngress_ ) );
   EXPECT_FALSE( CounterEngineUtils::isFeatureAllocated( config, SviIngress_ ) );
}

TEST( CounterEngineStatusHandlerSm, KeepsTheListOfEnabledFeatures ) {
   auto const status = Vek::make<CounterEngineStatus>( "status" );
   auto const allowed = Vek::make<FeatureIdList>(), enabled = Vek::make<FeatureIdList>();
   auto const listener = Vek::make<Listener>( enabled );
   allowed->featureIdIs( VlanIngress_ );
   allowed->featureIdIs( VlanEgress_ );
   status->sourceAllocationInfoIs( allocation( { 4, 8 }, { VlanIngress_, SubIntfL3Ingress_ } ) );
   // The allocation is already there when the handler is made, so construction has to work through
   // existing state. Of the two allocated features only VlanIngress_ is allowed; VlanEgress_ is
   // allowed but not yet allocated.
   auto const handler = Vek::make<CounterEngineStatusHandlerSm>( allowed, enabled, status );
   using Ids = std::vector<FeatureId>;
   EXPECT_EQ( ids( enabled ), Ids{ VlanIngress_ } );

   // A publication takes out what has changed and puts it in again. Nobody may tear down counters for that.
   status->featuresValidIs( false );
   status->sourceAllocationInfoDel( { { 4, 8 }, fapTypeJericho2_ } );
   status->sourceAllocationInfoIs( allocation( { 4, 8 }, { VlanIngress_ } ) );
   status->sourceAllocationInfoIs( allocation( { 5, 4 }, { VlanEgress_ } ) );
   status->featuresValidIs( true );
   // VlanIngress_ was heard at the handler's start and VlanEgress_ through the publication. Acting
   // on the deletion while featuresValid was false would have left further entries for
   // VlanIngress_.
   EXPECT_EQ( listener->heard, ( Ids{ VlanIngress_, VlanEgress_ } ) );

   status->sourceAllocationInfoDel( { { 4, 8 }, fapTypeJericho2_ } );
   EXPECT_EQ( ids( enabled ), Ids{ VlanEgress_ } );
   // Withdrawing the permission is enough, though the allocation at { 5, 4 } remains.
   allowed->featureIdDel( VlanEgress_ );
   EXPECT_EQ( ids( enabled ), Ids{} );
}
