#pragma once
// Publishes the debug-register lists as one directory of descriptors for every chip revision that may be present.
//
// Within a revision each register takes the next number and each of its fields the number after that, in the order
// of the lists: that number is the counter's slot in the chip's counter array, so the order is a contract. The
// whole job is done when the constructor returns.

#include "kora/FapLists.h"
#include "koracounters/DebugDescriptors.h"

namespace KoraCounters {

class CounterPopulateHelper : public Vek::Entity {
 public:
   CounterPopulateHelper( Vek::Ptr<FapDescriptorDir> const & descriptorDir,
      Vek::Ptr<Hardware::Kora::FapRevMajorList const> const & fapRevMajorList );
};

} // namespace KoraCounters
