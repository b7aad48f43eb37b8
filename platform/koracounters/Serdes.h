#pragma once
// How the counter registers of a port are addressed, told by the first SerDes lane of the port.

#include "hardware/Revision.h"
#include "kora/Ids.h"

namespace KoraCounters {

struct SerdesSpecificInfo {
   Hardware::Kora::AradNifSerdesId serdesId;
   U8 mibModeInstance = 0;
   U8 portsPerMibInstance = 1; // never 0
   U8 mibIndexBase = 0;
   U8 nbiBlockInstance = 0;
   U8 nbiBlockBaseSerdesId = 0;  // never above the port's own
   U8 nbiBlockBaseNifPortId = 0; // never above the port's own
   U8 nifRegInfoIndex = 0;       // which description holds for the port's input discards
   U8 thrownBurstsRegIndex = 0;
   U8 thrownBurstsPortIndex = 0;
   U8OrNull burstHrf = U8OrNull::null(); // null: no such register
   bool pfcLlfcWorkaroundRequired = false;

   VEK_VALUE( SerdesSpecificInfo, serdesId, mibModeInstance, portsPerMibInstance, mibIndexBase, nbiBlockInstance,
      nbiBlockBaseSerdesId, nbiBlockBaseNifPortId, nifRegInfoIndex, thrownBurstsRegIndex, thrownBurstsPortIndex,
      burstHrf, pfcLlfcWorkaroundRequired );
};

// On the newest family each SerDes is of one of these kinds, on the older ones of neither.
constexpr bool isFalconSerdes( Hardware::Kora::FapRevMajor major, U32 serdesId ) {
   constexpr U32 firstFalcon = 48;
   return ( major == Hardware::Kora::majorJericho2c_ || major == Hardware::Kora::majorQumran2a_ )
      && serdesId >= firstFalcon;
}

constexpr bool isBlackhawkSerdes( Hardware::Kora::FapRevMajor major, U32 serdesId ) {
   return major >= Hardware::Kora::majorJericho2_ && !isFalconSerdes( major, serdesId );
}

inline SerdesSpecificInfo fapPerSerdesInfoFactory(
   Hardware::Kora::FapRevMajor, Hardware::Kora::AradNifSerdesId serdesId ) {
   return { .serdesId = serdesId,
      .mibModeInstance = static_cast<U8>( serdesId ),
      .thrownBurstsPortIndex = static_cast<U8>( serdesId ) };
}

} // namespace KoraCounters
