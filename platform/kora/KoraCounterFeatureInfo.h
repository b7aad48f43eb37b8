#pragma once
// Which majors can't count a feature.

#include "kora/Allocation.h"

namespace Hardware::Kora {

class FeatureUnsupportedFapRevMap : public Vek::Entity {
 public:
   VEK_SET( FapRevMajor, fapRevMajorSet ); // majors that can't count the feature
};

class KoraCounterFeatureInfo : public Vek::Entity {
 public:
   explicit KoraCounterFeatureInfo( Vek::String name = "" );

   VEK_COLL( FlexCounters::FeatureId, Vek::Ptr<FeatureUnsupportedFapRevMap>, featureUnsupportedFapRevMap );
};

Vek::Ptr<KoraCounterFeatureInfo> koraCounterFeatureInfoFactory( Vek::String const & name = "" );

} // namespace Hardware::Kora
