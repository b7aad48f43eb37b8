#include "hardware/Revision.h"

#include "vek/Trace.h"

namespace Hardware::Kora {

FapType chipTypeToFapType( ChipType chipType ) {
   VEK_ASSERT(
      chipType >= chipType1_ && chipType <= chipType16_, "Unhandled chipType ", static_cast<U32>( chipType ) );
   return chipType <= chipType3_ ? fapTypeArad_ : chipType <= chipType8_ ? fapTypeJericho_ : fapTypeJericho2_;
}

U32 schanHeaderVersion( ChipType chipType ) { return chipTypeToFapType( chipType ) == fapTypeArad_ ? 3 : 4; }

U32 maxNifPortsPerCore( FapRevMajor major ) {
   constexpr PerMajor ports = { 0, 32, 32, 36, 36, 54, 48, 128, 64, 52 };
   VEK_ASSERT( major >= majorArad_ && major < numMajors, "Unsupported fapRevMajor ", static_cast<U32>( major ) );
   return at( ports, major );
}

Vek::String fapTypeSuffix( FapType type ) {
   return type == fapTypeUnknown_ ? "" : stringValue( type ).substr( Vek::String( "fapType" ).size() );
}

} // namespace Hardware::Kora
