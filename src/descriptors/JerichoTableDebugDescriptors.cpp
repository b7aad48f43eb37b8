#include "descriptors/DebugDescriptors.h"

// No chip of this family keeps debug counters in its memories.
std::vector<KoraCounters::DescriptorStruct> const KoraCounters::jerichoTableDebugDescriptorList;
