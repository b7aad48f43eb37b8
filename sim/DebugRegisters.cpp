/*
 * Looks a register's name up among the descriptors for the chip's revision and turns the one found
 * into a place on the simulated chip.
 */
#include "sim/DebugRegisters.h"

#include "koracounters/DebugDescriptors.h"
#include "vek/Trace.h"

namespace Sim {

Chip::Place debugRegister( Switch const & sw, FapId fap, Vek::String const & name ) {
   auto const descriptors = KoraCounters::descDirForFapRevision(
      sw.entity<KoraCounters::FapDescriptorDir>( "hardware/kora/counter/debug/descriptor" ), sw.status(), fap );
   auto const its = descriptors ? descriptors->nameToDescriptor( name ) : nullptr;
   VEK_ASSERT( its, "no chip ", fap, " with a register ", name );
   U32 const block = its->blockAddr();
   // From Jericho2 on the low four bits hold half the access type: 0xa4 is block 0xa with access
   // type 8.
   bool const split = sw.status()->fapRevision( fap ).majorRev >= Hardware::Kora::majorJericho2_;
   return { .block = static_cast<U8>( split ? block >> 4 : block ),
      .accessType = static_cast<U8>( split ? ( block & 0xf ) << 1 : 0 ),
      .address = its->regAddr(),
      .isTable = its->isTable() };
}

} // namespace Sim
