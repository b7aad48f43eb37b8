#pragma once
// What this system's chips offer beyond the plain counting of a feature, and where they can't count it.

#include "kora/Allocation.h"

#include <vector>

namespace Hardware::Kora {

class FeatureUnsupportedFapRevMap : public Vek::Entity {
 public:
   VEK_SET( FapRevMajor, fapRevMajorSet ); // majors that can't count the feature
};

class KoraCounterFeatureInfo : public Vek::Entity {
 public:
   explicit KoraCounterFeatureInfo( Vek::String name = "" );

   VEK_COLL( FlexCounters::FeatureId, Vek::Ptr<FeatureUnsupportedFapRevMap>, featureUnsupportedFapRevMap );
   VEK_ATTR( std::vector<U32>, countMode, 0 );
   VEK_ATTR( std::vector<U32>, groupSize, 1 );
};

Vek::Ptr<KoraCounterFeatureInfo> koraCounterFeatureInfoFactory( Vek::String const & name = "" );

} // namespace Hardware::Kora
