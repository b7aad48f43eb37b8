/*
 * Answers questions about counter features from the rows of crpsFeatures: which sources can count
 * a feature, which features exclude each other and how two sets of attributes merge. The
 * CrpsCounters methods look rows up with their own family_, and a feature without a row yields the
 * shared empty one rather than an error. Conflicts are judged in two ways: by the tables features
 * count into, whatever their sources, and by the sources themselves.
 */
#include "kora/CrpsFeatures.h"

#include "flexcounters/FlexCounters.h"
#include "vek/Trace.h"

namespace Hardware::Kora {
namespace {

using namespace FlexCounters;

// Features that count the same packets into one table. Those of different sets would count them twice.
struct CommonTable {
   std::array<FeatureId, 2> sets[ 4 ];

   constexpr U32 setOf( FeatureId feature ) const { // from 1; 0: none
      for( U32 i = 0; i < std::size( sets ); ++i )
         if( std::find( sets[ i ].begin(), sets[ i ].end(), feature ) != sets[ i ].end() )
            return i + 1;
      return 0;
   }
};

constexpr CommonTable commonTables[] = {
   { { { SubIntfL3Ingress_, VlanIngress_ }, { SviIngress_ }, { VlanTcIngress_ }, { IpVsiIngress_ } } },
   { { { SubIntfL3Egress_, VlanEgress_ }, { SviEgress_ } } },
   { { { IpVsiIngress_ }, { IpIngress_, IpIngress30_ } } },
};

constexpr CrpsFeature noFeature;

constexpr FeatureId alwaysOn[] = { EgressAclDrop_, IngressVoq_, EgressQueue_ };

bool isAlwaysOn( FeatureId feature ) {
   return std::find( std::begin( alwaysOn ), std::end( alwaysOn ), feature ) != std::end( alwaysOn );
}

// Policy-based routing and tap aggregation leave room for others only when asked to.
bool isShareable( FeatureId feature, Counters::FeatureAttributes const & attributes ) {
   return feature == PbrIngress_  ? attributes.pbrShareable
      : feature == TapAggIngress_ ? attributes.tapAggShareable
                                  : true;
}

} // namespace

CrpsFeature const & crpsFeature( FeatureId feature ) {
   // Maps an id to its row number plus 1, which leaves 0 for ids without a row. It is built at
   // compile time, so a row whose id is 64 or more stops the build.
   static constexpr auto rows = [] {
      std::array<U8, 64> first{};
      // Runs from the last row to the first, so the first row of a feature is written last and
      // wins. EgressQueue_ has two rows; the one with source { 2, 0 } stays.
      for( U32 i = crpsFeatures.size(); i--; )
         first[ crpsFeatures[ i ].id ] = static_cast<U8>( i + 1 );
      return first;
   }();
   U32 const row = feature < rows.size() ? rows[ feature ] : 0;
   return row ? crpsFeatures[ row - 1 ] : noFeature;
}

// Passes over rows of size 0 on the family: EgressQueue_ on Jericho skips its first row and gets
// the one with source { 3, 0 }.
CrpsFeature const & crpsFeature( FeatureId feature, FapType family ) {
   for( CrpsFeature const & row : crpsFeatures )
      if( row.id == feature && row.isOn( family ) )
         return row;
   return noFeature;
}

Counters::CrpsSource const & validateSource( Counters::CrpsSource const & source ) {
   VEK_ASSERT( CrpsCounters::crpsCountersFactory( majorUnknown_ )->numCounters( source ) > 0, "source: ", source );
   return source;
}

// ---- CrpsCounters, as far as it places features on sources ----

Vek::Ptr<CrpsCounters::CrpsSourceList const> CrpsCounters::crpsSourceListForFeature( FeatureId feature ) const {
   std::vector<CrpsSource> sources;
   for( CrpsSource const & source : crpsFeature( feature, family_ ).sources )
      if( source != CrpsSource::notAllocatedSource() )
         sources.push_back( source );
   return Vek::make<CrpsSourceList>( sources );
}

// In the first table SviIngress_ is in set 2 and VlanIngress_ in set 1, so they conflict.
// SubIntfL3Ingress_ and VlanIngress_ are both in set 1 and may run together.
bool CrpsCounters::isGloballyConflictingFeature( FeatureId enabled, FeatureId added ) const {
   return std::any_of( std::begin( commonTables ), std::end( commonTables ), [ & ]( CommonTable const & table ) {
      U32 const its = table.setOf( added ), others = its ? table.setOf( enabled ) : 0;
      return others && others != its;
   } );
}

// A feature never conflicts with itself. Two different ones get along only if both are shareable
// and each lists its source in its row, so a source that is not allocated means a conflict.
bool CrpsCounters::isConflictingCrpsFeature( CrpsSource const & enabledSource, CrpsSource const & addedSource,
   FeatureId enabled, FeatureAttributes const & enabledAttributes, FeatureId added,
   FeatureAttributes const & addedAttributes ) const {
   return enabled != added
      && !( isShareable( enabled, enabledAttributes ) && isShareable( added, addedAttributes )
         && crpsFeature( enabled, family_ ).isOn( enabledSource )
         && crpsFeature( added, family_ ).isOn( addedSource ) );
}

Counters::FeatureAttributes CrpsCounters::supersetAttributeForFeature(
   FeatureId, FeatureAttributes const & own, FeatureAttributes const & soFar ) const {
   // The values are matched by position, so their order must follow the fields of
   // FeatureAttributes. A shareable flag set on either side stays set.
   return { std::max( own.countMode, soFar.countMode ), std::max( own.groupSize, soFar.groupSize ),
      std::max( own.mirrorRateLimit, soFar.mirrorRateLimit ), std::max( own.pbrShareable, soFar.pbrShareable ),
      std::max( own.tapAggShareable, soFar.tapAggShareable ) };
}

Vek::Ptr<CrpsCounters::CrpsAllocationInfo const> const & CrpsCounters::crpsAllocationInfoFactory() {
   static Vek::Ptr<CrpsAllocationInfo const> const info = Vek::make<CrpsAllocationInfo>();
   return info;
}

CrpsCounters::CrpsAllocationInfo::CrpsAllocationInfo() {
   for( CrpsFeature const & feature : crpsFeatures ) {
      isSupportedCrpsFeatureIs( feature.id, true );
      if( isAlwaysOn( feature.id ) ) {
         isStaticCrpsFeatureIs( feature.id, true );
         isDefaultCrpsFeatureIs( feature.id, true );
      } else
         isDynamicCrpsFeatureIs( feature.id, true );
   }
}

U32 CrpsCounters::CrpsAllocationInfo::startupPriority( FeatureId feature, bool requested ) const {
   // Ids with a row are below 64, so the three groups can't overlap, and within a group a lower id
   // gets the higher number. Id 5 gives 2995, 1995 or 995.
   return ( !requested ? 3000 : isStaticCrpsFeatureHas( feature ) ? 2000 : 1000 ) - feature;
}

} // namespace Hardware::Kora
