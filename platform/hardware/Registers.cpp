#include "hardware/Registers.h"

namespace Hardware {

U16 CrpsPrefetchHead::width( ChipType type, U8 ) { return type < 11 ? 3 : 4; }

bool CrpsPrefetchHead::getSchanAddress(
   ChipType type, U8 selector, U32 & address, U8 & first, U8 & second, U16, U32, U16 ) {
   address = selector;
   first = 1;
   second = 63;
   return type >= 1 && type <= 16;
}

} // namespace Hardware
