#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> aradIpsToIrr;

} // namespace KoraCounters::RegisterLines
