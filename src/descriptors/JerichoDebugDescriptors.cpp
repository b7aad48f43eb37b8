/*
 * Gathers the register groups of the Jericho family and expands them in that family's style into
 * one constant list, built during static initialisation.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters {

RegisterLines::Blocks RegisterLines::jerichoBlocks() {
   return { jerichoCgm, jerichoCrpsToEcgm, jerichoEdbToFsrd, jerichoIdrToIpt, jerichoIqmToMmu, jerichoNbih,
      jerichoNbil, jerichoOampToIpsec };
}

std::vector<DescriptorStruct> const jerichoDebugDescriptorList =
   RegisterLines::expand( RegisterLines::Style::jericho, RegisterLines::jerichoBlocks() );

} // namespace KoraCounters
