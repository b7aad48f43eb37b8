/*
 * Joins Arad's five block groups in slot order and expands them into the descriptor list while the
 * library loads.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters {

RegisterLines::Blocks RegisterLines::aradBlocks() {
   return { aradCfcToMmu, aradClpToXlp, aradIpsToIrr, aradIhpToIhb, aradCgmToOamp };
}

std::vector<DescriptorStruct> const aradDebugDescriptorList =
   RegisterLines::expand( RegisterLines::Style::arad, RegisterLines::aradBlocks() );

} // namespace KoraCounters
