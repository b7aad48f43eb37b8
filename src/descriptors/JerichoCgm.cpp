/*
 * Provides an empty span, so walking it visits no blocks.
 */
#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> jerichoCgm;

} // namespace KoraCounters::RegisterLines
