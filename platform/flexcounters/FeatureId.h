#pragma once
// What counter features are known by, and what they count. FlexCounters.h names them all.

#include "vek/Value.h"

namespace FlexCounters {

enum FeatureId : U32; // as VEK_ENUM has it, but that the names stand elsewhere
std::string_view vekEnumerators( FeatureId );

inline Vek::String stringValue( FeatureId value ) { // names shared memory, entities and traces
   return Vek::enumeratorText( vekEnumerators( value ), value );
}

inline std::ostream & operator<<( std::ostream & out, FeatureId value ) { return out << stringValue( value ); }

using FeatureAttributeState = U32;

using CounterIndex = U64; // a tunnel id or multicast route key

VEK_ENUM( IpCounterType, none_ = 0, ip1_ = 1, ip2_ = 2, mpls_ = 3 );

} // namespace FlexCounters
