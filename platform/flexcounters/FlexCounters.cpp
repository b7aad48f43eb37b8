/*
 * Supplies the feature names as text, made from the list that numbers them.
 */
#include "flexcounters/FlexCounters.h"

namespace FlexCounters {

// Two steps, because # alone would yield the macro's name instead of its list.
#define TEXT_OF( ... ) #__VA_ARGS__
#define TEXT( ... ) TEXT_OF( __VA_ARGS__ )

std::string_view vekEnumerators( FeatureId ) {
   constexpr std::string_view names = TEXT( FEATURE_IDS );
   static_assert( Vek::areEnumerators( names ) );
   return names;
}

} // namespace FlexCounters
