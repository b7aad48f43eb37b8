/*
 * Sets the start, size and shifts by which an address is split into port and class; a major that
 * is unsupported or not listed keeps size 0 and so contains no address.
 */
#include "sampling/EgressEcnCounterAddr.h"

#include "flexcounters/FlexCounters.h"
#include "kora/KoraCounterFeatureInfo.h"

namespace KoraCounters {

using namespace Hardware::Kora;

FapRevEcnCounterData::FapRevEcnCounterData( FapRevMajor major ) {
   static auto const info = koraCounterFeatureInfoFactory();
   auto const & unsupported = info->featureUnsupportedFapRevMap( FlexCounters::EgressEcn_ );
   if( unsupported && unsupported->fapRevMajorSetHas( major ) )
      return;
   switch( major ) {
   case majorJericho_:
   case majorJerichoPlus_:
      counterAddrStart_ = CrpsCounters::egressEntryRangeBase( CrpsCounters::ecn_, major );
      numEntries_ = CrpsCounters::EgressQueueCountersBase::entriesPerPort( major ) << 7;
      // Offset 88 is port 1, as 88 >> 6, and class 3, as 88 >> 3 is 11 and 11 & 7 is 3.
      portShift_ = 6;
      tcShift_ = 3;
      break;
   case majorJericho2_:
      numEntries_ = 4096;
      tcShift_ = 8;
      break;
   case majorJericho2c_:
   case majorJericho2cPlus_:
   case majorQumran2a_:
      numEntries_ = 4096;
      portShift_ = 3;
      break;
   default:
      break;
   }
}

} // namespace KoraCounters
