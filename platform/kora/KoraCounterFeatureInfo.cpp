/*
 * Turns the notOn masks of crpsFeatures into one set of majors per feature, once, at construction;
 * a feature with an empty mask gets no entry.
 */
#include "kora/KoraCounterFeatureInfo.h"

#include "kora/CrpsFeatures.h"

namespace Hardware::Kora {

KoraCounterFeatureInfo::KoraCounterFeatureInfo( Vek::String name ) : Entity( std::move( name ) ) {
   for( CrpsFeature const & feature : crpsFeatures ) {
      if( !feature.notOn )
         continue;
      auto const majors = Vek::make<FeatureUnsupportedFapRevMap>();
      for( U32 major = majorArad_; major != numMajors; ++major )
         if( feature.notOn >> major & 1 )
            majors->fapRevMajorSetIs( static_cast<FapRevMajor>( major ) );
      featureUnsupportedFapRevMapIs( feature.id, majors );
   }
}

Vek::Ptr<KoraCounterFeatureInfo> koraCounterFeatureInfoFactory( Vek::String const & name ) {
   return Vek::make<KoraCounterFeatureInfo>( name );
}

} // namespace Hardware::Kora
