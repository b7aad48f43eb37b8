#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> aradIhpToIhb;

} // namespace KoraCounters::RegisterLines
