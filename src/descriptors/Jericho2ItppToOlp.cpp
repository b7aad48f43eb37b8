#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> jericho2ItppToOlp;

} // namespace KoraCounters::RegisterLines
