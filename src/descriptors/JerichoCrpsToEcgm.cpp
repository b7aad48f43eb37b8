#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> jerichoCrpsToEcgm;

} // namespace KoraCounters::RegisterLines
