/*
 * Joins eight groups of block tables and expands them into the Jericho2 descriptor list.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters {

// A new group has to be added to this list, or its registers never reach the expansion.
RegisterLines::Blocks RegisterLines::jericho2Blocks() {
   return { jericho2Cdu, jericho2CfcToCgm, jericho2Clu, jericho2ClupToEvnt, jericho2FcrToFqp, jericho2HbcToIre,
      jericho2ItppToOlp, jericho2PqpToTdu };
}

// Built during dynamic initialisation; constexpr spans are ready before that, whatever the order
// of source files.
std::vector<DescriptorStruct> const jericho2DebugDescriptorList =
   RegisterLines::expand( RegisterLines::Style::jericho2, RegisterLines::jericho2Blocks() );

} // namespace KoraCounters
