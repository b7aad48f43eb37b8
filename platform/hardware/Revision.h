#pragma once
// Chip families, majors and steppings, and the few numbers that follow from them alone.
//
// A revision with minor 0 names a major as a whole. Everything that makes a FapRevision works at compile
// time, so tables may use it before any static object is built.

#include "vek/Value.h"

namespace Hardware {

VEK_ENUM( ChipType, chipTypeUnknown_ = 0, chipType1_ = 1, chipType2_ = 2, chipType3_ = 3, chipType4_ = 4,
   chipType5_ = 5, chipType6_ = 6, chipType7_ = 7, chipType8_ = 8, chipType9_ = 9, chipType10_ = 10, chipType11_ = 11,
   chipType12_ = 12, chipType13_ = 13, chipType14_ = 14, chipType15_ = 15, chipType16_ = 16 );

namespace Kora {

VEK_ENUM( FapType, fapTypeUnknown_ = 0, fapTypeArad_ = 1, fapTypeJericho_ = 2, fapTypeJericho2_ = 3 );

VEK_ENUM( FapRevMajor, majorUnknown_ = 0, majorArad_ = 1, majorAradPlus_ = 2, majorJericho_ = 3,
   majorJerichoPlus_ = 4, majorQumranAx_ = 5, majorJericho2_ = 6, majorJericho2c_ = 7, majorJericho2cPlus_ = 8,
   majorQumran2a_ = 9 );

constexpr U32 numMajors = Vek::numEnumerators<FapRevMajor>;

template<class T = U32>
struct PerMajor { // a value for each major: one that lacks some doesn't compile
   constexpr PerMajor() = default;

   template<class... Its>
      requires( sizeof...( Its ) == numMajors )
   constexpr PerMajor( Its... its ) : values{ static_cast<T>( its )... } {}

   T values[ numMajors ]{};
};

template<class T>
constexpr T at( PerMajor<T> const & row, FapRevMajor major ) { // the unknown one's, if there is no such major
   return row.values[ major < numMajors ? major : majorUnknown_ ];
}

VEK_ENUM( FapRevMinor, minorUnknown_ = 0, minorA0_ = 1, minorA1_ = 2, minorB0_ = 3, minorB1_ = 4, minor81A0_ = 5,
   minor81A1_ = 6, minor82A0_ = 7, minor82A1_ = 8, minor84A0_ = 9, minor84A1_ = 10 );

struct FapRevision {
   FapRevMajor majorRev = majorUnknown_;
   FapRevMinor minorRev = minorUnknown_;

   VEK_VALUE( FapRevision, majorRev, minorRev );

   constexpr ChipType chipType() const {
      constexpr PerMajor<ChipType> types = { chipTypeUnknown_, chipType2_, chipType3_, chipType5_, chipType6_,
         chipType7_, chipType9_, chipType10_, chipType11_, chipType12_ };
      return at( types, majorRev );
   }

   constexpr bool isFapRevUnknown() const { return majorRev == majorUnknown_; } // a stepping alone says nothing

   constexpr FapRevision fapRevMajorOnly() const { return { majorRev }; }

   // clang-format off
   static constexpr FapRevision fapRevArad() { return { majorArad_ }; }
   static constexpr FapRevision fapRevAradPlus() { return { majorAradPlus_ }; }
   static constexpr FapRevision fapRevJericho() { return { majorJericho_ }; }
   static constexpr FapRevision fapRevJerichoPlus() { return { majorJerichoPlus_ }; }
   static constexpr FapRevision fapRevQumranAx() { return { majorQumranAx_ }; }
   static constexpr FapRevision fapRevJericho2() { return { majorJericho2_ }; }
   static constexpr FapRevision fapRevJericho2c() { return { majorJericho2c_ }; }
   static constexpr FapRevision fapRevJericho2cPlus() { return { majorJericho2cPlus_ }; }
   static constexpr FapRevision fapRevQumran2a() { return { majorQumran2a_ }; }

   static constexpr FapRevision fapRevAradA0() { return { majorArad_, minorA0_ }; }
   static constexpr FapRevision fapRevAradB0() { return { majorArad_, minorB0_ }; }
   static constexpr FapRevision fapRevAradB1() { return { majorArad_, minorB1_ }; }
   static constexpr FapRevision fapRevAradPlusA0() { return { majorAradPlus_, minorA0_ }; }
   static constexpr FapRevision fapRevJerichoA0() { return { majorJericho_, minorA0_ }; }
   static constexpr FapRevision fapRevJerichoA1() { return { majorJericho_, minorA1_ }; }
   static constexpr FapRevision fapRevJerichoB0() { return { majorJericho_, minorB0_ }; }
   static constexpr FapRevision fapRevJerichoPlusA0() { return { majorJerichoPlus_, minorA0_ }; }
   static constexpr FapRevision fapRevJerichoPlusA1() { return { majorJerichoPlus_, minorA1_ }; }
   static constexpr FapRevision fapRevJerichoPlus81A0() { return { majorJerichoPlus_, minor81A0_ }; }
   static constexpr FapRevision fapRevJerichoPlus81A1() { return { majorJerichoPlus_, minor81A1_ }; }
   static constexpr FapRevision fapRevJerichoPlus82A0() { return { majorJerichoPlus_, minor82A0_ }; }
   static constexpr FapRevision fapRevJerichoPlus82A1() { return { majorJerichoPlus_, minor82A1_ }; }
   static constexpr FapRevision fapRevJerichoPlus84A0() { return { majorJerichoPlus_, minor84A0_ }; }
   static constexpr FapRevision fapRevJerichoPlus84A1() { return { majorJerichoPlus_, minor84A1_ }; }
   static constexpr FapRevision fapRevQumranAxA0() { return { majorQumranAx_, minorA0_ }; }
   static constexpr FapRevision fapRevQumranAxB0() { return { majorQumranAx_, minorB0_ }; }
   static constexpr FapRevision fapRevJericho2B0() { return { majorJericho2_, minorB0_ }; }
   static constexpr FapRevision fapRevJericho2B1() { return { majorJericho2_, minorB1_ }; }
   static constexpr FapRevision fapRevJericho2cA0() { return { majorJericho2c_, minorA0_ }; }
   static constexpr FapRevision fapRevJericho2cA1() { return { majorJericho2c_, minorA1_ }; }
   static constexpr FapRevision fapRevJericho2cPlusA0() { return { majorJericho2cPlus_, minorA0_ }; }
   static constexpr FapRevision fapRevQumran2aA0() { return { majorQumran2a_, minorA0_ }; }
   static constexpr FapRevision fapRevQumran2aB0() { return { majorQumran2a_, minorB0_ }; }
   static constexpr FapRevision fapRevQumran2aB1() { return { majorQumran2a_, minorB1_ }; }
   // clang-format on
};

// These stop the agent on a chip or major that the system doesn't have.
FapType chipTypeToFapType( ChipType chipType );
U32 schanHeaderVersion( ChipType chipType );
U32 maxNifPortsPerCore( FapRevMajor major );

inline FapType fapRevToFapType( FapRevision revision ) { return chipTypeToFapType( revision.chipType() ); }

Vek::String fapTypeSuffix( FapType type ); // "Jericho2", as in log messages

constexpr U32 numCoresForFapRevMajor( FapRevMajor major ) {
   constexpr PerMajor cores = { 1, 1, 1, 2, 2, 1, 2, 1, 2, 1 };
   return at( cores, major );
}

// Whether egress queues are counted by the egress TM source.
constexpr bool useEgqTm( FapRevMajor major ) { return major >= majorJericho_; }

constexpr bool fapGeneratesInLifIndexCounterPtrs( FapType type ) {
   return type == fapTypeArad_ || type == fapTypeJericho_;
}

} // namespace Kora
} // namespace Hardware
