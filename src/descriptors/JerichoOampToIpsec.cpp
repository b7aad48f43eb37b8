#include "descriptors/BlockGroups.h"

namespace KoraCounters::RegisterLines {

namespace {} // namespace

constexpr std::span<Block const> jerichoOampToIpsec;

} // namespace KoraCounters::RegisterLines
